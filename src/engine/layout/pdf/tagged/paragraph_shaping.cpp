// Builds the shape of a paragraph from its lines and from bridges over the spaces between them.
#include <algorithm>
#include <optional>

#include "engine/layout/pdf/tagged/tag_layout.h"

namespace zelk::tagged {
namespace {

// Two lines, perhaps widened, and what joins them; the bridge is empty when they touch.
struct JoinedLines {
  tagRECT upper;
  tagRECT lower;
  tagRECT bridge;
};

// Narrows a bridge to the roomier side of the obstacles in it.
std::optional<tagRECT> past_obstacles(tagRECT bridge, const Vorn_Shape& obstacles) {
  if (!obstacles.IsIntersect(bridge)) return bridge;
  const tagRECT blocked = obstacles.InterSection(bridge).GetBoundRectangle();
  // With a bridge from 100 to 200 and obstacles from 110 to 130, the right side has 70 columns
  // against 10, so the bridge starts the clearance to the right of 130. On a tie the left side is
  // kept. At least one column always remains.
  if (bridge.right - blocked.right > blocked.left - bridge.left) {
    bridge.left = std::min(blocked.right + clearance, bridge.right - 1);
  } else {
    bridge.right = std::max(blocked.left - clearance, bridge.left + 1);
  }
  // The narrowed bridge is tested again, because that last column may itself be blocked.
  return obstacles.IsIntersect(bridge) ? std::nullopt : std::optional(bridge);
}

// Lines with a space between them are joined over their common columns: columns 100 to 200 above
// 150 to 300 give a bridge from 150 to 200. Without common columns such lines fail here, and
// bridge_lines_at then tries to widen them.
std::optional<JoinedLines> BridgeLines(const tagRECT& upper, const tagRECT& lower, const Vorn_Shape& obstacles) {
  const int inner_left = std::max(upper.left, lower.left);
  const int inner_right = std::min(upper.right, lower.right);
  const bool columns_meet = inner_left <= inner_right;
  std::optional<tagRECT> bridge;
  if (lower.top > upper.bottom) {
    if (columns_meet) bridge = past_obstacles({inner_left, upper.bottom, inner_right, lower.top}, obstacles);
  } else if (columns_meet) {
    bridge = tagRECT{};
  } else if (lower.top < upper.bottom) {
    // The lines share rows but no columns, so the bridge runs sideways. Transposing lets
    // past_obstacles narrow its height instead of its width.
    bridge =
        past_obstacles(tagRECT{inner_right, lower.top, inner_left, upper.bottom}.transposed(), transposed(obstacles));
    if (bridge) bridge = bridge->transposed();
  } else {
    // The lines meet at one row without common columns. With columns 100 to 200 above 250 to 300,
    // a bridge one row high from 199 to 251 overlaps each by a column.
    bridge = tagRECT{inner_right - 1, lower.top - 1, inner_left + 1, lower.top};
  }
  return bridge ? std::optional(JoinedLines{upper, lower, *bridge}) : std::nullopt;
}

enum class Side { left, right };

// A short last line under an indented one shares no columns with it, until they are widened: first to the longer of the
// two, then to the edge of the paragraph.
std::optional<JoinedLines> bridge_lines_at(Side side, const tagRECT& paragraph, const tagRECT& upper,
                                           const tagRECT& lower, const Vorn_Shape& obstacles) {
  // Mirroring lets the code below speak only of left edges; applied a second time, it turns the
  // strip back.
  const auto seen = [&](const tagRECT& rect) { return side == Side::left ? rect : mirrored(rect); };
  const auto widened = [&](const tagRECT& line, int edge) -> std::optional<tagRECT> {
    const tagRECT strip = seen({edge, line.top, seen(line).left, line.bottom});
    return obstacles.IsIntersect(strip) ? std::nullopt : std::optional(line | strip);
  };
  for (const int edge : {seen(upper | lower).left, seen(paragraph).left}) {
    const std::optional<tagRECT> wide_upper = widened(upper, edge);
    const std::optional<tagRECT> wide_lower = widened(lower, edge);
    // A strip to the farther edge would contain this one, so it would be blocked as well.
    if (!wide_upper || !wide_lower) break;
    if (const auto joined = BridgeLines(*wide_upper, *wide_lower, obstacles)) return joined;
  }
  return std::nullopt;
}

// The lines are tried as they are before any widening, then widened to the left, then to the
// right. The first success stands.
std::optional<JoinedLines> join_lines(const tagRECT& paragraph, const tagRECT& upper, const tagRECT& lower,
                                      const Vorn_Shape& obstacles) {
  std::optional<JoinedLines> joined = BridgeLines(upper, lower, obstacles);
  for (const Side side : {Side::left, Side::right}) {
    if (!joined) joined = bridge_lines_at(side, paragraph, upper, lower, obstacles);
  }
  return joined;
}

// Ends the box before the given line and moves the rest to a new box, marked as in conflict
// because its shape is not yet built. The letters must be in the order of the lines: the first one
// outside the shape starts the rest.
void split_before_line(TagLayout& layout, ParaBox& box, std::size_t line) {
  box.box = box.shape.GetBoundRectangle();
  box.complete = false;
  const auto letter = std::ranges::find_if(box.letters, [&](const tagRECT& one) { return !box.shape.IsContain(one); });
  ParaBox& rest = layout.add_box_like(box, box.container);
  rest.conflict = true;
  // The lines and letters are copied before the old box is shortened below.
  rest.lines.assign(box.lines.begin() + line, box.lines.end());
  rest.letters.assign(letter, box.letters.end());
  rest.set_box(bounds_of(rest.lines));
  box.lines.resize(line);
  box.letters.erase(letter, box.letters.end());
}

// Compares each run with the one above and fills the notch beside whichever is set in further.
// Runs at left 100 and left 110 become one at 100, unless an obstacle lies in the notch.
Vorn_Shape with_left_notches_filled(const Vorn_Shape& shape, const Vorn_Shape& obstacles) {
  std::vector<tagRECT> runs;  // of rectangles with one left edge
  for (const tagRECT& rect : shape.GetRectArray()) {
    if (runs.empty() || runs.back().left != rect.left) runs.push_back(rect);
    runs.back().bottom = rect.bottom;
  }
  Vorn_Shape filled = shape;
  for (std::size_t i = 1; i < runs.size(); ++i) {
    const tagRECT& upper = runs[i - 1];
    tagRECT& lower = runs[i];
    const tagRECT notch = upper.left < lower.left ? tagRECT{upper.left, lower.top, lower.left, lower.bottom}
                                                  : tagRECT{lower.left, upper.top, upper.left, upper.bottom};
    if (obstacles.IsIntersect(notch)) continue;
    filled.Insert(notch);
    lower.left = notch.left;
    // The lower run now stands for both, so that a notch beside it in the next round is measured
    // over their full height.
    lower.top = upper.top;
  }
  return filled;
}

}  // namespace

// Rebuilds the shape line by line, keeping it one stack throughout. Where a line cannot be joined,
// the box ends before it. The box must have at least one line.
void MergeLineBoxes(TagLayout& layout, ParaBox& box, const Vorn_Shape& obstacles) {
  box.shape = {};
  tagRECT current = box.lines.front();
  for (std::size_t next = 1; next < box.lines.size(); ++next) {
    box.shape.Insert(current);
    const std::optional<JoinedLines> joined = join_lines(box.box, current, box.lines[next], obstacles);
    if (!joined) return split_before_line(layout, box, next);
    box.shape.Insert(joined->upper);
    Vorn_Shape bridged = box.shape;
    bridged.Insert(joined->bridge);
    // Tested on a copy, so that after a failure the shape holds the lines so far without the
    // bridge.
    if (!bridged.IsPizzaBox()) return split_before_line(layout, box, next);
    box.shape = std::move(bridged);
    // The next line is joined to this one as widened, not to its original extent.
    current = joined->lower;
  }
  box.shape.Insert(current);
}

// The right side is filled by mirroring the result of the left, so the obstacles must be mirrored
// with it.
void FillHoles(ParaBox& box, const Vorn_Shape& obstacles) {
  const Vorn_Shape left_done = with_left_notches_filled(box.shape, obstacles);
  box.shape = mirrored(with_left_notches_filled(mirrored(left_done), mirrored(obstacles)));
}

}  // namespace zelk::tagged
