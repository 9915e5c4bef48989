// The exported entries that work on an image alone. Each traces a tree of its own, and nothing stays behind.
#include "engine/colour/mrc/tree_rendering.h"
#include "engine/colour/mrc/tree_walkers.h"
#include "engine/face/zelk.h"
#include "engine/geometry/region/rule_line_walk.h"
#include "engine/geometry/region/trace_page.h"
#include "engine/layout/decomp/entry.h"
#include "engine/layout/decomp/line_removal_service.h"
#include "engine/layout/outlines/generated_characters.h"
#include "engine/postprocess/zones/zone_colours.h"
#include "engine/run/global_info.h"
#include "host/image/pixels.h"
#include "host/page/far_coordinates.h"
#include "host/services/engine_lock.h"
#include "host/services/settings.h"
#include "host/services/threads.h"

namespace zelk {
namespace {

// The image is checked before the area, because a null area stands for the bounds of the image.
// One bit and eight bits per pixel are the only depths that pass, and the longer side of the area
// decides about its size.
RECERR check_area(const CImage* image, const tagRECT* area) {
  if (!image || image->empty()) return RECERR::no_image;
  if (image->bits_per_pixel() != 1 && image->bits_per_pixel() != 8) return RECERR::wrong_image_depth;
  const tagRECT rect = area ? *area : image->bounds();
  if (!image->RectValidate(rect)) return RECERR::bad_parameter;
  return std::max(rect.width(), rect.height()) > max_image_side ? RECERR::image_too_large : RECERR::ok;
}

// Runs `service` unless image or area are unfit.
template <class Service>
RECERR serve(const CImage* image, const tagRECT* area, Service service) {
  const EngineLock lock = lock_engine();
  if (!lock) return kRecSetError(RECERR::busy);
  if (const RECERR result = check_area(image, area); result != RECERR::ok) return kRecSetError(result);
  // Cleared after the checks and before the work, so that only a cancellation during this call is
  // reported below.
  GlobalInfo::cancel = false;
  return catch_exceptions([&] {
    service(area ? *area : image->bounds());
    // A service returns nothing, so a cancellation shows only in the flag. By then the service may
    // already have written some of its results.
    return GlobalInfo::cancel ? GlobalInfo::cancelRC.load() : RECERR::ok;
  });
}

// The copy has its origin at the top left corner of the area. What is traced in it is therefore in
// coordinates of the area and must be shifted before it goes back to the caller.
PIXELS copy_of_area(const CImage& image, const tagRECT& area) {
  CImage copy;
  copy.GetImageArea(image, &area);
  PIXELS pixels;
  pixels.assign(std::move(copy));
  return pixels;
}

// Shifts the caller's lines from the image into the copy of the area. With a left edge of 100, a
// line that starts at x = 120 after drawn_in starts at 20 in the list.
RULE_LINE_LIST rule_lines_within(const tagRECT& area, std::span<const RLINE> lines) {
  RULE_LINE_LIST list;
  for (const RLINE& given : lines) {
    const RLINE line = drawn_in(given);
    list.emplace_back(line.horizontal() ? POLY_SHAPE::horizontal_line : POLY_SHAPE::vertical_line,
                      F4COORD(line.x1 - area.left, line.y1 - area.top),
                      F4COORD(line.x2 - area.left, line.y2 - area.top), static_cast<float>(line.width));
  }
  return list;
}

// A colour can be named only for an eight-bit image, and it is that of the first piece of the
// line. A line without pieces, or with an outline colour that is no palette index, gets
// no_line_colour.
Colour line_colour(const RULE_LINE& rule, const PIXELS& image) {
  const POLY_BASE* piece = rule.members.front();
  if (image.bits_per_pixel() != 8 || !piece || piece->color() >= no_outline_color) return no_line_colour;
  return color_from_index(image.get_palette(), piece->color());
}

// Shifts a line back from the area into the image, so 20 with a left edge of 100 becomes 120
// again. The direction follows the longer extent: from (10, 20) to (110, 22) is 100 across and 2
// down, so horizontal, and a tie counts as vertical. The start is expected to lie left of or above
// the end.
RLINE to_rline(const RULE_LINE& rule, const PIXELS& image, const tagRECT& area) {
  const I2COORD start = rule.start.rounded();
  const I2COORD end = rule.end.rounded();
  return {.x1 = start.x + area.left,
          .y1 = start.y + area.top,
          .x2 = end.x + area.left,
          .y2 = end.y + area.top,
          .width = static_cast<int>(rule.width),
          .style = LineStyle::single,
          .colour = line_colour(rule, image),
          .flags = end.x - start.x > end.y - start.y ? LineFlag::horizontal : LineFlag::vertical};
}

std::vector<RLINE> rule_lines_to_rlines(const POLY_BASE_LIST& tree, const PIXELS& image, const tagRECT& area) {
  std::vector<RLINE> lines;
  for_each_rule_line(tree, [&](const RULE_LINE& rule) { lines.push_back(to_rline(rule, image, area)); });
  return lines;
}

// The tree is that of a copy of the area.
void redraw_area(CImage& image, const tagRECT& area, const POLY_BASE_LIST& tree) {
  PIXELS drawing(area.width(), area.height(), 1);
  // The copy below replaces the whole area, so whatever is flagged or no longer in the tree
  // disappears from the image.
  render_unflagged_outline_contours(tree, drawing);
  image.nsW32_CopyRect(&area, *drawing.get_cimage(), nullptr);
}

// Works on a copy and a tree of it; the caller's image changes only in the last step, by a redraw
// from what the removal left in the tree.
std::vector<RLINE> remove_lines_in_area(CImage& image, const tagRECT& area, LineRemovalFlags mode, int min_length,
                                        std::span<const RLINE> known) {
  PIXELS copy = copy_of_area(image, area);
  POLY_BASE_LIST tree = make_block_tree(copy);
  RULE_LINE_LIST known_lines = rule_lines_within(area, known);
  // The minimum length goes through drawn_in like the known lines, so that both are in the same
  // measure. Without known lines the call gets null, not an empty list.
  run_line_removal(copy, tree, mode, drawn_in(min_length), known.empty() ? nullptr : &known_lines);

  std::vector<RLINE> lines = rule_lines_to_rlines(tree, copy, area);
  const bool detect_only = mode.has(LineRemovalFlag::detect_only) || sts_imgLineRemovalDetectOnly;
  // Eight-bit images get the list of lines but keep their pixels, because the redraw is in one bit
  // per pixel. An area without lines is not redrawn either.
  if (!lines.empty() && !detect_only && image.bits_per_pixel() == 1) redraw_area(image, area, tree);
  return lines;
}

// The callback is the only way out for the results. The region and line lists exist because the
// call fills them, and they go with the tree at the end.
void report_components(const CImage& image, const tagRECT& area, ComponentCallback callback, void* context) {
  PIXELS copy = copy_of_area(image, area);
  POLY_BASE_LIST tree = make_block_tree(copy);
  POLY_BASE_ILIST text_regions;
  POLY_BASE_ILIST other_regions;
  std::array<DLIST<CROSSING_LINE>, 4> crossing_lines;
  real_text_decomp_image({.image = copy,
                          .tree = tree,
                          .text_regions = text_regions,
                          .other_regions = other_regions,
                          .crossing_lines = crossing_lines,
                          .parse_flags = asian_parse,
                          .callback = callback,
                          .callback_context = context});
}

// An object goes with its holes; what lies inside those stays.
void mark_incomplete_objects(POLY_BASE& root, const I2BOX& inner) {
  for_each_in_tree(root, [&](POLY_BASE& node) {
    // An object stays only if its box lies wholly within the inner box, so one that touches the
    // outermost pixels of the area is marked.
    if (!node.is_step() || node.area <= 0 || inner.contains(node.box)) return;
    node.set_flag(kept_out_mark);
    // Only the direct children are marked. An object inside a hole is one level deeper and is
    // judged by its own box.
    for (POLY_BASE& hole : node.children) hole.set_flag(kept_out_mark);
  });
}

// The root outline must be in the tree before tracing completes it, and the marks must be set
// before the redraw, which leaves out what is flagged.
void erase_objects_at_border(CImage& image, const tagRECT& area) {
  PIXELS copy = copy_of_area(image, area);
  POLY_BASE_LIST tree;
  POLY_REGN& root = *make_master_outline(area.width(), area.height(), tree);
  complete_outline_tree(copy, tree);
  // The root box drawn in by one pixel on each side is the limit that complete objects must keep
  // to.
  mark_incomplete_objects(root, root.box.grown(-1, -1));
  redraw_area(image, area, tree);
}

}  // namespace

RECERR TarvoLineRemoval(CImage* image, const tagRECT* area, std::vector<RLINE>* found, unsigned mode, int min_length,
                        const RLINE* known, int known_count) {
  // Emptied before the checks, so that a failed call does not leave the lines of an earlier one.
  if (found) found->clear();
  // A null pointer or a count of 0 or less gives an empty list of known lines, not an error.
  const std::span<const RLINE> known_lines(known, known && known_count > 0 ? known_count : 0);
  return serve(image, area, [&](const tagRECT& rect) {
    std::vector<RLINE> lines =
        remove_lines_in_area(*image, rect, LineRemovalFlags::from_bits(mode), min_length, known_lines);
    if (found) *found = std::move(lines);
  });
}

RECERR TarvoSegmentation(CImage* image, const tagRECT* area, ComponentCallback callback, void* context) {
  return serve(image, area, [&](const tagRECT& rect) { report_components(*image, rect, callback, context); });
}

RECERR RemoveIncompleteObjects(CImage* image, const tagRECT* area, int /*hole_limit*/) {
  // Stricter than the common check, which also lets eight bits pass. A null image goes on to
  // serve, which reports it as no_image.
  if (image && image->bits_per_pixel() != 1) return kRecSetError(RECERR::wrong_image_depth);
  return serve(image, area, [&](const tagRECT& rect) { erase_objects_at_border(*image, rect); });
}

// The error code is dropped, so an unfit image or a busy engine also reads as false.
bool GeneratedChars(CImage* image) {
  bool generated = false;
  serve(image, nullptr, [&](const tagRECT&) { generated = page_has_generated_chars(*image); });
  return generated;
}

}  // namespace zelk
