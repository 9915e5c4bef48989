// Without zones or letters to go by, the characters are found by their shapes, those that are really dark parts of a
// picture lose their mark, thin drawings are kept with the ruling lines, and a decomposition of what remains says
// which characters stand in text.
#include "engine/face/mrc/text_selection.h"

#include <algorithm>
#include <cstdlib>
#include <optional>
#include <vector>

#include "engine/colour/mrc/mrc_debug.h"
#include "engine/colour/mrc/page_layer.h"
#include "engine/colour/mrc/tree_walkers.h"
#include "engine/face/images/tree_debug.h"
#include "engine/geometry/rects/bucket_grids.h"
#include "engine/geometry/region/region.h"
#include "engine/geometry/region/trace_page.h"
#include "engine/layout/decomp/entry.h"
#include "engine/layout/outlines/clump_finding.h"
#include "engine/layout/outlines/levels.h"
#include "engine/layout/outlines/metrics.h"
#include "engine/layout/rules/removal/line_search.h"
#include "engine/run/global_info.h"
#include "engine/run/tunables.h"
#include "host/image/image_ops.h"
#include "host/image/morphology.h"
#include "host/services/threads.h"

namespace zelk {
namespace {

constexpr int solid_map_reduction = 4;

// At a quarter of the page's size, and set only deep inside areas that are all ink, or all paper.
struct SolidAreas {
  CImage ink;
  CImage paper;
};

CImage reduced_and_filtered(const CImage& bilevel, Stretch stretch, void (*filter)(CImage&)) {
  constexpr int passes = 3;
  const ImageSize size{std::max(bilevel.width() / solid_map_reduction, 1),
                       std::max(bilevel.height() / solid_map_reduction, 1)};
  CImage reduced = stretched(bilevel, size, stretch);
  for (int pass = 0; pass < passes; ++pass) filter(reduced);
  return reduced;
}

RECERR find_solid_areas(CImage bilevel, SolidAreas& solid) {
  if (mrc_erozdilwithoutnoise) {
    ImgDilatation8(bilevel);
    ImgErosion8(bilevel);
  }
  return ImgStartFunctionsParallel(
      [&] {
        solid.ink = reduced_and_filtered(bilevel, Stretch::all_ink, ImgErosion8);
        return RECERR::ok;
      },
      [&] {
        solid.paper = reduced_and_filtered(bilevel, Stretch::any_ink, ImgDilatation8);
        ImageInvert(solid.paper);
        return RECERR::ok;
      });
}

class ObjectExamination {
 public:
  ObjectExamination(const SolidAreas& solid, int dpi) : solid_(solid), square_inch_(std::int64_t{dpi} * dpi) {}

  void examine_objects_new17(const POLY_BASE* parent, POLY_BASE_LIST& outlines) {
    std::optional<bool> on_plain_ground;
    for (POLY_BASE& node : outlines) {
      if (node.is_step() && node.flag(text_mark)) {
        if (is_large_blot(node)) node.set_flag(text_mark, false);
        continue;
      }
      if (is_thin_and_winding(node)) {
        if (!on_plain_ground) on_plain_ground = is_plain_ground(parent);
        if (*on_plain_ground && is_pen_drawing(node)) {
          exclude_outline(node);
          continue;
        }
      }
      examine_objects_new17(&node, node.children);
    }
  }

 private:
  static constexpr int max_ignored_hole = 25;

  // A shadow in a photograph may have the size and the smooth edge of a large letter, but no letter is that solid.
  bool is_large_blot(const POLY_BASE& outline) const {
    constexpr int min_short_side = 25;
    constexpr int min_long_side = 61;
    constexpr unsigned min_solid_pixels = 2;
    const auto [shorter, longer] = std::minmax({outline.box.width(), outline.box.height()});
    if (shorter < min_short_side || longer < min_long_side) return false;
    const tagRECT box = scaled_rect(to_rect(outline.box), 1.0 / solid_map_reduction);
    return ImageHistogram(outline.area > 0 ? solid_.ink : solid_.paper, &box)[1] >= min_solid_pixels;
  }

