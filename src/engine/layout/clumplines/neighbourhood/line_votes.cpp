// The two votes on whether a clump lies on a line of text.

#include "engine/layout/clumplines/neighbourhood/line_votes.h"

#include <algorithm>
#include <cstdlib>

#include "engine/layout/clumplines/neighbourhood/edges_tunables.h"
#include "engine/layout/clumplines/neighbourhood/text_bands.h"
#include "engine/layout/clumplines/repeats/nearest_neighbour.h"
#include "engine/model/word/word_debug.h"
#include "host/base/arithmetic.h"
#include "host/services/log.h"

namespace zelk {
namespace {

// A clearer vote of the row settles which way a clump runs.
INT_THRESHOLD edges_hline_vote_min{"edges_hline_vote_min", 6};
// How far edges may miss each other, in band heights...
DOUBLE_THRESHOLD edges_align_tolerance_height{"edges_align_tolerance_height", 0.04};
DOUBLE_THRESHOLD edges_align_tolerance_dpi{"edges_align_tolerance_dpi", 0.012};  // ...plus this many inches
// By which a neighbour may stick out of the band, in band heights.
DOUBLE_THRESHOLD edges_band_margin_fraction{"edges_band_margin_fraction", 0.25};
DOUBLE_THRESHOLD edges_similar_height_ratio{"edges_similar_height_ratio", 1.2};  // letters of one kind differ by less
// Letters of one line differ by less.
DOUBLE_THRESHOLD edges_textline_height_ratio{"edges_textline_height_ratio", 1.75};
// A clump this much higher than the band belongs to another line.
DOUBLE_THRESHOLD edges_hline_taller_ratio{"edges_hline_taller_ratio", 2.0};
// A band this much higher than the clump makes it a speck.
DOUBLE_THRESHOLD edges_hline_tiny_ratio{"edges_hline_tiny_ratio", 40.0};
// The same for the smallest clumps.
DOUBLE_THRESHOLD edges_hline_tiny_ratio_small{"edges_hline_tiny_ratio_small", 15.0};
DOUBLE_THRESHOLD edges_max_clump_inches{"edges_max_clump_inches", 3.0};  // a larger clump is no character
// Only a clump with this much less text on its left heads a line.
DOUBLE_THRESHOLD edges_line_head_ratio{"edges_line_head_ratio", 0.2};
// The text on its right, in heights of the clump.
DOUBLE_THRESHOLD edges_line_head_height_fraction{"edges_line_head_height_fraction", 0.25};
// How far along the band other letters are looked for, in band heights.
DOUBLE_THRESHOLD edges_band_mates_window_x{"edges_band_mates_window_x", 6.0};

constexpr double covering_share = 0.8;  // a neighbour that covers this much of the clump is not beside it
constexpr int margin_penalty = 5;
constexpr int min_oversize_score = 3;
constexpr int min_band_mates = 6;
constexpr int min_dot_size = 2;
constexpr int max_dot_size = 6;

// What a neighbour says about the clump, by the size that it has beside it.
constexpr int similar_vote = 3;  // for or against, as it lines up or not
constexpr int peer_vote = 2;     // of half to twice its height
constexpr int small_vote = 1;
constexpr int misfit_vote = -1;

// A count for each side of a clump.
struct Sides {
  int left = 0;
  int right = 0;

  int& on(bool right_side) { return right_side ? right : left; }
  int total() const { return left + right; }
  // A word may begin or end here, so one good side is enough.
  int folded() const { return (left >= 0) == (right >= 0) ? total() : std::max(left, right); }
};

// The band heights of a clump and of the neighbours that share its line.
class LineHeights {
 public:
  explicit LineHeights(const CLUMP& clump) { add(clump); }

  void add(const CLUMP& clump) {
    sum_ += band_height(clump);
    ++count_;
  }
  int quarter() const { return count_ >= 2 ? sum_ / (4 * count_) : 0; }

 private:
  int sum_ = 0;
  int count_ = 0;
};

struct HeightRange {
  HeightRange(int height, double ratio) : low(static_cast<float>(height / ratio)), high(dblmuldbl(height, ratio)) {}
  bool holds(int height) const { return low <= height && height <= high; }

