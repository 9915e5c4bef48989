// Standard error is led into a pipe that never blocks: what does not fit is dropped.
#include "host/services/caught_output.h"

#include <fcntl.h>
#include <pthread.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>

namespace zelk {
namespace {

std::mutex standard_error_mutex;
std::atomic<int> real_standard_error = -1;  // while it is caught

// Only the parent reads the pipe, so what a child that is forked meanwhile has to say would be lost.
[[maybe_unused]] const int output_fork_watch = pthread_atfork(nullptr, nullptr, [] {
  if (real_standard_error >= 0) dup2(real_standard_error, STDERR_FILENO);
});

}  // namespace

CaughtStandardError::CaughtStandardError() : lock_(standard_error_mutex), saved_(dup(STDERR_FILENO)) {
  int ends[2];
  if (saved_ < 0 || pipe(ends) != 0) return;
  for (const int end : ends) fcntl(end, F_SETFL, O_NONBLOCK);
  caught_ = ends[0];
  real_standard_error = saved_;
  dup2(ends[1], STDERR_FILENO);
  close(ends[1]);
}

CaughtStandardError::~CaughtStandardError() {
  if (saved_ < 0) return;
  dup2(saved_, STDERR_FILENO);
  real_standard_error = -1;
  close(saved_);
  if (caught_ >= 0) close(caught_);
}

std::string CaughtStandardError::text() const {
  std::string text(4096, '\0');
  text.resize(caught_ < 0 ? 0 : std::max<ssize_t>(read(caught_, text.data(), text.size()), 0));
  return text;
}

}  // namespace zelk
