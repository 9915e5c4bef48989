// A rule of a form ends before the edge of the sheet. Those of ruled paper and of a table that fills its picture are
// many, and a letter seldom stands astride them.
#include "host/page/preparation/rules/creases.h"

#include <algorithm>
#include <numeric>
#include <set>
#include <utility>
#include <vector>

#include "host/base/median.h"
#include "host/image/components.h"
#include "host/image/image_ops.h"
#include "host/image/morphology.h"
#include "host/image/text_measures.h"
#include "host/page/preparation/rules/thin_line_tracing.h"

namespace zelk {
namespace {

constexpr double edge_reach = 0.5;  // in heights of the body text's capitals
constexpr std::size_t min_letters_on_crease = 3;
constexpr double palest_crease = 0.88;  // of the page's white
constexpr std::size_t max_creases = 2;  // in one direction

bool reaches_both_edges(int first, int end, int size, int text_height) {
  const double margin = edge_reach * text_height;
  return first <= margin && end >= size - margin;
}

// Most pages are white there, and those with a dark border are dark.
bool is_entered_by_line(const CImage& page, const tagRECT& edge) {
  constexpr double max_ink = 0.25;
  const PixelCounts counts = ImageHistogram(page, &edge);
  const int palest = page.bits_per_pixel() == 1 ? 1 : static_cast<int>(palest_crease * level_fractile(counts, 0.5));
  std::int64_t ink = page.bits_per_pixel() == 1 ? counts[1] : 0;
  if (page.bits_per_pixel() == 8) ink = std::accumulate(counts.begin(), counts.begin() + palest, ink);
  return ink > 0 && static_cast<double>(ink) <= max_ink * static_cast<double>(edge.area());
}

bool crosses_letters(const ThinLine& line, const Components& rest, int text_height) {
  const int reach = text_height / 16 + 1;
  std::set<int> crossed;
  for (const Crossing& crossing : line.crossings()) {
    const int number = rest.at(crossing.x, (crossing.first_row + crossing.end_row) / 2);
    if (number < 0) continue;
    const tagRECT& box = rest[number].box;
    const int size = std::max(box.width(), box.height());
    if (2 * size >= text_height && size <= 3 * text_height && box.left < crossing.x - reach &&
        box.right > crossing.x + reach)
      crossed.insert(number);
  }
  return crossed.size() >= min_letters_on_crease;
}

// The ink of those that run from the top of the page to its foot.
CImage creases_down(const CImage& page, int text_height) {
  CImage creases(page.size(), {}, 1);
  if (!may_be_crossed(page, text_height, static_cast<int>(edge_reach * text_height))) return creases;
  const Ruling ruling(page, text_height);
  std::vector<const ThinLine*> lines;
  for (const ThinLine& line : ruling.lines) {
    const tagRECT box = line.box();
    if (reaches_both_edges(box.top, box.bottom, page.height(), text_height)) lines.push_back(&line);
  }
  if (lines.empty() || lines.size() > max_creases) return creases;
  const Components rest(without(page, ruling.ink));
  for (const ThinLine* line : lines) {
    if (crosses_letters(*line, rest, text_height)) line->paint(creases, text_height);
  }
  return creases;
}

int median_level(const CImage& grey, const CImage& mask) {
  std::vector<int> levels;
  const RunTable runs(mask);
  for (int y = runs.top(); y < runs.bottom(); ++y) {
    for (const PixelRun& run : runs.row(y)) levels.insert(levels.end(), grey.row(y) + run.start, grey.row(y) + run.end);
  }
  return median_of(std::move(levels));
}

// What is darker than a pale crease is the foot of a letter that stands on it.
CImage with_fringe(CImage creases, const CImage& grey, const CImage& visible) {
  constexpr double darkest = 0.8;  // to the usual level of the creases
  const CImage feet = ImageCutThreshold(grey, static_cast<int>(darkest * median_level(grey, creases)));
  const CImage letters = without(visible, creases);
  ImgDilatation8(creases);
  return without(without(std::move(creases), letters), feet);
}

}  // namespace

bool wipe_creases(EditedPage page, int text_height) {
  const auto [width, height] = page->size();
  const int margin = static_cast<int>(edge_reach * text_height);
  if (std::min(width, height) <= 2 * margin) return false;
  const bool may_run_down = is_entered_by_line(*page, {0, 0, width, margin}) &&
                            is_entered_by_line(*page, {0, height - margin, width, height});
  const bool may_run_across = is_entered_by_line(*page, {0, 0, margin, height}) &&
                              is_entered_by_line(*page, {width - margin, 0, width, height});
  if (!may_run_down && !may_run_across) return false;

  const bool is_grey = page->bits_per_pixel() == 8;
  const CImage visible =
      is_grey ? ImageCutThreshold(*page, static_cast<int>(palest_crease * page_white(*page))) : *page;
  CImage creases(page->size(), {}, 1);
  if (may_run_down) OrImgs(creases, creases_down(visible, text_height));
  if (may_run_across) OrImgs(creases, transposed(creases_down(transposed(visible), text_height)));
  if (ImageHistogram(creases)[1] == 0) return false;
  if (is_grey) creases = with_fringe(std::move(creases), *page, visible);
  const RunTable runs(creases);
  for (int y = runs.top(); y < runs.bottom(); ++y) {
    for (const PixelRun& run : runs.row(y)) page.wipe({run.start, y, run.end, y + 1});
  }
  return true;
}

}  // namespace zelk
