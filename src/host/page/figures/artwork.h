// The ink of a page that is too large, or too much like a pattern, to be letters.
#pragma once

#include <vector>

#include "host/image/components.h"

namespace zelk {

// A prepared page, in one frame.
struct PageImages {
  const CImage& bilevel;
  const CImage* shaded = nullptr;     // grey or colour
  const CImage* noise_map = nullptr;  // as CPage::GetNoiseMap has it
};

struct ArtPiece {
  enum class Kind {
    photograph,  // a dark mass, an area of varied shades, or a coarse texture such as a weave
    drawing,     // thin lines, a fair share of which bend or slant
    rule,        // or a frame; it belongs to a figure only by lying close to it
    bold_shape   // may be a large letter
  };

  tagRECT box;
  Kind kind = Kind::rule;
  std::int64_t ink = 0;
  std::int64_t bent_ink = 0;  // in no long upright or level stroke
  std::int64_t line_length = 0;

  bool starts_figure() const { return kind == Kind::photograph || kind == Kind::drawing; }
};

struct Artwork {
  std::vector<ArtPiece> pieces;
  CImage ink;  // bilevel, of the pieces
};

// `ink` are the components of the bilevel image.
Artwork find_artwork(const PageImages& page, const Components& ink, int text_height);

}  // namespace zelk
