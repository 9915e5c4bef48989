#include "reader/mending/spaces.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "host/language/character_classes.h"
#include "host/language/script_groups.h"
#include "host/language/unified_scripts.h"
#include "reader/mending/lone_words.h"
#include "reader/mending/quote_spaces.h"
#include "reader/mending/typewriter_spaces.h"

namespace zelk::reader {
namespace {

// A face of one pitch is rarely used for a single word of a page, but among so many letters some words of prose keep a
// pitch by chance, as "of 15/08/2023" does.
constexpr std::size_t letters_for_a_chance_pitch = 1000;

std::vector<std::size_t> spaces_inside_typewriter_words(std::span<const LETTER> letters) {
  std::vector<std::size_t> spaces;
  for (std::size_t index = 0; index < letters.size(); ++index) {
    if (is_space_inside_typewriter_word(letters, index)) spaces.push_back(index);
  }
  if (spaces.size() == 1 && letters.size() >= letters_for_a_chance_pitch) spaces.clear();
  const std::vector<double> pitches = typewriter_pitches(letters);
  if (pitches.empty()) return spaces;
  for (std::size_t index = 0; index < letters.size(); ++index) {
    if (is_space_inside_typewriter_word(letters, index, pitches)) spaces.push_back(index);
  }
  std::ranges::sort(spaces);
  return spaces;
}

// "office@oakley. example": the point leaves more room than the letters do, and no dictionary knows the address.
bool is_space_inside_address(std::span<const LETTER> letters, std::size_t index) {
  constexpr double max_gap = 0.3;  // in cap heights; word spaces begin at 0.35
  if (index == 0 || index + 1 >= letters.size() || !letters[index].is_space() || letters[index].ends_line())
    return false;
  const LETTER& point = letters[index - 1];
  const LETTER& next = letters[index + 1];
  if (point.code != u'.' || !ChrUIsLower(next.code) || next.left - point.right() > max_gap * next.size) return false;
  while (index > 0 && !letters[index - 1].is_space()) {
    if (letters[--index].code == u'@') return true;
  }
  return false;
}

// "4806 / 20" in a face whose slash keeps its distance. In italics the slash leans into one of the spaces of "0650 /
// 971", so the wider one decides.
bool is_space_beside_slash(std::span<const LETTER> letters, std::size_t index) {
  constexpr double max_gap = 0.3;  // in cap heights; the spaces of "Page 4 / 63" are wider
  if (index == 0 || index + 1 >= letters.size() || !letters[index].is_space() || letters[index].ends_line())
    return false;
  const bool is_after = letters[index - 1].code == u'/';
  const std::size_t slash = is_after ? index - 1 : index + 1;
  if (letters[slash].code != u'/' || !ChrUIsDigit(letters[is_after ? index + 1 : index - 1].code)) return false;
  int widest = 0;
  if (slash >= 2 && letters[slash - 1].is_space()) widest = letters[slash].left - letters[slash - 2].right();
  if (slash + 2 < letters.size() && letters[slash + 1].is_space())
    widest = std::max(widest, letters[slash + 2].left - letters[slash].right());
  return widest <= max_gap * letters[slash].size;
}

// "Finance:: Quote": the colons leave more room than the letters do, and the dictionaries know both names.
bool is_space_after_scope(std::span<const LETTER> letters, std::size_t index) {
  constexpr double max_gap = 0.3;  // in cap heights; word spaces begin at 0.35
  if (index < 2 || index + 1 >= letters.size() || !letters[index].is_space() || letters[index].ends_line())
    return false;
  const LETTER& colon = letters[index - 1];
  const LETTER& next = letters[index + 1];
  return colon.code == u':' && letters[index - 2].code == u':' && ChrUIsAlpha(next.code) &&
         next.left - colon.right() <= max_gap * next.size;
}

// The parts of "for" may have been read in two alphabets while there were spaces between them.
void unify_word_around(std::size_t index, CLetterCont& letters, LANGUAGES language) {
  const std::span<LETTER> text = letters.GetText();
  std::size_t first = index;
  std::size_t end = index;
  while (first > 0 && !text[first - 1].is_space()) --first;
  while (end < text.size() && !text[end].is_space()) ++end;
  const std::span<LETTER> word = text.subspan(first, end - first);

  PrintedText print{
      .text = {},
      .is_italic = [&](std::size_t at) { return word[at].style.has(LetterStyle::italic); },
      .other_readings =
          [&](std::size_t at) {
            std::u16string others;
            for (const std::u16string& other : letters.alternatives(word[at])) {
              if (other.size() == 1) others += other;
            }
            return others;
          },
  };
  for (const LETTER& letter : word) print.text += letter.code;
  unify_scripts(language, print);
  for (std::size_t at = 0; at < word.size(); ++at) {
    if (word[at].code != print.text[at]) letters.read_as(print.text[at], word[at]);
  }
}

}  // namespace

void close_up_spaces(CLetterCont& letters, const LanguageSet& languages) {
  const std::span<const LETTER> read = letters.GetText();
  const std::vector<std::size_t> typewriter_spaces = spaces_inside_typewriter_words(read);
  std::vector<LETTER> kept;
  kept.reserve(read.size());
  std::vector<std::size_t> joints;
  for (std::size_t index = 0; index < read.size(); ++index) {
    if (is_space_inside_quotes(read, index) || std::ranges::binary_search(typewriter_spaces, index) ||
        is_space_inside_lone_word(read, index, languages) || is_space_inside_split_word(read, index, languages) ||
        is_space_inside_address(read, index) || is_space_beside_slash(read, index) ||
        is_space_after_scope(read, index)) {
      kept.back().ends.clear(LetterEnd::word);
      joints.push_back(kept.size());
    } else {
      kept.push_back(read[index]);
    }
  }
  letters.Attach(std::move(kept));

  const std::vector<LANGUAGES> listed = languages.list();
  const auto own = std::ranges::find_if(listed, [](LANGUAGES each) { return !is_latin(script_group_of(each)); });
  if (own == listed.end()) return;
  for (const std::size_t joint : joints) unify_word_around(joint, letters, *own);
}

void take_out_spaces(CLetterCont& letters, std::span<const std::size_t> spaces) {
  if (spaces.empty()) return;
  const std::span<const LETTER> read = letters.GetText();
  std::vector<LETTER> kept;
  kept.reserve(read.size());
  for (std::size_t index = 0; index < read.size(); ++index) {
    if (std::ranges::binary_search(spaces, index)) {
      kept.back().ends.clear(LetterEnd::word);
    } else {
      kept.push_back(read[index]);
    }
  }
  letters.Attach(std::move(kept));
}

}  // namespace zelk::reader
