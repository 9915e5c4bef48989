// The tables of Student's distribution, and the one-sample and two-sample tests.

#include "engine/recognition/core/fonts/student_tests.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace zelk {
namespace {

using Quantiles = std::array<float, max_degrees_of_freedom>;

// In each table the entry at index n is for n + 1 degrees of freedom, so 1.886 is for 2.
constexpr Quantiles quantiles_90{3.078f, 1.886f, 1.638f, 1.533f, 1.476f, 1.440f, 1.415f, 1.397f, 1.383f,
                                 1.372f, 1.363f, 1.356f, 1.350f, 1.345f, 1.341f, 1.337f, 1.333f, 1.330f,
                                 1.328f, 1.325f, 1.323f, 1.321f, 1.319f, 1.318f, 1.316f};
constexpr Quantiles quantiles_975{12.706f, 4.303f, 3.182f, 2.776f, 2.571f, 2.447f, 2.365f, 2.306f, 2.262f,
                                  2.228f,  2.201f, 2.179f, 2.160f, 2.145f, 2.131f, 2.120f, 2.110f, 2.101f,
                                  2.093f,  2.086f, 2.080f, 2.074f, 2.069f, 2.064f, 2.060f};
constexpr Quantiles quantiles_995{63.657f, 9.925f, 5.841f, 4.604f, 4.032f, 3.707f, 3.499f, 3.355f, 3.250f,
                                  3.169f,  3.106f, 3.055f, 3.012f, 2.977f, 2.947f, 2.921f, 2.898f, 2.878f,
                                  2.861f,  2.845f, 2.831f, 2.819f, 2.807f, 2.797f, 2.787f};

// Least deviation and least standard error in test_height. Without it, a sample of equal heights
// would divide by zero.
constexpr double min_height_deviation = 0.5;
constexpr double error_of_constant_samples = 4;

float look_up(const Quantiles& table, int degrees) { return table[std::clamp(degrees, 1, max_degrees_of_freedom) - 1]; }

// Turns the spread back into a sum of squares. A single value adds 0, whatever the floor.
double squared_deviations(const FontMeasure& sample, double floor) {
  const double deviation = std::max<double>(sample.spread, floor);
  return (sample.count - 1) * deviation * deviation;
}

}  // namespace

float t90(int degrees) { return look_up(quantiles_90, degrees); }
float t975(int degrees) { return look_up(quantiles_975, degrees); }
float t995(int degrees) { return look_up(quantiles_995, degrees); }

HeightFit test_height(float height, const FontMeasure& sample) {
  if (sample.count < 2) return HeightFit::undecided;
  const double deviation = std::max<double>(sample.spread, min_height_deviation);
  const auto t_value = [&](double variance_factor) {
    return std::abs(sample.mean - height) / std::max(min_height_deviation, std::sqrt(variance_factor) * deviation);
  };
  // A newcomer's distance from the mean varies more than that of a value already in the mean. For
  // 4 heights with mean 20 and spread 1, a height of 22 gives 2 / 1.118 = 1.79 as a newcomer and 2
  // / 0.866 = 2.31 as a member.
  const double as_newcomer = t_value(1 + 1.0 / sample.count);
  const double as_member = t_value(1 - 1.0 / sample.count);
  const int degrees = sample.count - 1;

  // Acceptance goes by the larger t value and rejection by the smaller, so doubtful heights fall
  // through to the milder verdicts.
  if (as_member < t90(degrees)) return HeightFit::certain;
  if (as_newcomer > t995(degrees)) return HeightFit::rejected;
  // The fixed bound is stricter than the table's for small samples. At 1 degree of freedom it is
  // never met here, as t90 is already 3.078.
  if (as_member < large_sample_t975) return HeightFit::likely;
  return as_newcomer > t975(degrees) ? HeightFit::unlikely : HeightFit::undecided;
}

Likeness compare_samples(const FontMeasure& a, const FontMeasure& b, double floor) {
  const int degrees = a.count + b.count - 2;
  if (a.count < 1 || b.count < 1 || degrees < 1) return Likeness::undecided;
  // Dividing by the joint degrees of freedom lets the larger sample weigh more.
  const double pooled_variance = (squared_deviations(a, floor) + squared_deviations(b, floor)) / degrees;
  const double error = std::max(floor, std::sqrt((1.0 / a.count + 1.0 / b.count) * pooled_variance));
  const double t_value = std::abs(a.mean - b.mean) / (error > 0 ? error : error_of_constant_samples);
  if (t_value < t90(degrees)) return Likeness::same;
  return t_value > t995(degrees) ? Likeness::different : Likeness::undecided;
}

}  // namespace zelk
