// The bitmap of a candidate character, and the measures taken over its clumps.

#include <algorithm>
#include <cstdlib>

#include "engine/geometry/outline/chain_outline.h"
#include "engine/model/clump/bullet_limits.h"
#include "engine/model/clump/candidate.h"
#include "host/image/pixels.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

// Two parts that overlap by fewer rows lie one above the other.
constexpr int stacked_overlap = 6;

// The clumps that are classified: those of the candidate's own image, if it has one.
ClumpRun shown_clumps(const CLUMPGRP& group) {
  // set_image takes the candidate's box over from this image clump, so the outlines yielded here
  // lie within the box that the renderers start from.
  return group.image_clump() ? ClumpRun(group.image_clump(), nullptr) : group.clumps();
}

// Makes the image, and returns the part of the page that it shows.
I2BOX allocate_frame(const I2BOX& box, RenderMargins margins, PIXELS& out) {
  // Rows count downwards. With box.left at 100 and a left margin of 2 the frame begins at 98, and
  // an outline whose left is 105 is drawn at column 7.
  const I2BOX frame(box.left - margins.left, box.top - margins.top, box.right + margins.right,
                    box.bottom + margins.bottom);
  // Negative margins can shrink the frame to less than nothing, so the size is clamped to 0.
  out.allocate(std::max(0, frame.width()), std::max(0, frame.height()), 1);
  return frame;
}

// Sums over the candidate's own clumps, even when set_image has given it another picture. Spaces
// add nothing, so a run of nothing but spaces yields 0.
template <class Measure>
int sum_over_ink(const CLUMPGRP& group, Measure measure) {
  int sum = 0;
  for (const CLUMP& clump : group.clumps()) {
    if (!clump.is_space()) sum += measure(clump);
  }
  return sum;
}

// A shorter part still leads if it is of comparable size and lies below the taller, as the body of "i" may.
bool leads_from_below(const POLY_BASE& shorter, const POLY_BASE& taller) {
  // A taller part in rows 0 to 40 with area 300 gives way to one in rows 36 to 60 with area 200:
  // 48 > 40, 400 > 300, 60 > 40, and the overlap of 4 is below 6. If the lower part began at row
  // 34, the overlap would be 6 and the taller would lead.
  return 2 * shorter.box.height() > taller.box.height() && 2 * shorter.full_area() > taller.full_area() &&
         shorter.box.bottom > taller.box.bottom && taller.box.bottom - shorter.box.top < stacked_overlap;
}

bool main_body_first(const POLY_BASE& a, const POLY_BASE& b) {
  return a.box.height() >= b.box.height() ? !leads_from_below(b, a) : leads_from_below(a, b);
}

// Without the absolute value, an outline with a negative area would count as smaller than any
// speck.
int ink_area(const POLY_BASE& outline) { return std::abs(outline.two_level_area()); }

// Returns 0 when there are no outlines. The limit in remove_noise is then 0 as well, and no
// outline is offered.
int max_outline_area(const CLUMPGRP& group) {
  int largest = 0;
  for (const CLUMP& clump : group.clumps()) {
    for (const POLY_BASE& outline : clump.outlines) largest = std::max(largest, ink_area(outline));
  }
  return largest;
}

// Stops at the first removal, which may have changed every list in sight.
bool remove_one_speck(CLUMPGRP*& group, int area_limit, const CLUMPGRP::NoiseRemover& remove) {
  for (CLUMP& clump : group->clumps()) {
    for (POLY_STEP& outline : only<POLY_STEP>(clump.outlines)) {
      // A refused outline is passed over and the search goes on. After a removal neither loop may
      // take another step, as its list may be gone, and `group` may already point to another
      // candidate or to null.
      if (ink_area(outline) < area_limit && remove(group, outline)) return true;
    }
  }
  return false;
}

}  // namespace

void CLUMPGRP::render(PIXELS& out, RenderMargins margins) const {
  const I2BOX frame = allocate_frame(box, margins, out);
  for (const CLUMP& clump : shown_clumps(*this)) {
    for (const POLY_STEP& outline : only<POLY_STEP>(clump.outlines)) {
      // An outline that sticks out of the frame is left out whole, not clipped, so a negative
      // margin drops every outline that it cuts into.
      if (frame.contains(outline.box)) outline.render(outline.box.left - frame.left, outline.box.top - frame.top, out);
    }
  }
}

void CLUMPGRP::render_upside_down(PIXELS& out, RenderMargins margins) const {
  allocate_frame(box, margins, out);
  for (const CLUMP& clump : shown_clumps(*this)) {
    for (const POLY_STEP& outline : only<POLY_STEP>(clump.outlines)) {
      // In a half turn, the distance from the right edge becomes the distance from the left. With
      // box.right at 120, an outline ending at 115 and a left margin of 2, it is drawn at column
      // 7. The margins thus belong to the turned picture.
      outline.render_upside_down(box.right + margins.left - outline.box.right,
                                 box.bottom + margins.top - outline.box.bottom, out);
    }
  }
}

