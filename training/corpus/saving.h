// Writes the files that training makes.
#pragma once

#include <string>
#include <string_view>

#include "host/base/data_file.h"

namespace zelk::training {

// Both throw when the file cannot be written.
void save_or_throw(const std::string& path, ByteSpan bytes);
void save_in(const std::string& folder, std::string_view name, ByteSpan bytes);

}  // namespace zelk::training
