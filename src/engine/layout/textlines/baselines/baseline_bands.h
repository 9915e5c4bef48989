// Groups the baseboxes of a line into bands of like distance from the baseline, so that descenders and raised marks
// have no say in where the baseline runs.
#pragma once

#include <vector>

#include "engine/layout/records/region_record.h"

namespace zelk {

// A step in the baseline of more than this, in typical heights, splits the line.
inline DOUBLE_THRESHOLD baseline_step_height{"baseline_step_height", 0.3};

// A run of consecutive boxes. Bands that lie on one level are then joined into a group, which one of them heads.
struct BASELINE_BAND {
  int parent = 0;     // The head of its group.
  int min_index = 0;  // The first band of its group.
  LowerClass band_class = LowerClass::none;
  int score = 0;  // How sure it is that it lies on the baseline.
  std::vector<BASEBOX*> boxes;
  double first_level = 0;  // The distance from the baseline at its two ends.
  double last_level = 0;

  const BASEBOX& first() const { return *boxes.front(); }
  const BASEBOX& last() const { return *boxes.back(); }
};

struct MainBand {
  int index = 0;
  bool has_evidence = false;
};

// Works on the `base_dist` of the line's boxes, of which there must be some; `tolerance` is in pixels.
class BaselineBands {
 public:
  BaselineBands(BK_LINE& line, const BK_REGN& region, double tolerance)
      : line_(line), region_(region), tolerance_(tolerance) {}

  void group_into_bands();
  // An alternative for straight lines: each box goes to the band whose running level is nearest, wherever that is.
  void group_by_level();
  void classify_bands();

  // Where two well-supported baseline bands lie at different levels, cuts off the right part and forgets its bands.
  std::unique_ptr<BK_LINE> split_at_band_step();

  MainBand choose_main_band();
  // The alternative to go with group_by_level: the highest of the bands that are nearly as strong as the strongest.
  int choose_highest_strong_band() const;

  // Gives each box its group and its `band_shift`, and answers those of the main band, less the outliers.
  std::vector<BASEBOX*> assign_bands(int main_band);

 private:
  int count() const { return static_cast<int>(bands_.size()); }
  BASELINE_BAND& open_band(double level);

  int next_baseline_band(int after) const;
  double step_between(int left, int right) const;
  int support_leftwards(int band) const;
  int support_rightwards(int band) const;
  std::unique_ptr<BK_LINE> split_between(int left, int right);

  double bridging_cost(int left, int right) const;
  void bridge_bands();
  void join_bands(int from, int into);
  void join_class(LowerClass band_class);
  // Of the bands with the best score, one on whose level a stop stands.
  std::optional<int> band_at_stop(std::span<const int> scores, int best_score) const;
  bool may_hang_here(const BASEBOX& glyph) const;
  const BASEBOX* lowest_figure() const;

  BK_LINE& line_;
  const BK_REGN& region_;
  const double tolerance_;
  std::vector<BASELINE_BAND> bands_;
};

}  // namespace zelk
