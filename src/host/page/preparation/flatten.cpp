#include "host/page/preparation/flatten.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "host/image/components.h"
#include "host/image/image_ops.h"
#include "host/image/morphology.h"

namespace zelk {
namespace {

// Ground darker than this share of the page's white is no paper but a blot, a picture or a very bold stroke.
constexpr double darkest_paper = 0.25;
constexpr int darkest_white = 64;

// A mark must be this share as deep as the page's usual ink, and stand this far out of the paper's grain.
constexpr double faintest_ink_share = 0.3;
constexpr int faintest_ink_depth = 24;
constexpr double faintest_ink_in_grains = 1.5;

constexpr int stroke_fringe = 4;

// Paper coarser than this is smoothed first.
constexpr int coarse_grain = 24;

// Sharpening brings back the hairlines and the gaps between letters that scanning blurs; small text loses more of them.
double sharpening_for(int text_height) { return std::clamp(24.0 / text_height, 1.5, 2.5); }

// In text this small a hairline is thinner than a pixel.
constexpr int highest_text_with_faint_hairlines = 10;
// A darker stroke needs no help, and made bolder it runs into the next letter.
constexpr int darkest_hairline = 96;

// A hairline that falls between two pixels leaves both pale, and the threshold then turns a "$" into an "S". So a pixel
// that is darker than those on either side also gets the ink of the darker of them.
CImage with_hairlines_gathered(const CImage& grey) {
  constexpr int white = 255;
  CImage result = grey;
  const auto gathered = [](int before, int level, int after) {
    const bool is_pale_ridge = level >= darkest_hairline && level < before && level <= after;
    return is_pale_ridge ? level - (white - std::min(before, after)) : level;
  };
  for (int y = 1; y + 1 < grey.height(); ++y) {
    const std::uint8_t* above = grey.row(y - 1);
    const std::uint8_t* row = grey.row(y);
    const std::uint8_t* below = grey.row(y + 1);
    std::uint8_t* out = result.row(y);
    for (int x = 1; x + 1 < grey.width(); ++x) {
      const int level = std::min(gathered(row[x - 1], row[x], row[x + 1]), gathered(above[x], row[x], below[x]));
      out[x] = static_cast<std::uint8_t>(std::max(level, 0));
    }
  }
  return result;
}

// Which marks of `after` hold several of those of `before` side by side. The parts of one broken letter mostly lie
// above each other.
std::vector<bool> joined_letters(const Components& before, const Components& after) {
  std::vector<int> first_part(after.size(), -1);
  std::vector<bool> joined(after.size());
  before.for_each_run([&](int part, int y, const PixelRun& run) {
    const int mark = after.at((run.start + run.end) / 2, y);
    if (mark < 0) return;
    if (first_part[mark] < 0) first_part[mark] = part;
    const tagRECT& first = before[first_part[mark]].box;
    const tagRECT& box = before[part].box;
    const int shared_columns = std::min(first.right, box.right) - std::max(first.left, box.left);
    if (2 * shared_columns < std::min(first.width(), box.width())) joined[mark] = true;
  });
  return joined;
}

// The serifs of close letters are hairlines too. Letters that would run together keep them as they were. A large
// initial also has parts side by side, the tips of its own serifs, and would lose them.
CImage with_hairlines_gathered_in_letters(const CImage& grey, int text_height, double sharpening) {
  const int highest_letter = 3 * text_height;
  const auto marks_of = [&](const CImage& image) {
    return Components(ImageCutThreshold(sharpened(image, sharpening), ink_threshold));
  };
  CImage result = with_hairlines_gathered(grey);
  const Components marks = marks_of(result);
  const std::vector<bool> joined = joined_letters(marks_of(grey), marks);
  marks.for_each_run([&](int mark, int y, const PixelRun& run) {
    if (joined[mark] && marks[mark].box.height() <= highest_letter)
      std::copy_n(grey.row(y) + run.start, run.length(), result.row(y) + run.start);
  });
  return result;
}

// Much of a page is bare paper, where one look-up serves a whole stretch of pixels.
constexpr int stretch = 32;

bool is_even(const std::uint8_t* pixels) {
  std::uint8_t differences = 0;
  for (int x = 0; x < stretch; ++x) differences |= pixels[x] ^ pixels[0];
  return differences == 0;
}

// Maps two images of one size, pixel by pixel, into the first.
template <typename Function>
void map_levels(CImage& target, const CImage& other, Function function) {
  std::vector<std::uint8_t> table(256 * 256);
  for (int i = 0; i < 256 * 256; ++i)
    table[i] = static_cast<std::uint8_t>(std::clamp(function(i >> 8, i & 255), 0, 255));
  const std::uint8_t* const results = table.data();
  const int width = target.width();
  for (int y = 0; y < target.height(); ++y) {
    std::uint8_t* first = target.row(y);
    const std::uint8_t* second = other.row(y);
    for (int start = 0; start < width; start += stretch) {
      const int end = std::min(start + stretch, width);
      if (end - start == stretch && is_even(first + start) && is_even(second + start)) {
        std::fill_n(first + start, stretch, results[first[start] << 8 | second[start]]);
      } else {
        for (int x = start; x < end; ++x) first[x] = results[first[x] << 8 | second[x]];
      }
    }
  }
}

// How much of the paper's light each pixel lacks, from 0 to 255. The paper is found by closing over the strokes, which
// keeps the edges of shaded cells where they are.
CImage ink_depths(const CImage& grey, int radius) {
  CImage depths = local_minimum(local_maximum(grey, radius), radius);
  const int white = std::max(level_fractile(sampled_histogram(depths), 0.9), darkest_white);
  map_levels(depths, grey, [&](int paper, int level) {
    if (paper < darkest_paper * white) paper = white;
    // Shadow is only half made up for, as its noise would grow with its ink.
    return 2 * 255 * (paper - level) / (paper + white);
  });
  return depths;
}

// The depth of bare paper, which is not 0 because the closing rides on its brightest specks.
int grain_of(const CImage& depths) {
  constexpr int deepest_grain = 100;
  PixelCounts paper = sampled_histogram(depths);
  std::fill(paper.begin() + deepest_grain, paper.end(), 0);
  return level_fractile(paper, 0.45);
}

}  // namespace

CImage flatten(const CImage& grey, int text_height) {
  const int radius = std::max(text_height / 2, 4);
  CImage depths = ink_depths(grey, radius);
  int grain = grain_of(depths);
  const bool coarse = grain > coarse_grain;
  if (coarse) {
    depths = ink_depths(sharpened(grey, -1), radius);
    grain = grain_of(depths);
  }

  CImage levels = local_maximum(depths, radius);
  const int least_depth = grain + std::max(faintest_ink_depth, static_cast<int>(faintest_ink_in_grains * grain));
  PixelCounts ink = sampled_histogram(levels);
  std::fill_n(ink.begin(), std::min(least_depth, 255), 0);
  const int usual_ink = level_fractile(ink, 0.75);
  const int faintest = std::max(least_depth, grain + static_cast<int>(faintest_ink_share * (usual_ink - grain)));
  // What only just counts as a mark is not stretched to full black, or the grain round it would follow.
  const int least_range = 3 * (faintest - grain) / 2;

  map_levels(depths, levels, [&](int depth, int deepest) { return deepest < faintest ? 0 : depth; });
  // Where only the pale fringe of a stroke is within reach, the stroke itself must still set the range.
  levels = local_maximum(std::move(levels), stroke_fringe);
  map_levels(levels, depths, [&](int deepest, int depth) {
    return 255 - 255 * (depth - grain) / std::max(deepest - grain, least_range);
  });
  const double sharpening = sharpening_for(text_height);
  if (text_height <= highest_text_with_faint_hairlines)
    levels = with_hairlines_gathered_in_letters(levels, text_height, sharpening);
  return sharpened(levels, sharpening);
}

}  // namespace zelk
