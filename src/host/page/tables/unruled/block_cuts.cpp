#include "host/page/tables/unruled/block_cuts.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <limits>
#include <utility>
#include <vector>

#include "host/base/median.h"
#include "host/language/character_classes.h"
#include "host/page/tables/cells/row_breaks.h"
#include "host/page/tables/unruled/block_columns.h"

namespace zelk {
namespace {

constexpr double max_list_offset = 0.4;     // in sizes, between the columns of two lists of one make
constexpr int min_lines_out_of_step = 4;    // that show two columns to be set apart from each other
constexpr double min_section_step = 1.2;    // to the heading, over the usual step between rows
constexpr double aligned_baselines = 0.12;  // in sizes, up to which the baselines of a row may differ

int median_step(const TableBlock& block) {
  std::vector<int> steps;
  for (std::size_t i = 1; i < block.size(); ++i)
    steps.push_back(block[i].front()->baseline - block[i - 1].front()->baseline);
  return median_of(std::move(steps));
}

// A heading over all lists that stand side by side below it, or one over each of them.
bool begins_section(const TableBlock& block, std::size_t index, std::span<const int> folds) {
  if (index == 0 || index + 1 >= block.size()) return false;
  const PieceLine& headings = block[index];
  const TextPiece& first = *headings.front();
  if (headings.size() > 1 && headings.size() != folds.size() + 1) return false;
  for (std::size_t i = 0; i < headings.size(); ++i) {
    if (column_of(*headings[i], folds) != static_cast<int>(i) || ChrUIsLower(headings[i]->text.front())) return false;
  }
  const int step = first.baseline - block[index - 1].front()->baseline;
  const PieceLine& row = block[index + 1];
  const auto in_next_list = std::ranges::count_if(row, [&](auto* piece) { return piece->box.left > folds.front(); });
  return (first.bold || step > min_section_step * median_step(block)) && in_next_list > 1 &&
         in_next_list < std::ssize(row);
}

// From a piece to the one beyond the gutter, in sizes.
struct Step {
  double drop;
  double distance;
};

}  // namespace

TableBlock side_of(const TableBlock& block, int cut, bool left) {
  Pieces pieces;
  for (const PieceLine& line : block) {
    std::ranges::copy_if(line, std::back_inserter(pieces),
                         [&](auto* piece) { return (piece->box.left < cut) == left; });
  }
  return table_lines_of(std::move(pieces));
}

std::vector<TableBlock> lists_of(const TableBlock& block, std::span<const int> folds) {
  // Each list of a price list has its own headings, of which two may stand level by chance. One that stands alone in a
  // further list shows that each is read to its end.
  const bool have_own_sections = std::ranges::any_of(block, [&](const PieceLine& line) {
    return line.size() == 1 && line.front()->bold && column_of(*line.front(), folds) > 0;
  });
  std::vector<TableBlock> lists;
  std::size_t first = 0;
  for (std::size_t next = 1; next <= block.size(); ++next) {
    if (next < block.size() && (have_own_sections || !begins_section(block, next, folds))) continue;
    TableBlock rest(block.begin() + first, block.begin() + next);
    for (const int fold : folds) {
      lists.push_back(side_of(rest, fold, true));
      rest = side_of(rest, fold, false);
    }
    lists.push_back(std::move(rest));
    first = next;
  }
  return lists;
}

std::optional<int> edge_of_labelled_box(const TableBlock& stack, std::span<const int> gutters) {
  if (gutters.size() != 2) return {};
  const std::vector<BlockColumn> columns = columns_of(stack, gutters);
  if (columns[0].pieces.size() != 1 || !has_bold_labels(std::span(columns).last(2))) return {};
  return gutters[0];
}

std::optional<int> edge_of_next_column(const TableBlock& stack, std::span<const int> gutters, const Pieces& prose) {
  constexpr int farthest_text = 12;  // in sizes
  if (gutters.empty()) return {};
  const Pieces last = columns_of(stack, gutters).back().pieces;
  if (last.empty() || 2 * last.size() > stack.size() || std::ranges::any_of(last, &TextPiece::is_figure)) return {};
  const tagRECT bounds = bounds_of(stack);
  const TextPiece& first = *last.front();
  const bool is_flush = std::ranges::any_of(prose, [&](const TextPiece* line) {
    const int gap = std::max(line->box.top, bounds.top) - std::min(line->box.bottom, bounds.bottom);
    return std::abs(line->box.left - first.box.left) < first.size && gap <= farthest_text * first.size;
  });
  return is_flush ? std::optional(gutters.back()) : std::nullopt;
}

std::optional<std::size_t> widest_break(const TableBlock& stack) {
  constexpr double min_excess = 1.3;
  constexpr std::size_t min_lines = 4;
  if (stack.size() < min_lines) return {};
  std::vector<int> steps;
  for (std::size_t i = 1; i < stack.size(); ++i)
    steps.push_back(stack[i].front()->baseline - stack[i - 1].front()->baseline);
  const auto widest = std::ranges::max_element(steps);
  const std::size_t after = widest - steps.begin() + 1;
  return *widest >= min_excess * median_of(steps) ? std::optional(after) : std::nullopt;
}

std::optional<std::size_t> line_around_prose(const TableBlock& stack, const Pieces& prose) {
  tagRECT bounds;
  for (std::size_t i = 0; i < stack.size(); ++i) {
    bounds |= bounds_of(stack[i]);
    const auto is_inside = [&](const TextPiece* piece) {
      return bounds.contains_pixel(piece->box.centre_x(), piece->box.centre_y());
    };
    if (i > 0 && std::ranges::any_of(prose, is_inside)) return i;
  }
  return {};
}

// Its last word stands at the outer edge. A heading begins with its column or is centred over it, unless it is one of
// figures.
bool begins_with_running_head(const TableBlock& stack, std::span<const int> gutters, std::span<const RLINE> rules) {
  if (stack.size() < 2 || gutters.empty() || stack.front().size() < 2) return false;
  const BlockColumn column = columns_of({stack.begin() + 1, stack.end()}, gutters).back();
  const std::vector<int> row_rules = row_rules_in(bounds_of(stack), rules);
  const TextPiece& last = *stack.front().back();
  return !row_rules.empty() && row_rules.front() < stack[1].front()->baseline && !column.pieces.empty() &&
         !column.holds_figures() && last.box.left - column.left() > last.size &&
         last.box.centre_x() - bounds_of(column.pieces).centre_x() > last.size;
}

}  // namespace zelk
