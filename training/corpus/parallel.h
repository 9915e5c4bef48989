// Spreads independent jobs over threads.
#pragma once

#include <cstddef>
#include <functional>

namespace zelk::training {

// Calls `job` once for each index below `count`, in no fixed order. An exception from a job is thrown again here.
void parallel_for(std::size_t count, int threads, const std::function<void(std::size_t)>& job);

}  // namespace zelk::training
