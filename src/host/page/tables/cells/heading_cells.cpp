// Pieces that follow each other in one column, with no rule in between, are one heading unless the upper one stands
// over further columns. What does so is widened to the rule below it, or until it is centred, and then all are laid on
// a grid of levels.
#include "host/page/tables/cells/heading_cells.h"

#include <algorithm>
#include <cstdlib>
#include <map>
#include <set>
#include <string_view>
#include <tuple>
#include <utility>

#include "host/language/character_classes.h"
#include "host/language/is_one_of.h"
#include "host/page/tables/cells/column_spans.h"
#include "host/page/tables/cells/row_breaks.h"
#include "host/page/tables/cells/text_grid.h"

namespace zelk {
namespace {

constexpr std::size_t most_heading_lines = 8;
constexpr double widest_heading_wrap = 2.6;  // in sizes, between the lines of one heading
constexpr double lowest_heading_rule = 1.5;  // in sizes, from a baseline to the rule under it

struct Heading {
  std::u16string_view text;
  tagRECT box;
  int baseline = 0;  // of the last line
  int size = 0;
  int first = 0;  // column
  int last = 0;

  bool covers(int column) const { return first <= column && column <= last; }
  bool shares_columns(const Heading& other) const { return first <= other.last && other.first <= last; }
};

using HeadingLine = std::vector<Heading>;

Heading heading_of(const TextPiece& piece, std::span<const int> gutters) {
  // A heading may hang a little over its column.
  const int slack = piece.size / 3;
  const auto column_at = [&](int x) {
    return static_cast<int>(std::ranges::upper_bound(gutters, x) - gutters.begin());
  };
  const int first = column_at(std::min(piece.box.left + slack, piece.box.centre_x()));
  return {piece.text, piece.box, piece.baseline,
          piece.size, first,     std::max(first, column_at(piece.box.right - slack))};
}

bool is_rule_between(const Heading& above, const Heading& below, std::span<const RLINE> rules) {
  return std::ranges::any_of(rules, [&](const RLINE& rule) {
    const int shared = std::min(rule.x2, above.box.right) - std::max(rule.x1, above.box.left);
    return rule.horizontal() && rule.y1 > above.baseline - above.size / 2 &&
           rule.y1 < below.baseline - below.size / 2 && 2 * shared > above.box.width();
  });
}

// The lines of one heading begin, end or are centred at the same place. What is centred over two columns may stand over
// one of them, too, but not like that.
bool may_go_on(const Heading& above, const Heading& below, std::span<const RLINE> rules) {
  const int farthest_off = below.size / 2;
  const bool is_aligned = std::abs(above.box.left - below.box.left) <= farthest_off ||
                          std::abs(above.box.right - below.box.right) <= farthest_off ||
                          std::abs(above.box.centre_x() - below.box.centre_x()) <= farthest_off;
  return is_aligned && above.first == below.first && above.last == below.last && !is_rule_between(above, below, rules);
}

// "Number" and "Share" beside another "Number" and "Share" are the same but for what stands over one of each.
bool parts_equal_headings(const HeadingLine& line, const HeadingLine& below) {
  std::map<std::u16string_view, std::set<std::u16string_view>> texts_over;
  std::set<std::u16string_view> bare;
  for (const Heading& heading : below) {
    const auto over = std::ranges::find_if(line, [&](const Heading& other) { return other.shares_columns(heading); });
    if (over == line.end()) {
      bare.insert(heading.text);
    } else {
      texts_over[heading.text].insert(over->text);
    }
  }
  return std::ranges::any_of(texts_over, [](const auto& entry) { return entry.second.size() > 1; }) &&
         std::ranges::any_of(
             bare, [&](std::u16string_view text) { return std::ranges::count(below, text, &Heading::text) > 1; });
}

// From the top.
std::vector<Heading> join_wrapped(std::span<const Pieces> lines, std::span<const int> gutters,
                                  std::span<const RLINE> rules) {
  std::vector<Heading> joined;
  HeadingLine above;
  for (const Pieces& line : lines) {
    HeadingLine headings;
    for (const TextPiece* piece : line) headings.push_back(heading_of(*piece, gutters));
    const auto begun = [&](const Heading& next) {
      return std::find_if(joined.rbegin(), joined.rend(),
                          [&](const Heading& heading) { return may_go_on(heading, next, rules); });
    };
    const auto is_far_below = [&](const Heading& next) {
      const auto start = begun(next);
      return start != joined.rend() && next.baseline - start->baseline >= widest_heading_wrap * next.size;
    };
    // The units below all headings may be close to those that wrap.
    const bool begins_level = parts_equal_headings(above, headings) || std::ranges::any_of(headings, is_far_below);
    for (const Heading& next : headings) {
      const auto start = begun(next);
      if (begins_level || start == joined.rend()) {
        joined.push_back(next);
      } else {
        start->box |= next.box;
        start->baseline = next.baseline;
      }
    }
    above = std::move(headings);
  }
  return joined;
}

class HeadingGrid {
 public:
  HeadingGrid(std::vector<Heading> headings, std::vector<ColumnExtent> columns, std::span<const RLINE> rules)
      : headings_(std::move(headings)), columns_(std::move(columns)), rules_(rules) {}

