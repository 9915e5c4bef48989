#include "engine/layout/regions/boxing/shaping/polygons.h"

#include <algorithm>

#include "engine/geometry/region/polygon_scan.h"
#include "engine/layout/records/region_record.h"
#include "engine/layout/records/region_relations.h"
#include "engine/layout/regions/boxing/clump_removal.h"
#include "engine/layout/regions/boxing/shaping/nontext_lines.h"
#include "engine/layout/regions/boxing/shaping/notches.h"
#include "engine/layout/regions/boxing/shaping/outline_consolidation.h"
#include "engine/layout/regions/line_outline.h"
#include "engine/layout/regions/rebox.h"
#include "engine/layout/regions/split_join.h"

namespace zelk {
namespace {

constexpr int min_graphic_area = 150;
constexpr int rectangle_edges = 4;

bool is_rectangular(const POLY_REGN& region) { return region.region_flag(REGN_FLAGS::rectangular); }
bool needs_text_polygon(const POLY_REGN& region) { return !is_rectangular(region) && !is_forced_text(region); }

// The parts that are split off go before the region, and the walk onto the topmost, which alone has its polygon.
void outline_text_at(POLY_BASE_IIT& walk, const TidyPage& page) {
  for (POLY_BASE& part : make_region_outline(page.skew, page.colour_parse, region_at(walk))) walk.insert(&part);
}

// Text close above a table reaches into it with its tails, and stays whole: "Spouse" would else lose its "p".
void clear_line_off_table(BK_LINE& line, const I2BOX& table) {
  const auto lies_in_table = [&](const CLUMP& clump) { return table.contains(clump.box.centre()); };
  delete_line_clumps(line, line.clumps, lies_in_table);
  delete_line_clumps(line, line.aside_flat, lies_in_table);
}

void limit_line_at_table(TEXT_LINE& line, const I2BOX& table) {
  const auto between_edges = [&](int x) { return line.left_edge < x && x < line.right_edge; };
  if (line.box.centre_y() < table.top || line.box.centre_y() > table.bottom) return;
  if (between_edges(table.left)) {
    line.right_edge = line.right_limit = table.left;
  } else if (between_edges(table.right)) {
    line.left_edge = line.left_limit = table.right;
  }
}

// False when nothing usable is left of the text.
bool trim_text_region_at_table(const I2BOX& table, POLY_REGN& text, const TidyPage& page) {
  if (text.type != REGN_TYPE::TEXT || is_forced_text(text)) return true;
  for (BK_LINE& line : bk_lines(text.textlines)) clear_line_off_table(line, table);

  if (!text.textlines.extract_if(has_no_clumps).empty()) ensure_bk_regn(text).compute_line_spacing(text);
  if (!rebox_text_region(page.text, text)) return false;

  for (const POLY_REGN& other : only<POLY_REGN>(page.other)) {
    if (other.type != REGN_TYPE::TABL || !other.box.overlaps(text.box)) continue;
    for (TEXT_LINE& line : text.textlines) limit_line_at_table(line, other.box);
  }
  return true;
}

// Text that becomes noise is listed after the table, and the walk moves onto it.
void clear_text_off_table(POLY_BASE_IIT& table_walk, const TidyPage& page) {
  const I2BOX table = table_walk->box;
  for (POLY_BASE_IIT it = page.text.begin(); it;) {
    POLY_REGN& text = region_at(it);
    if (!text.box.overlaps(table) || table.contains(text.box)) {
      ++it;
    } else if (trim_text_region_at_table(table, text, page)) {
      outline_text_at(it, page);
      ++it;
    } else {
      text.type = REGN_TYPE::NOIS;
      table_walk.append(it.remove());
    }
  }
}

// False when it is too small, or has become the container of its pieces; these go to the end of the list.
bool shape_colour_graphic(POLY_REGN& graphic, const TidyPage& page) {
  if (graphic.area < min_graphic_area) {
    graphic.type = REGN_TYPE::NOIS;
    return false;
  }
  POLY_BASE_LIST pieces = split_graphics_region(graphic);
  if (pieces.empty()) {
    simplify_rect_polygon(graphic);
    consolidate_region_outline(graphic, page);
    rebuild_lines_from_outline(graphic);
    return true;
  }
  for (POLY_REGN& piece : only<POLY_REGN>(pieces)) {
    piece.type = graphic.type;
    piece.set_parent(graphic.parent);
    page.other.push_back(&piece);
  }
  (graphic.parent ? graphic.parent->children : page.tree).splice_back(pieces);
  graphic.type = REGN_TYPE::CONT;
  return false;
}

// False when the region at the walk is to leave the list.
bool prepare_nontext_region(POLY_BASE_IIT& walk, const TidyPage& page) {
  POLY_REGN& region = region_at(walk);
  if (region.type == REGN_TYPE::CTAB) return false;
  if (region.type == REGN_TYPE::TABL) {
    clear_text_off_table(walk, page);
    return true;
  }
  if (is_forced_graphic(region)) return true;
  if (page.colour_parse) return !is_graphic(region) || shape_colour_graphic(region, page);
  if (!is_rectangular(region) && !region.textlines.empty()) {
    split_region_by_line_width(region, walk, page.dpi);
    trim_lines_at_text_siblings(region, walk);
  }
  return true;
}

bool outline_nontext_region(POLY_BASE_IIT& walk) {
  POLY_REGN& region = region_at(walk);
  if (is_rectangular(region) || region.type == REGN_TYPE::TABL || is_forced_graphic(region)) {
    return true;
  }
  if (region.textlines.empty()) return false;
  notch_region_at_siblings(region, walk);
  return true;
}

template <class Step>
void keep_where(POLY_BASE_ILIST& regions, Step step) {
  for (POLY_BASE_IIT walk = regions.begin(); walk;) {
    if (step(walk)) {
      ++walk;
    } else {
      walk.erase();
    }
  }
}

// The lines above the first step in the polygon's sides, as a new region; null when there is no such step.
POLY_REGN* split_at_first_step(POLY_REGN& region, double skew) {
  if (region.count == rectangle_edges) return nullptr;
  for (const PolygonEdge edge : region.edges()) {
    const int y = edge.from.y;
    if (edge.vector.x == 0 || y == region.box.top || y == region.box.bottom) continue;
    const auto line =
        std::ranges::find_if(region.textlines, [&](const TEXT_LINE& candidate) { return candidate.box.bottom > y; });
    if (line && !line.at_first()) return split_region_at_line(*line[-1], region, line.get(), skew);
  }
  return nullptr;
}

// Answers the region and all that were split from it, from top to bottom.
POLY_BASE_ILIST split_region_at_outline_steps(POLY_REGN& region, const TidyPage& page) {
  POLY_BASE_ILIST parts;
  parts.push_back(&region);
  for (POLY_REGN& part : only<POLY_REGN>(parts)) {
    while (POLY_REGN* upper = split_at_first_step(part, page.skew)) {
      parts.push_back(upper);
      parts.splice_back(make_region_outline(page.skew, page.colour_parse, part));
      parts.splice_back(make_region_outline(page.skew, page.colour_parse, *upper));
    }
  }
  parts.sort(compare_region_top);
  return parts;
}

void split_text_at_outline_steps(const TidyPage& page) {
  keep_where(page.text, [&](POLY_BASE_IIT& walk) {
    if (is_forced_text(region_at(walk))) return true;
    POLY_BASE_ILIST parts = split_region_at_outline_steps(region_at(walk), page);
    walk.insert_list(parts);
    return false;
  });
}

}  // namespace

void boxize_regions_polygons(const TidyPage& page) {
  for (POLY_REGN& region : only<POLY_REGN>(page.other)) {
    region.textlines.erase_if([](const TEXT_LINE& band) { return band.box.width() < 0; });
  }
  keep_where(page.other, [&](POLY_BASE_IIT& walk) { return prepare_nontext_region(walk, page); });
  if (!page.colour_parse) keep_where(page.other, outline_nontext_region);

  for (POLY_BASE_IIT walk = page.text.begin(); walk; ++walk) {
    if (needs_text_polygon(region_at(walk))) outline_text_at(walk, page);
  }
  if (page.vertical) split_text_at_outline_steps(page);
  if (!page.colour_parse) return;
  for (POLY_REGN& region : only<POLY_REGN>(page.text)) {
    if (needs_text_polygon(region)) consolidate_region_outline(region, page);
  }
}

}  // namespace zelk
