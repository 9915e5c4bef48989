// Characters lie closer and line up better along their line than across it. Every test changes directions in place,
// so a clump sees what became of those before it.

#include "engine/layout/clumplines/directions/direction_evidence.h"

#include <algorithm>
#include <cstdlib>
#include <limits>

namespace zelk {
namespace {

using enum RunAxis;

// A spacing or a poll therefore rests on at most 4 neighbours along an axis and 8 in all.
constexpr int chain_length = 2;  // neighbours consulted on each side
constexpr int band_quarter_slack = 2;
constexpr int same_band_slack = 5;
constexpr int max_character_size = 50;
constexpr int min_line_mates = 3;
constexpr int min_guide_size = 9;
constexpr int pair_size_slack = 5;
// So many neighbours that all disagree turn a clump; fewer do if they lie in its own line.
constexpr int min_opponents = 4;
constexpr int min_opponents_in_line = 3;

// Of the neighbours along one axis that lie clear of each other.
struct Spacing {
  int count = 0;
  double gaps = 0;
  double sizes = 0;  // with the clump's own
  double misalignment = 0;

  // A gap weighs twice as much as a misalignment: 4 neighbours with gaps of 20 and misalignments
  // of 8 in total cost 2 + 10 = 12. Without neighbours the division has no meaning, so
  // is_measured() must be asked first.
  double cost() const { return misalignment / count + 2 * gaps / count; }
  bool is_measured() const { return count >= 2; }
  bool is_line(const Spacing& other) const {
    // The clump's own size is in the sum, hence one more than the neighbours. With a mean size of
    // 20, gaps up to just under 15 pass outright; a gap of 17 passes only if this axis has at
    // least 3 neighbours more than the other.
    const double size = sizes / (count + 1);
    const double gap = gaps / count;
    return 0.5 * size > misalignment / count && (0.75 * size > gap || (size > gap && count > other.count + 2));
  }
};

// An edge that sticks out counts only where it reaches the end of the free space beside the other. `via` is the
// record that links to the neighbour.
int misalignment(const CLUMP2& record, const CLUMP2& neighbour, const CLUMP2& via, RunAxis axis) {
  const I2BOX own = along(axis, record.clump->box);
  const I2BOX other = along(axis, neighbour.clump->box);
  // The limit comes from whichever of the two is shorter at this end. If the clump spans 10 to 30
  // and the neighbour 16 to 30, the 6 at the top are ignored when the space above the neighbour
  // reaches up to 5, but count when it ends at 12. Where no ink was found the space ends at the
  // box itself, so the difference counts.
  const int top_limit = along(axis, (own.top < other.top ? neighbour : via).clearance).top;
  const int bottom_limit = along(axis, (own.bottom > other.bottom ? neighbour : via).clearance).bottom;
  const I2BOX both = own | other;
  return (both.top <= top_limit ? std::abs(own.top - other.top) : 0) +
         (both.bottom >= bottom_limit ? std::abs(own.bottom - other.bottom) : 0);
}

Spacing measure_spacing(const CLUMP2& record, RunAxis axis) {
  Spacing spacing{.sizes = static_cast<double>(along(axis, record.clump->box).width())};
  for (const LinkSide side : sides_along(axis)) {
    const CLUMP2* via = &record;
    // Gaps run from link to link, but misalignment is taken against the clump itself, so a
    // drifting chain costs more with distance.
    for (int i = 0; i < chain_length && side.of(*via); ++i, via = side.of(*via)) {
      const CLUMP2& neighbour = *side.of(*via);
      const int gap = side.gap(via->start_box, neighbour.start_box);
      // An overlapping neighbour is not measured, yet it uses up one of the steps.
      if (gap <= 0) continue;
      ++spacing.count;
      spacing.gaps += gap;
      spacing.sizes += along(axis, neighbour.start_box).width();
      spacing.misalignment += misalignment(record, neighbour, *via, axis);
    }
  }
  return spacing;
}

void judge_by_spacing(CLUMP2& record) {
  const Spacing in_row = measure_spacing(record, row);
  const Spacing in_column = measure_spacing(record, column);
  CLUMP_DIR direction = CLUMP_DIR::undecided;
  // Costs are compared only when both axes have at least two clear neighbours, and a tie goes to
  // horizontal. With one axis measured, that axis must look like a line by itself; otherwise the
  // clump stays undecided for the votes that follow.
  if (in_row.is_measured() && in_column.is_measured()) {
    direction = in_column.cost() < in_row.cost() ? CLUMP_DIR::vertical : CLUMP_DIR::horizontal;
  } else if (in_column.is_measured() && in_column.is_line(in_row)) {
    direction = CLUMP_DIR::vertical;
  } else if (in_row.is_measured() && in_row.is_line(in_column)) {
    direction = CLUMP_DIR::horizontal;
  }
  record.set_direction(direction);
}

// The directions of the neighbours that were consulted.
struct NeighbourVotes {
  DirectionTally in_row;
  DirectionTally in_column;
  DirectionTally all;

