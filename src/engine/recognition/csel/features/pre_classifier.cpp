#include "engine/recognition/csel/features/pre_classifier.h"

#include <algorithm>
#include <cstdlib>
#include <numeric>

#include "engine/model/characters/subline_classes.h"

namespace zelk::csel {
namespace {

constexpr int too_many_candidates = 18;  // that many are dropped
constexpr int candidate_bytes = 19;      // a code beyond 255 takes two

struct FeatureGroup {
  int first;
  int step;
};

// The bands, then the diagonals, then the two colours of a chequerboard over each pair of bands.
constexpr FeatureGroup group_of_table(int table) {
  if (table < 8) return {zone_count * table, 1};
  if (table < 16) return {table - 8, 8};
  return table < 20 ? FeatureGroup{10 * (table - 16), 2} : FeatureGroup{10 * (table - 20) + 1, 2};
}

struct Line {
  std::optional<int> row;
  SublineBit as_top;
  SublineBit as_bottom;
};

// The first of `preferred` that touches the edge, else the first of `otherwise` that is nearest to it.
const Line& line_at(int edge, std::array<const Line*, 4> preferred, std::array<const Line*, 4> otherwise) {
  constexpr int min_gap = 2;  // in pixels; a nearer line touches the edge
  const auto distance = [&](const Line* line) { return line->row ? std::abs(*line->row - edge) : 1 << 30; };
  for (const Line* line : preferred) {
    if (distance(line) < min_gap) return *line;
  }
  return *std::ranges::min(otherwise, {}, distance);
}

// The subline bits that a character needs in order to fit; nothing when too few lines are known.
std::optional<SublineClass> needed_sublines(const cs_segment_struct& segment) {
  const ReferenceLines& lines = segment.lines;
  const bool enough = lines.baseline && (lines.descender ? lines.x_line : lines.ascender);
  if (!enough) return std::nullopt;
  using enum SublineBit;
  const Line ascender{lines.ascender, top_on_top_line, bottom_on_top_line};
  const Line x_line{lines.x_line, top_on_x_line, bottom_on_x_line};
  const Line baseline{lines.baseline, top_on_baseline, bottom_on_baseline};
  const Line descender{lines.descender, top_on_descender, bottom_on_descender};
  const std::array on_ties{&x_line, &ascender, &baseline, &descender};
  return SublineClass{line_at(0, {&ascender, &x_line, &baseline, &descender}, on_ties).as_top,
                      line_at(segment.height - 1, {&baseline, &descender, &x_line, &ascender}, on_ties).as_bottom};
}

void cut_to_capacity(std::vector<Ravlin>& codes) {
  int bytes = 0;
  std::erase_if(codes, [&](Ravlin code) { return (bytes += number_of(code) > 255 ? 2 : 1) > candidate_bytes; });
}

}  // namespace

std::array<int, pattern_table_count> dark_patterns(const Zoning& features) {
  // There are 40 features, so a cell is dark from about five eighths of their mean on.
  const int threshold = std::accumulate(features.begin(), features.end(), 0) / 64;
  Zoning bits;
  for (int feature = 0; feature < feature_count; ++feature) {
    bits[feature] = (features[feature] > threshold) << feature % zone_count;
  }
  std::array<int, pattern_table_count> patterns{};
  for (int table = 0; table < pattern_table_count; ++table) {
    const auto [first, step] = group_of_table(table);
    for (int member = 0; member < zone_count; ++member) patterns[table] |= bits[first + member * step];
  }
  return patterns;
}

std::vector<Ravlin> cs_preclassify(const Zoning& features, const PreClassifierTables& tables) {
  const auto patterns = dark_patterns(features);
  PreClassifierTables::Row allowed = tables.rows[0][patterns[0]];
  for (int table = 1; table < pattern_table_count; ++table) allowed &= tables.rows[table][patterns[table]];
  std::vector<Ravlin> codes;
  for (std::size_t index = 0; index < tables.codes.size(); ++index) {
    if (allowed[index]) codes.push_back(tables.codes[index]);
  }
  if (codes.size() >= too_many_candidates) codes.clear();
  return codes;
}

void cs_feature_candidates(PreparedSegment& prepared, const PreClassifierTables& tables) {
  std::vector<Ravlin>& codes = prepared.features.candidates;
  codes = cs_preclassify(prepared.features.zoning, tables);
  if (const auto needed = needed_sublines(prepared.segment)) {
    std::ranges::stable_partition(codes, [&](Ravlin code) { return _xsubl(code).has_all(*needed); });
  }
  cut_to_capacity(codes);
}

}  // namespace zelk::csel
