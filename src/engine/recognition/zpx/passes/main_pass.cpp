/*
 * Turns the matches of a shape into scored guesses. classify_matches lets the network adjust the
 * scores, derives a floor from the result and hands the list to a GuessMaker, which goes through
 * it in order and offers the matches and their alternates to the character. The maker's floor and
 * best score change on the way, so what a match yields depends on those before it. A rejection by
 * the network is only reported: the guesses are made all the same.
 */
#include "engine/recognition/zpx/passes/main_pass.h"

#include <algorithm>

#include "engine/recognition/zpx/data/char_properties.h"
#include "engine/recognition/zpx/runtime/engine_state.h"
#include "engine/recognition/zpx/shape/builtin_data.h"

namespace zelk {
namespace {

constexpr int alternate_step = 2;  // each further reading of one match scores this much less
constexpr int verdict_margin = 120;
constexpr double widest_zero = 0.82;
constexpr int italic_attribute_index = 1;

// A code without any of these is only matched for the sake of its alternates.
constexpr ZpxClasses classes_of_readings = ZpxClasses::from_bits(0xFFFF);

bool only_starts_words(int code) {
  return zpx_is_recognisable(code) && zpx_char_has_class(code, ZpxClass::leading_only) &&
         !zpx_char_has_class(code, {ZpxClass::inner, ZpxClass::trailing, ZpxClass::standalone});
}

// The prototype's own posture comes first; the slant is consulted only when that is left to
// measurement, and it too may leave the question open.
ZpxAttribute italic_attribute(const ZPX_MATCH& match, int slant) {
  ZpxPosture posture = match.prototype->posture();
  if (posture == ZpxPosture::measured) posture = zpx_char_reference_class(slant, match.code);
  if (posture == ZpxPosture::measured) return ZpxAttribute::unset;
  return posture == ZpxPosture::italic ? ZpxAttribute::yes : ZpxAttribute::no;
}

// Shape files can hold prototypes of what is no character. These two end the list of matches.
std::optional<ZpxCharFlag> flag_of_verdict(int code) {
  if (code == zpx_lower_verdict_code) return ZpxCharFlag::near_lower_verdict;
  if (code == zpx_upper_verdict_code) return ZpxCharFlag::near_upper_verdict;
  return std::nullopt;
}

ZpxSpelling spelling_of(int code) { return {{static_cast<char>(code)}, zpx_char_weight(code)}; }

// pattern_ is prepared once for a match and reused for its alternates, which therefore share its
// evidence and attributes.
class GuessMaker {
 public:
  GuessMaker(ZPX_CHAR& character, ZpxGuessFilter filter) : character_(character), filter_(filter) {
    if (filter.allowed) pattern_.kind = ZpxGuessKind::from_allowed_list;
  }

  int best_score() const { return best_score_; }

  void add_match(const ZPX_MATCH& match, int slant, bool verbatim) {
    if (match.score < filter_.min_score) return;
    // Starts over, as pattern_ still holds the evidence of the previous match.
    pattern_.evidence = ZpxEvidence::template_match;
    // A verbatim code is given the expected weight, so it loses nothing in add, and it skips the
    // verdicts and alternates.
    if (verbatim) return add({{static_cast<char>(match.code)}, character_.expected_weight}, match.score);
    if (!filter_.starts_word && only_starts_words(match.code)) return;
    pattern_.evidence.set(ZpxEvidence::verified, match.network_checked);
    pattern_.attributes[italic_attribute_index] = italic_attribute(match, slant);

    if (const std::optional<ZpxCharFlag> flag = flag_of_verdict(match.code)) note_verdict(match, *flag);
    if (match.code < zpx_first_ligature) {
      if (may_stand_itself(match.code)) add(spelling_of(match.code), match.score, filter_.min_score);
      add_alternates(match.code, match.score);
    } else if (!character_.no_ligatures) {
      // A ligature is not offered as a single code but spelled out, and here the floor holds for
      // the spellings too.
      add_series(zpx_char_components(match.code, ZpxAlternate::components), match.score, filter_.min_score);
    }
  }

 private:
  // Nothing that matched worse than such a prototype is worth offering.
  void note_verdict(const ZPX_MATCH& match, ZpxCharFlag flag) {
    // With a best score of 500, a verdict at 400 lies within the margin and sets the flag. Before
    // anything has been added there is nothing to compare with.
    if (best_score_ > 0 && best_score_ - match.score < verdict_margin) character_.flags.set(flag);
    // This can only raise the floor, since add_match has already turned away lower scores.
    filter_.min_score = match.score;
  }

