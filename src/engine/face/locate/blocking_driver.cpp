// The passes of blocking. While text of one direction is blocked, rectangles stand in for that of the other.
#include "engine/face/locate/blocking_driver.h"

#include "engine/face/locate/locate_debug.h"
#include "engine/face/locate/stand_in_regions.h"
#include "engine/face/locate/vertical_pass.h"
#include "engine/layout/blocking/finish.h"
#include "engine/layout/words/noise/page_edge_cleanup.h"
#include "engine/model/word/word_debug.h"
#include "engine/postprocess/zones/lines_inside_text.h"
#include "host/image/pixels.h"
#include "host/page/page.h"
#include "host/services/log.h"
#include "host/services/settings.h"

namespace zelk {

// Turns text regions into lines, one direction at a time, behind a pointer that starts at
// real_blocking. Horizontal text is blocked and finished first, while any vertical regions are set
// aside; these are then restored and blocked in their turn. Baselines, edge cleaning and outline
// colours come last, as they concern the result of both passes. The passes work on the same region
// lists of the page, so their order matters.
decltype(&real_blocking) blocking = real_blocking;

namespace {

void clean_page_edges(const BlockingPage& page, ParseFlags flags) {
  const CPage* host_page = page.image.get_cpage();
  // Only a known screen capture is spared the noise removal; without a host page it runs. The
  // lines touching text are marked in either case.
  if (!host_page || !host_page->IsScreenCapture()) {
    edge_noise_removal(page.image.x_size(), page.image.y_size(), page.image.x_resolution(), page.page_regions,
                       page.text_regions, page.other_regions, page.palette, flags);
  }
  mark_lines_touching_text(page.image, page.text_regions, page.other_regions);
}

void drop_outline_colours(POLY_BASE_LIST& tree) {
  if (img_textongraphic != 0) {
    reset_outline_colours(tree);
  } else {
    set_tree_color(tree, no_outline_color);
  }
}

}  // namespace

bool real_blocking(const BlockingPage& page, BlockingOptions options) {
  page.skew = 0;
  log_message(LogLevel::trace, "Starting the blocking module.");
  set_debug_page_image(&page.image);
  const CPage* host_page = page.image.get_cpage();
  options.legal_pleading = sts_LegalPleading;
  // Overwrites what the caller put there, and is false without a host page.
  options.textual_pdf = blocking_check_textual_pdf && host_page && host_page->isTextualPdf();
  show_brk(0, "Blocking ready", "AllBlocking\nMake Lines\nFilter Clumps", DLG_TYPE{1});

  const RegionLists lists{page.region_tree, page.text_regions, page.other_regions};
  POLY_BASE_LIST vertical_regions;
  // Regions are replaced only under an Asian flag. If the answer is false, the whole vertical part
  // below is skipped.
  const bool has_vertical_text = options.parse_flags.has_any(asian_parse) &&
                                 replace_text_regions_by_rectangles(lists, vertical_regions, TextFlow::vertical);
  if (has_vertical_text) show_brk(2, "PParse", "Horizontal\n-", DLG_TYPE{3});

  // The answer of this pass is what the function returns; the vertical pass does not change it.
  const bool landscape = block_text_regions(page, options);
  finish_blocking(page, options);

  if (has_vertical_text) {
    show_brk(2, "Horizontal", "Horz Done\n-", DLG_TYPE{3});
    delete_region_textlines(page.other_regions);
    restore_replaced_text_regions(lists, vertical_regions, TextFlow::vertical);
    block_vertical_text(page, options);
  }
  // Waits for the vertical pass, so that its text is back in the list, and comes before the edges
  // are cleaned.
  save_baselines(host_page, page.text_regions);

  if (!options.parse_flags.has(ParseFlag::keep_page_edges) && !options.textual_pdf) {
    clean_page_edges(page, options.parse_flags);
  }
  if (!options.colour_parse) drop_outline_colours(page.region_tree);
  return landscape;
}

}  // namespace zelk
