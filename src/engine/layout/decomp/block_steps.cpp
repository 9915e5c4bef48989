// From the clumps of one block to its regions, by way of a map of cells.
//
// A first reading and the neighbours of each clump say whether it is text, and which way it runs. The clumps are then
// painted on the map. Those that could be either are decided by what lies around them, which is why the map is made
// before the last verdicts. Text spreads over the gaps beside it until lines and paragraphs are one area. Its regions
// are traced first, since all else may only take the cells that text has left.

#include "engine/layout/decomp/block_steps.h"

#include <optional>

#include "engine/geometry/region/region.h"
#include "engine/layout/clumplines/blocks/clump_line_driver.h"
#include "engine/layout/clumplines/neighbourhood/neighbourhood_search.h"
#include "engine/layout/decomp/decomp_debug.h"
#include "engine/layout/decomp/maps/clump_kinds.h"
#include "engine/layout/decomp/maps/colour_merge.h"
#include "engine/layout/decomp/maps/decisions.h"
#include "engine/layout/decomp/maps/first_choices.h"
#include "engine/layout/decomp/maps/signatures.h"
#include "engine/layout/decomp/maps/spreading.h"
#include "engine/layout/decomp/regions/box_retyping.h"
#include "engine/layout/decomp/regions/line_retyping.h"
#include "engine/layout/decomp/regions/nontext_regions.h"
#include "engine/layout/decomp/regions/text_regions.h"
#include "engine/layout/rules/page_lines/mark_line_clumps.h"
#include "engine/model/clump/clump.h"
#include "engine/model/word/word_debug.h"
#include "engine/run/global_info.h"
#include "host/image/pixels.h"
#include "host/services/engine_lock.h"

namespace zelk {
namespace {

// Given as the first argument when the maps are begun and as the second once text has spread, so
// the two hook calls have to name the same views.
constexpr int map_stage_views = 0x3E;  // what a debugger shows while the maps are made

// An answer of 0 from the callback ends the report: if the third of five clumps gets it, the last
// two are not sent.
void report_clumps_to_callback(const CLUMP_LIST& clumps, const DecompRequest& request) {
  const CallBackScope scope;
  for (const CLUMP& clump : clumps) {
    tagRECT box = to_rect(clump.box);
    if (request.callback(&box, 0, 0, clump.flag(CLUMP_FLAGS::vertical_text), request.callback_context) == 0) return;
  }
}

// Works for one run on one block. It holds references into the block and the request and owns no
// results: what the steps find stays in the block, its clumps and its maps.
class BlockSteps {
 public:
  // Fetching the maps may create them or set them up anew, so they fit the block's box before a
  // step runs. The box has to stay as it is from here on.
  BlockSteps(POLY_REGN& block, const DecompPage& page)
      : block_(block),
        clumps_(block.clumps),
        maps_(maps_of_block(block)),
        page_(page),
        request_(page.request),
        pdf_text_(page.pdf_text),
        flags_(page.request.parse_flags),
        page_size_(page.request.image.x_size(), page.request.image.y_size()),
        dpi_(page.request.image.x_resolution(), page.request.image.y_resolution()) {}

  // Clumps must be classified and compared with their neighbours before either way on. With a
  // callback the run ends there, with nothing painted.
  void run() {
    classify();
    if (GlobalInfo::cancel) return;
    search_neighbourhoods();
    if (request_.callback) return report_clumps_to_callback(clumps_, request_);
    // The order matters, as each step works on the maps that the one before has left. A cancel is
    // looked for before each step, so one that comes during painting leaves painted maps but no
    // regions.
    for (const auto step :
         {&BlockSteps::paint_maps, &BlockSteps::decide_clumps, &BlockSteps::find_text, &BlockSteps::find_non_text}) {
      trace_point();
      if (GlobalInfo::cancel) return;
      (this->*step)();
    }
    if (!GlobalInfo::cancel) decomp_break(2, "Find NonText", "Type Boxes\n-");
  }

 private:
  bool may_be_vertical() const { return flags_.has_any(vertical_parse); }

  bool takes_colour_map() const {
    using enum REGN_TYPE;
    return !request_.colour_map.empty() && block_.type != CELL && block_.type != CTAB && block_.type != CGRR;
  }
  // Made anew at each call and sized in cells for the whole page, not for the block.
  CellMap mirrored_colour_map() const { return mirror_color_map(block_, request_.colour_map, cells_for(page_size_)); }

  // Called once in a full run: before text spreads if the mrc_extension flag is set, otherwise
  // after the text regions are made.
  void merge_colour_map() {
    if (!takes_colour_map()) return;
    copy_color_map_QORIN_new(maps_.kinds, mirrored_colour_map());
    dump_map("map11", maps_.kinds);
  }

  void classify() {
    decomp_break(3, "Find Clumps", "Classify Clumps");
    classify_clumps(clumps_, request_.classifier, flags_);
  }

  void search_neighbourhoods() {
    decomp_break(3, "Classify Clumps", "Search N'Hood");
    search_clump_neighbourhoods(&request_.image, {.area = block_.box, .dpi = dpi_.y, .flags = flags_}, block_, clumps_,
                                request_.prepared_tree);
  }

