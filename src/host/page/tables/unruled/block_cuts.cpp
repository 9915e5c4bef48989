#include "host/page/tables/unruled/block_cuts.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <limits>
#include <utility>
#include <vector>

#include "host/base/median.h"
#include "host/language/character_classes.h"
#include "host/language/is_one_of.h"
#include "host/page/tables/unruled/block_columns.h"
#include "host/page/tables/unruled/prose_lines.h"

namespace zelk {
namespace {

constexpr double max_list_offset = 0.4;     // in sizes, between the columns of two lists of one make
constexpr int min_lines_out_of_step = 4;    // that show two columns to be set apart from each other
constexpr double min_section_step = 1.2;    // to the heading, over the usual step between rows
constexpr double aligned_baselines = 0.12;  // in sizes, up to which the baselines of a row may differ

// Entries and what they lead to: a price, a page, a meaning that is much longer, or a fact, which may be of any kind.
bool is_list(std::span<const BlockColumn> columns) {
  const BlockColumn& first = columns.front();
  return std::ranges::any_of(columns, [&](const BlockColumn& column) {
    return column.holds_figures() != first.holds_figures() ||
           (!first.holds_figures() &&
            (column.mean_length() >= min_length_ratio * first.mean_length() || column.holds_facts()));
  });
}

// As far from its list's first column as its twin is. Prices keep their right edges in line.
bool stands_like(const BlockColumn& twin, const BlockColumn& column, int pitch) {
  const tagRECT box = bounds_of(column.pieces);
  const tagRECT twin_box = bounds_of(twin.pieces);
  const double tolerance = max_list_offset * column.pieces.front()->size;
  return std::min(std::abs(twin_box.left - box.left - pitch), std::abs(twin_box.right - box.right - pitch)) <=
         tolerance;
}

// "Price" over the prices shows a table, unless all lists have the same headings.
bool has_headings_of_its_own(std::span<const BlockColumn> list, std::span<const BlockColumn> twin) {
  const auto is_headed = [](const BlockColumn& column) {
    return column.holds_figures() && !column.holds_facts() &&
           std::ranges::none_of(column.pieces.front()->text, ChrUIsDigit);
  };
  const auto heading = [](const BlockColumn& column) { return column.pieces.front()->text; };
  return (std::ranges::any_of(list, is_headed) || std::ranges::any_of(twin, is_headed)) &&
         !std::ranges::equal(list, twin, {}, heading, heading);
}

// "Starters" may stand between the columns of a bill of fare and be taken for one more.
TableBlock without_large_headings(const TableBlock& block) {
  constexpr double max_size_ratio = 1.25;
  Pieces pieces;
  for (const PieceLine& line : block) pieces.insert(pieces.end(), line.begin(), line.end());
  std::vector<int> sizes;
  for (const TextPiece* piece : pieces) sizes.push_back(piece->size);
  const int usual_size = median_of(std::move(sizes));
  std::erase_if(pieces, [&](const TextPiece* piece) { return piece->size > max_size_ratio * usual_size; });
  return table_lines_of(std::move(pieces));
}

// Two lines that overlap in height, one wholly to the left of the gutter and one wholly to the right.
bool are_interleaved(const PieceLine& above, const PieceLine& below, int gutter) {
  const auto is_left = [&](const TextPiece* piece) { return piece->box.left < gutter; };
  return below.front()->baseline - above.front()->baseline < above.front()->size &&
         is_left(above.front()) == is_left(above.back()) && is_left(below.front()) == is_left(below.back()) &&
         is_left(above.front()) != is_left(below.front());
}

// The words of two languages are of one kind and length, but those of a pair stand close together.
bool stand_apart(std::span<const BlockColumn> list, std::span<const BlockColumn> twin) {
  constexpr double min_ratio = 1.2;
  const auto is_paired = [](std::span<const BlockColumn> pair) {
    return pair[0].pieces.size() == pair[1].pieces.size() && !pair[1].holds_figures();
  };
  return list.size() == 2 && is_paired(list) && is_paired(twin) &&
         twin[0].left() - list[1].left() >= min_ratio * (list[1].left() - list[0].left());
}

bool are_lists_of_one_make(std::span<const BlockColumn> list, std::span<const BlockColumn> twin) {
  const bool are_lists = is_list(list) && is_list(twin);
  if (!(are_lists || stand_apart(list, twin)) || has_headings_of_its_own(list, twin)) return false;
  const int pitch = twin[0].left() - list[0].left();
  bool stand_alike = true;
  for (std::size_t i = 0; i < list.size(); ++i) {
    // What the facts are about is all of one kind.
    const bool hold_facts = i > 0 && (list[i].holds_facts() || twin[i].holds_facts());
    if (!hold_facts && list[i].holds_figures() != twin[i].holds_figures()) return false;
    if (!is_about(twin[i].left() - list[i].left(), pitch)) return false;
    stand_alike &= stands_like(twin[i], list[i], pitch);
  }
  // Two columns of one table may be alike by chance, but hardly as wide or as far apart as well. Item numbers grow
  // wider.
  const bool numbered = list[0].counts_up() && twin[0].counts_up();
  const bool priced = list.front().holds_figures() != list.back().holds_figures();
  const bool as_wide = is_about(bounds_of(list[0].pieces).width(), bounds_of(twin[0].pieces).width());
  return stand_alike || (are_lists && priced && (numbered || as_wide));
}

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

// What belongs to an entry of two lines may stand half way between them.
int level_of(const TextPiece& piece, const PieceLine& line) {
  const auto is_other_half = [&](const TextPiece* other) {
    return other != &piece && other->box.h_overlap(piece.box) > 0;
  };
  const auto other = std::ranges::find_if(line, is_other_half);
  return other == line.end() ? piece.baseline : (piece.baseline + (*other)->baseline) / 2;
}

// From the pieces before the gutter down to those from `first` on, in sizes. An old-style 7 and ditto marks hardly tell
// where the line is, but what stands beside them does.
double least_drop(const PieceLine& line, std::size_t first) {
  double least = std::numeric_limits<double>::max();
  for (const TextPiece* left : std::span(line).first(first)) {
    for (const TextPiece* right : std::span(line).subspan(first)) {
      const double drop = (level_of(*right, line) - level_of(*left, line)) / static_cast<double>(right->size);
      if (std::abs(drop) < std::abs(least)) least = drop;
    }
  }
  return least;
}

std::ptrdiff_t count_in_step(const std::vector<double>& drops) {
  const double usual = median_of(drops);
  return std::ranges::count_if(drops, [&](double drop) { return std::abs(drop - usual) <= aligned_baselines; });
}

// Those of a glossary may begin with a noun or an adjective. They have no sentences, and the next one begins however
// much room there is behind the last. That of running text may seem to have room here and there.
bool holds_meanings(const BlockColumn& column) {
  const auto has_stop = [](const TextPiece* line) { return line->text.find(u'.') != line->text.npos; };
  const int right = bounds_of(column.pieces).right;
  int begin_small = 0;
  int behind_room = 0;
  for (std::size_t i = 1; i < column.pieces.size(); ++i) {
    const TextPiece& line = *column.pieces[i];
    if (!ChrUIsLower(line.text.front())) continue;
    ++begin_small;
    behind_room += has_room_for_word_of(line, *column.pieces[i - 1], right);
  }
  return column.share(has_stop) == 0 && behind_room > 0 && 2 * behind_room >= begin_small;
}

// Each line begins with a name or a date, such as "Customer" or "12 May", but for a heading. Of an address only some
// lines have a number.
bool names_rows(const BlockColumn& column, const TableBlock& stack) {
  if (column.pieces.size() != stack.size()) return false;
  const bool is_headed = std::ranges::none_of(stack.front(), has_number);
  const std::span names = std::span(column.pieces).subspan(is_headed);
  const auto numbered = std::ranges::count_if(names, has_number);
  return numbered == 0 || numbered == std::ssize(names);
}

}  // namespace

TableBlock side_of(const TableBlock& block, int cut, bool left) {
  Pieces pieces;
  for (const PieceLine& line : block) {
    std::ranges::copy_if(line, std::back_inserter(pieces),
                         [&](auto* piece) { return (piece->box.left < cut) == left; });
  }
  return table_lines_of(std::move(pieces));
}

std::vector<int> folds_of(const TableBlock& block) {
  TableBlock rows = without_large_headings(block);
  std::erase_if(rows, [](const PieceLine& line) { return line.size() < 2; });
  const std::vector<int> gutters = find_gutters(rows);
  const std::vector<BlockColumn> columns = columns_of(rows, gutters);
  if (std::ssize(rows) < min_table_rows || mark_order(rows, gutters) == MarkOrder::along_rows) return {};
  if (std::ranges::any_of(columns, [](const BlockColumn& column) { return column.pieces.empty(); })) return {};
  for (std::size_t width = 2; 2 * width <= columns.size(); ++width) {
    if (columns.size() % width != 0) continue;
    const auto list = [&](std::size_t first) { return std::span(columns).subspan(first, width); };
    std::vector<int> folds;
    std::size_t next = width;
    for (; next < columns.size() && are_lists_of_one_make(list(next - width), list(next)); next += width)
      folds.push_back(gutters[next - 1]);
    if (next == columns.size()) return folds;
  }
  return {};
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

// Lines of two columns that each keep their own pace soon overlap without standing level. Those of a table never do,
// though its prices may drop from row to row against the items, where the page leans more at its foot than at its top.
std::optional<int> unrelated_columns(const TableBlock& block, std::span<const int> gutters) {
  constexpr int lines_of_address = 3;
  const auto has_word = [](const PieceLine& line) { return std::ranges::any_of(line, &TextPiece::has_word); };
  for (const int gutter : gutters) {
    std::vector<double> drops;
    int interleaved = 0;
    for (std::size_t i = 0; i < block.size(); ++i) {
      const PieceLine& line = block[i];
      const auto right = std::ranges::find_if(line, [&](const TextPiece* piece) { return piece->box.left > gutter; });
      if (i > 0) interleaved += are_interleaved(block[i - 1], line, gutter);
      if (right != line.begin() && right != line.end()) drops.push_back(least_drop(line, right - line.begin()));
    }
    const int meetings = static_cast<int>(drops.size()) + interleaved;
    // An address may have no more, but the figures over the bars of a chart are as few and in no step, either.
    const int least =
        std::ranges::all_of(side_of(block, gutter, true), has_word) ? lines_of_address : min_lines_out_of_step;
    if (drops.empty() || interleaved == 0 || meetings < least) continue;
    if (2 * count_in_step(drops) <= meetings) return gutter;
  }
  return {};
}

std::optional<int> edge_of_labelled_box(const TableBlock& stack, std::span<const int> gutters) {
  if (gutters.size() < 2) return {};
  const std::vector<BlockColumn> columns = columns_of(stack, gutters);
  const std::span beside = std::span(columns).first(columns.size() - 2);
  const std::span box = std::span(columns).last(2);
  const auto has_one_piece = [](const BlockColumn& column) { return column.pieces.size() == 1; };
  if (!std::ranges::all_of(beside, has_one_piece) || !(has_bold_labels(box) || box[0].holds_labels())) return {};
  return gutters[beside.size() - 1];
}

std::optional<int> gutter_between_tables(const TableBlock& table, std::span<const int> gutters) {
  for (const int gutter : gutters) {
    int left = 0;
    int right = 0;
    int across = 0;
    bool has_value_across = false;
    for (const PieceLine& line : table) {
      const auto next = std::ranges::find_if(line, [&](const TextPiece* piece) { return piece->box.left >= gutter; });
      if (next == line.end()) {
        left += line.size() > 1;
      } else if (next == line.begin()) {
        ++right;
      } else {
        ++across;
        has_value_across |= has_number(*next);
      }
    }
    if (across < std::min(left, right) && !has_value_across) return gutter;
  }
  return {};
}

std::optional<int> edge_of_running_text(const TableBlock& stack, std::span<const int> gutters) {
  constexpr int min_words = 6;  // in a line that runs on, rather than a short entry
  constexpr int min_lines = 2;  // one may be a misread letter, or a cell that wraps beside another
  if (gutters.empty()) return {};
  for (const bool at_left : {true, false}) {
    const int column = at_left ? 0 : std::ssize(gutters);
    if (holds_meanings(columns_of(stack, gutters)[column])) continue;
    int run_on = 0;
    bool has_beginning = false;  // unlike a list of meanings that are all written small
    bool passes_row = false;     // unlike the second line of a remark, which may stand beside a second name
    for (std::size_t i = 1; i < stack.size(); ++i) {
      const PieceLine& line = stack[i];
      if (line.size() < 2 || (at_left && stack[i - 1].size() < 2)) continue;
      const TextPiece& above = at_left ? *stack[i - 1].front() : *stack[i - 1].back();
      const TextPiece& text = at_left ? *line.front() : *line.back();
      const TextPiece& entry = at_left ? *line[1] : *line[0];
      const bool goes_on = column_of(above, gutters) == column && column_of(text, gutters) == column &&
                           column_of(entry, gutters) != column && entry.has_word() &&
                           !ChrUIsLower(entry.text.front()) && above.word_count() >= min_words &&
                           !is_one_of(above.text.back(), u".!?") && ChrUIsLower(text.text.front());
      run_on += goes_on;
      has_beginning |= goes_on && !ChrUIsLower(above.text.front());
      passes_row |= goes_on && line.size() > gutters.size();
    }
    if (run_on >= min_lines && has_beginning && passes_row) return at_left ? gutters.front() : gutters.back();
  }
  return {};
}

std::optional<int> edge_of_contact_details(const TableBlock& stack, std::span<const int> gutters) {
  constexpr std::size_t min_lines = 3;  // two may be a list, with a number in one row and an address in the other
  constexpr std::size_t max_lines = 6;
  constexpr std::size_t max_lines_of_address = 4;
  if (gutters.empty() || stack.size() < min_lines || stack.size() > max_lines) return {};
  // The sums of an invoice may stand close above its foot.
  if (std::ranges::count_if(stack, [](const PieceLine& line) { return line.back()->is_price(); }) > 1) return {};
  const std::vector<BlockColumn> columns = columns_of(stack, gutters);
  const auto details = std::ranges::find_if(columns, &BlockColumn::holds_contact_details);
  // The details of an event or an order are entries of its row. "Whit Sunday" may stand among dates, but all events
  // beside them are names.
  const auto has_names = [&](const BlockColumn& column) { return names_rows(column, stack); };
  if (details == columns.end() || std::any_of(columns.begin(), details, has_names)) return {};
  // Two columns may also say whom each number reaches, or when. But an address stands first, and has few lines.
  if (columns.size() == 2 && (details == columns.begin() || stack.size() > max_lines_of_address)) return {};
  return gutters[std::max<std::ptrdiff_t>(details - columns.begin(), 1) - 1];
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

std::optional<std::size_t> end_of_facts(const TableBlock& stack, std::span<const int> gutters) {
  constexpr std::ptrdiff_t min_facts = 2;
  const auto shares_column = [&](const PieceLine& line) { return has_shared_column(line, gutters); };
  const auto row = std::ranges::find_if(stack, shares_column);
  if (row - stack.begin() < min_facts || stack.end() - row < min_table_rows) return {};
  return std::all_of(row, stack.end(), shares_column) ? std::optional(row - stack.begin()) : std::nullopt;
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

TableBlock without_text_beside(const TableBlock& stack, std::size_t first) {
  constexpr double max_step_ratio = 1.3;  // to the step between the rows above
  if (first < 2) return {};
  TableBlock rest(stack.begin(), stack.begin() + first);
  const tagRECT rows = bounds_of(rest);
  const auto stands_beside = [&](const TextPiece* piece) { return piece->box.h_overlap(rows) <= 0; };
  const int step = rest[first - 1].back()->baseline - rest[first - 2].back()->baseline;
  int lines_beside = 0;
  for (PieceLine line : std::span(stack).subspan(first)) {
    lines_beside += std::erase_if(line, stands_beside) > 0;
    if (line.empty()) continue;
    if (line.size() < 2 || line.back()->baseline - rest.back().back()->baseline > max_step_ratio * step) return {};
    rest.push_back(std::move(line));
  }
  // More of them are a column of the rows.
  return lines_beside > 0 && lines_beside < min_table_rows && rest.size() > first ? rest : TableBlock();
}

}  // namespace zelk
