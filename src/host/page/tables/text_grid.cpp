// Columns are found where few lines have ink; rows, where a line begins new entries.
#include "host/page/tables/text_grid.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <list>
#include <map>

#include "host/language/character_classes.h"
#include "host/page/tables/column_spans.h"
#include "host/page/tables/heading_cells.h"

namespace zelk {
namespace {

constexpr double max_crossing_share = 0.25;
constexpr double min_rule_share = 0.7;  // of the table's width

// With at least this many rules, and no more lines than this between two on average, the rules part the rows.
constexpr std::size_t min_row_rules = 2;
constexpr std::size_t max_lines_per_ruled_row = 3;

// Wrapped lines stand closer than this, in sizes.
constexpr double widest_wrap = 2.3;
constexpr int min_words_before_wrap = 3;
constexpr double min_heading_step = 2;  // in sizes, from the headings to the first row

// So many lines side by side in the cells of one ruled row are no wrapped entries, even without figures.
constexpr int min_unruled_rows = 5;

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
      ++changes[piece->box.left].first;
      --changes[piece->box.right].first;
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

bool has_figure(const PieceLine& line) { return std::ranges::any_of(line, &TextPiece::is_figure); }

// A long description wraps, and leaves the first column of its further lines empty, or goes on there in small letters.
// Several short entries beside an empty first column are a row of the group above.
bool is_wrapped(const PieceLine& line, const PieceLine& above, std::span<const int> gutters) {
  const TextPiece& first = *line.front();
  if (has_figure(line) || first.baseline - above.front()->baseline >= widest_wrap * first.size) return false;
  const auto is_long = [](const TextPiece* piece) { return piece->word_count() >= min_words_before_wrap; };
  if (column_of(first, gutters) > 0) return line.size() == 1 || std::ranges::any_of(above, is_long);
  const bool ends_statement = std::u16string_view(u";{}").find(above.front()->text.back()) != std::u16string_view::npos;
  return line.size() == 1 && ChrUIsLower(first.text.front()) && is_long(above.front()) && !ends_statement &&
         !crosses_gutter(first, gutters);
}

// Both a label and the text beside it may wrap, and then all of the line goes on in small letters.
bool goes_on_in_each_column(const PieceLine& line, const PieceLine& above, std::span<const int> gutters) {
  if (line.size() < 2 || line.front()->baseline - above.front()->baseline >= widest_wrap * line.front()->size)
    return false;
  return std::ranges::all_of(line, [&](const TextPiece* piece) {
    return ChrUIsLower(piece->text.front()) && std::ranges::any_of(above, [&](const TextPiece* start) {
             return column_of(*start, gutters) == column_of(*piece, gutters) && !ChrUIsLower(start->text.front()) &&
                    start->word_count() >= min_words_before_wrap;
           });
  });
}

// "Transactions with / other holders   842": the figures stand beside a further line of the label, which may also be a
// short name in brackets.
bool ends_wrapped_label(const PieceLine& line, const PieceLine& above, std::span<const int> gutters) {
  const TextPiece& label = *above.front();
  const TextPiece& rest = *line.front();
  const bool goes_on = ChrUIsLower(rest.text.front()) || (rest.text.front() == u'(' && rest.text.back() == u')');
  return goes_on && above.size() == 1 && line.size() > 1 && has_figure(line) && !has_figure(above) &&
         column_of(label, gutters) == 0 && column_of(rest, gutters) == 0 &&
         label.word_count() >= min_words_before_wrap && rest.baseline - label.baseline < widest_wrap * rest.size;
}

// White headings on a dark bar have no rule under them once the bar is lightened, and those on a grey one may have none
// at all. Headings of two lines seldom have two in every column, and are set closer in one weight.
bool begins_with_unruled_heading(std::span<const PieceLine> lines, std::span<const int> gutters) {
  if (lines.size() < 2 || gutters.empty() || has_figure(lines[0])) return false;
  constexpr std::size_t min_bold_headings = 3;
  const TextPiece& entry = *lines[1].front();
  // A lone "1" hardly shows its weight.
  const auto bold_in = [](const PieceLine& line) { return std::ranges::count_if(line, &TextPiece::bold); };
  const bool is_bold = lines[0].size() >= min_bold_headings && lines[0].size() == lines[1].size() &&
                       bold_in(lines[0]) + 1 >= std::ssize(lines[0]) && 2 * bold_in(lines[1]) < std::ssize(lines[1]);
  return (is_bold && has_figure(lines[1])) ||
         (lines[0].size() > gutters.size() && lines[1].size() > gutters.size() &&
          entry.baseline - lines[0].front()->baseline >= min_heading_step * entry.size);
}

// An entry that wraps goes on with a small letter, or its lines stand closer to each other than to those around them.
bool is_one_entry(std::span<const PieceLine> lines, std::size_t first, std::size_t last) {
  constexpr double min_white_around = 1.15;
  const TextPiece& top = *lines[first].front();
  const TextPiece& bottom = *lines[last].front();
  if (ChrUIsLower(bottom.text.front())) return true;
  const double least = min_white_around * (bottom.baseline - top.baseline);
  return std::ranges::all_of(lines, [&](const PieceLine& line) {
    return std::ranges::all_of(line, [&](const TextPiece* piece) {
      return piece == &top || piece == &bottom || piece->box.h_overlap(top.box | bottom.box) <= 0 ||
             piece->baseline <= top.baseline - least || piece->baseline >= bottom.baseline + least;
    });
  });
}

bool is_between_lines_of_entry(std::span<const PieceLine> lines, std::size_t index) {
  constexpr double centring = 0.2;  // in sizes, up to which the line may be off the middle
  if (index == 0 || index + 1 >= lines.size()) return false;
  const PieceLine& above = lines[index - 1];
  const PieceLine& below = lines[index + 1];
  if (above.size() > 1 || below.size() > 1 || !has_figure(lines[index])) return false;
  const tagRECT entry = above.front()->box | below.front()->box;
  const int size = above.front()->size;
  const int top = above.front()->baseline;
  const int bottom = below.front()->baseline;
  return std::abs(2 * lines[index].front()->baseline - top - bottom) <= 2 * centring * size &&
         bottom - top < widest_wrap * size && above.front()->box.h_overlap(below.front()->box) > 0 &&
         std::ranges::none_of(lines[index], [&](const TextPiece* piece) { return piece->box.h_overlap(entry) > 0; }) &&
         is_one_entry(lines, index - 1, index + 1);
}

// How many lines of headings stand above the columns of figures. The first label shows that they have ended, even
// without a rule below them.
std::size_t count_heading_lines(std::span<const PieceLine> lines, std::span<const int> gutters) {
  const auto is_heading = [&](const PieceLine& line) {
    return !has_figure(line) && column_of(*line.front(), gutters) > 0;
  };
  const auto end = std::ranges::find_if_not(lines, is_heading);
  if (end == lines.end() || column_of(*end->front(), gutters) > 0) return 0;
  // The figures of a label that wraps stand beside its second line.
  const std::span first_row(end, std::min(end + 2, lines.end()));
  return std::ranges::any_of(first_row, has_figure) ? end - lines.begin() : 0;
}

// "Non-controlling / interests" over one column and "Total / equity" over the next. A heading over several columns is a
// row of its own.
bool is_wrapped_heading(const PieceLine& line, const PieceLine& above, std::span<const int> gutters) {
  const auto is_over_several = [&](const TextPiece* piece) { return crosses_gutter(*piece, gutters); };
  return line.front()->baseline - above.front()->baseline < widest_wrap * line.front()->size &&
         std::ranges::none_of(line, is_over_several) && std::ranges::none_of(above, is_over_several);
}

// Rather than groups of rows, each of which has figures.
bool rules_part_rows(std::span<const PieceLine> lines, std::span<const int> row_rules) {
  if (row_rules.size() < min_row_rules || lines.size() > max_lines_per_ruled_row * (row_rules.size() + 1)) return false;
  std::vector<int> rows_with_figures(row_rules.size() + 1);
  for (const PieceLine& line : lines) {
    const auto below = std::ranges::upper_bound(row_rules, line.front()->baseline);
    rows_with_figures[below - row_rules.begin()] += has_figure(line);
  }
  return 3 * std::ranges::count_if(rows_with_figures, [](int rows) { return rows > 1; }) <
         std::ssize(rows_with_figures);
}

std::vector<int> with_edges(int first, std::vector<int> inner, int last) {
  std::erase_if(inner, [&](int edge) { return edge <= first || edge >= last; });
  inner.push_back(first);
  inner.push_back(last);
  std::ranges::sort(inner);
  inner.erase(std::unique(inner.begin(), inner.end()), inner.end());
  return inner;
}

bool is_in(const TextPiece& piece, const tagRECT& area) {
  return area.contains_pixel(piece.box.centre_x(), piece.box.centre_y());
}

// The rule under a dark heading vanishes in it, which leaves the heading and the first figures in one row.
bool is_heading_over_figures(std::span<const PieceLine> lines, std::size_t columns) {
  if (lines.size() != 2 || columns < 2 || lines[0].size() != columns || lines[1].size() != columns) return false;
  return !has_figure(lines[0]) && 2 * std::ranges::count_if(lines[1], &TextPiece::is_figure) >= std::ssize(lines[1]);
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

}  // namespace

std::vector<PieceLine> lines_of(Pieces pieces) {
  std::ranges::stable_sort(pieces, {}, &TextPiece::baseline);
  std::vector<PieceLine> lines;
  for (const TextPiece* piece : pieces) {
    if (lines.empty() || !share_baseline(*lines.back()[lines.back().size() / 2], *piece)) lines.emplace_back();
    lines.back().push_back(piece);
  }
  for (PieceLine& line : lines)
    std::ranges::stable_sort(line, {}, [](const TextPiece* piece) { return piece->box.left; });
  return lines;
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

bool stands_beside_wrap(std::span<const PieceLine> lines, std::size_t index) {
  return is_between_lines_of_entry(lines, index) && !is_between_lines_of_entry(lines, index - 1) &&
         !is_between_lines_of_entry(lines, index + 1);
}

std::vector<int> row_rules_in(const tagRECT& area, std::span<const RLINE> rules) {
  std::vector<int> heights;
  for (const RLINE& rule : rules) {
    const int shared = std::min(rule.x2, area.right) - std::max(rule.x1, area.left);
    if (rule.horizontal() && rule.y1 > area.top && rule.y1 < area.bottom && shared >= min_rule_share * area.width()) {
      heights.push_back((rule.y1 + rule.y2) / 2);
    }
  }
  std::ranges::sort(heights);
  return heights;
}

std::vector<int> find_row_breaks(std::span<const PieceLine> lines, std::span<const int> gutters,
                                 std::span<const int> row_rules) {
  const bool ruled_rows = rules_part_rows(lines, row_rules);
  std::vector<int> breaks;
  bool row_has_figure = !lines.empty() && has_figure(lines.front());
  const std::size_t heading_lines = count_heading_lines(lines, gutters);
  for (std::size_t i = 1; i < lines.size(); ++i) {
    const int above = lines[i - 1].front()->baseline;
    const TextPiece& first = *lines[i].front();
    const auto rule = std::ranges::upper_bound(row_rules, above);
    const bool ruled_off = rule != row_rules.end() && *rule < first.baseline;
    const bool ends_heading = i == heading_lines || (i == 1 && begins_with_unruled_heading(lines, gutters));
    const bool is_wrap = stands_beside_wrap(lines, i) || stands_beside_wrap(lines, i - 1) ||
                         ends_wrapped_label(lines[i], lines[i - 1], gutters) ||
                         is_wrapped(lines[i], lines[i - 1], gutters) ||
                         goes_on_in_each_column(lines[i], lines[i - 1], gutters);
    const bool in_ruled_row =
        ruled_rows && first.baseline - above < widest_wrap * first.size && !(row_has_figure && has_figure(lines[i])) &&
        std::ranges::none_of(lines[i], [&](const TextPiece* piece) { return crosses_gutter(*piece, gutters); });
    const bool in_heading = i < heading_lines && is_wrapped_heading(lines[i], lines[i - 1], gutters);
    const bool goes_on = !ruled_off && !ends_heading && (is_wrap || in_ruled_row || in_heading);
    row_has_figure = (goes_on && row_has_figure) || has_figure(lines[i]);
    if (goes_on) continue;
    breaks.push_back(ruled_off ? *rule : (bounds_of(lines[i - 1]).bottom + bounds_of(lines[i]).top) / 2);
  }
  return breaks;
}

bool holds_several_rows(std::span<const PieceLine> lines, std::span<const int> gutters) {
  int shared = 0;
  int shared_with_figure = 0;
  for (const PieceLine& line : lines) {
    if (column_of(*line.front(), gutters) > 0 || column_of(*line.back(), gutters) == 0) continue;
    ++shared;
    shared_with_figure += has_figure(line);
  }
  const auto is_short = [](const PieceLine& line) { return line.front()->word_count() < min_unruled_rows; };
  return shared_with_figure >= 2 || (shared >= min_unruled_rows && std::ranges::all_of(lines, is_short));
}

namespace {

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

}  // namespace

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
  const std::size_t heading_count = count_headings(lines, gutters, rules);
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

namespace {

struct RuledRow {
  std::vector<CELL_INFO> cells;
  std::vector<int> gutters;
  std::vector<PieceLine> lines;
};

std::vector<RuledRow> rows_of(std::span<const CELL_INFO> cells, const Pieces& pieces) {
  std::map<std::pair<int, int>, RuledRow> rows;
  for (const CELL_INFO& cell : cells) rows[{cell.rect.top, cell.rect.bottom}].cells.push_back(cell);
  Pieces from_the_top = pieces;
  const auto height_of = [](const TextPiece* piece) { return piece->box.centre_y(); };
  std::ranges::stable_sort(from_the_top, {}, height_of);

  std::vector<RuledRow> found;
  for (auto& [span, row] : rows) {
    Pieces inside;
    for (auto piece = std::ranges::lower_bound(from_the_top, span.first, {}, height_of);
         piece != from_the_top.end() && height_of(*piece) < span.second; ++piece) {
      if (std::ranges::any_of(row.cells, [&](const CELL_INFO& cell) { return is_in(**piece, cell.rect); }))
        inside.push_back(*piece);
    }
    for (const CELL_INFO& cell : std::span(row.cells).subspan(1)) row.gutters.push_back(cell.rect.left);
    row.lines = lines_of(std::move(inside));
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
    return row.lines.size() == 2 && !has_figure(row.lines[0]) && row.lines[0].size() >= row.lines[1].size();
  };
  return rows.size() >= min_rows && std::ranges::count_if(rows, has_labels_over_values) >= min_share * rows.size();
}

// The lines beside the row's first cell, if that holds a name for all of them: it is centred on them, and has not a
// line for each.
std::vector<PieceLine> rows_beside_group_name(const RuledRow& row) {
  constexpr std::size_t min_rows = 2;
  if (row.cells.size() < 3) return {};
  Pieces name;
  Pieces entries;
  for (const PieceLine& line : row.lines) {
    for (const TextPiece* piece : line) (is_in(*piece, row.cells.front().rect) ? name : entries).push_back(piece);
  }
  std::vector<PieceLine> rows = lines_of(entries);
  if (name.empty() || rows.size() < min_rows) return {};
  const bool are_rows = std::ranges::all_of(
      rows, [&](const PieceLine& line) { return line.size() == row.cells.size() - 1 && has_figure(line); });
  const auto stands_on_row = [&](const TextPiece* piece) {
    return std::ranges::any_of(rows, [&](const PieceLine& line) { return share_baseline(*piece, *line.front()); });
  };
  const bool names_each = name.size() >= rows.size() && std::ranges::all_of(name, stands_on_row);
  const int off_centre = bounds_of(name).centre_y() - bounds_of(entries).centre_y();
  return are_rows && !names_each && std::abs(off_centre) <= name.front()->size / 2 ? rows : std::vector<PieceLine>();
}

}  // namespace

std::vector<CELL_INFO> split_tall_cells(std::vector<CELL_INFO> cells, const Pieces& pieces) {
  std::vector<RuledRow> rows = rows_of(cells, pieces);
  if (is_form(rows)) return cells;
  cells.clear();
  for (const RuledRow& row : rows) {
    std::vector<int> breaks;
    if (const std::vector<PieceLine> entries = rows_beside_group_name(row); !entries.empty()) {
      cells.push_back(row.cells.front());
      breaks = find_row_breaks(entries, row.gutters, {});
      for (const CELL_INFO& cell : std::span(row.cells).subspan(1)) cut_into_rows(cell, breaks, cells);
      continue;
    }
    if (holds_several_rows(row.lines, row.gutters) || is_heading_over_figures(row.lines, row.cells.size())) {
      breaks = find_row_breaks(row.lines, row.gutters, {});
    } else if (&row == &rows.front() && begins_with_unruled_heading(row.lines, row.gutters)) {
      breaks = find_row_breaks(std::span(row.lines).first(2), row.gutters, {});
    }
    for (const CELL_INFO& cell : row.cells) cut_into_rows(cell, breaks, cells);
  }
  return cells;
}

}  // namespace zelk
