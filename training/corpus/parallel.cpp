/*
 * The calling thread and its helpers take indexes from one shared counter until none is left, so
 * slow jobs do not hold up the rest.
 */
#include "training/corpus/parallel.h"

#include <atomic>
#include <future>
#include <vector>

namespace zelk::training {

void parallel_for(std::size_t count, int threads, const std::function<void(std::size_t)>& job) {
  std::atomic<std::size_t> next = 0;
  const auto work = [&] {
    for (std::size_t index = next++; index < count; index = next++) job(index);
  };
  std::vector<std::future<void>> others;
  for (int thread = 1; thread < threads; ++thread) others.push_back(std::async(std::launch::async, work));
  work();
  // Rethrows a helper's exception. If one leaves early, the futures' destructors still wait for
  // the other threads, which use these locals.
  for (auto& other : others) other.get();
}

}  // namespace zelk::training
