// Sums the areas of text, rules and artwork below a region, and compares them.

#include "engine/layout/decomp/regions/box_retyping.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>

#include "engine/geometry/region/region.h"
#include "engine/layout/decomp/maps/painting.h"
#include "engine/layout/decomp/regions/line_retyping.h"
#include "engine/layout/records/region_lines.h"
#include "engine/layout/rules/shapes/rule_shapes.h"
#include "engine/model/clump/clump.h"
#include "host/base/arithmetic.h"

namespace zelk {
namespace {

// Up to this much text in a drawing may be its labels...
INT_THRESHOLD pparse_boxtext_threshold{"pparse_boxtext_threshold", 1000};
INT_THRESHOLD pparse_minclumps_threshold{"pparse_minclumps_threshold", 30};  // ...of up to so many clumps
// Never allows more, however much they look like labels.
INT_THRESHOLD pparse_retypeboxregn_old{"pparse_retypeboxregn_old", 0};

// At 0.04, a frame of 1000 by 500 pixels holds little text while its text covers fewer than 20000
// pixels.
DOUBLE_THRESHOLD pdf_small_text_share{"pparse_pdf_small_text_share", 0.04};  // of a frame's area
// A table has rules this many times as long as its sides.
INT_THRESHOLD pdf_table_rule_factor{"pparse_pdf_table_rule_factor", 10};

// The text that small print needs beyond the usual...
INT_THRESHOLD small_text_base{"pparse_container_height_base", 50};
INT_THRESHOLD small_text_offset{"pparse_container_height_offset", 500};  // ...is base / height - offset
INT_THRESHOLD picture_tally{"pparse_container_picture_tally", 350};  // letters that keep a frame from being a picture
// Letters that are kept as text whatever surrounds them.
INT_THRESHOLD kept_text_tally{"pparse_container_keep_tally", 800};
DOUBLE_THRESHOLD drawing_area_share{"pparse_container_area_share", 0.2};  // of ink
DOUBLE_THRESHOLD text_area_factor{"pparse_container_text_factor", 3.0};   // by which text must outweigh the drawing

// The most text that a graphic may swallow.
struct LabelLimits {
  int tally;
  int clumps;
};
// Stands in for both default limits at once in retype_box_region, and only when the text is narrow
// or lies beside artwork.
constexpr LabelLimits relaxed_limits{5000, 80};
constexpr int pdf_label_tally = 300;
constexpr int max_label_clumps = 30;
constexpr int narrow_text_width = 150;
constexpr double pdf_rule_weight = 0.4;
constexpr int pdf_table_graphics_divisor = 10;

struct NontextAreas {
  int picture = 0;
  int graphics = 0;
};

bool lies_in_cell(const POLY_BASE& node) {
  return region_of_type(node.parent, REGN_TYPE::CELL) || region_of_type(node.parent, REGN_TYPE::CTAB);
}

// The height sum is the mean child height times the tally, so that long texts weigh more in
// text_height. Four outlines with heights of 80 in all and a tally of 10 add 80 * 10 / 4 = 200. A
// region without children or with no positive tally adds no height, which also avoids dividing by
// zero, but its box and areas still count.
void add_text_region(const POLY_REGN& region, RegionContent& content) {
  int heights = 0;
  for (const POLY_BASE& child : region.children) {
    content.text_area += std::abs(child.area);
    heights += child.box.height();
  }
  // The specks on a copied form would outweigh all its text.
  content.tally += std::max(region.text_tally, 0);
  if (!region.children.empty() && region.text_tally > 0) {
    content.height_sum += static_cast<double>(heights) * region.text_tally / region.children.size();
  }
  content.text_box |= region.box;
}

// The picture and graphics areas are answered rather than added, as a graphics node above may count them differently.
NontextAreas measure_node(const POLY_BASE& node, RegionContent& content);

// `own_text_area` gathers only the text of direct TEXT children, read off as the growth of
// content.text_area around each call. Text further down reaches content.text_area but not this
// sum.
NontextAreas measure_children(const POLY_BASE& node, RegionContent& content, int& own_text_area) {
  const auto* region = node.as<POLY_REGN>();
  const bool skip_borders = !region || region->type == REGN_TYPE::BOXR;
  NontextAreas sum;
  for (const POLY_BASE& child : node.children) {
    // The border of a frame belongs to the frame. Counted as ruling or picture, it would make any
    // framed text look like artwork.
    if (skip_borders && child.is_step() && is_border_shape(child.shape_metric())) continue;
    const int text_before = content.text_area;
    const NontextAreas areas = measure_node(child, content);
    sum.picture += areas.picture;
    sum.graphics += areas.graphics;
    const auto* inner = child.as<POLY_REGN>();
    if (inner && inner->type == REGN_TYPE::TEXT) own_text_area += content.text_area - text_before;
  }
  return sum;
}

// Rule lengths are added for a region of any type, before the switch. TEXT, PICT and GRPH end the
// descent: text inside a graphic is therefore never tallied, and a graphic directly inside a cell
// adds no area at all.
NontextAreas measure_region(const POLY_REGN& region, RegionContent& content, int& own_text_area) {
  for (const RULE_LINE& line : region.lines) content.rule_length += static_cast<int>(line.length);
  switch (region.type) {
    case REGN_TYPE::TEXT:
      add_text_region(region, content);
      return {};
    case REGN_TYPE::PICT:
    case REGN_TYPE::GRPH:
      if (lies_in_cell(region)) return {};
      content.graphics_box |= region.box;
      if (region.type == REGN_TYPE::PICT) return {.picture = std::abs(region.area)};
      return {.graphics = std::abs(region.area)};
    default:
      return measure_children(region, content, own_text_area);
  }
}

// Text, rules and boxes go straight into `content`, while picture and graphics areas travel up as
// the answer, so that a flagged node can recount what its children reported. An outline that is
// neither region, polygon nor rule counts as picture.
NontextAreas measure_node(const POLY_BASE& node, RegionContent& content) {
  NontextAreas areas;
  int own_text_area = 0;
  if (const auto* region = node.as<POLY_REGN>()) {
    areas = measure_region(*region, content, own_text_area);
  } else if (node.is_polygon()) {
    areas = measure_children(node, content, own_text_area);
  } else if (is_rule_shape(node.shape_metric())) {
    content.shaped_area += std::abs(node.area);
  } else {
    areas.picture = std::abs(node.area);
  }
  if (!node.flag(POLY_FLAGS::graphics)) return areas;

  const int nontext = areas.picture + areas.graphics;
  if (node.flag(POLY_FLAGS::rule_piece)) return node.is_polygon() ? areas : NontextAreas{.graphics = nontext};
  content.graphics_box |= node.box;
  // A flagged node counts with its whole area unless its own text outweighs the artwork in it.
  // With 300 pixels of artwork and 500 of own text it answers 300; with 200 of text it answers its
  // full area instead. The picture share is folded into graphics either way.
  return {.graphics = own_text_area > nontext ? nontext : std::abs(node.full_area())};
}

// Works on the union of all text boxes, so a single text region far from the rest can spoil the
// match. For text 100 pixels high, the shared rows must number at least 76, as 3 * 100 / 4 = 75 is
// not enough.
bool text_looks_like_labels(const RegionContent& content) {
  const I2BOX& text = content.text_box;
  if (text.is_empty() || content.graphics_box.is_empty()) return false;
  return text.width() < narrow_text_width || text.v_overlap(content.graphics_box) > 3 * text.height() / 4;
}

// One short line under or over a framed picture. As a label of the picture it would be lost.
bool holds_caption(const POLY_REGN& frame, const I2BOX& artwork) {
  for (const POLY_REGN& text : only<POLY_REGN>(frame.children)) {
    const I2BOX& box = text.box;
    if (text.type == REGN_TYPE::TEXT && text.text_tally > 0 && box.width() >= 3 * box.height() &&
        box.h_overlap(artwork) > 0 && box.v_overlap(artwork) <= 0) {
      return true;
    }
  }
  return false;
}

// Looks at direct children only; a graphic nested deeper does not count.
bool holds_picture(const POLY_REGN& frame) {
  for (const POLY_REGN& child : only<POLY_REGN>(frame.children)) {
    if (child.type == REGN_TYPE::GRPH || child.type == REGN_TYPE::PICT) return true;
  }
  return false;
}

// Such as the fields of a flow chart.
bool holds_framed_text(const POLY_REGN& frame) {
  for (const POLY_REGN& child : only<POLY_REGN>(frame.children)) {
    if (child.type == REGN_TYPE::BOXR && region_content(child).tally > 0) return true;
  }
  return false;
}

// Both limits are inclusive for demotion: a text region exactly at them gives way. With limits of
// zero, a text region with any positive tally or a single clump stays as it is. Other types ignore
// the limits and resist only by their flags.
bool resists_demotion(const POLY_REGN& region, int max_tally, int max_clumps) {
  switch (region.type) {
    case REGN_TYPE::TEXT:
      return region.text_tally > max_tally || region.clumps.size() > max_clumps ||
             region.textcol_flag() == PARSE_CONTROL::forced || reads_as_label(region);
    case REGN_TYPE::NOIS:
      return region.region_flag(REGN_FLAGS::set_aside);
    case REGN_TYPE::TABL:
      return region.table_flag() == PARSE_CONTROL::forced;
    default:
      return false;
  }
}

// Resetting all three controls drops whatever was forced or switched off for the region, so that
// later steps decide about it afresh.
void make_plain_container(POLY_REGN& region) {
  region.type = REGN_TYPE::CGRR;
  region.set_parse_controls(PARSE_CONTROL::decide, PARSE_CONTROL::decide, PARSE_CONTROL::decide);
}

// Unlike demote_inner_regions this knows no limits and spares no text, but it leaves regions of
// other types as they are. It also descends into the regions it has just changed.
void demote_text_subregions(POLY_BASE_LIST& list) {
  for (POLY_BASE& node : list) {
    if (POLY_REGN* text = region_of_type(&node, REGN_TYPE::TEXT)) make_plain_container(*text);
    demote_text_subregions(node.children);
  }
}

// The borders of a frame that has become a graphic are part of that graphic.
void mark_box_rule_lines(POLY_REGN& block, const POLY_REGN& frame, CellMap& map) {
  // The borders are kept in the lines of the block, not of the frame, so they are found by
  // position. A border that reaches beyond the frame's box keeps its shape.
  for (RULE_LINE& line : block.lines) {
    if (!is_border_shape(line.shape) || !frame.box.contains(line.box)) continue;
    repaint_rule_line(line, line.is_horizontal() ? POLY_SHAPE::horizontal_rule : POLY_SHAPE::vertical_rule, map,
                      CellBit::picture, CellBit::graphics);
  }
}

bool has_little_text(const POLY_REGN& region, const RegionContent& content) {
  return content.text_area < static_cast<int>(dblmuldbl(region.box.area(), pdf_small_text_share));
}

// Ruling counts at 0.4 of its area: 10000 pixels of it balance 4000 of text. A tie is enough, so a
// frame with neither text nor artwork passes too, unless it is so tiny that its text allowance
// rounds to zero.
bool is_pdf_graphic_frame(const POLY_REGN& frame, const RegionContent& content) {
  return has_little_text(frame, content) &&
         pdf_rule_weight * content.shaped_area + content.picture_area + content.graphics_area >= content.text_area;
}

// Artwork must reach half the text area, and then either the ruling is too sparse for a table or
// the artwork covers over a tenth of it. A table of 600 by 400 pixels needs rules of 10000 pixels
// in all, ten times 600 + 400, not to count as sparse. The artwork is held in 64 bits because it
// is multiplied by ten.
bool is_pdf_graphic_table(const POLY_REGN& table, const RegionContent& content) {
  const std::int64_t nontext = content.picture_area + content.graphics_area;
  const bool few_rules = (table.box.width() + table.box.height()) * pdf_table_rule_factor > content.rule_length;
  return has_little_text(table, content) && nontext >= content.text_area / 2 &&
         (few_rules || pdf_table_graphics_divisor * nontext > table.box.area());
}

// Small print needs a higher tally to count as text of its own.
int small_text_extra(double text_height) {
  // Text 0.08 inches high needs 50 / 0.08 - 500 = 125 more; from 0.1 inches up nothing is added.
  if (text_height <= 0) return small_text_offset;
  return std::max(static_cast<int>(small_text_base / text_height - small_text_offset), 0);
}

}  // namespace

// The sum is weighted by tally, so dividing by the tally gives the mean height in pixels. A sum of
// 200 over a tally of 10 is 20 pixels, or about 0.067 inches at 300 pixels per inch.
double RegionContent::text_height(int y_resolution) const {
  if (tally <= 0 || height_sum <= 0) return 1.0f / y_resolution;
  return height_sum / (static_cast<double>(tally) * y_resolution);
}

// The one place where the areas answered by measure_node enter `content`. Nothing is reset, so
// several nodes can be summed into one record, and adding a node twice counts it twice.
void gather_region_content_stats(const POLY_BASE& node, RegionContent& content) {
  const NontextAreas areas = measure_node(node, content);
  content.picture_area += areas.picture;
  content.graphics_area += areas.graphics;
}

RegionContent region_content(const POLY_BASE& node) {
  RegionContent content;
  gather_region_content_stats(node, content);
  return content;
}

// Every early return leaves the type alone, except that a frame directly inside a cell or grid
// becomes a cell without being measured.
void retype_box_region(POLY_REGN& box, bool pdf, bool no_relax) {
  if (box.textcol_flag() == PARSE_CONTROL::off) return;
  if (lies_in_cell(box)) {
    box.type = REGN_TYPE::CELL;
    return;
  }
  const RegionContent content = region_content(box);
  LabelLimits limits{pdf ? pdf_label_tally : pparse_boxtext_threshold.value(), pparse_minclumps_threshold};
  if (!pdf && !no_relax && !pparse_retypeboxregn_old && text_looks_like_labels(content)) limits = relaxed_limits;

  // Ruling weighs a third here: 9000 pixels of rules, 1000 of graphics and 500 of picture make
  // 4500, which beats a text area of 4000. A tie leaves the frame as it is.
  const int nontext = content.shaped_area / 3 + content.graphics_area + content.picture_area;
  if (nontext <= content.text_area || content.tally >= limits.tally) return;
  if (!pdf && holds_framed_text(box)) return;
  if (holds_caption(box, content.graphics_box)) {
    if (holds_picture(box)) return;  // which stays a graphic of its own
    // Zero limits let the caption survive demote_inner_regions as text, along with all other text
    // that has a positive tally or a clump.
    limits = {0, 0};
  }
  // Here the ruling counts in full, unlike in the test above; a tie makes a picture.
  box.type = content.shaped_area + content.graphics_area > content.picture_area ? REGN_TYPE::GRPH : REGN_TYPE::PICT;
  demote_inner_regions(box.children, limits.tally, limits.clumps);
  box.set_region_flag(REGN_FLAGS::retyped);
}

// Only direct children are examined. Each is measured before its type or content changes, since
// demoted text would no longer count as text.
void retype_box_region_PDF(POLY_REGN& block, CellMap& map) {
  if (block.textcol_flag() == PARSE_CONTROL::off) return;
  for (POLY_REGN& child : only<POLY_REGN>(block.children)) {
    if (child.type != REGN_TYPE::BOXR && child.type != REGN_TYPE::TABL) continue;
    const RegionContent content = region_content(child);
    if (child.type == REGN_TYPE::BOXR && holds_picture(child) && holds_caption(child, content.graphics_box)) continue;
    if (child.type == REGN_TYPE::BOXR && is_pdf_graphic_frame(child, content)) {
      child.type = REGN_TYPE::CGRR;
      // No text region counted in the total can exceed the total plus one, so the tally spares
      // none of them. Only the clump limit, a forced text setting or reading as a label can.
      demote_inner_regions(child.children, content.tally + 1, max_label_clumps);
      mark_box_rule_lines(block, child, map);
      block.set_region_flag(REGN_FLAGS::retyped);
    } else if (child.type == REGN_TYPE::TABL && is_pdf_graphic_table(child, content)) {
      make_plain_container(child);
      demote_text_subregions(child.children);
      mark_polygon_edge_cells(child, map, CellBit::graphics);
      block.set_region_flag(REGN_FLAGS::retyped);
    }
  }
}

// NONB keeps the regions inside as they are; PICT and GRPH go on to demote them. At the default
// factor only a drawing can become GRPH: anything else that gets past the first test has much text
// covering more area than the artwork, and so ends as NONB.
void type_graphics_container(POLY_REGN& region, const RegionContent& content, int y_resolution, bool vertical) {
  const int extra = small_text_extra(content.text_height(y_resolution));
  const int drawn = content.graphics_area + content.shaped_area;
  const int nontext = drawn + content.picture_area;
  const bool is_drawing = drawn > 2 * content.picture_area && drawn > dblmuldbl(drawing_area_share, region.area);
  const bool much_text = content.tally > picture_tally + extra;

  if (!is_drawing && (nontext >= content.text_area || !much_text)) {
    region.type = REGN_TYPE::PICT;
  } else if (much_text && dblmuldbl(text_area_factor, content.text_area) > nontext) {
    region.type = REGN_TYPE::NONB;
    return;
  } else {
    region.type = REGN_TYPE::GRPH;
  }
  const int label_tally = kept_text_tally + extra;
  const bool only_labels = content.tally < label_tally && nontext > content.text_area && !vertical;
  // A zero tally limit keeps every text region that has a positive tally. Text is given up freely
  // only when the whole container stays below the label tally, the artwork outweighs it and the
  // writing is not vertical.
  demote_inner_regions(region.children, only_labels ? label_tally : 0, max_label_clumps);
}

// The limits apply to each text region by itself, not to their sum. The descent goes on below
// regions that resisted and through nodes that are no regions, so frames, tables and graphics at
// any depth are reached.
void demote_inner_regions(POLY_BASE_LIST& list, int max_tally, int max_clumps) {
  for (POLY_BASE& node : list) {
    auto* region = node.as<POLY_REGN>();
    if (region && !resists_demotion(*region, max_tally, max_clumps)) region->type = REGN_TYPE::CGRR;
    demote_inner_regions(node.children, max_tally, max_clumps);
  }
}

}  // namespace zelk
