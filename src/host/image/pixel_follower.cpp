// Walks round a shape from one border pixel to the next, in eight directions.
#include <algorithm>
#include <array>
#include <climits>
#include <optional>

#include "host/image/contour_tracer.h"

namespace zelk {
namespace {

constexpr int direction_count = 8;
constexpr std::array<int, direction_count> step_x{0, 1, 1, 1, 0, -1, -1, -1};
constexpr std::array<int, direction_count> step_y{-1, -1, 0, 1, 1, 1, 0, -1};
constexpr std::array<int, 4> sides_from_left{6, 0, 2, 4};

bool is_ink_towards(const CImage& image, int x, int y, int direction) {
  return image.GetPixel(x + step_x[direction], y + step_y[direction]) == 1;
}

// The first neighbour that is ink, looking clockwise from the direction `background`.
std::optional<int> next_direction(const CImage& image, int x, int y, int background) {
  for (int turn = 1; turn < direction_count; ++turn) {
    const int direction = (background + turn) % direction_count;
    if (is_ink_towards(image, x, y, direction)) return direction;
  }
  return std::nullopt;
}

// Where the background just passed lies, seen from the pixel that a step arrives at.
int background_after(int direction) { return (direction + (direction % 2 == 0 ? 6 : 5)) % direction_count; }

}  // namespace

std::vector<std::uint8_t> ImageContur(const CImage& image, int start_x, int start_y, int max_steps) {
  std::vector<std::uint8_t> codes;
  const auto open_side =
      std::ranges::find_if(sides_from_left, [&](int side) { return !is_ink_towards(image, start_x, start_y, side); });
  if (image.GetPixel(start_x, start_y) != 1 || open_side == sides_from_left.end()) return codes;

  int x = start_x;
  int y = start_y;
  std::optional<int> direction = next_direction(image, x, y, *open_side);
  while (direction && std::ssize(codes) < max_steps) {
    codes.push_back(static_cast<std::uint8_t>(*direction));
    x += step_x[*direction];
    y += step_y[*direction];
    direction = next_direction(image, x, y, background_after(*direction));
    if (x == start_x && y == start_y && direction == codes.front()) break;
  }
  return codes;
}

tagRECT Kontur1l(const CImage& image, int x, int y) {
  if (image.GetPixel(x, y) != 1) return {};
  while (image.GetPixel(x - 1, y) == 1) --x;
  tagRECT box{x, y, x + 1, y + 1};
  for (const std::uint8_t code : ImageContur(image, x, y, INT_MAX)) {
    x += step_x[code];
    y += step_y[code];
    box |= {x, y, x + 1, y + 1};
  }
  return box;
}

}  // namespace zelk
