// Dots are taken only where the context shows that they are no specks: after a word, or over an "i". Of dots and
// strokes the smallest count, since those are the ones that must be spared.

#include "engine/layout/words/noise/dot_measures.h"

#include <algorithm>
#include <cstdlib>
#include <numeric>
#include <span>
#include <vector>

#include "engine/geometry/outline/chain_outline.h"
#include "engine/layout/records/region_record.h"
#include "engine/model/clump/candidate.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

DOUBLE_THRESHOLD final_stop_gap{"noise_final_stop_gap", 2.0};    // in its own widths
DOUBLE_THRESHOLD noisy_tiny_rate{"noise_noisy_tiny_rate", 0.3};  // specks for each clump that make print noisy
// Of a dot's area to that which the strokes suggest.
DOUBLE_THRESHOLD max_dot_ratio{"noise_max_dot_ratio", 2.3};      // a larger dot is a blot...
DOUBLE_THRESHOLD large_dot_ratio{"noise_large_dot_ratio", 1.3};  // ...and is taken for a dot of this size
DOUBLE_THRESHOLD min_dot_ratio{"noise_min_dot_ratio", 0.001};    // a smaller dot is a speck

// It sets the least ink in three places: each dot of a colon, a dot that is sampled, and an
// outline that counts as big.
constexpr int min_dot_area = 3;
constexpr int max_dot_area = 98;
constexpr std::size_t max_dots = 50;  // that a mean is taken of

using Dots = std::vector<const POLY_BASE*>;

// Gathered over one region by measure_dots_and_strokes and reduced to means only after the last
// clump.
struct Samples {
  std::vector<double> dot_areas;
  std::vector<double> strokes;
  std::vector<double> i_strokes;  // less exact, because of the dot
  int big_outlines = 0;
};

// Areas carry a sign, so the size is taken without it.
int ink_of(const POLY_BASE& outline) { return std::abs(outline.full_area()); }
// A 7 by 3 box is flat, a 6 by 3 box is not.
bool is_flat(const I2BOX& box) { return box.width() > 2 * box.height(); }
bool is_alphanumeric(const CLUMP* clump) { return clump && ChrUIsAlNum(clump->first_char()); }

// Null at the start of the line and after a space, which is_alphanumeric turns into a refusal.
const CLUMP* attached_before(const CLUMP& clump) {
  const CLUMP* before = clump.previous();
  return before && !before->is_space() ? before : nullptr;
}

// Looks past one space, so that the gap to the next word can be measured; null at the end of the
// line.
const CLUMP* ink_after(const CLUMP& clump) {
  const CLUMP* after = clump.next();
  return after && after->is_space() ? after->next() : after;
}

// Low and small, after a word and nearer to it than to the next.
bool is_full_stop(const CLUMP& clump, int gap_allowance) {
  const I2BOX& box = clump.box;
  const Sublines& lines = clump.sublines;
  const CLUMP* before = attached_before(clump);
  // Rows count downwards. With the baseline at 100 and a height of 4, the top must be above 100
  // and the bottom below 96.
  const bool on_baseline = box.top < lines.baseline && box.bottom > lines.baseline - box.height();
  // This also turns away a null neighbour, which the next line would follow. With an x-height of
  // 20, a height of 9 passes and 10 does not.
  if (!is_alphanumeric(before) || !on_baseline || 2 * box.height() >= lines.x_height()) return false;

  const int gap = box.left - before->box.right;
  const CLUMP* after = ink_after(clump);
  // With nothing behind it to compare, the gap is held against the width: at the default of 2.0, a
  // stop 3 wide may stand 5 from its word but not 6.
  if (!after) return gap < final_stop_gap * box.width();
  // With an allowance of 2, a gap of 4 before and 3 after still passes, as 5 > 4; with 0 it fails.
  return after->box.left - box.right + gap_allowance > gap && is_alphanumeric(after);
}

