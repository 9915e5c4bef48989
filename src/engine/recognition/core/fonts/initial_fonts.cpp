// The first, sequential clustering of the words into fonts.

#include <cstdlib>
#include <utility>

#include "engine/recognition/core/fonts/clustering_steps.h"
#include "engine/recognition/core/fonts/font_merging.h"
#include "engine/recognition/core/fonts/word_features.h"
#include "engine/recognition/core/fonts/word_letters.h"
#include "engine/recognition/langpack/language_pack.h"

namespace zelk {
namespace {

// Sorts words into fonts in one pass: a run is tried against the font of the last run placed, then
// against the fonts found so far, and opens a new font if none suits. Placing a run feeds its
// font's statistics and may shift the drift grid, and later runs are judged by both, so the result
// depends on the order of the runs. Runs that lack letters and digits or show no height stay at
// font 0. If that leaves no font at all, a second pass puts the runs into a single one.
constexpr int max_same_style_distance = 1;

// Lives for one placement. The heights are a copy, which may be replaced by the font's before the
// word is added; the rest refers to the page and the grid.
struct MeasuredWord {
  WORDBRK& run;
  const POLY_REGN& region;
  WordHeights heights;
  DRIFT_GRID::Cell& cell;

  const WORDGRP& word() const { return *run.words.front(); }
};

// A word that only just passes is judged together with the next.
bool stays_with(const FONT_STAT& font, const MeasuredWord& word) {
  if (word_italic_conflict(word.word(), font, true) || word_textmark_conflict(word.run, font) ||
      word_heights_mismatch(word.run, font, word.heights))
    return false;
  const auto distance_of = [&](const WORDBRK& run) {
    return word_style_distance(word.cell.drift, run, font, word.region);
  };
  const int distance = distance_of(word.run);
  if (distance > max_same_style_distance) return false;
  const WORDBRK* next = word.run.next();
  // A distance of 1 passes alone, but not if the next word adds 1 more; a negative distance passes
  // without a look at the next.
  return distance < 0 || !next || !next->first_clump || distance + distance_of(*next) <= max_same_style_distance;
}

FONT_STAT* find_font_for_word(const MeasuredWord& word, FONT_STAT_LIST& fonts) {
  const int italic_count = word.word().italic_count();
  FONT_STAT* best = nullptr;
  int best_score = 0;
  for (FONT_STAT& font : fonts) {
    // A slanted or upright word skips fonts of the opposite slant and undecided ones: 2 * 0 is not
    // positive.
    if (italic_count != 0 && italic_count * font.italic_count <= 0) continue;
    if (word_textmark_conflict(word.run, font) || !word_heights_fit_font(word.run, font, word.heights)) continue;
    const int score = word_style_score(word.cell.drift, word.run, font, word.region);
    // Only a score above 0 can win, and the earlier font keeps a tie.
    if (score <= best_score) continue;
    best = &font;
    best_score = score;
  }
  return best;
}

// Its letters may then have been read in the wrong case.
bool differs_from_its_line(const MeasuredWord& word) {
  const WordHeights& own = word.heights;
  // With a cap height of 30 and an x-height of 20, the line's cap height must be more than 5 away.
  return std::abs(word.run.first_clump->sublines.cap_height() - own.cap_height) > (own.cap_height - own.x_height) / 2;
}

void update_drift(DRIFT_GRID::Cell& cell, const WORDBRK& run, const FONT_STAT& font) {
  const BoldnessVotes votes = word_boldness_votes(cell.drift, run, font);
  if (votes.agree > 0) cell.add(votes.drift);
}

class Clustering {
 public:
  Clustering(CLASSIND& classes, DRIFT_GRID& grid) : classes_(classes), grid_(grid) {}

  void place(WORDBRK& run, const POLY_REGN& region) {
    run.font = 0;
    if (word_lacks_alnum(run)) return;
    const WordHeights heights = estimate_word_heights(run);
    if (heights.shows_no_height()) return;

    MeasuredWord word{run, region, heights, first_cell(run)};
    if (!current_ || !stays_with(*current_, word)) current_ = other_font_for(word);
    if (current_) {
      adopt_font_heights(*current_, word.heights);
    } else {
      open_font();
    }
    add_to_current(word);
    // A run within one cell has already updated it in add_to_current and must not count twice.
    if (DRIFT_GRID::Cell& cell = last_cell(run); &cell != &word.cell) update_drift(cell, run, *current_);
  }

  // For a page on which no word shows a height.
  void place_all_in_one_font(const POLY_BASE_ILIST& regions) {
    open_font();
    for_each_run(regions, [&](WORDBRK& run, const POLY_REGN& region) {
      add_to_current({run, region, estimate_word_heights(run), first_cell(run)});
      last_cell(run);
    });
  }

  FONT_STAT_LIST fonts;

 private:
  DRIFT_GRID::Cell& first_cell(const WORDBRK& run) { return grid_.cell_at(run.words.front()->box.min_corner()); }
  DRIFT_GRID::Cell& last_cell(const WORDBRK& run) { return grid_.cell_at(run.words.front()->box.max_corner()); }

  void open_font() {
    current_ = fonts.emplace_back();
    // The size is taken after the append, so numbering starts at 1 and 0 stays free for words
    // without a font.
    current_->setup(fonts.size(), langpack.ch_count());
  }

  FONT_STAT* other_font_for(const MeasuredWord& word) {
    // Only the newest font can be merged away here, as pop_back then leaves no gap in the numbers.
    // Its words are relabelled while it still exists; afterwards current_ dangles until place()
    // assigns the result.
    if (current_ && current_ == fonts.back() && try_merge_font(*current_, false)) {
      relabel_earlier_words(current_->index, current_->master_index());
      fonts.pop_back();
    }
    FONT_STAT* found = find_font_for_word(word, fonts);
    if (found || !differs_from_its_line(word)) return found;
    set_word_case_by_heights(word.run, word.heights);
    return find_font_for_word(word, fonts);
  }

  void relabel_earlier_words(int old_font, int new_font) {
    for (WORDBRK* run : placed_) {
      if (run->font == old_font) run->font = new_font;
    }
  }

  void add_to_current(const MeasuredWord& word) {
    set_word_case_by_heights(word.run, word.heights);
    // Comes after the case is set, since the votes go by the letters, and before add_word, so that
    // the word is not compared with itself.
    update_drift(word.cell, word.run, *current_);
    current_->add_word(word.word(), word.heights, classes_, word.cell.drift);
    word.run.font = current_->index;
    placed_.push_back(&word.run);
  }

  CLASSIND& classes_;
  DRIFT_GRID& grid_;
  FONT_STAT* current_ = nullptr;
  std::vector<WORDBRK*> placed_;
};

}  // namespace

FONT_STAT_LIST make_initial_fonts(const POLY_BASE_ILIST& regions, CLASSIND& classes, DRIFT_GRID& grid) {
  Clustering clustering(classes, grid);
  for_each_run(regions, [&](WORDBRK& run, const POLY_REGN& region) { clustering.place(run, region); });
  if (clustering.fonts.empty()) clustering.place_all_in_one_font(regions);
  for (FONT_STAT& font : clustering.fonts) font.check_height();
  // A member is not moved implicitly on return, so the list would be copied without std::move.
  return std::move(clustering.fonts);
}

}  // namespace zelk
