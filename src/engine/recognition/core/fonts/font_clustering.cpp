// The order of the steps of font clustering, and those that finish it.

#include "engine/recognition/core/fonts/font_clustering.h"

#include <vector>

#include "engine/model/font/font_manager.h"
#include "engine/model/font/font_tunables.h"
#include "engine/model/word/word_debug.h"
#include "engine/recognition/classify/italic_slash.h"
#include "engine/recognition/core/core_page.h"
#include "engine/recognition/core/fonts/clustering_debug.h"
#include "engine/recognition/core/fonts/clustering_steps.h"
#include "engine/recognition/core/fonts/font_merging.h"
#include "engine/recognition/core/fonts/word_letters.h"
#include "engine/recognition/langpack/language_pack.h"
#include "host/language/character_classes.h"
#include "host/services/settings.h"

namespace zelk {
namespace {

// 0 stops after the initial fonts, and leaves font_mgr alone.
INT_THRESHOLD fontmgr_cluster_fonts{"fontmgr_cluster_fonts", 1};

// The value of sts_ProcessingMode that brings in fonts4books.
constexpr int books_mode = 1;
constexpr int min_italic_steepness = 3;

void break_point(const char* done, const char* next) { show_brk(3, done, next, stage_dialogue); }

// The first merge takes differences in ink as they are; the second lets a difference in drift
// excuse them. Boldness is unified only after both, when the masters have gathered their samples
// and votes.
void merge_and_decide_boldness(FONT_STAT_LIST& fonts, const POLY_BASE_ILIST& regions) {
  measure_ink_spread(fonts);
  for (FONT_STAT& font : fonts) font.setup_bold_count();
  merge_initial_fonts(fonts, false);
  dump_fonts("merge initial fonts 1:\n", fonts);
  merge_initial_fonts(fonts, true);
  dump_watched_word(regions, fonts);
  dump_fonts("merge initial fonts 2:\n", fonts);
  break_point("Merge2", "Unify");

  unify_boldness(fonts);
  dump_fonts("unify boldness:\n", fonts);
  dump_watched_word(regions, fonts);
  if (sts_ProcessingMode != books_mode) return;
  fonts4books(fonts, regions);
  dump_fonts("after fonts4books:\n", fonts);
}

// Numbers the masters anew and hands them to font_mgr. A master is always older than the fonts merged into it.
void remap_fonts(const POLY_BASE_ILIST& regions, const CLASSIND& classes, FONT_STAT_LIST& fonts) {
  // Maps old numbers to new ones. Entry 0 keeps runs without a font at 0.
  std::vector<int> new_index{0};
  int masters = 0;
  for (FONT_STAT& font : fonts) {
    // One walk is enough, because a master has its new number before any font merged into it asks
    // for it. If 2 is merged into 1 and 4 into 3, the table becomes 0, 1, 1, 2, 2.
    if (font.is_master()) font.index = ++masters;
    new_index.push_back(font.master_index());
  }
  // The merged fonts may go only now, after their masters have been looked up. The runs are
  // renumbered from the table alone.
  fonts.erase_if([](const FONT_STAT& font) { return !font.is_master(); });
  for_each_run(regions, [&](WORDBRK& run, const POLY_REGN&) { run.font = new_index[run.font]; });
  font_mgr.setup_font_list(fonts, classes);
}

// A leaning stroke is a slash unless the rest of its word leans too.
void resolve_word_slashes(WORDBRK& run) {
  std::vector<CLUMPGRP*> strokes;
  std::vector<const CLUMP*> others;
  for (const WordLetter& letter : letters_of(run)) {
    resolve_italic_slash(run.font, *letter.clump, *letter.group, letter.group->choices, true);
    if (letter.group->flag(CLUMPGRP_FLAGS::certain_slash)) {
      strokes.push_back(letter.group);
    } else if (ChrUIsAlNum(letter.group->first_char())) {  // a stop leans neither way
      others.push_back(letter.clump);
    }
  }
  if (strokes.empty()) return;

  // Counts the letters that lean to the right. As y grows downwards, (1, -3) counts, while (1, -2)
  // is too flat and (0, -9) is upright.
  const auto slanted = std::ranges::count_if(others, [](const CLUMP* clump) {
    const I2COORD slant = clump->evaluate_italic_vect();
    return slant.x > 0 && slant.y <= -min_italic_steepness;
  });
  for (CLUMPGRP* stroke : strokes) {
    // The division rounds down, so one slanted letter among three is enough. With one other letter
    // or none the test always holds, and the stroke is marked as no slash.
    if (slanted >= std::ssize(others) / 2) {
      stroke->set_flag(CLUMPGRP_FLAGS::no_slash);
      continue;
    }
    // The rest of the word stands upright, so the stroke's readings as a one are turned into
    // slashes.
    for (const SlashOrOne& choices : find_slash_one_choices(stroke->choices))
      convert_one_to_slash(choices, *stroke, stroke->choices);
  }
}

// The widths are computed once, after the words of all runs have been added. Runs without a font
// add nothing.
void collect_font_widths(const POLY_BASE_ILIST& regions, CLASSIND& classes) {
  for_each_run(regions, [&](const WORDBRK& run, const POLY_REGN&) {
    if (FONT_STAT* font = font_mgr.nfont_from_index(run.font)) font->add_word_widths(run, classes);
  });
  font_mgr.compute_widths();
}

}  // namespace

void cluster_word_fonts(const POLY_BASE_ILIST& regions) {
  // A copy, as looking up a string that the model lacks adds it, which would outlast the page.
  CLASSIND classes = langpack;
  // One grid serves the whole page: the initial fonts and both later assignments of words look up
  // drift in it.
  DRIFT_GRID grid(regions);
  FONT_STAT_LIST fonts = make_initial_fonts(regions, classes, grid);
  dump_initial_fonts(fonts);
  dump_watched_word(regions, fonts);
  break_point("Initial fonts", "Initial merge");
  if (!fontmgr_cluster_fonts) return;

  merge_and_decide_boldness(fonts, regions);
  remap_fonts(regions, classes, fonts);
  break_point("Remap fonts", "Odd Words");
  // This step and assign_fontless_words choose among the fonts of font_mgr, so they have to follow
  // remap_fonts.
  fix_odd_words(regions, grid);
  dump_watched_word(regions, fonts);
  break_point("Initial fonts", "After Odd Words");
  assign_fontless_words(regions, grid);

  // Slashes wait until the runs have their final fonts, as the font number is part of the
  // question. Runs still at 0 are left alone.
  for_each_run(regions, [](WORDBRK& run, const POLY_REGN&) {
    if (run.font != 0) resolve_word_slashes(run);
  });
  collect_font_widths(regions, classes);
  if (fontmgr_new_fcon) compute_font_spacing(regions);
  dump_watched_word(regions, fonts);
  log_final_fonts();
  finish_font_dump();
}

}  // namespace zelk
