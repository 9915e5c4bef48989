// Checks the two ends of every cut in passes, since removing one cut may open the ends of others.

#include "engine/layout/decomp/cuts/cut_closing.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <utility>

#include "engine/layout/decomp/cuts/cut_measures.h"
#include "engine/layout/decomp/cuts/projection_search.h"

namespace zelk {
namespace {

// A cut that repeats another would part a region twice.
BOOL_THRESHOLD drop_duplicate_cuts{"colcuts_drop_duplicates", true};
INT_THRESHOLD strong_gap_score{"colcuts_strong_gap_score", 6};  // A column gap this good needs no closed ends.

// Counts passes from 0, so lists that never settle still stop. Without new cuts this allows 61
// passes; with them a round is two passes, and the count is tested at 1, 3, 5 and so on up to 61.
constexpr int last_checking_pass = 60;
constexpr int end_search_divisor = 2;
constexpr float collinear_tolerance = 0.5f;

enum class End { start, far };

float end_position(const RULE_LINE& cut, End end) { return end == End::start ? cut_start(cut) : cut_end(cut); }

// How far inside the end of `cut` another cut crosses its line.
float distance_from_end(const RULE_LINE& cut, End end, const RULE_LINE& crossing) {
  // Negative when the crossing lies beyond the end. For a cut from 10 to 40 crossed at 13, this
  // gives 3 from the start and 27 from the far end.
  return end == End::start ? cut_centre(crossing) - cut_start(cut) : cut_end(cut) - cut_centre(crossing);
}

bool spans(const RULE_LINE& cut, float position) { return cut_start(cut) <= position && position <= cut_end(cut); }
// Holds for perpendicular cuts, where the centre of one is a position along the other. Ends count
// as inside, so cuts that merely touch in a T or a corner meet too.
bool meet(const RULE_LINE& a, const RULE_LINE& b) { return spans(a, cut_centre(b)) && spans(b, cut_centre(a)); }

// New cuts that close an end: one on either side of the closed cut, unless they are in line.
struct ClosingCuts {
  // Null when nothing was found, and `extra` is then null as well.
  std::unique_ptr<RULE_LINE> main;
  std::unique_ptr<RULE_LINE> extra;
};

// Looks for a crossing cut between one end of a cut and its middle.
class EndSearch {
 public:
  // The search covers the cut's half next to this end and one cut width beyond it, clipped to the
  // box. For a cut from 10 to 50 with width 4, the start is searched from 6 to 30.
  EndSearch(const RULE_LINE& cut, End end, const I2BOX& box, const CutField& field)
      : cut_(cut), end_(end), axis_(axis_of(cut)), area_(along(axis_, box)), field_(field) {
    const int middle = static_cast<int>(cut_start(cut) + cut_end(cut)) / 2;
    if (end == End::start) {
      half_ = {cut_extent(cut).start, middle};
      limit_area(static_cast<int>(cut_start(cut) - cut.width), middle);
    } else {
      half_ = {middle, cut_extent(cut).end};
      limit_area(middle, static_cast<int>(cut_end(cut) + cut.width));
    }
  }

  ClosingCuts run(const RULE_LINE_LIST& parallel_cuts) const {
    if (!has_room()) return {};
    const float centre = cut_centre(cut_);
    // The two areas share a row so that a crossing from either can reach the centre line. With the
    // centre at 20.5, `before` ends at 21 and `after` starts at 20; plain truncation would end
    // `before` at 20, and spans() would refuse its cuts.
    const I2BOX before(area_.left, area_.top, area_.right, static_cast<int>(centre + 0.5f));
    const I2BOX after(area_.left, static_cast<int>(centre - 0.5f), area_.right, area_.bottom);

    // The profiles reach only as far as the next parallel cut.
    I2BOX near_before = before, near_after = after;
    // The cut itself is in this list too, but it sets no limit because both centre tests are
    // strict.
    for (const RULE_LINE& other : parallel_cuts) {
      if (cut_start(other) >= half_.end || cut_end(other) <= half_.start) continue;
      if (cut_centre(other) < centre && band_start(other) > near_before.top) near_before.top = band_start(other);
      if (cut_centre(other) > centre && band_end(other) < near_after.bottom) near_after.bottom = band_end(other);
    }
    return combined(nearest_crossing(before, near_before), nearest_crossing(after, near_after));
  }

