// Cuts lines at gaps that are too wide for spaces, and marks the lines that flow on as paragraphs do.
#include "host/page/tables/unruled/text_pieces.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <functional>
#include <limits>
#include <utility>

#include "host/base/median.h"
#include "host/language/character_classes.h"
#include "host/language/currency_signs.h"
#include "host/language/is_one_of.h"
#include "host/page/tables/unruled/addresses.h"
#include "host/page/tables/unruled/prose_lines.h"

namespace zelk {
namespace {

// A gap parts two pieces when it is wider than both of these. The second is for typewriter faces, in which a single
// space is as wide as a capital is high.
constexpr double min_gap_in_sizes = 1.3;
constexpr double min_gap_in_advances = 1.9;

constexpr double min_even_gap = 0.5;  // of the line's widest

constexpr double min_digit_share = 0.4;
constexpr std::size_t longest_list_marker = 4;

int cap_height_of(std::span<const LETTER> letters) {
  std::vector<int> sizes;
  for (const LETTER& letter : letters) {
    if (!letter.is_space()) sizes.push_back(letter.size > 0 ? letter.size : letter.height);
  }
  return std::max(median_of(std::move(sizes)), 1);
}

// As in "CaCO₃, 50 m²". They stand closer than letters, and a typewriter's space would look wide beside them.
bool is_small_figure(const LETTER& letter) {
  constexpr double tallest = 0.65;  // in sizes; old-style figures are taller
  return ChrUIsDigit(letter.code) && letter.height <= tallest * letter.size;
}

int min_parting_gap(std::span<const LETTER> line) {
  std::vector<int> advances;
  for (std::size_t i = 1; i < line.size(); ++i) {
    if (line[i].is_space() || line[i - 1].is_space() || is_small_figure(line[i]) || is_small_figure(line[i - 1]))
      continue;
    advances.push_back(line[i].rect().centre_x() - line[i - 1].rect().centre_x());
  }
  return static_cast<int>(
      std::max(min_gap_in_sizes * cap_height_of(line), min_gap_in_advances * median_of(std::move(advances))));
}

bool is_rule_in_gap(const RLINE& rule, const tagRECT& gap) {
  return !rule.horizontal() && gap.left <= rule.x1 && rule.x1 <= gap.right && rule.y1 <= gap.top &&
         gap.bottom <= rule.y2;
}

// The entry of a table of contents and its page number are one line, held together by the leader.
bool is_leader_in_gap(const RLINE& rule, const tagRECT& gap) {
  const bool broken = rule.style == LineStyle::dotted || rule.style == LineStyle::dashed;
  const int slack = gap.height();
  return rule.horizontal() && broken && gap.top <= rule.y1 && rule.y1 <= gap.bottom + slack / 4 &&
         rule.x1 >= gap.left - slack && rule.x2 <= gap.right + slack;
}

bool holds_leader(const tagRECT& gap, std::span<const RLINE> rules) {
  return std::ranges::any_of(rules, [&](const RLINE& rule) { return is_leader_in_gap(rule, gap); });
}

bool holds_rule(const tagRECT& gap, std::span<const RLINE> rules) {
  return std::ranges::any_of(rules, [&](const RLINE& rule) { return is_rule_in_gap(rule, gap); });
}

// "•", "3." or "(b)" belongs to the item after it. "No.", "Pos." and "(%)" head columns.
bool is_list_marker(std::span<const LETTER> letters) {
  while (letters.back().is_space()) letters = letters.first(letters.size() - 1);
  const char16_t last = letters.back().code;
  if (letters.size() == 1) return is_one_of(last, u"•·▪■□○●◦*");
  const bool is_word = ChrUIsUpper(letters[0].code) && ChrUIsLower(letters[1].code);
  const bool is_sign = std::ranges::none_of(letters, ChrUIsAlNum, &LETTER::code);
  return letters.size() <= longest_list_marker && !is_word && !is_sign && (last == u'.' || last == u')');
}

// "68.90 €" or "€ 68.90". Between two amounts a sign may belong to either; those at the ends of the lines tell.
bool writes_currency_last(std::span<const LETTER> letters) {
  int last_over_first = 0;
  for (std::size_t i = 0; i < letters.size(); ++i) {
    if (!is_currency_sign(letters[i].code)) continue;
    const auto ends = [](const LETTER& letter) { return letter.ends_line(); };
    const auto is_text = [](const LETTER& letter) { return !letter.is_space(); };
    const auto line = std::find_if(letters.rend() - i, letters.rend(), ends).base();
    const auto end = std::find_if(letters.begin() + i, letters.end(), ends);
    const auto before = std::find_if(letters.rend() - i, std::reverse_iterator(line), is_text);
    const bool follows_amount = before.base() != line && ChrUIsDigit(before->code);
    const bool is_last = std::none_of(letters.begin() + i + 1, end == letters.end() ? end : end + 1, is_text);
    last_over_first += (follows_amount && is_last) - !follows_amount;
  }
  return last_over_first > 0;
}

// It stands high, and its baseline was taken from the entries beside it.
bool is_ditto_mark(std::u16string_view text) { return text == u"\"" || text == u"”" || text == u"„"; }

// What stands alone in its cell may be a "%" or a dash, of which layout can't tell on what line they stand.
int baseline_of_signs(const tagRECT& box, int size) {
  const bool is_tall = 2 * box.height() > size;
  return box.centre_y() + (is_tall ? size / 2 : size / 3);
}

// The lines of single figures are known less well. "34.4%" was taken to stand half a line too high, and so became a row
// of its own.
int baseline_of(std::span<const LETTER> letters, int size) {
  constexpr double deepest_figure = 0.4;  // in sizes; old-style figures hang down by 0.3
  std::vector<int> baselines;
  std::vector<int> feet;
  for (const LETTER& letter : letters) {
    if (ChrUIsAlNum(letter.code)) baselines.push_back(letter.baseline);
    if (ChrUIsDigit(letter.code)) feet.push_back(letter.rect().bottom);
  }
  const std::size_t figures_and_letters = baselines.size();
  const int baseline = median_of(std::move(baselines));
  if (2 * feet.size() <= figures_and_letters) return baseline;  // such as "m2", whose only figure is raised
  const int foot = median_of(std::move(feet));
  return std::abs(foot - baseline) > deepest_figure * size ? foot : baseline;
}

TextPiece piece_of(std::span<const LETTER> letters, int line) {
  TextPiece piece;
  bool has_characters = false;
  std::size_t bold = 0;
  for (const LETTER& letter : letters) {
    piece.text += letter.code;
    if (letter.is_space()) continue;
    piece.box |= letter.rect();
    has_characters |= ChrUIsAlNum(letter.code);
    bold += letter.style.has(LetterStyle::bold);
  }
  piece.text.erase(piece.text.find_last_not_of(u' ') + 1);
  piece.size = cap_height_of(letters);
  if (has_characters) {
    piece.baseline = baseline_of(letters, piece.size);
  } else if (is_ditto_mark(piece.text)) {
    piece.baseline = letters.front().baseline;
  } else {
    piece.baseline = baseline_of_signs(piece.box, piece.size);
  }
  piece.letter_count = letters.size();
  for (std::size_t i = 1; i + 1 < letters.size(); ++i) {
    const int left = letters[i - 1].right();
    const int right = letters[i + 1].left;
    const bool parts_words = letters[i].is_space() && !letters[i - 1].is_space() && !letters[i + 1].is_space();
    if (parts_words) piece.gaps.push_back({left, right, i + 1});
  }
  piece.zone = letters.front().zone;
  piece.line = line;
  piece.bold = 2 * bold > piece.text.size();
  return piece;
}

bool has_even_gaps(std::span<const LETTER> line) {
  int narrowest = std::numeric_limits<int>::max();
  int widest = 0;
  for (std::size_t i = 1; i + 1 < line.size(); ++i) {
    if (!line[i].is_space() || line[i - 1].is_space() || line[i + 1].is_space()) continue;
    const int gap = line[i + 1].left - line[i - 1].right();
    narrowest = std::min(narrowest, gap);
    widest = std::max(widest, gap);
  }
  return narrowest >= min_even_gap * widest;
}

// `place` is that of the line's first letter on the page.
void cut_line(std::span<const LETTER> line, std::size_t place, int number, std::span<const RLINE> rules,
              bool currency_last, std::vector<TextPiece>& pieces) {
  while (!line.empty() && line.front().is_space()) {
    line = line.subspan(1);
    ++place;
  }
  if (line.empty()) return;
  const int min_gap = min_parting_gap(line);
  const std::size_t first_piece = pieces.size();
  std::size_t start = 0;
  std::size_t behind_leader = 0;
  bool ends_behind_leader = false;
  const auto end_piece = [&](std::size_t end) {
    pieces.push_back(piece_of(line.subspan(start, end - start), number));
    pieces.back().first_letter = place + start;
    start = end;
  };
  const LETTER* before = &line.front();
  for (std::size_t i = 1; i < line.size(); ++i) {
    if (line[i].is_space()) continue;
    const tagRECT both = before->rect() | line[i].rect();
    const tagRECT gap{before->right(), both.top, line[i].left, both.bottom};
    const bool begins_amount = !currency_last && ChrUIsDigit(before->code) && is_currency_sign(line[i].code);
    before = &line[i];
    if (line[i - 1].is_space()) ends_behind_leader = holds_leader(gap, rules);
    const bool is_parted = holds_rule(gap, rules) || (gap.width() >= min_gap && !ends_behind_leader);
    if (ends_behind_leader && gap.width() >= min_gap) behind_leader = i;
    if (!line[i - 1].is_space() || !(begins_amount || is_parted)) continue;
    // One mark after the other fills the columns of a table.
    if (start == 0 && is_list_marker(line.first(i)) && !is_list_marker(line.subspan(i, 1))) continue;
    // A leader holds an entry and its page together, but several figures behind it are a row of a table.
    if (behind_leader > start && behind_leader < i) end_piece(behind_leader);
    end_piece(i);
  }
  end_piece(line.size());
  pieces.back().ends_behind_leader = ends_behind_leader;
  const bool evenly_spaced = has_even_gaps(line);
  for (TextPiece& piece : std::span(pieces).subspan(first_piece)) piece.evenly_spaced = evenly_spaced;
}

// In a typewriter face all characters are as wide, "i" and "m" too.
bool is_typewritten(std::span<const LETTER> letters) {
  constexpr double tolerance = 0.12;
  constexpr double min_even_share = 0.85;
  std::vector<double> advances;  // in sizes
  for (std::size_t i = 1; i < letters.size(); ++i) {
    const LETTER& before = letters[i - 1];
    if (!ChrUIsAlpha(before.code) || !ChrUIsAlpha(letters[i].code) || before.ends_line() || before.size == 0) continue;
    advances.push_back((letters[i].rect().centre_x() - before.rect().centre_x()) / static_cast<double>(before.size));
  }
  if (advances.empty()) return false;
  const double usual = median_of(advances);
  return std::ranges::count_if(advances, [&](double advance) {
           return std::abs(advance - usual) <= tolerance * usual;
         }) >= min_even_share * advances.size();
}

// In a typewriter face white runs down the page beside the commas of "3,269,557" and between "40" and "years", and
// layout takes it for a gutter. Two figures with a blank between them are two entries.
void join_typewritten(std::vector<TextPiece>& pieces, std::span<const RLINE> rules) {
  constexpr double widest_space = 1.3;  // in sizes
  for (TextPiece& piece : pieces) {
    for (TextPiece& next : pieces) {
      if (piece.box.is_empty() || next.box.is_empty() || next.line == piece.line || !share_baseline(piece, next))
        continue;
      const tagRECT both = piece.box | next.box;
      const tagRECT gap{piece.box.right, both.top, next.box.left, both.bottom};
      const bool is_blank = 2 * gap.width() > piece.size;
      const auto is_rule = [&](const RLINE& rule) { return is_rule_in_gap(rule, gap); };
      if (gap.width() < 0 || gap.width() >= widest_space * piece.size || std::ranges::any_of(rules, is_rule)) continue;
      if (is_blank && ChrUIsDigit(piece.text.back()) && ChrUIsDigit(next.text.front())) continue;
      next.text.insert(0, piece.text + (is_blank ? u" " : u""));
      next.box |= std::exchange(piece.box, {});
      next.gaps.clear();
      break;
    }
  }
}

// Two entries of a row may stand almost as close as two words. The rows above and below show where the next column
// begins, or ends if it holds figures.
bool begins_column(const TextPiece& rest, const TextPiece& whole, std::span<const TextPiece> pieces) {
  constexpr double alignment = 0.25;   // in sizes
  constexpr double farthest_row = 12;  // likewise
  constexpr int min_rows_alike = 2;
  int rows = 0;
  for (const TextPiece& entry : pieces) {
    const int distance = std::abs(entry.baseline - rest.baseline);
    if (share_baseline(entry, rest) || distance > farthest_row * rest.size) continue;
    const int from_left = std::abs(entry.box.left - rest.box.left);
    const int from_right = std::abs(entry.box.right - rest.box.right);
    if ((entry.is_figure() ? std::min(from_left, from_right) : from_left) > alignment * rest.size) continue;
    rows += std::ranges::any_of(pieces, [&](const TextPiece& other) {
      return share_baseline(other, entry) && other.box.right <= entry.box.left && other.box.h_overlap(whole.box) > 0;
    });
  }
  return rows >= min_rows_alike;
}

// The white between two figures, of which each may be an entry. "12 345" is one number.
struct FigureGap {
  int left = 0;
  int right = 0;
  int baseline = 0;
  bool is_within_number = false;  // for all that it shows, as in "12 345"
};

bool may_group_digits(const TextPiece& piece, const TextPiece::Gap& gap) {
  constexpr double widest_blank = 0.9;  // in sizes; in wide faces it was up to 0.75, beside a 1
  const std::u16string_view rest = std::u16string_view(piece.text).substr(gap.next);
  return gap.right - gap.left <= widest_blank * piece.size &&
         std::ranges::find_if_not(rest, ChrUIsDigit) - rest.begin() == 3;
}

std::vector<FigureGap> gaps_between_figures(std::span<const TextPiece> pieces) {
  constexpr double min_gap = 0.6;  // in sizes
  std::vector<FigureGap> found;
  for (const TextPiece& piece : pieces) {
    for (const TextPiece::Gap& gap : piece.gaps) {
      const bool parts_figures = ChrUIsDigit(piece.text[gap.next - 2]) && ChrUIsDigit(piece.text[gap.next]);
      if (parts_figures && gap.right - gap.left >= min_gap * piece.size)
        found.push_back({gap.left, gap.right, piece.baseline, may_group_digits(piece, gap)});
    }
  }
  return found;
}

// Columns of figures may stand so close that all rows are joined alike. The blank in "12 345" may be as wide, but has
// three digits behind it in every row.
bool is_narrow_gutter(int left, int right, const TextPiece& piece, std::span<const FigureGap> gaps) {
  constexpr double farthest_row = 12;  // in sizes
  constexpr int min_rows = 4;
  constexpr double min_parting_share = 0.1;
  const auto is_alike = [&](const FigureGap& gap) {
    return std::abs(gap.baseline - piece.baseline) <= farthest_row * piece.size &&
           2 * (std::min(gap.right, right) - std::max(gap.left, left)) >= right - left;
  };
  int rows = 0;
  int parting = 0;
  for (const FigureGap& gap : gaps) {
    if (!is_alike(gap)) continue;
    ++rows;
    parting += !gap.is_within_number;
  }
  return rows >= min_rows && parting >= min_parting_share * rows;
}

// As the gaps of "Last reading   This reading   Units used" do. Where a line of a paragraph is stretched, none of its
// gaps may lie between two words that stand over entries.
bool all_begin_columns(std::span<const TextPiece::Gap> gaps, const TextPiece& piece, std::span<const LETTER> text,
                       std::span<const TextPiece> pieces) {
  for (std::size_t i = 0; i < gaps.size(); ++i) {
    const std::size_t end = i + 1 < gaps.size() ? gaps[i + 1].next : text.size();
    const TextPiece part = piece_of(text.subspan(gaps[i].next, end - gaps[i].next), piece.line);
    if (!begins_column(part, piece, pieces)) return false;
  }
  return !gaps.empty();
}

void cut_at_columns(std::span<const LETTER> letters, std::span<const RLINE> rules, std::vector<TextPiece>& pieces) {
  constexpr double min_gap = 0.75;  // of one that always parts two pieces
  const std::vector<FigureGap> figure_gaps = gaps_between_figures(pieces);
  for (std::size_t index = 0; index < pieces.size(); ++index) {
    if (pieces[index].gaps.empty()) continue;
    const std::span text = letters.subspan(pieces[index].first_letter, pieces[index].letter_count);
    const auto width = [](const TextPiece::Gap& gap) { return gap.right - gap.left; };
    const double min_width = min_gap * min_parting_gap(text);
    std::vector<TextPiece::Gap> wide = pieces[index].gaps;
    std::erase_if(wide, [&](const TextPiece::Gap& gap) { return width(gap) < min_width; });
    const bool parts_entries = all_begin_columns(wide, pieces[index], text, pieces);
    const auto [left, right, next] =
        parts_entries ? wide.front() : *std::ranges::max_element(pieces[index].gaps, {}, width);
    const LETTER& before = text[next - 2];
    const tagRECT both = before.rect() | text[next].rect();
    const bool is_between_figures = ChrUIsDigit(before.code) && ChrUIsDigit(text[next].code) &&
                                    is_narrow_gutter(left, right, pieces[index], figure_gaps);
    const bool is_section_number = next <= longest_list_marker && ChrUIsDigit(text[0].code);
    const bool is_dots = before.code == u'.' && (next == 2 || !ChrUIsAlNum(text[next - 3].code));
    if (!(parts_entries || is_between_figures) || is_dots || (is_section_number && !is_between_figures) ||
        is_list_marker(text.first(next)) || holds_leader({left, both.top, right, both.bottom}, rules))
      continue;
    TextPiece rest = piece_of(text.subspan(next), pieces[index].line);
    TextPiece first = piece_of(text.first(next), pieces[index].line);
    first.first_letter = pieces[index].first_letter;
    rest.first_letter = first.first_letter + next;
    rest.ends_behind_leader = pieces[index].ends_behind_leader;
    pieces[index] = std::move(first);
    pieces.insert(pieces.begin() + index + 1, std::move(rest));
  }
}

// The words of a text line, from left to right.
struct WordLine {
  std::vector<tagRECT> words;
  int baseline = 0;
};

// By TextPiece::line.
std::vector<WordLine> word_lines(std::span<const LETTER> letters, std::span<const TextPiece> pieces) {
  std::vector<WordLine> lines(pieces.empty() ? 0 : pieces.back().line + 1);
  for (const TextPiece& piece : pieces) {
    WordLine& line = lines[piece.line];
    line.baseline = piece.baseline;
    bool in_word = false;
    for (const LETTER& letter : letters.subspan(piece.first_letter, piece.letter_count)) {
      if (!letter.is_space()) (in_word ? line.words.back() : line.words.emplace_back()) |= letter.rect();
      in_word = !letter.is_space();
    }
  }
  return lines;
}

// The words of another line that begin and end where these do, unless it goes on behind them. In a typewriter face a
// stop or an i leaves much of its place blank.
std::span<const tagRECT> words_level_with(std::span<const tagRECT> words, const WordLine& other, int size) {
  const double alignment = 0.5 * size;
  const auto first = std::ranges::find_if(
      other.words, [&](const tagRECT& word) { return std::abs(word.left - words.front().left) <= alignment; });
  const auto last = std::find_if(first, other.words.end(), [&](const tagRECT& word) {
    return std::abs(word.right - words.back().right) <= alignment;
  });
  const bool goes_on = last != other.words.end() && last + 1 != other.words.end() && last[1].left - last->right < size;
  return last == other.words.end() || goes_on ? std::span<const tagRECT>() : std::span(first, last + 1);
}

// The gaps of a table go on from row to row.
bool gaps_go_on(std::span<const tagRECT> words, std::span<const tagRECT> others, int size) {
  const double min_gutter = 0.8 * size;
  const auto goes_on = [&](int left, int right) {
    return std::ranges::adjacent_find(others, [&](const tagRECT& a, const tagRECT& b) {
             return std::min(right, b.left) - std::max(left, a.right) >= min_gutter;
           }) != others.end();
  };
  for (std::size_t i = 1; i < words.size(); ++i) {
    if (!goes_on(words[i - 1].right, words[i].left)) return false;
  }
  return true;
}

// Most of them, as the entries of a table do.
bool stand_under_each_other(std::span<const tagRECT> words, std::span<const tagRECT> others, int size) {
  const double alignment = 0.3 * size;
  const auto is_aligned = [&](const tagRECT& word) {
    return std::ranges::any_of(others, [&](const tagRECT& other) {
      return std::abs(other.left - word.left) <= alignment || std::abs(other.right - word.right) <= alignment ||
             std::abs(other.centre_x() - word.centre_x()) <= alignment;
    });
  };
  const std::span<const tagRECT> inner = words.subspan(1, words.size() - 2);
  return 2 * std::ranges::count_if(inner, is_aligned) >= std::ssize(inner);
}

// Justified type has spaces as wide as the gaps of a table where a line breaks early, as before the long address of a
// web site, and on most lines of a narrow column in a typewriter face. But the lines above and below begin and end at
// the same places, and have words where this one has spaces. Figures may be a table's last row above a paragraph, so
// they must be like no other row.
bool is_stretched(std::span<const TextPiece> parts, std::span<const WordLine> lines) {
  constexpr double farthest_line = 4;  // in sizes: typescript has double spacing
  const TextPiece& piece = parts.front();
  const auto figures = std::ranges::count_if(parts, &TextPiece::is_figure);
  if (2 * figures > std::ssize(parts)) return false;
  std::vector<tagRECT> words = lines[piece.line].words;
  std::erase_if(words,
                [&](const tagRECT& word) { return word.left < piece.box.left || word.right > parts.back().box.right; });
  int rows = 0;
  int lines_of_text = 0;
  for (const WordLine& other : lines) {
    const int distance = std::abs(other.baseline - piece.baseline);
    if (distance <= piece.size || distance > farthest_line * piece.size) continue;
    const bool has_gaps = gaps_go_on(words, other.words, piece.size);
    const std::span<const tagRECT> others = words_level_with(words, other, piece.size);
    if (has_gaps && stand_under_each_other(words, other.words, piece.size)) {
      ++rows;
    } else {
      // Headings that stand over several entries each show nothing.
      lines_of_text += !others.empty() && !(has_gaps && others.size() < words.size());
    }
  }
  return rows < lines_of_text && (figures == 0 || rows == 0);
}

void join_stretched_lines(std::span<const LETTER> letters, std::vector<TextPiece>& pieces) {
  constexpr int min_parts_of_line = 3;  // two entries of a row easily stand as far apart as their words
  const std::vector<WordLine> lines = word_lines(letters, pieces);
  for (auto first = pieces.begin(); first != pieces.end(); ++first) {
    const auto end =
        std::find_if(first, pieces.end(), [&](const TextPiece& piece) { return piece.line != first->line; });
    for (auto last = end; last - first > 1; --last) {
      const TextPiece& right = last[-1];
      const std::size_t count = right.first_letter + right.letter_count - first->first_letter;
      const std::span text = letters.subspan(first->first_letter, count);
      const bool is_whole_line = last == end && (first == pieces.begin() || first[-1].line != first->line);
      if (!is_whole_line && last - first < min_parts_of_line) continue;
      if (!has_even_gaps(text) || !is_stretched({first, last}, lines)) continue;
      TextPiece whole = piece_of(text, first->line);
      whole.first_letter = first->first_letter;
      whole.evenly_spaced = true;
      *first = std::move(whole);
      pieces.erase(first + 1, last);
      break;
    }
  }
}

// "5.90 EUR" has as many letters as digits.
std::u16string_view without_currency_code(std::u16string_view text) {
  const std::size_t space = text.find_last_of(u' ');
  const bool has_code = space != text.npos && space + 4 == text.size() && ChrUIsDigit(text[space - 1]) &&
                        std::ranges::all_of(text.substr(space + 1), ChrUIsUpper);
  return has_code ? text.substr(0, space) : text;
}

// Accounts set the currency sign at the left edge of the column, far from its amount and close to the one before.
void join_currency_signs(std::vector<TextPiece>& pieces) {
  for (TextPiece& sign : pieces) {
    if (sign.text.size() != 1 || !is_currency_sign(sign.text[0])) continue;
    TextPiece* next = nullptr;
    for (TextPiece& piece : pieces) {
      const bool follows = piece.box.left >= sign.box.right && share_baseline(piece, sign);
      if (follows && (!next || piece.box.left < next->box.left)) next = &piece;
    }
    if (!next || !next->is_figure() || is_currency_sign(next->text.front())) continue;
    next->fills_column = true;
    next->box |= std::exchange(sign.box, {});
  }
}

}  // namespace

int TextPiece::word_count() const { return static_cast<int>(std::ranges::count(text, u' ')) + 1; }

bool TextPiece::has_word() const {
  constexpr int min_letters = 3;
  return std::ranges::count_if(text, ChrUIsAlpha) >= min_letters;
}

bool TextPiece::is_figure() const {
  const std::u16string_view amount = without_currency_code(text);
  return std::ranges::count_if(amount, ChrUIsDigit) >= min_digit_share * static_cast<double>(amount.size());
}

bool TextPiece::is_price() const {
  const auto first_digit = std::ranges::find_if(text, ChrUIsDigit);
  const std::size_t point = text.find_first_of(u".,", first_digit - text.begin());
  if (!is_figure() || point >= text.size() - 1) return false;
  const std::size_t next = text.find_first_of(u".,", point + 1);
  return next == text.npos || next - point > 3;
}

int TextPiece::row_number() const {
  constexpr std::size_t max_digits = 3;
  return text.size() <= max_digits ? std::atoi(std::string(text.begin(), text.end()).c_str()) : 0;
}

std::vector<int> line_numbers(const CPage& page) {
  const std::span<const LETTER> letters = page.GetText();
  std::vector<int> numbers(letters.size());
  for (std::size_t i = 1; i < letters.size(); ++i) {
    numbers[i] = numbers[i - 1] + (letters[i - 1].ends_line() || letters[i - 1].zone != letters[i].zone);
  }
  return numbers;
}

std::vector<TextPiece> text_pieces(const CPage& page) {
  const std::vector<int> numbers = line_numbers(page);
  const bool currency_last = writes_currency_last(page.GetText());
  std::vector<TextPiece> pieces;
  for (auto first = numbers.begin(); first != numbers.end();) {
    const auto end = std::upper_bound(first, numbers.end(), *first);
    const std::size_t place = first - numbers.begin();
    cut_line(page.GetText().subspan(place, end - first), place, *first, page.lines(), currency_last, pieces);
    first = end;
  }
  // Where a sheet still leans a little, the prices at its right edge would be up to half a line off their dishes.
  for (TextPiece& piece : pieces) piece.baseline -= page.GetSlope() * piece.box.centre_x() / 1000;
  cut_at_columns(page.GetText(), page.lines(), pieces);
  join_stretched_lines(page.GetText(), pieces);
  if (is_typewritten(page.GetText())) join_typewritten(pieces, page.lines());
  join_currency_signs(pieces);
  std::erase_if(pieces, [](const TextPiece& piece) { return piece.box.is_empty(); });
  mark_prose(pieces);
  mark_addresses(pieces);
  return pieces;
}

bool share_baseline(const TextPiece& a, const TextPiece& b) {
  return 2 * std::abs(a.baseline - b.baseline) <= std::max(a.size, b.size);
}

tagRECT bounds_of(const Pieces& pieces) {
  tagRECT bounds;
  for (const TextPiece* piece : pieces) bounds |= piece->box;
  return bounds;
}

}  // namespace zelk
