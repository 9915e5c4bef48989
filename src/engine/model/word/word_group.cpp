// The operations over the clumps of one word, and the building and marking of the words of whole regions.

#include "engine/model/word/word_group.h"

#include <algorithm>

#include "engine/geometry/outline/chain_outline.h"
#include "engine/geometry/region/region.h"
#include "host/image/pixels.h"
#include "host/language/character_classes.h"
#include "host/language/currency_signs.h"

namespace zelk {
namespace {

// The choice with that character, or failing that the last one.
CLASS_CH* reading_as(CLUMPGRP& group, char16_t ch) {
  // The fallback to the last choice gives a space clump a reading even if the wanted character is
  // not among its choices.
  const auto found = std::ranges::find(group.choices, ch, [](const CLASS_CH& choice) { return choice.get_ch(); });
  return found ? found.get() : group.choices.back();
}

// A space clump is read as `space_reading`.
void mark_first_reading(CLUMP& clump, char16_t space_reading) {
  // Both the candidate and its choice get the mark; a clump without candidates gets neither.
  CLUMPGRP* group = clump.groups.front();
  if (!group) return;
  group->set_flag(CLUMPGRP_FLAGS::optimal);
  CLASS_CH* choice = clump.is_space() ? reading_as(*group, space_reading) : group->choices.front();
  if (choice) choice->set_flag(CLASS_CH_FLAGS::optimal);
}

// Covers each region with the words that end at spaces of class `limit` or wider.
template <class Visit>
void for_each_word_ending_at(CLUMP_SPACE limit, const POLY_BASE_ILIST& regions, Visit visit) {
  for (POLY_REGN& region : only<POLY_REGN>(regions)) {
    // Each step goes on from the end of the word just visited, so the words neither overlap nor
    // leave a gap. The closing break, which has no clumps, ends the walk. `visit` must leave the
    // word's end_break intact.
    for (WORDBRK* run = region.wordbrks.front(); run && run->first_clump;) {
      WORDGRP* word = run->make_wordgrp(limit);
      visit(*word);
      run = word->end_break;
    }
  }
}

// Characters that look like both digits and letters, and those that both numbers and words contain, do not vote.
bool is_numeric(const WORDGRP& word) {
  int digits = 0;
  int others = 0;
  for (const CLUMP& clump : word.clumps()) {
    // The first candidate of each clump votes, whether or not it belongs to the best path.
    const CLASS_CH* choice = clump.groups.empty() ? nullptr : clump.groups.front()->top_nonrej();
    const char16_t ch = choice ? choice->get_ch() : null_char;
    if (is_currency_sign(ch) || is_one_of(ch, u"23456789º")) {
      ++digits;
    } else if (!is_one_of(ch, u"1Il0Oo.,:;-/+")) {
      ++others;
    }
  }
  // One digit outweighs one other character but not two: "A4" gives 2 > 1 and is numeric, "AB4"
  // gives 2 > 2 and is not. "10" has no votes at all and is not numeric either.
  return 2 * digits > others;
}

}  // namespace

// Keeps end_break and the break's ending_words_ in agreement. Assigning end_break directly would
// leave the word in the old list, and the new break could not find it when it is destroyed.
void WORDGRP::set_end(WORDBRK* end) {
  if (end_break) end_break->ending_words_.erase(this);
  end_break = end;
  if (end) end->ending_words_.push_back(this);
}

void WORDGRP::set_best_path() {
  // The marks of an earlier path are cleared on all candidates first, as that path may have used
  // others. Without a hypothesis the word is left unmarked.
  for (CLUMP& clump : clumps()) {
    for (CLUMPGRP& group : clump.groups) group.set_flag(CLUMPGRP_FLAGS::best_path, false);
  }
  if (hypotheses.empty()) return;
  for (const GRPNCH& pair : hypotheses.front()->pairs()) pair.group->set_flag(CLUMPGRP_FLAGS::best_path);
}

// Runs of vintage 3 and 5 give 5. With a null end_break the walk goes on to the end of the list.
int WORDGRP::get_max_vintage() const {
  int latest = 0;
  for (const WORDBRK* run = first_break; run && run != end_break; run = run->next())
    latest = std::max(latest, run->vintage);
  return latest;
}

// The vintage is stored in the breaks, so other words that cover the same runs see the change too.
void WORDGRP::set_max_vintage(int vintage) {
  for (WORDBRK* run = first_break; run && run != end_break; run = run->next()) run->vintage = vintage;
}

SerifCounts WORDGRP::get_serifness() const {
  SerifCounts counts;
  for (const CLUMP& clump : clumps()) {
    const CLUMPGRP* group = clump.single_group();
    // Spaces, punctuation and clumps without a single candidate say nothing about the typeface and
    // are not counted.
    if (clump.is_space() || !group || !ChrUIsAlNum(group->first_char())) continue;
    if (group->flag(CLUMPGRP_FLAGS::serif)) {
      ++counts.serif;
    } else if (group->flag(CLUMPGRP_FLAGS::sans_serif)) {
      ++counts.sans;
    } else {
      ++counts.other;
    }
  }
  return counts;
}

void WORDGRP::render(PIXELS& out, int left_margin, int top_margin) const {
  out.allocate(box.width() + left_margin, box.height() + top_margin, 1);
  for (const CLUMP& clump : clumps()) {
    for (const POLY_STEP& outline : only<POLY_STEP>(clump.outlines)) {
      // Moves page coordinates to the word's own corner plus the margin: an outline at left 120 in
      // a word at left 100 with a margin of 4 is drawn at 24. The right and bottom edges get no
      // margin.
      outline.render(outline.box.left - box.left + left_margin, outline.box.top - box.top + top_margin, out);
    }
  }
}

int total_word_weight(CLUMP* from, const CLUMP* to) {
  int total = 0;
  // Follows one segmentation by jumping from each candidate to the clump where it ends. `to` is
  // compared at those clumps alone, so it must lie on that path. A clump without candidates ends
  // the sum early.
  for (const CLUMP* clump = from; clump && clump != to && !clump->groups.empty();) {
    const CLUMPGRP* group = clump->single_group();
    if (!group) group = clump->groups.front();
    total += group->weight;
    clump = group->end;
  }
  return total;
}

void make_biggest_wordgrps(const POLY_BASE_ILIST& regions) {
  // The visitor does nothing, because make_wordgrp has already added the word to its break.
  for_each_word_ending_at(CLUMP_SPACE::definite, regions, [](WORDGRP&) {});
}

void make_default_wordgrps(CLUMP_SPACE limit, const POLY_BASE_ILIST& regions) {
  if (limit == CLUMP_SPACE::possible) limit = CLUMP_SPACE::none;  // every break ends a word
  for_each_word_ending_at(limit, regions, [](WORDGRP& word) {
    // A space inside the word is narrower than `limit` and is therefore read as no space; the one
    // that ends the word is read as a blank.
    for (CLUMP& clump : word.clumps()) mark_first_reading(clump, no_space_char);
    if (word.end_clump() && word.end_clump()->is_space()) mark_first_reading(*word.end_clump(), u' ');
  });
}

void rebuild_words(const POLY_BASE_ILIST& regions) {
  // The two sets share the same breaks. Where a default word has the extent of a biggest one,
  // make_wordgrp finds it and makes no second.
  make_biggest_wordgrps(regions);
  make_default_wordgrps(CLUMP_SPACE::probable, regions);
  set_italic_flags(regions);
}

void set_numeric_flags(const POLY_BASE_ILIST& regions) {
  for (POLY_REGN& region : only<POLY_REGN>(regions)) {
    for (WORDBRK& run : region.wordbrks) {
      // Covers overlapping words as well, and clears the flag where the vote now fails, so it can
      // be run again after choices change.
      for (WORDGRP& word : run.words) word.set_flag(WORDGRP_FLAGS::numeric, is_numeric(word));
    }
  }
}

}  // namespace zelk
