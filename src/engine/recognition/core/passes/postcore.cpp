// The steps after the iterations: fonts, compounds and spaces, and a new reading of the words that they changed.

#include "engine/recognition/core/passes/postcore.h"

#include <algorithm>
#include <cmath>

#include "engine/geometry/region/region.h"
#include "engine/model/font/font_manager.h"
#include "engine/model/font/font_tunables.h"
#include "engine/model/word/word_debug.h"
#include "engine/model/word/word_group.h"
#include "engine/model/word/word_path.h"
#include "engine/recognition/classify/amm/maintenance.h"
#include "engine/recognition/core/fonts/font_merging.h"
#include "engine/recognition/core/fonts/word_features.h"
#include "engine/recognition/core/spacing/compound_fix.h"
#include "engine/recognition/core/spacing/dictionary_fix.h"
#include "engine/recognition/core/spacing/plain_fix.h"
#include "engine/recognition/core/strategy/dictionary_watch.h"
#include "engine/recognition/core/word_path_search.h"
#include "engine/recognition/langpack/language_pack.h"
#include "engine/run/global_info.h"
#include "host/base/arithmetic.h"
#include "host/language/character_classes.h"
#include "host/language/correction.h"

namespace zelk {
namespace {

// Works on a page whose words already have readings. Run fonts are checked against their
// neighbours first, and the word styles are derived from the result. Then word boundaries may be
// changed, and rewatch_changed_words reads what that touched, searches the regions' paths again
// and renews their noise marks. The steps share the font manager, the current language of
// `langpack` and the flags on the words. GlobalInfo::cancel is looked at between the steps, since
// a cancelled re-reading leaves later regions with their old paths.
INT_THRESHOLD paws_fix_compounds{"paws_fix_compounds", 0};  // joins words that a dictionary knows as one
INT_THRESHOLD paws_fix_spacing{"paws_fix_spacing", 1};      // mends spaces once the letters are known
INT_THRESHOLD amm_remove_ambigs{"amm_remove_ambigs", 0};    // drops look-alikes from what was learnt

constexpr int dictionary_spacing_level = 3;  // of fontmgr_new_fcon
constexpr double cap_height_tolerance = 1.15;
// A donor font needs more than a quarter as many samples as the word's own: against 40 samples, 10
// are too few and 11 will do.
constexpr int donor_sample_divisor = 4;
constexpr int rewatch_start_percent = 85;

// A word in a font of its own between two that share one joins them, unless something tells it apart.
void adopt_surrounding_font(WORDGRP& word, FONT_STAT& own, FONT_STAT& surrounding) {
  WORDBRK& run = *word.first_break;
  if (word_italic_conflict(word, surrounding, false) || word_textmark_conflict(run, surrounding) ||
      word_heights_mismatch(run, surrounding, estimate_word_heights(run)) || word_serif_agrees(word, surrounding))
    return;
  // The index written is that of the surrounding font's master, and it goes to the run, so rival
  // words that start at the same break change font with it.
  if (compare_font_boldness(own, surrounding, false) > 0) run.font = surrounding.master_index();
}

// Where the word's cap line disagrees with its letters, a neighbour's font may know the height better.
void borrow_cap_height(WORDBRK& run, FONT_STAT& own, const FONT_STAT* before, const FONT_STAT* after) {
  const auto estimate = estimate_word_heights(run);
  const int measured = run.first_clump->sublines.cap_height();
  // Nothing is borrowed while the cap line and the letters agree within the tolerance.
  if (approximately_equal(measured, estimate.cap_height, cap_height_tolerance)) return;
  const auto fits = [&](const FONT_STAT* font) { return font && !word_heights_mismatch(run, *font, estimate); };
  // The font before is preferred, and the one after is asked when the first is missing or does not
  // fit.
  const FONT_STAT* donor = fits(before) ? before : fits(after) ? after : nullptr;
  if (!donor) return;
  const FontMeasure offered = donor->get_cap_stats();
  const auto error = [&](double height) { return std::abs(height - measured); };
  // The donor's mean must lie closer to the measured line than the estimate does. With 40
  // measured, 30 estimated and a mean of 38, the errors are 10 and 2, so the donor wins. The
  // height is then set on the font itself, and so holds for its other words too.
  if (offered.count > own.get_cap_stats().count / donor_sample_divisor &&
      error(estimate.cap_height) > error(offered.mean))
    own.set_cap_height(CAP_STAT_SUBTYPE::all, donor->get_cap_height());
}

void check_font(int font_before, WORDGRP& word, int font_after) {
  const int font = word.first_break->font;
  FONT_STAT* own = font_mgr.nfont_from_index(font);
  FONT_STAT* before = font_mgr.nfont_from_index(font_before);
  // A word that shares the font before it is left alone, whatever follows. `before` may still be
  // null after this line, which both branches below allow for.
  if (!own || font == font_before) return;
  // Fonts 3, 5, 3 lead to adoption, and 3, 5, 4 to borrowing a height. Equal neighbours numbered 0
  // or less are not taken for a shared font.
  if (font_before != font_after || font_before <= 0) {
    borrow_cap_height(*word.first_break, *own, before, font_mgr.nfont_from_index(font_after));
  } else if (before) {
    adopt_surrounding_font(word, *own, *before);
  }
}

void set_word_styles(const POLY_BASE_ILIST& regions) {
  set_italic_flags(regions);
  set_numeric_flags(regions);
  font_mgr.setup_word_fonts(regions);
}

// The filtering is done by mm_filter_protos before this is called. Here the paths are just
// searched again, each region under its own language.
void remove_amm_ambiguities(const POLY_BASE_ILIST& regions) {
  for (POLY_REGN& region : only<POLY_REGN>(regions)) {
    langpack.set_current_lang(region.language);
    top_choice_search(region);
  }
}

void mend_compounds(const CorePage& page) {
  show_brk(2, "SetupFonts", "Fix compounds", stage_dialogue);
  // Without a joined compound there is nothing to read again, and the styles set before still
  // hold.
  if (!fix_compounds(page.regions)) return;
  rewatch_changed_words(page);
  if (!GlobalInfo::cancel) set_word_styles(page.regions);
}

void mend_spaces(const CorePage& page) {
  show_brk(2, "SetupFonts", "Fix spacing", stage_dialogue);
  if (fontmgr_new_fcon >= dictionary_spacing_level) {
    fix_spacing(page.factory, page.regions);
  } else {
    fix_spacing_plain(page.regions);
  }
  // Unlike in mend_compounds, this runs whether or not a space was changed, as neither fix reports
  // it here.
  rewatch_changed_words(page);
  if (!GlobalInfo::cancel) font_mgr.setup_word_fonts(page.regions);
}

// Any figures make a number, so that vouches for nothing.
bool is_listed(const WORDGRP& word) {
  const WORD_CH* reading = word.hypotheses.front();
  return reading && reading->from_dictionary() && std::ranges::none_of(reading->string(), ChrUIsDigit);
}

// A line end does not count as doubtful, so words are not joined across lines. A run without an
// end clump answers false as well.
bool ends_at_doubtful_space(const WORDBRK& run) {
  return run.end_clump && run.end_clump->space() != CLUMP_SPACE::definite &&
         !run.end_clump->flag(CLUMP_FLAGS::line_end);
}

// There are words up to the next space, and up to the next definite one. So where several doubtful ones follow each
// other, "access?t?o" would be "access t o" or "accessto". What stands beside "to" must be listed, too: "bas?h" is a
// name and no French "bas".
void add_words_across_doubtful_spaces(POLY_REGN& region, const PFSM_FACTORY& factory) {
  // A joined word spans at most three runs, and so crosses at most two doubtful spaces.
  constexpr int max_runs = 3;
  for (WORDBRK& run : region.wordbrks) {
    const WORDBRK* before = run.previous();
    // In "access?t?o", the run "t" may start a joined word because the listed "access" ends before
    // it, and "to" is then tried. In "bas?h", no word starts at "h" unless "bas" is listed.
    if (before && ends_at_doubtful_space(*before) && std::ranges::none_of(run.ending_words(), is_listed)) continue;
    I2BOX box = run.box;
    WORDBRK* last = &run;
    for (int runs = 2; runs <= max_runs && ends_at_doubtful_space(*last); ++runs) {
      last = last->next();
      if (!last || !last->first_clump) break;
      // The box grows before the checks that may skip this length, so that a word of three runs
      // still covers the middle one.
      box |= last->box;
      const auto ends_here = [&](const WORDGRP& word) { return word.last_break == last; };
      // A word that already ends here is not made twice. If another doubtful space follows, a
      // listed word must start behind it: "accesst" is passed over when "o" is not listed, but the
      // loop goes on to the longer "accessto".
      if (std::ranges::any_of(run.words, ends_here) ||
          (ends_at_doubtful_space(*last) && std::ranges::none_of(last->next()->words, is_listed)))
        continue;
      // Remembered before make_wordgrp changes the list, because the order is restored from it
      // below.
      WORDGRP* const longest = run.words.back();
      WORDGRP* const word = run.make_wordgrp(last, last->next(), box, runs);
      watch_dict(*word, factory, nullptr, WTREE_TYPES::final, region);
      // The new word had to be in the list to be read. If no dictionary confirms it, it is taken
      // out again and does not compete for the path.
      if (!is_listed(*word)) {
        take_from_list(word);
      } else if (longest != run.words.front()) {
        run.words.push_back(take_from_list(longest));
      }
    }
  }
}

// One word or two?
const Correction<const CorePage> compounds{"mend_compounds", mend_compounds};
const Correction<const CorePage> spaces{"mend_spaces", mend_spaces};

bool needs_reading(const WORDGRP& word) {
  // The fixed flag protects a word from being read again after a change, but not one that has no
  // reading at all.
  return word.hypotheses.empty() || (word.flag(WORDGRP_FLAGS::changed) && !word.flag(WORDGRP_FLAGS::fixed));
}

}  // namespace

void assign3_fonts(const POLY_BASE_ILIST& regions) {
  for (const POLY_REGN& region : only<POLY_REGN>(regions)) {
    const PARA_CH& path = region.para();
    // The first and last words lack a neighbour and are not checked: of five words, those at 1, 2
    // and 3 are. Fonts are looked up afresh in each round, so a font adopted by one word counts as
    // the font before the next.
    for (int i = 1; i + 1 < path.grp_count(); ++i)
      check_font(path[i - 1].word->first_break->font, *path[i].word, path[i + 1].word->first_break->font);
  }
}

void rewatch_changed_words(const CorePage& page) {
  const float noise_level = page.noise_level();
  int runs_seen = 0;
  for (POLY_REGN& region : only<POLY_REGN>(page.regions)) {
    langpack.set_current_lang(region.language);
    for (WORDBRK& run : region.wordbrks) {
      for (WORDGRP& word : run.words) {
        if (needs_reading(word)) watch_dict(word, page.factory, nullptr, WTREE_TYPES::final, region);
      }
      page.report_progress(rewatch_start_percent, 100, ++runs_seen);
      // The region in hand then keeps its old path, which is why callers look at the cancel flag
      // before they set up fonts.
      if (GlobalInfo::cancel) return;
    }
    // Must follow the loop, since it judges neighbouring runs by their best readings, and precede
    // the path search, so that the new words can be chosen.
    add_words_across_doubtful_spaces(region, page.factory);
    top_choice_search(region);
    set_noise_probs(region, noise_level);
  }
}

bool postcore_stage(const CorePage& page) {
  show_brk(2, "Assign3", "Size Split", stage_dialogue);
  // Fonts come before styles, so that the flags and word fonts are worked out from the corrected
  // runs.
  assign3_fonts(page.regions);
  set_word_styles(page.regions);
  if (paws_fix_compounds) compounds.run(page);
  if (GlobalInfo::cancel) return false;
  if (paws_fix_spacing) spaces.run(page);
  if (GlobalInfo::cancel) return false;
  if (amm_remove_ambigs) {
    // The learnt samples are filtered first, and the paths are searched afterwards.
    mm_filter_protos();
    remove_amm_ambiguities(page.regions);
  }
  return true;
}

}  // namespace zelk
