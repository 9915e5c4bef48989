// The tunables that several files of the language pack, or the recognition core, read.
#pragma once

#include "engine/run/debug_control.h"

namespace zelk {

// A region counts as having many touching (split) or broken (joined) letters above the first share; up to the second
// the two estimates are blended.
inline FLOAT_THRESHOLD langpack_splittiness_thr1{"langpack_splittiness_thr1", 0.1f};
inline FLOAT_THRESHOLD langpack_splittiness_thr2{"langpack_splittiness_thr2", 0.11f};
inline FLOAT_THRESHOLD langpack_joininess_thr1{"langpack_joininess_thr1", 0.1f};
inline FLOAT_THRESHOLD langpack_joininess_thr2{"langpack_joininess_thr2", 0.11f};

// AMM overrules another answer when it rates that this many times worse than its own.
inline FLOAT_THRESHOLD langpack_amm_as_factor{"langpack_amm_as_factor", 5.0f};
// Reads a stroke as "i" where its dot or height shows it.
inline INT_THRESHOLD langpack_dotless_i_check{"langpack_dotless_i_check", 1};
// From these levels on a filtered I, l or 1 stays as a last resort, and a rejected answer gets no combined choice.
inline constexpr int keep_filtered_strokes_level = 2;
inline constexpr int skip_rejected_answers_level = 3;
// What is kept of answers that were rejected.
inline INT_THRESHOLD langpack_reject_keep{"langpack_reject_keep", skip_rejected_answers_level};

inline INT_THRESHOLD langpack_space_dbfont{"langpack_space_dbfont", -1};  // the font whose spaces are logged

}  // namespace zelk
