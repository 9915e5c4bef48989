// Segments are drawn step by step, with a red start and a green end, over the outlines that they lie on.

#include "engine/layout/rules/cutter/cutter_debug.h"

#include <algorithm>
#include <cstdint>
#include <cstdio>

#include "engine/geometry/cutting/cutting_debug.h"
#include "engine/geometry/measure/plot.h"
#include "host/services/files.h"
#include "host/services/log.h"

namespace zelk {
namespace {

// For debugging: pictures, files and log entries.
INT_THRESHOLD linechop_log_segments{"linechop_log_segments", 0};
INT_THRESHOLD linechop_dump_lines{"linechop_dump_lines", 0};
INT_THRESHOLD linechop_display_splits{"linechop_display_splits", 0};
INT_THRESHOLD linechop_display_segments{"linechop_display_segments", 0};
// The display range, in outline coordinates with both bounds included. It picks lines by their
// ends and does not crop a picture.
INT_THRESHOLD linechop_display_left{"linechop_display_left", 0};
INT_THRESHOLD linechop_display_top{"linechop_display_top", 0};
INT_THRESHOLD linechop_display_right{"linechop_display_right", 10000};
INT_THRESHOLD linechop_display_bottom{"linechop_display_bottom", 10000};
INT_THRESHOLD touchline_setunderline{"touchline_setunderline", 0};                            // draws a debug picture
INT_THRESHOLD touchline_touchchar_DisplayDebugWin{"touchline_touchchar_DisplayDebugWin", 0};  // draws a debug picture

constexpr int picture_margin = 40;

// Keeps as much of the address as an unsigned holds, to label a line alike in the dump and in the
// pictures of one run. Where pointers are wider, two records may share a number, so it must not
// serve as a key.
unsigned identity(const void* record) { return static_cast<unsigned>(reinterpret_cast<std::uintptr_t>(record)); }

// Only the two ends are tested, not what lies between: with a range of 100 to 200 in x, a line
// from 50 to 150 is shown and one from 50 to 300 is not. The x and the y may be satisfied by
// different ends.
bool is_displayed(const CROSSING_LINE& line) {
  const auto in_x = [](I2COORD point) { return linechop_display_left <= point.x && point.x <= linechop_display_right; };
  const auto in_y = [](I2COORD point) { return linechop_display_top <= point.y && point.y <= linechop_display_bottom; };
  return linechop_display_segments && (in_x(line.start) || in_x(line.end)) && (in_y(line.start) || in_y(line.end));
}

tagRECT picture_around(const I2BOX& box) { return to_rect(box.grown(picture_margin, picture_margin)); }

void draw_segments(MANWIN& window, const LINE_SEGMENT_LIST& segments) {
  for (const LINE_SEGMENT& segment : segments) {
    // Set anew for each segment, because the markers below leave the pen green.
    window.pen_color(MW_COLOR::blue);
    window.move(segment.start);
    for (const ChainPlace& place : segment.places()) window.draw(place.point);
    window.pen_color(MW_COLOR::red);
    window.rectangle(I2BOX(segment.start, segment.start).grown(1, 1));
    window.pen_color(MW_COLOR::green);
    window.rectangle(I2BOX(segment.end, segment.end).grown(1, 1));
  }
}

void show_pair(std::string_view title, const CROSSING_LINE& first, const CROSSING_LINE& second) {
  // The picture is framed by the boxes, so both lines need up-to-date ones, as `span_segments`
  // leaves them.
  MANWIN window(title, picture_around(first.box | second.box));
  for (const CROSSING_LINE* line : {&first, &second}) {
    // Outlines come before any segment, or their black would cover the blue. An outline is plotted
    // again for each segment on it, which changes nothing in the picture.
    for (const LINE_SEGMENT& segment : line->segments) plot_polygon(*segment.outline, window, MW_COLOR::black);
  }
  draw_segments(window, first.segments);
  draw_segments(window, second.segments);
}

}  // namespace

void log_new_segment(const LINE_SEGMENT& segment) {
  if (!linechop_log_segments) return;
  log_message(LogLevel::trace, "Line segment (%d,%d)-(%d,%d)", segment.start.x, segment.start.y, segment.end.x,
              segment.end.y);
}

void dump_crossing_lines(const CROSSING_LINE_LIST& lines) {
  // A null file stands for both cases, the switch being off and the file failing to open.
  const File file = linechop_dump_lines ? open_debug_file("line_koord.txt") : nullptr;
  if (!file) return;
  for (const CROSSING_LINE& line : lines) {
    std::fprintf(file.get(), "%8X (%8X): (%d,%d)-(%d,%d)\n", identity(&line), identity(line.segments.front()),
                 line.start.x, line.start.y, line.end.x, line.end.y);
  }
}

void show_split(const CROSSING_LINE& front, const CROSSING_LINE& rear) {
  if (linechop_display_splits) show_pair("split", front, rear);
}

void show_crossing_lines(const PIXELS& page, const POLY_STEP& outline, const CrossingLines& lines) {
  if (!linechop_display_segments) return;
  const auto outline_window = MANWIN::create_window("outline", page);
  plot_full_polygon(outline, *outline_window, MW_COLOR::blue);
  plot_polygon(outline, *outline_window, MW_COLOR::red);

  const auto segment_window = MANWIN::create_window("LINE_SEGMENTS", page);
  const auto line_window = MANWIN::create_window("CROSSING_LINES", page);
  for (const int direction : all_directions) {
    // Partners run in opposite directions, so the two edges of a stroke get different colours.
    line_window->pen_color(direction == EAST || direction == NORTH ? MW_COLOR::blue : MW_COLOR::red);
    for (const CROSSING_LINE& line : lines[direction]) {
      // The display range limits this window alone; the lines themselves are all drawn below.
      if (is_displayed(line)) draw_segments(*segment_window, line.segments);
      line_window->line(line.start, line.end);
      line_window->text(line.start, formatted("0x%X", identity(&line)));
    }
  }
}

void show_rejected_lines(const PIXELS& page, const CrossingLines& lines) {
  if (!touchline_setunderline) return;
  const auto window = MANWIN::create_window("setunderline(false)", page);
  window->pen_color(MW_COLOR::red);
  for (const CROSSING_LINE_LIST& list : lines) {
    for (const CROSSING_LINE& line : list) {
      // `valid` starts out false, so before the lines have been judged this would draw them all.
      if (!line.valid) window->line(line.start, line.end);
    }
  }
}

// `line` supplies the range test and the frame, while the segments come separately and need not be
// the line's own list.
void show_line_segments(std::string_view title, const CROSSING_LINE& line, const LINE_SEGMENT_LIST& segments) {
  if (!is_displayed(line)) return;
  MANWIN window(title, picture_around(line.box));
  draw_segments(window, segments);
}

void show_line_pieces(std::string_view title, const CROSSING_LINE& line) {
  // The partner is reached only for a displayed line, and it must then be set and not stale.
  if (is_displayed(line)) show_paired_segments(title, line.pieces, line.partner->pieces);
}

void show_touching_characters(int turns, const CROSSING_LINE& first, const CROSSING_LINE& second) {
  if (!touchline_touchchar_DisplayDebugWin) return;
  show_pair(formatted("Improving touching characters (%d)", turns), first, second);
}

}  // namespace zelk
