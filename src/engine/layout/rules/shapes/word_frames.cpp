#include "engine/layout/rules/shapes/word_frames.h"

#include <algorithm>
#include <cstdlib>
#include <span>
#include <utility>
#include <vector>

#include "engine/layout/outlines/outline_nesting.h"
#include "host/base/band_index.h"

namespace zelk {
namespace {

constexpr int min_fill_percent = 85;  // of its box, by a frame with round corners; a circle fills 78
constexpr int max_frames_in_row = 16;

bool is_rectangle(const POLY_BASE& outline) {
  return 100 * std::abs(outline.area) >= min_fill_percent * outline.box.area();
}

// The hole in which the word stands; null unless the outline is a frame that fits closely round a line of text.
POLY_BASE* opening_round_word(POLY_BASE& outline, int dpi) {
  const int height = outline.box.height();
  if (outline.levels < 2 || height > dpi / 3 || height < dpi / 15 || !outline.is_step() || outline.area < 0)
    return nullptr;
  const auto opening =
      std::ranges::max_element(outline.children, {}, [](const POLY_BASE& hole) { return std::abs(hole.area); });
  const I2BOX& inner = opening->box;
  if (opening->children.empty() || !is_rectangle(outline) || !is_rectangle(*opening) ||
      !inner.contains(outline.box.grown(-height / 5, -height / 5))) {
    return nullptr;
  }
  I2BOX word = opening->children.front()->box;
  int tallest = 0;
  for (const POLY_BASE& letter : opening->children) {
    word |= letter.box;
    tallest = std::max<int>(tallest, letter.box.height());
  }
  const bool fits = tallest >= height / 3 && std::max(word.left - inner.left, inner.right - word.right) <= height;
  return fits ? opening.get() : nullptr;
}

class LineOfText {
 public:
  explicit LineOfText(POLY_BASE_LIST& outlines) : outlines_(outlines.pointers()) {
    for (const POLY_BASE* outline : outlines_) rows_.add(outline->box.top, outline->box.bottom);
  }

  // Something no taller than the frame stands right next to it.
  bool goes_on_beside(const I2BOX& frame) const {
    const int height = frame.height();
    return rows_.any_near(frame.top, frame.bottom, [&](int place) {
      const I2BOX& box = outlines_[place]->box;
      const int gap = std::max(box.left - frame.right, frame.left - box.right);
      return gap >= 0 && gap <= height * 3 / 4 && box.top > frame.top && box.bottom < frame.bottom &&
             box.height() >= height / 6;
    });
  }

 private:
  std::vector<POLY_BASE*> outlines_;
  BandIndex rows_;
};

}  // namespace

void free_framed_words(POLY_BASE_LIST& outlines, int dpi) {
  std::vector<std::pair<POLY_BASE*, POLY_BASE*>> frames;
  for (POLY_BASE& outline : outlines) {
    if (POLY_BASE* opening = opening_round_word(outline, dpi)) {
      frames.emplace_back(&outline, opening);
    } else if (outline.levels > 2 || !outline.is_step()) {
      free_framed_words(outline.children, dpi);
    }
  }
  // Of several frames in a row only the first and the last have other text beside them.
  for (int round = 0; round < max_frames_in_row / 2 && !frames.empty(); ++round) {
    const LineOfText text(outlines);
    const auto kept =
        std::ranges::partition(frames, [&](const auto& frame) { return text.goes_on_beside(frame.first->box); });
    if (kept.begin() == frames.begin()) return;
    for (const auto& [frame, opening] : std::span(frames.begin(), kept.begin())) {
      set_parents(opening->children, frame->parent);
      outlines.splice_back(opening->children);
      outlines.erase(frame);
    }
    frames.erase(frames.begin(), kept.begin());
  }
}

}  // namespace zelk
