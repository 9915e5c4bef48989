// The closed chain-code outline: every black shape and every hole traced on a page.
//
// Points are pixel corners. Ink lies to the left of the direction of travel, so a black outline runs down its left
// side and has positive area, and a hole runs the other way. The measures are defined in geometry/measure/.
#pragma once

#include <array>
#include <cstdint>
#include <limits>
#include <memory>
#include <span>
#include <vector>

#include "engine/geometry/outline/chain_code.h"
#include "engine/geometry/outline/chop_point.h"
#include "engine/geometry/outline/outline_node.h"
#include "host/base/threshold.h"

namespace zelk {

class PIXELS;
struct Contour;

extern INT_THRESHOLD polystep_line_length;  // Straight steps that make a traced outline straight whatever its size.
// The least height per unit of lean, to the right and to the left, of a chord that counts as a stroke.
extern DOUBLE_THRESHOLD polystep_italic_max;
extern DOUBLE_THRESHOLD polystep_italic_min;

// The least and greatest of some values; inverted while there are none.
struct Extent {
  int low = std::numeric_limits<int>::max();
  int high = -std::numeric_limits<int>::max();

  bool empty() const { return low > high; }
  void include(int value) {
    if (value < low) low = value;
    if (value > high) high = value;
  }
};

struct PointMoments {
  int sum_x = 0;
  int sum_y = 0;
  double sum_xx = 0;
  double sum_yy = 0;
};

// Points up a stroke: y is negative, x positive for a lean to the right. Slants are averaged by adding them.
struct SlantVector {
  int x = 0;
  int y = 0;
  int weight = 0;
};

struct SlantCorners {
  I2COORD upper_right, lower_right, upper_left, lower_left;
};

// Which edges of a letter get_italic_vector measures.
enum class SlantEdges { none = 0, all = 1, left = 2, right = 3, outer = 4 };

class POLY_STEP final : public POLY_BASE {
 public:
  static constexpr I2COORD step_coords[4] = {{1, 0}, {0, -1}, {-1, 0}, {0, 1}};
  static bool is_kind_of(const POLY_BASE& node) { return node.is_step(); }

  POLY_STEP() : POLY_BASE(POLY_KIND::step) {}
  ~POLY_STEP() override { clear(); }
  // Deep copy with chop points and children, but not shape and custom word. Call demap_chops on the source afterwards.
  POLY_STEP& operator=(const POLY_STEP& other);

  // Every set-up drops children, parent and flags, and answers the number of steps.
  // From one code per byte. Steps that retrace each other cancel; the caller's codes are rewritten.
  int setup(I2COORD first_point, std::span<std::uint8_t> codes);
  // From a contour of the host's tracer, whose codes are rewritten. Inner contours are not looked at.
  int setup(Contour& contour);
  // With the measures given; the caller writes the steps with set_step.
  int setup(I2COORD first_point, const I2BOX& bounds, int signed_area, int straight_steps, int step_count);
  // The other's steps, measures, flags and parent, without children or chop points.
  void setup_outline(const POLY_STEP& other);
  // Adds copies of the outlines under the region as children. Sub-regions without an outline are dissolved.
  void setup_with_children(POLY_REGN& source);
  // Smooths one-pixel detours and drops small holes.
  void cleanup();
  void clear();  // Frees the steps.

  static I2COORD step_from_chain(int code) { return step_coords[code]; }
  POLY_STEP_DIR chain_code(int i) const { return packed_code(store_, i); }
  I2COORD step(int i) const { return step_coords[chain_code(i)]; }
  StepWalk steps() const { return {store_, count, start}; }  // for (OutlineStep step : outline.steps())
  std::vector<I2COORD> points() const;                       // The point before each step.
  void set_step(int i, POLY_STEP_DIR code);
  void copy_steps(int first, int step_count, std::uint8_t* codes) const;  // Does not wrap.
  std::span<std::uint8_t> packed_steps() { return {store_, store_size_}; }
  std::span<const std::uint8_t> packed_steps() const { return {store_, store_size_}; }
  int line_perimeter() const { return perimeter; }

  // -1 inside a black outline, +1 inside a hole, 0 outside, or on_outline.
  int winding_number(I2COORD point) const;
  void fast_winding(std::span<WIND_REC> records) const;
  // Lies inside the other. Outlines may touch, but must not cross.
  bool operator<(const POLY_STEP& other) const;
  bool operator<(const POLY_VECT& polygon) const;

  void rotate_right(I2COORD frame, bool subtree) override;
  void rotate_left(I2COORD frame, bool subtree) override;
  bool check_rbox_shape() const;                  // A large frame with rounded corners.
  std::array<I2COORD, 4> convert_to_box() const;  // Upper left, lower left, lower right and upper right extremes.
  // Edge vectors from the start point that follow the outline within the tolerance.
  std::vector<I2COORD> simplify(int tolerance) const;
  std::vector<I2COORD> simplify(int scale, int tolerance) const;  // Of the outline scaled down; none if it vanishes.

  CHOP_PT_LIST& chop_pts() { return chop_points_; }
  const CHOP_PT_LIST& chop_pts() const { return chop_points_; }
  // Takes the points over. One that is not found at its index, or up to `window` steps before, is marked dead.
  void insert_chops(CHOP_PT_LIST& list, int window);
  void markup_bad_chops(bool from_parent);  // Marks the points of the subtree whose seam is broken as dead.
  void remove_bad_chops();                  // Deletes the dead points of the subtree.
  // These three reach this outline and its direct children.
  void remove_all_chops();
  void remap_chops();
  void demap_chops();

