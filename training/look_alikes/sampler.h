// Reads a practice sheet, and says what each character that has look-alikes really is.
#pragma once

#include "training/look_alikes/practice_sheets.h"
#include "training/look_alikes/samples.h"

namespace zelk::training {

// Throws when the engine fails on the sheet.
std::vector<LookAlikeSample> samples_of(const PracticeSheet& sheet, std::uint64_t seed);

}  // namespace zelk::training
