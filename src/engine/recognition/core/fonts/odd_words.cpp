// Decides again, now that the fonts are final, on the words that differ from a neighbour or have no font.

#include <cmath>
#include <limits>
#include <optional>

#include "engine/model/font/font_manager.h"
#include "engine/recognition/core/fonts/clustering_steps.h"
#include "engine/recognition/core/fonts/word_features.h"
#include "engine/recognition/core/fonts/word_letters.h"

namespace zelk {
namespace {

constexpr int no_winner_score = -2;
constexpr int convincing_score = 1;
constexpr int heightless_bonus = 2;  // a word that shows no height had best follow its neighbours
constexpr int font_lookahead = 9;

// Either may be null.
struct NeighbourFonts {
  FONT_STAT* before = nullptr;
  FONT_STAT* after = nullptr;
};

// The end of a line parts words more than any gap, unless it is at a hyphen.
int separation(const CLUMP& space) {
  constexpr int far = std::numeric_limits<int>::max();
  if (!space.flag(CLUMP_FLAGS::line_end)) return space.box.width();
  return space.space() == CLUMP_SPACE::possible ? -far : far;
}

// Finds the font that suits one word best.
class FontContest {
 public:
  FontContest(const WORDBRK& run, const POLY_REGN& region, DRIFT_GRID& grid, NeighbourFonts neighbours)
      : run_(run),
        word_(*run.words.front()),
        region_(region),
        heights_(estimate_word_heights(run)),
        drift_(grid.cell_at(word_.box.min_corner()).drift) {
    const bool heightless = heights_.shows_no_height();
    enter_neighbours(neighbours, heightless ? heightless_bonus : 0);
    if (heightless) heights_.x_estimated = heights_.cap_estimated = false;
  }

  FONT_STAT* winner() const { return winner_; }
  bool is_convincing() const { return best_score_ >= convincing_score; }

  // False if the font cannot be the word's.
  bool enter(FONT_STAT* font, int bonus = 0, bool wins_ties = false) {
    if (!font || has_other_style(*font) || word_heights_mismatch(run_, *font, heights_)) return false;
    score(*font, bonus, wins_ties);
    return true;
  }

  // Enters every font that the word's serifs speak for. A non-zero bias admits only those that slant its way.
  void find_font_by_style(int italic_bias) {
    for_each_font([&](FONT_STAT& font) {
      if (font.italic_count * italic_bias < 0 || !word_serif_agrees(word_, font) || has_other_style(font)) return;
      if (word_heights_fit_font(run_, font, heights_)) score(font, 0, false);
    });
  }

 private:
  bool has_other_style(const FONT_STAT& font) const {
    return word_italic_conflict(word_, font, false) || word_textmark_conflict(run_, font);
  }

  void score(FONT_STAT& font, int bonus, bool wins_ties) {
    const int points = bonus - word_style_distance(drift_, run_, font, region_);
    if (points < best_score_ || (points == best_score_ && !wins_ties)) return;
    winner_ = &font;
    best_score_ = points;
  }

  void enter_neighbours(NeighbourFonts neighbours, int bonus) {
    const bool contested = enter(neighbours.before, bonus);
    enter(neighbours.after, bonus, contested && separation(*run_.end_clump) < separation(*run_.previous()->end_clump));
  }

