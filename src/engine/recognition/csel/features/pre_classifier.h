// A table look-up that proposes a few likely classes, so that the search meets the right one early.
#pragma once

#include <array>
#include <bitset>
#include <vector>

#include "engine/recognition/csel/features/features.h"

namespace zelk::csel {

inline constexpr int pattern_table_count = 24;
inline constexpr int patterns_per_table = 32;

struct PreClassifierTables {
  static constexpr int max_classes = 256;
  using Row = std::bitset<max_classes>;  // the classes that show a pattern

  std::vector<Ravlin> codes;
  std::array<std::array<Row, patterns_per_table>, pattern_table_count> rows;
};

// For each table, which of its five features are dark.
std::array<int, pattern_table_count> dark_patterns(const Zoning& features);

// The classes that all tables allow; none when they are too many to be of use.
std::vector<Ravlin> cs_preclassify(const Zoning& features, const PreClassifierTables& tables);

// Sets the candidates, first those that fit the segment's reference lines.
void cs_feature_candidates(PreparedSegment& prepared, const PreClassifierTables& tables);

}  // namespace zelk::csel
