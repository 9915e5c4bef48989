// Tunables of the page drivers that several folders read. A "_save_" name holds a debug file name; empty is off.

#pragma once

#include "host/base/threshold.h"

namespace zelk {

inline INT_THRESHOLD zconv_debug_bullets{"zconv_debug_bullets", 1};    // runs the bullet stage
inline INT_THRESHOLD tarvocore_fpmultifix{"tarvocore_fpmultifix", 1};  // runs the fixed-pitch pass

// Selection of the text for the MRC selector layer.
inline INT_THRESHOLD mrc_erozdilwithoutnoise{"mrc_erozdilwithoutnoise", 0};
inline INT_THRESHOLD mrc_signaturelininess{"mrc_signaturelininess", 60};
inline INT_THRESHOLD outline_letter_area_rate{"outline_letter_area_rate", 70};
inline INT_THRESHOLD mrc_showsteps{"mrc_showsteps", 0};

// Dumps of the text and the zones between the stages of post-processing.
inline ARRAY_THRESHOLD save_txtA{"_save_txtA"};
inline ARRAY_THRESHOLD save_txtN{"_save_txtN"};
inline ARRAY_THRESHOLD save_txtC{"_save_txtC"};
inline ARRAY_THRESHOLD save_txtL{"_save_txtL"};
inline ARRAY_THRESHOLD save_txtS{"_save_txtS"};
inline ARRAY_THRESHOLD save_txtU{"_save_txtU"};
inline ARRAY_THRESHOLD save_postprocbinzone{"_save_postprocbinzone"};
inline ARRAY_THRESHOLD save_aftertablebinzone{"_save_aftertablebinzone"};

}  // namespace zelk
