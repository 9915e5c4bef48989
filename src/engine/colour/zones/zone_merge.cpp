// The boxes are first fitted with rectangles and nested among themselves, in a scaffold. From there they are copied
// into the zone tree, round the zones that they hold.
#include "engine/colour/zones/zone_merge.h"

#include <algorithm>
#include <array>
#include <vector>

#include "engine/colour/parse/colour_tree.h"
#include "engine/colour/zones/letter_fit.h"
#include "engine/colour/zones/rectangle_fit.h"
#include "engine/colour/zones/shape_overlap.h"
#include "engine/colour/zones/zone_nesting.h"
#include "host/image/image_ops.h"
#include "host/page/page.h"

namespace zelk {
namespace {

// On a textual PDF page the sides of a box are moved to the exact edges of its colour.
BOOL_THRESHOLD cpparse_runfitrect2{"cpparse_runfitrect2", true};

constexpr int min_box_side_divisor = 8;  // of an inch

// A ruled frame is found by decomposition, and a container would cut through its rules.
bool rectangle_on_page_lines(const CPage& page, const POLY_VECT& rectangle) {
  constexpr int squared_reach = 999;
  const auto near = [](I2COORD corner, I2COORD end) { return (corner - end).squared_length() <= squared_reach; };
  int ruled_sides = 0;
  for (const PolygonEdge side : rectangle.edges()) {
    ruled_sides += std::ranges::any_of(page.lines(), [&](const RLINE& line) {
      const I2COORD start(line.x1, line.y1), end(line.x2, line.y2);
      return (near(side.from, start) && near(side.to(), end)) || (near(side.from, end) && near(side.to(), start));
    });
  }
  return ruled_sides == 4 && !page.IsScreenCapture();
}

// False for a light window in solid ink, which decomposition needs to see as the hole that it is.
bool color_zone_border_test(const CPage& page, const tagRECT& box) {
  constexpr int strip_width = 12;
  constexpr int solid_ink_per_paper = 10;
  const CImage* image = page.GetImage(IMAGEINDEX::bilevel);
  const tagRECT outer = box.grown(strip_width, strip_width);
  if (!image || !image->bounds().contains(outer)) return true;

  const std::array<tagRECT, 4> strips{{{outer.left, outer.top, outer.right, box.top},
                                       {outer.left, box.bottom, outer.right, outer.bottom},
                                       {outer.left, outer.top, box.left, outer.bottom},
                                       {box.right, outer.top, outer.right, outer.bottom}}};
  for (const tagRECT& strip : strips) {
    const PixelCounts counts = ImageHistogram(*image, &strip);
    if (counts[1] < solid_ink_per_paper * counts[0]) return true;
  }
  const PixelCounts inside = ImageHistogram(*image, &box);
  return inside[1] > inside[0];
}

class ColourZoneBuilder {
 public:
  ColourZoneBuilder(const CPage& page, POLY_REGN& scaffold, Resolution resolution, const Palette* palette)
      : page_(page),
        scaffold_(scaffold),
        resolution_(resolution),
        palette_(palette),
        letters_(page.isTextualPdf() ? page.GetPdfLetters() : nullptr) {}

  void build_color_zones(POLY_BASE_LIST& outlines) const {
    for (POLY_BASE& node : outlines) {
      const bool is_candidate = node.kind == POLY_KIND::vect && is_colour_box(node) &&
                                node.box.width() > resolution_.x / min_box_side_divisor &&
                                node.box.height() > resolution_.y / min_box_side_divisor;
      if (is_candidate) build_zone(*node.as<POLY_VECT>());
      build_color_zones(node.children);
    }
  }

