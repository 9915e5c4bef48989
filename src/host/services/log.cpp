/*
 * Formats messages and writes them to standard error as far as the log level allows, and passes
 * warnings on to a handler too. `warn` writes to the log first, each time, and then takes a mutex
 * that guards the handler and the set of messages it has heard.
 */
#include "host/services/log.h"

#include <algorithm>
#include <cstdarg>
#include <cstdio>
#include <mutex>
#include <set>
#include <utility>

#include "host/base/printable.h"
#include "host/base/threshold.h"

namespace zelk {
namespace {

INT_THRESHOLD log_level{"Kernel.LogLevel", 0};  // as LogLevel

struct Warnings {
  std::mutex mutex;
  WarningHandler handler = nullptr;
  std::set<std::string> heard;
};

// Made on first use, so that a static object of another file can warn from its constructor.
Warnings& warnings() {
  static Warnings instance;
  return instance;
}

// The first pass uses up its argument list, hence the copy. A negative length, which reports a
// format error, becomes an empty text.
std::string format_arguments(const char* format, std::va_list arguments) {
  std::va_list measuring;
  va_copy(measuring, arguments);
  std::string text(std::max(0, std::vsnprintf(nullptr, 0, format, measuring)), '\0');
  va_end(measuring);
  std::vsnprintf(text.data(), text.size() + 1, format, arguments);
  return text;
}

}  // namespace

WarningHandler set_warning_handler(WarningHandler handler) {
  const std::lock_guard lock(warnings().mutex);
  // A new handler has heard nothing yet, so old messages reach it again.
  warnings().heard.clear();
  return std::exchange(warnings().handler, handler);
}

void warn(std::string_view message) {
  const std::string text(message);
  log_message(LogLevel::warning, "%s", printable(text).c_str());
  const std::lock_guard lock(warnings().mutex);
  // The handler runs with the mutex held, so it must not call `warn` or set_warning_handler.
  if (warnings().handler && warnings().heard.insert(text).second) warnings().handler(message);
}

// Level 2 lets errors and warnings through but no corrections; 0 lets nothing through.
bool log_enabled(LogLevel level) { return log_level >= static_cast<int>(level); }

void log_message(LogLevel level, const char* format, ...) {
  if (!log_enabled(level)) return;
  std::va_list arguments;
  va_start(arguments, format);
  std::string line = format_arguments(format, arguments);
  va_end(arguments);
  if (!line.ends_with('\n')) line += '\n';
  std::fputs(line.c_str(), stderr);
}

std::string formatted(const char* format, ...) {
  std::va_list arguments;
  va_start(arguments, format);
  std::string text = format_arguments(format, arguments);
  va_end(arguments);
  return text;
}

}  // namespace zelk
