// The two passes of the recognition core over the text of a page.
//
// Whoever wants to look between the stages of coremain runs them in its place: precore, prepare_classification,
// precore_classify (precore.h), paws_iteration until it answers false, and finish_iterations (page_iterations.h).
#pragma once

#include "engine/geometry/outline/outline_node.h"
#include "host/base/threshold.h"

namespace zelk {

// Chops and joins doubtful candidates before the words are first read in full.
inline INT_THRESHOLD coretest_postcore_test{"coretest_postcore_test", 0};

// Recognises the words. It returns early when the run is cancelled.
void coremain(POLY_BASE_ILIST& regions);
// Mends fonts and spaces and marks the result. False when it was stopped before the page was complete.
bool coremain2(POLY_BASE_ILIST& regions);

// Retires the adaptive classifier's ambiguous prototypes, and runs mark_presegmented_groups.
void prepare_classification(POLY_BASE_ILIST& regions);
// Marks the candidates of the chosen words, whose segmentation the language pack then scores apart.
void mark_presegmented_groups(POLY_BASE_ILIST& regions);

// A column of like ")" down the page, as in the caption of a pleading, is no noise.
void check_legal_parentheses(POLY_BASE_ILIST& regions);

}  // namespace zelk
