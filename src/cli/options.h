// The command line.
#pragma once

#include <string>
#include <variant>
#include <vector>

#include "zelk/reader.h"

namespace zelk::cli {

enum class ExitStatus { success = 0, failure = 1, bad_usage = 2, interrupted = 130 };

struct Options {
  reader::Options reading;
  bool json = false;
  std::string layers_folder;
  std::vector<std::string> images;
};

// Also applies --set and --data. Answers a status when there is nothing left to do: help or an error was printed.
std::variant<Options, ExitStatus> parse_command_line(int argc, char** argv);

}  // namespace zelk::cli
