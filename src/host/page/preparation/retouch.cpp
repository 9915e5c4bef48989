// The engine gives every small piece to the nearest tall letter. A grain of dust then spoils that letter's height, and
// a loose loop goes to an ascender of the next line.
#include "host/page/preparation/retouch.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <set>
#include <utility>
#include <vector>

#include "host/image/components.h"

namespace zelk {
namespace {

// In heights of the body text's capitals.
constexpr double dust_side = 0.07;
constexpr double dust_clearance = 0.07;  // nearer ink makes it a crumb of a broken letter
constexpr double widest_break = 0.1;
constexpr double narrowest_half = 0.35;  // wider than dots and accents
constexpr double tallest_letter = 1.35;
constexpr double most_interlock = 0.2;  // of the rows of two halves
constexpr double patch_side = 4;

// More are a dotted rule or the screen of a picture, by which the layout knows it.
constexpr int most_dust_in_patch = 6;
constexpr int bridge_width = 2;

class Retouch {
 public:
  Retouch(CImage& page, double text_height) : page_(page), ink_(page), text_height_(text_height) {}

  void wipe_dust() {
    const double largest = std::pow(dust_side * text_height_, 2);
    const int side = std::max(1, pixels(patch_side));
    std::map<std::pair<int, int>, std::vector<int>> grains_by_patch;
    for (int number = 0; number < ink_.size(); ++number) {
      const Component& shape = ink_[number];
      if (static_cast<double>(shape.area) > largest || !stands_alone(number)) continue;
      grains_by_patch[{shape.box.left / side, shape.box.top / side}].push_back(number);
    }

    std::vector<bool> is_dust(ink_.size());
    for (const auto& [patch, grains] : grains_by_patch) {
      for (const int number : grains) is_dust[number] = std::ssize(grains) <= most_dust_in_patch;
    }
    ink_.for_each_run([&](int number, int y, const PixelRun& run) {
      if (is_dust[number]) fill_bits(page_.row(y), run.start, run.end, false);
    });
  }

  void bridge_breaks() {
    ink_.for_each_run([&](int upper, int y, const PixelRun& run) {
      if (may_be_half(ink_[upper].box) && y >= ink_[upper].box.bottom - interlock_) bridge_from(upper, y, run);
    });
  }

 private:
  int pixels(double heights) const { return static_cast<int>(std::lround(heights * text_height_)); }

  bool stands_alone(int number) const {
    const tagRECT around = ink_[number].box.grown(pixels(dust_clearance), pixels(dust_clearance));
    for (int y = around.top; y < around.bottom; ++y) {
      for (int x = around.left; x < around.right; ++x) {
        if (page_.GetPixel(x, y) == 1 && ink_.at(x, y) != number) return false;
      }
    }
    return true;
  }

  bool may_be_half(const tagRECT& box) const { return box.width() >= least_width_ && box.height() < most_height_; }

  bool are_halves(const tagRECT& upper, const tagRECT& lower) const {
    const int shared_columns = std::min(upper.right, lower.right) - std::max(upper.left, lower.left);
    return may_be_half(lower) && lower.bottom - upper.top <= most_height_ && lower.top >= upper.bottom - interlock_ &&
           2 * shared_columns >= std::min(upper.width(), lower.width());
  }

  // A pair gets one bridge, so that no counter is closed that was open in the type.
  void bridge_from(int upper, int y, const PixelRun& run) {
    for (int row = y + 2; row <= y + 1 + longest_bridge_; ++row) {
      for (int x = run.start - 1; x <= run.end; ++x) {
        const int lower = page_.GetPixel(x, row) == 1 ? ink_.at(x, row) : -1;
        if (lower < 0 || lower == upper || !are_halves(ink_[upper].box, ink_[lower].box)) continue;
        const tagRECT bridge{x, y + 1, x + bridge_width, row};
        if (bridged_.emplace(upper, lower).second) page_.FillRect(&bridge, 1);
      }
    }
  }

  CImage& page_;
  const Components ink_;  // as it was before any repair
  const double text_height_;
  const int longest_bridge_ = pixels(widest_break);
  const int least_width_ = pixels(narrowest_half);
  const int most_height_ = pixels(tallest_letter);
  const int interlock_ = pixels(most_interlock);
  std::set<std::pair<int, int>> bridged_;
};

}  // namespace

void retouch(CImage& page, double text_height) {
  Retouch repairs(page, text_height);
  repairs.wipe_dust();
  repairs.bridge_breaks();
}

}  // namespace zelk
