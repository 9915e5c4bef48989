// Translates the caller's flags into the modes and limits of the line search.

#include "engine/layout/decomp/line_removal_service.h"

#include "engine/geometry/measure/render.h"
#include "engine/geometry/region/rule_line_walk.h"
#include "engine/geometry/region/trace_page.h"
#include "engine/layout/outlines/levels.h"
#include "engine/layout/rules/removal/line_search.h"
#include "host/base/threshold.h"
#include "host/image/pixels.h"
#include "host/services/settings.h"

namespace zelk {
namespace {

// When the caller wants every stroke that may be a line.
DOUBLE_THRESHOLD line_removal_forced_aspect_ratio{"line_removal_forced_aspect_ratio", 1.5};
INT_THRESHOLD line_removal_forced_min_length{"line_removal_forced_min_length", 2};  // in pixels

constexpr double long_line_aspect_ratio = 14.5;

// Contradictory flags are settled here. Both directions together leave both direction modes off,
// just as neither does; forced overrules long_only, and black_only overrules white_only.
// detect_only has no mode, since it concerns only what the caller does afterwards.
LineModes line_modes(LineRemovalFlags mode) {
  using enum LineRemovalFlag;
  LineModes modes{LineMode::ignore_regions};
  modes.set(LineMode::horizontal_only, mode.has(horizontal) && !mode.has(vertical));
  modes.set(LineMode::vertical_only, mode.has(vertical) && !mode.has(horizontal));
  modes.set(LineMode::forced, mode.has(forced));
  modes.set(LineMode::spare_characters, mode.has(long_only) && !mode.has(forced));
  modes.set(LineMode::black_only, mode.has(black_only));
  modes.set(LineMode::holes_only, mode.has(white_only) && !mode.has(black_only));
  return modes;
}

// Tests forced before long_only, so that the limits agree with the precedence in line_modes. The
// length is in whole pixels: at 300 dpi, long_only asks for 300 / 5 = 60. With neither flag, the
// defaults of THR_PARAM stand.
THR_PARAM line_limits(LineRemovalFlags mode, int dpi) {
  if (mode.has(LineRemovalFlag::forced)) return {line_removal_forced_aspect_ratio, line_removal_forced_min_length};
  if (mode.has(LineRemovalFlag::long_only)) return {long_line_aspect_ratio, dpi / 5};
  return {};
}

}  // namespace

void run_line_removal(PIXELS& image, POLY_BASE_LIST& tree, LineRemovalFlags mode, int min_length,
                      RULE_LINE_LIST* given_lines) {
  complete_outline_tree(image, tree);
  LineModes modes = line_modes(mode);
  modes.set(LineMode::on_given_lines, given_lines != nullptr);
  THR_PARAM limits = line_limits(mode, image.x_resolution());
  if (min_length != 0) limits.min_length = min_length;

  // The outlines must be complete before this loop, and the levels of a root are set up before its
  // children are searched. Each root is searched separately with the same modes and limits.
  for (POLY_BASE& root : tree) {
    setup_levels(root);
    find_line_outlines(image, root.children, nullptr, modes, given_lines, limits);
  }
}

POLY_BASE_LIST make_block_tree(const PIXELS& image) {
  POLY_BASE_LIST tree;
  POLY_REGN* page = make_master_outline(image.x_size(), image.y_size(), tree);
  page->set_parse_controls(PARSE_CONTROL::off, PARSE_CONTROL::off, PARSE_CONTROL::off);
  // The block has the same box as the page, so no part of the image lies outside it. The tree owns
  // both regions.
  POLY_REGN* block = page->add_child(std::make_unique<POLY_REGN>(page->box));
  block->set_parse_controls(PARSE_CONTROL::forced, PARSE_CONTROL::off, PARSE_CONTROL::off);
  return tree;
}

bool remove_lines_worker(CImage& image) {
  const tagRECT area = image.bounds();
  CImage copy;
  copy.GetImageArea(image, &area);
  PIXELS pixels;
  pixels.assign(std::move(copy));
  POLY_BASE_LIST tree = make_block_tree(pixels);
  // Empty flags and a length of 0 mean both directions, both colours and the default limits. The
  // search works on a copy, so the caller's image is still untouched here.
  run_line_removal(pixels, tree, {}, 0, nullptr);

  bool found = false;
  for_each_rule_line(tree, [&](const RULE_LINE&) { found = true; });
  // With the detect-only setting the answer is still true when lines were found, but the image
  // keeps them. Otherwise the area is redrawn from its outlines: contours chosen by their
  // rule_piece flag go into a new bitmap, are filled, and replace the caller's pixels.
  if (!found || sts_imgLineRemovalDetectOnly) return found;
  PIXELS rest(area.width(), area.height(), 1);
  put_marked_contours(tree, POLY_FLAGS::rule_piece, false, rest);
  fill_contour_image(rest);
  image.nsW32_CopyRect(&area, *rest.get_cimage(), nullptr);
  return true;
}

}  // namespace zelk
