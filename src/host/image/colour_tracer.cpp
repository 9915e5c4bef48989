// Borders of the patches of an 8-bit image. Patches are 4-connected: otherwise two colours could cross at a corner,
// and neither would lie inside or outside the other.
#include <algorithm>
#include <array>

#include "host/image/contour_tracer.h"

namespace zelk {
namespace {

struct Offset {
  int x;
  int y;
};

// Both by ContourStep. The pixel ahead on the left hand is the one ahead on the right after a left turn.
constexpr std::array<Offset, 4> step_offsets{{{0, -1}, {1, 0}, {0, 1}, {-1, 0}}};
constexpr std::array<Offset, 4> pixel_ahead_right{{{0, -1}, {0, 0}, {-1, 0}, {-1, -1}}};

int turned_left(int heading) { return (heading + 3) % 4; }
int turned_right(int heading) { return (heading + 1) % 4; }

struct Patch {
  const CImage& image;
  tagRECT area;
  int colour;

  bool is_ahead_right(int x, int y, int heading) const {
    x += pixel_ahead_right[heading].x;
    y += pixel_ahead_right[heading].y;
    return area.contains_pixel(x, y) && image.row(y)[x] == colour;
  }

  bool border_leaves(int x, int y, int heading) const {
    return is_ahead_right(x, y, heading) && !is_ahead_right(x, y, turned_left(heading));
  }

  // Calls `visit(x, y, heading)` before each step of the border that leaves (x, y) in `first_heading`.
  template <typename Visit>
  void walk(int start_x, int start_y, int first_heading, Visit visit) const {
    int x = start_x;
    int y = start_y;
    int heading = first_heading;
    do {
      visit(x, y, heading);
      x += step_offsets[heading].x;
      y += step_offsets[heading].y;
      if (!is_ahead_right(x, y, heading)) {
        heading = turned_right(heading);
      } else if (is_ahead_right(x, y, turned_left(heading))) {
        heading = turned_left(heading);
      }
    } while (x != start_x || y != start_y || heading != first_heading);
  }
};

class ColourTracer {
 public:
  ColourTracer(const CImage& image, const tagRECT& area, const std::function<bool(ColourSegment&)>& report)
      : image_(image), area_(area), report_(report), rows_(area.bottom - area.top) {
    for (int y = area.top; y < area.bottom; ++y) find_changes(y);
  }

  void trace_all() {
    for (int y = area_.bottom - 1; y >= area_.top && !stopped_; --y) {
      std::vector<Change>& changes = rows_[y - area_.top];
      for (std::size_t i = 0; i + 1 < changes.size() && !stopped_; ++i) {
        Change& start = changes[i];
        Change& end = changes[i + 1];
        if (start.right_border == none) trace(start.x, y, Side::outside, start.left_border);
        if (end.left_border == none && !stopped_) trace(end.x, y, Side::hole, start.right_border);
      }
    }
  }

 private:
  static constexpr int none = -1;
  enum class Side { outside, hole };

  // A place in a row where the colour changes, with the borders of the patches on its two sides.
  struct Change {
    int x;
    int left_border = none;
    int right_border = none;
  };

  struct Border {
    bool is_hole;
    int parent;
  };

  void find_changes(int y) {
    const std::uint8_t* row = image_.row(y);
    for (int x = area_.left; x <= area_.right; ++x) {
      if (x == area_.left || x == area_.right || row[x] != row[x - 1]) rows_[y - area_.top].push_back({x});
    }
  }

  Change& change_at(int x, int y) { return *std::ranges::lower_bound(rows_[y - area_.top], x, {}, &Change::x); }

  // A new border lies either inside `neighbour`, the last one met in the row, or beside it.
  void trace(int start_x, int row, Side side, int neighbour) {
    const bool is_hole = side == Side::hole;
    const bool is_beside = neighbour != none && borders_[neighbour].is_hole == is_hole;
    ColourSegment segment;
    segment.start_x = start_x;
    segment.start_y = row + 1;
    segment.colour = image_.row(row)[is_hole ? start_x - 1 : start_x];
    segment.is_hole = is_hole;
    segment.number = static_cast<int>(borders_.size());
    segment.parent = is_beside ? borders_[neighbour].parent : neighbour;
    borders_.push_back({is_hole, segment.parent});

    tagRECT box{start_x, row, start_x, row + 1};
    steps_.clear();
    const Patch patch{image_, area_, segment.colour};
    patch.walk(start_x, row + 1, is_hole ? contour_right : contour_up, [&](int x, int y, int heading) {
      steps_.push_back(static_cast<std::uint8_t>(heading));
      box = {std::min(box.left, x), std::min(box.top, y), std::max(box.right, x), box.bottom};
      if (heading == contour_up) change_at(x, y - 1).right_border = segment.number;
      if (heading == contour_down) change_at(x, y).left_border = segment.number;
    });
    segment.box = box;
    segment.steps = steps_;
    stopped_ = !report_(segment);
  }

  const CImage& image_;
  tagRECT area_;
  const std::function<bool(ColourSegment&)>& report_;
  std::vector<std::vector<Change>> rows_;
  std::vector<Border> borders_;
  std::vector<std::uint8_t> steps_;
  bool stopped_ = false;
};

}  // namespace

void ImageSegmentColor(const CImage& image, const tagRECT& area, const std::function<bool(ColourSegment&)>& report) {
  ColourTracer(image, image.clipped(&area), report).trace_all();
}

std::vector<std::uint8_t> ImageConturC(const CImage& image, int colour, int x, int y, const tagRECT& area) {
  const Patch patch{image, image.clipped(&area), colour};
  const int first_heading = patch.border_leaves(x, y, contour_up) ? contour_up : contour_right;
  std::vector<std::uint8_t> steps;
  if (!patch.border_leaves(x, y, first_heading)) return steps;
  patch.walk(x, y, first_heading, [&](int, int, int heading) { steps.push_back(static_cast<std::uint8_t>(heading)); });
  return steps;
}

}  // namespace zelk
