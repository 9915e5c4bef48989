// Of all ways to part the lines of text into rows, takes the likeliest. It weighs all cells together: where does the
// text of any run on, where had its next word no room, and which cells would a row leave empty?
#include "host/page/tables/ruled/row_judge.h"

#include <algorithm>
#include <cstdlib>
#include <limits>
#include <string_view>
#include <utility>

#include "host/language/character_classes.h"

namespace zelk {
namespace {

// Evidence is in halves of a logarithm of odds. The weights were fitted to 800 drawn tables of 18 kinds, from rotas to
// minutes, rounded, and then made a little more careful with words, for the sake of printed reports. On other drawn
// tables, a change of any one of them by 1 spoils at most one ruled row in 40.

// That a line begins an entry, rather than going on with the line above it in its cell.
constexpr int for_two_figures = 4;
constexpr int for_like_texts = 3;
constexpr int for_wide_gap = 3;
constexpr int for_room_above = 1;  // where its first word would have fitted
constexpr int for_small_letter = -5;

// That lines make a row.
constexpr int for_row = -4;
constexpr int for_label_alone = 4;  // above the rows of its group
constexpr int for_empty_cell = -2;  // otherwise
constexpr int for_words_without_label = -6;
constexpr int for_entry_out_of_level = -6;
constexpr int for_words_below_heading = -8;  // in the first ruled row: "Border / Deaths" are headings of two lines

// What a cell holds on one line.
struct CellLine {
  std::size_t cell = 0;
  tagRECT box;
  int baseline = 0;
  int size = 0;
  int first_word = 0;  // its width
  std::u16string text;
  bool is_figure = false;
  int begins_entry = 0;  // evidence
};

struct Line {
  std::vector<CellLine> entries;
  tagRECT box;
  bool may_begin_row = true;
};

int width_of_first_word(const TextPiece& piece) {
  for (const TextPiece::Gap& gap : piece.gaps) {
    if (gap.left > piece.box.left && gap.left < piece.box.right) return gap.left - piece.box.left;
  }
  return piece.box.width();
}

// Headings in narrow cells may have been read as one text.
bool crosses_cells(const TextPiece& piece, std::span<const CELL_INFO> cells) {
  return std::ranges::count_if(cells,
                               [&](const CELL_INFO& cell) { return piece.box.h_overlap(cell.rect) > piece.size; }) > 1;
}

std::vector<Line> lines_in(std::span<const CELL_INFO> cells, const Pieces& text) {
  std::vector<Line> lines;
  for (const PieceLine& pieces : lines_of(text)) {
    Line& line = lines.emplace_back();
    line.box = bounds_of(pieces);
    for (const TextPiece* piece : pieces) {
      if (crosses_cells(*piece, cells)) line.may_begin_row = false;
      const auto ends_before = [&](const CELL_INFO& cell) { return cell.rect.right <= piece->box.centre_x(); };
      const std::size_t cell = std::ranges::partition_point(cells, ends_before) - cells.begin();
      if (line.entries.empty() || line.entries.back().cell != cell) {
        line.entries.push_back({cell, piece->box, piece->baseline, piece->size, width_of_first_word(*piece),
                                piece->text, piece->is_figure()});
      } else {
        CellLine& entry = line.entries.back();
        entry.box |= piece->box;
        entry.text += u' ' + piece->text;
        entry.is_figure = false;
      }
    }
  }
  return lines;
}

// "Anna Hill" and "John Price", "12 May" and "3 June".
bool are_alike(std::u16string_view a, std::u16string_view b) {
  const auto kind_of = [](char16_t first) {
    return ChrUIsDigit(first) ? u'0' : ChrUIsLower(first) ? u'a' : ChrUIsUpper(first) ? u'A' : first;
  };
  return kind_of(a.front()) == kind_of(b.front()) && std::ranges::count(a, u' ') == std::ranges::count(b, u' ');
}

int evidence_of_entry(const CellLine& line, const CellLine& above, int cell_width, int closest_lines) {
  constexpr double space = 0.4;     // in sizes
  constexpr double padding = 1;     // likewise, on either side of a cell
  constexpr double evenness = 1.2;  // between two distances
  const double needed = above.box.width() + line.first_word + (space + 2 * padding) * line.size;
  int evidence = 0;
  if (line.is_figure && above.is_figure) {
    evidence += for_two_figures;
  } else if (needed <= cell_width) {
    evidence += for_room_above;
  }
  if (are_alike(line.text, above.text)) evidence += for_like_texts;
  if (line.baseline - above.baseline > evenness * closest_lines) evidence += for_wide_gap;
  return evidence;
}

// Each entry is weighed against the line above it in its cell.
std::vector<Line> weighed_lines(std::span<const CELL_INFO> cells, const Pieces& text) {
  constexpr double least_step = 0.75;  // of that between the closest lines of a cell; rows do not overlap
  std::vector<Line> lines = lines_in(cells, text);
  std::vector<std::vector<CellLine*>> columns(cells.size());
  for (Line& line : lines) {
    for (CellLine& entry : line.entries) columns[entry.cell].push_back(&entry);
  }
  int closest = std::numeric_limits<int>::max();
  for (const std::vector<CellLine*>& column : columns) {
    for (std::size_t i = 1; i < column.size(); ++i)
      closest = std::min(closest, column[i]->baseline - column[i - 1]->baseline);
  }
  for (const std::vector<CellLine*>& column : columns) {
    for (std::size_t i = 1; i < column.size(); ++i) {
      CellLine& line = *column[i];
      line.begins_entry = evidence_of_entry(line, *column[i - 1], cells[line.cell].rect.width(), closest);
      if (ChrUIsLower(line.text.front()) && ChrUIsUpper(column.front()->text.front()))
        line.begins_entry += for_small_letter;
    }
  }
  for (std::size_t i = 1; i < lines.size(); ++i) {
    const int step = lines[i].entries.front().baseline - lines[i - 1].entries.front().baseline;
    if (step < least_step * closest) lines[i].may_begin_row = false;
  }
  return lines;
}

// Lines that follow each other, taken for one row.
class Row {
 public:
  explicit Row(std::size_t cells) : cells_(cells) {}

