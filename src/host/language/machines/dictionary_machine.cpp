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

bool is_turkish(const WordList& list) { return language_of(list.type) == LANGUAGES::turkish; }

bool is_possessive_s(char16_t ch, LetterCase word_case) {
  return ch == u's' || (ch == u'S' && (word_case == upper || word_case == initial));
}

// Turkish parts a name from its endings by an apostrophe, as in "Ankara'ya". Sorted, for the search by beginnings.
constexpr std::u16string_view turkish_endings[] = {
    u"a",      u"da",   u"daki", u"dan",   u"de",   u"deki",  u"den",    u"dir",  u"dur",   u"dür",   u"dır",  u"e",
    u"i",      u"in",   u"la",   u"lar",   u"lara", u"larda", u"lardan", u"ları", u"ların", u"le",    u"ler",  u"lerde",
    u"lerden", u"lere", u"leri", u"lerin", u"na",   u"nda",   u"ndaki",  u"ndan", u"nde",   u"ndeki", u"nden", u"ne",
    u"ni",     u"nin",  u"nu",   u"nun",   u"nü",   u"nün",   u"nı",     u"nın",  u"ta",    u"taki",  u"tan",  u"te",
    u"teki",   u"ten",  u"tir",  u"tur",   u"tür",  u"tır",   u"u",      u"un",   u"ya",    u"ye",    u"yi",   u"yla",
    u"yle",    u"yu",   u"yü",   u"yı",    u"ü",    u"ün",    u"ı",      u"ın"};
static_assert(std::ranges::is_sorted(turkish_endings));

// How much of an ending has been read: `length` letters, with which `ending` is the first to begin.
struct EndingPlace {
  std::uint32_t ending = 0;
  std::uint32_t length = 0;

  static constexpr std::uint32_t longest = 8;
  static EndingPlace at(std::uint32_t position) { return {position / longest, position % longest}; }
  std::uint32_t position() const { return ending * longest + length; }

  std::optional<EndingPlace> after(char16_t small) const {
    const std::u16string read = std::u16string(turkish_endings[ending].substr(0, length)) + small;
    const auto next = std::ranges::lower_bound(turkish_endings, std::u16string_view(read));
    if (next == std::end(turkish_endings) || !next->starts_with(read)) return std::nullopt;
    return EndingPlace{static_cast<std::uint32_t>(next - std::begin(turkish_endings)), length + 1};
  }
  bool is_whole() const { return turkish_endings[ending].size() == length; }
};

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
  WordStep(TokenReading reading, MachineStep& step, bool after_small_word = false)
      : reading_(reading),
        step_(step),
        list_(step.word_lists()[reading.word_list]),
        after_small_word_(after_small_word) {}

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
    if (step_.ch == u'\'' && !is_turkish_pronoun()) offer(Phase::word_apostrophe, 0, list_.type);
    // Not the en dash: between words it is far more often a misread hyphen.
    if (step_.is_any_of(u"-/—"))
      step_.offer(reading_at(Phase::word_joint, step_.joint(), case_of(reading_)), MachineType::joiner);
  }

 private:
  void offer(Phase phase, std::uint32_t position, MachineType type) {
    step_.offer(reading_at(phase, position, case_of(reading_), reading_.word_list), type);
  }

  // "O" takes its endings without an apostrophe: "o'dan" is "0'dan".
  bool is_turkish_pronoun() const {
    return is_turkish(list_) && list_.words.follow(list_.words.root(), u'o') == reading_.position;
  }

  // Romanian has the word "l", as in "să-l", and "să-I" would be as good.
  bool is_misread_l() const {
    return after_small_word_ && step_.ch == u'I' && std::ranges::any_of(step_.word_lists(), [](const WordList& list) {
             const std::optional<Lexicon::Node> l = list.words.follow(list.words.root(), u'l');
             return l && is_word(list.words.flags(*l), lower);
           });
  }

  void follow(char16_t ch, LetterCase letter_case) {
    const std::optional<Lexicon::Node> node = follow_spelling(list_.words, reading_.position, ch);
    if (!node) return;
    const EntryFlags flags = list_.words.flags(*node);
    const bool complete = is_word(flags, letter_case) && !is_misread_l();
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
  const bool after_small_word_;
};

void continue_word(TokenReading reading, MachineStep& step, bool after_small_word = false) {
  WordStep word(reading, step, after_small_word);
  if (step.is_lower || step.is_upper) {
    word.take_letter();
  } else {
    word.take_sign();
  }
}

void take_turkish_ending(TokenReading reading, MachineStep& step) {
  const EndingPlace place = EndingPlace::at(reading.position);
  if (!step.is_lower && !step.is_upper) {
    if (place.length > 0 && place.is_whole()) step.offer_closing();
    return;
  }
  const LetterCase word_case = case_of(reading);
  if (step.is_upper && word_case != upper && word_case != initial) return;
  const char16_t small = step.is_upper ? small_letter_in(LANGUAGES::turkish, step.ch) : step.ch;
  if (const std::optional<EndingPlace> next = place.after(small)) {
    step.offer(reading_at(Phase::word_apostrophe, next->position(), word_case, reading.word_list),
               step.word_lists()[reading.word_list].type, next->is_whole());
  }
}

void start_word(MachineStep& step, bool after_small_word) {
  for (std::uint32_t list = 0; list < step.word_lists().size(); ++list) {
    continue_word(reading_at(Phase::word, step.word_lists()[list].words.root(), unknown, list), step, after_small_word);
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
      if (is_turkish(step.word_lists()[reading.word_list])) return take_turkish_ending(reading, step);
      if (!is_possessive_s(step.ch, case_of(reading))) return;
      return step.offer(reading_at(Phase::closing), step.word_lists()[reading.word_list].type, true);
    case Phase::word_joint:
      // Two hyphens are a typewriter's dash.
      if (reading.position == hyphen_joint && step.is_any_of(u"-\n")) {
        step.offer(reading_at(Phase::word_joint), MachineType::uncounted);
      }
      [[fallthrough]];
    default:
      start_word(step, case_of(reading) == lower);
  }
}

}  // namespace zelk
