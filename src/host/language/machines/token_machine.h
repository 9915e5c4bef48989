// The inside of the word machines. A state is a small set of readings of the characters so far: a hyphen, say, may
// divide a word, join two or close the token. Each reading is fed on its own, and offers its successors to one step.
#pragma once

#include <string_view>

#include "host/language/is_one_of.h"
#include "host/language/word_machine.h"

namespace zelk {

// Where a reading stands, and what its `position` is there.
enum class Phase {
  before_word,  // the number of opening marks
  before_letters,
  before_number,

  word,             // the node in the word list
  word_divided,     // the same, after a hyphen that a line feed must follow
  word_apostrophe,  // after a complete word and an apostrophe
  word_joint,       // a Joint: another word must follow

  letters,        // how much of "Mac" has been seen; `word_list` is the Script
  letters_joint,  // a Joint

  number_lead,   // which of sign and currency have been seen
  digits,        // the last digit
  number_joint,  // a Joint
  unit,          // which unit, and how much of it
  angle,         // where in its minutes or seconds

  closing,  // the number of closing marks
};

enum Joint { plain_joint, hyphen_joint };

enum class LetterCase {
  unknown,
  lower,
  initial,  // one capital so far
  capitalised,
  upper,
  inner_lower,  // a later part of a compound
  inner_upper,
};

inline constexpr char16_t line_feed = u'\n';

constexpr TokenReading reading_at(Phase phase, std::uint32_t position = 0, LetterCase letter_case = LetterCase::unknown,
                                  std::uint32_t word_list = 0) {
  return {position, word_list, static_cast<std::uint32_t>(phase), static_cast<std::uint32_t>(letter_case)};
}
constexpr Phase phase_of(TokenReading reading) { return static_cast<Phase>(reading.phase); }
constexpr LetterCase case_of(TokenReading reading) { return static_cast<LetterCase>(reading.letter_case); }

// Collects the state that follows one character.
class MachineStep {
 public:
  MachineStep(const PFSM_FACTORY* factory, char16_t character);
  static PFSM_HANDLE start(const PFSM_FACTORY* factory, Phase phase);

  const char16_t ch;  // every apostrophe is the plain one
  const bool is_upper;
  const bool is_lower;

  bool is_any_of(std::u16string_view set) const { return is_one_of(ch, set); }
  Joint joint() const { return ch == u'-' ? hyphen_joint : plain_joint; }
  std::span<const PFSM_FACTORY::WordList> word_lists() const { return next_.factory_->word_lists(); }

  // `complete`: the token may end here.
  void offer(TokenReading reading, MachineType type, bool complete = false);
  // For a reading that is complete: the character may be a closing mark.
  void offer_closing(int marks_so_far = 0);

  PFSM_HANDLE result() const { return PFSM_HANDLE(next_); }

 private:
  PFSM next_;
  int type_rank_ = -1;
};

void advance_word(TokenReading reading, MachineStep& step);
void advance_letters(TokenReading reading, MachineStep& step);
void advance_number(TokenReading reading, MachineStep& step);

}  // namespace zelk
