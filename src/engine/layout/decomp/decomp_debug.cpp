// The switches of the traces and pictures of decomposition, and what they draw.

#include "engine/layout/decomp/decomp_debug.h"

#include <algorithm>
#include <utility>

#include "engine/geometry/cutting/cutting_debug.h"
#include "engine/geometry/measure/smoothness.h"
#include "engine/layout/decomp/entry.h"
#include "engine/layout/decomp/tunables.h"
#include "engine/layout/outlines/outline_debug.h"
#include "engine/model/io/outline_file.h"
#include "engine/model/word/word_debug.h"
#include "engine/run/global_logger.h"
#include "host/image/pixels.h"
#include "host/page/page.h"
#include "host/services/files.h"
#include "host/services/log.h"

namespace zelk {
namespace {

// For debugging: pictures, files and log entries.
INT_THRESHOLD pparse_display_smoothness{"pparse_display_smoothness", 0};
INT_THRESHOLD pparse_PDF_displayletters{"pparse_PDF_displayletters", 0};
// Holds the file name for the saved tree; while it is empty, nothing is written.
ARRAY_THRESHOLD save_outline_tree{"_save_outline_tree_in_decomp_image"};

INT_THRESHOLD decomp_count_tree{"decomp_count_tree", 0};  // counts the outlines into the values below, and logs them
Published<int> total_area{"_Info_total_area"};
Published<int> total_inverse{"_Info_total_inverse"};
Published<int> total_nodes{"_Info_total_nodes"};
Published<int> total_steps{"_Info_total_steps"};
Published<int> total_leaves{"_Info_total_leaves"};
Published<int> total_parents{"_Info_total_parents"};

// Adds to the totals without clearing them, since it calls itself for the children. Each node
// counts as either a leaf or a parent, so those two add up to the nodes: an outline with two
// childless children gives 3 nodes, 2 leaves and 1 parent.
void count_outline_tree_totals(const POLY_BASE_LIST& outlines) {
  const auto add = [](Published<int>& total, int amount) { total = total + amount; };
  for (const POLY_BASE& node : outlines) {
    add(total_area, node.area);
    add(total_inverse, node.is_hole());
    add(total_nodes, 1);
    add(total_steps, node.count);
    add(node.children.empty() ? total_leaves : total_parents, 1);
    count_outline_tree_totals(node.children);
  }
}

// The reset has to stay outside the recursion; within it, each level would wipe what the levels
// above had counted.
void reset_and_count_outline_tree(const POLY_BASE_LIST& tree) {
  for (Published<int>* total :
       {&total_area, &total_inverse, &total_nodes, &total_steps, &total_leaves, &total_parents}) {
    total->reset();
  }
  count_outline_tree_totals(tree);
}

MW_COLOR colour_of(Cell cell) {
  // The order decides, as the first matching bit gives the colour: a cell with both text and
  // text_area is green, one with picture and text magenta.
  constexpr std::pair<CellBit, MW_COLOR> legend[] = {
      {CellBit::picture, MW_COLOR::magenta},  {CellBit::text, MW_COLOR::green},
      {CellBit::graphics, MW_COLOR::blue},    {CellBit::noise, MW_COLOR::red},
      {CellBit::undecided, MW_COLOR::yellow}, {CellBit::text_area, MW_COLOR::cyan}};
  for (const auto& [bit, colour] : legend) {
    if (cell.has(bit)) return colour;
  }
  return MW_COLOR::none;
}

void dump_colour_map(const DecompRequest& request) {
  CellMap map(cells_for({request.image.x_size(), request.image.y_size()}));
  // The raw values are copied cell by cell, so their number must match the grid made for the
  // image. A request with any other number, such as none for a page that has cells, draws no
  // picture.
  if (request.colour_map.size() != map.cells().size()) return;
  std::ranges::transform(request.colour_map, map.cells().begin(), Cell::from_bits);
  dump_map("mapsppbefore2", map);
}

}  // namespace

void trace_point(std::source_location where) {
  if (decomp_trace_switch) log_message(LogLevel::trace, "%s:%u", where.function_name(), where.line());
}

void decomp_break(int level, const char* done, const char* next) {
  constexpr DLG_TYPE opening_dialogue{1};
  constexpr DLG_TYPE step_dialogue{3};
  show_brk(level, done, next, level == 0 ? opening_dialogue : step_dialogue);
}

// Hands out the address of the image, which therefore has to outlive this object; the destructor
// withdraws it. Both settings are made before the switch is tested, because they apply without map
// dumps too.
DecompDisplay::DecompDisplay(const DecompRequest& request) : request_(request) {
  // A request with a callback leaves no image held.
  hold_decomp_image(request.callback ? nullptr : &request.image);
  set_cutting_debug_page(&request.image);
  if (!decomp_dump_maps) return;
  dump_colour_map(request);
  show_outline_kinds("clumps", request.image, request.tree);
}

DecompDisplay::~DecompDisplay() {
  // Draws the tree as it stands at the end, under the same title as at the start, while the image
  // is still set for the other debug code.
  if (decomp_dump_maps) show_outline_kinds("clumps", request_.image, request_.tree);
  set_cutting_debug_page(nullptr);
  hold_decomp_image(nullptr);
}

// Depends on a switch of its own, so the picture can appear while map dumps are off.
void show_layer_outlines(const PIXELS& image, const POLY_BASE_LIST& tree) {
  if (imf_MRC_savelayers) show_outline_kinds("clumps", image, tree);
}

void show_smoothness(const PIXELS& image, const POLY_BASE_LIST& tree) {
  if (pparse_display_smoothness) show_outline_smoothness(tree, image);
}

void show_pdf_letters(const PIXELS& image, const CPage& page) {
  // Tested first, so that the letters of the page are not fetched when nobody wants to see them.
  if (!pparse_PDF_displayletters) return;
  const auto window = MANWIN::create_window("PDF letters", image);
  window->pen_color(MW_COLOR::red);
  for (const LETTER& letter : page.GetPdfLetters()->GetText()) {
    window->rectangle(letter.rect());
  }
}

// Saving, tracing and counting each have their own switch. The totals are published even when the
// global logger is off; only the log entry is then left out.
void report_traced_outlines(POLY_BASE_LIST& tree) {
  if (!save_outline_tree.empty()) write_cg_file(debug_path(save_outline_tree.value()), tree, {});
  trace_point();
  if (!decomp_count_tree) return;
  reset_and_count_outline_tree(tree);
  if (!GlobalLogger::enabled()) return;
  GlobalLogger::countedLog(formatted(
      "Tree count:total_area=%d, total_inverse=%d, total_nodes=%d, total_steps=%d, total_leaves=%d, total_parents=%d\n",
      total_area.value(), total_inverse.value(), total_nodes.value(), total_steps.value(), total_leaves.value(),
      total_parents.value()));
}

void dump_map(std::string_view title, const CellMap& map) {
  // Callers need not test the switch themselves.
  if (!decomp_dump_maps) return;
  // The window is measured in cells, not pixels: cell (3, 5) fills the square from (3, 5) to (4,
  // 6).
  MANWIN window(title, map.bounds());
  window.pen_color(MW_COLOR::none);
  for (int y = 0; y < map.height(); ++y) {
    for (int x = 0; x < map.width(); ++x) {
      window.brush_color(colour_of(map.at(x, y)));
      window.rectangle(tagRECT{x, y, x + 1, y + 1});
    }
  }
}

}  // namespace zelk
