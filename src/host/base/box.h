// Points and boxes in page pixels. y grows downwards and boxes lie on pixel corners, so a box holds the pixels
// left <= x < right, top <= y < bottom and its width is right - left.
//
// The quarter turns take the size of the frame before the turn: turning left by (W, H) and then right by (H, W)
// restores every coordinate.

#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>

namespace zelk {

inline constexpr int max_coordinate = 32767;

// A pixel corner, or a vector between two.
struct I2COORD {
  std::int16_t x = 0;
  std::int16_t y = 0;

  constexpr I2COORD() = default;
  constexpr I2COORD(int x, int y) : x(static_cast<std::int16_t>(x)), y(static_cast<std::int16_t>(y)) {}

  constexpr bool operator==(const I2COORD&) const = default;
  constexpr I2COORD operator-() const { return {-x, -y}; }
  constexpr I2COORD operator+(I2COORD other) const { return {x + other.x, y + other.y}; }
  constexpr I2COORD operator-(I2COORD other) const { return {x - other.x, y - other.y}; }
  constexpr I2COORD operator*(int factor) const { return {x * factor, y * factor}; }
  constexpr I2COORD operator/(int divisor) const { return {x / divisor, y / divisor}; }
  constexpr I2COORD& operator+=(I2COORD other) { return *this = *this + other; }
  constexpr I2COORD& operator-=(I2COORD other) { return *this = *this - other; }

  constexpr int dot(I2COORD other) const { return x * other.x + y * other.y; }
  constexpr int cross(I2COORD other) const { return x * other.y - y * other.x; }
  constexpr int squared_length() const { return dot(*this); }
  double length() const { return std::sqrt(static_cast<double>(squared_length())); }

  constexpr I2COORD transposed() const { return {y, x}; }
  constexpr void rotate_left(I2COORD frame) { *this = {y, frame.x - x}; }
  constexpr void rotate_right(I2COORD frame) { *this = {frame.y - y, x}; }
};

// A point or vector between the pixel corners.
struct F4COORD {
  float x = 0;
  float y = 0;

  constexpr F4COORD() = default;
  template <class X, class Y>
  constexpr F4COORD(X x, Y y) : x(static_cast<float>(x)), y(static_cast<float>(y)) {}
  constexpr F4COORD(I2COORD point) : x(point.x), y(point.y) {}

  constexpr bool operator==(const F4COORD&) const = default;
  constexpr F4COORD operator-() const { return {-x, -y}; }
  constexpr F4COORD operator+(F4COORD other) const { return {x + other.x, y + other.y}; }
  constexpr F4COORD operator-(F4COORD other) const { return {x - other.x, y - other.y}; }
  constexpr F4COORD operator*(float factor) const { return {x * factor, y * factor}; }
  constexpr F4COORD operator/(float divisor) const { return {x / divisor, y / divisor}; }
  constexpr F4COORD& operator+=(F4COORD other) { return *this = *this + other; }
  constexpr F4COORD& operator-=(F4COORD other) { return *this = *this - other; }
  constexpr F4COORD& operator*=(float factor) { return *this = *this * factor; }
  constexpr F4COORD& operator/=(float divisor) { return *this = *this / divisor; }

  constexpr float dot(F4COORD other) const { return x * other.x + y * other.y; }
  constexpr float cross(F4COORD other) const { return x * other.y - y * other.x; }
  constexpr float squared_length() const { return dot(*this); }
  float length() const { return std::sqrt(squared_length()); }

  constexpr I2COORD truncated() const { return {static_cast<int>(x), static_cast<int>(y)}; }
  I2COORD rounded() const { return F4COORD(std::floor(x + 0.5f), std::floor(y + 0.5f)).truncated(); }
  constexpr F4COORD transposed() const { return {y, x}; }
  constexpr void rotate_left(F4COORD frame) { *this = {y, frame.x - x}; }
  constexpr void rotate_right(F4COORD frame) { *this = {frame.y - y, x}; }
};

// The engine's box. A default box is inside out, so that uniting with it yields the other box.
struct I2BOX {
  std::int16_t left = max_coordinate;
  std::int16_t top = max_coordinate;
  std::int16_t right = -max_coordinate;
  std::int16_t bottom = -max_coordinate;

