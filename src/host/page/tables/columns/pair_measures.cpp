// In a table the entries of a column are alike, and those of the next one begin on the same lines. Of two texts side by
// side each keeps its own pace. And where a list goes on in a further column, that column is like the next but one.
#include "host/page/tables/columns/pair_measures.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <iterator>
#include <limits>
#include <optional>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "host/base/median.h"
#include "host/base/statistics.h"
#include "host/language/character_classes.h"
#include "host/language/is_one_of.h"

namespace zelk {
namespace {

constexpr double unknown = std::numeric_limits<double>::quiet_NaN();
constexpr double aligned = 0.3;  // in sizes, up to which two places are the same

using Lines = std::span<const TextPiece>;

template <class Range, class Holds>
double share(const Range& range, Holds holds) {
  return static_cast<double>(std::ranges::count_if(range, holds)) / std::max<double>(std::ranges::size(range), 1);
}

template <class Range, class Of>
double mean(const Range& range, Of of) {
  STAT_1D values;
  for (const auto& item : range) values.add(of(item));
  return values.mean();
}

double letters_of(const TextPiece& line) { return static_cast<double>(line.text.size()); }
double digits_of(const TextPiece& line) { return share(line.text, ChrUIsDigit); }
bool has_digit(const TextPiece& line) { return digits_of(line) > 0; }
bool begins_small(const TextPiece& line) { return ChrUIsLower(line.text.front()); }
bool is_amount(const TextPiece& line) { return has_digit(line) && std::ranges::none_of(line.text, ChrUIsAlpha); }

// Such as "•", "3." or "(b)".
bool has_mark(const TextPiece& line) {
  constexpr std::size_t longest = 4;
  const std::size_t end = line.text.find(u' ');
  if (end == 0 || end > longest) return false;
  return is_one_of(line.text[end - 1], u".)") || (end == 1 && is_one_of(line.text.front(), u"•·▪■–*-"));
}

// "Peter Hart" and "Ann Lee" have one: a capital, small letters, a space and so on. All figures count as one sort.
std::u16string shape_of(const TextPiece& line) {
  std::u16string shape;
  for (const char16_t c : line.text) {
    const char16_t sort = ChrUIsDigit(c) ? u'9' : ChrUIsUpper(c) ? u'A' : ChrUIsAlpha(c) ? u'a' : c;
    if (!shape.ends_with(sort)) shape += sort;
  }
  return shape;
}

struct Column {
  Lines lines;
  double size;  // of the letters of both columns
  int left = std::numeric_limits<int>::max();
  int right = 0;

  Column(Lines lines, double size) : lines(lines), size(size) {
    for (const TextPiece& line : lines) {
      left = std::min(left, line.box.left);
      right = std::max(right, line.box.right);
    }
  }

  double width() const { return (right - left) / size; }
  // From line to line, in sizes.
  std::vector<double> steps() const {
    constexpr double least = 0.7;
    std::vector<double> steps;
    for (std::size_t i = 1; i < lines.size(); ++i) {
      const double step = (lines[i].baseline - lines[i - 1].baseline) / size;
      if (step > least) steps.push_back(step);
    }
    return steps;
  }
  double step() const {
    constexpr double usual = 1.7;
    std::vector<double> all = steps();
    return all.empty() ? usual : median_of(std::move(all));
  }
  // How much the steps differ.
  double unevenness() const {
    STAT_1D all;
    for (const double step : steps()) all.add(step);
    return all.count() > 0 ? all.sd() / step() : 0;
  }
  // The share of the lines that stand in the order of the alphabet.
  double share_sorted() const {
    const auto is_sorted = [&](const TextPiece& line) { return &line == &lines[0] || (&line - 1)->text <= line.text; };
    return share(lines, is_sorted);
  }
  // The share of the lines for which that place is the usual one.
  double share_flush(int (*place)(const TextPiece&)) const {
    std::vector<int> places;
    for (const TextPiece& line : lines) places.push_back(place(line));
    const int usual = median_of(places);
    return share(places, [&](int at) { return std::abs(at - usual) < aligned * size; });
  }
};

// What kind of entry a line is, so that two can be compared.
using Make = std::array<double, 7>;

Make make_of(const TextPiece& line) {
  const std::u16string& text = line.text;
  return {std::log(letters_of(line)),
          2 * digits_of(line),
          ChrUIsUpper(text.front()) ? 1.0 : 0.0,
          (line.word_count() - 1) / std::sqrt(4 * letters_of(line)),
          share(text, ChrUIsUpper),
          is_one_of(text.back(), u".,;:?!") ? 1.0 : 0.0,
          std::ranges::none_of(text, ChrUIsAlpha) ? 1.0 : 0.0};
}

double difference(const Make& a, const Make& b) {
  double sum = 0;
  for (std::size_t i = 0; i < a.size(); ++i) sum += std::abs(a[i] - b[i]);
  return sum;
}

double difference(const TextPiece& a, const TextPiece& b) { return difference(make_of(a), make_of(b)); }

Make mean_make(Lines lines) {
  Make result{};
  for (const TextPiece& line : lines) {
    const Make make = make_of(line);
    for (std::size_t i = 0; i < make.size(); ++i) result[i] += make[i] / lines.size();
  }
  return result;
}

const TextPiece& most_level(const TextPiece& line, Lines others) {
  return *std::ranges::min_element(others, {},
                                   [&](const TextPiece& other) { return std::abs(other.baseline - line.baseline); });
}

// A line of either column, level with each other.
struct Row {
  const TextPiece* left;
  const TextPiece* right;
};

struct PairView {
  Column left;
  Column right;
  tagRECT white;
  std::span<const RLINE> rules;
  // The pairs on either side that share a column with this one; null without any.
  const ColumnPair* before = nullptr;
  const ColumnPair* after = nullptr;
  std::vector<Row> rows;

