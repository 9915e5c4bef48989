// What can be fuzzed. A target takes any bytes, and ends the process when it finds a fault.
#pragma once

#include <string_view>
#include <vector>

#include "fuzz/input.h"

namespace zelk::fuzz {

struct Target {
  std::string_view name;
  void (*run)(ByteSpan input);
  // Inputs to start from, beside those in fuzz/cases/NAME; may be null.
  std::vector<Bytes> (*seeds)() = nullptr;
};

std::vector<Target> data_file_targets();
std::vector<Target> tool_file_targets();
std::vector<Target> page_targets();
std::vector<Target> layer_targets();
std::vector<Target> all_targets();

// For faults that no sanitizer sees.
void require(bool condition, const char* what);

}  // namespace zelk::fuzz
