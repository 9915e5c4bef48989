// Where the host library itself lies, and with it the modules that are loaded on demand.
#pragma once

#include <filesystem>

namespace zelk {

// Empty when the system cannot tell.
std::filesystem::path library_folder();

}  // namespace zelk
