// A band is a stretch of flat rows between two long horizontal edges. Columns are eight pixels wide, a byte of the
// work images.
#include "engine/layout/pdf/tree/colour_bands.h"

#include "engine/layout/pdf/pdf_debug.h"
#include "host/image/image_ops.h"

namespace zelk {
namespace {

// A run of 31 pixels covers at least three whole bytes wherever it starts (7 + 24), which matters
// because the bands are looked for byte by byte.
constexpr int min_run_length = 31;
constexpr int highest_band = 19;
constexpr int edges_before_gradient = 3;
constexpr std::uint8_t full_byte = 0xFF;

// Marks the long runs of one row.
struct RunMarker {
  std::uint8_t* row;
  int start = 0;

  void end_at(int x) {
    if (x - start >= min_run_length) fill_bits(row, start, x, true);
    start = x;
  }
};

struct ColourRuns {
  CImage edges;  // the colour changes from this row to the next, but not along them
  CImage flats;
  std::uint32_t pixel_count = 0;
};

ColourRuns find_colour_runs(const CImage& indexes, const CImage& colours, const tagRECT& area, int index) {
  const CImage blank({area.width(), area.height()}, colours.resolution(), 1);
  ColourRuns runs{blank, blank};
  const auto colour_at = [&](int x, int y) { return colours.GetPixel(area.left + x, area.top + y); };
  // Both loops stop one short, since a pixel is compared with its neighbours to the right and
  // below.
  for (int y = 0; y + 1 < area.height(); ++y) {
    RunMarker edge{runs.edges.row(y)};
    RunMarker flat{runs.flats.row(y)};
    for (int x = 0; x + 1 < area.width(); ++x) {
      if (indexes.row(area.top + y)[area.left + x] != index) {
        edge.start = flat.start = x;
        continue;
      }
      ++runs.pixel_count;
      const int here = colour_at(x, y);
      const int below = colour_at(x, y + 1);
      const bool changes_along = here != colour_at(x + 1, y) || below != colour_at(x + 1, y + 1);
      // A pixel can carry on at most one of the two runs: the edge if the colour changes
      // downwards, the flat if it does not. A change to the right, in this row or the next, ends
      // both.
      if (changes_along || here == below) edge.end_at(x);
      if (changes_along || here != below) flat.end_at(x);
    }
    edge.end_at(area.width() - 1);
    flat.end_at(area.width() - 1);
  }
  return runs;
}

// Edges count as a series while the rows between them are flat and they lie at most 19 rows apart.
// With edges at rows 10, 20, 30 and 40 the first three are only counted; the fourth marks rows 30
// to 39, and an edge at 50 would mark 40 to 49.
void mark_bands_in_column(const ColourRuns& runs, int column, CImage& bands) {
  int last_edge = 0;
  int last_uneven = 0;
  int edge_count = 0;
  for (int y = 0; y < bands.height(); ++y) {
    if (runs.edges.row(y)[column] == full_byte) {
      // An edge row is not flat itself, so the two are equal as long as nothing uneven has come
      // since the last edge.
      if (last_uneven != last_edge || y - last_edge > highest_band) {
        edge_count = 0;
      } else if (edge_count++ >= edges_before_gradient) {
        for (int row = last_edge; row < y; ++row) bands.row(row)[column] = full_byte;
      }
      last_edge = y;
    }
    if (runs.flats.row(y)[column] != full_byte) last_uneven = y;
  }
}

}  // namespace

bool colour_transition_test(const CImage& indexes, const CImage& colours, const tagRECT& area, int index) {
  const ColourRuns runs = find_colour_runs(indexes, colours, area, index);
  CImage bands(runs.edges.size(), colours.resolution(), 1);
  for (int column = 0; column < area.width() / 8; ++column) mark_bands_in_column(runs, column, bands);
  show_colour_bands(bands);
  // With 1000 pixels of the index, 500 in bands still pass as one colour and 501 do not.
  return ImageHistogram(bands)[1] <= runs.pixel_count / 2;
}

}  // namespace zelk
