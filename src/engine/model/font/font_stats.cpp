// The queries on a font's statistics, its boldness, and the merging of two fonts.

#include "engine/model/font/font_stats.h"

#include <algorithm>
#include <cstdlib>

#include "engine/model/clump/clump.h"
#include "engine/model/font/font_tunables.h"
#include "host/services/log.h"

namespace zelk {
namespace {

// Takes the cap height as the mean of capitals and ascenders, however many there are of each.
BOOL_THRESHOLD fontmgr_samplecount{"fontmgr_samplecount", false};
// When the x-height is this near to the cap height, the same letters gave both.
DOUBLE_THRESHOLD same_height_factor{"fontmgr_same_height_factor", 1.0};
DOUBLE_THRESHOLD same_height_margin{"fontmgr_same_height_margin", 1.0};      // in pixels, besides the factor
DOUBLE_THRESHOLD bold_stroke_ratio{"fontmgr_bold_stroke_ratio", 11.0};       // stroke width in percent of the x-height
DOUBLE_THRESHOLD regular_stroke_ratio{"fontmgr_regular_stroke_ratio", 7.0};  // likewise
DOUBLE_THRESHOLD bold_filledness{"fontmgr_bold_filledness", 0.65};           // share of a letter's box that is ink
DOUBLE_THRESHOLD regular_filledness{"fontmgr_regular_filledness", 0.45};     // likewise

constexpr double usual_cap_to_x_ratio = 1.4;
constexpr int stroke_ratio_votes = 3;

// The count is handed out without its sign, and measured() decides whether the result is flagged
// as an estimate.
FontMeasure measure_of(const CH_METRIC& metric) {
  return {metric.mean, std::abs(metric.count), metric.spread, !metric.measured()};
}

// The member pointer picks which metric of the class is read. An index out of range, such as -1,
// gives all zeros; the estimated flag stays false in either case.
FontMeasure class_measure(const FONT_STAT& font, int class_index, CH_METRIC FONT_STAT::ClassStats::*metric) {
  if (!font.has_class(class_index)) return {};
  const CH_METRIC& own = font.classes[class_index].*metric;
  return {own.mean, own.count, own.spread};
}

// Halves go up, so 10.5 becomes 11. The cast cuts towards zero, so this holds for values from zero
// upwards.
int rounded(float height) { return static_cast<int>(height + 0.5f); }

// Gives 1 above `bold`, -1 below `regular` and 0 from one limit to the other, both included. With
// limits of 7 and 11, 12 gives 1, 9 gives 0 and 6 gives -1.
int vote(double value, double regular, double bold) { return (value > bold) - (value < regular); }

bool small_letters_top_capitals(const FONT_STAT& small, const FONT_STAT& capitals) {
  return small.x_height.measured() && capitals.cap().measured() && small.x_height.mean > capitals.cap().mean;
}

void merge_class(FONT_STAT::ClassStats& into, const FONT_STAT::ClassStats& from) {
  into.boldness += from.boldness;
  into.drift += from.drift;
  if (from.areas.empty()) return;
  if (into.areas.empty()) into.areas.set_min_max(from.areas.lower(), from.areas.upper());
  // Each bin is added with its count, after an empty target has taken over the range of the
  // source. The width histograms are not merged here.
  for (int area = from.areas.lower(); area < from.areas.upper(); ++area) into.areas.add(area, from.areas.count(area));
}

}  // namespace

void FONT_STAT::setup(int font_index, int class_count) {
  classes.assign(class_count, {});
  index = font_index;
  master = this;
}

// The summary includes the index, so this font then answers with the other's number. The
// histograms outside the classes stay as they were.
void FONT_STAT::copy_final_data(const FONT_STAT& other) {
  FontSummary::operator=(other);
  clear();
  master = this;
}

// If font 3 went into 2 and 2 into 1, font 3 answers 1. Each step also stores the master found,
// which shortens later walks and is why this is not const. The loop ends only because the chain
// leads to a font that is its own master.
int FONT_STAT::master_index() {
  while (!master->is_master()) master = master->master;
  return master->index;
}

FontHeights FONT_STAT::get_heights() const {
  const CH_METRIC& capitals = cap(CAP_STAT_SUBTYPE::capitals);
  const CH_METRIC& ascenders = cap(CAP_STAT_SUBTYPE::ascenders);
  // Capitals of 20 and ascenders of 22 then give 21, even if there are far more capitals. Both
  // kinds must be measured, or the overall mean is used.
  const bool average = fontmgr_samplecount && capitals.measured() && ascenders.measured();
  const float cap_height = average ? (capitals.mean + ascenders.mean) / 2 : cap().mean;
  return {{rounded(x_height.mean), rounded(cap_height), rounded(descender.mean)},
          !x_height.measured(),
          !cap().measured(),
          !descender.measured()};
}

FontMeasure FONT_STAT::get_x_stats() const { return measure_of(x_height); }
FontMeasure FONT_STAT::get_cap_stats(CAP_STAT_SUBTYPE subtype) const { return measure_of(cap(subtype)); }
FontMeasure FONT_STAT::get_desc_stats() const { return measure_of(descender); }
FontMeasure FONT_STAT::get_width() const { return measure_of(stroke_width); }
FontMeasure FONT_STAT::get_filledness() const { return measure_of(filledness); }
FontMeasure FONT_STAT::ch_boldness(int class_index) const {
  return class_measure(*this, class_index, &ClassStats::boldness);
}
FontMeasure FONT_STAT::ch_drift(int class_index) const { return class_measure(*this, class_index, &ClassStats::drift); }
FontMeasure FONT_STAT::ch_width(int class_index) const { return class_measure(*this, class_index, &ClassStats::width); }

float FONT_STAT::designed_stroke_width() const { return std::max(stroke_width.mean - ink_spread, 0.0f); }
// A stroke of 2.5 with an ink spread of 0.5 is 2 as designed; at an x-height of 20 that makes 10
// here and 20 in get_boldness2. Without an x-height both are 0.
float FONT_STAT::get_boldness1() const { return x_height.mean > 0 ? designed_stroke_width() * 100 / x_height.mean : 0; }
float FONT_STAT::get_boldness2() const { return get_boldness1() * designed_stroke_width(); }

// add_word stores the slope with its sign turned, so it is turned back here: a mean of 4.6 gives
// (1, -5). An italic font with no usable slope counts as upright.
I2COORD FONT_STAT::italic_vect() const {
  return is_italic() && italic_slope.mean >= 1 ? I2COORD(1, -rounded(italic_slope.mean)) : upright_slant;
}

void FONT_STAT::check_height() {
  // With the default factor and margin, an x-height of 20 stands beside a cap height of 22 but not
  // beside 21. In the second case the one with fewer samples gives way: the x-height becomes 15,
  // or the cap height 28. On equal counts a measured x-height is kept.
  if (x_height.mean * same_height_factor + same_height_margin < cap().mean) return;
  if (!x_height.measured() || x_height.count < cap().count) {
    x_height = CH_METRIC::estimate(cap().mean / usual_cap_to_x_ratio);
  } else {
    cap() = CH_METRIC::estimate(x_height.mean * usual_cap_to_x_ratio);
  }
}

// Small letters taller than the other font's capitals show two different sizes, whichever font
// they are in. A height that is not measured cannot forbid the merge.
bool FONT_STAT::merge_sanity_check(const FONT_STAT& other) const {
  return !small_letters_top_capitals(other, *this) && !small_letters_top_capitals(*this, other);
}

void FONT_STAT::merge(FONT_STAT& other) {
  // The other font keeps its own figures. Fonts merged into it earlier reach this one through the
  // chain that master_index follows.
  other.master = this;
  sans_count += other.sans_count;
  serif_count += other.serif_count;
  unmarked_count += other.unmarked_count;
  italic_count += other.italic_count;
  fixed_pitch_balance += other.fixed_pitch_balance;
  serif_balance += other.serif_balance;

  x_height += other.x_height;
  for (int subtype = 0; subtype < cap_stat_subtypes; ++subtype) cap_heights[subtype] += other.cap_heights[subtype];
  descender += other.descender;
  max_width = std::max(max_width, other.max_width);

  // Stops at the shorter list, so a font whose classes were cleared adds none.
  for (int i = 0; i < std::min(class_count(), other.class_count()); ++i) merge_class(classes[i], other.classes[i]);
  stroke_width += other.stroke_width;
  filledness += other.filledness;
  italic_slope += other.italic_slope;
}

// Print that has spread fills the boxes of regular letters, too.
int FONT_STAT::filledness_vote(double regular, double bold) const {
  return ink_spread > 0 ? 0 : vote(filledness.mean, regular, bold);
}

void FONT_STAT::setup_bold_count() {
  if (!is_master() || x_height.mean <= 0) return;
  // The stroke ratio outweighs the other two tests together: 3 - 1 - 1 still leaves 1. The sum is
  // added to the vote, so a second call would count the same evidence twice. Merging does not add
  // up bold votes, so this belongs after it.
  bold_vote += stroke_ratio_votes * vote(get_boldness1(), regular_stroke_ratio, bold_stroke_ratio) +
               vote(get_boldness2(), fontmgr_regular_level, fontmgr_bold_level) +
               filledness_vote(regular_filledness, bold_filledness);
}

void FONT_STAT::default_bold_count() {
  if (!is_master() || x_height.mean <= 0 || bold_vote != 0) return;
  const double middle_fill = (regular_filledness + bold_filledness) / 2;
  const double middle_level = (fontmgr_regular_level + fontmgr_bold_level) / 2;
  // Passing one value as both limits leaves no neutral zone: with the default middle of 0.55, a
  // filledness of 0.6 already votes bold. The vote is taken only if the stroke level agrees. With
  // a positive ink spread by_fill is 0, and the font stays undecided.
  const int by_fill = filledness_vote(middle_fill, middle_fill);
  if (by_fill == vote(get_boldness2(), middle_level, middle_level)) bold_vote = by_fill;
}

void FONT_STAT::log_stats() const {
  // Kern and space read 0 until compute_kern and compute_space, or a copied summary, have filled
  // them.
  log_message(LogLevel::trace,
              "font %d: x %.1f (%d), cap %.1f (%d), stroke %.2f, bold %d, italic %d, kern %.1f, space %.1f", index,
              x_height.mean, x_height.count, cap().mean, cap().count, stroke_width.mean, bold_vote, italic_count,
              kern.mean, space.mean);
}

}  // namespace zelk
