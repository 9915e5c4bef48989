// Hatched and dotted grounds whose strokes are paler than the letters on them.
#pragma once

#include <cstddef>

#include "host/page/preparation/edited_page.h"

namespace zelk {

// The levels that part a grey page into letters, strokes and paper.
struct StrokeLevels {
  int darkest = 0;
  int palest = 0;
};

// A row of a table has room for a few level lines only. Among letters, so few would be found everywhere.
inline constexpr std::ptrdiff_t fewest_pale_strokes = 4;

// The ink of a picture, or of a sample of its rows, that is pale enough to belong to such a ground.
CImage pale_strokes(const CImage& grey, const StrokeLevels& levels);

// Wipes the strokes and leaves the letters, be they bold or fine. A ground without letters is left alone.
void wipe_pale_hatching(EditedPage page, const StrokeLevels& levels, int white, int text_height);

}  // namespace zelk
