// An image as the content of a PNG file.
#pragma once

#include <string>

#include "host/image/image.h"

namespace zelk {

// The image is not empty and has no palette.
std::string png_bytes(const CImage& image);

}  // namespace zelk
