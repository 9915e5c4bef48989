// A scan has thousands of shades for what a reader sees as a handful of inks. Consolidation merges the entries of its
// palette, in passes of growing distance, until only visibly different colours remain.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "engine/colour/palette/colour_cluster.h"
#include "host/base/threshold.h"
#include "host/image/palette.h"

namespace zelk {

// Colours this far apart are never merged.
inline INT_THRESHOLD cpparse_colorconsmaxdistance{"cpparse_colorconsmaxdistance", 6000, {0, 100000}};
// The most merges in one pass.
inline INT_THRESHOLD cpparse_colorconsmaxmerge{"cpparse_colorconsmaxmerge", 256};

// One byte a pixel, and what each value stands for. The image's own palette is not looked at.
struct IndexImage {
  CImage indexes;
  Palette palette{};
};

// Of an image of any depth.
IndexImage make_color_index_image(const CImage& image);

// The passes run at every hundredth distance strictly between the two.
struct DistanceRange {
  int start = 0;
  int end = 0;
};

// Ends before the three commonest colours of an image would merge.
DistanceRange choose_consolidation_range(const Palette& palette, const PixelCounts& histogram);

using ColourDistance = int (*)(RGB8, RGB8);

// Merges entries that are closer than `limit`, at most `max_merges` pairs. Answers the number then in use.
int merge_palette_by_distance(COLOR_CLUSTER& cluster, int limit, int max_merges, ColourDistance distance);

// Runs the passes and rewrites the pixels. Answers the pixel count of each entry in use; none when no pass ran.
std::vector<std::uint32_t> consolidate_index_image(IndexImage& image, DistanceRange range, int merge_limit,
                                                   ColourDistance distance);

// How far an image's colours are merged.
enum class ConsolidationMode { by_content = 0, fully = 1, halfway = 2 };

struct ConsolidatedImage : IndexImage {
  std::vector<std::uint32_t> counts;  // pixels of each entry in use
};

ConsolidatedImage color_consolidate_image(const CImage& image, ConsolidationMode mode, int merge_limit);

// Merges the palette of the objects and gives them their new indexes. Answers the number of entries in use.
int color_consolidate_palette(std::span<objcolor> objects, Palette& palette, int merge_limit);

// A grey that is nearly black or white becomes so; `strict` wants it nearer.
RGB8 snap_near_gray_color(RGB8 colour, bool strict);
void snap_palette_extremes(Palette& palette);

}  // namespace zelk
