// Tells a page that is light on dark as a whole: a negative, a dark screen, or a word cut from one.
#pragma once

#include "host/image/image.h"

namespace zelk {

// `image` is bilevel or grey. A small white sheet on a dark desk is no such page.
bool is_light_on_dark(const CImage& image);

}  // namespace zelk
