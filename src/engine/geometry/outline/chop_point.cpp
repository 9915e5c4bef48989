// Making, copying and linking chop points.

#include "engine/geometry/outline/chop_point.h"

#include <functional>
#include <tuple>

#include "engine/geometry/outline/chain_outline.h"
#include "host/services/log.h"

namespace zelk {
namespace {

// Makes, copies, links and orders chop points. The link setters store a cost with the link and let
// the far end keep a cheaper one; vertical links also adjust vrefs on the old and the new target.
// Detailed points become plain in two passes: the first leaves in each source a pointer to its
// copy, the second relinks the copies through those pointers. So the sources must outlive the
// second pass.
void link_vertically(CHOP_DETAIL& from, CHOP_DETAIL* to, int cost) {
  if (from.next_chop) --from.detailed_next()->vrefs;
  from.next_chop = to;
  from.ov = cost;
  if (to) ++to->vrefs;
}

}  // namespace

// The links still lead to the source's neighbours until remap or compress_chops2 runs. The copy
// starts in no list, and loses the detailed flag because it has none of a CHOP_DETAIL's extra
// fields.
CHOP_PT::CHOP_PT(const CHOP_PT& source)
    : DLIST_PTR(),
      pos(source.pos),
      partner(source.partner),
      next_chop(source.next_chop),
      outline(source.outline),
      index(source.index),
      kcon(source.kcon),
      lp(source.lp),
      value(source.value),
      dir(source.dir),
      type(source.type),
      flags(source.flags.without(CHOP_FLAGS::detailed)) {
  source.copy = this;
}

void CHOP_PT::remap() {
  if (partner && partner->copy) {
    partner = partner->copy;
  } else if (partner) {
    // The uncopied partner now pairs with this copy, so the source's own cut is no longer mutual.
    partner->partner = this;
  }
  if (next_chop && next_chop->copy) next_chop = next_chop->copy;
}

int CHOP_PT::total_cut_len() const {
  int sum = 0;
  for (const CHOP_PT* point = this; point && point->partner; point = point->partner->next_chop) {
    sum += (point->partner->pos - point->pos).squared_length();
  }
  return sum;
}

// A side towards which the path does not turn spans at least half a turn, so being on that side of
// either step is enough; otherwise the direction must be on that side of both. A direction
// parallel to a step is on neither side of it.
bool CHOP_PT::chop_valid(bool left, I2COORD direction) const {
  const I2COORD before = outline->step((index == 0 ? outline->count : index) - 1);
  const I2COORD after = outline->step(index);
  const auto on_side = [&](I2COORD step) { return left ? step.cross(direction) > 0 : step.cross(direction) < 0; };
  const bool wide_corner = left == (before.cross(after) < 0);
  return wide_corner ? on_side(before) || on_side(after) : on_side(before) && on_side(after);
}

std::string CHOP_PT::debug_str() const {
  const auto position = [](const CHOP_PT* point) { return point ? point->pos : I2COORD(-1, -1); };
  return formatted("CHOP(%d,%d), p=(%d,%d), nc=(%d,%d), t=%c, v=%d, f=0x%x", pos.x, pos.y, position(partner).x,
                   position(partner).y, position(next_chop).x, position(next_chop).y, "XMVP"[type % 4], value,
                   flags.bits());
}

std::unique_ptr<CHOP_DETAIL> CHOP_DETAIL::save_minormax(I2COORD position, int direction, bool ends_flat_run,
                                                        POLY_STEP& on, int step) {
  auto point = std::make_unique<CHOP_DETAIL>();
  point->pos = position;
  point->dir = static_cast<std::int8_t>(direction);
  point->outline = &on;
  // One turn is added or taken off at most: with 40 steps, -3 becomes 37 and 42 becomes 2.
  point->index = step < 0 ? step + on.count : step >= on.count ? step - on.count : step;
  point->set_flag(CHOP_FLAGS::ends_flat_run, ends_flat_run);
  return point;
}

CHOP_DETAIL* CHOP_DETAIL::save_minormax(I2COORD position, int direction, bool ends_flat_run, POLY_STEP& on, int step,
                                        CHOP_PT_LIST& list) {
  return static_cast<CHOP_DETAIL*>(list.push_back(save_minormax(position, direction, ends_flat_run, on, step)));
}

void CHOP_DETAIL::set_partner(CHOP_DETAIL* other, int cost) {
  partner = other;
  pd = cost;
  // On equal cost the other point keeps its old partner. If it does switch, that old partner still
  // points to it, and only is_mutual tells the difference.
  if (!other || (other->partner && other->pd <= cost)) return;
  other->partner = this;
  other->pd = cost;
}

void CHOP_DETAIL::set_vpartner(CHOP_DETAIL* other, int cost) {
  link_vertically(*this, other, cost);
  if (other && (!other->next_chop || other->ov > cost)) link_vertically(*other, this, cost);
}

void compress_chops1(const CHOP_PT_LIST& source, CHOP_PT_LIST& target) {
  for (const CHOP_PT& point : source) target.emplace_back(point);
}

void compress_chops2(CHOP_PT_LIST& copies) {
  for (CHOP_PT& point : copies) {
    // A link to a point that was never copied becomes null here, whereas remap keeps it.
    if (point.partner) point.partner = point.partner->copy;
    if (point.next_chop) point.next_chop = point.next_chop->copy;
  }
}

int sort_chop_x(const CHOP_PT& a, const CHOP_PT& b) { return a.pos.x - b.pos.x; }

int sort_chop_dir_and_x(const CHOP_PT& a, const CHOP_PT& b) {
  return a.dir != b.dir ? a.dir - b.dir : sort_chop_x(a, b);
}

int sort_chop_index(const CHOP_PT& a, const CHOP_PT& b) { return a.index - b.index; }

int sort_chop_ol_and_ind(const CHOP_PT& a, const CHOP_PT& b) {
  if (a.outline == b.outline) return sort_chop_index(a, b);
  // By what the outlines are before where they lie in memory, so that a page always reads the same.
  const auto rank = [](const POLY_STEP* outline) {
    // Areas are signed, so 900, 100 and -50 rank as -900, -100 and 50: large outlines first, holes
    // last, and a null outline between them.
    return outline ? std::tuple(-outline->area, outline->start.y, outline->start.x) : std::tuple<int, short, short>();
  };
  if (rank(a.outline) != rank(b.outline)) return rank(a.outline) < rank(b.outline) ? -1 : 1;
  return std::less<>()(a.outline, b.outline) ? -1 : 1;
}

int sort_chop_val(const CHOP_PT& a, const CHOP_PT& b) { return b.value - a.value; }

int sort_chop_rev_val(const CHOP_PT& a, const CHOP_PT& b) { return a.value - b.value; }

}  // namespace zelk
