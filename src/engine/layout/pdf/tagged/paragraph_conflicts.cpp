// The box of a paragraph that wraps a figure, or shares a line with the next, covers what is not its own. Such boxes
// are split or marked here, and then shaped so that no two regions overlap.
#include <algorithm>

#include "engine/layout/pdf/tagged/tag_layout.h"

namespace zelk::tagged {
namespace {

// What a box in this container must not reach into.
Vorn_Shape outside_of(const TagLayout& layout, const RegionRef* container) {
  // On the page itself, the containers are out of bounds. Inside a container, only the notches
  // between its shape and its bounding rectangle are listed; nothing beyond that rectangle is.
  if (container == &layout.page_ref) return layout.container_area;
  return without(Vorn_Shape(container->shape.GetBoundRectangle()), container->shape);
}

// Says whether the other paragraph boxes of the container count as obstacles too.
enum class Neighbours { ignored, avoided };

// Only those near the box, which is all that can matter and keeps the shape small.
Vorn_Shape obstacles_of(TagLayout& layout, const ParaBox& box, const Vorn_Shape& outside, Neighbours neighbours) {
  // The margin keeps obstacles that lie just beside the box, which matter once a bridge has to
  // stay clear of them.
  const tagRECT near = box.box.grown(clearance, clearance);
  std::vector<tagRECT> rects;
  const auto add = [&](const Vorn_Shape& shape) {
    for (const tagRECT& rect : shape.GetRectArray()) {
      if (rect.overlaps(near)) rects.push_back(rect & near);
    }
  };
  add(outside);
  for (const FigureRecord& figure : live_in(layout.figures, box.container)) add(figure.shape);
  // A box may lie in its own group but not in another; without a live group, all groups bar it.
  add(box.live_group() ? without(layout.group_area, box.group->shape) : layout.group_area);
  for (const ParaBox& other : live_in(layout.boxes, box.container)) {
    if (neighbours == Neighbours::avoided && &other != &box) add(other.shape);
  }
  return Vorn_Shape(rects);
}

// Reads occupied_area, so ResolveParagraphConflicts must have filled that before this is called.
Vorn_Shape barred_area(const TagLayout& layout, const RegionRef* container) {
  Vorn_Shape barred = outside_of(layout, container);
  barred.Union(layout.occupied_area);
  return barred;
}

// An obstacle that touches a line blocks it over its whole height.
Vorn_Shape free_by_whole_lines(const ParaBox& box, Vorn_Shape free) {
  const Vorn_Shape blocked = without(Vorn_Shape(box.box), free);
  // With lines at rows 100 to 120 and 130 to 150, an obstacle at 110 to 140 grows to 100 to 150
  // and blocks both. One at 122 to 128 lies between them and keeps its height. One below the last
  // line is passed over.
  for (tagRECT rect : blocked.GetRectArray()) {
    auto line = std::ranges::find_if(box.lines, [&](const tagRECT& one) { return one.bottom > rect.top; });
    if (line == box.lines.end()) continue;
    rect.top = std::min(rect.top, line->top);
    line = std::find_if(line, box.lines.end(), [&](const tagRECT& one) { return one.bottom > rect.bottom; });
    if (line != box.lines.end() && line->top < rect.bottom) rect.bottom = line->bottom;
    free.Remove(rect);
  }
  return free;
}

// Adds `next` to the block if one of the gaps makes a stack of the two; that gap is used up.
bool join_over_gap(Vorn_Shape& block, const Vorn_Shape& next, std::vector<Vorn_Shape>& gaps) {
  for (auto gap = gaps.begin(); gap != gaps.end(); ++gap) {
    // Each trial works on a copy, so a gap that does not fit leaves the block as it was.
    Vorn_Shape joined = block;
    joined.Union(next);
    joined.Union(*gap);
    if (!joined.IsPizzaBox()) continue;
    block = std::move(joined);
    gaps.erase(gap);
    return true;
  }
  return false;
}

// The separate blocks that the obstacles leave of the box's text.
std::vector<Vorn_Shape> text_blocks(const ParaBox& box, const Vorn_Shape& free) {
  const Vorn_Shape text(box.lines);
  const Vorn_Shape usable = free_by_whole_lines(box, free);
  std::vector<tagRECT> text_pieces, gap_pieces;
  // Pieces without text are set aside as possible gaps; they never become blocks of their own.
  for (const tagRECT& rect : usable.GetRectArray()) (text.IsIntersect(rect) ? text_pieces : gap_pieces).push_back(rect);
  std::vector<Vorn_Shape> gaps = stacks_of(gap_pieces);
  std::vector<Vorn_Shape> blocks;
  for (Vorn_Shape& stack : stacks_of(text_pieces)) {
    // A stack is joined only to the block just before it; otherwise it starts a new one.
    if (blocks.empty() || !join_over_gap(blocks.back(), stack, gaps)) blocks.push_back(std::move(stack));
  }
  return blocks;
}

// Replaces the box by one box for each block that has letters. With a single line, or fewer than
// two blocks, there is nothing to split, so the box is marked and CompleteParagraphBoxes reshapes
// it.
void SplitParagraphBox(TagLayout& layout, ParaBox& box, const Vorn_Shape& free) {
  const std::vector<Vorn_Shape> blocks = box.lines.size() < 2 ? std::vector<Vorn_Shape>() : text_blocks(box, free);
  if (blocks.size() < 2) {
    box.conflict = true;
    return;
  }
  for (const Vorn_Shape& block : blocks) {
    // The partition must be stable, because BuildLineBoxes rebuilds the lines from the letters in
    // their order. A letter that meets two blocks goes to the first.
    const auto rest =
        std::ranges::stable_partition(box.letters, [&](const tagRECT& letter) { return block.IsIntersect(letter); });
    if (rest.begin() == box.letters.begin()) continue;
    // The old box is still used after this call, so adding to layout.boxes must not move its
    // elements.
    ParaBox& part = layout.add_box_like(box, box.container);
    part.letters.assign(box.letters.begin(), rest.begin());
    box.letters.erase(box.letters.begin(), rest.begin());
    BuildLineBoxes(layout, part);
  }
  box.removed = true;
}

// The box's own lines are put back after the cut, so its shape never loses text here. It may
// therefore still overlap the other box, which force_apart settles later.
void give_up(ParaBox& box, const Vorn_Shape& overlap) {
  box.conflict = true;
  box.shape.Remove(overlap);
  box.shape.Union(Vorn_Shape(box.lines));
}

// The overlap goes to the box that has text in it.
void ShareOverlap(ParaBox& first, ParaBox& second) {
  // If both have text in the overlap, both give up. If neither has, the first gives way, unless
  // one of them is already in conflict and will be rebuilt around its neighbours anyway.
  const Vorn_Shape overlap = first.shape.InterSection(second.shape);
  const bool on_first = overlap.IsIntersect(Vorn_Shape(first.lines));
  const bool on_second = overlap.IsIntersect(Vorn_Shape(second.lines));
  if (on_second || (!on_first && !first.conflict && !second.conflict)) give_up(first, overlap);
  if (on_first) give_up(second, overlap);
}

// The tagged box of a table may reach a few pixels into the line above or below it.
void TrimTableRecords(TagLayout& layout, const RegionRef* container, Vorn_Shape& barred) {
  for (TableRecord& table : live_in(layout.tables, container)) {
    const auto text_in = [&](int top, int bottom) {
      const tagRECT strip{table.box.left, top, table.box.right, bottom};
      tagRECT text;
      for (const ParaBox& box : live_in(layout.boxes, container)) {
        if (box.shape.IsIntersect(strip)) text |= box.shape.InterSection(strip).GetBoundRectangle();
      }
      return text;
    };
    const tagRECT cells = bounds_of(table.cells);
    tagRECT trimmed = table.box;
    if (table.box.top < cells.top) {
      // The search goes at most the clearance deep, and no further than one row into the cells.
      // Text that fills the strip down to this limit is no mere edge of a line, so the table then
      // keeps its top.
      const int limit = std::min(cells.top + 1, table.box.top + clearance);
      if (const tagRECT text = text_in(table.box.top, limit); !text.is_empty() && text.bottom < limit) {
        trimmed.top = text.bottom;
      }
    }
    if (table.box.bottom > cells.bottom) {
      const int limit = std::max(cells.bottom - 1, table.box.bottom - clearance);
      if (const tagRECT text = text_in(limit, table.box.bottom); !text.is_empty() && text.top > limit) {
        trimmed.bottom = text.top;
      }
    }
    // The strip given up must leave both areas, or the text boxes would still be cut back from it.
    const Vorn_Shape cut = without(table.shape, Vorn_Shape(trimmed));
    layout.occupied_area.Remove(cut);
    barred.Remove(cut);
    table.set_box(trimmed);
  }
}

// Where even the lines overlap something, one of the two must simply lose.
void force_apart(TagLayout& layout, ParaBox& box, std::size_t index, const Vorn_Shape& barred) {
  box.shape.Remove(barred);
  // Earlier boxes have already been compared with this one, so only later ones remain.
  for (ParaBox& later : layout.boxes | std::views::drop(index + 1)) {
    if (later.removed || later.container != box.container || !box.shape.IsIntersect(later.shape)) continue;
    if (box.shape.IsContain(later.shape)) {
      later.removed = true;
    } else if (later.shape.IsContain(box.shape)) {
      // Stops at once, so that a removed box neither cuts figures nor rejects groups.
      box.removed = true;
      return;
    } else {
      box.shape.Remove(later.shape);
    }
  }
  for (FigureRecord& figure : live_in(layout.figures, box.container)) {
    if (figure.shape.IsIntersect(box.shape)) CutFigureRecord(figure, box.shape);
  }
  for (BoxGroup& group : live(layout.groups)) {
    if (!box.live_group() && box.shape.IsIntersect(group.box)) layout.reject(group);
  }
}

void mark_conflicts(TagLayout& layout, const RegionRef* container, const Vorn_Shape& barred) {
  for_each_live(layout.boxes, [&](ParaBox& box, std::size_t index) {
    if (box.container != container) return;
    // A conflict found while splitting is kept. Neighbours are left out here because the loop
    // below settles them pair by pair.
    box.conflict = box.conflict || box.shape.IsIntersect(obstacles_of(layout, box, barred, Neighbours::ignored));
    for (ParaBox& later : layout.boxes | std::views::drop(index + 1)) {
      if (!later.removed && later.container == container && box.shape.IsIntersect(later.shape))
        ShareOverlap(box, later);
    }
  });
}

// The order matters. Boxes in conflict are first rebuilt from their lines; tables are trimmed
// before force_apart, which would otherwise cut text out of the strip they give up; notches are
// filled last, around shapes that have already been forced apart.
void complete_boxes_in(TagLayout& layout, const RegionRef* container) {
  Vorn_Shape barred = barred_area(layout, container);
  const auto for_each_conflict = [&](auto step) {
    for_each_live(layout.boxes, [&](ParaBox& box, std::size_t index) {
      if (box.container == container && box.conflict) step(box, index);
    });
  };
  // Computed anew for each box, since every step changes the shapes of its neighbours and trimming
  // changes the barred area.
  const auto obstacles = [&](const ParaBox& box) { return obstacles_of(layout, box, barred, Neighbours::avoided); };

  mark_conflicts(layout, container, barred);
  for_each_conflict([&](ParaBox& box, std::size_t) { MergeLineBoxes(layout, box, obstacles(box)); });
  TrimTableRecords(layout, container, barred);
  for_each_conflict([&](ParaBox& box, std::size_t index) { force_apart(layout, box, index, barred); });
  ShowTagZones(layout, "Paragboxes before FillHoles");
  for_each_conflict([&](ParaBox& box, std::size_t) { FillHoles(box, obstacles(box)); });
}

}  // namespace

// Collects the plain regions and tables as occupied, then splits each box whose free part is no
// longer one stack. A box that stays one stack is left alone here, even if an obstacle cuts into
// its side.
void ResolveParagraphConflicts(TagLayout& layout) {
  layout.occupied_area = layout.plain_area;
  for (const TableRecord& table : live(layout.tables)) layout.occupied_area.Union(table.shape);

  // The count is taken beforehand, so parts added by a split are not split again.
  for (std::size_t i = 0, count = layout.boxes.size(); i < count; ++i) {
    ParaBox& box = layout.boxes[i];
    const Vorn_Shape obstacles = obstacles_of(layout, box, barred_area(layout, box.container), Neighbours::avoided);
    const Vorn_Shape free = without(box.shape, obstacles);
    if (!free.IsPizzaBox()) SplitParagraphBox(layout, box, free);
  }
}

// Must follow ResolveParagraphConflicts, which sets the occupied area and the first conflict
// marks.
void CompleteParagraphBoxes(TagLayout& layout) {
  for (const RegionRef* container : layout.container_walk()) complete_boxes_in(layout, container);
}

}  // namespace zelk::tagged
