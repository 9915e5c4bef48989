// Zone location, step by step, from a prepared page to its zones.
//
// The host looks first, and finds the rules, figures and ruled tables. These, the user's zones and the areas of colour
// are planted as regions in the tree. Decomposition and blocking find the text around and inside them, and ZConv makes
// zones of all regions. Two tasks run beside the first steps: the colour parse and the detection of the filling method.
//
// A page that is covered by the user's zones needs no more and ends early. A step that fails ends the run, as does the
// progress callback.
#include "engine/face/locate/pipeline.h"

#include <algorithm>
#include <utility>

#include "engine/colour/mrc/colour_map.h"
#include "engine/colour/zones/combine_outlines.h"
#include "engine/face/locate/colour_parse_step.h"
#include "engine/face/locate/line_detection.h"
#include "engine/face/locate/locate_debug.h"
#include "engine/face/results/frames.h"
#include "engine/geometry/region/region.h"
#include "engine/model/edit/rule_pieces.h"
#include "engine/postprocess/page/title_areas.h"
#include "engine/postprocess/zones/display_hooks.h"
#include "engine/postprocess/zones/parse_masks.h"
#include "engine/postprocess/zones/user_zone_regions.h"
#include "engine/postprocess/zones/zone_colours.h"
#include "engine/postprocess/zones/zone_conversion.h"
#include "engine/postprocess/zones/zone_placement.h"
#include "host/page/figures/figure_finder.h"
#include "host/page/tables/ruled/table_finder.h"
#include "host/page/tables/unruled/nongridded_tables.h"
#include "host/services/log.h"
#include "host/services/mrc_settings.h"
#include "host/services/settings.h"
#include "host/services/threads.h"

namespace zelk {
namespace {

using Expect = PageDescriptor::Expect;

BOOL_THRESHOLD title_on{"title_on", true};                      // looks for titles in large print
INT_THRESHOLD cpparse_onlycpparse{"cpparse_onlycpparse", 0};    // 2 stops after the colour parse
ARRAY_THRESHOLD save_pparseinputtiff{"_save_pparseinputtiff"};  // writes a debug file

constexpr int stop_after_colour_parse = 2;  // a value of cpparse_onlycpparse
constexpr int min_colour_image_side = 16;
constexpr int min_title_page_inches = 2;
// Any one of these flags is enough to leave titles out.
constexpr ParseFlags parse_without_titles =
    parse_for_another_engine | ParseFlags{ParseFlag::no_titles, ParseFlag::around_existing_zones};

// Both sides must exceed the limit: at 300 dots per inch, 600 pixels are refused and 601 pass.
bool is_large_enough_for_titles(const CImage& image) {
  return image.width() > min_title_page_inches * image.resolution().x &&
         image.height() > min_title_page_inches * image.resolution().y;
}

// Turns the map into an 8-bit picture with one pixel per cell. Every value but 0 becomes 0xFF, so
// the kinds of cell can no longer be told apart. The map must hold width times height entries.
CImage marked_cells_image(const PageCellMap& map, ImageSize cells) {
  CImage image(cells, Resolution{}, 8);
  for (int y = 0; y < cells.height; ++y) {
    for (int x = 0; x < cells.width; ++x) image.row(y)[x] = map[y * cells.width + x] != 0 ? 0xFF : 0;
  }
  return image;
}

// Runs one parse of one page. It works on the engine object through references, so changes to the
// descriptor and the regions remain there afterwards, while the colour map, the colour parse and
// its task end with this object.
class Pipeline {
 public:
  explicit Pipeline(TarvoFaceClass& face)
      : face_(face),
        page_(face.page),
        regions_(*face.regions),
        descriptor_(face.request.descriptor),
        flags_(face.request.flags),
        table_text_apart_(descriptor_.table_text_apart) {}

