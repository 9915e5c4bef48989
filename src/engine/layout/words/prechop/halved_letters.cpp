// Letters whose halves are sound characters too.

#include "engine/layout/words/prechop/halved_letters.h"

#include <algorithm>
#include <initializer_list>
#include <span>

#include "engine/geometry/region/region.h"
#include "engine/layout/words/prechop/mark_readings.h"
#include "engine/layout/words/prechop/prechop_scores.h"
#include "engine/model/edit/clump_edit.h"
#include "engine/recognition/chop/group_joiner.h"
#include "engine/run/global_info.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

// One match is enough, so a page in several languages counts as being in each of them.
bool page_is_in(std::initializer_list<LANGUAGES> languages) {
  return std::ranges::find_first_of(GlobalInfo::langs, languages) != GlobalInfo::langs.end();
}

// `right` is a set of which one character has to match, not a string to match in full: u"'’" takes
// a straight or a curled apostrophe.
struct Halves {
  char16_t left;
  std::u16string_view right;
  char16_t whole;
};
// Blocking cuts æ at its waist.
constexpr Halves ligatures[] = {{u'a', u"e", u'æ'}, {u'A', u"E", u'Æ'}};
constexpr Halves french_ligatures[] = {{u'o', u"e", u'œ'}, {u'O', u"E", u'Œ'}};
// The caron of a tall letter is printed as an apostrophe beside it.
constexpr Halves caron_letters[] = {{u'd', u"'’", u'ď'}, {u'l', u"'’", u'ľ'}, {u'L', u"'’", u'Ľ'}, {u't', u"'’", u'ť'}};

// English would lose the apostrophe of "it's".
std::span<const Halves> letters_often_halved() {
  // The first test that holds wins, so a page in both Danish and French gets æ but not œ.
  if (page_is_in({LANGUAGES::danish, LANGUAGES::norwegian})) return ligatures;
  if (page_is_in({LANGUAGES::french})) return french_ligatures;
  if (page_is_in({LANGUAGES::czech, LANGUAGES::slovak}) && !page_is_in({LANGUAGES::english})) return caron_letters;
  return {};
}

// CSEL does not know them all.
bool pcc_reads(const CLUMPGRP& group, char16_t letter) {
  // PCC's own first rank is enough, even if another classifier leads the group's choices.
  return std::ranges::any_of(group.choices, [&](const CLASS_CH& choice) {
    return choice.classifier == CLASSIFIER_NAME::PCC && choice.rank == 0 && choice.is(letter);
  });
}

}  // namespace

void rejoin_halved_letters(POLY_REGN& region) {
  const std::span<const Halves> letters = letters_often_halved();
  if (letters.empty()) return;
  for (CLUMP_IT it = region.clumps.begin(); it; ++it) {
    const CLUMP* right = it[1];
    if (it->is_space() || !right || right->is_space() || !are_close(*it, *right)) continue;
    const auto letter = std::ranges::find_if(letters, [&](const Halves& halves) {
      return it->first_char() == halves.left && is_one_of(right->first_char(), halves.right);
    });
    // The join stops short of it[2] and so covers just the two halves. No matching pair gives null
    // as well, so `letter` can be dereferenced wherever `joined` is set.
    std::unique_ptr<CLUMPGRP> joined = letter != letters.end() ? it->test_join(it[2]) : nullptr;
    if (!joined) continue;
    classify_and_score(*joined, region);
    // Without PCC's word for the whole letter the trial is dropped, and an "a" and an "e" that
    // merely stand close stay two clumps.
    if (pcc_reads(*joined, letter->whole)) make_join_permanent(std::move(joined), it);
  }
}

}  // namespace zelk
