// Weighs the ink of drawn outlines against that of the text inside them, from the innermost outwards.

#include "engine/layout/outlines/graphics_marking.h"

#include <algorithm>
#include <cstdlib>
#include <vector>

#include "engine/layout/outlines/metrics.h"
#include "engine/layout/outlines/tunables.h"
#include "host/base/arithmetic.h"

namespace zelk {
namespace {

INT_THRESHOLD pparse_graphics_min_lininess{"pparse_graphics_min_lininess", 8};  // a plainer outline is no drawing
// Steps; with less for each hole it is a screen or a grid.
DOUBLE_THRESHOLD pparse_graphics_perimeter_per_hole{"pparse_graphics_perimeter_per_hole", 8.0};
// In pixels, for the longest outlines.
DOUBLE_THRESHOLD pparse_graphics_max_line_width{"pparse_graphics_max_line_width", 20.0};
// Letters with holes are the surest sign of text in a frame.
INT_THRESHOLD pparse_single_level_weight{"pparse_single_level_weight", 3};

// A smaller black box is no security pattern of an envelope.
INT_THRESHOLD pparse_envelopenoise_size_inch_min_x{"pparse_envelopenoise_size_inch_min_x", 2};
INT_THRESHOLD pparse_envelopenoise_size_inch_min_y{"pparse_envelopenoise_size_inch_min_y", 1};  // likewise
// Such holes are the main meshes of the pattern...
INT_THRESHOLD pparse_envelopenoise_child_area_large{"pparse_envelopenoise_child_area_large", 500};
// And these the small ones; the rest are pinholes.
INT_THRESHOLD pparse_envelopenoise_child_area_min{"pparse_envelopenoise_child_area_min", 30};
// The most area for each hole, for each medium or large hole, and for each large hole.
INT_THRESHOLD pparse_envelopenoise_area_div1{"pparse_envelopenoise_area_div1", 500};
INT_THRESHOLD pparse_envelopenoise_area_div2{"pparse_envelopenoise_area_div2", 500};
INT_THRESHOLD pparse_envelopenoise_area_div3{"pparse_envelopenoise_area_div3", 60000};
// The factor by which the ink inside the holes may count.
DOUBLE_THRESHOLD pparse_envelopenoise_area_ratio_chgch{"pparse_envelopenoise_area_ratio_chgch", 1.05};
// A white box around the pattern holds no more than this beside it.
INT_THRESHOLD pparse_envelopenoise_inv_box_max_brothers{"pparse_envelopenoise_inv_box_max_brothers", 100};
// So many small meshes interlock with each main one...
INT_THRESHOLD pparse_envelopenoise_lch_ol_min_num{"pparse_envelopenoise_lch_ol_min_num", 4};
// ...and share at least this area with it.
INT_THRESHOLD pparse_envelopenoise_lch_ol_min_area{"pparse_envelopenoise_lch_ol_min_area", 120};

bool is_envelope_sized_box(const POLY_BASE& outline, int dpi) {
  const double square_inches = pparse_envelopenoise_size_inch_min_x * pparse_envelopenoise_size_inch_min_y;
  return outline.shape_metric() == POLY_SHAPE::straight && std::abs(outline.area) >= square_inches * dpi * dpi &&
         fills_its_box(outline);
}

struct EnvelopeHoleSets {
  std::vector<I2BOX> large;
  std::vector<I2BOX> medium;
};

EnvelopeHoleSets envelope_hole_sets(const POLY_BASE& outline) {
  EnvelopeHoleSets holes;
  for (const POLY_BASE& hole : outline.children) {
    if (std::abs(hole.area) > pparse_envelopenoise_child_area_large) {
      holes.large.push_back(hole.box);
    } else if (std::abs(hole.area) >= pparse_envelopenoise_child_area_min) {
      holes.medium.push_back(hole.box);
    }
  }
  return holes;
}

// White letters on black stand clear of each other; the holes of a pattern interlock.
bool large_holes_have_medium_neighbours(const EnvelopeHoleSets& holes) {
  return std::ranges::all_of(holes.large, [&](const I2BOX& large) {
    int count = 0;
    int area = 0;
    for (const I2BOX& medium : holes.medium) {
      if (!large.overlaps(medium)) continue;
      ++count;
      area += (large & medium).area();
    }
    return count >= pparse_envelopenoise_lch_ol_min_num && area >= pparse_envelopenoise_lch_ol_min_area;
  });
}

bool looks_drawn(const POLY_STEP& outline) {
  if (outline.flag(POLY_FLAGS::rule_piece)) return true;
  return evaluate_lininess_metric(outline) > pparse_graphics_min_lininess &&
         static_cast<float>(outline.count) > dblmuldbl(pparse_graphics_perimeter_per_hole, outline.children.size()) &&
         (outline.count < polystep_line_length || evaluate_linewidth_metric(outline) < pparse_graphics_max_line_width);
}

bool is_solid_bar(const POLY_STEP& outline, int dpi) {
  constexpr float min_ink_share = 0.9f;
  constexpr int min_tolerance = 5;

  const int width = outline.box.width();
  const int height = outline.box.height();
  const int area = std::abs(outline.area);
  return width > 2 * dpi && height > dpi / 12 && area > dpi / 10 * dpi / 3 &&
         static_cast<float>(std::abs(outline.two_level_area())) / static_cast<float>(area) > min_ink_share &&
         fills_its_box(outline) &&
         outline.check_box_shape({std::max(height / 50, min_tolerance), std::max(width / 200, min_tolerance)});
}

int drawing_mass(POLY_STEP& outline, int dpi) {
  int mass = std::abs(outline.two_level_area());
  for (POLY_BASE& hole : outline.children) {
    for (POLY_BASE& content : hole.children) mass += find_graphics_in_outline_tree(content, dpi);
  }
  return mass;
}

int text_mass(POLY_STEP& outline, int dpi) {
  if (outline.levels == 1) return -pparse_single_level_weight * std::abs(outline.area);
  for (POLY_BASE& hole : outline.children) find_graphics_in_outline_tree(hole, dpi);
  return -std::abs(outline.area);
}

int graphics_mass(POLY_STEP& outline, int dpi) {
  if (looks_drawn(outline)) return drawing_mass(outline, dpi);
  if (!pparse_envelopenoise_detection || !is_envelope_noise_graphics_outline(outline, dpi)) {
    return text_mass(outline, dpi);
  }
  outline.set_custom_flag(POLY_CUSTOM::envelope_noise);
  return std::abs(outline.area);
}

}  // namespace

int find_graphics_in_outline_tree(POLY_BASE& node, int dpi) {
  POLY_STEP* outline = node.as<POLY_STEP>();
  if (!outline) {
    for (POLY_BASE& child : node.children) find_graphics_in_outline_tree(child, dpi);
    return 0;
  }
  if (pparse_envelopenoise_detection && is_marked_envelope_noise_graphics_outline(node)) return std::abs(node.area);

  int mass = graphics_mass(*outline, dpi);
  if (mass > 0 && is_solid_bar(*outline, dpi)) mass = 0;
  node.set_flag(POLY_FLAGS::graphics, mass > 0);
  return mass;
}

bool is_envelope_noise_graphics_outline(const POLY_BASE& outline, int dpi) {
  if ((outline.levels != 1 && outline.levels != 2) || !is_envelope_sized_box(outline, dpi)) return false;
  const auto holes_needed = [&](int area_per_hole) { return std::abs(outline.area) / std::max(area_per_hole, 1); };
  if (outline.children.size() < holes_needed(pparse_envelopenoise_area_div1)) return false;

  const EnvelopeHoleSets holes = envelope_hole_sets(outline);
  if (std::ssize(holes.large) + std::ssize(holes.medium) < holes_needed(pparse_envelopenoise_area_div2) ||
      std::ssize(holes.large) < holes_needed(pparse_envelopenoise_area_div3)) {
    return false;
  }
  const bool holes_are_empty =
      outline.levels == 1 || approximately_equal(std::abs(outline.two_level_area()), std::abs(outline.full_area()),
                                                 pparse_envelopenoise_area_ratio_chgch);
  return holes_are_empty && large_holes_have_medium_neighbours(holes);
}

bool is_marked_envelope_noise_graphics_outline(const POLY_BASE& outline) {
  return outline.custom_flag(POLY_CUSTOM::envelope_noise) && outline.shape_metric() == POLY_SHAPE::straight &&
         outline.flag(POLY_FLAGS::graphics);
}

bool is_inv_envelope_noise_box_parent_graphics_outline(POLY_BASE& outline, int dpi) {
  if ((outline.levels != 2 && outline.levels != 3) || outline.area < 0 || !is_envelope_sized_box(outline, dpi) ||
      outline.children.size() > pparse_envelopenoise_inv_box_max_brothers) {
    return false;
  }
  for (POLY_BASE& child : outline.children) {
    if (!is_envelope_noise_graphics_outline(child, dpi)) continue;
    child.set_custom_flag(POLY_CUSTOM::envelope_noise);
    child.set_flag(POLY_FLAGS::graphics);
    return true;
  }
  return false;
}

}  // namespace zelk
