// Inserts and removes spaces, and measures gaps.
//
// The edits keep the region's word lattice whole, mark the words that must be read again as changed, and clear the
// path entries of the words that they delete. Candidates that they take out go to `parked`, since readings still point
// to them; the caller ends with delete_parked_groups.
#pragma once

#include "engine/model/clump/clump_flags.h"
#include "engine/model/model_fwd.h"

namespace zelk {

class POLY_REGN;

// A character of a chosen word.
struct PlacedChar {
  CLASS_CH* choice = nullptr;
  CLUMPGRP* group = nullptr;
  WORDGRP* word = nullptr;

  explicit operator bool() const { return group != nullptr; }
};

// Splits the word between two of its candidates and returns the space. If a clump lies there already, that is returned.
CLUMP* insert_new_space(CLUMP_SPACE space, WORDGRP& word, CLUMPGRP& left, CLUMPGRP& right, POLY_REGN& region,
                        CLUMPGRP_LIST& parked);
// Inserts a definite space, or makes the one that is there definite.
void make_full_space(WORDGRP& word, CLUMPGRP& left, CLUMPGRP& right, POLY_REGN& region, CLUMPGRP_LIST& parked);
// For a class less than definite.
void thin_existing_space(CLUMP_SPACE space, CLUMP& space_clump);
// Removes the space after `keep` and joins the next break, `remove`, to it. `word` survives and other words may not.
void remove_word_break(WORDBRK& keep, WORDBRK& remove, WORDGRP& word, POLY_REGN& region, CLUMPGRP_LIST& parked);
void delete_parked_groups(CLUMPGRP_LIST& parked);
// A null `new_word` clears the entries.
void replace_path_word(POLY_REGN& region, const WORDGRP* old_word, WORDGRP* new_word);

// Along the slant when both fonts are italic, else between the boxes.
int italic_or_normal_gap(const CLUMPGRP& left, int left_font, const CLUMPGRP& right, int right_font);
// The gap as it would be if overhanging letters had their usual width.
float width_based_gap(float gap, const PlacedChar& left, const PlacedChar& right);
// Between the boxes; 0 if they overlap.
int width_fp_gap(const CLUMPGRP& left, const CLUMPGRP& right);

}  // namespace zelk
