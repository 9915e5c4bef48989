// Mends the ink of worn print.
#pragma once

#include "host/image/image.h"

namespace zelk {

// Joins the halves of letters that a broken hairline has left one above the other, such as the bowl and the loop of a
// "g". The page is bilevel, and its set pixels are ink.
void bridge_broken_hairlines(CImage& page, double text_height);

}  // namespace zelk
