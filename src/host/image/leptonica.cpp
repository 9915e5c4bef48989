#include "host/image/leptonica.h"

#include <bit>
#include <cstring>
#include <new>

#include "host/base/vectorised.h"

namespace zelk {
namespace {

// Leptonica keeps the leftmost pixel in the high end of a native word; our rows are plain bytes.
ZELK_VECTORISED void reorder_words(const void* from, void* to, int words) {
  const auto* in = static_cast<const std::uint8_t*>(from);
  auto* out = static_cast<std::uint8_t*>(to);
  for (int i = 0; i < words; ++i) {
    std::uint32_t word;
    std::memcpy(&word, in + 4 * i, sizeof word);
    if constexpr (std::endian::native == std::endian::little) word = __builtin_bswap32(word);
    std::memcpy(out + 4 * i, &word, sizeof word);
  }
}

ZELK_VECTORISED void unpack_colours(const l_uint32* in, std::uint8_t* out, int count) {
  for (int x = 0; x < count; ++x, out += 3) {
    out[0] = static_cast<std::uint8_t>(in[x] >> 24);
    out[1] = static_cast<std::uint8_t>(in[x] >> 16);
    out[2] = static_cast<std::uint8_t>(in[x] >> 8);
  }
}

l_uint32* row_of(Pix& pix, int y) { return pixGetData(&pix) + std::ptrdiff_t{y} * pixGetWpl(&pix); }

}  // namespace

PixPtr own(Pix* pix) {
  if (!pix) throw std::bad_alloc();
  return PixPtr(pix);
}

void silence_leptonica() {
  [[maybe_unused]] static const bool silenced = [] {
    setMsgSeverity(L_SEVERITY_NONE);
    leptSetStderrHandler([](const char*) {});
    return true;
  }();
}

PixPtr to_pix(const CImage& image) {
  silence_leptonica();
  const int depth = image.bits_per_pixel();
  const int width = image.width();
  PixPtr pix = own(pixCreate(width, image.height(), depth == 24 ? 32 : depth));
  for (int y = 0; y < image.height(); ++y) {
    const std::uint8_t* in = image.row(y);
    l_uint32* out = row_of(*pix, y);
    if (depth == 24) {
      for (int x = 0; x < width; ++x, in += 3) out[x] = l_uint32{in[0]} << 24 | in[1] << 16 | in[2] << 8;
    } else {
      std::memcpy(out, in, (width * depth + 7) / 8);
      reorder_words(out, out, pixGetWpl(pix.get()));
    }
  }
  if (depth == 1) pixSetPadBits(pix.get(), 0);
  pixSetResolution(pix.get(), image.resolution().x, image.resolution().y);
  return pix;
}

CImage from_pix(Pix& pix, Resolution resolution) {
  const int depth = pixGetDepth(&pix);
  const int width = pixGetWidth(&pix);
  CImage image({width, pixGetHeight(&pix)}, resolution, depth == 32 ? 24 : depth);
  for (int y = 0; y < image.height(); ++y) {
    const l_uint32* in = row_of(pix, y);
    std::uint8_t* out = image.row(y);
    if (depth == 32) {
      unpack_colours(in, out, width);
    } else {
      reorder_words(in, out, image.bytes_per_line() / 4);
      fill_bits(out, width * depth, 8 * image.bytes_per_line(), false);
    }
  }
  return image;
}

PixPtr turn_pix(Pix& pix, IMG_ROTATE turn) {
  if (turn == IMG_ROTATE::none) return own(pixClone(&pix));
  return own(pixRotateOrth(&pix, static_cast<int>(turn) - static_cast<int>(IMG_ROTATE::none)));
}

}  // namespace zelk
