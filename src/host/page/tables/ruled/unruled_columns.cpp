// Cells of one width share their columns, wherever in the table they are. Their text is judged together, as if there
// were no rules.
#include "host/page/tables/ruled/unruled_columns.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <map>
#include <set>
#include <utility>

#include "host/base/median.h"
#include "host/page/tables/cells/heading_cells.h"
#include "host/page/tables/cells/row_breaks.h"
#include "host/page/tables/unruled/table_blocks.h"

namespace zelk {
namespace {

Pieces pieces_in(const tagRECT& area, const Pieces& pieces) {
  Pieces inside;
  std::ranges::copy_if(pieces, std::back_inserter(inside), [&](const TextPiece* piece) {
    return area.contains_pixel(piece->box.centre_x(), piece->box.centre_y());
  });
  return inside;
}

// A gutter is wherever its white is widest. Where the other rows have a rule in the same white, both are one edge.
void move_to_rules(std::vector<int>& gutters, std::span<const CELL_INFO> cells, const Pieces& text) {
  for (int& gutter : gutters) {
    const auto parts_alike = [&](int x) {
      return std::ranges::all_of(text, [&](const TextPiece* piece) {
        const int overhang = std::min(piece->box.right - x, x - piece->box.left);
        return crosses_gutter(*piece, {&gutter, 1}) ||
               (overhang <= piece->size / 2 && (piece->box.centre_x() < x) == (piece->box.centre_x() < gutter));
      });
    };
    int nearest = gutter;
    for (const CELL_INFO& cell : cells) {
      const int edge = cell.rect.left;
      const bool is_nearer = nearest == gutter || std::abs(edge - gutter) < std::abs(nearest - gutter);
      if (is_nearer && parts_alike(edge)) nearest = edge;
    }
    gutter = nearest;
  }
}

// Bulleted lists, numbered labels and addresses fill the cells of one column. Two figures beside a name do not.
bool may_hold_columns(const tagRECT& area, std::span<const CELL_INFO> cells, const std::vector<PieceLine>& lines) {
  const bool spans_columns = std::ranges::any_of(
      cells, [&](const CELL_INFO& cell) { return cell.rect.left > area.left && cell.rect.left < area.right; });
  const auto has_entries = [](const PieceLine& line) { return line.size() > 1; };
  // "0.0156" with "3,533,692" beside it is no numbered label.
  const auto begins_with_amount = [](const PieceLine& line) {
    constexpr std::size_t max_item_number = 3;
    return line.front()->is_figure() && line.front()->text.size() > max_item_number;
  };
  // "01839 510852" is one number.
  const auto has_figures = [&](const PieceLine& line) {
    constexpr double widest_space = 0.9;  // in sizes
    int figures = 0;
    for (std::size_t i = 1; i < line.size(); ++i)
      figures += line[i]->is_figure() && line[i]->box.left - line[i - 1]->box.right > widest_space * line[i]->size;
    return figures > (begins_with_amount(line) ? 0 : 1);
  };
  return spans_columns || 2 * std::ranges::count_if(lines, has_figures) > std::ranges::count_if(lines, has_entries);
}

// The rules between other rows, as far as the text leaves room for them.
std::vector<int> edges_through(const tagRECT& area, std::span<const CELL_INFO> cells,
                               const std::vector<PieceLine>& lines) {
  constexpr int min_share = 4;  // of lines that are parted, to one that is crossed
  std::set<int> edges;
  for (const CELL_INFO& cell : cells) {
    const int x = cell.rect.left;
    if (x <= area.left || x >= area.right) continue;
    const auto is_crossed = [&](const PieceLine& line) {
      return std::ranges::any_of(line, [&](const TextPiece* piece) { return crosses_gutter(*piece, {&x, 1}); });
    };
    const auto is_parted = [&](const PieceLine& line) {
      return !is_crossed(line) && line.front()->box.left < x && line.back()->box.right > x;
    };
    const auto parted = std::ranges::count_if(lines, is_parted);
    if (parted > 0 && parted >= min_share * std::ranges::count_if(lines, is_crossed)) edges.insert(x);
  }
  return {edges.begin(), edges.end()};
}

void add_parts(const CELL_INFO& cell, std::span<const CELL_INFO> parts, std::vector<CELL_INFO>& cells) {
  for (const CELL_INFO& part : parts) {
    CELL_INFO& added = cells.emplace_back(cell);
    added.rect = part.rect;
    if (part.rect.left != cell.rect.left) added.left = {};
    if (part.rect.top != cell.rect.top) added.top = {};
    if (part.rect.right != cell.rect.right) added.right = {};
    if (part.rect.bottom != cell.rect.bottom) added.bottom = {};
  }
}

// The rows within ruled ones are told later, from all cells at once. Here are cut those of a cell that has no others of
// its height beside it, and of one where a text that reaches over several columns would join them.
std::vector<int> early_breaks(const CELL_INFO& cell, std::span<const CELL_INFO> cells,
                              const std::vector<PieceLine>& lines, std::span<const int> gutters) {
  const auto crosses_columns = [&](const PieceLine& line) {
    return std::ranges::any_of(line, [&](const TextPiece* piece) { return crosses_gutter(*piece, gutters); });
  };
  const auto breaks_row = [&](const CELL_INFO& other) {
    return other.rect.v_overlap(cell.rect) > 0 &&
           (other.rect.top != cell.rect.top || other.rect.bottom != cell.rect.bottom);
  };
  const bool is_due =
      std::ranges::any_of(lines, crosses_columns) || (!gutters.empty() && std::ranges::any_of(cells, breaks_row));
  return is_due ? find_row_breaks(lines, gutters, {}) : std::vector<int>();
}

// "U.S. population" over "Proportion / (total)" and "Total". `lines` are those of the cell and of all below it.
bool holds_headings(std::span<const PieceLine> lines, std::size_t count, std::span<const int> gutters) {
  return count > 1 && count < lines.size() && !gutters.empty() &&
         std::ranges::none_of(lines.first(count), has_figure) && lines[count - 1].size() > 1;
}

// The first column of a table is that of its labels, which no heading spans. Here it has a cell of its own.
std::vector<CELL_INFO> heading_cells_in(const tagRECT& area, std::span<const PieceLine> lines, std::size_t count,
                                        std::vector<int> gutters) {
  gutters.insert(gutters.begin(), area.left);
  std::vector<CELL_INFO> cells = heading_cells(lines, count, area, gutters, {});
  std::erase_if(cells, [](const CELL_INFO& cell) { return cell.rect.width() <= 0; });
  return cells;
}

// Each row of figures has a label of its own beside it, unlike those beside a cell that was merged.
bool label_figures(const Pieces& labels, const Pieces& figures) {
  constexpr std::size_t min_rows = 3;
  const std::vector<PieceLine> rows = lines_of(figures);
  return rows.size() >= min_rows && std::ranges::all_of(rows, [&](const PieceLine& row) {
           return std::ranges::any_of(labels, [&](auto* label) { return share_baseline(*label, *row.front()); });
         });
}

// The rules under the headings and above the total may run over the figures alone. All labels then share a cell with
// the white beside the headings, and would be parted into rows without the figures.
std::vector<CELL_INFO> cut_labels_beside_figures(const std::vector<CELL_INFO>& cells, const Pieces& pieces) {
  std::vector<CELL_INFO> cut;
  for (const CELL_INFO& cell : cells) {
    const tagRECT& area = cell.rect;
    const auto holds_figures = [&](const CELL_INFO& other) {
      return other.rect.left == area.right && other.rect.top > area.top && other.rect.bottom <= area.bottom &&
             pieces_in({area.left, area.top, area.right, other.rect.top}, pieces).empty() &&
             label_figures(pieces_in(area, pieces), pieces_in(other.rect, pieces));
    };
    const auto figures = std::ranges::find_if(cells, holds_figures);
    std::vector<int> rules;
    if (figures != cells.end()) rules = {figures->rect.top, figures->rect.bottom};
    const std::vector<int> edges = with_edges(area.top, std::move(rules), area.bottom);
    std::vector<CELL_INFO> parts;
    for (std::size_t i = 1; i < edges.size(); ++i)
      parts.emplace_back().rect = {area.left, edges[i - 1], area.right, edges[i]};
    add_parts(cell, parts, cut);
  }
  return cut;
}

// A double rule encloses no column. What is read there are its strokes.
void close_double_rules(std::vector<CELL_INFO>& cells, const Pieces& pieces) {
  constexpr double widest_rule = 1.5;  // in sizes
  std::vector<int> sizes;
  for (const TextPiece* piece : pieces) sizes.push_back(piece->size);
  const int size = median_of(std::move(sizes));
  std::set<int> edges;
  for (const CELL_INFO& cell : cells) edges.insert(cell.rect.left);
  for (auto edge = edges.begin(); edge != edges.end() && std::next(edge) != edges.end(); ++edge) {
    const int left = *edge;
    const int right = *std::next(edge);
    const auto is_entry = [&](const TextPiece* piece) {
      return piece->box.centre_x() >= left && piece->box.centre_x() < right &&
             piece->box.width() < 2 * (right - left) && piece->text.find_first_not_of(u"|Il ") != piece->text.npos;
    };
    if (right - left > widest_rule * size || std::ranges::any_of(pieces, is_entry)) continue;
    for (CELL_INFO& cell : cells) {
      if (cell.rect.left == left) cell.rect.left = right;
      if (cell.rect.right == left) cell.rect.right = right;
    }
    std::erase_if(cells, [](const CELL_INFO& cell) { return cell.rect.width() <= 0; });
  }
}

}  // namespace

std::vector<CELL_INFO> cut_unruled_columns(std::vector<CELL_INFO> cells, const Pieces& pieces) {
  close_double_rules(cells, pieces);
  cells = cut_labels_beside_figures(cells, pieces);
  std::map<std::pair<int, int>, std::vector<CELL_INFO>> by_width;
  for (const CELL_INFO& cell : cells) by_width[{cell.rect.left, cell.rect.right}].push_back(cell);
  std::vector<CELL_INFO> cut;
  for (const auto& [width, alike] : by_width) {
    Pieces text;
    for (const CELL_INFO& cell : alike) std::ranges::copy(pieces_in(cell.rect, pieces), std::back_inserter(text));
    std::vector<int> gutters;
    const std::vector<PieceLine> lines = table_lines_of(text);
    if (may_hold_columns(alike.front().rect, cells, lines) && !find_table_blocks(text, {}).empty())
      gutters = find_gutters(lines);
    move_to_rules(gutters, cells, text);
    if (gutters.empty()) gutters = edges_through(alike.front().rect, cells, lines);
    for (std::size_t i = 0; i < alike.size(); ++i) {
      const std::vector<PieceLine> inside = table_lines_of(pieces_in(alike[i].rect, text));
      if (i == 0 && holds_headings(lines, inside.size(), gutters)) {
        add_parts(alike[i], heading_cells_in(alike[i].rect, lines, inside.size(), gutters), cut);
      } else {
        const std::vector<int> breaks = early_breaks(alike[i], cells, inside, gutters);
        add_parts(alike[i], cells_between(inside, alike[i].rect, gutters, breaks), cut);
      }
    }
  }
  return cut;
}

}  // namespace zelk
