#include "engine/layout/decomp/decomp_debug.h"

#include "engine/layout/decomp/tunables.h"
#include "host/services/log.h"

namespace zelk {
namespace {

const PIXELS* held_image = nullptr;

}  // namespace

void trace_point(std::source_location where) {
  if (decomp_trace_switch) log_message(LogLevel::trace, "%s:%u", where.function_name(), where.line());
}

void hold_decomp_image(const PIXELS* image) { held_image = image; }

std::unique_ptr<MANWIN> display_decomp_image(std::string_view title) {
  return held_image ? MANWIN::create_window(title, *held_image) : nullptr;
}

}  // namespace zelk
