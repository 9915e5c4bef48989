// An object's pixels are sampled by their depth: inside the stroke, on its edge, and in the open round it. The inside
// gives the colour, corrected for the paper that the scanner blurred into it. An object that hardly differs from what
// surrounds it is an accident of thresholding, and is dropped.
#include "engine/colour/mrc/foreground/object_colours.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <optional>
#include <ranges>

#include "engine/colour/colour_distance.h"
#include "engine/colour/mrc/foreground/foreground_debug.h"
#include "engine/colour/mrc/foreground/stroke_depth.h"
#include "engine/colour/mrc/mrc_debug.h"
#include "engine/geometry/measure/render.h"
#include "host/base/threshold.h"
#include "host/image/pixels.h"

namespace zelk {
namespace {

// Strokes of this depth have an inside that no paper is blurred into.
INT_THRESHOLD imf_MRC_thickcharwidth{"imf_MRC_thickcharwidth", 6};

// A colour between the levels.
struct Shade {
  std::array<double, 3> channels{};

  RGB8 truncated(double bias = 0) const {
    const auto level = [&](int c) { return static_cast<std::uint8_t>(std::clamp(channels[c], 0.0, 255.0) + bias); };
    return {level(0), level(1), level(2)};
  }
  RGB8 rounded() const { return truncated(0.5); }
  int grey() const { return truncated().grey(); }

  // Half as far again from `other`.
  Shade pushed_from(const Shade& other) const {
    Shade pushed;
    for (int c = 0; c < 3; ++c) pushed.channels[c] = channels[c] + (channels[c] - other.channels[c]) / 2;
    return pushed;
  }
};

struct ShadeSum {
  std::array<std::int64_t, 3> sums{};
  std::int64_t count = 0;

  ShadeSum& operator+=(const ShadeSum& other) {
    for (int c = 0; c < 3; ++c) sums[c] += other.sums[c];
    count += other.count;
    return *this;
  }
  Shade mean() const {
    const auto pixels = static_cast<double>(count);
    return {{sums[0] / pixels, sums[1] / pixels, sums[2] / pixels}};
  }
};

struct ObjectSamples {
  ShadeSum background;
  ShadeSum inner;
  ShadeSum edge;
  ShadeSum stroke;                    // at any depth
  std::array<ShadeSum, 256> by_grey;  // the same

  Shade darkest_fifth() const { return first_fifth(by_grey); }
  Shade lightest_fifth() const { return first_fifth(by_grey | std::views::reverse); }

