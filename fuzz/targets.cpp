/*
 * Joins the groups of targets into one list, and ends the process with abort when a check fails,
 * which libFuzzer reports as a crash.
 */
#include "fuzz/targets.h"

#include <cstdio>
#include <cstdlib>

namespace zelk::fuzz {

std::vector<Target> all_targets() {
  std::vector<Target> targets;
  for (const std::vector<Target>& group : {data_file_targets(), tool_file_targets(), page_targets(), layer_targets()})
    targets.insert(targets.end(), group.begin(), group.end());
  return targets;
}

void require(bool condition, const char* what) {
  if (condition) return;
  std::fprintf(stderr, "Not so: %s\n", what);
  std::abort();
}

}  // namespace zelk::fuzz
