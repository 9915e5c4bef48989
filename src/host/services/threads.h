// Running work side by side. Tasks see the settings of the thread that starts them. With "Kernel.Threads" set to 1
// everything runs on the calling thread.

#pragma once

#include <functional>
#include <memory>

#include "host/services/errors.h"

namespace zelk {

using Task = std::function<RECERR()>;

// A running task. Destroying the handle waits for it, except in a child that was forked meanwhile: the task has stayed
// behind with its thread, and joining it answers busy.
class ForkHandle {
 public:
  ForkHandle();
  explicit ForkHandle(Task task);
  ForkHandle(ForkHandle&&) noexcept;
  ForkHandle& operator=(ForkHandle&&) noexcept;
  ~ForkHandle();

  explicit operator bool() const { return state_ != nullptr; }
  // Waits and answers the task's result, or the code for the exception it threw. Afterwards the handle is empty, and
  // an empty handle answers ok.
  RECERR join();

 private:
  struct State;
  std::unique_ptr<State> state_;
};

[[nodiscard]] inline ForkHandle ImgFork(Task task) { return ForkHandle(std::move(task)); }
inline RECERR ImgJoin(ForkHandle& handle) { return handle.join(); }

// Runs both; answers the first one's failure, else the second one's result.
RECERR ImgStartFunctionsParallel(Task first, Task second);

// The number of threads worth using; at least 1.
int ImgEnterMultiThread();

// Calls `work` once for each index below `count`, in any order and on any thread, and returns when all are done.
// An exception thrown by `work` is passed on.
void ImgStartMultiThreadFunction(int count, const std::function<void(int index)>& work);

// Runs `work`; turns what it throws (a RECERR, std::bad_alloc, anything else) into a result code.
RECERR catch_exceptions(const Task& work) noexcept;

}  // namespace zelk
