/*
 * Closes a pass of blocking by shaping the regions, clearing away small or marginal ones and, if
 * recognition does not do so itself, handing over the clumps. The regions are boxed before
 * anything is dropped. Pages with textual PDF content skip the noise removal altogether.
 */
#include "engine/layout/blocking/finish.h"

#include "engine/layout/blocking/core_setup.h"
#include "engine/layout/blocking/pipeline.h"
#include "engine/layout/records/region_record.h"
#include "engine/layout/regions/boxing/driver.h"
#include "engine/layout/stage_break.h"
#include "engine/layout/words/noise/page_edge_cleanup.h"
#include "engine/layout/words/noise/small_regions.h"
#include "engine/layout/words/pitch/pitch_decision.h"
#include "host/image/pixels.h"

namespace zelk {

void drop_small_regions(const BlockingPage& page, const BlockingOptions& options) {
  // The test for a textual PDF is needed here too, because the blocking pass calls this function
  // without checking.
  if (options.parse_flags.has(ParseFlag::mrc_extension) || options.textual_pdf) return;
  // A column of vertical text, or the line numbers of a pleading, are narrow by nature.
  const bool keep_narrow_text = options.parse_flags.has_any(vertical_parse) || options.legal_pleading != 0;
  cleanup_small_regions(page.text_regions, page.other_regions, page.image.x_resolution(), page.image.y_resolution(),
                        keep_narrow_text);
}

void finish_blocking(const BlockingPage& page, const BlockingOptions& options) {
  constexpr int finished = 100;
  const int x_resolution = page.image.x_resolution();
  const int y_resolution = page.image.y_resolution();
  // A cancelled pass may not have got as far as making these.
  for (POLY_REGN& region : only<POLY_REGN>(page.text_regions)) ensure_bk_regn(region);

  boxize_regions(page, options);
  if (options.colour_parse) absorb_small_pictures(page.text_regions, page.other_regions, x_resolution, y_resolution);
  stage_break(StageLevel::minor, "Make Polygons", "Edge Noise");
  if (!options.textual_pdf) {
    remove_page_edge_graphics(page.image, page.text_regions, page.other_regions);
    // The blocking pass does this as well near its end, but a cancelled one returns before it gets
    // there.
    drop_small_regions(page, options);
    remove_narrow_text_in_frames(x_resolution, y_resolution, page.region_tree, page.text_regions, page.other_regions);
  }
  // Goes last among the steps, since setup_core_structures empties the clump lists of the lines.
  if (!blocking_run_vectchop_in_tarvocore) {
    accumulate_pitch_histograms(page.text_regions);
    setup_core_structures(page.text_regions);
  }
  // The answer is ignored, as no work is left that a cancelled run could skip.
  report_progress(finished);
}

void set_tree_color(POLY_BASE_LIST& tree, int colour) {
  for (POLY_BASE& root : tree) for_each_in_tree(root, [colour](POLY_BASE& node) { node.set_color(colour); });
}

}  // namespace zelk
