// Lays a page out by its structure tags. The records of the projection are placed among the user's zones, the
// paragraphs are cut into boxes that overlap nothing, and each record becomes a region in which decomposition looks
// only for what the tag says is there.
#include "engine/layout/pdf/tag_zones.h"

#include <algorithm>
#include <functional>

#include "engine/geometry/rects/union_outline.h"
#include "engine/geometry/region/region.h"
#include "engine/layout/pdf/tagged/tag_layout.h"

namespace zelk {
namespace tagged {
namespace {

// The pieces of one paragraph share a provisional number, and follow each other.
void assign_final_order(TagLayout& layout) {
  // Tables and boxes are numbered together from 1, the highest provisional order first: orders 7,
  // 9 and 9 become 3, 1 and 2. The sort has to be stable, or the pieces of a paragraph, which tie,
  // could swap places. Where a table ties with a box the table goes first, because tables are
  // pushed first.
  std::vector<Placement*> placed;
  for (TableRecord& table : live(layout.tables)) placed.push_back(&table);
  for (ParaBox& box : live(layout.boxes)) placed.push_back(&box);
  std::ranges::stable_sort(placed, std::greater(), &Placement::order);
  int number = 0;
  for (Placement* record : placed) record->order = ++number;
}

// A record in a live group hangs under the group's region, otherwise under its container's.
// MakeBoxGroupRegions sets the group's region pointer, so it must have run before this is asked.
template <class Record>
POLY_REGN& parent_of(const Record& record) {
  return record.live_group() ? *record.group->region : *record.container->region;
}

// The new region is owned by `parent`. Callers get a reference, to fill in what differs from kind
// to kind.
POLY_REGN& add_tagged_region(POLY_REGN& parent, const Vorn_Shape& shape, REGN_TYPE type, REGN_FLAGS flag) {
  auto region = std::make_unique<POLY_REGN>();
  const RectilinearPath outline = rects_to_outline(shape.GetRectArray());
  region->setup(outline.start, outline.edges);
  region->type = type;
  region->set_region_flag(flag);
  return *parent.add_child(std::move(region));
}

// Copies `place.order` as it stands, so the final order must be assigned before the region is
// made.
POLY_REGN& add_text_region(POLY_REGN& parent, const Vorn_Shape& shape, REGN_FLAGS flag, const Placement& place) {
  POLY_REGN& region = add_tagged_region(parent, shape, REGN_TYPE::TEXT, flag);
  region.set_parse_controls(PARSE_CONTROL::forced, PARSE_CONTROL::off, PARSE_CONTROL::off);
  region.section = place.section;
  region.zone_order = place.order;
  return region;
}

void MakeBoxGroupRegions(TagLayout& layout) {
  for (BoxGroup& group : live(layout.groups)) {
    group.region = &add_tagged_region(*group.container->region, group.shape, REGN_TYPE::BOXR, REGN_FLAGS::tagged);
  }
}

void make_table_regions(TagLayout& layout) {
  for_each_live(layout.tables, [&](TableRecord& table, std::size_t index) {
    // Stretching has to come before the shape, the box and the cells are read below.
    stretch_table(layout, index);
    if (table.is_container) {
      add_tagged_region(*table.container->region, table.shape, REGN_TYPE::CONT, REGN_FLAGS::tagged).zone_order =
          table.order;
      // The record is flagged rather than erased, so the walk over the tables is not disturbed.
      // Its one region stands for it, and no cells are made.
      table.removed = true;
      layout.container_area.Insert(table.box);
      return;
    }
    // The cells of a table all carry the table's own order, so they share one number.
    for (const tagRECT& cell : table.cells) {
      add_text_region(parent_of(table), Vorn_Shape(cell), REGN_FLAGS::tagged_cell, table);
    }
  });
}

void MakeFigureRegions(TagLayout& layout) {
  for (const FigureRecord& figure : live(layout.figures)) {
    POLY_REGN& region = add_tagged_region(parent_of(figure), figure.shape, REGN_TYPE::PICT, REGN_FLAGS::tagged);
    region.set_parse_controls(PARSE_CONTROL::off, PARSE_CONTROL::off, PARSE_CONTROL::forced);
    // Figures take no part in the final numbering, so there is no zone order to copy.
    region.section = figure.section;
  }
}

// One outline cannot go round a box that has fallen apart, and the text of the other pieces would be lost.
void MakeParagraphRegions(TagLayout& layout) {
  for (const ParaBox& box : live(layout.boxes)) {
    for (const Vorn_Shape& piece : box.shape.ExtractShapes()) {
      POLY_REGN& region = add_text_region(parent_of(box), piece, REGN_FLAGS::tagged, box);
      // Completeness belongs to the whole box, so its pieces all get the same value.
      region.set_region_flag(REGN_FLAGS::tagged_complete, box.complete);
    }
  }
}

void shape_paragraphs(TagLayout& layout) {
  // Conflicts are resolved after the figures have been kept off the text, and completion comes
  // last, working on the boxes as the conflicts left them.
  MakeParagraphBoxes(layout);
  KeepFiguresOffText(layout);
  ShowTagZones(layout, "Added paragboxes");
  ResolveParagraphConflicts(layout);
  ShowTagZones(layout, "Added paragboxes");
  CompleteParagraphBoxes(layout);
  ShowTagZones(layout, "Complete paragboxes");
}

bool is_parsed_automatically(const POLY_REGN& page) {
  return page.type == REGN_TYPE::CONT &&
         (page.textcol_flag() != PARSE_CONTROL::off || page.table_flag() != PARSE_CONTROL::off);
}

void build_regions(TagLayout& layout, POLY_REGN& page) {
  layout.page_ref = {&page, {}, page.zone_index};
  layout.survey_all = is_parsed_automatically(page) || shows_tag_details();
  ShowRegionTree(layout, /*is_result=*/false);
  SurveyRegions(layout, page);
  // With no container found, and no reason to survey the whole page, there is nothing to place.
  if (!layout.survey_all && layout.containers.empty()) return;

  place_records(layout);
  ShowTagZones(layout, "Surveyed zones");
  shape_paragraphs(layout);
  TidyFigureRecords(layout);
  // Regions copy their numbers when they are made, so this comes before any of them.
  assign_final_order(layout);

  // Groups come first: the tables, figures and paragraphs below may hang under a group's region.
  MakeBoxGroupRegions(layout);
  make_table_regions(layout);
  MakeFigureRegions(layout);
  MakeParagraphRegions(layout);
  ShowRegionTree(layout, /*is_result=*/true);
}

}  // namespace
}  // namespace tagged

CPdfTagZones::CPdfTagZones() = default;
CPdfTagZones::~CPdfTagZones() = default;

bool CPdfTagZones::ProjectTags(PIXELS& image) {
  // A null result also drops any earlier layout, and the two methods below then do nothing.
  layout_ = tagged::project_tags(image);
  return layout_ != nullptr;
}

void CPdfTagZones::BuildParagraphBoxes(POLY_BASE_LIST& tree) {
  const auto page = std::ranges::find_if(tree, [](const POLY_BASE& node) { return node.is_region(); });
  // The first region in the list is taken as the page. The cast rests on is_region() having held
  // for it.
  if (layout_ && page != tree.end()) tagged::build_regions(*layout_, static_cast<POLY_REGN&>(*page));
}

void CPdfTagZones::WriteZonesToPage() {
  if (layout_) tagged::insert_table_zones(*layout_);
}

}  // namespace zelk
