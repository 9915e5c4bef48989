// In grey, a yellow heading is hardly darker than white paper, and would pass for show-through. Its colour tells it as
// clearly as black ink would. But a highlighter, the tint of a cell, the bars of a chart and many icons have the same
// colours, and darkened they would spoil the text on them or pass for letters. So the classifier has to know some.
#include "host/page/preparation/coloured_letters.h"

#include <algorithm>
#include <cstdint>
#include <iterator>
#include <vector>

#include "host/base/band_index.h"
#include "host/base/vectorised.h"
#include "host/image/components.h"
#include "host/image/image_ops.h"
#include "host/image/text_measures.h"
#include "host/page/preparation/letter_sense.h"

namespace zelk {
namespace {

// Darker colours are ink as they are.
constexpr int darkest_light_colour = 170;

// Leaves 0 where there is a strong but light colour. Pure white has none: something was wiped off the page there.
ZELK_VECTORISED void find_light_colours(const std::uint8_t* grey, const std::uint8_t* colours, int width,
                                        std::uint8_t* __restrict out) {
  constexpr int white = 255;
  constexpr int min_colour = 100;
  for (int x = 0; x < width; ++x) {
    const int is_paper = colours[x] < min_colour;
    const int is_ink = grey[x] < darkest_light_colour;
    const int is_wiped = grey[x] == white;
    out[x] = static_cast<std::uint8_t>(is_paper | is_ink | is_wiped);
  }
}

CImage light_colours_in(const CImage& grey, const CImage& colours) {
  std::vector<std::uint8_t> others(grey.width());
  return cut_rows(grey.size(), grey.resolution(), 1, [&](int y) {
    find_light_colours(grey.row(y), colours.row(y), grey.width(), others.data());
    return others.data();
  });
}

// A highlighted word has ink in it, and so have the gaps between its letters. JPEG strews a little everywhere. A sticky
// note or a frame may hold as little, but in whole letters.
std::vector<tagRECT> marks_without_ink(const CImage& light_colours, const CImage& ink,
                                       const std::vector<tagRECT>& dark_letters) {
  constexpr int min_area_per_ink = 20;
  BandIndex rows;
  for (const tagRECT& letter : dark_letters) rows.add(letter.top, letter.bottom);
  std::vector<tagRECT> marks;
  for (const Component& shape : Components(light_colours)) {
    const tagRECT around = shape.box.grown(1, 1) & ink.bounds();
    const std::int64_t ink_around = ImageHistogram(ink, &around)[1];
    if (min_area_per_ink * ink_around > around.area()) continue;
    const auto is_inside = [&](int letter) { return shape.box.contains(dark_letters[letter]); };
    if (ink_around == 0 || !rows.any_near(shape.box.top, shape.box.bottom, is_inside)) marks.push_back(shape.box);
  }
  return marks;
}

// JPEG stores colours at half the size, so the shades of `before` count too, or small letters would blur.
void darken_by_colour(CImage& grey, const CImage& before, const CImage& colours, const tagRECT& area) {
  for (int y = area.top; y < area.bottom; ++y) {
    for (int x = area.left; x < area.right; ++x)
      grey.row(y)[x] = static_cast<std::uint8_t>(std::max(before.row(y)[x] - colours.row(y)[x] / 3, 0));
  }
}

}  // namespace

void darken_light_coloured_words(CImage& grey, const CImage& colours, const LanguageSet& languages) {
  const CImage light_colours = light_colours_in(grey, colours);
  if (ImageHistogram(light_colours)[1] == 0) return;
  const CImage ink = ImageCutThreshold(grey, darkest_light_colour);
  const std::vector<tagRECT> dark_letters = letter_boxes(mark_boxes(Components(ink)));
  const std::vector<tagRECT> marks = marks_without_ink(light_colours, ink, dark_letters);
  // Where all text has such a colour, it is the darkest ink, and is cleaned as any other.
  const auto letters =
      std::ranges::count_if(marks, [&](const tagRECT& mark) { return !may_be_drawing(mark, light_colours); });
  if (std::ssize(dark_letters) < letters) return;
  const CImage words = places_of_words(light_colours, marks, languages);
  if (words.empty()) return;

  constexpr int soft_edge = 2;
  const CImage before = grey;
  for (const tagRECT& mark : marks) {
    if (words.GetPixel(mark.centre_x(), mark.centre_y()))
      darken_by_colour(grey, before, colours, mark.grown(soft_edge, soft_edge) & grey.bounds());
  }
}

}  // namespace zelk
