// Nests the rectangles of colour boxes, which after fitting may overlap a little, into a tree of their own.
#pragma once

#include <memory>

#include "engine/geometry/region/region.h"

namespace zelk {

class CLetterCont;

enum class ZoneInsertion { placed, outside, rejected };

// Puts the zone into the innermost rectangle from `container` down that holds it, trimming it or its neighbours as
// needed. With the `letters` of a PDF page, which may be null, its sides must cut none of them. The zone is taken
// over only when it is placed.
ZoneInsertion insert_color_zone(POLY_REGN& container, std::unique_ptr<POLY_REGN>& zone, const CLetterCont* letters);

}  // namespace zelk
