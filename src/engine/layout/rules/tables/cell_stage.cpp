// Finds the cells, fills them, and puts them into the tree as a table, a frame or loose cells.

#include "engine/layout/rules/tables/cell_stage.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "engine/geometry/region/region_tree.h"
#include "engine/layout/outlines/levels.h"
#include "engine/layout/outlines/outline_nesting.h"
#include "engine/layout/rules/removal/line_debug.h"
#include "engine/layout/rules/shapes/line_shape_tests.h"
#include "engine/layout/rules/tables/box_cells.h"
#include "engine/layout/rules/tables/table_cells.h"
#include "host/base/band_index.h"

namespace zelk {
namespace {

// Turns the rules, inner outlines and character pieces of one cut outline into regions, which go
// into the tree just before that outline. A run first looks for cells, as a grid or a single box,
// and may delete or convert pieces on the way. Then it indexes what remains, shares it out among
// the cells, and inserts these, under a table if there is one. The indexes hold plain pointers, so
// deleting pieces has to be over before they are built.
constexpr int sides_of_cell = 4;
constexpr int min_rounded_corners = 3;

std::unique_ptr<RULE_LINE> top_border_of(const I2BOX& box) {
  auto line =
      std::make_unique<RULE_LINE>(POLY_SHAPE::horizontal_line, box.min_corner(), F4COORD(box.right, box.top), 1.0f);
  line->box = {box.left, box.top, box.right, box.top + 1};
  return line;
}

bool lies_within(const POLY_BASE& node, const POLY_REGN& region) {
  if (const auto* outline = node.as<POLY_STEP>()) return *outline < region;
  return node.is_polygon() && *node.as<POLY_VECT>() < region;
}

// The box test is the cheap one and comes first. An outline that crosses a border goes where the
// point near its centre lies.
bool belongs_to(const POLY_BASE& node, const POLY_REGN& region) {
  return node.box.overlaps(region.box) &&
         (lies_within(node, region) || region.winding_number(point_near_outline_centre(node)) != 0);
}

// A zone that is one column by order does not make one column of each cell in it.
void inherit_parse_controls(POLY_REGN& cell, const POLY_REGN& around) {
  const bool is_zone = around.region_flag(REGN_FLAGS::from_zone) || !around.parent || !around.parent->parent;
  const bool is_lifted = is_zone && around.textcol_flag() == PARSE_CONTROL::forced;
  cell.set_parse_controls(is_lifted ? PARSE_CONTROL::decide : around.textcol_flag(), around.table_flag(),
                          around.graphics_flag());
}

// Hands out the outlines of a list to the cells of a table, which may be thousands.
class WaitingOutlines {
 public:
  explicit WaitingOutlines(POLY_BASE_LIST& outlines) : nodes_(outlines.pointers()) {
    for (const POLY_BASE* node : nodes_) rows_.add(node->box.top, node->box.bottom);
  }

  POLY_BASE_LIST take_those_of(const POLY_REGN& cell) {
    POLY_BASE_LIST taken;
    for (const int place : rows_.near(cell.box.top, cell.box.bottom)) {
      POLY_BASE*& node = nodes_[place];
      // The entry becomes null, so no later cell can take the outline again. Where two cells would
      // both accept it, the first one asked gets it.
      if (node && belongs_to(*node, cell)) taken.push_back(take_from_list(std::exchange(node, nullptr)));
    }
    return taken;
  }

 private:
  std::vector<POLY_BASE*> nodes_;  // Null once taken.
  BandIndex rows_;
};

// Works for one outline. The walk must stand on a POLY_STEP, and it stays there, since new regions
// go in before it.
class CellStage {
 public:
  CellStage(const LineSearch& search, POLY_BASE_IT& walk, RemovalResults& results)
      : search_(search), walk_(walk), outline_(*walk->as<POLY_STEP>()), results_(results) {}

  POLY_REGN* run(bool is_table_body) {
    // The top of a table body serves as a rule while cells are sought: with it, three drawn rules
    // make up the four that a grid needs. It is erased again before the pieces are shared out.
    RULE_LINE* border = is_table_body ? results_.rules.push_back(top_border_of(outline_.box)) : nullptr;
    const std::vector<const POLY_BASE*> corners = round_corners_of(outline_, results_);
    RuledCells grid = results_.rules.size() >= sides_of_cell && corners.empty() ? find_grid() : find_box(corners);
    results_.rules.erase(border);
    if (grid.cells.empty()) return nullptr;

    search_.windows.display_cells(grid.cells);
    const POLY_REGN* around = enclosing_region(outline_);
    WaitingOutlines inside(results_.inside);
    WaitingOutlines characters(results_.characters);
    for (POLY_REGN& cell : grid.cells) {
      if (around) inherit_parse_controls(cell, *around);
      fill_cell(cell, inside, characters);
    }
    return grid.table ? insert_table(grid) : insert_cells(grid.cells);
  }

