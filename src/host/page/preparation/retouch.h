// Small repairs to the ink of worn print and dusty scans.
#pragma once

#include "host/image/image.h"

namespace zelk {

// Wipes dust off a bilevel page whose set pixels are ink, and joins the halves of letters that a broken hairline has
// left one above the other, such as the bowl and the loop of a "g".
void retouch(CImage& page, double text_height);

}  // namespace zelk
