#include "host/page/forms/boxed_letters.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <optional>
#include <span>
#include <vector>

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

bool is_in(const LetterBoxes& row, const LETTER& letter) {
  return !letter.is_space() && box_of(letter, row) < std::ssize(row);
}

// From left to right.
std::vector<LETTER> letters_in(const LetterBoxes& row, std::span<const LETTER> text) {
  std::vector<LETTER> boxed;
  std::ranges::copy_if(text, std::back_inserter(boxed), [&](const LETTER& letter) { return is_in(row, letter); });
  std::ranges::stable_sort(boxed, {}, &LETTER::left);
  return boxed;
}

// How often a box holds two letters of about one height. Dirt is lower, and what is left of a line is thinner.
int count_shared_boxes(const LetterBoxes& row, std::span<const LETTER> text) {
  const std::vector<LETTER> letters = letters_in(row, text);
  int count = 0;
  for (std::size_t next = 1; next < letters.size(); ++next) {
    const LETTER& a = letters[next - 1];
    const LETTER& b = letters[next];
    const int box = box_of(a, row);
    const auto [lower, higher] = std::minmax(a.height, b.height);
    count += box == box_of(b, row) && 2 * lower >= higher && 8 * std::min(a.width, b.width) >= row[box].width();
  }
  return count;
}

bool have_same_columns(const LetterBoxes& a, const LetterBoxes& b) {
  const auto stand_in_line = [](const tagRECT& a, const tagRECT& b) { return 4 * a.h_overlap(b) >= 3 * a.width(); };
  return a.size() == b.size() && stand_in_line(a.front(), b.front()) && stand_in_line(a.back(), b.back());
}

// The cells of a table of one row look like letter boxes, but one may hold a number or a word. So do the days of a
// calendar, whose first week has single digits only.
std::vector<bool> find_tables(std::span<const LetterBoxes> rows, std::span<const LETTER> text) {
  std::vector<int> shared;
  for (const LetterBoxes& row : rows) shared.push_back(count_shared_boxes(row, text));
  std::vector<bool> are_tables;
  for (std::size_t row = 0; row < rows.size(); ++row) {
    bool is_table = shared[row] > 0;
    for (std::size_t other = 0; other < rows.size() && !is_table; ++other) {
      is_table = shared[other] > 1 && have_same_columns(rows[row], rows[other]);
    }
    are_tables.push_back(is_table);
  }
  return are_tables;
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

// The letter nearest to the left of the row, on the same line.
std::optional<int> last_of_label(const LetterBoxes& row, std::span<const LETTER> text) {
  constexpr int max_distance = 20;  // in cap heights
  std::optional<int> last;
  for (int index = 0; index < std::ssize(text); ++index) {
    const LETTER& letter = text[index];
    const int distance = row.front().left - letter.right();
    if (!letter.is_space() && distance >= 0 && distance <= max_distance * letter.size &&
        2 * letter.rect().v_overlap(row.front()) >= letter.height && (!last || letter.left > text[*last].left)) {
      last = index;
    }
  }
  return last;
}

// Whether a line of plain text right above or below begins where the row does. Then what stands at the left is no label
// but another column.
bool is_part_of_column(const LetterBoxes& row, std::span<const LetterBoxes> rows, std::span<const LETTER> text) {
  const tagRECT& box = row.front();
  for (int index = 0; index < std::ssize(text); ++index) {
    const LETTER& letter = text[index];
    const int distance = -letter.rect().v_overlap(box);
    if (letter.is_space() || (index > 0 && !text[index - 1].ends_line())) continue;
    if (2 * std::abs(letter.left - box.left) > letter.size || distance < 0 || distance > 2 * box.height()) continue;
    if (std::ranges::none_of(rows, [&](const LetterBoxes& other) { return is_in(other, letter); })) return true;
  }
  return false;
}

void join_letters_of(const LetterBoxes& row, bool may_have_label, bool is_table, CLetterCont& letters) {
  std::vector<LETTER> boxed = letters_in(row, letters.GetText());
  if (boxed.empty()) return;
  if (!is_table) keep_one_in_each_box(boxed, row);

  const auto is_boxed = [&](const LETTER& letter) { return is_in(row, letter); };
  // They stand after the label beside them, or else where the first was.
  int place = static_cast<int>(std::ranges::find_if(letters.GetText(), is_boxed) - letters.GetText().begin());
  LETTER neighbour = letters.GetText()[place];
  for (int index = letters.size() - 1; index > place; --index) {
    if (is_boxed(letters.GetText()[index])) remove_from_text(letters, index);
  }
  if (may_have_label && last_of_label(row, letters.GetText())) {
    remove_from_text(letters, place);
    place = *last_of_label(row, letters.GetText());
    neighbour = letters.GetText()[place];
    letters.GetText()[place++].ends.set(LetterEnd::word);
    letters.InsertSpace(place++, boxed.front().left, 1, /*underlined=*/false);
  } else {
    letters.DeleteLetter(place);
  }
  const int max_step = is_table ? 0 : 1;  // from box to box within a word
  const auto parts_words = [&](const LETTER& a, const LETTER& b) { return box_of(b, row) > box_of(a, row) + max_step; };
  for (auto word = boxed.begin(); word != boxed.end();) {
    const auto last = std::adjacent_find(word, boxed.end(), parts_words);
    const auto end = last == boxed.end() ? last : last + 1;
    if (word != boxed.begin()) letters.InsertSpace(place++, word->left, 1, /*underlined=*/false);
    for (; word != end; ++word) {
      word->ends.set(LetterEnd::word, word + 1 == end);
      word->zone = neighbour.zone;
      word->cell = neighbour.cell;
      letters.InsertLetter(place++, *word);
    }
  }
  if (place < letters.size() && !letters.GetText()[place].is_space()) {
    letters.InsertSpace(place, letters.GetText()[place].left, 1, /*underlined=*/false);
  }
}

}  // namespace

void join_boxed_letters(CPage& page) {
  const std::span<const LetterBoxes> rows = page.letter_boxes();
  const std::vector<bool> are_tables = find_tables(rows, page.GetText());
  for (std::size_t row = 0; row < rows.size(); ++row) {
    const bool may_have_label = !are_tables[row] && !is_part_of_column(rows[row], rows, page.GetText());
    join_letters_of(rows[row], may_have_label, are_tables[row], page.GetLetters());
  }
}

}  // namespace zelk
