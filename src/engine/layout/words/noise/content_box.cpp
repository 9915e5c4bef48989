// The content box starts from the regions that are certainly body text, and takes in the others by how much they look
// like it and how near to it they lie.

#include "engine/layout/words/noise/content_box.h"

#include <algorithm>
#include <cstdlib>
#include <span>
#include <vector>

#include "engine/layout/records/region_lines.h"
#include "engine/layout/records/region_record.h"
#include "engine/layout/words/noise/region_removal.h"
#include "engine/layout/words/noise/small_regions.h"
#include "host/language/character_classes.h"
#include "host/language/is_one_of.h"

namespace zelk {
namespace {

// All are text tallies. On a page as wide as A4, a region with more than this is body text.
INT_THRESHOLD body_tally{"noise_body_tally", 500, {1, 100000}};
INT_THRESHOLD outlying_tally{"noise_outlying_tally", 100};          // text above or below the body needs more
DOUBLE_THRESHOLD short_text_tally{"noise_short_text_tally", 32.0};  // text of the body's size needs this much
DOUBLE_THRESHOLD min_tally{"noise_least_tally", 0.0};               // text in line with the body needs this much...
// ...and this for each square that would fit beside the first in its box.
DOUBLE_THRESHOLD tally_per_square{"noise_tally_per_square", 1.0};
INT_THRESHOLD text_like_count{"noise_text_like_count", 5};  // so many letter-like clumps make a text

// Shares of the body text's height, by which other text may be smaller or larger.
DOUBLE_THRESHOLD text_height_tolerance{"noise_text_height_tolerance", 0.5};
DOUBLE_THRESHOLD header_height_share{"noise_header_height_share", 0.72};  // a header or footer is no lower
DOUBLE_THRESHOLD header_min_pixels{"noise_header_min_pixels", 10.0};      // nor lower than so many pixels

// Inches.
DOUBLE_THRESHOLD big_side{"noise_big_side", 1.95};           // a graphic with both sides longer belongs to the content
DOUBLE_THRESHOLD banner_width{"noise_banner_width", 0.7};    // the least size of a logo or banner at the page's edge
DOUBLE_THRESHOLD banner_height{"noise_banner_height", 0.2};  // likewise

DOUBLE_THRESHOLD page_edge_share{"noise_page_edge_share", 0.006};  // of the width, where dirt gathers
DOUBLE_THRESHOLD big_page_share{"noise_big_page_share", 0.5};      // a region that covers more is the page itself
DOUBLE_THRESHOLD dense_fill{"noise_dense_fill", 0.6};              // share of ink from which a region is a dark border
DOUBLE_THRESHOLD smooth_outline_share{"noise_smooth_outline_share", 0.6};  // printed shapes are smooth, and dirt is not

const POLY_REGN* frame_around(const POLY_REGN& region) {
  for (POLY_BASE* node = region.parent; node; node = node->parent) {
    if (region_of_type(node, REGN_TYPE::BOXR) || region_of_type(node, REGN_TYPE::CTAB)) return node->as<POLY_REGN>();
  }
  return nullptr;
}

struct OutlineShapes {
  int all = 0;
  int smooth = 0;
};

OutlineShapes count_step_outline_shapes(const POLY_BASE& root) {
  OutlineShapes shapes;
  for_each_in_tree(root, [&](const POLY_BASE& node) {
    if (!node.is_step()) return;
    ++shapes.all;
    if (node.shape_metric() == POLY_SHAPE::smooth) ++shapes.smooth;
  });
  return shapes;
}

bool is_one_row(const TEXT_LINE_LIST& lines) {
  constexpr double min_overlap = 0.8;
  const auto starts_new_row = [](const TEXT_LINE& a, const TEXT_LINE& b) {
    return a.box.v_overlap(b.box) < min_overlap * std::min(a.box.height(), b.box.height());
  };
  return !lines.empty() && std::ranges::adjacent_find(lines, starts_new_row) == lines.end();
}

// The dash of "9 — 4" and the bars of "A = B" lie between taller letters.
bool is_sign_between_letters(const CLUMP& flat, const CLUMP_LIST& line) {
  const auto is_letter_in_row = [&](const I2BOX& box) {
    return box.top < flat.box.top && box.bottom > flat.box.bottom && box.height() >= 2 * flat.box.height();
  };
  bool follows_letter = false;
  bool precedes_letter = false;
  for (const CLUMP& clump : line) {
    if (!is_letter_in_row(clump.box)) continue;
    follows_letter |= clump.box.right <= flat.box.left;
    precedes_letter |= clump.box.left >= flat.box.right;
  }
  return follows_letter && precedes_letter;
}

// The edge of a sheet comes as flat slivers.
bool has_slivers(const TEXT_LINE& line, int max_width) {
  constexpr int too_many = 3;
  if (!bk_line(line)) return false;
  const CLUMP_LIST& clumps = bk_line(line)->clumps;
  int flat = 0;
  for (const CLUMP& clump : clumps) {
    if (clump.box.width() <= 2 * clump.box.height() || is_sign_between_letters(clump, clumps)) continue;
    if (clump.box.width() > max_width || ++flat == too_many) return true;
  }
  return false;
}

bool is_nil_sign(const CLUMP& clump) { return clump.flag(CLUMP_FLAGS::nil_sign); }
bool is_letter_or_digit(const CLUMP& clump) { return clump.first_choice() && ChrUIsAlNum(clump.first_char()); }

template <class Predicate>
bool holds_only(const POLY_REGN& region, Predicate is_wanted) {
  for (const BK_LINE& line : bk_lines(region.textlines)) {
    if (!std::ranges::all_of(line.clumps, is_wanted)) return false;
  }
  return true;
}

// Whether their heads and feet lie on the same lines.
bool are_level(std::span<const I2BOX> characters) {
  const I2BOX& first = characters.front();
  const int tolerance = first.height() / 8;
  return std::ranges::all_of(characters, [&](const I2BOX& box) {
    return std::abs(box.top - first.top) <= tolerance && std::abs(box.bottom - first.bottom) <= tolerance;
  });
}

// Such as "7" or "9 — 4". The 1 of "12" may still pass for an l, and the 0 of "10" for an O. A lone 1 may be a scratch,
// but several characters that are level are none.
bool is_number(const POLY_REGN& region) {
  constexpr std::size_t max_digits = 6;
  if (!is_one_row(region.textlines)) return false;
  std::vector<I2BOX> digits;
  bool has_sure_digit = false;
  for (const BK_LINE& line : bk_lines(region.textlines)) {
    for (const CLUMP& clump : line.clumps) {
      if (is_one_of(clump.first_char(), u"0123456789lIoO")) {
        digits.push_back(clump.box);
        has_sure_digit |= is_one_of(clump.first_char(), u"023456789");
      } else if (!is_sign_between_letters(clump, line.clumps)) {
        return false;
      }
    }
  }
  return digits.size() <= max_digits && (has_sure_digit || (digits.size() > 1 && are_level(digits)));
}

class ContentBox {
 public:
  ContentBox(const I2BOX& start, int width, int height, int resolution)
      : box_(start), width_(width), height_(height), dpi_(resolution) {}

