// Only the text of each cell is known, so the rows and columns are found from the gaps between the texts.
#include "host/page/tables/tagged_tables.h"

#include <algorithm>

#include "host/page/page.h"

namespace zelk {
namespace {

// A centred heading may stand clear of the short entries below it, and still belongs to their column. So an edge stays
// only where some row has a text on both sides of it.
void drop_needless_edges(std::vector<int>& edges, const std::vector<tagRECT>& texts) {
  for (auto edge = edges.begin() + 1; edge + 1 != edges.end();) {
    const auto has_neighbour_beyond = [&](const tagRECT& text) {
      return edge[-1] < text.right && text.right <= *edge && std::ranges::any_of(texts, [&](const tagRECT& other) {
               return *edge <= other.left && other.left < edge[1] && other.v_overlap(text) > 0;
             });
    };
    edge = std::ranges::any_of(texts, has_neighbour_beyond) ? edge + 1 : edges.erase(edge);
  }
}

// From the left edge of the table to its right. A column ends where a text begins after another of the column has
// ended; a heading over several columns thus hides none of them.
std::vector<int> column_edges(std::vector<tagRECT> texts, const tagRECT& table) {
  std::ranges::sort(texts, {}, &tagRECT::left);
  std::vector<int> edges{table.left};
  auto column = texts.begin();
  for (auto text = texts.begin(); text != texts.end(); ++text) {
    const auto has_ended = [&](const tagRECT& earlier) { return earlier.right <= text->left; };
    if (std::none_of(column, text, has_ended)) continue;
    int ended = table.left;
    for (const tagRECT& earlier : std::span(texts.begin(), text)) {
      if (has_ended(earlier)) ended = std::max(ended, earlier.right);
    }
    edges.push_back((ended + text->left) / 2);
    column = text;
  }
  edges.push_back(table.right);
  drop_needless_edges(edges, texts);
  return edges;
}

std::vector<int> row_edges(std::vector<tagRECT> texts, const tagRECT& table) {
  for (tagRECT& text : texts) text = text.transposed();
  return column_edges(std::move(texts), table.transposed());
}

// A text that crosses an edge makes a cell that spans it.
CTable table_round(const std::vector<tagRECT>& texts, const tagRECT& table) {
  const std::vector<int> xs = column_edges(texts, table);
  const std::vector<int> ys = row_edges(texts, table);
  const auto before = [](const std::vector<int>& edges, int at) { return *(std::ranges::upper_bound(edges, at) - 1); };
  const auto after = [](const std::vector<int>& edges, int at) { return *std::ranges::lower_bound(edges, at); };

  std::vector<CELL_INFO> cells;
  const auto add_if_free = [&](const tagRECT& on_page) {
    const tagRECT rect = on_page.moved(-table.left, -table.top);
    if (std::ranges::none_of(cells, [&](const CELL_INFO& cell) { return cell.rect.overlaps(rect); })) {
      cells.emplace_back().rect = rect;
    }
  };
  for (const tagRECT& text : texts) {
    add_if_free({before(xs, text.left), before(ys, text.top), after(xs, text.right), after(ys, text.bottom)});
  }
  for (std::size_t row = 1; row < ys.size(); ++row) {
    for (std::size_t column = 1; column < xs.size(); ++column)
      add_if_free({xs[column - 1], ys[row - 1], xs[column], ys[row]});
  }
  return CTable(std::move(cells));
}

// The zone reaches as far as the page is free; the table ends with the rules near its texts.
tagRECT fitted_bounds(const CPage& page, const CZone& zone, const std::vector<tagRECT>& texts) {
  constexpr int widest_padding = standard_dpi / 8;
  tagRECT all_text;
  for (const tagRECT& text : texts) all_text |= text;
  tagRECT bounds = all_text;
  for (const RLINE& rule : page.lines()) {
    const tagRECT box = tagRECT{rule.x1, rule.y1, rule.x2, rule.y2}.grown(1, 1);
    if (box.overlaps(all_text.grown(widest_padding, widest_padding))) bounds |= box & zone.bounds();
  }
  return bounds;
}

// Answers the table's new index.
int gather_cells(CPage& page, int table) {
  int first = table;
  std::vector<tagRECT> texts;
  for (; first > 0; --first) {
    const CZone& zone = page.OCRZone(first - 1);
    if (!zone.flags.has(ZoneFlag::tagged_cell) || zone.order != page.OCRZone(table).order) break;
    texts.push_back(zone.bounds());
  }
  if (texts.empty()) return table;

  CZone& zone = page.OCRZone(table);
  const tagRECT bounds = fitted_bounds(page, zone, texts);
  zone.SetRects({&bounds, 1});
  zone.table = table_round(texts, bounds);
  for (LETTER& letter : page.GetText()) {
    if (letter.zone >= first) letter.zone = static_cast<std::uint16_t>(first + std::max(0, letter.zone - table));
  }
  for (int cell = table - 1; cell >= first; --cell) page.DeleteOCRZone(cell);
  return first;
}

}  // namespace

void gather_tagged_tables(CPage& page) {
  for (int index = 0; index < page.OCRZoneCount(); ++index) {
    const CZone& zone = page.OCRZone(index);
    if (zone.type == ZONETYPE::table && zone.flags.has(ZoneFlag::tagged) && !zone.table)
      index = gather_cells(page, index);
  }
}

}  // namespace zelk
