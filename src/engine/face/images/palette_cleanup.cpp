// Every step chooses the entries to keep and, for each of the others, the one that stands in for it.
#include "engine/face/images/palette_cleanup.h"

#include <algorithm>
#include <limits>
#include <numeric>

#include "host/image/index_map.h"

namespace zelk {
namespace {

// Shrinks the palette of an image and renumbers its pixels to match. A step starts from the
// identity map, points the entries it gives up at others, by use or by closeness of colour, and
// passes the map to drop_replaced_entries. That packs the kept entries to the front and repeats
// the last of them up to the end. The repeated tail records the palette's length, and
// used_entry_count reads it back, so a later step can go on from an earlier one's result.
constexpr int entry_count = std::tuple_size_v<Palette>;
constexpr int max_entries_in_use = 254;
constexpr int max_duplicate_difference = 2;

int entry_difference(RGB8 a, RGB8 b) {
  return std::abs(a.red - b.red) + std::abs(a.green - b.green) + std::abs(a.blue - b.blue);
}

// Counts the run of equal entries at the end as one: if 10 to 255 are equal and 9 differs, the
// answer is 11. It is never below 1.
int used_entry_count(const Palette& palette) {
  int count = entry_count;
  while (count > 1 && palette[count - 2] == palette.back()) --count;
  return count;
}

// For each entry, the one that stands for it: itself, if it is kept.
IndexMap all_entries_kept() {
  IndexMap stand_ins;
  std::iota(stand_ins.begin(), stand_ins.end(), 0);
  return stand_ins;
}

// The entries from `count` on repeat the one before.
void drop_replaced_entries(CImage& image, const IndexMap& stand_ins, int count) {
  const Palette old_palette = image.GetPalette();
  Palette palette;
  IndexMap places{};
  int kept = 0;
  for (int index = 0; index < count; ++index) {
    if (stand_ins[index] != index) continue;
    places[index] = static_cast<std::uint8_t>(kept);
    palette[kept++] = old_palette[index];
  }
  // At least one entry must be kept, or kept - 1 would fall before the palette. Merging into the
  // lower index keeps entry 0, and the histogram step returns early when nothing is used.
  std::fill(palette.begin() + kept, palette.end(), palette[kept - 1]);

  IndexMap map;
  for (int index = 0; index < entry_count; ++index) {
    int entry = std::min(index, count - 1);
    while (stand_ins[entry] != entry) entry = stand_ins[entry];
    map[index] = places[entry];
  }
  map_indexes(image, map);
  image.SetPalette(palette);
}

// Each call gives up one more entry, the later of the closest two still kept; on a tie the first
// pair found stays. The survivor keeps its own colour, nothing is averaged.
void merge_closest_pair(const Palette& palette, int count, IndexMap& stand_ins) {
  std::pair<int, int> closest;
  int min_difference = std::numeric_limits<int>::max();
  for (int first = 0; first < count; ++first) {
    for (int second = first + 1; second < count && stand_ins[first] == first; ++second) {
      const int difference = entry_difference(palette[first], palette[second]);
      if (stand_ins[second] != second || difference >= min_difference) continue;
      min_difference = difference;
      closest = {first, second};
    }
  }
  stand_ins[closest.second] = static_cast<std::uint8_t>(closest.first);
}

RGB8 snapped_to_black_or_white(RGB8 colour) {
  constexpr int widest_grey_spread = 9;
  constexpr int lightest_black = 14;
  constexpr int darkest_white = 241;
  const auto [least, greatest] = std::minmax({colour.red, colour.green, colour.blue});
  if (greatest - least > widest_grey_spread) return colour;
  // The spread is at most 9 here, so the two tests cannot both hold: (236, 240, 241) turns white
  // and (14, 20, 23) black.
  return greatest >= darkest_white ? RGB8{255, 255, 255} : least <= lightest_black ? RGB8{} : colour;
}

}  // namespace

void compact_palette_by_histogram(CImage& image, const PixelCounts& histogram) {
  const Palette palette = image.GetPalette();
  std::vector<std::uint8_t> used;
  for (const std::uint8_t index : all_entries_kept()) {
    if (histogram[index] != 0) used.push_back(index);
  }
  if (used.empty()) return;
  IndexMap stand_ins = all_entries_kept();
  for (int index = 0; index < entry_count; ++index) {
    if (histogram[index] != 0) continue;
    stand_ins[index] =
        std::ranges::min(used, {}, [&](int other) { return entry_difference(palette[index], palette[other]); });
  }
  drop_replaced_entries(image, stand_ins, entry_count);
}

void reduce_full_palette(CImage& image) {
  const Palette palette = image.GetPalette();
  const int count = used_entry_count(palette);
  if (!image.IsPalette() || count <= max_entries_in_use) return;
  IndexMap stand_ins = all_entries_kept();
  // A count of 256 takes two merges, 255 takes one.
  for (int left = count; left > max_entries_in_use; --left) merge_closest_pair(palette, count, stand_ins);
  drop_replaced_entries(image, stand_ins, count);
}

void merge_duplicate_entries(CImage& image) {
  Palette palette = image.GetPalette();
  const int count = used_entry_count(palette);
  if (!image.IsPalette() || count == entry_count) return;
  IndexMap stand_ins = all_entries_kept();
  for (int first = 0; first < count; ++first) {
    for (int second = first + 1; second < count && stand_ins[first] == first; ++second) {
      // Entries are compared with kept ones only, so likeness is not passed on: of the blues 0, 2
      // and 4, the second joins the first and the third stays.
      if (stand_ins[second] == second &&
          entry_difference(palette[first], palette[second]) <= max_duplicate_difference) {
        stand_ins[second] = static_cast<std::uint8_t>(first);
      }
    }
  }
  if (stand_ins == all_entries_kept()) return;
  drop_replaced_entries(image, stand_ins, count);
  std::ranges::transform(image.GetPalette(), palette.begin(), snapped_to_black_or_white);
  image.SetPalette(palette);
}

}  // namespace zelk
