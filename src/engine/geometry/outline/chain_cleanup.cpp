// Smoothing a chain-code outline: one-pixel bumps, notches and loops go, and so do small holes.

#include <algorithm>
#include <cstdlib>
#include <vector>

#include "engine/geometry/outline/chain_outline.h"
#include "engine/geometry/outline/shares.h"

namespace zelk {
namespace {

// A smoother outline is kept if it is this much shorter.
DOUBLE_THRESHOLD polystep_cleanup_min_removal{"polystep_cleanup_min_removal", 0.0625};
// Holes up to this part of the height in area are closed.
INT_THRESHOLD polystep_cleanup_hole_divisor{"polystep_cleanup_hole_divisor", 6, {1, 1000}};

constexpr int min_steps_to_clean = 12;

// True when the four codes are all different, in whatever order: 0, 3, 2, 1 set the bits 1, 8, 4
// and 2, which make 0xF, while 0, 1, 2, 1 make only 7.
bool close_a_pixel(int a, int b, int c, int d) { return (1 << a | 1 << b | 1 << c | 1 << d) == 0xF; }

// Reads the codes once and uses `kept` as a stack, whose top codes and the incoming one decide
// what is dropped. Input from next_ up to end_ is still unread; end_ moves down when a loop across
// the start point uses up codes from the end of the ring.
class DetourRemover {
 public:
  explicit DetourRemover(const POLY_STEP& outline) : start(outline.start), input_(outline.count), end_(outline.count) {
    outline.copy_steps(0, outline.count, input_.data());
    while (next_ < end_) take(input_[next_++]);
  }

  I2COORD start;
  std::vector<std::uint8_t> kept;

 private:
  void take(std::uint8_t code) {
    // Loops are tested first, because the last three codes of a loop would also pass as a detour.
    // If the loop cannot be dropped, the code goes on to the other test.
    if (close_a_pixel(behind(2), behind(1), behind(0), code) && drop_loop()) return;
    if (kept.size() >= 2 && is_detour(behind(1), behind(0), code)) return drop_detour(code);
    kept.push_back(code);
  }

  // The codes before the first kept one are the last ones of the ring.
  int behind(int distance) const {
    const int size = static_cast<int>(kept.size());
    return distance < size ? kept[size - 1 - distance] : input_[std::max(0, end_ - 1 - (distance - size))];
  }

  bool is_detour(int a, int b, int c) const {
    // Here next_ is already past c. If the following code would complete a loop, the detour is
    // left alone so that all four steps can go together.
    return a != b && b != c && a != c && (next_ == end_ || !close_a_pixel(a, b, c, input_[next_]));
  }

  bool drop_loop() {
    // The number of loop codes that must come from the end of the ring: with one code kept, two
    // are needed besides the incoming one.
    const int wrapped = 3 - static_cast<int>(kept.size());
    if (wrapped <= 0) {
      kept.resize(kept.size() - 3);
      keep_next_unchecked();
      return true;
    }
    // Codes already read cannot be taken from the end again.
    if (end_ - wrapped < next_) return false;
    // The start moves back over the codes taken from the end. As the four steps close on
    // themselves, that is also the point where the walk goes on, so the kept codes can go.
    for (int i = 0; i < wrapped; ++i) start -= POLY_STEP::step_from_chain(input_[--end_]);
    kept.clear();
    return true;
  }

  // Of three different codes two cancel; the third stays.
  void drop_detour(std::uint8_t code) {
    const std::uint8_t middle = kept.back();
    kept.pop_back();
    // The codes 1, 0, 3 leave 0, since 1 and 3 cancel; 0, 2, 1 leave 1; and 1, 0, 2 leave 1, the
    // code already on top of the stack.
    if (code == reversed(kept.back())) {
      kept.back() = middle;
    } else if (code != reversed(middle)) {
      kept.back() = code;
    }
    keep_next_unchecked();
  }

  // The code after a drop is kept without a test, so it cannot at once form another detour with
  // the shortened run.
  void keep_next_unchecked() {
    if (next_ < end_) kept.push_back(input_[next_++]);
  }

  std::vector<std::uint8_t> input_;
  int next_ = 0;
  int end_;
};

bool is_worth_rebuilding(int steps_before, int steps_after) {
  // A result of half the steps or fewer is refused: 100 steps cut to 50 fail, as 2 * 50 is not
  // above 100.
  return 2 * steps_after > steps_before &&
         exceeds_share(steps_before - steps_after, steps_before, polystep_cleanup_min_removal);
}

}  // namespace

void POLY_STEP::cleanup() {
  if (count < min_steps_to_clean || box.width() == 1 || box.height() == 1) return;
  // Rounded up, so that low outlines still get a limit of at least 1: a height of 13 with divisor
  // 6 gives 3.
  const int speck_area = (box.height() + polystep_cleanup_hole_divisor - 1) / polystep_cleanup_hole_divisor;
  // The holes are moved out first because setup clears the children.
  POLY_BASE_LIST holes = std::move(children);

  DetourRemover smoothed(*this);
  if (is_worth_rebuilding(count, static_cast<int>(smoothed.kept.size()))) {
    // setup also resets flags, levels and parent, so they are saved here and put back after it.
    const OutlineFlags old_flags = get_flag();
    const std::uint8_t old_levels = levels;
    POLY_BASE* const old_parent = parent;
    setup(smoothed.start, smoothed.kept);
    set_flags(old_flags);
    levels = old_levels;
    parent = old_parent;
  }

  // This runs whether or not the steps were rebuilt, as the children were moved out in both cases.
  // Rule pieces stay however small they are.
  children = holes.extract_if([&](const POLY_BASE& hole) {
    return std::abs(hole.two_level_area()) > speck_area || hole.flag(POLY_FLAGS::rule_piece);
  });
  // Smoothing may have shrunk the box, so it is widened to cover the holes that stay.
  for (const POLY_BASE& hole : children) box |= hole.box;
}

}  // namespace zelk
