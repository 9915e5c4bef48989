// Compares fonts, and merges those that are the same.
#pragma once

#include "engine/model/model_fwd.h"

namespace zelk {

// Positive when more of the language pack's classes agree in weight than differ.
int compare_font_boldness(const FONT_STAT& a, const FONT_STAT& b, bool with_drift);

}  // namespace zelk
