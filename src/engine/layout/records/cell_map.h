// Decomposition reasons about a block on a coarse grid: one byte for each cell of 8 x 8 pixels.
#pragma once

#include <algorithm>
#include <cstdint>
#include <span>
#include <vector>

#include "engine/geometry/region/extender.h"
#include "engine/model/clump/clump_flags.h"
#include "host/base/box.h"
#include "host/base/flags.h"

namespace zelk {

inline constexpr int cell_size = 8;

// A value map holds the size of text in units of so many pixels, up to a limit.
inline constexpr int text_value_unit = 4;
inline constexpr int max_text_value = 127;

enum class CellBit {
  // What was painted into the cell; the same bits as MAP_TYPE.
  text = 0,
  undecided = 1,
  noise = 2,
  graphics = 3,  // also a ruling line
  picture = 4,

  text_area = 5,   // text, or the space that text has spread over
  horizontal = 6,  // the direction of that text
  vertical = 7,
  bridged = vertical,  // once the text regions are made: a gap between two non-text cells
};
using Cell = Flags<CellBit, std::uint8_t>;

constexpr Cell cell_of_kind(MAP_TYPE kind) { return Cell::from_bits(static_cast<std::uint8_t>(kind)); }

// The cells of a map for so many pixels, with two spare columns and rows.
constexpr I2COORD cells_for(I2COORD pixels) { return {pixels.x / cell_size + 2, pixels.y / cell_size + 2}; }

// Ranges of cells are tagRECTs that exclude their right and bottom edges. Nothing reaches outside the grid: a cell
// there reads as empty and cannot be written.
template <class T>
class CellGrid {
 public:
  CellGrid() = default;
  // All empty. `origin` is the page position of the corner of cell (0, 0).
  explicit CellGrid(I2COORD size, I2COORD origin = {})
      : size_(std::max<int>(size.x, 0), std::max<int>(size.y, 0)),
        origin_(origin),
        cells_(static_cast<std::size_t>(size_.x) * size_.y) {}

  I2COORD size() const { return size_; }
  I2COORD origin() const { return origin_; }
  int width() const { return size_.x; }
  int height() const { return size_.y; }
  bool empty() const { return cells_.empty(); }
  tagRECT bounds() const { return {0, 0, width(), height()}; }
  bool contains(int x, int y) const { return x >= 0 && y >= 0 && x < size_.x && y < size_.y; }

  // From page pixels, rounding towards zero.
  int column_of(int page_x) const { return (page_x - origin_.x) / cell_size; }
  int row_of(int page_y) const { return (page_y - origin_.y) / cell_size; }
  I2COORD cell_of(I2COORD point) const { return {column_of(point.x), row_of(point.y)}; }
  // From the cell of one corner up to that of the other, without and with the latter. Not clipped.
  tagRECT cells_up_to(const tagRECT& pixels) const {
    return {column_of(pixels.left), row_of(pixels.top), column_of(pixels.right), row_of(pixels.bottom)};
  }
  tagRECT cells_touched(const tagRECT& pixels) const {
    const auto [left, top, right, bottom] = cells_up_to(pixels);
    return {left, top, right + 1, bottom + 1};
  }

  T at(int x, int y) const { return contains(x, y) ? cells_[index(x, y)] : T{}; }
  void put(int x, int y, T value) {
    if (contains(x, y)) cells_[index(x, y)] = value;
  }
  // For maps of bits.
  void set(int x, int y, T bits, bool on = true) {
    if (contains(x, y)) cells_[index(x, y)].set(bits, on);
  }
  void set(const tagRECT& range, T bits, bool on = true) {
    for_each(range, [&](T& cell) { cell.set(bits, on); });
  }
  void fill(const tagRECT& range, T value) {
    for_each(range, [&](T& cell) { cell = value; });
  }

  // Row by row. A row outside the grid is empty.
  std::span<T> cells() { return cells_; }
  std::span<const T> cells() const { return cells_; }
  std::span<T> row(int y) { return contains(0, y) ? cells().subspan(index(0, y), size_.x) : std::span<T>(); }
  std::span<const T> row(int y) const { return const_cast<CellGrid*>(this)->row(y); }

  template <class Visit>
  void for_each(const tagRECT& range, Visit visit) {
    const tagRECT inside = range & bounds();
    for (int y = inside.top; y < inside.bottom; ++y) {
      T* const line = &cells_[index(0, y)];
      for (int x = inside.left; x < inside.right; ++x) visit(line[x]);
    }
  }
  template <class Visit>
  void for_each(const tagRECT& range, Visit visit) const {
    const_cast<CellGrid*>(this)->for_each(range, [&](const T& cell) { visit(cell); });
  }

  template <class Test>
  int count_if(const tagRECT& range, Test test) const {
    int count = 0;
    for_each(range, [&](T cell) { count += test(cell); });
    return count;
  }

  bool operator==(const CellGrid&) const = default;

 private:
  std::size_t index(int x, int y) const { return static_cast<std::size_t>(y) * size_.x + x; }

  I2COORD size_;
  I2COORD origin_;
  std::vector<T> cells_;
};

using CellMap = CellGrid<Cell>;
using ValueMap = CellGrid<std::uint8_t>;

// The two maps of a block. Its region carries them in `decomp_info`.
class TTBK_INFO : public EXTENDER {
 public:
  TTBK_INFO() : EXTENDER(EXTENDER_TYPE::page_maps) {}
  explicit TTBK_INFO(I2COORD size, I2COORD origin = {}) : TTBK_INFO() { setup(size, origin); }

  // Both maps start out empty.
  void setup(I2COORD size, I2COORD origin = {}) {
    kinds = CellMap(size, origin);
    values = ValueMap(size, origin);
  }
  void clear() { setup({}); }

  I2COORD size() const { return kinds.size(); }
  I2COORD origin() const { return kinds.origin(); }

  CellMap kinds;
  ValueMap values;  // the size of the text over each cell; 0 where there is none
};

inline int count_cells(const CellMap& map, const tagRECT& range, Cell any_of) {
  return map.count_if(range, [&](Cell cell) { return cell.has_any(any_of); });
}

// Settles each cell that holds conflicting kinds, and clears text_area.
void clean_maps(CellMap& map);

void clear_map_bits(CellMap& map, Cell bits);

// Takes text_area from the cells where `line_map` is 0, unless they are text or vertical.
void clear_spread_mark_off_lines(CellMap& map, const ValueMap& line_map);

// Moves the `mask` bits of the vertical cells into a map that is turned left: cell (x, y) goes to (y, width - 1 - x).
CellMap extract_vertical_marks(CellMap& map, Cell mask);
// Brings them back. A cell that is left without any of the `mask` bits stops being vertical.
void merge_vertical_marks(CellMap& map, const CellMap& turned, Cell mask);

struct CellCounts {
  int text = 0;
  int noise_or_line = 0;
  int undecided = 0;

  void add(Cell cell) {
    text += cell.has(CellBit::text);
    noise_or_line += cell.has_any({CellBit::noise, CellBit::graphics});
    undecided += cell.has(CellBit::undecided);
  }
};

// Over the cells that `outer` touches and `inner` does not. Both are in page pixels and INCLUDE their far edges.
CellCounts count_map_cells_in_ring(const CellMap& map, const tagRECT& outer, const I2BOX& inner);

}  // namespace zelk