  const I2BOX& box() const { return box_; }

  void add_set_aside_zones(const POLY_BASE_ILIST& others) { add_if(others, is_set_aside_zone); }

  void add_body_text(const POLY_BASE_ILIST& text) {
    constexpr int standard_width = 2480;  // A4 at 300 dpi
    const int limit = width_ >= standard_width ? body_tally.value() : 0;
    for (const POLY_REGN& region : only<POLY_REGN>(text)) {
      half_best_tally_ = std::max(half_best_tally_, region.text_tally / 2);
    }
    for (const POLY_REGN& region : only<POLY_REGN>(text)) {
      const bool among_the_best = has_little_text() && region.text_tally >= half_best_tally_;
      if (region.text_tally <= limit && !is_forced_text(region) && !among_the_best) continue;
      add_with_frame(region);
      min_text_ = std::min(min_text_, typical_height_of(region));
      max_text_ = std::max(max_text_, typical_height_of(region));
    }
  }

  void add_headers_and_footers(const POLY_BASE_ILIST& text) {
    const double margin = page_edge_share * width_;
    add_if(text, [&](const POLY_REGN& region) {
      return region.box.height() > header_height_share * min_text_ && region.box.left > margin &&
             region.box.right < width_ - margin && is_headerfooter_text(region, box_, dpi_ / 5, side_margin());
    });
  }

