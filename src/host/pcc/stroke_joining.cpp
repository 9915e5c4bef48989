// Looks around the ink of each piece for the closest ink of another.
#include "host/pcc/stroke_joining.h"

#include <vector>

#include "host/image/components.h"

namespace zelk::pcc {
namespace {

struct Bridge {
  I2COORD from;
  I2COORD across;  // to the other piece; zero while none is known
};

// Two pixels wide, so that the pieces share sides and not only corners.
void draw_bridge(CImage& glyph, const Bridge& bridge) {
  const int steps = std::max(std::abs(bridge.across.x), std::abs(bridge.across.y));
  for (int step = 0; step <= steps; ++step) {
    const I2COORD at = bridge.from + bridge.across * step / steps;
    const tagRECT dot{at.x, at.y, at.x + 2, at.y + 2};
    glyph.FillRect(&dot, 1);
  }
}

}  // namespace

bool join_broken_strokes(CImage& glyph, int widest_gap) {
  const Components pieces(glyph);
  if (pieces.size() < 2) return false;

  const int reach = widest_gap + 1;
  std::vector<Bridge> shortest(pieces.size());
  const auto look_around = [&](int piece, I2COORD from) {
    for (int dy = -reach; dy <= reach; ++dy) {
      for (int dx = -reach; dx <= reach; ++dx) {
        const I2COORD across{dx, dy};
        const int known = shortest[piece].across.squared_length();
        if (across.squared_length() > (known > 0 ? known - 1 : reach * reach)) continue;
        if (glyph.GetPixel(from.x + dx, from.y + dy) != 1 || pieces.at(from.x + dx, from.y + dy) == piece) continue;
        shortest[piece] = {from, across};
      }
    }
  };
  pieces.for_each_run([&](int piece, int y, const PixelRun& run) {
    for (int x = run.start; x < run.end; ++x) {
      const bool inside =
          x > run.start && x + 1 < run.end && glyph.GetPixel(x, y - 1) == 1 && glyph.GetPixel(x, y + 1) == 1;
      if (!inside) look_around(piece, {x, y});
    }
  });

  std::erase_if(shortest, [](const Bridge& bridge) { return bridge.across == I2COORD{}; });
  for (const Bridge& bridge : shortest) draw_bridge(glyph, bridge);
  return !shortest.empty();
}

}  // namespace zelk::pcc
