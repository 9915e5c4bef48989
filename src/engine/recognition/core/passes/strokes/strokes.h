// Tells an I, an l and a 1 from each other where no dictionary does: in codes, numbers and lone letters.
#pragma once

#include "engine/recognition/core/core_page.h"

namespace zelk {

// Goes by, in this order:
// - the page's typewriter. Many have no key for the 1, and some none for the 0: their typists wrote "l942" and "lOO".
// - a classifier that hardly doubts what it sees, if that has its place there.
// - the page's own print. In many faces the three differ by no more than a flag or a foot, and the classifiers, which
//   know hundreds of faces, take "ls -l" for "1s -1". But the page has others of the same font in words and numbers
//   that leave no doubt.
void settle_strokes(const CorePage& page);

}  // namespace zelk
