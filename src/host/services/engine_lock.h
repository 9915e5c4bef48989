// The engine and the host's classifier keep their state in process-wide objects. Whatever uses those holds this lock,
// so that a second caller waits for its turn. A step of the engine may call another.
#pragma once

#include <mutex>

namespace zelk {

using EngineLock = std::unique_lock<std::recursive_mutex>;

// Owns nothing, and the caller must give up, while a running step has called back on this thread: the step would go on
// with the remains of whatever another one did.
[[nodiscard]] EngineLock lock_engine();

// Exists while a step calls a function of its caller.
class CallBackScope {
 public:
  CallBackScope();
  CallBackScope(const CallBackScope&) = delete;
  CallBackScope& operator=(const CallBackScope&) = delete;
  ~CallBackScope();

 private:
  bool outer_;
};

}  // namespace zelk
