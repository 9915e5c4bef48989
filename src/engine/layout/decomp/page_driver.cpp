// From the picture of a page to its regions.
//
// The ink is traced into a tree of outlines. Specks are cut from it first. Ruling lines come next, while they still
// hang together with what they touch, and then drawings, so that only what may be letters is made into clumps. Each
// block (the page, a frame, a table cell) is parsed on a cell map of its own, and the regions are handed out in two
// lists: text, and all else. A palette page shares the tracing and the search for lines, and then takes the road of
// layout/pdf.
//
// A page of nothing but specks is given up before any clump is made. A cancelled run keeps the regions made so far.

#include "engine/layout/decomp/page_driver.h"

#include <algorithm>
#include <limits>
#include <optional>

#include "engine/geometry/region/region.h"
#include "engine/geometry/region/region_tree.h"
#include "engine/geometry/region/trace_page.h"
#include "engine/layout/decomp/block_sequence.h"
#include "engine/layout/decomp/decomp_debug.h"
#include "engine/layout/decomp/maps/clump_kinds.h"
#include "engine/layout/decomp/regions/box_retyping.h"
#include "engine/layout/decomp/regions/containers.h"
#include "engine/layout/decomp/regions/text_regions.h"
#include "engine/layout/decomp/tunables.h"
#include "engine/layout/outlines/clump_finding.h"
#include "engine/layout/outlines/graphics_marking.h"
#include "engine/layout/outlines/levels.h"
#include "engine/layout/outlines/nil_signs.h"
#include "engine/layout/outlines/speckle.h"
#include "engine/layout/pdf/cut_frames.h"
#include "engine/layout/pdf/palette_outlines.h"
#include "engine/layout/pdf/pdf_parse.h"
#include "engine/layout/records/region_kinds.h"
#include "engine/layout/rules/removal/line_search.h"
#include "engine/layout/rules/shapes/margin_bars.h"
#include "engine/layout/rules/shapes/word_frames.h"
#include "engine/model/clump/clump.h"
#include "engine/run/global_info.h"
#include "host/image/pixels.h"
#include "host/page/page.h"
#include "host/services/log.h"

