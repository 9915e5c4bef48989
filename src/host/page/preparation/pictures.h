// Tells the scraps that thresholding makes of a photograph from the text round it, or on it.
#pragma once

#include <vector>

#include "host/image/components.h"
#include "host/image/resample.h"
#include "host/page/preparation/edited_page.h"

namespace zelk {

struct Pictures {
  std::vector<tagRECT> areas;
  std::vector<tagRECT> lettering;  // words, which may lie within the areas
};

// The marks less those on a ground as uneven as that of a photograph, or of a desk under a sheet, if these are many.
// `shades` is as below.
std::vector<tagRECT> without_marks_of_pictures(std::vector<tagRECT> marks, const CImage& shades);

// `page` is bilevel and upright, and `ink` its components. `shades` is the picture it was cut from, with dark text on a
// lighter ground; it is empty when the page has always been bilevel.
Pictures find_pictures(const CImage& page, const Components& ink, const CImage& shades, int text_height);

// The engine's noise map for a page of the given size, onto which `to_page` maps the pictures. In its noisy cells the
// engine takes only well-formed lines for text.
CImage noise_map_of(const Pictures& pictures, const PageTransform& to_page, ImageSize size);

// Closes the gaps between the ink of the noisy cells, since a regular texture passes even for well-formed lines.
void melt_pictures(EditedPage page, const CImage& noise_map);

}  // namespace zelk
