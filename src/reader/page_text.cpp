// Joins letters into lines, cells, rows and zones.
#include "reader/page_text.h"

#include <algorithm>
#include <map>

#include "host/language/utf8.h"

namespace zelk::reader {
namespace {

char16_t leader_character(LeaderKind kind) {
  if (kind == LeaderKind::dotted) return u'.';
  return kind == LeaderKind::dashed ? u'-' : u'_';
}

// Appends without doubling white space; of a space and a line end the line end stays.
void append(std::u16string& text, char16_t character) {
  if (character == u' ' || character == u'\n') {
    if (text.ends_with(u' ')) text.pop_back();
    if (text.empty() || text.ends_with(u'\n')) return;
  }
  text += character;
}

void append_piece(std::string& text, std::string_view separator, const std::string& piece) {
  if (!text.empty() && !piece.empty()) text += separator;
  text += piece;
}

// Without white space at either end.
std::u16string running_text(std::span<const LETTER> letters) {
  std::u16string text;
  for (const LETTER& letter : letters) {
    if (letter.code != LETTER::object_code) {
      for (const char16_t character : letter_text(letter)) append(text, character);
    }
    if (letter.ends_line()) append(text, u'\n');
  }
  if (text.ends_with(u' ') || text.ends_with(u'\n')) text.pop_back();
  return text;
}

// Splits off the leading letters that agree in `field`.
std::span<const LETTER> take_run(std::span<const LETTER>& letters, std::uint16_t LETTER::*field) {
  const auto end =
      std::ranges::find_if(letters, [&](const LETTER& letter) { return letter.*field != letters.front().*field; });
  const std::span<const LETTER> run(letters.begin(), end);
  letters = letters.subspan(run.size());
  return run;
}

void write_cell_texts(std::span<const LETTER> letters, std::vector<Cell>& cells) {
  while (!letters.empty()) {
    const std::span<const LETTER> run = take_run(letters, &LETTER::cell);
    std::string words = to_utf8(running_text(run));
    std::ranges::replace(words, '\n', ' ');
    append_piece(cells[std::min<std::size_t>(run.front().cell, cells.size() - 1)].text, " ", words);
  }
}

// By cell.
std::vector<tagRECT> last_letters(std::span<const LETTER> letters, std::size_t cell_count) {
  std::vector<tagRECT> boxes(cell_count);
  for (const LETTER& letter : letters) {
    if (!letter.is_space() && letter.cell < cell_count) boxes[letter.cell] = letter.rect();
  }
  return boxes;
}

// A cell that spans several rows or columns stands in its first; the others stay empty, so that columns line up. But a
// heading beside two levels of others is often set level with the lower ones: "Source", below and left of "Year".
// A row of one cell, such as the total of a receipt in wide letters, is a line like any other and needs no tabs. Only
// the first row has them in any case, for programs that take the number of columns from it.
std::string table_text(const std::vector<Cell>& cells, const std::vector<tagRECT>& ends) {
  const auto row_of = [&](std::size_t index) {
    const Cell& cell = cells[index];
    const int last = cell.row + cell.row_span - 1;
    if (cell.row > 0 || last == 0) return cell.row;
    for (std::size_t other = 0; other < cells.size(); ++other) {
      if (other != index && cells[other].row == last && ends[other].v_overlap(ends[index]) > 0) return last;
    }
    return cell.row;
  };
  int columns = 0;
  std::map<int, std::map<int, std::string>> rows;
  for (std::size_t index = 0; index < cells.size(); ++index) {
    const Cell& cell = cells[index];
    columns = std::max(columns, cell.column + 1);
    if (!cell.text.empty()) append_piece(rows[row_of(index)][cell.column], " ", cell.text);
  }
  std::string text;
  for (auto& [number, row] : rows) {
    const bool is_plain_line = !text.empty() && row.size() == 1 && row.contains(0);
    std::string line = row[0];
    for (int column = 1; column < columns && !is_plain_line; ++column) line += '\t' + row[column];
    append_piece(text, "\n", line);
  }
  return text;
}

}  // namespace

std::u16string letter_text(const LETTER& letter) {
  if (!letter.is_space()) return {letter.code};
  if (letter.leader == LeaderKind::none) return letter.ends_line() ? u"\n" : u" ";
  return u' ' + std::u16string(letter.count, leader_character(letter.leader)) + u' ';
}

void write_texts(std::span<const LETTER> letters, Page& page) {
  while (!letters.empty()) {
    const std::span<const LETTER> run = take_run(letters, &LETTER::zone);
    Zone stray;  // so that letters whose zone is gone are still printed
    Zone& zone = run.front().zone < page.zones.size() ? page.zones[run.front().zone] : stray;
    std::string text;
    if (zone.cells.empty()) {
      text = to_utf8(running_text(run));
    } else {
      // Should a table's letters come in several runs, each prints only its own.
      std::vector<Cell> cells = zone.cells;
      for (Cell& cell : cells) cell.text.clear();
      write_cell_texts(run, cells);
      write_cell_texts(run, zone.cells);
      text = table_text(cells, last_letters(run, cells.size()));
    }
    append_piece(zone.text, "\n", text);
    append_piece(page.text, "\n\n", text);
  }
  if (!page.text.empty()) page.text += '\n';
}

}  // namespace zelk::reader
