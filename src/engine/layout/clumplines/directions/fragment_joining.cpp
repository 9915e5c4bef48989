// Joins clumps that lie inside or across each other, and then those that together make a squarer character.

#include "engine/layout/clumplines/directions/fragment_joining.h"

#include <algorithm>
#include <cmath>

#include "engine/layout/axis.h"
#include "engine/layout/clumplines/neighbourhood/edges_tunables.h"
#include "engine/layout/outlines/metrics.h"
#include "engine/model/clump/candidate.h"

namespace zelk {
namespace {

// Lets one clump at a time grow by taking over the outlines of others that it finds in a grid. The
// passes start with what lies inside a clump and what overlaps it, then try what would complete it
// to the height of a neighbour, and end with flat strokes and what stands above or below them. A
// later pass works on the boxes that the earlier ones left behind, so their order matters. A join
// gathers its pieces before it moves any outlines, because an absorbed clump is deleted at once.
constexpr int min_absorbing_size = 4;
constexpr int containment_margin = 4;
constexpr int max_absorbed = 10;
constexpr int max_outlines = 12;
constexpr int max_growth = 3;
constexpr int similar_size_slack = 4;
constexpr int min_side_overlap = 4;
constexpr int max_pair_pieces = 4;
constexpr double min_pair_overlap_share = 0.9;
constexpr double max_character_aspect = 1.2;
constexpr int min_reaching_size = 5;
constexpr int min_pair_slack = 3;
constexpr int min_flat_stroke_length = 7;
constexpr int max_stroke_gap = 8;
constexpr int stroke_slack = 2;

using Clumps = std::vector<CLUMP*>;

int longer_side(const I2BOX& box) { return std::max(box.width(), box.height()); }
int shorter_side(const I2BOX& box) { return std::min(box.width(), box.height()); }
// A tenth of the size, but at least 3: a size of 80 allows 8, while one of 20 allows 3 and not 2.
int pair_slack(int size) { return std::max(size / 10, min_pair_slack); }
double elongation(const I2BOX& box) { return static_cast<double>(longer_side(box)) / shorter_side(box); }

// Squarer than the piece that it grew from, and level with its neighbour. The boxes are seen along their line.
bool makes_better_character(const I2BOX& character, const I2BOX& piece, const I2BOX& neighbour) {
  // A character that is just as elongated as the piece is no gain and is refused. Beside a
  // neighbour 40 high it must also stay narrower than 48.
  if (elongation(character) >= elongation(piece) || character.width() >= max_character_aspect * neighbour.height()) {
    return false;
  }
  const int slack = pair_slack(neighbour.height());
  return std::abs(character.top - neighbour.top) <= slack && std::abs(character.bottom - neighbour.bottom) <= slack;
}

// Only the front group changes, and its lower choices stay behind the new one. A clump whose front
// group is null keeps what it has.
void replace_first_choice(CLUMP& clump, char16_t code) {
  CLUMPGRP* group = clump.groups.front();
  if (!group) return;
  if (const CLASS_CH* first = group->choices.front()) group->erase_choice(first);
  group->choices.push_front(std::make_unique<CLASS_CH>(CLASSIFIER_NAME::CSEL, 0, code));
}

// A dot joined with something may be no dot any more.
void recheck_joined_code(CLUMP& clump, ParseFlags flags) {
  // Arabic codes are decided anew whatever they were. In other text only a full stop is looked at
  // again, and it keeps its choice if it still comes out as one.
  if (flags.has(ParseFlag::arabic)) {
    replace_first_choice(clump, clump.classify_Arabic());
  } else if (clump.first_char() == u'.') {
    if (const char16_t code = dot_or_char_code(clump); code != u'.') replace_first_choice(clump, code);
  }
}

// One letter-like outline vouches for the others. True if there is one.
bool spread_smooth_shape(CLUMP& clump) {
  if (std::ranges::count(clump.outlines, POLY_SHAPE::smooth, &POLY_BASE::shape_metric) == 0) return false;
  for (POLY_BASE& outline : clump.outlines) outline.set_shape(POLY_SHAPE::smooth);
  return true;
}

// The nearest clumps before and after one along an axis.
struct Flanks {
  CLUMP* before = nullptr;
  CLUMP* after = nullptr;
};

// A mean that is weighted by area.
class StrokeWidth {
 public:
  // The mean runs on over calls, so a second call answers for both clumps together and not for the
  // second alone.
  double add(const CLUMP& clump) {
    for (const POLY_BASE& outline : clump.outlines) {
      sum_ += evaluate_linewidth_metric(outline) * outline.area;
      weight_ += std::abs(outline.area);
    }
    return sum_ / weight_;
  }

