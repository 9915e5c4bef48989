// Letters that touch along a thin level stroke, such as a serif or a bar, can be cut anywhere along it. Such a row of
// like cuts is a tie; where it is broken depends on how high it lies in the line.

#include <algorithm>
#include <cstdlib>
#include <limits>
#include <memory>
#include <optional>

#include "engine/model/clump/clump.h"
#include "engine/recognition/chop/vector/seam_search.h"

namespace zelk {
namespace {

DOUBLE_THRESHOLD vchop_tie_height_ratio{"vchop_tie_height_ratio", 0.4};  // of the x-height: the thickest stroke
DOUBLE_THRESHOLD vchop_tie_length_ratio{"vchop_tie_length_ratio", 3.0};  // between the squared lengths of its cuts
DOUBLE_THRESHOLD vchop_tie_spread{"vchop_tie_spread", 1.35};             // between the lengths of its two edges
INT_THRESHOLD vchop_tie_margin{"vchop_tie_margin", 3};                   // in pixels; cuts this close are rivals

// What coarse pixels may add to a squared length and to a spacing.
constexpr int length_allowance = 3;
constexpr int spacing_allowance = 2;
constexpr int min_tie_width = 3;

// The lower ends of its leftmost and rightmost cuts.
struct Tie {
  CHOP_DETAIL* first;
  CHOP_DETAIL* last;
  bool wraps = false;  // past the end of the list

  CHOP_DETAIL& first_top() const { return *first->detailed_partner(); }
  CHOP_DETAIL& last_top() const { return *last->detailed_partner(); }

