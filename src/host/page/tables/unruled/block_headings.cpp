#include "host/page/tables/unruled/block_headings.h"

#include <algorithm>
#include <iterator>
#include <set>
#include <vector>

#include "host/page/tables/unruled/block_columns.h"

namespace zelk {
namespace {

void add_to(TableBlock& table, Pieces pieces) {
  for (const PieceLine& line : table) pieces.insert(pieces.end(), line.begin(), line.end());
  table = table_lines_of(std::move(pieces));
}

// All of them, but the labels may go without a heading.
bool fills_columns(const PieceLine& line, std::span<const int> gutters) {
  std::set<int> columns;
  for (const TextPiece* piece : line) columns.insert(column_of(*piece, gutters));
  return gutters.size() > 1 && columns.size() == gutters.size() + columns.contains(0) &&
         std::ranges::none_of(line, [&](const TextPiece* piece) { return crosses_gutter(*piece, gutters); });
}

// The text closest above a table.
class LineAbove {
 public:
  LineAbove(const TableBlock& table, const Pieces& free_pieces, std::span<const RLINE> rules)
      : table_(table), bounds_(bounds_of(table)), first_(*table.front().front()), rules_(rules) {
    Pieces close;
    std::ranges::copy_if(free_pieces, std::back_inserter(close), [&](const TextPiece* piece) {
      const int step = first_.baseline - piece->baseline;
      return !piece->prose && step > 0 && step < farthest * piece->size && piece->box.h_overlap(bounds_) > 0;
    });
    if (!close.empty()) line_ = lines_of(std::move(close)).back();
  }

  bool is_heading() const {
    if (line_.empty()) return false;
    const bool is_ruled =
        std::ranges::any_of(line_, [&](const TextPiece* piece) { return has_rule_of_its_own(*piece); });
    return (!is_cut_off() && (is_ruled || is_below_top_rule())) || fills_columns(line_, find_gutters(table_));
  }

  // And what stands beside the headings, as the second line of "Age group" does.
  PieceLine with_rest(const Pieces& free_pieces) const {
    const tagRECT grown = bounds_ | bounds_of(line_);
    PieceLine all = line_;
    std::ranges::copy_if(free_pieces, std::back_inserter(all), [&](const TextPiece* piece) {
      return !piece->prose && grown.contains(piece->box) && std::ranges::find(line_, piece) == line_.end();
    });
    return all;
  }

 private:
  static constexpr double farthest = 4;  // in sizes

  bool runs_across(const RLINE& rule) const {
    return rule.horizontal() && rule.x1 <= first_.box.left + first_.size && rule.x2 >= bounds_.right - first_.size;
  }

  // It lies under the heading and the columns that belong to it, but not under the first.
  bool has_rule_of_its_own(const TextPiece& piece) const {
    return std::ranges::any_of(rules_, [&](const RLINE& rule) {
      return rule.horizontal() && rule.y1 >= piece.baseline && rule.y1 <= bounds_.top + first_.size / 2 &&
             rule.x1 > first_.box.left + first_.size && rule.x2 <= bounds_.right + farthest * first_.size &&
             rule.x1 <= piece.box.left + piece.size && rule.x2 >= piece.box.right - piece.size;
    });
  }

  bool is_below_top_rule() const {
    return line_.size() > 1 && std::ranges::any_of(rules_, [&](const RLINE& rule) {
             const int rise = bounds_of(line_).top - rule.y1;
             return runs_across(rule) && rise > 0 && rise < farthest * first_.size;
           });
  }

  bool is_cut_off() const {
    return std::ranges::any_of(rules_, [&](const RLINE& rule) {
      return runs_across(rule) && rule.y1 > line_.front()->baseline && rule.y1 < bounds_.top + first_.size / 2;
    });
  }

  const TableBlock& table_;
  const tagRECT bounds_;
  const TextPiece& first_;
  const std::span<const RLINE> rules_;
  PieceLine line_;
};

}  // namespace

void take_in_headings(TableBlock& table, const Pieces& free_pieces) {
  constexpr double widest_step = 2;  // in sizes
  const std::vector<int> gutters = find_gutters(table);
  Pieces headings;
  for (const BlockColumn& column : columns_of(table, gutters)) {
    if (!column.holds_figures()) continue;
    const TextPiece* top = column.pieces.front();
    const auto goes_before = [&](const TextPiece* piece) {
      return !piece->is_figure() && !piece->prose && piece->baseline < top->baseline &&
             top->baseline - piece->baseline < widest_step * top->size && piece->box.h_overlap(top->box) > 0 &&
             column_of(*piece, gutters) == column_of(*top, gutters) && !crosses_gutter(*piece, gutters);
    };
    while (!top->is_figure()) {
      const auto next = std::ranges::find_if(free_pieces, goes_before);
      if (next == free_pieces.end()) break;
      headings.push_back(top = *next);
    }
  }
  // What stands beside one of them is no less a part of the table.
  const tagRECT grown = bounds_of(table) | bounds_of(headings);
  std::ranges::copy_if(free_pieces, std::back_inserter(headings), [&](const TextPiece* piece) {
    return !piece->prose && grown.contains(piece->box) && std::ranges::find(headings, piece) == headings.end();
  });
  if (!headings.empty()) add_to(table, std::move(headings));
}

void take_in_stacked_headings(TableBlock& table, Pieces& free_pieces) {
  constexpr std::size_t min_columns = 3;
  constexpr std::size_t max_lines = 6;
  constexpr double farthest = 4;       // in sizes, from the first row
  constexpr double widest_wrap = 1.8;  // in sizes
  const std::vector<int> gutters = find_gutters(table);
  if (gutters.size() + 1 < min_columns) return;
  const tagRECT bounds = bounds_of(table);
  int below = table.front().front()->baseline;
  // "Persons Persons Persons" over "trained counseled tested" looks much like a justified paragraph, but a real one
  // runs across the gutters.
  Pieces above;
  std::ranges::copy_if(free_pieces, std::back_inserter(above), [&](const TextPiece* piece) {
    return piece->baseline < below && piece->box.h_overlap(bounds) > 0;
  });

  const std::vector<PieceLine> lines = lines_of(std::move(above));
  Pieces headings;
  std::set<int> columns;
  std::size_t count = 0;
  for (auto line = lines.rbegin(); line != lines.rend(); ++line, ++count) {
    const TextPiece& first = *line->front();
    const auto is_heading = [&](const TextPiece* piece) {
      return !piece->is_figure() && !crosses_gutter(*piece, gutters);
    };
    if (below - first.baseline > (headings.empty() ? farthest : widest_wrap) * first.size) break;
    if (!std::ranges::all_of(*line, is_heading)) break;
    for (const TextPiece* piece : *line) columns.insert(column_of(*piece, gutters));
    headings.insert(headings.end(), line->begin(), line->end());
    below = first.baseline;
  }
  if (count < 2 || count > max_lines || columns.size() != gutters.size() + 1) return;
  std::erase_if(free_pieces,
                [&](const TextPiece* piece) { return std::ranges::find(headings, piece) != headings.end(); });
  add_to(table, std::move(headings));
}

void take_in_spanning_headings(TableBlock& table, Pieces& free_pieces, std::span<const RLINE> rules) {
  while (true) {
    LineAbove above(table, free_pieces, rules);
    if (!above.is_heading()) return;
    PieceLine line = above.with_rest(free_pieces);
    std::erase_if(free_pieces, [&](const TextPiece* piece) { return std::ranges::find(line, piece) != line.end(); });
    add_to(table, std::move(line));
  }
}

}  // namespace zelk