  // The order matters. Line and table searches need the image before its ink is inverted, the
  // colour parse must be joined before its regions are planted, and the tree must be planted
  // before decomposition. An early return is allowed even while the colour parse runs, because
  // destroying its handle waits for it.
  RECERR run() {
    if (flags_.has(ParseFlag::around_existing_zones)) build_zone_cell_map(face_);
    start_colour_parse();
    settle_descriptor();
    if (const RECERR stop = face_.report_progress(0); stop != RECERR::ok) return stop;

    ParseMask mask = make_pageparse_images(face_.image_copy, page_, descriptor_, flags_);
    if (mask.nothing_to_parse) return RECERR::ok;
    save_debug_image(save_pparseinputtiff, page_, &face_.image_copy);
    if (const RECERR stop = survey_page(mask); stop != RECERR::ok) return stop;

    if (!face_.tagged_pdf) erase_turned_table_cells();
    make_ink_zero();
    if (wants_titles()) check_title_rects_against_zones(page_, descriptor_, detect_title_areas(page_));
    if (const RECERR stop = finish_colour_parse(); stop != RECERR::ok) return stop;
    plant_region_tree();
    if (cpparse_onlycpparse == stop_after_colour_parse) return RECERR::ok;
    debug_show_page("UserZones & color regions", page_);

    if (const RECERR stop = decompose(); stop != RECERR::ok) return stop;
    if (has_colour_image_) merge_colour_regions();
    forget_lost_rule_pieces(regions_.tree);
    return make_zones();
  }

 private:
  bool is_bilevel() const { return face_.image_copy.bits_per_pixel() == 1; }

  // Starts the colour parse when the page is worked on as bilevel, the settings keep colours, and
  // the preprocessed image has at least 16 pixels on each side.
  void start_colour_parse() {
    const CImage* image = ImgGetImg(page_, IMAGEINDEX::preprocessed);
    has_colour_image_ = is_bilevel() && RetainColour{sts_RetainColor.value()} == RetainColour::own_colours && image &&
                        std::min(image->width(), image->height()) >= min_colour_image_side;
    // When the parse is switched off here, has_colour_image_ stays set, so run still calls
    // merge_colour_regions.
    if (!has_colour_image_ || descriptor_.no_colour_parse || flags_.has(ParseFlag::no_colour_parse)) return;

    // This conversion lets an 8-bit image pass the depth test below. A grey scan goes through with
    // the extension, but without it needs a palette or a textual PDF page.
    if (flags_.has(ParseFlag::mrc_extension) && image->bits_per_pixel() == 8) {
      true_colour_image_.ConvertImageArea(*image, 24);
      image = &true_colour_image_;
    }
    has_colour_image_ =
        image->bits_per_pixel() == 24 || (image->bits_per_pixel() == 8 && (page_.isTextualPdf() || image->IsPalette()));
    if (!has_colour_image_) return;
    // Size and resolution are copied into the request, so the task does not read image_copy while
    // the survey changes it. The image itself is only pointed to and must stay until the join.
    const ColourParseRequest request{image, face_.image_copy.size(), face_.image_copy.resolution(),
                                     page_.isTextualPdf()};
    colour_task_ = ImgFork([this, request] {
      // The task writes this member, so nothing else may touch it before finish_colour_parse has
      // joined.
      colour_parse_ = run_color_page_parse(request);
      return RECERR::ok;
    });
  }

  RECERR finish_colour_parse() {
    // Called whether or not a task was started. What the task produced is used only after this
    // join.
    if (const RECERR stop = ImgJoin(colour_task_); stop != RECERR::ok) return stop;
    face_.colour_regions.splice_back(colour_parse_.regions);
    face_.colour_table = colour_parse_.colour_table;
    colour_map_ = finish_colour_map(colour_parse_, page_);
    // The task may have been reading this image, so it can be freed only after the join.
    true_colour_image_.Free();
    return RECERR::ok;
  }

  void settle_descriptor() {
    if (descriptor_.graphics == Expect::one && descriptor_.tables != Expect::one) {
      // A page expected to be one graphic has neither columns nor tables to look for. The whole
      // descriptor is replaced, which is why table_text_apart_ was copied in the constructor.
      descriptor_ = {Expect::none, Expect::none, Expect::one};
    }
    const bool is_form = descriptor_.form || std::ranges::count(page_.ocr_zones(), ZONETYPE::form, &CZone::type) > 0;
    // Set before run makes its first progress report.
    face_.start_percent = is_form ? sts_formDecompProgressMaxPercent : 0;
  }

