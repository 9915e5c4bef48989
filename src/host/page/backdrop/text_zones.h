// Says where the text of a palette page is. The palette parse reads nothing that lies in no zone.
#pragma once

#include <vector>

#include "host/page/page.h"

namespace zelk {

// Replaces the page's OCR zones by its text zones in reading order: those of the user, and the blocks of lettering
// outside them and outside the tables that the page had. Answers the boxes of the letters that a page line runs
// through. A page without a bilevel image is left without zones.
std::vector<tagRECT> DecompPdf(CPage& page);

}  // namespace zelk
