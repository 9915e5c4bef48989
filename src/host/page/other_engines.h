// What the engine asks about its neighbours. This host has no other engine, and takes every page for ordinary print.
#pragma once

#include "host/page/page.h"
#include "host/services/errors.h"

namespace zelk {

// A caller that enables Arabic reads it with an engine of its own, for which zone location prepares the page.
inline bool ArabicImprovementsPossible(const CPage& page) {
  return page.GetEnabledLanguages().contains(LANGUAGES::arabic);
}
inline bool ArabicImprovementsNeedClumps(const CPage& page) { return ArabicImprovementsPossible(page); }
inline bool ArabicImprovementsNeedPParse(const CPage& page, RECOGNITIONMODULE module) {
  return module == RECOGNITIONMODULE::arabic && ArabicImprovementsPossible(page);
}

// Whether this engine reads a zone that asks for the module.
inline bool WillTarvoRun(RECOGNITIONMODULE module) {
  return module != RECOGNITIONMODULE::asian && module != RECOGNITIONMODULE::arabic;
}

inline RECERR DotTypeDetection(const CPage&, FILLINGMETHOD& method) {
  method = FILLINGMETHOD::print;
  return RECERR::ok;
}

}  // namespace zelk
