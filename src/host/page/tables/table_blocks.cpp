// Pieces on one baseline are chained until prose gets in the way, and chains that follow each other down the page are
// stacked. A stack is cut wherever lines run across its gutters, and trimmed to the lines that have several columns.
// What remains is a table if its columns differ in kind: that is what tells it from a list.
#include "host/page/tables/table_blocks.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <iterator>
#include <set>
#include <utility>

#include "host/base/median.h"
#include "host/language/character_classes.h"
#include "host/page/tables/addresses.h"
#include "host/page/tables/framed_tables.h"

namespace zelk {
namespace {

constexpr double widest_row_step = 7;      // in sizes, from baseline to baseline
constexpr int max_lines_between_rows = 4;  // a subheading, or the wrapped lines of a cell
constexpr int min_rows = 3;                // with two columns; with more, one row less
constexpr int min_lines_of_text = 5;
constexpr int min_rows_of_two_texts = 5;    // unless the first column holds labels
constexpr double min_aligned_share = 0.5;   // of the lines
constexpr double min_wrapped_share = 0.3;   // likewise, where descriptions or long values go on below their rows
constexpr double min_figure_share = 0.6;    // of a column of figures
constexpr double min_length_ratio = 2;      // between a column of terms and one of their meanings
constexpr double pitch_tolerance = 0.15;    // among the columns of a list
constexpr double max_list_offset = 0.4;     // in sizes, between the columns of two lists of one make
constexpr double min_code_share = 0.3;      // of the lines of a listing
constexpr double min_counting_share = 0.7;  // of a column of line numbers
constexpr double min_label_share = 0.7;     // of the first column of a form
constexpr double min_full_share = 0.7;      // of the lines of running text
constexpr double widest_heading_step = 5;   // in sizes, from a subheading to its first row
constexpr int min_words_run_on = 6;
constexpr int min_entries_run_on = 2;
constexpr int min_lines_out_of_step = 4;    // that show two columns to be set apart from each other
constexpr double aligned_baselines = 0.12;  // in sizes, up to which the baselines of a row may differ

std::vector<PieceLine> chains_of(const Pieces& pieces) {
  std::vector<PieceLine> chains;
  for (const PieceLine& line : lines_of(pieces)) {
    const TextPiece* previous = nullptr;
    for (const TextPiece* piece : line) {
      if (!previous || previous->prose || piece->prose) chains.emplace_back();
      chains.back().push_back(piece);
      previous = piece;
    }
  }
  return chains;
}

struct Stack {
  Pieces pieces;
  // The first label of a table may wrap, and stand clear of the headings and of the figures beside it.
  Pieces loose;
  tagRECT bounds;
  int baseline = 0;
  bool ended = false;
};

// A heading in the article beside a box of facts may stand level with one of the facts. The text below it would end the
// box there.
void leave_out_heading_of(const TextPiece& prose, Stack& stack) {
  const auto is_above = [&](const TextPiece* piece) { return piece->box.h_overlap(prose.box) > 0; };
  if (std::ssize(stack.pieces) <= 2 * min_rows || std::ranges::count_if(stack.pieces, is_above) != 1) return;
  const auto heading = std::ranges::find_if(stack.pieces, is_above);
  if (prose.baseline - (*heading)->baseline > widest_heading_step * prose.size) return;
  stack.pieces.erase(heading);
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
    const auto is_above = [&](const Stack& stack) { return stack.bounds.h_overlap(box) > 0; };
    for (Stack& stack : open) {
      if (first.prose) leave_out_heading_of(first, stack);
      stack.ended = is_above(stack) && (first.prose || first.baseline - stack.baseline > widest_row_step * first.size);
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
    stack->baseline = first.baseline;
  }
  for (Stack& stack : open) stack.ended = true;
  close_ended();
  return stacks;
}

// It has pieces in several columns, and no more than one of them strays across a gutter.
bool is_row(const PieceLine& line, std::span<const int> gutters) {
  const auto strays =
      std::ranges::count_if(line, [&](const TextPiece* piece) { return crosses_gutter(*piece, gutters); });
  return column_of(*line.front(), gutters) < column_of(*line.back(), gutters) && strays <= 1;
}

// As the customer's address does between the head of an invoice and its items.
bool stands_apart(const TableBlock& lines, const PieceLine& row) {
  if (lines.size() < 2) return false;
  const TextPiece& last = *lines.back().front();
  return row.front()->baseline - last.baseline > widest_heading_step * last.size;
}

// The items of an invoice follow the address and the date closely, but have headings of their own. The lines above may
// add columns that the items lack.
bool is_bold_heading(const TableBlock& lines, std::size_t index, std::span<const int> gutters) {
  constexpr std::size_t min_headings = 3;
  const PieceLine& line = lines[index];
  if (line.size() < min_headings || !std::ranges::all_of(line, &TextPiece::bold) ||
      std::ranges::any_of(line, &TextPiece::is_figure)) {
    return false;
  }
  const bool heads_next = index + 1 < lines.size() && lines[index + 1].size() == line.size() &&
                          std::ranges::any_of(lines[index + 1], &TextPiece::is_figure);
  return heads_next || line.size() >= gutters.size();
}

// The name of a firm and the word "Invoice" beside it are no row of the addresses below.
bool is_much_smaller(const PieceLine& line, const PieceLine& above) {
  constexpr double min_size_ratio = 1.4;
  return above.front()->size > min_size_ratio * line.front()->size;
}

bool is_price(const TextPiece* piece) {
  return piece->is_figure() && piece->text.find_first_of(u".,") < piece->text.size() - 1;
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
  if (is_item || !is_price(above.back()) || !is_price(last.back())) return false;
  const int column = column_of(*next.front(), gutters);
  return (column < column_of(*above.front(), gutters) && column < column_of(*last.front(), gutters)) ||
         next.front()->baseline - last.front()->baseline >
             min_gap_ratio * (last.front()->baseline - above.front()->baseline);
}

bool is_sentence(const TextPiece& piece) {
  constexpr int min_words = 5;
  return piece.word_count() >= min_words && piece.text.ends_with(u'.');
}

// Without the heading above them. Where the words of one row stand too close to be told apart, all stay lines of text:
// a table of the others would have that row's words in the cells of the next.
TableBlock rows_in_one_run(const TableBlock& lines) {
  const auto has_cells = [](const PieceLine& line) { return line.size() > 1; };
  const auto first = std::ranges::find_if(lines, has_cells);
  const auto last = std::find_if(lines.rbegin(), lines.rend(), has_cells).base();
  return first < last && std::all_of(first, last, has_cells) ? TableBlock(first, last) : TableBlock();
}

// A caption or a note between two tables runs from the first column into the others. A subheading may do so too,
// but rows follow it at once.
std::vector<TableBlock> runs_of_rows(const TableBlock& stack, std::span<const int> gutters) {
  std::vector<TableBlock> runs;
  TableBlock between;
  int across = 0;
  std::size_t last_row = 0;
  for (std::size_t i = 0; i < stack.size(); ++i) {
    const PieceLine& line = stack[i];
    if (!is_row(line, gutters)) {
      between.push_back(line);
      across += crosses_gutter(*line.front(), gutters) * (is_sentence(*line.front()) ? max_lines_between_rows : 1);
      continue;
    }
    if (runs.empty() || std::ssize(between) + 2 * across > max_lines_between_rows || stands_apart(between, line) ||
        is_bold_heading(stack, i, gutters) || is_much_smaller(line, runs.back().front()) ||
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
    last_row = i;
    between.clear();
    across = 0;
  }
  // The last row's cells may wrap as well.
  if (!runs.empty() && stands_beside_wrap(stack, last_row)) {
    runs.back().push_back(between.front());
    between.erase(between.begin());
  }
  for (const PieceLine& line : between) {
    if (runs.empty() || column_of(*line.front(), gutters) == 0 || crosses_gutter(*line.front(), gutters)) break;
    const TableBlock pair{runs.back().back(), line};
    if (!find_row_breaks(pair, gutters, {}).empty()) break;
    runs.back().push_back(line);
  }
  return runs;
}

struct BlockColumn {
  Pieces pieces;

  int left() const { return bounds_of(pieces).left; }
  double share(bool (*holds)(const TextPiece*)) const {
    return static_cast<double>(std::ranges::count_if(pieces, holds)) / std::max<std::size_t>(pieces.size(), 1);
  }
  bool holds_figures() const {
    const auto is_figure = [](const TextPiece* piece) { return piece->is_figure() && !is_contact_detail(*piece); };
    return pieces.size() > 1 && share(is_figure) >= min_figure_share;
  }
  bool holds_prices() const { return pieces.size() > 1 && share(is_price) == 1; }
  bool holds_labels() const {
    return share([](const TextPiece* piece) { return piece->text.ends_with(u':'); }) >= min_label_share;
  }
  // A word, a comma and page numbers, which may be most of the entry.
  bool holds_index_entries() const {
    const auto is_entry = [](const TextPiece* piece) {
      return !ChrUIsDigit(piece->text.front()) && ChrUIsDigit(piece->text.back()) &&
             piece->text.find(u", ") != std::u16string::npos;
    };
    return share(is_entry) >= min_figure_share;
  }
  // Prose in capitals, or with many of them, is known only by its full lines.
  bool is_running_text() const {
    return std::ssize(pieces) >= min_lines_of_text && share_of_full_lines(pieces, 2) >= min_full_share;
  }
  double mean_length() const {
    double sum = 0;
    for (const TextPiece* piece : pieces) sum += piece->text.size();
    return sum / std::max<std::size_t>(pieces.size(), 1);
  }
  // As the line numbers in the margin of a transcript do.
  bool counts_up() const {
    const auto number = [](const TextPiece* piece) {
      const std::string digits(piece->text.begin(), piece->text.end());
      return digits.size() <= 3 ? std::atoi(digits.c_str()) : 0;
    };
    int steps = 0;
    for (std::size_t i = 1; i < pieces.size(); ++i) steps += number(pieces[i]) > number(pieces[i - 1]);
    return steps >= min_counting_share * (pieces.size() - 1.0);
  }
};

std::vector<BlockColumn> columns_of(const TableBlock& block, std::span<const int> gutters) {
  std::vector<BlockColumn> columns(gutters.size() + 1);
  for (const PieceLine& line : block) {
    for (const TextPiece* piece : line) columns[column_of(*piece, gutters)].pieces.push_back(piece);
  }
  return columns;
}

bool is_comment(const TextPiece* piece) {
  const std::u16string& text = piece->text;
  return text.starts_with(u"# ") || text.starts_with(u"//") || text.starts_with(u"/*");
}

bool is_code(const PieceLine& line) {
  return std::ranges::any_of(line, [](const TextPiece* piece) {
    const std::u16string& text = piece->text;
    return text.find_first_of(u"{}=") != text.npos || text.ends_with(u';') || is_comment(piece);
  });
}

// Comments that stand far to the right of their lines have been laid out as a column of their own.
bool has_parted_comments(std::span<const BlockColumn> columns) {
  return columns.size() == 2 && columns[1].share(is_comment) >= min_label_share &&
         columns[0].pieces.front()->zone != columns[1].pieces.front()->zone;
}

// The section numbers of a table of contents stand in a column, but its entries are lines, each ending in a leader and
// a page number. The leader may have been found as a rule, or read as stops.
bool is_contents_entry(const PieceLine& line) {
  const TextPiece& last = *line.back();
  return last.ends_behind_leader || last.text.find(u".....") < last.text.find_last_not_of(u'.');
}

bool is_about(int a, int b) { return std::abs(a - b) <= pitch_tolerance * std::max(a, b); }

bool has_even_pitch(std::span<const BlockColumn> columns) {
  for (std::size_t i = 2; i < columns.size(); ++i) {
    if (!is_about(columns[i].left() - columns[i - 1].left(), columns[1].left() - columns[0].left())) return false;
  }
  return true;
}

// A sentence that goes on from one entry of the first column to the next is text beside a list.
bool has_text_beside_list(const TableBlock& block, std::span<const int> gutters) {
  int run_on = 0;
  for (std::size_t i = 1; i < block.size(); ++i) {
    const TextPiece& above = *block[i - 1].back();
    const TextPiece& entry = *block[i].back();
    run_on += column_of(*block[i].front(), gutters) == 0 && column_of(entry, gutters) > 0 &&
              column_of(above, gutters) == column_of(entry, gutters) && above.word_count() >= min_words_run_on &&
              !ChrUIsLower(above.text.front()) && ChrUIsLower(entry.text.front());
  }
  return run_on >= min_entries_run_on;
}

bool has_bold_heading(const TableBlock& block) {
  return std::ranges::all_of(block[0], &TextPiece::bold) && std::ranges::none_of(block[1], &TextPiece::bold);
}

// "What went well" and "What did not" head two lists on a slide, whose entries are phrases of about the same length.
bool are_lists_of_phrases(std::span<const BlockColumn> columns) {
  constexpr double max_length_ratio = 1.5;
  constexpr int min_words = 3;
  const auto is_phrase = [](const TextPiece* piece) { return piece->word_count() >= min_words; };
  const double first = columns.front().mean_length();
  const double last = columns.back().mean_length();
  return columns.size() == 2 && std::max(first, last) <= max_length_ratio * std::min(first, last) &&
         std::ranges::all_of(columns,
                             [&](const BlockColumn& column) { return column.share(is_phrase) >= min_full_share; });
}

// The scales on both sides of a chart run up the page in even steps.
bool are_scales(std::span<const BlockColumn> columns) {
  constexpr std::size_t min_marks = 4;
  constexpr double tolerance = 0.01;
  return std::ranges::all_of(std::array{&columns.front(), &columns.back()}, [](const BlockColumn* column) {
    std::vector<double> marks;
    for (const TextPiece* piece : column->pieces) {
      std::string digits(piece->text.begin(), piece->text.end());
      std::erase(digits, ',');
      marks.push_back(std::atof(digits.c_str()));
    }
    if (marks.size() < min_marks) return false;
    const double step = marks[0] - marks[1];
    for (std::size_t i = 1; i < marks.size(); ++i) {
      if (step <= 0 || std::abs(marks[i - 1] - marks[i] - step) > tolerance * step) return false;
    }
    return true;
  });
}

// Text that stands in columns but is read line by line.
bool is_listing(const TableBlock& block, std::span<const BlockColumn> columns, bool ruled) {
  if (std::ranges::count_if(block, is_code) >= min_code_share * block.size()) return true;
  if (2 * std::ranges::count_if(block, is_contents_entry) >= std::ssize(block)) return true;
  if (ruled) return false;
  const bool has_line_numbers =
      columns[0].counts_up() && std::ranges::count_if(columns, &BlockColumn::holds_figures) == 1;
  return has_line_numbers || std::ranges::all_of(columns, &BlockColumn::holds_index_entries);
}

// "Arrival", "First name" or "Invoice no."
bool is_label(const TextPiece* piece) {
  constexpr int max_words = 3;
  return piece->text.size() > 1 && ChrUIsUpper(piece->text.front()) && piece->word_count() <= max_words &&
         std::ranges::all_of(piece->text, [](char16_t letter) {
           return ChrUIsAlpha(letter) || letter == u' ' || letter == u'.' || letter == u':';
         });
}

// As in the box of facts beside an article.
bool has_bold_labels(std::span<const BlockColumn> columns) {
  const auto is_bold = [](const TextPiece* piece) { return piece->bold; };
  return columns.size() == 2 && columns[0].share(is_bold) >= min_label_share &&
         columns[1].share(is_bold) <= 1 - min_label_share;
}

bool has_number(const TextPiece* piece) { return std::ranges::any_of(piece->text, ChrUIsDigit); }

// "Invoice no.", "Date" and "Contact" beside their values. Were they read by column, one would have to guess which
// belongs to which, so two rows are enough.
bool is_labelled_list(const TableBlock& block, std::span<const BlockColumn> columns) {
  return columns.size() == 2 && block.size() >= 2 &&
         std::ranges::all_of(block, [](const PieceLine& line) { return line.size() == 2; }) &&
         columns[0].share(is_label) == 1 && columns[1].share(has_number) >= 0.5;
}

// The names of members, and their streets and towns with numbers and post codes.
bool has_numbers_in_some(std::span<const BlockColumn> columns) {
  constexpr double min_numbered = 0.8;
  const auto is_numbered = [&](const BlockColumn& column) { return column.share(has_number) >= min_numbered; };
  return std::ranges::any_of(columns, is_numbered) && columns[0].share(has_number) <= 1 - min_numbered;
}

// Beside the headings in its margin, a form may have two columns of boxes to tick. Only a line across both of them
// hides the gutter, and their sentences would be read across it.
bool hides_further_columns(const TableBlock& block, std::span<const int> gutters) {
  const auto has_two_texts = [&](const PieceLine& line) {
    return line.size() > 1 && column_of(*line.end()[-2], gutters) == column_of(*line.back(), gutters) &&
           line.end()[-2]->word_count() > 1 && line.back()->word_count() > 1;
  };
  return 3 * std::ranges::count_if(block, has_two_texts) >= std::ssize(block);
}

// Without figures, two texts side by side look much like a table of two columns.
bool is_table_of_texts(const TableBlock& block, std::span<const int> gutters, std::span<const BlockColumn> columns,
                       std::ptrdiff_t rows, bool ruled) {
  if (rows < min_rows || (!ruled && has_text_beside_list(block, gutters))) return false;
  if (columns.size() == 2 && hides_further_columns(block, gutters)) return false;
  if (ruled || columns[0].holds_labels() || has_bold_labels(columns)) return true;
  if (columns.size() > 2 && has_numbers_in_some(columns)) return true;
  if (std::ranges::all_of(columns, &BlockColumn::is_running_text)) return false;
  if (has_bold_heading(block)) return !are_lists_of_phrases(columns);
  // The last lines of a justified paragraph, beside a heading and below the date of a newsletter, have wide gaps too.
  const auto has_one_piece = [](const BlockColumn& column) { return column.pieces.size() == 1; };
  if (columns.size() != 2) return !has_even_pitch(columns) && std::ranges::none_of(columns, has_one_piece);
  const int least = columns[0].share(is_label) == 1 ? min_rows : min_rows_of_two_texts;
  return rows >= least && columns[1].mean_length() >= min_length_ratio * columns[0].mean_length();
}

// The value runs along the rule under it, and the label beside it does not.
bool is_filled_in(const PieceLine& line, std::span<const RLINE> rules) {
  constexpr double lowest_rule = 1;  // in sizes, below the baseline
  const TextPiece& label = *line.front();
  const TextPiece& value = *line.back();
  return std::ranges::any_of(rules, [&](const RLINE& rule) {
    const int drop = rule.y1 - value.baseline;
    return rule.horizontal() && drop >= 0 && drop <= lowest_rule * value.size && rule.x1 > label.box.right &&
           rule.x1 <= value.box.left + value.size && rule.x2 >= value.box.right;
  });
}

// A form to be filled in may have labels without colons and values of all kinds. It would be read as a column of labels
// and one of values.
bool is_filled_form(const TableBlock& block, std::ptrdiff_t rows, std::span<const RLINE> rules) {
  const auto filled = std::ranges::count_if(block, [&](const PieceLine& line) { return is_filled_in(line, rules); });
  return filled >= 2 && filled >= min_label_share * rows;
}

// As in the row of references above a letter: "Your reference" over "PT/19", and "Date" over "8 January 2024".
bool has_labels_over_values(const TableBlock& block, std::size_t columns) {
  const auto is_figure = [](const TextPiece* piece) { return piece->is_figure(); };
  return block.size() == 2 && columns > 2 && block[0].size() == columns && block[1].size() == columns &&
         std::ranges::none_of(block[0], is_figure) &&
         2 * std::ranges::count_if(block[1], is_figure) >= std::ssize(block[1]);
}

bool is_table(const TableBlock& block, std::span<const int> gutters, std::span<const RLINE> rules) {
  const auto rows = std::ranges::count_if(block, [&](const PieceLine& line) { return is_row(line, gutters); });
  const std::vector<BlockColumn> columns = columns_of(block, gutters);
  const bool ruled = !row_rules_in(bounds_of(block), rules).empty();
  if (has_parted_comments(columns) || is_filled_form(block, rows, rules) ||
      has_labels_over_values(block, columns.size()) || is_labelled_list(block, columns)) {
    return true;
  }
  if (columns.size() == 2 && label_entries(columns[0].pieces, columns[1].pieces)) return true;
  const bool may_wrap = columns.back().holds_prices() || has_bold_labels(columns);
  const double min_share = may_wrap ? min_wrapped_share : min_aligned_share;
  const bool two_columns = columns.size() == 2;
  std::size_t entries = block.size();
  for (std::size_t i = 0; i < block.size(); ++i) entries -= stands_beside_wrap(block, i) ? 2 : 0;
  if (rows < min_rows - !two_columns || (!ruled && rows < min_share * entries)) return false;
  // A running head and a widely spaced formula a few lines below it are no two rows.
  const auto runs_across = [&](const PieceLine& line) { return crosses_gutter(*line.front(), gutters); };
  if (rows < min_rows && std::ranges::any_of(block, runs_across)) return false;

  if (is_listing(block, columns, ruled) || are_scales(columns)) return false;
  return std::ranges::any_of(columns, &BlockColumn::holds_figures) ||
         is_table_of_texts(block, gutters, columns, rows, ruled);
}

// Entries and what they lead to: a price, a page, or a meaning that is much longer.
bool is_list(std::span<const BlockColumn> columns) {
  const BlockColumn& first = columns.front();
  return std::ranges::any_of(columns, [&](const BlockColumn& column) {
    return column.holds_figures() != first.holds_figures() ||
           (!first.holds_figures() && column.mean_length() >= min_length_ratio * first.mean_length());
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

// "Price" over the prices shows a table, unless both halves have the same headings.
bool has_headings_of_its_own(std::span<const BlockColumn> columns) {
  const auto is_headed = [](const BlockColumn& column) {
    return column.holds_figures() && std::ranges::none_of(column.pieces.front()->text, ChrUIsDigit);
  };
  const std::size_t half = columns.size() / 2;
  return std::ranges::any_of(columns, is_headed) &&
         !std::ranges::equal(
             columns.first(half), columns.last(half), {},
             [](const BlockColumn& column) { return column.pieces.front()->text; },
             [](const BlockColumn& column) { return column.pieces.front()->text; });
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
  return lines_of(std::move(pieces));
}

// The x at which a price list, an index or a glossary goes on in a second column of the same make.
std::optional<int> fold_of(const TableBlock& block) {
  const TableBlock rows = without_large_headings(block);
  const std::vector<int> gutters = find_gutters(rows);
  const std::vector<BlockColumn> columns = columns_of(rows, gutters);
  const std::size_t half = columns.size() / 2;
  if (columns.size() % 2 != 0 || half < 2 || rows.size() < min_rows) return {};
  if (std::ranges::any_of(columns, [](const BlockColumn& column) { return column.pieces.empty(); })) return {};
  const std::span<const BlockColumn> list = std::span(columns).first(half);
  const std::span<const BlockColumn> twin = std::span(columns).last(half);
  if (!is_list(list) || !is_list(twin) || has_headings_of_its_own(columns)) return {};
  const int pitch = twin[0].left() - list[0].left();
  bool stand_alike = true;
  for (std::size_t i = 0; i < half; ++i) {
    if (list[i].holds_figures() != twin[i].holds_figures()) return {};
    if (!is_about(twin[i].left() - list[i].left(), pitch)) return {};
    stand_alike &= stands_like(twin[i], list[i], pitch);
  }
  // Two columns of one table may be alike by chance, but hardly as wide or as far apart as well. Item numbers grow
  // wider.
  const bool numbered = list[0].counts_up() && twin[0].counts_up();
  const bool priced = list.front().holds_figures() != list.back().holds_figures();
  const bool as_wide = is_about(bounds_of(list[0].pieces).width(), bounds_of(twin[0].pieces).width());
  if (!stand_alike && !(priced && (numbered || as_wide))) return {};
  return gutters[half - 1];
}

// Two lines that overlap in height, one wholly to the left of the gutter and one wholly to the right.
bool are_interleaved(const PieceLine& above, const PieceLine& below, int gutter) {
  const auto is_left = [&](const TextPiece* piece) { return piece->box.left < gutter; };
  return below.front()->baseline - above.front()->baseline < above.front()->size &&
         is_left(above.front()) == is_left(above.back()) && is_left(below.front()) == is_left(below.back()) &&
         is_left(above.front()) != is_left(below.front());
}

// A table often stands beside the text of another column, whose lines meet its rows only by chance: now a little above
// them, now below. The rows of one table all keep the same step. Answers the gutter between two such columns.
std::optional<int> unrelated_columns(const TableBlock& block, std::span<const int> gutters) {
  for (const int gutter : gutters) {
    std::vector<double> steps;  // down from left to right, in sizes
    int interleaved = 0;
    int beside_wrap = 0;
    for (std::size_t i = 0; i < block.size(); ++i) {
      const PieceLine& line = block[i];
      const auto right = std::ranges::find_if(line, [&](const TextPiece* piece) { return piece->box.left > gutter; });
      if (stands_beside_wrap(block, i)) {
        ++beside_wrap;
      } else if (i > 0 && !stands_beside_wrap(block, i - 1)) {
        interleaved += are_interleaved(block[i - 1], line, gutter);
      }
      if (right == line.begin() || right == line.end()) continue;
      // An old-style 7 hangs below the line, but the prices beside it show where that is.
      const auto drop_of = [&](const TextPiece* piece) { return piece->baseline - right[-1]->baseline; };
      const TextPiece* level = *std::ranges::min_element(
          right, line.end(), {}, [&](const TextPiece* piece) { return std::abs(drop_of(piece)); });
      steps.push_back(drop_of(level) / static_cast<double>(level->size));
    }
    const int meetings = static_cast<int>(steps.size()) + interleaved;
    if (steps.empty() || meetings < min_lines_out_of_step) continue;
    std::ranges::sort(steps);
    const double usual = steps[steps.size() / 2];
    const auto in_step =
        std::ranges::count_if(steps, [&](double step) { return std::abs(step - usual) <= aligned_baselines; });
    if (2 * (in_step + beside_wrap) <= meetings + beside_wrap) return gutter;
  }
  return {};
}

TableBlock side_of(const TableBlock& block, int fold, bool left) {
  Pieces pieces;
  for (const PieceLine& line : block) {
    std::ranges::copy_if(line, std::back_inserter(pieces),
                         [&](auto* piece) { return (piece->box.left < fold) == left; });
  }
  return lines_of(std::move(pieces));
}

// A heading of the article may stand on a line with one of the labels in the box beside it.
std::optional<int> edge_of_labelled_box(const TableBlock& stack, std::span<const int> gutters) {
  if (gutters.size() != 2) return {};
  const std::vector<BlockColumn> columns = columns_of(stack, gutters);
  if (columns[0].pieces.size() != 1 || !has_bold_labels(std::span(columns).last(2))) return {};
  return gutters[0];
}

// A caption and a heading in the next column of a newsletter may stand level with two rows. They are few, and flush
// with the text of their column. Answers the gutter before them.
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

// The widest white between two lines, if it is wider than most.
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

void add_to(TableBlock& table, Pieces pieces) {
  for (const PieceLine& line : table) pieces.insert(pieces.end(), line.begin(), line.end());
  table = lines_of(std::move(pieces));
}

// The heading of a column of figures may have several lines, and begin above those of the other columns.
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
  if (!headings.empty()) add_to(table, std::move(headings));
}

bool fills_columns(const PieceLine& line, std::span<const int> gutters) {
  constexpr std::size_t min_columns = 3;
  std::set<int> columns;
  for (const TextPiece* piece : line) columns.insert(column_of(*piece, gutters));
  return columns.size() >= min_columns && columns.size() == gutters.size() + 1 && columns.size() == line.size() &&
         std::ranges::none_of(line, [&](const TextPiece* piece) { return crosses_gutter(*piece, gutters); });
}

// A heading over several columns may be the only one at its height, and so no row. The rule under it, which leaves out
// the first column, or the one that the table begins with shows that it belongs to the table.
void take_in_spanning_headings(TableBlock& table, Pieces& free_pieces, std::span<const RLINE> rules) {
  constexpr double widest_step = 4;  // in sizes
  while (true) {
    const tagRECT bounds = bounds_of(table);
    const TextPiece& first = *table.front().front();
    const auto runs_across = [&](const RLINE& rule) {
      return rule.horizontal() && rule.x1 <= first.box.left + first.size && rule.x2 >= bounds.right - first.size;
    };
    const auto is_ruled_off = [&](const TextPiece* piece) {
      return std::ranges::any_of(rules, [&](const RLINE& rule) {
        return rule.horizontal() && rule.y1 >= piece->baseline && rule.y1 <= bounds.top + first.size / 2 &&
               rule.x1 > first.box.left + first.size && rule.x2 <= bounds.right + 4 * first.size &&
               rule.x1 <= piece->box.left + piece->size && rule.x2 >= piece->box.right - piece->size;
      });
    };
    Pieces above;
    for (const TextPiece* piece : free_pieces) {
      const int step = table.front().front()->baseline - piece->baseline;
      if (!piece->prose && step > 0 && step < widest_step * piece->size && piece->box.centre_x() > bounds.left &&
          piece->box.centre_x() < bounds.right)
        above.push_back(piece);
    }
    std::vector<PieceLine> lines = lines_of(std::move(above));
    if (lines.empty()) return;
    PieceLine& line = lines.back();
    const bool is_below_top_rule = line.size() > 1 && std::ranges::any_of(rules, [&](const RLINE& rule) {
                                     const int rise = bounds_of(line).top - rule.y1;
                                     return runs_across(rule) && rise > 0 && rise < widest_step * first.size;
                                   });
    const bool is_cut_off = std::ranges::any_of(rules, [&](const RLINE& rule) {
      return runs_across(rule) && rule.y1 > line.front()->baseline && rule.y1 < bounds.top + first.size / 2;
    });
    const bool belongs = !is_cut_off && (is_below_top_rule || std::ranges::any_of(line, is_ruled_off));
    if (!belongs && !fills_columns(line, find_gutters(table))) return;
    const tagRECT grown = bounds | bounds_of(line);
    std::ranges::copy_if(free_pieces, std::back_inserter(line), [&](const TextPiece* piece) {
      return !piece->prose && grown.contains(piece->box) && std::ranges::find(line, piece) == line.end();
    });
    std::erase_if(free_pieces, [&](const TextPiece* piece) { return std::ranges::find(line, piece) != line.end(); });
    add_to(table, std::move(line));
  }
}

// The address beside an invoice's number and date would lie within a table of these and of the wider items below, and
// be torn up into its cells. Answers the line that would take it in.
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

void take_out(const TableBlock& table, Pieces& pieces) {
  for (const PieceLine& line : table)
    std::erase_if(pieces, [&](const TextPiece* piece) { return std::ranges::find(line, piece) != line.end(); });
}

struct Surroundings {
  std::span<const RLINE> rules;
  Pieces prose;
};

// Each part of a stack that is cut is judged anew, by its own gutters.
void collect_tables(const TableBlock& stack, const Surroundings& page, std::vector<TableBlock>& tables) {
  const std::vector<int> gutters = find_gutters(stack);
  const auto collect_from_both_sides = [&](int cut) {
    for (const bool left : {true, false}) collect_tables(side_of(stack, cut, left), page, tables);
  };
  const auto collect_above_and_below = [&](std::size_t cut) {
    collect_tables({stack.begin(), stack.begin() + cut}, page, tables);
    collect_tables({stack.begin() + cut, stack.end()}, page, tables);
  };
  // The head, the items and the sums of a receipt each have columns of their own, and no gutter runs through them all.
  if (const std::optional<std::size_t> cut = gutters.empty() ? widest_break(stack) : std::nullopt)
    return collect_above_and_below(*cut);
  if (const std::optional<int> cut = unrelated_columns(stack, gutters)) return collect_from_both_sides(*cut);
  if (const std::optional<int> cut = edge_of_labelled_box(stack, gutters)) return collect_from_both_sides(*cut);
  const std::vector<TableBlock> runs = runs_of_rows(stack, gutters);
  if (runs.size() != 1 || runs.front().size() < stack.size()) {
    for (const TableBlock& run : runs) collect_tables(run, page, tables);
  } else if (const std::optional<int> fold = fold_of(stack)) {
    collect_from_both_sides(*fold);
  } else if (is_table(stack, gutters, page.rules)) {
    if (const std::optional<int> cut = edge_of_next_column(stack, gutters, page.prose))
      return collect_from_both_sides(*cut);
    if (const std::optional<std::size_t> cut = line_around_prose(stack, page.prose))
      return collect_above_and_below(*cut);
    tables.push_back(stack);
  }
}

}  // namespace

std::vector<TableBlock> find_table_blocks(const Pieces& pieces, std::span<const RLINE> rules) {
  Surroundings page{rules, {}};
  std::ranges::copy_if(pieces, std::back_inserter(page.prose), &TextPiece::prose);
  std::vector<TableBlock> tables;
  Pieces free_pieces = pieces;
  for (TableBlock& block : find_framed_blocks(pieces, rules)) {
    if (!is_table(block, find_gutters(block), rules)) continue;
    take_out(block, free_pieces);
    tables.push_back(std::move(block));
  }
  for (const Stack& stack : stacks_of(chains_of(free_pieces))) {
    const std::size_t found = tables.size();
    Pieces all = stack.pieces;
    all.insert(all.end(), stack.loose.begin(), stack.loose.end());
    collect_tables(lines_of(std::move(all)), page, tables);
    // A list that is set at heights of its own would cost the table beside it its rows.
    if (tables.size() == found && !stack.loose.empty()) collect_tables(lines_of(stack.pieces), page, tables);
  }
  for (const TableBlock& table : tables) take_out(table, free_pieces);
  for (TableBlock& table : tables) {
    take_in_headings(table, free_pieces);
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
