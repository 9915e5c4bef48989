// The percentages of a recognition run that the steps before the core take up.
#pragma once

#include "engine/layout/stage_break.h"

namespace zelk {

struct ProgressShare {
  constexpr int after(int done, int total) const { return done < total ? start + (end - start) * done / total : end; }

  int start;
  int end;
};

inline constexpr ProgressShare csel_progress{0, 9};
inline constexpr ProgressShare pcc_progress{9, 18};
inline constexpr ProgressShare zpx_progress{18, 20};
inline constexpr ProgressShare prechop_progress{20, 24};
inline constexpr ProgressShare combining_progress{25, 30};

}  // namespace zelk
