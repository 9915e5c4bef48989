// Two pages on one sheet, as in a report that was saved or scanned with its pages side by side.
#pragma once

#include <optional>

namespace zelk {

class CPage;

// The x between two facing pages, which their page numbers show: one more on the right than on the left, and as far
// from the fold. Found among the letters of a recognised page.
std::optional<int> find_fold(const CPage& page);

// Cuts lines and zones at the fold, and puts the left page before the right.
void part_facing_pages(CPage& page, int fold);

}  // namespace zelk
