// The tunables of the neighbourhood search that several files read. Sizes are pixels, whatever the resolution.
#pragma once

#include "host/base/threshold.h"

namespace zelk {

// A first outline of fewer points is a speck or a dot, which casts no vote.
inline INT_THRESHOLD edges_min_outline_points{"edges_min_outline_points", 11};
// Windows around smaller clumps are sized as if they were this large.
inline INT_THRESHOLD edges_min_size{"edges_min_size", 20};

// How far neighbours are looked for, in sizes of the clump.
inline DOUBLE_THRESHOLD edges_neighbour_search_Latin_x{"edges_neighbour_search_Latin_x", 2.5};
inline DOUBLE_THRESHOLD edges_neighbour_search_Latin_y{"edges_neighbour_search_Latin_y", 2.5};
inline DOUBLE_THRESHOLD edges_neighbour_search_narrow_Latin{"edges_neighbour_search_narrow_Latin", 1.7};
inline DOUBLE_THRESHOLD edges_neighbour_search_Chinese_x{"edges_neighbour_search_Chinese_x", 1.4};
inline DOUBLE_THRESHOLD edges_neighbour_search_Chinese_y{"edges_neighbour_search_Chinese_y", 1.4};
inline DOUBLE_THRESHOLD edges_neighbour_search_narrow_Chinese{"edges_neighbour_search_narrow_Chinese", 1.3};
inline DOUBLE_THRESHOLD edges_band_window_x{"edges_band_window_x", 1.5};
inline DOUBLE_THRESHOLD edges_band_window_y{"edges_band_window_y", 2.3};
inline DOUBLE_THRESHOLD edges_repeats_reach{"edges_repeats_reach", 7.5};

}  // namespace zelk