  // The columns between its end cuts...
  int inner_left() const { return std::max(first->pos.x, first_top().pos.x); }
  int inner_right() const { return std::min(last->pos.x, last_top().pos.x); }
  // ...and of those, the ones that neither letter overhangs.
  int free_left() const { return inner_left() + first_top().ov; }
  int free_right() const { return inner_right() - last->ov; }
};

// Where a tie is to be broken. An existing cut will do if it lies within the margins.
struct Target {
  int x;
  int left_margin = 0;
  int right_margin = 0;
};

int squared_cut_length(const CHOP_PT& point) { return (point.partner->pos - point.pos).squared_length(); }

bool continues_tie(const Tie& tie, const CHOP_DETAIL& point) {
  const CHOP_PT& top = *point.partner;
  const int lower_spacing = point.pos.x - tie.last->pos.x;
  const int upper_spacing = top.pos.x - tie.last_top().pos.x;
  if (point.dir != cut_upwards || lower_spacing < 1 || top.outline != tie.first_top().outline) return false;

  const auto [shorter, longer] = std::minmax({squared_cut_length(*tie.first), squared_cut_length(point)});
  const auto within = [](int length, int spacing) { return length <= vchop_tie_spread * spacing + spacing_allowance; };
  const bool cuts_alike = longer <= vchop_tie_length_ratio * (shorter + length_allowance);
  const bool cuts_parallel = within(lower_spacing, upper_spacing) && within(upper_spacing, lower_spacing);
  const bool edges_straight = within(steps_between(*tie.last, point), lower_spacing) &&
                              within(steps_between(top, tie.last_top()), upper_spacing);
  return cuts_alike && cuts_parallel && edges_straight;
}

Tie longest_tie_from(CHOP_DETAIL& start) {
  Tie tie{&start, &start};
  bool wrapped = false;
  for (CHOP_DETAIL* point = next_round(&start); point != &start; point = next_round(point)) {
    wrapped |= point == first_point(*start.outline);
    if (!point->is_mutual()) continue;
    if (!continues_tie(tie, *point)) break;
    tie = {&start, point, wrapped};
  }
  return tie;
}

std::optional<Tie> find_next_tie(CHOP_DETAIL* from, int xht) {
  for (CHOP_DETAIL* point = from; point; point = next_in_list(point)) {
    if (point->dir != cut_upwards || !point->is_mutual() || point->partner->outline != point->outline) continue;
    if (point->pos.y - point->partner->pos.y >= vchop_tie_height_ratio * xht) continue;
    const Tie tie = longest_tie_from(*point);
    const int width = std::min(tie.last->pos.x - point->pos.x, tie.last_top().pos.x - tie.first_top().pos.x);
    if (width >= min_tie_width) return tie;
  }
  return std::nullopt;
}

// Whether what lies between two ties is too low to be a letter, like the blob where two serifs meet.
bool analyse_gap(const Tie& left, const Tie& right, int xht) {
  if (right.first->pos.x <= left.last->pos.x || right.first_top().pos.x <= left.last_top().pos.x) return false;
  const auto stretch = [](const CHOP_PT& from, const CHOP_PT& to) {
    return stretch_box(from, steps_between(from, to) - 1);
  };
  return (stretch(*left.last, *right.first) | stretch(right.first_top(), left.last_top())).height() <= xht / 2;
}

std::vector<Target> targets_for(const Tie& tie, const Sublines& lines) {
  const int middle = (lines.baseline + lines.x_line) / 2;
  const int bottom = tie.first->pos.y;
  const int top = tie.first_top().pos.y;
  const int left = tie.free_left();
  const int right = tie.free_right();
  const int margin = vchop_tie_margin;

  // Halfway up it may be a hyphen, which belongs to neither letter.
  if (bottom - middle < lines.baseline - bottom && middle - top < top - lines.x_line) return {{left}, {right}};
  // At the x-line it is the arm of the left letter, as of "r", "f" or "t".
  if (bottom < middle && top - lines.cap_line > lines.x_line - top) return {{right, margin, 0}};

  if (left >= right) return {{(left + right) / 2, margin, margin}};
  const int x = std::clamp((tie.inner_left() + tie.inner_right()) / 2 - tie.first_top().ov + tie.last->ov, left, right);
  return {{x, std::min(margin, x - left), std::min(margin, right - x)}};
}

std::vector<CHOP_DETAIL*> points_between(CHOP_DETAIL& first, const CHOP_DETAIL& last) {
  std::vector<CHOP_DETAIL*> points{&first};
  while (points.back() != &last) points.push_back(next_round(points.back()));
  return points;
}

// Walks from a point to column x, backwards along the lower edge of a stroke and forwards along the upper, and on into
// the ink as far as the outline runs vertically. Null if it never gets there.
std::unique_ptr<CHOP_DETAIL> make_cut_pt(const CHOP_PT& from, int x, int dir) {
  const bool backwards = dir == cut_upwards;
  POLY_STEP& outline = *from.outline;
  I2COORD vertex = from.pos;
  int index = from.index;
  for (int walked = 0; walked < outline.count; ++walked) {
    const int next_index = (index + (backwards ? outline.count - 1 : 1)) % outline.count;
    const I2COORD move = backwards ? -outline.step(next_index) : outline.step(index);
    if (vertex.x == x && move.y != dir) return CHOP_DETAIL::save_minormax(vertex, dir, false, outline, index);
    vertex += move;
    index = next_index;
  }
  return nullptr;
}

struct MadeCut {
  std::unique_ptr<CHOP_DETAIL> lower;
  std::unique_ptr<CHOP_DETAIL> upper;

  explicit operator bool() const { return lower && upper && lower->index != upper->index; }
};

MadeCut make_vertical_cut(const Tie& tie, int x) {
  for (const CHOP_DETAIL* point : points_between(*tie.first, *previous_round(tie.first))) {
    const CHOP_PT* top = point->partner;
    if (!top || top->outline != point->outline || point->pos.x < x || top->pos.x < x) continue;
    return {make_cut_pt(*point, x, cut_upwards), make_cut_pt(*top, x, cut_downwards)};
  }
  return {};
}

class TieBreaker {
 public:
  TieBreaker(const SeamSearch& search, POLY_STEP& outline) : search_(search), outline_(outline) {}

  void break_all() {
    for (CHOP_DETAIL* from = first_point(outline_); from;) {
      const std::optional<Tie> tie = find_next_tie(from, search_.xht);
      from = tie ? break_next(*tie) : nullptr;
    }
    if (!inserted_) return;
    compute_chop_bbox(outline_);
    compute_chop_overlaps(outline_);
  }

