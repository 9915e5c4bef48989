// Makes objects of the marked outlines.
#include "engine/colour/mrc/foreground/objects.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "host/image/image_ops.h"

namespace zelk {
namespace {

// Areas may carry a sign, so magnitudes are used: an outline of 100 with a hole of -30 gives 70.
// Ink inside a hole is not added back.
int net_area(const POLY_STEP& outline) {
  int area = std::abs(outline.area);
  for (const POLY_STEP& hole : only<POLY_STEP>(outline.children)) area -= std::abs(hole.area);
  return area;
}

void collect_outline_objects(POLY_BASE_LIST& nodes, const CImage& selector, std::vector<FgObject>& objects) {
  for (POLY_BASE& node : nodes) {
    POLY_STEP* outline = node.as<POLY_STEP>();
    // A marked outline ends the descent, so nothing nested in it becomes an object of its own.
    if (outline && node.get_flag().has_any({text_mark, kept_out_mark})) {
      const tagRECT box = to_rect(node.box);
      const int area = net_area(*outline);
      // The object counts as isolated when the ink in its box equals its own area, so 75 set
      // pixels against 70 mean that other ink reaches in.
      objects.push_back({outline, box, area, std::cmp_equal(ImageHistogram(selector, &box)[1], area)});
    } else {
      collect_outline_objects(node.children, selector, objects);
    }
  }
}

}  // namespace

// The objects point into `tree`, which must outlive them.
std::vector<FgObject> collect_fg_objects(POLY_BASE_LIST& tree, const CImage& selector) {
  std::vector<FgObject> objects;
  collect_outline_objects(tree, selector, objects);
  std::ranges::reverse(objects);
  return objects;
}

}  // namespace zelk
