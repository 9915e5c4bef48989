// The threshold is chosen for the letters. In print of ten pixels the tail of a comma covers a part of one pixel only,
// and fades where a stem stays whole. So each mark is looked at again at lighter thresholds, at which letters would run
// together.
#include "host/page/preparation/small_marks.h"

#include <algorithm>

#include "host/image/components.h"
#include "host/image/image_ops.h"
#include "host/page/preparation/page_scale.h"

namespace zelk {
namespace {

// The dots of a colon or the ticks of a quotation mark are larger together, and so are a mark and a letter.
bool is_small(const tagRECT& box) {
  constexpr int widest = 8;  // the status dots of tables are wider, and would turn into bullets: "• Paid"
  constexpr int highest = 15;
  return box.width() <= widest && box.height() <= highest;
}

bool touches_edge(const tagRECT& box, const CImage& image) {
  return box.left == 0 || box.top == 0 || box.right == image.width() || box.bottom == image.height();
}

constexpr int lightest = 182;
// At which other marks take in the haze round them, too, and the tail of a comma is all that may be gained.
constexpr int lightest_for_tails = 208;

bool gains_a_tail(const tagRECT& mark, const tagRECT& whole) {
  constexpr int shortest_tail = 3;
  constexpr int haze = 1;
  return whole.bottom >= mark.bottom + shortest_tail && whole.top >= mark.top - haze;
}

int first_ink(const std::uint8_t* row, int x) {
  while (!bit_at(row, x)) ++x;
  return x;
}

// Adds what is joined to the mark at `level`, but nothing on its right: tails point to the left, and "May 15, 2015"
// would lose a space. False if that is more than a mark.
bool complete_at(int level, const tagRECT& mark, CImage& ink, const CImage& surroundings, const tagRECT& window) {
  const Components wholes(ImageCutThreshold(surroundings, level));
  const int whole = wholes.at(first_ink(ink.row(mark.top), mark.left) - window.left, mark.top - window.top);
  if (whole < 0 || !is_small(wholes[whole].box) || touches_edge(wholes[whole].box, surroundings)) return false;
  if (level > lightest && !gains_a_tail(mark, wholes[whole].box.moved(window.left, window.top))) return false;
  wholes.for_each_run([&](int number, int y, const PixelRun& run) {
    const int start = run.start + window.left;
    const int end = std::min(run.end + window.left, mark.right);
    if (number == whole && start < end) fill_bits(ink.row(y + window.top), start, end, true);
  });
  return true;
}

}  // namespace

void complete_small_marks(CImage& ink, const CImage& flattened, int threshold) {
  constexpr int step = 13;
  constexpr int reach = usual_text_height / 3;
  constexpr int min_area = 12;  // the scraps of a wiped rule are smaller, and beside an "s" would make it an "r"
  if (threshold >= lightest) return;
  for (const Component& mark : Components(ink)) {
    if (!is_small(mark.box) || mark.area < min_area) continue;
    const tagRECT window = mark.box.grown(reach, reach) & ink.bounds();
    CImage surroundings;
    surroundings.GetImageArea(flattened, &window);
    int level = lightest_for_tails;
    while (level > threshold && !complete_at(level, mark.box, ink, surroundings, window)) level -= step;
  }
}

}  // namespace zelk
