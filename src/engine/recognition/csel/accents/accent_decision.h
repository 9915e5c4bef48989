// Tells the accents apart by the shape of the mark.
#pragma once

#include "engine/recognition/csel/accents/accent_zone.h"

namespace zelk::csel {

// One of the candidates, or none. Where they leave no choice it is not measured, and they come back as they are.
Accents cs_detect_accent(const segment_struct& segment, Accents candidates, MarkPlace place);

}  // namespace zelk::csel
