/*
 * Connects the engine to the program's classifier interface. csel_init chooses language and
 * resolution and loads the engine, and the classify calls do nothing until that has succeeded.
 * Reading a glyph turns its image into a segment, collects answers, adjusts them and inserts them
 * as choices, while flags on the glyph's group record slant and position. The engine, the page
 * settings and the accent check are shared by all calls, and csel_end_recog discards only the
 * engine.
 */
#include "engine/recognition/csel/callbacks.h"

#include <algorithm>
#include <optional>
#include <vector>

#include "engine/model/choice/ravlin_code.h"
#include "engine/model/clump/candidate.h"
#include "engine/model/clump/subline_check.h"
#include "engine/recognition/csel/accents/accent_check.h"
#include "engine/recognition/csel/engine_driver.h"
#include "engine/recognition/csel/features/slant_score.h"
#include "engine/recognition/csel/glyph_tests.h"
#include "engine/run/global_info.h"
#include "host/base/threshold.h"
#include "host/services/files.h"
#include "host/services/settings.h"

namespace zelk {
namespace {

using csel::Answer;
using csel::AnswerList;

INT_THRESHOLD csel_num1_fix{"csel_num1_fix", 1};        // no "1" without a flag or foot
INT_THRESHOLD csel_letterD_fix{"csel_letterD_fix", 1};  // "D" for an "O" with square corners
INT_THRESHOLD csel_letterl_fix{"csel_letterl_fix", 1};  // no "l" for the stem of a letter that lies beside its mark
INT_THRESHOLD csel_letterJ_fix{"csel_letterJ_fix", 1};  // no "3" where "J" is offered

constexpr int finest_dpi = 1200;
constexpr int coarsest_dpi = 38;         // the resolution factor goes up to 31
constexpr int worst_usable_rating = 63;  // anything worse is a reject

// A perfect score is rated 0, and each 100 more one worse.
constexpr int worst_csel_rating = 124;
constexpr int perfect_score = -2800;
constexpr int scores_per_rating = 100;
constexpr int last_rated_code = 478;  // the last that a choice converts to

// Empty before csel_init and after csel_end_recog, so it must be tested before it is dereferenced.
std::optional<csel::Engine> engine;
// Outlives the engine. A setup without a resolution or without languages keeps what an earlier one
// stored here.
csel::PageControl page;
csel::AccentCheck accent_check;

bool engine_is_ready() { return engine && engine->is_ready(); }

// The main western languages have priority, and among equals English gives way, as it has the fewest letters.
LANGUAGES leading_language(std::span<const LANGUAGES> languages) {
  // Neither of these two codes stands for a language that the engine reads.
  constexpr LANGUAGES last_with_priority{12};
  constexpr LANGUAGES exception{8};
  const auto has_priority = [](LANGUAGES language) { return language <= last_with_priority && language != exception; };
  // The list must not be empty, as its first entry is the starting pick. A language with priority
  // replaces one without, whatever their codes.
  LANGUAGES best = languages.front();
  for (const LANGUAGES language : languages.subspan(1)) {
    const bool equals = has_priority(language) == has_priority(best);
    if (equals ? best == LANGUAGES::english || language < best : has_priority(language)) best = language;
  }
  return best;
}

RavlinLanguage language_for(std::span<const LANGUAGES> languages) {
  // Zero or more forces that language whatever the caller asks for, so csel_can_read then tests
  // the forced language too. A negative value leaves the choice to the list.
  const int forced = sts_SpellLang;
  if (forced < 0 && languages.empty()) return page.language;
  const LANGUAGES language = forced >= 0 ? LANGUAGES{forced} : leading_language(languages);
  return static_cast<RavlinLanguage>(GlobalInfo::lang_to_ravlin(language));
}

// The sublines are moved to count from the top of the box: a baseline at 130 becomes 30 when the
// box starts at 100. A group without a first clump gets no sublines.
segment_struct segment_of(const PIXELS& image, const CLUMPGRP& group) {
  return pixels_to_segment(image, group.start ? group.start->sublines.shifted(-group.box.top) : Sublines{});
}

// Those of its clumps or, when it has only one, of that clump's outlines.
std::vector<I2BOX> piece_boxes(const CLUMPGRP& group) {
  // The group must have a first clump; is_stem_beside_mark makes sure of that before it calls
  // this.
  std::vector<I2BOX> boxes;
  if (group.end && group.end != group.start->next()) {
    for (const CLUMP& clump : group.clumps()) boxes.push_back(clump.box);
  } else {
    for (const POLY_BASE& outline : group.start->outlines) boxes.push_back(outline.box);
  }
  return boxes;
}

// A stem with a separate mark to the right of its middle is a broken letter, or an "l" and a dot.
bool is_stem_beside_mark(const CLUMPGRP& group) {
  if (!group.start) return false;
  const I2BOX& box = group.box;
  // In a box 40 wide and 100 high at the origin, a mark starts right of 20, lies between rows 25
  // and 75, and is over 2 pixels in one direction at least. A stem ends left of 30 and is over 80
  // high.
  const auto is_mark = [&](const I2BOX& piece) {
    return piece.left > (box.left + box.right) / 2 && piece.top > (3 * box.top + box.bottom) / 4 &&
           piece.bottom < (box.top + 3 * box.bottom) / 4 && (piece.width() > 2 || piece.height() > 2);
  };
  const auto is_stem = [&](const I2BOX& piece) {
    return piece.right < (box.left + 3 * box.right) / 4 && 10 * piece.height() > 8 * box.height();
  };
  const std::vector<I2BOX> pieces = piece_boxes(group);
  return std::ranges::count_if(pieces, is_mark) == 1 && std::ranges::count_if(pieces, is_stem) == 1;
}

// Both flags are written each time, so a score of 0 also clears votes left from an earlier
// reading. Anything but an ASCII letter or digit scores 0.
void vote_on_slant(CLUMPGRP& group, Ravlin best, int slant_class) {
  const int score = csel::cs_is_ascii_alnum(best) ? csel::cs_slant_score(slant_class, best) : 0;
  group.set_flag(CLUMPGRP_FLAGS::italic_vote, score > 0);
  group.set_flag(CLUMPGRP_FLAGS::upright_vote, score < 0);
}

// Mends the engine's typical confusions.
AnswerList corrected(const AnswerList& answers, const segment_struct& segment, const CLUMPGRP& group) {
  // Looked up in the whole list beforehand, so a "J" that ranks below the "3" still removes it.
  const bool offers_j = std::ranges::count(answers, ravlin('J'), &Answer::code) > 0;
  const bool is_number_sign = group.start && group.start->flag(CLUMP_FLAGS::number_sign);
  bool has_become_d = false;
  AnswerList kept;
  for (Answer answer : answers) {
    Ravlin& code = answer.code;
    if (is_number_sign && (code == '*' || code == '4')) code = ravlin('#');
    if (code == '1' && csel_num1_fix != 0 && csel::cs_one_test(segment)) continue;
    if (code == '3' && csel_letterJ_fix != 0 && offers_j) continue;
    if ((code == '0' || code == 'O' || code == 'o') && csel_letterD_fix != 0) {
      // The first of these answers that turns into "D" stands for all of them: "O", "o" and "0" in
      // one list leave a single "D", not three.
      if (has_become_d) continue;
      has_become_d = csel::cs_d_test(segment);
      if (has_become_d) code = ravlin('D');
    }
    kept.push_back(answer);
  }
  // May be empty when every answer was dropped; the caller then inserts a reject.
  return kept;
}

// The engine must be ready. A score of -2500 gives 300 / 100 = 3, and scores of 9600 or more end
// at 124. A choice whose code is out of range, or for which the engine has no score, gets 124 as
// well.
int cs_rate_as(const csel::PreparedSegment& prepared, const CLASS_CH& choice) {
  const Ravlin code = RavlinChrConv::CLASS_CH2Ravlin(choice, 0, true).code;
  if (number_of(code) > last_rated_code) return worst_csel_rating;
  const std::optional<int> score = engine->cs_classify_as(code, prepared);
  return score ? std::clamp((*score - perfect_score) / scores_per_rating, 0, worst_csel_rating) : worst_csel_rating;
}

}  // namespace

CLASSIFIER_NAME csel_init(const ClassifierSetup& setup) {
  // 300 dpi gives a factor of 4. The clamp keeps the factor between 1 and 31, and a resolution of
  // 0 means unknown.
  if (setup.dpi != 0) page.resolution_factor = finest_dpi / std::clamp(setup.dpi, coarsest_dpi, finest_dpi);
  page.language = language_for(setup.languages);
  // The engine is built anew only when there is none or the data folder has changed. Setup and
  // page settings are applied either way, after `page` has been filled in above.
  if (const std::string folder = kRecGetDataPathU8(); !engine || engine->data_folder() != folder) {
    engine.emplace(folder);
  }
  engine->cs_engine_setup();
  return engine->cs_engine_page(page) ? CLASSIFIER_NAME::CSEL : CLASSIFIER_NAME::UNKNOWN;
}

bool csel_can_read(std::span<const LANGUAGES> languages) {
  const auto has_files = [](LANGUAGES language) {
    return engine->fxem_chlang(language_for({&language, 1})) != nullptr;
  };
  // The readiness test has to come first, as has_files dereferences the engine. An empty list of
  // languages counts as readable.
  return engine_is_ready() && std::ranges::all_of(languages, has_files);
}

void csel_debug(int) {}

void csel_classify_pixels(const Glyph& glyph, CLASS_CH_LIST& choices) {
  if (!engine_is_ready()) return;
  CLUMPGRP& group = glyph.group;
  const segment_struct segment = segment_of(glyph.image, group);
  const csel::PreparedSegment prepared = engine->prepare(segment);
  // verify_sublines is true for a character that does not suit the lines, so it is negated here to
  // say which codes fit.
  AnswerList answers =
      engine->cs_classify_segment(prepared, [&](Ravlin code) { return !verify_sublines(code, group); });
  // The whole list gives way to one default reject. Its rating of 255 is beyond the worst usable
  // one, so it cannot pass as a confident answer.
  if (csel_letterl_fix == 1 && answers.front().code == 'l' && is_stem_beside_mark(group)) answers = {Answer{}};
  accent_check.cs_verify_accents(segment, answers, page.language);
  vote_on_slant(group, answers.front().code, prepared.segment.slant_class);
  // Alternates are only appended, so the best answer stays in front for the position check below.
  // They are added before the corrections, which therefore apply to them too, as when "o" has
  // brought in a "0".
  cs_add_alternates(answers);
  group.set_flag(CLUMPGRP_FLAGS::bad_sublines, verify_sublines(answers.front().code, group));

  for (const Answer& answer : corrected(answers, segment, group)) {
    // A rating of 63 is passed on as the distance; from 64 on the character is still inserted, but
    // at the distance of a reject.
    const int distance = answer.rating <= worst_usable_rating ? answer.rating : reject_distance;
    RavlinChrConv::InsertChoices(choices, answer.code, distance, CLASSIFIER_NAME::CSEL);
  }
  if (choices.empty()) RavlinChrConv::InsertChoices(choices, Ravlin::reject, reject_distance, CLASSIFIER_NAME::CSEL);
}

// Rates the one character already in the choice instead of looking for others, and stores the
// result there. The list is not used, and the choice stays as it is while the engine is not ready.
void csel_classify_pixels_as(const Glyph& glyph, CLASS_CH& choice, CLASS_CH_LIST&) {
  if (!engine_is_ready()) return;
  choice.csel_rating =
      static_cast<std::int16_t>(cs_rate_as(engine->prepare(segment_of(glyph.image, glyph.group)), choice));
}

void csel_end_recog() { engine.reset(); }

}  // namespace zelk