bool is_colon(const CLUMP& clump) {
  if (clump.outlines.size() != 2 || !is_alphanumeric(attached_before(clump))) return false;
  const I2BOX& one = clump.outlines.front()->box;
  const I2BOX& other = clump.outlines.back()->box;
  // The two must share no row but some column, so one stands above the other, and both must reach
  // into the band between x-line and baseline.
  return one.v_overlap(other) <= 0 && one.h_overlap(other) > 0 &&
         std::ranges::all_of(clump.outlines, [&](const POLY_BASE& dot) {
           return ink_of(dot) >= min_dot_area && dot.box.top < clump.sublines.baseline &&
                  dot.box.bottom > clump.sublines.x_line;
         });
}

bool is_dot_of_i(const POLY_BASE& accent, const CLUMP& letter) {
  constexpr int max_widths_per_letter = 5;
  constexpr double stem_left = 0.3;  // this and the next in the letter's widths
  constexpr double stem_right = 0.7;
  const I2BOX& dot = accent.box;
  const int width = letter.box.width();
  // For a letter 20 wide, a dot 4 wide is refused and one 5 wide passes.
  if (is_flat(dot) || max_widths_per_letter * dot.width() <= width || ink_of(accent) < 2) return false;
  const bool over_stem =
      dot.left < letter.box.left + stem_right * width && dot.right > letter.box.left + stem_left * width;
  // In a letter that starts at 100 and is 10 wide, the dot must begin before 107 and end beyond
  // 103. A slanted letter is let off, since its dot sits to the side of the stem.
  return over_stem || letter.evaluate_italic_vect().x != 0;
}

const POLY_BASE* accent_of(const CLUMP& clump) { return clump.groups.front()->loose_accents().first; }

// An empty result matters to the caller too, which then counts the clump's outlines among the tiny
// ones. With an x-height of 28 a full stop must be at least 3 high, as 14 * 2 is not above 28.
Dots dots_of(const CLUMP& clump) {
  constexpr int stop_gap_allowance = 2;
  constexpr int min_stops_per_xheight = 14;
  const char16_t ch = clump.first_char();
  if (ch == u'.' && !clump.outlines.empty() && is_full_stop(clump, stop_gap_allowance) &&
      min_stops_per_xheight * clump.box.height() > clump.sublines.x_height()) {
    return {clump.first_outline()};
  }
  if (ch == u':' && is_colon(clump)) return {clump.outlines.front(), clump.outlines.back()};
  if (const POLY_BASE* accent = ch == u'i' ? accent_of(clump) : nullptr; accent && is_dot_of_i(*accent, clump)) {
    return {accent};
  }
  return {};
}

// Of all the strokes of an l, r, n or u.
double stroke_length(char16_t letter, const I2BOX& box) {
  constexpr double arm_of_r = 0.7;    // in widths
  constexpr double stems_of_n = 1.6;  // in heights
  if (letter == u'l') return box.height();
  return letter == u'r' ? box.height() + arm_of_r * box.width() : stems_of_n * box.height() + box.width();
}

// A stroke's width is the letter's ink over the length of its strokes.
void add_stroke(const CLUMP& clump, Samples& samples) {
  constexpr double i_gap_allowance = 1.15;  // for the white between stem and dot
  const char16_t ch = clump.first_char();
  // The empty box is turned away because its height is divided by below.
  if (!is_one_of(ch, u"ilnur") || clump.box.is_empty()) return;
  const double ink = std::abs(clump.area());
  if (ch == u'i') {
    // The height spans stem, gap and dot, which makes the quotient too thin. An "i" without a
    // separate accent gives no sample.
    if (accent_of(clump)) samples.i_strokes.push_back(i_gap_allowance * ink / clump.box.height());
  } else if (ink > 0) {
    samples.strokes.push_back(ink / stroke_length(ch, clump.box));
  }
}

double mean_of(std::span<const double> values) {
  return values.empty() ? 0 : std::accumulate(values.begin(), values.end(), 0.0) / static_cast<double>(values.size());
}

