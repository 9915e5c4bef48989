// Rebuilds the containment tree of cut pieces, by winding numbers at points inside them.

#include "engine/layout/outlines/outline_nesting.h"

#include <algorithm>
#include <cstdlib>

namespace zelk {
namespace {

// Turns a flat list of pieces into a tree. nest_outline_pieces picks a piece of the opposite sign,
// lets it adopt what lies inside it, hangs it under the tightest piece around it, and repeats
// among its children with the sign reversed. Containers are found by the winding number at
// outline_mid_point. The working mark means "already handled at this level" and is cleared
// whenever a level starts.
bool is_nested(const POLY_BASE& piece) { return piece.custom_flag(POLY_CUSTOM::working_mark); }

bool encloses(const POLY_STEP& outline, const I2BOX& box, I2COORD point) {
  if (!outline.box.contains(box)) return false;
  const int winding = outline.winding_number(point);
  return winding != 0 && winding != on_outline;
}

POLY_STEP* first_unnested_opposite(int sign, POLY_BASE_LIST& pieces) {
  for (POLY_STEP& piece : only<POLY_STEP>(pieces)) {
    if (!is_nested(piece) && piece.area * sign < 0) return &piece;
  }
  return nullptr;
}

POLY_STEP* tightest_container(const POLY_STEP& inner, int sign, POLY_BASE_LIST& pieces) {
  const I2COORD probe = outline_mid_point(inner);
  POLY_STEP* tightest = nullptr;
  for (POLY_STEP& piece : only<POLY_STEP>(pieces)) {
    if (piece.area * sign < 0 || is_nested(piece) || !encloses(piece, inner.box, probe)) continue;
    // A candidate replaces the tightest so far only when it lies inside it.
    if (!tightest || encloses(*tightest, piece.box, outline_mid_point(piece))) tightest = &piece;
  }
  return tightest;
}

void collect_line_flagged_outlines(POLY_BASE_LIST& from, POLY_BASE_LIST& to) {
  while (std::unique_ptr<POLY_BASE> outline = from.pop_front()) {
    if (outline->flag(POLY_FLAGS::rule_piece)) {
      to.push_back(std::move(outline));
    } else {
      // An unflagged outline is destroyed once its children have been searched, while a flagged
      // one keeps its whole subtree.
      collect_line_flagged_outlines(outline->children, to);
    }
  }
}

}  // namespace

void nest_outline_pieces(int sign, POLY_BASE_LIST& pieces) {
  for (POLY_BASE& piece : pieces) piece.set_custom_flag(POLY_CUSTOM::working_mark, false);
  while (POLY_STEP* inner = first_unnested_opposite(sign, pieces)) {
    // Marked because a piece without a container stays in the list and would otherwise be picked
    // again without end.
    inner->set_custom_flag(POLY_CUSTOM::working_mark);
    adopt_contained(*inner, pieces);
    if (POLY_STEP* container = tightest_container(*inner, sign, pieces)) container->add_child(take_from_list(inner));
    nest_outline_pieces(-sign, inner->children);
  }
}

// Goes to where the contour first reaches the middle row, tells the inside from the direction of
// arrival, and halves the distance to the nearest contour point inwards. With `near` at 10, the
// inside to the left and a depth of 6, x is (20 - 6) / 2 = 7.
I2COORD outline_mid_point(const POLY_STEP& outline) {
  const I2BOX& box = outline.box;
  if (box.width() < 2 || box.height() < 2 || box.size() == I2COORD(2, 2)) return box.centre();
  const int row = box.centre_y();

  StepWalk walk = outline.steps();
  while (walk != walk.end() && (*walk).to().y != row) ++walk;
  if (walk == walk.end()) return outline.start;
  const POLY_STEP_DIR arrival = (*walk).code;
  const bool inside_is_left = (arrival == SOUTH && outline.area < 0) || (arrival == NORTH && outline.area > 0);
  const int inwards = inside_is_left ? -1 : 1;

  int near = (*walk).to().x;
  for (++walk; walk != walk.end() && (*walk).to().y == row; ++walk) {
    if (((*walk).to().x - near) * inwards > 0) near = (*walk).to().x;
  }
  int depth = inside_is_left ? near - box.left : box.right - near;
  for (const OutlineStep step : walk) {
    const int distance = (step.to().x - near) * inwards;
    if (step.to().y == row && distance > 0) depth = std::min(depth, distance);
  }
  // At a depth of 1 no whole position lies between the two sides, so a point of the contour has to
  // do.
  return depth <= 1 ? outline.start : I2COORD((2 * near + depth * inwards) / 2, row);
}

void adopt_contained(POLY_BASE& outline, POLY_BASE_LIST& candidates) {
  POLY_BASE_LIST inside;
  outline.fast_containment(candidates, inside);
  outline.add_children(inside);
}

void keep_line_flagged_outlines(POLY_BASE_LIST& outlines) {
  POLY_BASE_LIST all = std::move(outlines);
  collect_line_flagged_outlines(all, outlines);
}

void set_parents(POLY_BASE_LIST& outlines, POLY_BASE* parent) {
  for (POLY_BASE& outline : outlines) outline.set_parent(parent);
}

}  // namespace zelk
