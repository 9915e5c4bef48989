// The layout of a palette page. Its tree holds the patches of colour, without the lettering: the host says where the
// text is, and the glyphs come from the bilevel image.
//
// Box-shaped patches become regions first. Then the host's text and table zones go into the tree, and all ink that is
// left becomes graphics. The remaining steps decide what the boxes are, and join and weed the graphics.
#include "engine/layout/pdf/pdf_parse.h"

#include <unordered_set>

#include "engine/layout/outlines/levels.h"
#include "engine/layout/pdf/pdf_debug.h"
#include "engine/layout/pdf/tree/graphics_cleanup.h"
#include "engine/layout/pdf/tree/graphics_joining.h"
#include "engine/layout/pdf/tree/image_boxes.h"
#include "engine/layout/pdf/tree/polygon_zones.h"
#include "engine/layout/pdf/tree/region_retyping.h"
#include "engine/layout/pdf/zones/text_graphics_zones.h"
#include "engine/model/word/word_debug.h"

namespace zelk {
namespace {

void step_break(const char* ended, const char* starts) { show_brk(2, ended, starts, DLG_TYPE{1}); }

void find_boxes(POLY_BASE_LIST& tree, const PIXELS& image, const CPage& page, int background_colour) {
  make_page_image_boxes(tree, image);
  dissolve_frame_outlines(tree, image);
  apply_polygon_user_zones(tree, page, background_colour);

  step_break("", "remove_nested");
  remove_nested_outlines(tree, image.bits_per_pixel());
  for (POLY_BASE& root : tree) setup_levels(root);
}

void retype_containers(POLY_BASE_LIST& tree, CPage& page) {
  const bool graphics_expected = page.GetPageDescriptor().graphics != PageDescriptor::Expect::none;
  step_break("make t & g", "retype_cells");
  retype_cells(tree, page.GetPageDescriptor());
  step_break("retype_cells", "retype_reg");
  if (graphics_expected) retype_box_regions_by_content(page, tree);
  step_break("retype_reg1", "retype_reg2");
  if (graphics_expected) group_small_boxes_into_graphics(page, tree);
  step_break("retype_reg2", "retype_reg3");
  purge_ocr_zones(page);
  restore_user_ocr_zones(page);
}

void tidy_graphics(POLY_BASE_LIST& tree) {
  step_break("retype...", "join_graphics");
  join_graphic_regions(tree);
  join_graphics_with_rule_lines(tree);
  frame_boxes_from_rule_lines(tree);
  step_break("join_graphics", "overlapping_graphics");
  merge_overlapping_graphics(tree);
  flatten_nested_graphics(tree);
  step_break("overlapping_graphics", "text_in_poly");
  lift_regions_out_of_outlines(tree);
  dash_strips_to_rule_lines(tree);
  step_break("text_in_poly", "graphics_in_text");
  remove_tiny_graphics(tree);
}

// A zone that stays may have lost its region, as a table does that lies in a user's text zone.
void unlink_zones_without_region(const POLY_BASE_LIST& tree, CPage& page) {
  std::unordered_set<const POLY_BASE*> regions;
  for (const POLY_BASE& root : tree) {
    for_each_in_tree(root, [&](const POLY_BASE& node) {
      if (node.is_region()) regions.insert(&node);
    });
  }
  for (CZone& zone : page.ocr_zones()) {
    if (!regions.contains(zone.region)) zone.region = nullptr;
  }
}

}  // namespace

void pdf_parse(POLY_BASE_LIST& tree, PIXELS& image, CLASSAPI* classifier, int background_colour) {
  show_palette_page(image);
  CPage* page = image.get_cpage();
  if (!page) return;

  find_boxes(tree, image, *page, background_colour);
  step_break("remove_nested", "make t & g");
  make_text_and_graphics_zones(tree, classifier, image);
  retype_containers(tree, *page);
  tidy_graphics(tree);
  unlink_zones_without_region(tree, *page);
  step_break("graphics_in_text", "end pdf_parse");
}

}  // namespace zelk
