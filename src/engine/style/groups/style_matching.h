// Judges whether two sets of letters are of one font, and joins their records.
#pragma once

#include "engine/style/groups/page_analysis.h"

namespace zelk::style {

// The further apart two sets lie, the stricter the comparison.
enum class MatchScope { neighbours, page, run_against_group };

struct StyleMatch {
  int score = 0;               // 0 when something contradicts; else the more, the more the two could be compared by
  int height_difference = -1;  // in pixels; -1 when no heights were compared
};

StyleMatch score_style_match(const StyleGroup& a, const StyleGroup& b, MatchScope scope);

// Answers the lower of the two numbers, which the joined group keeps. The groups above the other move down by one,
// also in the analysis' map of clusters.
int merge_style_groups(int first, int second, PageAnalysis& analysis);

}  // namespace zelk::style
