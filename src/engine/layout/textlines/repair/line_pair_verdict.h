// Judges whether two lines that come close are really one.
#pragma once

#include "engine/layout/records/line_record.h"

namespace zelk {

struct SizedLine {
  // Without a height word, the line is taken to be of the typical height.
  SizedLine(BK_LINE& record, int typical_height);

  BK_LINE& line;
  double xheight;
  double capheight;
  double descender = 0;
};

enum class Repair { none, merge, take_subscripts, take_superscripts, take_punctuation };

struct PairVerdict {
  Repair repair = Repair::none;
  bool second_takes = false;  // Otherwise the first line takes from the second.
};

// In both, `first` is the earlier line of the region.
// How far its descenders reach below the tops of the other's capitals where the two meet.
double line_pair_overlap(const SizedLine& first, const SizedLine& second);
PairVerdict classify_line_pair(const SizedLine& first, const SizedLine& second, double overlap);

}  // namespace zelk
