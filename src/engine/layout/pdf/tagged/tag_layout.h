// What the structure tags of one page have been found to cover, and the steps that turn it into regions.
//
// A record that is dropped stays in its list, marked `removed`. The lists are deques, so a step may append to the one
// that it walks by index, and records may point at each other.
#pragma once

#include <cstdint>
#include <deque>
#include <memory>
#include <ranges>
#include <span>
#include <string_view>
#include <vector>

#include "host/page/shape.h"

namespace zelk {
class CPage;
class PIXELS;
class POLY_REGN;
}  // namespace zelk

namespace zelk::tagged {

// The room that a figure leaves to text, tables and boxes, and a stretched table to its neighbours.
inline constexpr int clearance = 5;

// A region that the tree had before the tags were applied: the page, or a user zone.
struct RegionRef {
  POLY_REGN* region = nullptr;  // void once decomposition has begun
  Vorn_Shape shape;             // empty for the page
  int user_zone = -1;
};

struct TagRecord {
  tagRECT box;
  Vorn_Shape shape;
  RegionRef* container = nullptr;
  bool removed = false;

  void set_box(const tagRECT& rect) { shape = Vorn_Shape(box = rect); }
  // A record with nothing left is removed.
  void set_shape(Vorn_Shape area) {
    shape = std::move(area);
    box = shape.GetBoundRectangle();
    removed |= shape.empty();
  }
};

// What stands together in one box, such as a sidebar.
struct BoxGroup : TagRecord {
  POLY_REGN* region = nullptr;
};

struct Placement {
  BoxGroup* group = nullptr;
  int section = 0;
  int order = 0;  // -1, -2, ... as met; from 1 upwards once it is final

  BoxGroup* live_group() const { return group && !group->removed ? group : nullptr; }
};

// The letters of one tagged paragraph.
struct ParaRecord : TagRecord, Placement {
  std::vector<tagRECT> letters;
  bool complete = true;  // no letter has gone elsewhere
};

// A block of lines that becomes one text region: a paragraph, or its part in one column.
struct ParaBox : ParaRecord {
  std::vector<tagRECT> lines;
  bool conflict = false;  // its box runs into something, so it must be shaped round its lines
};

struct TableRecord : TagRecord, Placement {
  std::vector<tagRECT> letters;
  std::vector<std::uint64_t> cell_keys;
  std::vector<tagRECT> cells;
  bool is_container = false;
};

struct FigureRecord : TagRecord, Placement {};

struct TagLayout {
  CPage* page = nullptr;
  const PIXELS* image = nullptr;
  tagRECT page_box;  // without the last row and column
  int next_order = -1;

  RegionRef page_ref;
  bool survey_all = false;           // records outside every container go into the page
  std::deque<RegionRef> containers;  // zones whose content is still to be found
  std::deque<RegionRef> plain;       // zones whose content is settled; the tags yield to them
  Vorn_Shape container_area;
  Vorn_Shape plain_area;
  Vorn_Shape group_area;
  Vorn_Shape occupied_area;  // by plain regions and tables

  std::deque<ParaRecord> paragraphs;
  std::deque<ParaBox> boxes;
  std::deque<TableRecord> tables;
  std::deque<FigureRecord> figures;
  std::deque<BoxGroup> groups;

  // The containers, and last the page if it takes records.
  std::vector<RegionRef*> container_walk();
  // An empty box in the same place of the layout.
  ParaBox& add_box_like(const ParaRecord& model, RegionRef* container);
  void reject(BoxGroup& group);
};

// The records that are not removed. The list must not grow meanwhile.
template <class Records>
auto live(Records& records) {
  return records | std::views::filter([](const TagRecord& record) { return !record.removed; });
}

template <class Records>
auto live_in(Records& records, const RegionRef* container) {
  return live(records) | std::views::filter([=](const TagRecord& record) { return record.container == container; });
}

// Visits also the records that `visit` appends.
template <class Record, class Visit>
void for_each_live(std::deque<Record>& records, Visit visit, std::size_t first = 0) {
  for (std::size_t i = first; i < records.size(); ++i) {
    if (!records[i].removed) visit(records[i], i);
  }
}

tagRECT bounds_of(std::span<const tagRECT> rects);
Vorn_Shape without(Vorn_Shape shape, const Vorn_Shape& other);
// Deals the rectangles, in order, into as few stacks as IsPizzaBox allows.
std::vector<Vorn_Shape> stacks_of(std::span<const tagRECT> rects);
// For code that treats the right edge as the left.
constexpr tagRECT mirrored(const tagRECT& rect) { return {-rect.right, rect.top, -rect.left, rect.bottom}; }
Vorn_Shape mirrored(const Vorn_Shape& shape);
Vorn_Shape transposed(const Vorn_Shape& shape);

// Null when the page is not to be laid out by its tags.
std::unique_ptr<TagLayout> project_tags(const PIXELS& image);

// Notes the regions below `region`.
void SurveyRegions(TagLayout& layout, POLY_REGN& region);
// Gives every group, table and figure its container, and settles the conflicts among them.
void place_records(TagLayout& layout);
void CutFigureRecord(FigureRecord& figure, const Vorn_Shape& obstacle);
// Leaves every figure one stack of rectangles, without slivers.
void TidyFigureRecords(TagLayout& layout);

// Cuts the paragraphs into boxes by container and column, and finds their lines.
void MakeParagraphBoxes(TagLayout& layout);
void BuildLineBoxes(TagLayout& layout, ParaBox& box);
void KeepFiguresOffText(TagLayout& layout);
// Splits the boxes that something cuts in pieces.
void ResolveParagraphConflicts(TagLayout& layout);
// Shapes the boxes that overlap something round their lines.
void CompleteParagraphBoxes(TagLayout& layout);
// Makes the box one stack of its lines that avoids the obstacles. Lines that cannot be reached go into a new box.
void MergeLineBoxes(TagLayout& layout, ParaBox& box, const Vorn_Shape& obstacles);
// Straightens the box's sides where no obstacle is in the way.
void FillHoles(ParaBox& box, const Vorn_Shape& obstacles);

// A table's letters do not reach its frame, so it is stretched into the free space around it.
void stretch_table(TagLayout& layout, std::size_t index);
void insert_table_zones(TagLayout& layout);

// Debug pictures, behind their switches.
bool shows_tag_details();
void ShowTagZones(const TagLayout& layout, std::string_view title);
void ShowRegionTree(const TagLayout& layout, bool is_result);

}  // namespace zelk::tagged
