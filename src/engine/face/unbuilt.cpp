// Stand-ins for the steps that are not built yet, each giving a neutral answer. A definition leaves
// this file when its folder gets the real one.

#include "engine/colour/mrc/colour_map.h"
#include "engine/colour/save_names.h"
#include "engine/face/images/palette_parse.h"
#include "engine/face/zelk.h"
#include "engine/layout/pdf/page_lines.h"
#include "engine/layout/pdf/palette_outlines.h"
#include "engine/layout/pdf/pdf_parse.h"
#include "engine/layout/pdf/tag_zones.h"
#include "engine/style/template_heap.h"

namespace zelk {

// layout/pdf

bool CPdfTagZones::ProjectTags(PIXELS&) { return false; }
void CPdfTagZones::BuildParagraphBoxes(POLY_BASE_LIST&) {}
void CPdfTagZones::WriteZonesToPage(bool) {}

void pdf_parse(POLY_BASE_LIST&, PIXELS&, CLASSAPI*, int) { throw RECERR::not_supported; }
int find_page_background_color(const PIXELS&) { return no_outline_color; }
void set_page_color(POLY_BASE_LIST&, PIXELS&, int) {}
void mark_bar_pattern_outlines(POLY_BASE_LIST&, const PIXELS&) {}
void mark_halftone_outlines(POLY_BASE_LIST&, const PIXELS&) {}

void snap_page_line_ends(const PIXELS&, CPage&, POLY_BASE_LIST&) {}
void merge_page_lines(CPage&, int) {}

// colour

void build_mrc_color_map(PIXELS&, POLY_BASE_ILIST&, POLY_BASE_ILIST&, CImage&, std::vector<tagRECT>&) {
  throw RECERR::not_supported;
}

std::string expand_save_name_template(std::string_view name, std::string_view, int) { return std::string(name); }

// style

void shutdown_templ_heap() {}

// face

RECERR palette_page_parse(CPage&, const ParseRequest&) { return RECERR::not_supported; }

RECERR TarvoPCON1(int, RECPAGESTRUCT*) { return RECERR::not_supported; }
RECERR GetMrcLayersNew(RECPAGESTRUCT*, unsigned, const tagRECT*, MrcLayerList**) { return RECERR::not_supported; }
RECERR DeleteMrcLayers(MrcLayerList*) { return RECERR::not_supported; }
RECERR GetMrcMemLayers(RECPAGESTRUCT*, MrcMemLayerList**) { return RECERR::not_supported; }
RECERR LoadMrcMemLayers(const MrcMemLayerList*, RECPAGESTRUCT**) { return RECERR::not_supported; }
RECERR DeleteMrcMemLayers(MrcMemLayerList*) { return RECERR::not_supported; }
RECERR DeleteMrcInfo(MrcClass*) { return RECERR::not_supported; }
RECERR ConsolidateBG(RECPAGESTRUCT*, int, const CImage*, unsigned, CImage**) { return RECERR::not_supported; }

}  // namespace zelk
