// Draws the occupancy map: text red, ignore zones magenta, graphics green and noise blue.

#include <utility>

#include "engine/layout/regions/tidy/occupancy_map.h"
#include "host/services/debug_window.h"

namespace zelk {
namespace {

// Later ones cover earlier ones.
constexpr std::pair<Occupant, MW_COLOR> colours[] = {{Occupant::noise, MW_COLOR::blue},
                                                     {Occupant::graphics, MW_COLOR::green},
                                                     {Occupant::text, MW_COLOR::red},
                                                     {Occupant::ignored, MW_COLOR::magenta}};

}  // namespace

void show_occupancy_map(const OCCUPANCY_MAP& map) {
  MANWIN window("MAP", {0, 0, map.columns() + 1, map.rows() + 1});
  for (const auto& [kind, colour] : colours) {
    window.pen_color(colour);
    window.brush_color(colour);
    for (int row = 0; row < map.rows(); ++row) {
      for (int column = 0; column < map.columns(); ++column) {
        if (map.at(column, row).has(kind)) window.rectangle(I2BOX(column, row, column + 1, row + 1));
      }
    }
  }
  window.update();
}

}  // namespace zelk