 private:
  double sum_ = 0;
  double weight_ = 0;
};

// Each join makes one clump grow, and answers whether it absorbed any other.
class FragmentJoiner {
 public:
  FragmentJoiner(EDGES_GRID& grid, ParseFlags flags) : grid_(grid), flags_(flags) {}

  bool absorb_contained(CLUMP& clump) {
    // A speck under 4 in its longer side absorbs nothing, and neither does a clump with both sides
    // over an inch.
    if (longer_side(clump.box) < min_absorbing_size || shorter_side(clump.box) > grid_.dpi) return false;
    // A piece may stick out by up to the margin and still count as inside. The clump's box grows
    // over it when it is absorbed.
    const Clumps pieces = others_inside(clump, grid_.window_around(clump.box, 0, 0),
                                        clump.box.grown(containment_margin, containment_margin));
    // With more than ten pieces none is taken, rather than the first ten.
    if (pieces.empty() || std::ssize(pieces) > max_absorbed) return false;
    absorb(clump, pieces);
    spread_smooth_shape(clump);
    return true;
  }

  bool absorb_overlapping(CLUMP& clump) {
    if (longer_side(clump.box) < min_absorbing_size) return false;
    const std::optional<I2BOX> tangle = tangle_around(clump);
    // Only a tangle longer than a sixth of an inch, 50 at 300 dpi, has to fit in with its
    // surroundings. Smaller ones pass without that test.
    if (!tangle || (longer_side(*tangle) > grid_.dpi / 6 && is_out_of_place(*tangle))) return false;
    // This must come after is_out_of_place, which counts the clump's own box as covered area. Set
    // earlier, the box would fill the whole tangle by itself and the tangle would never look
    // sparse.
    clump.box = *tangle;
    // The tangle can reach beyond the window in which it was found, so the pieces are looked up
    // again around its full box.
    if (!absorb(clump, others_inside(clump, grid_.window_around(*tangle, 0, 0), *tangle))) return false;
    spread_smooth_shape(clump);
    return true;
  }

  bool join_neighbours(CLUMP& clump, RunAxis axis) {
    const SearchWindow window =
        axis == RunAxis::row ? grid_.window_around(clump.box, 1.0, 0.5) : grid_.window_around(clump.box, 0.5, 1.0);
    // A clump lower than 4 could never overlap by 4, so its own height is then enough.
    const Flanks flanks = find_flanks(clump, window, axis, std::min(along(axis, clump.box).height(), min_side_overlap));
    // The clump after is tried only if the join with the one before fails, so a call makes at most
    // one join.
    return (flanks.before && join_pair(clump, *flanks.before, window, axis)) ||
           (flanks.after && join_pair(clump, *flanks.after, window, axis));
  }

  // A flat stroke between two like characters, with what lies above and below it, if that is as wide as they are.
  bool join_between_flanks(CLUMP& clump) {
    const I2BOX box = clump.box;
    // The height may be at most about two thirds of the width: 12 by 8 passes, 12 by 9 does not.
    if (box.height() * 3 / 2 > box.width() || longer_side(box) < min_flat_stroke_length) return false;
    const Flanks flanks = find_flanks(clump, grid_.window_around(box, 4.0, 0.5), RunAxis::row, 0);
    if (!flanks.before || !flanks.after) return false;
    const I2BOX left = flanks.before->box;
    const I2BOX right = flanks.after->box;
    const int mismatch = std::max(
        {std::abs(left.width() - right.width()), std::abs(left.top - right.top), std::abs(left.bottom - right.bottom)});
    // The flanks must agree in width, top and bottom to within a quarter of the stroke's width, so
    // a stroke 40 wide allows a difference of 10.
    if (mismatch > box.width() / 4) return false;

    const int widths = left.width() + right.width();
    // An eighth of the flanks' mean width. For two flanks 40 wide it is 5, and the character must
    // then be 35 to 45 wide.
    const int slack = widths / 16;
    const I2BOX rows = (left | right).grown(0, stroke_slack) | box;
    // The space between the flanks, drawn in by the slack on both sides so that what clings to a
    // flank is not taken as a piece.
    const I2BOX place{left.right + slack, rows.top, right.left - slack, rows.bottom};
    const Clumps pieces = others_inside(clump, grid_.window_around(place, 0.5, 0.5), place);
    I2BOX character = box;
    for (const CLUMP* piece : pieces) character |= piece->box;
    // The width is tested before anything moves. Without pieces absorb answers false, so a dash of
    // fitting width stays a lone stroke.
    return std::abs(character.width() - widths / 2) <= slack && absorb(clump, pieces);
  }

