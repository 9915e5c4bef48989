/*
 * Sets varied outlines side by side in ems, then prints and scans them as one image. Each append
 * places a glyph at the pen and moves the pen on. scan maps everything to pixels, rasterises,
 * degrades and binarises it, and if a cut was asked for removes the neighbours again. Since
 * keep_only_last notes the index of the last glyph, it must follow the appends.
 */
#include "training/corpus/specimen.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>

#include "training/corpus/rasteriser.h"

namespace zelk::training {

namespace {

constexpr float skew_deviation = 0.012f;  // radians
constexpr float min_ink_kept = 0.55f;
constexpr float min_height_kept = 0.8f;
constexpr float min_width_kept = 0.72f;
constexpr float far = 100;

// How far a glyph reaches to the right (1) or left (-1), in thin bands from below the descenders upwards.
using Profile = std::array<float, 48>;

Profile profile_of(const std::vector<Contour>& contours, float direction) {
  constexpr float lowest = -0.5f;
  constexpr float band_height = 0.036f;
  Profile profile;
  // Bands without a point keep this value, so they can never decide the gap.
  profile.fill(-far);
  for (const Contour& contour : contours) {
    for (const Point point : contour) {
      // The baseline falls in band 13, as 0.5 / 0.036 is 13.9. Points beyond the range count in
      // the end bands. Only the contours' points are seen, not the edges between them.
      float& reach = profile[std::clamp<int>((point.y - lowest) / band_height, 0, profile.size() - 1)];
      reach = std::max(reach, point.x * direction);
    }
  }
  return profile;
}

// How far `right` must move left to touch `left`; zero when they would pass each other.
float gap_between(const std::vector<Contour>& left, const std::vector<Contour>& right) {
  const Profile ends = profile_of(left, 1);
  const Profile starts = profile_of(right, -1);
  float gap = far;
  // The starts are negated: if one glyph ends at 0.5 and the next starts at 0.6, the band gives
  // 0.6 - 0.5 = 0.1. Glyphs that already overlap give a negative gap.
  for (std::size_t band = 0; band < ends.size(); ++band) gap = std::min(gap, -starts[band] - ends[band]);
  return gap < 0.4f ? gap : 0;
}

bool is_near(const Coverage& own, int x, int y) {
  constexpr int reach = 2;
  for (int row = y - reach; row <= y + reach; ++row)
    for (int column = x - reach; column <= x + reach; ++column)
      if (own.contains(column, row) && own.at(column, row) > 0.1f) return true;
  return false;
}

// Takes the neighbours away as a chop would: between two cuts, and leaving stubs where they touched.
void cut_free(Bitmap& ink, const Coverage& own, int left, int right) {
  // `right` is exclusive. Ink of a neighbour within two pixels of the glyph's own survives as a
  // stub. `own` must cover the same pixels as `ink`.
  for (int y = 0; y < ink.height; ++y)
    for (int x = 0; x < ink.width; ++x)
      if (ink.at(x, y) && (x < left || x >= right || !is_near(own, x, y))) ink.at(x, y) = 0;
}

// Compares the scan with what was printed, in height, width and amount of ink. A printed box 40
// rows high needs at least 0.8 * 37 = 29.6 rows of ink.
bool is_legible(const Bitmap& ink, const Coverage& printed, const Rect& printed_box) {
  constexpr int slack = 3;  // pixels by which the box of an outline exceeds that of its ink
  const Rect box = ink_bounds(ink);
  return !box.is_empty() && box.height() >= min_height_kept * (printed_box.height() - slack) &&
         box.width() >= min_width_kept * (printed_box.width() - slack) &&
         ink_count(ink) >= min_ink_kept * std::reduce(printed.pixels.begin(), printed.pixels.end());
}

}  // namespace

void Specimen::Scan::add_margin(int pixels) {
  Bitmap wider(ink.width + 2 * pixels, ink.height + 2 * pixels);
  for (int y = 0; y < ink.height; ++y) std::copy_n(ink.row(y), ink.width, wider.row(y + pixels) + pixels);
  ink = std::move(wider);
  // These are rows of `ink`, so the paper added on top pushes them down.
  for (float* line : {&cap_line, &x_line, &baseline, &descender_line}) *line += pixels;
}

Specimen::Specimen(const Typeface& typeface, float em_pixels, TypeVariation variation, const Degradation& degradation)
    : typeface_(typeface), em_pixels_(em_pixels), variation_(variation), degradation_(degradation) {
  // The spread is in pixels and the weight in ems. Going through the weight, it moves both the
  // outlines and the lines that scan reports.
  variation_.weight.x += degradation.ink_spread / em_pixels;
  variation_.weight.y += degradation.ink_spread / em_pixels;
}

void Specimen::append(const GlyphOutline& glyph, float extra_space) {
  glyphs_.push_back(variation_.apply(glyph, typeface_.metrics(), pen_ + extra_space));
  // The advance is scaled by the same width as the outline; the extra space is not.
  pen_ += extra_space + glyph.advance * variation_.width;
}

void Specimen::append_touching(const GlyphOutline& glyph, float overlap) {
  append(glyph, 0);
  if (glyphs_.size() == 1) return;
  // With a gap of 0.05 and an overlap of 0.02 the glyph moves 0.07 to the left. The pen goes back
  // as far, so that the next glyph keeps its distance.
  const float shift = gap_between(glyphs_[glyphs_.size() - 2], glyphs_.back()) + overlap;
  for (Contour& contour : glyphs_.back())
    for (Point& point : contour) point.x -= shift;
  pen_ -= shift;
}

void Specimen::keep_only_last(float left_error, float right_error) {
  // At least one glyph must have been appended, or the index would wrap around.
  cut_ = {glyphs_.size() - 1, left_error, right_error};
}

std::optional<Specimen::Scan> Specimen::scan(Random& random) const {
  const float skew = random.normal(skew_deviation);
  const Point origin{random.uniform(), random.uniform()};
  std::vector<Contour> all;
  std::vector<Contour> kept;
  for (std::size_t index = 0; index < glyphs_.size(); ++index) {
    for (Contour contour : glyphs_[index]) {
      // Turns y downwards and tilts the line. The skew is small enough for a shear both ways to
      // pass for a rotation. The point is assigned as a whole because the new y needs the old x.
      for (Point& p : contour)
        p = {origin.x + em_pixels_ * (p.x + skew * p.y), origin.y - em_pixels_ * (p.y - skew * p.x)};
      // The copy has to come before the contour is moved away.
      if (cut_ && cut_->glyph == index) kept.push_back(contour);
      all.push_back(std::move(contour));
    }
  }

  // A varying margin shifts the glyph against the grid of a coarse scan.
  const Rect bounds = bounds_of(all);
  const int margin = reach_of(degradation_);
  const Rect area{bounds.left - margin - random.between(0, 2), bounds.top - margin - random.between(0, 2),
                  bounds.right + margin, bounds.bottom + margin};
  const Coverage printed = rasterise(all, area);
  Scan scan{.ink = binarise(degrade(printed, degradation_, random))};
  if (cut_) {
    // Subtracting area.left gives columns of the scan, and the - 1 drops the spare column of
    // bounds_of. At 50 pixels an em, a left error of 0.02 cuts one pixel into the glyph and a
    // right error of 0.02 cuts one pixel beyond it.
    const Rect box = bounds_of(kept);
    const Coverage own = rasterise(kept, area);
    cut_free(scan.ink, own, box.left - area.left + std::lround(cut_->left_error * em_pixels_),
             box.right - 1 - area.left + std::lround(cut_->right_error * em_pixels_));
    // Measured against the glyph alone, as the neighbours' ink has just been removed.
    if (!is_legible(scan.ink, own, box)) return std::nullopt;
  } else if (!is_legible(scan.ink, printed, bounds)) {
    return std::nullopt;
  }

  const FontMetrics& metrics = typeface_.metrics();
  // Takes a height in the font's own ems through the same height_of as the outlines, so the lines
  // follow the redrawn letters. The skew is left out.
  const auto row = [&](float y) { return origin.y - area.top - em_pixels_ * variation_.height_of(y, metrics); };
  scan.cap_line = row(metrics.cap_height + variation_.weight.y);
  scan.x_line = row(metrics.x_height + variation_.weight.y);
  // Added weight pushes the feet of letters below the baseline, just as it lifts their tops above
  // the upper lines.
  scan.baseline = row(-variation_.weight.y);
  scan.descender_line = row(-metrics.descender - variation_.weight.y);
  return scan;
}

}  // namespace zelk::training
