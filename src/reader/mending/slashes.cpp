#include "reader/mending/slashes.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <string_view>
#include <vector>

#include "host/base/median.h"
#include "host/language/character_classes.h"
#include "reader/mending/listed_words.h"

namespace zelk::reader {
namespace {

// With marks, too: the foot of the slash in "S/MIME" passed for a hook, and its head for a dot.
constexpr std::u16string_view strokes = u"lI1|İĮІ";

// Letters that are as wide at the top as at the foot, in three scripts. Their middle leans as their stems do.
constexpr std::u16string_view even_letters = u"lIHoOІНоОΙΗοΟ";

// All in widths for one height. An italic stem leans by up to 0.28, a slash in upright type by 0.19 or more.
constexpr double max_lean_of_upright_word = 0.04;
constexpr double min_lean_in_upright_word = 0.17;
constexpr double min_lean = 0.32;
constexpr double min_lean_beyond_word = 0.2;
constexpr double max_lean_of_stem = 0.08;  // beyond its word

bool is_one_of(const LETTER& letter, std::u16string_view codes) { return codes.find(letter.code) != codes.npos; }

// How much further right the middle of the ink is near the top than near the foot. Nothing where the stroke is bent, as
// an l is that has fused with an apostrophe.
std::optional<double> lean_of(const LETTER& letter, const CImage& bilevel) {
  constexpr int min_height = 12;
  constexpr double max_bend = 0.05;  // of the height
  if (letter.height < min_height || !bilevel.RectValidate(letter.rect())) return std::nullopt;
  const int band = letter.height / 6;
  const auto middle_of = [&](int top) {
    int ink = 0;
    double sum = 0;
    for (int y = top; y < top + band; ++y) {
      for (int x = letter.left; x < letter.right(); ++x) {
        if (bilevel.GetPixel(x, y) != 1) continue;
        ++ink;
        sum += x;
      }
    }
    return sum / std::max(ink, 1);
  };
  const double upper = middle_of(letter.top + band);
  const double lower = middle_of(letter.bottom() - 2 * band);
  const double centre = middle_of((letter.top + letter.bottom() - band) / 2);
  if (std::abs(centre - (upper + lower) / 2) > max_bend * letter.height) return std::nullopt;
  return (upper - lower) / (letter.height - 3 * band);
}

std::optional<double> lean_of_word_beside(std::span<const LETTER> letters, std::size_t index, const CImage& bilevel) {
  std::size_t first = index;
  while (first > 0 && !letters[first - 1].is_space()) --first;
  std::vector<double> leans;
  for (std::size_t i = first; i < letters.size() && !letters[i].is_space(); ++i) {
    if (i == index || !is_one_of(letters[i], even_letters)) continue;
    if (const auto lean = lean_of(letters[i], bilevel)) leans.push_back(*lean);
  }
  if (leans.empty()) return std::nullopt;
  return median_of(leans);
}

bool is_upright(std::optional<double> word_lean) {
  return word_lean && std::abs(*word_lean) <= max_lean_of_upright_word;
}

struct Surroundings {
  std::u16string before;  // letters and figures up to a gap or another sign
  std::u16string after;
};

Surroundings surroundings_of(std::span<const LETTER> letters, std::size_t index) {
  Surroundings found;
  for (std::size_t i = index; i > 0 && ChrUIsAlNum(letters[i - 1].code); --i)
    found.before.insert(0, 1, letters[i - 1].code);
  for (std::size_t i = index + 1; i < letters.size() && ChrUIsAlNum(letters[i].code); ++i)
    found.after += letters[i].code;
  return found;
}

// Between two words or figures, or alone. The last letter of an italic word may well lean more than the others.
bool may_be_slash(const LETTER& stroke, const Surroundings& beside, const LanguageSet& languages) {
  if (beside.before.empty() || beside.after.empty()) return beside.before.empty() && beside.after.empty();
  return !is_listed(beside.before + stroke.code + beside.after, languages);
}

// "co/or" is "color", and "/nvoices" is "Invoices".
std::optional<char16_t> letter_for_slash(const Surroundings& beside, const LanguageSet& languages) {
  constexpr std::size_t min_letters = 3;
  if (beside.before.size() + beside.after.size() < min_letters) return std::nullopt;
  if (is_listed(beside.before + u'l' + beside.after, languages)) return u'l';
  if (beside.before.empty() && is_listed(u'I' + beside.after, languages)) return u'I';
  return std::nullopt;
}

}  // namespace

void settle_slashes(CLetterCont& container, const LanguageSet& languages, const CImage& bilevel) {
  const std::span<LETTER> letters = container.GetText();
  for (std::size_t index = 0; index < letters.size(); ++index) {
    LETTER& letter = letters[index];
    const bool is_slash = letter.code == u'/';
    if (!is_slash && !is_one_of(letter, strokes)) continue;
    const auto lean = lean_of(letter, bilevel);
    if (!lean) continue;
    if (!is_slash && *lean < min_lean_in_upright_word) continue;
    const auto word_lean = lean_of_word_beside(letters, index, bilevel);
    if (is_slash) {
      if (!word_lean || *lean > *word_lean + max_lean_of_stem) continue;
      if (const auto code = letter_for_slash(surroundings_of(letters, index), languages))
        container.read_as(*code, letter);
    } else if (is_upright(word_lean) || *lean >= std::max(min_lean, word_lean.value_or(0) + min_lean_beyond_word)) {
      if (may_be_slash(letter, surroundings_of(letters, index), languages)) container.read_as(u'/', letter);
    }
  }
}

}  // namespace zelk::reader
