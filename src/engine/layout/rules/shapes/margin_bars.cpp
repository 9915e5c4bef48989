/*
 * Deletes solid upright bars that have a run of smaller letters close on one side and more room on
 * the other. Candidates are gathered from one list, then judged against an index of all the boxes
 * in that list, so a bar is compared only with its siblings. Lists further down are handled by
 * recursion, each with its own index.
 */
#include "engine/layout/rules/shapes/margin_bars.h"

#include <algorithm>
#include <vector>

#include "host/base/band_index.h"

namespace zelk {
namespace {

constexpr int min_letters_beside = 3;
constexpr int reach_in_heights = 8;

bool is_upright_bar(const POLY_BASE& outline, int dpi) {
  const I2BOX& box = outline.box;
  // A bar of 10 by 60 must have at least 540 pixels of ink.
  return outline.is_step() && outline.levels == 0 && box.height() >= dpi / 8 && box.height() >= 3 * box.width() &&
         10 * outline.area >= 9 * box.area();
}

class MarginBars {
 public:
  MarginBars(const POLY_BASE_LIST& outlines, int dpi) : dpi_(dpi) {
    for (const POLY_BASE& outline : outlines) {
      boxes_.push_back(outline.box);
      rows_.add(outline.box.top, outline.box.bottom);
    }
  }

  bool has(const I2BOX& bar) const {
    Side left{.nearest = dpi_};
    Side right{.nearest = dpi_};
    for (const int place : rows_.near(bar.top, bar.bottom)) {
      const I2BOX& box = boxes_[place];
      if (box.bottom <= bar.top || box.top >= bar.bottom) continue;
      // The bar's own box is in the index too, but lies on neither side of itself.
      if (box.left >= bar.right) right.add(box, box.left - bar.right, bar);
      if (box.right <= bar.left) left.add(box, bar.left - box.right, bar);
    }
    return marks_text(right, left) || marks_text(left, right);
  }

 private:
  // What stands at one side of a bar.
  struct Side {
    void add(const I2BOX& box, int gap, const I2BOX& bar) {
      nearest = std::min(nearest, gap);
      if (gap > reach_in_heights * bar.height()) return;
      ++letters;
      all_lower &= box.top >= bar.top + 2 && box.bottom <= bar.bottom + 1 && 3 * box.height() <= 2 * bar.height();
      // Beside a bar 60 high, a letter must end at least 5 pixels above its foot to count.
      above_foot += box.bottom <= bar.bottom - std::clamp(bar.height() / 12, 2, 5);
    }

    int nearest;
    int letters = 0;
    int above_foot = 0;  // as letters without descenders are beside a bar, but not beside another letter
    bool all_lower = true;
  };

  bool marks_text(const Side& text, const Side& margin) const {
    // A side with nothing on it keeps a distance of dpi_, and so passes as an empty margin. At 300
    // dpi the text must be within 75 pixels, and the margin wider than 50 and than the gap to the
    // text.
    return text.letters >= min_letters_beside && text.all_lower && 2 * text.above_foot > text.letters &&
           text.nearest <= dpi_ / 4 && margin.nearest > std::max(dpi_ / 6, text.nearest);
  }

  std::vector<I2BOX> boxes_;
  BandIndex rows_;
  int dpi_;
};

}  // namespace

void drop_margin_bars(POLY_BASE_LIST& outlines, int dpi) {
  std::vector<POLY_BASE*> bars;
  for (POLY_BASE& outline : outlines) {
    if (is_upright_bar(outline, dpi)) bars.push_back(&outline);
    if (outline.levels > 1 || !outline.is_step()) drop_margin_bars(outline.children, dpi);
  }
  if (bars.empty()) return;
  // Holds copies of the boxes, so erasing one bar does not change the verdict on the next.
  const MarginBars margin_bars(outlines, dpi);
  for (const POLY_BASE* bar : bars) {
    if (margin_bars.has(bar->box)) outlines.erase(bar);
  }
}

}  // namespace zelk
