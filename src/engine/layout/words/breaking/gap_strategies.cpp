#include "engine/layout/words/breaking/gap_strategies.h"

#include <algorithm>
#include <optional>
#include <span>

#include "engine/layout/words/clump_gap.h"
#include "engine/model/choice/choice.h"
#include "engine/model/clump/word_spaces.h"
#include "engine/recognition/core/spacing/gap_statistics.h"
#include "host/base/arithmetic.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

// Cuts per clump below which a line counts as hardly cut.
DOUBLE_THRESHOLD wordgap_few_cuts_factor{"wordgap_few_cuts_factor", 0.5};

// The least gaps that are a possible, a probable and a definite space. In pitches of fixed-pitch text.
DOUBLE_THRESHOLD wordgap_pitch_possible{"wordgap_pitch_possible", 0.61};
DOUBLE_THRESHOLD wordgap_pitch_probable{"wordgap_pitch_probable", 0.72};
DOUBLE_THRESHOLD wordgap_pitch_definite{"wordgap_pitch_definite", 0.78};

// The same in median heights of the line's letters.
DOUBLE_THRESHOLD wordgap_height_possible{"wordgap_height_possible", 0.5};
DOUBLE_THRESHOLD wordgap_height_probable{"wordgap_height_probable", 0.8};
DOUBLE_THRESHOLD wordgap_height_definite{"wordgap_height_definite", 1.0};

// In pixels; tight print must not make a space of every gap.
DOUBLE_THRESHOLD wordgap_min_kern_gap{"wordgap_min_kern_gap", 2.0};
DOUBLE_THRESHOLD wordgap_min_kern_ratio{"wordgap_min_kern_ratio", 0.08};  // the same in x-heights

// In kern gaps:
DOUBLE_THRESHOLD wordgap_kern_limit{"wordgap_kern_limit", 1.7};  // a space begins here, in a line without plain spaces
DOUBLE_THRESHOLD wordgap_surer_limit{"wordgap_surer_limit", 2.1};    // and a sure one here
DOUBLE_THRESHOLD wordgap_sample_floor{"wordgap_sample_floor", 2.5};  // from here on a gap is a plain space
// Where letters touch, all gaps are narrow: this is taken off the first.
DOUBLE_THRESHOLD wordgap_touching_reduction{"wordgap_touching_reduction", 0.2};
DOUBLE_THRESHOLD wordgap_touching_share{"wordgap_touching_share", 0.06};  // of the clumps that had to be cut

// In x-heights; a wider gap is no plain space.
DOUBLE_THRESHOLD wordgap_largest_sample{"wordgap_largest_sample", 2.1};
INT_THRESHOLD wordgap_min_samples{"wordgap_min_samples", 2};  // plain spaces that must be seen before they count
DOUBLE_THRESHOLD wordgap_median_factor{"wordgap_median_factor", 0.5};  // half-way to a plain space begins a space

// X-heights that a slope of 1 hides from the kern gap.
DOUBLE_THRESHOLD wordgap_italic_factor{"wordgap_italic_factor", 0.2};
DOUBLE_THRESHOLD wordgap_min_italic_slope{"wordgap_min_italic_slope", 0.01};    // a smaller slope is upright print
DOUBLE_THRESHOLD wordgap_min_leaning_share{"wordgap_min_leaning_share", 0.37};  // of the line's clumps

// What is added to a gap, in x-heights. No space comes before a closing mark or after an opening one.
DOUBLE_THRESHOLD wordgap_closing_adjustment{"wordgap_closing_adjustment", -0.1};
DOUBLE_THRESHOLD wordgap_opening_adjustment{"wordgap_opening_adjustment", -0.1};
// The bar of a "T" reaches over a lower letter before it.
DOUBLE_THRESHOLD wordgap_tall_t_adjustment{"wordgap_tall_t_adjustment", 0.12};
DOUBLE_THRESHOLD wordgap_tall_t_rise{"wordgap_tall_t_rise", 0.3};  // by which the "T" is the higher
// Between "M" and "M" or "N": two stems side by side look further apart than they are.
DOUBLE_THRESHOLD wordgap_m_pair_adjustment{"wordgap_m_pair_adjustment", -0.06};

