// The files that the targets start from, and those through which they feed a reader that wants a path.
#pragma once

#include <string>
#include <string_view>

#include "fuzz/input.h"

namespace zelk::fuzz {

// `name` is relative to the root of the repository.
std::string source_path(std::string_view name);
Bytes bytes_of(const std::string& path);
// A file of data/, without its checksum trailer.
Bytes shipped_file(std::string_view name);

// The process's own folder, ending in a slash. It is removed at exit.
const std::string& scratch_folder();
// Answers the path.
std::string write_scratch_file(std::string_view name, ByteSpan bytes);

// Trained files are too large to be a fuzzer's input, so that is a list of edits to one.
Bytes edited(Bytes file, Input& edits);

}  // namespace zelk::fuzz
