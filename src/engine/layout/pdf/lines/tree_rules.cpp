// The ruling lines of the tree, measured against the bilevel image, the text zones and the graphics.
#include "engine/layout/pdf/lines/tree_rules.h"

#include <algorithm>

#include "engine/geometry/region/region_tree.h"
#include "engine/geometry/region/rule_line_walk.h"
#include "engine/layout/decomp/line_removal_service.h"
#include "engine/layout/pdf/tree/tree_editing.h"
#include "host/image/image_ops.h"

namespace zelk {
namespace {

// Ruling lines are added to the tree, marked as underlines or removed from it, depending on what
// surrounds them. A flat outline from the bilevel image becomes a line of the innermost region
// that covers it, unless the tree already has a rule there. The text zones decide which lines are
// underlines, and the enclosing graphics which are strokes of a drawing. In the other direction,
// the tree's lines are painted into a copy of a text area, so that line removal can work on them
// before the result is merged into the image.
POLY_BASE* innermost_node_covering(POLY_BASE_LIST& nodes, const I2BOX& box) {
  for (POLY_BASE& node : nodes) {
    // Containing the box is not enough, since a node may have a hole or a notch there. Its shape
    // must cover the full area of the box.
    if (!node.box.contains(box) || std::abs(node.intersect(box)) != box.area()) continue;
    POLY_BASE* inner = innermost_node_covering(node.children, box);
    return inner ? inner : &node;
  }
  return nullptr;
}

// The bilevel image shows the page's dark rules too. Taken twice, each would pass for a double line.
bool has_rule_line_at(const POLY_BASE_LIST& tree, const I2BOX& box) {
  int covered = 0;
  for_each_rule_line(tree, [&](const RULE_LINE& line) {
    // Overlaps are added up, because a rule may be traced in pieces. For a box 100 wide, two
    // pieces that cover 30 columns each give 60, which is more than half.
    if (!runs_upright(line) && line.box.touches(box)) covered += line.box.h_overlap(box);
  });
  return 2 * covered > box.width();
}

bool crosses_text_area(const RULE_LINE& line, const tagRECT& area) {
  constexpr int min_reach = 30;
  constexpr float max_sag = 4;
  // Narrowed at both sides, so that a rule has to reach 30 pixels into the area and does not count
  // for touching its margin.
  const tagRECT inner = area.grown(-min_reach, 0);
  return line.start.y <= static_cast<float>(inner.bottom) && line.end.y >= static_cast<float>(inner.top) &&
         line.start.x <= static_cast<float>(inner.right) && line.end.x >= static_cast<float>(inner.left) &&
         line.box.height() <= line.box.width() && static_cast<float>(line.box.height()) <= line.width + max_sag &&
         4 * line.width <= static_cast<float>(area.height());
}

int paint_rule_lines_in_area(CImage& copy, const tagRECT& area, const POLY_BASE_LIST& tree) {
  int painted = 0;
  for_each_rule_line(tree, [&](const RULE_LINE& line) {
    if (!crosses_text_area(line, area)) return;
    // The copy holds the area alone, so the stroke is moved to coordinates that start at the
    // area's corner.
    const tagRECT stroke = to_rect(line.box).moved(-area.left, -area.top);
    copy.nsW32_SetRect(&stroke);
    ++painted;
  });
  return painted;
}

bool rule_line_spans_text_zone(const CPage& page, const RULE_LINE& line) {
  const int y = static_cast<int>((line.start.y + line.end.y) / 2);
  const tagRECT span{static_cast<int>(line.start.x), y, static_cast<int>(line.end.x), y};
  const int min_overlap = static_cast<int>(0.8 * (line.end.x - line.start.x));
  // A rule 200 long may stick out by less than 20 at either end and must share more than 160 with
  // a single rectangle of the zone. Below a length of 10 the overhang becomes 0, and the rectangle
  // must then reach beyond both ends.
  const int overhang = static_cast<int>(0.1 * (line.end.x - line.start.x));
  const auto holds_line = [&](const tagRECT& rect) {
    return rect.touches(span) && rect.left - span.left < overhang && span.right - rect.right < overhang &&
           rect.h_overlap(span) > min_overlap;
  };
  return std::ranges::any_of(page.ocr_zones(), [&](const CZone& zone) {
    return zone.type == ZONETYPE::text && std::ranges::any_of(zone.rects(), holds_line);
  });
}

bool is_stroke_of_graphic(const RULE_LINE& line) {
  // The first member stands for the whole line. Where it is null, the line is kept.
  const POLY_BASE* outline = line.members.front();
  const POLY_REGN* graphic = outline ? enclosing_region(*outline) : nullptr;
  if (!graphic || !is_graphic_region(*graphic)) return false;
  for (const POLY_REGN& text : only<POLY_REGN>(graphic->children)) {
    if (text.type == REGN_TYPE::TEXT && std::abs(text.intersect(outline->box)) > 0.9 * outline->box.area())
      return false;
  }
  const POLY_REGN* text = graphic->typed_ancestor(REGN_TYPE::TEXT);
  // A graphic within text keeps its lines, unless that text region is a direct child of a table.
  return !text || has_region_type(text->parent, REGN_TYPE::TABL);
}

}  // namespace

bool flat_outline_to_rule_line(POLY_BASE_LIST& tree, std::unique_ptr<POLY_BASE> outline) {
  const I2BOX box = outline->box;
  POLY_BASE* cover = has_rule_line_at(tree, box) ? nullptr : innermost_node_covering(tree, box);
  // The covering node may itself be an outline, in which case the region around it takes the line.
  POLY_REGN* region = !cover ? nullptr : cover->is_region() ? cover->as<POLY_REGN>() : enclosing_region(*cover);
  if (!region) return false;

  const float y = static_cast<float>(box.top + box.bottom) / 2;
  RULE_LINE& line = *region->lines.emplace_back(POLY_SHAPE::horizontal_line, F4COORD(box.left, y),
                                                F4COORD(box.right, y), static_cast<float>(box.height()));
  line.box = box;
  // The line refers to the outline without owning it. The region owns both, so the pointer has to
  // be noted before the outline is handed over.
  line.members.push_back(outline.get());
  outline->set_flag(POLY_FLAGS::rule_piece);
  region->add_child(std::move(outline));
  return true;
}

void apply_line_removal_in_area(CImage& image, const tagRECT& area, const POLY_BASE_LIST& tree) {
  // The area must leave at least one row of the image free above and below it.
  if (area.top < 1 || area.bottom >= image.height() || !image.RectValidate(area)) return;
  CImage mended;
  mended.GetImageArea(image, &area);
  if (paint_rule_lines_in_area(mended, area, tree) == 0 || !remove_lines_worker(mended)) return;

  CImage original;
  original.GetImageArea(image, &area);
  // The original is laid over the result, so the area can gain ink but not lose any. If no rule
  // was painted or the removal reports failure, the image has not been touched.
  OrImgs(mended, original);
  image.nsW32_CopyRect(&area, mended, nullptr);
}

void mark_text_span_rule_lines(const CPage& page, POLY_BASE_LIST& tree) {
  for_each_region(tree, [&](POLY_REGN& region) {
    for (RULE_LINE& line : region.lines) {
      // Upright lines are left out because the test measures length along x, where they have
      // hardly any.
      if (!runs_upright(line) && rule_line_spans_text_zone(page, line)) line.shape = POLY_SHAPE::underline;
    }
  });
}

void drop_graphic_rule_lines(POLY_BASE_LIST& tree) {
  // The descent goes from region to region, so regions that hang below an outline are not reached.
  for (POLY_REGN& region : only<POLY_REGN>(tree)) {
    region.lines.erase_if(is_stroke_of_graphic);
    drop_graphic_rule_lines(region.children);
  }
}

}  // namespace zelk
