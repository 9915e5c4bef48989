// Tables without rules. This host finds none: their columns stay ordinary text zones.
#pragma once

#include "host/page/descriptor.h"
#include "host/services/errors.h"

namespace zelk {

class CPage;

// Whether they are to be looked for.
inline bool kRecGetNongriddedTableDetect() { return true; }
inline RECERR FindNonGriddedTables(CPage&, PageDescriptor) { return RECERR::ok; }

}  // namespace zelk
