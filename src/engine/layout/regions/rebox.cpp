/*
 * Shrinks regions to what they hold: text to the ink of its lines, with a pixel of margin where
 * there is room and the rules that belong to them, other regions to their children or their own
 * box. Text first loses its lines without clumps, then the rest are measured and the region takes
 * their common box; forced text keeps its polygon and widens its lines to it instead. Text that
 * fails leaves the list, and unless it stays as part of a graphic, its children go to its parent.
 * Lookups shared between regions hold only while the tree stays unchanged.
 */
#include "engine/layout/regions/rebox.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <span>
#include <unordered_map>
#include <vector>

#include "engine/geometry/region/polygon_scan.h"
#include "engine/layout/records/region_record.h"
#include "engine/layout/records/region_relations.h"
#include "engine/layout/regions/boxing/bands.h"
#include "engine/layout/regions/boxing/tunables.h"
#include "engine/layout/regions/rule_selection.h"
#include "host/base/arithmetic.h"

namespace zelk {
namespace {

// An underline belongs to a line when it lies this near its baseline, in line heights, and is at most this long.
DOUBLE_THRESHOLD boxize_underline_distance{"boxize_underline_distance", 0.33};
DOUBLE_THRESHOLD boxize_underline_length{"boxize_underline_length", 1.3};

// Squaring off a polygon may change its area by at most this many notch areas.
constexpr int box_gain_in_notches = 8;

// Where a line's box may take its pixel of margin.
struct GrowingRoom {
  I2BOX bounds;  // Unset: nowhere.
  std::vector<I2BOX> fixed_zones{};

  bool line_hits_fixed_zone(const I2BOX& box) const {
    return std::ranges::any_of(fixed_zones, [&](const I2BOX& zone) { return zone.overlaps(box); });
  }

  // Moves each side out by one pixel where the bounds allow it. Sides are tried one at a time, so
  // a zone on the right stops the right side and leaves the others free.
  void grow(I2BOX& box) const {
    if (bounds.is_unset()) return;
    // A box that overlaps a zone from the start would have every step refused, so it grows without
    // this check.
    const bool guarded = !line_hits_fixed_zone(box);
    const auto move_side = [&](std::int16_t& side, int step) {
      side += step;
      if (guarded && line_hits_fixed_zone(box)) side -= step;
    };
    if (box.left > bounds.left) move_side(box.left, -1);
    if (box.top > bounds.top) move_side(box.top, -1);
    if (box.right < bounds.right) move_side(box.right, 1);
    if (box.bottom < bounds.bottom) move_side(box.bottom, 1);
  }
};

bool is_fixed_zone(const POLY_BASE& node) {
  return node.is_region() && node.as<POLY_REGN>()->region_flag(REGN_FLAGS::from_zone);
}

// What regions look up in the nodes above them, kept from one region to the next for as long as the tree stays as it
// is.
class Ancestry {
 public:
  auto underlines_in(POLY_REGN& holder) { return underlines_.held_by(holder); }

  const std::vector<const POLY_BASE*>& fixed_zones_in(const POLY_BASE& page) {
    // Collected at the first request for a page, and only from its direct children. The pointers
    // are kept, so the cache must not outlive a change to the tree.
    const auto [place, is_new] = fixed_zones_.try_emplace(&page);
    if (is_new) {
      for (const POLY_BASE& child : page.children) {
        if (is_fixed_zone(child)) place->second.push_back(&child);
      }
    }
    return place->second;
  }

