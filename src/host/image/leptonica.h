// The bridge between our images and Leptonica's. Only the host's own sources include this.
#pragma once

#include <leptonica/allheaders.h>

#include <memory>

#include "host/image/image.h"

namespace zelk {

struct PixDeleter {
  void operator()(Pix* pix) const { pixDestroy(&pix); }
};
using PixPtr = std::unique_ptr<Pix, PixDeleter>;

// Takes over the result of an operation that fails only for want of memory; throws std::bad_alloc on null.
PixPtr own(Pix* pix);

// Keeps Leptonica's messages off standard error; failures are reported by our callers.
void silence_leptonica();

// The values of a non-empty image at 1, 8 or 32 bits; a palette is left behind.
PixPtr to_pix(const CImage& image);
// `pix` has 1, 8 or 32 bits and no colour map.
CImage from_pix(Pix& pix, Resolution resolution = {});

PixPtr turn_pix(Pix& pix, IMG_ROTATE turn);

}  // namespace zelk
