// What the engine asks about its neighbours. This host has no other engine.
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

// Whether the page's original image is bilevel and looks as if printed in dots. Preparation also makes sure that
// joining them spoils no letters, and notes its answer in the page, so a prepared page need not be asked.
RECERR DotTypeDetection(const CPage& page, FILLINGMETHOD& method);

}  // namespace zelk