  constexpr I2BOX() = default;
  constexpr I2BOX(int left, int top, int right, int bottom)
      : left(static_cast<std::int16_t>(left)),
        top(static_cast<std::int16_t>(top)),
        right(static_cast<std::int16_t>(right)),
        bottom(static_cast<std::int16_t>(bottom)) {}
  // The box spanned by two opposite corners, in any order.
  constexpr I2BOX(I2COORD a, I2COORD b)
      : I2BOX(std::min(a.x, b.x), std::min(a.y, b.y), std::max(a.x, b.x), std::max(a.y, b.y)) {}

  constexpr bool operator==(const I2BOX&) const = default;

  constexpr int width() const { return right - left; }
  constexpr int height() const { return bottom - top; }
  constexpr int area() const { return is_empty() ? 0 : width() * height(); }
  constexpr I2COORD size() const { return {width(), height()}; }
  constexpr int centre_x() const { return (left + right) / 2; }
  constexpr int centre_y() const { return (top + bottom) / 2; }
  constexpr I2COORD centre() const { return {centre_x(), centre_y()}; }
  constexpr I2COORD min_corner() const { return {left, top}; }
  constexpr I2COORD max_corner() const { return {right, bottom}; }

  // Holds no pixel.
  constexpr bool is_empty() const { return right <= left || bottom <= top; }
  // Holds not even a point, as a default box.
  constexpr bool is_unset() const { return right < left || bottom < top; }

  // Length of the overlap along one axis: 0 when the boxes touch, negative for a gap.
  constexpr int h_overlap(const I2BOX& other) const {
    return std::min(right, other.right) - std::max(left, other.left);
  }
  constexpr int v_overlap(const I2BOX& other) const {
    return std::min(bottom, other.bottom) - std::max(top, other.top);
  }
  // Share a pixel.
  constexpr bool overlaps(const I2BOX& other) const { return h_overlap(other) > 0 && v_overlap(other) > 0; }
  // Share at least a corner.
  constexpr bool touches(const I2BOX& other) const { return h_overlap(other) >= 0 && v_overlap(other) >= 0; }
  // The edges count as inside.
  constexpr bool contains(I2COORD point) const {
    return left <= point.x && point.x <= right && top <= point.y && point.y <= bottom;
  }
  constexpr bool contains(const I2BOX& other) const {
    return left <= other.left && other.right <= right && top <= other.top && other.bottom <= bottom;
  }
  // Length of the shortest line between the boxes, rounded down; 0 when they touch.
  int distance(const I2BOX& other) const;

  constexpr I2BOX& operator|=(const I2BOX& other) {
    return *this = {std::min(left, other.left), std::min(top, other.top), std::max(right, other.right),
                    std::max(bottom, other.bottom)};
  }
  constexpr I2BOX& operator|=(I2COORD point) { return *this |= I2BOX(point, point); }
  // Boxes that do not even touch leave a default box.
  constexpr I2BOX& operator&=(const I2BOX& other) {
    if (!touches(other)) return *this = {};
    return *this = {std::max(left, other.left), std::max(top, other.top), std::min(right, other.right),
                    std::min(bottom, other.bottom)};
  }
  constexpr I2BOX operator|(const I2BOX& other) const { return I2BOX(*this) |= other; }
  constexpr I2BOX operator&(const I2BOX& other) const { return I2BOX(*this) &= other; }

