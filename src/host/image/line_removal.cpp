// Takes a rule out of the letters that it runs through, or finds the letter that a false rule came from.
#include <algorithm>
#include <cstdlib>
#include <utility>

#include "host/image/components.h"
#include "host/image/line_search.h"

namespace zelk {
namespace {

// How far the stroke may stray from the segment, in pixels.
constexpr int search_reach = 3;

struct Crossing {
  int x;
  PixelRun run;
};

// In each column, the run of ink nearest to the segment.
std::vector<Crossing> crossings(const CImage& image, tagPOINT from, tagPOINT to) {
  std::vector<Crossing> found;
  for (int x = std::max(from.x, 0); x <= std::min(to.x, image.width() - 1); ++x) {
    const int y = from.y + (to.y - from.y) * (x - from.x) / std::max(to.x - from.x, 1);
    const auto distance = [y](const PixelRun& run) { return std::max({run.start - y, y - run.end + 1, 0}); };
    const std::vector<PixelRun> runs = GetVertRuns(image, x, 0, image.height());
    const auto nearest = std::ranges::min_element(runs, {}, distance);
    if (nearest != runs.end() && distance(*nearest) <= search_reach) found.push_back({x, *nearest});
  }
  return found;
}

}  // namespace

void ImgRemoveLine(CImage& image, tagPOINT from, tagPOINT to) {
  if (to.x < from.x) std::swap(from, to);
  std::vector<Crossing> columns = crossings(image, from, to);
  if (columns.empty()) return;
  // Letters may thicken most of the columns, so the stroke's own thickness is sought among the thinner ones.
  std::ranges::sort(columns, {}, [](const Crossing& column) { return column.run.length(); });
  const int thickness = columns[columns.size() / 4].run.length();
  for (const Crossing& column : columns) {
    const tagRECT ink{column.x, column.run.start, column.x + 1, column.run.end};
    if (column.run.length() <= thickness + 1) image.ClearRect(&ink);
  }
}

std::optional<tagRECT> FindOriginalRect(const CImage& image, const tagRECT& rule, const tagRECT& limit) {
  const tagRECT allowed = limit | rule;
  const tagRECT searched = allowed.grown(1, 1);
  const Components shapes(image, true, &searched);
  tagRECT extent;
  shapes.for_each_run([&](int number, int y, const PixelRun& run) {
    if (rule.overlaps({run.start, y, run.end, y + 1})) extent |= shapes[number].box;
  });
  if (extent.is_empty() || !allowed.contains(extent)) return std::nullopt;
  return extent;
}

}  // namespace zelk