  // A flat stroke with what is centred close above it and drawn with the same pen.
  bool join_stacked_strokes(CLUMP& clump) {
    const I2BOX box = clump.box;
    if (4 * box.height() / 3 > box.width() || longer_side(box) < min_flat_stroke_length) return false;
    const SearchWindow window = grid_.window_around(box, 0.5, 4.0);
    const CLUMP* upper = find_flanks(clump, window, RunAxis::column, 0).before;
    if (!upper) return false;
    // Never negative, as a clump counts as before only if it ends at or above the stroke's top.
    const int gap = box.top - upper->box.bottom;
    // Compares the distance between the left edges with that between the right ones. A stroke from
    // 10 to 50 under a clump from 20 to 40 gives 10 and 10, hence 0.
    const int off_centre = std::abs(std::abs(upper->box.left - box.left) - std::abs(upper->box.right - box.right));
    if (off_centre > stroke_slack || gap > max_stroke_gap) return false;

    StrokeWidth strokes;
    const double own_stroke = strokes.add(clump);
    // The second call gives the joint mean, which moves less than the upper clump differs. With
    // equal areas and widths of 4 and 8 it is 6, just within the slack of 2.
    if (gap > own_stroke + stroke_slack || std::abs(strokes.add(*upper) - own_stroke) > stroke_slack) return false;

    const I2BOX character = box | upper->box;
    // At most a third higher than wide: a width of 30 allows a height of 40.
    if (3 * character.height() > 4 * character.width()) return false;
    // A clump that lies partly in the joint box would be cut by it, so one such clump stops the
    // join.
    for (const CLUMP& other : grid_.clumps_in(window)) {
      if (character.overlaps(other.box) && !character.contains(other.box)) return false;
    }
    return absorb(clump, others_inside(clump, window, character));
  }

 private:
  template <class Test>
  Clumps others(const CLUMP& clump, const SearchWindow& window, Test test) {
    // The finds are listed first, so that no clump is unlinked while the search still walks the
    // grid.
    Clumps found;
    for (CLUMP& other : grid_.clumps_in(window)) {
      if (&other != &clump && test(other.box)) found.push_back(&other);
    }
    return found;
  }

  Clumps others_inside(const CLUMP& clump, const SearchWindow& window, const I2BOX& area) {
    return others(clump, window, [&](const I2BOX& box) { return area.contains(box); });
  }

  bool absorb(CLUMP& clump, const Clumps& pieces) {
    // The piece is owned here and deleted at the end of its round, after its outlines have moved.
    // Pointers to it, such as those in Flanks, are dead from then on.
    for (CLUMP* placed : pieces) {
      const std::unique_ptr<CLUMP> piece = take_from_list(placed);
      clump.outlines.splice_back(piece->outlines);
      clump.box |= piece->box;
      recheck_joined_code(clump, flags_);
    }
    return !pieces.empty();
  }

  Flanks find_flanks(const CLUMP& clump, const SearchWindow& window, RunAxis axis, int min_overlap) {
    const I2BOX own = along(axis, clump.box);
    Flanks flanks;
    for (CLUMP& other : grid_.clumps_in(window)) {
      const I2BOX box = along(axis, other.box);
      if (&other == &clump || box.v_overlap(own) < min_overlap) continue;
      // A clump that overlaps this one along the axis is on neither side. Of several at the same
      // distance the first one found stays.
      if (box.right <= own.left) {
        if (!flanks.before || box.right > along(axis, flanks.before->box).right) flanks.before = &other;
      } else if (box.left >= own.right) {
        if (!flanks.after || box.left < along(axis, flanks.after->box).left) flanks.after = &other;
      }
    }
    return flanks;
  }

  // The box of all that overlaps the clump, or overlaps that in turn; nothing if that is none, or too much.
  std::optional<I2BOX> tangle_around(const CLUMP& clump) {
    const SearchWindow window = grid_.window_around(clump.box, 0, 0);
    I2BOX tangle = clump.box;
    // A clump passed over early in a round may overlap the box that later ones enlarged, so rounds
    // repeat until one finds no more than the last. Counts of 2, 3 and 3 end it after the third.
    // The box never shrinks, so the count cannot fall, and the limit on it ends the loop.
    for (int previous_count = 0;;) {
      int count = 0;
      int outlines = clump.outlines.size();
      for (const CLUMP& other : grid_.clumps_in(window)) {
        if (&other == &clump || !other.box.overlaps(tangle)) continue;
        tangle |= other.box;
        ++count;
        outlines += other.outlines.size();
      }
      // Both sides must exceed three times the clump's, so a tangle may grow long in one
      // direction.
      const bool overgrown =
          tangle.width() > max_growth * clump.box.width() && tangle.height() > max_growth * clump.box.height();
      if (count == 0 || overgrown || outlines > max_outlines || count > max_absorbed) return std::nullopt;
      if (count <= previous_count) return tangle;
      previous_count = count;
    }
  }

