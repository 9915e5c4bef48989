/*
 * Forks short-lived workers that each read a run of seeds and append their texts to one shared
 * file. The parent loads everything first, keeps at most `workers` children alive and counts those
 * that end badly. A crash, a hang or an exception thus costs one worker's remaining pages and not
 * the whole run.
 */
#include "training/langpack/sampling.h"

#include <fcntl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <iostream>
#include <iterator>
#include <stdexcept>

#include "engine/face/zelk.h"
#include "host/services/files.h"
#include "host/services/settings.h"
#include "training/langpack/page_workers.h"

namespace zelk::training {

// The engine keeps its state in globals, and a page that it fails on must not end the rest. So a process reads a few.
void write_samples(const Sampling& sampling, const std::function<std::string(std::uint64_t seed)>& text_of) {
  constexpr int pages_of_worker = 10;
  constexpr unsigned seconds_allowed = 60;  // a page
  if (!sampling.data.empty()) set_data_folder(sampling.data);
  keep_freed_memory();
  InitTarvo();
  InitRecognition();
  // Done before the first fork, so that the children inherit the loaded data instead of each
  // loading it again.
  text_of(0);  // loads what all pages need
  const int file = open(sampling.path.c_str(), O_CREAT | O_TRUNC | O_WRONLY | O_APPEND, 0644);
  if (file < 0) throw std::runtime_error("cannot write " + sampling.path);
  int running = 0;
  int failed = 0;
  const auto collect = [&] {
    int status = 0;
    if (wait(&status) < 0) throw std::runtime_error("a worker was lost");
    // Not zero for an exit code of 1 and also for death by a signal, such as a crash or the alarm.
    failed += status != 0;
    --running;
  };
  // With the defaults, seeds 1 to 3000 make `end` 3001 and take 300 workers.
  const int end = sampling.first_seed + sampling.pages;
  for (int first = sampling.first_seed; first < end; first += pages_of_worker) {
    if (running == sampling.workers) collect();
    const pid_t worker = fork();
    if (worker < 0) throw std::runtime_error("cannot start a worker");
    ++running;
    if (worker > 0) continue;
    int seed = first;
    try {
      for (; seed < std::min(first + pages_of_worker, end); ++seed) {
        // Each call replaces the pending alarm, so every page gets its full time; when it runs
        // out, SIGALRM ends the process.
        alarm(seconds_allowed);
        const std::string text = text_of(seed);
        // One write for the whole text, on a file opened with O_APPEND, keeps the workers from
        // overwriting one another.
        if (write(file, text.data(), text.size()) != std::ssize(text)) _exit(1);
      }
      // Unlike exit(), this skips the destructors of globals and the flushing of buffers, which
      // the child merely copied from the parent.
      _exit(0);
    } catch (const std::exception& error) {
      std::cerr << "page " << seed << ": " << error.what() << '\n';
      _exit(1);
    }
  }
  while (running > 0) collect();
  close(file);
  if (std::filesystem::file_size(sampling.path) == 0) throw std::runtime_error("all workers failed");
  if (failed > 0) std::cerr << failed << " workers failed\n";
}

}  // namespace zelk::training