  // Undecided neighbours count for neither side. A horizontal clump with 3 vertical neighbours in
  // its row, and 2 horizontal and 1 vertical in its column, is turned: none in its row agrees, 3
  // oppose, and overall it is 4 against 2.
  bool overturn(RunAxis axis) const {
    const DirectionTally& in_line = axis == row ? in_row : in_column;
    const RunAxis other = across(axis);
    return (all.along(axis) == 0 && all.along(other) >= min_opponents) ||
           (in_line.along(axis) == 0 && in_line.along(other) >= min_opponents_in_line &&
            all.along(other) > all.along(axis));
  }

  // Neighbours along one axis alone cannot speak for the other.
  CLUMP_DIR verdict(CLUMP_DIR with_both_axes) const {
    // The totals include undecided neighbours, so these suffice to show that an axis is occupied.
    // With no neighbours at all the majority is undecided, and so is the verdict.
    if (in_row.total() > 0 && in_column.total() > 0) return with_both_axes;
    const CLUMP_DIR possible = direction_along(in_row.total() > 0 ? row : column);
    return all.majority() == possible ? possible : CLUMP_DIR::undecided;
  }
};

// A chain ends at the first neighbour that `admits(side, box before it, neighbour)` refuses.
template <class Test>
NeighbourVotes poll_neighbours(const CLUMP2& record, Test admits) {
  NeighbourVotes votes;
  for (const RunAxis axis : {row, column}) {
    for (const LinkSide side : sides_along(axis)) {
      // The first step starts from the box as it was at the outset, later ones from the current
      // box of the neighbour just passed.
      I2BOX previous = record.start_box;
      const CLUMP2* next = side.of(record);
      for (int i = 0; i < chain_length && next && admits(side, previous, *next->clump); ++i, next = side.of(*next)) {
        (axis == row ? votes.in_row : votes.in_column).add(next->direction());
        votes.all.add(next->direction());
        previous = next->clump->box;
      }
    }
  }
  return votes;
}

// The clump must be decided, since axis_of takes anything but horizontal for a column.
void flip_if_outvoted(CLUMP2& record, const NeighbourVotes& votes) {
  const RunAxis axis = axis_of(record.direction());
  if (votes.overturn(axis)) record.set_direction(direction_along(across(axis)));
}

// The upright band is compared along both axes, also for neighbours above and below. With a
// quarter of 10, a neighbour at 12 is admitted and one at 13 ends the chain.
NeighbourVotes poll_band_mates(const CLUMP2& record) {
  return poll_neighbours(record, [&](LinkSide, const I2BOX&, const CLUMP& neighbour) {
    return std::abs(neighbour.band_quarter - record.clump->band_quarter) <= band_quarter_slack;
  });
}

void fill_in_from_band_mates(CLUMP2& record) {
  if (is_decided(record)) return;
  const NeighbourVotes votes = poll_band_mates(record);
  record.set_direction(votes.verdict(votes.all.majority()));
}

void vote_by_band_mates(CLUMP2& record) {
  if (is_decided(record)) {
    flip_if_outvoted(record, poll_band_mates(record));
  } else {
    fill_in_from_band_mates(record);
  }
}

void vote_by_close_neighbours(CLUMP2& record) {
  const NeighbourVotes votes =
      poll_neighbours(record, [&](LinkSide side, const I2BOX& previous, const CLUMP& neighbour) {
        // The limit is the clump's own extent along the axis asked: one 12 wide and 20 high admits
        // gaps below 12 in its row and below 20 in its column.
        return side.gap(previous, neighbour.box) < along(side.axis, record.start_box).width();
      });
  if (is_decided(record)) {
    flip_if_outvoted(record, votes);
    return;
  }
  // With at most 8 votes this settles ties for horizontal, which majority() would leave undecided:
  // at 2 against 2, 2 > 6 / 4 = 1 holds. At 3 against 4, 3 > 3 fails and vertical wins. Without
  // votes 0 > 0 fails too.
  const bool leans_horizontal = votes.all.horizontal > 3 * votes.all.vertical / 4;
  record.set_direction(votes.verdict(leans_horizontal ? CLUMP_DIR::horizontal : votes.all.majority()));
}

int edge_offset(const I2BOX& a, const I2BOX& b, RunAxis axis) {
  return std::max(std::abs(along(axis, a).top - along(axis, b).top),
                  std::abs(along(axis, a).bottom - along(axis, b).bottom));
}

// To the nearest neighbour that lines up with the clump. A full stop takes the place of a whole character.
int nearest_gap(const CLUMP2& record, RunAxis axis) {
  const I2BOX own = along(axis, record.start_box);
  const auto [backwards, forwards] = sides_along(axis);
  // When the neighbours on both sides agree in their edges, a taller one that encloses the clump
  // is accepted as well. This serves low marks such as a dash between two letters, whose edges
  // line up with neither.
  const bool in_one_band =
      backwards.of(record) && forwards.of(record) &&
      edge_offset(backwards.of(record)->start_box, forwards.of(record)->start_box, axis) <= same_band_slack;
  const auto lines_up = [&](const CLUMP2* other) {
    return other && edge_offset(other->clump->box, record.start_box, axis) < own.height() / 4;
  };

  int nearest = std::numeric_limits<int>::max();
  for (const LinkSide side : sides_along(axis)) {
    const CLUMP2* next = side.of(record);
    if (!next) continue;
    const I2BOX box = along(axis, next->clump->box);
    if (lines_up(next) || (in_one_band && box.top <= own.top && box.bottom >= own.bottom)) {
      nearest = std::min(nearest, side.gap(record.start_box, next->clump->box));
    }
    const CLUMP2* beyond = side.of(*next);
    if (next->clump->first_char() != u'.' || !lines_up(beyond)) continue;
    const int two_gaps =
        side.gap(record.start_box, beyond->clump->box) - (along(axis, beyond->start_box).width() + own.width()) / 2;
    if (two_gaps > 1) nearest = side.forwards ? std::min(nearest, two_gaps / 2) : two_gaps / 2;
  }
  // Without a neighbour that lines up this is the largest int, so that axis can never be the
  // nearer one.
  return nearest;
}

void check_nearest_gap(CLUMP2& record) {
  if (!is_decided(record)) return;
  const RunAxis axis = axis_of(record.direction());
  // The clump loses its direction and is not turned, so that its band mates can decide when the
  // last test of the first round fills it in. Equal gaps leave it alone.
  if (nearest_gap(record, across(axis)) < nearest_gap(record, axis)) record.set_direction(CLUMP_DIR::undecided);
}

// A direction needs another clump of it within `reach` links along its line.
void require_line_mate(CLUMP2& record, int reach) {
  const RunAxis axis = axis_of(record.direction());
  for (const LinkSide side : sides_along(axis)) {
    const CLUMP2* next = side.of(record);
    // Clumps of another direction are stepped over and do not end the search. A clump that is
    // undecided already comes out undecided either way.
    for (int i = 0; i < reach && next; ++i, next = side.of(*next)) {
      if (runs_along(next, axis)) return;
    }
  }
  record.set_direction(CLUMP_DIR::undecided);
}

void check_axis_mates(CLUMP2& record) { require_line_mate(record, 1); }
void check_axis_run(CLUMP2& record) { require_line_mate(record, chain_length); }

int count_vertical_neighbours(const CLUMP2& record) {
  // A missing neighbour counts as not vertical, so a total of 4 means that all four exist.
  return runs_along(record.left, column) + runs_along(record.right, column) + runs_along(record.above, column) +
         runs_along(record.below, column);
}

void check_four_neighbours(CLUMP2& record) {
  if (is_decided(record) && count_vertical_neighbours(record) == 4) record.set_direction(CLUMP_DIR::vertical);
}

// The pieces that lie across a line along `axis` from this one, until they are too large for one character.
I2BOX gather_pieces(const CLUMP2& record, RunAxis axis) {
  I2BOX pieces = record.clump->box;
  for (const LinkSide side : sides_along(across(axis))) {
    for (const CLUMP2* next = side.of(record); next && !runs_along(next, axis); next = side.of(*next)) {
      // The size is tested before a piece is added, so the result can exceed the limit by its last
      // piece; the caller has to test it again.
      if (along(axis, pieces).height() > max_character_size) return pieces;
      pieces |= next->start_box;
    }
  }
  return pieces;
}

// The strokes of one character look like a short line across the real one.
void join_pieces_into_line(CLUMP2& record, RunAxis axis) {
  if (runs_along(&record, axis)) return;
  const I2BOX character = gather_pieces(record, axis);
  const int height = along(axis, character).height();
  if (height > max_character_size || (axis == row && character.width() > max_character_size)) return;

  // A character 30 high allows a line of up to 40. That holds for each mate and, further down, for
  // the line as a whole, which also rules out mates that step up or down.
  const int max_line_height = 4 * height / 3;
  I2BOX line = character;
  int mates = 0;
  for (const LinkSide side : sides_along(axis)) {
    const CLUMP2* next = side.of(record);
    // Mates are summed over both sides, so three on one side are enough at the end of a line.
    for (int i = 0; i < min_line_mates && runs_along(next, axis); ++i, next = side.of(*next)) {
      if (along(axis, next->start_box).height() > max_line_height) break;
      line |= next->start_box;
      ++mates;
    }
  }
  if (mates < min_line_mates || along(axis, line).height() > max_line_height) return;

  record.set_direction(direction_along(axis));
  for (const LinkSide side : sides_along(across(axis))) {
    // Only pieces within the gathered character follow it, and the first one outside ends the walk
    // on that side.
    for (CLUMP2* next = side.of(record); next && character.contains(next->start_box); next = side.of(*next)) {
      next->set_direction(direction_along(axis));
    }
  }
}

// Together they are no larger than the characters that both have beside them.
bool are_one_character(const CLUMP2& lower, const CLUMP2& upper) {
  // The links must be identical, which includes a side where both have none. At least one guide of
  // sufficient size is still needed; beside one of 20 by 30 the pair may measure up to 25 by 35.
  if (lower.left != upper.left || lower.right != upper.right) return false;
  const I2BOX both = lower.clump->box | upper.clump->box;
  bool has_guide = false;
  for (const CLUMP2* guide : {lower.left, lower.right}) {
    if (!guide || std::min(guide->start_box.width(), guide->start_box.height()) < min_guide_size) continue;
    if (both.width() > guide->start_box.width() + pair_size_slack) return false;
    if (both.height() > guide->start_box.height() + pair_size_slack) return false;
    has_guide = true;
  }
  return has_guide;
}

void merge_pair(CLUMP2& lower, CLUMP2& upper, DirectionRecords records) {
  lower.clump->box |= upper.clump->box;
  // This must be cleared before the loop below, which would otherwise redirect it from the upper
  // record to the lower one itself. Walks that end only at a missing link would then never stop.
  lower.above = nullptr;
  for (CLUMP2* record : records) {
    for (CLUMP2** link : {&record->left, &record->right, &record->above, &record->below}) {
      // Neighbours of the upper piece now lead to the lower one. The upper record stays in the
      // list with its own links.
      if (*link == &upper) *link = &lower;
    }
  }
  lower.set_direction(CLUMP_DIR::horizontal);
  upper.set_direction(CLUMP_DIR::horizontal);
}

// A column of one or two clumps is more likely a character of a row.
void resolve_vertical_pairs(DirectionRecords records) {
  for (CLUMP2* record : records) {
    if (!runs_along(record, column)) continue;
    CLUMP2* upper = record->above;
    if (count_vertical_neighbours(*record) == 0) {
      // Null neighbours pass as not vertical. The test of `upper` comes before upper->above is
      // read and so guards it.
      record->set_direction(CLUMP_DIR::horizontal);
    } else if (runs_along(upper, column) && !runs_along(upper->above, column) && !runs_along(record->below, column) &&
               are_one_character(*record, *upper)) {
      merge_pair(*record, *upper, records);
    }
  }
}

void direction_by_chain_length(CLUMP2& record) {
  // The cursor is not put back between sides: it runs to the right end, then through the whole row
  // to the left, and then up and down from there. From the third of 5 clumps in a row that is 2 +
  // 4 = 6 horizontal steps. The links must not form a ring.
  const CLUMP2* cursor = &record;
  DirectionTally steps;
  for (const LinkSide side :
       {sides_along(row)[1], sides_along(row)[0], sides_along(column)[0], sides_along(column)[1]}) {
    for (; side.of(*cursor); cursor = side.of(*cursor)) steps.add(direction_along(side.axis));
  }
  record.set_direction(steps.majority());
}

void vote_small_cell(DirectionRecords records) {
  for (CLUMP2* record : records) {
    if (!is_decided(*record)) direction_by_chain_length(*record);
  }
  // On a tie every clump of the cell becomes undecided, even those that had a direction, and the
  // refinement has to settle them.
  const CLUMP_DIR majority = tally_directions(records).majority();
  for (CLUMP2* record : records) record->set_direction(majority);
}

void check_against_line(CLUMP2& record) {
  // A clump that loses its direction here is not turned by the next test, which skips undecided
  // ones, but it can regain one from the pieces. The column goes last and so can override what the
  // row found.
  check_axis_run(record);
  check_four_neighbours(record);
  if (std::max(record.clump->box.width(), record.clump->box.height()) > max_character_size) return;
  join_pieces_into_line(record, row);
  join_pieces_into_line(record, column);
}

// Each test sees all records before the next begins.
void run_tests(DirectionRecords records, std::initializer_list<void (*)(CLUMP2&)> tests) {
  for (const auto test : tests) {
    for (CLUMP2* record : records) test(*record);
  }
}

}  // namespace

void run_direction_tests(DirectionRecords records, bool small_cell) {
  // Merging a pair enlarges the clump's box but not this one, so gaps and sizes keep referring to
  // single pieces, in the refinement too.
  for (CLUMP2* record : records) record->start_box = record->clump->box;
  // The order matters: spacing gives first directions, votes spread them, the next two tests
  // withdraw weak ones, and band mates fill the holes.
  run_tests(records, {judge_by_spacing, vote_by_band_mates, vote_by_close_neighbours, check_nearest_gap,
                      check_axis_mates, fill_in_from_band_mates});
  resolve_vertical_pairs(records);
  // A second round lets the neighbours respond to the merged pairs and redirected links.
  run_tests(records, {vote_by_band_mates, vote_by_close_neighbours, check_against_line});
  if (small_cell) vote_small_cell(records);
}

}  // namespace zelk
