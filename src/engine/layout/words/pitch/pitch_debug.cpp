// Sets what was decided about the pitch beside the truth, where that is known.

#include "engine/geometry/rects/bucket_grids.h"
#include "engine/layout/records/region_record.h"
#include "engine/layout/words/pitch/pitch_decision.h"
#include "engine/model/io/box_file.h"
#include "host/base/statistics.h"
#include "host/services/log.h"

namespace zelk {

// Returns at once without true boxes or trace logging, so the grid is searched only when the
// result can be written.
void accumulate_pitch_histograms(POLY_BASE_ILIST& regions) {
  if (!pxy_grid.non_empty() || !log_enabled(LogLevel::trace)) return;
  for (const POLY_REGN& region : only<POLY_REGN>(regions)) {
    std::vector<boxstruct*> boxes = pxy_grid.overlapping_boxes(region.box).records;
    // A box found more than once would otherwise weigh more in the mean.
    PXY_GRID::uniq(boxes);
    STAT_1D advances;
    for (const boxstruct* box : boxes) {
      // Boxes of proportional text are left out, so a region that has no others writes nothing.
      if (box->fixed_pitch && box->advance > 0) advances.add(box->advance);
    }
    if (advances.count() == 0) continue;
    log_message(LogLevel::trace, "region at %d,%d: %s, pitch %d; %d true boxes have pitch %.1f", region.box.left,
                region.box.top, region.region_flag(REGN_FLAGS::fixed_pitch) ? "fixed" : "proportional", region.pitch,
                advances.count(), advances.mean());
  }
}

}  // namespace zelk
