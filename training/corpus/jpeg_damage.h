// What JPEG compression leaves of type: ringing about the strokes, and specks beside them.
#pragma once

#include "training/corpus/image.h"

namespace zelk::training {

// `quality` is that of the usual encoders, from 1 to 99.
void add_jpeg_damage(GreyImage& image, int quality);

}  // namespace zelk::training