 private:
  void limit_area(int from, int to) {
    area_ = {std::max<int>(area_.left, from), area_.top, std::min<int>(area_.right, to), area_.bottom};
  }

  bool has_room() const {
    if (end_ == End::start) return cut_extent(cut_).end > static_cast<int>(cut_start(cut_) + cut_.width);
    return cut_extent(cut_).start < static_cast<int>(cut_end(cut_) - 1 - cut_.width);
  }

  std::unique_ptr<RULE_LINE> nearest_crossing(const I2BOX& area, const I2BOX& profiled) const {
    RULE_LINE_LIST found =
        find_cuts(across(axis_), field_, along(axis_, area), along(axis_, profiled), end_search_divisor);
    const RULE_LINE* nearest = nullptr;
    // Starting at half the length confines the result to this end's half of the cut.
    float least = cut_.length / 2;
    for (const RULE_LINE& crossing : found) {
      const float distance = distance_from_end(cut_, end_, crossing);
      if (distance < 0 || distance >= least || !spans(crossing, cut_centre(cut_))) continue;
      least = distance;
      nearest = &crossing;
    }
    // `found` ends here, so the chosen cut is taken out of it and handed to the caller.
    return found.remove(nearest);
  }

  static ClosingCuts combined(std::unique_ptr<RULE_LINE> before, std::unique_ptr<RULE_LINE> after) {
    if (!before) return {std::move(after), nullptr};
    if (after && std::abs(cut_centre(*before) - cut_centre(*after)) < collinear_tolerance) {
      place_cut_ends(*before, std::min(cut_start(*before), cut_start(*after)),
                     std::max(cut_end(*before), cut_end(*after)));
      after.reset();
    }
    return {std::move(before), std::move(after)};
  }

  const RULE_LINE& cut_;
  End end_;
  RunAxis axis_;
  I2BOX area_;  // In the frame of the cut.
  CellSpan half_;
  const CutField& field_;
};

// Needs `main`. Centres alone are compared, and exactly, so a known cut on the same line is a
// repeat wherever along that line it lies.
bool repeats_a_cut(const ClosingCuts& closing, const RULE_LINE_LIST& known) {
  const bool test_extra = closing.extra && closing.extra->is_vertical();
  return std::ranges::any_of(known, [&](const RULE_LINE& cut) {
    return cut_centre(cut) == cut_centre(*closing.main) ||
           (test_extra && cut_centre(cut) == cut_centre(*closing.extra));
  });
}

struct CheckingPass {
  CutLists& cuts;
  const I2BOX& box;
  const CutField& field;
  bool allow_new_cuts;
  bool snap;  // Ends move onto the cuts that close them.
};

enum class Verdict { remove, unchanged, changed };

class CutCheck {
 public:
  CutCheck(RULE_LINE& cut, const CheckingPass& pass)
      : cut_(cut), pass_(pass), crossing_cuts_(pass.cuts.of(across(axis_of(cut)))) {}

