// Lays out a page anew from the letters that were read on it.
#pragma once

#include "host/services/errors.h"

namespace zelk {

class CPage;

// Replaces the page's zones by one for each block of text, and orders and marks the letters by them. Spaces and letters
// without width are left out. A page of only a few letters stays as it is.
RECERR segment_text_from_letters(CPage& page);

}  // namespace zelk
