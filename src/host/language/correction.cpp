/*
 * Logs each stretch in which the words before and after a correction differ. log_corrected_words
 * drops what both lists have in common at the front, lets first_difference measure the stretch
 * that follows, logs it and goes on behind it. Words are equal only if their boxes are, too, so
 * one that merely moved is also logged.
 */
#include "host/language/correction.h"

#include <algorithm>
#include <cstddef>

#include "host/language/utf8.h"

namespace zelk {
namespace {

// How many words must be left out of each side until the two agree again.
struct Difference {
  std::size_t before;
  std::size_t after;
};

// Tries the smallest number of left-out words first. For "x b c" and "y z b c" the sums 1 and 2
// find nothing, and 3 finds "b" behind one word and two.
Difference first_difference(std::span<const PrintedWord> before, std::span<const PrintedWord> after) {
  for (std::size_t sum = 1; sum < before.size() + after.size(); ++sum) {
    for (std::size_t left_out = 0; left_out <= sum; ++left_out) {
      const std::size_t put_in = sum - left_out;
      if (left_out < before.size() && put_in < after.size() && before[left_out] == after[put_in])
        return {left_out, put_in};
    }
  }
  // Nothing agrees any more, or one side is empty: the rest of both is one difference, and the
  // caller's loop ends.
  return {before.size(), after.size()};
}

std::string quoted(std::span<const PrintedWord> words) {
  std::u16string text;
  for (const PrintedWord& word : words) text += (text.empty() ? u"" : u" ") + word.text;
  return '"' + to_utf8(text) + '"';
}

I2BOX box_around(std::span<const PrintedWord> words) {
  I2BOX box;
  for (const PrintedWord& word : words) box |= word.box;
  return box;
}

}  // namespace

void log_corrected_words(const char* correction, std::span<const PrintedWord> before,
                         std::span<const PrintedWord> after) {
  while (true) {
    const auto same = std::ranges::mismatch(before, after);
    before = before.subspan(same.in1 - before.begin());
    after = after.subspan(same.in2 - after.begin());
    if (before.empty() && after.empty()) return;
    const Difference changed = first_difference(before, after);
    const auto old_words = before.first(changed.before);
    const auto new_words = after.first(changed.after);
    // Words that were only put in have no old place, so their own is given.
    const I2BOX box = box_around(old_words.empty() ? new_words : old_words);
    log_message(LogLevel::correction, "%s: %s -> %s at %s", correction, quoted(old_words).c_str(),
                quoted(new_words).c_str(), value_text(box).c_str());
    before = before.subspan(changed.before);
    after = after.subspan(changed.after);
  }
}

}  // namespace zelk
