// Erases the lines that the host found from an image of the page.
#pragma once

#include "host/page/page.h"

namespace zelk {

void remove_searched_lines_from_image(CPage& page, const CImage& searched, CImage& to_clean);

}  // namespace zelk
