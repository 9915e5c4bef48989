// Each picture is the page with a few coloured layers of outlines and lines over it.

#include "engine/layout/rules/removal/line_debug.h"

#include <string>

#include "engine/geometry/measure/plot.h"
#include "host/services/log.h"

namespace zelk {
namespace {

// For debugging: pictures, files and log entries.
INT_THRESHOLD touchline_DisplayUnderlinesOutline{"touchline_DisplayUnderlinesOutline", 0};
// Read once, in the constructor of LineWindows. Switching it on later does not open the window for
// a search already under way.
INT_THRESHOLD touchline_DisplayLineconnections{"touchline_DisplayLineconnections", 0};
// Shows the numbered steps of each cut, two pictures a step.
INT_THRESHOLD touchline_display_outlines{"touchline_display_outlines", 0};
// The broadest switch: it shows the outline, its edges, the lists made by the cut and the results.
INT_THRESHOLD touchline_display_lists{"touchline_display_lists", 0};
INT_THRESHOLD touchline_display_chars{"touchline_display_chars", 0};
INT_THRESHOLD touchline_displaylineremovalfailure{"touchline_displaylineremovalfailure", 0};
INT_THRESHOLD touchline_display_roughlyequaloutlines{"touchline_display_roughlyequaloutlines", 0};
INT_THRESHOLD touchline_display_cells{"touchline_display_cells", 0};
INT_THRESHOLD touchline_display_tabletype1{"touchline_display_tabletype1", 0};
INT_THRESHOLD touchline_display_combs{"touchline_display_combs", 0};
// Add the values of the wanted kinds: 5 shows colourless outlines and cut pieces, 7 shows all
// three.
INT_THRESHOLD touchline_display_chopped{"touchline_display_chopped", 0};  // a sum of ChoppedOutlines

// Each value is a bit of its own, so that they can be summed and tested one by one with &.
enum ChoppedOutlines { colourless_outlines = 1, coloured_outlines = 2, cut_outlines = 4 };

using enum MW_COLOR;

// The overloads named plot give every kind of shape the same call, which show() and the list
// template rely on. A new kind of layer needs one of its own.
void plot(const POLY_BASE& outline, MANWIN& window, MW_COLOR colour) { plot_full_polygon(outline, window, colour); }

void plot(const I2BOX& box, MANWIN& window, MW_COLOR colour) {
  window.pen_color(colour);
  window.rectangle(box);
}

// Draws the straight line between the end points, not the member outlines or the thickness.
void plot(const RULE_LINE& line, MANWIN& window, MW_COLOR colour) {
  window.pen_color(colour);
  window.line(line.start, line.end);
}

// Segments are drawn one by one, so gaps between them stay visible, and an edge without segments
// draws nothing.
void plot(const CROSSING_LINE& line, MANWIN& window, MW_COLOR colour) {
  window.pen_color(colour);
  for (const LINE_SEGMENT& segment : line.segments) window.line(segment.start, segment.end);
}

// The constraint keeps single shapes out. Without it this template would be a closer match than
// the POLY_BASE overload for a derived type such as POLY_REGN, and would try to loop over it.
template <std::ranges::range List>
void plot(const List& list, MANWIN& window, MW_COLOR colour) {
  for (const auto& member : list) plot(member, window, colour);
}

// Holds a reference, not a copy. A layer is meant to live only as long as the call of show() it is
// written in.
template <class Shape>
struct Layer {
  const Shape& shape;
  MW_COLOR colour;
};

// Deduces the type of the shape, so that a call reads as colour and shape: in(red, outline).
template <class Shape>
Layer<Shape> in(MW_COLOR colour, const Shape& shape) {
  return {shape, colour};
}

// Goes through the whole tree. Children are drawn before their parent, so the parent's edge lies
// on top where they meet.
void plot_chopped_outlines(MANWIN& window, const POLY_BASE_LIST& outlines) {
  const int wanted = touchline_display_chopped;
  for (const POLY_BASE& outline : outlines) {
    plot_chopped_outlines(window, outline.children);
    // Tested after the recursion, so an outline of another kind is not drawn itself but its
    // children still are.
    if (!outline.is_step()) continue;
    const bool colourless = outline.flag(POLY_FLAGS::colorless);
    if (colourless && (wanted & colourless_outlines)) plot_polygon(outline, window, green);
    if (!colourless && (wanted & coloured_outlines)) plot_polygon(outline, window, red);
    // Drawn last, so blue covers the red or green of the same outline. With the switch at 6, a
    // coloured cut piece is drawn red and then blue.
    if (outline.custom_flag(POLY_CUSTOM::cut_piece) && (wanted & cut_outlines)) plot_polygon(outline, window, blue);
  }
}

}  // namespace

// Opens a new window over the page for each call. The fold draws the layers from left to right, so
// a later one covers an earlier one. The template is defined in this source file and can be used
// only here, where all its callers are.
template <class... Layers>
void LineWindows::show(std::string_view title, const Layers&... layers) const {
  const std::unique_ptr<MANWIN> window = MANWIN::create_window(title, page_);
  (plot(layers.shape, *window, layers.colour), ...);
}

// The two lasting windows are opened here or stay null. Every method that draws in them tests the
// pointer, which takes the place of the switch.
LineWindows::LineWindows(const PIXELS& page) : page_(page) {
  if (touchline_DisplayLineconnections) connections_ = MANWIN::create_window("connected lines", page);
  if (touchline_DisplayUnderlinesOutline) {
    underlines_ = MANWIN::create_window("outline of underlines and touching chars", page);
  }
}

void LineWindows::display_attempt(const POLY_BASE& outline) const {
  if (touchline_display_lists) show("analyse_lines: outline", in(red, outline));
}

void LineWindows::display_rule_lines(const RULE_LINE_LIST& rules) const {
  if (touchline_display_lists) show("analyse_lines: rule lines", in(magenta, rules));
}

// The two pictures are separate because characters that are done would hide the outline and its
// contents.
void LineWindows::display_results(const POLY_BASE& outline, const RemovalResults& results) const {
  if (!touchline_display_lists) return;
  show("analyse_lines: inner_list", in(red, outline), in(cyan, results.inside));
  show("analyse_lines: done_list", in(blue, results.characters));
}

// The walk is passed by value, so going back to the first outline here does not move the caller's
// position.
void LineWindows::display_walk(std::string_view when, POLY_BASE_IT walk) const {
  if (!touchline_display_lists) return;
  POLY_BASE_ILIST outlines;
  for (walk.to_first(); walk; ++walk) outlines.push_back(walk.get());
  show("analyse_lines: out_it " + std::string(when) + " insert_list", in(blue, outlines));
}

void LineWindows::display_roughly_equal_outlines(const POLY_BASE& outline, const POLY_BASE& piece) const {
  if (touchline_display_roughlyequaloutlines) show("roughly_euqal", in(red, outline), in(blue, piece));
}

void LineWindows::display_chopped_outlines(const POLY_BASE_LIST& outlines) const {
  // The window is created in the argument, after the test, so with the switch off none is opened.
  if (touchline_display_chopped) plot_chopped_outlines(*MANWIN::create_window("chopped", page_), outlines);
}

void LineWindows::display_edge_pair(const POLY_BASE& outline, const CROSSING_LINE& line,
                                    const CROSSING_LINE& partner) const {
  if (!touchline_display_lists) return;
  show("analyse_lines: segments & rule line", in(yellow, outline), in(red, line), in(green, partner));
}

// LineCut calls this with steps 1 to 6. Step 1 comes right after the cut, before the pieces are
// judged, and has nothing inside yet. It also answers to the switch for lists.
void LineWindows::display_removal_step(int step, const POLY_BASE& outline, const CutPieces& cut,
                                       const POLY_BASE_LIST& inside) const {
  if (touchline_display_lists && step == 1) {
    show("analyse_lines: char list", in(blue, cut.remains));
    show("analyse_lines: dead list", in(green, cut.used_holes));
  }
  if (!touchline_display_outlines) return;
  // The address of the outline tells the pictures of one outline from those of another.
  const std::string name = formatted("%p Step %d ", static_cast<const void*>(&outline), step);
  show(name + "(master:RED,dead: GREEN)", in(red, outline), in(green, cut.used_holes));
  show(name + "(char: BLUE,inside:CYAN,rule:MAGENTA", in(blue, cut.remains), in(cyan, inside),
       in(magenta, cut.strokes));
}

// Has to be called before the used holes go back to the outline, or the second picture would be
// empty.
void LineWindows::display_failed_cut(const POLY_BASE& outline, const CutPieces& cut) const {
  if (!touchline_displaylineremovalfailure) return;
  show("check_line_removal_failure: outline", in(red, outline));
  show("check_line_removal_failure: dead_list", in(green, cut.used_holes));
  show("check_line_removal_failure: char_list", in(blue, cut.remains));
  show("check_line_removal_failure: lines", in(magenta, cut.strokes));
}

// Runs after the pieces have been handed over, so it reads the caller's lists and not the emptied
// CutPieces. Those lists can also hold the results of earlier cuts, which are then drawn again.
void LineWindows::display_finished_cut(const POLY_BASE_LIST& pieces, const RemovalResults& results) {
  // This window stays open between cuts, so the pieces of the whole page gather in it. The rules
  // are drawn last and lie over their outlines.
  if (underlines_) {
    plot(pieces, *underlines_, blue);
    plot(results.line_outlines, *underlines_, magenta);
    plot(results.rules, *underlines_, red);
  }
  if (touchline_display_lists) {
    show("attempt_line_removal: output_lines", in(magenta, results.line_outlines));
    show("attempt_line_removal: output-chars", in(blue, pieces));
    show("attempt_line_removal: inside_chars", in(cyan, results.inside));
  }
  if (touchline_display_chars) show("output_chars", in(blue, pieces));
}

// Rejected edges are drawn first, so an accepted one stays visible where they overlap. Only the
// WEST and EAST lists are shown.
void LineWindows::display_table_edges(std::string_view title, const CrossingLines& accepted,
                                      const CrossingLines& rejected) const {
  if (!touchline_display_tabletype1) return;
  show(title, in(red, rejected[WEST]), in(green, rejected[EAST]), in(magenta, accepted[WEST]),
       in(cyan, accepted[EAST]));
}

void LineWindows::display_comb(const I2BOX& comb) const {
  if (touchline_display_combs) show("Comb type1/type2", in(red, comb));
}

void LineWindows::display_cells(const DLIST<POLY_REGN>& cells) const {
  if (touchline_display_cells) show("cells", in(red, cells));
}

// Members in red, bridge pieces in green and joined lines in yellow all go into the one
// connections window. What is drawn later lies on top, so the order of the calls shows in the
// picture.
void LineWindows::display_new_line(const RULE_LINE& line) {
  if (connections_) plot(line.members, *connections_, red);
}

void LineWindows::display_bridge_piece(const POLY_BASE& piece) {
  if (connections_) plot(piece, *connections_, green);
}

void LineWindows::display_joined_line(const RULE_LINE& line) {
  if (connections_) plot(line, *connections_, yellow);
}

}  // namespace zelk
