// Letters are smeared sideways on a coarse grid, and each patch that results is a row.
#include "host/page/figures/letter_rows.h"

#include <algorithm>

#include "host/image/image_ops.h"
#include "host/image/text_measures.h"

namespace zelk {
namespace {

constexpr int smear_cell = 4;
constexpr double min_letter_intricacy = 32;  // a disc has 20, a thin "l" about 40
constexpr double thinnest_letter = 0.012;    // its strokes, as a share of its longer side
constexpr double max_litter = 0.6;           // round a line, as a share of its ink

// In text heights.
constexpr double lowest_letter = 0.3;
constexpr double tallest_letter = 3;
constexpr int shortest_line = 4;
constexpr double lowest_short_line = 0.8;
constexpr int widest_space = 3;

tagRECT smear_of(const tagRECT& letter) {
  const tagRECT band = letter.grown(letter.height() / 2, -letter.height() / 3);
  return {band.left / smear_cell, band.top / smear_cell, band.right / smear_cell + 1, band.bottom / smear_cell + 1};
}

// Where the dots of a texture run together they line up like letters, but amid far more dots.
void discount_littered_lines(std::vector<LetterRow>& rows, const Components& shapes, ImageSize size, int text_height) {
  CImage litter(size, {}, 1);
  shapes.paint(litter, true, [&](const Component& shape) {
    return std::max(shape.box.width(), shape.box.height()) <= text_height && !may_be_letter(shape, text_height);
  });
  for (LetterRow& row : rows) {
    const tagRECT around = row.box.grown(0, row.box.height());
    if (row.kind == LetterRow::Kind::line && ImageHistogram(litter, &around)[1] > max_litter * row.ink) {
      row.kind = LetterRow::Kind::label;
    }
  }
}

// Letters this large would smear over the lines round them, so each is a row by itself.
void add_headlines(std::vector<LetterRow>& rows, const Components& shapes, int text_height) {
  std::vector<tagRECT> letters;
  for (const Component& shape : shapes) {
    if (may_be_letter(shape, text_height) && 2 * shape.box.height() > tallest_letter * text_height)
      letters.push_back(shape.box);
  }
  const std::vector<bool> in_word = stand_in_words(letters);
  for (std::size_t i = 0; i < letters.size(); ++i) {
    if (in_word[i]) rows.push_back({.box = letters[i], .letters = 1, .kind = LetterRow::Kind::line});
  }
}

// Sideways this passes from one short word to the next.
void mark_rows_near_lines(std::vector<LetterRow>& rows, int text_height) {
  std::vector<tagRECT> reaches;
  for (const LetterRow& row : rows) {
    if (row.kind != LetterRow::Kind::line) continue;
    reaches.insert(reaches.end(), {row.box.grown(widest_space * text_height, 0), row.box.grown(0, text_height)});
  }
  while (!reaches.empty()) {
    const tagRECT reach = reaches.back();
    reaches.pop_back();
    for (LetterRow& row : rows) {
      if (row.kind != LetterRow::Kind::label || !row.box.overlaps(reach)) continue;
      row.kind = LetterRow::Kind::near_line;
      const tagRECT further = row.box.grown(widest_space * text_height, 0);
      reaches.push_back(
          {further.left, std::max(further.top, reach.top), further.right, std::min(further.bottom, reach.bottom)});
    }
  }
}

}  // namespace

bool is_blob(const Component& shape) { return shape.intricacy() < min_letter_intricacy; }

bool may_be_letter(const Component& shape, int text_height) {
  return shape.box.height() >= lowest_letter * text_height && !is_blob(shape) &&
         shape.stroke_width() >= thinnest_letter * std::max(shape.box.width(), shape.box.height());
}

std::vector<LetterRow> letter_rows(const Components& shapes, ImageSize size, int text_height) {
  std::vector<tagRECT> letters;
  std::vector<std::int64_t> inks;
  CImage smears({size.width / smear_cell + 1, size.height / smear_cell + 1}, {}, 1);
  for (const Component& shape : shapes) {
    if (!may_be_letter(shape, text_height) || shape.box.height() > tallest_letter * text_height) continue;
    letters.push_back(shape.box);
    inks.push_back(shape.area);
    const tagRECT smear = smear_of(shape.box);
    smears.FillRect(&smear, 1);
  }

  const Components patches(smears);
  const std::vector<bool> in_word = stand_in_words(letters);
  std::vector<LetterRow> rows(patches.size());
  std::vector<int> word_letters(rows.size());
  for (std::size_t i = 0; i < letters.size(); ++i) {
    const int number = patches.at(letters[i].centre_x() / smear_cell, letters[i].centre_y() / smear_cell);
    rows[number].box |= letters[i];
    rows[number].ink += inks[i];
    ++rows[number].letters;
    word_letters[number] += in_word[i];
  }
  for (std::size_t i = 0; i < rows.size(); ++i) {
    const tagRECT& box = rows[i].box;
    const bool is_small = box.width() < shortest_line * text_height && box.height() < lowest_short_line * text_height;
    if (word_letters[i] > 0 && !is_small) rows[i].kind = LetterRow::Kind::line;
  }
  discount_littered_lines(rows, shapes, size, text_height);
  add_headlines(rows, shapes, text_height);
  mark_rows_near_lines(rows, text_height);
  return rows;
}

}  // namespace zelk
