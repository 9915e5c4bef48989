// Compiled against an installation: the engine's polygon utilities and its two replaceable steps can be reached.
#include <zelk/engine/face/locate/blocking_driver.h>
#include <zelk/engine/face/zelk.h>
#include <zelk/engine/geometry/outline/vertex_polygon.h>
#include <zelk/engine/layout/decomp/entry.h>

int main() {
  zelk::POLY_VECT square;
  square.setup(10, 10);
  const bool measured = zelk::IntersectPoly(square, square) == 100 && zelk::PolyGetNumRects(square) == 1;
  return measured && zelk::blocking && zelk::text_decomp_image ? 0 : 1;
}
