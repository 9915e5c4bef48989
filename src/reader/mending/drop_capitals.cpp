#include "reader/mending/drop_capitals.h"

#include <cstdlib>
#include <optional>
#include <string_view>

#include "host/language/character_classes.h"
#include "host/language/is_one_of.h"

namespace zelk::reader {
namespace {

// In cap heights of the text beside the capital.
constexpr double min_drop = 1;      // of its foot below the first baseline
constexpr double max_rise = 2.5;    // of its top above that baseline
constexpr double min_height = 1.6;  // a ring that marks a place on a map has 1.4
constexpr double widest_margin = 1.5;

constexpr int slenderest_capital = 10;  // height over width; beyond it lies a bar in the margin
constexpr std::u16string_view one_letter_words = u"AÀI";

using LetterRow = std::span<const LETTER>;

bool opens_line(LetterRow letters, int index) { return index == 0 || letters[index - 1].ends_line(); }

bool may_be_drop_capital(LetterRow letters, int index) {
  const LETTER& letter = letters[index];
  return opens_line(letters, index) && ChrUIsAlpha(letter.code) && letter.height <= slenderest_capital * letter.width &&
         index + 1 < std::ssize(letters) && letters[index + 1].leader == LeaderKind::none;
}

bool hangs_beside(const LETTER& capital, const LETTER& first) {
  const int margin = first.left - capital.right();
  const int rise = first.baseline - capital.top;
  return ChrUIsAlpha(first.code) && capital.height >= min_height * first.size &&
         std::abs(margin) <= widest_margin * first.size && rise > 0 && rise <= max_rise * first.size &&
         capital.bottom() - first.baseline >= min_drop * first.size;
}

// The letter that follows the capital at `index` in the text. A capital in a black box may have joined a line further
// down than the one that it begins.
std::optional<int> first_letter_beside(LetterRow letters, int index) {
  const bool alone = letters[index + 1].is_space();
  for (int other = 0; other < (alone ? std::ssize(letters) : index); ++other) {
    const bool may_follow = opens_line(letters, other) ? !alone || letters[index + 1].ends_line() : other == index + 2;
    if (may_follow && hangs_beside(letters[index], letters[other])) return other;
  }
  return std::nullopt;
}

// "A few" keeps its space, and "A fter" and "I t" do not.
bool is_word_by_itself(char16_t capital, LetterRow rest) {
  return is_one_of(capital, one_letter_words) && !rest[0].in_suspect_word() && rest.size() > 1 &&
         ChrUIsAlpha(rest[1].code);
}

void move_before(CLetterCont& letters, int index, int first) {
  const LetterRow text = letters.GetText();
  LETTER capital = text[index];
  // Without a line to measure it by, an S or an O may have been read as a small letter, and a bare stem as an l.
  const char16_t code = capital.code == u'l' ? u'I' : ChrUConv2Upper(capital.code);
  if (code != capital.code) letters.read_as(code, capital);
  capital.zone = text[first].zone;
  capital.cell = text[first].cell;
  capital.style.set(LetterStyle::drop_capital);
  const bool is_word = is_word_by_itself(capital.code, text.subspan(first));
  capital.ends.set(LetterEnd::word, is_word);
  const int word_left = text[first].left;

  const int removed = text[index + 1].is_space() ? 2 : 1;
  letters.DeleteLetters(index, removed);
  if (first > index) first -= removed;
  letters.InsertLetter(first, capital);
  if (is_word) letters.InsertSpace(first + 1, word_left, 1, /*underlined=*/false);
}

}  // namespace

void join_drop_capitals(CLetterCont& letters) {
  for (int index = 0; index < letters.size(); ++index) {
    const LetterRow text = letters.GetText();
    if (!may_be_drop_capital(text, index)) continue;
    if (const std::optional<int> first = first_letter_beside(text, index)) move_before(letters, index, *first);
  }
}

}  // namespace zelk::reader
