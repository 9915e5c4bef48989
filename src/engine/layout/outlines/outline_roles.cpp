// A character is small, compact and has few holes; a frame holds things of the height of text.

#include "engine/layout/outlines/outline_roles.h"

#include <algorithm>
#include <cstdlib>
#include <limits>

#include "engine/geometry/region/region.h"
#include "engine/layout/outlines/metrics.h"
#include "engine/layout/outlines/tunables.h"
#include "host/base/arithmetic.h"

namespace zelk {
namespace {

INT_THRESHOLD pparse_frame_tall_content{"pparse_frame_tall_content", 3};  // so many tall things inside make a frame
// A frame has more holes for its shape than a character.
INT_THRESHOLD pparse_holes_per_elongation{"pparse_holes_per_elongation", 4};
DOUBLE_THRESHOLD pparse_small_hole_weight{"pparse_small_hole_weight", 0.1};  // a pinhole counts for a tenth

constexpr double max_leaf_lininess = 45;
constexpr double max_word_lininess = 75;
constexpr double min_stripe_lininess = 20;
constexpr double max_word_aspect = 25;
constexpr double min_word_aspect = 0.05;
constexpr double min_stripe_aspect = 5;
constexpr double max_straight_elongation = 15;
constexpr double max_straight_height_inches = 2.9;
constexpr double max_straight_leaf_inches = 4;
constexpr double small_asian_character_inches = 0.5;
constexpr double large_asian_character_inches = 2;
constexpr double max_square_aspect = 1.25;
constexpr int max_character_holes = 3;
constexpr int max_asian_character_holes = 9;

bool is_square(const I2BOX& box) { return approximately_equal(box.width(), box.height(), max_square_aspect); }

// A square with strokes of a character's weight around one square hole.
bool is_square_ring_character(const POLY_STEP& outline) {
  if (!is_square(outline.box) || !outline.children.has_one_member()) return false;
  const POLY_BASE& hole = *outline.children.front();
  if (!is_square(hole.box) || !fills_its_box(hole)) return false;
  // The width is measured on the hole, not on the outline. In a ring 80 pixels wide it has to lie
  // between 80 / 16 = 5 and 80 / 5 = 16.
  const double line_width = evaluate_linewidth_metric(hole);
  return outline.box.width() / 16 <= line_width && line_width <= outline.box.width() / 5;
}

// Tells an Asian character with many holes from a heavy grid or a bar code.
bool is_dense_character_outline(const POLY_STEP& outline, int dpi) {
  constexpr int min_holes_to_judge = 4;

  const I2COORD tolerances = skew_tolerances(outline.box, 0.5);
  const double line_width = evaluate_linewidth_metric(outline);
  int sizeable = 0;
  int thin = 0;
  int box_shaped = 0;
  for (const POLY_STEP& hole : only<POLY_STEP>(outline.children)) {
    const auto [shorter, longer] = std::minmax({hole.box.width(), hole.box.height()});
    // Tiny holes say nothing about the kind of outline and stay out of all three counts. At 300
    // dpi a hole counts if its longer side is above 15 pixels and its shorter side above 4.
    if (longer <= dpi / 20 || shorter <= dpi / 75) continue;
    ++sizeable;
    thin += line_width > 2 * evaluate_linewidth_metric(hole);
    box_shaped += hole.check_box_shape(tolerances);
  }
  // True stands for a character. With fewer than four sizeable holes there is too little to go by,
  // and an outline also passes if under half of them are much thinner than its strokes. The half
  // is rounded down: of 5 sizeable holes, 2 thin ones are enough to go on.
  if (sizeable < min_holes_to_judge || thin < sizeable / 2) return true;
  // The share is taken of all children, skipped ones included, so tiny holes raise the bar. Of 9
  // children, 6 must be sizeable boxes; an outline 240 pixels long then still needs lines wider
  // than 20 to be a character.
  if (box_shaped < 2 * outline.children.size() / 3) return false;
  return line_width > std::max(outline.box.width(), outline.box.height()) / 12;
}

// An Asian character may be a box divided into boxes, but then its walls are thick.
bool is_frame_outline(const POLY_STEP& outline, ParseFlags flags) {
  const I2BOX& box = outline.box;
  const I2COORD tolerances = skew_tolerances(box);
  if (!outline.check_box_shape(tolerances)) return false;
  if (!flags.has_any(asian_parse)) return true;

  // Each wall is moved in by a twelfth, 20 pixels for a box 240 wide. A child that sticks out of
  // this smaller box has a thin wall beside it, which makes the outline a frame, as does a child
  // that is no box. Without children any_of is false, so an empty box in Asian text is no frame.
  const I2BOX within_walls = box.grown(-(box.width() / 12), -(box.height() / 12));
  return std::ranges::any_of(outline.children, [&](const POLY_BASE& child) {
    const POLY_STEP* hole = child.as<POLY_STEP>();
    return !within_walls.contains(child.box) || !hole || !hole->check_box_shape(tolerances);
  });
}

// Twice the area over the contour length: a bar 6 pixels thick that crosses a window 100 long has
// an area of 600 and two sides of 100, and 2 * 600 / 200 = 6. The area of a hole has the other
// sign, so adding it takes the hole away, while its contour still adds to the length.
double local_line_width(const POLY_STEP& outline, const I2BOX& window) {
  if (!outline.box.overlaps(window)) return 0;
  double area = outline.intersect(window);
  double length = outline.path_length(window);
  for (const POLY_STEP& child : only<POLY_STEP>(outline.children)) {
    if (!child.box.overlaps(window)) continue;
    area += child.intersect(window);
    length += child.path_length(window);
  }
  // Without any contour in the window there is no edge to measure from. The huge value reads as
  // thick and avoids a division by zero.
  return length == 0 ? std::numeric_limits<double>::max() : 2 * area / length;
}

// True for a cell of a grid, false for a white letter on black.
bool has_thin_parent_nearby(const POLY_STEP& outline, int dpi) {
  constexpr int reach = 50;
  constexpr double thin_line_width = 8;

  const POLY_STEP* parent = outline_cast<POLY_STEP>(outline.parent);
  if (!parent || std::abs(outline.area) < dpi * dpi / 10) return false;
  return std::abs(local_line_width(*parent, outline.box.grown(reach, reach))) < thin_line_width;
}

bool lies_in_table(const POLY_BASE& outline) {
  for (POLY_BASE* node = outline.parent; node; node = node->parent) {
    if (region_of_type(node, REGN_TYPE::TABL)) return true;
  }
  return false;
}

// Filled by count_contents, which stops at the tall thing that completes a frame. The hole counts
// then cover just the holes before that one.
struct Contents {
  int big_holes = 0;
  int small_holes = 0;
  int tall_content = 0;  // inside the holes; counted only as far as it makes a frame
};

Contents count_contents(const POLY_STEP& outline) {
  const int floor = pparse_child_height_floor;
  // A fifth of the outline's height, held between the floor and twice the floor. If the floor were
  // 10, heights of 30, 75 and 400 would give 10, 15 and 20. The same limit parts big holes from
  // small ones.
  const int tall = std::min(std::max(outline.box.height() / 5, floor), 2 * floor);
  Contents contents;
  for (const POLY_BASE& hole : outline.children) {
    for (const POLY_BASE& content : hole.children) {
      if (content.box.height() >= tall && ++contents.tall_content >= pparse_frame_tall_content) return contents;
    }
    ++(hole.box.height() >= tall ? contents.big_holes : contents.small_holes);
  }
  return contents;
}

// Takes the measures that several tests share once, in the constructor, and keeps a reference to
// the outline, which must outlive it. Members are initialised in the order of their declaration,
// so width_ and height_ must stay above aspect_, which is computed from them.
class OutlineJudge {
 public:
  OutlineJudge(const POLY_STEP& outline, int dpi, ParseFlags flags)
      : outline_(outline),
        dpi_(dpi),
        flags_(flags),
        asian_(flags.has_any(asian_parse)),
        width_(outline.box.width()),
        height_(outline.box.height()),
        aspect_(static_cast<double>(width_) / height_),
        lininess_(evaluate_lininess_metric(outline)) {}

