// Graphic zones that stand on the page before the parse, as a map that decomposition takes into account.
#include <algorithm>
#include <functional>
#include <utility>

#include "engine/face/locate/pipeline.h"

namespace zelk {
namespace {

// Records which cells of the page lie under graphic zones, and passes that on to decomposition.
// build_zone_cell_map fills the face's map, one byte per cell and row after row, and deletes the
// zones it has marked. merge_zone_cell_map then moves the marks into the caller's map and leaves
// the face's empty.
constexpr std::uint8_t graphic_cell = 12;

void mark_cells(PageCellMap& map, ImageSize page, const tagRECT& rect) {
  const int columns = page_cell_counts(page).width;
  // The last row and column are included, so cells touched in part count whole. With a cell side
  // of 8, a left of 10 and a right of 30 would mark columns 1 to 3.
  const int last_row = std::min(rect.bottom, page.height) / page_cell_side;
  const int last_column = std::min(rect.right, page.width) / page_cell_side;
  for (int row = std::max(rect.top, 0) / page_cell_side; row <= last_row; ++row) {
    for (int column = std::max(rect.left, 0) / page_cell_side; column <= last_column; ++column) {
      map[row * columns + column] = graphic_cell;
    }
  }
}

}  // namespace

void build_zone_cell_map(TarvoFaceClass& face) {
  const ImageSize size = face.image_copy.size();
  const ImageSize cells = page_cell_counts(size);
  face.zone_cell_map.assign(cells.width * cells.height, 0);
  // Runs backwards, so that deleting a zone does not shift the ones still to be visited.
  for (int index = face.page.OCRZoneCount() - 1; index >= 0; --index) {
    const CZone& zone = face.page.OCRZone(index);
    if (zone.type != ZONETYPE::graphic) continue;
    for (const tagRECT& rect : zone.rects()) mark_cells(face.zone_cell_map, size, rect);
    face.page.DeleteOCRZone(index);
  }
}

void merge_zone_cell_map(TarvoFaceClass& face, PageCellMap& cell_map) {
  PageCellMap zones = std::exchange(face.zone_cell_map, {});
  if (cell_map.empty()) {
    cell_map = std::move(zones);
  } else {
    // A cell that holds 3 becomes 15 under a zone; the bits already there survive.
    std::ranges::transform(zones, cell_map, cell_map.begin(), std::bit_or<std::uint8_t>());
  }
}

}  // namespace zelk
