// The tunables that the spacing fixes share.
#pragma once

#include "host/base/threshold.h"

namespace zelk {

// Judges the joints of compounds by their own rule.
inline INT_THRESHOLD spacing_compound_fix{"spacing_compound_fix", 1};
// Judges the two gaps of a punctuation mark together. Between digits, 1 goes by the gaps and 2 by the font's habit.
inline INT_THRESHOLD spacing_punc_fix{"spacing_punc_fix", 2};
// Drops a narrow space beside a fixed word, such as a row of dots.
inline INT_THRESHOLD spacing_leader_fix{"spacing_leader_fix", 0};
// A gap so many deviations above the kern is hardly a kern.
inline DOUBLE_THRESHOLD spacing_z_strong{"spacing_z_strong", 2.5};
inline INT_THRESHOLD spacing_debug{"spacing_debug", 0};  // logs each space that is made or dropped

}  // namespace zelk
