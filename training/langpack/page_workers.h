// Reads many pages at once. The engine keeps its state in globals, so the workers are processes.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "training/langpack/practice_pages.h"
#include "training/langpack/samples.h"

namespace zelk::training {

// One lesson for each seed from `first_seed` on, in order. A page on which the engine fails has none, and is reported.
std::vector<std::optional<PageLesson>> learn_from_pages(const PracticePages& pages, std::uint64_t first_seed, int count,
                                                        int workers);

// Fresh memory from the system would cost a worker as much time as the reading.
void keep_freed_memory();

}  // namespace zelk::training
