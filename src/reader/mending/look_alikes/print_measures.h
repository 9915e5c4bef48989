// Measures a character that has look-alikes beside the page's other print.
#pragma once

#include <functional>
#include <span>
#include <vector>

#include "host/image/image.h"
#include "host/page/letter.h"
#include "reader/mending/look_alikes/doubts.h"

namespace zelk::reader {

// Answers the measures of a character. Their count and order are the same for all, and what is unknown is no number
// (NaN).
using PrintMeasures = std::function<std::vector<float>(const Doubt&)>;

// `doubts` are all of the page: those of which the text is sure show what the others should look like. Either picture
// may be missing; the grey one shows parts of a pixel. They and the letters have to outlive what this returns.
PrintMeasures print_measures(std::span<const LETTER> letters, std::span<const Doubt> doubts, const CImage* grey,
                             const CImage* bilevel);

}  // namespace zelk::reader
