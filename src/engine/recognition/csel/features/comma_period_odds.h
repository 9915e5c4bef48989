// Tells a comma from a period by the likelihood of five simple measures.
#pragma once

#include <optional>

#include "engine/recognition/csel/features/features.h"

namespace zelk::csel {

// "," or "."; nothing unless the odds are better than 50 to 1.
std::optional<Ravlin> cs_comma_or_period(const cs_segment_struct& segment, const Zoning& features);

}  // namespace zelk::csel
