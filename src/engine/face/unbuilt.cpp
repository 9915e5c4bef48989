// Stand-ins for the steps that are not built yet, each giving a neutral answer. A definition leaves
// this file when its folder gets the real one.

#include "engine/colour/mrc/colour_map.h"
#include "engine/colour/save_names.h"
#include "engine/face/zelk.h"
#include "engine/style/template_heap.h"

namespace zelk {

// colour

void build_mrc_color_map(PIXELS&, POLY_BASE_ILIST&, POLY_BASE_ILIST&, CImage&, std::vector<tagRECT>&) {
  throw RECERR::not_supported;
}

std::string expand_save_name_template(std::string_view name, std::string_view, int) { return std::string(name); }

// style

void shutdown_templ_heap() {}

// face

RECERR TarvoPCON1(int, RECPAGESTRUCT*) { return RECERR::not_supported; }
RECERR GetMrcLayersNew(RECPAGESTRUCT*, unsigned, const tagRECT*, MrcLayerList**) { return RECERR::not_supported; }
RECERR DeleteMrcLayers(MrcLayerList*) { return RECERR::not_supported; }
RECERR GetMrcMemLayers(RECPAGESTRUCT*, MrcMemLayerList**) { return RECERR::not_supported; }
RECERR LoadMrcMemLayers(const MrcMemLayerList*, RECPAGESTRUCT**) { return RECERR::not_supported; }
RECERR DeleteMrcMemLayers(MrcMemLayerList*) { return RECERR::not_supported; }
RECERR DeleteMrcInfo(MrcClass*) { return RECERR::not_supported; }
RECERR ConsolidateBG(RECPAGESTRUCT*, int, const CImage*, unsigned, CImage**) { return RECERR::not_supported; }

}  // namespace zelk
