#include "engine/model/clump/stop_under_arm.h"

#include <algorithm>
#include <cstdlib>

#include "engine/geometry/outline/chain_outline.h"
#include "engine/model/clump/candidate.h"
#include "engine/model/clump/clump.h"
#include "engine/run/global_info.h"

namespace zelk {

bool is_compact(const POLY_STEP& mark) {
  const int width = mark.box.width();
  const int height = mark.box.height();
  return 2 * std::max(width, height) <= 3 * std::min(width, height) && 5 * mark.area >= 3 * width * height;
}

bool has_size_and_place_of_stop(const POLY_STEP& mark, const Sublines& lines) {
  const I2BOX& box = mark.box;
  const int x_height = lines.x_height();
  return lines.known() && 2 * box.width() <= x_height + 2 && 3 * box.height() <= 2 * x_height &&
         box.top > lines.x_line + x_height / 2 && box.bottom + box.height() / 2 >= lines.baseline;
}

// The foot of a worn "n" has the letter's arch above it, and the dot of a "!" nothing beside it. Ink above the small
// letters does not count, as the hook of an "f" reaches far over the stop.
bool stands_under_arm(const POLY_STEP& mark, const CLUMP& letter) {
  const Sublines& lines = letter.sublines;
  const I2BOX& box = mark.box;
  if (!has_size_and_place_of_stop(mark, lines)) return false;
  const int middle = (lines.x_line + lines.baseline) / 2;
  const int end = std::max(letter.box.right, box.right);
  const I2BOX beside(letter.box.left, box.top, box.left, box.bottom);
  const I2BOX beyond(box.right - box.width() / 4, lines.x_line, end, middle);
  const I2BOX around(box.left, middle, end, letter.box.bottom);
  bool has_stem = false;
  bool may_be_stop = is_compact(mark);
  for (const POLY_STEP& outline : only<POLY_STEP>(letter.outlines)) {
    if (&outline == &mark) continue;
    if (outline.intersect(beyond) > 0 || outline.intersect(around) > 0) return false;
    has_stem |= outline.intersect(beside) > 0;
    may_be_stop |= outline.box.right > box.left;
  }
  return has_stem && may_be_stop;
}

bool stands_under_accent(const POLY_STEP& mark, const CLUMP& marks) {
  if (!has_size_and_place_of_stop(mark, marks.sublines)) return false;
  for (const POLY_STEP& outline : only<POLY_STEP>(marks.outlines)) {
    if (&outline != &mark && outline.box.bottom > marks.sublines.x_line + 1) return false;
  }
  return true;
}

bool is_first_dot_over_tail(const POLY_STEP& mark, const CLUMP& letter) {
  const Sublines& lines = letter.sublines;
  const auto is_dot = [&](const POLY_STEP& outline) {
    return outline.box.bottom <= lines.x_line + 1 && 2 * outline.box.width() <= lines.x_height() && is_compact(outline);
  };
  if (!lines.known() || letter.box.bottom < lines.baseline + lines.x_height() / 4 || !is_dot(mark)) return false;
  for (const POLY_STEP& other : only<POLY_STEP>(letter.outlines)) {
    if (is_dot(other) && other.box.left >= mark.box.right) return true;
  }
  return false;
}

// An accent has its letter below it, not beside it. But the caron of an "Ľ" stands just there.
bool stands_over_foot(const POLY_STEP& mark, const CLUMP& letter) {
  if (std::ranges::count(GlobalInfo::langs, LANGUAGES::slovak) > 0) return false;
  const Sublines& lines = letter.sublines;
  const I2BOX& box = mark.box;
  if (!lines.known() || box.bottom > (lines.x_line + lines.baseline) / 2 || 2 * box.width() > lines.x_height())
    return false;
  bool has_stem = false;
  for (const POLY_STEP& outline : only<POLY_STEP>(letter.outlines)) {
    if (&outline == &mark) continue;
    if (outline.intersect(I2BOX(box.left, letter.box.top, letter.box.right, box.bottom)) > 0) return false;
    has_stem |= outline.box.top <= box.top + box.height() / 2 && outline.box.right > box.left;
  }
  return has_stem;
}

// An accent stands higher than all the rest of its letter, and the dots of an "ï" have each other beside them.
// The accent of a Greek capital, as in "Όταν", stands just there.
bool stands_over_shoulder(const POLY_STEP& mark, const CLUMP& letter) {
  if (std::ranges::count(GlobalInfo::langs, LANGUAGES::greek) > 0) return false;
  const Sublines& lines = letter.sublines;
  const I2BOX& box = mark.box;
  const int x_height = lines.x_height();
  if (!lines.known() || box.bottom > (lines.x_line + lines.baseline) / 2 || 2 * box.width() > x_height ||
      box.height() < box.width() || 4 * box.height() < x_height)
    return false;
  const I2BOX before(letter.box.left, letter.box.top, box.left + box.width() / 2, box.bottom);
  const I2BOX beside(box.right, box.top, letter.box.right, box.bottom);
  const bool has_double_acutes = std::ranges::count(GlobalInfo::langs, LANGUAGES::hungarian) > 0;
  const auto is_twin = [&](const I2BOX& other) {
    constexpr int slack = 2;  // in pixels
    return std::abs(other.top - box.top) <= slack && std::abs(other.height() - box.height()) <= slack;
  };
  // The dot of a "j" stands beside the mark, and its tail reaches under it.
  bool is_beside_ink = false;
  bool has_letter = false;
  for (const POLY_STEP& outline : only<POLY_STEP>(letter.outlines)) {
    if (&outline == &mark) continue;
    if (outline.intersect(before) > 0 || outline.box.left + outline.box.right <= box.left + box.right) return false;
    if (has_double_acutes && is_twin(outline.box)) return false;  // "ő"
    is_beside_ink |= outline.intersect(beside) > 0;
    has_letter |= outline.box.height() >= 2 * box.height();
  }
  return is_beside_ink && has_letter;
}

bool needs_mark(const CLUMPGRP& letter, const CLUMPGRP& with_mark) {
  const CLASS_CH* alone = letter.choices.front();
  const CLASS_CH* together = with_mark.choices.front();
  if (!alone || !together || together->is_reject()) return false;
  return alone->get_ch() != together->get_ch() || alone->distance > together->distance;
}

// With its stop, an italic "f." passes for a poor "£", an "ř." for an "f", and the numeral "I." for an "L".
bool needs_stop(const CLUMPGRP& letter, const CLUMPGRP& stop, const CLUMPGRP& with_stop) {
  if (!needs_mark(letter, with_stop)) return false;
  const CLASS_CH& alone = *letter.choices.front();
  const CLASS_CH& together = *with_stop.choices.front();
  return alone.get_ch() == together.get_ch() || together.distance <= alone.distance + stop.choices.front()->distance;
}

}  // namespace zelk
