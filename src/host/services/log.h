// Two channels. Warnings are for the user (a missing or damaged data file); the trace log is for developers and goes
// to standard error when the setting "Kernel.LogLevel" asks for it. Any thread may use either.

#pragma once

#include <string>
#include <string_view>

namespace zelk {

using WarningHandler = void (*)(std::string_view message);

// Without a handler warnings go to the trace log only. Returns the previous handler.
WarningHandler set_warning_handler(WarningHandler handler);

// One line, without a line end. A handler hears the same message only once.
void warn(std::string_view message);

enum class LogLevel { error = 1, warning = 2, correction = 4, trace = 6 };

bool log_enabled(LogLevel level);
// Writes one line; adds the line end when the text has none.
[[gnu::format(printf, 2, 3)]] void log_message(LogLevel level, const char* format, ...);

// printf into a string.
[[gnu::format(printf, 1, 2)]] std::string formatted(const char* format, ...);

// Traces the entry into a function and the exit from it.
class TraceScope {
 public:
  explicit TraceScope(const char* function) : function_(function) { log_message(LogLevel::trace, "> %s", function_); }
  TraceScope(const TraceScope&) = delete;
  TraceScope& operator=(const TraceScope&) = delete;
  ~TraceScope() { log_message(LogLevel::trace, "< %s", function_); }

 private:
  const char* function_;
};

}  // namespace zelk
