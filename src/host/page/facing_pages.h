// Two pages on one sheet, as in an open book on a scanner or a report that was saved with its pages side by side.
#pragma once

#include <optional>

namespace zelk {

class CPage;

// The x between two facing pages, where nothing crosses the white from the head of the sheet to its foot. They show
// themselves by page numbers that follow each other, or as prose with two inner margins between. Found among the
// letters of a recognised page.
std::optional<int> find_fold(const CPage& page);

// Cuts lines and zones at the fold, and puts the left page before the right.
void part_facing_pages(CPage& page, int fold);

}  // namespace zelk
