// The pieces on the two sides of a gap that was cut between the dots of Arabic letters, each in a colour of its own.

#include "engine/model/edit/gap_cut_debug.h"

#include "engine/geometry/outline/chain_outline.h"
#include "engine/run/global_info.h"
#include "host/services/debug_window.h"

namespace zelk {
namespace {

INT_THRESHOLD chopwithgap_show{"_chopwithgap_show", 0};  // draws such cuts in the area of interest

constexpr int right_colour = 2;
constexpr int left_colour = 6;
constexpr int cut_colour = 10;
constexpr int child_colour_step = 11;
constexpr int colour_count = static_cast<int>(MW_COLOR::none);

void draw(MANWIN& window, const POLY_BASE_LIST& pieces, int colour) {
  for (const POLY_STEP& piece : only<POLY_STEP>(pieces)) {
    window.pen_color(static_cast<MW_COLOR>(colour % colour_count));
    for (const OutlineStep step : piece.steps()) window.line(step.from(), step.to());
    draw(window, piece.children, colour++ + child_colour_step);
  }
}

}  // namespace

void debug_gap_cut(std::string_view stage, const POLY_BASE_LIST& right, const POLY_BASE_LIST& left, I2COORD start,
                   I2COORD vector) {
  if (!chopwithgap_show || !GlobalInfo::area_of_interest.value().contains(start)) return;
  I2BOX world(start, start + vector);
  for (const POLY_BASE& piece : right) world |= piece.box;
  for (const POLY_BASE& piece : left) world |= piece.box;

  MANWIN window(stage, to_rect(world.grown(1, 1)));
  draw(window, right, right_colour);
  draw(window, left, left_colour);
  window.pen_color(static_cast<MW_COLOR>(cut_colour));
  window.line(start, start + vector);
}

}  // namespace zelk
