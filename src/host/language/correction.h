// The gate for corrections of text that has already been read. Each has a name: `zelk --set NAME=0` switches it off,
// and with Kernel.LogLevel at 4 or more the log tells which words it changed. A correction is one line of a table,
// whose order is that in which they run:
//
//   const Correction<LetterText> corrections[] = {
//       {"drop_stray_stops", [](LetterText& text) { drop_stray_stops(text.letters); }},
//   };
//   for (const auto& correction : corrections) correction.run(text);
//
// `Text` is the text and all that its corrections may go by, the page's languages above all. Beside it stands
// words_of(const Text&), which answers its words as std::vector<PrintedWord>.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "host/base/box.h"
#include "host/base/threshold.h"
#include "host/services/log.h"

namespace zelk {

struct PrintedWord {
  std::u16string text;
  I2BOX box;  // in the prepared image

  bool operator==(const PrintedWord&) const = default;
};

// Writes one line for each stretch of words that differ.
void log_corrected_words(const char* correction, std::span<const PrintedWord> before,
                         std::span<const PrintedWord> after);

template <class Text>
class Correction {
 public:
  Correction(const char* name, void (*correct)(Text&)) : is_on_(name, true), correct_(correct) {}

  void run(Text& text) const {
    if (!is_on_) return;
    if (!log_enabled(LogLevel::correction)) return correct_(text);
    const std::vector<PrintedWord> before = words_of(text);
    correct_(text);
    log_corrected_words(is_on_.name(), before, words_of(text));
  }

 private:
  BOOL_THRESHOLD is_on_;
  void (*correct_)(Text&);
};

}  // namespace zelk
