// Finds the colour of the page, and takes the patches of that colour out from under what stands on them.
#include <algorithm>
#include <functional>

#include "engine/geometry/outline/chain_outline.h"
#include "engine/layout/pdf/palette_outlines.h"
#include "engine/layout/pdf/tree/tree_editing.h"
#include "host/image/image_ops.h"
#include "host/image/pixels.h"
#include "host/page/page.h"

namespace zelk {
namespace {

// The colour that prevails along the page's edge is taken as its background, and the outlines of
// that colour which touch the edge are dissolved. What stood in their holes moves up to the place
// they held, so that text no longer lies nested below the paper. Regions are searched at any
// depth, but an outline is examined just where it stands directly in the list of a region or of
// the tree. The colour has to be handed to the page and to the uncoloured regions as well, since
// the outlines that carried it disappear.
constexpr int palette_colour_count = 254;  // the last two indices mark what is masked or mixed
constexpr int page_frame_margins_per_inch = 25;
constexpr int min_panel_inches = 2;

// Adds up the four edges, each one pixel deep. The corner pixels lie on two edges and count twice.
PixelCounts border_histogram(const CImage& image) {
  const int width = image.width();
  const int height = image.height();
  PixelCounts sums{};
  for (const tagRECT& edge : {tagRECT{0, 0, width, 1}, tagRECT{0, height - 1, width, height}, tagRECT{0, 0, 1, height},
                              tagRECT{width - 1, 0, width, height}}) {
    std::ranges::transform(sums, ImageHistogram(image, &edge), sums.begin(), std::plus());
  }
  return sums;
}

bool is_rectangular(const POLY_BASE& node) { return node.is_step() && node.as<POLY_STEP>()->check_box_shape({3, 3}); }

bool is_page_background(const POLY_BASE& outline, const PIXELS& image, int colour) {
  const I2BOX& box = outline.box;
  const bool touches_edge =
      box.left == 0 || box.top == 0 || box.right == image.x_size() || box.bottom == image.y_size();
  return touches_edge && outline.color() == colour && !is_colourless(outline) && !is_rule_outline(outline);
}

// A hairline round the page gives the border its colour, but is not what the page's content stands on.
bool is_page_frame(const POLY_BASE& outline, const PIXELS& image) {
  // The outline must enclose the whole page and hold nothing but one hole. At 300 dpi that hole
  // has to come within 12 pixels of all four sides.
  if (outline.area != image.x_size() * image.y_size() || !outline.children.has_one_member()) return false;
  const POLY_BASE& inside = *outline.children.front();
  const int x_margin = image.x_resolution() / page_frame_margins_per_inch;
  const int y_margin = image.y_resolution() / page_frame_margins_per_inch;
  return is_colourless(inside) && inside.box.left < x_margin && inside.box.top < y_margin &&
         inside.box.right > image.x_size() - x_margin && inside.box.bottom > image.y_size() - y_margin &&
         is_rectangular(inside);
}

// A large rectangle that is tiled with several colours, as a table with tinted rows is, stays in one piece.
bool is_tiled_panel(const POLY_BASE& hole, const PIXELS& image) {
  // At 300 dpi the panel must be more than 600 pixels wide and high.
  return hole.box.width() > min_panel_inches * image.x_resolution() &&
         hole.box.height() > min_panel_inches * image.y_resolution() && hole.children.size() >= 2 &&
         is_rectangular(hole);
}

void gather_contents(POLY_BASE& background, const PIXELS& image, POLY_BASE_LIST& gathered) {
  for (POLY_BASE* hole : background.children.pointers()) {
    if (is_colourless(*hole) && !is_tiled_panel(*hole, image)) {
      // The contents of an ordinary hole move up, while the emptied hole stays behind and goes
      // when the background is erased.
      gathered.splice_back(hole->children);
    } else {
      // A tiled panel is kept whole and must no longer pass for a hole, now that the outline it
      // was a hole of is about to go.
      hole->set_flag(POLY_FLAGS::colorless, false);
      gathered.push_back(take_from_list(hole));
    }
  }
}

void lift_page_background_outlines(POLY_BASE_LIST& nodes, POLY_BASE* parent, const PIXELS& image, int colour) {
  POLY_BASE_LIST gathered;
  for (POLY_BASE* node : nodes.pointers()) {
    if (!node->is_step()) {
      lift_page_background_outlines(node->children, node, image, colour);
    } else if (is_page_background(*node, image, colour)) {
      // Ends the walk through this list but not the function, so contents gathered from earlier
      // outlines still find their place below.
      if (is_page_frame(*node, image)) break;
      gather_contents(*node, image, gathered);
      // The contents must have been taken out by now, as the outline's remaining children go with
      // it.
      nodes.erase(node);
    }
  }
  // The gathered nodes hung below outlines that are gone, so they need the parent of the list they
  // now join. At the top of the tree that is null. They are added after the walk and are not
  // themselves examined as background.
  for (POLY_BASE& node : gathered) node.set_parent(parent);
  nodes.splice_back(gathered);
}

}  // namespace

int find_page_background_color(const PIXELS& image) {
  if (image.bits_per_pixel() != 1 && image.bits_per_pixel() != 8) return no_outline_color;
  const PixelCounts counts = border_histogram(*image.get_cimage());
  // In a bilevel image, ones must outnumber zeros along the edge; a tie gives no background.
  if (image.bits_per_pixel() == 1) return counts[1] > counts[0] ? 0 : no_outline_color;

  const auto commonest =
      std::max_element(counts.begin(), image.get_palette() ? counts.begin() + palette_colour_count : counts.end());
  // The count is 0 when the whole edge is masked or mixed, and there is no colour to report then.
  // Of equally common colours the lowest index wins.
  return *commonest == 0 ? no_outline_color : static_cast<int>(commonest - counts.begin());
}

void set_page_color(POLY_BASE_LIST& tree, PIXELS& image, int background_colour) {
  if (background_colour == no_outline_color) return;
  if (CPage* page = image.get_cpage()) page->SetPageColor(image.get_cimage()->GetPalette()[background_colour].packed());
  for (POLY_REGN& region : only<POLY_REGN>(tree)) {
    // Regions that have a colour of their own keep it, and those nested deeper are not changed
    // here.
    if (region.color() == no_outline_color) region.set_color(background_colour);
  }
  lift_page_background_outlines(tree, nullptr, image, background_colour);
}

}  // namespace zelk
