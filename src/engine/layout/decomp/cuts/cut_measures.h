// Measures a cut against the text on its two sides, and judges whether it is worth keeping. Boxes are in the map's
// frame.
#pragma once

#include "engine/layout/decomp/cuts/cut_field.h"
#include "host/base/threshold.h"

namespace zelk {

inline DOUBLE_THRESHOLD colcuts_density_fraction{"colcuts_density_fraction", 0.06};  // Text allowed inside a cut.
inline INT_THRESHOLD colcuts_default_value{"colcuts_default_value", 5, {1, 1000}};   // For text of unknown size.

// Grows the band by rows that are nearly blank over the extent, the lighter side first, until they hold `budget` text
// cells. It never takes the box's outermost rows.
CellSpan widen_band(const CutView& view, CellSpan extent, CellSpan band, int budget, const I2BOX& box, int divisor);

// Brings the cut's measures up to date and widens it evenly on both sides.
void measure_cut(RULE_LINE& cut, const I2BOX& box, const CutField& field);

// The blank that text of that size needs above or below it, in cells.
double needed_band_height(double text_value);
// The same beside it, for a gap whose length is `elongation` times twice the text size. Short gaps must be wider.
double needed_gap_width(double text_value, double elongation, const CutField& field);
// A length in cells as a multiple of twice the text size.
double gap_elongation(double length, double text_value);

// 0 rejects the cut.
int horizontal_cut_score(const RULE_LINE& cut, const I2BOX& box);
int vertical_cut_score(const RULE_LINE& cut, const I2BOX& box, const CutField& field);
int cut_score(const RULE_LINE& cut, const I2BOX& box, const CutField& field);

}  // namespace zelk
