// Writes the debug files of the Latin areas.

#include "engine/postprocess/latin_areas/latin_areas_debug.h"

#include <string>

#include "host/base/threshold.h"
#include "host/services/files.h"

namespace zelk::latin_areas {
namespace {

ARRAY_THRESHOLD dump_prefix{"_LatinAsianMergeLCS"};  // writes a debug file

std::string dump_path(const CPage& page, std::string_view suffix) {
  std::string_view name = find_name(page.GetPathName() ? page.GetPathName() : "");
  name.remove_suffix(find_ext(name).size());
  return debug_path(dump_prefix.value() + std::string(name) + std::string(suffix));
}

}  // namespace

void dump_letters(const CPage& page, std::string_view suffix, const CLetterCont& letters) {
  if (!dump_prefix.empty()) letters.WriteText(dump_path(page, suffix));
}

void dump_recognition_image(const CPage& page) {
  const CImage* image = page.GetImage(IMAGEINDEX::recognition);
  if (image && !dump_prefix.empty()) image->Save(dump_path(page, ".png"));
}

}  // namespace zelk::latin_areas
