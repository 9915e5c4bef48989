// Finding where a cut crosses an outline, and putting the pieces of each side together.

#include "engine/geometry/cutting/outline_cutter.h"

#include <algorithm>
#include <cstdint>
#include <optional>
#include <vector>

#include "engine/geometry/cutting/segment_joiner.h"

namespace zelk {
namespace {

// Divides an outline and its children along a straight cut or a seam of chop points. Crossings
// breaks an outline into stretches between the places where the cut meets it. A Cut gathers copies
// of these as segments for each side, beside the outlines that stay whole and the originals it
// took apart. deliver() then joins the segments into new outlines, or brings the originals back
// when one side got nothing, and hands both sides over. All segments must be added, and the whole
// outline retired last, before that one call.
struct Stretch {
  // The last point before the stretch and the first one after it, so both lie at or across the cut
  // and not in the stretch's own range.
  CutPoint from;
  CutPoint to;
  bool on_first_side;
};

// The points of one outline as seen from a straight cut. Indexes may run up to two turns beyond the outline's.
class Crossings {
 public:
  Crossings(const POLY_STEP& outline, I2COORD start, I2COORD vector)
      : outline_(outline), start_(start), vector_(vector), points_(outline.points()), count_(outline.count) {}

  // From crossing to crossing; none when the cut does not divide the outline. Neighbours share the step that crosses.
  std::vector<Stretch> stretches() const {
    // The search starts just past a crossing, so that no stretch is split by the end of the point
    // array. With 8 points of which 1 and 5 lie on the cut, it starts at 2 and finds the stretches
    // 1 to 5 and 5 to 1.
    const std::optional<int> first = first_of_several();
    if (!first) return {};
    std::vector<Stretch> found;
    const int once_round = *first + count_;
    for (int at = *first; at < once_round;) {
      int end = at + 1;
      while (end < once_round && !on_cut(end) && !edge_crosses(end - 1, end)) ++end;
      found.push_back({cut_point(at + count_ - 1), cut_point(end), lies_on_first_side(at, end)});
      // Skips a run along the line, so that its steps go to neither stretch.
      for (at = end; at < once_round && side(at) == 0;) ++at;
    }
    if (found.size() < 2) found.clear();
    return found;
  }

 private:
  I2COORD offset(int i) const { return points_[i % count_] - start_; }
  // Positive on the first side, negative on the second, and 0 on the line through the cut, its
  // extensions included.
  int side(int i) const { return offset(i).cross(vector_); }
  // Grows along the cut from 0 at its start to the squared length of the vector at its end.
  int progress(int i) const { return offset(i).dot(vector_); }
  bool on_cut(int i) const { return side(i) == 0 && 0 <= progress(i) && progress(i) <= vector_.squared_length(); }
  CutPoint cut_point(int i) const { return {i % count_, points_[i % count_], static_cast<float>(progress(i))}; }

  // The straight line between two points passes through the cut, and not just through its extension.
  bool edge_crosses(int a, int b) const {
    // The product is taken in 64 bits, as it could overflow an int. Points on the line itself are
    // left to on_cut().
    if (std::int64_t{side(a)} * side(b) >= 0) return false;
    const int sign = side(a) > 0 ? 1 : -1;
    // Tells without a division how far along the cut the edge meets it. For the vector 0, 4 and
    // offsets -1, 1 and 1, 1 the sides are -4 and 4, which gives 2 against a limit of 8: a quarter
    // of the way.
    const int beyond_start = sign * offset(a).cross(offset(b));
    return 0 <= beyond_start && beyond_start <= sign * (side(a) - side(b));
  }

  // An outline that runs along the cut counts as crossing it where it leaves, to either side.
  std::optional<int> first_of_several() const {
    int previous = count_ - 1;
    bool touched = false;
    // Goes back to the last point off the line, so that a run on the line that wraps past the end
    // of the array is taken as one. If all points lie on the line, none gets past the test below
    // and the answer is none.
    for (; previous >= 0 && side(previous) == 0; --previous) touched |= on_cut(previous);
    std::optional<int> first;
    for (int i = 0; i < count_; ++i) {
      if (side(i) == 0) {
        touched |= on_cut(i);
        continue;
      }
      if (touched || edge_crosses(previous, i)) {
        if (first) return first;
        first = i;
      }
      touched = false;
      previous = i;
    }
    return std::nullopt;
  }

  bool lies_on_first_side(int at, int end) const {
    Extent sides;
    for (int i = at; i < end; ++i) sides.include(side(i));
    if (sides.low >= 0 || sides.high <= 0) return sides.high > 0;
    // It goes round an end of the cut; the side follows from the way that the bridge will run.
    const int before = at + count_ - 1;
    const int bridge = progress(before) - progress(end);
    // The stretch has points on both sides, so these cannot decide. The order of its two ends
    // along the cut does, turned round for a hole; if they are level, the directions of the two
    // crossing steps settle it.
    if (bridge != 0) return (bridge > 0) != outline_.is_hole();
    return (outline_.step(before % count_) - outline_.step((end - 1) % count_)).cross(vector_) > 0;
  }

