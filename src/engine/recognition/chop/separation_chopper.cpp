// Parts characters that share a clump without touching, as overlapping italic letters do.

#include "engine/recognition/chop/separation_chopper.h"

#include "engine/geometry/outline/chain_outline.h"
#include "engine/model/clump/candidate.h"
#include "engine/model/clump/widest_gap.h"

namespace zelk {
namespace {

// Each level adds to the one before.
enum SeparationLevel { one_clump_along_italics, several_clumps_and_upright, with_flatter_slope };
// How far it goes: other slopes, and candidates of several clumps.
INT_THRESHOLD sepchop_level{"sepchop_level", several_clumps_and_upright};

// Rows climbed for each column to the right. Positions across such a slant are measured as slope *
// x + y, so they compare only with others of the same slope.
constexpr int italic_slope = 4;
constexpr int flatter_slope = 3;

Extent extent_across(const POLY_STEP& outline, int slope) {
  return slope == Separation::upright ? Extent{outline.box.left, outline.box.right} : outline.perp_limits({-1, slope});
}

// Compares doubled middles, which spares halves: an extent from 10 to 15 gives 25 and lies right
// of 24. A middle exactly on the line counts as left.
bool lies_right(const POLY_STEP& outline, const Separation& line) {
  const Extent extent = extent_across(outline, line.slope);
  return extent.low + extent.high > line.doubled_position;
}

bool has_several_outlines(const CLUMP& clump) { return !clump.outlines.empty() && !clump.outlines.has_one_member(); }

bool is_worth_measuring(const CLUMPGRP& group) {
  if (group.start->is_space() || group.start->outlines.empty()) return false;
  return group.clump_count > 1 ? sepchop_level >= several_clumps_and_upright : has_several_outlines(*group.start);
}

// Where outlines bridge the gap, they must do so by less than half the width of either side.
std::optional<Separation> find_separation(const CLUMPGRP& group, int slope) {
  std::optional<WidestGap> gap;
  for (const CLUMP& clump : group.clumps()) {
    for (const POLY_STEP& outline : only<POLY_STEP>(clump.outlines)) {
      const auto [low, high] = extent_across(outline, slope);
      // The gap starts inverted, from the first outline's high end back to its low one. A lone
      // outline thus overlaps by its whole extent and cannot pass the test against half of it
      // below.
      if (!gap) gap = WidestGap{.low = low, .high = high, .gap_start = high, .gap_end = low};
      biggest_gap(low, high, *gap);
    }
  }
  if (!gap) return std::nullopt;
  // With low 0, gap_start 60, gap_end 50 and high 100, the overlap of 10 is under both 25 and 30,
  // so the sides count as parted. The line then gets 110, twice the middle of the two.
  const int overlap = -gap->width();
  const bool parted =
      overlap < 0 || (overlap < (gap->high - gap->gap_end) / 2 && overlap < (gap->gap_start - gap->low) / 2);
  if (!parted) return std::nullopt;
  return Separation{slope, gap->gap_start + gap->gap_end};
}

// The line runs up the full height of the box.
ChopProposal proposal_along(const Separation& line, const I2BOX& box) {
  I2COORD start(line.doubled_position / 2, box.bottom);
  I2COORD vector(0, -box.height());
  if (line.slope != Separation::upright) {
    // Solves slope * x + y = position at the bottom edge: a doubled position of 500, bottom 50 and
    // slope 4 give (250 - 50) / 4 = 50. For a height of 40 the vector then goes (2 + 40) / 4 = 10
    // columns right.
    const float x = (0.5f * static_cast<float>(line.doubled_position) - box.bottom) / static_cast<float>(line.slope);
    start = {static_cast<int>(x + 0.5f), box.bottom};
    vector = {(line.slope / 2 + box.height()) / line.slope, -box.height()};
  }
  return {.start = start, .vector = vector, .side = vector, .separation = line};
}

const CLUMP& last_clump(const CLUMPGRP& group) {
  const CLUMP* last = group.start;
  for (const CLUMP& clump : group.clumps()) last = &clump;
  return *last;
}

}  // namespace

// The first slope that parts the outlines wins, even if another would show a wider gap. Once a
// candidate is measured, the flag is written either way, since test_for_sep_chop reads it.
std::optional<ChopProposal> sep_chop_group(CLUMPGRP& group) {
  if (!is_worth_measuring(group)) return std::nullopt;
  std::optional<Separation> line = find_separation(group, italic_slope);
  if (!line && sepchop_level >= with_flatter_slope) line = find_separation(group, flatter_slope);
  if (!line && sepchop_level >= several_clumps_and_upright) line = find_separation(group, Separation::upright);
  group.set_flag(CLUMPGRP_FLAGS::separable, line.has_value());
  if (!line) return std::nullopt;
  return proposal_along(*line, last_clump(group).box);
}

CLUMP* sep_chop_clump(CLUMP& clump, ChopProposal& proposal, CLUMP_IT& it, POLY_BASE&) {
  POLY_BASE_ILIST right = clump.outlines.extract_if(
      [&](const POLY_BASE& outline) { return lies_right(*outline.as<POLY_STEP>(), proposal.separation); });
  if (right.empty() || clump.outlines.empty()) {
    clump.outlines.splice_back(right);
    return nullptr;
  }
  // The box still covers the outlines just taken out, so it is renewed before the piece is made
  // from this clump.
  clump.recompute_box();
  auto piece = std::make_unique<CLUMP>(clump);
  piece->add_outlines(right);
  return clump.chop2(std::move(piece), it);
}

ChopPieces test_sep_chop_clump(CLUMP& clump, const ChopProposal& proposal, CLUMP_LIST& scratch_clumps,
                               POLY_BASE_LIST& scratch_outlines) {
  // The sides hold copies, so `clump` keeps its own outlines. They fall as in sep_chop_clump,
  // because both ask lies_right.
  POLY_BASE_LIST left;
  POLY_BASE_LIST right;
  for (POLY_STEP& outline : only<POLY_STEP>(clump.outlines)) {
    auto copy = std::make_unique<POLY_STEP>();
    *copy = outline;
    outline.demap_chops();
    copy->set_parent(nullptr);
    (lies_right(outline, proposal.separation) ? right : left).push_back(std::move(copy));
  }
  if (left.empty() || right.empty()) return {};
  return clump.test_chop2(left, right, scratch_clumps, scratch_outlines);
}

// The proposal is dropped here; the call is made for the flag it leaves.
bool test_for_sep_chop(CLUMPGRP& group) {
  if (group.chopper() == 0) sep_chop_group(group);
  return group.flag(CLUMPGRP_FLAGS::separable);
}

}  // namespace zelk
