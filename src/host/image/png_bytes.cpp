// Encodes through Leptonica.
#include "host/image/png_bytes.h"

#include <memory>
#include <new>

#include "host/image/leptonica.h"

namespace zelk {

std::string png_bytes(const CImage& image) {
  // Harder compression takes longer than reading the page.
  constexpr int quick_compression = 2;
  const PixPtr pix = to_pix(image);
  pixSetZlibCompression(pix.get(), quick_compression);
  l_uint8* data = nullptr;
  std::size_t size = 0;
  const bool failed = pixWriteMemPng(&data, &size, pix.get(), 0) != 0;
  const std::unique_ptr<l_uint8, void (*)(void*)> owner(data, lept_free);
  if (failed) throw std::bad_alloc();
  return {data, data + size};
}

}  // namespace zelk
