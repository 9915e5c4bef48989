// Tagged tables: the area that each gets before recognition, and its zone afterwards.
#include <algorithm>
#include <optional>

#include "engine/layout/pdf/tagged/tag_layout.h"
#include "host/page/page.h"

namespace zelk::tagged {
namespace {

// A side that is stretched further than this stops a little short of what it meets.
constexpr int short_stretch = 50;

// A one-pixel wall between two tables side by side, so that the first does not take all the space between them.
tagRECT wall_between(tagRECT left, tagRECT right, const Vorn_Shape& free) {
  if (right.left < left.left) std::swap(left, right);
  // With less than the clearance between them, or with sides that cross, there is no room for a
  // wall. The empty rectangle means no wall.
  if (right.left - left.right < clearance) return {};
  // Bounds what is not free in the gap, looking only at the rows of the given table.
  const auto blocked_beside = [&](const tagRECT& table) {
    return without(Vorn_Shape(tagRECT{left.right, table.top, right.left, table.bottom}), free).GetBoundRectangle();
  };
  const tagRECT beside_left = blocked_beside(left);
  const tagRECT beside_right = blocked_beside(right);
  // These are the furthest x that the left table could grow to and the furthest back that the
  // right one could. With nothing in the way, each reaches the other table.
  const int left_reach = beside_left.is_empty() ? right.left : beside_left.left;
  const int right_reach = beside_right.is_empty() ? left.right : beside_right.right;
  // If either table is blocked at once, or the two reaches do not cross, obstacles already keep
  // them apart.
  if (left_reach == left.right || right_reach == right.left || right_reach >= left_reach) return {};
  // For a gap from 100 to 200 with nothing in it, the wall stands at 150. If something beside the
  // left table starts at 130, the wall moves to 130.
  const int x = std::clamp((left.right + right.left) / 2, right_reach, left_reach);
  return {x, std::min(left.top, right.top), x + 1, std::max(left.bottom, right.bottom)};
}

Vorn_Shape room_of(const TagLayout& layout, const TableRecord& table) {
  if (table.live_group()) return table.group->shape;
  // The page's own shape is empty, so the page cannot be treated like other containers and is
  // worked out from page_box below. The table must have a container by now unless it is in a live
  // group.
  if (table.container != &layout.page_ref) return without(table.container->shape, layout.group_area);
  return without(without(Vorn_Shape(layout.page_box), layout.group_area), layout.container_area);
}

Vorn_Shape free_space(TagLayout& layout, std::size_t index) {
  const TableRecord& table = layout.tables[index];
  Vorn_Shape free = without(room_of(layout, table), layout.plain_area);
  for (const FigureRecord& figure : live(layout.figures)) free.Remove(figure.box);
  for (const ParaBox& box : live(layout.boxes)) free.Remove(box.shape);
  for_each_live(layout.tables, [&](const TableRecord& other, std::size_t other_index) {
    if (other_index == index || other.container != table.container) return;
    free.Remove(other.box);
    // Only the earlier of two tables in the list is held back by a wall. For the later one, the
    // other's box as it now stands is the limit.
    if (other_index < index || other.live_group() != table.live_group()) return;
    if (table.box.v_overlap(other.box) > 0) {
      free.Remove(wall_between(table.box, other.box, free));
    } else if (table.box.h_overlap(other.box) > 0) {
      // Tables one above the other are turned on their side, so that the same search finds a level
      // wall, which is then turned back.
      free.Remove(wall_between(table.box.transposed(), other.box.transposed(), transposed(free)).transposed());
    }
  });
  return free;
}

// The rectangle that the free space offers beside the table.
std::optional<tagRECT> reach_beside(const tagRECT& table, const Vorn_Shape& free) {
  std::optional<tagRECT> reach;
  for (const tagRECT& rect : free.GetRectArray()) {
    if (!rect.overlaps(table)) continue;
    if (!reach) reach = rect;
    // The sides shrink to what all the bands beside the table share: 10 to 200 and 30 to 180 give
    // 30 to 180. The top comes from the first band and the bottom from the last, so the bands must
    // come from top to bottom. Bands with no common part leave an empty rectangle, which
    // stretch_table turns down.
    reach = {std::max(reach->left, rect.left), reach->top, std::min(reach->right, rect.right), rect.bottom};
  }
  return reach;
}

// Takes in a band above or below, unless it narrows a side to less margin than the table has on this end already.
bool narrow_to_band(tagRECT& reach, const tagRECT& band, const tagRECT& table, int margin) {
  const bool covers_left = band.left <= reach.left && reach.left < band.right;
  const bool covers_right = band.left < reach.right && reach.right <= band.right;
  // With a margin of 10 below the table, a band that would leave 3 on the left is refused. With a
  // margin of 2 it is taken. Both sides are tested before either is changed, so a refusal leaves
  // the reach as it was.
  if (!covers_left && table.left - band.left <= margin) return false;
  if (!covers_right && band.right - table.right <= margin) return false;
  if (!covers_left) reach.left = band.left;
  if (!covers_right) reach.right = band.right;
  return true;
}

tagRECT grown_up_and_down(tagRECT reach, const tagRECT& table, const Vorn_Shape& free) {
  for (const tagRECT& band : free.GetRectArray()) {
    // A band must start exactly where the reach ends, so one refused band also shuts off those
    // beyond it, unless another starts at the same height. The second loop runs backwards to climb
    // in the same way.
    if (band.top == reach.bottom && narrow_to_band(reach, band, table, reach.bottom - table.bottom)) {
      reach.bottom = band.bottom;
    }
  }
  for (const tagRECT& band : free.GetRectArray() | std::views::reverse) {
    if (band.bottom == reach.top && narrow_to_band(reach, band, table, table.top - reach.top)) reach.top = band.top;
  }
  return reach;
}

int index_behind_cells(const CPage& page, const TableRecord& table) {
  const auto zones = page.ocr_zones() | std::views::reverse;
  const auto last_cell = std::ranges::find_if(
      zones, [&](const CZone& zone) { return zone.flags.has(ZoneFlag::tagged_cell) && zone.order == table.order; });
  // The distance from the reversed end is the index just after the cell. With five zones and the
  // last cell at index 2, it is 5 - 2 = 3. Without any cell it is 0, and the table goes to the
  // front.
  return static_cast<int>(zones.end() - last_cell);
}

}  // namespace

void stretch_table(TagLayout& layout, std::size_t index) {
  TableRecord& table = layout.tables[index];
  const tagRECT box = table.box;
  const Vorn_Shape free = free_space(layout, index);
  const std::optional<tagRECT> beside = reach_beside(box, free);
  if (!beside || beside->is_empty()) return;
  const tagRECT reach = grown_up_and_down(*beside, box, free);
  // A side with 60 to gain moves 55, and one with 30 moves the whole way, since so small a gain is
  // not cut further.
  const auto inset = [](int stretch) { return stretch > short_stretch ? clearance : 0; };
  table.set_box({reach.left + inset(box.left - reach.left), reach.top + inset(box.top - reach.top),
                 reach.right - inset(reach.right - box.right), reach.bottom - inset(reach.bottom - box.bottom)});
}

void insert_table_zones(TagLayout& layout) {
  CPage& page = *layout.page;
  for (const TableRecord& table : live(layout.tables)) {
    if (!table.container) continue;
    CZone zone(ZONETYPE::table, table.box);
    zone.flags.set(ZoneFlag::tagged);
    zone.section = table.section;
    zone.order = table.order;
    zone.user_zone = table.container->user_zone;
    // Found afresh for each table, because the tables inserted before it have shifted the zones.
    const int index = index_behind_cells(page, table);
    page.InsertOCRZone(index, std::move(zone));
    // Letters at this index or above move up by one, so that they still name the same zone after
    // the insertion.
    for (LETTER& letter : page.GetText()) letter.zone += letter.zone >= index;
  }
}

}  // namespace zelk::tagged