  // Lines, figures, ruled tables and the filling method: what the host can tell before decomposition.
  RECERR survey_page(ParseMask& mask) {
    // The task writes here through a reference. The handle is declared after it and so is
    // destroyed first, which makes the early returns below wait for the task before this variable
    // goes.
    FILLINGMETHOD detected = FILLINGMETHOD::print;
    ForkHandle detection;
    const bool detect = sts_DetectFillingMethod != 0 && !page_.isTextualPdf() &&
                        !flags_.has(ParseFlag::no_filling_method) && !page_.GetMoreFlag(MOREFLAGS::plain_parse);
    if (detect) {
      // The search for lines and tables erases parts of the image meanwhile.
      detection = ImgFork([&, image = face_.image_copy] { return fast_zone_location_task(image.layout(), detected); });
    }

    if (const RECERR stop = find_lines_and_tables(mask); stop != RECERR::ok) return stop;
    if (const RECERR stop = face_.report_progress(25); stop != RECERR::ok) return stop;
    if (const RECERR stop = ImgJoin(detection); stop != RECERR::ok) return stop;
    // Without detection the page keeps the method it already had, and the engine object takes that
    // one.
    if (detect) page_.SetDetectedFM(detected);
    face_.filling_method = page_.GetDetectedFM();
    return RECERR::ok;
  }

  // Ruled lines come first, then figures, then ruled tables, and a failure in line detection skips
  // the rest. Tagged pages and runs around existing zones get neither figure zones nor tables
  // here.
  RECERR find_lines_and_tables(ParseMask& mask) {
    log_message(LogLevel::trace, "FindGriddedTables...");
    RECERR result = RECERR::ok;
    if (!mask.skip_lines && is_bilevel()) result = detect_page_lines(page_, mask.image, face_.image_copy, flags_);
    if (result == RECERR::ok && !face_.tagged_pdf && !flags_.has(ParseFlag::around_existing_zones)) {
      add_figure_zones(page_, descriptor_);
      result = find_gridded_tables();
    }
    if (result == RECERR::ok) log_message(LogLevel::trace, "ok FindGriddedTables\n");
    return result;
  }

  RECERR find_gridded_tables() {
    const bool turned_cells = !flags_.has_any(asian_parse) && !flags_.has(ParseFlag::no_rotated_text);
    if (!flags_.has_any(parse_for_another_engine)) return FindGriddedTables(page_, descriptor_, turned_cells);

    // No post-processing will follow on a page that another engine reads, so its tables are finished now.
    const SettingsScope scope{{sts_DecompFindRotatedText, 0},
                              {sts_DecompTableNGSplitters, 0},
                              {sts_DecompTableDetectFlags, ruled_tables_only}};
    const RECERR result = FindGriddedTables(page_, descriptor_, turned_cells);
    if (result == RECERR::ok) TableParse(page_, true);
    return result;
  }

  // Clears cells of turned text from the working copy, so that decomposition does not meet their
  // ink. The tables must have been found already.
  void erase_turned_table_cells() {
    for (const CZone& zone : page_.ocr_zones()) {
      if (zone.type != ZONETYPE::table || !zone.table) continue;
      for (const CELL_INFO& cell : zone.table->cells()) {
        // Cells are measured from the corner of their table. In a zone at left 100, an interior
        // from 10 to 50 lies at 110 to 150 on the page.
        const tagRECT interior = inside_borders(cell).moved(zone.bounds().left, zone.bounds().top);
        if (is_turned_text(cell.type)) face_.image_copy.ClearRect(&interior);
      }
    }
  }

  void make_ink_zero() {
    if (!is_bilevel()) return;
    face_.page_image.invert();
    if (page_.GetInversion()) face_.page_image.set_zero_black(true);
  }

  // Titles are looked for only on a bilevel page without tags, with no flag against it, and where
  // text can be expected: columns are not ruled out, or the user has drawn zones.
  bool wants_titles() const {
    if (!title_on || face_.tagged_pdf || !is_bilevel() || flags_.has_any(parse_without_titles)) return false;
    const bool text_expected = descriptor_.columns != Expect::none || page_.UserZoneCount() > 0;
    return text_expected && is_large_enough_for_titles(face_.image_copy);
  }

  // Serves both the first planting and the rebuilding in discard_layout. On a tagged page the
  // colour regions are withheld, as the tags give the layout.
  void add_zone_regions() {
    add_user_and_grid_zones(page_, regions_.tree, face_.tagged_pdf ? nullptr : &face_.colour_regions, descriptor_,
                            flags_.has(ParseFlag::around_existing_zones), face_.palette());
  }

  void plant_region_tree() {
    log_message(LogLevel::trace, "AddUserAndGridZones...\n");
    add_zone_regions();
    if (!face_.tagged_pdf) return;
    face_.tag_zones.BuildParagraphBoxes(regions_.tree);
    // The tags have already settled columns and tables, so both searches are turned off for the
    // first region of the tree, if there is one.
    if (POLY_REGN* page_region = outline_cast<POLY_REGN>(regions_.tree.front())) {
      page_region->set_textcol_flag(PARSE_CONTROL::off);
      page_region->set_table_flag(PARSE_CONTROL::off);
    }
  }