  OutlineRole role() const {
    // The level count is taken as it stands, so it must agree with the tree. Below this line the
    // order matters: the frame tests come first, what remains is a word unless it is too long or
    // not shaped like text, and the rest is divided into stripes and frames.
    if (outline_.levels == 0) return is_character_leaf() ? OutlineRole::character : OutlineRole::none;
    const Contents contents = count_contents(outline_);
    if (encloses_content(contents) && !(asian_ && is_square_ring_character(outline_))) return OutlineRole::frame;
    if (has_too_many_holes(contents) || aspect_ <= min_word_aspect) return OutlineRole::frame;

    const bool is_long =
        (lininess_ >= max_word_lininess && !flags_.has(ParseFlag::prepared_tree)) || aspect_ >= max_word_aspect;
    if (!is_long && is_shaped_like_text() && !is_long_solid_bar()) return OutlineRole::holed_word;
    return is_thin_stripe() ? OutlineRole::thin_stripe : OutlineRole::frame;
  }

 private:
  bool under(int pixels, double inches) const { return static_cast<float>(pixels) < dblmuldbl(inches, dpi_); }
  bool both_under(double inches) const { return under(width_, inches) && under(height_, inches); }
  bool is_slim() const { return under(std::min(width_, height_), pparse_small_height_inches); }
  bool is_narrow() const { return under(width_, pparse_narrow_width_inches); }
  double elongation() const { return aspect_ < 1 ? 1 / aspect_ : aspect_; }

