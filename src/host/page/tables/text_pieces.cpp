// Cuts lines at gaps that are too wide for spaces, and marks the lines that flow on as paragraphs do.
#include "host/page/tables/text_pieces.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <functional>
#include <limits>
#include <utility>

#include "host/base/median.h"
#include "host/language/character_classes.h"
#include "host/page/tables/addresses.h"

namespace zelk {
namespace {

// A gap parts two pieces when it is wider than both of these. The second is for typewriter faces, in which a single
// space is as wide as a capital is high.
constexpr double min_gap_in_sizes = 1.3;
constexpr double min_gap_in_advances = 1.9;

constexpr double min_even_gap = 0.5;  // of the line's widest

constexpr double widest_currency_gap = 8;  // in sizes
constexpr double min_digit_share = 0.4;
constexpr std::size_t longest_list_marker = 4;

constexpr int min_paragraph_lines = 3;
constexpr int min_words_in_prose_line = 3;
constexpr double min_full_line_share = 0.6;
constexpr double min_run_on_share = 0.3;  // of lines that begin with a small letter
constexpr double widest_leading = 4;      // in sizes, as in a typescript with double spacing

// The wrapped cells of a table are much like a paragraph beside it, so more is asked of that.
constexpr int min_lines_beside_rows = 6;
constexpr int min_words_beside_rows = 4;
constexpr double min_full_share_beside_rows = 0.85;

int cap_height_of(std::span<const LETTER> letters) {
  std::vector<int> sizes;
  for (const LETTER& letter : letters) {
    if (!letter.is_space()) sizes.push_back(letter.size > 0 ? letter.size : letter.height);
  }
  return std::max(median_of(std::move(sizes)), 1);
}

int min_parting_gap(std::span<const LETTER> line) {
  std::vector<int> advances;
  for (std::size_t i = 1; i < line.size(); ++i) {
    if (line[i].is_space() || line[i - 1].is_space()) continue;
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

// "•", "3." or "(b)" belongs to the item after it. "No." and "Pos." head columns.
bool is_list_marker(std::span<const LETTER> letters) {
  while (letters.back().is_space()) letters = letters.first(letters.size() - 1);
  const char16_t last = letters.back().code;
  if (letters.size() == 1) return std::u16string_view(u"•·▪■□○●◦*").find(last) != std::u16string_view::npos;
  const bool is_word = ChrUIsUpper(letters[0].code) && ChrUIsLower(letters[1].code);
  return letters.size() <= longest_list_marker && !is_word && (last == u'.' || last == u')');
}

bool is_currency_sign(char16_t code) { return std::u16string_view(u"$€£¥").find(code) != std::u16string_view::npos; }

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

// Most old-style figures hang below the line, but a 0, a 1, a 2 or the point always stands on it.
int foot_of_figure(std::span<const LETTER> letters) {
  int foot = std::numeric_limits<int>::max();
  for (const LETTER& letter : letters) {
    if (ChrUIsDigit(letter.code) || letter.code == u'.') foot = std::min(foot, letter.bottom());
  }
  return foot;
}

TextPiece piece_of(std::span<const LETTER> letters, int line) {
  TextPiece piece;
  std::vector<int> feet;
  std::size_t bold = 0;
  for (const LETTER& letter : letters) {
    piece.text += letter.code;
    if (letter.is_space()) continue;
    piece.box |= letter.rect();
    if (ChrUIsAlNum(letter.code)) feet.push_back(letter.bottom());
    bold += letter.style.has(LetterStyle::bold);
  }
  piece.text.erase(piece.text.find_last_not_of(u' ') + 1);
  piece.size = cap_height_of(letters);
  // A dash alone in its cell stands above the baseline.
  piece.baseline = feet.empty()        ? piece.box.centre_y() + piece.size / 3
                   : piece.is_figure() ? foot_of_figure(letters)
                                       : median_of(std::move(feet));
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
    if (start == 0 && is_list_marker(line.first(i))) continue;
    // A leader holds an entry and its page together, but several figures behind it are a row of a table.
    if (behind_leader > start) end_piece(behind_leader);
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
};

std::vector<FigureGap> gaps_between_figures(std::span<const TextPiece> pieces) {
  constexpr double min_gap = 0.6;  // in sizes
  std::vector<FigureGap> found;
  for (const TextPiece& piece : pieces) {
    for (const TextPiece::Gap& gap : piece.gaps) {
      const bool parts_figures = ChrUIsDigit(piece.text[gap.next - 2]) && ChrUIsDigit(piece.text[gap.next]);
      if (parts_figures && gap.right - gap.left >= min_gap * piece.size)
        found.push_back({gap.left, gap.right, piece.baseline});
    }
  }
  return found;
}

// Columns of figures may stand so close that all rows are joined alike.
bool is_narrow_gutter(int left, int right, const TextPiece& piece, std::span<const FigureGap> gaps) {
  constexpr double farthest_row = 12;  // in sizes
  constexpr int min_rows = 4;
  const auto is_alike = [&](const FigureGap& gap) {
    return std::abs(gap.baseline - piece.baseline) <= farthest_row * piece.size &&
           2 * (std::min(gap.right, right) - std::max(gap.left, left)) >= right - left;
  };
  return std::ranges::count_if(gaps, is_alike) >= min_rows;
}

void cut_at_columns(std::span<const LETTER> letters, std::span<const RLINE> rules, std::vector<TextPiece>& pieces) {
  constexpr double min_gap = 0.75;       // of one that always parts two pieces
  constexpr double min_gap_ratio = 1.5;  // to the other spaces
  const std::vector<FigureGap> figure_gaps = gaps_between_figures(pieces);
  for (std::size_t index = 0; index < pieces.size(); ++index) {
    const std::span text = letters.subspan(pieces[index].first_letter, pieces[index].letter_count);
    std::vector<std::pair<int, std::size_t>> gaps;  // and where the next word begins
    for (std::size_t i = 1; i + 1 < text.size(); ++i) {
      if (text[i].is_space() && !text[i - 1].is_space() && !text[i + 1].is_space())
        gaps.emplace_back(text[i + 1].left - text[i - 1].right(), i + 1);
    }
    if (gaps.empty()) continue;
    std::ranges::sort(gaps, std::greater());
    const auto [widest, next] = gaps.front();
    const LETTER& before = text[next - 2];
    const tagRECT both = before.rect() | text[next].rect();
    const bool is_wide =
        widest >= min_gap * min_parting_gap(text) && (gaps.size() == 1 || widest >= min_gap_ratio * gaps[1].first);
    const bool is_between_figures = ChrUIsDigit(before.code) && ChrUIsDigit(text[next].code) &&
                                    is_narrow_gutter(before.right(), text[next].left, pieces[index], figure_gaps);
    const bool is_section_number = next <= longest_list_marker && ChrUIsDigit(text[0].code);
    const bool is_dots = before.code == u'.' && (next == 2 || !ChrUIsAlNum(text[next - 3].code));
    if (!(is_wide || is_between_figures) || is_dots || (is_section_number && !is_between_figures) ||
        is_list_marker(text.first(next)) ||
        holds_leader({before.right(), both.top, text[next].left, both.bottom}, rules))
      continue;
    TextPiece rest = piece_of(text.subspan(next), pieces[index].line);
    if (!is_between_figures && !begins_column(rest, pieces[index], pieces)) continue;
    TextPiece first = piece_of(text.first(next), pieces[index].line);
    first.first_letter = pieces[index].first_letter;
    rest.first_letter = first.first_letter + next;
    rest.ends_behind_leader = pieces[index].ends_behind_leader;
    pieces[index] = std::move(first);
    pieces.insert(pieces.begin() + index + 1, std::move(rest));
  }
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
    if (!next || !next->is_figure() || next->box.left - sign.box.right > widest_currency_gap * sign.size) continue;
    next->box |= std::exchange(sign.box, {});
  }
}

// A paragraph breaks its line only where the next word would not have fitted, and often in mid-sentence. A column of
// names or descriptions has short lines as well, and begins each with a capital.
bool flows_on(const Pieces& lines, double min_full_share) {
  const auto run_on = std::count_if(lines.begin() + 1, lines.end(),
                                    [](const TextPiece* line) { return ChrUIsLower(line->text.front()); });
  return share_of_full_lines(lines, min_words_in_prose_line) >= min_full_share &&
         run_on >= min_run_on_share * (lines.size() - 1.0);
}

// The items of a bill may be written in small letters and be about as long, but each has its price.
bool is_priced(const TextPiece& line, std::span<const TextPiece> pieces) {
  bool has_amount = false;
  for (const TextPiece& piece : pieces) {
    if (piece.box.left < line.box.right || !share_baseline(piece, line)) continue;
    if (!piece.is_figure()) return false;
    has_amount |= piece.text.find_first_of(u".,") < piece.text.size() - 1;
  }
  return has_amount;
}

bool has_room_for_word_of(const TextPiece& next, const TextPiece& line, int right) {
  const double first_word = std::min(next.text.find(u' '), next.text.size()) + 2;
  return static_cast<double>(right - line.box.right) * next.text.size() >= first_word * next.box.width();
}

bool is_line_number(const TextPiece& piece) {
  constexpr std::size_t max_digits = 3;
  return piece.text.size() <= max_digits && std::ranges::all_of(piece.text, ChrUIsDigit);
}

bool is_labelled(const Pieces& lines, std::span<const TextPiece> pieces) {
  const tagRECT column = bounds_of(lines);
  Pieces labels;
  for (const TextPiece& piece : pieces) {
    if (piece.box.right < column.left && piece.box.v_overlap(column) > 0) labels.push_back(&piece);
  }
  return label_entries(labels, lines);
}

// The first figures to the right of the lines, one for each row, up to the next column of text.
Pieces figures_beside(const Pieces& lines, std::span<const TextPiece> pieces) {
  const tagRECT column = bounds_of(lines);
  const auto is_beside = [&](const TextPiece& piece) {
    return piece.box.left >= column.right && piece.box.v_overlap(column) > 0;
  };
  int end = std::numeric_limits<int>::max();
  for (const TextPiece& piece : pieces) {
    if (is_beside(piece) && piece.word_count() >= min_words_in_prose_line) end = std::min(end, piece.box.left);
  }
  Pieces beside;
  for (const TextPiece& piece : pieces) {
    if (!is_beside(piece) || piece.box.left >= end) continue;
    const auto row =
        std::ranges::find_if(beside, [&](const TextPiece* other) { return share_baseline(*other, piece); });
    if (row == beside.end()) {
      beside.push_back(&piece);
    } else if (piece.box.left < (*row)->box.left) {
      *row = &piece;
    }
  }
  // "(7)" and "—" are figures here as well.
  std::erase_if(beside, [](const TextPiece* piece) { return std::ranges::any_of(piece->text, ChrUIsAlpha); });
  return beside;
}

// In a statement of accounts many labels wrap, and all of them together look much like a paragraph. But each has its
// figures beside its first line, its last or its middle.
bool label_figures(const Pieces& lines, std::span<const TextPiece> pieces) {
  constexpr double alignment = 0.2;  // in sizes
  constexpr double min_aligned_share = 0.8;
  const Pieces figures = figures_beside(lines, pieces);
  int labels = 0;
  int aligned = 0;
  for (auto first = lines.begin(); first != lines.end();) {
    const auto next = std::find_if(first + 1, lines.end(), [](auto* line) { return !ChrUIsLower(line->text.front()); });
    const int top = (*first)->baseline;
    const int bottom = next[-1]->baseline;
    const auto is_beside = [&](const TextPiece* figure) {
      return std::ranges::any_of(std::array{top, (top + bottom) / 2, bottom}, [&](int height) {
        return std::abs(figure->baseline - height) <= alignment * figure->size;
      });
    };
    const bool ends_in_leader = next[-1]->text.ends_with(u"..");
    aligned += !ends_in_leader && std::ranges::any_of(figures, is_beside);
    ++labels;
    first = next;
  }
  return aligned > 0 && 2 * aligned >= labels && aligned >= min_aligned_share * figures.size();
}

bool is_paragraph(std::span<const TextPiece> run, std::span<const TextPiece> pieces) {
  Pieces lines;
  for (const TextPiece& line : run) lines.push_back(&line);
  return std::ssize(run) >= min_paragraph_lines && flows_on(lines, min_full_line_share) &&
         !std::ranges::all_of(run, [&](const TextPiece& line) { return is_priced(line, pieces); }) &&
         !is_labelled(lines, pieces) && !label_figures(lines, pieces);
}

// Layout may join the lines of a paragraph to the rows of a table that stands close beside it. The paragraph then
// shows as long pieces that begin below each other and fill their measure.
void mark_prose_beside_rows(std::vector<TextPiece>& pieces) {
  Pieces long_pieces;
  for (const TextPiece& piece : pieces) {
    if (piece.word_count() >= min_words_beside_rows) long_pieces.push_back(&piece);
  }
  std::ranges::stable_sort(long_pieces, {}, &TextPiece::baseline);
  std::vector<Pieces> runs;
  for (const TextPiece* piece : long_pieces) {
    const auto goes_on = [&](const Pieces& run) {
      const TextPiece& above = *run.back();
      return std::abs(above.box.left - piece->box.left) < piece->size &&
             piece->baseline - above.baseline < widest_leading * piece->size;
    };
    const auto run = std::find_if(runs.rbegin(), runs.rend(), goes_on);
    (run == runs.rend() ? runs.emplace_back() : *run).push_back(piece);
  }
  for (const Pieces& run : runs) {
    if (std::ssize(run) < min_lines_beside_rows || !flows_on(run, min_full_share_beside_rows)) continue;
    if (std::ranges::all_of(run, [&](const TextPiece* line) { return is_priced(*line, pieces); })) continue;
    if (is_labelled(run, pieces)) continue;
    for (const TextPiece* line : run) pieces[line - pieces.data()].prose = true;
  }
}

// Justified type can have gaps as wide as a table's, so the pieces of each line are judged together. In a narrow
// column whole paragraphs are set like that; what tells them from rows of short cells is that they hold few figures.
void mark_prose(std::vector<TextPiece>& pieces) {
  std::vector<TextPiece> lines;
  for (const TextPiece& piece : pieces) {
    if (lines.empty() || lines.back().line != piece.line) {
      lines.push_back(piece);
    } else {
      lines.back().text += u' ' + piece.text;
      lines.back().box |= piece.box;
    }
  }
  const auto pieces_of = [&](std::span<const TextPiece> run) {
    return std::span(std::ranges::lower_bound(pieces, run.front().line, {}, &TextPiece::line),
                     std::ranges::upper_bound(pieces, run.back().line, {}, &TextPiece::line));
  };
  const auto is_whole = [&](const TextPiece& line) {
    const std::span<const TextPiece> parts = pieces_of({&line, 1});
    return parts.size() == 1 || (line.evenly_spaced && std::ranges::none_of(parts, &TextPiece::is_figure));
  };
  const auto parts_runs = [&](const TextPiece& a, const TextPiece& b) {
    return a.zone != b.zone || b.baseline - a.baseline > widest_leading * a.size || (!is_whole(a) && !is_whole(b));
  };
  for (auto first = lines.begin(); first != lines.end();) {
    auto end = std::adjacent_find(first, lines.end(), parts_runs);
    if (end != lines.end()) ++end;
    // A cut line at either end is more likely the nearest row of a table.
    std::span<const TextPiece> run(first, end);
    if (!is_whole(run.front())) run = run.subspan(1);
    if (!run.empty() && !is_whole(run.back())) run = run.first(run.size() - 1);
    if (is_paragraph(run, pieces)) {
      for (TextPiece& piece : pieces_of(run)) piece.prose = true;
    }
    first = end;
  }
}

}  // namespace

int TextPiece::word_count() const { return static_cast<int>(std::ranges::count(text, u' ')) + 1; }

bool TextPiece::has_word() const {
  constexpr int min_letters = 3;
  return std::ranges::count_if(text, ChrUIsAlpha) >= min_letters;
}

bool TextPiece::is_figure() const {
  return std::ranges::count_if(text, ChrUIsDigit) >= min_digit_share * static_cast<double>(text.size());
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
  cut_at_columns(page.GetText(), page.lines(), pieces);
  if (is_typewritten(page.GetText())) join_typewritten(pieces, page.lines());
  join_currency_signs(pieces);
  std::erase_if(pieces, [](const TextPiece& piece) { return piece.box.is_empty(); });
  mark_prose(pieces);
  mark_prose_beside_rows(pieces);
  mark_addresses(pieces);
  return pieces;
}

bool share_baseline(const TextPiece& a, const TextPiece& b) {
  return 2 * std::abs(a.baseline - b.baseline) <= std::max(a.size, b.size);
}

bool label_entries(const Pieces& labels, const Pieces& lines) {
  constexpr int min_labels = 3;
  constexpr int max_words = 4;
  const int right = bounds_of(lines).right;
  int beside_entries = 0;
  for (const TextPiece* label : labels) {
    if (label->word_count() > max_words || is_line_number(*label)) return false;
    const auto entry =
        std::ranges::find_if(lines, [&](const TextPiece* line) { return share_baseline(*label, *line); });
    if (entry == lines.end()) continue;
    const TextPiece* above = entry == lines.begin() ? nullptr : entry[-1];
    const bool goes_on = above && !above->text.ends_with(u'.') && !has_room_for_word_of(**entry, *above, right);
    if (goes_on) return false;
    ++beside_entries;
  }
  return beside_entries >= min_labels && 2 * beside_entries > std::ssize(labels);
}

double share_of_full_lines(const Pieces& lines, int min_words) {
  const int right = bounds_of(lines).right;
  int full = 0;
  for (std::size_t i = 1; i < lines.size(); ++i)
    full += lines[i - 1]->word_count() >= min_words && !has_room_for_word_of(*lines[i], *lines[i - 1], right);
  return full / std::max(lines.size() - 1.0, 1.0);
}

tagRECT bounds_of(const Pieces& pieces) {
  tagRECT bounds;
  for (const TextPiece* piece : pieces) bounds |= piece->box;
  return bounds;
}

}  // namespace zelk
