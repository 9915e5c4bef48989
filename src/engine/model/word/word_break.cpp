// Makes the words that start at a break, recounts what lies between breaks, and removes a break from the lattice.

#include "engine/model/word/word_break.h"

#include <algorithm>
#include <vector>

#include "engine/geometry/region/region.h"
#include "engine/model/word/word_group.h"

namespace zelk {
namespace {

// The first word of a run is the run alone, so its end is the break that follows.
WORDBRK* break_after(const WORDBRK& run) { return run.words.empty() ? run.next() : run.words.front()->end_break; }

// Both ends count: a run that is itself `last` gives 1, two neighbours give 2.
int breaks_up_to(const WORDBRK* run, const WORDBRK* last) {
  int count = 1;
  for (; run && run != last; run = run->next()) ++count;
  return count;
}

void remove_from_lines(POLY_REGN& region, const WORDBRK& run) {
  for (TEXT_LINE& line : region.textlines) {
    // Taken before either end changes; once first_word is null, the comparison would no longer
    // show a line of one word.
    const bool only_word = line.first_word == line.last_word;
    if (line.first_word == &run) line.first_word = only_word ? nullptr : run.next();
    if (line.last_word == &run) line.last_word = only_word ? nullptr : run.previous();
  }
}

}  // namespace

// Each set_end also erases the word from ending_words_, so no word keeps a pointer to the dead
// break.
WORDBRK::~WORDBRK() {
  for (WORDGRP* word : ending_words_.pointers()) word->set_end(nullptr);
}

WORDGRP* WORDBRK::make_wordgrp(CLUMP_SPACE limit) {
  I2BOX word_box = box;
  WORDBRK* last = this;
  int break_count = 1;
  // The closing break has no end clump, which stops the walk before it could join the word. With a
  // space narrower than `limit` after the first run and one of class `limit` after the second, the
  // word covers two runs.
  while (break_after(*last)->end_clump && last->end_clump->space() < limit) {
    last = break_after(*last);
    word_box |= last->box;
    ++break_count;
  }
  // The word of a single run must exist already; it is not made here.
  if (last == this) return words.front();
  // A word with the same extent is reused, so repeated calls add no duplicates.
  for (WORDGRP& word : words) {
    if (word.first_break == this && word.last_break == last) return &word;
  }
  return make_wordgrp(last, break_after(*last), word_box, break_count);
}

WORDGRP* WORDBRK::make_wordgrp(WORDBRK* last, WORDBRK* end, const I2BOX& word_box, int break_count) {
  auto word = std::make_unique<WORDGRP>();
  word->box = word_box;
  word->first_break = this;
  word->last_break = last;
  word->set_end(end);
  word->break_count = std::min(break_count, WORDGRP::max_break_count);
  // break_after and the single-run case above rely on words.front() being the run alone.
  return break_count < 2 ? words.push_front(std::move(word)) : words.push_back(std::move(word));
}

void WORDBRK::correct_clump_counts() {
  clump_count = clumps().count();
  for (CLUMP& clump : clumps()) {
    for (CLUMPGRP& group : clump.groups) {
      if (group.end) group.clump_count = group.clumps().count();
    }
  }
  for (WORDGRP& word : words)
    word.break_count = std::min(breaks_up_to(this, word.last_break), WORDGRP::max_break_count);
}

bool WORDBRK::assert_integrity() {
  if (!first_clump) return true;
  clump_count = clumps().count();
  return zelk::assert_integrity(first_clump, end_clump);
}

void WORDBRK::destroy(POLY_REGN& region) {
  if (first_clump != end_clump) {
    // The last clump to go comes back here with the break emptied.
    CLUMP* clump = first_clump;
    // The count is taken once, before the first clump goes. After the loop this break no longer
    // exists, so nothing of it may be touched.
    for (int left = clumps().count(); left > 0; --left) clump = clump->destroy(region, 0);
    return;
  }
  WORDBRK* const following = next();
  if (following) {
    // These words have this run as their last and go with it. This must come before the next loop,
    // which moves the words ending here into the same list; they would be deleted too.
    for (WORDGRP* word : following->ending_words_.pointers()) take_from_list(word);
  }
  for (WORDGRP* word : ending_words_.pointers()) word->set_end(following);
  // Needs the neighbours, so it runs while the break is still linked.
  remove_from_lines(region, *this);
  take_from_list(this);
}

}  // namespace zelk
