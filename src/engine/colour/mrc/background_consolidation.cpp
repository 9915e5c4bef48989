// The picture's colours are merged into a few, the large ones among them are chosen, and their pixels are repainted.
#include "engine/colour/mrc/background_consolidation.h"

#include <algorithm>
#include <bitset>
#include <optional>
#include <vector>

#include "engine/colour/mrc/mrc_debug.h"
#include "engine/colour/palette/consolidation.h"
#include "host/image/components.h"
#include "host/image/image_ops.h"
#include "host/image/morphology.h"
#include "host/image/palette.h"
#include "host/services/mrc_settings.h"

namespace zelk {
namespace {

// The percentages of the picture from which the commonest colour, and the near white, are flattened.
INT_THRESHOLD mrc_consolidate_rate{"mrc_consolidate_rate", 90};
INT_THRESHOLD mrc_consolidate_rate_white{"mrc_consolidate_rate_white", 75};

constexpr int min_bright_level = 235;

bool is_gray_palette(const CImage& picture) {
  constexpr int min_greys = 208;
  constexpr int max_spread = 14;
  return std::ranges::count_if(ImgTransformPalette(picture).GetPalette(), [](RGB8 entry) {
           const auto [low, high] = std::minmax({entry.red, entry.green, entry.blue});
           return high - low <= max_spread;
         }) >= min_greys;
}

// Greys lie close together, and would merge too soon.
ConsolidationMode consolidation_mode_for(const CImage& picture) {
  if (picture.bits_per_pixel() == 8 || is_gray_palette(picture)) return ConsolidationMode::halfway;
  return sts_bMRCEnableMultiSelectorLayer == 1 ? ConsolidationMode::fully : ConsolidationMode::by_content;
}

// Palette indexes.
struct MainColours {
  int first = 0;
  int second = 0;
  std::optional<int> white;  // the commonest bright one
  std::optional<int> ink;    // the commonest of the rest that has no bright channel
};

MainColours find_main_colours(const ConsolidatedImage& image) {
  const auto commonest = [&](auto qualifies) {
    std::optional<int> best;
    for (int i = 0; i < std::ssize(image.counts); ++i) {
      if (image.counts[i] > (best ? image.counts[*best] : 0) && qualifies(i, image.palette[i])) best = i;
    }
    return best;
  };
  MainColours main;
  main.first = commonest([](int, RGB8) { return true; }).value_or(0);
  main.second = commonest([&](int i, RGB8) { return i != main.first; }).value_or(main.first);
  main.white = commonest([](int, RGB8 c) { return std::min({c.red, c.green, c.blue}) >= min_bright_level; });
  main.ink = commonest([&](int i, RGB8 c) {
    return i != main.first && i != main.second && std::max({c.red, c.green, c.blue}) < min_bright_level;
  });
  return main;
}

// A block that was merged into another is left empty.
void merge_overlapping_blocks(std::vector<tagRECT>& blocks) {
  for (bool merged = true; merged;) {
    merged = false;
    for (std::size_t i = 0; i + 2 < blocks.size(); ++i) {
      for (std::size_t j = i + 1; j < blocks.size(); ++j) {
        if (!blocks[i].overlaps(blocks[j])) continue;
        blocks[i] |= std::exchange(blocks[j], {});
        merged = true;
      }
    }
  }
}

// The sky of a photograph is as bright as the paper, and would be flattened with it. So the boxes round whatever is
// not paper get an index that is never repainted. False when there are too many of them to be pictures.
bool fill_ink_block_rects(CImage& indexes, const CImage& picture, int index) {
  constexpr std::size_t max_blocks = 500;
  constexpr int reach = 2;
  CImage grey;
  grey.ConvertImageArea(picture, 8);
  CImage ink = ImageCutThreshold(grey, min_bright_level);
  ImgErosion8(ink);
  save_layer_picture("colorbgbin", ink);

  std::vector<tagRECT> blocks;
  for (const Component& block : Components(ink)) blocks.push_back(block.box.grown(reach, reach) & ink.bounds());
  if (blocks.size() > max_blocks) return false;
  merge_overlapping_blocks(blocks);
  for (const tagRECT& block : blocks) {
    const tagRECT box = block.grown(-reach, -reach);
    indexes.FillRect(&box, index);
  }
  save_layer_picture("color_pal", indexes);
  return true;
}

using IndexSet = std::bitset<256>;

// On a page of tinted boxes no colour dominates, so lesser shares will do.
IndexSet large_colours(const ConsolidatedImage& image, const MainColours& main) {
  constexpr double lenient_divisor = 250;
  const auto& counts = image.counts;
  const std::int64_t total = image.indexes.bounds().area();
  const double dominant_share = mrc_consolidate_rate / 100.0;
  const double large_share = mrc_consolidate_rate / lenient_divisor;
  double share = static_cast<double>(counts[main.first]) / total;
  if (main.white && main.white != main.first && share < dominant_share) {
    share = static_cast<double>(counts[main.first]) / (total - counts[*main.white]);
  }

  IndexSet chosen;
  const bool dominates = share >= dominant_share;
  if (dominates || share >= large_share) chosen.set(main.first);
  if (!dominates && share > large_share && counts[main.second] > total / 4) chosen.set(main.second);
  if (main.white && (dominates || counts[*main.white] >= total * mrc_consolidate_rate_white / lenient_divisor)) {
    chosen.set(*main.white);
  }
  return chosen;
}

IndexSet dominant_colours(const ConsolidatedImage& image, const MainColours& main, int min_white_percent) {
  const auto reaches = [&](int index, int percent) {
    return 100 * std::int64_t{image.counts[index]} >= percent * image.indexes.bounds().area();
  };
  IndexSet chosen;
  chosen[main.first] = reaches(main.first, mrc_consolidate_rate);
  if (main.white) chosen[*main.white] = reaches(*main.white, min_white_percent);
  return chosen;
}

IndexSet choose_flat_colours(BgConsolidation mode, ConsolidatedImage& image, const CImage& picture) {
  if (image.counts.empty()) return {};
  const MainColours main = find_main_colours(image);
  if (mode == BgConsolidation::large) return large_colours(image, main);
  const bool ink_is_safe = main.white && main.ink && fill_ink_block_rects(image.indexes, picture, *main.ink);
  const bool any_white = ink_is_safe && mode == BgConsolidation::any_white;
  return dominant_colours(image, main, any_white ? 0 : mrc_consolidate_rate_white.value());
}

}  // namespace

CImage consolidate_bg(BgConsolidation mode, const CImage& picture, int merge_limit) {
  CImage result;
  result.ConvertImageArea(picture, 24);
  ConsolidatedImage image = color_consolidate_image(result, consolidation_mode_for(picture), merge_limit);
  const IndexSet flat = choose_flat_colours(mode, image, result);
  if (flat.none()) return picture;

  save_layer_picture("mrcbgrn_cons", image.indexes);
  for (int y = 0; y < result.height(); ++y) {
    for (int x = 0; x < result.width(); ++x) {
      const int index = image.indexes.row(y)[x];
      if (flat[index]) result.SetPixel(x, y, static_cast<int>(image.palette[index].packed()));
    }
  }
  if (picture.IsPalette()) return ImgTransformPalette(result);
  result.ConvertImageArea(result, picture.bits_per_pixel());
  save_layer_picture("mrcbgrn_new", result);
  return result;
}

}  // namespace zelk
