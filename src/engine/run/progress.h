// Progress reports to the engine's caller.

#pragma once

#include <cstdint>

namespace zelk {

enum class ProgressKind : std::int32_t { zone_location = 3, recognition = 4 };

struct ProgressRecord {
  ProgressKind kind = ProgressKind::recognition;
  std::int32_t percent = 0;
  std::uint8_t reserved[16] = {};
};

// Answers 0 to go on; anything else stops the run and becomes its result code.
using ProgressCallback = int (*)(const ProgressRecord* record, void* context);

}  // namespace zelk