  float two_line_perimeter() const;  // Straight steps, with a share of the children's.
  // Grow `part` to the outline between two columns, or between two rows as far as the limits allow.
  void sub_box_lrchop(int left, int right, I2BOX& part) const;
  void sub_box_tbchop(int top, int bottom, I2BOX& part, int left_limit, int right_limit) const;
  // Squared distances; the largest int when there are no points.
  int min_distance2(I2COORD point, I2COORD* nearest = nullptr) const;
  int min_approach2(const POLY_STEP& other, I2COORD* near_this = nullptr, I2COORD* near_other = nullptr) const;
  // Profiles hold rows top..bottom - 1 from index 0. These lower, raise or add to the caller's starting values.
  void left_edge_profile(int top, int bottom, std::span<int> profile) const;
  void right_edge_profile(int top, int bottom, std::span<int> profile) const;
  void horizontal_profile(int top, int bottom, bool with_children, std::span<int> widths) const;
  void horizontal_profile(const I2BOX& window, int child_levels, std::span<int> widths) const;
  // The ink's extent in each column (row) of the window; the largest and the smallest int where there is none.
  void tb_profile_box(const I2BOX& window, std::span<int> tops, std::span<int> bottoms) const;
  void lr_profile_box(const I2BOX& window, std::span<int> lefts, std::span<int> rights) const;
  // Narrows top..bottom to the stretch of the point's column that the outline does not touch.
  void split_extent(I2COORD point, int& top, int& bottom) const;
  // Runs along all four sides of its box, within the margin. `sides` is left alone when the outline is too thin.
  bool check_box_shape(I2COORD margin, int* sides = nullptr) const;
  // Of x * direction.y - y * direction.x over the points, or those in rows top..bottom inclusive.
  Extent perp_limits(I2COORD direction) const;
  Extent perp_limits_restricted(I2COORD direction, int top, int bottom) const;
  void find_corners(I2COORD& upper_left, I2COORD& upper_right) const;
  // Widens the extent along the direction in each one-pixel band across it. direction.x must not be 0.
  void parallel_projection(I2COORD direction, int offset, std::span<int> lows, std::span<int> highs) const;
  // The most common y of horizontal steps above and below the middle, or the box's edge if none stands out.
  int evaluate_mcyam() const;
  int evaluate_mcybm() const;
  double evaluate_x_cog() const;
  int sum_moments(PointMoments& sums) const;  // Adds to the sums and answers the number of points.
  F4COORD compute_centroid(bool with_children) const;

  int intersect(const I2BOX& window) const;             // The signed area inside the window.
  float cross_section(I2COORD from, I2COORD to) const;  // The signed length of the segment inside the outline.
  // The ink width in the row that divides the window's height in the ratio of the two weights.
  int cross_section_x(const I2BOX& window, int weight_above, int weight_below) const;
  int path_length(const I2BOX& window) const;  // Steps inside the window.
  int longest_straight_peri_sect() const;

  // Moves the caller's corners outwards to the extreme points above and below the row.
  void compute_box_italic(int row, SlantCorners& corners, bool lower_ties_down) const;
  // Adds the chords of strokes between the rows that lie 1 / inset_divisor of the way in from top and bottom.
  void compute_italic_vector(int top, int bottom, int inset_divisor, SlantVector& sum) const;
  // Adds the chords of the leftmost or rightmost edge around the middle row, for round letters.
  void round_italic_vector(int top, int bottom, bool left, SlantVector& sum) const;
  // Sets x and y from where the edges cross two rows, given as fractions of the height above `bottom`.
  // Answers 1, 0 for SlantEdges::none, or -1 when the outline lies wholly on those rows.
  int get_italic_vector(int top, int bottom, SlantVector& slant, int steep_limit, SlantEdges edges,
                        float upper_fraction, float lower_fraction, bool check_runs) const;
  SlantVector compute_vsplit_centroids() const;  // From the lower half's centroid to the upper's; zero if unusable.

  // XOR the filled subtree into a 1-bit image, with the corner of the box at (x, y). Clipped to the image; a
  // negative position draws nothing.
  void render(int x, int y, PIXELS& image) const;
  void render_upside_down(int x, int y, PIXELS& image) const;
  // Toggles one pixel per vertical step of this outline alone, for fill_contour_image. Clipped to the image.
  void put_contour(int x, int y, PIXELS& image) const;

 private:
  struct ChainScan;

  void allocate_store(int step_count);
  void reset_node(I2COORD first_point);
  void store_chain(std::span<const std::uint8_t> codes, const ChainScan& scan);

  std::uint8_t* store_ = nullptr;
  std::size_t store_size_ = 0;
  CHOP_PT_LIST chop_points_;
};

// A cursor for callers that pull steps one at a time. The outline must have a step.
class STEP_IT {
 public:
  void setup(const POLY_STEP& outline) {
    outline_ = &outline;
    index_ = 0;
  }
  bool next() {  // False, without moving, at the last step.
    if (index_ + 1 >= outline_->count) return false;
    ++index_;
    return true;
  }
  I2COORD act_step() const { return outline_->step(index_); }

 private:
  const POLY_STEP* outline_ = nullptr;
  int index_ = 0;
};

}  // namespace zelk
