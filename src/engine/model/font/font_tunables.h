// The tunables that the font statistics share with font clustering and spacing.
#pragma once

#include "host/base/threshold.h"

namespace zelk {

// Non-zero gathers spacing statistics per font; 3 or more also lets the dictionaries mend spaces.
inline INT_THRESHOLD fontmgr_new_fcon{"fontmgr_new_fcon", 4};
// How the pooled deviation of the spaces within lines is used; 1 makes it the font's own.
inline INT_THRESHOLD fontmgr_sd_fix{"fontmgr_sd_fix", 2};
// Typical values of FONT_STAT::get_boldness2.
inline DOUBLE_THRESHOLD fontmgr_bold_level{"fontmgr_bold_level", 19.0};
inline DOUBLE_THRESHOLD fontmgr_regular_level{"fontmgr_regular_level", 13.0};
// A font's letter unit, as a share of the width of its "e".
inline DOUBLE_THRESHOLD fcon_default_spacesize{"fcon_default_spacesize", 0.75};
// A font with fewer samples of spaces has its doubtful spaces checked against the size of a space.
inline INT_THRESHOLD langpack_space_min{"langpack_space_min", 1};
// All are shares of the digit pitch. Digits may miss it by this...
inline DOUBLE_THRESHOLD langpack_digitpitchwobble{"langpack_digitpitchwobble", 0.109375};
// ...have a space between them when they are further apart than this...
inline DOUBLE_THRESHOLD langpack_digitminspace{"langpack_digitminspace", 1.125};
// ...and are no narrower than this, but for "1".
inline DOUBLE_THRESHOLD langpack_digitminwidth{"langpack_digitminwidth", 0.5};

}  // namespace zelk
