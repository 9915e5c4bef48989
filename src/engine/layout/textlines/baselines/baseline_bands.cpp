// The bottoms of a line's letters lie on several levels: on the baseline, below it under a "p", far above it under a
// quotation mark. On a curled page every level drifts as well, so height alone does not tell them apart.
//
// Neighbours on one level are therefore made a band first. What its letters were read as tells whether a band stands on
// the baseline. Bands that lie on one level are then joined across those between them, and the weightiest group gives
// the line its baseline.
#include "engine/layout/textlines/baselines/baseline_bands.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "engine/model/choice/choice.h"
#include "engine/model/clump/clump.h"
#include "host/language/character_classes.h"
#include "host/language/is_one_of.h"

namespace zelk {
namespace {

// A glyph this many tolerances off the last but one starts a new band.
DOUBLE_THRESHOLD baseline_band_break{"baseline_band_break", 1.5};
// A level is sure when it has this many times the glyphs of its rival...
INT_THRESHOLD baseline_class_ratio{"baseline_class_ratio", 10};
// ...and readings with a smaller mean distance.
INT_THRESHOLD baseline_class_distance{"baseline_class_distance", 1, {0, 100000}};
DOUBLE_THRESHOLD baseline_low_glyph{"baseline_low_glyph", 0.7};    // in typical heights; lower glyphs count for less
DOUBLE_THRESHOLD baseline_high_glyph{"baseline_high_glyph", 2.0};  // in typical heights; higher glyphs count for more
// Weight of glyphs on either side that proves a step in the baseline.
INT_THRESHOLD baseline_step_support{"baseline_step_support", 10};
// Of a full-size glyph, and squared of one whose reading stands on the baseline.
INT_THRESHOLD baseline_evidence_weight{"baseline_evidence_weight", 3, {0, 1000}};
// Share of the best band's strength from which another may win.
DOUBLE_THRESHOLD baseline_strong_band{"baseline_strong_band", 0.75};

enum Caution { ignore_low_steps = 1, drop_outliers = 2 };
INT_THRESHOLD baseline_caution{"baseline_caution", drop_outliers};  // how readily strays and low steps are ignored

constexpr int tall_boxes_for_evidence = 4;
constexpr int bands_for_second_grouping = 4;
constexpr std::size_t boxes_for_outliers = 3;

struct Readings {
  int count = 0;
  int distance = 0;

