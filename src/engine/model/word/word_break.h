// A node of a region's word lattice: one run of ink clumps between two spaces. The words are the edges.
#pragma once

#include "engine/model/clump/clump.h"

namespace zelk {

// A region's breaks follow its clumps in order, and end with one that has no clumps.
class WORDBRK : public DLIST_PTR {
 public:
  WORDGRP_LIST words;  // those that start here; the first is this run alone
  I2BOX box;
  CLUMP* first_clump = nullptr;
  CLUMP* end_clump = nullptr;                 // the space after the run
  CLUMP_SPACE space = CLUMP_SPACE::probable;  // of end_clump
  int clump_count = 0;
  int vintage = 0;  // the pass that last remade the run's candidates
  TEXT_LINE* line = nullptr;
  int font = 0;  // in font_mgr; 0 or less for none

  // Scratch of the search for the best path of words: the best that arrives here.
  double path_score = 0;
  WORDGRP* best_ending = nullptr;

  WORDBRK() = default;
  WORDBRK(const WORDBRK&) = delete;
  WORDBRK& operator=(const WORDBRK&) = delete;
  ~WORDBRK() override;  // words that end here lose their end

  WORDBRK* next() const { return next_in_list(const_cast<WORDBRK*>(this)); }
  WORDBRK* previous() const { return previous_in_list(const_cast<WORDBRK*>(this)); }
  ClumpRun clumps() const { return {first_clump, end_clump}; }

  // The words that stop just before this break. WORDGRP::set_end keeps the list.
  const WORDGRP_ILIST& ending_words() const { return ending_words_; }

  // The word from here to the first space of class `limit` or wider; made if it does not exist yet.
  WORDGRP* make_wordgrp(CLUMP_SPACE limit);
  // A new word. One of a single break goes to the front of `words`, a longer one to the back.
  WORDGRP* make_wordgrp(WORDBRK* last, WORDBRK* end, const I2BOX& word_box, int break_count);

  // Recounts the clumps of the run and of its candidates, and the breaks of the words that start here.
  void correct_clump_counts();
  bool assert_integrity();  // recounts the run and checks its candidates

  // Deletes the break with its clumps and words; the words before it then end at the next break.
  void destroy(POLY_REGN& region);

 private:
  friend class WORDGRP;

  WORDGRP_ILIST ending_words_;
};

}  // namespace zelk
