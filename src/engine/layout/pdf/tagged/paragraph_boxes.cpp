// From tagged paragraphs to boxes of lines, and the room that figures must leave to them.
#include <algorithm>
#include <optional>
#include <utility>

#include "engine/layout/pdf/tagged/tag_layout.h"

namespace zelk::tagged {
namespace {

constexpr int widest_gap_in_line_heights = 5;

// What lies in a zone whose content is settled is read there.
void yield_to_plain_regions(const TagLayout& layout, ParaRecord& paragraph) {
  const auto zone =
      std::ranges::find_if(layout.plain, [&](const RegionRef& ref) { return ref.shape.IsIntersect(paragraph.box); });
  if (zone == layout.plain.end()) return;
  if (std::erase_if(paragraph.letters, [&](const tagRECT& letter) { return layout.plain_area.IsIntersect(letter); })) {
    paragraph.complete = false;
  }
  paragraph.removed = paragraph.letters.empty() || zone->shape.IsContain(paragraph.box);
}

void box_letters_in(TagLayout& layout, RegionRef* container, ParaRecord& paragraph) {
  const auto belongs = [&](const tagRECT& letter) {
    return container == &layout.page_ref ? !layout.container_area.IsIntersect(letter)
                                         : container->shape.IsContain(letter);
  };
  const auto rest = std::ranges::stable_partition(paragraph.letters, belongs);
  std::vector<tagRECT> taken(paragraph.letters.begin(), rest.begin());
  if (taken.empty()) return;
  paragraph.letters.erase(paragraph.letters.begin(), rest.begin());
  paragraph.removed = paragraph.letters.empty();
  paragraph.complete &= paragraph.removed;

  ParaBox& box = layout.add_box_like(paragraph, container);
  box.letters = std::move(taken);
  box.complete = paragraph.complete;
}

// An underscore shares no rows with the capitals before it, nor a small letter with an opening quote. Taken for a line
// of its own, it would break the paragraph at the next letter: "MAX_SIZE" would be cut into two regions.
bool goes_on_in_line(const tagRECT& line, const tagRECT& letter) {
  const int height = std::max(line.height(), letter.height());
  const bool follows = letter.centre_x() > line.right && letter.left - line.right < 2 * height;
  return letter.v_overlap(line) > (follows ? -height / 2 : 0);
}

// The paragraph goes on far below, or at the head of the next column.
bool breaks_paragraph(const tagRECT& line, const tagRECT& letter) {
  return letter.top - line.bottom > widest_gap_in_line_heights * line.height() ||
         letter.bottom - line.top < letter.height() / 3;
}

void RejectCrossedGroups(TagLayout& layout, const ParaBox& box) {
  for (BoxGroup& group : live(layout.groups)) {
    const auto crosses = [&](const tagRECT& line) { return line.overlaps(group.box); };
    if (&group != box.group && std::ranges::any_of(box.lines, crosses)) layout.reject(group);
  }
}

void close_box(TagLayout& layout, ParaBox& box) {
  box.set_box(bounds_of(box.lines));
  RejectCrossedGroups(layout, box);
}

// The space between two boxes; none when they overlap.
std::optional<tagRECT> BridgeBoxes(const tagRECT& a, const tagRECT& b) {
  if (a.overlaps(b)) return std::nullopt;
  const tagRECT both = a | b;
  if (a.v_overlap(b) > 0) return tagRECT{std::min(a.right, b.right), both.top, std::max(a.left, b.left), both.bottom};
  const int top = std::min(a.bottom, b.bottom);
  const int bottom = std::max(a.top, b.top);
  if (a.h_overlap(b) > 0) return tagRECT{std::max(a.left, b.left), top, std::min(a.right, b.right), bottom};
  return tagRECT{both.left, top == bottom ? top - 1 : top, both.right, bottom};
}

// The lines of a container, and the spaces between lines that follow each other closely.
std::vector<tagRECT> text_flow(TagLayout& layout, const RegionRef* container) {
  std::vector<tagRECT> flow;
  const tagRECT* previous = nullptr;
  for (const ParaBox& box : live_in(layout.boxes, container)) {
    for (const tagRECT& line : box.lines) {
      flow.push_back(line);
      const tagRECT* before = std::exchange(previous, &line);
      if (!before) continue;
      const int gap = -line.v_overlap(*before);
      const bool joined = &line == &box.lines.front() ? 0 < gap && gap < before->height() + line.height()
                                                      : gap < 0 || line.h_overlap(*before) > 0;
      if (const auto bridge = BridgeBoxes(*before, line); bridge && joined) flow.push_back(*bridge);
    }
  }
  return flow;
}

}  // namespace

void MakeParagraphBoxes(TagLayout& layout) {
  for (ParaRecord& paragraph : live(layout.paragraphs)) yield_to_plain_regions(layout, paragraph);
  for (RegionRef* container : layout.container_walk()) {
    for (ParaRecord& paragraph : live(layout.paragraphs)) box_letters_in(layout, container, paragraph);
  }
  for (std::size_t i = 0, count = layout.boxes.size(); i < count; ++i) BuildLineBoxes(layout, layout.boxes[i]);
}

void BuildLineBoxes(TagLayout& layout, ParaBox& box) {
  ParaBox* target = &box;
  for (const tagRECT& letter : std::exchange(box.letters, {})) {
    if (!target->lines.empty() && goes_on_in_line(target->lines.back(), letter)) {
      target->lines.back() |= letter;
    } else {
      if (!target->lines.empty() && breaks_paragraph(target->lines.back(), letter)) {
        target->complete = false;
        close_box(layout, *target);
        target = &layout.add_box_like(box, box.container);
      }
      target->lines.push_back(letter);
    }
    target->letters.push_back(letter);
  }
  close_box(layout, *target);
}

// A background picture lies under the text, and a figure's box may take in its caption.
void KeepFiguresOffText(TagLayout& layout) {
  for (const RegionRef* container : layout.container_walk()) {
    const std::vector<tagRECT> flow = text_flow(layout, container);
    for (FigureRecord& figure : live_in(layout.figures, container)) {
      for (const tagRECT& text : flow) figure.shape.Remove(text.grown(clearance, clearance));
      figure.set_shape(figure.shape);
    }
  }
}

}  // namespace zelk::tagged
