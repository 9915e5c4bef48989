// Editing the letters of a page, and the passes that order and mark them.
#include "host/page/letter_container.h"

#include <algorithm>
#include <fstream>
#include <iterator>
#include <limits>
#include <tuple>

#include "host/language/utf8.h"
#include "host/page/page.h"

namespace zelk {
namespace {

// Keeps the letters of a page as one array of records, with their other readings and colours in
// two side tables that a record points into by index. Spaces and leaders are built from a
// neighbouring letter, so that they share its line, zone and font. Edits move records but do not
// touch the side tables, so the indices in the records stay good. The passes at the end read the
// array in order: letters are sorted by zone and cell first, and only then can the last record of
// each be marked.
constexpr LetterStyles styles_of_one_letter{LetterStyle::underlined,   LetterStyle::struck_through,
                                            LetterStyle::subscript,    LetterStyle::superscript,
                                            LetterStyle::drop_capital, LetterStyle::raised_capital};
// What holds for the whole line, and so for a new space in it too. The closing flags are left out,
// or a space put behind the end of a word or zone would repeat that end.
constexpr LetterEnds ends_of_whole_line{LetterEnd::in_cell, LetterEnd::vertical, LetterEnd::turned,
                                        LetterEnd::right_to_left};

// Height, font, baseline and place come from the neighbour. Its error, other readings and colour
// do not, so the space starts with the defaults of LETTER. Whether it is underlined is up to the
// caller, as the neighbour's own underline is dropped.
LETTER space_beside(const LETTER& neighbour, int left, int right, int count, bool underlined) {
  LETTER space;
  space.set_rect({left, neighbour.top, right, neighbour.bottom()});
  space.code = LETTER::space_code;
  space.count = static_cast<std::uint16_t>(count);
  space.size = neighbour.size;
  space.baseline = neighbour.baseline;
  space.zone = neighbour.zone;
  space.cell = neighbour.cell;
  space.style = neighbour.style.without(styles_of_one_letter);
  space.style.set(LetterStyle::underlined, underlined);
  space.ends = neighbour.ends & ends_of_whole_line;
  space.source = neighbour.source;
  space.source_part = neighbour.source_part;
  space.language = space.second_language = LETTER::no_language;
  return space;
}

// Coordinates have 16 bits without a sign: -3 becomes 0 and 70000 becomes 65535 instead of
// wrapping round.
std::uint16_t to_coordinate(int value) {
  return static_cast<std::uint16_t>(std::clamp<int>(value, 0, std::numeric_limits<std::uint16_t>::max()));
}

}  // namespace

// Width and height are taken from the clamped corner, so the far edges stay where they were: from
// x = -5 to 20 gives left 0 and width 20, not 25. A right edge left of the left one gives width 0.
void LETTER::set_rect(const tagRECT& rect) {
  left = to_coordinate(rect.left);
  top = to_coordinate(rect.top);
  width = to_coordinate(rect.right - left);
  height = to_coordinate(rect.bottom - top);
}

void CLetterCont::AddSpace(int right, int count, bool underlined) { InsertSpace(size(), right, count, underlined); }

void CLetterCont::AddLineEnd() {
  if (empty() || back().ends_line()) return;
  AddSpace(back().right(), 1, false);
  // The last record is now the new space; the letter before it is left as it was.
  back().ends.set(LetterEnd::line);
}

// An index out of range is moved to the nearer end. The letter comes by value, so it may be a copy
// of a record in the array that the insertion moves.
std::span<LETTER> CLetterCont::InsertLetter(int index, LETTER letter) {
  letters_.insert(letters_.begin() + std::clamp(index, 0, size()), letter);
  return letters_;
}

// At index 0 the first letter is the model and the space has no width. Behind a letter that ends
// at 100, `right` = 112 gives a width of 12, and 95 gives 0.
std::span<LETTER> CLetterCont::InsertSpace(int index, int right, int count, bool underlined) {
  if (empty()) return letters_;
  const LETTER& before = letters_.at(std::max(index - 1, 0));
  const int left = index > 0 ? before.right() : right;
  return InsertLetter(index, space_beside(before, left, right, count, underlined));
}

std::span<LETTER> CLetterCont::InsertBiDiSpace(int index, int left, int count, bool underlined) {
  if (empty()) return letters_;
  const LETTER& before = letters_.at(std::max(index - 1, 0));
  const int right = index > 0 ? before.left : left;
  // Keeps a space without width at the letter's edge: before a letter that starts at 200, `left` =
  // 185 gives 185 to 200, but 210 gives an empty space at 200. So does a `left` of 0.
  const int start = left > 0 ? std::min(left, right) : right;
  return InsertLetter(index, space_beside(before, start, right, count, underlined));
}

std::span<LETTER> CLetterCont::InsertLeader(int index, int neighbour, const tagRECT& rect, int count, LeaderKind kind) {
  LETTER leader = space_beside(letters_.at(neighbour), rect.left, rect.right, count, false);
  // The leader has a height of its own, not the neighbour's.
  leader.set_rect(rect);
  leader.leader = kind;
  return InsertLetter(index, leader);
}

// Both ends are clamped: of 10 letters, 5 from index 8 removes the last two, and 5 from index -2
// removes the first three. A negative count removes nothing.
std::span<LETTER> CLetterCont::DeleteLetters(int first, int count) {
  const int begin = std::clamp(first, 0, size());
  letters_.erase(letters_.begin() + begin, letters_.begin() + std::clamp(first + count, begin, size()));
  return letters_;
}

void CLetterCont::insertAltern(LETTER& letter, std::u16string_view reading) {
  // The count has 8 bits, so a letter that has 255 readings takes no more.
  if (letter.alternative_count == std::numeric_limits<std::uint8_t>::max()) return;
  // Copied first, as the reading may lie in the table that is about to grow.
  std::u16string added(reading);
  // A letter's readings lie together, so they move to the end unless they are there already.
  if (letter.first_alternative + letter.alternative_count != alternatives_.size()) {
    // Copied out, since a vector cannot insert a range of its own. The old run stays in the table,
    // because copies of the letter may still point to it. With 9 entries, a run at 4 and 5 moves
    // to 9 and 10, and the new reading becomes 11.
    const std::vector<std::u16string> held(alternatives(letter).begin(), alternatives(letter).end());
    letter.first_alternative = static_cast<std::uint32_t>(alternatives_.size());
    alternatives_.insert(alternatives_.end(), held.begin(), held.end());
  }
  alternatives_.push_back(std::move(added));
  ++letter.alternative_count;
}

std::span<const std::u16string> CLetterCont::alternatives(const LETTER& letter) const {
  // A run that reaches beyond the table counts as no readings.
  if (letter.first_alternative + letter.alternative_count > alternatives_.size()) return {};
  return std::span(alternatives_).subspan(letter.first_alternative, letter.alternative_count);
}

bool CLetterCont::has_alternative(const LETTER& letter, char16_t code) const {
  return std::ranges::count(alternatives(letter), std::u16string{code}) > 0;
}

// An l with the readings 1 and I, read as 1, ends up as 1 with the readings l and I. The new code
// is taken out of the list, so it is not offered twice.
void CLetterCont::read_as(char16_t code, LETTER& letter) {
  std::vector<std::u16string> others{{letter.code}};
  std::ranges::remove_copy(alternatives(letter), std::back_inserter(others), std::u16string{code});
  letter.code = code;
  // Raises the error to at least 50 and keeps the bit for a suspect word; an error of 70 stays 70.
  if (letter.error_estimate() < LETTER::error_of_correction)
    letter.error = LETTER::error_of_correction | (letter.error & LETTER::suspect_word_bit);
  letter.alternative_count = 0;
  for (const std::u16string& other : others) insertAltern(letter, other);
}

void CLetterCont::AddFGColour(LETTER& letter, Colour colour) {
  set_colours(letter, {colour, colours(letter).background});
}
void CLetterCont::AddBGColour(LETTER& letter, Colour colour) { set_colours(letter, {colours(letter).text, colour}); }

// Letters share the pairs, so a new colour never changes a pair in place but finds or adds
// another. Entry 0 is the pair without colours. When no index is left, the letter keeps its former
// colours.
void CLetterCont::set_colours(LETTER& letter, Colours colours) {
  const auto entry = std::ranges::find(colours_, colours) - colours_.begin();
  if (entry > std::numeric_limits<std::uint16_t>::max()) return;
  if (entry == std::ssize(colours_)) colours_.push_back(colours);
  letter.colour_entry = static_cast<std::uint16_t>(entry);
}

bool CLetterCont::WriteText(const std::string& path) const {
  std::u16string text;
  for (const LETTER& letter : letters_) {
    // A space that ends the line gives only the line feed; a letter that ends it is written before
    // the line feed.
    if (!letter.is_space() || !letter.ends_line()) text += letter.code;
    if (letter.ends_line()) text += u'\n';
  }
  std::ofstream file(path);
  // Flushed before the test, or a failure to write the buffer would go unnoticed.
  return static_cast<bool>(file << to_utf8(text) << std::flush);
}

std::u16string text_of(std::span<const LETTER> letters) {
  std::u16string text;
  // One code for each record, so a position in the text is also an index into the letters. A
  // letter that ends a line itself therefore adds no line feed.
  for (const LETTER& letter : letters) text += letter.is_space() && letter.ends_line() ? u'\n' : letter.code;
  return text;
}

std::vector<tagRECT> DecompCreateWordRects(const CLetterCont& letters) {
  std::vector<tagRECT> words;
  bool in_word = false;
  for (const LETTER& letter : letters.GetText()) {
    if (!letter.is_space()) {
      if (in_word) {
        words.back() |= letter.rect();
      } else {
        words.push_back(letter.rect());
      }
    }
    // A word flag or line end closes the word even where no space follows.
    in_word = !letter.is_space() && !letter.ends.has(LetterEnd::word) && !letter.ends_line();
  }
  return words;
}

// Each space opens a new entry, line ends included, so "ab c" with its line end gives "ab", "c"
// and an empty one.
std::vector<PrintedWord> words_of(const CLetterCont& letters) {
  std::vector<PrintedWord> words(1);
  for (const LETTER& letter : letters.GetText()) {
    if (letter.is_space()) {
      words.emplace_back();
    } else {
      words.back().text += letter.code;
      words.back().box |= to_box(letter.rect());
    }
  }
  return words;
}

// The sort must be stable, as reading order within a cell is held by nothing but the order of the
// records.
void SortLettersByCells(CPage& page) {
  std::ranges::stable_sort(page.GetText(), {},
                           [](const LETTER& letter) { return std::tuple(letter.zone, letter.cell); });
}

void SetMakeUpEOFFlags(CPage& page) {
  const std::span<LETTER> letters = page.GetText();
  for (std::size_t i = 0; i < letters.size(); ++i) {
    LETTER& letter = letters[i];
    const LETTER* next = i + 1 < letters.size() ? &letters[i + 1] : nullptr;
    // A zone number without an OCR zone, as a structure tag may be, counts as outside tables.
    const bool in_table = letter.zone < page.OCRZoneCount() && page.OCRZone(letter.zone).table;
    const bool ends_zone = !next || next->zone != letter.zone;
    letter.ends.set(LetterEnd::page, !next);
    letter.ends.set(LetterEnd::zone, ends_zone);
    letter.ends.set(LetterEnd::in_cell, in_table);
    // The zone is tested too, since the next table may begin with the same cell number.
    letter.ends.set(LetterEnd::cell, in_table && (ends_zone || next->cell != letter.cell));
  }
}

}  // namespace zelk