  bool encloses_content(const Contents& contents) const {
    if (contents.tall_content >= pparse_frame_tall_content) return true;
    // One or two tall things are weaker evidence than three, so the outline must also have some
    // height, and a narrow one must be a box frame as well.
    return contents.tall_content > 0 && !under(height_, pparse_small_height_inches) &&
           (!is_narrow() || is_box_frame_of_size(outline_, skew_tolerances(outline_.box), dpi_, flags_));
  }

  // "xxxxxx" with serifs that touch, or a cursive "summit", has the long contour of a drawing, but more ink than one.
  bool is_word_without_holes() const {
    // A word of 100 by 20 pixels has an aspect of 5, which passes, and needs more than a quarter
    // of its 2000 pixels, 500, as ink.
    constexpr double min_ink_share = 0.25;
    return !asian_ && under(height_, pparse_small_height_inches) && aspect_ > 2 && aspect_ < max_word_aspect &&
           std::abs(outline_.area) > min_ink_share * width_ * height_;
  }

  bool is_character_leaf() const {
    if (lininess_ >= max_leaf_lininess) return is_word_without_holes();
    switch (outline_.shape_metric()) {
      case POLY_SHAPE::straight:
        return is_straight_character_leaf();
      case POLY_SHAPE::smooth:
        return !asian_ || both_under(small_asian_character_inches) || is_made_of_strokes();
      case POLY_SHAPE::ragged:  // unless it is a speck in the hole of something small
        return !outline_.parent || !outline_.parent->is_step() || outline_.parent->box.width() > dpi_ / 2;
      default:
        return false;
    }
  }

  bool is_straight_character_leaf() const {
    if (is_slim()) return true;
    // Slim outlines have already passed. In a table a box may well be a cell, so it is refused
    // even when it is narrow.
    if (lies_in_table(outline_)) return is_narrow() && !is_box_shaped(outline_);
    return under(height_, max_straight_leaf_inches) &&
           (is_narrow() || (under(width_, max_straight_leaf_inches) && !is_box_shaped(outline_)));
  }

  bool is_made_of_strokes() const {
    constexpr double min_size_per_depth = 5.5;
    const int depth = measure_outline_ink_depth(outline_);
    return depth < dpi_ / 4 && std::max(width_, height_) > min_size_per_depth * depth;
  }

