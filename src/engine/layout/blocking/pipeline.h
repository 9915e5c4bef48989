// One pass of blocking: from the clumps of the text regions to text lines with their sublines.
#pragma once

#include "engine/layout/records/blocking_page.h"

namespace zelk {

// 1 leaves vector chopping and the set-up for recognition to the recognition run.
inline INT_THRESHOLD blocking_run_vectchop_in_tarvocore{"blocking_run_vectchop_in_tarvocore", 1};
inline INT_THRESHOLD blocking_check_textual_pdf{"blocking_check_textual_pdf", 1};  // uses a PDF page's own letters

// True when automatic orientation found the page lying on its side, which ends the pass.
bool block_text_regions(const BlockingPage& page, const BlockingOptions& options);

}  // namespace zelk