int CLUMPGRP::perimeter() const { return sum_over_ink(*this, std::mem_fn(&CLUMP::perimeter)); }
int CLUMPGRP::area() const { return sum_over_ink(*this, std::mem_fn(&CLUMP::area)); }
// The box must have both width and height, since their product is the divisor. They are converted
// before multiplying, so the product cannot overflow an int.
double CLUMPGRP::ink_share() const {
  return std::abs(area()) / (static_cast<double>(box.width()) * static_cast<double>(box.height()));
}
// Perimeters and areas are added up before the test, so separate parts count against a bullet. At
// the default ratio of 32, two squares of side 10 just pass with 80 * 80 = 6400 against 32 * 200 =
// 6400, while three fail with 14400 against 9600.
bool CLUMPGRP::bullet_shape() const { return is_compact_as_bullet(perimeter(), area()); }

double CLUMPGRP::evaluate_x_cog() const {
  if (clump_count == 1) return start->evaluate_x_cog();
  // The centre of the box goes in with a weight of 2, which keeps the divisor above zero when all
  // clumps are spaces. For a box from 0 to 40 with clumps centred at 10 and 30 and perimeters 60
  // and 20, the result is (40 + 600 + 600) / 82, about 15.1.
  double moment = box.left + box.right;
  double total = 2;
  for (const CLUMP& clump : clumps()) {
    if (clump.is_space()) continue;
    const int length = clump.perimeter();
    moment += clump.evaluate_x_cog() * length;
    total += length;
  }
  return moment / total;
}

int CLUMPGRP::italicness() const {
  const char16_t ch = first_char();
  // The strokes of these characters slant even in upright type, so they tell nothing.
  if (!ChrUIsAlNum(ch) || is_one_of(ch, u"7VvWwYy")) return 0;
  // Each clump that is no space has one vote, and the majority decides. One leaning and one
  // upright clump cancel out to 0.
  const int vote = sum_over_ink(*this, [](const CLUMP& clump) { return clump.evaluate_italic_vect().x != 0 ? 1 : -1; });
  return std::clamp(vote, -1, 1);
}

LooseAccents CLUMPGRP::loose_accents() const {
  LooseAccents accents{.body_top = box.bottom};
  for (const CLUMP& clump : shown_clumps(*this)) {
    for (POLY_STEP& outline : only<POLY_STEP>(clump.outlines)) {
      // An outline that just touches the x-line still counts as above it. Each clump is measured
      // against its own sublines.
      if (outline.box.bottom <= clump.sublines.x_line) {
        (accents.count++ == 0 ? accents.first : accents.second) = &outline;
      } else {
        accents.body_top = std::min<int>(accents.body_top, outline.box.top);
      }
    }
  }
  return accents;
}

POLY_BASE_ILIST CLUMPGRP::get_outlines() const {
  POLY_BASE_ILIST found;
  for (const CLUMP& clump : image_clump() ? shown_clumps(*this) : ClumpRun(start, end, clump_count)) {
    for (POLY_BASE& outline : clump.outlines) found.push_back(&outline);
  }
  // The comparison never reports a tie. The list holds pointers, so sorting it leaves the order
  // within the clumps as it was.
  found.sort([](const POLY_BASE& a, const POLY_BASE& b) { return main_body_first(a, b) ? -1 : 1; });
  return found;
}

int CLUMPGRP::neighbour_overlap() const {
  // Starting from 0 makes a missing neighbour, or one beyond a gap, count as no overlap.
  int overlap = 0;
  for (const CLUMP* neighbour : {start->previous(), end ? end : start->next()}) {
    if (neighbour) overlap = std::max(overlap, box.h_overlap(neighbour->box));
  }
  return overlap;
}

// Extends `part` without resetting it, so the caller chooses what it starts from. For the band 10
// to 30, a clump in rows 12 to 28 adds its whole box, one in rows 31 to 40 is skipped, and one in
// rows 5 to 20 has to work out its share itself.
void CLUMPGRP::sub_box_tbchop(int top, int bottom, I2BOX& part) const {
  for (const CLUMP& clump : clumps()) {
    if (clump.box.top > bottom || clump.box.bottom < top) continue;
    if (clump.box.top >= top && clump.box.bottom <= bottom) {
      part |= clump.box;
    } else {
      clump.sub_box_tbchop(top, bottom, part);
    }
  }
}

// Each removal starts a new round with a fresh limit, until every speck offered is refused.
// `remove` must therefore answer true only after a real change, or the same outline would be
// offered forever. With a largest area of 103 the limit is 25, so an outline of 24 is offered and
// one of 25 is not.
int CLUMPGRP::remove_noise(const NoiseRemover& remove) {
  while (true) {
    const int largest = max_outline_area(*this);
    CLUMPGRP* survivor = this;
    if (!remove_one_speck(survivor, largest / 4, remove)) return largest;
    // Once another candidate has taken its place, this one may be destroyed, so from here on only
    // locals are used.
    if (survivor == this) continue;
    if (survivor) survivor->remove_noise(remove);
    return largest;
  }
}

}  // namespace zelk