  // Joins the map of existing zones to the colour map, then decomposes until a pass no longer asks
  // for another. The result is that of the last pass.
  RECERR decompose() {
    PageCellMap& cell_map = colour_map_;
    const ImageSize cells = page_cell_counts(face_.image_copy.size());
    if (is_bilevel()) merge_zone_cell_map(face_, cell_map);
    RECERR result = RECERR::ok;
    do {
      // The request is cleared as it is read, so the loop ends unless the coming pass sets it
      // again. The old layout is thrown away first, or its regions would be mixed with the new
      // ones.
      if (std::exchange(face_.repeat_decomposition, false)) discard_layout();
      save_cell_map(cell_map, cells);
      result = text_decomp_step(face_, cell_map, table_text_apart_);
    } while (face_.repeat_decomposition);
    if (!cell_map.empty() && flags_.has(ParseFlag::mrc_extension)) {
      // Kept on the engine object because make_zones hands it to the colour map builder later on.
      face_.cell_map_image = marked_cells_image(cell_map, cells);
    }
    return result;
  }

  // The links go first, since zones would otherwise point to regions that the assignment below
  // destroys. The user's zones and the colour areas are then planted anew, as decomposition
  // expects to find them.
  void discard_layout() {
    clear_zone_region_links(page_);
    face_.crossing_lines = {};
    face_.page_regions.clear();
    face_.word_boxes.clear();
    // Assigned in place, so references to the engine object's regions stay valid.
    regions_ = PageRegions();
    add_zone_regions();
  }

  // Table zones take their colours before the outlines are combined, while the colour regions are
  // still as the colour parse left them.
  void merge_colour_regions() {
    log_message(LogLevel::trace, "set_tablezone_colors...");
    set_tablezone_colors(page_, face_.colour_regions, face_.palette());
    log_message(LogLevel::trace, "ok set_tablezone_colors\n");
    show_colour_regions(face_);
    log_message(LogLevel::trace, "combine_parser_outlines...");
    combine_parser_outlines(regions_.tree, regions_.non_text, page_.isTextualPdf(), face_.colour_regions);
    log_message(LogLevel::trace, "ok combine_parser_outlines\n");
    debug_show_page("Combined outlines", page_);
  }

  // The request's flag asks for the map each time. The setting alone asks for it only until it has
  // been built once for this engine object.
  bool wants_mrc_map() const {
    if (!sts_bMRCEnableUseImagette) return false;
    return flags_.has(ParseFlag::mrc_extension) || (sts_bMRCEnablePageparseExtend && !face_.mrc_map_built);
  }

  // Conversion reads both region lists, so it needs a finished decomposition. Its result is
  // returned only at the end, and a stop from the progress callback takes precedence over it.
  RECERR make_zones() {
    log_message(LogLevel::trace, "ZConv...\n");
    const RECERR result =
        ZConv(regions_.text, regions_.non_text, page_, face_.palette(), descriptor_, flags_, table_text_apart_);
    log_message(LogLevel::trace, "ok ZConv...\n");
    debug_show_page("Zones", page_);
    if (const RECERR stop = face_.report_progress(100); stop != RECERR::ok) return stop;

    // The links can go only now, because ZConv may still need them.
    if (flags_.has(ParseFlag::around_existing_zones)) clear_zone_region_links(page_);
    if (wants_mrc_map()) {
      build_mrc_color_map(face_.page_image, regions_.text, regions_.non_text, face_.cell_map_image,
                          face_.region_colours);
      face_.mrc_map_built = true;
    }
    return result;
  }

  TarvoFaceClass& face_;
  CPage& page_;
  PageRegions& regions_;
  // Refers to the request inside the engine object, so what settle_descriptor changes is seen
  // there too.
  PageDescriptor& descriptor_;
  const ParseFlags flags_;
  const bool table_text_apart_;  // as the host asked, whatever becomes of the descriptor

  bool has_colour_image_ = false;
  CImage true_colour_image_;
  // Filled by finish_colour_parse, then joined with the cells of existing zones in decompose.
  PageCellMap colour_map_;
  ColourParse colour_parse_;
  ForkHandle colour_task_;  // last, so that it is waited for before what it uses is destroyed
};

}  // namespace

RECERR decomposition_pipeline(TarvoFaceClass& face) { return Pipeline(face).run(); }

}  // namespace zelk
