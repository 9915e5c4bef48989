// A picture of the zones, letters and horizontal lines, coloured by what they were found to be.
#include "engine/postprocess/letters/page_letters.h"
#include "engine/postprocess/underlines/steps.h"
#include "host/base/threshold.h"
#include "host/services/debug_window.h"
#include "host/services/log.h"

namespace zelk {
namespace {

INT_THRESHOLD leader_window{"leader_window", 0};  // draws a debug picture

// The first match wins: a letter both struck through and underlined is cyan, and a leader is red
// whatever its style.
MW_COLOR colour_of(const LETTER& letter) {
  if (is_leader(letter)) return MW_COLOR::red;
  if (letter.style.has(LetterStyle::struck_through)) return MW_COLOR::cyan;
  return is_underlined(letter) ? MW_COLOR::blue : MW_COLOR::green;
}

// A line can have several uses, and the order settles its colour: one that both strikes and
// underlines is drawn as a strike.
MW_COLOR colour_of(const HLINE_REC& line) {
  if (line.uses.has(LineUse::strike)) return MW_COLOR::cyan;
  if (line.uses.has(LineUse::underline)) return MW_COLOR::blue;
  if (line.uses.has(LineUse::leader)) return MW_COLOR::red;
  if (line.uses.has(LineUse::table_rule)) return MW_COLOR::yellow;
  // None of the uses above applies: green for one line of a pair, magenta for a line on its own.
  return line.partner ? MW_COLOR::green : MW_COLOR::magenta;
}

void draw_numbered(MANWIN& window, const tagRECT& rect, int number, MW_COLOR colour) {
  window.pen_color(colour);
  window.text_color(colour);
  window.rectangle(rect);
  window.text({rect.left, rect.top}, formatted("%d", number));
}

}  // namespace

void show_leader_window(const PIXELS& image, std::span<const HLINE_REC> lines, const CPage& page, const char* title) {
  // Leaves before a window is created, so the calls between the steps cost next to nothing when
  // the tunable is 0.
  if (!leader_window) return;
  const auto window = MANWIN::create_window(title, image);
  window->text_size(8);
  for (int zone = 0; zone < page.OCRZoneCount(); ++zone) {
    // A zone of several rectangles shows its number on each of them.
    for (const tagRECT& rect : page.OCRZone(zone).rects()) draw_numbered(*window, rect, zone, MW_COLOR::red);
  }
  // Numbers run from 0 in text order, so the letter ranges in the line labels can be looked up in
  // the picture.
  for (int index = 0; const LETTER& letter : page.GetText()) {
    draw_numbered(*window, letter.rect(), index++, colour_of(letter));
  }
  for (int index = 0; const HLINE_REC& line : lines) {
    // A line without letters gets -1 for both ends, so the third line would be labelled "2
    // (-1,-1)".
    const LetterRange range = line.letters.value_or(LetterRange{-1, -1});
    window->pen_color(colour_of(line));
    window->text_color(colour_of(line));
    window->line({line.x1, line.y1}, {line.x2, line.y2});
    window->text({line.x2, line.y2}, formatted("%d (%d,%d)", index++, range.first, range.last));
  }
}

}  // namespace zelk