  // Both ends are examined before either is judged, since whether a distant crossing may close one
  // depends on the other. New crossing cuts enter the lists last, so a cut that is removed leaves
  // none behind.
  Verdict run() {
    if (cut_.is_horizontal() && horizontal_cut_score(cut_, pass_.box) == 0) return Verdict::remove;
    EndState start = examine(End::start);
    EndState far = examine(End::far);
    bool strong = false;
    if (cut_.is_vertical()) {
      // Scored after examine(), which may have moved the ends and with them the length that the
      // score uses.
      const int score = vertical_cut_score(cut_, pass_.box, pass_.field);
      if (score == 0) return Verdict::remove;
      strong = score >= strong_gap_score;
    }

    seek_closing_cut(start, cut_.start_settled);
    seek_closing_cut(far, cut_.end_settled);
    if (!strong) {
      // A single crossing cut cannot close both ends.
      if (start.distant_crossing != far.distant_crossing) {
        // If one end is closed and the other has a crossing further in, that end draws back to it.
        // If both open ends have the same crossing, neither moves and the cut is removed below.
        retreat_to_crossing(start);
        retreat_to_crossing(far);
      }
      if (!start.closed || !far.closed) return Verdict::remove;
    }
    adopt_closing_cuts(start);
    adopt_closing_cuts(far);

    // Moved ends put other text beside the cut. Without snapping the ends have stayed put, so
    // nothing needs measuring again.
    if (changed_ && pass_.snap) measure_cut(cut_, pass_.box, pass_.field);
    return changed_ ? Verdict::changed : Verdict::unchanged;
  }

 private:
  struct EndState {
    End end;
    bool closed = false;
    const RULE_LINE* distant_crossing = nullptr;
    ClosingCuts new_cuts = {};
  };

  // One cell of slack: when the box starts at 4, a cut that starts at 5 reaches it.
  bool reaches_edge(End end) const {
    const I2BOX frame = along(axis_of(cut_), pass_.box);
    return end == End::start ? cut_start(cut_) - 1 <= frame.left : cut_end(cut_) + 1 >= frame.right;
  }

  // Relies on the list order to have a continuation right next to the cut. The exact comparisons
  // hold for pieces made by split_cut, which share their centre and the position of the split.
  bool is_continued(End end) const {
    const RULE_LINE* neighbour = end == End::start ? previous_in_list(&cut_) : next_in_list(&cut_);
    if (!neighbour || cut_centre(*neighbour) != cut_centre(cut_)) return false;
    return end == End::start ? cut_end(*neighbour) == cut_start(cut_) : cut_start(*neighbour) == cut_end(cut_);
  }

  // The list is sorted by centre, which is the position along this cut, so the first one met from
  // that side of the list is nearest the end.
  const RULE_LINE* outermost_crossing(End end) const {
    auto other = end == End::start ? crossing_cuts_.begin() : crossing_cuts_.last();
    while (other && !meet(cut_, *other)) end == End::start ? ++other : --other;
    return other.get();
  }

  EndState examine(End end) {
    if (reaches_edge(end) || is_continued(end)) return {.end = end, .closed = true};
    const RULE_LINE* crossing = outermost_crossing(end);
    // For a crossing 4 wide and a cut 3 wide, the end is closed at up to 5 cells.
    if (!crossing || distance_from_end(cut_, end, *crossing) > crossing->width / 2 + cut_.width) {
      return {.end = end, .distant_crossing = crossing};
    }
    snap_to(end, *crossing);
    return {.end = end, .closed = true};
  }

  void snap_to(End end, const RULE_LINE& crossing) {
    const float position = cut_centre(crossing);
    // An end already in place must not count as a change, or the passes would run on to their
    // limit.
    if (!pass_.snap || position == end_position(cut_, end)) return;
    set_cut_extent(cut_, end == End::start ? position : cut_start(cut_), end == End::far ? position : cut_end(cut_));
    changed_ = true;
  }

  void seek_closing_cut(EndState& state, bool& settled) {
    if (state.closed || settled || !pass_.allow_new_cuts) return;
    // Set before the search, so an end where nothing is found is not searched again in later
    // passes.
    settled = true;
    state.new_cuts = EndSearch(cut_, state.end, pass_.box, pass_.field).run(pass_.cuts.of(axis_of(cut_)));
    if (!state.new_cuts.main) return;
    state.closed = true;
    // The new cut closes this end, so it must not retreat as well. The null also frees the other
    // end to use a crossing that both had shared.
    state.distant_crossing = nullptr;
  }

