#include "training/langpack/page_workers.h"

#include <sys/wait.h>
#include <unistd.h>

#include <cstdio>
#include <cstring>
#include <iostream>
#include <map>
#include <stdexcept>

#include "host/services/files.h"
#include "training/langpack/sampler.h"

namespace zelk::training {
namespace {

constexpr unsigned seconds_allowed = 60;

// Calls `transfer` on the bytes of each part of a lesson, and stops when it answers false.
template <class Transfer>
bool for_each_part(PageLesson& lesson, Transfer transfer) {
  const auto value = [&](auto& item) { return transfer(&item, sizeof item); };
  const auto vector = [&](auto& items) {
    std::size_t count = items.size();
    if (!value(count)) return false;
    items.resize(count);
    return count == 0 || transfer(items.data(), count * sizeof items[0]);
  };
  return vector(lesson.samples) && vector(lesson.glyphs) && vector(lesson.classes_on_dirt) &&
         value(lesson.characters) && value(lesson.errors);
}

[[noreturn]] void work(const PracticePages& pages, std::uint64_t seed, std::FILE* result) {
  alarm(seconds_allowed);
  try {
    PageLesson lesson = learn_from(pages.page(seed));
    for_each_part(lesson, [&](void* bytes, std::size_t size) { return std::fwrite(bytes, size, 1, result) == 1; });
    std::fflush(result);
  } catch (const std::exception& error) {
    std::cerr << "page " << seed << ": " << error.what() << '\n';
  }
  _exit(0);
}

std::optional<PageLesson> read_lesson(std::FILE* result) {
  std::rewind(result);
  PageLesson lesson;
  const auto read = [&](void* bytes, std::size_t size) { return std::fread(bytes, size, 1, result) == 1; };
  return for_each_part(lesson, read) ? std::optional(std::move(lesson)) : std::nullopt;
}

struct Job {
  int index;
  File result;
};

}  // namespace

std::vector<std::optional<PageLesson>> learn_from_pages(const PracticePages& pages, std::uint64_t first_seed, int count,
                                                        int workers) {
  std::vector<std::optional<PageLesson>> lessons(count);
  std::map<pid_t, Job> running;
  for (int next = 0; next < count || !running.empty();) {
    if (next < count && std::ssize(running) < workers) {
      File result(std::tmpfile());
      const pid_t worker = result ? fork() : -1;
      if (worker < 0) throw std::runtime_error("cannot start a worker");
      if (worker == 0) work(pages, first_seed + next, result.get());
      running.emplace(worker, Job{next++, std::move(result)});
      continue;
    }
    int status = 0;
    const auto finished = running.extract(wait(&status));
    if (!finished) throw std::runtime_error("a worker was lost");
    const Job& job = finished.mapped();
    if (WIFSIGNALED(status))
      std::cerr << "page " << first_seed + job.index << ": " << strsignal(WTERMSIG(status)) << '\n';
    lessons[job.index] = read_lesson(job.result.get());
  }
  return lessons;
}

}  // namespace zelk::training
