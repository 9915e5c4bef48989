#include "host/page/tables/unruled/block_columns.h"

#include <algorithm>
#include <cstdlib>
#include <set>
#include <string_view>
#include <utility>

#include "host/base/median.h"
#include "host/language/character_classes.h"
#include "host/language/is_one_of.h"
#include "host/page/tables/unruled/addresses.h"
#include "host/page/tables/unruled/prose_lines.h"

namespace zelk {
namespace {

constexpr int min_lines_of_text = 5;
constexpr double min_figure_share = 0.6;    // of a column of figures
constexpr double min_counting_share = 0.7;  // of a column of line numbers

// The number of "3. Tin", or the place in the alphabet of "(c) Tin". A text without a mark has 0.
int mark_of(const TextPiece& piece) {
  constexpr std::size_t max_digits = 2;
  std::u16string_view text = piece.text;
  if (text.starts_with(u'(')) text.remove_prefix(1);
  const std::size_t end = text.find_first_of(u".)");
  if (end == text.npos || end == 0 || end > max_digits || (end + 1 < text.size() && text[end + 1] != u' ')) return 0;
  const std::string mark(text.begin(), text.begin() + end);
  if (std::ranges::all_of(text.substr(0, end), ChrUIsDigit)) return std::atoi(mark.c_str());
  const bool is_letter = end == 1 && ((mark[0] >= 'A' && mark[0] <= 'Z') || (mark[0] >= 'a' && mark[0] <= 'z'));
  return is_letter ? (mark[0] | 0x20) - 'a' + 1 : 0;
}

// As the parts in a cast list may be, beside the names. They all end at one edge, but fill no lines.
bool are_flush_right(const Pieces& lines) {
  const tagRECT column = bounds_of(lines);
  std::vector<int> lefts;
  for (const TextPiece* line : lines) lefts.push_back(line->box.left);
  const int usual_left = median_of(std::move(lefts));
  const auto begins_in_line = [&](const TextPiece* line) {
    return 2 * std::abs(line->box.left - usual_left) < line->size;
  };
  return std::ranges::all_of(lines, [&](auto* line) { return 2 * (column.right - line->box.right) <= line->size; }) &&
         2 * std::ranges::count_if(lines, begins_in_line) < std::ssize(lines);
}

// The "Phone" of "Phone 0115 496 0238", or the sign that tells an address on the net.
std::u16string_view contact_kind_of(const TextPiece& piece) {
  constexpr int min_digits = 7;
  const std::u16string_view text = piece.text;
  for (const std::u16string_view sign : {u"@", u"www."}) {
    if (text.find(sign) != text.npos) return sign;
  }
  const std::u16string_view label = text.substr(0, text.find_first_of(u" .:"));
  // But for the stop of "Tel.", that of a date is none of its signs, and one stroke may follow the area code.
  const std::u16string_view number = text.substr(std::min(text.find(u' '), text.size()));
  const bool is_labelled = ChrUIsUpper(text.front()) && std::ranges::count_if(number, ChrUIsDigit) >= min_digits &&
                           number.find(u'.') == number.npos && std::ranges::count(number, u'/') < 2;
  return is_labelled || label == u"BIC" ? label : std::u16string_view();
}

}  // namespace

int BlockColumn::left() const { return bounds_of(pieces).left; }

bool BlockColumn::holds_figures() const {
  const auto is_figure = [](const TextPiece* piece) {
    // "3 of 4" has few digits, but no word.
    const bool is_count = ChrUIsDigit(piece->text.front()) && ChrUIsDigit(piece->text.back()) && !piece->has_word();
    return (piece->is_figure() || is_count) && !is_contact_detail(*piece);
  };
  return pieces.size() > 1 && share(is_figure) >= min_figure_share;
}

bool BlockColumn::holds_prices_or_dates() const {
  if (pieces.size() < 2) return false;
  const bool is_headed = !has_number(pieces.front());
  return std::all_of(pieces.begin() + is_headed, pieces.end(), [](const TextPiece* piece) {
    return piece->is_figure() && piece->text.find_first_of(u".,") < piece->text.size() - 1;
  });
}

bool BlockColumn::holds_facts() const {
  constexpr double min_share = 0.15;
  if (pieces.size() < 2) return false;
  const double entries = pieces.size() - 1.0;  // the first may be a heading
  const auto numbers = std::count_if(pieces.begin() + 1, pieces.end(), has_number);
  return numbers >= min_share * entries && numbers <= (1 - min_share) * entries;
}

bool BlockColumn::has_bullets() const {
  constexpr double min_share = 0.3;  // long entries go on in lines without one
  const auto has_bullet = [](const TextPiece* piece) { return is_one_of(piece->text.front(), u"•·▪■□○●◦*-–"); };
  return pieces.size() > 1 && share(has_bullet) >= min_share;
}

bool BlockColumn::is_in_order() const {
  return std::ranges::is_sorted(pieces, {},
                                [](const TextPiece* piece) -> const std::u16string& { return piece->text; });
}

bool BlockColumn::holds_labels() const {
  return share([](const TextPiece* piece) { return piece->text.ends_with(u':'); }) >= min_label_share;
}

bool BlockColumn::holds_index_entries() const {
  const auto is_entry = [](const TextPiece* piece) {
    return !ChrUIsDigit(piece->text.front()) && ChrUIsDigit(piece->text.back()) &&
           piece->text.find(u", ") != std::u16string::npos;
  };
  return share(is_entry) >= min_figure_share;
}

bool BlockColumn::holds_contact_details() const {
  std::set<std::u16string_view> kinds;
  for (const TextPiece* piece : pieces) {
    const std::u16string_view kind = contact_kind_of(*piece);
    if (!kind.empty() && !kinds.insert(kind).second) return false;
  }
  const std::size_t addresses = kinds.count(u"@") + kinds.count(u"www.");
  return (addresses > 0 && kinds.size() > addresses) || (kinds.contains(u"IBAN") && kinds.contains(u"BIC"));
}

bool BlockColumn::is_running_text() const {
  return std::ssize(pieces) >= min_lines_of_text && share_of_full_lines(pieces, 2) >= min_full_share &&
         !are_flush_right(pieces);
}

double BlockColumn::mean_length() const {
  double sum = 0;
  for (const TextPiece* piece : pieces) sum += piece->text.size();
  return sum / std::max<std::size_t>(pieces.size(), 1);
}

bool BlockColumn::counts_up() const {
  if (std::ssize(pieces) < min_table_rows) return false;
  int steps = 0;
  for (std::size_t i = 1; i < pieces.size(); ++i) steps += pieces[i]->row_number() > pieces[i - 1]->row_number();
  return steps >= min_counting_share * (pieces.size() - 1.0);
}

std::vector<BlockColumn> columns_of(const TableBlock& block, std::span<const int> gutters) {
  std::vector<BlockColumn> columns(gutters.size() + 1);
  for (const PieceLine& line : block) {
    for (const TextPiece* piece : line) columns[column_of(*piece, gutters)].pieces.push_back(piece);
  }
  return columns;
}

MarkOrder mark_order(const TableBlock& block, std::span<const int> gutters) {
  constexpr int min_steps = 2;
  std::vector<int> above(gutters.size() + 1);
  int along = 0;
  int down = 0;
  for (const PieceLine& line : block) {
    int before = 0;
    bool runs_on = false;  // as a sentence does: "(a) the buyer; (b) the seller", with wide spaces in a typewriter face
    for (const TextPiece* piece : line) {
      const int mark = mark_of(*piece);
      const bool is_in_sentence = std::exchange(runs_on, piece->text.ends_with(u';') || piece->text.ends_with(u','));
      if (mark == 0) continue;
      int& last = above[column_of(*piece, gutters)];
      along += mark > 1 && mark == before + 1 && !is_in_sentence;
      down += mark > 1 && mark == last + 1;
      before = last = mark;
    }
  }
  if (along >= min_steps && along > down) return MarkOrder::along_rows;
  const bool all_marked = std::ranges::none_of(above, [](int mark) { return mark == 0; });
  return down >= min_steps && all_marked ? MarkOrder::down_columns : MarkOrder::none;
}

bool is_about(int a, int b) {
  constexpr double pitch_tolerance = 0.15;
  return std::abs(a - b) <= pitch_tolerance * std::max(a, b);
}

bool has_bold_labels(std::span<const BlockColumn> columns) {
  const auto is_bold = [](const TextPiece* piece) { return piece->bold; };
  return columns.size() == 2 && columns[0].share(is_bold) >= min_label_share &&
         columns[1].share(is_bold) <= 1 - min_label_share;
}

bool has_number(const TextPiece* piece) { return std::ranges::any_of(piece->text, ChrUIsDigit); }

}  // namespace zelk
