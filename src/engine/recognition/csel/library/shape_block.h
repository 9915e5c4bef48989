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
  static constexpr int lanes = 16;
  static constexpr int pair_count = feature_count / 2;

  explicit ShapeProbe(const ShapeVector& segment);

  // Where level_pairs has a pair: those of every other word of a block come first, as one register holds two words.
  static constexpr int place_of(int pair) { return pair / 4 * 4 + pair % 2 * 2 + pair / 2 % 2; }

  ShapeVector shape;
  alignas(64) std::uint16_t level_pairs[pair_count][lanes];  // two neighbouring levels as bytes, the same in every lane
};

// Shape vectors side by side, four levels to a word. The comparers in shape_comparers.h measure them all at once.
class ShapeBlock {
 public:
  static constexpr int lanes = ShapeProbe::lanes;
  using Distances = std::array<std::int16_t, lanes>;

  struct Comparison {
    Distances distances;
    unsigned near_lanes;  // a bit for each lane whose distance plus its handicap is below the limit
  };

  ShapeBlock() { handicaps_.fill(never_near); }

  // Each lane is set once. Handicaps and limits are distances, and far smaller than `never_near`.
  void set(std::size_t lane, const ShapeVector& vector, int handicap = 0);
  ShapeVector at(std::size_t lane) const;

 private:
  static constexpr int level_bits = 4;
  static constexpr int levels_per_word = 4;
  static constexpr int word_count = feature_count / levels_per_word;
  static constexpr std::int16_t never_near = 4096;
  // The low halves of a word's two bytes hold its first two levels, and the high halves the other two.
  static constexpr int level_shifts[] = {0, 8, level_bits, 8 + level_bits};

  std::int16_t level(std::size_t lane, int feature) const {
    return words_[feature / levels_per_word][lane] >> level_shifts[feature % levels_per_word] & highest_level;
  }
  friend struct PortableComparer;
  friend struct Avx2Comparer;
  friend struct Avx512Comparer;

  alignas(64) std::uint16_t words_[word_count][lanes] = {};
  std::int16_t aspect_classes_[lanes] = {};
  Distances handicaps_;
};

}  // namespace zelk::csel
