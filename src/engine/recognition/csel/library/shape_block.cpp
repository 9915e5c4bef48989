/*
 * Fills and reads the packed lanes that the comparers work on. Squares are summed here once for
 * each vector, so that a comparison needs just the products.
 */
#include "engine/recognition/csel/library/shape_block.h"

namespace zelk::csel {
namespace {

int square_of(const ShapeVector& vector) {
  int sum = 0;
  for (const int level : vector.levels) sum += level * level;
  return sum;
}

}  // namespace

// Levels must not be negative, or their sign bits would overwrite neighbouring bytes.
ShapeProbe::ShapeProbe(const ShapeVector& segment) : shape(segment), square(square_of(segment)) {
  for (int feature = 0; feature < feature_count; ++feature)
    level_quads[feature / 4] |= static_cast<std::uint32_t>(segment.levels[feature]) << feature % 4 * 8;
}

// Levels are merged with OR, so the lane must still be zero. Feature 13, for example, goes to word
// 1 at bit 12. Writing the offset is what brings an unused lane into play.
void ShapeBlock::set(std::size_t lane, const ShapeVector& vector, int handicap) {
#pragma GCC unroll 40
  for (int feature = 0; feature < feature_count; ++feature)
    words_[feature / levels_per_word][lane] |= static_cast<std::uint32_t>(vector.levels[feature]) << shift_of(feature);
  aspect_classes_[lane] = vector.aspect_class;
  offsets_[lane] = static_cast<std::int16_t>(handicap + square_of(vector));
}

ShapeVector ShapeBlock::at(std::size_t lane) const {
  ShapeVector vector{.aspect_class = aspect_classes_[lane]};
#pragma GCC unroll 40
  for (int feature = 0; feature < feature_count; ++feature)
    vector.levels[feature] = static_cast<std::int16_t>(level(lane, feature));
  return vector;
}

}  // namespace zelk::csel
