// Fits the tagged groups, tables and figures among the regions that the page already has, and among each other. The
// caller's zones win over tags, tables over groups, and both over figures.
#include <algorithm>

#include "engine/geometry/rects/polygon_rects.h"
#include "engine/geometry/region/region.h"
#include "engine/layout/pdf/tagged/tag_layout.h"

namespace zelk::tagged {
namespace {

// Sorts out the claims of tagged groups, tables and figures to the same parts of the page.
// SurveyRegions must run first, since it collects the container and plain regions, with their
// joined areas, that place_records tests against. Each placing step then marks losers as removed
// instead of erasing them, and later steps see the earlier verdicts through that flag. Figures can
// be cut into several records, which join the end of the list and are visited by the same walk.
// The area of the surviving groups is gathered near the end, once their members are settled.
RegionRef* first_containing(std::deque<RegionRef>& regions, const tagRECT& box) {
  const auto found = std::ranges::find_if(regions, [&](const RegionRef& ref) { return ref.shape.IsContain(box); });
  return found == regions.end() ? nullptr : &*found;
}

// Null when the box straddles a container, or lies outside all on a page that takes no records.
RegionRef* container_for(TagLayout& layout, const tagRECT& box) {
  // Touching any container rules out the page, even when survey_all is set, so a box half in a
  // container and half out gets null.
  if (layout.container_area.IsIntersect(box)) return first_containing(layout.containers, box);
  return layout.survey_all ? &layout.page_ref : nullptr;
}

// Of two that overlap, the inner or smaller one gives way; of equals the later.
bool gives_way_to_later(const TagRecord& record, const TagRecord& later) {
  // An area of 100 gives way to a later 200, but 100 against 100 keeps the earlier record because
  // the comparison is strict.
  return !record.box.contains(later.box) && record.box.area() < later.box.area();
}

void PlaceBoxGroups(TagLayout& layout) {
  for (BoxGroup& group : layout.groups) {
    // A group that meets a plain region is given no container, and so the next line removes it.
    if (!layout.plain_area.IsIntersect(group.box)) group.container = container_for(layout, group.box);
    group.removed = !group.container || group.box.is_empty();
  }
}

// A table that cannot stand is still read, as a paragraph.
void DemoteTableRecord(TagLayout& layout, TableRecord& table) {
  table.removed = true;
  ParaRecord& paragraph = layout.paragraphs.emplace_back();
  // The slice copies group, section and order only. The container stays null and the box is drawn
  // anew from the letters, since the table's frame no longer counts.
  static_cast<Placement&>(paragraph) = table;
  paragraph.letters = table.letters;
  paragraph.set_box(bounds_of(table.letters));
}

void settle_table_conflicts(TagLayout& layout, TableRecord& table, std::size_t index) {
  // The table's own group is spared, and |= keeps a group that was removed earlier from coming
  // back.
  for (BoxGroup& group : layout.groups) group.removed |= &group != table.group && group.box.overlaps(table.box);
  // Text that is tagged as a paragraph but lies wholly inside the table speaks against the table.
  // Paragraphs made from tables demoted earlier count too.
  if (std::ranges::any_of(layout.paragraphs, [&](const ParaRecord& inner) { return table.box.contains(inner.box); })) {
    return DemoteTableRecord(layout, table);
  }
  // Looking forward is enough, because each earlier live table was compared with this one on its
  // own turn.
  for (TableRecord& later : layout.tables | std::views::drop(index + 1)) {
    if (later.removed || !later.box.overlaps(table.box)) continue;
    if (gives_way_to_later(table, later)) return DemoteTableRecord(layout, table);
    DemoteTableRecord(layout, later);
  }
}

void PlaceTableRecords(TagLayout& layout) {
  for_each_live(layout.tables, [&](TableRecord& table, std::size_t index) {
    const bool meets_plain = layout.plain_area.IsIntersect(table.box);
    if (!meets_plain) table.container = container_for(layout, table.box);
    if (table.container) return settle_table_conflicts(layout, table, index);
    // A table across the border of a plain region or container is kept as a paragraph. One wholly
    // inside a plain region, or outside everything on a page that takes no records, is dropped
    // with its text, as the tags have no say there.
    const bool straddles =
        meets_plain ? !first_containing(layout.plain, table.box) : layout.container_area.IsIntersect(table.box);
    if (straddles) DemoteTableRecord(layout, table);
    table.removed = true;
  });
}

// The model may itself be in the list. Appending to a deque leaves references to its elements
// valid, so both the model and the returned record can still be used. The copy keeps the model's
// group, container, section and order until the caller changes them.
FigureRecord& add_figure_like(TagLayout& layout, const FigureRecord& model, Vorn_Shape shape) {
  FigureRecord& figure = layout.figures.emplace_back(model);
  figure.set_shape(std::move(shape));
  return figure;
}

void SplitFigureAtContainer(TagLayout& layout, FigureRecord& figure, RegionRef& container) {
  Vorn_Shape outside = without(figure.shape, container.shape);
  if (outside.empty()) {
    figure.container = &container;
    return;
  }
  Vorn_Shape inside = figure.shape.InterSection(container.shape);
  // The caller tested only the bounding box, so the part inside can be empty. Otherwise it becomes
  // a record of its own, while the part outside stays in this one for the next container to claim.
  if (!inside.empty()) add_figure_like(layout, figure, std::move(inside)).container = &container;
  figure.set_shape(std::move(outside));
}

void PlaceFigureRecords(TagLayout& layout) {
  for_each_live(layout.figures, [&](FigureRecord& figure, std::size_t index) {
    figure.set_shape(without(figure.shape, layout.plain_area));
    for (RegionRef& container : layout.containers) {
      if (container.shape.IsIntersect(figure.box)) SplitFigureAtContainer(layout, figure, container);
    }
    if (!figure.container && layout.survey_all) figure.container = &layout.page_ref;
    figure.removed |= !figure.container;
    // Where two figures overlap, the earlier loses the shared area, and is removed if nothing is
    // left of it.
    for (const FigureRecord& later : layout.figures | std::views::drop(index + 1)) {
      if (!later.removed && later.box.overlaps(figure.box)) figure.set_shape(without(figure.shape, later.shape));
    }
  });
}

// The box round a lone table would only repeat the table's frame.
bool holds_only_one_table(TagLayout& layout, const BoxGroup& group) {
  // Only live records count, so this must wait until tables and figures are placed. A demoted
  // table counts here as a paragraph.
  const auto members = [&](auto& records) { return std::ranges::count(live(records), &group, &Placement::group); };
  return members(layout.tables) == 1 && members(layout.figures) == 0 && members(layout.paragraphs) == 0;
}

// Boxes cannot cross, and a group that has given way has no say over the others.
void ResolveBoxGroups(TagLayout& layout) {
  for_each_live(layout.groups, [&](BoxGroup& group, std::size_t index) {
    for (BoxGroup& later : layout.groups | std::views::drop(index + 1)) {
      // The group's own flag is tested on each turn because it may have lost to the previous one.
      if (group.removed || later.removed || !later.box.overlaps(group.box)) continue;
      (gives_way_to_later(group, later) ? group : later).removed = true;
    }
    group.removed |= holds_only_one_table(layout, group);
    if (!group.removed) layout.group_area.Insert(group.box);
  });
}

void SplitFigureAtGroup(TagLayout& layout, FigureRecord& figure, BoxGroup& group) {
  Vorn_Shape rest = figure.shape;
  // The part outside keeps the clearance from the box, while the part inside runs right up to its
  // edge. The outer part also leaves any group that the figure had.
  rest.Remove(group.box.grown(clearance, clearance));
  if (!rest.empty()) add_figure_like(layout, figure, std::move(rest)).group = nullptr;
  figure.set_shape(figure.shape.InterSection(group.box));
  figure.group = &group;
}

void ClipFigureRecords(TagLayout& layout) {
  for_each_live(layout.figures, [&](FigureRecord& figure, std::size_t) {
    for (BoxGroup& group : live(layout.groups)) {
      if (&group != figure.group && figure.shape.IsIntersect(group.box)) SplitFigureAtGroup(layout, figure, group);
    }
    for (const TableRecord& table : live(layout.tables)) {
      if (figure.shape.IsIntersect(table.box)) CutFigureRecord(figure, table.shape);
    }
  });
}

}  // namespace

void SurveyRegions(TagLayout& layout, POLY_REGN& region) {
  for (POLY_REGN& child : only<POLY_REGN>(region.children)) {
    // A BOXR region is not noted itself, but its children are still visited.
    if (child.type != REGN_TYPE::BOXR) {
      const bool is_container = child.type == REGN_TYPE::CONT;
      const RegionRef ref{&child, Vorn_Shape(Poly2Shape(child)), child.zone_index};
      (is_container ? layout.containers : layout.plain).push_back(ref);
      (is_container ? layout.container_area : layout.plain_area).Union(ref.shape);
    }
    SurveyRegions(layout, child);
  }
}

void place_records(TagLayout& layout) {
  PlaceBoxGroups(layout);
  PlaceTableRecords(layout);
  PlaceFigureRecords(layout);
  // Tables have by now removed the groups in their way, and figures have their containers, so the
  // members can be counted. Clipping comes after, so that no figure is cut for a group that is
  // about to go.
  ResolveBoxGroups(layout);
  ClipFigureRecords(layout);
}

void CutFigureRecord(FigureRecord& figure, const Vorn_Shape& obstacle) {
  for (const tagRECT& rect : obstacle.GetRectArray()) figure.shape.Remove(rect.grown(clearance, clearance));
  // The argument is a copy of the shape just cut. Setting it again brings the box up to date and
  // removes a figure that has nothing left.
  figure.set_shape(figure.shape);
}

}  // namespace zelk::tagged
