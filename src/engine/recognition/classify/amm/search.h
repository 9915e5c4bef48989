// Finds the classes whose prototypes match a candidate best, and rates the other classifiers' choices on the way.
#pragma once

#include <optional>
#include <vector>

#include "engine/recognition/classify/amm/class_record.h"

namespace zelk {

inline constexpr int mm_unrated = 125;

// A score, or a count of wrong pixels with the area of the ink, as the distance of a choice: 0 to 63, or 126.
int mm_rating(float score, int per_area = 1);

struct MM_ANSWER {
  float score;
  MM_ACHAR* record;
  MM_PROTO* prototype;
};

// At most five, the best first, and one for each class.
using MM_ANSWERS = std::vector<MM_ANSWER>;

struct PlacedSamples {
  std::optional<MM_SAMP> centroid;
  std::optional<MM_SAMP> baseline;

  std::optional<MM_SAMP>& operator[](Placement placement) {
    return placement == Placement::centroid ? centroid : baseline;
  }
};

// Sets the amm_rating of all the proposed choices that are not log-probabilities.
MM_ANSWERS mm_search(const PlacedSamples& samples, CLASS_CH_LIST& proposed);

// Whether the best answer is one of the thin strokes, which AMM tells apart poorly.
bool mm_answer_is_narrow(const MM_ANSWERS& answers);
bool mm_is_proposed(const CLASS_CH& label, const CLASS_CH_LIST& proposed);
// Lowers the csel_rating of the choices of that class.
void mm_rate_proposed_csa(const CLASS_CH& label, int rating, CLASS_CH_LIST& proposed);

}  // namespace zelk
