// The order of the recognition core's stages, and the small steps between them.

#include "engine/recognition/core/core_passes.h"

#include <cstdint>
#include <cstdlib>
#include <span>
#include <vector>

#include "engine/geometry/region/region.h"
#include "engine/model/word/word_debug.h"
#include "engine/model/word/word_group.h"
#include "engine/model/word/word_path.h"
#include "engine/recognition/classify/amm/maintenance.h"
#include "engine/recognition/classify/registry.h"
#include "engine/recognition/core/passes/accents/grave_accents.h"
#include "engine/recognition/core/passes/accents/overhung_greek.h"
#include "engine/recognition/core/passes/accents/paired_dots.h"
#include "engine/recognition/core/passes/cuts/cut_signs.h"
#include "engine/recognition/core/passes/cuts/swallowed_marks.h"
#include "engine/recognition/core/passes/cuts/wide_letters.h"
#include "engine/recognition/core/passes/noise/doubted_words.h"
#include "engine/recognition/core/passes/noise/icons.h"
#include "engine/recognition/core/passes/noise/lone_characters.h"
#include "engine/recognition/core/passes/page_iterations.h"
#include "engine/recognition/core/passes/postcore.h"
#include "engine/recognition/core/passes/precore.h"
#include "engine/recognition/core/passes/recurring_words.h"
#include "engine/recognition/core/passes/rings/faded_zeros.h"
#include "engine/recognition/core/passes/signs/currency_signs.h"
#include "engine/recognition/core/passes/signs/daggers.h"
#include "engine/recognition/core/passes/signs/ditto_marks.h"
#include "engine/recognition/core/passes/signs/numero_signs.h"
#include "engine/recognition/core/passes/signs/ordinal_signs.h"
#include "engine/recognition/core/passes/signs/typed_marks.h"
#include "engine/recognition/core/passes/stops/amount_marks.h"
#include "engine/recognition/core/passes/stops/greek_dots.h"
#include "engine/recognition/core/passes/stops/hanging_commas.h"
#include "engine/recognition/core/passes/stops/heavy_stops.h"
#include "engine/recognition/core/passes/stops/lost_points.h"
#include "engine/recognition/core/passes/stops/worn_commas.h"
#include "engine/recognition/core/passes/strokes/bare_stems.h"
#include "engine/recognition/core/passes/strokes/disputed_shapes.h"
#include "engine/recognition/core/passes/strokes/figure_slashes.h"
#include "engine/recognition/core/passes/strokes/low_capitals.h"
#include "engine/recognition/core/passes/strokes/slashes_and_bars.h"
#include "engine/recognition/core/passes/worn_types.h"
#include "engine/recognition/core/passes/worn_words.h"
#include "engine/recognition/core/small_capitals/small_capitals.h"
#include "engine/recognition/core/word_path_search.h"
#include "engine/run/global_info.h"
#include "host/language/alphabets.h"
#include "host/language/correction.h"

