// Cutting text and tables out of a figure leaves slivers and ragged edges, which would each become a picture or a step
// in its outline.
#include <algorithm>

#include "engine/layout/pdf/tagged/tag_layout.h"

namespace zelk::tagged {
namespace {

constexpr int widest_sliver = 10;
constexpr int tallest_sliver = 5;

Vorn_Shape without_narrow_rects(const Vorn_Shape& shape) {
  std::vector<tagRECT> wide;
  for (const tagRECT& rect : shape.GetRectArray()) {
    if (rect.width() > widest_sliver) wide.push_back(rect);
  }
  return Vorn_Shape(wide);
}

Vorn_Shape without_flat_ends(const Vorn_Shape& stack) {
  std::span<const tagRECT> rects = stack.GetRectArray();
  while (!rects.empty() && rects.front().height() <= tallest_sliver) rects = rects.subspan(1);
  while (!rects.empty() && rects.back().height() <= tallest_sliver) rects = rects.first(rects.size() - 1);
  return Vorn_Shape(rects);
}

// Small steps are cut back to the inner edge, except where that would cut the stack in two.
Vorn_Shape with_smooth_left_edge(const Vorn_Shape& stack) {
  const std::span<const tagRECT> rects = stack.GetRectArray();
  Vorn_Shape smooth = stack;
  tagRECT run = rects.empty() ? tagRECT{} : rects.front();
  for (std::size_t i = 1; i < rects.size(); ++i) {
    const tagRECT& rect = rects[i];
    const int step = rect.left - run.left;
    const bool would_sever = step > 0 ? i >= 2 && rects[i - 2].right <= rect.left
                                      : step < 0 && i + 1 < rects.size() && rects[i + 1].right <= run.left;
    if (std::abs(step) > widest_sliver || would_sever) {
      run = rect;
      continue;
    }
    smooth.Remove(step > 0 ? tagRECT{run.left, run.top, rect.left, run.bottom}
                           : tagRECT{rect.left, rect.top, run.left, rect.bottom});
    run = {std::max(run.left, rect.left), run.top, std::max(run.right, rect.right), rect.bottom};
  }
  return smooth;
}

}  // namespace

void TidyFigureRecords(TagLayout& layout) {
  for_each_live(layout.figures, [&](FigureRecord& figure, std::size_t) {
    const std::vector<Vorn_Shape> stacks = stacks_of(without_narrow_rects(figure.shape).GetRectArray());
    for (const Vorn_Shape& further : stacks | std::views::drop(1))
      layout.figures.emplace_back(figure).set_shape(further);
    const Vorn_Shape left_done = with_smooth_left_edge(without_flat_ends(stacks.empty() ? Vorn_Shape() : stacks[0]));
    figure.set_shape(mirrored(with_smooth_left_edge(mirrored(left_done))));
  });
}

}  // namespace zelk::tagged
