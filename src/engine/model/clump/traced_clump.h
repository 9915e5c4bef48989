// A clump made from an image instead of the page.
#pragma once

#include <memory>

#include "engine/model/clump/clump.h"

namespace zelk {

class PIXELS;

struct TracedClump {
  POLY_BASE_LIST outlines;  // The clump only points to them.
  std::unique_ptr<CLUMP> clump;
};

// All the ink of a small bilevel image as one clump, moved by `offset`. It starts as a copy of `model`, if given.
TracedClump clump_from_image(PIXELS& image, I2COORD offset, const CLUMP* model = nullptr);

}  // namespace zelk
