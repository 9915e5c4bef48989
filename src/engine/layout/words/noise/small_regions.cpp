/*
 * Absorbs, dissolves or turns to noise the regions whose size, shape or surroundings show that
 * they are no zones of their own. A region stands in a list handed in by the caller and also in
 * the tree of parents and children, so a removal has to deal with both, and a region that is
 * destroyed leaves the list first. Pictures inside text move to the children of that text, slivers
 * and small frames give way to what they hold, and small graphics stay in place with a new type.
 */
#include "engine/layout/words/noise/small_regions.h"

#include <algorithm>
#include <cstdlib>

#include "engine/geometry/region/level_boxes.h"
#include "engine/layout/records/line_record.h"
#include "engine/layout/records/region_relations.h"

namespace zelk {
namespace {

constexpr int min_share_inside_text = 3;  // One part in so many of a picture.
constexpr int picture_border = 4;         // Pixels within which a ruling line is the picture's own.
constexpr int max_speck_area = 20;
constexpr int min_inked_share = 100;  // One part in so many of a graphic.

// Exempt from the steps here that change other_regions. Text regions are spared by is_forced_text
// instead.
bool is_left_alone(const POLY_REGN& region) {
  return is_forced_graphic(region) || region.region_flag(REGN_FLAGS::vertical_text);
}

POLY_REGN* only_text_under(const POLY_REGN& picture, POLY_BASE_ILIST& text_regions) {
  POLY_REGN* found = nullptr;
  for (POLY_REGN& text : only<POLY_REGN>(text_regions)) {
    if (!text.box.overlaps(picture.box)) continue;
    // With a second text under the picture the choice is open, so the answer is null, the same as
    // for none.
    if (found) return nullptr;
    found = &text;
  }
  return found;
}

// Walks the lines level with the picture and wants each to overlap the one before it horizontally.
// A negative overlap is a gap, as between lines of two columns side by side. The early break
// relies on textlines running from top to bottom.
bool is_one_column_beside(const POLY_REGN& text, const I2BOX& picture) {
  const TEXT_LINE* previous = nullptr;
  for (const TEXT_LINE& line : text.textlines) {
    if (line.box.bottom < picture.top) continue;
    if (line.box.top > picture.bottom) break;
    if (previous && previous->box.h_overlap(line.box) < 0) return false;
    previous = &line;
  }
  return true;
}

// It may stick out above the text by half its height, but nowhere else.
bool lies_in_text(const POLY_REGN& picture, const POLY_REGN& text) {
  // A picture 40 high may start at most 20 above the text, and with an area of 900 it must share
  // at least 300 with it. Areas are compared without their sign.
  const I2BOX& box = picture.box;
  return box.left >= text.box.left && box.right <= text.box.right && box.bottom <= text.box.bottom &&
         text.box.top - box.top <= box.height() / 2 && !lies_below(text, picture) && is_one_column_beside(text, box) &&
         std::abs(text.intersect(box)) >= std::abs(picture.area) / min_share_inside_text;
}

void raise_top(POLY_REGN& region, int top) {
  // Only the corners on the old top edge move, so a region that is not a rectangle keeps the rest
  // of its outline.
  std::vector<I2COORD> corners = region.vertices();
  for (I2COORD& corner : corners) {
    if (corner.y == region.box.top) corner = {corner.x, top};
  }
  region.setup_from_vertices(corners);
}

bool is_sliver(const I2BOX& box, int x_resolution, int y_resolution) {
  constexpr double line_width_inches = 0.065;
  constexpr int line_aspect = 50;
  const int width = box.width();
  const int height = box.height();
  // At 300 dots per inch these are widths under 5 with heights over 10, widths under 10 with
  // heights over 60, and widths under 19 that are also less than a fiftieth of the height: at a
  // width of 17 that takes a height of at least 900.
  return (width < x_resolution / 60 && height > y_resolution / 30) ||
         (width < x_resolution / 30 && height > y_resolution / 5) ||
         (width < static_cast<int>(line_width_inches * x_resolution) && width < height / line_aspect);
}

// A bar or a bracket reaches a little above the capitals of its row, and below their feet.
bool is_bar_around(const I2BOX& bar, const I2BOX& letter) {
  constexpr double highest_bar = 2;  // in heights of the letter
  return bar.top < letter.top && letter.bottom < bar.bottom && bar.height() <= highest_bar * letter.height();
}

bool has_clump_level_with(const POLY_REGN& region, const I2BOX& box) {
  // A cheap test on the whole region, ahead of the walk through its clumps.
  if (region.box.v_overlap(box) <= 0) return false;
  for (const BK_LINE& line : bk_lines(region.textlines)) {
    const auto is_level = [&](const I2BOX& letter) { return stand_level(box, letter) || is_bar_around(box, letter); };
    if (std::ranges::any_of(line.clumps, is_level, &CLUMP::box)) return true;
  }
  return false;
}

struct SizeLimits {
  I2COORD graphic;
  I2COORD frame;
};

SizeLimits size_limits(int x_resolution, int y_resolution, bool strict) {
  const I2COORD inch(x_resolution, y_resolution);
  // At 300 dots per inch the strict limits are 10 by 10 for graphics and 75 by 75 for frames, the
  // others 100 by 90 and 150 by 150.
  if (strict) return {inch / 30, inch / 4};
  return {{x_resolution / 3, 3 * y_resolution / 10}, inch / 2};
}

// A flat graphic may be a band of a larger one, and is then cut to the columns that the two share. False if it is not.
bool trim_to_adjoining_graphics(POLY_REGN& flat, const POLY_BASE_ILIST& regions) {
  const I2BOX box = flat.box;
  I2BOX adjoining;
  // Neighbours count only if their edge falls exactly on that of the flat one. Their boxes are
  // joined with the gaps between them: neighbours at 0 to 50 and 80 to 120 keep the columns 0 to
  // 120.
  for (const POLY_REGN& other : only<POLY_REGN>(regions)) {
    const bool stacked = other.box.top == box.bottom || other.box.bottom == box.top;
    if (&other != &flat && is_graphic(other) && stacked && other.box.h_overlap(box) > 0) adjoining |= other.box;
  }
  if (adjoining.is_unset()) return false;

  const I2BOX trimmed(std::max(box.left, adjoining.left), box.top, std::min(box.right, adjoining.right), box.bottom);
  // A graphic whose area shows that it does not fill its box is not cut, as a plain box would
  // replace its outline. The answer is true all the same.
  if (trimmed != box && flat.area == box.area()) flat.setup(trimmed);
  return true;
}

// The frame marks the spot where its children go in, and so has to be erased last. It needs a
// parent, and must be out of the caller's list by now, which would otherwise keep a pointer to it.
void replace_by_children(POLY_REGN& frame) {
  for (POLY_BASE& child : frame.children) child.set_parent(frame.parent);
  frame.parent->children.at(&frame).insert_list(frame.children);
  frame.parent->children.erase(&frame);
}

// In a region of 5000, two specks of 20 pass and three do not, as their ink must stay below 50. A
// region without children passes from an area of 100 on; below that the division gives 0.
bool holds_only_specks(const POLY_REGN& region) {
  int ink = 0;
  for (const POLY_BASE& child : region.children) {
    if (!child.is_step() || std::abs(child.area) > max_speck_area) return false;
    ink += std::abs(child.area);
  }
  return ink < std::abs(region.area) / min_inked_share;
}

}  // namespace

void absorb_small_pictures(POLY_BASE_ILIST& text_regions, POLY_BASE_ILIST& other_regions, int x_resolution,
                           int y_resolution) {
  // Answering true drops the picture from other_regions only; by then it belongs to the text
  // region.
  other_regions.erase_if([&](POLY_BASE& node) {
    POLY_REGN* picture = node.as<POLY_REGN>();
    if (!picture || is_left_alone(*picture) || !is_graphic(*picture)) return false;
    const I2BOX box = picture->box;
    if (box.width() >= x_resolution || box.height() >= y_resolution) return false;
    POLY_REGN* text = only_text_under(*picture, text_regions);
    if (!text || !lies_in_text(*picture, *text)) return false;

    // The text grows upwards to cover the part that sticks out, but not beyond row 0. Forced text
    // keeps its outline.
    if (box.top < text->box.top && !is_forced_text(*text)) {
      raise_top(*text, std::max<int>(box.top, 0));
    }
    text->children.push_front(take_from_list(picture))->set_parent(text);
    delete_rule_lines_in_box(text, box.grown(picture_border, picture_border));
    return true;
  });
}

void delete_rule_lines_in_box(POLY_BASE* node, const I2BOX& box) {
  for (; node; node = node->parent) {
    if (POLY_REGN* region = node->as<POLY_REGN>()) {
      // A line that sticks out of the box on any side stays.
      region->lines.erase_if([&](const RULE_LINE& line) { return box.contains(line.box); });
    }
  }
}

bool is_column_of_characters(const POLY_REGN& region, const POLY_BASE_ILIST& text_regions) {
  int level_over_astray = 0;
  for (const BK_LINE& line : bk_lines(region.textlines)) {
    for (const CLUMP& clump : line.clumps) {
      const bool is_level = any_region(text_regions, [&](const POLY_REGN& other) {
        // The region itself is left out, for its clumps would be level with themselves.
        return &other != &region && has_clump_level_with(other, clump.box);
      });
      level_over_astray += is_level ? 1 : -1;
    }
  }
  // The majority decides: with 3 of 5 clumps level the sum is 1, with 2 of 4 it is 0 and not
  // enough. A region without clumps gives 0 too.
  return level_over_astray > 0;
}

void remove_narrow_regions(POLY_BASE_ILIST& text_regions, int x_resolution, int y_resolution) {
  const auto is_region = [](const POLY_BASE& node) { return node.is_region(); };
  for (auto it = text_regions.begin(); it;) {
    POLY_REGN* region = it->as<POLY_REGN>();
    // The parent is needed by replace_by_children. The search for level characters is the dearest
    // test and comes last; it sees only the regions still listed, so slivers already removed no
    // longer vouch for others.
    if (!region || !region->parent || is_forced_text(*region) || !is_sliver(region->box, x_resolution, y_resolution) ||
        is_column_of_characters(*region, text_regions)) {
      ++it;
      continue;
    }
    // Unlinks the region while it still exists. This also moves on to the next entry, hence no
    // ++it here.
    it.remove();
    // Regions inside it may be listed too, and must outlive it.
    region->children = region->children.extract_if(is_region);
    replace_by_children(*region);
  }
}

int cleanup_small_nontext_regions(POLY_BASE_ILIST& other_regions, int x_resolution, int y_resolution, bool strict) {
  const SizeLimits least = size_limits(x_resolution, y_resolution, strict);
  int gone = 0;
  for (auto it = other_regions.begin(); it;) {
    // Steps on first, because the entry may be removed below.
    auto listed = it++;
    POLY_REGN* region = listed->as<POLY_REGN>();
    if (!region || is_left_alone(*region)) continue;

    const I2COORD size = region->box.size();
    if (is_graphic(*region) && !region->region_flag(REGN_FLAGS::color_container)) {
      // Narrow graphics become noise uncounted, whatever their height; flat ones are counted,
      // unless they touch another graphic. At 300 dots per inch without strict, 90 by 200 is the
      // first case and 200 by 80 the second.
      if (size.x < least.graphic.x) {
        region->type = REGN_TYPE::NOIS;
      } else if (size.y < least.graphic.y && !trim_to_adjoining_graphics(*region, other_regions)) {
        region->type = REGN_TYPE::NOIS;
        ++gone;
      }
    } else if (region->type == REGN_TYPE::BOXR && region->parent && size.x < least.frame.x && size.y < least.frame.y) {
      // The entry must go before the frame is erased. The children move up in the tree, but are
      // not added to this list.
      listed.remove();
      replace_by_children(*region);
      ++gone;
    }
  }

  // Bands trimmed above are judged by their new area here. What turns to noise in this pass is not
  // in the count.
  for (POLY_REGN& region : only<POLY_REGN>(other_regions)) {
    if (!is_left_alone(region) && is_graphic(region) && holds_only_specks(region)) region.type = REGN_TYPE::NOIS;
  }
  return gone;
}

int cleanup_small_regions(POLY_BASE_ILIST& text_regions, POLY_BASE_ILIST& other_regions, int x_resolution,
                          int y_resolution, bool keep_narrow_text) {
  if (!keep_narrow_text) remove_narrow_regions(text_regions, x_resolution, y_resolution);
  return cleanup_small_nontext_regions(other_regions, x_resolution, y_resolution, false);
}

}  // namespace zelk