  // A signature or a small sketch: no character, but it wants the selector's sharpness all the same.
  bool is_thin_and_winding(const POLY_BASE& node) const {
    constexpr int max_levels = 3;
    constexpr double thickest_pen = 8;
    if (!node.is_step() || node.flag(kept_out_mark) || node.is_hole() || node.levels > max_levels) return false;
    if (evaluate_linewidth_metric(node) >= thickest_pen) return false;
    const double winding = two_level_compactness(node, max_ignored_hole);
    return (winding > mrc_signaturelininess / 2 && node.box.area() < 6 * square_inch_) ||
           (winding > mrc_signaturelininess / 4 && node.box.area() < 3 * square_inch_);
  }

  // In a ragged hole, as those of a photograph are, a thin shape is only more texture.
  static bool is_plain_ground(const POLY_BASE* parent) {
    constexpr double raggedest = -4;
    return !parent || !parent->is_step() || parent->flag(kept_out_mark) ||
           two_level_compactness(*parent, max_ignored_hole) < raggedest;
  }

  bool is_pen_drawing(const POLY_BASE& outline) {
    constexpr int deepest_ink = 24;
    constexpr int max_loops = 24;
    return outline.children.size() <= max_loops && rasterise_outline_to_buffer(outline, raster_) <= deepest_ink;
  }

