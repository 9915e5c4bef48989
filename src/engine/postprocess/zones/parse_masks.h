// Blanks the parts of a page that its zones keep out of the parse.
#pragma once

#include "engine/run/parse_flags.h"
#include "host/page/page.h"

namespace zelk {

struct ParseMask {
  CImage image;  // set where lines are to be searched; empty for everywhere
  bool skip_lines = false;
  bool nothing_to_parse = false;
};

// In `image_copy` 1 is ink.
ParseMask make_pageparse_images(CImage& image_copy, CPage& page, PageDescriptor descriptor, ParseFlags flags);

}  // namespace zelk
