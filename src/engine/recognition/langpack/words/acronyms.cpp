#include "engine/recognition/langpack/words/acronyms.h"

#include <algorithm>

#include "engine/model/clump/candidate.h"
#include "engine/model/word/hypothesis.h"
#include "engine/recognition/langpack/words/preference.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

// A longer word in capitals is more likely one that a dictionary knows, in worn print.
bool is_short_and_in_capitals(const WORD_CH& reading) {
  constexpr int min_letters = 3;
  constexpr int max_letters = 4;
  const auto letters = std::ranges::count_if(reading.string(), ChrUIsAlNum);
  return letters >= min_letters && letters <= max_letters &&
         std::ranges::all_of(reading.string(), [](char16_t ch) { return ChrUIsUpper(ch) || !ChrUIsAlNum(ch); });
}

// In the narrow faces of thermal printers, the one that learns from the page matches a "D" with an "O" as well. It must
// not think otherwise: a worn "CAN" would be read as "CRN".
bool is_seen_by_all(char16_t letter, const CLUMPGRP& group) {
  constexpr int max_distance_behind = 3;
  for (const CLASSIFIER_NAME classifier : {CLASSIFIER_NAME::PCC, CLASSIFIER_NAME::CSEL, CLASSIFIER_NAME::ZPX}) {
    const CLASS_CH* first = group.first_choice_of(classifier);
    if (first ? !first->is(letter) : classifier != CLASSIFIER_NAME::ZPX) return false;
  }
  const CLASS_CH* by_page = group.first_choice_of(CLASSIFIER_NAME::AMM);
  return !by_page || std::ranges::any_of(group.choices, [&](const CLASS_CH& choice) {
    return choice.classifier == CLASSIFIER_NAME::AMM && choice.is(letter) &&
           choice.distance <= by_page->distance + max_distance_behind;
  });
}

// Letters of two scripts may look alike, and accents may be lost.
bool is_plain_capital(const CLASS_CH& choice) {
  return choice.length() == 1 && u'A' <= choice.get_ch() && choice.get_ch() <= u'Z';
}

// Whether the classifiers side with `printed` wherever the readings differ.
bool is_misreading_of(const WORD_CH& printed, const WORD_CH& reading) {
  if (reading.string() == printed.string() ||
      !std::ranges::equal(reading.pairs(), printed.pairs(), {}, &GRPNCH::group, &GRPNCH::group))
    return false;
  return std::ranges::equal(reading.pairs(), printed.pairs(), [](const GRPNCH& read, const GRPNCH& seen) {
    if (!read.choice || !seen.choice || !seen.group) return read.choice == seen.choice;
    return *read.choice == *seen.choice || (is_plain_capital(*read.choice) && is_plain_capital(*seen.choice) &&
                                            is_seen_by_all(seen.choice->get_ch(), *seen.group));
  });
}

}  // namespace

void settle_acronyms(const WordPoset& slots) {
  for (WORD_CH* printed : slots) {
    if (!printed || !is_short_and_in_capitals(*printed)) continue;
    for (WORD_CH* reading : slots) {
      if (reading && is_short_and_in_capitals(*reading) && is_misreading_of(*printed, *reading))
        prefer_to_misreading(*printed, *reading);
    }
  }
}

}  // namespace zelk