// Takes a copy to sort, so the caller's samples keep their order; asking for more than there are
// returns them all.
std::vector<double> smallest(std::vector<double> values, std::size_t count) {
  std::ranges::sort(values);
  values.resize(std::min(count, values.size()));
  return values;
}

double stroke_width(const Samples& samples) {
  constexpr std::size_t wanted = 6;
  constexpr std::size_t enough = 3;
  std::vector<double> widths = smallest(samples.strokes, wanted);
  // Two widths from the other letters are topped up with as many as four from "i". With no samples
  // at all the result is 0, which checked_against_strokes takes as no evidence.
  if (widths.size() < enough) {
    for (const double width : smallest(samples.i_strokes, wanted - widths.size())) widths.push_back(width);
  }
  return mean_of(widths);
}

// The more dots there are, the smaller the share of them that is needed.
double mean_small_dot(const std::vector<double>& areas) {
  constexpr std::size_t few = 3;
  constexpr std::size_t some = 10;
  constexpr std::size_t min_of_many = 6;
  const std::size_t count = areas.size();
  // Needs at least one area, which dot_area sees to.
  if (count <= few) return std::ranges::min(areas);
  // Of 7 dots the 3 smallest count, of 11 the 6 smallest, of 80 the 8 smallest, and of 600 no more
  // than 50.
  return mean_of(smallest(areas, count <= some ? count / 2 : std::clamp(count / some, min_of_many, max_dots)));
}

// The very smallest are likely to be specks after all.
double mean_small_dot_in_noise(const std::vector<double>& areas) {
  constexpr std::size_t too_few_to_choose = 20;
  constexpr std::size_t suspects = 3;
  if (areas.size() <= too_few_to_choose) return mean_of(areas);
  // At least 21 areas get here, so 10 or more are kept and 7 or more remain once the suspects are
  // dropped. Of 200 areas, 50 are kept and 47 averaged.
  const std::vector<double> small = smallest(areas, std::min(areas.size() / 2, max_dots));
  return mean_of(std::span(small).subspan(suspects));
}

double dot_area(const std::vector<double>& areas, const POLY_REGN& region) {
  constexpr double min_typical = 4;
  constexpr double dots_per_square_xheight = 25;
  // An x-height of 20 suggests 16; one of 8 would give 2.56 and is raised to 4.
  const double typical = std::max(min_typical, region.xheight * region.xheight / dots_per_square_xheight);
  if (areas.empty()) return typical;
  const double measured =
      region.tiny_outline_rate >= noisy_tiny_rate ? mean_small_dot_in_noise(areas) : mean_small_dot(areas);
  // A lone dot is weak evidence: where 16 is typical, a single dot of 7 gives way to it, while one
  // of 8 stands.
  return areas.size() == 1 && typical > 2 * measured ? typical : std::max<double>(measured, min_dot_area);
}

double checked_against_strokes(double dot, double stroke) {
  constexpr double thinnest_stroke = 1.2;
  constexpr double small_dot_ratio = 0.6;
  constexpr double dot_per_square_stroke = 0.9;
  // With the default ratios, a stroke of 4 leads to 14.4, so a dot of 40 exceeds 33.12 and is
  // replaced by 18.72.
  const double expected = dot_per_square_stroke * stroke * stroke;
  if (stroke <= thinnest_stroke) return dot;
  if (dot > max_dot_ratio * expected) return large_dot_ratio * expected;
  return dot < min_dot_ratio * expected ? small_dot_ratio * expected : dot;
}

// Those up to the extent that nearly all have.
int typical_tiny_count(const TinyOutlines& tiny) {
  constexpr int nearly_all_percent = 97;
  const int all = tiny.up_to(TinyOutlines::max_extent);
  for (int extent = 2; extent < TinyOutlines::max_extent; ++extent) {
    // If 90 of 100 are within 2 and 98 within 3, the answer is 98. Without any tiny outlines the
    // first round returns 0.
    if (100 * tiny.up_to(extent) >= nearly_all_percent * all) return tiny.up_to(extent);
  }
  return all;
}

