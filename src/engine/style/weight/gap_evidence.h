// A second opinion on weight, off unless the tunable fcon_bold_new is set. The white between a letter's strokes is held
// against fixed limits for its character; a letter beyond them lets its word withstand a vote for the other weight.
#pragma once

#include <optional>

#include "engine/style/weight/bold_pass_state.h"

namespace zelk::style {

struct PageEvidence {
  std::optional<int> ink;        // the page's mean ink share
  bool may_be_all_bold = false;  // it is in one font, and no letter proved to be regular
};

// Before the letters are measured.
PageEvidence mark_gap_evidence(BoldPassState& state);
// After the words are decided.
void apply_zone_and_line_rules(BoldPassState& state, const PageEvidence& evidence);

// Sets the gap ratio, margin and weight of each letter that has limits, the bold limit lowered by a percentage. For
// callers of the library.
void measure_gap_margins(PageAnalysis& analysis, int percent);

}  // namespace zelk::style