// Reorders the values and answers where the k-th smallest (from 0) now is.
int select_kth(std::span<double> values, int k) {
  std::ranges::nth_element(values, values.begin() + k);
  return k;
}

double median(std::span<double> values) {
  const int count = static_cast<int>(values.size());
  const double lower = values[select_kth(values, (count - 1) / 2)];
  return (lower + values[select_kth(values, count / 2)]) / 2;
}

double line_x_height(const POLY_REGN& region, const BK_LINE& line) {
  const BK_WORD* heights = line.height_words.front();
  if (heights && heights->xheight > 0) return heights->xheight;
  return std::max(typical_height_of(region), 1);
}

bool has_few_cuts(const BK_LINE& line) {
  const auto ordinary = [](const CLUMP& clump) { return !clump.flag(CLUMP_FLAGS::row_repeat); };
  const auto clumps = static_cast<double>(std::ranges::count_if(line.clumps, ordinary));
  return dblmuldbl(wordgap_few_cuts_factor, clumps) > static_cast<float>(line.fp_chops.size());
}

bool is_ascii_alphanumeric(char16_t code) {
  return (code >= u'0' && code <= u'9') || (code >= u'A' && code <= u'Z') || (code >= u'a' && code <= u'z');
}

// The boxes of slanted letters overlap, which makes the kern gap look smaller than it is.
double italic_allowance(const CLUMP_LIST& clumps) {
  double across = 0;
  double up = 0;
  int count = 0;
  int leaning = 0;
  for (const CLUMP& clump : clumps) {
    const I2COORD slant = clump.evaluate_italic_vect();
    ++count;
    leaning += slant.x > 0;
    if (const double length = slant.length(); length > 0) {
      across += slant.x / length;
      up -= slant.y / length;
    }
  }
  if (up == 0) return 0;
  const double slope = across / up;
  const bool italic =
      static_cast<double>(leaning) / count > wordgap_min_leaning_share && slope > wordgap_min_italic_slope;
  return italic ? wordgap_italic_factor * slope : 0;
}

// In x-heights, behind the number before a list's item, or 0. In "10  Carole Vidal" the gap is that of a column, often
// as wide as three spaces. Halfway between the two, the name would have no space at all.
double gap_behind_item_number(const LINE_GAP_INFO& info, double narrowest_space) {
  const LINE_CHARS chars(info.bk_line.clumps, info.x_height);
  for (int i = 0; const CLUMP& clump : info.bk_line.clumps) {
    const char16_t figure = chars[i++];  // a 1 still passes for a letter
    if ((!ChrUIsDigit(figure) && !is_one_of(figure, u"lIO")) || !clump.next()) return 0;
    const double gap = gap_between(clump, *clump.next()) / info.x_height;
    if (gap >= narrowest_space) return gap;
  }
  return 0;
}

// In x-heights: halfway up to the line's plain spaces, if it has enough of them.
double min_space(const LINE_GAP_INFO& info) {
  const double floor = (info.kern_ratio + italic_allowance(info.bk_line.clumps)) * wordgap_sample_floor;
  GAP_SAMPLE_BUFFER& spaces = info.samples;
  spaces.clear();
  for (const CLUMP& clump : info.bk_line.clumps) {
    if (!clump.next()) break;
    const double gap = gap_between(clump, *clump.next()) / info.x_height;
    if (floor <= gap && gap <= wordgap_largest_sample) spaces.push_back(gap);
  }
  if (spaces.empty() || std::ssize(spaces) < wordgap_min_samples) return wordgap_kern_limit * info.kern_ratio;
  const auto widest = std::ranges::max_element(spaces);
  if (spaces.size() > 1 && *widest == gap_behind_item_number(info, floor)) spaces.erase(widest);

  const double reduction = info.split_share > wordgap_touching_share ? wordgap_touching_reduction.value() : 0;
  return std::max((wordgap_kern_limit - reduction) * info.kern_ratio, wordgap_median_factor * median(spaces));
}

