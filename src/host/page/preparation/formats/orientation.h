// A camera stores its picture as the sensor saw it, and notes in a tag which way it was held.
#pragma once

#include "host/page/preparation/formats/picture_builder.h"

namespace zelk {

// The tag in a block of EXIF data, from its byte-order mark on; 0 when it has none.
int exif_orientation(FileBytes exif);

// The picture as a viewer shows it. TIFF and EXIF number the orientations alike, from 1 to 8; others change nothing.
CImage as_shown(CImage picture, int orientation);

}  // namespace zelk
