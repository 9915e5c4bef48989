// zelk-train look-alike-samples: characters that look alike, as the engine reads them on pages with known text.

#include <fcntl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <CLI/CLI.hpp>
#include <filesystem>
#include <iostream>
#include <memory>

#include "engine/face/zelk.h"
#include "host/services/files.h"
#include "host/services/settings.h"
#include "training/commands/command.h"
#include "training/corpus/image.h"
#include "training/langpack/page_workers.h"
#include "training/look_alikes/sampler.h"

namespace zelk::training {
namespace {

struct SamplesOptions {
  std::string path;
  std::string data;
  std::string pictures;
  int pages = 3000;
  int first_seed = 1;
  int workers = 4;
  bool held_out = false;
};

// The engine keeps its state in globals, and a page that it fails on must not end the rest. So a process reads a few.
void write_samples(const SamplesOptions& options) {
  constexpr int pages_of_worker = 10;
  constexpr unsigned seconds_allowed = 60;  // a page
  if (!options.data.empty()) set_data_folder(options.data);
  keep_freed_memory();
  InitTarvo();
  InitRecognition();
  const PracticeSheets sheets(options.held_out);
  samples_of(sheets.sheet(0), 0);  // loads what all pages need
  const int file = open(options.path.c_str(), O_CREAT | O_TRUNC | O_WRONLY | O_APPEND, 0644);
  if (file < 0) throw std::runtime_error("cannot write " + options.path);
  int running = 0;
  int failed = 0;
  const auto collect = [&] {
    int status = 0;
    if (wait(&status) < 0) throw std::runtime_error("a worker was lost");
    failed += status != 0;
    --running;
  };
  const int end = options.first_seed + options.pages;
  for (int first = options.first_seed; first < end; first += pages_of_worker) {
    if (running == options.workers) collect();
    const pid_t worker = fork();
    if (worker < 0) throw std::runtime_error("cannot start a worker");
    ++running;
    if (worker > 0) continue;
    int seed = first;
    try {
      for (; seed < std::min(first + pages_of_worker, end); ++seed) {
        alarm(seconds_allowed);
        const PracticeSheet sheet = sheets.sheet(seed);
        if (!options.pictures.empty())
          write_pgm(sheet.page.printed.grey, options.pictures + "/" + std::to_string(seed) + ".pgm");
        std::string lines;
        for (const LookAlikeSample& sample : samples_of(sheet, seed)) lines += as_line(sample);
        if (write(file, lines.data(), lines.size()) != std::ssize(lines)) _exit(1);
      }
      _exit(0);
    } catch (const std::exception& error) {
      std::cerr << "page " << seed << ": " << error.what() << '\n';
      _exit(1);
    }
  }
  while (running > 0) collect();
  close(file);
  if (std::filesystem::file_size(options.path) == 0) throw std::runtime_error("all workers failed");
  if (failed > 0) std::cerr << failed << " workers failed\n";
}

const Command look_alike_samples(
    "look-alike-samples", "Read practice sheets, and note what each character that has look-alikes is",
    [](CLI::App& app) {
      const auto options = std::make_shared<SamplesOptions>();
      app.add_option("file", options->path, "Where to write them")->required();
      app.add_option("--data", options->data, "The folder of the data files")->check(CLI::ExistingDirectory);
      app.add_option("--pictures", options->pictures, "A folder for the pages as printed")
          ->check(CLI::ExistingDirectory);
      app.add_option("--pages", options->pages)->check(CLI::PositiveNumber);
      app.add_option("--seed", options->first_seed, "Of the first page");
      app.add_option("--workers", options->workers)->check(CLI::PositiveNumber);
      app.add_flag("--held-out", options->held_out, "Use the held-out families");
      app.callback([options] { write_samples(*options); });
    });

}  // namespace
}  // namespace zelk::training
