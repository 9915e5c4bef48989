/*
 * Spreads the pages over forked processes and collects their lessons in the order of the seeds. A
 * worker writes its lessons to a temporary file that it shares with the parent, which reads them
 * back when the worker has ended. The first lesson that is missing tells which page failed, and a
 * new worker starts behind it.
 */
#include "training/langpack/page_workers.h"

#include <sys/time.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdio>
#include <cstring>
#include <iostream>
#include <map>
#include <stdexcept>

#ifdef __GLIBC__
#include <malloc.h>
#endif

#include "host/services/files.h"
#include "training/langpack/sampler.h"

namespace zelk::training {
namespace {

// When the time is up, SIGPROF ends the worker, as nothing here handles that signal.
constexpr itimerval time_allowed{.it_interval = {},
                                 .it_value = {.tv_sec = 20, .tv_usec = 0}};  // of the processor, a page

// Calls `transfer` on the bytes of each part of a lesson, and stops when it answers false.
template <class Transfer>
bool for_each_part(PageLesson& lesson, Transfer transfer) {
  const auto value = [&](auto& item) { return transfer(&item, sizeof item); };
  const auto vector = [&](auto& items) {
    // Writing and reading share this code, so their layouts agree. On writing the resize changes
    // nothing; on reading it makes room for the items that follow.
    std::size_t count = items.size();
    if (!value(count)) return false;
    items.resize(count);
    // An empty vector must stop here, since a transfer of no bytes would be reported as a failure.
    return count == 0 || transfer(items.data(), count * sizeof items[0]);
  };
  return vector(lesson.samples) && vector(lesson.glyphs) && vector(lesson.classes_on_dirt) &&
         vector(lesson.classes_set_alone) && value(lesson.characters) && value(lesson.errors);
}

bool write_lesson(PageLesson lesson, std::FILE* results) {
  const auto write = [&](void* bytes, std::size_t size) { return std::fwrite(bytes, size, 1, results) == 1; };
  // Flushing after each lesson saves it from being lost if a later page kills the worker.
  return for_each_part(lesson, write) && std::fflush(results) == 0;
}

std::optional<PageLesson> read_lesson(std::FILE* results) {
  PageLesson lesson;
  const auto read = [&](void* bytes, std::size_t size) { return std::fread(bytes, size, 1, results) == 1; };
  return for_each_part(lesson, read) ? std::optional(std::move(lesson)) : std::nullopt;
}

// A worker takes every so-manyth page. When it fails on one, a new worker goes on with the next.
class Crew {
 public:
  Crew(const PracticePages& pages, std::uint64_t first_seed, int count, int workers)
      : pages_(pages), first_seed_(first_seed), count_(count), stride_(workers), lessons_(count) {}

  std::vector<std::optional<PageLesson>> run() && {
    for (int first = 0; first < stride_; ++first) start(first);
    while (!running_.empty()) collect();
    return std::move(lessons_);
  }

 private:
  struct Job {
    int first;
    File results;
  };

  void start(int first) {
    // This also ends the chain of replacements when the last page of a stride has failed.
    if (first >= count_) return;
    // The file must be open before the fork, so that both processes have it.
    File results(std::tmpfile());
    const pid_t worker = results ? fork() : -1;
    if (worker < 0) throw std::runtime_error("cannot start a worker");
    if (worker == 0) work(first, results.get());
    running_.emplace(worker, Job{first, std::move(results)});
  }

  [[noreturn]] void work(int first, std::FILE* results) const {
    keep_freed_memory();
    try {
      for (int index = first; index < count_; index += stride_) {
        // Setting the timer again gives each page the full allowance.
        setitimer(ITIMER_PROF, &time_allowed, nullptr);
        if (!write_lesson(learn_from(pages_.page(first_seed_ + index)), results)) break;
      }
    } catch (const std::exception& error) {
      std::cerr << error.what() << '\n';
    }
    // Leaves without flushing the buffers copied from the parent, which would print their contents
    // twice. The status says nothing of failure; the parent sees that from the missing lesson.
    _exit(0);
  }

  void collect() {
    int status = 0;
    // If `wait` fails, its -1 matches no job.
    const auto finished = running_.extract(wait(&status));
    if (!finished) throw std::runtime_error("a worker was lost");
    const Job& job = finished.mapped();
    // The file position is shared with the worker, which left it at the end.
    std::rewind(job.results.get());
    int index = job.first;
    while (index < count_ && (lessons_[index] = read_lesson(job.results.get()))) index += stride_;
    if (index >= count_) return;
    std::cerr << "page " << first_seed_ + index << ": "
              << (WIFSIGNALED(status) ? strsignal(WTERMSIG(status)) : "failed") << '\n';
    // With 10 pages and 4 workers, the second one takes 1, 5 and 9. If 5 fails, its successor
    // starts at 9.
    start(index + stride_);
  }

  const PracticePages& pages_;
  const std::uint64_t first_seed_;
  const int count_;
  const int stride_;
  std::vector<std::optional<PageLesson>> lessons_;
  std::map<pid_t, Job> running_;
};

}  // namespace

void keep_freed_memory() {
#ifdef __GLIBC__
  // Large blocks then come from the heap too, and the heap is not trimmed, so freed pages remain
  // for the next use.
  mallopt(M_MMAP_MAX, 0);
  mallopt(M_TRIM_THRESHOLD, -1);
#endif
}

std::vector<std::optional<PageLesson>> learn_from_pages(const PracticePages& pages, std::uint64_t first_seed, int count,
                                                        int workers) {
  return Crew(pages, first_seed, count, workers).run();
}

}  // namespace zelk::training
