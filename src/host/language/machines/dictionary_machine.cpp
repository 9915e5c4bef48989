// Accepts the words of the lists in the cases that their entries allow, with a possessive ending, joined by hyphens
// or slashes, and divided at the end of a line.

#include <algorithm>

#include "host/language/alphabets.h"
#include "host/language/character_classes.h"
#include "host/language/machines/token_machine.h"

namespace zelk {
namespace {

using enum LetterCase;
using WordList = PFSM_FACTORY::WordList;

bool is_inner(LetterCase letter_case) { return letter_case == inner_lower || letter_case == inner_upper; }

bool is_word(EntryFlags flags, LetterCase letter_case) {
  if (is_inner(letter_case)) return flags.has_all({EntryFlag::compounds, EntryFlag::capitalised});
  if (letter_case == lower) return flags.has(EntryFlag::lower_case);
  if (letter_case == capitalised) return flags.has(EntryFlag::capitalised);
  return flags.has(EntryFlag::upper_case);
}

bool is_possessive_s(char16_t ch, LetterCase word_case) {
  return ch == u's' || (ch == u'S' && (word_case == upper || word_case == initial));
}

// The type that tells "I am" from "1 am" also counts as a vote for English, in any word that merely begins so.
bool is_sole_language(const MachineStep& step) {
  return std::ranges::count_if(step.word_lists(),
                               [](const WordList& list) { return language_of(list.type).has_value(); }) == 1;
}

// Older print writes "Cæsar" and "manœuvre" for the lists' "Caesar" and "manoeuvre".
std::optional<Lexicon::Node> follow_spelling(const Lexicon& words, Lexicon::Node node, char16_t ch) {
  const std::optional<Lexicon::Node> as_listed = words.follow(node, ch);
  if (as_listed || (ch != u'æ' && ch != u'œ')) return as_listed;
  const std::optional<Lexicon::Node> first = words.follow(node, ch == u'æ' ? u'a' : u'o');
  return first ? words.follow(*first, u'e') : std::nullopt;
}

class WordStep {
 public:
  WordStep(TokenReading reading, MachineStep& step)
      : reading_(reading), step_(step), list_(step.word_lists()[reading.word_list]) {}

  void take_letter() {
    const LetterCase so_far = case_of(reading_);
    if (step_.is_lower) {
      if (so_far == upper || so_far == inner_upper) return;
      return follow(step_.ch, so_far == unknown ? lower : so_far == initial ? capitalised : so_far);
    }
    const char16_t small = small_letter_in(language_of(list_.type), step_.ch);
    if (so_far == unknown || so_far == initial || so_far == upper) {
      for (const char16_t other : other_small_letters(step_.ch)) follow(other, upper);
    }
    if (so_far == unknown) return follow(small, initial);
    if (so_far == initial || so_far == upper) follow(small, upper);
    if (so_far == inner_upper) follow(small, inner_upper);
    // A capital that the entry itself has.
    if (so_far == lower) follow(step_.ch, lower);
    if (so_far == initial || so_far == capitalised) follow(step_.ch, capitalised);
  }

  void take_sign() {
    const EntryFlags flags = list_.words.flags(reading_.position);
    if (step_.ch == compound_joint) return start_next_part(flags);
    follow(step_.ch, case_of(reading_));
    if (step_.ch == u'-' && case_of(reading_) != unknown) {
      offer(Phase::word_divided, reading_.position, MachineType::joiner);
    }
    if (!is_word(flags, case_of(reading_))) return;

    step_.offer_closing();
    if (step_.ch == u'\'') offer(Phase::word_apostrophe, 0, list_.type);
    // Not the en dash: between words it is far more often a misread hyphen.
    if (step_.is_any_of(u"-/—")) step_.offer(reading_at(Phase::word_joint, step_.joint()), MachineType::joiner);
  }

 private:
  void offer(Phase phase, std::uint32_t position, MachineType type) {
    step_.offer(reading_at(phase, position, case_of(reading_), reading_.word_list), type);
  }

  void follow(char16_t ch, LetterCase letter_case) {
    const std::optional<Lexicon::Node> node = follow_spelling(list_.words, reading_.position, ch);
    if (!node) return;
    const EntryFlags flags = list_.words.flags(*node);
    const bool complete = is_word(flags, letter_case);
    const bool follows_i = complete && flags.has(EntryFlag::follows_pronoun_i) && is_sole_language(step_);
    step_.offer(reading_at(Phase::word, *node, letter_case, reading_.word_list),
                follows_i ? MachineType::after_pronoun_i : list_.type, complete);
    if (ch == u'-') offer(Phase::word_divided, *node, MachineType::joiner);
    if (complete && flags.has(EntryFlag::elided)) step_.offer(reading_at(Phase::word_joint), list_.type);
  }

  void start_next_part(EntryFlags flags) {
    const LetterCase so_far = case_of(reading_);
    if (!flags.has(EntryFlag::compounds) || so_far == lower) return;
    const LetterCase next = so_far == upper || so_far == inner_upper ? inner_upper : inner_lower;
    step_.offer(reading_at(Phase::word, list_.words.root(), next, reading_.word_list), MachineType::uncounted);
  }

  const TokenReading reading_;
  MachineStep& step_;
  const WordList& list_;
};

void continue_word(TokenReading reading, MachineStep& step) {
  WordStep word(reading, step);
  if (step.is_lower || step.is_upper) {
    word.take_letter();
  } else {
    word.take_sign();
  }
}

void start_word(MachineStep& step) {
  for (std::uint32_t list = 0; list < step.word_lists().size(); ++list) {
    continue_word(reading_at(Phase::word, step.word_lists()[list].words.root(), unknown, list), step);
  }
}

}  // namespace

void advance_word(TokenReading reading, MachineStep& step) {
  switch (phase_of(reading)) {
    case Phase::word:
      return continue_word(reading, step);
    case Phase::word_divided:
      if (step.ch != line_feed) return;
      return step.offer(reading_at(Phase::word, reading.position, case_of(reading), reading.word_list),
                        MachineType::uncounted);
    case Phase::word_apostrophe:
      if (!is_possessive_s(step.ch, case_of(reading))) return;
      return step.offer(reading_at(Phase::closing), step.word_lists()[reading.word_list].type, true);
    case Phase::word_joint:
      // Two hyphens are a typewriter's dash.
      if (reading.position == hyphen_joint && step.is_any_of(u"-\n")) {
        step.offer(reading_at(Phase::word_joint), MachineType::uncounted);
      }
      [[fallthrough]];
    default:
      start_word(step);
  }
}

}  // namespace zelk
