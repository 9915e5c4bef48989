// Every patch of colour that is left will be taken for part of a graphic. So the soft edges of letters and rules must
// go with the letters, and on a scan the grain of the paper too.
#include "host/page/backdrop/backdrop.h"

#include <algorithm>
#include <functional>
#include <map>
#include <numeric>

#include "host/image/image_ops.h"
#include "host/image/index_map.h"
#include "host/image/morphology.h"
#include "host/page/backdrop/lettering.h"

namespace zelk {
namespace {

// The greatest difference in any channel between two colours that are taken for one.
constexpr int rendering_noise = 3;
constexpr int scanning_noise = 24;

constexpr int fringe_width = 4;  // of a letter, where small type was enlarged
constexpr int soft_edge_width = 5;
constexpr int grain_block = 8;
constexpr int reserved_index = 255;

int channel_distance(RGB8 a, RGB8 b) {
  return std::max({std::abs(a.red - b.red), std::abs(a.green - b.green), std::abs(a.blue - b.blue)});
}

std::uint8_t nearest_entry(const Palette& palette, RGB8 colour) {
  const auto nearest =
      std::ranges::min_element(palette, {}, [&](RGB8 entry) { return channel_distance(entry, colour); });
  return static_cast<std::uint8_t>(nearest - palette.begin());
}

CImage indexes_of_colours(const CImage& colours, const Palette& palette) {
  constexpr int shift = 2;  // colours that agree in their upper bits share an answer
  constexpr int bits = 8 - shift;
  std::vector<std::int16_t> known(1 << 3 * bits, -1);
  CImage indexes(colours.size(), colours.resolution(), 8);
  for (int y = 0; y < colours.height(); ++y) {
    const std::uint8_t* pixel = colours.row(y);
    for (int x = 0; x < colours.width(); ++x, pixel += 3) {
      std::int16_t& index = known[(pixel[0] >> shift << bits | pixel[1] >> shift) << bits | pixel[2] >> shift];
      if (index < 0) index = nearest_entry(palette, {pixel[0], pixel[1], pixel[2]});
      indexes.row(y)[x] = static_cast<std::uint8_t>(index);
    }
  }
  return indexes;
}

// Each colour becomes the commonest one near it.
void merge_near_colours(CImage& image, int noise) {
  const PixelCounts counts = sampled_histogram(image);
  const Palette palette = image.GetPalette();
  IndexMap by_count, map;
  std::iota(by_count.begin(), by_count.end(), 0);
  std::ranges::stable_sort(by_count, std::greater(), [&](std::uint8_t index) { return counts[index]; });

  std::vector<std::uint8_t> kept;
  for (const std::uint8_t index : by_count) {
    const auto near = std::ranges::find_if(
        kept, [&](int other) { return channel_distance(palette[index], palette[other]) <= noise; });
    map[index] = index == reserved_index || near == kept.end() ? index : *near;
    if (map[index] == index && index != reserved_index) kept.push_back(index);
  }
  map_indexes(image, map);
}

// Rescaling overshoots a little.
bool may_be_mixture(RGB8 colour, RGB8 a, RGB8 b) {
  constexpr int tolerance = 20;
  const auto lies_between = [&](std::uint8_t RGB8::*channel) {
    const auto [low, high] = std::minmax(a.*channel, b.*channel);
    return colour.*channel + tolerance >= low && colour.*channel <= high + tolerance;
  };
  return lies_between(&RGB8::red) && lies_between(&RGB8::green) && lies_between(&RGB8::blue);
}

// `pixel` is the last of one tint, and `step` leads on to another. The mixed pixels between them take the nearer tint.
void harden_edge(const Palette& palette, std::uint8_t* pixel, std::ptrdiff_t step) {
  const std::uint8_t* end = pixel + step;
  for (int width = 0; end[0] != end[step]; end += step) {
    if (++width > soft_edge_width) return;
  }
  if (*end == *pixel) return;
  const RGB8 from = palette[*pixel];
  const RGB8 to = palette[*end];
  for (std::uint8_t* mixed = pixel + step; mixed != end; mixed += step) {
    const RGB8 colour = palette[*mixed];
    if (!may_be_mixture(colour, from, to)) return;
    *mixed = channel_distance(colour, from) < channel_distance(colour, to) ? *pixel : *end;
  }
}

// Otherwise the round corners of a box would be traced as strips of many colours.
void harden_edges(CImage& image) {
  constexpr int reach = soft_edge_width + 2;
  const Palette palette = image.GetPalette();
  for (int y = 0; y < image.height(); ++y) {
    std::uint8_t* row = image.row(y);
    for (int x = 1; x + reach < image.width(); ++x) {
      if (row[x] == row[x - 1] && row[x] != row[x + 1]) harden_edge(palette, row + x, 1);
    }
  }
  for (int y = 1; y + reach < image.height(); ++y) {
    const std::uint8_t* above = image.row(y - 1);
    std::uint8_t* row = image.row(y);
    const std::uint8_t* below = image.row(y + 1);
    for (int x = 0; x < image.width(); ++x) {
      if (row[x] == above[x] && row[x] != below[x]) harden_edge(palette, row + x, below - row);
    }
  }
}

CImage lettering_mask(const Lettering& lettering, const CImage& page, int fringe) {
  CImage mask(page.size(), page.resolution(), 1);
  lettering.ink.for_each_run([&](int number, int y, const PixelRun& run) {
    if (lettering.is_text(number)) fill_bits(mask.row(y), run.start, run.end, true);
  });
  for (int round = 0; round < fringe; ++round) ImgDilatation8(mask);
  // Other ink keeps its pixels, however near it lies.
  lettering.ink.for_each_run([&](int number, int y, const PixelRun& run) {
    if (lettering.kinds[number] == InkKind::stroke) fill_bits(mask.row(y), run.start, run.end, false);
  });
  return mask;
}

// A run takes the colour on both its sides, or else the colours of the row above, which is clean already. Where the
// mask reaches over the edge of a tint, or over a hairline, the pixels that are no ink and go on from there stay: with
// a bite out of its side, a box of text would be a graphic.
void paint_over(const CImage& mask, const CImage& bilevel, CImage& image) {
  const RunTable runs(mask);
  for (int y = 0; y < image.height(); ++y) {
    std::uint8_t* row = image.row(y);
    for (const PixelRun& run : runs.row(y)) {
      const int left = image.GetPixel(run.start - 1, y);
      const int right = image.GetPixel(run.end, y);
      for (int x = run.start; x < run.end; ++x) {
        const int above = y > 0 ? image.row(y - 1)[x] : std::max({left, right, 0});
        const bool goes_on = row[x] == above || row[x] == left || row[x] == right;
        if (goes_on && bilevel.GetPixel(x, y) == 0) continue;
        row[x] = static_cast<std::uint8_t>(left == right && left >= 0 ? left : above);
      }
    }
  }
}

// Counts votes for indices without clearing a whole table each time.
class Election {
 public:
  void vote(std::uint8_t index) {
    if (votes_[index]++ == 0) candidates_.push_back(index);
  }
  // Ends the round; the earliest candidate wins a tie.
  std::uint8_t winner() {
    const std::uint8_t best =
        *std::ranges::max_element(candidates_, {}, [&](std::uint8_t index) { return votes_[index]; });
    for (const std::uint8_t index : candidates_) votes_[index] = 0;
    candidates_.clear();
    return best;
  }