  bool has_too_many_holes(const Contents& contents) const {
    constexpr int min_riddling_holes = 100;
    constexpr int min_dense_holes = 5;

    // Six big and 20 small holes weigh 6 + 0.1 * 20 = 8. An outline 1.5 times as long as it is
    // wide may have 4 * 1.5 = 6, so these are too many unless it can be a character: under an inch
    // high, less than twice as wide as high, and with at most 3 big holes, or 9 in Asian text.
    const auto holes = static_cast<float>(contents.big_holes + pparse_small_hole_weight * contents.small_holes);
    const bool may_be_character = height_ < dpi_ && 2 * height_ > width_ &&
                                  contents.big_holes <= (asian_ ? max_asian_character_holes : max_character_holes);
    if (pparse_holes_per_elongation * elongation() < holes && !may_be_character) return true;
    // This applies to a possible character too. The limit is 100 up to a width of about 1200
    // pixels and grows from there, to 200 at 2400.
    if (contents.small_holes >= std::max(width_ / 12, min_riddling_holes)) return true;
    return asian_ && contents.big_holes >= min_dense_holes && !is_dense_character_outline(outline_, dpi_);
  }

  bool is_shaped_like_text() const {
    switch (outline_.shape_metric()) {
      case POLY_SHAPE::ragged:
        return true;
      case POLY_SHAPE::smooth:
        return !asian_ || both_under(small_asian_character_inches) || is_large_asian_character();
      case POLY_SHAPE::straight:
        return is_straight_text();
      default:
        return false;
    }
  }

  bool is_large_asian_character() const {
    constexpr double blob_compactness = 2;
    return both_under(large_asian_character_inches) && outline_compactness(outline_) > blob_compactness &&
           !(is_frame_outline(outline_, flags_) && has_thin_parent_nearby(outline_, dpi_));
  }

  bool is_straight_text() const {
    if (elongation() >= max_straight_elongation || !under(height_, max_straight_height_inches)) return false;
    if (is_slim()) return true;
    if (lies_in_table(outline_)) return is_narrow() && !is_box_shaped(outline_);
    return !is_frame_outline(outline_, flags_) || (is_narrow() && !has_thin_parent_nearby(outline_, dpi_));
  }

  bool is_long_solid_bar() const {
    constexpr int min_aspect = 5;
    constexpr double min_ink_share = 0.8;
    return width_ >= 2 * dpi_ && width_ >= min_aspect * height_ &&
           std::abs(outline_.area) >= min_ink_share * width_ * height_;
  }

  bool is_thin_stripe() const {
    const POLY_SHAPE shape = outline_.shape_metric();
    return (shape == POLY_SHAPE::smooth || shape == POLY_SHAPE::straight) && lininess_ > min_stripe_lininess &&
           aspect_ > min_stripe_aspect && dpi_ / 10 <= height_ && height_ < dpi_ / 3;
  }

  const POLY_STEP& outline_;
  int dpi_;
  ParseFlags flags_;
  bool asian_;
  int width_;
  int height_;
  double aspect_;
  double lininess_;
};

bool is_frame_corner(const POLY_STEP& outline, const I2BOX& frame) {
  const I2BOX& box = outline.box;
  const BoxEdgePoints points = count_box_edge_points(outline);
  // The edges must coincide exactly, and the contour must follow more than half of the box's side:
  // a box 10 high needs over 5 points there. A corner takes both a side and an end, so a piece
  // along a single edge does not qualify.
  const bool along_side = (box.left == frame.left && points.left > box.height() / 2) ||
                          (box.right == frame.right && points.right > box.height() / 2);
  const bool along_end = (box.top == frame.top && points.top > box.width() / 2) ||
                         (box.bottom == frame.bottom && points.bottom > box.width() / 2);
  return along_side && along_end;
}

}  // namespace

OutlineRole judge_outline(const POLY_STEP& outline, int dpi, ParseFlags flags) {
  return OutlineJudge(outline, dpi, flags).role();
}

bool is_frame_debris(const POLY_STEP& outline, const I2BOX& container, int dpi) {
  constexpr int max_sliver_length = 7;

  const I2BOX& box = outline.box;
  if (box.width() >= dpi / 4 || box.height() >= dpi / 4) return false;
  const bool at_side = box.left == container.left || box.right == container.right;
  const bool at_end = box.top == container.top || box.bottom == container.bottom;
  // Corners are tried first because their two arms make them larger than the slivers below, which
  // are one pixel thick and at most 7 long.
  if (at_side && at_end && is_frame_corner(outline, container)) return true;
  if (at_end && box.height() <= 1) return box.width() <= max_sliver_length;
  return at_side && box.width() <= 1 && box.height() <= max_sliver_length;
}

}  // namespace zelk
