// The scraps of a curve are set as text where they look like letters. As zones of their own they would stand scattered
// between the paragraphs. The names on a map, the words of a diagram and the figures along an axis are text, as far as
// they surely read as such.
#include "engine/layout/regions/boxing/trimming/swallowing.h"

#include <algorithm>
#include <cstdlib>

#include "engine/layout/records/region_lines.h"
#include "engine/layout/records/region_relations.h"
#include "engine/layout/regions/boxing/tunables.h"
#include "host/base/arithmetic.h"

namespace zelk {
namespace {

constexpr int max_clumps_per_height = 4;
// The rows that two lines of text may share: of their summed heights, and of their common width.
constexpr double shared_rows_by_height = 0.07;
constexpr double shared_rows_by_width = 0.015;

// Two lines that are both 30 high and share 400 columns need more than 4.2 rows in common by
// height and more than 6 by width, so 7 rows are enough. Both must have a BK_LINE, and these must
// share columns too.
bool overlap_strongly(const TEXT_LINE& a, const TEXT_LINE& b) {
  const int rows = a.box.v_overlap(b.box);
  return a.box.overlaps(b.box) && rows > shared_rows_by_height * (a.box.height() + b.box.height()) &&
         rows > shared_rows_by_width * a.box.h_overlap(b.box) && bk_line(a) && bk_line(b) &&
         bk_line(a)->h_overlap(*bk_line(b)) > 0;
}

// More than one clump at an end lies beyond the fitted baseline.
bool baseline_falls_short(const TEXT_LINE& line, const CLUMP_LIST& clumps) {
  // Looks up the second clump from either end, so the caller must make sure that there are at
  // least two. A line without a fitted baseline does not count as short.
  const BSPLINE& baseline = line.baseline;
  if (baseline.count == 0) return false;
  const BEZIER& last = baseline.segments[baseline.count - 1];
  return baseline.segments[0].points[0].x > clumps.begin()[1]->box.left ||
         last.points[last.last].x < clumps.last()[-1]->box.right;
}

struct LineEvidence {
  int pairs = 0;
  int overlapping_pairs = 0;
  int blobs = 0;
  int strokes = 0;
  bool crowded = false;
  bool short_baseline = false;

