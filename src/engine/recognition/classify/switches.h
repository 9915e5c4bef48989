// The switches that turn the classifiers on and off.
#pragma once

#include "engine/run/debug_control.h"

namespace zelk {

inline INT_THRESHOLD tarvo_uses_pcc{"tarvo_uses_pcc", 1};  // 0: PCC is not even loaded

inline DEBUGCLASS pclass_debug_control{"pclass_debug_control", CDM_DISABLE};
inline DEBUGCLASS csel_debug_control{"csel_debug_control"};
inline DEBUGCLASS pcc_debug_control{"pcc_debug_control"};
inline DEBUGCLASS sisits_debug_control{"sisits_debug_control", CDM_DISABLE};
inline DEBUGCLASS zpx_debug_control{"zpx_debug_control"};
inline DEBUGCLASS stpm_debug_control{"stpm_debug_control", CDM_DISABLE};
inline DEBUGCLASS amm_debug_control{"amm_debug_control"};
inline DEBUGCLASS pdf_debug_control{"pdf_debug_control"};  // also the dummy classifier's

inline INT_THRESHOLD pclass_debug_level{"pclass_debug_level", 0};  // bits that each classifier makes its own use of
// For debugging: pictures, files and log entries.
inline INT_THRESHOLD csel_debug_level{"csel_debug_level", 0};
inline INT_THRESHOLD pcc_debug_level{"pcc_debug_level", 0};
inline INT_THRESHOLD zpx_debug_level{"zpx_debug_level", 0};
inline INT_THRESHOLD amm_debug_level{"amm_debug_level", 0};

}  // namespace zelk
