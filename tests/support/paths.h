// Where tests find the repository's files and the built programs.
#pragma once

#include <filesystem>
#include <string>

namespace zelk::test {

std::filesystem::path source_folder();
std::filesystem::path build_folder();
// The command line before a program that was built for another processor; empty for one of this machine's.
std::string emulator();

}  // namespace zelk::test
