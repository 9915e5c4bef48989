// The classifiers may be sure of an "n" where two characters touch. Only the word tells that there were two.

#include "engine/recognition/langpack/words/touching_letters.h"

#include <algorithm>

#include "engine/model/word/word_group.h"
#include "engine/recognition/langpack/ambiguity_search.h"
#include "engine/recognition/langpack/words/preference.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

// Below it, the word or number was hardly cut out of the "n". One with an arch makes no "rr".
constexpr int min_cut_lp = -100000;
constexpr int misfit = -100000;

// A space beyond either end.
char16_t character(const WORD_CH& reading, std::size_t at) {
  const std::span<const GRPNCH> pairs = reading.pairs();
  return at < pairs.size() && pairs[at].choice ? pairs[at].choice->get_ch() : u' ';
}

// Whether the two differ in one place only, where the first has the letter and the second the pair.
bool has_letter_for(std::u16string_view pair, char16_t letter, std::u16string_view text, std::u16string_view longer) {
  if (text.size() + 1 != longer.size()) return false;
  const auto at = static_cast<std::size_t>(std::ranges::mismatch(text, longer).in1 - text.begin());
  return at < text.size() && text[at] == letter && longer.substr(at, 2) == pair &&
         text.substr(at + 1) == longer.substr(at + 2);
}

// Whether an "n" of the reading may be an old-style 11, whose serifs touch: as in "2.n" and "n%", but not in "2n" or
// "n.", which are fine as they are.
bool may_be_touching_ones(const WORD_CH& reading, std::size_t at) {
  const auto ch = [&](std::size_t i) { return character(reading, i); };
  if (ch(at) != u'n') return false;
  const auto is_mark = [&](std::size_t i) { return is_one_of(ch(i), u".,/-:"); };
  if (ChrUIsAlNum(ch(at - 1)) || ChrUIsAlNum(ch(at + 1))) return false;
  return ch(at + 1) == u'%' || (is_mark(at - 1) && ChrUIsDigit(ch(at - 2))) ||
         (is_mark(at + 1) && ChrUIsDigit(ch(at + 2)) && ChrUIsDigit(ch(at + 3)));
}

// Whether they are the same but for an "o" that was cut off from the next letter. The cut leaves its right side there,
// and a "c" remains: "mcre".
bool has_c_for_cut_o(const WORD_CH& reading, const WORD_CH& meant) {
  return std::ranges::equal(reading.pairs(), meant.pairs(), [](const GRPNCH& read, const GRPNCH& other) {
    if (read.group != other.group || !read.choice || !other.choice) return false;
    return *read.choice == *other.choice ||
           (read.choice->is(u'c') && other.choice->is(u'o') && read.group->flag(CLUMPGRP_FLAGS::chopped));
  });
}

// Of a broken "m", neither piece is clearly a letter. In a name one often is: "stearns" is no "steams".
bool has_clear_rn(const WORD_CH& reading) {
  const std::span<const GRPNCH> pairs = reading.pairs();
  for (std::size_t i = 0; i + 1 < pairs.size(); ++i) {
    if (character(reading, i) == u'r' && character(reading, i + 1) == u'n' &&
        (pairs[i].group->is_clear(u'r') || pairs[i + 1].group->is_clear(u'n')))
      return true;
  }
  return false;
}

// Whether they are the same but for a clear "w" that was cut into halves. Each is as good a "v", and names and codes
// with a "w" are in no dictionary: "Luvvo", "VVL12".
bool has_w_for_halves(const WORD_CH& reading, const WORD_CH& meant) {
  if (reading.pairs().size() <= meant.pairs().size()) return false;
  const auto are_halves = [](const GRPNCH& left, const GRPNCH& right) {
    return left.choice->is_any_of(u"vV") && right.choice && *left.choice == *right.choice &&
           right.group->box.left <= left.group->box.right;
  };
  const std::span<const GRPNCH> pairs = reading.pairs();
  std::size_t at = 0;
  for (const GRPNCH& whole : meant.pairs()) {
    if (at >= pairs.size() || !pairs[at].choice || !whole.choice) return false;
    if (pairs[at].group == whole.group) {
      if (*pairs[at++].choice != *whole.choice) return false;
      continue;
    }
    if (at + 1 >= pairs.size() || !are_halves(pairs[at], pairs[at + 1])) return false;
    const bool covers = whole.group->start == pairs[at].group->start && whole.group->end == pairs[at + 1].group->end;
    if (!covers || !whole.choice->is_any_of(u"wW") || !whole.group->is_clear(whole.choice->get_ch())) return false;
    at += 2;
  }
  return at == pairs.size();
}

