#include "engine/recognition/csel/features/comma_period_odds.h"

#include <algorithm>
#include <numeric>

namespace zelk::csel {
namespace {

constexpr int min_decisive_share = 981;  // in thousandths; the prototypes decide on anything less clear
constexpr int min_inked_feature = 6;     // in a mark of even ink all features would be 40

// How many of a thousand periods, or commas, have each value of a measure. To find them anew, count the values of
// `measure` over many glyphs of both.
struct Likelihoods {
  std::array<int, 14> top_ink;    // by the 16ths of the ink that lie in the upper half
  std::array<int, 19> shape;      // by the height in quarters of the width
  std::array<int, 12> position;   // by the eighths of the mark that hang below the baseline
  int above_baseline;             // in place of `position`, for a mark that ends higher up
  std::array<int, 41> coverage;   // by the number of cells with ink
  std::array<int, 26> asymmetry;  // by the squared differences between mirrored cells, summed, in steps of 2048
};

constexpr Likelihoods period{
    .top_ink = {0, 0, 0, 1, 1, 1, 21, 196, 569, 187, 23, 1, 1, 0},
    .shape = {0, 1, 2, 191, 498, 271, 25, 7, 3, 1, 1, 1, 1, 1, 1, 0, 0, 0, 0},
    .position = {515, 43, 16, 6, 4, 3, 1, 1, 1, 1, 1, 1},
    .above_baseline = 394,
    .coverage = {0, 0, 0, 0, 0, 0, 0, 0, 0, 0,  0,  0,  0,  0,   0,   0,   0,   0,   0,  0, 0,
                 0, 0, 1, 1, 1, 1, 1, 8, 9, 30, 19, 71, 51, 122, 102, 219, 117, 134, 34, 73},
    .asymmetry = {146, 141, 206, 115, 120, 96, 56, 35, 40, 17, 8, 3, 4, 4, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 0, 0}};

constexpr Likelihoods comma{
    .top_ink = {0, 0, 0, 0, 1, 1, 1, 7, 138, 393, 313, 121, 23, 1},
    .shape = {0, 1, 1, 5, 14, 99, 249, 330, 151, 72, 46, 10, 11, 3, 2, 1, 1, 1, 1},
    .position = {31, 32, 134, 417, 307, 39, 8, 2, 2, 1, 1, 1},
    .above_baseline = 8,
    .coverage = {0, 0, 0, 0,  0,  0,  0,  0,  0,  0,  0,  0,   0,   0,   0,  1,  1,  1,  1,  2, 1,
                 4, 4, 9, 14, 15, 26, 35, 53, 71, 90, 99, 123, 104, 101, 76, 72, 47, 24, 14, 3},
    .asymmetry = {2,  2,  10, 17, 22, 35, 33, 30, 43, 42, 40, 47, 48,
                  57, 51, 51, 51, 51, 48, 43, 31, 26, 22, 20, 23, 20}};

// A measure beyond the end of its table counts as the last value.
int limited_to(const auto& table, int value) { return std::min<int>(value, table.size() - 1); }

struct Measures {
  int top_ink;
  int shape;
  std::optional<int> position;
  int coverage;
  int asymmetry;
};

int cs_top_ink_class(const Zoning& features) {
  const int top = std::accumulate(features.begin(), features.begin() + feature_count / 2, 0);
  const int all = std::accumulate(features.begin(), features.end(), 0);
  return all == 0 ? 0 : limited_to(period.top_ink, (all / 2 + 16 * top) / all);
}

int cs_ink_cell_count(const Zoning& features) {
  return static_cast<int>(std::ranges::count_if(features, [](int feature) { return feature >= min_inked_feature; }));
}

int asymmetry_class(const Zoning& features) {
  const auto squared_difference = [&](int a, int b) {
    return (features[a] - features[b]) * (features[a] - features[b]);
  };
  int sum = 0;
  for (int band = 0; band < band_count; ++band) {
    for (int zone = 0; zone < zone_count; ++zone) {
      const int feature = feature_at(band, zone);
      if (band < band_count / 2) sum += squared_difference(feature, feature_at(band_count - 1 - band, zone));
      if (zone < zone_count / 2) sum += squared_difference(feature, feature_at(band, zone_count - 1 - zone));
    }
  }
  return limited_to(period.asymmetry, sum >> 11);
}

Measures measure(const cs_segment_struct& segment, const Zoning& features) {
  const int width = segment.width;
  const int height = segment.height;
  const ReferenceLines& lines = segment.lines;
  std::optional<int> position;
  if (lines.baseline && (lines.ascender || lines.x_line)) {
    position = limited_to(period.position, (height / 2 + 8 * (height - 1 - *lines.baseline)) / height);
  }
  return {cs_top_ink_class(features), limited_to(period.shape, (width / 2 + 4 * height) / width), position,
          cs_ink_cell_count(features), asymmetry_class(features)};
}

// A product kept within 32 bits: a factor that would overflow it divides the rival instead.
struct Odds {
  int product;
  int rival_divisor = 1;

  void multiply(int factor) {
    constexpr int limit = 1'600'000'000;
    if (product == 0) return;
    if (limit / product >= factor) {
      product *= factor;
    } else {
      rival_divisor *= factor;
    }
  }
};

Odds odds_of(const Likelihoods& likelihoods, const Measures& measures) {
  int position = 1;
  if (measures.position) {
    position = *measures.position < 0 ? likelihoods.above_baseline : likelihoods.position[*measures.position];
  }
  Odds odds{likelihoods.top_ink[measures.top_ink] * position * likelihoods.shape[measures.shape]};
  odds.multiply(likelihoods.coverage[measures.coverage]);
  odds.multiply(likelihoods.asymmetry[measures.asymmetry]);
  return odds;
}

int rounded_quotient(int value, int divisor) { return (value + divisor / 2) / divisor; }

std::optional<Ravlin> cs_two_class_odds(Odds for_comma, Odds for_period) {
  const int comma_weight = rounded_quotient(for_comma.product, for_period.rival_divisor);
  const int period_weight = rounded_quotient(for_period.product, for_comma.rival_divisor);
  const int thousandth = rounded_quotient(comma_weight, 1000) + rounded_quotient(period_weight, 1000);
  if (thousandth == 0) return std::nullopt;
  if (comma_weight / thousandth >= min_decisive_share) return ravlin(',');
  if (period_weight / thousandth >= min_decisive_share) return ravlin('.');
  return std::nullopt;
}

}  // namespace

std::optional<Ravlin> cs_comma_or_period(const cs_segment_struct& segment, const Zoning& features) {
  const Measures measures = measure(segment, features);
  return cs_two_class_odds(odds_of(comma, measures), odds_of(period, measures));
}

}  // namespace zelk::csel
