// The widths that the file gives place each letter. A narrower face leaves gaps that are read as spaces, "munic ipa l",
// and in a wider one the letters run together, so that "125993" would be read as "175993".

#include "pdf/missing_fonts.h"

#include <GfxFont.h>
#include <GlobalParams.h>
#include <fontconfig/fontconfig.h>

#include <map>
#include <memory>
#include <string>
#include <string_view>

namespace zelk::pdf {
namespace {

struct StandIn {
  std::string_view font;
  const char* family;
};

// For most others Poppler or the system's settings know good ones. They draw Arial Narrow as wide as Arial, and Comic
// Sans in a script.
constexpr StandIn stand_ins[] = {
    {"ArialNarrow", "Nimbus Sans Narrow"},
    {"CenturyGothic", "URW Gothic"},
    {"ComicSans", "DejaVu Sans"},
};

using Pattern = std::unique_ptr<FcPattern, decltype(&FcPatternDestroy)>;

std::string text_of(const Pattern& face, const char* property) {
  FcChar8* text = nullptr;
  const bool is_known = face && FcPatternGetString(face.get(), property, 0, &text) == FcResultMatch;
  return is_known ? reinterpret_cast<const char*>(text) : "";
}

// Empty where the family is not installed: the system then offers any other, and Poppler's own choice is better.
std::string find_face(const char* family, bool is_bold, bool is_italic) {
  const Pattern wanted(FcPatternBuild(nullptr, FC_FAMILY, FcTypeString, family, FC_WEIGHT, FcTypeInteger,
                                      is_bold ? FC_WEIGHT_BOLD : FC_WEIGHT_REGULAR, FC_SLANT, FcTypeInteger,
                                      is_italic ? FC_SLANT_ITALIC : FC_SLANT_ROMAN, nullptr),
                       FcPatternDestroy);
  FcDefaultSubstitute(wanted.get());
  FcResult result;
  const Pattern face(FcFontMatch(nullptr, wanted.get(), &result), FcPatternDestroy);
  return text_of(face, FC_FAMILY) == family ? text_of(face, FC_FILE) : "";
}

std::string find_stand_in(std::string_view font) {
  const auto has = [&](std::string_view part) { return font.find(part) != font.npos; };
  for (const auto& [missing, family] : stand_ins) {
    if (font.starts_with(missing)) return find_face(family, has("Bold"), has("Italic"));
  }
  return "";
}

}  // namespace

void name_stand_in(const GfxFont& font) {
  Ref embedded;
  if (!font.getName() || font.getEmbeddedFontID(&embedded)) return;
  static std::map<std::string, std::string> known;  // a page may change its font thousands of times
  const auto [entry, is_new] = known.try_emplace(*font.getName());
  if (is_new) entry->second = find_stand_in(entry->first);
  if (entry->second.empty()) return;
  const GooString name(entry->first);
  const GooString file(entry->second);
  globalParams->addFontFile(&name, &file);
}

}  // namespace zelk::pdf
