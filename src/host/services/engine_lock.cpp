#include "host/services/engine_lock.h"

#include <utility>

namespace zelk {
namespace {

thread_local bool calls_back = false;

}  // namespace

EngineLock lock_engine() {
  static std::recursive_mutex engine;
  return calls_back ? EngineLock() : EngineLock(engine);
}

CallBackScope::CallBackScope() : outer_(std::exchange(calls_back, true)) {}
CallBackScope::~CallBackScope() { calls_back = outer_; }

}  // namespace zelk
