// The pieces of a broken rule look like dashes and bars; the lines that the host found tell them from text.
#pragma once

namespace zelk {

class CPage;
class POLY_REGN;

// Deletes those of the block's clumps that are pieces of the page's lines.
void mark_clumps_by_lines(POLY_REGN& block, const CPage& page);

}  // namespace zelk