  // Each is judged against the box as it was before any of them.
  void add_near_or_big_graphics(const POLY_BASE_ILIST& others) {
    I2BOX graphics;
    for (const POLY_REGN& region : only<POLY_REGN>(others)) {
      if (region.type == REGN_TYPE::BOXR && region.box == I2BOX(0, 0, width_, height_)) continue;
      const bool is_near = !is_plain_noise(region) && distance_to(region.box.centre()) <= edge_distance(region.box);
      if (is_near || is_forced_graphic(region) || is_forced_table(region) || is_big(region.box)) graphics |= region.box;
    }
    box_ |= graphics;
  }

  void add_outlying_text(const POLY_BASE_ILIST& text) {
    for (const POLY_REGN& region : only<POLY_REGN>(text)) {
      if (continues_column(region)) add_with_frame(region);
    }
    for (const POLY_REGN& region : only<POLY_REGN>(text)) {
      if (resembles_body(region)) add_with_frame(region);
    }
  }

  void add_illustrations(const POLY_BASE_ILIST& others) {
    add_if(others, [&](const POLY_REGN& region) { return is_banner(region.box); });
    add_if(others, [&](const POLY_REGN& region) { return !box_.contains(region.box) && is_drawing(region); });
    add_if(others, [&](const POLY_REGN& region) { return is_wide_and_dense(region); });
  }

  void add_remaining_text(const POLY_BASE_ILIST& text, ParseFlags flags) {
    constexpr int overhang = 4;
    const I2BOX reach = box_.grown(overhang, overhang);
    add_if(text, [&](POLY_REGN& region) {
      return !box_.contains(region.box) &&
             (reach.contains(region.box) || is_text_like_region(region, text_like_count, flags.any()));
    });
  }

  // The line numbers of a poem, or the few entries of a table's last column, are too short to count as text. Dirt
  // neither reads as letters or digits nor keeps to the rows, and scraps of the facing page lie closer to the edge.
  // That a dash stands in a row is known.
  void add_entries_beside_rows(const POLY_BASE_ILIST& text) {
    const auto is_sound = [](const CLUMP& clump) { return is_letter_or_digit(clump) || is_nil_sign(clump); };
    add_if(text, [&](const POLY_REGN& region) {
      return !box_.contains(region.box) && 2 * horizontal_margin(region.box) > dpi_ && holds_only(region, is_sound) &&
             (holds_only(region, is_nil_sign) || is_column_of_characters(region, text));
    });
  }

  // A page number, the score at the head of a report or the one word on a button need not be in line with the text, and
  // are too short to count as such. Scraps at the edge of the sheet read as digits and letters too.
  void add_short_texts_apart(const POLY_BASE_ILIST& text) {
    const int min_height = static_cast<int>(header_height_share * min_text_);
    add_if(text, [&](const POLY_REGN& region) {
      return 3 * edge_distance(region.box) > dpi_ && region.box.height() > min_height &&
             (is_number(region) || (is_one_row(region.textlines) && reads_as_label(region)));
    });
  }

 private:
  template <class Predicate>
  void add_if(const POLY_BASE_ILIST& regions, Predicate belongs) {
    for (POLY_REGN& region : only<POLY_REGN>(regions)) {
      if (belongs(region)) box_ |= region.box;
    }
  }

  void add_with_frame(const POLY_REGN& region) {
    box_ |= region.box;
    if (const POLY_REGN* frame = frame_around(region)) box_ |= frame->box;
  }

  bool has_little_text() const { return half_best_tally_ <= body_tally; }
  int side_margin() const { return dpi_ / 15; }
  int horizontal_margin(const I2BOX& box) const { return std::min<int>(box.left, width_ - box.right); }
  int vertical_margin(const I2BOX& box) const { return std::min<int>(box.top, height_ - box.bottom); }
  int edge_distance(const I2BOX& box) const { return std::min(horizontal_margin(box), vertical_margin(box)); }

  int distance_to(I2COORD point) const {
    const int dx = -box_.h_overlap({point, point});
    const int dy = -box_.v_overlap({point, point});
    return dx == 0 || dy == 0 ? std::max(dx, dy) : std::min(dx, dy);
  }

  bool is_big(const I2BOX& box) const {
    return std::min(box.width(), box.height()) > big_side * dpi_ ||
           (box.height() > big_page_share * height_ && box.width() > big_page_share * width_);
  }

