/*
 * Measures the thread's processor time and the process's peak memory against two bounds, and wraps
 * a Poppler stream so that reading ends once either is passed. WorkLimit::start sets the bounds
 * and has to come before the work, since they are 0 until then. A wrapped stream and all copies
 * and parts made through it refer to one WorkLimit, so they share its counters and end together.
 */
#include "pdf/work_limit.h"

#include <sys/resource.h>

#include <ctime>
#include <utility>

namespace zelk::pdf {
namespace {

// Counts only the calling thread, so start() and the later checks must run on the same one.
double processor_time() {
  timespec time{};
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
  return static_cast<double>(time.tv_sec) + 1e-9 * static_cast<double>(time.tv_nsec);
}

// In bytes. The system reports bytes on macOS and kilobytes on Linux. It is a high-water mark,
// which does not fall when memory is freed.
double peak_memory() {
#ifdef __APPLE__
  constexpr double unit = 1;
#else
  constexpr double unit = 1024;
#endif
  rusage usage{};
  getrusage(RUSAGE_SELF, &usage);
  return unit * static_cast<double>(usage.ru_maxrss);
}

class LimitedStream : public BaseStream {
 public:
  // The base class is initialised before source_, so `source` still holds its stream when the
  // dictionary and length are read.
  LimitedStream(std::unique_ptr<BaseStream> source, WorkLimit& limit)
      : BaseStream(source->getDictObject()->copy(), source->getLength()), source_(std::move(source)), limit_(limit) {}

  BaseStream* copy() override { return wrapped(source_->copy()); }
  Stream* makeSubStream(Goffset start, bool is_limited, Goffset length, Object&& dict) override {
    return wrapped(static_cast<BaseStream*>(source_->makeSubStream(start, is_limited, length, std::move(dict))));
  }
  StreamKind getKind() const override { return source_->getKind(); }
  void reset() override { source_->reset(); }
  void close() override { source_->close(); }
  int getChar() override { return limit_.ends_reading() ? EOF : source_->getChar(); }
  // A line that could be looked at but not read would be read for ever.
  int lookChar() override { return limit_.ends_reading() ? EOF : source_->lookChar(); }
  int getUnfilteredChar() override { return source_->getUnfilteredChar(); }
  void unfilteredReset() override { source_->unfilteredReset(); }
  Goffset getPos() override { return source_->getPos(); }
  void setPos(Goffset position, int direction) override { source_->setPos(position, direction); }
  Goffset getStart() override { return source_->getStart(); }
  void moveStart(Goffset distance) override { source_->moveStart(distance); }

 private:
  BaseStream* wrapped(BaseStream* source) const {
    return new LimitedStream(std::unique_ptr<BaseStream>(source), limit_);
  }
  // A whole block counts as one read towards the next check.
  bool hasGetChars() override { return true; }
  int getChars(int count, unsigned char* buffer) override {
    return limit_.ends_reading() ? 0 : source_->doGetChars(count, buffer);
  }

  const std::unique_ptr<BaseStream> source_;
  WorkLimit& limit_;
};

}  // namespace

void WorkLimit::start(double seconds) {
  constexpr double max_growth = 1.5e9;
  *this = {};
  end_ = processor_time() + seconds;
  // Growth is counted from the earlier peak: after a peak of 0.5e9 bytes the bound is 2e9.
  max_memory_ = peak_memory() + max_growth;
}

bool WorkLimit::is_exceeded() {
  // Once true it stays true until start(), and the clock and memory are no longer asked.
  is_exceeded_ = is_exceeded_ || processor_time() > end_ || peak_memory() > max_memory_;
  return is_exceeded_;
}

std::unique_ptr<BaseStream> limited(std::unique_ptr<BaseStream> source, WorkLimit& limit) {
  return std::make_unique<LimitedStream>(std::move(source), limit);
}

}  // namespace zelk::pdf