  float low;
  float high;
};

bool within_columns(int x, const I2BOX& window) { return window.left <= x && x <= window.right; }

void show_vote(MANWIN* debug, const CLUMP& voter, int vote) {
  if (debug) plot_clump(voter, *debug, vote > 0 ? MW_COLOR::green : vote < 0 ? MW_COLOR::red : MW_COLOR::yellow);
}

bool is_huge(const CLUMP& clump, int dpi) {
  return std::max(clump.box.width(), clump.box.height()) > dblmuldbl(edges_max_clump_inches, dpi);
}

// Like a drop capital: letters of `small_height` crowd its right side and hardly any its left.
bool is_line_head(EDGES_GRID& grid, MANWIN* debug, const CLUMP& clump, int small_height) {
  if (is_huge(clump, grid.dpi)) return false;
  const I2BOX band = band_box(clump);
  const SearchWindow window = grid.window_around(band, grid.search_x, 0);
  Sides close;
  for (const CLUMP& other : grid.clumps_in(window)) {
    if (&other == &clump || other.box.top >= band.bottom || other.box.bottom <= band.top) continue;
    const int x = representative_x(other.box, window.box);
    if (!within_columns(x, window.box)) continue;
    const bool on_right = x >= band.centre_x();
    const int gap = on_right ? other.box.left - band.right : band.left - other.box.right;
    if (gap <= 2 * small_height) close.on(on_right) += gap > small_height ? 1 : 2;
  }
  if (debug) {
    debug->text({clump.box.left, clump.box.bottom}, formatted("bl=%d, gr=%d, trgb=%d", close.left, close.right, 0));
  }
  return close.left < dblmuldbl(edges_line_head_ratio, close.right) &&
         close.right * small_height > dblmuldbl(edges_line_head_height_fraction, clump.box.height());
}

// Like the other figure of a large number, such as the day on a calendar's leaf. Strokes of a pen are rarely as level,
// and the arcs of a stamp are narrower.
bool is_figure_beside(const CLUMP& other, const CLUMP& clump, int dpi) {
  const int height = band_height(clump);
  const int gap = std::max(other.box.left - clump.box.right, clump.box.left - other.box.right);
  const bool is_figure_wide = 5 * std::max(clump.box.width(), other.box.width()) >= 2 * height;
  return height > dpi / 3 && is_figure_wide && gap >= 0 && gap <= height / 3 &&
         std::abs(other.box.top - clump.band_top) <= height / 24 &&
         std::abs(other.box.bottom - clump.band_bottom) <= height / 24;
}

// Like a letter of a headline: a row of others fills the same band. Of a large number beside small print, the second
// figure would else be lost.
bool has_aligned_band_mates(EDGES_GRID& grid, const CLUMP& clump) {
  if (is_huge(clump, grid.dpi)) return false;
  const int slack = band_height(clump) / 8;
  int mates = 0;
  for (const CLUMP& other : grid.clumps_in(grid.window_around(band_box(clump), edges_band_mates_window_x, 0))) {
    if (&other == &clump) continue;
    if (is_figure_beside(other, clump, grid.dpi)) return true;
    mates +=
        std::abs(other.box.top - clump.band_top) <= slack && std::abs(other.box.bottom - clump.band_bottom) <= slack;
  }
  return mates >= min_band_mates;
}

// Collects the horizontal-line vote of one clump.
class RowPoll {
 public:
  RowPoll(EDGES_GRID& grid, MANWIN* debug, const CLUMP& clump)
      : grid_(grid),
        debug_(debug),
        clump_(clump),
        band_(band_box(clump)),
        similar_(band_.height(), edges_similar_height_ratio),
        tolerance_(dblmuldbl(band_.height(), edges_align_tolerance_height) +
                   dblmuldbl(grid.dpi, edges_align_tolerance_dpi)),
        margin_(static_cast<int>(dblmuldbl(band_.height(), edges_band_margin_fraction))),
        heights_(clump) {
    const SearchWindow window = grid.window_around(band_, grid.search_x, 0);
    for (const CLUMP& other : grid.clumps_in(window)) hear(other, window.box);
  }

  int vote() const {
    const Sides sides = oversize_score_ < min_oversize_score ? votes_ : votes_among_smaller();
    return sides.left == 0 || sides.right == 0 ? 2 * sides.folded() : sides.folded();
  }
  int band_quarter() const { return heights_.quarter(); }

 private:
  void hear(const CLUMP& other, const I2BOX& window) {
    const bool beside = is_beside(other);
    const int x = beside ? representative_x(other.box, window) : other.box.centre_x();
    const bool on_right = x > band_.centre_x();
    if (in_margin(other.box.centre_y())) penalties_.on(on_right) += margin_penalty;
    if (!beside || !within_columns(x, window)) return;

    const int vote = vote_of(other, on_right);
    votes_.on(on_right) += vote;
    if (vote > 0) heights_.add(other);
    show_vote(debug_, other, vote);
  }

