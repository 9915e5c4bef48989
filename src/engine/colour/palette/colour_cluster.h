// A palette while its entries are being merged. The pixels of the index image are rewritten only once, at the end.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "host/image/image_ops.h"

namespace zelk {

// A new palette index for each old one.
using IndexTable = std::array<std::uint8_t, 256>;

IndexTable identity_table();
void translate_indexes(CImage& indexes, const IndexTable& table);

enum class MeanRounding { nearest, down };

struct COLOR_CLUSTER {
  COLOR_CLUSTER(const Palette& colours, const PixelCounts& counts) : palette(colours), histogram(counts) {}

  // The entries that have pixels, in order.
  std::vector<int> used_entries() const;

  // Entries with the same label become one, of their mean colour, and are numbered from 0 in the order of the labels.
  // Entries beyond those keep their colours. Answers the number now in use.
  int merge_labelled(IndexTable labels, MeanRounding rounding);

  Palette palette;
  PixelCounts histogram;
  IndexTable table = identity_table();  // where each of the first indexes has gone
};

}  // namespace zelk
