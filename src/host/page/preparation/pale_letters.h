// Letters that a worn ribbon printed paler than their neighbours.
#pragma once

#include "host/image/image.h"

namespace zelk {

// Makes the strokes of such a letter as dark as the others of the page, if that joins what `threshold` would break into
// pieces: else "1500" loses its zeros. `flattened` has text of the usual height.
void darken_pale_letters(CImage& flattened, int threshold);

}  // namespace zelk
