// Decides what the containers are that the colour parse laid around coloured areas: a picture, a frame, or only the
// double of a frame inside them.
#pragma once

#include "engine/layout/regions/tidy_page.h"

namespace zelk {

// Settles those that hold a listed region, and lists them. True when there was one.
bool cleanup_cpparse_regions(const TidyPage& page);

}  // namespace zelk
