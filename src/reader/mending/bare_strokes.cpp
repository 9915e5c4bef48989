#include "reader/mending/bare_strokes.h"

#include <algorithm>
#include <string>

#include "host/language/character_classes.h"
#include "reader/mending/listed_words.h"

namespace zelk::reader {
namespace {

// A shorter word may be a command or a unit, such as "ls" or "ln", unless it begins a sentence.
constexpr std::size_t least_letters_within_sentence = 4;

// Names such as "Innova" are in no dictionary, but hardly any word begins with an l before one of these.
constexpr std::u16string_view never_after_initial_l = u"bcdfgkmnprstvwz";
constexpr std::size_t least_letters_of_name = 5;

// Small type or a worn page may fuse the dots with their strokes, and then nothing can be told from a missing one.
constexpr int least_dotted_letters = 4;
constexpr double least_dotted_share = 0.95;
constexpr double same_height_tolerance = 0.15;

bool is_among(char16_t code, std::u16string_view codes) { return codes.find(code) != codes.npos; }

// The small letters from `first` on; empty when they run into more of a code or an address.
std::u16string plain_word_at(std::span<const LETTER> letters, std::size_t first) {
  if (first > 0 && !is_among(letters[first - 1].code, u" (\"“‘")) return {};
  std::u16string word;
  std::size_t end = first;
  while (end < letters.size() && ChrUIsLower(letters[end].code)) word += letters[end++].code;
  const bool at_stop = end + 1 < letters.size() && letters[end].code == u'.' && !ChrUIsAlNum(letters[end + 1].code);
  return end == letters.size() || at_stop || is_among(letters[end].code, u" ,;:!?)\"'”’") ? word : std::u16string();
}

// A full stop at the start of a zone.
char16_t sign_before(std::span<const LETTER> letters, std::size_t index) {
  const int zone = letters[index].zone;
  while (index-- > 0 && letters[index].zone == zone) {
    if (!is_among(letters[index].code, u" ()\"“”‘’")) return letters[index].code;
  }
  return u'.';
}

bool is_name(std::u16string_view word) {
  return word.size() >= least_letters_of_name && is_among(word[1], never_after_initial_l);
}

bool may_be_capital_i(const LETTER& stroke, const CLetterCont& container) {
  return std::ranges::count(container.alternatives(stroke), std::u16string(u"I")) > 0;
}

void read_as_capital_i(LETTER& stroke, CLetterCont& container) {
  std::vector<std::u16string> others{{stroke.code}};
  std::ranges::remove_copy(container.alternatives(stroke), std::back_inserter(others), std::u16string(u"I"));
  stroke.code = u'I';
  stroke.alternative_count = 0;
  for (const std::u16string& other : others) container.insertAltern(stroke, other);
}

// White between the dot and the stroke.
bool has_dot(const LETTER& letter, const CImage& bilevel) {
  const tagRECT box = letter.rect() & bilevel.bounds();
  bool ink_above = false;
  for (int y = box.top; y < box.centre_y(); ++y) {
    bool ink = false;
    for (int x = box.left; x < box.right; ++x) ink |= bilevel.GetPixel(x, y) != 0;
    if (ink_above && !ink) return true;
    ink_above |= ink;
  }
  return false;
}

}  // namespace

void settle_initial_strokes(CLetterCont& container, const LanguageSet& languages) {
  const std::span<LETTER> letters = container.GetText();
  for (std::size_t index = 0; index < letters.size(); ++index) {
    LETTER& stroke = letters[index];
    if (stroke.code != u'l' || stroke.style.has(LetterStyle::fixed_pitch)) continue;
    if (!may_be_capital_i(stroke, container)) continue;
    const std::u16string word = plain_word_at(letters, index);
    const char16_t before = sign_before(letters, index);
    if (word.size() < 2 || before == u'-') continue;
    if (word.size() < least_letters_within_sentence && !is_among(before, u".!?")) continue;
    if (is_listed(word, languages)) continue;
    if (is_listed(u'i' + word.substr(1), languages) || is_name(word)) read_as_capital_i(stroke, container);
  }
}

void raise_dotless_initials(CLetterCont& container, const CImage& bilevel) {
  const std::span<LETTER> letters = container.GetText();
  struct Sample {
    int height;
    bool dotted;
  };
  std::vector<Sample> samples;  // within words, where no capital can stand
  std::vector<LETTER*> dotless;
  for (std::size_t index = 0; index < letters.size(); ++index) {
    LETTER& letter = letters[index];
    if (letter.code != u'i') continue;
    const char16_t before = index == 0 ? u' ' : letters[index - 1].code;
    const bool dotted = has_dot(letter, bilevel);
    if (ChrUIsLower(before)) samples.push_back({letter.height, dotted});
    if (!dotted && is_among(before, u" (\"“‘") && may_be_capital_i(letter, container)) dotless.push_back(&letter);
  }
  for (LETTER* stroke : dotless) {
    int alike = 0;
    int dotted = 0;
    for (const Sample& sample : samples) {
      if (std::abs(sample.height - stroke->height) > same_height_tolerance * stroke->height) continue;
      ++alike;
      dotted += sample.dotted;
    }
    if (alike >= least_dotted_letters && dotted >= least_dotted_share * alike) read_as_capital_i(*stroke, container);
  }
}

}  // namespace zelk::reader
