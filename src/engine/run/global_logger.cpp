// The log file, which is opened on first use, and the numbering of its lines.

#include "engine/run/global_logger.h"

#include <cstdarg>
#include <cstdio>
#include <optional>
#include <string>

#include "engine/run/global_info.h"
#include "host/base/threshold.h"
#include "host/language/utf8.h"
#include "host/services/files.h"

namespace zelk {
namespace {

ARRAY_THRESHOLD debugLogFname{"debugLogFname"};  // writes to the log

File outFile;
// Unset until the first numbered line is written, so that line does not reset a count already
// begun.
std::optional<std::string> pageFname;  // the page whose lines are being numbered
int counter = 0;
char buffer[1024] = "";

// The count goes up even when no file is open, but the restart for a new page happens only when a
// line is really written.
void write_numbered(std::string_view text) {
  GlobalLogger::setup();
  if (outFile) {
    if (pageFname && *pageFname != GlobalInfo::get_name()) counter = 0;
    pageFname = GlobalInfo::get_name();
    std::fprintf(outFile.get(), "%d: ", counter);
    GlobalLogger::log(text);
  }
  ++counter;
}

}  // namespace

bool GlobalLogger::enabled() { return !debugLogFname.empty(); }

// Follows the tunable: clearing the name closes the file. A different name has no effect while a
// file is open; clearFile makes it count.
void GlobalLogger::setup() {
  if (!enabled()) {
    outFile.reset();
  } else if (!outFile) {
    outFile = open_debug_file(debugLogFname.value());
  }
}

void GlobalLogger::my_snprintf(const char* format, ...) {
  std::va_list arguments;
  va_start(arguments, format);
  std::vsnprintf(buffer, sizeof buffer, format, arguments);
  va_end(arguments);
}

void GlobalLogger::log() { log(buffer); }

void GlobalLogger::log(std::string_view text) {
  setup();
  if (outFile && !text.empty()) std::fwrite(text.data(), 1, text.size(), outFile.get());
}

void GlobalLogger::wlog(std::u16string_view text) { log(to_utf8(text)); }

void GlobalLogger::countedLog() { countedLog(buffer); }

// Flushes after each line, which wcountedLog leaves to the caller.
void GlobalLogger::countedLog(std::string_view text) {
  write_numbered(text);
  flush();
}

void GlobalLogger::wcountedLog(std::u16string_view text) { write_numbered(to_utf8(text)); }

void GlobalLogger::resetCounter() { counter = 0; }

// The next numbered line on the same page carries the returned number: from 4 this answers 5, and
// the line begins with "5: ".
int GlobalLogger::countOne() { return ++counter; }

void GlobalLogger::flush() {
  if (outFile) std::fflush(outFile.get());
}

// Closing comes first, since setup leaves an open file alone. The line counter keeps its value.
void GlobalLogger::clearFile() {
  outFile.reset();
  setup();
}

}  // namespace zelk