  void retreat_to_crossing(EndState& state) {
    if (!state.distant_crossing) return;
    state.closed = true;
    snap_to(state.end, *state.distant_crossing);
  }

  // Inserts into the list of the other direction, so the one that run_pass is walking stays
  // untouched. When a repeat is dropped, the end still counts as closed.
  void adopt_closing_cuts(EndState& state) {
    ClosingCuts& closing = state.new_cuts;
    if (!closing.main || (drop_duplicate_cuts && repeats_a_cut(closing, crossing_cuts_))) return;
    const auto insert = cut_.is_horizontal() ? insert_line_xsorted : insert_line_ysorted;
    const RULE_LINE* outer = insert(std::move(closing.main), crossing_cuts_);
    if (closing.extra) {
      const RULE_LINE* extra = insert(std::move(closing.extra), crossing_cuts_);
      // The end goes to the new cut nearest it, so that the cut meets both.
      if (distance_from_end(cut_, state.end, *extra) < distance_from_end(cut_, state.end, *outer)) outer = extra;
    }
    snap_to(state.end, *outer);
    changed_ = true;
  }

  RULE_LINE& cut_;
  const CheckingPass& pass_;
  RULE_LINE_LIST& crossing_cuts_;
  bool changed_ = false;
};

// True when anything changed.
bool run_pass(const CheckingPass& pass) {
  bool changed = false;
  for (const RunAxis axis : {RunAxis::row, RunAxis::column}) {
    pass.cuts.of(axis).erase_if([&](RULE_LINE& cut) {
      const Verdict verdict = CutCheck(cut, pass).run();
      changed |= verdict != Verdict::unchanged;
      // Snapping can bring the two ends together or past each other.
      return verdict == Verdict::remove || cut.length <= 0;
    });
  }
  return changed;
}

bool split_cut(RULE_LINE_IT cut, float position, const I2BOX& box, const CutField& field) {
  // A position at an end is refused, so pieces are not split again where they already touch the
  // other cut.
  if (position <= cut_start(*cut) || position >= cut_end(*cut)) return false;
  // The rest goes right behind the first piece, which keeps the list sorted and lets the loops of
  // split_crossing_cuts reach it next. A cut from 10 to 50 split at 30 becomes 10 to 30 and 30 to
  // 50, and no closing cut is sought at the settled inner ends.
  RULE_LINE& rest = *cut.append_after(cut->replicate());
  set_cut_extent(rest, position, cut_end(rest));
  rest.start_settled = true;
  set_cut_extent(*cut, cut_start(*cut), position);
  cut->end_settled = true;
  measure_cut(*cut, box, field);
  measure_cut(rest, box, field);
  return true;
}

}  // namespace

void check_cut_lists(CutLists& cuts, const I2BOX& box, const CutField& field, bool allow_new_cuts) {
  for (int number = 0;; ++number) {
    bool changed = false;
    // All new cuts are found before any end moves.
    if (allow_new_cuts) {
      changed = run_pass({cuts, box, field, allow_new_cuts, false});
      ++number;
    }
    changed |= run_pass({cuts, box, field, allow_new_cuts, true});
    if (!changed || number >= last_checking_pass) return;
  }
}

bool split_crossing_cuts(CutLists& cuts, const I2BOX& box, const CutField& field) {
  bool split = false;
  for (auto horizontal = cuts.horizontal.begin(); horizontal; ++horizontal) {
    for (auto vertical = cuts.vertical.begin(); vertical; ++vertical) {
      if (!meet(*horizontal, *vertical)) continue;
      split |= split_cut(horizontal, cut_centre(*vertical), box, field);
      split |= split_cut(vertical, cut_centre(*horizontal), box, field);
    }
  }
  return split;
}

}  // namespace zelk
