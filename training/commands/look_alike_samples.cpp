// zelk-train look-alike-samples: characters that look alike, as the engine reads them on pages with known text.

#include <fcntl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <CLI/CLI.hpp>
#include <iostream>
#include <memory>

#include "engine/face/zelk.h"
#include "host/services/files.h"
#include "host/services/settings.h"
#include "training/commands/command.h"
#include "training/look_alikes/sampler.h"

namespace zelk::training {
namespace {

struct SamplesOptions {
  std::string path;
  std::string data;
  int pages = 3000;
  int first_seed = 1;
  int workers = 4;
  bool held_out = false;
};

// The engine keeps its state in globals, and a page that it fails on must not end the rest. So each has a process.
void write_samples(const SamplesOptions& options) {
  constexpr unsigned seconds_allowed = 60;
  if (!options.data.empty()) set_data_folder(options.data);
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
  for (int seed = options.first_seed; seed < options.first_seed + options.pages; ++seed) {
    if (running == options.workers) collect();
    const pid_t worker = fork();
    if (worker < 0) throw std::runtime_error("cannot start a worker");
    ++running;
    if (worker > 0) continue;
    alarm(seconds_allowed);
    try {
      std::string lines;
      for (const LookAlikeSample& sample : samples_of(sheets.sheet(seed), seed)) lines += as_line(sample);
      _exit(write(file, lines.data(), lines.size()) == std::ssize(lines) ? 0 : 1);
    } catch (const std::exception& error) {
      std::cerr << "page " << seed << ": " << error.what() << '\n';
      _exit(1);
    }
  }
  while (running > 0) collect();
  close(file);
  std::cout << options.pages - failed << " pages, " << failed << " failed\n";
}

const Command look_alike_samples(
    "look-alike-samples", "Read practice sheets, and note what each character that has look-alikes is", [](CLI::App& app) {
      const auto options = std::make_shared<SamplesOptions>();
      app.add_option("file", options->path, "Where to write them")->required();
      app.add_option("--data", options->data, "The folder of the data files")->check(CLI::ExistingDirectory);
      app.add_option("--pages", options->pages)->check(CLI::PositiveNumber);
      app.add_option("--seed", options->first_seed, "Of the first page");
      app.add_option("--workers", options->workers)->check(CLI::PositiveNumber);
      app.add_flag("--held-out", options->held_out, "Use the held-out families");
      app.callback([options] { write_samples(*options); });
    });

}  // namespace
}  // namespace zelk::training
