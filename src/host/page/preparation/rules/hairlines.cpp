// The engine gives a loose piece to the nearest tall letter, which for the loop of a "g" is often an ascender of the
// next line.
#include "host/page/preparation/rules/hairlines.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <set>
#include <utility>
#include <vector>

#include "host/image/text_measures.h"

namespace zelk {
namespace {

// In heights of the body text's capitals.
constexpr double widest_break = 0.1;
constexpr double narrowest_half = 0.35;  // wider than dots and accents
constexpr double tallest_letter = 1.35;
constexpr double max_interlock = 0.2;  // of the rows of two halves

constexpr int bridge_width = 2;

std::vector<bool> which_stand_in_words(const Components& ink) {
  std::vector<tagRECT> boxes;
  for (const Component& shape : ink) boxes.push_back(shape.box);
  return stand_in_words(boxes);
}

class Bridging {
 public:
  Bridging(EditedPage page, const Components& ink, double text_height)
      : page_(page), ink_(ink), text_height_(text_height) {}

  void run() {
    ink_.for_each_run([&](int upper, int y, const PixelRun& run) {
      if (may_be_half(ink_[upper].box) && y >= ink_[upper].box.bottom - interlock_) bridge_from(upper, y, run);
    });
  }

 private:
  int pixels(double heights) const { return static_cast<int>(std::lround(heights * text_height_)); }

  bool may_be_half(const tagRECT& box) const { return box.width() >= min_width_ && box.height() < max_height_; }

  bool are_halves(const tagRECT& upper, const tagRECT& lower) const {
    const int shared_columns = std::min(upper.right, lower.right) - std::max(upper.left, lower.left);
    return may_be_half(lower) && lower.bottom - upper.top <= max_height_ && lower.top >= upper.bottom - interlock_ &&
           2 * shared_columns >= std::min(upper.width(), lower.width());
  }

  // Those of "=", which would be read as "-".
  static bool are_equal_bars(const tagRECT& upper, const tagRECT& lower) {
    constexpr int min_aspect = 3;
    constexpr int slack = 2;  // in pixels
    return upper.width() >= min_aspect * upper.height() && lower.width() >= min_aspect * lower.height() &&
           std::abs(upper.left - lower.left) <= slack && std::abs(upper.right - lower.right) <= slack;
  }

  // A pair gets one bridge, so that no counter is closed that was open in the type.
  void bridge_from(int upper, int y, const PixelRun& run) {
    for (int row = y + 2; row <= y + 1 + longest_bridge_; ++row) {
      for (int x = run.start - 1; x <= run.end; ++x) {
        const int lower = page_->GetPixel(x, row) == 1 ? ink_.at(x, row) : -1;
        if (lower < 0 || lower == upper || !are_halves(ink_[upper].box, ink_[lower].box)) continue;
        if (are_equal_bars(ink_[upper].box, ink_[lower].box)) continue;
        if (in_word_[upper] && in_word_[lower]) continue;  // whole letters of small print, in two close lines
        const tagRECT bridge{x, y + 1, x + bridge_width, row};
        if (bridged_.emplace(upper, lower).second) page_.change().FillRect(&bridge, 1);
      }
    }
  }

  EditedPage page_;
  const Components& ink_;  // as it was before any repair
  const std::vector<bool> in_word_ = which_stand_in_words(ink_);
  const double text_height_;
  const int longest_bridge_ = pixels(widest_break);
  const int min_width_ = pixels(narrowest_half);
  const int max_height_ = pixels(tallest_letter);
  const int interlock_ = pixels(max_interlock);
  std::set<std::pair<int, int>> bridged_;
};

}  // namespace

void bridge_broken_hairlines(EditedPage page, const Components& ink, double text_height) {
  Bridging(page, ink, text_height).run();
}

}  // namespace zelk
