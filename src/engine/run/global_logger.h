// The engine's optional debug log: the file in the debug folder that the tunable "debugLogFname" names. Texts carry
// their own line ends. For single-threaded debugging.

#pragma once

#include <string_view>

namespace zelk {

class GlobalLogger {
 public:
  GlobalLogger() = delete;

  // A log file is named; test this before working out what to log.
  static bool enabled();
  // Opens the file unless it is open. Every write does so too.
  static void setup();

  // Formats into the buffer that the forms without a text write; keeps at most 1023 bytes.
  [[gnu::format(printf, 1, 2)]] static void my_snprintf(const char* format, ...);

  static void log();
  static void log(std::string_view text);
  static void wlog(std::u16string_view text);

  // With a running number in front, which starts again at 0 on each page.
  static void countedLog();
  static void countedLog(std::string_view text);
  static void wcountedLog(std::u16string_view text);
  static void resetCounter();
  // Returns the new count.
  static int countOne();

  static void flush();
  // Empties the file.
  static void clearFile();
};

}  // namespace zelk