  const POLY_STEP& outline_;
  I2COORD start_;
  I2COORD vector_;
  std::vector<I2COORD> points_;
  int count_;
};

bool centre_on_first_side(const I2BOX& box, I2COORD cut_start, I2COORD cut_end, I2COORD side_vector) {
  // Twice the way from the middle of the cut to the centre of the box, which avoids halves. A
  // centre exactly on the line goes to the first side.
  const std::int64_t x = box.left + box.right - cut_start.x - cut_end.x;
  const std::int64_t y = box.top + box.bottom - cut_start.y - cut_end.y;
  return x * side_vector.y - y * side_vector.x >= 0;
}

template <class Visit>
void for_each_chain_outline(POLY_BASE_LIST& trees, Visit visit) {
  for (POLY_BASE& root : trees) {
    for_each_in_tree(root, [&](POLY_BASE& node) {
      if (auto* outline = node.as<POLY_STEP>()) visit(*outline);
    });
  }
}

// All that one cut makes and takes apart.
class Cut {
 public:
  struct Side {
    // Segments do not count, so this tells something only after they have been joined.
    bool empty() const { return pieces.empty() && uncut.empty(); }

    POLY_STEP_SEGMENT_LIST segments;
    POLY_BASE_LIST pieces;
    POLY_BASE_LIST uncut;
  };

  Side& side(bool first) { return sides_[first ? 0 : 1]; }
  void add_segment(const POLY_STEP& outline, const Stretch& stretch) {
    copy_segment(stretch.from, stretch.to, outline, side(stretch.on_first_side).segments);
  }
  // Inner outlines come before the one around them, and the whole outline last.
  void retire(std::unique_ptr<POLY_BASE> outline) { taken_apart_.push_back(std::move(outline)); }

  void deliver(POLY_BASE_LIST& first, POLY_BASE_LIST& second) {
    // The last one retired is the whole outline. When nothing was cut, there is nothing to join.
    if (!taken_apart_.empty()) rejoin_cut_pieces(*taken_apart_.back());
    first.splice_front(sides_[0].pieces);
    first.splice_back(sides_[0].uncut);
    second.splice_front(sides_[1].pieces);
    second.splice_back(sides_[1].uncut);
  }

 private:
  void rejoin_cut_pieces(POLY_BASE& whole) {
    POLY_BASE* const parent = whole.parent;
    for (Side& side : sides_) {
      for (POLY_STEP_SEGMENT& record : side.segments) record.remap();
    }
    for (Side& side : sides_) {
      POLY_BASE_IT output = side.pieces.end();
      // The children still in the whole are those that a seam did not touch. A straight cut has
      // already taken all of them out.
      join_all_segments(side.segments, whole.children, {}, parent, output, discarded_);
      for (POLY_STEP_SEGMENT& record : side.segments) discard_chop_pts(record.chop_points, discarded_);
    }
    // A cut that only touches the outline puts all its stretches on one side. The side passed on
    // is the other than the empty one: the second if the first is empty.
    if (sides_[0].empty() || sides_[1].empty()) undo(side(!sides_[0].empty()));
    remove_broken_seams();
    for (Side& side : sides_) {
      for (POLY_BASE& outline : side.uncut) outline.set_parent(parent);
    }
  }

  void undo(Side& side) {
    POLY_BASE_LIST holes;
    for (POLY_STEP& piece : only<POLY_STEP>(side.pieces)) {
      // The holes must be out before the pieces are cleared, or they would be destroyed with them.
      holes.splice_back(piece.children);
      unlink_chop_pts(piece, discarded_);
    }
    side.pieces.clear();
    holes.splice_back(side.uncut);
    while (std::unique_ptr<POLY_BASE> hole = holes.pop_front()) {
      const auto encloses = [&](const POLY_BASE& old) {
        return hole->is_step() && old.is_step() && *hole->as<POLY_STEP>() < *old.as<POLY_STEP>();
      };
      // As inner outlines were retired first, the first that encloses the hole is the closest
      // around it. A hole that none encloses joins the originals at the top.
      if (const auto owner = std::ranges::find_if(taken_apart_, encloses)) {
        owner->add_child(std::move(hole));
      } else {
        retire(std::move(hole));
      }
    }
    for (POLY_STEP& old : only<POLY_STEP>(taken_apart_)) old.demap_chops();
    // This empties taken_apart_, so remove_broken_seams() does not discard the chop points of the
    // originals that live on.
    side.uncut.splice_back(taken_apart_);
  }

