// Measures the choppers against the true character boxes in pxy_grid, for tuning them.
#pragma once

#include "engine/geometry/outline/outline_node.h"
#include "host/base/threshold.h"

namespace zelk {

// The figures of the last run, for the seams ("vec") and for the separating cuts ("vp"). A false cut is early if it
// would be tried before some true one and otherwise late; "nc" counts those in clumps that need no cut.
inline Published<int> info_vec_early_bad{"_Info_vec_early_bad"};
inline Published<int> info_vec_late_bad{"_Info_vec_late_bad"};
inline Published<int> info_vec_nc{"_Info_vec_nc"};
inline Published<int> info_vp_early_bad{"_Info_vp_early_bad"};
inline Published<int> info_vp_late_bad{"_Info_vp_late_bad"};
inline Published<int> info_vp_nc{"_Info_vp_nc"};
// The true boundaries that either chopper found, and those that both missed.
inline Published<int> info_vec_good_ok{"_Info_vec_good_ok"};
inline Published<int> info_vec_good_lost{"_Info_vec_good_lost"};

// Clumps outside all true boxes lose their chop points, and the points of false seams get another type.
void measure_choppers(POLY_BASE_ILIST& regions);

}  // namespace zelk
