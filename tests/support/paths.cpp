/*
 * Hands out the paths and the emulator command that the build defines.
 */
#include "tests/support/paths.h"

namespace zelk::test {

std::filesystem::path source_folder() { return ZELK_SOURCE_DIR; }
std::filesystem::path build_folder() { return ZELK_BINARY_DIR; }
std::string emulator() { return ZELK_EMULATOR; }

}  // namespace zelk::test