  void add(const Line& line) {
    ++lines_;
    for (const CellLine& entry : line.entries) {
      Extent& cell = cells_[entry.cell];
      if (cell.last_line > 0) {
        evidence_ -= entry.begins_entry;
      } else {
        cell.first_line = lines_;
        cell.top = entry.baseline;
      }
      cell.last_line = lines_;
      cell.bottom = entry.baseline;
      has_figure_ |= entry.is_figure;
      size_ = entry.size;
    }
  }

  bool has_figure() const { return has_figure_; }

  // `filled_cells` are those with text in any row.
  int evidence(int filled_cells, std::size_t lines_below) const {
    int top = std::numeric_limits<int>::max();
    int bottom = std::numeric_limits<int>::min();
    int filled = 0;
    for (const Extent& cell : cells_) {
      if (cell.last_line == 0) continue;
      ++filled;
      top = std::min(top, cell.top);
      bottom = std::max(bottom, cell.bottom);
    }
    // The entries of a row stand level with its first line, its last one or its middle.
    const auto level = std::max({std::ranges::count(cells_, 1, &Extent::first_line),
                                 std::ranges::count(cells_, lines_, &Extent::last_line),
                                 std::ranges::count_if(cells_, [&](const Extent& cell) {
                                   return cell.last_line > 0 && std::abs(cell.top + cell.bottom - top - bottom) < size_;
                                 })});
    const bool has_label = cells_.front().last_line > 0;
    int evidence = evidence_ + for_row + for_entry_out_of_level * (filled - static_cast<int>(level));
    if (!has_label && !has_figure_) evidence += for_words_without_label;
    const bool may_name_rows = has_label && !has_figure_ && filled == 1 && lines_below > 1;
    return evidence + (may_name_rows ? for_label_alone : for_empty_cell * (filled_cells - filled));
  }

