// Follows the pitch of a repeat in both directions, across a missing piece or two that have run together.

#include "engine/layout/clumplines/repeats/repeat_chain.h"

#include <algorithm>
#include <cmath>

#include "engine/layout/clumplines/neighbourhood/edges_tunables.h"
#include "engine/layout/clumplines/repeats/nearest_neighbour.h"
#include "engine/layout/rules/shapes/rule_shapes.h"
#include "host/base/arithmetic.h"

namespace zelk {
namespace {

INT_THRESHOLD edges_chain_start_ratio{"edges_chain_start_ratio", 15};  // the widest pitch, in sizes of a piece

constexpr double size_tolerance = 1.2;
constexpr int size_slack = 4;
constexpr int merged_size_slack = 6;
constexpr int corner_slack = 3;

constexpr int backwards = -1;
constexpr int forwards = 1;

// The ratio suits large values and the slack small ones: dots of 3 and 5 pixels are far apart by
// ratio, but differ by 2 and so still match.
bool is_near(double a, double b, int slack = size_slack) {
  return approximately_equal(a, b, size_tolerance) || std::abs(a - b) < slack;
}

// Both are measured once, at the seed, and stay fixed while the chain grows. With a pitch of 10
// and a gap of 6, min_gap is 4, next_reach is 12 and next_but_one_reach is 24. The fixed 4 pixels
// govern only pitches below 20; from there on the ratio reaches at least as far.
struct Spacing {
  int pitch;
  int gap;

  int min_gap() const { return static_cast<int>(dblmuldbl(0.8, gap)); }
  int next_reach() const { return static_cast<int>(dblmuldbl(1.2, pitch)); }
  int next_but_one_reach() const { return std::max(2 * pitch + 4, static_cast<int>(dblmuldbl(2.2, pitch))); }
};

// To the nearer of the seed's two neighbours that is a repeat too.
std::optional<Spacing> first_spacing(EDGES_GRID& grid, RunAxis axis, const CLUMP& seed) {
  const I2BOX box = along(axis, seed.box);
  const int centre = box.centre_x();
  int reach = static_cast<int>((edges_repeats_reach + 1) * std::max<int>(box.height(), edges_min_size));
  const CLUMP* before = nullptr;
  const CLUMP* after = nullptr;
  // The reach doubles only while both sides are empty. A clump without a repeat mark also ends the
  // widening, and then gives no spacing for its side.
  do {
    before = find_neighbour(grid, seed, {axis, centre, centre - reach, box.top, box.bottom});
    after = find_neighbour(grid, seed, {axis, centre, centre + reach, box.top, box.bottom});
    reach *= 2;
  } while (!before && !after && reach > 0 && reach < grid.cols);

  std::optional<Spacing> spacing;
  for (const CLUMP* neighbour : {after, before}) {
    if (!neighbour || !neighbour->flag(repeat_marks(axis))) continue;
    const I2BOX other = along(axis, neighbour->box);
    const int pitch = std::abs(other.centre_x() - centre);
    const int gap = neighbour == after ? other.left - box.right : box.left - other.right;
    // The comparison is strict, so at equal pitches the neighbour after the seed, which is tried
    // first, decides.
    if (!spacing || pitch < spacing->pitch) spacing = {pitch, gap};
  }
  // By default a seed whose larger side is 4 pixels accepts a pitch of up to 60.
  if (spacing && spacing->pitch > edges_chain_start_ratio * std::max(box.width(), box.height())) return std::nullopt;
  return spacing;
}

class ChainGrower {
 public:
  ChainGrower(EDGES_GRID& grid, RunAxis axis, CLUMP& seed, Spacing spacing)
      : grid_(grid),
        seed_(seed),
        spacing_(spacing),
        chain_{axis, {&seed}, 1},
        span_(box_of(seed)),
        length_sum_(span_.width()),
        thickness_sum_(span_.height()),
        mean_gap_(spacing.gap) {
    update_means();
  }

  // Growing backwards appends members from the seed outwards, so the list is reversed to put the
  // seed last before the forward pass appends to it. The forward pass starts from the seed again,
  // but with the means gathered on the way back. Can be called once only, as the chain is moved
  // out.
  RepeatChain grow() && {
    grow_side(backwards);
    std::ranges::reverse(chain_.members);
    grow_side(forwards);
    drop_unfit_members();
    // Tested after the unfit members are gone, because the corner test looks at whichever member
    // is then the last.
    if (chain_.axis == RunAxis::row && chain_.piece_count > 2 && ends_in_corner()) {
      chain_.members.pop_back();
      --chain_.piece_count;
    }
    return std::move(chain_);
  }

