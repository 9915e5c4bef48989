// A profile reduced to at most 16 vertices, so that one can speak of its straight stretches, slopes, peaks and
// notches. Positions run along the profile and heights are its values, both in pixels. Directions are whole degrees:
// 0 is flat, and positive rises. Segment k leads from vertex k to vertex k + 1.
#pragma once

#include <array>
#include <cstdint>
#include <optional>

namespace zelk::style {

struct Polyline {
  static constexpr int max_vertices = 16;
  using Bytes = std::array<std::int8_t, max_vertices>;

  int last = 0;  // the last vertex, and so the number of segments
  Bytes position{};
  Bytes height{};
  Bytes run{};  // run, rise and direction are 0 at the last vertex
  Bytes rise{};
  Bytes direction{};
  std::array<std::int16_t, max_vertices> turn{};  // the change of direction, from and to flat at the ends

  int vertices() const { return last + 1; }
  int distance(int from, int to) const { return position[to] - position[from]; }
  // The direction of the straight line between two vertices.
  int chord(int from, int to) const;
  // Also of segment -1, which climbs from nothing just before the profile to the first vertex.
  int direction_from_outside(int segment) const;
};

struct VertexRange {
  int from = 0;
  int to = 0;

  bool operator==(const VertexRange&) const = default;
};

// Recomputes runs, rises, directions and turns from the positions and heights.
void poly_directions(Polyline& line);

// Means over the segments between two vertices, weighted by their runs; 0 unless `from` < `to`.
int poly_mean_dir(const Polyline& line, int from, int to);
int poly_mean_absdir(const Polyline& line, int from, int to);
int poly_mean_dev(const Polyline& line, int from, int to, int direction);
// With a share of the climb from nothing at the first vertex, and of the drop at the last.
int poly_mean_dir_ends(const Polyline& line, int from, int to);
// A single vertex gives its height.
int poly_mean_height(const Polyline& line, int from, int to);
int poly_area(const Polyline& line, int from, int to);
inline int poly_area_all(const Polyline& line) { return poly_area(line, 0, line.last); }

// No vertex strictly between the two turns downwards.
bool poly_no_left_turn(const Polyline& line, int from, int to);
inline bool poly_convex(const Polyline& line) { return poly_no_left_turn(line, 0, line.last); }

struct Stretch {
  int weight = 0;  // the summed runs of its segments; 0 when there is none
  int from = 0;
  int to = 0;
};
enum class StretchGaps { skipped, end_it };  // what a segment does that strays from the direction
inline constexpr int any_direction = 90;
Stretch poly_longest_straight(const Polyline& line, int direction, int tolerance,
                              StretchGaps gaps = StretchGaps::end_it);

// The first vertex of each peak, in order. Heights count as 0 beyond both ends.
class Peaks {
 public:
  void push_back(int vertex) { vertices_[size_++] = vertex; }
  int size() const { return size_; }
  bool empty() const { return size_ == 0; }
  int operator[](int index) const { return vertices_[index]; }
  int back() const { return vertices_[size_ - 1]; }
  const int* begin() const { return vertices_.data(); }
  const int* end() const { return begin() + size_; }

 private:
  std::array<int, Polyline::max_vertices / 2> vertices_{};
  int size_ = 0;
};
// None with fewer than three vertices.
Peaks poly_peaks(const Polyline& line);
// The feet of the hill around a vertex.
VertexRange poly_peak_extent(const Polyline& line, int vertex);

// The first place from segment `start` (-1: from outside) where the line rises more steeply than `level` and then falls
// as steeply, at least `min_width` and less than `max_width` further on. A level of 0 or less seeks a fall and then a
// rise. Gives the vertices between those two segments.
std::optional<VertexRange> poly_find_notch(const Polyline& line, int start, int level, int min_width, int max_width);

// How far from its end, in 256ths of a pixel, the line meets the diagonal that leaves the corner there; 0 if nowhere.
int poly_diag_cross(const Polyline& line, int position_offset, int height_offset);

// The first of equals.
int poly_longest_run(const Polyline& line);
int poly_highest(const Polyline& line);

// The first vertex at or after a position, and the last at or before it; -1 when there is none.
int prof_first_ge(const Polyline& line, int position);
int prof_last_le(const Polyline& line, int position);

}  // namespace zelk::style