// "6 x 6 cm" has more spaces than gaps between letters, and would be read as "6x6cm". Its typical gap is a space, then,
// and the rest of the region knows how close letters stand. A line of spaced-out letters has yet wider spaces.
double kern_gap_of(const BK_LINE& line, const REGION_GAPS& usual, double x_height) {
  constexpr double min_share_of_space = 0.75;
  constexpr double widest_kern = 0.35;  // in x-heights, between the letters of a list
  const double own = line.height_words.empty() ? 0 : line.height_words.front()->gap;
  if (own > widest_kern * x_height && lists_the_alphabet(*line.clumps.front(), *line.clumps.back())) return 0;
  if (usual.word_space == 0 || own < min_share_of_space * usual.word_space) return own;
  int wider = 0;
  for (const CLUMP& clump : line.clumps) {
    const double gap = clump.next() ? gap_between(clump, *clump.next()) : 0;
    wider += gap > wordgap_kern_limit * own && gap <= wordgap_largest_sample * x_height;
  }
  return wider < wordgap_min_samples ? usual.kern_gap : own;
}

// The part between x-line and baseline, or failing that the whole.
I2BOX body_of(const CLUMP& clump) {
  I2BOX body;
  clump.sub_box_tbchop(clump.sublines.x_line, clump.sublines.baseline, body);
  return body.is_unset() ? clump.box : body;
}

}  // namespace

REGION_GAPS::REGION_GAPS(const POLY_REGN& region) {
  constexpr int min_gaps = 4;  // of either kind
  std::vector<float> gaps;
  for (const BK_LINE& line : bk_lines(region.textlines)) {
    const double widest = wordgap_largest_sample * line_x_height(region, line);
    for (const CLUMP& clump : line.clumps) {
      const int gap = clump.next() ? gap_between(clump, *clump.next()) : 0;
      if (clump.next() && gap <= widest) gaps.push_back(static_cast<float>(std::max(gap, 1)));
    }
  }
  const std::optional<GAP_STAT> split = find_threshold(gaps);
  if (!split) return;
  const auto kerns = std::ranges::count_if(gaps, [&](float gap) { return gap <= split->gap(); });
  const bool is_plain =
      split->get_mean_space() >= wordgap_sample_floor * std::max<double>(wordgap_min_kern_gap, split->get_mean_kern());
  if (!is_plain || kerns < min_gaps || std::ssize(gaps) - kerns < min_gaps) return;
  kern_gap = split->get_mean_kern();
  word_space = split->get_mean_space();
}

LINE_GAP_INFO::LINE_GAP_INFO(const POLY_REGN& region, const TEXT_LINE& line, const REGION_GAPS& usual,
                             GAP_SAMPLE_BUFFER& samples)
    : region(region),
      bk_line(*zelk::bk_line(line)),
      samples(samples),
      x_height(line_x_height(region, bk_line)),
      kern_gap(kern_gap_of(bk_line, usual, x_height)),
      kern_ratio(std::max<double>(wordgap_min_kern_ratio, std::max<double>(wordgap_min_kern_gap, kern_gap) / x_height)),
      fixed_pitch(line.flag(TEXTLINE_FLAGS::fixed_pitch)),
      few_cuts(has_few_cuts(bk_line)),
      pitch(line.pitch),
      split_share(region.chop_fraction) {}

CLUMP_SPACE LIMIT_STRATEGY::class_of_width(int gap) const {
  if (gap < limit0) return CLUMP_SPACE::none;
  if (gap < limit1) return CLUMP_SPACE::possible;
  return gap < limit2 ? CLUMP_SPACE::probable : CLUMP_SPACE::definite;
}

CLUMP_SPACE LIMIT_STRATEGY::gap_class(int, const CLUMP& left, int, const CLUMP& right) {
  return class_of_width(gap_between(left, right));
}

FIXED_PITCH_STRATEGY::FIXED_PITCH_STRATEGY(const LINE_GAP_INFO& info)
    : pitch_(info.pitch), cut_(info.bk_line.fp_chops.begin()) {
  limit0 = dblmuldbl(wordgap_pitch_possible, pitch_);
  limit1 = dblmuldbl(wordgap_pitch_probable, pitch_);
  limit2 = dblmuldbl(wordgap_pitch_definite, pitch_);
}

// Words in a narrow face stand on no grid, and the space between two is narrower than a cell.
bool FIXED_PITCH_STRATEGY::is_space_of_other_face(const CLUMP& left, const CLUMP& right, double step, int gap) const {
  constexpr double min_step = 1.3;  // in pitches, as is the next
  constexpr double min_gap = 0.45;
  constexpr double widest_letter = 1.1;  // two that touch are wider, and their middle lies between two cells
  return ChrUIsAlNum(left.first_char()) && ChrUIsAlNum(right.first_char()) && step >= min_step * pitch_ &&
         gap >= min_gap * pitch_ && std::max(left.box.width(), right.box.width()) <= widest_letter * pitch_;
}