  double size() const { return left.size; }
};

bool are_level(const TextPiece& a, const TextPiece& b, double size) {
  return std::abs(a.baseline - b.baseline) < aligned * size;
}

std::vector<Row> rows_of(const Column& left, const Column& right) {
  std::vector<Row> rows;
  for (const TextPiece& line : left.lines) {
    const TextPiece& other = most_level(line, right.lines);
    if (are_level(line, other, left.size)) rows.push_back({&line, &other});
  }
  return rows;
}

// How far the lines on the left are from being level with one on the right, in sizes.
double usual_offset(const PairView& pair) {
  std::vector<double> offsets;
  for (const TextPiece& line : pair.left.lines) {
    if (line.box.bottom < pair.right.lines.front().box.top || line.box.top > pair.right.lines.back().box.bottom)
      continue;
    offsets.push_back(std::abs(most_level(line, pair.right.lines).baseline - line.baseline) / pair.size());
  }
  return median_of(std::move(offsets));
}

// Where one cell of a row has more lines than the other, the next row waits for it.
double rows_below_wraps(const PairView& pair) {
  const auto is_in_row = [&](const TextPiece* line) {
    return std::ranges::any_of(pair.rows, [&](const Row& row) { return row.left == line || row.right == line; });
  };
  int count = 0;
  for (std::size_t i = 1; i < pair.rows.size(); ++i)
    count += !is_in_row(pair.rows[i].left - 1) || !is_in_row(pair.rows[i].right - 1);
  return count;
}

double difference_along_rows(const PairView& pair) {
  if (pair.rows.empty()) return difference(pair.left.lines.front(), pair.right.lines.front());
  return mean(pair.rows, [](const Row& row) { return difference(*row.left, *row.right); });
}

double difference_down_columns(const PairView& pair) {
  STAT_1D differences;
  for (const Column* column : {&pair.left, &pair.right}) {
    for (std::size_t i = 1; i < column->lines.size(); ++i)
      differences.add(difference(column->lines[i - 1], column->lines[i]));
  }
  return differences.mean();
}

// An entry and what stands beside the next one.
double difference_across_rows(const PairView& pair) {
  if (pair.rows.size() < 2) return difference_along_rows(pair);
  STAT_1D differences;
  for (std::size_t i = 1; i < pair.rows.size(); ++i)
    differences.add(difference(*pair.rows[i - 1].left, *pair.rows[i].right));
  return differences.mean();
}

double difference_of_columns(const PairView& pair) {
  return difference(mean_make(pair.left.lines), mean_make(pair.right.lines));
}

// To what the lines of each differ among themselves.
double relative_difference_of_columns(const PairView& pair) {
  constexpr double least = 0.2;
  STAT_1D within;
  for (const Column* column : {&pair.left, &pair.right}) {
    const Make usual = mean_make(column->lines);
    within.add(mean(column->lines, [&](const TextPiece& line) { return difference(make_of(line), usual); }));
  }
  return difference_of_columns(pair) / (within.mean() + least);
}

// The lines that begin an entry: with a capital, below a full stop or a short line.
Pieces entries_of(const Column& column) {
  constexpr double longest_last_line = 0.8;  // of the column's width
  Pieces entries;
  for (std::size_t i = 1; i < column.lines.size(); ++i) {
    const TextPiece& above = column.lines[i - 1];
    const bool has_ended = is_one_of(above.text.back(), u".!?") ||
                           above.box.right < column.left + longest_last_line * (column.right - column.left);
    if (has_ended && !begins_small(column.lines[i])) entries.push_back(&column.lines[i]);
  }
  return entries;
}

// The share of the entries that begin side by side.
double share_of_level_entries(const PairView& pair) {
  const Pieces left = entries_of(pair.left);
  const Pieces right = entries_of(pair.right);
  if (left.empty() && right.empty()) return unknown;
  const auto level = std::ranges::count_if(left, [&](const TextPiece* entry) {
    return std::ranges::any_of(right, [&](auto* other) { return are_level(*entry, *other, pair.size()); });
  });
  return static_cast<double>(level) / (left.size() + right.size() - level);
}

double mean_gap(const PairView& pair) {
  if (pair.rows.empty()) return pair.white.width() / pair.size();
  return mean(pair.rows, [&](const Row& row) { return (row.right->box.left - row.left->box.right) / pair.size(); });
}

// Of all shapes in the column that has fewer.
double share_of_common_shapes(const PairView& pair) {
  std::set<std::u16string> shapes[2];
  for (const TextPiece& line : pair.left.lines) shapes[0].insert(shape_of(line));
  for (const TextPiece& line : pair.right.lines) shapes[1].insert(shape_of(line));
  const auto common = std::ranges::count_if(shapes[0], [&](const auto& shape) { return shapes[1].contains(shape); });
  return static_cast<double>(common) / std::min(shapes[0].size(), shapes[1].size());
}

double rules_across(const PairView& pair) {
  const double reach = 1.5 * pair.size();
  const int top = std::min(pair.left.lines.front().box.top, pair.right.lines.front().box.top);
  const int bottom = std::max(pair.left.lines.back().box.bottom, pair.right.lines.back().box.bottom);
  const auto runs_across = [&](const RLINE& rule) {
    return rule.horizontal() && rule.y1 > top - 2 * reach && rule.y1 < bottom + 2 * reach &&
           rule.x1 < pair.white.left - reach && rule.x2 > pair.white.right + reach;
  };
  return static_cast<double>(std::ranges::count_if(pair.rules, runs_across));
}

// The column before this pair, or behind it, may be of the same make as the farther one of the pair.
double difference_to_column_before(const PairView& pair) {
  return pair.before ? difference(mean_make(pair.before->left), mean_make(pair.right.lines)) : unknown;
}
double difference_to_column_behind(const PairView& pair) {
  return pair.after ? difference(mean_make(pair.after->right), mean_make(pair.left.lines)) : unknown;
}

// Where a list of several columns goes on beside itself, the two at the seam differ, and the next but one are alike.
double excess_over_next_but_one(const PairView& pair) {
  STAT_1D others;
  for (const double other : {difference_to_column_before(pair), difference_to_column_behind(pair)})
    if (!std::isnan(other)) others.add(other);
  return others.count() > 0 ? difference_of_columns(pair) - others.mean() : unknown;
}

// A column may go on far below the others, where the next table has a column at the same place.
int foot_of(Lines column, const tagRECT& white) {
  const auto is_below = [&](const TextPiece& line) { return line.box.top > white.bottom; };
  const auto end = std::ranges::find_if(column, is_below);
  return end == column.begin() ? white.bottom : std::prev(end)->baseline;
}

// Lists beside each other seldom end level, and three of them still less.
double greatest_offset_at_foot(const PairView& pair) {
  std::vector<int> feet{pair.left.lines.back().baseline, pair.right.lines.back().baseline};
  if (pair.before) feet.push_back(foot_of(pair.before->left, pair.white));
  if (pair.after) feet.push_back(foot_of(pair.after->right, pair.white));
  const auto [highest, lowest] = std::ranges::minmax(feet);
  return (lowest - highest) / pair.size();
}

struct ColumnMeasure {
  const char* name;
  double (*of)(const Column& column);
};

constexpr ColumnMeasure column_measures[] = {
    {"width", [](const Column& column) { return column.width(); }},
    {"letters of a line", [](const Column& column) { return mean(column.lines, letters_of); }},
    {"step", [](const Column& column) { return column.step(); }},
    {"unevenness", [](const Column& column) { return column.unevenness(); }},
    {"flush left", [](const Column& column) { return column.share_flush([](auto& line) { return line.box.left; }); }},
    {"flush right", [](const Column& column) { return column.share_flush([](auto& line) { return line.box.right; }); }},
    {"centred",
     [](const Column& column) { return column.share_flush([](auto& line) { return line.box.centre_x(); }); }},
    {"with digits", [](const Column& column) { return share(column.lines, has_digit); }},
    {"amounts", [](const Column& column) { return share(column.lines, is_amount); }},
    {"marks", [](const Column& column) { return share(column.lines, has_mark); }},
    {"sorted", [](const Column& column) { return column.share_sorted(); }},
};

struct PairMeasure {
  const char* name;
  double (*of)(const PairView& pair);
};

constexpr PairMeasure pair_measures[] = {
    {"rows", [](const PairView& pair) { return static_cast<double>(pair.rows.size()); }},
    {"rows below wraps", rows_below_wraps},
    {"offset", usual_offset},
    {"offset at the foot",
     [](const PairView& pair) {
       return std::abs(pair.left.lines.back().baseline - pair.right.lines.back().baseline) / pair.size();
     }},
    {"greatest offset at the foot", greatest_offset_at_foot},
    {"level entries", share_of_level_entries},
    {"least width", [](const PairView& pair) { return std::min(pair.left.width(), pair.right.width()); }},
    {"ratio of widths", [](const PairView& pair) { return std::log(pair.left.width() / pair.right.width()); }},
    {"gap", mean_gap},
    {"white to step", [](const PairView& pair) { return pair.white.width() / pair.size() / pair.left.step(); }},
    {"rules across", rules_across},
    {"least digits",
     [](const PairView& pair) {
       return std::min(mean(pair.left.lines, digits_of), mean(pair.right.lines, digits_of));
     }},
    {"rows against columns",
     [](const PairView& pair) { return difference_along_rows(pair) - difference_down_columns(pair); }},
    {"rows against next rows",
     [](const PairView& pair) { return difference_along_rows(pair) - difference_across_rows(pair); }},
    {"difference of columns", relative_difference_of_columns},
    {"difference to column before", difference_to_column_before},
    {"difference to column behind", difference_to_column_behind},
    {"common shapes", share_of_common_shapes},
    {"excess over next but one", excess_over_next_but_one},
    {"letters before",
     [](const PairView& pair) { return pair.before ? mean(pair.before->left, letters_of) : unknown; }},
    {"letters behind", [](const PairView& pair) { return pair.after ? mean(pair.after->right, letters_of) : unknown; }},
    {"figures behind",
     [](const PairView& pair) { return pair.after ? share(pair.after->right, &TextPiece::is_figure) : unknown; }},
    {"white before",
     [](const PairView& pair) {
       return pair.before ? static_cast<double>(pair.before->white.width()) / pair.white.width() : unknown;
     }},
};

bool stand_beside(const ColumnPair& a, const ColumnPair& b) {
  return 2 * a.white.v_overlap(b.white) > std::min(a.white.height(), b.white.height());
}

PairView view_of(const ColumnPair& pair, std::span<const ColumnPair> pairs, std::span<const RLINE> rules) {
  std::vector<int> sizes;
  for (const std::vector<TextPiece>* lines : {&pair.left, &pair.right})
    std::ranges::transform(*lines, std::back_inserter(sizes), &TextPiece::size);
  const double size = median_of(std::move(sizes));
  PairView view{
      .left = {pair.left, size}, .right = {pair.right, size}, .white = pair.white, .rules = rules, .rows = {}};
  view.rows = rows_of(view.left, view.right);
  for (const ColumnPair& other : pairs) {
    if (!stand_beside(pair, other)) continue;
    if (other.white.right <= pair.white.left && (!view.before || other.white.right > view.before->white.right))
      view.before = &other;
    if (other.white.left >= pair.white.right && (!view.after || other.white.left < view.after->white.left))
      view.after = &other;
  }
  return view;
}

}  // namespace

const std::vector<std::string>& column_pair_inputs() {
  static const std::vector<std::string> names = [] {
    std::vector<std::string> all;
    for (const char* side : {"left: ", "right: "})
      for (const ColumnMeasure& measure : column_measures) all.push_back(std::string(side) + measure.name);
    for (const PairMeasure& measure : pair_measures) all.push_back(measure.name);
    return all;
  }();
  return names;
}

void measure_pairs(std::span<ColumnPair> pairs, std::span<const RLINE> rules) {
  for (ColumnPair& pair : pairs) {
    const PairView view = view_of(pair, pairs, rules);
    for (const Column* column : {&view.left, &view.right})
      for (const ColumnMeasure& measure : column_measures)
        pair.inputs.push_back(static_cast<float>(measure.of(*column)));
    for (const PairMeasure& measure : pair_measures) pair.inputs.push_back(static_cast<float>(measure.of(view)));
  }
}

}  // namespace zelk