 private:
  Shade first_fifth(const auto& levels) const {
    ShadeSum taken;
    for (const ShadeSum& level : levels) {
      if ((taken += level).count >= std::max<std::int64_t>(stroke.count / 5, 1)) break;
    }
    return taken.mean();
  }
};

// The depths of a part of the selector.
struct DepthPatch {
  CImage depths;
  tagRECT area;
};

// The box of a letter in italics, or of a frame, holds other objects; what is outside its own outline counts as open.
void open_outside_of(const POLY_STEP& outline, CImage& depths) {
  PIXELS inside(depths.width(), depths.height(), 1);
  outline.put_contour(0, 0, inside);
  fill_contour_image(inside);
  for (int y = 0; y < depths.height(); ++y) {
    for (int x = 0; x < depths.width(); ++x) {
      if (!bit_at(inside.row(y), x)) depths.row(y)[x] = open_background;
    }
  }
  save_layer_picture("adt2_smallrect", depths);
}

DepthPatch patch_round(const FgObject& object, const CImage& depth) {
  constexpr int speck_side = 4;
  constexpr int speck_margin = 4;
  constexpr int isolated_margin = 2;
  const bool is_speck = std::min(object.box.width(), object.box.height()) < speck_side;
  const int margin = is_speck ? speck_margin : object.isolated ? isolated_margin : 0;
  DepthPatch patch{{}, object.box.grown(margin, margin) & depth.bounds()};
  if (patch.depths.GetImageArea(depth, &patch.area) && margin == 0) open_outside_of(*object.outline, patch.depths);
  return patch;
}

RGB8 picture_colour(const CImage& picture, std::int64_t x, std::int64_t y) {
  const std::uint8_t* row = picture.row(static_cast<int>(y));
  if (picture.bits_per_pixel() == 8) return {row[x], row[x], row[x]};
  return {row[3 * x], row[3 * x + 1], row[3 * x + 2]};
}

ObjectSamples sample_fg_object_box(const tagRECT& box, const DepthPatch& patch, int thickness, ImageSize frame,
                                   const CImage& picture) {
  constexpr int pure_depth = 5;
  const int inner_depth = std::min(thickness, pure_depth);
  ObjectSamples samples;
  for (int y = patch.area.top; y < patch.area.bottom; ++y) {
    for (int x = patch.area.left; x < patch.area.right; ++x) {
      const int depth = patch.depths.row(y - patch.area.top)[x - patch.area.left];
      const RGB8 colour = picture_colour(picture, std::int64_t{x} * picture.width() / frame.width,
                                         std::int64_t{y} * picture.height() / frame.height);
      const ShadeSum pixel{{colour.red, colour.green, colour.blue}, 1};
      if (depth == open_background) {
        samples.background += pixel;
      } else if (depth != beside_stroke && box.contains_pixel(x, y)) {
        if (depth >= inner_depth) samples.inner += pixel;
        if (depth == inner_depth - 1) samples.edge += pixel;
        samples.stroke += pixel;
        samples.by_grey[colour.grey()] += pixel;
      }
    }
  }
  return samples;
}

bool is_clearly_lighter(int grey, int than) { return grey > than * 1.05; }

// No pixel of a thin stroke is pure ink; its most extreme ones come nearest.
std::optional<Shade> extreme_against(const ObjectSamples& samples, int object_grey) {
  const int paper_grey = samples.background.mean().grey();
  if (is_clearly_lighter(paper_grey, object_grey)) return samples.darkest_fifth();
  if (is_clearly_lighter(object_grey, paper_grey)) return samples.lightest_fifth();
  return std::nullopt;
}

std::optional<Shade> colour_from_inside(const ObjectSamples& samples, int thickness) {
  const Shade inner = samples.inner.mean();
  const int paper_grey = samples.background.mean().grey();
  const int inner_grey = inner.grey();
  if (thickness < imf_MRC_thickcharwidth) {
    if (const std::optional<Shade> extreme = extreme_against(samples, inner_grey)) return extreme;
  }
  if (samples.edge.count == 0) return is_clearly_lighter(paper_grey, inner_grey) ? std::optional(inner) : std::nullopt;

  // Where the shade still deepens from the edge inwards, the ink itself lies further on.
  const Shade edge = samples.edge.mean();
  const int edge_grey = edge.grey();
  const bool deepens =
      (paper_grey < edge_grey && edge_grey <= inner_grey) || (inner_grey <= edge_grey && edge_grey < paper_grey);
  return deepens ? inner.pushed_from(edge) : (ShadeSum(samples.inner) += samples.edge).mean();
}

std::optional<Shade> colour_from_edge(const ObjectSamples& samples) {
  if (samples.edge.count == 0) return std::nullopt;
  const std::optional<Shade> extreme = extreme_against(samples, samples.edge.mean().grey());
  if (!extreme) return std::nullopt;
  const RGB8 paper = samples.background.mean().truncated();
  return extreme->pushed_from({{1.0 * paper.red, 1.0 * paper.green, 1.0 * paper.blue}});
}

// A large patch of a tint that thresholding happened to take for ink. Small ones may be faint letters.
bool is_patch_of_background(const Shade& colour, const ShadeSum& background, const tagRECT& area, int dpi) {
  constexpr int min_samples = 300;
  constexpr int max_distance = 6700;
  constexpr int min_sides_per_inch = 7;
  return background.count >= min_samples && std::max(area.width(), area.height()) >= dpi / min_sides_per_inch &&
         hue_weighted_color_distance(colour.rounded(), background.mean().truncated()) <= max_distance;
}

void decide_fg_object_color(FgObject& object, const CImage& depth, const CImage& picture) {
  const DepthPatch patch = patch_round(object, depth);
  const StrokeDepth stroke = measure_stroke_depth(patch.depths, object.box.moved(-patch.area.left, -patch.area.top));
  if (stroke.is_blot) return log_dropped_object("bgdrop.txt", picture, object);

  const ObjectSamples samples = sample_fg_object_box(object.box, patch, stroke.thickness, depth.size(), picture);
  if (samples.background.count == 0) {
    object.verdict = FgObject::Verdict::black;
    return;
  }
  const bool has_inside = samples.inner.count > 0;
  const std::optional<Shade> colour =
      has_inside ? colour_from_inside(samples, stroke.thickness) : colour_from_edge(samples);
  if (!colour) return;
  if (has_inside && !object.is_rule() &&
      is_patch_of_background(*colour, samples.background, patch.area, picture.resolution().x)) {
    return log_dropped_object("bgcomp.txt", picture, object);
  }
  object.verdict = FgObject::Verdict::coloured;
  object.color = colour->rounded();
}

}  // namespace

void classify_fg_objects(std::span<FgObject> objects, const CImage& depth, const CImage& picture) {
  for (FgObject& object : objects) decide_fg_object_color(object, depth, picture);
}

}  // namespace zelk
