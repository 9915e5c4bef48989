#include "engine/recognition/csel/library/shape_block.h"

#include <algorithm>

#include "host/base/vectorised.h"

namespace zelk::csel {
namespace {

ZELK_VECTORISED void spread_pairs(const std::int16_t* levels, std::uint16_t (*__restrict pairs)[ShapeProbe::lanes]) {
  for (int pair = 0; pair < ShapeProbe::pair_count; ++pair) {
    const auto bytes = static_cast<std::uint16_t>(levels[2 * pair] | levels[2 * pair + 1] << 8);
    std::fill_n(pairs[ShapeProbe::place_of(pair)], ShapeProbe::lanes, bytes);
  }
}

}  // namespace

ShapeProbe::ShapeProbe(const ShapeVector& segment) : shape(segment) {
  spread_pairs(segment.levels.data(), level_pairs);
}

void ShapeBlock::set(std::size_t lane, const ShapeVector& vector, int handicap) {
#pragma GCC unroll 40
  for (int feature = 0; feature < feature_count; ++feature)
    words_[feature / levels_per_word][lane] |= vector.levels[feature] << level_shifts[feature % levels_per_word];
  aspect_classes_[lane] = vector.aspect_class;
  handicaps_[lane] = static_cast<std::int16_t>(handicap);
}

ShapeVector ShapeBlock::at(std::size_t lane) const {
  ShapeVector vector{.aspect_class = aspect_classes_[lane]};
#pragma GCC unroll 40
  for (int feature = 0; feature < feature_count; ++feature) vector.levels[feature] = level(lane, feature);
  return vector;
}

}  // namespace zelk::csel
