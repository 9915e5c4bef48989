// Moving, turning and listing ruling lines.

#include "engine/geometry/region/rule_line.h"

#include <utility>

#include "engine/run/global_info.h"
#include "host/services/log.h"

namespace zelk {
namespace {

// Builds, moves, turns and lists ruling lines. The quarter turns treat box, ends and shape
// together, so that start remains the left or upper end. The two tracing methods scale map cells
// to page pixels through cell_to_page, and the two sorted inserts share insert_sorted, differing
// in which coordinate they compare first.
constexpr float pixels_per_cell = 8;

// With 8 pixels per cell, cell 10 at offset 100 lies at pixel 180.
F4COORD cell_to_page(F4COORD point, I2COORD offset) { return point * pixels_per_cell + offset; }

template <class Key>
RULE_LINE* insert_sorted(std::unique_ptr<RULE_LINE> line, RULE_LINE_LIST& list, Key key) {
  // The strict comparison stops at the first equal key, which puts the new line in front of its
  // equals.
  auto place = list.begin();
  while (place && key(place->start) < key(line->start)) ++place;
  return place.insert(std::move(line));
}

}  // namespace

RULE_LINE::RULE_LINE(POLY_SHAPE kind, F4COORD from, F4COORD to, float thickness)
    : start(from),
      end(to),
      shape(kind),
      width(thickness),
      length(is_horizontal_rule_shape(kind) ? to.x - from.x : to.y - from.y),
      full_length(length) {}

std::unique_ptr<RULE_LINE> RULE_LINE::replicate() const {
  auto copy = std::make_unique<RULE_LINE>(*this);
  copy->members.clear();
  return copy;
}

void RULE_LINE::move(F4COORD delta) {
  // An unset box is left alone, so that it still counts as unset after the move.
  if (!box.is_unset()) box.move(delta.rounded());
  start += delta;
  end += delta;
}

void RULE_LINE::rotate_right(I2COORD frame) {
  box.rotate_right(frame);
  start.rotate_right(frame);
  end.rotate_right(frame);
  // The shape is still the old one here: a vertical line's upper end lands on the right, so the
  // ends change places. Turning the shape before this test would swap the wrong lines.
  if (!is_horizontal()) std::swap(start, end);
  shape = rotated_shape(shape);
}

void RULE_LINE::rotate_left(I2COORD frame) {
  box.rotate_left(frame);
  start.rotate_left(frame);
  end.rotate_left(frame);
  if (is_horizontal()) std::swap(start, end);
  shape = rotated_shape(shape);
}

bool RULE_LINE::touches_interest(I2COORD offset) const {
  const F4COORD from = cell_to_page(start, offset);
  const F4COORD to = cell_to_page(end, offset);
  const I2BOX& interest = GlobalInfo::area_of_interest;
  return interest.right > from.x && to.x > interest.left && interest.bottom > from.y && to.y > interest.top;
}

std::string RULE_LINE::debug_str(I2COORD offset) const {
  const F4COORD from = cell_to_page(start, offset);
  const F4COORD to = cell_to_page(end, offset);
  return formatted("Line (%g,%g->%g,%g/%g) dse=%d%d%d, l=%g/%g, min=%g, d=%g, h=%d", from.x, from.y, to.x, to.y,
                   width * pixels_per_cell, search_divisor, start_settled, end_settled, length, full_length, text_value,
                   value_difference, band_count);
}

POLY_SHAPE rotated_shape(POLY_SHAPE shape) {
  if (!is_rule_shape(shape) || shape > POLY_SHAPE::turned_strike_through) return shape;
  // Relies on the enum's order: a horizontal kind is directly followed by its turned partner, so
  // the step is +1 one way and -1 back.
  return static_cast<POLY_SHAPE>(static_cast<int>(shape) + (is_horizontal_rule_shape(shape) ? 1 : -1));
}

RULE_LINE* insert_line_xsorted(std::unique_ptr<RULE_LINE> line, RULE_LINE_LIST& list) {
  return insert_sorted(std::move(line), list, [](F4COORD point) { return std::pair(point.x, point.y); });
}

RULE_LINE* insert_line_ysorted(std::unique_ptr<RULE_LINE> line, RULE_LINE_LIST& list) {
  return insert_sorted(std::move(line), list, [](F4COORD point) { return std::pair(point.y, point.x); });
}

}  // namespace zelk
