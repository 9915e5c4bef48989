// Tunables of the page drivers that several folders read. A "_save_" name holds a debug file name; empty is off.

#pragma once

#include "host/base/threshold.h"

namespace zelk {

inline INT_THRESHOLD zconv_debug_bullets{"zconv_debug_bullets", 1};    // runs the bullet stage
inline INT_THRESHOLD tarvocore_fpmultifix{"tarvocore_fpmultifix", 1};  // runs the fixed-pitch pass

// Selection of the text for the MRC selector layer.
inline INT_THRESHOLD mrc_erozdilwithoutnoise{"mrc_erozdilwithoutnoise", 0};  // first closes small gaps in the ink
// How far pen strokes wind: half of it in a signature, a quarter in a small one.
inline INT_THRESHOLD mrc_signaturelininess{"mrc_signaturelininess", 60};
// A tall outline of which letters cover a smaller percentage is a frame around them.
inline INT_THRESHOLD outline_letter_area_rate{"outline_letter_area_rate", 70};
inline INT_THRESHOLD mrc_showsteps{"mrc_showsteps", 0};

// Dumps of the text and the zones between the stages of post-processing.
inline ARRAY_THRESHOLD save_txtA{"_save_txtA"};  // after the ruled tables
inline ARRAY_THRESHOLD save_txtN{"_save_txtN"};  // after all tables, by their cells
inline ARRAY_THRESHOLD save_txtC{"_save_txtC"};  // after the frames, rules and zones
inline ARRAY_THRESHOLD save_txtL{"_save_txtL"};  // after the leaders
inline ARRAY_THRESHOLD save_txtS{"_save_txtS"};  // after the bullets
inline ARRAY_THRESHOLD save_txtU{"_save_txtU"};  // the same
inline ARRAY_THRESHOLD save_aftertablebinzone{"_save_aftertablebinzone"};
inline ARRAY_THRESHOLD save_postprocbinzone{"_save_postprocbinzone"};  // at the end

}  // namespace zelk
