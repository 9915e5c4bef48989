// Accepts any letters of one script in small, Capitalised or CAPITAL form. Each part after an apostrophe, hyphen,
// slash, full stop or Catalan middle dot has a script and case of its own, as has the rest of a name after "Mc" or
// "Mac".

#include <optional>

#include "host/language/character_classes.h"
#include "host/language/machines/token_machine.h"

namespace zelk {
namespace {

using enum LetterCase;

enum NamePrefix { no_prefix, seen_m, seen_ma, seen_prefix };

NamePrefix prefix_after(TokenReading reading, char16_t ch) {
  if (case_of(reading) == unknown) return ch == u'M' ? seen_m : no_prefix;
  if (reading.position == seen_m && ch == u'a') return seen_ma;
  return (reading.position == seen_m || reading.position == seen_ma) && ch == u'c' ? seen_prefix : no_prefix;
}

std::optional<LetterCase> case_after(TokenReading reading, bool capital) {
  const LetterCase so_far = case_of(reading);
  if (so_far == unknown || reading.position == seen_prefix) return capital ? initial : lower;
  if (so_far == initial) return capital ? upper : capitalised;
  return capital == (so_far == upper) ? std::optional(so_far) : std::nullopt;
}

}  // namespace

void advance_letters(TokenReading reading, MachineStep& step) {
  if (step.is_lower || step.is_upper) {
    const std::optional<LetterCase> next = case_after(reading, step.is_upper);
    const std::uint32_t script = static_cast<int>(ChrUGetChrInfo(step.ch).value_or(ChrInfo{}).script);
    if (next && (phase_of(reading) != Phase::letters || reading.word_list == script)) {
      step.offer(reading_at(Phase::letters, prefix_after(reading, step.ch), *next, script), MachineType::letter, true);
    }
  } else if (phase_of(reading) == Phase::letters) {
    step.offer_closing();
    if (!step.is_any_of(u"'-./—·")) return;
    step.offer(reading_at(Phase::letters_joint, step.joint()),
               step.ch == u'\'' ? MachineType::letter : MachineType::joiner);
  } else if (phase_of(reading) == Phase::letters_joint && reading.position == hyphen_joint && step.is_any_of(u"-\n")) {
    step.offer(reading_at(Phase::letters_joint), MachineType::uncounted);
  }
}

}  // namespace zelk