 private:
  enum class Fit { none, single, merged_pair, after_missing };

  I2BOX box_of(const CLUMP& clump) const { return along(chain_.axis, clump.box); }
  bool is_taken(const CLUMP& clump) const { return clump.shape_metric() == dotted_line_shape(chain_.axis); }

  // Both edges must have moved on, which turns down a clump that lies inside the current one or
  // encloses it.
  bool lies_beyond(const CLUMP& next, const CLUMP& current, int side) const {
    return side * (box_of(next).left - box_of(current).left) > 0 &&
           side * (box_of(next).right - box_of(current).right) > 0;
  }

  CLUMP* search(const CLUMP& current, int from, int to) {
    const I2BOX box = box_of(current);
    return find_neighbour(grid_, current, {chain_.axis, from, to, box.top - 1, box.bottom + 1});
  }

  // The narrow window expects the next piece at one pitch; the wide one allows for a missing piece
  // or a merged pair. A clump in the narrow window that is taken or does not lie beyond sends the
  // search on to the wide one, while next_forwards returns such a clump and leaves grow_side to
  // judge it.
  CLUMP* next_backwards(const CLUMP& current) {
    const I2BOX box = box_of(current);
    CLUMP* next = search(current, box.left - spacing_.next_reach(), box.left - spacing_.min_gap());
    if (next && !is_taken(*next) && lies_beyond(*next, current, backwards)) return next;
    return search(current, box.left - spacing_.next_but_one_reach(), box.right - spacing_.min_gap());
  }

  CLUMP* next_forwards(const CLUMP& current) {
    const I2BOX box = box_of(current);
    if (CLUMP* next = search(current, box.right + spacing_.min_gap(), box.right + spacing_.next_reach())) return next;
    return search(current, box.left + spacing_.min_gap(), box.right + spacing_.next_but_one_reach());
  }

  // With pieces 4 long, a gap of 6 and a pitch of 10, a single piece is centred 10 further on, a
  // merged pair is 14 long and centred 15 further on, and a piece after a missing one is centred
  // 20 further on. At small sizes the slack can let several cases fit, and the first in this order
  // wins.
  Fit fit_of(const I2BOX& box, int distance) const {
    if (!is_near(box.height(), chain_.piece_thickness)) return Fit::none;
    const bool one_long = is_near(box.width(), chain_.piece_length);
    const bool two_long = is_near(box.width(), mean_gap_ + 2 * chain_.piece_length, merged_size_slack);
    if (one_long && is_near(distance, spacing_.pitch)) return Fit::single;
    if (two_long && is_near(distance, 1.5 * spacing_.pitch)) return Fit::merged_pair;
    if (one_long && is_near(distance, 2 * spacing_.pitch)) return Fit::after_missing;
    return Fit::none;
  }

  void grow_side(int side) {
    const CLUMP* current = &seed_;
    int offset = 0;  // from the centre of the current clump to that of its farther piece
    while (CLUMP* next = side == backwards ? next_backwards(*current) : next_forwards(*current)) {
      // A clump that already has the shape of a line along this axis ends the growth on this side.
      if (is_taken(*next)) return;
      const int distance = side * (box_of(*next).centre_x() - box_of(*current).centre_x()) - offset;
      const Fit fit = lies_beyond(*next, *current, side) ? fit_of(box_of(*next), distance) : Fit::none;
      if (fit == Fit::none) {
        if (side == forwards && chain_.axis == RunAxis::column) add_if_short_last_dash(*next, *current);
        return;
      }
      add(*next, fit);
      // Overwritten at each step, so in the end it speaks of the outermost piece, which is the
      // first of the chain.
      if (side == backwards) begins_with_gap_ = fit == Fit::after_missing;
      // With a pitch of 10, the piece after a merged pair is centred 15 from the middle of the
      // pair. Taking off 5 brings this back to one pitch.
      offset = fit == Fit::merged_pair ? spacing_.pitch / 2 : 0;
      current = next;
    }
  }

