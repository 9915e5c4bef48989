#include "engine/colour/colour_debug.h"

#include <atomic>
#include <string>

#include "host/services/files.h"
#include "host/services/log.h"

namespace zelk {
namespace {

// For debugging: pictures, files and log entries.
BOOL_THRESHOLD cpparse_savepalettaimage{"cpparse_savepalettaimage", false};
BOOL_THRESHOLD cpparse_displaypalettaimage{"cpparse_displaypalettaimage", false};

}  // namespace

bool save_pixels_image(const CImage& image, const Palette* palette, std::string_view name) {
  CImage shown = image;
  if (palette && shown.bits_per_pixel() == 8) shown.SetPalette(*palette);
  return shown.Save(debug_path(name));
}

void display_pixels_image(const CImage& image, const Palette* palette, std::string_view title) {
  static std::atomic<int> pictures_shown;
  save_pixels_image(image, palette, formatted("colour-%04d-", ++pictures_shown).append(title).append(".png"));
}

bool save_byte_map_image(const CImage& map, std::string_view name, const Palette* palette) {
  CImage inverted = map;
  inverted.InvertRect();
  return save_pixels_image(inverted, palette, name);
}

void show_palette_stage(const CImage& indexes, const Palette& palette, std::string_view stage) {
  if (cpparse_savepalettaimage) save_pixels_image(indexes, &palette, std::string(stage) + ".png");
  if (cpparse_displaypalettaimage) display_pixels_image(indexes, &palette, stage);
}

}  // namespace zelk
