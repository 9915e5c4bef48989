// A candidate word: the clumps of one or more consecutive word breaks, with its readings.
#pragma once

#include <cstdint>

#include "engine/model/clump/candidate.h"
#include "engine/model/word/hypothesis.h"
#include "engine/model/word/water.h"
#include "engine/model/word/word_break.h"
#include "host/image/colour.h"

namespace zelk {

enum class WORDGRP_FLAGS {
  stored = 0,  // only carried through outline files
  done = 1,    // its reading is settled
  ambiguities_tried = 2,
  changed = 3,  // must be looked up in the dictionaries again
  fixed = 4,    // its reading came from blocking, as for a row of dots, and is not recognised again
  noise = 5,    // left out of the result
  italic = 6,
  awaited_by_lone_i = 7,  // the word before is "I" or "1", depending on this one
  numeric = 8,
  small_caps = 10,
};

struct SerifCounts {
  int serif = 0;
  int sans = 0;
  int other = 0;
};

// Owned by the `words` of its first break and listed in the ending_words() of its end break. Destroying it takes it
// out of both.
class WORDGRP : public DLIST_PTR {
 public:
  static constexpr int max_break_count = 127;

  I2BOX box;
  WORD_CH_LIST hypotheses;  // best first; see insert_word_into_poset
  WATER water;
  std::uint32_t recognition_ticks = 0;
  int dictionary_count = 0;        // readings that the dictionaries knew when last asked
  std::uint64_t read_lattice = 0;  // the lattice_print of the candidates at that time; 0 if none
  int font = 0;                    // in font_mgr; 0 for none
  WORDBRK* first_break = nullptr;
  WORDBRK* last_break = nullptr;
  WORDBRK* end_break = nullptr;  // the one AFTER the word; change it with set_end
  RGB8 colour{};
  int break_count = 1;
  Flags<WORDGRP_FLAGS> flags;

  WORDGRP() = default;
  WORDGRP(const WORDGRP&) = delete;
  WORDGRP& operator=(const WORDGRP&) = delete;
  ~WORDGRP() override { set_end(nullptr); }

  bool flag(WORDGRP_FLAGS which) const { return flags.has(which); }
  void set_flag(WORDGRP_FLAGS which, bool on = true) { flags.set(which, on); }
  void set_end(WORDBRK* end);

  CLUMP* first_clump() const { return first_break->first_clump; }
  CLUMP* end_clump() const { return last_break->end_clump; }  // the space after the word
  ClumpRun clumps() const { return {first_clump(), end_clump()}; }

  // Marks the candidates of the best hypothesis, and no others, as best_path.
  void set_best_path();

  // Of its breaks.
  int get_max_vintage() const;
  void set_max_vintage(int vintage);

  // Positive for italic, negative for upright, 0 if undecided. `recompute` measures the slants anew.
  int italic_count(bool recompute = false) const;
  SerifCounts get_serifness() const;  // of its letters and digits

  // A new 1-bit image with margins on the left and at the top.
  void render(PIXELS& out, int left_margin, int top_margin) const;
};

// Calls visit(CLUMPGRP&) for all candidates of the word.
template <class Visit>
void for_each_candidate(WORDGRP& word, Visit visit) {
  for (CLUMP& clump : word.clumps()) {
    if (clump.is_space()) continue;
    for (CLUMPGRP& group : clump.groups) visit(group);
  }
}

// The summed weights of the one-clump candidates from `from` up to `to`.
int total_word_weight(CLUMP* from, const CLUMP* to);

// The following work on all words of a list of regions.

// Makes the words that end only at definite spaces.
void make_biggest_wordgrps(const POLY_BASE_ILIST& regions);
// Makes the words that end at spaces of class `limit` or wider, and marks their first choices as optimal.
void make_default_wordgrps(CLUMP_SPACE limit, const POLY_BASE_ILIST& regions);
// An undecided word follows its neighbours.
void set_italic_flags(const POLY_BASE_ILIST& regions);
// All three, once spaces have changed.
void rebuild_words(const POLY_BASE_ILIST& regions);
void set_numeric_flags(const POLY_BASE_ILIST& regions);

}  // namespace zelk
