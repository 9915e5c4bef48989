/*
 * Sorts clumps into text and noise by whether their boxes meet a true character in pxy_grid, and
 * keeps a mean and four counts of votes for each kind. Calls of add() accumulate, and publish()
 * then copies the results to the published values.
 */
#include "engine/layout/words/noise/vote_statistics.h"

#include <algorithm>
#include <cstdlib>

#include "engine/geometry/rects/bucket_grids.h"
#include "engine/model/clump/clump.h"
#include "host/base/threshold.h"

namespace zelk {
namespace {

BOOL_THRESHOLD gathering{"noise_vote_statistics", false};  // collects the votes of true text and noise, for tuning

Published<float> mean_text_vote{"_Info_mean_text_tlm"};
Published<float> mean_noise_vote{"_Info_mean_noise_tlm"};
Published<int> text_counts[]{
    {"_Info_text_tlmlt0"}, {"_Info_text_tlm0_1"}, {"_Info_text_tlm1_2"}, {"_Info_text_tlmge2"}};
Published<int> noise_counts[]{
    {"_Info_noise_tlmlt0"}, {"_Info_noise_tlm0_1"}, {"_Info_noise_tlm1_2"}, {"_Info_noise_tlmge2"}};

}  // namespace

void VoteStatistics::add(const CLUMP_LIST& clumps) {
  constexpr int decisive_row_vote = 8;
  if (!gathering || !pxy_grid.non_empty()) return;
  for (const CLUMP& clump : clumps) {
    const bool is_text = !pxy_grid.overlapping_boxes(clump.box).records.empty();
    // An hline_vote of 8 or more either way overrules line_vote: 9 and -1 give 9, but 5 and -1
    // give -1.
    const int vote = std::abs(clump.hline_vote) >= decisive_row_vote ? clump.hline_vote : clump.line_vote;
    Votes& votes = is_text ? text_ : noise_;
    votes.all.add(is_text ? clump.hline_vote : vote);
    // Votes of -5, 0, 1 and 7 go to places 0, 1, 2 and 3.
    ++votes.counts[std::clamp(vote, -1, 2) + 1];
  }
}

void VoteStatistics::publish() const {
  mean_text_vote = static_cast<float>(text_.all.mean());
  mean_noise_vote = static_cast<float>(noise_.all.mean());
  for (std::size_t i = 0; i < text_.counts.size(); ++i) {
    text_counts[i] = text_.counts[i];
    noise_counts[i] = noise_.counts[i];
  }
}

}  // namespace zelk
