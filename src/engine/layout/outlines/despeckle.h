// Cleans the speckled parts of a bilevel image and leaves the lone dots elsewhere alone. For callers of the library.
#pragma once

namespace zelk {

class PIXELS;

// Removes the black and white specks of one or two pixels from each square of 32 x 32 pixels that has more than nine.
// An image of another depth stays as it is.
void despeckle_filter(PIXELS& image);

}  // namespace zelk
