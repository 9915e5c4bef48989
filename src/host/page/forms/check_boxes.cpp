// A square is found by its upper side, the only one that lies in rows from end to end, and then followed round. Sides
// may be a pixel out of line, since a page is hardly ever quite straight, and a tick may pass through them.
#include "host/page/forms/check_boxes.h"

#include <algorithm>
#include <cstring>
#include <optional>

#include "host/image/line_ink.h"
#include "host/image/runs.h"

namespace zelk {
namespace {

constexpr double min_side_ink = 0.9;   // share of a side's length
constexpr double min_mark_ink = 0.04;  // share of the inside; less is dirt

class SquareFinder {
 public:
  explicit SquareFinder(const CImage& ink) : ink_(ink) {}

  std::optional<CheckBox> square_under(const PixelRun& upper_side, int top) const {
    std::optional<tagRECT> frame = frame_under(upper_side, top);
    if (!frame || !reach_outer_edge(*frame) || runs_on(*frame) || !has_straight_sides(*frame)) return std::nullopt;
    const int thickness = upper_side_thickness(*frame);
    if (thickness > frame->width() / 5) return std::nullopt;  // a blot
    // The stems of a П whose serifs touch. A pen or a coarse scan makes less of a difference, and a shadow thickens
    // only one side.
    if (upright_thickness(*frame) > std::max(2 * thickness, thickness + 2)) return std::nullopt;
    const int margin = thickness + 1 + frame->width() / 12;
    const tagRECT inside = frame->grown(-margin, -margin);
    if (has_bar_across(inside)) return std::nullopt;
    const CheckBox::State state = state_of(inside);
    if (state == CheckBox::State::crossed && !meets_in_middle(inside)) return std::nullopt;
    return CheckBox{*frame, state};
  }

 private:
  bool is_ink(int x, int y) const { return ink_.GetPixel(x, y) == 1; }

  // A tick that passes through a corner makes the upper side longer than it is, so the other sides are looked for from
  // the ends of the run inwards.
  std::optional<tagRECT> frame_under(const PixelRun& upper_side, int top) const {
    const int length = upper_side.length();
    const int depth = top + length * 3 / 4;
    const auto is_side = [&](int x) { return upright_ink(ink_, x, top, depth) >= min_side_ink; };
    int left = upper_side.start;
    int right = upper_side.end - 1;
    while (left < upper_side.start + length / 5 && !is_side(left)) ++left;
    while (right > upper_side.end - length / 5 && !is_side(right)) --right;
    if (!is_side(left) || !is_side(right)) return std::nullopt;

    const int width = right + 1 - left;
    for (int bottom = top + width * 5 / 4; bottom >= top + width * 4 / 5; --bottom) {
      if (level_ink(ink_, bottom, left, right + 1) >= min_side_ink &&
          std::min(upright_ink(ink_, left, top, bottom), upright_ink(ink_, right, top, bottom)) >= min_side_ink) {
        return tagRECT{left, top, right + 1, bottom + 1};
      }
    }
    return std::nullopt;
  }

  // Whether a side goes on beyond a corner.
  bool runs_on(const tagRECT& frame) const {
    constexpr double min_ink = 0.8;
    constexpr int gap = 2;
    const int reach = gap + frame.width() / 4;
    const auto beyond = [&](int x, int y) {
      return std::max({level_ink(ink_, y, frame.left - reach, frame.left - gap),
                       level_ink(ink_, y, frame.right + gap, frame.right + reach),
                       upright_ink(ink_, x, frame.top - reach, frame.top - gap),
                       upright_ink(ink_, x, frame.bottom + gap, frame.bottom + reach)});
    };
    return std::max(beyond(frame.left, frame.top), beyond(frame.right - 1, frame.bottom - 1)) >= min_ink;
  }

  // A thick or slightly tilted side reaches further out than the line that was found. False when there is no end to it
  // nearby, as with the right side of a D.
  bool reach_outer_edge(tagRECT& frame) const {
    constexpr double max_ink = 0.25;  // a tick may pass through the side
    const int farthest = 1 + frame.width() / 8;
    const auto move_out = [&](std::int32_t& side, int step, auto ink_outside) {
      for (int moved = 0; ink_outside() > max_ink; side += step) {
        if (++moved > farthest) return false;
      }
      return true;
    };
    const auto left = [&] { return ink_share({frame.left - 1, frame.top, frame.left, frame.bottom}); };
    const auto top = [&] { return ink_share({frame.left, frame.top - 1, frame.right, frame.top}); };
    const auto right = [&] { return ink_share({frame.right, frame.top, frame.right + 1, frame.bottom}); };
    const auto bottom = [&] { return ink_share({frame.left, frame.bottom, frame.right, frame.bottom + 1}); };
    return move_out(frame.left, -1, left) && move_out(frame.top, -1, top) && move_out(frame.right, 1, right) &&
           move_out(frame.bottom, 1, bottom);
  }