 private:
  RuledCells find_grid() {
    const auto is_square = [](const POLY_BASE& piece) { return piece.flag(POLY_FLAGS::square_piece); };
    const bool rounded_corners = outline_.box.height() < search_.dpi() / 2 &&
                                 std::ranges::count_if(results_.characters, is_square) >= min_rounded_corners;
    RuledCells grid = make_table_cells(outline_.box, results_.rules, rounded_corners, search_.dpi(), search_.modes);
    if (grid.cells.empty()) return grid;
    // The deletion stands first in the condition, as it has to happen for a grid of many cells as
    // well.
    if (delete_corner_pieces(results_.characters, results_.rules) >= min_rounded_corners &&
        grid.cells.has_one_member()) {
      grid.cells.front()->set_custom_flag(POLY_CUSTOM::single_cell);
    }
    return grid;
  }

  RuledCells find_box(const std::vector<const POLY_BASE*>& corners) {
    RuledCells grid;
    if (std::unique_ptr<POLY_REGN> cell = make_box_cell_region(outline_, !corners.empty(), results_.rules)) {
      for (const POLY_BASE* corner : corners) delete_corner(*corner);
      grid.cells.push_back(std::move(cell));
      // Comes after the cell is made, which gives the found lines their border shape. Before that,
      // their sides would look open and attract more pieces.
      frame_pieces_to_rule_lines(outline_.box, results_, search_.modes);
    }
    return grid;
  }

  // Where a stroke runs on into the corner, a rule may name it as one of its pieces.
  void delete_corner(const POLY_BASE& corner) {
    // The nodes below the corner are freed along with it, so they too have to leave the rules
    // before the erase.
    for_each_in_tree(corner, [&](const POLY_BASE& piece) {
      for (RULE_LINE& rule : results_.rules) rule.members.erase(&piece);
    });
    results_.characters.erase(&corner);
  }

  void take_from_results(POLY_REGN& cell, WaitingOutlines& outlines, bool are_cut_pieces) {
    POLY_BASE_LIST taken = outlines.take_those_of(cell);
    while (std::unique_ptr<POLY_BASE> node = taken.pop_front()) {
      // A cut piece that is roughly the whole outline is set aside in any case, an inner outline
      // only if it does not lie fully within the cell.
      if (is_roughly_equal_outline(outline_, *node) && (are_cut_pieces || !lies_within(*node, cell))) {
        search_.windows.display_roughly_equal_outlines(outline_, *node);
        results_.unchanged.push_back(std::move(node));
      } else {
        cell.add_child(std::move(node));
      }
    }
  }

  void take_siblings(POLY_REGN& region, POLY_BASE_IT sibling) {
    while (sibling && sibling != walk_) {
      if (belongs_to(*sibling, region)) {
        region.add_child(sibling.remove());
      } else {
        ++sibling;
      }
    }
  }
  void take_later_siblings(POLY_REGN& region) { take_siblings(region, std::next(walk_)); }
  // These have been searched for lines already.
  void take_earlier_siblings(POLY_REGN& region) {
    POLY_BASE_IT first = walk_;
    first.to_first();
    take_siblings(region, first);
  }

  void fill_cell(POLY_REGN& cell, WaitingOutlines& inside, WaitingOutlines& characters) {
    take_from_results(cell, inside, false);
    take_from_results(cell, characters, true);
    take_later_siblings(cell);
    // The later siblings are in by now, because the walk will no longer meet them beside the
    // outline. The earlier ones join afterwards, or they would be searched twice.
    analyse_lines(search_, cell.children);
    take_earlier_siblings(cell);
  }

  POLY_REGN* insert_table(RuledCells& grid) {
    POLY_REGN& table = *grid.table;
    take_later_siblings(table);
    table.add_children(results_.inside);
    table.set_parent(outline_.parent);
    // The cells are not children of the table yet, so their contents, which fill_cell has
    // searched, are not searched again.
    analyse_lines(search_, table.children);
    take_earlier_siblings(table);
    // Of the pieces that no cell took, only the children are searched here. The parent is set by
    // hand because add_children comes after that search.
    set_parents(results_.characters, &table);
    for (POLY_BASE& piece : results_.characters) analyse_lines(search_, piece.children);
    table.add_children(results_.characters);
    while (!grid.cells.empty()) table.add_child(grid.cells.pop_front());
    setup_levels(table);
    walk_.insert_before(std::move(grid.table));
    return &table;
  }

  // A single cell becomes a frame and is returned. With several the answer is null, although they
  // have been inserted.
  POLY_REGN* insert_cells(DLIST<POLY_REGN>& cells) {
    POLY_REGN* frame = cells.has_one_member() ? cells.front() : nullptr;
    if (frame) frame->type = REGN_TYPE::BOXR;
    for (POLY_REGN& cell : cells) setup_levels(cell);
    while (!cells.empty()) walk_.insert_before(cells.pop_front())->set_parent(outline_.parent);
    return frame;
  }

  const LineSearch& search_;
  POLY_BASE_IT& walk_;
  const POLY_STEP& outline_;
  RemovalResults& results_;
};

}  // namespace

// Null does not mean that nothing was done: it stands for too few rules, for no cells, and also
// for several loose cells.
POLY_REGN* make_cell_regions(const LineSearch& search, POLY_BASE_IT& walk, bool is_table_body,
                             RemovalResults& results) {
  return results.rules.size() < 2 ? nullptr : CellStage(search, walk, results).run(is_table_body);
}

}  // namespace zelk