bool is_look_alike(const WORD_CH& reading, const WORD_CH& meant) {
  if (!reading.from_dictionary() && has_w_for_halves(reading, meant)) return true;
  if (meant.word_class == WordClass::PURENUM || meant.word_class == WordClass::UNITNUM) {
    if (!has_letter_for(u"11", u'n', reading.string(), meant.string())) return false;
    for (std::size_t i = 0; i < reading.pairs().size(); ++i) {
      if (may_be_touching_ones(reading, i)) return true;
    }
    return false;
  }
  if (!meant.from_dictionary() || reading.from_dictionary() || reading == meant) return false;
  // Names keep theirs: "Horne" is no "Home".
  const bool may_hold_m = std::ranges::all_of(reading.string(), ChrUIsLower) && !has_clear_rn(reading);
  return has_letter_for(u"rr", u'n', reading.string(), meant.string()) || has_c_for_cut_o(reading, meant) ||
         (may_hold_m && has_letter_for(u"rn", u'm', meant.string(), reading.string()));
}

// The next search for readings finds the number.
void offer_ones(const WORD_CH& reading) {
  for (std::size_t i = 0; i < reading.pairs().size(); ++i) {
    if (may_be_touching_ones(reading, i)) offer_look_alike(*reading.pairs()[i].group, u"11");
  }
}

void prefer_known_look_alikes(const WordPoset& slots) {
  for (WORD_CH* meant : slots) {
    if (!meant || meant->class_lp < min_cut_lp) continue;
    for (WORD_CH* reading : slots) {
      if (reading && is_look_alike(*reading, *meant)) prefer_to_misreading(*meant, *reading);
    }
  }
}

// In old-style figures a slash may touch the 1 after it, where no seam parts the two. So the candidate is read as both.
void replace_h_by_slash_and_one(WORD_CH& reading) {
  const std::span<GRPNCH> pairs = reading.pairs();
  for (std::size_t i = 1; i + 1 < pairs.size(); ++i) {
    const auto [group, choice] = pairs[i];
    if (!choice || !choice->is(u'h') || choice->class_lp() > misfit) continue;
    if (!ChrUIsDigit(character(reading, i - 1)) || !ChrUIsDigit(character(reading, i + 1))) continue;
    read_as(u"/1", pairs[i], reading);
  }
}

// A cut through "rr" may leave the arm of the second "r" to the letter after it, and then it looks like a "t" that is
// too low: "jerty" for "jerry".
void replace_low_t_after_r(WORD_CH& reading) {
  if (reading.from_dictionary()) return;
  const std::span<GRPNCH> pairs = reading.pairs();
  for (std::size_t i = 1; i < pairs.size(); ++i) {
    if (character(reading, i - 1) != u'r' || character(reading, i) != u't') continue;
    const auto [group, choice] = pairs[i];
    if (choice->class_lp() > misfit || group->box.top < pairs[i - 1].group->box.top) continue;
    read_as(u"r", pairs[i], reading);
  }
}

// Old-style figures have a 0 like the letter o: "4007" would be read as "4oo7".
void replace_o_amid_figures(WORD_CH& reading) {
  const std::span<GRPNCH> pairs = reading.pairs();
  const auto ch = [&](std::size_t i) { return character(reading, i); };
  bool changed = false;
  for (std::size_t i = 1; i + 1 < pairs.size(); ++i) {
    if (ch(i) != u'o' || !ChrUIsDigit(ch(i - 1))) continue;
    std::size_t next = i + 1;
    while (ch(next) == u'o' || (next == i + 1 && is_one_of(ch(next), u"/-.,"))) ++next;
    if (!ChrUIsDigit(ch(next))) continue;
    const auto zero = std::ranges::find_if(pairs[i].group->choices, [](const CLASS_CH& it) { return it.is(u'0'); });
    if (!zero) continue;
    pairs[i].choice = zero.get();
    changed = true;
  }
  if (changed) reading.setup_str();
}

}  // namespace

void settle_touching_letters(const WordPoset& slots) {
  for (const WORD_CH* reading : slots) {
    if (reading) offer_ones(*reading);
  }
  prefer_known_look_alikes(slots);
  for (WORD_CH* reading : slots) {
    if (!reading) continue;
    replace_h_by_slash_and_one(*reading);
    replace_low_t_after_r(*reading);
    replace_o_amid_figures(*reading);
  }
}

}  // namespace zelk
