// One sweep over loose clumps that hangs each on its text line.
#pragma once

#include <optional>

#include "engine/layout/textlines/making/clump_line_search.h"

namespace zelk {

enum class ScanMode {
  clear_cases,  // A clump starts a line, or joins the one line that it clearly overlaps.
  join_only,    // It starts no line.
  last_resort,  // It also joins a line that it barely overlaps, and starts one where joining is blocked.
};

struct ClumpScan {
  ScanMode mode = ScanMode::clear_cases;
  LineReach reach;
  int start_x = 0;
  std::optional<double> skew;  // Without one, the scan follows the lines as it goes.
};

struct ScanResult {
  int new_lines = 0;
  double skew = 0;  // As followed; 0 if the clumps span too little.
};

// The least length of line that says something about the skew, in pixels.
inline INT_THRESHOLD makeline_min_skew_span{"makeline_min_skew_span", 300};

// The clumps, sorted from left to right, go to the lines of the region or stay in their list.
ScanResult assign_clumps_to_lines(CLUMP_LIST& clumps, const ClumpScan& scan, POLY_REGN& region);

// `drift` takes the clump's rows to the start x. Null if the clump stays where it is.
BK_LINE* assign_clump_to_line(CLUMP& clump, const ClumpScan& scan, double drift, POLY_REGN& region);

}  // namespace zelk
