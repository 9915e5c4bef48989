// Shape vectors, and blocks of them that are compared with a segment all at once: the inner loop of the classifier.
#pragma once

#include <array>
#include <cstdint>

#include "engine/recognition/csel/features/features.h"

namespace zelk::csel {

inline constexpr int highest_level = 15;

// A segment or a prototype, as it is compared.
struct ShapeVector {
  std::array<std::int16_t, feature_count> levels{};
  std::int16_t aspect_class = 0;
};

// A segment made ready for comparing with many blocks.
struct ShapeProbe {
  static constexpr int quad_count = feature_count / 4;

  explicit ShapeProbe(const ShapeVector& segment);

  ShapeVector shape;
  int square = 0;                           // the sum of its squared levels
  std::uint32_t level_quads[quad_count]{};  // four neighbouring levels as bytes
};

// Shape vectors side by side. The comparers in shape_comparers.h measure them all at once.
class ShapeBlock {
 public:
  static constexpr int lanes = 16;
  using Distances = std::array<std::int16_t, lanes>;

  // Of an unused lane; handicaps and limits are far smaller.
  static constexpr std::int16_t never_near = 4096;

  // The distances include the handicaps.
  struct Comparison {
    Distances distances;
    unsigned near_lanes;  // a bit for each lane whose distance is below the limit
  };

  ShapeBlock() { offsets_.fill(never_near); }

  // Each lane is set once. The handicap is a distance.
  void set(std::size_t lane, const ShapeVector& vector, int handicap = 0);
  ShapeVector at(std::size_t lane) const;

 private:
  static constexpr int level_bits = 4;
  static constexpr int levels_per_word = 8;
  static constexpr int word_count = feature_count / levels_per_word;

  // The low halves of a word's four bytes hold one quad of levels, and the high halves the next.
  static constexpr int shift_of(int feature) { return feature % 4 * 8 + feature / 4 % 2 * level_bits; }
  int level(std::size_t lane, int feature) const {
    return static_cast<int>(words_[feature / levels_per_word][lane] >> shift_of(feature) & highest_level);
  }
  friend struct PortableComparer;
  friend struct Avx2Comparer;
  friend struct Avx512Comparer;

  alignas(64) std::uint32_t words_[word_count][lanes] = {};
  std::int16_t aspect_classes_[lanes] = {};
  Distances offsets_;  // the handicap and the sum of the squared levels
};

// Boxes side by side. The distance to one is that to its nearest point.
struct ShapeBoxes {
  ShapeBoxes() { handicaps.fill(ShapeBlock::never_near); }

  ShapeBlock lowest;
  ShapeBlock highest;
  ShapeBlock::Distances handicaps;
};

}  // namespace zelk::csel
