// Gives a word other candidates by chopping and joining along its best reading, which must exist. The word must be
// read again to profit from them. Both repairs answer the number of chops and joins made.
#pragma once

#include "engine/recognition/core/core_page.h"

namespace zelk {

// A candidate no wider than this is not chopped.
float split_width_limit(const POLY_REGN& region);

// Works on the marked candidates; see group_grading.h.
int repair_word_segmentation(WORDGRP& word, const WordContext& context);

// Takes the stems of neighbouring letters apart and together in every way. Where print has lost its hairlines, as thin
// faces do when they are scanned, nothing else shows which belong together: "found" would be read as "fotmd".
int regroup_stems(WORDGRP& word, const WordContext& context);

// The best cut may run through a letter: where the arms of two X's or of "ky" touch, the strokes cross in a narrower
// place. So the pieces are cut along their other seams as well, and taken together in every way.
int recut_pieces(WORDGRP& word, const WordContext& context);

// Joins neighbours that may be the pieces of one letter, whatever their scores.
int join_suspect_pairs(WORDGRP& word, const WordContext& context);

}  // namespace zelk
