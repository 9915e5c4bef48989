// Large letters stand in a row or are drawn like one, and are of one shade throughout; a row of tinted cells is square
// or has text in it.
#include "host/page/preparation/large_shapes.h"

#include <algorithm>
#include <map>
#include <vector>

#include "host/image/image_ops.h"
#include "host/image/text_measures.h"

namespace zelk {
namespace {

constexpr double palest_letter = 0.78;  // of the page's white
constexpr double min_stroke_in_heights = 0.35;
constexpr double min_intricacy = 24;          // a disc has 20
constexpr double max_shape_unevenness = 0.3;  // of the shape's depth
constexpr int reduction = 4;                  // rows are sought among boxes of the size of ordinary letters

bool may_be_large_letter(const Component& shape, int text_height) {
  const bool is_stem = shape.box.height() >= 2 * shape.box.width();
  return shape.stroke_width() >= min_stroke_in_heights * text_height && shape.box.height() >= 2 * text_height &&
         shape.box.width() <= 3 * shape.box.height() && (shape.intricacy() >= min_intricacy || is_stem);
}

// The day on a calendar's leaf has no neighbour. Nor have the bars of a chart, which are solid, and the shadow over
// half a receipt, which is far more ragged than any letter.
bool may_stand_alone(const Component& shape) {
  constexpr double max_density = 0.8;
  constexpr double max_intricacy = 150;
  return shape.density() <= max_density && shape.intricacy() >= min_intricacy && shape.intricacy() <= max_intricacy;
}

// The disc of a logo. The stops and dashes of a headline are as solid, but lower than its letters beside them. A dark
// photograph fills its box.
bool is_solid(const Component& shape, int text_height) {
  constexpr int min_side_in_heights = 3;
  constexpr double max_density = 0.9;
  return std::min(shape.box.width(), shape.box.height()) >= min_side_in_heights * text_height &&
         shape.density() <= max_density && shape.intricacy() < min_intricacy;
}

tagRECT reduced(const tagRECT& box) {
  return {box.left / reduction, box.top / reduction, box.right / reduction, box.bottom / reduction};
}

struct LargeShape {
  bool is_letter = false;
  PixelCounts levels{};
  int shade = 0;

  bool is_of_one_shade(int white) const {
    return shade - level_fractile(levels, 0.005) <= max_shape_unevenness * (white - shade);
  }

  // A letter's edges run where it is half as dark, or a bold one would grow bolder and its counters close. Outside them
  // it ends as pale as the rim beyond. Next to white, that rim would be sharpened into specks, and a letter among
  // specks passes for a drawing.
  int settled(int level, int white) const {
    if (!is_letter) return white;
    return 2 * level < shade + white ? 0 : static_cast<int>(palest_letter * white);
  }
};

// By their numbers.
std::map<int, LargeShape> large_shapes_among(const Components& shapes, int text_height) {
  std::vector<tagRECT> boxes;
  for (const Component& shape : shapes) {
    if (shape.box.height() >= 2 * text_height) boxes.push_back(reduced(shape.box));
  }
  const std::vector<tagRECT> in_rows = letter_boxes(boxes);
  // The table on which a card was photographed surrounds it.
  const auto has_higher_neighbour = [&](const tagRECT& box) {
    const tagRECT near = reduced(box.grown(box.width(), 2 * box.height()));
    return std::ranges::any_of(boxes, [&](const tagRECT& other) {
      return other.height() > reduced(box).height() && other.overlaps(near) && !other.contains(reduced(box));
    });
  };
  // Such as the ring of a pie chart and the roads of a map.
  const auto surrounds_print = [&](const tagRECT& box) {
    return std::ranges::any_of(shapes, [&](const Component& other) {
      return 2 * other.box.height() >= text_height && other.box != box && box.contains(other.box);
    });
  };
  std::map<int, LargeShape> found;
  for (int i = 0; i < shapes.size(); ++i) {
    const Component& shape = shapes[i];
    if (may_be_large_letter(shape, text_height) && ((may_stand_alone(shape) && !surrounds_print(shape.box)) ||
                                                    std::ranges::count(in_rows, reduced(shape.box)) > 0)) {
      found[i] = {.is_letter = true};
    } else if (is_solid(shape, text_height) && !has_higher_neighbour(shape.box)) {
      found[i] = {};
    }
  }
  return found;
}

}  // namespace

void settle_large_shapes(EditedPage page, int text_height) {
  const int white = page_white(page);
  const Components shapes(ImageCutThreshold(page, static_cast<int>(palest_letter * white)));
  std::map<int, LargeShape> found = large_shapes_among(shapes, text_height);
  const auto for_each_run = [&](auto visit) {
    if (found.empty()) return;
    shapes.for_each_run([&](int number, int y, const PixelRun& run) {
      const auto shape = found.find(number);
      if (shape != found.end()) visit(shape->second, y, run);
    });
  };
  for_each_run([&](LargeShape& shape, int y, const PixelRun& run) {
    for (int x = run.start; x < run.end; ++x) ++shape.levels[page->row(y)[x]];
  });
  for (auto& [number, shape] : found) shape.shade = level_fractile(shape.levels, 0.5);
  std::erase_if(found, [&](const auto& shape) { return !shape.second.is_of_one_shade(white); });
  for_each_run([&](const LargeShape& shape, int y, const PixelRun& run) {
    std::uint8_t* row = page.change().row(y);
    for (int x = run.start; x < run.end; ++x) row[x] = static_cast<std::uint8_t>(shape.settled(row[x], white));
  });
}

}  // namespace zelk