  bool is_beside(const CLUMP& other) const {
    if (&other == &clump_ || other.box.top >= band_.bottom || other.box.bottom <= band_.top) return false;
    return !band_.overlaps(other.box) || (band_ & other.box).area() < covering_share * band_.area();
  }

  bool in_margin(int y) const {
    return (band_.top - margin_ <= y && y < band_.top) || (band_.bottom < y && y <= band_.bottom + margin_);
  }

  int vote_of(const CLUMP& other, bool on_right) {
    const int height = other.box.height();
    if (similar_.holds(height)) {
      oversize_score_ -= 2;
      ++peers_;
      return shares_edge(other.box) || shares_baseline(other) ? similar_vote : -similar_vote;
    }
    if (height <= band_.height()) return vote_of_smaller(other.box, on_right);
    if (height > dblmuldbl(band_.height(), edges_hline_taller_ratio)) return misfit_vote;
    oversize_score_ -= 3;
    ++peers_;
    return is_aligned(other.box) ? peer_vote : -peer_vote;
  }

  int vote_of_smaller(const I2BOX& box, bool on_right) {
    const int height = box.height();
    const bool is_peer = 2 * height >= band_.height();
    ++(is_peer ? peers_ : oversize_score_);
    if (box.bottom > band_.bottom + tolerance_ || box.top < band_.top - tolerance_) return misfit_vote;
    if (is_aligned(box)) {
      if (is_peer) --oversize_score_;
      return is_peer ? peer_vote : small_vote;
    }
    small_height_sum_ += height;
    ++small_.on(on_right);
    const double tiny_ratio = height < edges_min_size ? edges_hline_tiny_ratio_small : edges_hline_tiny_ratio;
    return band_.height() > dblmuldbl(tiny_ratio, height) ? misfit_vote : 0;
  }

  bool level(int a, int b) const { return std::abs(a - b) < tolerance_; }
  bool shares_edge(const I2BOX& box) const {
    return level(box.top, band_.top) || level(box.top, clump_.box.top) || level(box.bottom, clump_.box.bottom);
  }
  bool is_aligned(const I2BOX& box) const { return shares_edge(box) || level(box.bottom, band_.bottom); }

  // Whichever reaches lower may do so with a descender.
  bool shares_baseline(const CLUMP& other) const {
    const CLUMP& lower = other.box.bottom > clump_.box.bottom ? other : clump_;
    const int baseline = std::min(other.box.bottom, clump_.box.bottom);
    return (lower.flag(CLUMP_FLAGS::descender) ? 0 : lower.evaluate_mcybm() - baseline) < tolerance_;
  }

  // Much smaller neighbours speak against a clump, unless it heads them as an initial or a headline does.
  Sides votes_among_smaller() const {
    const int small_height = small_.total() > 0 ? small_height_sum_ / small_.total() : 0;
    if (small_height <= edges_min_size / 2) return {votes_.left - penalties_.left, votes_.right - penalties_.right};

    const bool text_on_right = peers_ == 0 && (votes_.right > votes_.left || small_.right > small_.left);
    const bool headline_size = band_.height() > grid_.dpi / 6;
    if ((text_on_right && is_line_head(grid_, debug_, clump_, small_height)) ||
        (headline_size && has_aligned_band_mates(grid_, clump_))) {
      return {votes_.left + small_.right + penalties_.left, votes_.right + small_.left + penalties_.right};
    }
    return {votes_.left - small_.left - penalties_.left, votes_.right - small_.right - penalties_.right};
  }

  EDGES_GRID& grid_;
  MANWIN* debug_;
  const CLUMP& clump_;
  const I2BOX band_;
  const HeightRange similar_;
  const float tolerance_;
  const int margin_;

  Sides votes_;
  Sides penalties_;  // for clumps just above or below the band
  Sides small_;      // neighbours that float within the band
  int small_height_sum_ = 0;
  int oversize_score_ = 0;  // how much it towers over its neighbours
  int peers_ = 0;           // neighbours of half to twice its height
  LineHeights heights_;
};

// What lies above, or below, a line.
struct AdjacentLine {
  bool seen = false;
  bool similar_and_clear = false;
  bool blocked = false;  // by something much taller

