#include "host/services/engine_lock.h"

#include <pthread.h>

#include <utility>

namespace zelk {
namespace {

// fork() waits for this mutex, which is only held for moments, so that the child's copy of the count is exact.
constinit std::mutex count_mutex;
constinit int count_at_work = 0;
constinit bool is_forked_at_work = false;

constinit std::mutex engine;
constinit thread_local int engine_holds = 0;
constinit thread_local bool calls_back = false;

void change_count(int change) {
  const std::lock_guard lock(count_mutex);
  count_at_work += change;
}

void settle_child() {
  is_forked_at_work |= count_at_work > 0;
  count_mutex.unlock();
}

[[maybe_unused]] const int work_fork_watch =
    pthread_atfork([] { count_mutex.lock(); }, [] { count_mutex.unlock(); }, settle_child);

}  // namespace

bool forked_at_work() { return is_forked_at_work; }

AtWork::AtWork() { change_count(1); }
AtWork::~AtWork() { change_count(-1); }

// Counted from before it is locked until after it is free again, so a child that is not refused finds it free.
void EngineMutex::lock() {
  if (engine_holds++ > 0) return;
  change_count(1);
  engine.lock();
}

void EngineMutex::unlock() {
  if (--engine_holds > 0) return;
  engine.unlock();
  change_count(-1);
}

EngineLock lock_engine() {
  static constinit EngineMutex mutex;
  return calls_back || forked_at_work() ? EngineLock() : EngineLock(mutex);
}

CallBackScope::CallBackScope() : outer_(std::exchange(calls_back, true)) {}
CallBackScope::~CallBackScope() { calls_back = outer_; }

}  // namespace zelk
