/*
 * Measures how evenly the characters of a region are spaced, as the standard deviation of the
 * distances between their centres in percent of the mean. A LineWalk goes through the ink and edge
 * profiles of one line, finds the extent of each character, and adds the distance from the one
 * before to histograms shared by all lines. Where cuts bound pitch cells, it takes one character
 * from each cell; elsewhere it relies on tall edges. The histograms are joined and evaluated after
 * the last line.
 */
#include "engine/layout/words/pitch/centre_spread.h"

#include <utility>

#include "engine/layout/records/region_record.h"
#include "engine/layout/words/pitch/profile.h"
#include "engine/model/clump/candidate.h"
#include "host/base/histogram.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

constexpr int min_distances = 3;
constexpr int longest_distance = 4;       // Doubled, in pitches.
constexpr double widest_character = 1.5;  // In pitches.
constexpr int narrowest_character = 3;    // In columns.

// Until it is started its width is far below zero, so the tests on width turn it down.
struct InkExtent {
  int left = max_coordinate;
  int right = -1;

  bool is_started() const { return left != max_coordinate; }
  int width() const { return right - left; }
  // Left at twice its value to stay whole: 10 and 15 give 25 instead of 12.5.
  int doubled_centre() const { return left + right; }
};

// All are doubled.
struct CentreDistances {
  HISTOGRAM main;
  // Beside a decimal point. Even proportional type sets figures at a fixed pitch, but not their points.
  HISTOGRAM punctuation;
};

// Null if there is no clump, no single group or no choice but rejects, so neighbours that do not
// exist may be asked too.
char16_t reading_of(const CLUMP* clump) {
  const CLUMPGRP* group = clump ? clump->single_group() : nullptr;
  const CLASS_CH* choice = group ? group->top_nonrej() : nullptr;
  return choice ? choice->get_ch() : null_char;
}

bool is_figure(const CLUMP* clump) {
  const char16_t reading = reading_of(clump);
  // O and l look like 0 and 1, and pass for figures.
  return ChrUIsDigit(reading) || reading == u'O' || reading == u'l';
}

// Walks one line column by column. Within the pitch cells each cell is a character; elsewhere tall edges bound them.
class LineWalk {
 public:
  LineWalk(const BK_LINE& line, const BK_REGN& record, CentreDistances& distances)
      : record_(record),
        distances_(distances),
        origin_(line.left),
        coverage_(line.coverage_profile),
        edges_(line.edge_profile),
        next_cut_(line.fp_chops.front()),
        clump_(line.clumps.front()) {}

  void walk(bool is_last_line) {
    for (int column = 0; column < edges_.size(); ++column) {
      // A column that ends one cell is seen again, as it may open the next. Each repeat uses up a
      // cut, so this comes to an end.
      while (visit(column)) {
      }
    }
    if (is_last_line && cell_start_) close_cell(edges_.size() - 1);
  }

 private:
  // True if a cell ended here, and the column has yet to be seen by the next.
  bool visit(int column) {
    const auto at_cut = [&] { return next_cut_ && origin_ + column >= next_cut_->x; };
    if (!cell_start_ && at_cut()) pass_cut();
    if (!cell_start_) {
      follow_tall_edges(column);
      return false;
    }
    follow_cell_ink(column);
    if (!at_cut()) return false;
    close_cell(column);
    return true;
  }

  // A cell opens only between two cuts of the same stretch. Before a segment start, or after the
  // last cut, none opens and the walk goes on by tall edges. The previous character is forgotten
  // at a segment start on either side, so that no distance spans two segments.
  void pass_cut() {
    const FP_CHOP* cut = std::exchange(next_cut_, next_in_list(next_cut_));
    if (!next_cut_) return;
    previous_ = std::exchange(current_, {});
    const bool ends_segment = next_cut_->type() == FPCHOP_SEGMENT_START;
    if (ends_segment || cut->type() == FPCHOP_SEGMENT_START) previous_ = {};
    if (ends_segment) return;
    // From here on cell_start_ and next_cut_ bound the cell, and neither is null while it is open.
    cell_start_ = cut;
    while (clump_ && clump_->box.left < cut->x) clump_ = clump_->next();
  }

  bool inked_up_to(int column) const {
    return coverage_[column] > 0 && coverage_[column - 1] > 0 && coverage_[column - 2] > 0;
  }
  bool ink_may_end(int column) const {
    return coverage_[column] < edges_[column] || coverage_[column] <= coverage_[column - 1];
  }