  void add(const CLUMP& clump) {
    ++count;
    if (const CLASS_CH* choice = clump.first_choice()) distance += choice->distance;
  }
  bool prevail_over(const Readings& other) const {
    return count > 0 && distance < count * baseline_class_distance && count > other.count * baseline_class_ratio;
  }
};

int baseline_glyph_score(int height, int typical_height) {
  if (height < baseline_low_glyph * typical_height) return 1;
  return height > baseline_high_glyph * typical_height ? 3 : 2;
}

void classify(BASELINE_BAND& band, int typical_height) {
  Readings standing;
  Readings descending;
  int score = 0;
  for (const BASEBOX* box : band.boxes) {
    if (box->lower_class_sure == LowerClass::baseline) {
      standing.add(*box->clump);
      score += baseline_glyph_score(box->box.height(), typical_height);
    } else if (box->lower_class_sure == LowerClass::descender) {
      descending.add(*box->clump);
    } else if (box->lower_class == LowerClass::baseline) {
      ++score;
    }
  }
  if (standing.prevail_over(descending)) {
    band.band_class = LowerClass::baseline;
    band.score = score;
  } else if (descending.prevail_over(standing)) {
    band.band_class = LowerClass::descender;
  }
}

// A step is the more believable the wider the gap that it lies in.
int gap_factor(int gap, double mean_height) {
  if (gap > 2 * mean_height) return 4;
  return gap > mean_height ? 2 : 1;
}

// To the first classifier a "×" is an "x". Were it to stand on the baseline, that would rise with it, and the capital
// of "5 × Mantua" would be as low as a small letter. Between old-style figures a true "x" stands high, too, but only
// because they hang below the line.
bool may_be_times(const BASEBOX* previous, const BASEBOX& box, const BASEBOX* next) {
  const auto stands_on_line = [&](const BASEBOX* neighbour) {
    return !neighbour || std::abs(neighbour->base_dist) < 0.4 * std::abs(box.base_dist);
  };
  return box.clump && is_one_of(box.clump->first_char(), u"xX×") && stands_on_line(previous) && stands_on_line(next);
}

// It stands out from both its neighbours in the same direction; either may be null.
bool is_outlier(const BASEBOX* previous, const BASEBOX& box, const BASEBOX* next, double tolerance) {
  if (box.lower_class == LowerClass::baseline && !may_be_times(previous, box, next)) return false;
  double before = previous ? previous->base_dist - box.base_dist : 0;
  double after = next ? box.base_dist - next->base_dist : 0;
  if (!next) after = -before / 2;
  if (!previous) before = -after / 2;
  const auto [less, more] = std::minmax({std::abs(before), std::abs(after)});
  return before * after < 0 && more > tolerance && 2 * less > tolerance;
}

void move_out(BASEBOX& box, int band) {
  box.band = band;
  box.band_shift = box.base_dist > 0 ? BandShift::below : BandShift::above;
}

std::vector<BASEBOX*> without_outliers(const std::vector<BASEBOX*>& boxes, int band, double tolerance) {
  std::vector<BASEBOX*> kept;
  for (std::size_t i = 0; i < boxes.size(); ++i) {
    BASEBOX& box = *boxes[i];
    if (is_outlier(i > 0 ? boxes[i - 1] : nullptr, box, i + 1 < boxes.size() ? boxes[i + 1] : nullptr, tolerance)) {
      move_out(box, box.base_dist > 0 ? band - 1 : band + 1);
    } else {
      kept.push_back(&box);
    }
  }
  if (kept.empty()) {
    kept.push_back(std::ranges::min(boxes, {}, [](const BASEBOX* box) { return std::abs(box->base_dist); }));
    kept[0]->band = band;
  }
  return kept;
}

// To the first classifier, a 1 may be a letter.
bool may_be_figure(const BASEBOX& glyph) {
  const char16_t read = glyph.clump ? glyph.clump->first_char() : u'\0';
  return ChrUIsDigit(read) || is_one_of(read, u"lI");
}

// The ring of "5°" looks like an "o", and would have the line at its foot. But the 5 ends 0.6 of its height below the
// ring, and worn old-style figures hang by a little over 0.35. The cents of a price stand as high. Other
// letters keep their say, since the small print beside "1 per item" would be lost.
bool is_raised_beside(const BASEBOX& glyph, const BASEBOX& figure) {
  const int height = figure.box.height();
  const bool is_raised = 5 * glyph.box.height() <= 3 * height && 2 * (figure.base_dist - glyph.base_dist) > height;
  return is_raised && (may_be_figure(glyph) || (glyph.clump && is_one_of(glyph.clump->first_char(), u"oO°º.")));
}

}  // namespace

BASELINE_BAND& BaselineBands::open_band(double level) {
  BASELINE_BAND& band = bands_.emplace_back();
  band.parent = band.min_index = count() - 1;
  band.first_level = band.last_level = level;
  return band;
}

void BaselineBands::group_into_bands() {
  double previous = line_.baseboxes.front()->base_dist;
  double earlier = previous;
  for (BASEBOX& box : line_.baseboxes) {
    const double step = std::abs(previous - box.base_dist);
    const double long_step = std::abs(earlier - box.base_dist);
    // After a lone odd box, this one may rather belong with the box before that.
    const bool joins =
        !bands_.empty() && step <= tolerance_ &&
        (bands_.back().boxes.size() == 1 ? step <= long_step : long_step <= baseline_band_break * tolerance_);
    BASELINE_BAND& band = joins ? bands_.back() : open_band(box.base_dist);
    band.boxes.push_back(&box);
    if (joins) band.last_level = (previous + box.base_dist) / 2;
    if (band.boxes.size() == 2) band.first_level = band.last_level;
    box.band = count() - 1;
    earlier = std::exchange(previous, box.base_dist);
  }
}

void BaselineBands::group_by_level() {
  const auto assign_boxes = [&] {
    for (BASEBOX& box : line_.baseboxes) {
      const auto distance = [&](const BASELINE_BAND& band) { return std::abs(band.last_level - box.base_dist); };
      const auto nearest = std::ranges::min_element(bands_, {}, distance);
      const bool joins = nearest != bands_.end() && distance(*nearest) <= tolerance_;
      BASELINE_BAND& band = joins ? *nearest : open_band(box.base_dist);
      band.boxes.push_back(&box);
      band.last_level += (box.base_dist - band.last_level) / static_cast<double>(band.boxes.size());
      box.band = band.parent;
    }
  };
  assign_boxes();
  if (count() < bands_for_second_grouping) return;
  for (BASELINE_BAND& band : bands_) band.boxes.clear();
  assign_boxes();
}

void BaselineBands::classify_bands() {
  for (BASELINE_BAND& band : bands_) classify(band, region_.typical_height);
}

int BaselineBands::next_baseline_band(int after) const {
  int band = after + 1;
  while (band < count() && bands_[band].band_class != LowerClass::baseline) ++band;
  return band;
}

// How much lower the right band starts than the left one ends, beyond what the skew explains.
double BaselineBands::step_between(int left, int right) const {
  const I2BOX& from = bands_[left].last().box;
  const I2BOX& to = bands_[right].first().box;
  return (to.bottom - from.bottom) - (to.left - from.left) * region_.skew;
}

int BaselineBands::support_leftwards(int band) const {
  int support = bands_[band].score;
  for (int other = band - 1; other > 0 && support < baseline_step_support; --other) {
    const double step = step_between(other, band);
    if (step > tolerance_) break;
    if (step >= -tolerance_ && bands_[other].band_class == LowerClass::baseline) support += bands_[other].score;
  }
  return support;
}

int BaselineBands::support_rightwards(int band) const {
  int support = bands_[band].score;
  for (int other = band + 1; other < count() && support < baseline_step_support; ++other) {
    const double step = step_between(band, other);
    if (step < 0) break;
    if (step <= tolerance_ && bands_[other].band_class == LowerClass::baseline) support += bands_[other].score;
  }
  return support;
}

std::unique_ptr<BK_LINE> BaselineBands::split_between(int left, int right) {
  const auto gap_before = [&](int band) {
    const CLUMP* before = bands_[band - 1].last().clump;
    const CLUMP* after = bands_[band].first().clump;
    return before == after ? std::numeric_limits<int>::min() : after->box.left - before->box.right;
  };
  const int cut = std::ranges::max(std::views::iota(left + 1, right + 1), {}, gap_before);
  CLUMP* first_moved = bands_[cut].first().clump;
  if (!first_moved->previous()) return nullptr;

  std::unique_ptr<BK_LINE> part = line_.split(first_moved, region_.skew);
  bands_.resize(cut);
  for (BASEBOX& box : line_.baseboxes) box.band = std::min(box.band, cut - 1);
  return part;
}

std::unique_ptr<BK_LINE> BaselineBands::split_at_band_step() {
  int left = next_baseline_band(-1);
  for (int right = next_baseline_band(left); right < count(); right = next_baseline_band(left)) {
    const BASEBOX& before = bands_[left].last();
    const BASEBOX& after = bands_[right].first();
    const double step = std::abs(step_between(left, right));
    const bool high = step > baseline_step_height * region_.typical_height;
    if (step <= tolerance_ || before.clump == after.clump || (!high && baseline_caution >= ignore_low_steps)) {
      left = right;
      continue;
    }

    const int left_support = support_leftwards(left);
    const int right_support = support_rightwards(right);
    const int factor = gap_factor(after.box.left - before.box.right, line_.mean_height);
    if (std::min(left_support, right_support) * factor >= baseline_step_support) {
      if (high) return split_between(left, right);
      left = right;
    } else if (left_support < right_support) {
      bands_[left].band_class = LowerClass::none;
      left = next_baseline_band(-1);
    } else {
      bands_[right].band_class = LowerClass::none;
    }
  }
  return nullptr;
}

// How far the right band lies from where the left one would have drifted to along the bands between them.
double BaselineBands::bridging_cost(int left, int right) const {
  double drift = 0;
  for (int between = left + 1; between < right; ++between) {
    const BASELINE_BAND& band = bands_[between];
    const BASELINE_BAND& next = bands_[between + 1];
    drift += band.last_level - band.first_level;
    if (between + 1 < right && band.parent == next.parent) drift += next.first_level - band.last_level;
  }
  double cost = std::numeric_limits<double>::max();
  for (const BASEBOX* from : bands_[left].boxes | std::views::reverse | std::views::take(2)) {
    for (const BASEBOX* to : bands_[right].boxes | std::views::take(2)) {
      cost = std::min(cost, std::abs(from->base_dist + drift - to->base_dist));
    }
  }
  return cost;
}

// Joins the last band of a group to the first of a later one, across ever more bands.
void BaselineBands::bridge_bands() {
  for (int reach = 2; reach < count(); ++reach) {
    for (int left = 0, right = reach; right < count(); ++left, ++right) {
      if (bands_[left].parent != left || bands_[right].min_index != right) continue;
      const LowerClass left_class = bands_[left].band_class;
      const LowerClass right_class = bands_[right].band_class;
      if (left_class != right_class && left_class != LowerClass::none && right_class != LowerClass::none) continue;

      const double cost = bridging_cost(left, right);
      if (cost > tolerance_) continue;
      if (right + 1 == count() || bridging_cost(left, right + 1) >= cost) join_bands(left, right);
    }
  }
}

void BaselineBands::join_bands(int from, int into) {
  const int old_head = bands_[from].parent;
  const int head = bands_[into].parent;
  const int min_index = std::min(bands_[old_head].min_index, bands_[head].min_index);
  const LowerClass old_class = bands_[old_head].band_class;
  const LowerClass band_class = bands_[head].band_class != LowerClass::none ? bands_[head].band_class : old_class;
  for (BASELINE_BAND& band : bands_) {
    if (band.parent != old_head && band.parent != head) continue;
    band.parent = head;
    band.min_index = min_index;
    band.band_class = band_class;
  }
}

void BaselineBands::join_class(LowerClass band_class) {
  int first = no_band;
  for (int band = 0; band < count(); ++band) {
    if (bands_[band].parent != band || bands_[band].band_class != band_class) continue;
    if (first == no_band) first = band;
    join_bands(band, first);
  }
}

// Old-style figures hang below their neighbours by no more than a third of their height. In "*4.5" the asterisk stands
// far above both figures, and would make the line at its foot the baseline if they did not weigh in full.
bool BaselineBands::may_hang_here(const BASEBOX& glyph) const {
  if (!glyph.may_hang()) return false;
  return std::ranges::any_of(line_.baseboxes, [&](const BASEBOX& other) {
    return !other.may_hang() && glyph.base_dist - other.base_dist <= deepest_hang * glyph.box.height();
  });
}

const BASEBOX* BaselineBands::lowest_figure() const {
  const BASEBOX* lowest = nullptr;
  for (const BASEBOX& box : line_.baseboxes) {
    if (may_be_figure(box) && (!lowest || box.base_dist > lowest->base_dist)) lowest = &box;
  }
  return lowest;
}

// In "p.m." the foot of the p weighs as much as that of the m. But the stops stand on the baseline.
std::optional<int> BaselineBands::band_at_stop(std::span<const int> scores, int best_score) const {
  for (const CLUMP& clump : line_.clumps) {
    if (clump.first_char() != u'.' || clump.flag(CLUMP_FLAGS::row_repeat)) continue;
    const double level = clump.box.bottom - line_.line->baseline.evaluate(clump.box.centre_x());
    for (const BASEBOX& box : line_.baseboxes) {
      const int head = bands_[box.band].parent;
      if (scores[head] == best_score && std::abs(box.base_dist - level) <= tolerance_) return head;
    }
  }
  return std::nullopt;
}

// In the amounts "22.44" and "(8.78)" old-style figures and brackets hang. Did they weigh as much as the others, the
// baseline would run under them, and the point would hang in the air and be lost.
MainBand BaselineBands::choose_main_band() {
  bridge_bands();
  join_class(LowerClass::baseline);
  join_class(LowerClass::descender);

  std::vector<int> scores(bands_.size());
  bool has_sure_glyph = false;
  int tall_boxes = 0;
  const BASEBOX* figure = lowest_figure();
  for (const BASEBOX& box : line_.baseboxes) {
    const BASELINE_BAND& band = bands_[box.band];
    if (band.band_class == LowerClass::descender) continue;
    int& score = scores[band.parent];
    if (figure && is_raised_beside(box, *figure)) {
      ++score;
    } else if (band.band_class == LowerClass::baseline && box.lower_class_sure == LowerClass::baseline) {
      score += baseline_evidence_weight * baseline_evidence_weight;
      has_sure_glyph = true;
    } else if (box.box.height() > region_.small_limit) {
      score += may_hang_here(box) ? 1 : baseline_evidence_weight * (box.lower_class == LowerClass::baseline ? 2 : 1);
      ++tall_boxes;
    } else {
      ++score;
    }
  }

  const auto best = std::ranges::max_element(scores);
  if (*best > 0) {
    const int head = band_at_stop(scores, *best).value_or(static_cast<int>(best - scores.begin()));
    return {head, has_sure_glyph || tall_boxes >= tall_boxes_for_evidence};
  }
  const auto descenders = std::ranges::find(bands_, LowerClass::descender, &BASELINE_BAND::band_class);
  return descenders == bands_.end() ? MainBand{} : MainBand{descenders->parent, true};
}

int BaselineBands::choose_highest_strong_band() const {
  const auto strength = [](const BASELINE_BAND& band) { return static_cast<int>(band.boxes.size()) + band.score; };
  const BASELINE_BAND* highest = &*std::ranges::max_element(bands_, {}, strength);
  const double min_strength = baseline_strong_band * strength(*highest);
  for (const BASELINE_BAND& band : bands_) {
    if (strength(band) >= min_strength && band.last_level < highest->last_level) highest = &band;
  }
  return highest->parent;
}

std::vector<BASEBOX*> BaselineBands::assign_bands(int main_band) {
  std::vector<BASEBOX*> main_boxes;
  for (BASEBOX& box : line_.baseboxes) {
    move_out(box, bands_[box.band].parent);
    if (box.band != main_band) continue;
    box.band_shift = BandShift::main;
    main_boxes.push_back(&box);
  }
  const bool prune = baseline_caution >= drop_outliers && main_boxes.size() >= boxes_for_outliers;
  return prune ? without_outliers(main_boxes, main_band, tolerance_) : main_boxes;
}

}  // namespace zelk
