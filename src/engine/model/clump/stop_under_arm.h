// Full stops and commas that stand under the arm of the letter before them, as in "r.", "y," and an italic "f.",
// apostrophes over the foot of an "L", and opening quotes over the left side of a letter.
#pragma once

#include "engine/model/model_fwd.h"

namespace zelk {

class POLY_STEP;
struct Sublines;

// A full stop is, and needs no arm above it. The foot that broke off an "L" is flat or ragged.
bool is_compact(const POLY_STEP& mark);

// As small as a comma, and low enough to rest on the baseline or hang from it. False while the sublines are unknown.
bool has_size_and_place_of_stop(const POLY_STEP& mark, const Sublines& lines);

// A mark of the shape of a full stop may also stand beside the arm. It may be an outline of the letter's own clump, or
// lie in the next one. False while the letter's sublines are unknown.
bool stands_under_arm(const POLY_STEP& mark, const CLUMP& letter);

// Whether the mark is the lower one of two, and the upper one stands above the small letters.
bool stands_under_accent(const POLY_STEP& mark, const CLUMP& marks);

// Whether the mark is the left one of two dots over a letter that hangs below the line.
bool is_first_dot_over_tail(const POLY_STEP& mark, const CLUMP& letter);

// Whether the mark may be an apostrophe over the foot of an "L". It too may lie in either clump.
bool stands_over_foot(const POLY_STEP& mark, const CLUMP& letter);

// Whether the mark may be an opening quote over the left foot or shoulder of the letter.
bool stands_over_shoulder(const POLY_STEP& mark, const CLUMP& letter);

// Whether the letter reads as another one, or better, with the mark than alone. A broken "L" does, but not "y,".
bool needs_mark(const CLUMPGRP& letter, const CLUMPGRP& with_mark);

// The same of a stop under its arm, unless both are surer apart than the other letter.
bool needs_stop(const CLUMPGRP& letter, const CLUMPGRP& stop, const CLUMPGRP& with_stop);

}  // namespace zelk
