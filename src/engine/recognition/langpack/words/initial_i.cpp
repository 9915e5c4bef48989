// Finds the readings that differ only in their opening strokes, and penalises those that do not fit what precedes.

#include "engine/recognition/langpack/words/initial_i.h"

#include <algorithm>
#include <cstdlib>

#include "engine/model/word/word_group.h"
#include "engine/recognition/langpack/tunables.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

INT_THRESHOLD langpack_il_word_fix{"langpack_il_word_fix", 1};  // lets the dictionaries choose between Il and ll

constexpr int penalty = 300000;
constexpr int numeral_tolerance = 60000;   // as in a face whose "I" and "l" differ a little
constexpr int case_pair_tolerance = 1000;  // of the summed class log-probabilities

enum class Strokes { none, il, Il, II, three_ending_in_l, three_ending_in_I };
constexpr Flags<Strokes> two_strokes{Strokes::il, Strokes::Il, Strokes::II};

// Gives the length of the text if it has no letter, which is still a valid start for substr.
std::size_t first_letter(std::u16string_view text) { return std::ranges::find_if(text, ChrUIsAlpha) - text.begin(); }

// Empty if there is no letter. The view points into the reading's own string.
std::u16string_view from_first_letter(const WORD_CH& reading) {
  return std::u16string_view(reading.string()).substr(first_letter(reading.string()));
}

// The run of letters and digits that begins with the first letter.
std::u16string_view head_of(const WORD_CH& reading) {
  const std::u16string_view text = from_first_letter(reading);
  return {text.begin(), std::ranges::find_if_not(text, ChrUIsAlNum)};
}

// The whole head must match: "Ill," has the head "Ill" and counts, but "Illness" gives none and is
// left to the search for case twins.
Strokes strokes_of(std::u16string_view head) {
  if (head == u"il") return Strokes::il;
  if (head == u"Il") return Strokes::Il;
  if (head == u"II") return Strokes::II;
  if (head == u"Ill" || head == u"IIl") return Strokes::three_ending_in_l;
  return head == u"IlI" || head == u"III" ? Strokes::three_ending_in_I : Strokes::none;
}

// The best of the readings that differ only in the case of an initial "i", and are about equally well classified.
struct CasePair {
  const WORD_CH* capital = nullptr;
  const WORD_CH* small = nullptr;

  // Testing one is enough: twins are offered together, one with each initial, so both pointers are
  // set or neither is.
  explicit operator bool() const { return capital != nullptr; }

  // The reading must contain a letter. On equal word_lp the one offered first stays.
  void offer(const WORD_CH& reading) {
    const WORD_CH*& best = from_first_letter(reading)[0] == u'I' ? capital : small;
    if (!best || reading.word_lp > best->word_lp) best = &reading;
  }
};

struct Findings {
  Flags<Strokes> strokes;
  bool quoted = false;
  CasePair case_pair;
};

// The first letter of the reading must be "i" or "I", as scan() ensures; anything else would be
// turned into "i" here.
void find_case_twins(const WORD_CH& reading, std::span<WORD_CH* const> earlier, CasePair& pair) {
  std::u16string twin = reading.string();
  char16_t& initial = twin[first_letter(twin)];
  initial = initial == u'i' ? u'I' : u'i';
  // The tolerance shrinks with the number of groups: 1000 for one, 250 for four. The max avoids a
  // division by zero.
  const int tolerance = case_pair_tolerance / std::max(reading.grp_count(), 1);
  for (const WORD_CH* other : earlier) {
    if (!other || other->string() != twin || std::abs(other->class_lp - reading.class_lp) > tolerance) continue;
    pair.offer(*other);
    pair.offer(reading);
  }
}

Findings scan(const WordPoset& slots) {
  Findings found;
  for (std::size_t i = 0; i < slots.size(); ++i) {
    if (!slots[i]) continue;
    const WORD_CH& reading = *slots[i];
    // A quotation mark in one reading is enough. Without a mark the search gives npos, which is
    // not below the position of a letter.
    found.quoted |= reading.string().find_first_of(u"\"„«") < first_letter(reading.string());
    const std::u16string_view head = head_of(reading);
    if (head.empty() || !is_one_of(head[0], u"iI")) continue;
    if (const Strokes strokes = strokes_of(head); strokes != Strokes::none) {
      found.strokes.set(strokes);
    } else {
      // Looking only at the slots before this one meets two twins once, when the later one is
      // scanned.
      find_case_twins(reading, std::span(slots).first(i), found.case_pair);
    }
  }
  return found;
}

