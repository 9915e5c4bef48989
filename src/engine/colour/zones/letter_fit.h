// The tint of a box often ends a few pixels inside its text. A container with that border would cut the letters there.
#pragma once

#include "engine/geometry/outline/vertex_polygon.h"
#include "host/image/image.h"
#include "host/page/letter_container.h"

namespace zelk {

// Moves the sides of a colour box a little so that they cut no letter; if any moves, the outline becomes a rectangle.
// False, changing nothing, when a side finds no such place.
bool fit_region_box_to_letters(POLY_VECT& outline, const CLetterCont& letters);

// The same for a scan, whose letters are not known yet: each side moves to the nearest place where it cuts no ink of
// the bilevel image, or stays when there is none.
I2BOX move_sides_off_ink(const I2BOX& box, const CImage& ink);

// Whether a side of the box cuts ink, or passes between the letters or words of a line.
bool runs_through_text(const I2BOX& box, const CImage& ink);

}  // namespace zelk
