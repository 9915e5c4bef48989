// What passes between the command and the person at the terminal: progress, complaints and Ctrl-C.
#pragma once

#include <string>
#include <string_view>

namespace zelk::cli {

// From now on Ctrl-C cancels the engine's work. A second one ends the program at once.
void catch_interrupts();
bool interrupted();

// Redraws the one progress line; does nothing unless standard error is a terminal.
void show_progress(const std::string& subject, std::string_view activity, int percent);
void clear_progress();

// One line on standard error, whatever `message` holds.
void complain(std::string_view message);

}  // namespace zelk::cli
