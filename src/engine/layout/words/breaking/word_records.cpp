#include "engine/layout/words/breaking/word_records.h"

#include "engine/layout/words/empty_lines.h"
#include "engine/model/word/word_group.h"

namespace zelk {

void prepare_for_words(POLY_REGN& region) {
  region.wordbrks.clear();
  region.clumps.clear();
  delete_empty_lines(region);
}

void make_word_records(POLY_REGN& region) {
  TEXT_LINE_IT line = region.textlines.begin();
  WORDBRK* word = region.wordbrks.emplace_back();
  for (CLUMP& clump : region.clumps) {
    for (CLUMPGRP& group : clump.groups) group.set_end(clump.next());
    if (!word->first_clump) word->first_clump = &clump;
    if (!clump.is_space()) {
      word->box |= clump.box;
      continue;
    }

    word->end_clump = &clump;
    word->space = clump.space();
    word->line = line.get();
    if (word->first_clump == line->first_clump) line->first_word = word;
    if (&clump == line->end_clump) (line++)->last_word = word;
    WORDBRK* const following = region.wordbrks.emplace_back();
    word->make_wordgrp(word, following, word->box, 1);
    word = following;
  }
}

}  // namespace zelk
