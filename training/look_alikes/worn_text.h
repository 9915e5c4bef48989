// Practice text as the engine reads it from a page: broken into lines, and with mistakes.
#pragma once

#include <string>

#include "training/look_alikes/practice_text.h"

namespace zelk::training {

// Some passages below each other. None of the mistakes puts one look-alike in the place of another.
std::u16string worn_page(const PracticeText& source, TextShare share, Random& random);

}  // namespace zelk::training