  // Sparse, and among neighbours of other sizes.
  bool is_out_of_place(const I2BOX& tangle) {
    int covered = 0;
    int neighbours = 0;
    int similar = 0;
    for (const CLUMP& other : grid_.clumps_in(grid_.window_around(tangle, edges_band_window_x, edges_band_window_y))) {
      if (tangle.contains(other.box)) {
        covered += other.box.area();
      } else {
        ++neighbours;
        similar += std::abs(longer_side(other.box) - longer_side(tangle)) <= similar_size_slack;
      }
    }
    // All three signs are needed. With two neighbours or fewer there is too little to compare
    // with, and the tangle is accepted.
    return covered < tangle.area() / 2 && similar <= 1 && neighbours > 2;
  }

  // Grows the box over all that overlaps it, and answers how many those are.
  int grow_over_overlapping(I2BOX& area, const SearchWindow& window) {
    while (true) {
      const I2BOX before = area;
      int count = 0;
      for (const CLUMP& other : grid_.clumps_in(window)) {
        if (!other.box.overlaps(area)) continue;
        area |= other.box;
        ++count;
      }
      // Only a round that leaves the area unchanged has counted against its final extent, so its
      // count is the answer. The clump that is being joined is counted too.
      if (area == before) return count;
    }
  }

  // The neighbour gives the height of the character that the clump may be a part of.
  bool join_pair(CLUMP& clump, const CLUMP& neighbour, const SearchWindow& window, RunAxis axis) {
    const I2BOX own = along(axis, clump.box);
    const I2BOX guide = along(axis, neighbour.box);
    // Nearly all of the clump must lie within the neighbour's height: of 20, more than 18.
    if (own.v_overlap(guide) <= min_pair_overlap_share * own.height()) return false;
    // A neighbour that is no taller than the clump shows no larger character to complete.
    if (guide.top >= own.top && guide.bottom <= own.bottom) return false;

    // How far to look towards the neighbour: 5 for a shorter side of 50, 3 for one of 20, and 0
    // below 5, where the slack would be large against the clump itself.
    const int reach = shorter_side(own) >= min_reaching_size ? pair_slack(shorter_side(own)) : 0;
    const bool backwards = guide.right <= own.left;
    // The clump's width at the neighbour's height, turned back to page coordinates by the outer
    // call.
    I2BOX area = along(
        axis, I2BOX{own.left - (backwards ? reach : 0), guide.top, own.right + (backwards ? 0 : reach), guide.bottom});
    const int pieces = grow_over_overlapping(area, window);
    // The clump is one of the pieces, so fewer than two means that there is nothing to join.
    if (pieces < 2 || pieces > max_pair_pieces) return false;

    if (!makes_better_character(along(axis, area), own, guide)) return false;
    // The area has stopped growing, so what overlaps it in this window also lies inside it, and no
    // piece is cut.
    absorb(clump, others(clump, window, [&](const I2BOX& box) { return box.overlaps(area); }));
    if (spread_smooth_shape(clump) && axis == RunAxis::row) clump.set_shape(POLY_SHAPE::smooth);
    return true;
  }

  EDGES_GRID& grid_;
  const ParseFlags flags_;
};

}  // namespace

void join_fragments(const GridSetup& setup, CLUMP_LIST& clumps) {
  EDGES_GRID grid(setup);
  grid.place_all(clumps);
  FragmentJoiner joiner(grid, setup.flags);
  const bool asian = setup.flags.has_any(asian_parse);
  const auto absorb_all_overlapping = [&] {
    // The operator does not short-circuit, so clumps after the first success still get their turn.
    bool absorbed = false;
    for (CLUMP& clump : grid.clumps()) absorbed |= joiner.absorb_overlapping(clump);
    return absorbed;
  };

  for (CLUMP& clump : grid.clumps()) joiner.absorb_contained(clump);
  // A clump that grew late in the first round may now overlap one that had its turn before. The
  // second round is made only if the first changed something, and there is no third.
  if (absorb_all_overlapping()) absorb_all_overlapping();
  for (CLUMP& clump : grid.clumps()) {
    joiner.join_neighbours(clump, RunAxis::row);
    if (asian) joiner.join_neighbours(clump, RunAxis::column);
  }
  for (CLUMP& clump : grid.clumps()) {
    joiner.join_between_flanks(clump);
    if (asian) joiner.join_stacked_strokes(clump);
  }
  grid.release(clumps);
}

}  // namespace zelk
