// Replays fuzz/cases: hand-made seeds, and inputs that once showed a fault. Most faults show only under the sanitizers.

#include <gtest/gtest.h>

#include <filesystem>
#include <iostream>
#include <ostream>

#include "fuzz/files.h"
#include "fuzz/targets.h"

namespace zelk::fuzz {
namespace {

TEST(FuzzTargets, CanStart) {
  for (const Target& target : all_targets()) target.run(target.seeds ? target.seeds().at(0) : Bytes());
}

TEST(FuzzCases, DoNoHarm) {
  const std::vector<Target> targets = all_targets();
  for (const auto& folder : std::filesystem::directory_iterator(source_path("fuzz/cases"))) {
    const auto target = std::ranges::find(targets, folder.path().filename().string(), &Target::name);
    ASSERT_NE(target, targets.end()) << folder;
    for (const auto& file : std::filesystem::directory_iterator(folder)) {
      std::cout << file << std::endl;  // a fault ends the process, and this names it
      target->run(bytes_of(file.path()));
    }
  }
}

}  // namespace
}  // namespace zelk::fuzz
