// Paragraphs fill their lines and go on in mid-sentence. Labels that wrap do so too, but have figures beside them.
#include "host/page/tables/unruled/prose_lines.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <limits>
#include <set>

#include "host/language/character_classes.h"

namespace zelk {
namespace {

constexpr int min_paragraph_lines = 3;
constexpr int min_words_in_prose_line = 4;
constexpr int min_words_in_justified_line = 2;  // in a narrow column
constexpr double min_full_line_share = 0.6;
constexpr double min_run_on_share = 0.3;  // of lines that begin with a small letter
constexpr double widest_leading = 4;      // in sizes, as in a typescript with double spacing

// The wrapped cells of a table are much like a paragraph beside it, so more is asked of that.
constexpr int min_lines_beside_rows = 6;
constexpr double min_full_share_beside_rows = 0.85;

// Most lines end at the same place, as they hardly do in the cells of a table.
bool is_justified(const Pieces& lines) {
  constexpr double alignment = 0.5;  // in sizes
  const int right = bounds_of(lines).right;
  const auto flush = std::ranges::count_if(
      lines, [&](const TextPiece* line) { return right - line->box.right <= alignment * line->size; });
  return flush >= min_full_line_share * lines.size();
}

// Entries such as "open since 1945", "shut since 1987" and "open since 2015" are all about as long.
bool begin_alike(const Pieces& lines) {
  constexpr std::size_t min_lines_to_each = 3;  // of the words that they begin with
  std::set<std::u16string_view> first_words;
  for (const TextPiece* line : lines) {
    const std::u16string_view text = line->text;
    first_words.insert(text.substr(0, text.find(u' ')));
  }
  return lines.size() >= min_lines_to_each * first_words.size();
}

// A paragraph breaks its line only where the next word would not have fitted, and often in mid-sentence. A column of
// names or descriptions has short lines as well, and begins each with a capital.
bool flows_on(const Pieces& lines, double min_full_share) {
  const auto run_on = std::count_if(lines.begin() + 1, lines.end(),
                                    [](const TextPiece* line) { return ChrUIsLower(line->text.front()); });
  const int min_words = is_justified(lines) ? min_words_in_justified_line : min_words_in_prose_line;
  return share_of_full_lines(lines, min_words) >= min_full_share && run_on >= min_run_on_share * (lines.size() - 1.0);
}

// The number of a line or the mark of a footnote.
bool is_mark(const TextPiece& piece) {
  constexpr std::size_t max_digits = 3;
  return piece.text.size() == 1 || (piece.text.size() <= max_digits && std::ranges::all_of(piece.text, ChrUIsDigit));
}

bool is_labelled(const Pieces& lines, std::span<const TextPiece> pieces) {
  const tagRECT column = bounds_of(lines);
  Pieces labels;
  for (const TextPiece& piece : pieces) {
    if (piece.box.right < column.left && piece.box.v_overlap(column) > 0) labels.push_back(&piece);
  }
  return label_entries(labels, lines);
}

// The first figures to the right of the lines, one for each row, up to the next column of text. "(7)" and "—" are
// figures here as well, and "20 pcs" may stand before them.
Pieces figures_beside(const Pieces& lines, std::span<const TextPiece> pieces) {
  const tagRECT column = bounds_of(lines);
  const auto is_beside = [&](const TextPiece& piece) {
    return piece.box.left >= column.right && piece.box.v_overlap(column) > 0;
  };
  const auto has_letter = [](const TextPiece* piece) { return std::ranges::any_of(piece->text, ChrUIsAlpha); };
  int end = std::numeric_limits<int>::max();
  for (const TextPiece& piece : pieces) {
    if (is_beside(piece) && piece.word_count() >= min_words_in_prose_line) end = std::min(end, piece.box.left);
  }
  Pieces beside;
  for (const TextPiece& piece : pieces) {
    if (!is_beside(piece) || piece.box.left >= end) continue;
    if (has_letter(&piece) && std::ranges::any_of(piece.text, ChrUIsDigit)) continue;
    const auto row =
        std::ranges::find_if(beside, [&](const TextPiece* other) { return share_baseline(*other, piece); });
    if (row == beside.end()) {
      beside.push_back(&piece);
    } else if (piece.box.left < (*row)->box.left) {
      *row = &piece;
    }
  }
  std::erase_if(beside, has_letter);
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
    if (piece.word_count() >= min_words_in_prose_line) long_pieces.push_back(&piece);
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
void mark_prose_lines(std::vector<TextPiece>& pieces) {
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
    // The marks of an attendance list, such as "x / x x", may fill their lines as well.
    const bool has_words = !run.empty() && std::ranges::any_of(pieces_of(run), &TextPiece::has_word);
    if (has_words && is_paragraph(run, pieces)) {
      for (TextPiece& piece : pieces_of(run)) piece.prose = true;
    }
    first = end;
  }
}

}  // namespace

void mark_prose(std::vector<TextPiece>& pieces) {
  mark_prose_lines(pieces);
  mark_prose_beside_rows(pieces);
}

bool is_priced(const TextPiece& line, std::span<const TextPiece> pieces) {
  bool has_amount = false;
  for (const TextPiece& piece : pieces) {
    if (piece.box.left < line.box.right || !share_baseline(piece, line)) continue;
    if (!piece.is_figure()) return false;
    has_amount |= piece.is_price();
  }
  return has_amount;
}

bool label_entries(const Pieces& labels, const Pieces& lines) {
  constexpr int min_labels = 3;
  constexpr int max_words = 4;
  const int right = bounds_of(lines).right;
  int beside_entries = 0;
  for (const TextPiece* label : labels) {
    if (label->word_count() > max_words || is_mark(*label)) return false;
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

bool has_room_for_word_of(const TextPiece& next, const TextPiece& line, int right) {
  const double first_word = std::min(next.text.find(u' '), next.text.size()) + 2;
  return static_cast<double>(right - line.box.right) * next.text.size() >= first_word * next.box.width();
}

double share_of_full_lines(const Pieces& lines, int min_words) {
  if (begin_alike(lines)) return 0;
  const int right = bounds_of(lines).right;
  int full = 0;
  for (std::size_t i = 1; i < lines.size(); ++i)
    full += lines[i - 1]->word_count() >= min_words && !has_room_for_word_of(*lines[i], *lines[i - 1], right);
  return full / std::max(lines.size() - 1.0, 1.0);
}

}  // namespace zelk
