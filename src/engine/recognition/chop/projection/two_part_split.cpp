// Checks that a slanted cut leaves two characters.

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <vector>

#include "engine/recognition/chop/projection/slanted_cuts.h"

namespace zelk {
namespace {

constexpr std::size_t max_components = 4;

// The window with a white frame of one pixel.
class Canvas {
 public:
  explicit Canvas(const segment_struct& segment)
      : segment_(segment), cells_(static_cast<std::size_t>(segment.width + 2) * (segment.height + 2)) {
    for (int y = 0; y < segment.height; ++y) {
      for (int x = 0; x < segment.width; ++x) at(x, y).ink = segment.is_ink(x, y);
    }
  }

  // Successive columns share a row, so no ink stays connected across the line, not even at a corner.
  void erase(const ProjectionCut& cut) {
    const I2COORD top = cut.vector.y < 0 ? cut.start + cut.vector : cut.start;
    const I2COORD down = cut.vector.y < 0 ? -cut.vector : cut.vector;
    const int run = std::abs(down.x);
    for (int i = 0; i <= run; ++i) {
      const int x = top.x + (down.x < 0 ? -i : i);
      const int first = i == 0 ? 0 : (run + down.y * (2 * i - 1) - 1) / (2 * run);
      const int last = i == run ? down.y : (run + down.y * (2 * i + 1)) / (2 * run);
      for (int y = top.y + first; y <= top.y + last; ++y) {
        if (holds(x, y)) at(x, y).ink = false;
      }
    }
  }

  // The boxes of the pixels' positions, from left to right, without mere lines. Each takes in whatever it encloses.
  std::vector<I2BOX> components() {
    flood({-1, -1}, false);
    std::vector<I2BOX> boxes;
    for (int x = 0; x < segment_.width; ++x) {
      while (const std::optional<int> y = seed_row(x)) {
        const I2BOX box = flood({x, *y}, true);
        if (!box.is_empty()) boxes.push_back(box);
      }
    }
    return boxes;
  }

 private:
  struct Cell {
    bool ink = false;
    bool seen = false;
  };

  bool holds(int x, int y) const { return x >= -1 && x <= segment_.width && y >= -1 && y <= segment_.height; }
  Cell& at(int x, int y) { return cells_[static_cast<std::size_t>(y + 1) * (segment_.width + 2) + x + 1]; }
  bool is_new_ink(int x, int y) { return at(x, y).ink && !at(x, y).seen; }

  // Of the rows with new ink in this column, the one with the most of it just to the right.
  std::optional<int> seed_row(int x) {
    const int word_end = std::min(
        segment_.width, x + segment_struct::word_bits - (x + segment_.left_margin) % segment_struct::word_bits);
    std::optional<int> best;
    std::uint32_t best_word = 0;
    for (int y = 0; y < segment_.height; ++y) {
      if (!is_new_ink(x, y)) continue;
      std::uint32_t word = 0;
      for (int column = x; column < word_end; ++column) word = 2 * word + is_new_ink(column, y);
      if (word <= best_word) continue;
      best = y;
      best_word = word;
    }
    return best;
  }

  // The white outside spreads over edges only; a component also over corners, and over its holes.
  I2BOX flood(I2COORD seed, bool component) {
    I2BOX box;
    std::vector<I2COORD> pending{seed};
    while (!pending.empty()) {
      const I2COORD pixel = pending.back();
      pending.pop_back();
      if (!holds(pixel.x, pixel.y)) continue;
      Cell& cell = at(pixel.x, pixel.y);
      if (cell.seen || (cell.ink && !component)) continue;
      cell.seen = true;
      box |= pixel;
      for (I2COORD step : {I2COORD(1, 0), I2COORD(0, 1), I2COORD(-1, 0), I2COORD(0, -1)}) {
        pending.push_back(pixel + step);
        if (component) pending.push_back(pixel + step + I2COORD(-step.y, step.x));
      }
    }
    return box;
  }

  const segment_struct& segment_;
  std::vector<Cell> cells_;
};

int doubled_x(const I2BOX& box) { return box.left + box.right; }
int doubled_y(const I2BOX& box) { return box.top + box.bottom; }

// Whether the smaller of two components can be the dot, accent or tail of the taller.
bool is_mark_of(const I2BOX& mark, const I2BOX& body) {
  const bool above = doubled_y(body) > doubled_y(mark);
  if (above && 3 * body.left > mark.right + 2 * mark.left) return false;
  if (const int gap = -mark.v_overlap(body); gap > 0) {
    return 3 * mark.height() + 2 <= body.width() + body.height() && gap <= std::max(body.width(), body.height());
  }
  return above && (doubled_y(body) > 2 * mark.bottom + 1 || doubled_x(body) >= doubled_x(mark));
}

int count_characters(const std::vector<I2BOX>& components) {
  int count = 0;
  const I2BOX* body = nullptr;
  for (const I2BOX& next : components) {
    const bool taller = body && next.height() >= body->height();
    const bool joins = body && (taller ? is_mark_of(*body, next) : is_mark_of(next, *body));
    if (!joins) ++count;
    if (!joins || taller) body = &next;
  }
  return count;
}

}  // namespace

bool splits_in_two(const segment_struct& segment, const ProjectionCut& cut) {
  Canvas canvas(segment);
  canvas.erase(cut);
  const std::vector<I2BOX> components = canvas.components();
  return components.size() <= max_components && count_characters(components) == 2;
}

}  // namespace zelk
