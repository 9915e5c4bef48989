// Finds leaders by the letters alone, for a caller that has no ruling lines to go by. The underline and leader stage
// has them, and uses none of this.
#pragma once

#include "engine/postprocess/letters/page_letters.h"
#include "engine/postprocess/underlines/horizontal_lines.h"

namespace zelk {

enum class LeaderPlace {
  between_letters,  // no space parts it from the text that follows
  apart,
  not_made,  // the run has its line to itself, as a rule typed across the page has
};

// Puts one leader in the place of the run, so that it stands at `run.first`.
LeaderPlace replace_run_by_leader(const PageLetters& letters, LetterRange run, LeaderKind kind);

// Both make a leader of each long, evenly spaced run, and of a short one that ends where several long ones do.
void find_dash_leaders(CPage& page);
void find_dot_leaders(CPage& page);

}  // namespace zelk
