// The points between the stages of blocking at which a debugger may stop and the caller hears of the progress.
#pragma once

#include "engine/model/word/word_debug.h"
#include "engine/run/global_info.h"

namespace zelk {

enum class StageLevel { run = 1, major = 2, minor = 3, detail = 4 };

// `next` lists what the debugger offers, one choice a line; by default in its dialogue for stepping on.
inline void stage_break(StageLevel level, const char* finished, const char* next, DLG_TYPE dialogue = DLG_TYPE{3}) {
  show_brk(static_cast<int>(level), finished, next, dialogue);
}

// False when the run has been cancelled.
inline bool report_progress(int percent) {
  GlobalInfo::progress = percent;
  GlobalInfo::tarvo_progress(percent);
  return !GlobalInfo::cancel;
}

}  // namespace zelk
