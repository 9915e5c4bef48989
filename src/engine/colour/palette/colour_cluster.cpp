/*
 * Merges palette entries by label and rewrites index images through a lookup table. A merge sums
 * the colours of the entries in use, weighted by their pixels, packs the means at the front of the
 * palette and carries the table on to the new numbers. Merges can thus follow one another, and the
 * table still leads from the first indexes to the present ones.
 */
#include "engine/colour/palette/colour_cluster.h"

#include <algorithm>
#include <numeric>

namespace zelk {

IndexTable identity_table() {
  IndexTable table;
  std::iota(table.begin(), table.end(), 0);
  return table;
}

void translate_indexes(CImage& indexes, const IndexTable& table) {
  for (int y = 0; y < indexes.height(); ++y) {
    std::uint8_t* row = indexes.row(y);
    std::transform(row, row + indexes.width(), row, [&](std::uint8_t index) { return table[index]; });
  }
}

std::vector<int> COLOR_CLUSTER::used_entries() const {
  std::vector<int> used;
  for (int entry = 0; entry < std::ssize(histogram); ++entry) {
    if (histogram[entry] > 0) used.push_back(entry);
  }
  return used;
}

int COLOR_CLUSTER::merge_labelled(IndexTable labels, MeanRounding rounding) {
  struct Sum {
    std::uint64_t pixels = 0, red = 0, green = 0, blue = 0;
  };
  const std::vector<int> used = used_entries();
  std::array<Sum, 256> by_label;
  for (const int entry : used) {
    Sum& sum = by_label[labels[entry]];
    const std::uint64_t pixels = histogram[entry];
    sum.pixels += pixels;
    sum.red += pixels * palette[entry].red;
    sum.green += pixels * palette[entry].green;
    sum.blue += pixels * palette[entry].blue;
  }

  int merged = 0;
  IndexTable index_of_label{};
  // The sums are complete, so the counts can be refilled from the front; entries past the merged
  // ones stay at zero and drop out of used_entries.
  histogram.fill(0);
  for (std::size_t label = 0; label < by_label.size(); ++label) {
    const Sum& sum = by_label[label];
    if (sum.pixels == 0) continue;
    // Half the divisor rounds to the nearest: a total of 11 over 4 pixels gives (11 + 2) / 4 = 3,
    // but 2 when rounding down.
    const std::uint64_t bias = rounding == MeanRounding::nearest ? sum.pixels / 2 : 0;
    const auto mean = [&](std::uint64_t total) { return static_cast<std::uint8_t>((total + bias) / sum.pixels); };
    palette[merged] = {mean(sum.red), mean(sum.green), mean(sum.blue)};
    histogram[merged] = static_cast<std::uint32_t>(sum.pixels);
    index_of_label[label] = static_cast<std::uint8_t>(merged++);
  }

  // Labels must become packed indexes before the table goes through them: if 9 had gone to 4, and
  // 4 now goes to 1, then 9 goes to 1.
  for (const int entry : used) labels[entry] = index_of_label[labels[entry]];
  for (std::uint8_t& index : table) index = labels[index];
  return merged;
}

}  // namespace zelk
