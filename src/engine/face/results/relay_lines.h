// The last word on the page's lines, once its zones and frames are final.
#pragma once

namespace zelk {

class CPage;

// Keeps only the free-standing rules, straightened and cut at the zones and frames in their way. A rule along a frame's
// bare edge becomes its border.
void relay_page_lines(CPage& page);

}  // namespace zelk
