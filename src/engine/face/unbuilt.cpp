// Stand-ins for the steps that are not built yet, each giving a neutral answer. A definition leaves
// this file when its folder gets the real one.

#include "engine/face/zelk.h"
#include "engine/style/template_heap.h"

namespace zelk {

// style

void shutdown_templ_heap() {}

// face

RECERR TarvoPCON1(int, RECPAGESTRUCT*) { return RECERR::not_supported; }

}  // namespace zelk