  void mark(CLUMP& clump, CLUMP_FLAGS line, CLUMP_FLAGS similar_line) const {
    if (blocked || !seen) return;
    clump.set_flag(line);
    if (similar_and_clear) clump.set_flag(similar_line);
  }
};

// Collects the text-line vote of one clump.
class TextLinePoll {
 public:
  TextLinePoll(EDGES_GRID& grid, MANWIN* debug, const CLUMP& clump)
      : band_(band_box(clump)),
        window_(grid.window_around(band_, grid.search_x, grid.search_y)),
        similar_(band_.height(), edges_similar_height_ratio),
        comparable_(band_.height(), edges_textline_height_ratio),
        greenbelt_(dblmuldbl(window_.unit, grid.greenbelt)),
        clear_distance_(dblmuldbl(band_.height(), grid.search_narrow)),
        centre_slack_(dblmuldbl(band_.height(), edges_similar_height_ratio - 1)),
        heights_(clump) {
    for (const CLUMP& other : grid.clumps_in(window_)) {
      const I2COORD place(representative_x(other.box, window_.box), other.box.centre_y());
      if (&other == &clump || !window_.box.contains(place)) continue;
      const int vote = vote_of(other);
      votes_.on(place.x > band_.centre_x()) += vote;
      show_vote(debug, other, vote);
    }
  }

  void record_in(CLUMP& clump) const {
    clump.line_vote = votes_.folded();
    clump.band_quarter = heights_.quarter();
    above_.mark(clump, CLUMP_FLAGS::line_above, CLUMP_FLAGS::similar_line_above);
    below_.mark(clump, CLUMP_FLAGS::line_below, CLUMP_FLAGS::similar_line_below);
  }

 private:
  int vote_of(const CLUMP& other) {
    const int y = other.box.centre_y();
    const int height = other.box.height();
    const int distance = std::max(band_.top - y, y - band_.bottom);
    AdjacentLine* const line = distance <= 0 ? nullptr : y < band_.top ? &above_ : &below_;

    const bool towers = height > comparable_.high;
    if (line) line->blocked |= towers;
    const int penalty = towers ? misfit_vote : 0;
    if (line && distance < greenbelt_) return penalty + (similar_.holds(height) ? -similar_vote : misfit_vote);
    if (!comparable_.holds(height)) return penalty;

    if (line) {
      line->seen = true;
      line->similar_and_clear |= similar_.holds(height) && distance > clear_distance_;
    } else {
      heights_.add(other);
    }
    const bool is_level = std::abs(band_.centre_y() - y) < centre_slack_;
    return similar_.holds(height) && is_level ? level_vote : comparable_vote;
  }

  static constexpr int level_vote = 2;
  static constexpr int comparable_vote = 1;

  const I2BOX band_;
  const SearchWindow window_;
  const HeightRange similar_;
  const HeightRange comparable_;
  const float greenbelt_;
  const float clear_distance_;
  const float centre_slack_;

  Sides votes_;
  AdjacentLine above_;
  AdjacentLine below_;
  LineHeights heights_;
};

bool is_dot_sized(const I2BOX& box) {
  return std::min(box.width(), box.height()) >= min_dot_size && std::max(box.width(), box.height()) <= max_dot_size;
}

}  // namespace

int representative_x(const I2BOX& neighbour, const I2BOX& window) {
  const int centre = neighbour.centre_x();
  if (centre > window.right && within_columns(neighbour.left, window)) return neighbour.left;
  if (centre < window.left && within_columns(neighbour.right, window)) return neighbour.right;
  return centre;
}

void vote_hline(EDGES_GRID& grid, MANWIN* debug, CLUMP& clump) {
  if (!has_band(clump)) {
    clump.hline_vote = 0;
    return;
  }
  const RowPoll poll(grid, debug, clump);
  clump.hline_vote = poll.vote();
  clump.band_quarter = poll.band_quarter();
}

void vote_textline(EDGES_GRID& grid, MANWIN* debug, CLUMP& clump) {
  if (has_band(clump)) TextLinePoll(grid, debug, clump).record_in(clump);
}

void vote_lines(EDGES_GRID& grid) {
  for (CLUMP& clump : grid.clumps()) vote_hline(grid, nullptr, clump);
  for (CLUMP& clump : grid.clumps()) {
    if (!has_band(clump) && is_dot_sized(clump.box)) adopt_neighbour_band(grid, clump);
    vote_textline(grid, nullptr, clump);
    if (std::abs(clump.hline_vote) >= edges_hline_vote_min) clump.line_vote = clump.hline_vote;
  }
}

}  // namespace zelk
