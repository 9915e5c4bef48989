#include "training/corpus/typed_figures.h"

#include <cmath>
#include <numbers>

namespace zelk::training {

namespace {

constexpr float longest_segment = 0.035f;  // in ems: short enough for strokes that can be bent

// Lines between these points. Those of a figure are given in shares of its width and its height.
using Stroke = std::vector<Point>;

// A straight bar with square ends, which reach half its thickness beyond both points.
Contour bar(Point from, Point to, float thickness) {
  const float length = std::hypot(to.x - from.x, to.y - from.y);
  const Point along{(to.x - from.x) / length, (to.y - from.y) / length};
  const Point aside{-along.y * thickness / 2, along.x * thickness / 2};
  const float full_length = length + thickness;
  const int steps = static_cast<int>(full_length / longest_segment) + 1;
  Contour right_side;
  Contour left_side;
  for (int step = 0; step <= steps; ++step) {
    const float way = full_length * step / steps - thickness / 2;
    const Point at{from.x + along.x * way, from.y + along.y * way};
    right_side.push_back({at.x - aside.x, at.y - aside.y});
    left_side.push_back({at.x + aside.x, at.y + aside.y});
  }
  right_side.insert(right_side.end(), left_side.rbegin(), left_side.rend());
  return right_side;
}

std::vector<Stroke> open_four(Random& random) {
  const float crossbar = random.uniform(0.18f, 0.38f);
  const float stem = random.uniform(0.62f, 0.8f);
  return {{{random.uniform(0.25f, 0.55f), 1}, {0, crossbar}, {1, crossbar + random.uniform(-0.02f, 0.06f)}},
          {{stem + random.uniform(0, 0.06f), random.uniform(0.45f, 0.72f)}, {stem, 0}}};
}

// From the tip of the serif at the upper left to that of the bowl.
std::vector<Stroke> flat_three(Random& random) {
  constexpr int steps = 12;
  const Point neck{random.uniform(0.3f, 0.5f), random.uniform(0.54f, 0.64f)};
  const Point middle{random.uniform(0.42f, 0.5f), neck.y / 2};
  Stroke stroke{{random.uniform(0.9f, 1), 1}, neck};
  const float serif = random.uniform(-0.1f, 0.2f);
  const float left = random.uniform(0, 0.12f);
  stroke.insert(stroke.begin(), {left, 1});
  if (serif > 0) stroke.insert(stroke.begin(), {left, 1 - serif});
  const float end = std::numbers::pi_v<float> * random.uniform(1.2f, 1.5f);
  for (int step = 0; step <= steps; ++step) {
    const float angle = end * step / steps;  // clockwise from the top
    const float width = std::sin(angle) > 0 ? 1 - middle.x : middle.x;
    stroke.push_back({middle.x + width * std::sin(angle), middle.y * (1 + std::cos(angle))});
  }
  return {stroke};
}

}  // namespace

std::optional<GlyphOutline> draw_typed_figure(std::u16string_view text, const Typeface& typeface, Random& random) {
  constexpr float open_four_share = 0.15f;
  constexpr float flat_three_share = 0.07f;  // worn ones look like a 5
  const bool is_four = text == u"4";
  if ((!is_four && text != u"3") || !random.chance(is_four ? open_four_share : flat_three_share)) return std::nullopt;
  const std::vector<Stroke> strokes = is_four ? open_four(random) : flat_three(random);
  const float thickness = random.log_uniform(0.04f, 0.11f);
  const float advance = typeface.glyph(text)->advance;
  const float width = advance * random.uniform(0.7f, 0.95f) - thickness;
  const float height = typeface.metrics().cap_height - thickness;
  const float lean = random.chance(0.5f) ? random.uniform(0, 0.2f) : 0;
  const auto place = [&](Point point) {
    const float y = point.y * height;
    return Point{(advance - width) / 2 + point.x * width + lean * y, thickness / 2 + y};
  };
  GlyphOutline outline{.contours = {}, .advance = advance};
  for (const Stroke& stroke : strokes) {
    for (std::size_t i = 1; i < stroke.size(); ++i)
      outline.contours.push_back(bar(place(stroke[i - 1]), place(stroke[i]), thickness));
  }
  return outline;
}

}  // namespace zelk::training