  // Letters such as B, D and O have rounded corners or a notch in one of their sides.
  bool has_straight_sides(const tagRECT& frame) const {
    constexpr double max_dented_share = 0.15;
    const int depth = 3 + frame.width() / 40;
    // Whether the line from an edge pixel inwards meets ink late.
    const auto is_dent = [&](int x, int y, int dx, int dy) {
      int step = 0;
      while (step < depth && !is_ink(x + step * dx, y + step * dy)) ++step;
      return step == depth;
    };
    int left = 0;
    int right = 0;
    for (int y = frame.top; y < frame.bottom; ++y) {
      left += is_dent(frame.left, y, 1, 0);
      right += is_dent(frame.right - 1, y, -1, 0);
    }
    int top = 0;
    int bottom = 0;
    for (int x = frame.left; x < frame.right; ++x) {
      top += is_dent(x, frame.top, 0, 1);
      bottom += is_dent(x, frame.bottom - 1, 0, -1);
    }
    return std::max({left, right, top, bottom}) <= max_dented_share * frame.width();
  }

  int upper_side_thickness(const tagRECT& frame) const {
    return side_thickness(frame.left, frame.width(), frame.height(),
                          [&](int along, int inwards) { return is_ink(along, frame.top + inwards); });
  }
  // Of the thinner upright side.
  int upright_thickness(const tagRECT& frame) const {
    const auto thickness = [&](int edge, int step) {
      return side_thickness(frame.top, frame.height(), frame.width(),
                            [&](int along, int inwards) { return is_ink(edge + step * inwards, along); });
    };
    return std::min(thickness(frame.left, 1), thickness(frame.right - 1, -1));
  }

  // Where no mark touches it.
  template <typename IsInk>
  static int side_thickness(int start, int length, int depth, IsInk is_ink) {
    int thickness = depth;
    for (const int tenths : {3, 5, 7}) {
      const int along = start + length * tenths / 10;
      const int outer = !is_ink(along, 0);
      int inner = outer;
      while (inner < depth && is_ink(along, inner)) ++inner;
      thickness = std::min(thickness, inner);
    }
    return thickness;
  }

  double ink_share(const tagRECT& area) const {
    int count = 0;
    for (int y = area.top; y < area.bottom; ++y) {
      for (int x = area.left; x < area.right; ++x) count += is_ink(x, y);
    }
    return double(count) / double(std::max<std::int64_t>(area.area(), 1));
  }

  // As in an H or m whose serifs touch.
  bool has_bar_across(const tagRECT& inside) const {
    const tagRECT middle = inside.grown(-inside.width() / 4, -inside.height() / 4);
    for (int y = middle.top; y < middle.bottom; ++y) {
      if (ink_share({inside.left, y, inside.right, y + 1}) >= min_side_ink) return true;
    }
    for (int x = middle.left; x < middle.right; ++x) {
      if (ink_share({x, inside.top, x + 1, inside.bottom}) >= min_side_ink) return true;
    }
    return false;
  }

  // A cross does. In a bold П whose serifs touch, only their brackets reach into the corners.
  bool meets_in_middle(const tagRECT& inside) const {
    return ink_share(inside.grown(-inside.width() / 3, -inside.height() / 3)) >= min_mark_ink;
  }

  // A cross reaches into all four corners, a tick or a stroke does not.
  CheckBox::State state_of(const tagRECT& inside) const {
    if (ink_share(inside) < min_mark_ink) return CheckBox::State::empty;
    const int width = inside.width() / 3;
    const int height = inside.height() / 3;
    for (const int left : {inside.left, inside.right - width}) {
      for (const int top : {inside.top, inside.bottom - height}) {
        if (ink_share({left, top, left + width, top + height}) < min_mark_ink) return CheckBox::State::ticked;
      }
    }
    return CheckBox::State::crossed;
  }

  const CImage& ink_;
};

// `boxes` are in the order of their tops, and hardly higher than wide.
bool is_in_last_boxes(int x, int y, const std::vector<CheckBox>& boxes, int max_side) {
  for (auto box = boxes.rbegin(); box != boxes.rend() && box->frame.top + 2 * max_side >= y; ++box) {
    if (box->frame.contains_pixel(x, y)) return true;
  }
  return false;
}

}  // namespace

std::vector<CheckBox> find_check_boxes(const CImage& ink, int min_side, int max_side) {
  // So long a run of ink fills a whole byte, which few rows have.
  constexpr int min_findable_side = 15;
  min_side = std::max(min_side, min_findable_side);

  std::vector<CheckBox> boxes;
  std::vector<PixelRun> runs;
  const SquareFinder finder(ink);
  for (int y = 0; y < ink.height(); ++y) {
    if (!std::memchr(ink.row(y), 0xFF, static_cast<std::size_t>(ink.width() / 8))) continue;
    runs.clear();
    append_runs(ink.row(y), 0, ink.width(), true, runs);
    for (const PixelRun& run : runs) {
      if (run.length() < min_side || run.length() > max_side) continue;
      if (is_in_last_boxes((run.start + run.end) / 2, y, boxes, max_side)) continue;
      if (const std::optional<CheckBox> box = finder.square_under(run, y)) boxes.push_back(*box);
    }
  }
  return boxes;
}

}  // namespace zelk
