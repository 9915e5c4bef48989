/*
 * Cuts each reading into runs of single letters and looks in each run for a letter whose right
 * neighbour reaches back over it. The letter is replaced only if the run is no word as read and
 * becomes one by that change, and at most one letter changes per run.
 */
#include "engine/recognition/core/passes/accents/overhung_greek.h"

#include <cstddef>
#include <span>
#include <string>
#include <string_view>

#include "engine/model/clump/candidate.h"
#include "engine/recognition/core/passes/each_reading.h"
#include "engine/recognition/langpack/ambiguity_search.h"
#include "engine/recognition/langpack/language_pack.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

// What the letter is with the ink that ran into the next one.
char16_t with_lost_ink(char16_t letter, char16_t next) {
  // The two strings go together by position: "ο" is at 4 in the first, and "ό" at 4 in the second.
  constexpr std::u16string_view plain_vowels = u"αεηιουω";
  constexpr std::u16string_view accented_vowels = u"άέήίόύώ";
  if (next == u'τ') return letter == u'ο' ? u'σ' : null_char;
  const std::size_t vowel = next == u'λ' ? plain_vowels.find(letter) : plain_vowels.npos;
  return vowel == plain_vowels.npos ? null_char : accented_vowels[vowel];
}

// The null character also marks the end of a run, be it for a space, a sign or a choice of several
// characters.
char16_t letter_of(const GRPNCH& pair) {
  const bool is_letter = pair.group && pair.choice && pair.choice->length() == 1 && ChrUIsAlpha(pair.choice->get_ch());
  return is_letter ? pair.choice->get_ch() : null_char;
}

// The letters belong to one word of the reading.
void restore_letter(std::span<GRPNCH> letters, std::u16string word, const PFSM_FACTORY& factory, WORD_CH& reading) {
  for (std::size_t i = 0; i + 1 < letters.size(); ++i) {
    const char16_t read = word[i];
    const char16_t meant = with_lost_ink(read, word[i + 1]);
    if (meant == null_char || letters[i + 1].group->box.left >= letters[i].group->box.right) continue;
    // The word is as it was read at this point, since failed attempts are undone below.
    if (langpack.is_word(word, factory)) return;
    word[i] = meant;
    if (langpack.is_word(word, factory)) {
      read_as({&meant, 1}, letters[i], reading);
      return;
    }
    word[i] = read;
  }
}

}  // namespace

void restore_overhung_greek(const POLY_BASE_ILIST& regions, const PFSM_FACTORY& factory) {
  for_each_reading(regions, [&](const WORDGRP&, WORD_CH& reading) {
    const std::span<GRPNCH> pairs = reading.pairs();
    for (std::size_t start = 0; start < pairs.size(); ++start) {
      std::u16string word;
      // Each pair adds exactly one character, so the length of the word is also the offset of the
      // next pair.
      while (start + word.size() < pairs.size() && letter_of(pairs[start + word.size()]) != null_char)
        word += letter_of(pairs[start + word.size()]);
      restore_letter(pairs.subspan(start, word.size()), word, factory, reading);
      // Lands on the pair that ended the run, which the loop's own step then skips.
      start += word.size();
    }
  });
}

}  // namespace zelk