  bool continues_column(const POLY_REGN& region) const {
    const I2BOX& box = region.box;
    const int tally = region.text_tally;
    if (box.right <= box_.left || box.left >= box_.right || box.height() <= 0) return false;
    if (tally < min_tally || typical_height_of(region) < (1 - text_height_tolerance) * min_text_) return false;

    const bool is_far = box_.top - box.bottom >= 2 * box.top || box.top - box_.bottom >= height_ - box.bottom;
    if (is_far && (typical_height_of(region) < (1 + text_height_tolerance) * min_text_ || tally < short_text_tally)) {
      return false;
    }
    return tally > std::max(box.width() / box.height() - 1, 0) * tally_per_square;
  }

  bool resembles_body(const POLY_REGN& region) const {
    const I2BOX& box = region.box;
    if ((box.bottom < box_.top || box.top > box_.bottom) && region.text_tally <= outlying_tally) return false;
    if (box_.left - box.right >= box.left || box.left - box_.right >= width_ - box.right) return false;

    const double needed =
        has_little_text() ? half_best_tally_ * short_text_tally / body_tally : short_text_tally.value();
    return region.text_tally >= static_cast<int>(needed) &&
           typical_height_of(region) >= (1 - text_height_tolerance) * min_text_ &&
           typical_height_of(region) <= (1 + text_height_tolerance) * max_text_;
  }

  bool has_banner_size(const I2BOX& box) const {
    return box.width() > banner_width * dpi_ && box.height() > banner_height * dpi_;
  }

  bool is_banner(const I2BOX& box) const {
    constexpr double min_vertical_margin = 0.7;  // in least banner heights
    const int margin = horizontal_margin(box);
    return has_banner_size(box) && (margin > box.height() || margin + box.width() > width_ / 2) &&
           vertical_margin(box) > min_vertical_margin * banner_height * dpi_;
  }

  bool is_drawing(const POLY_REGN& region) const {
    constexpr int min_smooth_outlines = 11;
    if (2 * std::min(region.box.width(), region.box.height()) <= dpi_) return false;
    const OutlineShapes shapes = count_step_outline_shapes(region);
    return shapes.smooth >= min_smooth_outlines && shapes.smooth > smooth_outline_share * shapes.all;
  }

  bool is_wide_and_dense(const POLY_REGN& region) const {
    const I2BOX& box = region.box;
    if (!is_graphic(region)) return false;
    if (!has_banner_size(box) || box.width() <= big_side * dpi_ || box.width() <= big_page_share * width_) return false;
    const int ink = region.full_area();
    return ink > dense_fill * box.area() || (edge_distance(box) > side_margin() && ink > box.area() / 2);
  }

  I2BOX box_;
  int width_;
  int height_;
  int dpi_;
  int half_best_tally_ = 0;
  int min_text_ = max_coordinate;  // the heights of the body text
  int max_text_ = 0;
};

}  // namespace

void expand_page_content_box(int width, int height, int resolution, const POLY_BASE_ILIST& text_regions,
                             const POLY_BASE_ILIST& other_regions, ParseFlags flags, I2BOX& box) {
  ContentBox content(box, width, height, resolution);
  if (flags.has(ParseFlag::around_existing_zones)) content.add_set_aside_zones(other_regions);
  content.add_body_text(text_regions);
  content.add_headers_and_footers(text_regions);
  content.add_near_or_big_graphics(other_regions);
  content.add_outlying_text(text_regions);
  content.add_illustrations(other_regions);
  content.add_remaining_text(text_regions, flags);
  content.add_entries_beside_rows(text_regions);
  content.add_short_texts_apart(text_regions);
  box = content.box();
}

bool is_headerfooter_text(const POLY_REGN& region, const I2BOX& box, int band, int side) {
  const I2BOX& text = region.box;
  if (!is_one_row(region.textlines) || text.height() < header_min_pixels) return false;
  if (text.top > box.top + band && text.bottom < box.bottom - band) return false;

  const int tolerance = 4 * side;
  const bool is_aligned = text.left <= box.left + tolerance || text.right >= box.right - tolerance ||
                          std::abs(box.left + box.right - text.left - text.right) <= tolerance;
  return is_aligned && !has_slivers(*region.textlines.front(), side);
}

}  // namespace zelk
