// Draws segments and the outlines closed from them.

#include "engine/geometry/cutting/cutting_debug.h"

#include <cstdint>
#include <vector>

#include "engine/geometry/measure/plot.h"
#include "host/services/debug_window.h"
#include "host/services/log.h"

namespace zelk {
namespace {

// Shows step segments as pictures in debug windows. The functions gather pointers to records,
// draw_records() sizes a window to their paths and draws them, and the caller adds its own lines
// or labels to the window it gets back. The debug_ functions that draw are ruled by the switches
// below, while the show_ functions draw at each call. All windows from open_window() share one
// page image as background.
INT_THRESHOLD polychop_show_invalid{"polychop_show_invalid", 0};  // 2 adds the winding numbers.
// For debugging: pictures, files and log entries.
BOOL_THRESHOLD polychop_show_connect{"polychop_show_connect", false};
BOOL_THRESHOLD polychop_show_join{"polychop_show_join", false};
BOOL_THRESHOLD polychop_show_gap{"polychop_show_gap", false};

constexpr int picture_margin = 8;
constexpr float winding_text_size = 0.8f;

// Kept from call to call. Without it pictures have no background, and debug_closed_outline() draws
// nothing.
const PIXELS* debug_page = nullptr;

using Records = std::vector<const POLY_STEP_SEGMENT*>;

std::unique_ptr<MANWIN> open_window(std::string_view title, const I2BOX& content) {
  // With no points there is no box to size the window by, so one of a single pixel stands in
  // before the margin is added.
  auto window = MANWIN::create_window(
      title, to_rect(content.is_unset() ? I2BOX(0, 0, 1, 1) : content).grown(picture_margin, picture_margin));
  if (debug_page) window->image(*debug_page);
  return window;
}

std::vector<I2COORD> path_of(const POLY_STEP_SEGMENT& record) {
  // A record of n steps gives n + 1 points, and one without steps just its own.
  std::vector<I2COORD> path{record.point};
  for (const std::uint8_t code : record.steps) path.push_back(path.back() + POLY_STEP::step_from_chain(code));
  return path;
}

std::unique_ptr<MANWIN> draw_records(std::string_view title, const Records& records) {
  I2BOX content;
  for (const POLY_STEP_SEGMENT* record : records) {
    // All paths are measured before the window opens, since its size must be known by then.
    for (const I2COORD point : path_of(*record)) content |= point;
  }
  auto window = open_window(title, content);
  for (const POLY_STEP_SEGMENT* record : records) {
    const I2COORD at = record->point;
    window->pen_color(MW_COLOR::blue);
    window->move(at);
    for (const I2COORD point : path_of(*record)) window->draw(point);
    window->pen_color(record->is_start ? MW_COLOR::red : MW_COLOR::green);
    // A small diagonal cross: at 10, 10 the lines run from 9, 9 to 11, 11 and from 9, 11 to 11, 9.
    for (const I2COORD arm : {I2COORD(1, 1), I2COORD(1, -1)}) window->line(at - arm, at + arm);
  }
  return window;
}

void append_records(Records& records, const POLY_STEP_SEGMENT_LIST& list) {
  // Only pointers are kept, so the list must outlive the picture's drawing.
  for (const POLY_STEP_SEGMENT& record : list) records.push_back(&record);
}

}  // namespace

void set_cutting_debug_page(const PIXELS* page) { debug_page = page; }

void debug_invalid_outline(const POLY_STEP& outline) {
  if (polychop_show_invalid < 1) return;
  MANWIN window("Invalid outline", to_rect(outline.box.grown(1, 1)));
  plot_polygon(outline, window, MW_COLOR::red);
  if (polychop_show_invalid < 2) return;
  window.text_size(winding_text_size);
  for (int y = outline.box.top; y < outline.box.bottom; ++y) {
    for (int x = outline.box.left; x < outline.box.right; ++x) {
      const int winding = outline.winding_number({x, y});
      // Points outside stay blank, and a printed 0 marks a point on the outline itself, for which
      // winding_number() answers on_outline.
      if (winding != 0) window.text({x, y}, formatted("%d", winding == on_outline ? 0 : winding));
    }
  }
}

void debug_closed_outline(const POLY_STEP& outline) {
  // The window is a temporary that lasts until plot_polygon() has returned.
  if (polychop_show_connect && debug_page)
    plot_polygon(outline, *open_window("connect_segments", outline.box), MW_COLOR::red);
}

void debug_joined_segment(const POLY_STEP_SEGMENT& start) {
  // The partner is followed without a test, so the segment must be paired by now.
  if (polychop_show_join) draw_records("join_segments", {&start, start.partner});
}

void debug_gap(const POLY_STEP_SEGMENT& first, const POLY_STEP_SEGMENT& second) {
  if (!polychop_show_gap) return;
  const auto window = draw_records("join_segments", {&first, first.partner, &second, second.partner});
  window->pen_color(MW_COLOR::green);
  // The gap runs from the end of the first segment to the start of the second.
  window->line(first.partner->point, second.point);
}

void show_step_segments(std::string_view title, const POLY_STEP_SEGMENT_LIST& segments) {
  draw_records(title, segments.pointers());
}

void show_segments_labelled(std::string_view title, const POLY_STEP_SEGMENT_LIST& segments) {
  const auto window = draw_records(title, segments.pointers());
  for (const POLY_STEP_SEGMENT& record : segments) {
    // The label is the record's address, which tells records apart within one run. Where pointers
    // are wider than unsigned, only the low part is shown.
    window->text(record.point, formatted("0x%X", static_cast<unsigned>(reinterpret_cast<std::uintptr_t>(&record))));
  }
}

void show_paired_segments(std::string_view title, const POLY_STEP_SEGMENT_LIST& first,
                          const POLY_STEP_SEGMENT_LIST& second) {
  Records records = first.pointers();
  append_records(records, second);
  const auto window = draw_records(title, records);
  window->pen_color(MW_COLOR::magenta);
  // Each record needs a partner. A pair whose two records are both listed has its line drawn
  // twice.
  for (const POLY_STEP_SEGMENT* record : records) window->line(record->point, record->partner->point);
}

void show_segment_groups(std::string_view title, std::span<const SegmentGroup> groups) {
  Records records;
  for (const SegmentGroup& group : groups) append_records(records, *group.segments);
  const auto window = draw_records(title, records);
  window->pen_color(MW_COLOR::magenta);
  // The cut lines do not count towards the window's size, which follows from the segments alone.
  for (const SegmentGroup& group : groups) window->line(group.cut_start, group.cut_end);
}

}  // namespace zelk
