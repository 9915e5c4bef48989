// Describes a reading by its weakest places and by how it stands among its rivals.

#include <algorithm>

#include "engine/recognition/langpack/feature_keys.h"
#include "engine/recognition/langpack/language_pack.h"
#include "engine/recognition/langpack/words/word_features.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

// Turns a reading, seen against the slots it competes in, into small numbers. word_kcon gathers
// them into the key with which value_word_poset looks up the reading's value in a word tree: its
// standing among the dictionary slots, its places in the searches, and its weakest scores in
// coarse steps. A slot may be null, and readings are compared by what they spell, not by address.
// cap_type and word_cls_ind stand apart from that key and return classes of their own.
bool spells(const WORD_CH* other, const WORD_CH& reading) { return other && *other == reading; }

// 1 or 2 when the reading is the first or the second of a search, else 0.
int place_in(int first_slot, const WORD_CH& reading, const WordPoset& slots) {
  // A reading that fills both slots counts as the first.
  if (spells(slots[first_slot], reading)) return 1;
  return spells(slots[first_slot + 1], reading) ? 2 : 0;
}

// An empty slot gives 0, so that it differs from a slot that disagrees, which gives 2.
int agreement_with(const WORD_CH* other, const WORD_CH& reading) {
  if (!other) return 0;
  return *other == reading ? 1 : 2;
}

// The bounds are exclusive: 2500 gives 0, 2501 gives 1 and 40001 gives 2.
int delta_class(int delta) {
  constexpr int negligible = 2500;
  constexpr int moderate = 40000;
  return (delta > negligible) + (delta > moderate);
}

int lp_of(const GRPNCH& pair) { return pair.group->segmentation_lp + pair.choice->class_lp(); }

}  // namespace

// Counts the steps that the value lies below, from 0 to 5: -2500 gives 0, -12000 gives 3.
int quantize_logprob(int lp) {
  constexpr int steps[] = {-2500, -5000, -10000, -20000, -40000};
  return static_cast<int>(std::ranges::count_if(steps, [&](int step) { return lp < step; }));
}

// How much better the other fits at the place where it gains most, and 0 if it gains nowhere. Both
// are walked from one shared candidate to the next. If one has a piece of -90000 where the other
// has two of -5000 and -7000, the delta there is 78000.
int word_ch_delta(const WORD_CH& reading, const WORD_CH* other) {
  if (!other) return 0;
  std::span<const GRPNCH> remaining = other->pairs();
  int delta = 0;
  int own_detour = 0;
  for (const GRPNCH& pair : reading.pairs()) {
    const auto match = std::ranges::find(remaining, pair.group, &GRPNCH::group);
    if (match == remaining.end()) {
      own_detour += lp_of(pair);
      continue;
    }
    if (match != remaining.begin()) {
      int other_detour = 0;
      for (auto skipped = remaining.begin(); skipped != match; ++skipped) other_detour += lp_of(*skipped);
      delta = std::max(delta, other_detour - own_detour);
    }
    // A shared candidate has the same segmentation score in both, so only the characters are
    // compared.
    delta = std::max(delta, match->choice->class_lp() - pair.choice->class_lp());
    // Later matches must lie behind this one, which keeps the two walks in step.
    remaining = {match + 1, remaining.end()};
    own_detour = 0;
  }
  return delta;
}

// The ranges must not overlap. If the first word is plain and the second compound, a reading equal
// to the second gives 12 + 1 = 13. The highest value is 15.
int dict_word_kcon(const WORD_CH& reading, const WordPoset& slots) {
  // Where each range of the key begins.
  constexpr int the_only = 1;
  constexpr int not_the_only = 4;
  constexpr int the_first = 7;
  constexpr int the_second_of_like = 11;
  constexpr int the_second_of_unlike = 12;
  constexpr int neither = 14;

  const WORD_CH* first = slots[WordPoset::dictionary];
  const WORD_CH* second = slots[WordPoset::second_dictionary];
  if (!first) return 0;
  const int first_compound = is_compound_like(*first);
  if (!second) {
    const int kind = first->word_class == WordClass::UNITNUM ? 2 : first_compound;
    return (reading == *first ? the_only : not_the_only) + kind;
  }
  const int second_compound = is_compound_like(*second);
  if (reading == *first) return the_first + 2 * first_compound + second_compound;
  if (reading == *second)
    return first_compound == second_compound ? the_second_of_like : the_second_of_unlike + second_compound;
  return neither + first_compound;
}

int word_kcon(const WORD_CH& reading, const WordPoset& slots) {
  // Taken over all slots, so that rivals from the same slots get the same length class.
  int shortest = reading.strlen();
  for (const WORD_CH* other : slots) {
    if (other) shortest = std::min(shortest, other->strlen());
  }
  int worst_width_lp = 0;
  bool bad_sublines = false;
  for (const GRPNCH& pair : reading.pairs()) {
    worst_width_lp = std::min(worst_width_lp, pair.choice->segmentation_lp());
    bad_sublines |= pair.choice->flag(CLASS_CH_FLAGS::bad_sublines);
  }
  return pack_key(
      word_dims,
      {dict_word_kcon(reading, slots), place_in(WordPoset::viterbi, reading, slots),
       agreement_with(slots[WordPoset::alphabetic], reading), agreement_with(slots[WordPoset::capitals], reading),
       place_in(WordPoset::top_choice, reading, slots), length_class(shortest),
       delta_class(word_ch_delta(reading, slots[WordPoset::top_choice])), quantize_logprob(reading.worst_ch_lp()),
       quantize_logprob(worst_width_lp), quantize_logprob(reading.worst_seg_lp()), bad_sublines});
}

CapitalType cap_type(std::u16string_view text) {
  if (std::ranges::any_of(text, ChrUIsDigit)) return CapitalType::with_digit;
  if (std::ranges::none_of(text, ChrUIsAlpha)) return CapitalType::no_letters;
  const auto first_small = std::ranges::find_if(text, ChrUIsLower);
  // This comes before the count of capitals, so a lone "A" is upper, not capitalised.
  if (first_small == text.end()) return CapitalType::upper;
  const auto capitals = std::ranges::count_if(text, ChrUIsUpper);
  if (capitals == 0) return CapitalType::lower;
  // The only capital must precede every small letter: "Word" is capitalised, "iPhone" and "McCoy"
  // are mixed.
  return capitals == 1 && std::ranges::find_if(text, ChrUIsUpper) < first_small ? CapitalType::capitalised
                                                                                : CapitalType::mixed;
}

RivalAlignment word_cls_ind(const WORD_CH& reading, const WordPoset& slots) {
  const WORD_CH* rival = nullptr;
  for (const WORD_CH* other : slots) {
    // Relies on the duplicate flags that reset_duplicates sets.
    if (!other || other->flag(WORD_CH_FLAGS::duplicate) || *other == reading) continue;
    if (!rival || other->class_lp > rival->class_lp) rival = other;
  }
  if (!rival) return RivalAlignment::no_rival;
  if (reading.grp_count() < rival->grp_count()) return RivalAlignment::fewer_candidates;
  if (reading.grp_count() > rival->grp_count()) return RivalAlignment::more_candidates;
  // Equal counts may still hide different cuts, so the candidates are compared one by one.
  return std::ranges::equal(reading.pairs(), rival->pairs(), {}, &GRPNCH::group, &GRPNCH::group)
             ? RivalAlignment::same_candidates
             : RivalAlignment::other_cuts;
}

}  // namespace zelk
