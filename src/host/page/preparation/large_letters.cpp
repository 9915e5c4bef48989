// Such letters stand in a row and are of one shade throughout; a row of tinted cells is square or has text in it.
#include "host/page/preparation/large_letters.h"

#include <algorithm>
#include <map>
#include <vector>

#include "host/image/image_ops.h"
#include "host/image/text_measures.h"

namespace zelk {
namespace {

constexpr double palest_letter = 0.78;  // of the page's white
constexpr double min_stroke_in_heights = 0.35;
constexpr double min_intricacy = 24;
constexpr double max_letter_unevenness = 0.3;  // of the letter's depth
constexpr int reduction = 4;                   // rows are sought among boxes of the size of ordinary letters

bool may_be_large_letter(const Component& shape, int text_height) {
  const bool is_stem = shape.box.height() >= 2 * shape.box.width();
  return shape.stroke_width() >= min_stroke_in_heights * text_height && shape.box.height() >= 2 * text_height &&
         shape.box.width() <= 3 * shape.box.height() && (shape.intricacy() >= min_intricacy || is_stem);
}

tagRECT reduced(const tagRECT& box) {
  return {box.left / reduction, box.top / reduction, box.right / reduction, box.bottom / reduction};
}

// The numbers of the large letters, each with an empty histogram.
std::map<int, PixelCounts> large_letters_among(const Components& shapes, int text_height) {
  std::vector<tagRECT> boxes;
  for (const Component& shape : shapes) {
    if (shape.box.height() >= 2 * text_height) boxes.push_back(reduced(shape.box));
  }
  const std::vector<tagRECT> in_rows = letter_boxes(boxes);
  std::map<int, PixelCounts> letters;
  for (int i = 0; i < shapes.size(); ++i) {
    if (may_be_large_letter(shapes[i], text_height) && std::ranges::count(in_rows, reduced(shapes[i].box)) > 0)
      letters[i] = {};
  }
  return letters;
}

bool is_of_one_shade(const PixelCounts& levels, int white) {
  const int shade = level_fractile(levels, 0.5);
  return shade - level_fractile(levels, 0.005) <= max_letter_unevenness * (white - shade);
}

}  // namespace

void darken_large_letters(CImage& grey, int text_height) {
  const int white = page_white(grey);
  const Components shapes(ImageCutThreshold(grey, static_cast<int>(palest_letter * white)));
  std::map<int, PixelCounts> letters = large_letters_among(shapes, text_height);
  const auto for_each_pixel = [&](auto visit) {
    if (letters.empty()) return;
    shapes.for_each_run([&](int number, int y, const PixelRun& run) {
      const auto letter = letters.find(number);
      if (letter == letters.end()) return;
      for (int x = run.start; x < run.end; ++x) visit(letter->second, grey.row(y)[x]);
    });
  };
  for_each_pixel([](PixelCounts& levels, std::uint8_t pixel) { ++levels[pixel]; });
  std::erase_if(letters, [&](const auto& letter) { return !is_of_one_shade(letter.second, white); });
  for_each_pixel([](const PixelCounts&, std::uint8_t& pixel) { pixel = 0; });
}

}  // namespace zelk
