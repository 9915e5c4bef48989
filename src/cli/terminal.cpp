// Standard error and the interrupt signal.
#include "cli/terminal.h"

#include <signal.h>
#include <unistd.h>

#include <atomic>
#include <filesystem>
#include <iostream>

#include "zelk/reader.h"

namespace zelk::cli {
namespace {

constexpr std::string_view erase_line = "\r\033[K";
// A line that wraps cannot be erased.
constexpr std::size_t longest_subject = 50;

std::atomic<bool> interrupt_seen = false;
std::atomic<bool> progress_shown = false;

void on_interrupt(int) {
  interrupt_seen = true;
  reader::cancel();
}

}  // namespace

void catch_interrupts() {
  struct sigaction action {};
  action.sa_handler = on_interrupt;
  action.sa_flags = SA_RESETHAND | SA_RESTART;
  sigaction(SIGINT, &action, nullptr);
}

bool interrupted() { return interrupt_seen; }

void show_progress(const std::string& subject, std::string_view activity, int percent) {
  static const bool on_terminal = isatty(STDERR_FILENO) != 0;
  if (!on_terminal) return;
  const std::string name =
      reader::printable(std::filesystem::path(subject).filename().string()).substr(0, longest_subject);
  std::cerr << erase_line << name << ": " << activity << ' ' << percent << '%';
  progress_shown = true;
}

void clear_progress() {
  if (progress_shown.exchange(false)) std::cerr << erase_line;
}

void complain(std::string_view message) {
  clear_progress();
  std::cerr << "zelk: " << reader::printable(message) << '\n';
}

}  // namespace zelk::cli
