// Turns a complete path of the word search into a reading, classed by the machine states that it went through.

#include "engine/model/choice/choice_order.h"
#include "engine/model/clump/lattice_choices.h"
#include "engine/recognition/chop/chop_manager.h"
#include "engine/recognition/core/viterbi/top_choice_words.h"
#include "engine/recognition/core/word_search/search_steps.h"
#include "engine/recognition/core/word_search/string_match.h"
#include "engine/recognition/langpack/language_pack.h"
#include "host/language/character_classes.h"
#include "host/services/log.h"

namespace zelk {
namespace {

// Walks a finished path back from its last state to the root, pairing each candidate with the
// choice read from it while a census tallies the machine states passed. Wildcard steps first have
// their clumps cut to yield real choices, so building a reading can change the clumps. The pairs
// are then put into reading order, set up as a reading, described from the census, given a
// confidence and filed among the readings found before.
BOOL_THRESHOLD trace_replaced_reading{"wildcard_trace_replaced", false};  // writes to the log

// A hyphen that divides the word at the end of a line does not count.
bool has_inner_punctuation(const WORD_CH& reading) {
  // Letters or digits must stand on both sides of the sign: "well-known" is true at the k, while
  // "(ab)" and "end." stay false because nothing alphanumeric follows the break.
  bool begun = false;
  bool broken = false;
  for (const auto& [group, choice] : reading.pairs()) {
    const char16_t ch = choice->get_ch();
    if (ChrUIsAlNum(ch)) {
      if (broken) return true;
      begun = true;
    } else if (begun && ch != null_char && ch != reject_char && ch != no_space_char) {
      broken |= !(ch == u'-' && is_line_end(group->end));
    }
  }
  return false;
}

// Takes the steps of a path from the last to the first.
class Census {
 public:
  void count(const SEARCH_STATE& state) {
    switch (state.type) {
      case MachineType::digit:
        ++digits_;
        break;
      case MachineType::mixed:
        ++mixed_;
        break;
      case MachineType::user_word:
        count_letter_of(WordClass::USER_DICT);
        break;
      case MachineType::document_word:
        count_letter_of(WordClass::DOC_DICT);
        break;
      case MachineType::joiner:
        // The walk runs backwards, so letters counted by now stand after the joiner. A joiner
        // behind the last letter sets nothing.
        has_punctuation_ |= letters_ > 0;
        break;
      case MachineType::unit_prefix:
      case MachineType::unit_suffix:
        has_unit_ = true;
        break;
      default:
        // Relies on the order of the enum: the types before digit are taken as those of words.
        // Types that no branch names add nothing to the census.
        if (state.type < MachineType::digit || state.type == MachineType::after_pronoun_i) count_word_character(state);
    }
  }

  void describe(WORD_CH& reading) const {
    reading.language = language_;
    reading.word_class = word_class(reading);
    reading.counted_length = std::max(1, letters_ + digits_ + mixed_);
  }

 private:
  void count_letter_of(WordClass list) {
    // The first class to arrive belongs to the latest letters of the word, and it stays. Earlier
    // letters only add to the count.
    if (dictionary_class_ == WordClass::INT_DICT) dictionary_class_ = list;
    ++letters_;
  }

  void count_word_character(const SEARCH_STATE& state) {
    if (state.choice && is_one_of(state.choice->get_ch(), u"-/:")) {
      has_punctuation_ = true;
    } else if (state.type == MachineType::after_pronoun_i) {
      count_letter_of(WordClass::POST_I);
      language_ = LANGUAGES::english;
    } else if (letters_++ == 0 && language_of(state.type)) {
      // Only the last letter of the word gets here, since the test counts each letter as it
      // checks. The class is still INT_DICT then, so no other class is overwritten.
      dictionary_class_ = WordClass::SYS_DICT;
      language_ = language_of(state.type);
    }
  }

