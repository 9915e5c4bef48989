// Where tests find the repository's files and the built programs.
#pragma once

#include <filesystem>

namespace zelk::test {

std::filesystem::path source_folder();
std::filesystem::path build_folder();

}  // namespace zelk::test
