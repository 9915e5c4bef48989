// Winding numbers, of one point and of many in a single walk along the outline.

#include <algorithm>
#include <tuple>
#include <vector>

#include "engine/geometry/outline/chain_outline.h"
#include "engine/geometry/outline/vertex_polygon.h"

namespace zelk {
namespace {

constexpr int min_points_for_polygon_scan = 20;

// The records of one row, as indexes.
struct WIND_ROW {
  int first = 0;
  int end = 0;
};

// Sorts the query points into the rows of a box and collects the crossings of each row.
class WindingScan {
 public:
  WindingScan(std::span<WIND_REC> records, const I2BOX& box)
      : records_(records), top_(box.top), rows_(std::max(box.height() + 1, 0)), changes_(records.size() + 1) {
    std::ranges::stable_sort(records, {}, [](const WIND_REC& r) { return std::tuple(r.point.y, r.point.x); });
    for (int i = 0; i < std::ssize(records); ++i) {
      records[i].winding = 0;
      const std::size_t row = records[i].point.y - top_;
      if (row >= rows_.size()) continue;
      if (rows_[row].end == 0) rows_[row].first = i;
      rows_[row].end = i + 1;
    }
  }

  bool has_points(int y) const {
    const std::size_t row = y - top_;
    return row < rows_.size() && rows_[row].end != 0;
  }

  // The outline covers left..right of a row that has points. Those further left wind by `turns` more.
  void meet(int y, float left, float right, int turns) {
    const WIND_ROW row = rows_[y - top_];
    const auto end = records_.begin() + row.end;
    auto at =
        std::partition_point(records_.begin() + row.first, end, [&](const WIND_REC& r) { return r.point.x < left; });
    changes_[row.first] += turns;
    changes_[at - records_.begin()] -= turns;
    for (; at != end && at->point.x <= right; ++at) at->winding = on_outline;
  }

  void finish() {
    int winding = 0;
    for (std::size_t i = 0; i < records_.size(); ++i) {
      winding += changes_[i];
      if (records_[i].winding != on_outline) records_[i].winding = winding;
    }
  }

 private:
  std::span<WIND_REC> records_;
  int top_;
  std::vector<WIND_ROW> rows_;
  std::vector<int> changes_;  // From each record's winding number to the next one's.
};

}  // namespace

int POLY_BASE::winding_number(I2COORD point) const {
  if (const auto* outline = as<POLY_STEP>()) return outline->winding_number(point);
  return is_polygon() ? as<POLY_VECT>()->winding_number(point) : 0;
}

void POLY_BASE::fast_winding(std::span<WIND_REC> records) const {
  if (const auto* outline = as<POLY_STEP>()) outline->fast_winding(records);
  if (const auto* polygon = as<POLY_VECT>()) polygon->fast_winding(records);
}

int POLY_STEP::winding_number(I2COORD point) const {
  if (!box.contains(point)) return 0;
  int winding = 0;
  for (const OutlineStep step : steps()) {
    if (step.row() == point.y && step.x > point.x) winding += step.dy();
    if (step.y == point.y && step.x == point.x) return on_outline;
  }
  return winding;
}

void POLY_STEP::fast_winding(std::span<WIND_REC> records) const {
  if (records.empty()) return;
  WindingScan scan(records, box);
  POLY_STEP_DIR arrival = count > 0 ? chain_code(count - 1) : EAST;
  for (const OutlineStep step : steps()) {
    if (scan.has_points(step.y)) {
      const float x = static_cast<float>(step.x);
      scan.meet(step.y, x, x, (step.code == SOUTH) - (arrival == NORTH));
    }
    arrival = step.code;
  }
  scan.finish();
}

int POLY_VECT::winding_number(I2COORD point) const {
  int winding = 0;
  for (const auto [vertex, vector] : edges()) {
    const int x = vertex.x - point.x;
    const int y = vertex.y - point.y;
    if ((y > 0) != (y + vector.y > 0)) {
      const std::int64_t side = std::int64_t{vector.x} * y - std::int64_t{vector.y} * x;
      if (side == 0) return on_outline;
      if ((side > 0) == (vector.y > 0)) winding += side > 0 ? 1 : -1;
    } else if (y == 0 && (x == 0 || (vector.y == 0 && (x + vector.x > 0) != (x > 0)))) {
      return on_outline;
    }
  }
  return winding;
}

void POLY_VECT::fast_winding(std::span<WIND_REC> records) const {
  // Scanning costs a step per row of each edge, which few points or few edges do not repay.
  if (count == 0 || std::ssize(records) < std::max(min_points_for_polygon_scan, 2 * box.height() / count)) {
    for (WIND_REC& record : records) record.winding = winding_number(record.point);
    return;
  }
  WindingScan scan(records, box);
  for (const PolygonEdge edge : edges()) {
    const I2BOX extent(edge.from, edge.to());
    if (edge.vector.y == 0 && scan.has_points(extent.top)) scan.meet(extent.top, extent.left, extent.right, 0);
    for (int y = extent.top; y < extent.bottom; ++y) {
      if (!scan.has_points(y)) continue;
      const float x = static_cast<float>((y - edge.from.y) * edge.vector.x) / edge.vector.y + edge.from.x;
      scan.meet(y, x, x, edge.vector.y > 0 ? -1 : 1);
    }
  }
  scan.finish();
}

}  // namespace zelk
