// Measures how well the clumps' line votes tell text from noise, on a page whose true characters are in pxy_grid.
#pragma once

#include <array>

#include "engine/model/model_fwd.h"
#include "host/base/statistics.h"

namespace zelk {

class VoteStatistics {
 public:
  // Does nothing without true characters, or while "noise_vote_statistics" is off.
  void add(const CLUMP_LIST& clumps);
  // Overwrites the values published as "_Info_...".
  void publish() const;

 private:
  struct Votes {
    STAT_1D all;
    std::array<int, 4> counts{};  // negative, 0, 1, more
  };

  Votes text_;
  Votes noise_;
};

}  // namespace zelk
