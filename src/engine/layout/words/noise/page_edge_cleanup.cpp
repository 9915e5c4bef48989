// Turns into noise what lies outside the page's content, outside the scanned sheet, or in the corners of frames.

#include "engine/layout/words/noise/page_edge_cleanup.h"

#include <algorithm>
#include <cstdlib>
#include <vector>

#include "engine/layout/records/region_record.h"
#include "engine/layout/words/noise/content_box.h"
#include "engine/layout/words/noise/ignore_zones.h"
#include "engine/layout/words/noise/narrow_regions.h"
#include "engine/layout/words/noise/region_removal.h"
#include "host/base/median.h"
#include "host/image/pixels.h"
#include "host/page/page.h"

namespace zelk {
namespace {

INT_THRESHOLD darkest_colour{"noise_darkest_colour", 30};            // anything darker may be a shadow
INT_THRESHOLD certain_text_tally{"noise_certain_text_tally", 2000};  // so much text is never the edge of the sheet
INT_THRESHOLD letter_tally{"noise_letter_tally", 5};                 // letters have more on the average, and dirt less
INT_THRESHOLD full_line_tally{"noise_full_line_tally", 70};          // more than a few letters can have

template <class Predicate>
void demote_text_if(POLY_BASE_ILIST& text_regions, POLY_BASE_ILIST& other_regions, Predicate is_noise) {
  POLY_BASE_ILIST noise = extract_regions_if(text_regions, is_noise);
  for (POLY_REGN& region : only<POLY_REGN>(noise)) make_noise(region);
  other_regions.splice_back(noise);
}

template <class Predicate>
void demote_graphics_if(POLY_BASE_ILIST& regions, Predicate is_noise) {
  for (POLY_REGN& region : only<POLY_REGN>(regions)) {
    if (is_free_graphic(region) && is_noise(region)) make_noise(region);
  }
}

bool is_coloured(const POLY_REGN& region, const Palette* palette) {
  if (!palette || !region.region_flag(REGN_FLAGS::color_container) || region.color() >= no_outline_color) return false;
  const RGB8 colour = (*palette)[region.color()];
  return std::max({colour.red, colour.green, colour.blue}) > darkest_colour;
}

bool may_lie_in_margin(POLY_REGN& region, const Palette* palette) {
  if (is_coloured(region, palette)) return true;
  if (!is_table_or_frame(region) && region.type != REGN_TYPE::CELL) {
    return region.region_flag(REGN_FLAGS::vertical_text);
  }
  return std::ranges::any_of(region.children, [](POLY_BASE& child) { return region_of_type(&child, REGN_TYPE::TEXT); });
}

// A line of text on its side is kept as a graphic.
void demote_marginal_text(POLY_REGN& region, int resolution, ParseFlags flags) {
  if (flags.has_any(asian_parse) || !is_vertical_text_line(region, resolution)) return make_noise(region);
  region.type = REGN_TYPE::GRPH;
  region.set_region_flag(REGN_FLAGS::vertical_text);
}

// The part of the image that was scanned, and not added when the page was turned.
class Sheet {
 public:
  Sheet(const PIXELS& image, const CPage& page)
      : page_(page), image_(0, 0, image.x_size(), image.y_size()), size_(page.GetOriginalSize()) {}

  bool holds(I2COORD point) const {
    const tagPOINT scanned = page_.TransPre2Or(CPage::TransOcr2Pre(tagPOINT{point.x, point.y}));
    return image_.contains(point) && tagRECT{0, 0, size_.width, size_.height}.contains_pixel(scanned.x, scanned.y);
  }

  bool holds(const I2BOX& box) const {
    return holds(box.min_corner()) && holds(box.max_corner()) && holds(I2COORD(box.right, box.top)) &&
           holds(I2COORD(box.left, box.bottom));
  }

  bool holds(const POLY_VECT& polygon) const {
    for (const PolygonEdge edge : polygon.edges()) {
      if (!holds(edge.to())) return false;
    }
    return true;
  }