 private:
  void build_zone(POLY_VECT& outline) const {
    I2BOX rectangle = fit_region_rectangle(outline);
    if (letters_) outline.setup(rectangle = refined(rectangle, outline));

    std::unique_ptr<POLY_REGN> zone = make_colour_container(outline);
    zone->setup(rectangle);
    zone->color_outline = &outline;
    if (!letters_) {
      if (rectangle_on_page_lines(page_, *zone) || !color_zone_border_test(page_, to_rect(rectangle))) return;
      // A caption right under a dark panel would lose its ascenders to the container.
      if (const CImage* ink = page_.GetImage(IMAGEINDEX::bilevel)) zone->setup(move_sides_off_ink(rectangle, *ink));
    }
    if (insert_color_zone(scaffold_, zone, letters_) == ZoneInsertion::rejected) {
      outline.set_custom_flag(POLY_CUSTOM::color_box, false);
    }
  }

  I2BOX refined(const I2BOX& rectangle, const POLY_VECT& outline) const {
    const CImage* colours = page_.GetImage(IMAGEINDEX::preprocessed);
    const bool possible =
        colours && colours->size() == GetImgSize(page_, IMAGEINDEX::bilevel) && palette_ && has_palette_colour(outline);
    if (!cpparse_runfitrect2 || !possible) return rectangle;
    return refine_zone_sides(*colours, rectangle, (*palette_)[outline.color()]);
  }

  const CPage& page_;
  POLY_REGN& scaffold_;
  const Resolution resolution_;
  const Palette* const palette_;
  const CLetterCont* const letters_;
};

POLY_REGN& make_color_zone(const POLY_REGN& zone, POLY_REGN& parent) {
  POLY_REGN& merged = append_to_node(parent, make_colour_container(zone));
  merged.set_region_flag(REGN_FLAGS::color_container);
  merged.set_parse_controls(parent.textcol_flag(), parent.table_flag(), parent.graphics_flag());
  zone.color_outline->set_flag(POLY_FLAGS::decomposed);
  return merged;
}

// `parent` has the siblings for its children; it is null at the top of the tree, where nothing may be added.
void merge_color_zone_into_tree(POLY_REGN* parent, POLY_BASE_LIST& siblings, const POLY_REGN& zone) {
  if (parent && has_forced_content(*parent)) return;
  const auto merge_inner_zones = [&](POLY_REGN* into, POLY_BASE_LIST& list) {
    for (const POLY_REGN& inner : only<POLY_REGN>(zone.children)) merge_color_zone_into_tree(into, list, inner);
  };

  POLY_REGN* holder = nullptr;
  std::vector<POLY_BASE*> held;
  for (POLY_REGN& sibling : only<POLY_REGN>(siblings)) {
    const int shared = sibling.intersect(zone.box);
    if (shared == zone.box.area()) {
      holder = &sibling;
    } else if (zone.box.contains(sibling.box)) {
      held.push_back(&sibling);
    } else if (shared > 0) {
      return merge_inner_zones(parent, siblings);
    }
  }
  if (holder && (held.empty() || !parent)) return merge_color_zone_into_tree(holder, holder->children, zone);
  if (!parent) return;

  POLY_REGN& merged = make_color_zone(zone, *parent);
  for (POLY_BASE* sibling : held) move_under(merged, *sibling);
  merge_inner_zones(&merged, merged.children);
}

}  // namespace

void merge_color_regions_into_zones(CPage& page, POLY_BASE_LIST& tree, POLY_BASE_LIST& colour_regions,
                                    Resolution resolution, const Palette* palette) {
  if (colour_regions.empty() || tree.empty()) return;
  POLY_REGN scaffold(tree.front()->box);
  ColourZoneBuilder(page, scaffold, resolution, palette).build_color_zones(colour_regions.front()->children);
  // The stripes of listing paper, the stroke of a marker and a form's shading under print that is out of register pay
  // no heed to the text. A container would cut its lines in two, and the halves of the letters could not be read.
  if (const CImage* ink = page.GetImage(IMAGEINDEX::bilevel); ink && !page.isTextualPdf()) {
    dissolve_below(scaffold, [&](const POLY_BASE& zone) { return runs_through_text(zone.box, *ink); });
  }
  for (const POLY_REGN& zone : only<POLY_REGN>(scaffold.children)) {
    if (!zone.box.is_empty()) merge_color_zone_into_tree(nullptr, tree, zone);
  }
}

}  // namespace zelk