 private:
  RuleSelection<belongs_to_letters> underlines_;
  std::unordered_map<const POLY_BASE*, std::vector<const POLY_BASE*>> fixed_zones_;
};

// The zone that the region lies in, or else the page without its zones.
GrowingRoom room_around(const POLY_REGN& region, Ancestry& ancestry) {
  // Forced text and regions without a parent get unset bounds, which switches the margin off.
  if (is_forced_text(region) || !region.parent) return {};
  const POLY_BASE* anchor = region.parent;
  while (!is_fixed_zone(*anchor) && anchor->parent) anchor = anchor->parent;
  GrowingRoom room{anchor->box};
  // Inside a fixed zone its own box is the only bound; the other zones matter just to regions that
  // lie outside them all.
  if (is_fixed_zone(*anchor)) return room;
  for (const POLY_BASE* zone : ancestry.fixed_zones_in(*anchor)) {
    if (zone != &region) room.fixed_zones.push_back(zone->box);
  }
  return room;
}

void box_lines_by_clumps(POLY_REGN& region, const GrowingRoom& room) {
  // Counted afresh, as the sum of the votes of the lines that are measured.
  region.text_tally = 0;
  for (TEXT_LINE& line : region.textlines) {
    if (has_no_clumps(line)) continue;
    const LineInk ink = bk_line(line)->ink();
    // Replaces the old box, and with it whatever a rule had added. That is why rules are taken in
    // after this step.
    line.box = ink.box;
    region.text_tally += ink.text_vote;
    room.grow(line.box);
  }
}

double distance_from_baseline(const BK_LINE& line, double y) {
  return std::abs(line.bottom_at((line.left + line.right) * 0.5) - y);
}

TEXT_LINE* line_underlined_by(const RULE_LINE& rule, POLY_REGN& region) {
  const float y = (rule.start.y + rule.end.y) * 0.5f;
  TEXT_LINE* best = nullptr;
  int best_distance = 0;
  for (BK_LINE& record : bk_lines(region.textlines)) {
    const I2BOX& box = record.line->box;
    // A rule within the rows of the line's box counts as distance 0, however far it is from the
    // baseline.
    const int distance = box.top <= y && y < box.bottom ? 0 : static_cast<int>(distance_from_baseline(record, y));
    const bool fits = dblmuldbl(boxize_underline_distance, box.height()) > distance && box.right > rule.start.x &&
                      rule.end.x > box.left && dblmuldbl(boxize_underline_length, box.width()) > rule.box.width();
    if (fits && (!best || distance < best_distance)) {
      best = record.line;
      best_distance = distance;
    }
  }
  return best;
}

bool box_clear_of_foreign_lines(const POLY_BASE_ILIST& neighbours, const POLY_REGN& region, const I2BOX& box) {
  // Lines that overlap the region already do not count, as the rule is not what brings them
  // together.
  const auto is_hit = [&](const TEXT_LINE& line) { return line.box.overlaps(box) && !line.box.overlaps(region.box); };
  return !any_region(neighbours, [&](const POLY_REGN& other) {
    return &other != &region && other.box.overlaps(box) && std::ranges::any_of(other.textlines, is_hit);
  });
}

void take_in_underlines(const POLY_BASE_ILIST& neighbours, POLY_REGN& region, Ancestry& ancestry) {
  for (POLY_REGN* holder = &region; holder; holder = enclosing_region(*holder)) {
    for (RULE_LINE* rule : ancestry.underlines_in(*holder)) {
      if (TEXT_LINE* line = line_underlined_by(*rule, region)) {
        // A rule that would run into a neighbour's line leaves the box alone but keeps its shape.
        if (box_clear_of_foreign_lines(neighbours, region, line->box | rule->box)) line->box |= rule->box;
      } else if (holder == &region) {
        // Only a rule of the region's own list loses its standing as an underline. One held
        // further up may still belong to another region in there.
        rule->shape = POLY_SHAPE::horizontal_line;
      }
    }
  }
}

// Puts back the rules taken over by adopt_underline_rules, which measuring by clumps has just cut
// off. A rule must be within half a height of the baseline and less than two heights away.
void take_in_adopted_rules(POLY_REGN& region) {
  for (const RULE_LINE& rule : region.lines) {
    if (rule.shape != POLY_SHAPE::adopted_underline) continue;
    for (BK_LINE& record : bk_lines(region.textlines)) {
      I2BOX& box = record.line->box;
      const bool on_baseline = box.height() / 2 > distance_from_baseline(record, rule.box.top);
      // The list's order counts: a second blank may come within reach only once the first has
      // widened the line.
      if (on_baseline && -box.h_overlap(rule.box) < 2 * box.height()) box |= rule.box;
    }
  }
}

bool continues_row(const I2BOX& row, const I2BOX& next) {
  // The next piece ends no lower than the row, or starts to the right of it and shares more than
  // half its own height. With a row down to 140, a piece from 110 to 150 shares 30 of 40 and goes
  // on.
  return next.bottom <= row.bottom || (next.left > row.right && row.bottom - next.top > next.height() / 2);
}

// The pieces of one row get its whole box. On its own, the bullet of an item would end above the item's first letters,
// and lose its place before them.
void unify_rows(TEXT_LINE_LIST& lines) {
  for (TEXT_LINE_IT first = lines.begin(); first;) {
    I2BOX row = first->box;
    TEXT_LINE_IT end = std::next(first);
    // A line flagged as restored ends its row, whatever follows it.
    for (; end && !end[-1]->flag(TEXTLINE_FLAGS::restored) && continues_row(row, end->box); ++end) row |= end->box;
    for (; first != end; ++first) first->box = row;
  }
}

// The order matters: clumps set the boxes anew, rules widen them, and rows are unified last so
// that each piece of a row gets the rules as well.
void measure_lines(const POLY_BASE_ILIST& neighbours, POLY_REGN& region, const GrowingRoom& room, Ancestry& ancestry) {
  box_lines_by_clumps(region, room);
  take_in_underlines(neighbours, region, ancestry);
  take_in_adopted_rules(region);
  unify_rows(region.textlines);
}

void widen_lines_to_polygon(POLY_REGN& region) {
  POLY_VECT_RUN_IT scanner(region, false);
  for (TEXT_LINE& line : region.textlines) {
    for (int y = line.box.top; y < line.box.bottom; ++y) {
      const std::span<const I2COORD> runs = scanner.scan_line(y);
      if (runs.empty()) continue;
      // A run is stored as a point, but its x and y are the first and last column of the run. The
      // line gets the widest extent over all its rows.
      line.box.left = std::min(line.box.left, runs.front().x);
      line.box.right = std::max(line.box.right, runs.back().y);
    }
    line.set_sides(line.box);
  }
}

// Reads the parent's polygon only in the middle row of each line, and uses the run around the
// line's centre. A run from 200 to 900 cuts limits of 150 and 950 to just that and clears the
// rectangular flag.
void keep_lines_inside(const POLY_VECT& parent, POLY_REGN& region) {
  POLY_VECT_RUN_IT scanner(parent, false);
  for (TEXT_LINE& line : region.textlines) {
    for (const auto [start, end] : scanner.scan_line(line.box.centre_y())) {
      if (line.box.centre_x() <= start || line.box.centre_x() >= end) continue;
      if (start > line.left_limit || end < line.right_limit) region.set_region_flag(REGN_FLAGS::rectangular, false);
      line.left_limit = line.left_edge = std::max<int>(line.left_limit, start);
      line.right_limit = line.right_edge = std::min<int>(line.right_limit, end);
    }
  }
}

void fit_rectangle_to_lines(POLY_REGN& region) {
  I2BOX bounds;
  for (const TEXT_LINE& line : region.textlines) bounds |= line.box;
  region.setup(bounds);
  // All lines get the region's sides as their limits, which keep_lines_inside may then narrow.
  for (TEXT_LINE& line : region.textlines) line.set_sides(bounds);
  if (const auto* parent = outline_cast<POLY_VECT>(region.parent)) keep_lines_inside(*parent, region);
}

// Answers whether the region is still text. If lines were dropped, a new estimate of the line
// spacing decides; otherwise it is enough to have lines.
bool rebox_text(const POLY_BASE_ILIST& neighbours, POLY_REGN& region, Ancestry& ancestry) {
  if (!is_forced_text(region)) region.set_region_flag(REGN_FLAGS::rectangular);
  const bool lost_lines = !region.textlines.extract_if(has_no_clumps).empty();
  if (!region.textlines.empty()) {
    measure_lines(neighbours, region, room_around(region, ancestry), ancestry);
    // Measuring may be followed by work that goes from a line to its region, so the link is set
    // again for each line that is left.
    for (TEXT_LINE& line : region.textlines) line.region = &region;
    if (is_forced_text(region)) {
      widen_lines_to_polygon(region);
    } else {
      fit_rectangle_to_lines(region);
    }
  }
  return lost_lines ? ensure_bk_regn(region).estimate_line_spacing(region) : !region.textlines.empty();
}

bool keeps_polygon(const POLY_REGN& region) {
  return is_table_or_frame(region) || region.type == REGN_TYPE::CTAB || region.region_flag(REGN_FLAGS::retyped);
}

I2BOX nontext_box(const POLY_REGN& region, ParseFlags flags) {
  I2BOX box;
  // Takes the extent of the vertices themselves and ignores children and flags.
  if (region.type == REGN_TYPE::BOXR) {
    for (const I2COORD vertex : region.vertices()) box |= vertex;
    return box;
  }
  if (keeps_polygon(region)) return region.box;

  // A region that must keep its box does so for any one of these reasons, but vertical text and
  // inverse count only together. The rest shrink to their children.
  const bool is_picture = region.type == REGN_TYPE::PICT;
  const bool keeps_box = (is_picture && flags.has(ParseFlag::mrc_extension)) || is_forced_graphic(region) ||
                         region.children.empty() ||
                         region.region_flags.has_all({REGN_FLAGS::vertical_text, REGN_FLAGS::inverse});
  for (const POLY_BASE& child : region.children) box |= child.box;
  if (!keeps_box) return box;
  // A picture that keeps its box still grows to cover its children; other types do not.
  return is_picture ? box | region.box : region.box;
}

// Inside a graphic it stays, as a part of the drawing.
void discard_text_region(POLY_REGN& region) {
  const POLY_REGN* parent = parent_region(region);
  if (!region.parent || (parent && is_graphic(*parent))) return;
  dissolve_region_into_parent(region);
  take_from_list(&region);
}

bool is_empty_graphic(const POLY_REGN& region) {
  return region.children.empty() && !is_table_or_frame(region) && !is_forced_graphic(region);
}

}  // namespace

void boxize_regions_boxup(POLY_BASE_ILIST& text, POLY_BASE_ILIST* other, bool colour_parse, ParseFlags flags,
                          bool renumber) {
  Ancestry ancestry;
  for (POLY_BASE_IIT it = text.begin(); it;) {
    POLY_REGN& region = region_at(it);
    // The order matters: regions set aside are not measured at all, while forced text is measured
    // first and then kept whatever the answer.
    if (region.region_flag(REGN_FLAGS::set_aside) || rebox_text(text, region, ancestry) || is_forced_text(region)) {
      ++it;
    } else {
      it.erase();
      discard_text_region(region);
      // Lifting children and rules has changed the tree, so lists gathered before may be out of
      // date and are built again on demand.
      ancestry = {};
    }
  }
  if (other) {
    for (POLY_BASE_IIT it = other->begin(); it;) {
      // In a colour parse even a graphic with nothing in it stays and is only given its box.
      if (!colour_parse && is_empty_graphic(region_at(it))) {
        take_from_list(it.remove());
      } else {
        rebox_nontext_region(region_at(it++), flags);
      }
    }
  }
  if (colour_parse && renumber) renumber_regions_in_reading_order(text);
}

bool rebox_text_region(const POLY_BASE_ILIST& neighbours, POLY_REGN& region) {
  Ancestry ancestry;
  return rebox_text(neighbours, region, ancestry);
}

void remeasure_region_lines(const POLY_BASE_ILIST& neighbours, POLY_REGN& region) {
  Ancestry ancestry;
  // The region's own box is the room, so the margin cannot push a line that lies inside out of its
  // region.
  if (region.textcol_flag() != PARSE_CONTROL::off) measure_lines(neighbours, region, {region.box}, ancestry);
}

void rebox_nontext_region(POLY_REGN& region, ParseFlags flags) {
  region.set_region_flag(REGN_FLAGS::absorbed_others, false);

  const I2BOX box = nontext_box(region, flags);
  // A forced graphic keeps polygon and flags and only has its bands set.
  if (!is_forced_graphic(region)) {
    region.set_region_flag(REGN_FLAGS::rectangular);
    if (!keeps_polygon(region)) region.setup(box);
  }
  set_bands(region, {box});
}

bool replace_outline_by_box(POLY_REGN& region, const POLY_BASE_ILIST& text, const POLY_BASE_ILIST& other) {
  const I2BOX box = region.box;
  if (std::abs(box.area() - region.area) > box_gain_in_notches * boxize_notch_area) return false;

  const auto lies_in_notch = [&](const POLY_REGN& neighbour) {
    // A neighbour that overlaps the box but not the polygon sits in a notch, and squaring off
    // would swallow it. One that already cuts into the polygon is no obstacle.
    return &neighbour != &region && neighbour.box.overlaps(box) && region.intersect(neighbour) == 0;
  };
  const auto must_stay_clear = [&](const POLY_REGN& neighbour) {
    return must_keep_out_of(region, neighbour) && !lies_below(neighbour, region) && lies_in_notch(neighbour);
  };
  if (any_region(text, lies_in_notch) || any_region(other, must_stay_clear)) return false;
  region.setup(box);
  return true;
}

void lift_children_to_parent(POLY_BASE& node) {
  if (!node.parent) return;
  // Parents are changed while the children are still in the node's own list, since the next line
  // moves them to the end of the parent's.
  for (POLY_BASE& child : node.children) child.set_parent(node.parent);
  node.parent->children.last().insert_list(node.children);
}

void dissolve_region_into_parent(POLY_REGN& region) {
  lift_children_to_parent(region);
  // Without an enclosing region the rules have nowhere to go and stay with this one.
  if (POLY_REGN* around = enclosing_region(region)) around->lines.splice_back(region.lines);
}

void renumber_regions_in_reading_order(POLY_BASE_ILIST& regions) {
  // Sorts a copy, so the caller's list keeps its order and only the numbers change, counting from
  // 0. Equal old numbers are settled by position.
  POLY_BASE_ILIST sorted = regions;
  sorted.sort([](const POLY_BASE& a, const POLY_BASE& b) {
    const int by_number = compare_region_order(a, b);
    return by_number != 0 ? by_number : compare_region_position(a, b);
  });
  int next_number = 0;
  for (POLY_REGN& region : only<POLY_REGN>(sorted)) region.order = next_number++;
}

// Leaves out the node itself: two children, one of which has three of its own, make 5.
int count_subtree_nodes(const POLY_BASE& node) {
  int count = 0;
  for (const POLY_BASE& child : node.children) count += 1 + count_subtree_nodes(child);
  return count;
}

}  // namespace zelk