 private:
  const CPage& page_;
  I2BOX image_;
  ImageSize size_;
};

// Where the line's text begins or ends. Scraps of the sheet's edge that joined it stand apart from the letters. With
// them, the sums of a receipt would not end below each other, and all be taken for dirt.
int margin_of(const TEXT_LINE& line, bool on_left) {
  const BK_LINE* record = bk_line(line);
  if (!record || record->clumps.empty()) return on_left ? line.box.left : line.box.right;
  const int widest_gap = line.box.height();
  const CLUMP* last = on_left ? record->clumps.front() : record->clumps.back();
  const auto next_inwards = [&](const CLUMP* clump) { return on_left ? clump->next() : clump->previous(); };
  for (const CLUMP* next = next_inwards(last); next; last = next, next = next_inwards(last)) {
    if (-last->box.h_overlap(next->box) <= widest_gap) break;
  }
  return on_left ? last->box.left : last->box.right;
}

// Whether the lines begin, or on the right half of the page end, below each other.
bool has_straight_margin(const POLY_REGN& region, int page_width) {
  constexpr double min_aligned_share = 0.6;
  constexpr int tolerance_divisor = 10;  // of the height of a line
  const bool on_left = region.box.left + region.box.right < page_width;
  std::vector<int> ends;
  for (const TEXT_LINE& line : region.textlines) ends.push_back(margin_of(line, on_left));
  const int margin = median_of(ends);
  const int tolerance = region.textlines.front()->box.height() / tolerance_divisor + 1;
  return std::ranges::count_if(ends, [&](int end) { return std::abs(end - margin) <= tolerance; }) >
         min_aligned_share * std::ssize(ends);
}

// All that lies across the slanting edge of a tilted sheet is dirt and, down its side, the letters next to the cut of a
// facing page. A close crop also lets the corners of its lines' boxes reach over the edge, and would lose its headings
// or the prices of a receipt. But those still end below each other, and not along the edge.
bool may_be_cut_off(const POLY_REGN& region, int page_width) {
  constexpr int max_heading_lines = 2;
  const int lines = region.textlines.size();
  int letters = 0;
  for (const BK_LINE& line : bk_lines(region.textlines)) letters += static_cast<int>(line.clumps.size());
  return region.text_tally < letter_tally * letters ||
         (lines > max_heading_lines && region.text_tally < full_line_tally * lines &&
          !has_straight_margin(region, page_width));
}

struct LineRun {
  int start = 0;
  int length = 0;
};

LineRun longest_run_on(const Sheet& sheet, const std::vector<TEXT_LINE*>& lines) {
  LineRun longest;
  LineRun run;
  for (const TEXT_LINE* line : lines) {
    run = sheet.holds(line->box) ? LineRun{run.start, run.length + 1} : LineRun{run.start + run.length + 1, 0};
    if (run.length > longest.length) longest = run;
  }
  return longest;
}

// False, with nothing deleted, when too little of the region would be left.
bool trim_to_sheet(POLY_REGN& region, const Sheet& sheet) {
  constexpr double min_kept_share = 0.8;
  const std::vector<TEXT_LINE*> lines = region.textlines.pointers();
  const int count = static_cast<int>(lines.size());
  const LineRun kept = longest_run_on(sheet, lines);
  if (kept.length == count) return true;
  if (kept.length <= min_kept_share * count) return false;

  if (kept.start + kept.length < count) delete_text_line_range(region, *lines[kept.start + kept.length], *lines.back());
  if (kept.start > 0) delete_text_line_range(region, *lines.front(), *lines[kept.start - 1]);
  return true;
}

bool lies_in_corner(const I2BOX& box, const I2BOX& frame, int x_resolution, int y_resolution) {
  constexpr int max_sizes_per_inch = 5;
  constexpr int corners_per_inch = 8;
  const I2BOX inner = frame.grown(-(x_resolution / corners_per_inch), -(y_resolution / corners_per_inch));
  const bool is_small =
      box.width() < x_resolution / max_sizes_per_inch && box.height() < y_resolution / max_sizes_per_inch;
  const bool at_top_or_bottom = box.top < inner.top || box.bottom > inner.bottom;
  const bool at_side = box.left < inner.left || box.right > inner.right;
  return box.overlaps(frame) && is_small && at_top_or_bottom && at_side;
}

void remove_narrow_regions_in_frame(int x_resolution, int y_resolution, const POLY_REGN& frame,
                                    POLY_BASE_ILIST& text_regions, POLY_BASE_ILIST& other_regions) {
  if (!frame.flag(POLY_FLAGS::square_piece)) return;
  const auto in_corner = [&](const POLY_REGN& region) {
    return lies_in_corner(region.box, frame.box, x_resolution, y_resolution);
  };
  demote_text_if(text_regions, other_regions,
                 [&](const POLY_REGN& region) { return !is_forced_text(region) && in_corner(region); });
  demote_graphics_if(other_regions, in_corner);
}

}  // namespace

void edge_noise_removal(int width, int height, int resolution, POLY_BASE_LIST& page_regions,
                        POLY_BASE_ILIST& text_regions, POLY_BASE_ILIST& other_regions, const Palette* palette,
                        ParseFlags flags) {
  remove_ignore_zones_from_list(other_regions);

  I2BOX content;
  for (const POLY_BASE& region : page_regions) content |= region.box;
  I2BOX before;
  do {
    before = content;
    expand_page_content_box(width, height, resolution, text_regions, other_regions, flags, content);
  } while (content != before);
  if (content.is_unset()) content = {0, 0, width, height};
  page_regions.push_back(std::make_unique<POLY_REGN>(content, REGN_TYPE::NOIS));

  POLY_BASE_ILIST marginal =
      text_regions.extract_if([&](const POLY_BASE& text) { return !content.contains(text.box); });
  for (POLY_REGN& region : only<POLY_REGN>(marginal)) demote_marginal_text(region, resolution, flags);
  other_regions.splice_back(marginal);
  for (POLY_REGN& region : only<POLY_REGN>(other_regions)) {
    if (!content.contains(region.box) && !may_lie_in_margin(region, palette)) make_noise(region);
  }
}

void remove_page_edge_graphics(PIXELS& image, POLY_BASE_ILIST& text_regions, POLY_BASE_ILIST& other_regions) {
  constexpr int shift_x = 6;
  constexpr int shift_y = 7;
  const CPage* page = image.get_cpage();
  if (!page || (page->GetTransformMatrix()[shift_x] == 0 && page->GetTransformMatrix()[shift_y] == 0)) return;

  const Sheet sheet(image, *page);
  demote_graphics_if(other_regions, [&](const POLY_REGN& region) { return !sheet.holds(region); });

  const int max_area = image.x_size() * image.y_size() / 9;
  demote_text_if(text_regions, other_regions, [&](POLY_REGN& region) {
    if (region.type != REGN_TYPE::TEXT || is_forced_text(region) || std::abs(region.area) > max_area) return false;
    if (!may_be_cut_off(region, image.x_size())) return false;
    return !trim_to_sheet(region, sheet) && region.text_tally < certain_text_tally;
  });
}

void remove_narrow_text_in_frames(int x_resolution, int y_resolution, POLY_BASE_LIST& tree,
                                  POLY_BASE_ILIST& text_regions, POLY_BASE_ILIST& other_regions) {
  for (POLY_BASE& node : tree) {
    if (region_of_type(&node, REGN_TYPE::TABL) || region_of_type(&node, REGN_TYPE::BOXR)) {
      remove_narrow_regions_in_frame(x_resolution, y_resolution, *node.as<POLY_REGN>(), text_regions, other_regions);
    }
    remove_narrow_text_in_frames(x_resolution, y_resolution, node.children, text_regions, other_regions);
  }
}

void delete_text_line_range(POLY_REGN& region, const TEXT_LINE& first, const TEXT_LINE& last) {
  region.textlines.extract(region.textlines.at(&first), ++region.textlines.at(&last));
  forget_end_lines(region);
}

}  // namespace zelk