 private:
  // Answers where to go on; null once the search has been round the outline.
  CHOP_DETAIL* break_next(const Tie& tie) {
    std::optional<Tie> second = find_next_tie(next_in_list(tie.last), search_.xht);
    const bool done = tie.wraps || !second;
    if (!second) second = find_next_tie(first_point(outline_), search_.xht);

    if (!second || second->first == tie.first || !analyse_gap(tie, *second, search_.xht)) {
      break_tie(tie, targets_for(tie, search_.clump.sublines));
      return done ? nullptr : next_in_list(tie.last);
    }
    break_tie(tie, {{tie.free_right(), vchop_tie_margin, 0}});
    break_tie(*second, {{second->free_left(), 0, vchop_tie_margin}});
    return done || second->wraps ? nullptr : next_in_list(second->last);
  }

  void break_tie(const Tie& tie, const std::vector<Target>& targets) {
    CHOP_DETAIL& first_top = tie.first_top();
    CHOP_DETAIL& last_top = tie.last_top();
    const int left = std::min(tie.first->pos.x, first_top.pos.x);
    const int right = std::max(tie.last->pos.x, last_top.pos.x);
    for (Target target : targets) {
      target.x = std::max(left, std::min(target.x, right));
      break_at(tie, target);
    }
    mark_losers(*tie.first, *tie.last);
    mark_losers(last_top, first_top);
  }

  void break_at(const Tie& tie, const Target& target) {
    std::vector<CHOP_DETAIL*> cuts = points_between(*tie.first, *tie.last);
    std::erase_if(cuts, [&](const CHOP_PT* cut) { return !cut->is_mutual() || cut->partner->outline != &outline_; });

    CHOP_DETAIL* chosen = nullptr;
    int least = std::numeric_limits<int>::max();
    const auto consider = [&](CHOP_DETAIL* cut, int from_x, int to_x, int measure) {
      const I2BOX span(cut->pos, cut->partner->pos);
      if (span.left > to_x || span.right < from_x || measure >= least) return;
      chosen = cut;
      least = measure;
    };

    for (CHOP_DETAIL* cut : cuts) consider(cut, target.x, target.x, squared_cut_length(*cut));
    MadeCut made = chosen ? MadeCut() : make_vertical_cut(tie, target.x);
    if (made) least = (made.upper->pos - made.lower->pos).squared_length();
    for (CHOP_DETAIL* cut : cuts) {
      const I2COORD vector = cut->partner->pos - cut->pos;
      const int height = std::abs(vector.y) + cut->ov + cut->detailed_partner()->ov;
      consider(cut, target.x - target.left_margin, target.x + target.right_margin,
               vector.x * vector.x + height * height);
    }

    if (chosen) {
      declare_winner(*chosen, *chosen->detailed_partner());
    } else if (made) {
      create_tiebreak(std::move(made));
    }
  }

  void create_tiebreak(MadeCut made) {
    CHOP_DETAIL& lower = insert(std::move(made.lower));
    declare_winner(lower, insert(std::move(made.upper)));
  }

  // A point that is there already takes the place of the new one.
  CHOP_DETAIL& insert(std::unique_ptr<CHOP_DETAIL> made) {
    CHOP_PT_IT it = outline_.chop_pts().begin();
    while (it && it->index < made->index) ++it;
    if (!it || it->index != made->index) {
      it.insert(std::move(made));
      inserted_ = true;
    }
    auto& point = static_cast<CHOP_DETAIL&>(*it);
    point.set_tangents(search_.xht);
    point.set_flag(CHOP_FLAGS::dead, false);
    return point;
  }

  void declare_winner(CHOP_DETAIL& lower, CHOP_DETAIL& upper) const {
    lower.set_flag(CHOP_FLAGS::tie_winner);
    upper.set_flag(CHOP_FLAGS::tie_winner);
    search_.make_partners(lower, upper);
  }

  static void mark_losers(CHOP_DETAIL& first, const CHOP_DETAIL& last) {
    for (CHOP_DETAIL* point : points_between(first, last)) {
      if (!point->flag(CHOP_FLAGS::tie_winner)) point->set_flag({CHOP_FLAGS::dead, CHOP_FLAGS::tie_loser});
    }
  }

  const SeamSearch& search_;
  POLY_STEP& outline_;
  bool inserted_ = false;
};

}  // namespace

void tie_breaker(const SeamSearch& search) {
  for_each_outline(search.outline, [&](POLY_STEP& outline) { TieBreaker(search, outline).break_all(); });
}

}  // namespace zelk
