// A page as plain text.
#include <algorithm>
#include <map>
#include <set>

#include "cli/page_report.h"
#include "cli/quote_spaces.h"
#include "host/language/utf8.h"
#include "host/services/log.h"

namespace zelk::cli {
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

// Without white space at either end.
std::u16string running_text(std::span<const LETTER> letters) {
  std::u16string text;
  for (std::size_t index = 0; index < letters.size(); ++index) {
    if (is_space_inside_quotes(letters, index)) continue;
    const LETTER& letter = letters[index];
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

std::map<int, std::u16string> cell_texts(std::span<const LETTER> letters, const CTable& table) {
  std::map<int, std::u16string> texts;
  while (!letters.empty()) {
    const std::span<const LETTER> run = take_run(letters, &LETTER::cell);
    std::u16string& text = texts[std::min<int>(run.front().cell, table.GetCellNumber() - 1)];
    append(text, u' ');
    text += running_text(run);
    std::ranges::replace(text, u'\n', u' ');
  }
  return texts;
}

// A cell that spans several rows or columns stands in its first; the others stay empty, so that columns line up.
std::u16string table_text(std::span<const LETTER> letters, const CTable& table) {
  std::map<int, std::u16string> texts = cell_texts(letters, table);
  std::set<int> column_lefts;
  std::map<int, std::map<int, std::u16string>> rows;
  for (int cell = 0; cell < table.GetCellNumber(); ++cell) {
    const tagRECT& rect = table.GetCellInfo(cell).rect;
    column_lefts.insert(rect.left);
    if (!texts[cell].empty()) rows[rect.top][rect.left] = texts[cell];
  }
  std::u16string text;
  for (auto& [top, row] : rows) {
    for (const int left : column_lefts) text += row[left] + u'\t';
    text.back() = u'\n';
  }
  if (!text.empty()) text.pop_back();
  return text;
}

const CTable* table_of_zone(const CPage& page, int zone) {
  if (zone >= page.OCRZoneCount()) return nullptr;
  const std::optional<CTable>& table = page.OCRZone(zone).table;
  return table && table->GetCellNumber() > 0 ? &*table : nullptr;
}

}  // namespace

std::u16string letter_text(const LETTER& letter) {
  if (!letter.is_space()) return {letter.code};
  if (letter.leader == LeaderKind::none) return letter.ends_line() ? u"\n" : u" ";
  return u' ' + std::u16string(letter.count, leader_character(letter.leader)) + u' ';
}

std::string page_text(const CPage& page) {
  std::u16string text;
  for (std::span<const LETTER> letters = page.GetText(); !letters.empty();) {
    const std::span<const LETTER> run = take_run(letters, &LETTER::zone);
    const CTable* table = table_of_zone(page, run.front().zone);
    const std::u16string zone = table ? table_text(run, *table) : running_text(run);
    if (zone.empty()) continue;
    if (!text.empty()) text += u'\n';
    text += zone + u'\n';
  }
  return to_utf8(text);
}

tagRECT in_input_pixels(const CPage& page, const tagRECT& rect) {
  const ImageSize size = page.GetOriginalSize();
  const tagRECT box = page.TransPre2Or(rect);
  return {std::clamp(box.left, 0, size.width), std::clamp(box.top, 0, size.height),
          std::clamp(box.right, 0, size.width), std::clamp(box.bottom, 0, size.height)};
}

std::string page_layout(const CPage& page) {
  std::string text;
  for (const CZone& zone : page.ocr_zones()) {
    const tagRECT box = in_input_pixels(page, zone.bounds());
    text += zone_type_name(zone.type);
    text += formatted(" %d %d %d %d\n", box.left, box.top, box.right, box.bottom);
  }
  return text;
}

}  // namespace zelk::cli
