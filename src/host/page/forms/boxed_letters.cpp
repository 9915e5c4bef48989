#include "host/page/forms/boxed_letters.h"

#include <algorithm>
#include <iterator>
#include <span>
#include <string_view>
#include <vector>

#include "host/language/character_classes.h"
#include "host/page/forms/letter_removal.h"
#include "host/page/page.h"

namespace zelk {
namespace {

int box_of(const LETTER& letter, const LetterBoxes& row) {
  const tagRECT rect = letter.rect();
  const auto holds = [&](const tagRECT& box) {
    return box.grown(1, 1).contains_pixel(rect.centre_x(), rect.centre_y());
  };
  return static_cast<int>(std::ranges::find_if(row, holds) - row.begin());
}

// The cells of a table of one row look like letter boxes, but one may hold a number or a word. Two letters of about one
// height tell; dirt is lower, and what is left of a line is thinner.
bool holds_words(std::span<const LETTER> letters, const LetterBoxes& row) {
  const auto share_box = [&](const LETTER& a, const LETTER& b) {
    const auto [lower, higher] = std::minmax(a.height, b.height);
    const int box = box_of(a, row);
    return box == box_of(b, row) && 2 * lower >= higher && 8 * std::min(a.width, b.width) >= row[box].width();
  };
  return std::ranges::adjacent_find(letters, share_box) != letters.end();
}

// What else was read in a box is dirt or a bit of its line.
void keep_one_in_each_box(std::vector<LETTER>& letters, const LetterBoxes& row) {
  std::vector<LETTER> kept;
  for (const LETTER& letter : letters) {
    if (kept.empty() || box_of(kept.back(), row) != box_of(letter, row)) {
      kept.push_back(letter);
    } else if (letter.height > kept.back().height) {
      kept.back() = letter;
    }
  }
  letters = std::move(kept);
}

// Read alone, an O looks like a zero and an I like a one. The rest of the word tells.
void settle_look_alikes(std::span<LETTER> word) {
  constexpr std::u16string_view like_zero = u"0Oo";
  constexpr std::u16string_view like_one = u"1Il|";
  int digits = 0;
  int capitals = 0;
  int others = 0;
  for (const LETTER& letter : word) {
    if (like_zero.find(letter.code) != like_zero.npos || like_one.find(letter.code) != like_one.npos) continue;
    ++(ChrUIsDigit(letter.code) ? digits : ChrUIsUpper(letter.code) ? capitals : others);
  }
  for (LETTER& letter : word) {
    if (like_zero.find(letter.code) != like_zero.npos) {
      if (digits > 0 && capitals + others == 0) letter.code = u'0';
      if (capitals > 0 && digits + others == 0) letter.code = u'O';
    } else if (like_one.find(letter.code) != like_one.npos) {
      if (digits > 0 && capitals + others == 0) letter.code = u'1';
      // But the 1 of a postcode such as BS1 ends its word.
      if (capitals > 0 && digits + others == 0 && &letter != &word.back()) letter.code = u'I';
    }
  }
}

void join_letters_of(const LetterBoxes& row, CLetterCont& letters) {
  const auto is_boxed = [&](const LETTER& letter) {
    return !letter.is_space() && box_of(letter, row) < std::ssize(row);
  };
  std::vector<LETTER> boxed;
  std::ranges::copy_if(letters.GetText(), std::back_inserter(boxed), is_boxed);
  if (boxed.empty()) return;
  std::ranges::stable_sort(boxed, {}, &LETTER::left);
  const bool is_table = holds_words(boxed, row);
  if (!is_table) keep_one_in_each_box(boxed, row);

  // The first keeps the place for them all.
  int place = static_cast<int>(std::ranges::find_if(letters.GetText(), is_boxed) - letters.GetText().begin());
  const LETTER first = letters.GetText()[place];
  for (int index = letters.size() - 1; index > place; --index) {
    if (is_boxed(letters.GetText()[index])) remove_from_text(letters, index);
  }
  letters.DeleteLetter(place);
  const int greatest_step = is_table ? 0 : 1;  // from box to box within a word
  const auto parts_words = [&](const LETTER& a, const LETTER& b) {
    return box_of(b, row) > box_of(a, row) + greatest_step;
  };
  for (auto word = boxed.begin(); word != boxed.end();) {
    const auto last = std::adjacent_find(word, boxed.end(), parts_words);
    const auto end = last == boxed.end() ? last : last + 1;
    if (!is_table) settle_look_alikes({word, end});
    if (word != boxed.begin()) letters.InsertSpace(place++, word->left, 1, /*underlined=*/false);
    for (; word != end; ++word) {
      word->ends.set(LetterEnd::word, word + 1 == end);
      word->zone = first.zone;
      word->cell = first.cell;
      letters.InsertLetter(place++, *word);
    }
  }
  if (place < letters.size() && !letters.GetText()[place].is_space()) {
    letters.InsertSpace(place, letters.GetText()[place].left, 1, /*underlined=*/false);
  }
}

}  // namespace

void join_boxed_letters(CPage& page) {
  for (const LetterBoxes& row : page.letter_boxes()) join_letters_of(row, page.GetLetters());
}

}  // namespace zelk