  bool is_clearly_no_text() const {
    constexpr int pairs_per_overlap = 8;
    constexpr int blobs_per_stroke = 5;
    // Both signs are needed. With 80 pairs it takes 11 that overlap, as 88 is more than 80; with
    // 10 strokes it takes 51 blobs.
    return pairs_per_overlap * overlapping_pairs > pairs && blobs > blobs_per_stroke * strokes;
  }
  bool is_doubtful() const {
    return overlapping_pairs > 0 || short_baseline || strokes < boxize_weak_text_min_clumps || strokes < blobs;
  }
};

LineEvidence examine_lines(const TEXT_LINE_LIST& lines) {
  LineEvidence evidence;
  for (const TEXT_LINE& line : lines) {
    if (const TEXT_LINE* previous = previous_in_list(&line)) {
      // Each line is paired with the one before it, so n lines give n - 1 pairs.
      ++evidence.pairs;
      evidence.overlapping_pairs += overlap_strongly(*previous, line);
    }
    if (!bk_line(line)) continue;
    const CLUMP_LIST& clumps = bk_line(line)->clumps;
    const int count = clumps.size();
    for (const CLUMP& clump : clumps) ++(is_blob(clump) ? evidence.blobs : evidence.strokes);
    // The test for height 0 comes first and guards the division.
    evidence.crowded |= line.box.height() == 0 || count > max_clumps_per_height * line.box.width() / line.box.height();
    evidence.short_baseline |= count >= 3 && baseline_falls_short(line, clumps);
  }
  return evidence;
}

bool is_too_wide_to_swallow(const I2BOX& text, const I2BOX& graphic, int dpi) {
  if (text.width() <= dpi || text.height() <= boxize_wide_text_min_height_inches * dpi) return false;
  // The larger of the two distances by which the text sticks out above or below the graphic;
  // negative if it lies within the graphic's rows.
  const int overhang = std::max(graphic.top - text.top, text.bottom - graphic.bottom);
  return text.width() > boxize_wide_text_inches * dpi || overhang > boxize_wide_text_overhang * text.height();
}

// The smaller the letters, the more evidence it takes to stay text.
int tally_of_sure_text(const POLY_REGN& text, int dpi) {
  const int height = typical_height_of(text);
  // Without a measured height there is nothing to scale by, so a fixed amount is added to the
  // base.
  if (height <= 0 || dpi <= 0) return boxize_text_tally_base + boxize_spacing_term_offset;
  const double inches = static_cast<double>(height) / dpi;
  return boxize_text_tally_base +
         std::max(0, static_cast<int>(boxize_spacing_term_numerator / inches - boxize_spacing_term_offset));
}

bool covers_page(const POLY_REGN& graphic) {
  // The root of the tree stands for the whole page.
  const POLY_BASE* page = &graphic;
  while (page->parent) page = page->parent;
  return graphic.area > boxize_max_swallower_page_share * page->area;
}

}  // namespace

// The three sides may come from different children, and a single child that reaches past all of
// them is enough as well.
bool is_enclosed_by_outlines(const POLY_BASE& graphic, const POLY_REGN& region) {
  const I2BOX& inner = region.box;
  bool left = false;
  bool right = false;
  bool above_or_below = false;
  for (const POLY_BASE& child : graphic.children) {
    const I2BOX& box = child.box;
    above_or_below |= box.h_overlap(inner) > 0 && (box.top < inner.top || box.bottom > inner.bottom);
    left |= box.v_overlap(inner) > 0 && box.left < inner.left;
    right |= box.v_overlap(inner) > 0 && box.right > inner.right;
    if (left && right && above_or_below) return true;
  }
  return false;
}

bool is_graphic_like_text_region(const POLY_REGN& region) {
  if (region.textlines.empty() || region.text_tally < boxize_graphic_like_tally) return true;
  // The tally sets how much proof is needed. Were the weak tally 50, anything above 60 would be
  // text, 51 to 60 would need clear proof against it, and up to 50 a mere doubt would do. Crowded
  // lines settle it in both of the lower ranges.
  if (region.text_tally > 6 * boxize_weak_text_tally / 5) return false;

  const LineEvidence lines = examine_lines(region.textlines);
  if (lines.crowded) return true;
  return region.text_tally > boxize_weak_text_tally ? lines.is_clearly_no_text() : lines.is_doubtful();
}

bool graphic_may_swallow(const POLY_REGN& graphic, const POLY_REGN& text, const TidyPage& page) {
  // These reasons to stay text come before all others, so even a text that is enclosed by outlines
  // is kept if one of them holds.
  if (is_too_wide_to_swallow(text.box, graphic.box, page.dpi) ||
      is_text_like_region(text, boxize_text_like_count, page.is_asian()) || reads_as_label(text)) {
    return false;
  }
  // Here the decision is final: the comparison of areas below is not used for such a page.
  if (page.textual_pdf) return text.text_tally < boxize_weak_text_tally && is_enclosed_by_outlines(graphic, text);
  if (is_enclosed_by_outlines(graphic, text) && is_graphic_like_text_region(text)) return true;

  const int sure_tally = tally_of_sure_text(text, page.dpi);
  if (text.text_tally >= sure_tally || is_forced_text(text) || !text.parent || covers_page(graphic)) return false;
  // The weaker the text, the smaller the graphic may be. With a tally of 10 where 40 would be
  // sure, the graphic needs just over a quarter of the text's area times the factor.
  return static_cast<double>(std::abs(graphic.area)) * sure_tally >
         dblmuldbl(boxize_swallow_area_factor * std::abs(text.area), text.text_tally);
}

void swallow_region(POLY_REGN& graphic, POLY_REGN& region) {
  // The new type marks the region for the passes that still meet it in the page's lists.
  region.type = REGN_TYPE::CGRR;
  graphic.add_child(take_from_list(&region));
}

}  // namespace zelk
