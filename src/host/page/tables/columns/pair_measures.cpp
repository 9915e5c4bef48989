// In a table the entries of a column are alike and begin on the lines of the next one. Of two texts side by side each
// keeps its own pace, fills its lines and goes on in mid-sentence.
#include "host/page/tables/columns/pair_measures.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <vector>

#include "host/language/character_classes.h"

namespace zelk {
namespace {

using Lines = std::span<const TextPiece>;

template <class Holds>
double share(Lines lines, Holds holds) {
  return static_cast<double>(std::ranges::count_if(lines, holds)) / lines.size();
}

struct ColumnMeasure {
  const char* name;
  double (*of)(Lines lines);
};

constexpr ColumnMeasure column_measures[] = {
    {"lines", [](Lines lines) { return static_cast<double>(lines.size()); }},
    {"one word", [](Lines lines) { return share(lines, [](auto& line) { return line.word_count() == 1; }); }},
    {"figures", [](Lines lines) { return share(lines, [](auto& line) { return line.is_figure(); }); }},
    {"begin small",
     [](Lines lines) { return share(lines, [](auto& line) { return ChrUIsLower(line.text.front()); }); }},
};

// The share of the lines that begin on one of the other column.
double share_in_rows(Lines lines, Lines others) {
  constexpr double aligned = 0.3;  // in sizes
  return share(lines, [&](const TextPiece& line) {
    return std::ranges::any_of(others, [&](const TextPiece& other) {
      return std::abs(other.baseline - line.baseline) <= aligned * line.size;
    });
  });
}

}  // namespace

const std::vector<std::string>& column_pair_inputs() {
  static const std::vector<std::string> names = [] {
    std::vector<std::string> all;
    for (const std::string side : {"left", "right"}) {
      for (const ColumnMeasure& measure : column_measures) all.push_back(side + ": " + measure.name);
      all.push_back(side + ": in rows");
    }
    return all;
  }();
  return names;
}

void measure_pairs(std::span<ColumnPair> pairs, std::span<const RLINE>) {
  for (ColumnPair& pair : pairs) {
    for (const bool left : {true, false}) {
      const Lines lines = left ? pair.left : pair.right;
      for (const ColumnMeasure& measure : column_measures) pair.inputs.push_back(static_cast<float>(measure.of(lines)));
      pair.inputs.push_back(static_cast<float>(share_in_rows(lines, left ? pair.right : pair.left)));
    }
  }
}

}  // namespace zelk
