// Where data and debug files live. All paths are UTF-8.

#pragma once

#include <cstdio>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "host/base/data_file.h"

namespace zelk {

struct FileCloser {
  void operator()(std::FILE* file) const { std::fclose(file); }
};
using File = std::unique_ptr<std::FILE, FileCloser>;

// Null on failure.
File fopenU8(const std::string& path, const char* mode);

// The folder of the trained data, ending in a slash: the setting "Kernel.DataFolder", or else the one that belongs to
// this library, installed or in a build folder.
std::string kRecGetDataPathU8();
// An empty path goes back to the library's own folder.
void set_data_folder(const std::string& path);
std::string data_path(std::string_view name);

// Reads a file of the data folder; warns the user when it cannot.
std::optional<LoadedFile> open_data_file(std::string_view name);
void warn_missing_data_file(std::string_view path);
void warn_damaged_data_file(std::string_view path);

// A path in the debug folder (the setting "Kernel.DebugFolder", made on first use). Only the last component of `name`
// counts, so no debug file lands elsewhere.
std::string debug_path(std::string_view name);
File open_debug_file(std::string_view name, const char* mode = "w");

// What follows the last slash or backslash.
std::string_view find_name(std::string_view path);
// The name's extension with its dot; empty when there is none.
std::string_view find_ext(std::string_view path);

}  // namespace zelk
