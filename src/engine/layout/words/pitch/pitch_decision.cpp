/*
 * Measures each region, lets the regions vote, and sets the flags by the outcome. measure_region
 * leaves its measures in the region's BK_REGN, and class_by_evidence turns them into a class.
 * Regions that look proportional may be refitted at a pitch of the fixed ones before they vote. A
 * strong class stands by itself, while the other regions follow the votes near their own pitch and
 * x-height. Each step needs the one before it to be done for all regions, so the loops cannot be
 * merged. The votes by measures, gathered along the way, decide only when fpdetect_decide_by_class
 * is off.
 */
#include "engine/layout/words/pitch/pitch_decision.h"

#include <algorithm>
#include <map>
#include <vector>

#include "engine/layout/records/region_record.h"
#include "engine/layout/words/pitch/centre_spread.h"
#include "engine/layout/words/pitch/char_widths.h"
#include "engine/layout/words/pitch/cut_fitting.h"
#include "engine/layout/words/pitch/pitch_estimate.h"
#include "engine/layout/words/pitch/pitch_groups.h"
#include "engine/layout/words/pitch/tunables.h"
#include "host/base/arithmetic.h"
#include "host/base/histogram.h"

namespace zelk {
namespace {

// Off, the stringent limits and the discriminant decide in place of the pitch classes.
BOOL_THRESHOLD fpdetect_decide_by_class{"fpdetect_decide_by_class", true};
DOUBLE_THRESHOLD fpdetect_stringent_thr_fp{"fpdetect_stringent_thr_fp", 4.5};  // For centre_spread.
DOUBLE_THRESHOLD fpdetect_stringent_thr_bw{"fpdetect_stringent_thr_bw", 0.5};  // For short_step_ratio.
// How much more a region counts in the page's vote when both measures agree.
INT_THRESHOLD fpdetect_consistent_weight{"fpdetect_consistent_weight", 2};

// A region is scored by the sum of weight * (measure - centre), which is negative for fixed pitch. A measure that could
// not be taken counts as `missing`.
DOUBLE_THRESHOLD fpdetect_periodicity_centre{"fpdetect_periodicity_centre", 1.05};
DOUBLE_THRESHOLD fpdetect_periodicity_weight{"fpdetect_periodicity_weight", 0.165};
// Pulls strongly towards fixed: 0.165 * (-17 - 1.05) is about -2.98.
DOUBLE_THRESHOLD fpdetect_periodicity_missing{"fpdetect_periodicity_missing", -17.0};
DOUBLE_THRESHOLD fpdetect_spread_centre{"fpdetect_spread_centre", 9.0};
DOUBLE_THRESHOLD fpdetect_spread_weight{"fpdetect_spread_weight", 0.01};
// Pulls towards proportional: 0.01 * (100 - 9) is 0.91.
DOUBLE_THRESHOLD fpdetect_spread_missing{"fpdetect_spread_missing", 100.0};
DOUBLE_THRESHOLD fpdetect_short_step_centre{"fpdetect_short_step_centre", 0.185};
DOUBLE_THRESHOLD fpdetect_short_step_weight{"fpdetect_short_step_weight", 7.1};

// A region with so many clumps beyond its repeats is text.
INT_THRESHOLD fpdetect_clump_margin{"fpdetect_clump_margin", 5};
// Of a region that is sure of its pitch, in the page's vote.
INT_THRESHOLD fpdetect_strong_weight{"fpdetect_strong_weight", 10};
// A line of another size loses its cuts.
DOUBLE_THRESHOLD fpdetect_xheight_tolerance{"fpdetect_xheight_tolerance", 1.15};

// Pitches up to this are neither tried nor refitted.
constexpr double narrowest_cell = 2.0;
constexpr double min_widest_cell = 4.0;

constexpr double proportional_short_steps = 0.4;
constexpr double strongly_proportional_spread = 13.5;
constexpr double proportional_spread = 9.5;
constexpr double strongly_fixed_spread = 6.5;

using Regions = std::vector<POLY_REGN*>;

// Weights by pitch or by x-height.
class Votes {
 public:
  void add(int value, int weight) {
    weights_[value] += weight;
    total_ += weight;
  }
  int at(int value) const { return weights_.contains(value) ? weights_.at(value) : 0; }
  // Takes in both neighbours, as pitches of the same type may round to different whole numbers.
  int around(int value) const { return at(value - 1) + at(value) + at(value + 1); }
  int total() const { return total_; }

