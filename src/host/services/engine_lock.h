// The engine and the host's classifier keep their state in process-wide objects. Whatever uses those holds this lock,
// so that a second caller waits for its turn. A step of the engine may call another.
//
// The child of a fork() gets a copy of that state as it stands, but none of the threads that would finish what is half
// done. So a child that was forked in the middle of some work is refused for good.
#pragma once

#include <mutex>

namespace zelk {

// Whether this process is such a child.
bool forked_at_work();

// Exists during work that must not be left half done, but need not wait for a turn.
class AtWork {
 public:
  AtWork();
  AtWork(const AtWork&) = delete;
  AtWork& operator=(const AtWork&) = delete;
  ~AtWork();
};

// A thread may lock it again. Unlike a recursive mutex, it still knows its owner in a child that the owner has forked.
struct EngineMutex {
  void lock();
  void unlock();
};

using EngineLock = std::unique_lock<EngineMutex>;

// Owns nothing, and the caller must give up, in a child as above and while a running step has called back on this
// thread: the step would go on with the remains of whatever another one did.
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
