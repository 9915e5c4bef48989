// Most of such a page is dark, and its words are among the light shapes. Unlike the search for dark panels, this asks
// nothing of the ground, which may hold photographs.
#include "host/page/preparation/polarity.h"

#include <algorithm>
#include <optional>
#include <vector>

#include "host/image/image_ops.h"
#include "host/image/text_measures.h"

namespace zelk {
namespace {

constexpr double min_dark_share = 0.55;
constexpr int min_range_of_shades = 50;
// The counters of light letters are dark shapes that stand in words too.
constexpr int light_letters_per_dark_one = 3;
constexpr int min_light_letters = 8;

struct DarkGround {
  int lightest;  // what is lighter may be lettering
  int darkest;   // and so may what is darker
  bool is_bare;  // but for a few light words at most
};

// Nothing unless most of the page is dark.
std::optional<DarkGround> dark_ground_of(const CImage& grey) {
  PixelCounts levels = sampled_histogram(grey);
  int darkest = level_fractile(levels, 0.02);
  int lightest = level_fractile(levels, 0.998);
  // The few words on the cover of a book or on a large screen take up less than that, and one of them may fall between
  // the rows of the sample.
  const bool is_bare = lightest - darkest < min_range_of_shades;
  if (is_bare) {
    constexpr double least_lettering = 0.00001;
    levels = ImageHistogram(grey);
    darkest = level_fractile(levels, least_lettering);
    lightest = level_fractile(levels, 1 - least_lettering);
  }
  const int limit = (darkest + lightest) / 2;
  if (lightest - darkest < min_range_of_shades || level_fractile(levels, min_dark_share) >= limit) return std::nullopt;
  std::fill(levels.begin() + limit, levels.end(), 0);
  const int ground = level_fractile(levels, 0.5);
  const bool holds_darker = ground - darkest >= min_range_of_shades;
  return DarkGround{limit, holds_darker ? (darkest + ground) / 2 : 0, is_bare && !holds_darker};
}

// A light label may have a dark word on it.
bool holds_label(const Components& light) {
  const auto is_label = [](const Component& shape) {
    return shape.density() > 0.7 && shape.box.width() >= shape.box.height() && shape.box.height() >= 16;
  };
  return std::ranges::any_of(light, is_label);
}

// The inside of a light frame, and the space between the lines of music, are dark shapes in a row, but no letters. The
// margins between photographs, on which dark letters may stand, are broader than such lines.
bool is_frame(const Component& shape) {
  constexpr double max_density = 0.2;
  constexpr double broadest_line = 5;
  return shape.density() < max_density && shape.stroke_width() <= broadest_line;
}

// A dark slide that was printed on white paper has dark text in its margins, and is better taken for a panel.
bool reaches_the_edges(const CImage& dark) {
  const int width = dark.width();
  const int height = dark.height();
  int count = 0;
  for (int x = 0; x < width; ++x) count += dark.GetPixel(x, 0) + dark.GetPixel(x, height - 1);
  for (int y = 0; y < height; ++y) count += dark.GetPixel(0, y) + dark.GetPixel(width - 1, y);
  return count >= min_dark_share * 2 * (width + height);
}

// Without what is printed in white on a sheet that lies on a dark desk, such as the headings of its tables.
std::vector<tagRECT> marks_off_sheets(const Components& light, ImageSize size) {
  constexpr double min_sheet_share = 0.15;
  const double min_area = min_sheet_share * size.width * size.height;
  std::vector<tagRECT> marks = mark_boxes(light);
  for (const Component& sheet : light) {
    if (static_cast<double>(sheet.area) < min_area) continue;
    std::erase_if(marks, [&](const tagRECT& mark) { return sheet.box.contains(mark); });
  }
  return marks;
}

// Both are bilevel. `darker` is what stands out from a dark ground: on white paper, a shadow over most of the page can
// be as dark. Too few letters to make a chain must fill the picture as text does, unless the ground is bare.
bool has_light_text(const CImage& dark, const CImage& darker, bool is_bare) {
  if (!reaches_the_edges(dark)) return false;
  CImage negative = dark;
  negative.InvertRect();
  const Components light(negative);
  const int light_letters = letters_in_words(marks_off_sheets(light, dark.size()));
  CImage without_frames = dark;
  light.paint(without_frames, true, is_frame);
  const auto outnumber = [&](const CImage& ink) {
    return light_letters >= light_letters_per_dark_one * letters_in_words(mark_boxes(Components(ink)));
  };
  if (!outnumber(without_frames) || !outnumber(darker)) return false;
  if (light_letters >= min_light_letters) return true;
  if (holds_label(light)) return false;
  if (is_bare && light_letters > 0) return true;
  const std::vector<tagRECT> marks = mark_boxes(light);
  return crop_text_height(marks, dark.size()) || lone_text_height(marks, dark.size());
}

}  // namespace

bool is_light_on_dark(const CImage& image) {
  if (image.bits_per_pixel() == 1) {
    const PixelCounts counts = sampled_histogram(image);
    return counts[1] > min_dark_share * (counts[0] + counts[1]) && has_light_text(image, {}, false);
  }
  const std::optional<DarkGround> ground = dark_ground_of(image);
  return ground && has_light_text(ImageCutThreshold(image, ground->lightest), ImageCutThreshold(image, ground->darkest),
                                  ground->is_bare);
}

}  // namespace zelk
