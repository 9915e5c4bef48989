#include "host/page/tables/ruled/tall_cells.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <map>
#include <span>
#include <utility>

#include "host/page/tables/cells/row_breaks.h"
#include "host/page/tables/cells/row_judge.h"

namespace zelk {
namespace {

bool is_in(const TextPiece& piece, const tagRECT& area) {
  return area.contains_pixel(piece.box.centre_x(), piece.box.centre_y());
}

// A rule that stops within the table leaves cells of several heights beside each other, but their rows stay level.
void level_breaks(std::span<RowsInCells> judged, std::span<const RuledRow> rows) {
  std::vector<int> known;
  for (const RuledRow& row : rows)
    known.insert(known.end(), {row.cells.front().rect.top, row.cells.front().rect.bottom});
  for (std::size_t i = 0; i < judged.size(); ++i) {
    if (judged[i].breaks.empty()) continue;
    // The title of a menu may be as high as several of its rows.
    const int size = (*std::ranges::min_element(rows[i].text, {}, &TextPiece::size))->size;
    for (int& y : judged[i].breaks) {
      const auto level = std::ranges::find_if(known, [&](int other) { return 2 * std::abs(other - y) < size; });
      if (level != known.end()) {
        y = *level;
      } else {
        known.push_back(y);
      }
    }
  }
}

// The rule under a dark heading vanishes in it, which leaves the heading and the first figures in one row.
bool is_heading_over_figures(std::span<const PieceLine> lines, std::size_t columns) {
  if (lines.size() != 2 || columns < 2 || lines[0].size() != columns || lines[1].size() != columns) return false;
  return !has_figure(lines[0]) && 2 * std::ranges::count_if(lines[1], &TextPiece::is_figure) >= std::ssize(lines[1]);
}

void cut_into_rows(const CELL_INFO& cell, const std::vector<int>& breaks, std::vector<CELL_INFO>& cells) {
  const std::vector<int> edges = with_edges(cell.rect.top, breaks, cell.rect.bottom);
  for (std::size_t i = 1; i < edges.size(); ++i) {
    CELL_INFO& part = cells.emplace_back(cell);
    part.rect.top = edges[i - 1];
    part.rect.bottom = edges[i];
    if (i > 1) part.top = {};
    if (i + 1 < edges.size()) part.bottom = {};
  }
}

// On a bill, the code of the bank and its account may stand in one cell, beside a ruled cell for the label of each.
// Where the only rule between columns is that behind the labels, theirs is the cell that was not cut.
std::vector<CELL_INFO> cut_beside_rows(const std::vector<CELL_INFO>& cells, const Pieces& pieces) {
  constexpr std::size_t min_rows_behind = 3;  // beside two, a label may wrap
  const auto lines_in = [&](const tagRECT& area) {
    Pieces inside;
    std::ranges::copy_if(pieces, std::back_inserter(inside), [&](auto* piece) { return is_in(*piece, area); });
    return lines_of(std::move(inside));
  };
  const auto is_beside = [&](const PieceLine& line, const tagRECT& row) {
    const std::vector<PieceLine> text = lines_in(row);
    return text.size() == 1 && share_baseline(*line.front(), *text.front().front());
  };
  std::vector<CELL_INFO> cut;
  for (const CELL_INFO& cell : cells) {
    std::vector<tagRECT> before;
    std::vector<tagRECT> behind;
    for (const CELL_INFO& other : cells) {
      if (other.rect.top < cell.rect.top || other.rect.bottom > cell.rect.bottom) continue;
      if (other.rect.right == cell.rect.left) before.push_back(other.rect);
      const bool is_ruled_off = other.rect.top > cell.rect.top && other.top.style != LineStyle::none;
      if (other.rect.left == cell.rect.right && !is_ruled_off) behind.push_back(other.rect);
    }
    if (behind.size() < min_rows_behind || cell.right.style == LineStyle::none) behind.clear();
    std::vector<int> breaks;
    for (std::vector<tagRECT>* rows : {&before, &behind}) {
      if (!breaks.empty() || rows->size() < 2) continue;
      std::ranges::sort(*rows, {}, &tagRECT::top);
      if (!std::ranges::equal(lines_in(cell.rect), *rows, is_beside)) continue;
      for (const tagRECT& row : std::span(*rows).subspan(1)) breaks.push_back(row.top);
    }
    cut_into_rows(cell, breaks, cut);
  }
  return cut;
}

std::vector<RuledRow> rows_of(std::span<const CELL_INFO> cells, const Pieces& pieces) {
  std::map<std::pair<int, int>, RuledRow> rows;
  for (const CELL_INFO& cell : cells) rows[{cell.rect.top, cell.rect.bottom}].cells.push_back(cell);
  Pieces from_the_top = pieces;
  const auto height_of = [](const TextPiece* piece) { return piece->box.centre_y(); };
  std::ranges::stable_sort(from_the_top, {}, height_of);

  std::vector<RuledRow> found;
  for (auto& [span, row] : rows) {
    std::ranges::sort(row.cells, {}, [](const CELL_INFO& cell) { return cell.rect.left; });
    for (auto piece = std::ranges::lower_bound(from_the_top, span.first, {}, height_of);
         piece != from_the_top.end() && height_of(*piece) < span.second; ++piece) {
      if (std::ranges::any_of(row.cells, [&](const CELL_INFO& cell) { return is_in(**piece, cell.rect); }))
        row.text.push_back(*piece);
    }
    found.push_back(std::move(row));
  }
  return found;
}

// Each box of a form has its label above the value. A label is no heading, as one would be if it stood over the first
// of many rows.
bool is_form(std::span<const RuledRow> rows) {
  constexpr std::size_t min_rows = 3;
  constexpr double min_share = 0.7;
  const auto has_labels_over_values = [](const RuledRow& row) {
    const std::vector<PieceLine> lines = lines_of(row.text);
    return lines.size() == 2 && !has_figure(lines[0]) && lines[0].size() >= lines[1].size();
  };
  return rows.size() >= min_rows && std::ranges::count_if(rows, has_labels_over_values) >= min_share * rows.size();
}

}  // namespace

std::vector<CELL_INFO> split_tall_cells(std::vector<CELL_INFO> cells, const Pieces& pieces) {
  cells = cut_beside_rows(cells, pieces);
  std::vector<RuledRow> rows = rows_of(cells, pieces);
  if (is_form(rows)) return cells;
  cells.clear();
  std::vector<RowsInCells> judged = judge_rows(rows, rows.size() > 1);
  level_breaks(judged, rows);
  for (std::size_t i = 0; i < rows.size(); ++i) {
    auto& [parted, breaks] = judged[i];
    const std::vector<PieceLine> lines = lines_of(rows[i].text);
    if (is_heading_over_figures(lines, rows[i].cells.size())) {
      parted = rows[i].cells;
      breaks = {(bounds_of(lines[0]).bottom + bounds_of(lines[1]).top) / 2};
    }
    for (const CELL_INFO& cell : rows[i].cells) {
      const bool is_parted = std::ranges::any_of(parted, [&](const CELL_INFO& part) { return &part == &cell; });
      cut_into_rows(cell, is_parted ? breaks : std::vector<int>(), cells);
    }
  }
  return cells;
}

}  // namespace zelk
