// Works from the innermost blocks outwards: each gathers its clumps, becomes a region and is then parsed.

#include "engine/layout/decomp/block_sequence.h"

#include <cstdlib>
#include <vector>

#include "engine/geometry/outline/chain_outline.h"
#include "engine/geometry/rects/aligned_rects.h"
#include "engine/geometry/rects/polygon_rects.h"
#include "engine/geometry/region/region.h"
#include "engine/geometry/region/region_tree.h"
#include "engine/layout/clumplines/directions/clump_directions.h"
#include "engine/layout/decomp/block_steps.h"
#include "engine/layout/decomp/regions/containers.h"
#include "engine/layout/outlines/outline_nesting.h"
#include "engine/model/clump/clump.h"
#include "engine/run/global_info.h"
#include "host/base/arithmetic.h"
#include "host/image/pixels.h"

namespace zelk {
namespace {

// A frame that covers this share of the page, and is one rectangle to the same share, counts as that rectangle.
DOUBLE_THRESHOLD pparse_rectnewdecratio{"pparse_rectnewdecratio", 0.95};

constexpr int frame_tolerance_cells = 2;

bool is_block(const POLY_BASE& node) {
  return !node.flag(POLY_FLAGS::in_clump) && !node.children.empty() && !is_rule_shape(node.shape_metric());
}

int count_controls(const POLY_REGN& region, PARSE_CONTROL control) {
  return (region.textcol_flag() == control) + (region.table_flag() == control) + (region.graphics_flag() == control);
}

bool is_parsed_for_nothing(const POLY_REGN& region) {
  constexpr int all_controls = 3;
  return count_controls(region, PARSE_CONTROL::off) == all_controls;
}

// The block itself stays as it is; only the blocks nested in it are parsed.
void pass_through(POLY_BASE& block, const DecompPage& page) {
  for (auto it = block.children.begin(); it && !GlobalInfo::cancel; ++it) {
    if (is_block(*it)) decomp_in_place(it, page);
  }
}

// In a prepared tree the outline is ink that the caller wants to find again.
void keep_source_outline(std::unique_ptr<POLY_BASE> source, POLY_REGN& region, bool prepared_tree) {
  if (prepared_tree) {
    source->set_parent(&region);
    region.children.push_back(std::move(source));
  } else if (source->is_step()) {
    // Its children have already been handed to the region. An outline of another kind is not kept,
    // and is destroyed with `source` on return.
    region.outline.reset(source.release()->as<POLY_STEP>());
  }
}

// Answers how many of them are regions afterwards.
int decomp_nested_blocks(POLY_BASE& block, const DecompPage& page) {
  const bool prepared_tree = page.request.prepared_tree;
  int regions = 0;
  for (auto it = block.children.begin(); it && !GlobalInfo::cancel; ++it) {
    if (!is_block(*it) || (prepared_tree && it->flag(POLY_FLAGS::rule_piece))) continue;
    // The block stays in the list while it is parsed, because that work uses its parent and its
    // siblings. It is taken out only once there is a region to put in its place.
    if (std::unique_ptr<POLY_REGN> region = decomp_inside_block(*it, page)) {
      keep_source_outline(it.remove(), *region, prepared_tree);
      // The region can be larger than its source, so the box of the enclosing block has to grow
      // with it.
      block.blow_up_box(region->box);
      it.insert(std::move(region));
    }
    // After the insertion the iterator stands on the new region. A block that was a region from
    // the start counts too, though the call above answers null for it.
    regions += it->is_region();
  }
  return regions;
}

// Leaves nothing but chain-code outlines below a character.
void flatten_clump_outline(POLY_BASE& outline) {
  for (auto it = outline.children.begin(); it;) {
    if (it->is_step()) {
      flatten_clump_outline(*it++);
      continue;
    }
    // Inner outlines move up one level before the node that held them is erased, or they would go
    // with it.
    set_parents(it->children, &outline);
    it.append_list(it->children);
    it.erase();
  }
}

CLUMP_LIST make_clumps(POLY_BASE& block) {
  CLUMP_LIST clumps;
  for (POLY_BASE& child : block.children) {
    if (!child.flag(POLY_FLAGS::in_clump)) continue;
    // The outline stays in the block's child list and the clump is given a pointer to it, so that
    // list has to be handed on to the region along with the clumps.
    clumps.emplace_back(&child);
    flatten_clump_outline(child);
  }
  return clumps;
}

// A single column of text has no blocks of its own.
void absorb_parsed_child_regions(POLY_REGN& block, CLUMP_LIST& clumps, POLY_BASE_LIST& members) {
  // Walks a separate set of pointers, because the body erases from `members` and, on the outermost
  // call, also adds outlines to that same list.
  for (POLY_BASE* member : members.pointers()) {
    POLY_REGN* region = member->as<POLY_REGN>();
    if (!region || count_controls(*region, PARSE_CONTROL::forced) == 0) continue;
    clumps.splice_back(region->clumps);
    POLY_BASE_LIST outlines = region->children.extract_if([](const POLY_BASE& child) { return !child.is_region(); });
    block.add_children(outlines);
    // Comes after the outlines have been taken out, so only regions are left to go through, and
    // before the erase that ends the region holding them.
    absorb_parsed_child_regions(block, clumps, region->children);
    members.erase(region);
  }
}

// The contents move up into the block before the container is erased, so only the container itself
// is lost.
void dissolve_containers(POLY_BASE& block, CLUMP_LIST& clumps) {
  for (POLY_BASE* child : block.children.pointers()) {
    POLY_REGN* container = region_of_type(child, REGN_TYPE::CONT);
    if (!container || container->textcol_flag() != PARSE_CONTROL::dissolve) continue;
    clumps.splice_back(container->clumps);
    block.add_children(container->children);
    block.children.erase(container);
  }
}

bool make_page_frame_rectangle(POLY_REGN& frame, const PIXELS& image) {
  const double area = std::abs(frame.area);
  // The cast keeps the product of the page's sides out of integer range. On a page of 1000 by 2000
  // the frame must cover more than 1,900,000 pixels; one of 1,950,000 then needs a single
  // rectangle of more than 1,852,500.
  if (area <= dblmuldbl(static_cast<double>(image.x_size()) * image.y_size(), pparse_rectnewdecratio)) return false;
  for (const tagRECT& band : merge_aligned_rects(Poly2Shape(frame), frame.box.width() / 100)) {
    if (static_cast<double>(band.area()) <= area * pparse_rectnewdecratio) continue;
    frame.setup(to_box(band));
    return true;
  }
  return false;
}

// A frame that is open somewhere, or has been cut from its lines, does not enclose what it visibly holds.
void take_enclosed_siblings(const POLY_REGN& frame, POLY_BASE& block, CLUMP_LIST& clumps, const DecompPage& page) {
  POLY_BASE_LIST enclosed;
  // The loop that parses this block stands on it in the same list and replaces it there
  // afterwards, so the block itself must not be moved.
  frame.fast_centrement(block.parent->children, enclosed, &block);
  for (auto it = enclosed.begin(); it && !GlobalInfo::cancel; ++it) {
    if (it->flag(POLY_FLAGS::in_clump)) {
      // The caller's clump list grows here, so whatever depends on that list being empty or
      // complete has to wait until after this call.
      clumps.emplace_back(it.get());
    } else if (is_block(*it) && !it->flag(POLY_FLAGS::decomposed)) {
      // A sibling that the outer loop has already parsed carries the flag, and is moved without
      // being parsed again.
      decomp_in_place(it, page);
    }
  }
  block.add_children(enclosed);
}

void shape_as_outline(POLY_REGN& region, POLY_STEP& block, CLUMP_LIST& clumps, const DecompPage& page) {
  const int corners = region.setup_simplified(block, cell_size, frame_tolerance_cells);
  // The page frame test runs only for an outline without exactly four corners, and it reshapes the
  // region when it succeeds.
  const bool is_box = corners == 4 || make_page_frame_rectangle(region, page.request.image);
  region.type = is_box ? REGN_TYPE::BOXR : REGN_TYPE::CGRR;
  if (is_box && block.parent) take_enclosed_siblings(region, block, clumps, page);
  // A hole with clumps is inverse and a hole without them is not; for an outline that is no hole
  // it is the other way round. The enclosed siblings may have supplied the clumps, so this comes
  // after them.
  region.set_region_flag(REGN_FLAGS::inverse, block.is_hole() != clumps.empty());
}

void inherit_parse_controls(POLY_REGN& region) {
  const POLY_REGN* outer = enclosing_region(region);
  if (!outer) return;
  const PARSE_CONTROL columns = outer->textcol_flag();
  // A forced single column holds for the outer region only; a region inside it decides for itself.
  // The other controls pass down unchanged.
  region.set_parse_controls(columns == PARSE_CONTROL::forced ? PARSE_CONTROL::decide : columns, outer->table_flag(),
                            outer->graphics_flag());
}

std::unique_ptr<POLY_REGN> make_region_of(POLY_BASE& block, CLUMP_LIST& clumps, const DecompPage& page) {
  auto region = std::make_unique<POLY_REGN>();
  if (POLY_STEP* outline = block.as<POLY_STEP>()) {
    shape_as_outline(*region, *outline, clumps, page);
  } else if (const POLY_VECT* polygon = block.as<POLY_VECT>()) {
    region->setup(*polygon);
  }
  // The parent has to be set before the controls are inherited, since the enclosing region is
  // sought from here. The region is not yet in the parent's list; the caller puts it there.
  region->set_parent(block.parent);
  inherit_parse_controls(*region);
  // Comes last, so that siblings which shape_as_outline added to the block move across as well.
  region->add_children(block.children);
  return region;
}

void gather_text_regions(POLY_BASE& node, std::vector<POLY_REGN*>& found) {
  for (POLY_BASE& child : node.children) {
    if (POLY_REGN* text = region_of_type(&child, REGN_TYPE::TEXT)) {
      // Does not look inside a text region, so none of those found lies within another and each
      // can be taken from its list independently.
      found.push_back(text);
    } else {
      gather_text_regions(child, found);
    }
  }
}

void merge_table_text_regions(POLY_REGN& table) {
  std::vector<POLY_REGN*> pieces;
  gather_text_regions(table, pieces);
  if (pieces.empty()) return;

  auto text = std::make_unique<POLY_REGN>();
  // Reads the first piece while it is still in the tree; the loop below takes out every piece,
  // this one included, and each ends once it has been appended.
  text->setup(*pieces.front());
  text->set_parent(&table);
  for (POLY_REGN* piece : pieces) text->append_regn(*take_from_list(piece));
  // After the last append, so that the merged text finally has the box of the whole table.
  text->setup(table.box);
  text->set_parse_controls(PARSE_CONTROL::forced, PARSE_CONTROL::off, PARSE_CONTROL::off);
  table.children.push_front(std::move(text));
}

void decomp_region(POLY_REGN& region, int child_blocks, const DecompPage& page) {
  const DecompRequest& request = page.request;
  if (page.deferred) {
    maps_of_block(region);
    // The queue holds a bare pointer, which stays good when the owning pointer is moved into the
    // tree. Nested blocks are parsed first and so stand ahead of the block around them.
    page.deferred->push_back(&region);
  } else {
    // A region without clumps skips the text steps, but its containers are still handled.
    if (!region.clumps.empty()) run_block_steps(region, page);
    decomp_containers(region, child_blocks, page.nontext_options());
  }
  if (!request.table_text_apart && region.type == REGN_TYPE::TABL) merge_table_text_regions(region);
}

}  // namespace

NontextOptions DecompPage::nontext_options() const {
  return {.y_resolution = request.image.y_resolution(),
          .has_colour_map = !request.colour_map.empty(),
          .textual_pdf = pdf_text != nullptr,
          .vertical = request.parse_flags.has_any(vertical_parse)};
}

// A returned region has to take the place of the block, which has given up its children to it.
// Null means that the block stays where it is: it was passed over, was a region already and was
// completed in place, or the run was cancelled.
std::unique_ptr<POLY_REGN> decomp_inside_block(POLY_BASE& block, const DecompPage& page) {
  if (block.flag(POLY_FLAGS::in_clump)) return nullptr;
  POLY_REGN* region = block.as<POLY_REGN>();
  if (region && is_parsed_for_nothing(*region)) {
    pass_through(block, page);
    return nullptr;
  }
  // The whole block becomes a picture, and nothing nested in it is parsed.
  if (region && region->graphics_flag() == PARSE_CONTROL::forced) {
    region->type = REGN_TYPE::PICT;
    return nullptr;
  }

  const int child_blocks = decomp_nested_blocks(block, page);
  if (GlobalInfo::cancel) return nullptr;
  if (region && region->type == REGN_TYPE::CTAB && page.request.parse_flags.has_any(asian_parse)) {
    vote_table_cell_clump_flag(*region);
  }

  CLUMP_LIST clumps = make_clumps(block);
  // With neither a nested region nor a clump the block is left unchanged, and is not flagged as
  // decomposed.
  if (child_blocks == 0 && clumps.empty()) return nullptr;
  if (child_blocks > 0) {
    // A region without a parent keeps its child regions, even when a single column is forced on
    // it.
    if (region && region->parent && region->textcol_flag() == PARSE_CONTROL::forced) {
      absorb_parsed_child_regions(*region, clumps, block.children);
    }
    if (!page.deferred) dissolve_containers(block, clumps);
  }

  // Takes `clumps` by reference and may add those of enclosed siblings, so the list is spliced
  // into the region only afterwards.
  std::unique_ptr<POLY_REGN> replacement = region ? nullptr : make_region_of(block, clumps, page);
  if (replacement) region = replacement.get();
  region->set_flag(POLY_FLAGS::decomposed);
  region->clumps.splice_back(clumps);
  decomp_region(*region, child_blocks, page);
  return replacement;
}

// The source is erased only after parsing has succeeded, and its outline is not kept, unlike in
// decomp_nested_blocks.
void decomp_in_place(POLY_BASE_IT& it, const DecompPage& page) {
  if (std::unique_ptr<POLY_REGN> region = decomp_inside_block(*it, page)) {
    it.erase();
    it.insert(std::move(region));
  }
}

}  // namespace zelk
