// Pieces on one baseline are chained until prose gets in the way, and chains that follow each other down the page are
// stacked. A stack is cut wherever lines run across its gutters, and trimmed to the lines that have several columns.
// What remains is a table, unless it shows that its columns are read one after the other.
#include "host/page/tables/unruled/table_blocks.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <iterator>
#include <set>
#include <utility>

#include "host/base/median.h"
#include "host/language/character_classes.h"
#include "host/page/tables/cells/row_breaks.h"
#include "host/page/tables/unruled/block_columns.h"
#include "host/page/tables/unruled/block_cuts.h"
#include "host/page/tables/unruled/block_headings.h"
#include "host/page/tables/unruled/framed_tables.h"
#include "host/page/tables/unruled/table_kinds.h"

namespace zelk {
namespace {

constexpr double widest_row_step = 7;      // in sizes, from baseline to baseline
constexpr int max_lines_between_rows = 4;  // a subheading, or the wrapped lines of a cell
constexpr double widest_heading_step = 5;  // in sizes, from a subheading to its first row

std::vector<PieceLine> chains_of(const Pieces& pieces) {
  std::vector<PieceLine> chains;
  for (const PieceLine& line : table_lines_of(pieces)) {
    const TextPiece* previous = nullptr;
    for (const TextPiece* piece : line) {
      if (!previous || previous->prose || piece->prose) chains.emplace_back();
      chains.back().push_back(piece);
      previous = piece;
    }
  }
  return chains;
}

// Ditto marks are smaller than the entries beside them.
int size_of(const PieceLine& line) {
  const auto has_entry = [](const TextPiece* piece) { return std::ranges::any_of(piece->text, ChrUIsAlNum); };
  const auto entry = std::ranges::find_if(line, has_entry);
  return (entry == line.end() ? line.front() : *entry)->size;
}

// The baselines between which a row stands. An entry of several lines may begin above the first one and end below it,
// but the number on the stub of a ticket only stands nearly level with the seat.
std::pair<int, int> reach_of(const PieceLine& row) {
  const auto are_of_one_entry = [](const TextPiece* a, const TextPiece* b) { return a->box.h_overlap(b->box) > 0; };
  if (std::ranges::adjacent_find(row, are_of_one_entry) == row.end())
    return {row.front()->baseline, row.front()->baseline};
  const auto [top, bottom] = std::ranges::minmax(row, {}, &TextPiece::baseline);
  return {top->baseline, bottom->baseline};
}

struct Stack {
  Pieces pieces;
  // The first label of a table may wrap, and stand clear of the headings and of the figures beside it.
  Pieces loose;
  tagRECT bounds;
  int baseline = 0;
  bool ended = false;
};

// A heading in the article beside a box of facts may stand level with one of the facts, and "Invoice" over the
// customer's address with the number. The text below it would end the table there.
void leave_out_heading_of(const TextPiece& prose, Stack& stack) {
  const auto is_above = [&](const TextPiece* piece) { return piece->box.h_overlap(prose.box) > 0; };
  if (std::ranges::count_if(stack.pieces, is_above) != 1) return;
  const auto heading = std::ranges::find_if(stack.pieces, is_above);
  if (prose.baseline - (*heading)->baseline > widest_heading_step * prose.size) return;
  Pieces rest = stack.pieces;
  std::erase(rest, *heading);
  if (std::ranges::none_of(lines_of(rest), [](const PieceLine& line) { return line.size() > 1; })) return;
  stack.pieces = std::move(rest);
  stack.bounds = bounds_of(stack.pieces);
}

// A stack begins with a chain of several pieces, and ends at prose or at a wide gap.
std::vector<Stack> stacks_of(const std::vector<PieceLine>& chains) {
  std::vector<Stack> open;
  std::vector<Stack> stacks;
  Pieces loose;
  const auto close_ended = [&] {
    for (Stack& stack : open) {
      if (!stack.ended) continue;
      std::ranges::copy_if(loose, std::back_inserter(stack.loose),
                           [&](const TextPiece* piece) { return stack.bounds.contains(piece->box); });
      stacks.push_back(std::move(stack));
    }
    std::erase_if(open, [](const Stack& stack) { return stack.ended; });
  };
  for (const PieceLine& chain : chains) {
    const TextPiece& first = *chain.front();
    const tagRECT box = bounds_of(chain);
    const auto [top, bottom] = reach_of(chain);
    const auto is_above = [&](const Stack& stack) { return stack.bounds.h_overlap(box) > 0; };
    for (Stack& stack : open) {
      if (first.prose) leave_out_heading_of(first, stack);
      stack.ended = is_above(stack) && (first.prose || top - stack.baseline > widest_row_step * size_of(chain));
    }
    close_ended();
    auto stack = std::ranges::find_if(open, is_above);
    if (stack == open.end() && chain.size() < 2) {
      if (!first.prose) loose.push_back(&first);
      continue;
    }
    if (stack == open.end()) stack = open.emplace(open.end());
    stack->pieces.insert(stack->pieces.end(), chain.begin(), chain.end());
    stack->bounds |= box;
    stack->baseline = bottom;
  }
  for (Stack& stack : open) stack.ended = true;
  close_ended();
  return stacks;
}

// As the customer's address does between the head of an invoice and its items.
bool stands_apart(const TableBlock& lines, const PieceLine& row) {
  if (lines.size() < 2) return false;
  const TextPiece& last = *lines.back().front();
  return row.front()->baseline - last.baseline > widest_heading_step * last.size;
}

// A bold total belongs to the rows above it. Several bold sums, as at the foot of a receipt, are a part of their own:
// their long labels may run across the columns of the items.
bool is_lone_total(const TableBlock& lines, std::size_t index) {
  const auto is_bold_sum = [](const PieceLine& line) {
    return std::ranges::all_of(line, &TextPiece::bold) && std::ranges::any_of(line, &TextPiece::is_price);
  };
  return is_bold_sum(lines[index]) && (index == 0 || !is_bold_sum(lines[index - 1])) &&
         (index + 1 == lines.size() || !is_bold_sum(lines[index + 1]));
}

// The items of an invoice follow the address and the date closely, but have headings of their own, of one line or
// several. The lines above may add columns that the items lack. Bold text that stands alone is a title, and that
// without rows below it may be the headlines of several columns.
bool begins_bold_headings(const TableBlock& lines, std::size_t index, std::span<const int> gutters) {
  constexpr std::size_t min_headings = 3;
  constexpr double widest_wrap = 2.6;  // in sizes, between the lines of one heading
  const auto is_bold = [&](const PieceLine& line) {
    return std::ranges::all_of(line, &TextPiece::bold) && !is_lone_total(lines, &line - lines.data());
  };
  const auto first = lines.begin() + index;
  auto end = std::find_if_not(first, lines.end(), is_bold);
  if (end == lines.end()) {
    end = std::min(first + 1, end);
  } else if (index > 0 && first[-1].size() > 1 && is_bold(first[-1]) &&
             first->front()->baseline - first[-1].front()->baseline < widest_wrap * first->front()->size) {
    return false;
  }
  return std::any_of(first, end, [&](const PieceLine& line) {
    if (line.size() < min_headings || !is_bold(line) || has_figure(line)) return false;
    const auto next = lines.begin() + (&line - lines.data()) + 1;
    return line.size() >= gutters.size() || (next != lines.end() && next->size() == line.size() && has_figure(*next));
  });
}

// However much text stands below each item of a bill, the next one fills the same columns.
bool fill_same_columns(const PieceLine& row, const PieceLine& above, std::span<const int> gutters) {
  constexpr std::size_t min_columns = 3;
  const auto column = [&](const TextPiece* piece) { return column_of(*piece, gutters); };
  return row.size() >= min_columns && std::ranges::equal(row, above, {}, column, column) &&
         !has_shared_column(row, gutters);
}

// The name of a firm and the word "Invoice" beside it are no row of the addresses below.
bool is_much_smaller(const PieceLine& line, const PieceLine& above) {
  constexpr double min_size_ratio = 1.4;
  return size_of(above) > min_size_ratio * size_of(line);
}

// Below the sums of an invoice, the details of the bank and of the firm may stand side by side. They leave the column
// of prices empty, and begin further left than the sums or at a distance from them. Items are no sums: what follows
// them at a distance are the sums themselves, which may stand further left than the prices.
bool ends_sums(const TableBlock& sums, const PieceLine& next, const PieceLine& row, std::span<const int> gutters) {
  constexpr double min_gap_ratio = 1.3;  // to the step between the last two sums
  if (sums.size() < 2 || column_of(*row.back(), gutters) >= column_of(*sums.back().back(), gutters)) return false;
  const PieceLine& above = sums.end()[-2];
  const PieceLine& last = sums.back();
  const bool is_item = last.size() > 2 && column_of(*last.front(), gutters) == 0;
  if (is_item || !above.back()->is_price() || !last.back()->is_price()) return false;
  const int column = column_of(*next.front(), gutters);
  return (column < column_of(*above.front(), gutters) && column < column_of(*last.front(), gutters)) ||
         next.front()->baseline - last.front()->baseline >
             min_gap_ratio * (last.front()->baseline - above.front()->baseline);
}

bool is_sentence(const TextPiece& piece) {
  constexpr int min_words = 5;
  return piece.word_count() >= min_words && piece.text.ends_with(u'.');
}

// Without the heading above them and the text beside them. Where the words of one row stand too close to be told apart,
// all stay lines of text: a table of the others would have that row's words in the cells of the next.
TableBlock rows_in_one_run(TableBlock lines) {
  const auto has_cells = [](const PieceLine& line) { return line.size() > 1; };
  tagRECT rows;
  for (const PieceLine& line : lines) {
    if (has_cells(line)) rows |= bounds_of(line);
  }
  std::erase_if(lines, [&](const PieceLine& line) { return bounds_of(line).h_overlap(rows) <= 0; });
  const auto first = std::ranges::find_if(lines, has_cells);
  const auto last = std::find_if(lines.rbegin(), lines.rend(), has_cells).base();
  if (first >= last) return {};
  const TableBlock run(first, last);
  const std::vector<int> gutters = find_gutters(run);
  const auto runs_across = [&](const PieceLine& line) { return crosses_gutter(*line.front(), gutters); };
  return std::ranges::none_of(run, runs_across) ? run : TableBlock();
}

// A caption or a note between two tables runs from the first column into the others. A subheading may do so too,
// but rows follow it at once.
std::vector<TableBlock> runs_of_rows(const TableBlock& stack, std::span<const int> gutters) {
  std::vector<TableBlock> runs;
  TableBlock between;
  PieceLine last_row;
  int across = 0;
  for (std::size_t i = 0; i < stack.size(); ++i) {
    const PieceLine& line = stack[i];
    if (!is_row(line, gutters)) {
      between.push_back(line);
      across += crosses_gutter(*line.front(), gutters) * (is_sentence(*line.front()) ? max_lines_between_rows : 1);
      continue;
    }
    const bool goes_on = !runs.empty() && across == 0 && fill_same_columns(line, last_row, gutters);
    if (runs.empty() ||
        (!goes_on && (std::ssize(between) + 2 * across > max_lines_between_rows || stands_apart(between, line))) ||
        begins_bold_headings(stack, i, gutters) || is_much_smaller(line, runs.back().front()) ||
        ends_sums(runs.back(), between.empty() ? line : between.front(), line, gutters)) {
      // The number and the date of an invoice may have columns of their own, which its items run across.
      between = rows_in_one_run(between);
      if (!between.empty() && (runs.empty() || runs.back().size() > 1)) runs.emplace_back();
      if (!between.empty()) runs.back().insert(runs.back().end(), between.begin(), between.end());
      runs.emplace_back();
    } else {
      runs.back().insert(runs.back().end(), between.begin(), between.end());
    }
    runs.back().push_back(line);
    last_row = line;
    between.clear();
    across = 0;
  }
  if (runs.empty()) return runs;
  // The last row's cells may wrap as well, or hold several short lines.
  const auto ends_table = [&](const PieceLine& line) {
    constexpr double widest_wrap = 2.3;  // in sizes
    const TextPiece& first = *line.front();
    const TableBlock pair{runs.back().back(), line};
    if (column_of(first, gutters) == 0 || crosses_gutter(first, gutters)) return true;
    const bool is_close = first.baseline - pair.front().front()->baseline < widest_wrap * first.size;
    return (!is_close || has_figure(line)) && !find_row_breaks(pair, gutters, {}).empty();
  };
  auto rest = between.begin();
  for (; rest != between.end() && !ends_table(*rest); ++rest) runs.back().push_back(*rest);
  // Further down there may be a table with other columns.
  if (std::any_of(rest, between.end(), [](const PieceLine& line) { return line.size() > 1; }))
    runs.emplace_back(rest, between.end());
  return runs;
}

void take_out(const TableBlock& table, Pieces& pieces) {
  for (const PieceLine& line : table)
    std::erase_if(pieces, [&](const TextPiece* piece) { return std::ranges::find(line, piece) != line.end(); });
}

struct Surroundings {
  std::span<const RLINE> rules;
  const JudgedColumns& judged;
  Pieces prose;
};

// Where columns of words are surely read one after the other. Nothing is worse than figures that lose their rows, so of
// those the judge has no say, nor of what stands beside "Name:" and "Town:". Beside each other, lists are all read
// alike: if it is sure of some, it need not be of the others, but if it takes any for rows, it is in doubt of all.
std::vector<int> judged_folds(const TableBlock& stack, std::span<const int> gutters, const JudgedColumns& judged) {
  const std::vector<BlockColumn> columns = columns_of(stack, gutters);
  if (mark_order(stack, gutters) == MarkOrder::along_rows || (columns.size() == 2 && columns[0].holds_labels()) ||
      std::ranges::any_of(columns, &BlockColumn::holds_figures)) {
    return {};
  }
  // As "Monday" does for all dishes of the day, unless each list behind it surely stands alone.
  const bool names_rows = !gutters.empty() && judged.odds_of_rows(stack, gutters.front()) > JudgedColumns::sure;
  std::vector<int> folds;
  double sum = 0;
  for (const int gutter : gutters) {
    const double odds = judged.odds_of_rows(stack, gutter);
    if (odds == 0 || odds > JudgedColumns::sure) continue;  // it knows nothing, or a table stands beside the lists
    if (odds > 0 || (names_rows && odds > -JudgedColumns::sure)) return {};
    sum += odds;
    folds.push_back(gutter);
  }
  return sum < -JudgedColumns::sure ? folds : std::vector<int>();
}

// The days of a timetable are alike, and may pass for lists of one make. Of figures the judge has no say here, either.
bool are_surely_rows(const TableBlock& stack, std::span<const int> folds, const JudgedColumns& judged) {
  const TableBlock next_lists = side_of(stack, folds.front(), false);
  return std::ranges::none_of(columns_of(next_lists, find_gutters(next_lists)), &BlockColumn::holds_figures) &&
         std::ranges::all_of(folds, [&](int fold) { return judged.odds_of_rows(stack, fold) > JudgedColumns::sure; });
}

// Two addresses side by side in the head of an invoice say nothing of its items.
std::optional<std::size_t> judged_break(const TableBlock& stack, std::span<const int> gutters,
                                        const JudgedColumns& judged) {
  for (const int gutter : gutters) {
    const std::optional<int> change = judged.change_at(stack, gutter);
    if (!change) continue;
    const auto below =
        std::ranges::find_if(stack, [&](const PieceLine& line) { return bounds_of(line).bottom > *change; });
    if (below != stack.begin() && below != stack.end()) return below - stack.begin();
  }
  return {};
}

// Over the rule at the top of a dictionary's page stand the words of the first and the last entry below it.
bool begins_with_guide_words(const TableBlock& stack, std::span<const RLINE> rules) {
  if (stack.size() < 2 || stack.front().size() < 2) return false;
  const std::vector<int> row_rules = row_rules_in(bounds_of(stack), rules);
  if (row_rules.empty() || row_rules.front() > stack[1].front()->baseline) return false;
  const TableBlock entries(stack.begin() + 1, stack.end());
  const std::vector<BlockColumn> columns = columns_of(entries, find_gutters(entries));
  const auto begins_entry = [](const TextPiece& word, const BlockColumn& column) {
    return word.has_word() && std::ranges::any_of(column.pieces, [&](const TextPiece* entry) {
             return entry->text.size() > word.text.size() && entry->text.starts_with(word.text);
           });
  };
  return begins_entry(*stack.front().front(), columns.front()) && begins_entry(*stack.front().back(), columns.back());
}

// The ingredients of a recipe go on below the sentences of the method beside them.
bool ends_in_list(const TableBlock& stack, std::span<const int> gutters) {
  constexpr std::ptrdiff_t min_lines = 3;
  constexpr double widest_step = 1.2;  // to that between the rows
  constexpr double min_amount_share = 0.5;
  constexpr double min_sentence_share = 0.5;
  constexpr double min_step_length = 20;  // in letters, on average; remarks such as "Not before May." are shorter
  const std::vector<BlockColumn> columns = columns_of(stack, gutters);
  const auto ends_sentence = [](const TextPiece* piece) { return piece->text.ends_with(u'.'); };
  const auto begins_with_amount = [](const TextPiece* piece) { return ChrUIsDigit(piece->text.front()); };
  // "200 g", but not "16 May" or "9.30 Lunch": a programme may have remarks on its first entries alone.
  const auto begins_with_measure = [](const TextPiece* piece) {
    const std::size_t space = piece->text.find(u' ');
    return ChrUIsDigit(piece->text.front()) && space < piece->text.size() && ChrUIsLower(piece->text[space + 1]);
  };
  if (columns.size() != 2 || columns[0].share(begins_with_amount) < min_amount_share || columns[0].holds_figures() ||
      columns[0].share(begins_with_measure) == 0 || columns[1].share(ends_sentence) < min_sentence_share ||
      columns[1].mean_length() < min_step_length) {
    return false;
  }
  const auto has_cells = [](const PieceLine& line) { return line.size() > 1; };
  const auto list = std::find_if(stack.rbegin(), stack.rend(), has_cells).base();
  if (stack.end() - list < min_lines || list - stack.begin() < min_lines ||
      std::none_of(list, stack.end(), [&](const PieceLine& line) { return begins_with_amount(line.front()); })) {
    return false;
  }
  const auto step_to = [](const PieceLine& line) { return line.front()->baseline - (&line - 1)->front()->baseline; };
  return std::all_of(list, stack.end(), [&](const PieceLine& line) {
    return column_of(*line.front(), gutters) == 0 && step_to(line) <= widest_step * step_to(list[-1]);
  });
}

// Below few items, a note beside the sums runs across so many of their columns that no gutter would be left there.
std::optional<std::size_t> end_of_items(const TableBlock& stack, std::span<const int> gutters) {
  constexpr std::size_t note_label_and_sum = 3;
  const auto has_more_entries = [](const PieceLine& line) { return line.size() > note_label_and_sum; };
  const auto is_item = [&](const PieceLine& line) {
    return has_more_entries(line) && std::ranges::any_of(line, &TextPiece::is_price) &&
           has_shared_column(line, gutters);  // where the note has closed a gutter
  };
  const auto first_item = std::ranges::find_if(stack, is_item);
  const auto sums = std::find_if(stack.rbegin(), stack.rend(), has_more_entries).base();
  if (first_item >= sums) return {};
  const std::vector<int> of_items = find_gutters(std::span(first_item, sums));
  const auto cut = std::find_if(sums, stack.end(), [&](const PieceLine& line) {
    return line.size() == note_label_and_sum && line[1]->has_word() && line[2]->is_price() &&
           crosses_gutter(*line.front(), of_items);
  });
  if (stack.end() - cut < 2) return {};
  return cut - stack.begin();
}

// Where another table begins below the first.
std::optional<std::size_t> begin_of_next_table(const TableBlock& stack, std::span<const int> gutters,
                                               const JudgedColumns& judged) {
  // The head, the items and the sums of a receipt each have columns of their own, and no gutter runs through them all.
  std::optional<std::size_t> cut = gutters.empty() ? widest_break(stack) : end_of_facts(stack, gutters);
  if (!cut) cut = judged_break(stack, gutters, judged);
  if (!cut) cut = end_of_items(stack, gutters);
  return cut;
}

// The gutter between the rows of a table and what only stands level with them.
std::optional<int> edge_of_rows(const TableBlock& table, std::span<const int> gutters, const Pieces& prose) {
  std::optional<int> cut = gutter_between_tables(table, gutters);
  if (!cut) cut = edge_of_contact_details(table, gutters);
  if (!cut) cut = edge_of_next_column(table, gutters, prose);
  return cut;
}

struct Parts {
  std::vector<TableBlock> blocks;
  // The lists that stand side by side in each section, if the parts are those of one section after the other.
  std::size_t lists = 0;
};

Parts above_and_below(const TableBlock& stack, std::size_t cut) {
  return {{{stack.begin(), stack.begin() + cut}, {stack.begin() + cut, stack.end()}}};
}

Parts both_sides(const TableBlock& stack, int cut) { return {{side_of(stack, cut, true), side_of(stack, cut, false)}}; }

Parts lists_between(const TableBlock& stack, std::span<const int> folds) {
  return {lists_of(stack, folds), folds.size() + 1};
}

// What a stack is to be cut into. A table is left whole, and of text that is no table nothing remains.
Parts parts_of(const TableBlock& stack, const Surroundings& page) {
  const std::vector<int> gutters = find_gutters(stack);
  if (begins_with_guide_words(stack, page.rules)) return {{{stack.begin() + 1, stack.end()}}};
  if (const auto cut = begin_of_next_table(stack, gutters, page.judged)) return above_and_below(stack, *cut);
  if (const auto folds = judged_folds(stack, gutters, page.judged); !folds.empty()) return lists_between(stack, folds);
  if (const auto cut = unrelated_columns(stack, gutters)) return both_sides(stack, *cut);
  if (const auto cut = edge_of_labelled_box(stack, gutters)) return both_sides(stack, *cut);
  if (ends_in_list(stack, gutters)) return {};
  std::vector<TableBlock> runs = runs_of_rows(stack, gutters);
  if (runs.size() != 1 || runs.front().size() < stack.size()) return {std::move(runs)};
  if (const auto cut = edge_of_running_text(stack, gutters)) return both_sides(stack, *cut);
  const std::vector<int> folds = folds_of(stack);
  if (!folds.empty() && !are_surely_rows(stack, folds, page.judged)) return lists_between(stack, folds);
  if (!is_table(stack, gutters, page.rules, page.judged)) {
    // The names and dates over the agenda of a meeting have columns of their own, and so may the paragraph below it.
    const auto cut = widest_break(stack);
    return cut ? above_and_below(stack, *cut) : Parts();
  }
  if (const auto cut = edge_of_rows(stack, gutters, page.prose)) return both_sides(stack, *cut);
  if (const auto cut = line_around_prose(stack, page.prose)) {
    const TableBlock rows = without_text_beside(stack, *cut);
    return rows.empty() ? above_and_below(stack, *cut) : Parts{{rows}};
  }
  return {{stack}};
}

std::size_t count_pieces(const TableBlock& block) {
  std::size_t count = 0;
  for (const PieceLine& line : block) count += line.size();
  return count;
}

// Each part of a stack is judged anew, by its own gutters. Only a table is left whole.
void collect_tables(const TableBlock& stack, const Surroundings& page, std::vector<TableBlock>& tables) {
  const auto [parts, lists] = parts_of(stack, page);
  for (std::size_t i = 0; i < parts.size(); ++i) {
    const std::size_t found = tables.size();
    if (count_pieces(parts[i]) == count_pieces(stack)) {
      tables.push_back(parts[i]);
    } else {
      collect_tables(parts[i], page, tables);
    }
    if (lists == 0 || tables.size() > found) continue;
    // A section of few rows may show too little of a table, but is one if its list is one from top to bottom.
    TableBlock whole;
    for (std::size_t section = i % lists; section < parts.size(); section += lists)
      whole.insert(whole.end(), parts[section].begin(), parts[section].end());
    const std::vector<int> gutters = find_gutters(whole);
    const auto first = std::ranges::find_if(parts[i], [&](const PieceLine& line) { return is_row(line, gutters); });
    if (first != parts[i].end() && is_table(whole, gutters, page.rules, page.judged))
      tables.emplace_back(first, parts[i].end());
  }
}

}  // namespace

std::vector<TableBlock> find_table_blocks(const Pieces& pieces, std::span<const RLINE> rules,
                                          const JudgedColumns& judged) {
  Surroundings page{rules, judged, {}};
  std::ranges::copy_if(pieces, std::back_inserter(page.prose), &TextPiece::prose);
  std::vector<TableBlock> tables;
  Pieces free_pieces = pieces;
  for (TableBlock& block : find_framed_blocks(pieces, rules)) {
    if (!is_table(block, find_gutters(block), rules, judged)) continue;
    take_out(block, free_pieces);
    tables.push_back(std::move(block));
  }
  // Or they would be taken for the last row of what stands above.
  for (TableBlock& table : tables) take_in_spanning_headings(table, free_pieces, rules);
  for (const Stack& stack : stacks_of(chains_of(free_pieces))) {
    Pieces all = stack.pieces;
    all.insert(all.end(), stack.loose.begin(), stack.loose.end());
    collect_tables(table_lines_of(std::move(all)), page, tables);
  }
  for (const TableBlock& table : tables) take_out(table, free_pieces);
  for (TableBlock& table : tables) {
    take_in_headings(table, free_pieces);
    take_out(table, free_pieces);
    take_in_stacked_headings(table, free_pieces);
    take_in_spanning_headings(table, free_pieces, rules);
  }
  return tables;
}

tagRECT bounds_of(const TableBlock& block) {
  tagRECT bounds;
  for (const PieceLine& line : block) bounds |= bounds_of(line);
  return bounds;
}

}  // namespace zelk
