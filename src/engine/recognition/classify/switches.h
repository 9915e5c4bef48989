// The switches that turn the classifiers on and off.
#pragma once

#include "engine/run/debug_control.h"

namespace zelk {

inline INT_THRESHOLD tarvo_uses_pcc{"tarvo_uses_pcc", 1};  // 0: PCC is not even loaded

inline DEBUGCLASS pclass_debug_control{"pclass_debug_control", CDM_DISABLE};
inline DEBUGCLASS csel_debug_control{"csel_debug_control"};
inline DEBUGCLASS pcc_debug_control{"pcc_debug_control"};
inline DEBUGCLASS zpx_debug_control{"zpx_debug_control"};
inline DEBUGCLASS amm_debug_control{"amm_debug_control"};
inline DEBUGCLASS pdf_debug_control{"pdf_debug_control"};  // also the dummy classifier's

// AMM's traces and pictures of the candidates in the area of interest; AmmDebug numbers the bits. The others have none.
inline INT_THRESHOLD amm_debug_level{"amm_debug_level", 0};

}  // namespace zelk
