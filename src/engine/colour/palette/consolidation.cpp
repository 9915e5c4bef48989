/*
 * Reduces a palette by repeated merging under a rising distance limit. For an image, the histogram
 * of its indexes first sets the range of limits; a cluster then goes through the passes, each
 * starting from the mean colours that the last one left, and only afterwards are the pixels
 * translated and the palette stored. A list of coloured objects takes similar passes, with the
 * objects' counts as the histogram and their indexes in place of pixels.
 */
#include "engine/colour/palette/consolidation.h"

#include <algorithm>
#include <functional>
#include <numeric>
#include <optional>
#include <utility>

#include "engine/colour/colour_debug.h"
#include "engine/colour/colour_distance.h"

namespace zelk {
namespace {

// The largest distance that the passes may start from.
INT_THRESHOLD cpparse_colorconsstartmax{"cpparse_colorconsstartmax", 1500, {0, 100000}};
// The percentage of its pixels that a page with paper to speak of has in its commonest colour.
INT_THRESHOLD cpparse_colorconsdominantpct{"cpparse_colorconsdominantpct", 25};

constexpr int distance_step = 100;

int usual_start_distance() { return std::min<int>(cpparse_colorconsstartmax, 200); }

// Between each two of the three commonest colours.
std::array<int, 3> leading_distances(const Palette& palette, const PixelCounts& histogram) {
  std::array<std::uint32_t, 3> largest;
  std::ranges::partial_sort_copy(histogram, largest, std::greater{});
  const auto colour = [&](int rank) {
    // A rank without pixels, as in an image of one or two colours, counts as black.
    return largest[rank] > 0 ? palette[std::ranges::find(histogram, largest[rank]) - histogram.begin()] : RGB8{};
  };
  return {color_distance(colour(0), colour(1)), color_distance(colour(1), colour(2)),
          color_distance(colour(0), colour(2))};
}

int end_distance(const std::array<int, 3>& leading) {
  constexpr int same_colour_within = 2000;
  if (std::ranges::max(leading) <= same_colour_within) return same_colour_within;
  // Only pairs that differ clearly hold the end back. With leading distances of 1500, 3000 and
  // 7000 and a maximum of 6000, the end is 3000: the first pair may merge, while the second is
  // still apart when the passes stop short of 3000.
  int end = cpparse_colorconsmaxdistance;
  for (const int distance : leading) {
    if (distance > same_colour_within) end = std::min(end, distance);
  }
  return end;
}

// A fresh palette is dense, so that its first pass is held back lest whole ramps run together; unless it is all greys.
int first_pass_merges(const COLOR_CLUSTER& cluster, int merge_limit) {
  constexpr int greys_of_a_grey_page = 208;
  constexpr int cautious_merges = 100;
  const auto greys = std::ranges::count_if(cluster.used_entries(), [&](int entry) {
    // Black is not counted, so it takes 208 other greys in use to lift the limit on the first
    // pass.
    return colour_spread(cluster.palette[entry]) == 0 && cluster.palette[entry] != RGB8{};
  });
  return greys < greys_of_a_grey_page ? cautious_merges : merge_limit;
}

}  // namespace

IndexImage make_color_index_image(const CImage& image) {
  CImage indexes = ImgTransformPalette(image);
  // The palette is copied out before the image is moved from; the members of the returned braces
  // are filled from left to right, so asking for it there would come too late.
  const Palette palette = indexes.GetPalette();
  return {std::move(indexes), palette};
}

DistanceRange choose_consolidation_range(const Palette& palette, const PixelCounts& histogram) {
  const std::uint64_t pixels = std::accumulate(histogram.begin(), histogram.end(), std::uint64_t{0});
  // The division drops the fraction, so a share of 24.9 percent counts as 24. Without pixels the
  // share is 0, which avoids a division by zero.
  const auto dominant_percent =
      static_cast<int>(pixels ? std::uint64_t{100} * std::ranges::max(histogram) / pixels : 0);
  // A picture has no leading colours to keep apart, and its palette is so dense that the passes begin at half a step.
  if (dominant_percent < cpparse_colorconsdominantpct) return {-distance_step / 2, cpparse_colorconsmaxdistance};

  const std::array<int, 3> leading = leading_distances(palette, histogram);
  std::optional<int> start;
  if (dominant_percent == cpparse_colorconsdominantpct) {
    for (const int distance : leading) {
      if (distance <= cpparse_colorconsstartmax) start = std::max(start.value_or(0), distance);
    }
  }
  return {start.value_or(usual_start_distance()), end_distance(leading)};
}

int merge_palette_by_distance(COLOR_CLUSTER& cluster, int limit, int max_merges, ColourDistance distance) {
  // The palette does not change until merge_labelled, so all the distances of a pass are measured
  // between the colours it began with.
  const std::vector<int> used = cluster.used_entries();
  IndexTable labels = identity_table();
  int merges = 0;
  for (auto first = used.begin(); first != used.end(); ++first) {
    for (auto second = first + 1; second != used.end() && merges < max_merges; ++second) {
      if (distance(cluster.palette[*first], cluster.palette[*second]) >= limit) continue;
      // The label is handed on, so near colours form chains: if 0 is near 1 and 1 near 2, all
      // three get label 0, even when 0 and 2 are far apart. A later partner replaces an earlier
      // label. The limit counts pairs, not vanished entries: three colours all near each other use
      // up three merges.
      labels[*second] = labels[*first];
      ++merges;
    }
  }
  return cluster.merge_labelled(labels, MeanRounding::nearest);
}

std::vector<std::uint32_t> consolidate_index_image(IndexImage& image, DistanceRange range, int merge_limit,
                                                   ColourDistance distance) {
  COLOR_CLUSTER cluster(image.palette, ImageHistogram(image.indexes));
  int in_use = 0;
  int max_merges = first_pass_merges(cluster, merge_limit);
  // A range from 200 to 2000 gives the limits 300, 400 and so on up to 1900. When the range is too
  // short for a pass, the table remains the identity and no counts are returned.
  for (int limit = range.start + distance_step; limit < range.end; limit += distance_step) {
    // The exchange hands the cautious limit to the first pass and leaves the full one for those
    // that follow.
    in_use = merge_palette_by_distance(cluster, limit, std::exchange(max_merges, merge_limit), distance);
  }
  translate_indexes(image.indexes, cluster.table);
  image.palette = cluster.palette;
  image.indexes.SetPalette(image.palette);
  return {cluster.histogram.begin(), cluster.histogram.begin() + in_use};
}

ConsolidatedImage color_consolidate_image(const CImage& image, ConsolidationMode mode, int merge_limit) {
  ConsolidatedImage result{make_color_index_image(image), {}};
  DistanceRange range = choose_consolidation_range(result.palette, ImageHistogram(result.indexes));
  // The modes replace only the end; the start still comes from the content.
  if (mode == ConsolidationMode::fully) range.end = cpparse_colorconsmaxdistance;
  if (mode == ConsolidationMode::halfway) range.end = cpparse_colorconsmaxdistance / 2;
  result.counts = consolidate_index_image(result, range, merge_limit, hue_weighted_color_distance);
  show_palette_stage(result.indexes, result.palette, "LUT6000");
  return result;
}

int color_consolidate_palette(std::span<objcolor> objects, Palette& palette, int merge_limit) {
  // The same byte of the index serves for counting and for renumbering, so an object is sent where
  // its own count went.
  const auto entry_of = [](const objcolor& object) { return static_cast<std::uint8_t>(object.index); };
  COLOR_CLUSTER cluster(palette, {});
  for (const objcolor& object : objects) cluster.histogram[entry_of(object)] += object.count;

  const int leading_end = end_distance(leading_distances(palette, cluster.histogram));
  const int end = std::max<int>(leading_end, cpparse_colorconsmaxdistance);
  int in_use = 0;
  for (int limit = usual_start_distance() + distance_step; limit < end; limit += distance_step) {
    in_use = merge_palette_by_distance(cluster, limit, merge_limit, hue_weighted_color_distance);
  }

  for (objcolor& object : objects) object.index = cluster.table[entry_of(object)];
  palette = cluster.palette;
  // Snapping comes after the passes, which thus compare the colours as they were. Entries that
  // turn into the same black or white stay separate, and the answer still counts them both.
  snap_palette_extremes(palette);
  return in_use;
}

RGB8 snap_near_gray_color(RGB8 colour, bool strict) {
  const int grey_below_spread = strict ? 7 : 10;
  const int margin = strict ? 11 : 15;
  if (colour_spread(colour) >= grey_below_spread) return colour;
  // The darkest channel decides for black and the lightest for white. A grey of 12 becomes black
  // by the loose margin of 15 but stays under the strict one of 11; a grey of 241 becomes white
  // only loosely, as 241 is above 240 but not above 244.
  const auto [darkest, lightest] = std::minmax({colour.red, colour.green, colour.blue});
  if (darkest < margin) return {};
  return lightest > 255 - margin ? RGB8{255, 255, 255} : colour;
}

void snap_palette_extremes(Palette& palette) {
  for (RGB8& colour : palette) colour = snap_near_gray_color(colour, false);
}

}  // namespace zelk
