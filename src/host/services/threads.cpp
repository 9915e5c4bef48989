/*
 * Runs work beside the calling thread: a single task that is joined later, or a loop whose indices
 * several threads share. Both go through `start`, which falls back to running the work at once, so
 * callers handle a future either way. Tasks have their exceptions turned into codes, while those
 * of the loop's work reach the caller as they are.
 */
#include "host/services/threads.h"

#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <future>
#include <new>
#include <system_error>
#include <thread>
#include <vector>

#include "host/services/settings.h"

namespace zelk {
namespace {

INT_THRESHOLD thread_limit{"Kernel.Threads", 0};  // 0: by the number of processors
constexpr int max_default_threads = 8;

// On a thread of its own if one can be had, otherwise at once.
template <class Work>
auto start(Work work) {
  // The overrides are thread-local and a new thread has none, so they are copied here, before the
  // caller's scope can end.
  const auto with_settings = [work, overrides = SettingsScope::current()] {
    const SettingsScope scope(overrides);
    return work();
  };
  if (ImgEnterMultiThread() > 1) {
    try {
      return std::async(std::launch::async, with_settings);
    } catch (const std::system_error&) {
      // The system has no thread left.
    }
  }
  // Waiting runs the deferred work on this thread, where the overrides are already in force. An
  // exception stays in the future until `get`.
  auto result = std::async(std::launch::deferred, work);
  result.wait();
  return result;
}

}  // namespace

struct ForkHandle::State {
  std::future<RECERR> result;
  pid_t process = getpid();

  // The child of a fork() has a copy of this, but not the thread.
  bool is_left_behind() const { return process != getpid(); }
};

ForkHandle::ForkHandle() = default;
ForkHandle::ForkHandle(Task task)
    : state_(std::make_unique<State>(State{start([task = std::move(task)] { return catch_exceptions(task); })})) {}
ForkHandle::ForkHandle(ForkHandle&&) noexcept = default;
ForkHandle& ForkHandle::operator=(ForkHandle&&) noexcept = default;

ForkHandle::~ForkHandle() {
  // The future's destructor waits for its thread, which a forked child does not have, so the child
  // gives up the state without destroying it. Elsewhere, dropping a handle waits for the task.
  if (state_ && state_->is_left_behind()) static_cast<void>(state_.release());
}

RECERR ForkHandle::join() {
  if (!state_) return RECERR::ok;
  // Moving the state out makes a second join return ok.
  const ForkHandle joined = std::move(*this);
  return joined.state_->is_left_behind() ? kRecSetError(RECERR::busy) : joined.state_->result.get();
}

RECERR ImgStartFunctionsParallel(Task first, Task second) {
  ForkHandle forked(std::move(first));
  // Nothing is thrown here, so the forked task is joined in any case. If both fail, the first
  // one's code is returned.
  const RECERR second_result = catch_exceptions(second);
  const RECERR first_result = forked.join();
  return first_result != RECERR::ok ? first_result : second_result;
}

int ImgEnterMultiThread() {
  static const int processors = static_cast<int>(std::thread::hardware_concurrency());
  // hardware_concurrency may be 0, which becomes 1; 16 processors give 8. A positive setting is
  // not capped.
  return thread_limit > 0 ? thread_limit.value() : std::clamp(processors, 1, max_default_threads);
}

void ImgStartMultiThreadFunction(int count, const std::function<void(int index)>& work) {
  std::atomic<int> next_index = 0;
  const auto take_turns = [&] {
    // The atomic increment gives out each index once, to whichever thread is free.
    for (int index = next_index++; index < count; index = next_index++) work(index);
  };
  std::vector<std::future<void>> others;
  // Counts from 1 because the caller takes part: 3 items need at most two helpers. The futures are
  // declared after the counter, so if work throws here, their destructors wait before the counter
  // goes.
  for (int i = 1; i < std::min(count, ImgEnterMultiThread()); ++i) others.push_back(start(take_turns));
  take_turns();
  for (auto& other : others) other.get();
}

// The failure is recorded for the thread that ran the work, so whoever joins a forked task must go
// by the returned code and not by GetImgErrorCode.
RECERR catch_exceptions(const Task& work) noexcept {
  try {
    return work();
  } catch (RECERR code) {
    return kRecSetError(code);
  } catch (const std::bad_alloc&) {
    return kRecSetError(RECERR::out_of_memory);
  } catch (const std::exception& exception) {
    return kRecSetError(RECERR::exception_caught, exception.what());
  } catch (...) {
    return kRecSetError(RECERR::exception_caught);
  }
}

}  // namespace zelk
