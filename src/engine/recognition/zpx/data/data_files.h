// Loads the script file (".shp") and the language files (".lng"): a header, then tagged chunks.
#pragma once

#include <optional>
#include <string>
#include <vector>

namespace zelk {

class CIoObj;
class ZpxReader;

// Answers the script's code page, or a zpx_error. After a failure the languages must be cleared.
int zpx_load_shape_file(CIoObj& stream);
// Answers the language's id, or a zpx_error.
int zpx_load_language_file(CIoObj& stream);

struct ZpxTextPair {
  std::string first;
  std::string second;
  float weight = 0;
};

// Either kind of file may carry these; the engine has no use for them.
std::optional<std::vector<ZpxTextPair>> zpx_read_text_pairs(ZpxReader& reader);

}  // namespace zelk
