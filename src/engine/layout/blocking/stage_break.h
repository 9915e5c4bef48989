// The points between the stages of blocking at which a debugger may stop and the caller hears of the progress.
#pragma once

#include "engine/model/word/word_debug.h"
#include "engine/run/global_info.h"

namespace zelk {

enum class StageLevel { major = 2, minor = 3, detail = 4 };

inline void stage_break(StageLevel level, const char* finished, const char* next) {
  constexpr DLG_TYPE step_dialog{3};
  show_brk(static_cast<int>(level), finished, next, step_dialog);
}

// False when the run has been cancelled.
inline bool report_progress(int percent) {
  GlobalInfo::progress = percent;
  GlobalInfo::tarvo_progress(percent);
  return !GlobalInfo::cancel;
}

}  // namespace zelk