// Needs a complete case pair. The small letter must pass all the tests, or the capital is
// preferred: there is a break before the word, the dictionaries do not know the capital form
// alone, no quotation mark opens it, and no capital follows, as in "iN".
bool prefers_small(const Findings& found, const WORDGRP& word) {
  const auto [capital, small] = found.case_pair;
  const std::u16string_view text = from_first_letter(*small);
  // "inc" and "inc." count as the abbreviation and get their capital; "income" does not, as a
  // letter follows.
  const bool is_inc = text.starts_with(u"inc") && (text.size() == 3 || !ChrUIsAlpha(text[3]));
  const bool only_capital_is_known = capital->from_dictionary() && !small->from_dictionary();
  return word.first_break->previous() && !only_capital_is_known && !is_inc && !found.quoted &&
         std::ranges::none_of(text, ChrUIsUpper);
}

// The top choice of the best candidate before the space in front of the word; 0 if there is none.
char16_t previous_character(const WORDGRP& word) {
  const CLUMPGRP* space = CLUMPGRP::single_group(word.first_clump()->ending_groups());
  if (!space) return null_char;
  const CLUMPGRP* best = nullptr;
  for (const CLUMPGRP& group : space->start->ending_groups()) {
    // On equal segmentation values the earlier candidate stays.
    if (!best || group.segmentation_lp > best->segmentation_lp) best = &group;
  }
  return best && best->top_choice ? best->top_choice->get_ch() : null_char;
}

// Forgets the two-stroke words that do not fit after what precedes. False when that gives no clue.
bool narrow_by_context(Findings& found, const WORDGRP& word) {
  using enum Strokes;
  // A two-stroke word is dropped only if another one remains, so narrowing cannot leave all of
  // them penalised. Those of three strokes are not touched.
  Flags<Strokes>& strokes = found.strokes;
  const char16_t previous = previous_character(word);
  const WORDBRK* previous_break = word.first_break->previous();
  // After a full stop "Il" beats both others, and "il" beats "II" where "Il" was not read.
  if (previous == u'.') {
    if (strokes.has(Il)) strokes.clear({il, II});
    if (strokes.has(il)) strokes.clear(II);
  } else if (previous_break && previous_break->line == word.first_break->line) {
    // Within a line, only a letter or digit before the space is a clue, and only without a
    // quotation mark. Then "Il" gives way to "il" or "II". On false nothing has been dropped yet.
    if (!ChrUIsAlNum(previous) || found.quoted) return false;
    if (strokes.has_any({II, il})) strokes.clear(Il);
  } else if (strokes.has_any({Il, il})) {
    strokes.clear(II);
  }
  return true;
}

void add_value(WORD_CH& reading, int change) {
  reading.word_lp += change;
  reading.confidence += change;
}

void penalise_strokes(const WordPoset& slots, Flags<Strokes> fitting) {
  for (WORD_CH* reading : slots) {
    if (!reading) continue;
    const std::u16string_view head = head_of(*reading);
    const Strokes strokes = strokes_of(head);
    if (strokes == Strokes::none) continue;
    // A two-stroke word misfits if it was dropped from the set. For three strokes, one "III" or
    // "IlI" among the slots is enough to penalise "Ill", "IIl" and "IlI", and only "III" is
    // spared.
    const bool misfits =
        two_strokes.has(strokes) ? !fitting.has(strokes) : head != u"III" && fitting.has(Strokes::three_ending_in_I);
    if (misfits) add_value(*reading, -penalty);
  }
}

void favour_case(const WordPoset& slots, const WORD_CH& preferred, const WORD_CH& other) {
  // Taken before the loop, which changes these same values. With -500 for the preferred reading
  // and -200 for the other, the gain is 300: the preferred one rises to -200 and the other falls
  // to -300200. A preferred reading that already leads gains nothing.
  const int gain = std::max(other.word_lp - preferred.word_lp, 0);
  for (WORD_CH* reading : slots) {
    if (reading && *reading == other) add_value(*reading, -penalty);
    if (reading && *reading == preferred) add_value(*reading, gain);
  }
}

constexpr std::u16string_view apostrophes = u"'’‘";

// Whether the gap after the word may be no space. The first strokes of "Illingworth" are no numeral.
bool may_go_on(const WORDGRP& word) {
  // At the end of the text there is no clump after the word, so it cannot go on.
  const CLUMP* gap = word.end_clump();
  return gap && gap->is_space() && std::ranges::any_of(gap->groups, [](const CLUMPGRP& group) {
           return std::ranges::any_of(group.choices, [](const CLASS_CH& it) { return it.get_ch() == no_space_char; });
         });
}

// "II" or "III", but not the "’ll" of "he ’ll" in capitals.
bool is_roman_numeral(const WORD_CH& reading) {
  const std::u16string& text = reading.string();
  const std::u16string_view head = head_of(reading);
  return (head == u"II" || head == u"III") && text.find_first_of(apostrophes) == std::u16string::npos;
}