 private:
  struct Extent {
    int first_line = 0;  // counted from 1
    int last_line = 0;
    int top = 0;  // the baselines of both
    int bottom = 0;
  };

  std::vector<Extent> cells_;
  int lines_ = 0;
  int evidence_ = 0;
  int size_ = 0;
  bool has_figure_ = false;
};

struct Rows {
  int evidence = std::numeric_limits<int>::min() / 2;
  std::vector<int> breaks;
};

Rows likeliest_rows(std::span<const Line> lines, std::size_t cells, bool is_heading) {
  std::vector<bool> is_filled(cells);
  for (const Line& line : lines) {
    for (const CellLine& entry : line.entries) is_filled[entry.cell] = true;
  }
  const int filled_cells = static_cast<int>(std::ranges::count(is_filled, true));
  if (filled_cells < 2) return {};

  // The best rows that end before each line.
  struct Best {
    int evidence = std::numeric_limits<int>::min();
    std::size_t last_row = 0;
  };
  std::vector<Best> best(lines.size() + 1);
  best.front().evidence = 0;
  for (std::size_t first = 0; first < lines.size(); ++first) {
    if (first > 0 && !lines[first].may_begin_row) continue;
    Row row(cells);
    for (std::size_t end = first + 1; end <= lines.size(); ++end) {
      row.add(lines[end - 1]);
      int evidence = best[first].evidence + row.evidence(filled_cells, lines.size() - end);
      if (is_heading && first > 0 && !row.has_figure()) evidence += for_words_below_heading;
      if (evidence > best[end].evidence) best[end] = {evidence, first};
    }
  }

  Rows rows{best.back().evidence, {}};
  for (std::size_t first = best.back().last_row; first > 0; first = best[first].last_row)
    rows.breaks.push_back((lines[first - 1].box.bottom + lines[first].box.top) / 2);
  return rows;
}

// Takes the text of one cell for the name of a group or a remark on it, which is centred on the rows beside it.
Rows rows_beside(const CELL_INFO& cell, std::span<const CELL_INFO> others, const Pieces& text, bool is_heading) {
  Pieces rows = text;
  const auto in_cell = std::ranges::stable_partition(rows, [&](const TextPiece* piece) {
    return piece->box.centre_x() < cell.rect.left || piece->box.centre_x() >= cell.rect.right;
  });
  const Pieces name(in_cell.begin(), in_cell.end());
  rows.erase(in_cell.begin(), in_cell.end());
  if (name.empty() || rows.empty()) return {};
  const int off_centre = bounds_of(name).centre_y() - bounds_of(rows).centre_y();
  if (2 * std::abs(off_centre) > name.front()->size) return {};
  return likeliest_rows(weighed_lines(others, rows), others.size(), is_heading);
}

}  // namespace

RowsInCells judge_rows(std::span<const CELL_INFO> cells, const Pieces& text, bool is_heading) {
  const std::vector<Line> lines = weighed_lines(cells, text);
  Rows best = likeliest_rows(lines, cells.size(), is_heading);
  std::span<const CELL_INFO> parted = cells;
  const auto try_beside = [&](std::size_t cell, std::span<const CELL_INFO> others) {
    Rows rows = rows_beside(cells[cell], others, text, is_heading);
    for (const Line& line : lines) {
      for (const CellLine& entry : line.entries) {
        if (entry.cell == cell) rows.evidence -= entry.begins_entry;
      }
    }
    if (rows.evidence <= best.evidence) return;
    best = std::move(rows);
    parted = others;
  };
  if (cells.size() > 1) try_beside(0, cells.subspan(1));
  if (cells.size() > 2) try_beside(cells.size() - 1, cells.first(cells.size() - 1));
  return {parted, std::move(best.breaks)};
}

}  // namespace zelk
