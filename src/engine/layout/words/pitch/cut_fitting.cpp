/*
 * Chooses a pitch in two passes over the region's lines. The first tries five whole pitches around
 * the estimate side by side and stores no cuts; the second repeats the fit with the best of them
 * and stores its cuts. Lines are split into segments at wide white gaps, a CutChainFinder supplies
 * the chains, and each trial's StepStatistics judges them. The mean width of the stored cells then
 * becomes the pitch.
 */
#include "engine/layout/words/pitch/cut_fitting.h"

#include <algorithm>
#include <array>
#include <utility>

#include "engine/layout/records/region_record.h"
#include "engine/layout/words/pitch/cut_evidence.h"
#include "engine/layout/words/pitch/profile.h"
#include "engine/layout/words/pitch/tunables.h"
#include "host/base/arithmetic.h"
#include "host/base/statistics.h"

namespace zelk {
namespace {

constexpr int min_margin = 2;
constexpr int min_blank_tolerance = 2;

// One whole pitch, as an offset from the estimate, and how it fares.
struct Trial {
  int offset;
  StepStatistics statistics{};

  // Pairs compare by their first part, so the mean cost decides only between equal ratios.
  std::pair<double, double> badness() const { return {statistics.short_step_ratio(), statistics.mean_cost()}; }
};

class CutFitter {
 public:
  // finder_ is declared last because its margin needs pitch_. An estimate of 20.7 is cut to 20,
  // which with a slack of 2 gives a margin of 15.
  CutFitter(POLY_REGN& region, const BK_REGN& record)
      : region_(region),
        estimate_(record.pitch),
        pitch_(static_cast<int>(estimate_)),
        segment_gap_(static_cast<int>(dblmuldbl(1 - fpdetect_close_tolerance, estimate_))),
        blank_tolerance_(
            std::max(min_blank_tolerance, static_cast<int>(dblmuldbl(fpdetect_tolerance, record.max_char_width)))),
        finder_(std::max(min_margin, pitch_ - 2 * fpchop_cut_slack - 1)) {}

  Trial best_trial() {
    std::array<Trial, 5> trials{{{-2}, {-1}, {0}, {1}, {2}}};
    // All trials share the ink opened for the middle pitch; store_cuts opens it for the pitch that
    // won.
    for (BK_LINE& line : bk_lines(region_.textlines)) fit_line(line, trials, pitch_, nullptr);
    return std::ranges::min(trials, {}, &Trial::badness);
  }

  // Returns the number of searches for a segment.
  int store_cuts(Trial& trial) {
    int searches = 0;
    for (BK_LINE& line : bk_lines(region_.textlines)) {
      line.fp_chops.clear();
      searches += fit_line(line, {&trial, 1}, pitch_ + trial.offset, &line.fp_chops);
    }
    return searches;
  }

 private:
  int segment_end(Profile edges, int start) const {
    // With a gap width of 0 the segment would end at its first edge, so the whole line is taken as
    // one.
    int gap = segment_gap_ > 0 ? edges.find_non_zero(start) : edges.size();
    while (gap < edges.size()) {
      const int ink = edges.find_zero(gap);
      if (ink - gap >= segment_gap_) break;
      gap = edges.find_non_zero(ink);
    }
    return gap;
  }

  const CutChain& fit_segment(Trial& trial, const LineGlyphs& glyphs) {
    // A pitch within the slack becomes 0, which yields no chain and so counts as a rejection.
    const int pitch = estimate_ + trial.offset > fpchop_cut_slack ? pitch_ + trial.offset : 0;
    const CutChain& chain = finder_.find_best_cut_path(pitch);
    trial.statistics.evaluate_cut_path(chain, glyphs, pitch, region_.region_flag(REGN_FLAGS::fragmented));
    return chain;
  }

  static void append_cuts(const CutChain& chain, FP_CHOP_LIST& cuts) {
    for (const PitchCut& cut : chain.cuts) {
      cuts.emplace_back(cut.x, &cut == chain.cuts.data() ? FPCHOP_SEGMENT_START : cut.kind);
    }
  }

  int fit_line(BK_LINE& line, std::span<Trial> trials, int expected_pitch, FP_CHOP_LIST* cuts) {
    const Profile edges = line.edge_profile;
    const LineGlyphs glyphs(line.clumps);
    for (Trial& trial : trials) trial.statistics.start_line();
    int searches = 0;
    for (int column = 0; column < edges.size();) {
      // Counted before ink is looked for, so a last search that finds none counts too.
      ++searches;
      const int start = edges.find_zero(column);
      if (start == edges.size()) break;
      const int end = segment_end(edges, start);
      finder_.set_segment(line, start, end);
      finder_.mark_expected_cuts(blank_tolerance_, expected_pitch);
      for (Trial& trial : trials) {
        const CutChain& chain = fit_segment(trial, glyphs);
        if (cuts) append_cuts(chain, *cuts);
        column = chain.cuts.empty() ? end : std::max(end, chain.cuts.front().x + 1 - line.left);
      }
    }
    return searches;
  }

  POLY_REGN& region_;
  double estimate_;
  int pitch_;
  int segment_gap_;
  int blank_tolerance_;
  CutChainFinder finder_;
};

STAT_1D cell_widths(const POLY_REGN& region) {
  STAT_1D widths;
  for (const BK_LINE& line : bk_lines(region.textlines)) {
    for (const FP_CHOP& cut : line.fp_chops) {
      // Cuts at 100, 120 and 141 give widths of 20 and 21. A list begins with a segment start, so
      // the cuts measured here have one before them.
      if (cut.type() != FPCHOP_SEGMENT_START) widths.add(cut.x - previous_in_list(&cut)->x);
    }
  }
  return widths;
}

}  // namespace

PitchFit fit_pitch_cuts(POLY_REGN& region) {
  BK_REGN& record = *bk_regn(region);
  CutFitter fitter(region, record);
  const Trial best = fitter.best_trial();
  Trial final_fit{best.offset};
  const int searches = fitter.store_cuts(final_fit);

  // The ratio comes from the first pass and the agreement from the second, whose opened ink may
  // differ.
  record.short_step_ratio = best.statistics.short_step_ratio();
  record.fit_agreement = final_fit.statistics.fit_agreement(searches);
  if (const STAT_1D widths = cell_widths(region); widths.count() > 0) record.pitch = static_cast<float>(widths.mean());
  return {best.statistics.on_pitch_steps(), searches};
}

}  // namespace zelk