  std::vector<CELL_INFO> run(const tagRECT& area, std::span<const int> gutters) {
    const std::vector<Heading> given = headings_;
    for (std::size_t i = 0; i < given.size(); ++i) {
      if (is_over_others(given[i], given)) std::tie(headings_[i].first, headings_[i].last) = span_of(given[i], given);
    }
    std::vector<int> xs{area.left};
    xs.insert(xs.end(), gutters.begin(), gutters.end());
    xs.push_back(area.right);
    std::vector<int> ys = levels();
    ys.insert(ys.begin(), area.top);
    ys.push_back(area.bottom);
    return cells_at(xs, ys);
  }

 private:
  static bool is_over_others(const Heading& heading, const std::vector<Heading>& all) {
    return std::ranges::any_of(all, [&](const Heading& other) {
      return other.box.centre_y() > heading.box.bottom && other.shares_columns(heading);
    });
  }

  const RLINE* rule_under(const Heading& heading) const {
    const auto is_under = [&](const RLINE& rule) {
      const int drop = rule.y1 - heading.baseline;
      return rule.horizontal() && drop > 0 && drop <= lowest_heading_rule * heading.size &&
             rule.x1 <= heading.box.left + heading.size && rule.x2 >= heading.box.right - heading.size;
    };
    const auto rule = std::ranges::find_if(rules_, is_under);
    return rule == rules_.end() ? nullptr : &*rule;
  }

  // The first and the last column.
  std::pair<int, int> span_of(const Heading& heading, const std::vector<Heading>& all) const {
    std::vector<const Heading*> beside;
    for (const Heading& other : all) {
      if (&other != &heading && other.box.v_overlap(heading.box) > 0 && is_over_others(other, all))
        beside.push_back(&other);
    }
    const RLINE* rule = rule_under(heading);
    const auto is_nearer_to = [&](int x, const Heading* other) {
      return std::abs(other->box.centre_x() - x) < std::abs(heading.box.centre_x() - x);
    };
    const auto is_free = [&](int column) {
      const int x = columns_[column].centre();
      if (rule && (x < rule->x1 || x > rule->x2)) return false;
      return std::ranges::none_of(all,
                                  [&](const Heading& other) {
                                    return &other != &heading && other.box.v_overlap(heading.box) > 0 &&
                                           other.covers(column);
                                  }) &&
             std::ranges::none_of(beside, [&](const Heading* other) { return is_nearer_to(x, other); });
    };
    int first = heading.first;
    int last = heading.last;
    while (first > 1 && is_free(first - 1)) --first;
    while (last + 1 < std::ssize(columns_) && is_free(last + 1)) ++last;
    if (rule) return {first, last};

    return centred_span(heading.box, heading.size, columns_, {heading.first, heading.last}, {first, last});
  }

