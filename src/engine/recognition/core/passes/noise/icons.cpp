#include "engine/recognition/core/passes/noise/icons.h"

#include <algorithm>
#include <cstdlib>
#include <limits>
#include <optional>
#include <string_view>
#include <vector>

#include "engine/model/clump/candidate.h"
#include "engine/recognition/core/passes/each_reading.h"
#include "engine/recognition/langpack/probability_tree.h"
#include "host/base/median.h"

namespace zelk {
namespace {

constexpr std::size_t longest_icon = 4;  // in the characters that it is read as

// How far a character is from the nearest that either of the two main classifiers knows. The more lenient one counts:
// each finds the print of some typefaces strange.
int strangeness(const CLUMPGRP& group) {
  int nearest = reject_distance;
  for (const CLASSIFIER_NAME classifier : {CLASSIFIER_NAME::CSEL, CLASSIFIER_NAME::PCC}) {
    const CLASS_CH* answer = group.first_choice_of(classifier);
    if (answer) nearest = std::min<int>(nearest, answer->distance);
  }
  return nearest;
}

bool is_character(const GRPNCH& pair) { return ChrUIsAlNum(pair.choice->get_ch()); }

struct ClearPrint {
  int strangest;   // of nearly all characters in the words of the page
  int cap_height;  // as words mostly have it
};

// Nothing for a worn page, or one with few words.
std::optional<ClearPrint> clear_print_of(const POLY_BASE_ILIST& regions) {
  constexpr std::size_t min_characters = 30;
  constexpr double nearly_all = 0.98;
  constexpr int worn = 15;  // screens and clean copies have 0 to 10, receipts and typescripts mostly 25 to 45
  std::vector<int> values;
  std::vector<int> cap_heights;
  for_each_reading(regions, [&](const WORDGRP& word, const WORD_CH& reading) {
    if (word.flag(WORDGRP_FLAGS::noise) || reading.string().size() < longest_icon) return;
    for (const GRPNCH& pair : reading.pairs()) {
      if (!is_character(pair)) continue;
      values.push_back(strangeness(*pair.group));
      cap_heights.push_back(pair.group->start->sublines.cap_height());
    }
  });
  if (values.size() < min_characters) return std::nullopt;
  const auto limit = values.begin() + static_cast<std::ptrdiff_t>(nearly_all * static_cast<double>(values.size() - 1));
  std::ranges::nth_element(values, limit);
  if (*limit > worn) return std::nullopt;
  return ClearPrint{*limit, median_of(std::move(cap_heights))};
}

// The arrowhead of a list to choose from is half as high as wide, and all classifiers take it for a hyphen.
bool is_arrowhead(const GRPNCH& pair) {
  constexpr int least_height = 6;
  constexpr double least_ink_of_hyphen = 0.65;  // of its box; arrowheads have 0.35 to 0.62, but so have worn dashes
  const CLUMPGRP& group = *pair.group;
  return pair.choice->is(u'-') && group.box.height() >= least_height &&
         5 * group.box.height() >= 2 * group.box.width() && group.ink_share() < least_ink_of_hyphen;
}

// Any upright stroke may be a 1, an I or an l, and then none of them is likely.
bool tells_nothing(const GRPNCH& pair) {
  return is_character(pair) ? is_one_of(pair.choice->get_ch(), u"1Il") : !is_arrowhead(pair);
}

bool is_no_character(const GRPNCH& pair, int strangest_print, bool is_alone) {
  constexpr double least_unlikelihood = 0.05;  // in nats
  constexpr double least_doubt = 20;
  constexpr double doubt_per_nat = 9;
  if (is_arrowhead(pair)) return true;
  // Most faces have one that looks strange, but none of 1,300 icons was read as it.
  if (pair.choice->is(u'Ω')) return false;
  const int doubt = strangeness(*pair.group) - strangest_print;
  const double unlikelihood = -pair.choice->class_lp() / lp_per_nat;
  // Where a 3 or a 0 may be a letter as well, neither is likely. But an icon that was cut up may resemble a letter in
  // one of its pieces.
  if (doubt <= 0 && (is_alone || ChrUIsDigit(pair.choice->get_ch()))) return false;
  return unlikelihood >= least_unlikelihood && std::max(doubt, 0) + doubt_per_nat * unlikelihood > least_doubt;
}

// Icons seldom look like a number or a listed word, and even then they are mostly higher than that would be.
bool is_text(const WORDGRP& word, const WORD_CH& reading, const ClearPrint& print) {
  constexpr double highest = 1.3;  // in capital heights; a "kg" has as much
  const auto belongs_to_number = [](char16_t c) { return ChrUIsDigit(c) || is_one_of(c, u".,"); };
  return word.box.height() <= highest * print.cap_height &&
         (is_listed_word(reading) || std::ranges::all_of(reading.string(), belongs_to_number));
}

bool may_be_icon(const WORDGRP& word, const WORD_CH& reading, const ClearPrint& print) {
  if (reading.string().size() > longest_icon || is_text(word, reading, print)) return false;
  const auto pairs = reading.pairs();
  const bool is_alone = std::ranges::count_if(pairs, is_character) == 1;
  const auto is_corrected = [](const GRPNCH& pair) { return pair.choice->flag(CLASS_CH_FLAGS::corrected); };
  const auto is_strange = [&](const GRPNCH& pair) {
    return tells_nothing(pair) || is_no_character(pair, print.strangest, is_alone);
  };
  return !std::ranges::all_of(pairs, tells_nothing) && std::ranges::none_of(pairs, is_corrected) &&
         std::ranges::all_of(pairs, is_strange);
}

// The values of a table may have a face of their own, and then look strange. But they are as high as other text, and
// further from it than an icon from its label.
bool may_be_value(const I2BOX& mark, double gap_to_text, int cap_height) {
  constexpr double lowest = 0.55;  // in capital heights, as are the next; arrowheads have up to 0.5
  constexpr double highest = 1.25;
  constexpr double least_gap = 4;
  return mark.height() >= lowest * cap_height && mark.height() <= highest * cap_height &&
         gap_to_text >= least_gap * cap_height;
}

// Text may hold strange characters, too, but has words close to them or on both sides of them.
bool stands_apart(const I2BOX& icon, const std::vector<I2BOX>& words, int cap_height) {
  constexpr double narrowest_gap = 0.6;     // in heights of the icon
  constexpr double widest_gap_in_line = 3;  // in those of its longer side
  double left = std::numeric_limits<double>::infinity();
  double right = left;
  for (const I2BOX& word : words) {
    if (2 * icon.v_overlap(word) < std::min(icon.height(), word.height())) continue;
    if (word.centre_x() < icon.centre_x()) {
      left = std::min<double>(left, icon.left - word.right);
    } else {
      right = std::min<double>(right, word.left - icon.right);
    }
  }
  const double nearest = std::min(left, right);
  return nearest >= narrowest_gap * icon.height() && !may_be_value(icon, nearest, cap_height) &&
         std::max(left, right) >= widest_gap_in_line * std::max(icon.width(), icon.height());
}

// The three bars of a menu's button are read as an equals sign and a dash.
bool are_stacked(const I2BOX& bar, const I2BOX& other) {
  const int tolerance = bar.width() / 8;
  const int gap = -bar.v_overlap(other);
  return std::abs(bar.left - other.left) <= tolerance && std::abs(bar.right - other.right) <= tolerance &&
         2 * gap <= bar.width();
}

struct Signs {
  std::vector<WORDGRP*> equals;
  std::vector<WORDGRP*> dashes;

