// Copies zones, cells, rules and letters out of the engine's page, into plain records in the pixels of the input.
#include "reader/page_results.h"

#include <algorithm>
#include <cmath>
#include <set>
#include <utility>

#include "host/language/utf8.h"
#include "reader/page_text.h"

namespace zelk::reader {
namespace {

// A letter's style names come out in this order.
constexpr std::pair<LetterStyle, const char*> style_names[] = {
    {LetterStyle::bold, "bold"},
    {LetterStyle::italic, "italic"},
    {LetterStyle::underlined, "underline"},
    {LetterStyle::struck_through, "strikethrough"},
    {LetterStyle::subscript, "subscript"},
    {LetterStyle::superscript, "superscript"},
    {LetterStyle::small_capital, "small_caps"},
    {LetterStyle::serif, "serif"},
    {LetterStyle::sans_serif, "sans_serif"},
    {LetterStyle::fixed_pitch, "monospace"},
};

std::optional<Rgb> rgb_of(Colour colour) {
  if (!is_colour(colour)) return std::nullopt;
  const auto [red, green, blue] = RGB8::from_packed(colour);
  return Rgb{red, green, blue};
}

// A table has a row wherever one of its cells begins, and likewise a column.
std::vector<Cell> cells_of(const CPage& page, const CZone& zone) {
  // Sets, so that cells which begin at the same position count as one row or column. Positions
  // must agree exactly: tops of 40 and 41 make two rows.
  std::set<int> tops, lefts;
  for (const CELL_INFO& cell : zone.table->cells()) {
    tops.insert(cell.rect.top);
    lefts.insert(cell.rect.left);
  }
  // Counts the starts that lie strictly before the position. With tops at 0, 40 and 80, a cell
  // from 40 to 80 has one before its top and two before its bottom, so it is in row 1 and spans
  // one row. A cell from 0 to 80 spans two.
  const auto count_before = [](const std::set<int>& starts, int position) {
    return static_cast<int>(std::distance(starts.begin(), starts.lower_bound(position)));
  };
  std::vector<Cell> cells;
  for (const CELL_INFO& info : zone.table->cells()) {
    Cell& cell = cells.emplace_back();
    // Cells are measured from the corner of their zone, so they are moved onto the page before the
    // change to input pixels.
    cell.box = in_input_pixels(page, info.rect.moved(zone.bounds().left, zone.bounds().top));
    cell.sideways = is_turned_text(info.type);
    cell.row = count_before(tops, info.rect.top);
    cell.column = count_before(lefts, info.rect.left);
    // At least 1, even for a cell that ends where it begins.
    cell.row_span = std::max(count_before(tops, info.rect.bottom) - cell.row, 1);
    cell.column_span = std::max(count_before(lefts, info.rect.right) - cell.column, 1);
    cell.background = rgb_of(info.fill);
  }
  return cells;
}

Zone zone_of(const CPage& page, const CZone& found) {
  Zone zone;
  zone.type = zone_type_name(found.type);
  zone.box = in_input_pixels(page, found.bounds());
  zone.background = rgb_of(found.colour);
  if (found.table) zone.cells = cells_of(page, found);
  return zone;
}

const char* line_style_name(LineStyle style) {
  if (style == LineStyle::doubled) return "double";
  if (style == LineStyle::dashed) return "dashed";
  return style == LineStyle::dotted ? "dotted" : "solid";
}

Rule rule_of(const CPage& page, const RLINE& line) {
  // The ends of a line may come in either order.
  const auto [left, right] = std::minmax(line.x1, line.x2);
  const auto [top, bottom] = std::minmax(line.y1, line.y2);
  // Spreads the width about the line's middle, with the odd pixel after it. A horizontal line of
  // width 3 at 100 reaches from 99 to 102. A width of 0 still gets one pixel, so that its box is
  // not empty.
  const int before = line.width / 2;
  const int after = std::max(line.width - before, 1);
  const tagRECT ink = line.horizontal() ? tagRECT{left, top - before, right, bottom + after}
                                        : tagRECT{left - before, top, right + after, bottom};
  return {in_input_pixels(page, ink), line_style_name(line.style)};
}

// The engine knows the height of the capitals, which in most faces is within a twentieth of 0.7 of the type's size.
double points_of(const CPage& page, const LETTER& letter, int input_dpi) {
  constexpr double cap_height_in_ems = 0.7;
  constexpr double points_per_inch = 72;
  const TransformMatrix& to_input = page.GetTransformMatrix();
  // Taking both elements together gives the scale on a turned page too, where it may lie in either
  // of them. The lower bound of 1 keeps a resolution of 0 from dividing.
  const double inches = letter.size * std::hypot(to_input[3], to_input[4]) / std::max(input_dpi, 1);
  // Rounds to half points. Capitals 29 pixels high at 300 dpi and a scale of 1 give 9.94 points,
  // and so 10.
  return std::round(2 * inches * points_per_inch / cap_height_in_ems) / 2;
}

// Reads the zones and the resolution from `so_far`, so both must be filled in before the first
// letter.
Letter letter_of(const CPage& page, const LETTER& read, const Page& so_far) {
  const std::vector<Zone>& zones = so_far.zones;
  Letter letter;
  letter.text = to_utf8(letter_text(read));
  letter.box = in_input_pixels(page, read.rect());
  letter.zone = read.zone;
  if (read.zone < zones.size() && !zones[read.zone].cells.empty()) {
    // Keeps the index within the zone's list: with 6 cells, a 9 becomes 5. In a zone without cells
    // the field stays unset.
    letter.cell = std::min<int>(read.cell, std::ssize(zones[read.zone].cells) - 1);
  }
  // An estimate of 30 gives 70, and one above 100 gives 0 rather than a negative number.
  letter.confidence = std::max(100 - read.error_estimate(), 0);
  letter.size = points_of(page, read, so_far.dpi);
  letter.bullet = read.marks.has(LetterMark::bullet);
  for (const std::u16string& other : page.GetLetters().alternatives(read))
    letter.alternatives.push_back(to_utf8(other));
  for (const auto& [flag, name] : style_names) {
    if (read.style.has(flag)) letter.style.emplace_back(name);
  }
  letter.colour = rgb_of(page.GetLetters().colours(read).text);
  letter.background = rgb_of(page.GetLetters().colours(read).background);
  return letter;
}

}  // namespace

// Clamps each edge, as a box may reach past the picture once it is turned back into input pixels.
// In a picture 1000 wide, edges of -3 and 1004 become 0 and 1000. A box wholly outside shrinks to
// nothing at the border.
Box in_input_pixels(const CPage& page, const tagRECT& rect) {
  const ImageSize size = page.GetOriginalSize();
  const tagRECT box = page.TransPre2Or(rect);
  return {std::clamp(box.left, 0, size.width), std::clamp(box.top, 0, size.height),
          std::clamp(box.right, 0, size.width), std::clamp(box.bottom, 0, size.height)};
}

Page results_of(const CPage& page, int input_dpi) {
  Page result;
  if (page.GetPathName()) result.file = page.GetPathName();
  // The engine counts pages from 0, the results from 1.
  result.number = page.GetPageNumber() + 1;
  result.width = page.GetOriginalSize().width;
  result.height = page.GetOriginalSize().height;
  result.dpi = input_dpi;
  for (const CZone& zone : page.ocr_zones()) result.zones.push_back(zone_of(page, zone));
  for (const RLINE& line : page.lines()) result.rules.push_back(rule_of(page, line));
  for (const CELL_INFO& frame : page.frames()) result.frames.push_back(in_input_pixels(page, frame.rect));
  result.letters.reserve(page.GetText().size());
  // Spaces are copied as well, so a letter has the same index here as in the engine's text.
  for (const LETTER& letter : page.GetText()) result.letters.push_back(letter_of(page, letter, result));
  // Comes last, when the zones and letters of the result are all in place.
  write_texts(page.GetText(), result);
  return result;
}

}  // namespace zelk::reader
