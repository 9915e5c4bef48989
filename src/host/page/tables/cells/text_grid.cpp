// Columns are found where few lines have ink; rows, where a line begins new entries.
#include "host/page/tables/cells/text_grid.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <list>
#include <map>

#include "host/language/character_classes.h"
#include "host/page/tables/cells/column_spans.h"
#include "host/page/tables/cells/heading_cells.h"
#include "host/page/tables/cells/row_breaks.h"
#include "host/page/tables/cells/row_judge.h"

namespace zelk {
namespace {

constexpr double max_crossing_share = 0.25;

// Two lines of one entry are closer to each other than to those around them.
bool stand_clear(const TextPiece& top, const TextPiece& bottom, std::span<const PieceLine> lines) {
  constexpr double min_white_around = 1.15;
  const double least = min_white_around * (bottom.baseline - top.baseline);
  return std::ranges::all_of(lines, [&](const PieceLine& line) {
    return std::ranges::all_of(line, [&](const TextPiece* piece) {
      return piece == &top || piece == &bottom || piece->box.h_overlap(top.box | bottom.box) <= 0 ||
             piece->baseline <= top.baseline - least || piece->baseline >= bottom.baseline + least;
    });
  });
}

bool is_between_lines(std::span<const PieceLine> lines, std::size_t index) {
  constexpr double widest_wrap = 3.4;  // in sizes, between the lines of an entry; double spacing has up to 3.2
  constexpr double centring = 0.2;     // likewise, up to which the line may be off the middle
  if (index == 0 || index + 1 >= lines.size() || !has_figure(lines[index])) return false;
  const PieceLine& first = lines[index - 1];
  const PieceLine& last = lines[index + 1];
  // Several columns may wrap alike beside the others.
  if (first.size() > 1 && lines[index].size() == 1) return false;
  const auto is_entry = [&](const TextPiece* above, const TextPiece* below) {
    const tagRECT entry = above->box | below->box;
    return above->box.h_overlap(below->box) > 0 &&
           std::ranges::none_of(lines[index], [&](const TextPiece* piece) { return piece->box.h_overlap(entry) > 0; });
  };
  const TextPiece& above = *first.front();
  const TextPiece& below = *last.front();
  return std::abs(2 * lines[index].front()->baseline - above.baseline - below.baseline) <= 2 * centring * above.size &&
         below.baseline - above.baseline < widest_wrap * above.size && std::ranges::equal(first, last, is_entry);
}

// "Other income / and gains" is one entry of two lines, and the figures of its row may stand half way between them. If
// they overlap both in height, they are no row of their own, but lines of two texts may be set so throughout.
bool stands_beside_wrap(std::span<const PieceLine> lines, std::size_t index) {
  constexpr double least_for_row = 2.7;  // in sizes, that a row between two others needs
  if (!is_between_lines(lines, index)) return false;
  const TextPiece& above = *lines[index - 1].front();
  const TextPiece& below = *lines[index + 1].front();
  const int step = below.baseline - above.baseline;
  const bool is_alone = !(index > 2 && is_between_lines(lines, index - 2)) && !is_between_lines(lines, index + 2);
  return (is_alone && step < 2 * above.size) ||
         (ChrUIsLower(below.text.front()) && step < least_for_row * above.size) || stand_clear(above, below, lines);
}

void sort_from_left(PieceLine& line) {
  std::ranges::stable_sort(line, {}, [](const TextPiece* piece) { return piece->box.left; });
}

// Between two neighbouring edges of pieces.
struct Strip {
  int left = 0;
  int right = 0;
  int inked = 0;   // lines that have a piece in it
  int parted = 0;  // lines that have pieces on both sides of it
};

std::vector<Strip> strips_of(std::span<const PieceLine> lines) {
  std::map<int, std::pair<int, int>> changes;
  for (const PieceLine& line : lines) {
    if (line.size() < 2) continue;
    for (const TextPiece* piece : line) {
      // Between a sign of the currency and its amount, other rows may have nothing, but no column ends there.
      const int ink = piece->fills_column ? static_cast<int>(lines.size()) : 1;
      changes[piece->box.left].first += ink;
      changes[piece->box.right].first -= ink;
      if (piece != line.front()) --changes[piece->box.left].second;
      if (piece != line.back()) ++changes[piece->box.right].second;
    }
  }
  std::vector<Strip> strips;
  Strip strip;
  for (const auto& [x, change] : changes) {
    strip.right = x;
    if (x != changes.begin()->first) strips.push_back(strip);
    strip = {x, x, strip.inked + change.first, strip.parted + change.second};
  }
  return strips;
}

// One piece alone may as well be a heading over the columns around it.
bool holds_column(std::span<const PieceLine> lines, int left, int right) {
  std::ptrdiff_t entries = 0;
  for (const PieceLine& line : lines) {
    entries += std::ranges::count_if(
        line, [&](const TextPiece* piece) { return piece->box.left >= left && piece->box.right <= right; });
  }
  return entries > 1;
}

// Text that stands alone at its height tells nothing of the columns, but should not be cut by the edge of its own.
int middle_of(Strip strip, std::span<const PieceLine> lines) {
  for (const PieceLine& line : lines) {
    const tagRECT& box = line.front()->box;
    if (line.size() > 1 || box.right <= strip.left || box.left >= strip.right) continue;
    if (box.left < strip.left && box.right < strip.right) strip.left = box.right;
    if (box.right > strip.right && box.left > strip.left) strip.right = box.left;
  }
  return (strip.left + strip.right) / 2;
}

// The headings of narrow columns may stand no further apart than words do. That gutters run through the spaces of a
// line shows it, unless that is only one.
PieceLine cut_at_gutters(const PieceLine& line, std::span<const int> gutters, std::list<TextPiece>& parts) {
  constexpr double min_wide_gap = 0.8;  // in sizes
  PieceLine cut;
  for (const TextPiece* piece : line) {
    // A heading may hang a little over its column.
    const int slack = piece->size / 4;
    const auto gutter_in = [&](const TextPiece::Gap& gap) {
      return std::ranges::find_if(gutters, [&](int x) { return gap.left - slack <= x && x <= gap.right + slack; });
    };
    const auto is_at_gutter = [&](const TextPiece::Gap& gap) { return gutter_in(gap) != gutters.end(); };
    const auto is_crossed = [&](int x) { return crosses_gutter(*piece, {&x, 1}); };
    const auto at_gutters = std::ranges::count_if(piece->gaps, is_at_gutter);
    const bool stands_in_columns = at_gutters > 1 && at_gutters == std::ranges::count_if(gutters, is_crossed);
    for (const TextPiece::Gap& gap : std::vector(piece->gaps)) {
      if (!is_at_gutter(gap) || !(stands_in_columns || gap.right - gap.left >= min_wide_gap * piece->size)) continue;
      TextPiece& first = parts.emplace_back(*piece);
      TextPiece& rest = parts.emplace_back(*piece);
      const std::size_t length = gap.next - piece->word_offset;
      first.text.resize(length - 1);
      first.box.right = std::min(gap.left, *gutter_in(gap));
      rest.text.erase(0, length);
      rest.word_offset = gap.next;
      rest.box.left = std::max(gap.right, *gutter_in(gap));
      cut.push_back(&first);
      piece = &rest;
    }
    cut.push_back(piece);
  }
  return cut;
}

int last_column_of(const TextPiece& piece, std::span<const int> gutters) {
  return static_cast<int>(std::ranges::lower_bound(gutters, piece.box.right) - gutters.begin());
}

// "In thousands" may stand alone over all columns of figures. It begins and ends where no entry does.
bool is_subheading(const PieceLine& line, std::span<const int> gutters, std::span<const ColumnExtent> columns) {
  const TextPiece& text = *line.front();
  const int column = column_of(text, gutters);
  if (line.size() > 1 || column == 0 || text.is_figure()) return false;
  return crosses_gutter(text, gutters) ||
         (text.box.left > columns[column].left + text.size && text.box.right < columns[column].right - text.size);
}

// Rules may also part groups of rows, below a heading that stands apart. Two lines are more likely headings that wrap.
bool is_group_of_rows(std::span<const PieceLine> lines, std::span<const int> gutters, std::span<const int> row_rules) {
  constexpr std::size_t min_rows = 3;
  if (lines.size() < min_rows || row_rules.empty()) return false;
  const RuledRow group = ruled_row_of(lines, gutters);
  return !judge_rows({&group, 1}, true).front().breaks.empty();
}

}  // namespace

std::vector<PieceLine> lines_of(Pieces pieces) {
  std::ranges::stable_sort(pieces, {}, &TextPiece::baseline);
  std::vector<PieceLine> lines;
  for (const TextPiece* piece : pieces) {
    if (lines.empty() || !share_baseline(*lines.back()[lines.back().size() / 2], *piece)) lines.emplace_back();
    lines.back().push_back(piece);
  }
  for (PieceLine& line : lines) sort_from_left(line);
  return lines;
}

std::vector<PieceLine> table_lines_of(Pieces pieces) {
  const std::vector<PieceLine> lines = lines_of(std::move(pieces));
  std::vector<PieceLine> joined;
  for (std::size_t i = 0; i < lines.size(); ++i) {
    PieceLine& line = joined.emplace_back(lines[i]);
    if (!stands_beside_wrap(lines, i + 1)) continue;
    for (const std::size_t rest : {i + 1, i + 2}) line.insert(line.end(), lines[rest].begin(), lines[rest].end());
    sort_from_left(line);
    i += 2;
  }
  return joined;
}

// Each stretch of strips with little ink gives a gutter at its emptiest, and further ones wherever it is wholly empty:
// a column that only a few rows fill lies within such a stretch.
std::vector<int> find_gutters(std::span<const PieceLine> lines) {
  const std::vector<Strip> strips = strips_of(lines);
  const auto is_light = [](const Strip& strip) {
    return strip.parted > 0 && strip.inked <= max_crossing_share * (strip.inked + strip.parted);
  };
  std::vector<int> gutters;
  for (auto first = std::ranges::find_if(strips, is_light); first != strips.end();) {
    const std::span stretch(first, std::find_if_not(first, strips.end(), is_light));
    const Strip& emptiest = *std::ranges::min_element(
        stretch, {}, [](const Strip& strip) { return std::pair(strip.inked, strip.left - strip.right); });
    int last = emptiest.left;
    for (const Strip& strip : stretch) {
      const bool is_further = strip.inked == 0 && (&strip < &emptiest ? holds_column(lines, strip.right, emptiest.left)
                                                                      : holds_column(lines, last, strip.left));
      if (&strip != &emptiest && !is_further) continue;
      gutters.push_back(middle_of(strip, lines));
      last = strip.right;
    }
    first = std::find_if(first + stretch.size(), strips.end(), is_light);
  }
  return gutters;
}

bool crosses_gutter(const TextPiece& piece, std::span<const int> gutters) {
  return std::ranges::any_of(gutters, [&](int x) { return piece.box.left < x && x < piece.box.right; });
}

int column_of(const TextPiece& piece, std::span<const int> gutters) {
  return static_cast<int>(std::ranges::upper_bound(gutters, piece.box.left) - gutters.begin());
}

bool has_shared_column(const PieceLine& line, std::span<const int> gutters) {
  const auto column = [&](const TextPiece* piece) { return column_of(*piece, gutters); };
  return std::ranges::adjacent_find(line, {}, column) != line.end();
}

std::vector<int> with_edges(int first, std::vector<int> inner, int last) {
  std::erase_if(inner, [&](int edge) { return edge <= first || edge >= last; });
  inner.push_back(first);
  inner.push_back(last);
  std::ranges::sort(inner);
  inner.erase(std::unique(inner.begin(), inner.end()), inner.end());
  return inner;
}

std::vector<CELL_INFO> cells_between(std::span<const PieceLine> lines, const tagRECT& area,
                                     std::span<const int> gutters, std::span<const int> row_breaks) {
  const std::vector<int> row_edges = with_edges(area.top, {row_breaks.begin(), row_breaks.end()}, area.bottom);
  std::vector<std::vector<int>> gutters_by_row(row_edges.size() - 1, {gutters.begin(), gutters.end()});
  for (const PieceLine& line : lines) {
    for (const TextPiece* piece : line) {
      const auto below = std::upper_bound(row_edges.begin() + 1, row_edges.end() - 1, piece->box.centre_y());
      std::erase_if(gutters_by_row[below - row_edges.begin() - 1], [&](int x) {
        return crosses_gutter(*piece, {&x, 1});
      });
    }
  }

  const std::vector<ColumnExtent> columns = column_extents(lines, gutters, area);
  for (const PieceLine& line : lines) {
    const int height = line.front()->box.centre_y();
    const auto below = std::upper_bound(row_edges.begin() + 1, row_edges.end() - 1, height);
    const auto is_in_row = [&](const PieceLine& other) {
      return other.front()->box.centre_y() >= below[-1] && other.front()->box.centre_y() < *below;
    };
    if (!is_subheading(line, gutters, columns) || std::ranges::count_if(lines, is_in_row) > 1) continue;
    const TextPiece& text = *line.front();
    const int last_column = static_cast<int>(gutters.size());
    const auto [first, last] = centred_span(
        text.box, text.size, columns, {column_of(text, gutters), last_column_of(text, gutters)}, {1, last_column});
    std::erase_if(gutters_by_row[below - row_edges.begin() - 1],
                  [&](int x) { return first < last && x >= gutters[first] && x <= gutters[last - 1]; });
  }

  std::vector<CELL_INFO> cells;
  for (std::size_t row = 0; row < gutters_by_row.size(); ++row) {
    const std::vector<int> edges = with_edges(area.left, gutters_by_row[row], area.right);
    for (std::size_t column = 1; column < edges.size(); ++column) {
      cells.emplace_back().rect = {edges[column - 1], row_edges[row], edges[column], row_edges[row + 1]};
    }
  }
  return cells;
}

std::vector<CELL_INFO> cells_around(std::span<const PieceLine> found_lines, const tagRECT& area,
                                    std::span<const RLINE> rules) {
  const std::vector<int> gutters = find_gutters(found_lines);
  std::list<TextPiece> parts;
  std::vector<PieceLine> lines(found_lines.begin(), found_lines.end());
  const std::vector<int> row_rules = row_rules_in(area, rules);
  std::size_t heading_count = count_headings(lines, gutters, rules);
  if (is_group_of_rows(std::span(lines).first(heading_count), gutters, row_rules)) heading_count = 0;
  for (PieceLine& line : std::span(lines).first(heading_count)) line = cut_at_gutters(line, gutters, parts);
  tagRECT body = area;
  std::vector<CELL_INFO> cells;
  if (heading_count > 0) {
    const int above = bounds_of(lines[heading_count - 1]).bottom;
    const int below = bounds_of(lines[heading_count]).top;
    const auto rule = std::ranges::find_if(row_rules, [&](int y) { return y >= above && y <= below; });
    body.top = rule == row_rules.end() ? (above + below) / 2 : *rule;
    const tagRECT headings{area.left, area.top, area.right, body.top};
    cells = heading_cells(lines, heading_count, headings, gutters, rules);
  }
  const std::span rows = std::span(lines).subspan(heading_count);
  const std::vector<int> breaks = find_row_breaks(rows, gutters, row_rules);
  std::ranges::copy(cells_between(rows, body, gutters, breaks), std::back_inserter(cells));
  const auto border_at = [&](int y) {
    return std::ranges::binary_search(row_rules, y) ? Border{LineStyle::single, 1} : Border{};
  };
  for (CELL_INFO& cell : cells) {
    cell.top = border_at(cell.rect.top);
    cell.bottom = border_at(cell.rect.bottom);
  }
  return cells;
}

}  // namespace zelk
