#include "reader/mending/bare_strokes.h"

#include <algorithm>
#include <string>

#include "host/language/character_classes.h"
#include "reader/mending/listed_words.h"

namespace zelk::reader {
namespace {

// A shorter word may be a command or a unit, such as "ls" or "ln", unless it begins a sentence.
constexpr std::size_t least_letters_within_sentence = 4;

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

}  // namespace

void settle_initial_strokes(CLetterCont& container, const LanguageSet& languages) {
  const std::span<LETTER> letters = container.GetText();
  for (std::size_t index = 0; index < letters.size(); ++index) {
    LETTER& stroke = letters[index];
    if (stroke.code != u'l' || stroke.style.has(LetterStyle::fixed_pitch)) continue;
    if (std::ranges::count(container.alternatives(stroke), std::u16string(u"I")) == 0) continue;
    const std::u16string word = plain_word_at(letters, index);
    const char16_t before = sign_before(letters, index);
    if (word.size() < 2 || before == u'-') continue;
    if (word.size() < least_letters_within_sentence && !is_among(before, u".!?")) continue;
    if (is_listed(word, languages) || !is_listed(u'i' + word.substr(1), languages)) continue;

    std::vector<std::u16string> others{u"l"};
    std::ranges::remove_copy(container.alternatives(stroke), std::back_inserter(others), std::u16string(u"I"));
    stroke.code = u'I';
    stroke.alternative_count = 0;
    for (const std::u16string& other : others) container.insertAltern(stroke, other);
  }
}

}  // namespace zelk::reader
