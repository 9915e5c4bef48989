// A caption is a short text within a margin of the graphic that continues no other text.

#include "engine/layout/decomp/regions/pdf_captions.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "engine/geometry/region/region.h"
#include "engine/layout/records/region_relations.h"
#include "engine/model/clump/clump.h"
#include "host/base/arithmetic.h"

namespace zelk {
namespace {

// Of a picture's size within which its caption lies.
DOUBLE_THRESHOLD caption_margin_share{"pparse_caption_margin_share", 0.05};
DOUBLE_THRESHOLD caption_height_factor{"pparse_caption_height_factor", 1.5};  // in margins; higher text is no caption
DOUBLE_THRESHOLD container_text_share{"pparse_container_text_share", 0.05};   // a box with more text is a text box

// Keeps the margin from vanishing beside a small graphic: at 300 dots per inch it is at least 30
// pixels.
constexpr int least_margin_divisor = 10;  // Of the resolution.
constexpr double full_page_share = 0.9;
constexpr double max_overhang_margins = 5.5;
constexpr int max_caption_inches = 3;
constexpr int max_caption_clumps = 30;
constexpr double paragraph_gap_factor = 1.5;

// The state of one search around one graphic, in page pixels. `graphic` stays fixed, while
// `with_captions` grows with each accepted text.
struct CaptionSearch {
  I2BOX graphic;
  I2BOX with_captions;
  int margin;
  int y_resolution;

  bool is_candidate(const I2BOX& text) const {
    // A negative overlap is the distance between the boxes, so a gap below zero means that they
    // overlap in that direction.
    const int vertical_gap = -graphic.v_overlap(text);
    const int horizontal_gap = -graphic.h_overlap(text);
    if (vertical_gap >= 0) {
      // The overhang is measured from the captions found so far, so the order of the block's
      // children can decide whether a wide text is accepted. With a margin of 50 at 300 dots per
      // inch, a text above or below must be less than 75 high, stick out less than 275 and be
      // narrower than 900.
      const int overhang = std::max(text.right - with_captions.right, with_captions.left - text.left);
      return vertical_gap <= margin && horizontal_gap < 0 && text.height() < dblmuldbl(caption_height_factor, margin) &&
             overhang < max_overhang_margins * margin && text.width() < max_caption_inches * y_resolution;
    }
    // From here on the text shares rows with the graphic. It is either over it or beside it, and a
    // text beside it must be close and not too wide.
    if (text.height() >= margin) return false;
    return horizontal_gap < 0 || (horizontal_gap <= margin && text.width() < max_overhang_margins * margin);
  }
};

bool continues_other_text(const POLY_REGN& text, POLY_BASE_LIST& siblings) {
  const I2BOX& box = text.box;
  return std::ranges::any_of(siblings, [&](POLY_BASE& other) {
    // The nearer of the distances above and below counts. A text 20 pixels high continues another
    // that lies less than 30 away and covers more than half of its width.
    const int gap = std::min(std::abs(box.top - other.box.bottom), std::abs(box.bottom - other.box.top));
    return &other != &text && region_of_type(&other, REGN_TYPE::TEXT) && 2 * box.h_overlap(other.box) > box.width() &&
           gap < paragraph_gap_factor * box.height();
  });
}

bool spans_page(const I2BOX& box, const I2BOX& page) {
  return box.height() >= full_page_share * page.height() || box.width() >= full_page_share * page.width();
}

bool is_convertable_to_text(POLY_REGN& region) {
  if (region.type != REGN_TYPE::CGRR || region.clumps.empty()) return false;
  // A TEXT region inside would end up nested in another TEXT region.
  if (std::ranges::any_of(region.children, [](POLY_BASE& child) { return region_of_type(&child, REGN_TYPE::TEXT); })) {
    return false;
  }
  int text_area = 0;
  for (const CLUMP& clump : region.clumps) {
    if (clump.map_type() == MAP_TYPE::text) text_area += clump.box.area();
  }
  // A box of 200 by 100 needs more than 1000 pixels of text clumps, as 0.05 of 200 is 10, times
  // 100.
  return text_area > dblmuldbl(region.box.width(), container_text_share) * region.box.height();
}

void move_to_block(POLY_REGN& text, POLY_REGN& block) {
  text.set_parent(&block);
  block.children.push_front(take_from_list(&text));
}

}  // namespace

AbsorbedCaptions absorb_caption_regions(POLY_REGN& block, const POLY_REGN& graphic, int y_resolution) {
  const I2BOX box = graphic.box;
  // A graphic of 1200 by 600 at 300 dots per inch gets a margin of 60, the larger of 30 and 60.
  const int margin = std::max<int>(y_resolution / least_margin_divisor,
                                   dblmuldbl(std::max(box.width(), box.height()), caption_margin_share));
  if (block.children.empty() || margin > std::min(box.width(), box.height()) || spans_page(box, root_of(block).box))
    return {};

  CaptionSearch search{box, box, margin, y_resolution};
  std::vector<POLY_REGN*> captions;
  for (POLY_REGN& text : only<POLY_REGN>(block.children)) {
    if (text.type != REGN_TYPE::TEXT || text.textcol_flag() == PARSE_CONTROL::forced) continue;
    if (!search.is_candidate(text.box) || text.clumps.size() > max_caption_clumps) continue;
    if (continues_other_text(text, block.children)) continue;
    // The new type also takes this text out of the comparison in continues_other_text, so later
    // texts are no longer held to continue it.
    text.type = REGN_TYPE::CGRR;
    captions.push_back(&text);
    search.with_captions |= text.box;
  }
  // The rectangle is set even when no caption was found, and give_back_captions then still turns
  // the graphic into its own box.
  return {std::move(captions), search.with_captions};
}

void give_back_captions(POLY_REGN& block, POLY_REGN& graphic, const AbsorbedCaptions& captions) {
  for (POLY_REGN* caption : captions.texts) {
    caption->type = REGN_TYPE::TEXT;
    // A caption that was not taken into the graphic is still a child of the block, and just its
    // type changes back.
    if (caption->parent == &graphic) move_to_block(*caption, block);
  }
  if (captions.with_graphic) graphic.setup(*captions.with_graphic);
}

void restore_text_in_graphics(POLY_REGN& block, POLY_REGN& graphic) {
  if (graphic.type != REGN_TYPE::NONB) {
    for (POLY_REGN& region : only<POLY_REGN>(block.children)) {
      if (graphic.box.contains(region.box) && is_convertable_to_text(region)) region.type = REGN_TYPE::TEXT;
    }
    return;
  }
  // move_to_block takes nodes out of graphic.children, so the loop runs over pointers instead of
  // the list itself.
  for (POLY_BASE* child : graphic.children.pointers()) {
    auto* region = child->as<POLY_REGN>();
    if (!region || !is_convertable_to_text(*region)) continue;
    region->type = REGN_TYPE::TEXT;
    move_to_block(*region, block);
  }
}

}  // namespace zelk
