// The sides meet in joints, which are made of one or two dashes each way.

#include "engine/layout/clumplines/repeats/dashed_frames.h"

#include <algorithm>
#include <cmath>

namespace zelk {
namespace {

// Walks a dashed frame or table outward from one row of dashes. The row sets the dash length,
// thickness and gap that later pieces are measured against. follow_frame looks for a joint beyond
// each end of the row, then sends follow_side out of each joint in four directions. A side that
// ends in another joint goes to the callback, and that joint is queued in turn. Dashes already
// taken stop the walk.
constexpr int min_aspect = 2;  // below it a joint looks like a letter
constexpr int frame_slack = 2;
// The dashes and gaps of a short side are stretched to fit it.
constexpr double dash_tolerance = 0.35;
constexpr double gap_tolerance = 0.5;
constexpr double joint_area_tolerance = 0.3;

// `b` is the expected size and sets the slack, which is at least frame_slack. For a dash length of
// 12 at 0.35 it is 4.2, so 8 to 16 pass; for a thickness of 3 it is 2, not 1.05, so 1 to 5 pass.
bool is_about(double a, double b, double tolerance) {
  return std::abs(a - b) <= std::max<double>(frame_slack, tolerance * b);
}

class FrameWalk {
 public:
  FrameWalk(EDGES_GRID& grid, const RepeatChain& row)
      : grid_(grid), length_(row.piece_length), thickness_(row.piece_thickness) {
    const int extent = row.members.back()->box.right - row.members.front()->box.left;
    // Ten dashes of 12 over an extent of 210 leave 90 for nine gaps, or 10 each.
    gap_ = (extent - row.piece_count * length_) / std::max(row.piece_count - 1, 1);
  }

  // The next dash or joint. Text may stand nearer.
  CLUMP* next_piece(RunAxis axis, const CLUMP& clump, int step) {
    const I2BOX box = along(axis, clump.box);
    const int reach = static_cast<int>(2 * (length_ + gap_));
    const I2BOX area = along(axis, I2BOX(box.left - reach, box.top - reach, box.right + reach, box.bottom + reach));
    const CellRange cells{grid_.column_of(area.left), grid_.column_of(area.right), grid_.row_of(area.top),
                          grid_.row_of(area.bottom)};
    for (CLUMP& other : grid_.clumps_in(cells)) {
      const I2BOX next = along(axis, other.box);
      const int gap = step < 0 ? box.left - next.right : next.left - box.right;
      const bool in_place = is_about(gap, gap_, gap_tolerance) && next.v_overlap(box) > 0;
      if (in_place && (is_dash(next) || is_joint(other))) return &other;
    }
    return nullptr;
  }

  bool is_joint(const CLUMP& clump) const {
    const int width = clump.box.width();
    const int height = clump.box.height();
    const auto is_arm = [&](int size) { return is_about(size, 1.5 * length_, 0.5); };
    // The square where two strokes meet counts once: arms of 18 with a thickness of 3 give 3 * 33
    // = 99, for a corner and a crossing alike.
    const double ink = thickness_ * (width + height - thickness_);
    return is_arm(width) && is_arm(height) && clump.first_outline() &&
           is_about(std::abs(clump.first_outline()->area), ink, joint_area_tolerance);
  }

  // Gives the side that begins at a joint to `take`, and returns the joint that ends it; null if it does not end in
  // one.
  CLUMP* follow_side(RunAxis axis, int step, CLUMP& joint, const TakeSide& take) {
    RepeatChain side{axis, {}, 0, length_, thickness_};
    CLUMP* end = next_piece(axis, joint, step);
    for (; end && !is_joint(*end); end = next_piece(axis, *end, step)) {
      // A dash that is no longer live belongs to a line already, as when this side was followed
      // from its other end.
      if (!is_live_clump(*end)) return nullptr;
      side.members.push_back(end);
    }
    if (!end || side.members.empty()) return nullptr;
    side.piece_count = static_cast<int>(side.members.size());
    // Measured on a dash, as the middle of a corner's box lies off the side.
    const int level = along(axis, side.members.front()->box).centre_y();
    if (is_live_clump(joint)) side.members.insert(side.members.begin(), &joint);
    if (is_live_clump(*end)) side.members.push_back(end);
    // Members must run in ascending position, since a line is drawn from the first one's start to
    // the last one's end.
    if (step < 0) std::ranges::reverse(side.members);
    take(side, level);
    return end;
  }

 private:
  bool is_dash(const I2BOX& box) const {
    return is_about(box.width(), length_, dash_tolerance) && is_about(box.height(), thickness_, dash_tolerance);
  }

  EDGES_GRID& grid_;
  double length_;
  double thickness_;
  double gap_;
};

}  // namespace

void follow_frame(EDGES_GRID& grid, const RepeatChain& row, const TakeSide& take) {
  if (row.piece_length < min_aspect * row.piece_thickness) return;
  FrameWalk walk(grid, row);
  std::vector<CLUMP*> joints;
  const auto add_joint = [&](CLUMP* clump) {
    if (clump && walk.is_joint(*clump) && std::ranges::find(joints, clump) == joints.end()) joints.push_back(clump);
  };
  add_joint(walk.next_piece(RunAxis::row, *row.members.front(), -1));
  add_joint(walk.next_piece(RunAxis::row, *row.members.back(), 1));
  // Goes by index because add_joint may grow the vector during the loop, which would invalidate
  // iterators.
  for (std::size_t i = 0; i < joints.size(); ++i) {
    for (const RunAxis axis : {RunAxis::row, RunAxis::column}) {
      for (const int step : {-1, 1}) add_joint(walk.follow_side(axis, step, *joints[i], take));
    }
  }
}

}  // namespace zelk
