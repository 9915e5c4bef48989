// Of all ways to part the lines of text between two rules into rows, takes the likeliest. It weighs all cells together:
// where does the text of any run on, where had its next word no room, and which cells would a row leave empty? The rows
// count only where those of the whole table say that its rules part groups.
#include "host/page/tables/cells/row_judge.h"

#include <algorithm>
#include <cstdlib>
#include <limits>
#include <numeric>
#include <string_view>
#include <utility>

#include "host/base/threshold.h"
#include "host/language/character_classes.h"
#include "host/language/is_one_of.h"

namespace zelk {
namespace {

// `zelk-train rows` fits these weights to drawn tables of all kinds, and writes them here.

// That a line begins an entry, rather than going on with the line above it in its cell.
INT_THRESHOLD for_two_figures{"rows_for_two_figures", 14};
INT_THRESHOLD for_next_number{"rows_for_next_number", 65};  // in a numbered list, whatever else a row leaves empty
INT_THRESHOLD for_like_texts{"rows_for_like_texts", 5};
// Where it is unlike the line above: "Maths / Ms Wood" beside "Art / Mr Hill".
INT_THRESHOLD for_like_neighbours{"rows_for_like_neighbours", -8};
INT_THRESHOLD for_wide_gap{"rows_for_wide_gap", 21};
INT_THRESHOLD for_narrow_gap{"rows_for_narrow_gap", -5};  // where others are wide
INT_THRESHOLD for_words{"rows_for_words", 2};
INT_THRESHOLD for_sentence{"rows_for_sentence", -4};                  // below as many words as sentences have
INT_THRESHOLD for_room_above_label{"rows_for_room_above_label", 11};  // where its first word would have fitted
INT_THRESHOLD for_small_letter{"rows_for_small_letter", -65};
INT_THRESHOLD for_list_item{"rows_for_list_item", -19};  // "- Red hands": a list fills one cell

// That lines make a row.
INT_THRESHOLD for_row{"rows_for_row", -3};
INT_THRESHOLD for_empty_cell{"rows_for_empty_cell", -8};  // unless a label alone names the rows below
INT_THRESHOLD for_entry_out_of_level{"rows_for_entry_out_of_level", -65};
INT_THRESHOLD for_level_at_bottom{"rows_for_level_at_bottom", -18};      // once, as all rows are level in the same way
INT_THRESHOLD for_wrap_in_each_cell{"rows_for_wrap_in_each_cell", -35};  // such rows are seldom left without rules
// In the first ruled row: "Border / Deaths" are headings of two lines.
INT_THRESHOLD for_words_below_heading{"rows_for_words_below_heading", -6};
INT_THRESHOLD for_lines_alone{"rows_for_lines_alone", 25};  // once, where each of many lines is a row

// That the rules of a table part groups of rows rather than rows.
INT_THRESHOLD for_group{"rows_for_group", -9};  // for each that has several
INT_THRESHOLD for_whole_row{"rows_for_whole_row", -14};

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
  bool has_like_neighbours = false;  // all entries of its line are alike
  bool is_price = false;
  int row_number = 0;
  bool stands_beside_next_price = false;
  bool stands_beside_label = false;  // which begins a row
  int begins_entry = 0;              // evidence
};

struct Line {
  std::vector<CellLine> entries;
  tagRECT box;
  bool may_begin_row = true;
};

int step_between(const Line& above, const Line& below) {
  return below.entries.front().baseline - above.entries.front().baseline;
}

// Short entries in narrow cells may have been read as one text, so each word goes to the cell that it stands in.
void add_words(const TextPiece& piece, std::span<const CELL_INFO> cells, Line& line) {
  std::size_t first = 0;
  int left = piece.box.left;
  const auto add_word = [&](std::size_t end, int right) {
    const tagRECT box{left, piece.box.top, right, piece.box.bottom};
    const std::u16string word = piece.text.substr(first, end - first);
    const auto ends_before = [&](const CELL_INFO& cell) { return cell.rect.right <= box.centre_x(); };
    const std::size_t cell = std::ranges::partition_point(cells.first(cells.size() - 1), ends_before) - cells.begin();
    if (line.entries.empty() || line.entries.back().cell != cell) {
      line.entries.push_back({cell, box, piece.baseline, piece.size, box.width(), word});
    } else {
      line.entries.back().box |= box;
      line.entries.back().text += u' ' + word;
    }
  };
  for (const TextPiece::Gap& gap : piece.gaps) {
    const std::size_t next = gap.next - piece.word_offset;
    if (next <= first + 1 || next >= piece.text.size()) continue;
    add_word(next - 1, gap.left);
    first = next;
    left = gap.right;
  }
  add_word(piece.text.size(), piece.box.right);
}

// A tick or a dash stands off the baseline.
bool is_sign(std::u16string_view text) { return std::ranges::none_of(text, ChrUIsAlNum); }

// "Anna Hill" and "John Price", "12 May" and "3 June".
bool are_alike(std::u16string_view a, std::u16string_view b) {
  const auto kind_of = [](char16_t first) {
    return ChrUIsDigit(first) ? u'0' : ChrUIsLower(first) ? u'a' : ChrUIsUpper(first) ? u'A' : first;
  };
  return kind_of(a.front()) == kind_of(b.front()) && std::ranges::count(a, u' ') == std::ranges::count(b, u' ');
}

// "lce" is "Ice", not corrected yet.
bool begins_small(std::u16string_view text) {
  const bool may_be_capital = text.size() > 1 && text[0] == u'l' && !is_one_of(text[1], u"aeiouy");
  return ChrUIsLower(text[0]) && !may_be_capital;
}

// As the name of a group may be, in a cell that spans all columns.
bool is_centred_heading(const PieceLine& line, std::span<const CELL_INFO> cells) {
  const TextPiece& heading = *line.front();
  const auto is_centre = [&](int x) { return 2 * std::abs(heading.box.centre_x() - x) < heading.size; };
  return line.size() == 1 && heading.bold && is_centre((cells.front().rect.left + cells.back().rect.right) / 2) &&
         std::ranges::none_of(cells, [&](const CELL_INFO& cell) { return is_centre(cell.rect.centre_x()); });
}

std::vector<Line> lines_in(std::span<const CELL_INFO> cells, const Pieces& text) {
  std::vector<Line> lines;
  for (const PieceLine& pieces : lines_of(text)) {
    Line& line = lines.emplace_back();
    line.box = bounds_of(pieces);
    if (is_centred_heading(pieces, cells)) {
      const TextPiece& name = *pieces.front();
      line.entries.push_back({0, name.box, name.baseline, name.size, name.box.width(), name.text});
    } else {
      for (const TextPiece* piece : pieces) add_words(*piece, cells, line);
    }
    for (CellLine& entry : line.entries) {
      TextPiece words;
      words.text = entry.text;
      // The marks in a plan of works do not wrap, either.
      entry.is_figure = words.is_figure() || words.text.size() == 1;
      entry.is_price = words.is_price();
      entry.row_number = words.row_number();
      const CellLine& label = line.entries.front();
      entry.stands_beside_label = label.cell == 0 && !begins_small(label.text);
      entry.has_like_neighbours =
          line.entries.size() > 1 &&
          std::ranges::all_of(line.entries, [&](const CellLine& other) { return are_alike(other.text, entry.text); });
    }
  }
  // Crumbs of a leader may stand between two rows.
  std::erase_if(lines, [](const Line& line) {
    return std::ranges::all_of(line.entries, [](const CellLine& entry) { return is_sign(entry.text); });
  });
  return lines;
}

bool begins_large(std::u16string_view text) {
  const auto letter = std::ranges::find_if(text, ChrUIsAlpha);
  return letter != text.end() && ChrUIsUpper(*letter);
}

// A dash alone is a blank, and "–237" a figure.
bool is_list_item(const CellLine& line) {
  return line.text.size() > 1 && !line.is_figure && is_one_of(line.text.front(), u"-–•·");
}

// No price goes on with the one above it, so "less discount" is a row where each has one.
void mark_prices_below_others(std::span<Line> lines) {
  for (std::size_t i = 1; i < lines.size(); ++i) {
    const auto is_below_price = [&](const CellLine& price) {
      return price.is_price && std::ranges::any_of(lines[i - 1].entries, [&](const CellLine& above) {
               return above.is_price && above.cell == price.cell;
             });
    };
    const bool has_next_price = std::ranges::any_of(lines[i].entries, is_below_price);
    for (CellLine& entry : lines[i].entries) entry.stands_beside_next_price = has_next_price;
  }
}

// "1", "2" and "3" in the first column, which may have a heading.
bool counts_rows(std::span<CellLine* const> labels) {
  constexpr std::size_t min_numbers = 3;
  if (!labels.empty() && labels.front()->row_number == 0) labels = labels.subspan(1);
  return labels.size() >= min_numbers &&
         std::ranges::adjacent_find(labels, [](const CellLine* above, const CellLine* label) {
           return label->row_number != above->row_number + 1;
         }) == labels.end();
}

struct Spacing {
  int closest = std::numeric_limits<int>::max();  // between lines of one cell
  int widest = 0;                                 // between any two that follow each other
};

Spacing spacing_of(std::span<const Line> lines, std::span<const std::vector<CellLine*>> columns) {
  Spacing spacing;
  for (const std::vector<CellLine*>& column : columns) {
    for (std::size_t i = 1; i < column.size(); ++i) {
      if (is_sign(column[i]->text) || is_sign(column[i - 1]->text)) continue;
      spacing.closest = std::min(spacing.closest, column[i]->baseline - column[i - 1]->baseline);
    }
  }
  for (std::size_t i = 1; i < lines.size(); ++i)
    spacing.widest = std::max(spacing.widest, step_between(lines[i - 1], lines[i]));
  return spacing;
}

// Whether the first word of a line would have fitted behind the one above. `room` is the width of the longest line that
// the cell may hold.
bool had_room_above(const CellLine& line, const CellLine& above, int room) {
  constexpr double space = 0.4;  // in sizes
  return above.box.width() + line.first_word + space * line.size <= room;
}

// In a column of capitals. But "off" and "kg" also begin small where the next label or price shows a row of their own.
bool goes_on_in_small_letters(const CellLine& line, const CellLine& above, int room) {
  // All mail addresses begin with a small letter, but one below a telephone number goes on with it.
  const bool is_mail_below_telephone = line.text.find(u'@') != line.text.npos && above.is_figure;
  const bool shows_row = line.stands_beside_next_price || (line.stands_beside_label && !is_mail_below_telephone);
  return begins_small(line.text) && !(shows_row && had_room_above(line, above, room));
}

int evidence_of_entry(const CellLine& line, const CellLine& above, int room, const Spacing& spacing) {
  constexpr double evenness = 1.2;  // between two distances
  constexpr int min_words = 5;      // of a sentence
  int evidence = 0;
  if (line.is_figure && above.is_figure) {
    evidence += for_two_figures;
  } else {
    evidence += for_words;
    if (std::ranges::count(above.text, u' ') + 1 >= min_words) evidence += for_sentence;
    if (line.cell == 0 && had_room_above(line, above, room)) evidence += for_room_above_label;
  }
  if (is_list_item(line)) evidence += for_list_item;
  if (are_alike(line.text, above.text)) {
    evidence += for_like_texts;
  } else if (line.has_like_neighbours) {
    evidence += for_like_neighbours;
  }
  const int step = line.baseline - above.baseline;
  // In a calendar, the entries of a day may stand apart from its number.
  const bool is_below_number = above.is_figure && !line.is_figure;
  if (step > evenness * spacing.closest && !is_below_number) {
    evidence += for_wide_gap;
  } else if (spacing.widest > evenness * spacing.closest) {
    evidence += for_narrow_gap;
  }
  return evidence;
}

// Each entry is weighed against the line above it in its cell.
std::vector<Line> weighed_lines(std::span<const CELL_INFO> cells, const Pieces& text) {
  constexpr double least_step = 0.75;  // of that between the closest lines of a cell; rows do not overlap
  constexpr int padding = 1;           // in sizes, on either side of a cell
  std::vector<Line> lines = lines_in(cells, text);
  mark_prices_below_others(lines);
  std::vector<std::vector<CellLine*>> columns(cells.size());
  for (Line& line : lines) {
    for (CellLine& entry : line.entries) columns[entry.cell].push_back(&entry);
  }
  const Spacing spacing = spacing_of(lines, columns);
  const bool has_numbers = counts_rows(columns.front());
  for (const std::vector<CellLine*>& column : columns) {
    int widest_text = 0;
    for (const CellLine* line : column) widest_text = std::max(widest_text, line->box.width());
    for (std::size_t i = 1; i < column.size(); ++i) {
      CellLine& line = *column[i];
      const CellLine& above = *column[i - 1];
      const int room = std::max(widest_text, cells[line.cell].rect.width() - 2 * padding * line.size);
      line.begins_entry = evidence_of_entry(line, above, room, spacing);
      if (begins_large(column.front()->text) && goes_on_in_small_letters(line, above, room))
        line.begins_entry += for_small_letter;
      // "Total" below the price of the last item, and beside the next sum.
      const bool names_sum = line.stands_beside_next_price && !line.is_figure && above.is_figure;
      if (names_sum || (has_numbers && line.cell == 0)) line.begins_entry += for_next_number;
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

  // `rows_below` are the lines with more than a label.
  int evidence(std::span<const int> for_blanks, int rows_below, Level level) const {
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
    int wrapped = 0;
    int evidence = evidence_ + for_row;
    for (const Extent& cell : cells_) {
      if (cell.last_line == 0) continue;
      ++filled;
      wrapped += cell.last_line > cell.first_line;
      if (!is_level(cell)) evidence += for_entry_out_of_level;
    }
    const bool has_label = cells_.front().last_line > 0;
    if (filled > 1 && wrapped == filled) evidence += for_wrap_in_each_cell;
    const bool names_rows = has_label && !has_figure_ && filled == 1 && rows_below > 1;
    if (names_rows) return evidence;
    for (std::size_t i = 0; i < cells_.size(); ++i) {
      if (cells_[i].last_line == 0) evidence += for_blanks[i];
    }
    return evidence;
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

std::vector<int> count_entries(std::span<const Line> lines, std::size_t cells) {
  std::vector<int> entries(cells);
  for (const Line& line : lines) {
    for (const CellLine& entry : line.entries) ++entries[entry.cell];
  }
  return entries;
}

// A blank says little in a column that is mostly blank.
std::vector<int> evidence_of_blanks(std::span<const int> entries) {
  const int most = std::ranges::max(entries);
  std::vector<int> evidence;
  for (const int count : entries) evidence.push_back(for_empty_cell * count / most);
  return evidence;
}

// Two lines of one entry stand closer than two rows, if only by the padding of the cells.
bool are_even(std::span<const int> steps) {
  constexpr double widest = 1.3;  // over the closest one
  return steps.empty() || std::ranges::max(steps) <= widest * std::ranges::min(steps);
}

// Where each of many lines has a label, one that leaves the other cells empty is no further line of the row above it.
Rows rows_of_one_line(std::span<const Line> lines, std::size_t cells, std::span<const int> for_blanks,
                      std::span<const int> rows_below) {
  constexpr std::size_t min_lines = 5;
  const auto is_labelled = [](const Line& line) { return line.entries.front().cell == 0; };
  if (lines.size() < min_lines || !std::ranges::all_of(lines, is_labelled)) return {};
  std::vector<int> steps;
  bool has_label_alone = false;  // unlike two addresses side by side
  for (std::size_t i = 1; i < lines.size(); ++i) {
    steps.push_back(step_between(lines[i - 1], lines[i]));
    has_label_alone |= lines[i - 1].entries.size() == 1 && rows_below[i] > 0;
  }
  if (!has_label_alone || !are_even(steps)) return {};
  Rows rows{for_lines_alone, {}};
  for (std::size_t i = 0; i < lines.size(); ++i) {
    Row row(cells);
    row.add(lines[i]);
    rows.evidence += row.evidence(for_blanks, rows_below[i + 1], Level::top);
    if (i > 0) rows.breaks.push_back((lines[i - 1].box.bottom + lines[i].box.top) / 2);
  }
  return rows;
}

// All rows of a table are level in the same way.
Rows likeliest_rows(std::span<const Line> lines, std::size_t cells, bool may_be_heading) {
  const std::vector<int> entries = count_entries(lines, cells);
  // Text in one column alone has no rows to find, but a list with a single remark has.
  if (std::ranges::count_if(entries, [](int count) { return count > 0; }) < 2) return {};
  const std::vector<int> for_blanks = evidence_of_blanks(entries);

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
      if (first > 0 && !lines[first].may_begin_row) continue;
      Row row(cells);
      for (std::size_t end = first + 1; end <= lines.size(); ++end) {
        row.add(lines[end - 1]);
        int evidence = best[first].evidence + row.evidence(for_blanks, rows_below[end], level);
        if (may_be_heading && first > 0 && !row.has_figure()) evidence += for_words_below_heading;
        if (evidence > best[end].evidence) best[end] = {evidence, first};
      }
    }
    if (best.back().evidence <= rows.evidence) continue;
    rows = {best.back().evidence, {}};
    for (std::size_t first = best.back().last_row; first > 0; first = best[first].last_row)
      rows.breaks.push_back((lines[first - 1].box.bottom + lines[first].box.top) / 2);
  }
  const Rows alone = rows_of_one_line(lines, cells, for_blanks, rows_below);
  return alone.evidence > rows.evidence ? alone : rows;
}

// Takes the text of one cell for the name of a group or a remark on it, which is centred on the rows beside it.
Rows rows_beside(const CELL_INFO& cell, std::span<const CELL_INFO> others, const Pieces& text, bool may_be_heading) {
  Pieces rows = text;
  const auto in_cell = std::ranges::stable_partition(rows, [&](const TextPiece* piece) {
    return piece->box.centre_x() < cell.rect.left || piece->box.centre_x() >= cell.rect.right;
  });
  const Pieces name(in_cell.begin(), in_cell.end());
  rows.erase(in_cell.begin(), in_cell.end());
  // The notes on several rows, of which some have none, stand apart.
  std::vector<int> steps;
  const std::vector<PieceLine> name_lines = lines_of(name);
  for (std::size_t i = 1; i < name_lines.size(); ++i)
    steps.push_back(name_lines[i].front()->baseline - name_lines[i - 1].front()->baseline);
  if (name.empty() || rows.empty() || !are_even(steps)) return {};
  const int off_centre = bounds_of(name).centre_y() - bounds_of(rows).centre_y();
  if (2 * std::abs(off_centre) > name.front()->size) return {};
  // Remarks that are each level with a row belong to those rows.
  const auto is_level = [&](const TextPiece* line) {
    return std::ranges::any_of(rows, [&](const TextPiece* entry) { return share_baseline(*line, *entry); });
  };
  if (cell.rect.left >= others.back().rect.right && std::ranges::all_of(name, is_level)) return {};
  return likeliest_rows(weighed_lines(others, rows), others.size(), may_be_heading);
}

struct JudgedRow {
  RowsInCells rows;
  int evidence = 0;  // for its rows
};

JudgedRow judge_alone(const RuledRow& row, bool may_be_heading) {
  const std::span<const CELL_INFO> cells = row.cells;
  const std::vector<Line> lines = weighed_lines(cells, row.text);
  std::vector<int> entries(cells.size());  // evidence
  for (const Line& line : lines) {
    for (const CellLine& entry : line.entries) entries[entry.cell] += entry.begins_entry;
  }
  Rows best = likeliest_rows(lines, cells.size(), may_be_heading);
  std::span<const CELL_INFO> parted = cells;
  const auto try_beside = [&](std::size_t cell, std::span<const CELL_INFO> others) {
    Rows rows = rows_beside(cells[cell], others, row.text, may_be_heading);
    rows.evidence -= entries[cell];
    // With a line for most rows, it holds their labels.
    constexpr double most = 0.8;
    const auto is_in_cell = [&](const CellLine& entry) { return entry.cell == cell; };
    const auto name_lines =
        std::ranges::count_if(lines, [&](const Line& line) { return std::ranges::any_of(line.entries, is_in_cell); });
    if (rows.evidence <= best.evidence || name_lines > most * (rows.breaks.size() + 1.0)) return;
    best = std::move(rows);
    parted = others;
  };
  if (cells.size() > 1) try_beside(0, cells.subspan(1));
  if (cells.size() > 2) try_beside(cells.size() - 1, cells.first(cells.size() - 1));
  const int evidence = best.evidence + std::reduce(entries.begin(), entries.end());
  if (best.breaks.empty()) return {{cells, {}}};
  return {{parted, std::move(best.breaks)}, evidence};
}

}  // namespace

RuledRow ruled_row_of(std::span<const PieceLine> lines, std::span<const int> gutters) {
  RuledRow row;
  for (const PieceLine& line : lines) row.text.insert(row.text.end(), line.begin(), line.end());
  const tagRECT area = bounds_of(row.text);
  const std::vector<int> edges = with_edges(area.left, {gutters.begin(), gutters.end()}, area.right);
  for (std::size_t i = 1; i < edges.size(); ++i)
    row.cells.emplace_back().rect = {edges[i - 1], area.top, edges[i], area.bottom};
  return row;
}

std::vector<RowsInCells> judge_rows(std::span<const RuledRow> rows, bool may_begin_with_headings) {
  const std::size_t headings = may_begin_with_headings ? 1 : 0;
  std::vector<JudgedRow> judged;
  for (const RuledRow& row : rows) judged.push_back(judge_alone(row, judged.size() < headings));

  int for_groups = 0;
  for (std::size_t i = 0; i < judged.size(); ++i) {
    if (!judged[i].rows.breaks.empty()) {
      for_groups += judged[i].evidence + for_group;
    } else if (i >= headings) {
      for_groups += for_whole_row;
    }
  }
  std::vector<RowsInCells> found;
  for (std::size_t i = 0; i < rows.size(); ++i)
    found.push_back(for_groups >= 0 ? std::move(judged[i].rows) : RowsInCells{rows[i].cells, {}});
  return found;
}

}  // namespace zelk