  const WORDBRK& run_;
  const WORDGRP& word_;
  const POLY_REGN& region_;
  WordHeights heights_;
  float drift_;
  FONT_STAT* winner_ = nullptr;
  int best_score_ = no_winner_score;
};

// A word that shows no slant of its own should lean as its neighbours do.
int italic_bias(const WORDGRP& word, NeighbourFonts neighbours) {
  const int before = neighbours.before ? neighbours.before->italic_count : 0;
  const int after = neighbours.after ? neighbours.after->italic_count : 0;
  if (word.italic_count() != 0 || have_opposite_signs(before, after)) return 0;
  return before + after > 0 ? 1 : -1;
}

bool has_nearer_strokes(const FONT_STAT& font, const FONT_STAT& rival, const WORDBRK& run) {
  const double thickness = word_stroke_stats(run).thickness;
  return std::abs(font.stroke_width.mean - thickness) < std::abs(rival.stroke_width.mean - thickness);
}

// By its serifs and its strokes together.
bool overrules(const FONT_STAT* neighbour, const FONT_STAT& winner, const WORDBRK& run) {
  if (!neighbour || !have_opposite_signs(neighbour->serif_balance, winner.serif_balance)) return false;
  const SerifCounts marks = run.words.front()->get_serifness();
  const bool serifs_agree =
      neighbour->serif_balance > 0 ? marks.serif > 0 && marks.sans == 0 : marks.sans > 0 && marks.serif == 0;
  return serifs_agree && has_nearer_strokes(*neighbour, winner, run);
}

FONT_STAT* likelier_neighbour(const WORDBRK& run, NeighbourFonts neighbours) {
  const auto [before, after] = neighbours;
  if (before && after && have_opposite_signs(before->bold_vote, after->bold_vote))
    return has_nearer_strokes(*before, *after, run) ? before : after;
  return before ? before : after;
}

// A listing may be numbered in smaller print. In the font of its numbers, the letters would be as tall as capitals:
// "logo" would be read as "l0g0", and "symbol" as "SyMbOl".
FONT_STAT* fallback_font(const WORDBRK& run, FONT_STAT* own, FONT_STAT* neighbour) {
  return own && word_heights_nearer(run, *own, *neighbour) ? own : neighbour;
}

FONT_STAT* font_for_odd_word(const WORDBRK& run, const POLY_REGN& region, DRIFT_GRID& grid, NeighbourFonts neighbours) {
  FontContest contest(run, region, grid, neighbours);
  FONT_STAT* const own = font_mgr.nfont_from_index(run.font);
  contest.enter(own);
  if (!contest.is_convincing()) contest.find_font_by_style(italic_bias(*run.words.front(), neighbours));
  if (!contest.winner()) return fallback_font(run, own, likelier_neighbour(run, neighbours));
  for (FONT_STAT* neighbour : {neighbours.before, neighbours.after}) {
    if (overrules(neighbour, *contest.winner(), run)) return neighbour;
  }
  return contest.winner();
}

FONT_STAT* font_if_other(const WORDBRK* neighbour, const WORDBRK& run) {
  const bool other = neighbour && neighbour->first_clump && neighbour->font != run.font;
  return other ? font_mgr.nfont_from_index(neighbour->font) : nullptr;
}

FONT_STAT* next_font(const WORDBRK& run) {
  const WORDBRK* ahead = run.next();
  for (int step = 0; step < font_lookahead && ahead && ahead->first_clump; ++step, ahead = ahead->next()) {
    if (ahead->font != 0) return font_mgr.nfont_from_index(ahead->font);
  }
  return nullptr;
}

}  // namespace

void fix_odd_words(const POLY_BASE_ILIST& regions, DRIFT_GRID& grid) {
  for_each_run(regions, [&](WORDBRK& run, const POLY_REGN& region) {
    const NeighbourFonts neighbours{font_if_other(run.previous(), run), font_if_other(run.next(), run)};
    if (neighbours.before || neighbours.after)
      run.font = font_for_odd_word(run, region, grid, neighbours)->master_index();
  });
}

void assign_fontless_words(const POLY_BASE_ILIST& regions, DRIFT_GRID& grid) {
  for (POLY_REGN& region : only<POLY_REGN>(regions)) {
    FONT_STAT* last_font = nullptr;
    for (WORDBRK& run : region.wordbrks) {
      if (run.font == 0 && has_word(run)) {
        const NeighbourFonts neighbours{last_font, next_font(run)};
        FontContest contest(run, region, grid, neighbours);
        contest.find_font_by_style(0);
        FONT_STAT* font = contest.winner() ? contest.winner() : last_font ? last_font : neighbours.after;
        if (font) run.font = font->master_index();
      }
      if (run.font != 0) last_font = font_mgr.nfont_from_index(run.font);
    }
  }
}

}  // namespace zelk