 private:
  std::map<int, int> weights_;
  int total_ = 0;
};

// What the keys mean depends on the use: measure_region files both kinds by pitch,
// classify_region_pitches the proportional ones by x-height.
struct PageVotes {
  Votes fixed;
  Votes proportional;
};

bool is_fixed(PitchClass verdict) { return verdict == PitchClass::fixed || verdict == PitchClass::strongly_fixed; }
bool is_proportional(PitchClass verdict) { return verdict != PitchClass::undecided && !is_fixed(verdict); }
// Depends on the order within PitchClass: whatever comes from strongly_fixed on counts as strong,
// so a weaker value must stand before it.
bool is_strong(PitchClass verdict) { return verdict >= PitchClass::strongly_fixed; }

// The first line speaks for the region. If that line has a record but no heights, typical_height
// is used and not the heights of the region.
int region_x_height(const POLY_REGN& region) {
  const BK_REGN& record = *bk_regn(region);
  const BK_LINE* line = region.textlines.empty() ? nullptr : bk_line(*region.textlines.front());
  const BK_WORD* heights = line ? line->height_words.front() : record.height_words.front();
  return heights ? round_to_int(heights->xheight) : record.typical_height;
}

// The lower bound is raised first, because repeat_spacing may take its value.
// estimate_region_pitch uses repeat_spacing as the pitch when it finds no candidate.
void bound_widths(BK_REGN& record) {
  record.min_char_width = std::max(record.min_char_width, narrowest_cell);
  record.max_char_width = std::max(record.max_char_width, min_widest_cell);
  if (record.repeat_spacing < narrowest_cell) record.repeat_spacing = record.min_char_width;
}

// Returns the number of segments.
int fit_region(POLY_REGN& region) {
  BK_REGN& record = *bk_regn(region);
  const PitchFit fit = fit_pitch_cuts(region);
  // A count of steps for now. measure_region casts it as a vote and then turns it into a
  // percentage.
  record.on_pitch_share = fit.on_pitch_steps;
  record.centre_spread = measure_centre_spread(region);
  return fit.segments;
}

bool evenly_spaced(const BK_REGN& record) { return record.centre_spread < fpdetect_stringent_thr_fp; }

// The measures agree when both lie on the same side of their limits: a spread of 3 with a short
// step ratio of 0.1 is fixed, 8 with 0.6 is proportional, and 3 with 0.6 is no agreement.
bool is_consistent(const BK_REGN& record) {
  return record.centre_spread > unmeasured_spread &&
         evenly_spaced(record) == (record.short_step_ratio < fpdetect_stringent_thr_bw);
}

// Negative for a fixed pitch.
double discriminant(const BK_REGN& record) {
  const double periodicity =
      record.periodicity == no_periodicity ? fpdetect_periodicity_missing.value() : record.periodicity;
  const double spread =
      record.centre_spread == unmeasured_spread ? fpdetect_spread_missing.value() : record.centre_spread;
  // A periodicity of 0.5, a spread of 5 and no short steps give about -0.09 - 0.04 - 1.31 = -1.44,
  // so a fixed pitch.
  return fpdetect_periodicity_weight * (periodicity - fpdetect_periodicity_centre) +
         fpdetect_spread_weight * (spread - fpdetect_spread_centre) +
         fpdetect_short_step_weight * (record.short_step_ratio - fpdetect_short_step_centre);
}

void measure_region(POLY_REGN& region, PageVotes& by_pitch) {
  BK_REGN& record = *bk_regn(region);
  estimate_region_pitch(region, region.region_flag(REGN_FLAGS::fragmented));
  int segments = 0;
  // With 14 repeats a region needs 20 clumps to be fitted, since 5 + 14 must be less than their
  // number.
  if (fpdetect_clump_margin + record.repeat_pairs < record.line_clump_count) {
    segments = fit_region(region);
  } else {
    // Both measures are read below even when nothing was fitted, so they must not keep older
    // values.
    record.short_step_ratio = 0;
    record.centre_spread = unmeasured_spread;
  }
  region.pitch = round_to_int(record.pitch);

  // Of 40 segments with 30 steps on pitch, agreement gives 80 votes. Without it a fixed pitch gets
  // only the 30, and a proportional one all 40.
  if (is_consistent(record)) {
    (evenly_spaced(record) ? by_pitch.fixed : by_pitch.proportional)
        .add(region.pitch, fpdetect_consistent_weight * segments);
  } else if (discriminant(record) < 0) {
    by_pitch.fixed.add(region.pitch, record.on_pitch_share);
  } else {
    by_pitch.proportional.add(region.pitch, segments);
  }
  // Comes after the vote, which needs the count: 30 of 40 becomes 75.
  if (segments > 0) record.on_pitch_share = record.on_pitch_share * 100 / segments;
}

// Text of several sizes cannot share one pitch, so its evidence counts for less.
PitchClass class_by_evidence(const BK_REGN& record) {
  // When regions were split into groups beforehand, several heights no longer count against them.
  const bool mixed = !blocking_pitch_by_groups && record.height_words.size() > 1;
  const double spread = record.centre_spread;
  const double agreement = record.fit_agreement;
  if (record.short_step_ratio > proportional_short_steps || spread > strongly_proportional_spread) {
    return mixed ? PitchClass::proportional : PitchClass::strongly_proportional;
  }
  if (spread >= proportional_spread) return mixed ? PitchClass::undecided : PitchClass::proportional;
  // Catches the unmeasured spread too. A partial agreement must be borne out by enough characters:
  // 0.5 with 10 characters allows a spread of up to 5.
  if (spread < 0 || agreement == 0 || (agreement < 1 && spread > agreement * record.char_count)) {
    return PitchClass::undecided;
  }
  if (spread >= strongly_fixed_spread) return mixed ? PitchClass::undecided : PitchClass::fixed;
  return mixed ? PitchClass::fixed : PitchClass::strongly_fixed;
}

PitchClass compute_region_pitch_class(POLY_REGN& region) {
  BK_REGN& record = *bk_regn(region);
  return record.pitch_class = class_by_evidence(record);
}

// Takes the pitch twice, so that a region can get back its own fractional estimate along with the
// whole number it had before.
PitchClass refit_at(POLY_REGN& region, double pitch, int whole_pitch) {
  bk_regn(region)->pitch = pitch;
  region.pitch = whole_pitch;
  if (whole_pitch > narrowest_cell) fit_region(region);
  return compute_region_pitch_class(region);
}

// A region may only look proportional because its own estimate of the pitch went wrong.
void retry_at_page_pitches(POLY_REGN& region, const HISTOGRAM& page_pitches) {
  // As a reference it shows what each refit has left in the record.
  const BK_REGN& record = *bk_regn(region);
  const double own_pitch = record.pitch;
  const int own_whole_pitch = region.pitch;
  for (int pitch = HISTOGRAM::no_mode; (pitch = page_pitches.next_mode(pitch)) != HISTOGRAM::no_mode;) {
    if (pitch == own_whole_pitch || pitch <= narrowest_cell) continue;
    const PitchClass verdict = refit_at(region, pitch, pitch);
    if (is_fixed(verdict)) return;
    // Another proportional verdict, or a short step, ends the search. An undecided verdict without
    // short steps goes on to the next pitch, or is kept when the retry level is above 1.
    if (is_proportional(verdict) || record.short_step_ratio != 0) break;
    if (fpdetect_retry_level > 1) return;
  }
  // Reached when no pitch of the page was accepted. The cuts may still be those of the last one
  // tried, so the region's own pitch is fitted again and not just written back.
  refit_at(region, own_pitch, own_whole_pitch);
}

// The fixed votes go by pitch, the proportional ones by x-height.
PageVotes classify_region_pitches(const Regions& regions) {
  // The regions must not be empty, which detect_fixed_pitch sees to.
  const int widest = std::ranges::max(regions, {}, &POLY_REGN::pitch)->pitch;
  if (widest == 0) return {};
  HISTOGRAM page_pitches(0, widest + 1);
  // Finished before the first retry, so that the pitches on offer do not depend on the order of
  // the regions.
  for (POLY_REGN* region : regions) {
    if (is_fixed(compute_region_pitch_class(*region))) page_pitches.add(region->pitch, bk_regn(*region)->char_count);
  }

  PageVotes votes;
  for (POLY_REGN* region : regions) {
    const BK_REGN& record = *bk_regn(*region);
    if (fpdetect_retry_level != 0 && !page_pitches.empty() && is_proportional(record.pitch_class)) {
      retry_at_page_pitches(*region, page_pitches);
    }
    // Read after the retry, which may have changed the class. A sure region of 50 characters
    // weighs 500, and an undecided one casts no vote at all.
    const int weight = record.char_count * (is_strong(record.pitch_class) ? fpdetect_strong_weight.value() : 1);
    if (is_fixed(record.pitch_class)) votes.fixed.add(region->pitch, weight);
    if (is_proportional(record.pitch_class)) votes.proportional.add(region_x_height(*region), weight);
  }
  return votes;
}

void apply_decision(POLY_REGN& region, bool fixed) {
  region.set_region_flag(REGN_FLAGS::fixed_pitch, fixed);
  const int x_height = region_x_height(region);
  for (BK_LINE& line : bk_lines(region.textlines)) {
    line.line->set_flag(TEXTLINE_FLAGS::fixed_pitch, fixed);
    // The pitch and cuts of proportional lines stay as they are.
    if (!fixed) continue;
    line.line->pitch = region.pitch;
    const BK_WORD* heights = line.height_words.front();
    // The cuts were fitted for the region's pitch, which does not suit letters of another size. A
    // line without heights keeps its cuts.
    if (heights && !approximately_equal(heights->xheight, x_height, fpdetect_xheight_tolerance)) line.fp_chops.clear();
  }
}

void decide_region_pitches(const Regions& regions, const PageVotes& votes) {
  for (POLY_REGN* region : regions) {
    BK_REGN& record = *bk_regn(*region);
    // For a pitch of 20 the fixed votes at 19, 20 and 21 are summed. A tie, such as no votes on
    // either side, means proportional.
    const bool page_says_fixed =
        votes.fixed.around(region->pitch) > votes.proportional.around(region_x_height(*region));
    const PitchClass by_page = page_says_fixed ? PitchClass::fixed : PitchClass::proportional;
    record.pitch_decision = is_strong(record.pitch_class) ? record.pitch_class : by_page;
    if (fpdetect_decide_by_class) apply_decision(*region, is_fixed(record.pitch_decision));
  }
}

// Goes from the surest evidence to the weakest: measures that agree, then steps on pitch with no
// short ones, then the votes at this very pitch, and the totals of the page only if those are
// level.
bool is_fixed_by_measures(const POLY_REGN& region, const PageVotes& by_pitch) {
  const BK_REGN& record = *bk_regn(region);
  if (is_consistent(record)) return evenly_spaced(record);
  if (record.on_pitch_share > 0 && record.short_step_ratio == 0) return true;
  const int lead = by_pitch.fixed.at(region.pitch) - by_pitch.proportional.at(region.pitch);
  return lead != 0 ? lead > 0 : by_pitch.fixed.total() > by_pitch.proportional.total();
}

}  // namespace

void detect_fixed_pitch(PitchPass pass, POLY_BASE_ILIST& regions, int resolution) {
  Regions taken;
  PageVotes by_pitch;
  for (POLY_REGN& region : only<POLY_REGN>(regions)) {
    if (pass == PitchPass::first && !region.region_flag(REGN_FLAGS::fragmented)) continue;
    // The first pass skips this and works with the range in the record, raised to the least that
    // bound_widths allows.
    if (pass == PitchPass::main) estimate_char_width_range(region, resolution);
    bound_widths(ensure_bk_regn(region));
    measure_region(region, by_pitch);
    taken.push_back(&region);
  }
  if (taken.empty()) return;
  // When no region had any weight, this one vote tips the comparison of totals in
  // is_fixed_by_measures to fixed.
  if (by_pitch.fixed.total() == 0 && by_pitch.proportional.total() == 0) by_pitch.fixed.add(taken.back()->pitch, 1);

  decide_region_pitches(taken, classify_region_pitches(taken));
  if (fpdetect_decide_by_class) return;
  for (POLY_REGN* region : taken) {
    if (is_fixed_by_measures(*region, by_pitch)) region->set_region_flag(REGN_FLAGS::fixed_pitch);
  }
}

}  // namespace zelk