CLUMP_SPACE FIXED_PITCH_STRATEGY::gap_class(int, const CLUMP& left, int, const CLUMP& right) {
  // Two thin signs leave as much room as a space, and "||" would become "| |". But a space puts them two pitches apart.
  constexpr double widest_step = 1.25;
  const double step = right.box.centre_x() - left.box.centre_x();
  if (step <= widest_step * pitch_) return CLUMP_SPACE::none;
  int gap = gap_between(left, right);
  if (gap >= pitch_ || is_space_of_other_face(left, right, step, gap)) return CLUMP_SPACE::definite;
  for (; cut_ && cut_->x < right.box.left; ++cut_) {
    if (cut_->x >= left.box.right) gap = std::min(gap, std::max(right.box.left - cut_->x, cut_->x - left.box.right));
  }
  return class_of_width(gap);
}

MEDIAN_HEIGHT_STRATEGY::MEDIAN_HEIGHT_STRATEGY(const LINE_GAP_INFO& info) {
  const LINE_CHARS chars(info.bk_line.clumps, info.x_height);
  GAP_SAMPLE_BUFFER& heights = info.samples;
  heights.clear();
  for (int i = 0; const CLUMP& clump : info.bk_line.clumps) {
    if (is_ascii_alphanumeric(chars[i++])) heights.push_back(clump.box.height());
  }
  const double height = heights.empty() ? info.x_height : median(heights);
  limit0 = wordgap_height_possible * height;
  limit1 = wordgap_height_probable * height;
  limit2 = wordgap_height_definite * height;
}

KERN_GAP_STRATEGY::KERN_GAP_STRATEGY(const LINE_GAP_INFO& info)
    : x_height_(info.x_height),
      chars(info.bk_line.clumps, info.x_height),
      limit0(min_space(info)),
      limit1(limit0 + (wordgap_surer_limit - wordgap_kern_limit) * info.kern_ratio) {}

double KERN_GAP_STRATEGY::shape_adjustment(int left_index, const CLUMP& left, int right_index,
                                           const CLUMP& right) const {
  const char16_t before = chars[left_index];
  const char16_t after = chars[right_index];
  double adjustment = chars.numeric_kern_after(left_index) + chars.numeric_kern_before(right_index);
  if (chars.closing(right_index)) adjustment += wordgap_closing_adjustment;
  if (chars.opening(left_index)) adjustment += wordgap_opening_adjustment;
  if (after == u'T' && (left.box.top - right.box.top) / x_height_ > wordgap_tall_t_rise) {
    adjustment += wordgap_tall_t_adjustment;
  }
  if (before == u'M' && (after == u'M' || after == u'N')) adjustment += wordgap_m_pair_adjustment;
  // The hook of an "f", and its tail in italics, reach into the space beside it.
  if (before == u'f') adjustment += std::max(left.box.right - body_of(left).right, 0) / x_height_;
  if (after == u'f') adjustment += std::max(body_of(right).left - right.box.left, 0) / x_height_;
  return adjustment;
}

CLUMP_SPACE KERN_GAP_STRATEGY::gap_class(int left_index, const CLUMP& left, int right_index, const CLUMP& right) {
  const double gap = gap_between(left, right) / x_height_;
  const double adjusted = gap + shape_adjustment(left_index, left, right_index, right);
  if (adjusted < limit0) return CLUMP_SPACE::none;
  if (adjusted < limit1) return CLUMP_SPACE::possible;
  return gap < limit1 ? CLUMP_SPACE::probable : CLUMP_SPACE::definite;
}

std::unique_ptr<LINE_STRATEGY> choose_line_strategy(const LINE_GAP_INFO& info) {
  if (!info.fixed_pitch) return std::make_unique<KERN_GAP_STRATEGY>(info);
  if (info.few_cuts) return std::make_unique<MEDIAN_HEIGHT_STRATEGY>(info);
  return std::make_unique<FIXED_PITCH_STRATEGY>(info);
}

}  // namespace zelk