namespace zelk {

namespace {

INT_THRESHOLD amm_fix_ambigs{"amm_fix_ambigs", 1};  // forgets samples that look like those of another letter
// Keeps the column of ")" in the heading of a court filing.
INT_THRESHOLD runCheckLegalParentheses{"runCheckLegalParentheses", 1};
INT_THRESHOLD runSetSmallcaps{"runSetSmallcaps", 0};  // writes small capitals as such

constexpr int min_legal_parentheses = 5;
constexpr int left_edge_tolerance_divisor = 8;
constexpr int area_tolerance_divisor = 4;

std::vector<ChosenWord> lone_noise_parentheses(const POLY_BASE_ILIST& regions) {
  std::vector<ChosenWord> found;
  for (const POLY_REGN& region : only<POLY_REGN>(regions)) {
    for (const auto& [word, reading] : region.para()) {
      if (word->flag(WORDGRP_FLAGS::noise) && reading->grp_count() == 1 && (*reading)[0].choice->get_ch() == u')')
        found.push_back({word, reading});
    }
  }
  return found;
}

bool is_read_as(LANGUAGES language) { return GlobalInfo::nonlatin_lang() == language; }

// Of the words finally chosen. The classifiers take these characters for one another, and no dictionary helps in names
// and numbers, but they differ from the other print of the page.
const Correction<const CorePage> look_alikes[] = {
    // One letter or two?
    {"part_wide_letters", part_wide_letters},
    {"free_swallowed_marks", free_swallowed_marks},
    {"restore_cut_signs", restore_cut_signs},
    // A heavy full stop or a small letter?
    {"restore_heavy_stops", [](const CorePage& page) { restore_heavy_stops(page.regions); }},
    // A hyphen or an apostrophe that looks like another character?
    {"restore_smudged_hyphens", [](const CorePage& page) { restore_smudged_hyphens(page.regions); }},
    {"restore_typed_apostrophes", [](const CorePage& page) { restore_typed_apostrophes(page.regions); }},
    // A slash? Whether a stroke is an I, an l or a 1, and a ring an O or a zero, is told for the page's text.
    {"restore_slashes_and_bars", restore_slashes_and_bars},
    {"restore_slashes_between_figures", [](const CorePage& page) { restore_slashes_between_figures(page.regions); }},
    // With its dots or without?
    {"restore_parted_dots", restore_parted_dots},
    {"restore_paired_dots", [](const CorePage& page) { restore_paired_dots(page.regions); }},
    // Which letter of the Greek or Cyrillic alphabet, and is it a capital?
    {"tell_capitals_by_height", [](const CorePage& page) { tell_capitals_by_height(page.regions); }},
    {"settle_greek_dots",
     [](const CorePage& page) {
       if (is_read_as(LANGUAGES::greek)) settle_greek_dots(page.regions);
     }},
    {"restore_overhung_greek",
     [](const CorePage& page) {
       if (is_read_as(LANGUAGES::greek)) restore_overhung_greek(page.regions, page.factory);
     }},
    {"restore_grave_accents",
     [](const CorePage& page) {
       if (is_read_as(LANGUAGES::bulgarian)) restore_grave_accents(page.regions);
     }},
    {"restore_numero_signs",
     [](const CorePage& page) {
       if (GlobalInfo::lang_isnt_latin() && in_alphabet(GlobalInfo::nonlatin_lang(), u'№'))
         restore_numero_signs(page.regions);
     }},
    // What belongs to a number?
    {"restore_raised_endings",
     [](const CorePage& page) {
       for (const LANGUAGES language : {LANGUAGES::spanish, LANGUAGES::portuguese, LANGUAGES::brazilian}) {
         if (page.languages.contains(language)) return restore_raised_endings(page.regions, u"ºª");
       }
       // Italians often print a degree sign for the "º" of "5º piano".
       if (page.languages.contains(LANGUAGES::italian)) restore_raised_endings(page.regions, u"ª");
     }},
    {"restore_greek_numbers",
     [](const CorePage& page) {
       if (is_read_as(LANGUAGES::greek)) restore_greek_numbers(page.regions);
     }},
    // An O or a Q?
    {"settle_disputed_shapes", [](const CorePage& page) { settle_disputed_shapes(page.regions); }},
    // A figure or a currency sign?
    {"restore_currency_signs", [](const CorePage& page) { restore_currency_signs(page.regions); }},
    // A C or a zero that has faded on one side?
    {"restore_faded_zeros", [](const CorePage& page) { restore_faded_zeros(page.regions); }},
    // A "t" or a dagger?
    {"restore_daggers", [](const CorePage& page) { restore_daggers(page.regions); }},
    // Was a point taken for a part of a character?
    {"restore_lost_points", [](const CorePage& page) { restore_lost_points(page.regions); }},
    {"restore_catalan_dots",
     [](const CorePage& page) {
       if (page.languages.contains(LANGUAGES::catalan)) restore_catalan_dots(page.regions);
     }},
    // A 1 or what is left of a 4?
    {"tell_stems_of_fours", [](const CorePage& page) { tell_stems_of_fours(page.regions); }},
    // A point or a comma? The second goes by the figures between them.
    {"restore_worn_commas",
     [](const CorePage& page) {
       const bool is_settled = page.is_small_print && restore_hanging_commas(page.regions);
       if (!is_settled) restore_worn_commas(page.regions);
       tell_worn_marks_together(page.regions, is_settled);
     }},
    {"tell_thousands_from_cents", [](const CorePage& page) { tell_thousands_from_cents(page.regions); }},
    // An "o" or a worn "c", and the like?
    {"restore_worn_types", restore_worn_types},
    // What is still in doubt, the page's other words decide.
    {"mend_by_recurring_words", [](const CorePage& page) { mend_by_recurring_words(page.regions); }},
    // Or else the only word that it can be.
    {"mend_by_dictionaries", [](const CorePage& page) { mend_by_dictionaries(page.regions, page.factory); }},
};

const Correction<const CorePage> small_capitals{"set_smallcaps",
                                                [](const CorePage& page) { set_smallcaps(page.regions); }};

// Text or noise?
const Correction<const CorePage> false_noise[] = {
    {"check_legal_parentheses",
     [](const CorePage& page) {
       if (runCheckLegalParentheses) check_legal_parentheses(page.regions);
     }},
    {"restore_ditto_marks", [](const CorePage& page) { restore_ditto_marks(page.regions); }},
    {"keep_lone_characters_in_rows", [](const CorePage& page) { keep_lone_characters_in_rows(page.regions); }},
    {"keep_doubted_words_in_text", [](const CorePage& page) { keep_doubted_words_in_text(page.regions); }},
    {"mark_icons_as_noise", [](const CorePage& page) { mark_icons_as_noise(page.regions); }},
};

void correct(std::span<const Correction<const CorePage>> corrections, const CorePage& page) {
  for (const Correction<const CorePage>& correction : corrections) correction.run(page);
}

}  // namespace

void mark_presegmented_groups(POLY_BASE_ILIST& regions) {
  for (POLY_REGN& region : only<POLY_REGN>(regions)) {
    for (const ChosenWord& chosen : region.para()) {
      for (const GRPNCH& pair : chosen.reading->pairs()) pair.group->set_flag(CLUMPGRP_FLAGS::combined);
    }
  }
}

void prepare_classification(POLY_BASE_ILIST& regions) {
  if (amm_fix_ambigs) mm_filter_protos2();
  mark_presegmented_groups(regions);
}

void check_legal_parentheses(POLY_BASE_ILIST& regions) {
  const std::vector<ChosenWord> parentheses = lone_noise_parentheses(regions);
  const std::int64_t count = std::ssize(parentheses);
  if (count < min_legal_parentheses) return;
  const auto box_of = [](const ChosenWord& chosen) { return (*chosen.reading)[0].group->box; };

  std::int64_t area_sum = 0;
  std::int64_t left_sum = 0;
  for (const ChosenWord& chosen : parentheses) {
    area_sum += box_of(chosen).area();
    left_sum += box_of(chosen).left;
  }
  const std::int64_t area = (area_sum + count / 2) / count;
  const std::int64_t left = (left_sum + count / 2) / count;
  for (const ChosenWord& chosen : parentheses) {
    if (std::abs(box_of(chosen).left - left) < left / left_edge_tolerance_divisor &&
        std::abs(box_of(chosen).area() - area) < area / area_tolerance_divisor)
      chosen.word->set_flag(WORDGRP_FLAGS::noise, false);
  }
}

void coremain(POLY_BASE_ILIST& regions) {
  const CorePage page(regions);
  precore(page);
  if (GlobalInfo::cancel) return;
  prepare_classification(regions);
  show_brk(2, "Precore", "Precore classify\n-", stage_dialogue);
  precore_classify(page);
  if (GlobalInfo::cancel) return;
  show_brk(1, "Precore classify", "Paws\nIterations\nIteration0\n-", stage_dialogue);
  paws(page);
}

bool coremain2(POLY_BASE_ILIST& regions) {
  const CorePage page(regions);
  if (!postcore_stage(page)) return false;
  correct(look_alikes, page);
  renew_optimal_path(regions);
  if (runSetSmallcaps) small_capitals.run(page);

  set_progress(100);
  if (GlobalInfo::cancel) return false;
  call_word_debug_hook(2, 0);
  show_brk(0, "Tarvo Core Complete", "Continue\n-\n-\n-\n-\n-", DLG_TYPE{2});
  page.classifiers.clear_zpx_letters();
  correct(false_noise, page);
  return true;
}

}  // namespace zelk
