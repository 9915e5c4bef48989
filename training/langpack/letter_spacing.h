// How wide characters are and how much room they leave on either side, across all fonts.
#pragma once

#include <array>
#include <map>
#include <span>
#include <utility>
#include <vector>

#include "host/base/statistics.h"
#include "training/langpack/samples.h"
#include "training/pages/rendered_page.h"

namespace zelk {
class CLASSIND;
class LANGPACK;
}  // namespace zelk

namespace zelk::training {

std::vector<SpacingSample> measure_glyphs(const RenderedPage& page, const CLASSIND& classes);

class LetterSpacing {
 public:
  using PairGaps = std::map<std::pair<int, int>, STAT_1D>;

  void add(std::span<const SpacingSample> glyphs);
  // Sets the width statistics and the gap tables.
  void fill(LANGPACK& model) const;

 private:
  STAT_1D all_widths_;
  std::map<int, STAT_1D> widths_;
  PairGaps upright_gaps_;
  PairGaps italic_gaps_;
};

}  // namespace zelk::training
