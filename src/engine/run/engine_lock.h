// The engine keeps its classifiers, fonts and grids in process-wide objects. Every exported step that uses them holds
// this lock, so that a second caller waits for its turn. A step may call another.
#pragma once

#include <mutex>

namespace zelk {

[[nodiscard]] std::unique_lock<std::recursive_mutex> lock_engine();

}  // namespace zelk
