// The one lock of the engine.

#include "engine/run/engine_lock.h"

namespace zelk {

std::unique_lock<std::recursive_mutex> lock_engine() {
  static std::recursive_mutex engine;
  return std::unique_lock(engine);
}

}  // namespace zelk
