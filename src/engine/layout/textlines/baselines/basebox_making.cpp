// Makes the clumps of a line glyph-sized, and gives each a basebox: rules and dust are set aside, pieces are merged,
// and a run of touching letters counts as several.

#include <algorithm>

#include "engine/layout/records/clump_heights.h"
#include "engine/layout/records/line_record.h"
#include "engine/layout/records/line_tunables.h"
#include "engine/run/global_info.h"
#include "host/base/arithmetic.h"
#include "host/image/pixels.h"
#include "host/language/character_classes.h"
#include "host/page/page_characters.h"

namespace zelk {
namespace {

// A wide clump is cut into slices this wide, in text heights.
DOUBLE_THRESHOLD bkline_slice_width{"bkline_slice_width", 0.75};

constexpr int arabic_wide_factor = 5;  // Whole words are one clump.
constexpr double max_leader_dot_aspect = 1.5;

bool is_glyph_high(const CLUMP& clump, int height) {
  return clump.box.height() > dblmuldbl(bkline_small_factor, height);
}
bool is_too_tall(const CLUMP& clump, int height) { return clump.box.height() > dblmuldbl(bkline_tall_factor, height); }

// Glyphs lie above or below it, as with an underline.
bool is_stacked(const CLUMP& clump, const CLUMP_LIST& clumps, int height) {
  return std::ranges::any_of(clumps, [&](const CLUMP& other) {
    const int overlap = other.box.h_overlap(clump.box);
    return &other != &clump && overlap > 0 && is_glyph_high(other, height) &&
           2 * overlap >= std::min(clump.box.width(), other.box.width());
  });
}

bool page_has_macrons() {
  return !GlobalInfo::thePage || ChrPageIsEnabled(GlobalInfo::thePage, U2I(u'ū'));  // Latvian and Lithuanian
}

// The macron of "ā" in small type is as flat as a piece of a rule, but stands close over a letter.
bool is_flat_accent(const CLUMP& mark, const CLUMP_LIST& clumps, int height) {
  constexpr double min_width = 0.35;  // in text heights, like the next; dust is narrower
  constexpr double max_gap = 0.4;
  const I2BOX& box = mark.box;
  return box.width() >= min_width * height && std::ranges::any_of(clumps, [&](const CLUMP& letter) {
           const int gap = letter.box.top - box.bottom;
           return gap >= 0 && gap <= max_gap * height && is_glyph_high(letter, height) &&
                  2 * letter.box.h_overlap(box) >= box.width() && 2 * box.width() <= 3 * letter.box.width();
         });
}

// Once its figures have been set aside, a large "8.49" amid small print would be measured by its point alone, and that
// would then pass for a bullet.
bool are_points_of_large_print(const BK_LINE& line, int height) {
  const auto is_letter = [](const CLUMP& clump) { return ChrUIsAlNum(clump.first_char()); };
  const auto is_large_letter = [&](const CLUMP& clump) { return is_letter(clump) && is_too_tall(clump, height); };
  return std::ranges::none_of(line.clumps, is_letter) &&
         std::ranges::count_if(line.aside_odd, is_large_letter) > line.clumps.size();
}

void set_odd_clumps_aside(BK_LINE& line, int height, bool arabic, int resolution) {
  const bool has_macrons = page_has_macrons();
  const float wide = dblmuldbl(arabic ? arabic_wide_factor : bkline_wide_factor.value(), height);
  line.aside_odd.splice_back(line.clumps.extract_if([&](const CLUMP& clump) {
    if (clump.flag(CLUMP_FLAGS::nil_sign)) return false;
    const bool is_flat = clump.box.height() <= dblmuldbl(bkline_flat_factor, height);
    return is_too_tall(clump, height) || (is_flat && !(has_macrons && is_flat_accent(clump, line.clumps, height))) ||
           (clump.box.width() > wide && is_stacked(clump, line.clumps, height));
  }));
  if (!line.clumps.empty() && !are_points_of_large_print(line, height)) return;

  // A line of nothing but tall clumps is large print.
  line.add_clumps(line.aside_odd.extract_if([&](const CLUMP& clump) {
    return is_too_tall(clump, height) && clump.box.height() < max_glyph_inches * resolution;
  }));
}

void add_slices(BK_LINE& line, CLUMP& clump, int count, bool arabic) {
  const int step = std::max(1, clump.box.width() / std::max(1, count));
  for (int left = clump.box.left, right = 0; left < clump.box.right; left = right) {
    right = clump.box.right - (left + step) < step / 2 ? clump.box.right : left + step;
    I2BOX part;
    arabic ? clump.sub_box_lrchop_arabic(left, right, part) : clump.sub_box_lrchop(left, right, part);
    if (part.is_unset()) continue;

    BASEBOX& slice = *line.baseboxes.emplace_back();
    slice.box = part;
    slice.clump = &clump;
    slice.set_flag(BASEBOX_FLAGS::slice);
    if (arabic) slice.set_piece_class(clump);
  }
}

bool is_leader_dot(const CLUMP& clump) {
  return clump.flag(CLUMP_FLAGS::row_repeat) && max_leader_dot_aspect * clump.box.height() > clump.box.width();
}

}  // namespace

int BK_LINE::create_baseboxes(PIXELS& image, CLASSAPI* classifier, int typical_height, ParseFlags flags) {
  const bool arabic = flags.has(ParseFlag::arabic);
  int height = typical_height;
  if (!height_words.empty()) height = std::max(height, static_cast<int>(height_words.front()->xheight + 0.5));

  baseboxes.clear();
  set_odd_clumps_aside(*this, height, arabic, image.y_resolution());
  merge_overlapping_clumps(image, classifier, height);

  const bool all_small = std::ranges::none_of(clumps, [&](const CLUMP& clump) { return is_glyph_high(clump, height); });
  int slices = 0;
  for (CLUMP& clump : clumps) {
    if (clump.flag({CLUMP_FLAGS::subscript, CLUMP_FLAGS::superscript})) continue;
    const int size = std::max({height, clump.box.height(), 2});
    if (clump.box.width() > dblmuldbl(bkline_wide_factor, size) && !clump.flag(CLUMP_FLAGS::fixed_pitch)) {
      const int count = static_cast<int>(clump.box.width() / dblmuldbl(bkline_slice_width, size));
      add_slices(*this, clump, count, arabic);
      slices += count;
    } else if (all_small || is_glyph_high(clump, height) || is_leader_dot(clump)) {
      baseboxes.emplace_back(clump);
    }
  }
  return slices;
}

}  // namespace zelk
