// zelk-fuzz --list | --target=NAME [--seeds=FOLDER] [libFuzzer's arguments]
//
// libFuzzer passes over arguments that begin with two dashes. scripts/fuzz is the easy way to run this.
#include <cstdio>
#include <cstdlib>
#include <optional>
#include <string>

#include "fuzz/targets.h"
#include "host/services/settings.h"

namespace zelk::fuzz {
namespace {

Target chosen;

// What follows `option` in the argument that begins with it.
std::optional<std::string> option_value(std::span<char*> arguments, std::string_view option) {
  for (const std::string_view argument : arguments) {
    if (argument.starts_with(option)) return std::string(argument.substr(option.size()));
  }
  return std::nullopt;
}

void write_seeds(const Target& target, const std::string& folder) {
  if (!target.seeds) return;
  for (int number = 0; const Bytes& seed : target.seeds())
    require(save_file(folder + "/seed-" + std::to_string(++number), seed), "the seeds can be written");
}

void start(std::span<char*> arguments) {
  const std::vector<Target> targets = all_targets();
  if (option_value(arguments, "--list")) {
    for (const Target& target : targets) std::puts(std::string(target.name).c_str());
    std::exit(EXIT_SUCCESS);
  }
  const auto named = std::ranges::find(targets, option_value(arguments, "--target=").value_or(""), &Target::name);
  if (named == targets.end()) {
    std::fputs("zelk-fuzz: name one of --list with --target=NAME\n", stderr);
    std::exit(EXIT_FAILURE);
  }
  chosen = *named;
  require(set_value("Kernel.Threads", "1") == SetResult::done, "a run can be made repeatable");
  if (const auto folder = option_value(arguments, "--seeds=")) write_seeds(chosen, *folder);
}

}  // namespace

extern "C" int LLVMFuzzerInitialize(int* argc, char*** argv) {
  start({*argv, *argv + *argc});
  return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  chosen.run({data, size});
  return 0;
}

}  // namespace zelk::fuzz
