/*
 * Takes one character from a request to a pruned list of readings. needs_main_pass decides whether
 * the shape is matched at all; the checks that follow work on whatever guesses the character then
 * holds, new or old. They share that list, best first, and look mainly at its front, so their
 * order matters: a later check sees what an earlier one left. Pruning comes last, so that a weak
 * reading can still be preferred by a check before it would be dropped.
 */
#include "engine/recognition/zpx/passes/classify_char.h"

#include <algorithm>

#include "engine/recognition/zpx/data/char_properties.h"
#include "engine/recognition/zpx/data/file_format.h"
#include "engine/recognition/zpx/passes/main_pass.h"
#include "engine/recognition/zpx/passes/verification.h"
#include "engine/recognition/zpx/runtime/engine_state.h"

namespace zelk {
namespace {

using enum ZpxCharFlag;

// Indexed by ZpxRequest::mode. The flag in done records that this search has run; the last mode
// has none, so it leaves no such mark.
struct Mode {
  ZpxCharFlags done;
  int low_resolution_good_score;
};
constexpr Mode modes[] = {{searched_narrowly, 250}, {searched_widely, 400}, {searched_fully, 200}, {{}, 1}};

constexpr int good_score_after_dictionary_change = 400;
constexpr int usual_good_score = 700;
constexpr int pruning_margin = 500;
constexpr int dotted_i_bonus = 8;

// Vietnamese letters with a dot below, whose upper accent the network would misjudge.
constexpr std::string_view dotted_below = "\x16\x17\x18\x1A\x1B\x1D\x1E";

// The score below which a reading counts as weak. The values are all at least 1, so a character
// without guesses, whose best score is 0, is weak in every mode.
int good_score(const Mode& mode) {
  if (!zpx_dictionaries_changed()) return usual_good_score;
  return zpx_in_low_resolution_mode() ? mode.low_resolution_good_score : good_score_after_dictionary_change;
}

// One reason is enough. A digit is matched again if the search of this mode has not been run on
// it, while a mere wish to retry is ignored in low resolution mode.
bool needs_main_pass(const ZPX_CHAR& character, const ZpxRequest& request) {
  const Mode& mode = modes[request.mode];
  const ZpxCharFlags flags = character.flags;
  if (request.match_if_weak && zpx_best_score(character.guesses) < good_score(mode)) return true;
  if (flags.has_any({always_match, reshaped, needs_matching})) return true;
  if (flags.has(is_new) && !flags.has_any({searched_narrowly, searched_widely, searched_fully})) return true;
  const bool is_digit = !character.guesses.empty() && zpx_char_has_class(character.guesses[0].code(), ZpxClass::digit);
  if (is_digit && !flags.has_any(mode.done)) return true;
  return (flags.has(worth_retrying) || (request.context && request.context->retry)) && !zpx_in_low_resolution_mode();
}

// A thin crossbar is all that tells "e" from "c", so each keeps the other.
void prune(ZpxGuessList& guesses) {
  // Beyond this point the threshold is above 0. A best score of 800 gives 300: a guess of 300
  // stays and one of 299 goes.
  if (zpx_best_score(guesses) <= pruning_margin) return;
  const int min_score = guesses.front().score - pruning_margin;
  const std::string_view spared = guesses.front().is_one_of("ce") ? "ce" : "";
  std::erase_if(guesses, [&](const ZPX_GUESS& guess) { return guess.score < min_score && !guess.is_one_of(spared); });
}

std::vector<int> ink_per_row(const ZPX_CHAR& character) {
  std::vector<int> ink(character.box.height());
  for (const ZPX_RUN_LIST& list : character.run_lists) {
    // Rows count from the top of the box, and at() throws when a run lies outside it.
    for (const ZPX_RUN& run : list.runs) ink.at(run.y - character.box.top) += run.length();
  }
  return ink;
}

// Looks for a thin row under a possible dot, counting rows down from the top of the box. With the
// cap line at 10, the x-line at 20 and a box from 10 to 40, the ascent is 10 and rows 5 to 12 are
// searched.
bool has_dot(const ZPX_CHAR& character, const ZpxLines& lines) {
  constexpr double min_elongation = 2.5;
  constexpr double tallest_dot = 1.8;
  const ZpxBox& box = character.box;
  if (box.height() < min_elongation * box.width()) return false;
  if (box.bottom > (lines.baseline + lines.descender_line) / 2) return false;
  const int ascent = lines.x_line - lines.cap_line;
  const int first_row = lines.x_line - ascent / 2 - box.top;
  const int last_row = std::min(lines.x_line + ascent / 4, box.bottom) - box.top;
  // At least one row must remain above the gap to hold the dot.
  if (first_row <= 0 || first_row >= last_row) return false;

  const std::vector<int> ink = ink_per_row(character);
  for (int gap = first_row; gap <= last_row; ++gap) {
    if (ink[gap] > character.stroke_width / 2) continue;
    // The first thin row decides alone. With the gap in row 5 and 3 pixels of ink in the fullest
    // row above, 4 is within 1.8 * 3 = 5.4 and passes as a dot; with the gap in row 8, 7 is not.
    const int dot_width = *std::max_element(ink.begin(), ink.begin() + gap);
    return dot_width > 0 && gap - 1 <= tallest_dot * dot_width;
  }
  return false;
}

// Needs at least one run. Null means too close to call, and the caller then leaves the guesses as
// they are.
std::optional<char> period_or_comma(const ZpxBox& box, const std::vector<ZPX_RUN>& runs) {
  // Elongations, the height over the median run, are in 64ths.
  constexpr int as_high_as_thick = 64;
  constexpr int min_doubtful_elongation = 90;
  constexpr int max_doubtful_elongation = 120;
  constexpr int tallest_doubtful_period = 7;
  constexpr int tallest_speck = 4;

  std::vector<int> lengths;
  for (const ZPX_RUN& run : runs) lengths.push_back(run.length());
  std::ranges::sort(lengths);
  const int median_run = lengths[lengths.size() / 2];
  // A scaled height of 9 over a median run of 6 gives 96, which is doubtful. The median keeps a
  // few odd rows from deciding the thickness.
  const int elongation = as_high_as_thick * zpx_environment.resolution.scaled_height(box.height()) / median_run;
  if (elongation < min_doubtful_elongation) return '.';
  if (elongation <= max_doubtful_elongation) {
    return box.height() <= tallest_doubtful_period ? std::optional('.') : std::nullopt;
  }
  const bool is_upright = runs.front().first == runs.back().first && runs.front().last == runs.back().last;
  // A speck 2 wide and 4 high, if scaling leaves its height alone, comes to 128. That is beyond
  // the doubtful range, but with matching first and last rows it still passes as a period.
  return is_upright && box.height() <= tallest_speck && elongation == 2 * as_high_as_thick ? '.' : ',';
}

}  // namespace

bool zpx_classify_char(ZPX_CHAR& character, const ZpxRequest& request) {
  // has_dot compares rows of ink with this width, so it must be set before the dot check.
  character.stroke_width = zpx_stroke_width(character);
  bool is_rejected = false;
  if (needs_main_pass(character, request)) {
    is_rejected = zpx_classify_shapes(character, request.context, request.mode);
    character.flags.set(modes[request.mode].done);
    // These requests are met now; left set, they would force another match on the next call.
    character.flags.clear({worth_retrying, reshaped, needs_matching});
  }
  // Must follow needs_main_pass, which reads this flag.
  character.flags.clear(is_new);

  zpx_one_ell_pass(character, !zpx_dictionaries_changed());
  zpx_dot_i_check(character, request.lines);
  if (zpx_accent_check_applies(character) && !character.guesses.front().is_one_of(dotted_below)) {
    zpx_verify_accents(character);
  }
  if (zpx_digit_check_applies(character)) zpx_verify_digit(character);
  zpx_period_comma(character);
  if (zpx_get_state_value(zpx_state::code_page) == windows_cyrillic) zpx_verify_cyrillic(character);
  prune(character.guesses);
  return is_rejected;
}

void zpx_dot_i_check(ZPX_CHAR& character, const ZpxLines& lines) {
  ZpxGuessList& guesses = character.guesses;
  const auto rival =
      std::ranges::find_if(guesses, [](const ZPX_GUESS& guess) { return guess.is_single() && guess.text != "i"; });
  if (lines.baseline == lines.x_line || rival == guesses.end() || !rival->is_one_of("1I|l")) return;
  if (character.run_lists.empty() || guesses.front().text == "i" || !has_dot(character, lines)) return;

  const ZPX_GUESS* known = zpx_find_guess(guesses, "i");
  const ZPX_GUESS& model = known ? *known : guesses.front();
  // With a best reading of 600, "i" is offered at 608, just enough to outrank it.
  if (zpx_add_guess(character, {"i", guesses.front().score + dotted_i_bonus, model.evidence, model.attributes})) {
    // Looked up afresh, since adding to the list can move its elements and leave the earlier
    // pointer dangling.
    zpx_find_guess(guesses, "i")->kind.set(ZpxGuessKind::dotted);
  }
}

void zpx_period_comma(ZPX_CHAR& character) {
  ZpxGuessList& guesses = character.guesses;
  // A best score of 0 also covers the empty list, so front() is only called when there is a guess.
  if (zpx_best_score(guesses) == 0 || !guesses.front().is_one_of(".,")) return;
  if (character.run_lists.size() != 1 || character.run_lists.front().runs.empty()) return;
  const std::optional<char> winner = period_or_comma(character.box, character.run_lists.front().runs);
  const char best = guesses.front().text[0];
  if (winner && *winner != best) zpx_prefer_char(character, *winner, best, ZpxEvidence::verified);
}

}  // namespace zelk