  WordClass word_class(const WORD_CH& reading) const {
    if (mixed_ > 0 || (digits_ > 0 && letters_ > 0)) return WordClass::MIXED;
    // Unit states add to neither count, so two digits with a unit leave letters_ at 0 and give
    // UNITNUM rather than MIXED.
    if (digits_ > 0) return has_unit_ ? WordClass::UNITNUM : WordClass::PURENUM;
    const bool has_parts = reading.is_compound() || (has_punctuation_ && has_inner_punctuation(reading));
    return letters_ > 0 && has_parts ? WordClass::COMPOUND : dictionary_class_;
  }

  int letters_ = 0;
  int digits_ = 0;
  int mixed_ = 0;
  bool has_unit_ = false;
  bool has_punctuation_ = false;
  WordClass dictionary_class_ = WordClass::INT_DICT;
  std::optional<LANGUAGES> language_;
};

// Cuts the clumps of a wildcard step to spell its characters. Empty when that fails.
std::vector<GRPNCH> realise_wildcard(const SEARCH_STATE& state, int font, POLY_REGN& region) {
  CLUMP* const first = state.group->start;
  CLUMP* const end = state.wildcard_end_group->end;
  if (const auto replaced = trace_replaced_reading ? top_choice_search(first, end) : nullptr)
    log_message(LogLevel::trace, "wildcard for %s", replaced->debug_str().c_str());
  // The cut must come before the match, which can only use candidates that exist by then. Either
  // one can fail, and both failures end in an empty result.
  if (!chop_mgr.chop_for_string(state.generated.to_wide(), first, end, font, region)) return {};
  return match_string_groups(state.generated.to_wide(), first, end);
}

// Gives a deleted candidate something to contribute to the reading. The new choice is handed over
// to the candidate's own list, and the caller only keeps a pointer.
CLASS_CH* read_as_nothing(CLUMPGRP& group) {
  return insert_choice_into_poset(std::make_unique<CLASS_CH>(null_char, CLASSIFIER_NAME::WILDCARD, unset_lp),
                                  group.choices);
}

// By falling score, and of equals the cheaper first. Of two that spell the same the lower goes.
void file_reading(std::unique_ptr<WORD_CH> reading, WORD_CH_LIST& readings) {
  // The negated cost settles ties: at equal scores a cost of 3 gives -3 and stands above a cost of
  // 5 with -5.
  const auto standing = [](WORD_CH& of) { return std::pair(LANGPACK::total_score(of), -of.priority); };
  auto place = readings.begin();
  while (place && standing(*place) > standing(*reading)) ++place;
  const WORD_CH& filed = *place.insert(std::move(reading));

  // The first search finds the higher of two equal spellings and the second the lower, which may
  // be the one just filed. One removal is enough because each filing leaves no repeat behind.
  auto first = std::find(readings.begin(), readings.end(), filed);
  if (auto second = std::find(++first, readings.end(), filed)) second.erase();
}

}  // namespace

bool state_to_word(const SEARCH_STATE& last, WORD_CH_LIST& readings, int font, POLY_REGN& region) {
  Census census;
  std::vector<GRPNCH> pairs;
  pairs.reserve(last.depth);
  for (const SEARCH_STATE* state = &last; state->parent; state = state->parent) {
    census.count(*state);
    if (state->wildcard_end_group) {
      const std::vector<GRPNCH> pieces = realise_wildcard(*state, font, region);
      if (pieces.empty()) return false;
      // The pieces come in reading order and go in backwards, so that the single reversal after
      // the loop puts the whole path right.
      pairs.insert(pairs.end(), pieces.rbegin(), pieces.rend());
    } else {
      // A step with a candidate but no choice is a deletion. The joint of a compound has no
      // candidate but does have a choice, so its null group is not dereferenced here.
      pairs.push_back({state->group, state->choice ? state->choice : read_as_nothing(*state->group)});
    }
  }
  std::ranges::reverse(pairs);

  auto reading = std::make_unique<WORD_CH>();
  // A failed setup drops the path but still answers true, since false is kept for a wildcard step
  // that could not be realised.
  if (!reading->setup(pairs)) return true;
  reading->source = WordSource::SYS_DICT;
  reading->priority = last.cost;
  census.describe(*reading);
  langpack.compute_confidence(*reading);
  file_reading(std::move(reading), readings);
  return true;
}

}  // namespace zelk
