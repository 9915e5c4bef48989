// Tells a slash from an italic I, l or 1 by the slant of the font.
#pragma once

#include <array>

#include "engine/model/choice/choice.h"

namespace zelk {

// A classifier's first "/" and its first "1", "I" or "l"; either may be null.
struct SlashOrOne {
  CLASS_CH* slash = nullptr;
  CLASS_CH* one = nullptr;
};

// Indexed by classifier, CSEL to SYSTEM.
using SlashOneChoices = std::array<SlashOrOne, static_cast<int>(CLASSIFIER_NAME::SYSTEM) + 1>;

SlashOneChoices find_slash_one_choices(CLASS_CH_LIST& list);

// Makes one classifier read a slash and drops its other upright readings. Does nothing if it has none.
void convert_one_to_slash(SlashOrOne choices, CLUMPGRP& group, CLASS_CH_LIST& list);

// How far the top quarter of a stroke keeps off the left side of its box, and the bottom quarter off the right side.
struct FreeCorners {
  int top_left = 0;
  int bottom_right = 0;
};
FreeCorners free_corners(const CLUMP& clump);

// Edits `list`, the answers for `group`: a leaning stroke in an upright font is a slash, and one that leans like its
// italic font is not. With `mark_only` a slash is only noted on the candidate, as certain_slash.
void resolve_italic_slash(int font, CLUMP& clump, CLUMPGRP& group, CLASS_CH_LIST& list, bool mark_only);

}  // namespace zelk
