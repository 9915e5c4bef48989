// Keeps a small file that unpacks to gigabytes from using up the machine.
#pragma once

#include <Object.h>
#include <Stream.h>

#include <memory>

namespace zelk::pdf {

// Poppler can be stopped only between two drawing commands and where it reads the file, so both ask this.
class WorkLimit {
 public:
  // Starts anew, with so much time of this thread's processor. Memory is that of the process.
  void start(double seconds);
  bool is_exceeded();
  // To be asked for each byte that is read, and every few commands. Few may pass unchecked: a byte of a stream that was
  // packed twice can hold a megabyte.
  bool ends_reading() { return ++reads_ % 256 == 0 ? is_exceeded() : is_exceeded_; }
  bool ends_drawing() { return ++commands_ % 16 == 0 ? is_exceeded() : is_exceeded_; }

 private:
  double end_ = 0;
  double max_memory_ = 0;
  unsigned reads_ = 0;
  unsigned commands_ = 0;
  bool is_exceeded_ = false;
};

// The same bytes, which come to an early end once the limit is exceeded. `limit` must outlive it.
std::unique_ptr<BaseStream> limited(std::unique_ptr<BaseStream> source, WorkLimit& limit);

}  // namespace zelk::pdf
