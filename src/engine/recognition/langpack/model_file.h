// Where the language pack's model is kept.
#pragma once

#include <string_view>

#include "host/base/data_file.h"

namespace zelk {

inline constexpr std::string_view language_model_file_name = "lpdata.bin";

// The file as it was when the library was built. The build generates the definition.
ByteSpan builtin_language_model();

}  // namespace zelk
