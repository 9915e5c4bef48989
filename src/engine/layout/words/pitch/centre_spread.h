// Measures how evenly the characters of a region follow each other.
#pragma once

namespace zelk {

class POLY_REGN;

inline constexpr double unmeasured_spread = -1.0;

// The deviation of the distances between the centres of neighbouring characters, in percent of their mean. The lines
// must have their profiles and pitch cuts.
double measure_centre_spread(const POLY_REGN& region);

}  // namespace zelk
