#include "host/image/palette.h"

#include <optional>
#include <unordered_map>

#include "host/image/leptonica.h"

namespace zelk {
namespace {

std::optional<CImage> with_exact_palette(const CImage& colours) {
  CImage indexes(colours.size(), colours.resolution(), 8);
  Palette palette{};
  std::unordered_map<int, std::uint8_t> known;
  for (int y = 0; y < colours.height(); ++y) {
    for (int x = 0; x < colours.width(); ++x) {
      const int colour = colours.GetPixel(x, y);
      const auto [entry, is_new] = known.try_emplace(colour, static_cast<std::uint8_t>(known.size()));
      if (known.size() > palette.size()) return std::nullopt;
      if (is_new) palette[entry->second] = RGB8::from_packed(colour);
      indexes.row(y)[x] = entry->second;
    }
  }
  indexes.SetPalette(palette);
  return indexes;
}

CImage with_median_cut_palette(const CImage& colours) {
  constexpr int significant_bits = 5;
  Palette palette{};
  const PixPtr pix = own(pixMedianCutQuantGeneral(to_pix(colours).get(), /*ditherflag=*/0, /*outdepth=*/8,
                                                  palette.size(), significant_bits, /*maxsub=*/0, /*checkbw=*/0));
  PixColormap* map = pixGetColormap(pix.get());
  for (int index = 0; index < pixcmapGetCount(map); ++index) {
    l_int32 red = 0, green = 0, blue = 0;
    pixcmapGetColor(map, index, &red, &green, &blue);
    palette[index] = RGB8::from_packed(red | green << 8 | blue << 16);
  }
  CImage indexes = from_pix(*pix, colours.resolution());
  indexes.SetPalette(palette);
  return indexes;
}

}  // namespace

CImage ImgTransformPalette(const CImage& source) {
  CImage colours;
  if (!colours.ConvertImageArea(source, 24)) return {};
  std::optional<CImage> exact = with_exact_palette(colours);
  CImage indexes = exact ? std::move(*exact) : with_median_cut_palette(colours);
  indexes.SetParentPage(source.GetParentPage());
  return indexes;
}

}  // namespace zelk
