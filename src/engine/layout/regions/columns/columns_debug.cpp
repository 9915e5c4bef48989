/*
 * Draws stages of column estimation as coloured boxes on an image of the page, with a new window
 * for each call. The three entry points get their window from one helper, which gives null while
 * the display is off, so they return before they read their input. What is drawn last covers what
 * lies beneath it where edges coincide.
 */
#include "engine/layout/regions/columns/columns_debug.h"

#include "engine/layout/records/line_record.h"
#include "engine/layout/regions/tunables.h"
#include "engine/model/word/word_debug.h"

namespace zelk {
namespace {

constexpr MW_COLOR normal_segment_colour{17};

// The caller owns the window and has to test for null before it draws.
std::unique_ptr<MANWIN> open_window(std::string_view title) {
  return regntidy_display_layers != 0 ? create_page_image_window(title) : nullptr;
}

// Serves the lists of columns as well as the vectors of segments.
template <class Columns>
void draw_columns(MANWIN& window, const Columns& columns, MW_COLOR colour) {
  window.pen_color(colour);
  for (const COLUMN& column : columns) window.rectangle(column.box);
}

}  // namespace

void show_text_lines(const ColumnSegments& segments) {
  const auto window = open_window("textlines");
  if (!window) return;
  for (const TEXT_LINE* line : segments.lines) {
    const BK_LINE& record = *bk_line(*line);
    window->pen_color(MW_COLOR::green);
    window->rectangle(line->box);
    window->pen_color(MW_COLOR::red);
    // The band has fractional edges, which are cut to whole pixels.
    window->rectangle(
        I2BOX(record.left, static_cast<int>(record.band_top), record.right, static_cast<int>(record.band_bottom)));
  }
}

void show_layers(const COLUMN_LIST& columns, const ColumnSegments& segments) {
  const auto window = open_window("layers");
  if (!window) return;
  draw_columns(*window, columns, MW_COLOR::red);
  draw_columns(*window, segments.floating, MW_COLOR::blue);
  draw_columns(*window, segments.normal, normal_segment_colour);
  window->pen_color(MW_COLOR::green);
  for (const I2BOX& box : segments.overlap_boxes) window->rectangle(box);
}

void show_layer_lists(const COLUMN_LIST& aligned, const COLUMN_LIST& floating, const COLUMN_LIST& main) {
  const auto window = open_window("layers");
  if (!window) return;
  draw_columns(*window, aligned, MW_COLOR::red);
  draw_columns(*window, floating, MW_COLOR::blue);
  draw_columns(*window, main, MW_COLOR::green);
}

}  // namespace zelk
