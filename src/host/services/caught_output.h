// The JPEG library complains straight to standard error, and neither Leptonica nor Poppler offers a way to stop it.
#pragma once

#include <mutex>
#include <string>

namespace zelk {

// While this lives, what the process writes to standard error goes here instead. Others of its kind wait for it.
class CaughtStandardError {
 public:
  CaughtStandardError();
  CaughtStandardError(const CaughtStandardError&) = delete;
  CaughtStandardError& operator=(const CaughtStandardError&) = delete;
  ~CaughtStandardError();

  // The first few thousand bytes that have come since it was last asked.
  std::string text() const;

 private:
  std::lock_guard<std::mutex> lock_;
  int saved_ = -1;
  int caught_ = -1;
};

}  // namespace zelk