  // The fewest heights that part each heading from the next one below it.
  std::vector<int> levels() const {
    std::vector<std::pair<int, int>> gaps;  // the lower end first
    for (const Heading& above : headings_) {
      for (const Heading& below : headings_) {
        if (!above.shares_columns(below) || below.box.centre_y() <= above.box.bottom) continue;
        gaps.emplace_back(std::max(below.box.top, above.box.bottom), above.box.bottom);
      }
    }
    std::ranges::sort(gaps);
    std::vector<int> heights;
    for (const auto& [bottom, top] : gaps) {
      if (heights.empty() || heights.back() < top) heights.push_back(bottom);
    }
    return heights;
  }

  std::vector<CELL_INFO> cells_at(const std::vector<int>& xs, const std::vector<int>& ys) const {
    const std::size_t column_count = xs.size() - 1;
    const std::size_t level_count = ys.size() - 1;
    std::vector<bool> taken(column_count * level_count);
    std::vector<CELL_INFO> cells;
    const auto add = [&](std::size_t first, std::size_t last, std::size_t top, std::size_t bottom) {
      for (std::size_t level = top; level <= bottom; ++level) {
        for (std::size_t column = first; column <= last; ++column) taken[level * column_count + column] = true;
      }
      cells.emplace_back().rect = {xs[first], ys[top], xs[last + 1], ys[bottom + 1]};
    };
    const auto level_at = [&](int y) {
      return static_cast<std::size_t>(std::upper_bound(ys.begin() + 1, ys.end() - 1, y) - ys.begin() - 1);
    };
    for (const Heading& heading : headings_) {
      std::size_t top = 0;
      std::size_t bottom = level_count - 1;
      for (const Heading& other : headings_) {
        if (&other == &heading || !other.shares_columns(heading)) continue;
        if (other.box.centre_y() < heading.box.centre_y()) top = std::max(top, level_at(other.box.centre_y()) + 1);
        if (other.box.centre_y() > heading.box.centre_y()) bottom = std::min(bottom, level_at(heading.box.centre_y()));
      }
      bool is_free = top <= bottom;
      for (std::size_t level = top; level <= bottom; ++level) {
        for (int column = heading.first; column <= heading.last; ++column)
          is_free = is_free && !taken[level * column_count + column];
      }
      if (is_free) add(heading.first, heading.last, top, bottom);
    }
    for (std::size_t place = 0; place < taken.size(); ++place) {
      const std::size_t column = place % column_count;
      const std::size_t level = place / column_count;
      if (!taken[place]) add(column, column, level, level);
    }
    return cells;
  }

