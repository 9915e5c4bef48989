// What the three machines share: the marks around a token, and the set of readings that makes a state.

#include "host/language/word_machine.h"

#include <algorithm>
#include <iterator>

#include "host/language/character_classes.h"
#include "host/language/engine_code_page.h"
#include "host/language/lent_dictionaries.h"
#include "host/language/machines/token_machine.h"
#include "host/language/utf8.h"
#include "host/language/word_trie.h"
#include "host/services/log.h"

namespace zelk {
namespace {

constexpr std::u16string_view opening_marks = u"([{\"'`‘“”„‚«‹»›¿¡*–—";
constexpr std::u16string_view closing_marks = u".,;:!?)]}\"'”“‘»›«‹*-–—…†‡®™";
constexpr int max_opening_marks = 3;
constexpr int max_closing_marks = 4;
constexpr std::size_t max_word_lists = 16;  // as many as a reading can tell apart

// The engine's code page has all other letters.
constexpr std::u16string_view greek_letters = u"αβγδεζηθικλμνξοπρσςτυφχψωάέήίόύώϊϋΐΰΑΒΓΔΕΖΗΘΙΚΛΜΝΞΟΠΡΣΤΥΦΧΨΩΆΈΉΊΌΎΏΪΫ";

bool has_greek_words(const PFSM_FACTORY& factory) {
  return std::ranges::any_of(factory.word_lists(),
                             [](const auto& list) { return language_of(list.type) == LANGUAGES::greek; });
}

// The state takes the type that ranks highest among its readings.
int rank_of(MachineType type, bool complete) {
  // More than the highest plain rank, so that a complete document word (12) beats a user word that
  // is still unfinished (4). The two lowest types have returned by now: being complete does not
  // lift them.
  constexpr int rank_of_complete = 10;
  if (type == MachineType::uncounted) return 0;
  if (type == MachineType::joiner) return 1;
  int rank = 3;
  if (type == MachineType::document_word) rank = 2;
  if (type == MachineType::user_word) rank = 4;
  return complete ? rank + rank_of_complete : rank;
}

// Offers the step every way in which this one reading can go on. Phases are compared by their
// order, so the enumerators of Phase cannot be rearranged freely.
void advance_reading(TokenReading reading, MachineStep& step) {
  const Phase phase = phase_of(reading);
  if (phase == Phase::closing) return step.offer_closing(reading.position);
  // Positions 0 to 2 take a mark, which makes three at most. There is no return here, because the
  // same character may also begin the token itself.
  if (phase <= Phase::before_number && reading.position < max_opening_marks && step.is_any_of(opening_marks)) {
    step.offer(reading_at(phase, reading.position + 1), MachineType::uncounted);
  }
  // This test and the next are both open at the top, so the one for numbers has to come first.
  if (phase == Phase::before_number || phase >= Phase::number_lead) return advance_number(reading, step);
  if (phase == Phase::before_letters || phase >= Phase::letters) return advance_letters(reading, step);
  advance_word(reading, step);
}

}  // namespace

// Both apostrophes are fed as the plain one, so a word matches in either spelling. The case flags
// are computed from ch, which must therefore be declared before them.
MachineStep::MachineStep(const PFSM_FACTORY* factory, char16_t character)
    : ch(character == u'’' ? u'\'' : character), is_upper(ChrUIsUpper(ch)), is_lower(ChrUIsLower(ch)) {
  next_.factory_ = factory;
}

PFSM_HANDLE MachineStep::start(const PFSM_FACTORY* factory, Phase phase) {
  MachineStep step(factory, 0);
  step.offer(reading_at(phase), MachineType::letter);
  return step.result();
}

// Adds a reading to the next state unless it is there already. A repeated one can still make the
// state complete or raise its type; one that finds the state full is dropped with all it would
// have told.
void MachineStep::offer(TokenReading reading, MachineType type, bool complete) {
  const auto held = std::span(next_.readings_).first(next_.count_);
  if (std::ranges::find(held, reading) == held.end()) {
    if (next_.count_ == PFSM::max_readings) return;
    next_.readings_[next_.count_++] = reading;
  }
  next_.complete_ |= complete;

  const int rank = rank_of(type, complete);
  if (rank > type_rank_) {
    type_rank_ = rank;
    next_.type_ = type;
  } else if (rank == type_rank_ && type != next_.type_) {
    // A German and a Dutch word, both complete, rank 13 each and end up here.
    next_.type_ = MachineType::letter;  // a word of several languages speaks for none
  }
}

// Takes up to four marks, and the token may end after each of them. As uncounted ranks lowest, a
// closing mark does not outrank the type of another reading.
void MachineStep::offer_closing(int marks_so_far) {
  const bool is_greek_semicolon = ch == u'·' && next_.factory_ && has_greek_words(*next_.factory_);
  if (marks_so_far < max_closing_marks && (is_greek_semicolon || is_any_of(closing_marks))) {
    offer(reading_at(Phase::closing, marks_so_far + 1), MachineType::uncounted, true);
  }
}

// Feeds the character to all readings side by side and gathers what they offer. If none accepts
// it, the new state has no readings, which is what makes it unset.
PFSM_HANDLE PFSM_HANDLE::advance(char16_t ch) const {
  MachineStep step(state_.factory_, ch);
  for (int i = 0; i < state_.count_; ++i) advance_reading(state_.readings_[i], step);
  return step.result();
}

// An unset state has nothing to advance, so a text that is refused midway stays refused to its
// end. Empty text returns the state as it was.
PFSM_HANDLE PFSM_HANDLE::advance(std::u16string_view text) const {
  PFSM_HANDLE state = *this;
  for (const char16_t ch : text) state = state.advance(ch);
  return state;
}

// Finds the choices by trial: each candidate costs a full advance. Punctuation is left out even
// where it would be accepted.
ADVANCE_HINT PFSM_HANDLE::hint() const {
  ADVANCE_HINT next;
  const auto try_each = [&](const auto& characters) {
    for (const char16_t ch : characters) {
      if (ChrUIsAlNum(ch) && would_accept(ch)) next.add_choice(ch);
    }
  };
  try_each(engine_code_page);
  if (state_.factory_ && has_greek_words(*state_.factory_)) try_each(greek_letters);
  return next;
}

void ADVANCE_HINT::log(const char* heading) const {
  log_message(LogLevel::trace, "%s %s", heading, to_utf8(choices_).c_str());
}

void PFSM_FACTORY::setup(std::optional<LANGUAGES> language, std::span<const Dictionary* const> dictionaries,
                         const TRIE& user_words, const TRIE& doc_words) {
  // Readings refer to word lists by number, so states made before this point no longer fit.
  clear();
  const auto add_words = [&](const auto& words, MachineType type) {
    std::vector<LexiconEntry> entries;
    for (const std::u16string& word : words) std::ranges::move(entries_for(word), std::back_inserter(entries));
    if (!entries.empty()) lists_.push_back({Lexicon::compile(std::move(entries)), type});
  };
  add_words(user_words.words(), MachineType::user_word);
  add_words(doc_words.words(), MachineType::document_word);
  for (const LANGUAGES lent : {LANGUAGES::polish, LANGUAGES::russian}) {
    // Without a language, value_or yields lent itself and both lists are added; with one, only its
    // own can be, so German gets neither.
    if (language.value_or(lent) == lent) add_words(lent_words(lent), static_cast<MachineType>(lent));
  }

  for (const Dictionary* dictionary : dictionaries) {
    const std::optional<LANGUAGES> own = dictionary->language;
    // The number of a list has four bits in TokenReading, so a 17th would not fit. Dictionaries
    // come last and are the ones left out when the lists are full. One without a language passes
    // for every language. The pointers are followed unchecked, so the caller must leave out nulls.
    if ((language && own && own != language) || lists_.size() == max_word_lists) continue;
    lists_.push_back({dictionary->words, own ? static_cast<MachineType>(*own) : MachineType::letter});
  }
}

// The state keeps a pointer to this factory, which must stay in place for as long as the state is
// advanced.
PFSM_HANDLE PFSM_FACTORY::get_dict_machine() const { return MachineStep::start(this, Phase::before_word); }
PFSM_HANDLE PFSM_FACTORY::get_alpha_machine() const { return MachineStep::start(this, Phase::before_letters); }
PFSM_HANDLE PFSM_FACTORY::get_number_machine() const { return MachineStep::start(this, Phase::before_number); }

}  // namespace zelk