  bool may_stand_itself(int code) const {
    // The allowed characters limit the code itself; its alternates are not checked against them.
    return zpx_char_has_class(code, classes_of_readings) &&
           (!filter_.allowed || filter_.allowed->find(static_cast<char>(code)) != std::string_view::npos);
  }

  bool wants_marked_alternates() const {
    return std::ranges::any_of(character_.run_lists,
                               [](const ZPX_RUN_LIST& list) { return list.flags.has(ZpxRunFlag::wants_alternates); });
  }

  // A shape 40 high is wide from 33 on, as 0.82 * 40 is 32.8. This reads the current front of the
  // list, which is why add_match offers a code before its alternates.
  bool is_wide_g() const {
    return !character_.guesses.empty() && character_.guesses.front().text == "G" &&
           character_.box.width() >= widest_zero * character_.box.height();
  }

  void add_alternates(int code, int score) {
    using enum ZpxAlternate;
    if (zpx_char_has_mark3(code, marked_run_list) && wants_marked_alternates()) {
      // One above the best so far: after 600 a spelling of the expected weight gets 601, and once
      // that is added the next gets 602.
      for (const ZpxSpelling& spelling : zpx_char_components(code, marked_run_list)) add(spelling, best_score_ + 1);
    }
    if (zpx_char_has_mark3(code, related_code)) add(spelling_of(zpx_char_related_code(code)), score - alternate_step);
    if (zpx_char_has_mark3(code, components)) {
      std::vector<ZpxSpelling> spellings = zpx_char_components(code, components);
      if (is_wide_g()) std::erase_if(spellings, [](const ZpxSpelling& spelling) { return spelling.text == "0"; });
      add_series(spellings, score);
    }
    // add_series takes off a step before its first spelling, so for a match of 600 these begin at
    // 596, behind the first component at 598.
    if (zpx_char_has_mark3(code, code_list)) add_series(zpx_char_components(code, code_list), score - alternate_step);
  }

  void add_series(const std::vector<ZpxSpelling>& spellings, int score, int min_score = 0) {
    for (const ZpxSpelling& spelling : spellings) add(spelling, score -= alternate_step, min_score);
  }

  void add(const ZpxSpelling& spelling, int score, int min_score = 0) {
    pattern_.text = spelling.text;
    // An unexpected weight costs a sixteenth, so 640 becomes 600. The floor is applied after this
    // loss.
    pattern_.score = spelling.weight == character_.expected_weight ? score : score - score / 16;
    if (pattern_.score < min_score || !zpx_add_guess(character_, pattern_)) return;
    best_score_ = std::max(best_score_, pattern_.score);
  }

  ZPX_CHAR& character_;
  ZpxGuessFilter filter_;
  ZPX_GUESS pattern_;
  int best_score_ = 0;
};

bool classify_matches(ZPX_CHAR& character, ZpxMatches matches, const ZpxContext* context,
                      std::optional<std::string_view> allowed) {
  // Verdicts belong to a single matching, so those of an earlier one must go.
  character.flags.clear({ZpxCharFlag::near_lower_verdict, ZpxCharFlag::near_upper_verdict});
  const int score = zpx_match_with_network(matches, character);
  if (score == 0) return false;
  // Computed after the network call, which can change the margin. A score of 700 with a margin of
  // 300 gives 400, cut to a fifth of the score, 140; with a margin of 600 it gives 100.
  const int min_score = std::clamp(score - matches.margin, 0, score / 5);
  // A character at the context's position counts as the start of a word, which lets in the codes
  // that only_starts_words would hold back.
  zpx_matches_to_guesses(character, matches, {min_score, context && context->position == character.box.left, allowed});
  return matches.network_rejected;
}

}  // namespace

bool zpx_classify_shapes(ZPX_CHAR& character, const ZpxContext* context, int mode) {
  return classify_matches(character, zpx_match_shapes(character, context, mode), context, std::nullopt);
}

// An empty string of allowed characters puts no restriction on the guesses.
bool zpx_classify_shapes_alt(ZPX_CHAR& character, const ZpxContext* context, std::string_view allowed, int count) {
  return classify_matches(character, zpx_match_shapes_alt(character, allowed, count), context,
                          allowed.empty() ? std::nullopt : std::optional(allowed));
}

int zpx_matches_to_guesses(ZPX_CHAR& character, const ZpxMatches& matches, ZpxGuessFilter filter) {
  // The first match decides for the whole list.
  const bool verbatim =
      zpx_environment.arabic && !matches.list.empty() && matches.list.front().code == zpx_arabic_mask_code;
  GuessMaker maker(character, filter);
  for (const ZPX_MATCH& match : matches.list) maker.add_match(match, matches.slant, verbatim);
  return maker.best_score();
}

}  // namespace zelk