  std::vector<Heading> headings_;
  std::vector<ColumnExtent> columns_;
  std::span<const RLINE> rules_;
};

// "2019", "Q1" and the second line of "per 100g" head columns as often as they are entries. "1250" hardly does.
bool may_head_column(std::u16string_view text) {
  constexpr std::size_t longest = 4;
  if (text.size() > longest || !std::ranges::all_of(text, ChrUIsAlNum)) return false;
  const bool is_year = text.starts_with(u"19") || text.starts_with(u"20");
  return ChrUIsAlpha(text.front()) || (text.size() == longest && (is_year || ChrUIsAlpha(text.back())));
}

// What no heading holds: an amount, the dash of an empty entry, or "To: Hill Farm" in the details above a table.
bool has_entry(const Pieces& line) {
  return std::ranges::any_of(line, [](const TextPiece* piece) {
    const std::u16string_view text = piece->text;
    return (piece->is_figure() && !may_head_column(text)) || text.find(u": ") != text.npos ||
           (text.size() == 1 && is_one_of(text.front(), u"-–—"));
  });
}

// Without a rule below them: they end where the rows begin to have labels. Lines below the heading of the labels could
// be rows of the first one, but stand closer to each other than to the next.
std::size_t count_unruled_headings(std::span<const Pieces> lines, std::span<const int> gutters) {
  constexpr std::size_t min_columns = 3;
  constexpr double min_step_to_row = 1.2;  // in steps between their own lines
  const auto has_label = [&](const Pieces& line) { return column_of(*line.front(), gutters) == 0; };
  if (gutters.size() + 1 < min_columns) return 0;
  const auto body = std::ranges::find_if(lines, has_entry);
  if (body == lines.end()) return 0;
  std::span headings(lines.begin(), body);
  // A subheading, a label that wraps, or "(in millions)".
  const auto is_subheading = [&](const Pieces& line) {
    return line.size() == 1 && (has_label(line) || line.front()->text.find_last_of(u'(') == 0);
  };
  while (!headings.empty() && is_subheading(headings.back())) headings = headings.first(headings.size() - 1);
  const std::size_t count = headings.size();
  if (count < 2 || count > most_heading_lines || std::ranges::count_if(headings, has_label) > 1) return 0;
  if (std::ranges::any_of(headings, [&](const Pieces& line) { return has_shared_column(line, gutters); })) return 0;
  const TextPiece& row = *lines[count].front();
  int widest_step = 0;
  for (std::size_t i = 1; i < count; ++i)
    widest_step = std::max(widest_step, headings[i].front()->baseline - headings[i - 1].front()->baseline);
  const bool is_apart = row.baseline - headings.back().front()->baseline >= min_step_to_row * widest_step;
  const bool ends_with_label = std::ranges::none_of(headings.first(count - 1), has_label);
  return (ends_with_label || is_apart) && has_label(lines[count]) && widest_step < widest_heading_wrap * row.size
             ? count
             : 0;
}

}  // namespace

std::size_t count_headings(std::span<const Pieces> lines, std::span<const int> gutters, std::span<const RLINE> rules) {
  if (lines.size() < 2 || gutters.empty()) return 0;
  // The rule under a heading over several columns leaves out the first.
  int left = gutters.front();
  for (const Pieces& line : lines) left = std::min(left, line.front()->box.left + line.front()->size);
  int end = lines.back().front()->baseline;
  for (const RLINE& rule : rules) {
    const bool is_below_line = rule.y1 > lines.front().front()->baseline;
    if (rule.horizontal() && is_below_line && rule.x1 < left && rule.x2 > gutters.back()) end = std::min(end, rule.y1);
  }
  const auto body = std::ranges::find_if(lines, [&](const Pieces& line) { return line.front()->baseline > end; });
  if (body == lines.end()) return count_unruled_headings(lines, gutters);
  const std::span headings(lines.begin(), body);
  const TextPiece* label = nullptr;
  int labels = 0;
  int entries = 0;
  bool has_figures = false;
  for (const Pieces& line : headings) {
    const TextPiece& first = *line.front();
    entries += has_entry(line);
    has_figures |= has_figure(line);
    if (column_of(first, gutters) > 0) continue;
    if (label && first.baseline - label->baseline >= widest_heading_wrap * first.size) return 0;
    label = &first;
    ++labels;
  }
  // A heading may be a year, but "Item" and "Price" with "Saw" and "12.50" below them are two rows.
  const bool has_rows = entries > 1 || ((entries > 0 || has_figures) && labels > 1);
  return headings.size() <= most_heading_lines && !has_rows ? headings.size() : 0;
}

std::vector<CELL_INFO> heading_cells(std::span<const Pieces> lines, std::size_t count, const tagRECT& area,
                                     std::span<const int> gutters, std::span<const RLINE> rules) {
  return HeadingGrid(join_wrapped(lines.first(count), gutters, rules), column_extents(lines, gutters, area), rules)
      .run(area, gutters);
}

}  // namespace zelk
