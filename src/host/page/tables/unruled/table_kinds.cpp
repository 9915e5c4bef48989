// Short texts that stand in step are rows, unless they are lists, listings or running text side by side.
#include "host/page/tables/unruled/table_kinds.h"

#include <algorithm>

#include "host/language/character_classes.h"
#include "host/language/is_one_of.h"
#include "host/page/tables/cells/row_breaks.h"
#include "host/page/tables/unruled/block_columns.h"
#include "host/page/tables/unruled/prose_lines.h"

namespace zelk {
namespace {

constexpr int min_rows_of_two_texts = 5;   // unless the first column holds labels
constexpr double min_aligned_share = 0.5;  // of the lines
constexpr double min_wrapped_share = 0.3;  // likewise, where descriptions or long values go on below their rows
constexpr double likely_rows = 1;  // what the judge says of them, in log odds; of verses it may say a little less
constexpr double likely_rows_of_texts = 2.5;  // likewise, of long lines
constexpr double min_length_of_text = 30;     // in letters, of a line
constexpr double min_code_share = 0.3;        // of the lines of a listing

bool is_comment(const TextPiece* piece) {
  const std::u16string& text = piece->text;
  return text.starts_with(u"# ") || text.starts_with(u"//") || text.starts_with(u"/*");
}

// "VCC = 5 V" behind the name of a value is the condition under which it holds.
bool is_code(const PieceLine& line) {
  return std::ranges::any_of(line, [&](const TextPiece* piece) {
    const std::u16string& text = piece->text;
    const bool assigns = text.find(u'=') != text.npos && (piece == line.front() || text.starts_with(u'='));
    return assigns || text.find_first_of(u"{}") != text.npos || text.ends_with(u';') || is_comment(piece);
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

// The lines of two poems, the lists under "What went well" and "What did not" on a slide, or the columns of a
// dictionary are phrases of about the same length, but for the last words of those that wrap.
bool are_lists_of_phrases(std::span<const BlockColumn> columns) {
  constexpr double max_length_ratio = 1.5;
  constexpr int min_words = 3;
  constexpr double min_share = 0.6;
  const auto is_phrase = [](const TextPiece* piece) { return piece->word_count() >= min_words; };
  const double first = columns.front().mean_length();
  const double last = columns.back().mean_length();
  return columns.size() == 2 && std::max(first, last) <= max_length_ratio * std::min(first, last) &&
         std::ranges::all_of(columns, [&](const BlockColumn& column) { return column.share(is_phrase) >= min_share; });
}

// Rather than the dots of a leader and an arrow behind some of them.
bool holds_text(const BlockColumn& column) {
  const auto has_word = [](const TextPiece* piece) { return piece->has_word(); };
  const auto is_sign = [](const TextPiece* piece) { return std::ranges::none_of(piece->text, ChrUIsAlNum); };
  return column.share(has_word) > 0 || column.share(is_sign) < 0.5;
}

// Text that stands in columns but is read line by line.
bool is_listing(const TableBlock& block, std::span<const BlockColumn> columns, bool ruled) {
  if (std::ranges::count_if(block, is_code) >= min_code_share * block.size()) return true;
  if (2 * std::ranges::count_if(block, is_contents_entry) >= std::ssize(block)) return true;
  if (ruled) return false;
  // Beside numbered names stands something else as well.
  const std::span<const BlockColumn> others = columns.subspan(1);
  const bool has_line_numbers = columns[0].counts_up() && std::ranges::count_if(others, holds_text) == 1 &&
                                std::ranges::none_of(others, &BlockColumn::holds_figures);
  return has_line_numbers || std::ranges::all_of(columns, &BlockColumn::holds_index_entries);
}

// "Arrival", "First name", "Invoice no.", "Client n°" or "Size (W x H)"
bool is_label(const TextPiece* piece) {
  constexpr int max_spaces = 2;
  std::u16string_view label = piece->text;
  if (label.ends_with(u')')) label = label.substr(0, label.find(u" ("));
  return label.size() > 1 && ChrUIsUpper(label.front()) && std::ranges::count(label, u' ') <= max_spaces &&
         std::ranges::all_of(label, [](char16_t letter) { return ChrUIsAlpha(letter) || is_one_of(letter, u" .:°"); });
}

// "Invoice no.", "Date" and "Contact" beside their values. Were they read by column, one would have to guess which
// belongs to which, so two rows are enough.
bool is_labelled_list(const TableBlock& block, std::span<const BlockColumn> columns, std::ptrdiff_t rows) {
  constexpr int max_words = 6;  // of a value without a stop
  const auto has_colon = [](const TextPiece* piece) { return piece->text.ends_with(u':'); };
  if (columns.size() != 2 || rows < 2) return false;
  // In an interview, the last answer may be a paragraph that goes on below.
  const TextPiece& last = *columns[1].pieces.back();
  const bool ends_here = last.word_count() <= max_words || last.text.ends_with(u'.');
  if (columns[0].share(has_colon) == 1 && ends_here) return true;
  return std::ranges::all_of(block, [](const PieceLine& line) { return line.size() == 2; }) &&
         columns[0].share(is_label) == 1 && columns[1].share(has_number) >= 0.5;
}

// Each has its answer beside it.
bool has_questions(std::span<const BlockColumn> columns) {
  const auto is_question = [](const TextPiece* piece) { return piece->text.ends_with(u'?'); };
  return columns.size() == 2 && columns[0].share(is_question) >= min_label_share &&
         columns[1].share(is_question) <= 1 - min_label_share;
}

// The last lines of a justified paragraph, beside a heading and below the date of a newsletter, have wide gaps too. So
// have the menu of a web site and a button beside it.
bool has_one_piece(const BlockColumn& column) { return column.pieces.size() == 1; }

// Where the judge of columns is not sure. Without figures, two texts side by side look much like a table.
bool is_table_of_texts(std::span<const BlockColumn> columns, std::ptrdiff_t rows, bool ruled) {
  if (rows < min_table_rows) return false;
  if (ruled || columns[0].holds_labels() || has_bold_labels(columns) || has_questions(columns)) return true;
  if (std::ranges::all_of(columns, &BlockColumn::is_running_text)) return false;
  if (are_lists_of_phrases(columns) || std::ranges::all_of(columns, &BlockColumn::has_bullets)) return false;
  if (columns.size() != 2) return std::ranges::none_of(columns, has_one_piece);
  const int least = columns[0].share(is_label) == 1 ? min_table_rows : min_rows_of_two_texts;
  return rows >= least && !std::ranges::all_of(columns, &BlockColumn::is_in_order);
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

// As in the row of references above a letter: "Your reference" over "PT/19", and "Date" over "8 January 2024". So is a
// bill of one item, which may leave some of its headings without an entry, and go on below its row. One heading may
// have been misread, and then seems to stand beside its column.
bool has_labels_over_values(const TableBlock& block, std::span<const int> gutters) {
  // "EUR" may stand below both prices.
  const auto has_entries = [](const PieceLine& line) { return line.size() > 1 && has_figure(line); };
  if (block.size() < 2 || gutters.size() < 2 || std::any_of(block.begin() + 2, block.end(), has_entries)) return false;
  const auto is_figure = [](const TextPiece* piece) { return piece->is_figure(); };
  const auto has_label = [&](const TextPiece* value) {
    return std::ranges::any_of(
        block[0], [&](const TextPiece* label) { return column_of(*label, gutters) == column_of(*value, gutters); });
  };
  return 2 * block[1].size() > gutters.size() + 1 && std::ranges::none_of(block[0], is_figure) &&
         std::ranges::count_if(block[1], has_label) + 1 >= std::ssize(block[1]) &&
         2 * std::ranges::count_if(block[1], is_figure) >= std::ssize(block[1]);
}

// That words in columns are read by rows; 0 where the judge can't tell. All columns of a table are read alike, so it
// may doubt one of them if it is sure of the others. But if it takes any for rows, it can't be sure of lists. Of two
// columns it has to see more: the legends of two charts may stand side by side as well.
double odds_of_rows(const TableBlock& block, std::span<const int> gutters, std::span<const BlockColumn> columns,
                    std::ptrdiff_t rows, const JudgedColumns& judged) {
  const auto runs_across = [&](const PieceLine& line) { return crosses_gutter(*line.front(), gutters); };
  const bool are_running_text = std::ranges::all_of(columns, &BlockColumn::is_running_text);
  if ((columns.size() == 2 && (rows < min_rows_of_two_texts || are_running_text)) ||
      std::ranges::any_of(block, runs_across) || std::ranges::any_of(columns, has_one_piece)) {
    return 0;
  }
  double sum = 0;
  bool speaks_for_rows = false;
  for (const int gutter : gutters) {
    const double odds = judged.odds_of_rows(block, gutter);
    sum += odds;
    speaks_for_rows |= odds > 0;
  }
  return speaks_for_rows ? std::max(sum, 0.0) : sum;
}

}  // namespace

bool is_row(const PieceLine& line, std::span<const int> gutters) {
  const auto strays =
      std::ranges::count_if(line, [&](const TextPiece* piece) { return crosses_gutter(*piece, gutters); });
  return column_of(*line.front(), gutters) < column_of(*line.back(), gutters) && strays <= 1;
}

bool is_table(const TableBlock& block, std::span<const int> gutters, std::span<const RLINE> rules,
              const JudgedColumns& judged) {
  const auto rows = std::ranges::count_if(block, [&](const PieceLine& line) { return is_row(line, gutters); });
  const std::vector<BlockColumn> columns = columns_of(block, gutters);
  const bool ruled = !row_rules_in(bounds_of(block), rules).empty();
  const MarkOrder marks = mark_order(block, gutters);
  if (marks != MarkOrder::none) return marks == MarkOrder::along_rows;
  if (has_parted_comments(columns) || is_filled_form(block, rows, rules) || has_labels_over_values(block, gutters) ||
      is_labelled_list(block, columns, rows)) {
    return true;
  }
  if (columns.size() == 2 && label_entries(columns[0].pieces, columns[1].pieces)) return true;
  const double odds = odds_of_rows(block, gutters, columns, rows, judged);
  const bool may_wrap = columns.back().holds_prices_or_dates() || has_bold_labels(columns) || odds > likely_rows;
  const double min_share = may_wrap ? min_wrapped_share : min_aligned_share;
  const bool two_columns = columns.size() == 2;
  if (rows < min_table_rows - !two_columns || (!ruled && rows < min_share * block.size())) return false;

  if (is_listing(block, columns, ruled)) return false;
  if (std::ranges::any_of(columns, &BlockColumn::holds_figures)) return true;
  // Of long lines it has to be surer: the guide words over the columns of a dictionary look like headings to it.
  const auto has_long_lines = [](const BlockColumn& column) { return column.mean_length() >= min_length_of_text; };
  const bool may_be_texts = std::ranges::all_of(columns, has_long_lines);
  return odds > (may_be_texts ? likely_rows_of_texts : likely_rows) ||
         (odds > -JudgedColumns::sure && is_table_of_texts(columns, rows, ruled));
}

}  // namespace zelk
