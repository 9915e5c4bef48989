// Tells the lettering of a page's bilevel image from its rules, frames and pictures, without reading it.
#pragma once

#include <vector>

#include "host/image/components.h"
#include "host/page/page.h"

namespace zelk {

enum class InkKind {
  letter,      // or several that touch
  small_mark,  // a stop, a dash or an accent near letters
  stroke,      // a rule, a frame or a grid
  other,
};

struct Lettering {
  Components ink;
  std::vector<InkKind> kinds;                // by the number of the component
  int text_height = 0;                       // of the body text's capitals
  std::vector<tagRECT> beyond_text_layer{};  // letters that seem to stand in words on a PDF page which knows no such

  bool is_text(int number) const { return kinds[number] == InkKind::letter || kinds[number] == InkKind::small_mark; }
};

// The letters of a PDF text layer settle what lies under them; the rest is judged by size and company. `bilevel` is
// the page's bilevel image.
Lettering find_lettering(const CPage& page, const CImage& bilevel);

}  // namespace zelk
