// Of all ways to part the lines of text into rows, takes the likeliest. It weighs all cells together: where does the
// text of any run on, where had its next word no room, and which cells would a row leave empty?
#include "host/page/tables/ruled/row_judge.h"

#include <algorithm>
#include <cstdlib>
#include <limits>
#include <string_view>
#include <utility>

#include "host/language/character_classes.h"
#include "host/language/is_one_of.h"

namespace zelk {
namespace {

// The weights were fitted by search to 1,500 drawn tables, in which contents, blanks, rules and spacing vary on their
// own, and to 450 ruled rows of printed pages. As few drawn tables have headings of several lines, that of words below
// a heading was then raised.

// That a line begins an entry, rather than going on with the line above it in its cell.
constexpr int for_label = 3;
constexpr int for_two_figures = 11;
constexpr int for_like_texts = 3;
constexpr int for_wide_gap = 7;
constexpr int for_narrow_gap = -6;  // where others are wide
constexpr int for_room_above = 5;   // where its first word would have fitted
constexpr int for_small_letter = -22;
constexpr int for_open_end = -23;  // "Mill Lane," above it

// That lines make a row.
constexpr int for_row = -3;
constexpr int for_empty_cell = -2;  // unless a label alone names the rows below
constexpr int for_figures_without_label = -5;
constexpr int for_words_without_label = -8;
constexpr int for_entry_out_of_level = -22;
constexpr int for_words_below_heading = -14;  // in the first ruled row: "Border / Deaths" are headings of two lines

// That all rows are such.
constexpr int for_level_at_bottom = -3;
constexpr int for_rows_between_rules = -10;  // where a table has many
constexpr int for_name_beside = -12;

// Where the short entries of a row stand beside the long ones.
enum class Level { top, middle, bottom };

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
  bool crosses_cells = false;
};

int step_between(const Line& above, const Line& below) {
  return below.entries.front().baseline - above.entries.front().baseline;
}

int width_of_first_word(const TextPiece& piece) {
  for (const TextPiece::Gap& gap : piece.gaps) {
    if (gap.left > piece.box.left && gap.left < piece.box.right) return gap.left - piece.box.left;
  }
  return piece.box.width();
}

// Short entries in narrow cells may have been read as one text.
std::vector<std::size_t> cells_of(const TextPiece& piece, std::span<const CELL_INFO> cells) {
  std::vector<std::size_t> crossed;
  for (std::size_t cell = 0; cell < cells.size(); ++cell) {
    if (piece.box.h_overlap(cells[cell].rect) > piece.size) crossed.push_back(cell);
  }
  if (crossed.size() > 1) return crossed;
  const auto ends_before = [&](const CELL_INFO& cell) { return cell.rect.right <= piece.box.centre_x(); };
  return {static_cast<std::size_t>(std::ranges::partition_point(cells, ends_before) - cells.begin())};
}

void add_entry(const TextPiece& piece, std::size_t cell, const tagRECT& box, Line& line) {
  if (line.entries.empty() || line.entries.back().cell != cell) {
    const int first_word = std::min(width_of_first_word(piece), box.width());
    line.entries.push_back({cell, box, piece.baseline, piece.size, first_word, piece.text, piece.is_figure()});
    return;
  }
  CellLine& entry = line.entries.back();
  entry.box |= box;
  entry.text += u' ' + piece.text;
  entry.is_figure = false;
}

std::vector<Line> lines_in(std::span<const CELL_INFO> cells, const Pieces& text) {
  std::vector<Line> lines;
  for (const PieceLine& pieces : lines_of(text)) {
    Line& line = lines.emplace_back();
    line.box = bounds_of(pieces);
    for (const TextPiece* piece : pieces) {
      const std::vector<std::size_t> places = cells_of(*piece, cells);
      line.crosses_cells |= places.size() > 1;
      for (const std::size_t cell : places)
        add_entry(*piece, cell, places.size() > 1 ? piece->box & cells[cell].rect : piece->box, line);
    }
  }
  return lines;
}

// "lce" is "Ice", not corrected yet.
bool begins_small(std::u16string_view text) {
  const bool may_be_capital = text.size() > 1 && text[0] == u'l' && !is_one_of(text[1], u"aeiouy");
  return ChrUIsLower(text[0]) && !may_be_capital;
}

// "Anna Hill" and "John Price", "12 May" and "3 June".
bool are_alike(std::u16string_view a, std::u16string_view b) {
  const auto kind_of = [](char16_t first) {
    return ChrUIsDigit(first) ? u'0' : ChrUIsLower(first) ? u'a' : ChrUIsUpper(first) ? u'A' : first;
  };
  return kind_of(a.front()) == kind_of(b.front()) && std::ranges::count(a, u' ') == std::ranges::count(b, u' ');
}

struct Spacing {
  int closest = std::numeric_limits<int>::max();  // between lines of one cell
  int widest = 0;                                 // between any two that follow each other
};

Spacing spacing_of(std::span<const Line> lines, std::span<const std::vector<CellLine*>> columns) {
  Spacing spacing;
  for (const std::vector<CellLine*>& column : columns) {
    for (std::size_t i = 1; i < column.size(); ++i)
      spacing.closest = std::min(spacing.closest, column[i]->baseline - column[i - 1]->baseline);
  }
  for (std::size_t i = 1; i < lines.size(); ++i)
    spacing.widest = std::max(spacing.widest, step_between(lines[i - 1], lines[i]));
  return spacing;
}

// `room` is the width of the longest line that the cell may hold.
int evidence_of_entry(const CellLine& line, const CellLine& above, int room, const Spacing& spacing) {
  constexpr double space = 0.4;        // in sizes
  constexpr double widest_wrap = 2.8;  // likewise; tells where all lines are as far apart
  constexpr double evenness = 1.2;     // between two distances
  int evidence = line.cell == 0 ? for_label : 0;
  if (line.is_figure && above.is_figure) {
    evidence += for_two_figures;
  } else if (above.box.width() + line.first_word + space * line.size <= room) {
    evidence += for_room_above;
  }
  if (is_one_of(above.text.back(), u",-")) evidence += for_open_end;
  if (are_alike(line.text, above.text)) evidence += for_like_texts;
  const int step = line.baseline - above.baseline;
  const bool varies = spacing.widest > evenness * spacing.closest;
  if (step > evenness * spacing.closest || (!varies && step > widest_wrap * line.size)) {
    evidence += for_wide_gap;
  } else if (varies) {
    evidence += for_narrow_gap;
  }
  return evidence;
}

// Each entry is weighed against the line above it in its cell.
std::vector<Line> weighed_lines(std::span<const CELL_INFO> cells, const Pieces& text) {
  constexpr double least_step = 0.75;  // of that between the closest lines of a cell; rows do not overlap
  constexpr int padding = 1;           // in sizes, on either side of a cell
  std::vector<Line> lines = lines_in(cells, text);
  std::vector<std::vector<CellLine*>> columns(cells.size());
  for (Line& line : lines) {
    for (CellLine& entry : line.entries) columns[entry.cell].push_back(&entry);
  }
  const Spacing spacing = spacing_of(lines, columns);
  for (const std::vector<CellLine*>& column : columns) {
    int widest_text = 0;
    for (const CellLine* line : column) widest_text = std::max(widest_text, line->box.width());
    for (std::size_t i = 1; i < column.size(); ++i) {
      CellLine& line = *column[i];
      const int room = std::max(widest_text, cells[line.cell].rect.width() - 2 * padding * line.size);
      line.begins_entry = evidence_of_entry(line, *column[i - 1], room, spacing);
      if (begins_small(line.text) && ChrUIsUpper(column.front()->text.front())) line.begins_entry += for_small_letter;
    }
  }
  for (std::size_t i = 1; i < lines.size(); ++i) {
    if (step_between(lines[i - 1], lines[i]) < least_step * spacing.closest) lines[i].may_begin_row = false;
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

  // `filled_cells` are those with text in any row, and `rows_below` the lines with more than a label.
  int evidence(int filled_cells, int rows_below, Level level) const {
    int top = std::numeric_limits<int>::max();
    int bottom = std::numeric_limits<int>::min();
    for (const Extent& cell : cells_) {
      if (cell.last_line == 0) continue;
      top = std::min(top, cell.top);
      bottom = std::max(bottom, cell.bottom);
    }
    const auto is_level = [&](const Extent& cell) {
      if (level == Level::top) return cell.first_line == 1;
      if (level == Level::bottom) return cell.last_line == lines_;
      return std::abs(cell.top + cell.bottom - top - bottom) < size_;
    };
    int filled = 0;
    int evidence = evidence_ + for_row;
    for (const Extent& cell : cells_) {
      if (cell.last_line == 0) continue;
      ++filled;
      if (!is_level(cell)) evidence += for_entry_out_of_level;
    }
    const bool has_label = cells_.front().last_line > 0;
    if (!has_label) evidence += has_figure_ ? for_figures_without_label : for_words_without_label;
    const bool names_rows = has_label && !has_figure_ && filled == 1 && rows_below > 1;
    return names_rows ? evidence : evidence + for_empty_cell * (filled_cells - filled);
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

constexpr int impossible = std::numeric_limits<int>::min() / 2;

struct Rows {
  int evidence = impossible;
  std::vector<int> breaks;
};

// All rows of a table are level in the same way.
Rows likeliest_rows(std::span<const Line> lines, std::size_t cells, RuledRowPlace place) {
  std::vector<bool> is_filled(cells);
  for (const Line& line : lines) {
    for (const CellLine& entry : line.entries) is_filled[entry.cell] = true;
  }
  const int filled_cells = static_cast<int>(std::ranges::count(is_filled, true));
  if (filled_cells < 2) return {};

  std::vector<int> rows_below(lines.size() + 1);
  for (std::size_t i = lines.size(); i-- > 0;) rows_below[i] = rows_below[i + 1] + (lines[i].entries.back().cell > 0);

  // The best rows that end before each line.
  struct Best {
    int evidence = impossible;
    std::size_t last_row = 0;
  };
  Rows rows;
  for (const Level level : {Level::top, Level::middle, Level::bottom}) {
    std::vector<Best> best(lines.size() + 1);
    best.front().evidence = level == Level::bottom ? for_level_at_bottom : 0;
    for (std::size_t first = 0; first < lines.size(); ++first) {
      if (first > 0 && (!lines[first].may_begin_row || (place.may_be_heading && lines[first].crosses_cells))) continue;
      Row row(cells);
      for (std::size_t end = first + 1; end <= lines.size(); ++end) {
        row.add(lines[end - 1]);
        int evidence = best[first].evidence + row.evidence(filled_cells, rows_below[end], level);
        if (place.is_one_of_many && first == 0 && end < lines.size()) evidence += for_rows_between_rules;
        if (place.may_be_heading && first > 0 && !row.has_figure()) evidence += for_words_below_heading;
        if (evidence > best[end].evidence) best[end] = {evidence, first};
      }
    }
    if (best.back().evidence <= rows.evidence) continue;
    rows = {best.back().evidence, {}};
    for (std::size_t first = best.back().last_row; first > 0; first = best[first].last_row)
      rows.breaks.push_back((lines[first - 1].box.bottom + lines[first].box.top) / 2);
  }
  return rows;
}

// Takes the text of one cell for the name of a group or a remark on it, which is centred on the rows beside it.
Rows rows_beside(const CELL_INFO& cell, std::span<const CELL_INFO> others, const Pieces& text, RuledRowPlace place) {
  Pieces rows = text;
  const auto in_cell = std::ranges::stable_partition(rows, [&](const TextPiece* piece) {
    return piece->box.centre_x() < cell.rect.left || piece->box.centre_x() >= cell.rect.right;
  });
  const Pieces name(in_cell.begin(), in_cell.end());
  rows.erase(in_cell.begin(), in_cell.end());
  if (name.empty() || rows.empty()) return {};
  const int off_centre = bounds_of(name).centre_y() - bounds_of(rows).centre_y();
  if (2 * std::abs(off_centre) > name.front()->size) return {};
  return likeliest_rows(weighed_lines(others, rows), others.size(), place);
}

// Addresses and sentences wrap; figures are entries of their own.
bool has_figures_below_each_other(std::span<const Line> lines) {
  std::vector<std::size_t> cells;
  for (const Line& line : lines) {
    for (const CellLine& entry : line.entries) {
      if (entry.is_figure) cells.push_back(entry.cell);
    }
  }
  std::ranges::sort(cells);
  return std::ranges::adjacent_find(cells) != cells.end();
}

}  // namespace

RowsInCells judge_rows(std::span<const CELL_INFO> cells, const Pieces& text, RuledRowPlace place) {
  const std::vector<Line> lines = weighed_lines(cells, text);
  if (place.is_one_of_many && !has_figures_below_each_other(lines)) return {cells, {}};
  Rows best = likeliest_rows(lines, cells.size(), place);
  std::span<const CELL_INFO> parted = cells;
  const auto try_beside = [&](std::size_t cell, std::span<const CELL_INFO> others) {
    Rows rows = rows_beside(cells[cell], others, text, place);
    rows.evidence += for_name_beside;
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
