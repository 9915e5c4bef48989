// Frees text from the lines of squared and ruled paper.
#pragma once

#include "host/image/components.h"

namespace zelk {

// Wipes thin level and upright lines off a page where they run through many letters, as they do on graph paper. The
// rules of a table stay, which letters at most touch. The page is bilevel, or grey with white paper, and `ink` are the
// components of its ink. False when nothing was wiped.
bool wipe_paper_ruling(CImage& page, const Components& ink, int text_height);

}  // namespace zelk