  const SolidAreas& solid_;
  std::int64_t square_inch_;
  std::vector<std::uint8_t> raster_;
};

// Under half an inch each way, or somewhat larger and sparse.
bool is_slight_text(const POLY_REGN& region, Resolution dpi) {
  constexpr double min_clumps_per_pixel = 0.02;
  const int width = region.box.width();
  const int height = region.box.height();
  if (height < dpi.y / 2 && width < dpi.x / 2) return true;
  return height < 4 * dpi.y / 3 && width < 4 * dpi.x / 3 &&
         region.clumps.size() < min_clumps_per_pixel * std::abs(region.area);
}

// A few scraps within a picture easily pass for a word.
void retype_slight_text_in_graphics(POLY_BASE_ILIST& text_regions, Resolution dpi) {
  for (POLY_REGN& region : only<POLY_REGN>(text_regions)) {
    if (!is_slight_text(region, dpi)) continue;
    for (POLY_BASE* above = region.parent; above; above = above->parent) {
      const POLY_REGN* around = above->as<POLY_REGN>();
      if (!around || around->type < REGN_TYPE::GRPH || around->type > REGN_TYPE::NOIS) continue;
      region.type = around->type;
      break;
    }
  }
}

void select_text_outlines(PIXELS& image, const SolidAreas& solid, PageRegions& regions) {
  constexpr int coarse_dpi = 220;
  const Resolution dpi = image.get_cimage()->resolution();
  const auto show = [&](const char* title) {
    if (mrc_showsteps) show_clumps_window(image, regions.tree, title);
  };
  save_step_picture("After Erosion8", solid.ink);
  save_step_picture("After Dilatation8", solid.paper);

  regions.tree = trace_with_rules(image);
  if (mrc_showsteps) plot_by_shape(regions.tree, *MANWIN::create_window("shape_metric", image));
  find_clumps_in_outline_tree(nullptr, regions.tree, image, asian_parse | ParseFlag::prepared_tree, true);
  show("clumps after find_clumps_in_outline_tree");
  ObjectExamination(solid, dpi.x).examine_objects_new17(nullptr, regions.tree);
  show("clumps after examine_objects_new17");
  clear_custom_flags_tree(regions.tree);

  CrossingLines crossing_lines;
  real_text_decomp_image({.image = image,
                          .tree = regions.tree,
                          .text_regions = regions.text,
                          .other_regions = regions.non_text,
                          .crossing_lines = crossing_lines,
                          .table_text_apart = true,
                          .prepared_tree = true});
  show("clumps after real_text_decomp_image");
  retype_slight_text_in_graphics(regions.text, dpi);
  mark_text_by_area(regions.tree, false, dpi.x < coarse_dpi ? 1 : 2);
  show("clumps");
  if (!mrc_showsteps) return;
  show_outlines_of_list(image, regions.text, MW_COLOR::green, "Text");
  show_outlines_of_list(image, regions.non_text, MW_COLOR::red, "Non text");
}

using LetterRun = std::span<const LETTER* const>;

// The first letter, and those after it as far as each touches `box`.
LetterRun run_touching(LetterRun letters, const tagRECT& box) {
  const auto end = std::find_if(letters.begin() + 1, letters.end(), [&](auto* l) { return !box.touches(l->rect()); });
  return {letters.begin(), end};
}

// An outline round a letter may be a word in joined type, or a frame; a frame is tall and has much room to spare.
bool is_filled_by(const tagRECT& extent, LetterRun letters, int dpi) {
  if (extent.height() < dpi / 2 || extent.height() < 2 * letters.front()->height) return true;
  std::int64_t area = 0;
  for (const LETTER* letter : run_touching(letters, extent)) area += letter->rect().area();
  return 100 * area > outline_letter_area_rate * extent.area();
}

// An outline is text when it lies in one letter, holds letters that fill it, or lies in a run of touching letters.
bool letters_account_for(const tagRECT& box, LetterRun letters, int dpi) {
  constexpr int slack = 2;
  for (tagRECT extent = box; !letters.empty(); letters = letters.subspan(1)) {
    const tagRECT letter = letters.front()->rect();
    if (letter.grown(slack, slack).contains(extent)) return true;
    extent = extent.grown(slack, slack);
    if (extent.contains(letter) && is_filled_by(extent, letters, dpi)) return true;
    const tagRECT joined = letter | run_touching(letters, letter).back()->rect();
    if (extent.touches(letter) && joined.grown(slack, slack).contains(box)) return true;
  }
  return false;
}

void check_against_letters(POLY_BASE_LIST& nodes, const LETTER_GRID& grid, int dpi) {
  for (POLY_BASE& node : nodes) {
    if (!node.flag(text_mark)) {
      check_against_letters(node.children, grid, dpi);
    } else if (!letters_account_for(to_rect(node.box), grid.overlapping_boxes(node.box, nullptr, nullptr).records,
                                    dpi)) {
      node.set_flags(node.get_flag().without({text_mark, kept_out_mark}));
      clear_text_marks(node.children);
    }
  }
}

}  // namespace

POLY_BASE_LIST trace_with_rules(PIXELS& image) {
  POLY_BASE_LIST tree;
  POLY_REGN& page = *make_master_outline(image.x_size(), image.y_size(), tree);
  complete_outline_tree(image, tree);
  setup_levels(page);
  if (!page.children.empty()) find_line_outlines(image, page.children, nullptr, {});
  return tree;
}

RECERR build_selector_parallel(const CImage& bilevel, PageRegions& regions) {
  if (std::max(bilevel.width(), bilevel.height()) > max_image_side) return RECERR::image_too_large;
  SolidAreas solid;
  if (const RECERR result = find_solid_areas(bilevel, solid); result != RECERR::ok) return result;
  PIXELS image;
  image.assign(CImage(bilevel));
  select_text_outlines(image, solid, regions);
  return GlobalInfo::cancel ? GlobalInfo::cancelRC.load() : RECERR::ok;
}

void match_outlines_to_page_letters(const CPage& page, int dpi, POLY_BASE_LIST& tree) {
  // A leader is a space with ink in it, and the grid finds no spaces.
  std::vector<LETTER> letters(page.GetText().begin(), page.GetText().end());
  for (LETTER& letter : letters) {
    const bool is_leader = letter.leader == LeaderKind::dotted || letter.leader == LeaderKind::solid;
    if (letter.is_space() && letter.count != 0 && is_leader) letter.code = u'1';
  }
  LETTER_GRID grid;
  grid.init(letters);
  check_against_letters(tree, grid, dpi);
}

}  // namespace zelk