// As in "I’ll".
bool contracts_i(const WORD_CH& reading) {
  const std::u16string_view text = from_first_letter(reading);
  // The length check also protects the access to the mark and the start of the verb below.
  if (text.size() < 3 || text[0] != u'I' || !is_one_of(text[1], apostrophes)) return false;
  const std::u16string_view verb(text.begin() + 2, std::find_if_not(text.begin() + 2, text.end(), ChrUIsAlNum));
  return verb == u"ll" || verb == u"ve" || verb == u"d" || verb == u"m";
}

// Whether the reading spells what the candidate covers with apostrophes and strokes.
bool takes_apart(const WORD_CH& reading, const CLUMPGRP& candidate) {
  constexpr std::u16string_view strokes = u"Il";
  const std::span<const GRPNCH> pairs = reading.pairs();
  bool has_apostrophe = false;
  for (auto pair = std::ranges::find(pairs, candidate.start, [](const GRPNCH& p) { return p.group->start; });
       pair != pairs.end(); ++pair) {
    const char16_t ch = pair->choice ? pair->choice->get_ch() : null_char;
    if (!is_one_of(ch, apostrophes) && !is_one_of(ch, strokes)) return false;
    has_apostrophe |= is_one_of(ch, apostrophes);
    // Strokes alone do not count: an "H" taken for "Il" has nothing to do with a contraction.
    if (pair->group->end == candidate.end) return has_apostrophe;
  }
  return false;
}

// "Tll" or "l’ll" for "‘I’ll".
bool mistakes_contraction(const WORD_CH& reading, const WORD_CH& contraction) {
  std::u16string text = reading.string();
  const std::size_t first = first_letter(text);
  if (first < text.size() && text[first] == u'l') {
    text[first] = u'I';
    if (text == contraction.string()) return true;
  }
  return std::ranges::any_of(reading.pairs(), [&](const GRPNCH& pair) {
    // A candidate made of a single clump is not tried, as there is nothing in it to take apart.
    return pair.group->clump_count > 1 && takes_apart(contraction, *pair.group);
  });
}

}  // namespace

void settle_numeral(const WordPoset& slots, const WORDGRP& word) {
  if (may_go_on(word)) return;
  for (const WORD_CH* numeral : slots) {
    if (!numeral || !is_roman_numeral(*numeral)) continue;
    std::u16string misread = numeral->string();
    // Every "I" is replaced, so "III." looks for "lll."; a mixed reading such as "IlI" is not
    // affected here.
    std::ranges::replace(misread, u'I', u'l');
    for (WORD_CH* reading : slots) {
      if (!reading || reading->string() != misread) continue;
      // The numeral may be classified somewhat worse and still win: against -20000 for the
      // strokes, -70000 is enough, but -90000 is not.
      if (numeral->class_lp > reading->class_lp - numeral_tolerance) add_value(*reading, -penalty);
    }
  }
}

void settle_contracted_i(const WordPoset& slots, LANGUAGES main_language) {
  if (main_language != LANGUAGES::english) return;
  for (const WORD_CH* contraction : slots) {
    if (!contraction || !contracts_i(*contraction)) continue;
    for (WORD_CH* reading : slots) {
      if (reading && mistakes_contraction(*reading, *contraction)) add_value(*reading, -penalty);
    }
  }
}

void settle_initial_i(const WordPoset& slots, const WORDGRP& word, LANGUAGES main_language) {
  const bool has_word_il = main_language == LANGUAGES::french || main_language == LANGUAGES::italian;
  // French and Italian go on even with the check switched off, since "Il" and "il" are words
  // there.
  if (!has_word_il && !langpack_dotless_i_check) return;
  Findings found = scan(slots);

  const bool two_in_doubt = has_word_il && langpack_il_word_fix && found.strokes.has_any(two_strokes);
  const bool case_in_doubt = found.case_pair && (two_in_doubt || langpack_dotless_i_check);
  const bool three_in_doubt = main_language == LANGUAGES::english &&
                              found.strokes.has_any({Strokes::three_ending_in_l, Strokes::three_ending_in_I});
  if (!two_in_doubt && !case_in_doubt && !three_in_doubt) return;
  // Narrowing comes first in the condition because it also edits the findings, which the penalties
  // below need. If the context gives no clue, only a case pair justifies going on; the two-stroke
  // words found are then all still in the set, and none of them is penalised.
  if (!narrow_by_context(found, word) && !case_in_doubt) return;

  penalise_strokes(slots, found.strokes);
  if (!case_in_doubt) return;
  const auto [capital, small] = found.case_pair;
  if (prefers_small(found, word)) {
    favour_case(slots, *small, *capital);
  } else {
    favour_case(slots, *capital, *small);
  }
}

}  // namespace zelk