  void add(CLUMP& clump, Fit fit) {
    const I2BOX box = box_of(clump);
    chain_.members.push_back(&clump);
    // A merged pair counts as two pieces, and so does a piece after a missing one. The missing
    // piece enters the sums below at the mean size so far, which keeps it from being counted as
    // gap.
    chain_.piece_count += fit == Fit::single ? 1 : 2;
    if (fit == Fit::merged_pair) {
      length_sum_ += 2 * chain_.piece_length;
      thickness_sum_ += 2 * box.height();
    } else {
      const int missing = fit == Fit::after_missing ? 1 : 0;
      length_sum_ += box.width() + missing * chain_.piece_length;
      thickness_sum_ += box.height() + missing * chain_.piece_thickness;
    }
    span_ |= box;
    // At least one piece has joined the seed by now, so the divisor is never zero. Pieces at 0 to
    // 4 and 20 to 24 with one missing between them give (24 - 12) / 2 = 6.
    mean_gap_ = (span_.width() - length_sum_) / (chain_.piece_count - 1);
    update_means();
  }

  void update_means() {
    chain_.piece_length = length_sum_ / chain_.piece_count;
    chain_.piece_thickness = thickness_sum_ / chain_.piece_count;
  }

  // The sums and means are left alone, since growth stops right after this call.
  void add_if_short_last_dash(CLUMP& dash, const CLUMP& last) {
    const I2BOX box = box_of(dash);
    if (is_near(box.height(), chain_.piece_thickness) && box.width() < chain_.piece_length &&
        std::abs(box.left - box_of(last).right - mean_gap_) < size_slack) {
      chain_.members.push_back(&dash);
      ++chain_.piece_count;
    }
  }

  // A lone piece before a gap is more likely the full stop of the text; others belong to a line that crosses this one.
  void drop_unfit_members() {
    std::vector<CLUMP*>& members = chain_.members;
    // Noted before anything is erased: if the first piece goes because of a gap, the new front
    // member does not count as an end below.
    const CLUMP* first = members.front();
    const CLUMP* last = members.back();
    if (begins_with_gap_) {
      // The lone piece and the missing one after it were counted together, so two come off.
      members.erase(members.begin());
      chain_.piece_count -= 2;
    }
    std::erase_if(members, [&](const CLUMP* member) {
      if (!is_line_shape(member->shape_metric())) return false;
      // A line dropped from the middle still counts as a missing piece of the chain, whereas one
      // dropped from an end shortens it.
      if (member == first || member == last) --chain_.piece_count;
      return true;
    });
    merge_sort(members, [&](const CLUMP* a, const CLUMP* b) { return box_of(*a).left < box_of(*b).left; });
  }

  // The last dot has a like one close above it: it is half of a colon, or begins a dotted column.
  bool ends_in_corner() {
    if (chain_.members.empty()) return false;
    const CLUMP& last = *chain_.members.back();
    const int y = last.box.centre_y();
    const CLUMP* above = find_neighbour(grid_, last,
                                        {RunAxis::column, y, y - spacing_.pitch - spacing_.gap,
                                         last.box.left - corner_slack, last.box.right + corner_slack});
    if (!above) return false;
    const int rise = y - above->box.centre_y();
    // A pitch of 12 accepts a rise of 5 to 11 pixels. Both sides of the upper clump are compared
    // with the length of a piece, so it has to be roughly square.
    return is_near(above->box.width(), chain_.piece_length) && is_near(above->box.height(), chain_.piece_length) &&
           spacing_.pitch / 3 < rise && rise < spacing_.pitch;
  }

  EDGES_GRID& grid_;
  const CLUMP& seed_;
  const Spacing spacing_;
  // Must stay declared ahead of `span_`, whose initialiser calls box_of and so reads the axis from
  // here; `span_` in turn comes before the two sums that start from it.
  RepeatChain chain_;
  I2BOX span_;
  double length_sum_;
  double thickness_sum_;
  double mean_gap_;
  bool begins_with_gap_ = false;
};

}  // namespace

// A spacing does not promise a chain. Growth may stop at once, leaving the seed alone or, if the
// seed has the shape of a line, no member at all.
std::optional<RepeatChain> grow_chain(EDGES_GRID& grid, RunAxis axis, CLUMP& seed) {
  const std::optional<Spacing> spacing = first_spacing(grid, axis, seed);
  if (!spacing) return std::nullopt;
  return ChainGrower(grid, axis, seed, *spacing).grow();
}

}  // namespace zelk
