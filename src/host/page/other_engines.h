// What the engine asks about its neighbours. This host has no other engine, and takes every page for ordinary print.
#pragma once

#include "host/page/page.h"
#include "host/services/errors.h"

namespace zelk {

inline bool ArabicImprovementsNeedClumps(const CPage&) { return false; }
inline bool ArabicImprovementsPossible(const CPage&) { return false; }
inline bool ArabicImprovementsNeedPParse(RECOGNITIONMODULE) { return false; }

// Whether this engine reads a zone that asks for the module.
inline bool WillTarvoRun(RECOGNITIONMODULE module) {
  return module != RECOGNITIONMODULE::asian && module != RECOGNITIONMODULE::arabic;
}

inline RECERR DotTypeDetection(const CPage&, FILLINGMETHOD& method) {
  method = FILLINGMETHOD::print;
  return RECERR::ok;
}

}  // namespace zelk