  void follow_cell_ink(int column) {
    const int x = origin_ + column;
    if (current_.is_started()) {
      // Moves on with each edge where the ink is not growing, so the last one in the cell stands.
      if (edges_[column] > 0 && ink_may_end(column)) current_.right = x;
      return;
    }
    // Ink that shrinks before the cell has a character is taken for the tail of the one before.
    const bool falling = coverage_[column] < coverage_[column - 1] && edges_[column] <= coverage_[column - 1];
    if (edges_[column] > 0 && !falling) {
      current_ = {x, x};
    } else if (x == cell_start_->x + 2 && inked_up_to(column)) {
      // Ink without a break from the cut on has no edge to start at, so the character starts at
      // the cut: with a cut at 40 and ink in 40, 41 and 42, at 40.
      current_ = {cell_start_->x, cell_start_->x};
    }
  }

  bool cell_holds_decimal_point() const {
    // The figures must lie outside the cell. They are asked for first, since is_figure is false
    // for a missing neighbour, whose box could not be read.
    return is_one_of(reading_of(clump_), u".,") && is_figure(clump_->previous()) && is_figure(clump_->next()) &&
           clump_->previous()->box.right <= cell_start_->x && clump_->next()->box.left >= next_cut_->x;
  }

  void close_cell(int column) {
    // Ink that runs up to the cut without a break ends at the cut.
    if (inked_up_to(column - 1)) current_.right = origin_ + column;
    // Both distances of a decimal point count as punctuation, the one to it and the one from it,
    // so the state of the last cell is needed along with that of this one.
    const bool after_decimal = std::exchange(decimal_, cell_holds_decimal_point());
    if (previous_.width() > 0 && current_.width() > 0) {
      HISTOGRAM& distances = after_decimal || decimal_ ? distances_.punctuation : distances_.main;
      distances.add(current_.doubled_centre() - previous_.doubled_centre());
    }
    cell_start_ = nullptr;
  }

  bool is_character(InkExtent ink) const {
    return ink.width() >= narrowest_character && ink.width() < widest_character * record_.pitch;
  }

  void follow_tall_edges(int column) {
    if (edges_[column] <= record_.typical_height / 2) return;
    const int x = origin_ + column;
    if (current_.is_started() && (column == 0 || ink_may_end(column))) {
      // This edge may end a character that began at the last left edge. Its distance counts only
      // if both are of plausible width, at a pitch of 20 from 3 to 29 columns, and less than a
      // pitch apart.
      const InkExtent ink{current_.left, x};
      if (is_character(previous_) && is_character(ink) && ink.left - previous_.right < record_.pitch) {
        distances_.main.add(ink.doubled_centre() - previous_.doubled_centre());
      }
      // Set even if the ink was no character, so that no distance is measured across it.
      previous_ = ink;
    }
    // The same edge may also begin the next character.
    if (coverage_[column - 1] <= coverage_[column] || coverage_[column] < edges_[column]) current_.left = x;
  }

  const BK_REGN& record_;
  CentreDistances& distances_;
  int origin_;
  Profile coverage_;
  Profile edges_;
  const FP_CHOP* next_cut_;
  const FP_CHOP* cell_start_ = nullptr;  // Null outside the cells.
  const CLUMP* clump_;                   // The first of the cell.
  InkExtent previous_;
  InkExtent current_;
  bool decimal_ = false;
};

}  // namespace

double measure_centre_spread(const POLY_REGN& region) {
  const BK_REGN& record = *bk_regn(region);
  const int longest = static_cast<int>(longest_distance * record.pitch);
  CentreDistances distances{{0, longest}, {0, longest}};
  for (const BK_LINE& line : bk_lines(region.textlines)) {
    LineWalk(line, record, distances).walk(line.line == region.textlines.back());
  }

  auto& [main, punctuation] = distances;
  if (main.total_count() < min_distances) return unmeasured_spread;
  // The distances at decimal points join the others only if there are enough of them and they are
  // spread no wider; otherwise they are left out.
  if (punctuation.total_count() >= min_distances && punctuation.sd() <= main.sd()) {
    for (int distance = 0; distance < longest; ++distance) main.add(distance, punctuation.count(distance));
  }
  // The doubling cancels out: a deviation of 2 on a mean of 40 gives 5, as would 1 on 20.
  return main.mean() > 0 ? 100.0 * main.sd() / main.mean() : unmeasured_spread;
}

}  // namespace zelk