  // Seams link outlines, so all are marked before any point is deleted.
  void remove_broken_seams() {
    for_each_chain_outline(taken_apart_, [&](POLY_STEP& old) { discard_chop_pts(old.chop_pts(), discarded_); });
    const auto results = {&sides_[0].pieces, &sides_[0].uncut, &sides_[1].pieces, &sides_[1].uncut};
    for (POLY_BASE_LIST* list : results) {
      for (POLY_STEP& outline : only<POLY_STEP>(*list)) outline.markup_bad_chops(false);
    }
    for (POLY_BASE_LIST* list : results) {
      for (POLY_STEP& outline : only<POLY_STEP>(*list)) outline.remove_bad_chops();
    }
  }

  Side sides_[2];
  POLY_BASE_LIST taken_apart_;
  CHOP_PT_LIST discarded_;  // Kept to the end, so that links to them can still be followed.
};

struct StraightCut {
  I2COORD start;
  I2COORD vector;
  I2COORD side_vector;
};

void cut_outline_at_line(std::unique_ptr<POLY_BASE> node, const StraightCut& line, Cut& cut) {
  const POLY_STEP* outline = node->as<POLY_STEP>();
  std::vector<Stretch> stretches;
  if (outline) stretches = Crossings(*outline, line.start, line.vector).stretches();
  if (stretches.empty()) {
    // Goes to one side with all its children, which are not looked at. Nodes that are no step
    // outlines end up here too.
    const bool first = centre_on_first_side(node->box, line.start, line.start + line.vector, line.side_vector);
    cut.side(first).uncut.push_back(std::move(node));
    return;
  }
  for (const Stretch& stretch : stretches) cut.add_segment(*outline, stretch);
  while (std::unique_ptr<POLY_BASE> child = node->children.pop_front())
    cut_outline_at_line(std::move(child), line, cut);
  // After the children, since deliver() takes the last one retired for the whole.
  cut.retire(std::move(node));
}

CutPoint as_cut_point(const CHOP_PT& point) { return {point.index, point.pos, static_cast<float>(point.value)}; }

}  // namespace

void chop_outline(std::unique_ptr<POLY_BASE> outline, I2COORD start, I2COORD vector, I2COORD side_vector,
                  POLY_BASE_LIST& first, POLY_BASE_LIST& second) {
  Cut cut;
  cut_outline_at_line(std::move(outline), {start, vector, side_vector}, cut);
  cut.deliver(first, second);
}

bool chop_pt_outline(std::unique_ptr<POLY_BASE> outline, CHOP_PT_LIST& seam, I2COORD side_vector, POLY_BASE_LIST& first,
                     POLY_BASE_LIST& second) {
  // The seam must not be empty. If it begins on another outline, this one is not cut but put whole
  // on the side of its centre.
  if (seam.front()->outline != outline.get()) {
    const bool on_first_side = centre_on_first_side(outline->box, seam.front()->pos, seam.back()->pos, side_vector);
    (on_first_side ? first : second).push_back(std::move(outline));
    return false;
  }
  std::vector<CHOP_PT*> points = seam.pointers();
  // The place in the seam stands in for the distance along a straight cut. It has to be noted
  // before the sorting below, which brings the points of each outline together in the order of its
  // own indexes.
  for (std::size_t i = 0; i < points.size(); ++i) points[i]->value = static_cast<std::int16_t>(i);
  merge_sort(points, [](const CHOP_PT* a, const CHOP_PT* b) { return sort_chop_ol_and_ind(*a, *b); });

  Cut cut;
  for (auto run = points.begin(); run != points.end();) {
    POLY_STEP* const on = (*run)->outline;
    const auto run_end = std::find_if(run, points.end(), [&](const CHOP_PT* point) { return point->outline != on; });
    for (auto from = run; from != run_end; ++from) {
      // The last point of an outline closes the ring: points at 2, 7 and 12 give the stretches 2
      // to 7, 7 to 12 and 12 to 2.
      const CHOP_PT& to = from + 1 == run_end ? **run : **(from + 1);
      // The test for a hole is on the outline handed in, also for stretches of its inner outlines.
      cut.add_segment(*on, {as_cut_point(**from), as_cut_point(to), ((*from)->dir == 1) != outline->is_hole()});
    }
    if (on != outline.get()) {
      // As the dot of a typewriter zero, without which it would become an O.
      while (std::unique_ptr<POLY_BASE> inside = on->children.pop_front()) {
        const bool on_first_side = centre_on_first_side(inside->box, seam.front()->pos, seam.back()->pos, side_vector);
        cut.side(on_first_side).uncut.push_back(std::move(inside));
      }
      cut.retire(take_from_list(on));
    }
    run = run_end;
  }
  cut.retire(std::move(outline));
  cut.deliver(first, second);
  return true;
}

}  // namespace zelk