const POLY_BASE* plain_dot_of(const CLUMP& clump) {
  if (clump.first_char() == u'i') {
    const POLY_BASE* accent = accent_of(clump);
    return accent && !is_flat(accent->box) ? accent : nullptr;
  }
  if (clump.first_char() != u'.' || !attached_before(clump)) return nullptr;
  // Within a leader the neighbour is itself a dot, which is_full_stop would refuse, so the flag is
  // asked first.
  return clump.flag(CLUMP_FLAGS::row_repeat) || is_full_stop(clump, 0) ? clump.first_outline() : nullptr;
}

}  // namespace

void TinyOutlines::add(const CLUMP& clump) {
  for (const POLY_BASE& outline : clump.outlines) {
    // The longer side decides: an outline of 2 by 4 counts under 4. Anything larger is left out.
    const int extent = std::max(outline.box.width(), outline.box.height());
    if (extent >= 1 && extent <= max_extent) ++by_extent[extent - 1];
  }
}

// The extent must lie between 0 and max_extent, or the sum runs outside the array.
int TinyOutlines::up_to(int extent) const { return std::accumulate(by_extent.begin(), by_extent.begin() + extent, 0); }

TinyOutlines measure_dots_and_strokes(POLY_REGN& region) {
  constexpr std::size_t convincing_dots = 11;
  TinyOutlines tiny;
  Samples samples;
  for (const CLUMP& clump : region.clumps) {
    if (clump.is_space()) continue;
    ++tiny.clump_count;
    for (const POLY_BASE& outline : clump.outlines) samples.big_outlines += ink_of(outline) >= min_dot_area;
    add_stroke(clump, samples);

    const Dots dots = dots_of(clump);
    if (dots.empty()) tiny.add(clump);
    for (const POLY_BASE* dot : dots) {
      // A dot outside these limits gives no sample, yet its clump stays out of the tiny count.
      if (const int area = ink_of(*dot); area >= min_dot_area && area <= max_dot_area) {
        samples.dot_areas.push_back(area);
      }
    }
  }

  // At least 1, so that a region without clumps does not divide by zero.
  const auto clumps = static_cast<float>(std::max(tiny.clump_count, 1));
  // Must be set before dot_area is called, which reads it to choose between the two means.
  region.tiny_outline_rate = static_cast<float>(typical_tiny_count(tiny)) / clumps;
  region.big_outline_rate = static_cast<float>(samples.big_outlines) / clumps;
  region.stroke_width = static_cast<float>(stroke_width(samples));
  const double dot = dot_area(samples.dot_areas, region);
  // Eleven dots or more speak for themselves; fewer are checked against the stroke width set just
  // above.
  region.dot_area = static_cast<float>(
      samples.dot_areas.size() < convincing_dots ? checked_against_strokes(dot, region.stroke_width) : dot);
  return tiny;
}

bool DotSizes::add(const CLUMP& clump) {
  const POLY_BASE* dot = plain_dot_of(clump);
  if (!dot) return false;
  widths_ += dot->box.width();
  heights_ += dot->box.height();
  ++count_;
  return true;
}

// Compares the sums, not each dot's sides: dots of 3 by 5 and 5 by 3 give 8 / 2 = 4, not 5.
double DotSizes::mean() const { return count_ > 0 ? static_cast<double>(std::max(widths_, heights_)) / count_ : 0; }

void measure_region_dot_size(POLY_BASE_ILIST& regions) {
  for (POLY_REGN& region : only<POLY_REGN>(regions)) {
    DotSizes dots;
    for (const BK_LINE& line : bk_lines(region.textlines)) {
      for (const CLUMP& clump : line.clumps) dots.add(clump);
    }
    // A region without dots gets 0, which replaces what it held.
    region.dot_size = static_cast<float>(dots.mean());
  }
}

}  // namespace zelk
