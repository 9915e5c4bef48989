// Fills a page's list of ruled lines from its bilevel image, and edits that list as a whole.
#pragma once

#include <functional>
#include <span>
#include <vector>

#include "host/image/image.h"
#include "host/page/rule_line.h"
#include "host/services/errors.h"

namespace zelk {

class CPage;

// Replaces the page's lines by those found in `area` (null: everywhere). All three searches answer no_image for a page
// without a bilevel image.
RECERR DecompSearchLines(CPage& page, const tagRECT* area = nullptr);

// The same, but only where `mask` is set; an empty mask hides nothing.
RECERR DecompSearchLinesEx(CPage& page, const CImage& mask);

// Thickens the ink first, which mends faint and crumbled rules, and gives the lines to `target`.
RECERR DecompSearchLinesForce(const CPage& page, const tagRECT* area, CPage& target);

// The lines of both pages; of two that lie on each other, the longer.
std::vector<RLINE> MergeLines(const CPage& first, const CPage& second);

// `lines` must not be the page's own.
void replace_page_lines(CPage& page, std::span<const RLINE> lines);
// Answers how many were deleted.
int delete_lines_if(CPage& page, const std::function<bool(const RLINE&)>& unwanted);

}  // namespace zelk