namespace zelk {
namespace {

INT_THRESHOLD pparse_use_pdf_text{"pparse_use_pdf_text", 1};  // the letters of a PDF page say where its text is

// A large graphic with more text regions than this is a map or a halftone.
INT_THRESHOLD pparse_consolidateregionsthr{"pparse_consolidateregionsthr", 400};

I2COORD size_of(const PIXELS& image) { return {image.x_size(), image.y_size()}; }

void load_outlines(const DecompRequest& request) {
  // Asked before the tracing, which adds to the same tree: what counts is whether flagged regions
  // were there beforehand.
  const bool has_colour_regions = !request.palette_page && has_flagged_region(request.tree);
  if (!request.prepared_tree) {
    log_message(LogLevel::trace, "Load outlines into tree.");
    complete_outline_tree(request.image, request.tree, request.palette_page);
  }
  if (has_colour_regions) remove_region_edge_slivers(request.tree);
  const CPage* page = request.image.get_cpage();
  // Only the first root is searched for cut frames, and only on pages whose tags are projected;
  // hence the need for a root.
  if (page && page->GetTaggedPdfInfo() == TAGGED_PDF_INFO::projected) drop_cut_frames(*request.tree.front(), *page);
  show_layer_outlines(request.image, request.tree);
}

// The background must be the colour found before the tracing, the same that pdf_parse receives
// later.
void mark_palette_outlines(const DecompRequest& request, int background) {
  mark_bar_pattern_outlines(request.tree, request.image);
  set_page_color(request.tree, request.image, background);
  mark_halftone_outlines(request.tree, request.image);
}

// One histogram serves both the verdict and the cutting. The verdict is reached only if the
// request asks for it, and a page given up loses its step outlines, so the caller gets no
// half-cleaned tree.
DecompResult weed_out_noise(const DecompRequest& request) {
  const OutlineSizes sizes = outline_size_histogram(request.tree, size_of(request.image));
  if (request.test_noise && is_too_noisy(sizes)) {
    delete_all_step_outlines(request.tree);
    return DecompResult::too_noisy;
  }
  cut_speckles(request.tree, sizes);
  return DecompResult::done;
}

// The script flags spare marks that a search for lines could mistake for rules: short dashes in
// Arabic, whole characters in Asian text.
LineModes line_modes(const DecompRequest& request) {
  LineModes modes;
  modes.set(LineMode::spare_short_dashes, request.parse_flags.has(ParseFlag::arabic));
  modes.set(LineMode::palette, request.palette_page);
  modes.set(LineMode::spare_characters, request.parse_flags.has_any(asian_parse));
  return modes;
}

// A prepared tree skips everything up to the line search but still has its graphics marked; a
// palette page has its lines searched but neither nil signs nor graphics marked.
void find_lines_and_graphics(const DecompRequest& request) {
  decomp_break(2, "Extract edges", "Separate Lines\n-");
  for (POLY_BASE& root : request.tree) {
    if (!request.prepared_tree) {
      setup_levels(root);
      if (!request.palette_page) mark_nil_signs(root, request.image.x_resolution());
      if (!root.children.empty()) {
        // Framed words and margin bars are dealt with first, so that the line search works on the
        // children that these two steps leave.
        free_framed_words(root.children, request.image.x_resolution());
        drop_margin_bars(root.children, request.image.x_resolution());
        find_line_outlines(request.image, root.children, &request.crossing_lines, line_modes(request));
      }
    }
    // Comes after the line search, so it judges the tree without the lines already taken out.
    if (!request.palette_page) find_graphics_in_outline_tree(root, request.image.x_resolution());
  }
}

void find_characters(const DecompRequest& request) {
  log_message(LogLevel::trace, "Find clumps in outline tree.");
  decomp_break(2, "Separate Lines", "Find Clumps\nFind Clumps");
  show_layer_outlines(request.image, request.tree);
  find_clumps_in_outline_tree(nullptr, request.tree, request.image, request.parse_flags, true);
}

// Gives nothing if the switch is off, the image has no page, or the page is not a textual PDF. The
// map covers the whole image, not one block.
std::optional<CellMap> map_pdf_text(const PIXELS& image) {
  const CPage* page = image.get_cpage();
  if (!pparse_use_pdf_text || !page || !page->isTextualPdf()) return std::nullopt;
  show_pdf_letters(image, *page);
  return compute_maps_from_PDF_text(*page, cells_for(size_of(image)));
}

void decomp_roots(const DecompRequest& request) {
  check_tree(*request.tree.front());
  trace_point();
  if (!request.prepared_tree) find_characters(request);
  // Must outlive the loop, as the page record below holds only a pointer to it, null when there is
  // no PDF text.
  const std::optional<CellMap> pdf_text = map_pdf_text(request.image);
  const DecompPage page{.request = request, .pdf_text = pdf_text ? &*pdf_text : nullptr};
  // The iterator is handed over, not the node, because a root is decomposed in its place in the
  // list. Cancelling is noticed between roots, and those not yet reached stay as they are.
  for (auto root = request.tree.begin(); root && !GlobalInfo::cancel; ++root) decomp_in_place(root, page);
}

void clip_regions(POLY_BASE_LIST& tree, const I2BOX& page) {
  for (POLY_BASE& root : tree) for_each_in_tree(root, [&](POLY_BASE& node) { clip_region(node, page); });
}

// Both sides must be small: at 300 dpi under 15 pixels one way and under 100 the other. A region
// of 10 by 90 becomes a graphic, while one of 10 by 200 stays text.
void demote_small_text_regions(POLY_BASE_ILIST& text, POLY_BASE_ILIST& other, int dpi) {
  POLY_BASE_ILIST slivers = text.extract_if([&](const POLY_BASE& region) {
    const auto [shorter, longer] = std::minmax({region.box.width(), region.box.height()});
    return shorter < dpi / 20 && longer < dpi / 3;
  });
  for (POLY_REGN& region : only<POLY_REGN>(slivers)) region.type = REGN_TYPE::GRPH;
  other.splice_back(slivers);
}

// The node itself is not counted, and the descent ends at a text region, so text nested in text
// counts once. A graphic holding one text region and a table with three gives 4.
int count_text_regions(POLY_BASE& node) {
  int count = 0;
  for (POLY_BASE& child : node.children) {
    count += region_of_type(&child, REGN_TYPE::TEXT) ? 1 : count_text_regions(child);
  }
  return count;
}

// The count comes last because it walks the whole subtree, which the tests of kind and size spare
// for most regions. With the default threshold it takes 401 text regions.
bool is_crowded_graphic(POLY_REGN& region) {
  constexpr int min_size = 1501;
  return is_free_graphic(region) && std::min(region.box.width(), region.box.height()) >= min_size &&
         count_text_regions(region) > pparse_consolidateregionsthr;
}

// The length of the text list is a cheap first test that avoids walking the graphics of an
// ordinary page.
void consolidate_crowded_graphics(POLY_BASE_ILIST& text, POLY_BASE_ILIST& other) {
  constexpr int unlimited = std::numeric_limits<int>::max();
  if (text.size() <= pparse_consolidateregionsthr) return;
  bool changed = false;
  for (POLY_REGN& region : only<POLY_REGN>(other)) {
    if (!is_crowded_graphic(region)) continue;
    // Both limits are the greatest int, so no inner region is spared for its size.
    demote_inner_regions(region.children, unlimited, unlimited);
    changed = true;
  }
  // Demotion works on the tree, so the text list has to be cleared afterwards of the regions that
  // are now CGRR.
  if (changed) text.erase_if([](POLY_BASE& region) { return region_of_type(&region, REGN_TYPE::CGRR) != nullptr; });
}

// Only regions still in the text list are reached, so this has to follow the steps that take
// regions out of it; the clumps of those keep their flags.
void reset_text_region_clump_flags(POLY_BASE_ILIST& text) {
  for (POLY_REGN& region : only<POLY_REGN>(text)) {
    for (CLUMP& clump : region.clumps) clump.reset_pparse_flags();
  }
}

// Regions are clipped to the page before the size tests, which therefore see only the part on the
// page. A prepared tree gets the sliver test, a traced one the test for crowded graphics, and a
// palette page skips the containers too.
void hand_out_regions(const DecompRequest& request) {
  POLY_BASE_LIST& tree = request.tree;
  POLY_BASE_ILIST& text = request.text_regions;
  POLY_BASE_ILIST& other = request.other_regions;

  log_message(LogLevel::trace, "Sort and extract regions.");
  sort_and_extract_regions(tree, text, other, request.table_text_apart);
  clip_regions(tree, {{0, 0}, size_of(request.image)});
  show_layer_outlines(request.image, tree);

  if (request.prepared_tree) demote_small_text_regions(text, other, request.image.x_resolution());
  if (!request.palette_page) consolidate_containers(tree, text);
  if (!request.palette_page && !request.prepared_tree) consolidate_crowded_graphics(text, other);
  // Extraction and consolidation may have moved nodes, so the levels set before the line search
  // are worked out again before the tree is checked.
  for (POLY_BASE& root : tree) setup_levels(root);
  check_tree(*tree.front());
  reset_text_region_clump_flags(text);
}

}  // namespace

// Cancelling is tested between the main steps and also returns done, so the result alone does not
// tell a finished run from a cancelled one; GlobalInfo::cancel does.
DecompResult decomp_image(const DecompRequest& request) {
  log_message(LogLevel::trace, "Decomp image.");
  decomp_break(0, "AllPP+BK", "AllPP+BK\nAllPParse\nExtract edges\n-");
  // Taken from the image before any outline is traced. Other pages get a placeholder that the
  // later steps do not read.
  const int background = request.palette_page ? find_page_background_color(request.image) : no_outline_color;
  load_outlines(request);
  if (request.palette_page) {
    mark_palette_outlines(request, background);
  } else if (weed_out_noise(request) == DecompResult::too_noisy) {
    return DecompResult::too_noisy;
  }
  if (GlobalInfo::cancel) return DecompResult::done;

  report_traced_outlines(request.tree);
  // Set ahead of the search for lines and clumps, so that both find the shapes in place.
  if (request.dot_matrix) set_small_outline_shapes(request.tree);
  find_lines_and_graphics(request);
  if (GlobalInfo::cancel) return DecompResult::done;

  show_smoothness(request.image, request.tree);
  if (request.palette_page) {
    // Stands in for the clump search and the parsing by blocks alike; both roads then meet in
    // hand_out_regions.
    pdf_parse(request.tree, request.image, request.classifier, background);
  } else {
    decomp_roots(request);
  }
  if (GlobalInfo::cancel) return DecompResult::done;

  hand_out_regions(request);
  log_message(LogLevel::trace, "Done decomp image.");
  return DecompResult::done;
}

}  // namespace zelk