  // Wider by dx on either side and higher by dy above and below; negative values shrink.
  [[nodiscard]] constexpr I2BOX grown(int dx, int dy) const {
    return {limited(left - dx), limited(top - dy), limited(right + dx), limited(bottom + dy)};
  }
  [[nodiscard]] constexpr I2BOX moved(I2COORD by) const {
    return {left + by.x, top + by.y, right + by.x, bottom + by.y};
  }
  [[nodiscard]] constexpr I2BOX transposed() const { return {top, left, bottom, right}; }
  constexpr void outset(int dx, int dy) { *this = grown(dx, dy); }
  constexpr void move(I2COORD by) { *this = moved(by); }
  constexpr void rotate_left(I2COORD frame) {
    if (*this != I2BOX()) *this = {top, frame.x - right, bottom, frame.x - left};
  }
  constexpr void rotate_right(I2COORD frame) {
    if (*this != I2BOX()) *this = {frame.y - bottom, left, frame.y - top, right};
  }

 private:
  static constexpr int limited(int coordinate) { return std::clamp(coordinate, -max_coordinate, max_coordinate); }
};

struct tagPOINT {
  std::int32_t x = 0;
  std::int32_t y = 0;

  constexpr bool operator==(const tagPOINT&) const = default;
};

struct tagSIZE {
  std::int32_t cx = 0;
  std::int32_t cy = 0;

  constexpr bool operator==(const tagSIZE&) const = default;
};

// The host's rectangle. A default rectangle is all zero.
struct tagRECT {
  std::int32_t left = 0;
  std::int32_t top = 0;
  std::int32_t right = 0;
  std::int32_t bottom = 0;

  constexpr bool operator==(const tagRECT&) const = default;

  constexpr int width() const { return right - left; }
  constexpr int height() const { return bottom - top; }
  constexpr std::int64_t area() const { return is_empty() ? 0 : std::int64_t{width()} * height(); }
  constexpr int centre_x() const { return (left + right) / 2; }
  constexpr int centre_y() const { return (top + bottom) / 2; }
  constexpr bool is_empty() const { return right <= left || bottom <= top; }

  constexpr int h_overlap(const tagRECT& other) const {
    return std::min(right, other.right) - std::max(left, other.left);
  }
  constexpr int v_overlap(const tagRECT& other) const {
    return std::min(bottom, other.bottom) - std::max(top, other.top);
  }
  constexpr bool overlaps(const tagRECT& other) const { return h_overlap(other) > 0 && v_overlap(other) > 0; }
  constexpr bool touches(const tagRECT& other) const { return h_overlap(other) >= 0 && v_overlap(other) >= 0; }
  constexpr bool contains_pixel(int x, int y) const { return left <= x && x < right && top <= y && y < bottom; }
  constexpr bool contains(const tagRECT& other) const {
    return left <= other.left && other.right <= right && top <= other.top && other.bottom <= bottom;
  }

  // An empty rectangle adds nothing to a union.
  constexpr tagRECT operator|(const tagRECT& other) const {
    if (is_empty()) return other;
    if (other.is_empty()) return *this;
    return {std::min(left, other.left), std::min(top, other.top), std::max(right, other.right),
            std::max(bottom, other.bottom)};
  }
  // All zero when the rectangles share no pixel.
  constexpr tagRECT operator&(const tagRECT& other) const {
    if (!overlaps(other)) return {};
    return {std::max(left, other.left), std::max(top, other.top), std::min(right, other.right),
            std::min(bottom, other.bottom)};
  }
  constexpr tagRECT& operator|=(const tagRECT& other) { return *this = *this | other; }
  constexpr tagRECT& operator&=(const tagRECT& other) { return *this = *this & other; }

  [[nodiscard]] constexpr tagRECT grown(int dx, int dy) const { return {left - dx, top - dy, right + dx, bottom + dy}; }
  [[nodiscard]] constexpr tagRECT moved(int dx, int dy) const { return {left + dx, top + dy, right + dx, bottom + dy}; }
  [[nodiscard]] constexpr tagRECT transposed() const { return {top, left, bottom, right}; }
};

constexpr tagRECT to_rect(const I2BOX& box) { return {box.left, box.top, box.right, box.bottom}; }
constexpr I2BOX to_box(const tagRECT& rect) { return {rect.left, rect.top, rect.right, rect.bottom}; }

}  // namespace zelk