  void paint_maps() {
    call_word_debug_hook(map_stage_views, 0);
    decomp_break(2, "Find Clumps", "Compute Maps\nCompute Maps");
    const PageEvidence evidence{.dpi = dpi_.x,
                                .flags = flags_,
                                .prepared_tree = request_.prepared_tree,
                                .noise_map = request_.noise_map,
                                .noise_map_scale = request_.noise_map_scale,
                                .pdf_text = pdf_text_};
    compute_maps(block_.children, clumps_, evidence, maps_);
    // With this flag the colour map is used twice: here, so that its cells are on the map when the
    // clumps are decided, and later in the merge.
    if (flags_.has(ParseFlag::around_existing_zones) && takes_colour_map()) {
      copy_noise_as_graphics_cells(maps_.kinds, mirrored_colour_map());
    }
    decomp_break(3, "Compute Maps", "Extrapolate Seps");
  }

  // With a PDF text layer nothing is decided here. The clumps that could be either wait until text
  // has spread, and are then settled by decide_maybes_PDF.
  void decide_clumps() {
    if (pdf_text_) return;
    extrapolate_seps(maps_.kinds);
    decomp_break(3, "Extrapolate Seps", "Clean Maps");
    decide_small_noise(clumps_, maps_, may_be_vertical());
    decide_text(dpi_.x, clumps_, maps_);
    // Needs both the wish for signatures and a list to put them in.
    if (request_.find_signatures && request_.signature_regions) {
      find_signature_regions(request_.image, block_, maps_.kinds, *request_.signature_regions);
    }
    decide_whole_maybes(clumps_, maps_, may_be_vertical(), request_.prepared_tree);
  }

  // Chinese text is so tightly set that it may spread only along the lines that are found in it.
  std::optional<ValueMap> map_clump_lines() {
    if (request_.prepared_tree || !flags_.has_any(chinese_parse)) return std::nullopt;
    // Same size and origin as the block's maps, so that a cell means the same place in both.
    ValueMap line_map(maps_.size(), maps_.origin());
    make_clump_lines(clumps_, {.resolution = dpi_, .map = &line_map, .raw_clumps = true, .box_levels = true});
    clear_spread_mark_off_lines(maps_.kinds, line_map);
    return line_map;
  }

  // The line map comes first, since making it also changes the kinds. Colours merged at this point
  // pass through the cleaning and can affect the spreading.
  void spread_text_areas() {
    const std::optional<ValueMap> line_map = map_clump_lines();
    if (flags_.has(ParseFlag::mrc_extension)) merge_colour_map();
    clean_maps(maps_.kinds);
    decomp_break(2, "Compute Maps", "Spread Text\n-");
    dump_map("map15", maps_.kinds);
    // A null pointer stands for text that is not held to lines.
    spread_text(dpi_.x, clumps_, maps_.kinds, flags_, line_map ? &*line_map : nullptr);
    if (line_map) {
      decomp_break(2, "Spread Text", "Columns...\n-");
      // Repeated because the spreading has changed the kinds since the first clearing.
      clear_spread_mark_off_lines(maps_.kinds, *line_map);
    }
    if (pdf_text_) decide_maybes_PDF(clumps_, maps_);
    call_word_debug_hook(0, map_stage_views);
  }

  // Clumps are marked by the page's lines before regions are made from them. Without a page the
  // marking is left out, and make_text_regions is given null.
  void find_text() {
    spread_text_areas();
    decomp_break(2, "Spread Text", "Find Text\n-");
    const CPage* page = request_.image.get_cpage();
    if (page) mark_clumps_by_lines(block_, *page);
    make_text_regions(block_, maps_, page, !request_.prepared_tree, flags_);
    decomp_break(2, "Find Text", "Find NonText\n-");
  }

  // Regions are made last, from kinds that the retyping, the colours and both spreadings have
  // altered. Moving make_nontext_regions up would lose those changes.
  void find_non_text() {
    if (pdf_text_) {
      retype_lines_PDF(block_, maps_.kinds, dpi_);
      retype_box_region_PDF(block_, maps_.kinds);
    } else {
      retype_lines(block_, maps_.kinds, page_size_, dpi_, request_.prepared_tree);
    }
    if (!flags_.has(ParseFlag::mrc_extension)) merge_colour_map();
    spread_nontext(maps_.kinds);
    spread_speckle(maps_.kinds, request_.noise_map, request_.noise_map_scale);
    make_nontext_regions(block_, maps_.kinds, page_.nontext_options());
    dump_map("map15", maps_.kinds);
  }

  POLY_REGN& block_;
  CLUMP_LIST& clumps_;
  TTBK_INFO& maps_;
  const DecompPage& page_;
  const DecompRequest& request_;
  // Null if there is no text layer; this alone chooses between the PDF steps and the others.
  const CellMap* pdf_text_;
  ParseFlags flags_;
  I2COORD page_size_;
  // The neighbourhood search measures by y, the painting and spreading of text by x.
  I2COORD dpi_;
};

}  // namespace

TTBK_INFO& maps_of_block(POLY_REGN& block) {
  if (!block.decomp_info) block.decomp_info = std::make_unique<TTBK_INFO>();
  // The cast is unchecked, so whatever is stored in decomp_info has to be a TTBK_INFO.
  auto& maps = static_cast<TTBK_INFO&>(*block.decomp_info);
  const I2COORD size = cells_for(block.box.size());
  const I2COORD origin = block.box.min_corner();
  // Size alone is not enough: a box moved from (0, 0) to (40, 0) keeps its size, but its old cells
  // would lie over other pixels. Maps that do fit are returned as they were left, not cleared.
  if (maps.size() != size || maps.origin() != origin) maps.setup(size, origin);
  return maps;
}

void run_block_steps(POLY_REGN& block, const DecompPage& page) { BlockSteps(block, page).run(); }

}  // namespace zelk
