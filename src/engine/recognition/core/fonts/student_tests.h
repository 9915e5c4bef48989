// Student's t tests, by which font clustering tells whether two measures can come from the same font.
#pragma once

#include "engine/model/font/font_stats.h"

namespace zelk {

inline constexpr int max_degrees_of_freedom = 25;

// One-sided quantiles. The degrees of freedom are clamped to the tables.
float t90(int degrees);
float t975(int degrees);
float t995(int degrees);
inline constexpr float large_sample_t975 = 2.06f;

// From worst to best.
enum class HeightFit { rejected, unlikely, undecided, likely, certain };

// Whether a height belongs to a sample of heights; undecided for fewer than two.
HeightFit test_height(float height, const FontMeasure& sample);

enum class Likeness { different = -1, undecided = 0, same = 1 };

// No deviation or standard error counts as less than `floor`. Undecided when either sample is empty or they have fewer
// than three values together.
Likeness compare_samples(const FontMeasure& a, const FontMeasure& b, double floor);

}  // namespace zelk