 private:
  std::array<int, 256> votes_{};
  std::vector<std::uint8_t> candidates_;
};

std::uint8_t commonest_index(const CImage& image, const tagRECT& area, Election& election) {
  const tagRECT inside = area & image.bounds();
  for (int y = inside.top; y < inside.bottom; ++y) {
    for (int x = inside.left; x < inside.right; ++x) election.vote(image.row(y)[x]);
  }
  return election.winner();
}

// Each block takes its commonest colour, and then that of most blocks around it.
void level_grain(CImage& image) {
  const auto block_at = [](int x, int y) {
    return tagRECT{0, 0, grain_block, grain_block}.moved(x * grain_block, y * grain_block);
  };
  CImage blocks({(image.width() + grain_block - 1) / grain_block, (image.height() + grain_block - 1) / grain_block}, {},
                8);
  Election election;
  for (int y = 0; y < blocks.height(); ++y) {
    for (int x = 0; x < blocks.width(); ++x) blocks.row(y)[x] = commonest_index(image, block_at(x, y), election);
  }
  for (int y = 0; y < blocks.height(); ++y) {
    for (int x = 0; x < blocks.width(); ++x) {
      election.vote(blocks.row(y)[x]);  // so that the corner of a box holds its own
      const tagRECT block = block_at(x, y);
      image.FillRect(&block, commonest_index(blocks, {x - 1, y - 1, x + 2, y + 2}, election));
    }
  }
}

// By the number of the component: the commonest colour of each stroke.
std::vector<std::uint8_t> stroke_colours(const Lettering& lettering, const CImage& image) {
  std::map<int, PixelCounts> counts;
  lettering.ink.for_each_run([&](int number, int y, const PixelRun& run) {
    if (lettering.kinds[number] != InkKind::stroke) return;
    PixelCounts& of_stroke = counts[number];
    for (int x = run.start; x < run.end; ++x) ++of_stroke[image.row(y)[x]];
  });
  std::vector<std::uint8_t> colours(lettering.ink.size());
  for (const auto& [number, of_stroke] : counts) {
    colours[number] = static_cast<std::uint8_t>(std::ranges::max_element(of_stroke) - of_stroke.begin());
  }
  return colours;
}

// The pixels that border on a stroke take the colour next further out.
void wipe_stroke_fringes(const Lettering& lettering, const CImage& bilevel, CImage& image) {
  const auto pull = [&](int x, int y, int dx, int dy) {
    if (bilevel.GetPixel(x, y) == 0 && bilevel.GetPixel(x + dx, y + dy) == 0)
      image.row(y)[x] = image.row(y + dy)[x + dx];
  };
  lettering.ink.for_each_run([&](int number, int y, const PixelRun& run) {
    if (lettering.kinds[number] != InkKind::stroke) return;
    pull(run.start - 1, y, -1, 0);
    pull(run.end, y, +1, 0);
  });
  lettering.ink.for_each_run([&](int number, int y, const PixelRun& run) {
    if (lettering.kinds[number] != InkKind::stroke) return;
    for (int x = run.start - 1; x <= run.end; ++x) {
      pull(x, y - 1, 0, -1);
      pull(x, y + 1, 0, +1);
    }
  });
}

void draw_strokes(const Lettering& lettering, std::span<const std::uint8_t> colours, CImage& image) {
  lettering.ink.for_each_run([&](int number, int y, const PixelRun& run) {
    if (lettering.kinds[number] == InkKind::stroke)
      std::fill_n(image.row(y) + run.start, run.length(), colours[number]);
  });
}

}  // namespace

CImage ConvertBG2Palette(const CImage& preprocessed, const CImage& source, const CImage& palette_version) {
  if (&source == &preprocessed) return palette_version;
  const Palette palette = palette_version.GetPalette();
  const ImageSize size = palette_version.size();
  CImage colours;
  colours.ConvertImageArea(source, 24);
  if (colours.size() != size) colours.GetImageArea(colours, nullptr, &size);
  CImage indexes = indexes_of_colours(colours, palette);
  indexes.set_resolution(palette_version.resolution());
  indexes.SetPalette(palette);
  return indexes;
}

void flatten_backdrop(const CPage& page, CImage& image) {
  const CImage& bilevel = *page.GetImage(IMAGEINDEX::bilevel);
  const Lettering lettering = find_lettering(page, bilevel);
  if (image.bits_per_pixel() == 1) {
    CImage kept = lettering_mask(lettering, image, 0);
    ImageInvert(kept);
    AndImgs(image, kept);
    return;
  }

  const bool is_scan = !page.isTextualPdf();
  merge_near_colours(image, is_scan ? scanning_noise : rendering_noise);
  const std::vector<std::uint8_t> colours = stroke_colours(lettering, image);
  wipe_stroke_fringes(lettering, bilevel, image);
  paint_over(lettering_mask(lettering, image, fringe_width), bilevel, image);
  is_scan ? level_grain(image) : harden_edges(image);
  draw_strokes(lettering, colours, image);
}

}  // namespace zelk