  void add(WORDGRP& word, std::u16string_view text) {
    if (text.size() != 1) return;
    if (text[0] == u'=') equals.push_back(&word);
    if (is_one_of(text[0], u"-–—")) dashes.push_back(&word);
  }

  void mark_stacks_as_noise() const {
    for (WORDGRP* two_bars : equals) {
      for (WORDGRP* bar : dashes) {
        if (!are_stacked(two_bars->box, bar->box)) continue;
        two_bars->set_flag(WORDGRP_FLAGS::noise);
        bar->set_flag(WORDGRP_FLAGS::noise);
      }
    }
  }
};

struct RegionWords {
  std::vector<WORDGRP*> strange;
  std::vector<I2BOX> others;
  bool hold_text = false;

  // Letters that run askew across the page, or a drawing. Without its strangest marks, the rest would pass for text.
  bool are_of_drawing() const { return !hold_text && others.size() > 1; }
};

RegionWords words_of(POLY_REGN& region, const ClearPrint& print, Signs& signs) {
  RegionWords words;
  POLY_BASE_ILIST regions;
  regions.push_back(&region);
  for_each_reading(regions, [&](WORDGRP& word, const WORD_CH& reading) {
    if (word.flag(WORDGRP_FLAGS::noise)) return;
    signs.add(word, reading.string());
    if (may_be_icon(word, reading, print)) {
      words.strange.push_back(&word);
    } else {
      words.others.push_back(word.box);
      words.hold_text = words.hold_text || reading.string().size() > longest_icon || is_listed_word(reading);
    }
  });
  return words;
}

}  // namespace

void mark_icons_as_noise(POLY_BASE_ILIST& regions) {
  const std::optional<ClearPrint> print = clear_print_of(regions);
  if (!print) return;
  std::vector<WORDGRP*> strange;
  std::vector<I2BOX> others;
  Signs signs;
  for (POLY_REGN& region : only<POLY_REGN>(regions)) {
    const RegionWords words = words_of(region, *print, signs);
    others.insert(others.end(), words.others.begin(), words.others.end());
    if (!words.are_of_drawing()) strange.insert(strange.end(), words.strange.begin(), words.strange.end());
  }
  for (WORDGRP* word : strange) {
    if (stands_apart(word->box, others, print->cap_height)) word->set_flag(WORDGRP_FLAGS::noise);
  }
  signs.mark_stacks_as_noise();
}

}  // namespace zelk
