#include "host/page/preparation/underlined_marks.h"

#include <algorithm>
#include <cstdint>
#include <utility>
#include <vector>

#include "host/base/median.h"
#include "host/image/image_ops.h"
#include "host/image/morphology.h"

namespace zelk {
namespace {

constexpr int lowest_letter = 4;
constexpr int lowest_word = 6;

bool may_be_word(const tagRECT& box) { return box.height() >= lowest_word && box.width() > 4 * box.height(); }

// By its room and its outline, of which a bare rule or frame has too little.
double letters_held(const Component& word) {
  const tagRECT& box = word.box;
  const double outline_of_letters = static_cast<double>(word.perimeter) - 2.0 * (box.width() + box.height());
  return std::min(outline_of_letters / 3, 1.5 * box.width()) / box.height();
}

}  // namespace

std::optional<Components> without_underlines(const CImage& draft, const Components& ink) {
  constexpr double least_held = 3;  // for each free letter; other pages have up to 1.6
  constexpr double fewest_held = 20;
  double held = 0;
  double free = 0;
  std::vector<int> heights;
  for (const Component& shape : ink) {
    if (may_be_word(shape.box)) {
      held += letters_held(shape);
      heights.push_back(shape.box.height());
    } else if (shape.box.height() >= lowest_letter) {
      ++free;
    }
  }
  if (held < std::max(fewest_held, least_held * free)) return std::nullopt;
  CImage letters = draft;
  XorImgs(letters, long_runs(draft, 2 * median_of(std::move(heights))));
  return Components(letters);
}

}  // namespace zelk
