// The widths that the file gives place each letter. A narrower face leaves gaps that are read as spaces, "munic ipa l",
// and in a wider one the letters run together, so that "125993" was read as "175993".

#include "pdf/missing_fonts.h"

#include <GfxFont.h>
#include <GlobalParams.h>

#include <array>
#include <string>
#include <string_view>

namespace zelk::pdf {
namespace {

struct StandIn {
  std::string_view font;
  std::string family;
  std::array<std::string, 4> styles;  // upright, bold, italic, and both
};

// For most others Poppler or the system's settings know good ones. They draw Arial Narrow as wide as Arial, and Comic
// Sans in a script.
const StandIn stand_ins[] = {
    {"ArialNarrow", "Nimbus Sans Narrow", {"Regular", "Bold", "Oblique", "Bold Oblique"}},
    {"CenturyGothic", "URW Gothic", {"Book", "Demi", "Book Oblique", "Demi Oblique"}},
    {"ComicSans", "DejaVu Sans", {"Book", "Bold", "Oblique", "Bold Oblique"}},
};

// Where the family is not installed, the system offers any other, and Poppler's own choice is better than that.
bool is_file_of(std::string family, std::string_view file) {
  std::erase(family, ' ');
  return file.find(family) != std::string_view::npos;
}

}  // namespace

void name_stand_in(const GfxFont& font) {
  Ref embedded;
  if (!font.getName() || font.getEmbeddedFontID(&embedded)) return;
  const GooString name(*font.getName());
  const auto has = [&](const char* part) { return name.toStr().find(part) != std::string::npos; };
  for (const auto& [missing, family, styles] : stand_ins) {
    if (!name.toStr().starts_with(missing)) continue;
    const std::string& style = styles[has("Bold") + 2 * has("Italic")];
    const GooString file(globalParams->findSystemFontFileForFamilyAndStyle(family, style).filepath);
    if (is_file_of(family, file.toStr())) globalParams->addFontFile(&name, &file);
  }
}

}  // namespace zelk::pdf
