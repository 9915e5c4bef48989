// Follows the borders of shapes in bilevel and 8-bit images.
//
// A contour runs along pixel corners with its shape on the right hand. It starts at the left end of an edge on its
// greatest y: an outer contour with a step up, a hole with a step to the right. So the pixel (x, y) is 0 1 2 3 from
// (x, y + 1), and a one-pixel hole is 1 0 3 2.
#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <vector>

#include "host/image/image.h"

namespace zelk {

enum ContourStep : std::uint8_t { contour_up = 0, contour_right = 1, contour_down = 2, contour_left = 3 };

// Lives only during the callback that receives it.
struct Contour {
  int start_x = 0;  // the start is (start_x, box.bottom)
  tagRECT box;      // on pixel corners
  int area = 0;     // all that it encloses; positive for holes too
  bool is_hole = false;
  std::span<std::uint8_t> steps;  // one ContourStep each; the receiver may overwrite them
  Contour* first_inner = nullptr;
  Contour* next_sibling = nullptr;
};

// Traces the pixels equal to `black_value` inside `area` of a bilevel image, in image coordinates; what lies outside
// the area is background. Ink is 8-connected. `report` gets each outermost contour, from the bottom of the area up,
// with no sibling and with its inner contours linked to any depth; it answers 0 to go on.
void ImageSegmentContour(const CImage& image, int black_value, const tagRECT& area,
                         const std::function<int(Contour&)>& report);

// One border of a 4-connected patch of equal pixels: its outside or one of its holes.
struct ColourSegment {
  int start_x = 0;
  int start_y = 0;
  int colour = 0;  // the patch's value, for its holes too
  bool is_hole = false;
  tagRECT box;
  std::span<std::uint8_t> steps;  // as ImageConturC gives them; valid during the callback, which may overwrite them
  int number = 0;                 // counts the reports from 0
  int parent = -1;                // the number of the enclosing border; -1 at the top
};

// Reports every border inside `area` of an 8-bit image once, parents before their children. `report` answers true to
// go on.
void ImageSegmentColor(const CImage& image, const tagRECT& area, const std::function<bool(ColourSegment&)>& report);

// The steps of the border of `colour` that starts at the corner (x, y) of an 8-bit image; none when no border does.
std::vector<std::uint8_t> ImageConturC(const CImage& image, int colour, int x, int y, const tagRECT& area);

// Walks clockwise from pixel to pixel round the ink of a bilevel image, from its border pixel (x, y). The codes count
// eighths of a turn clockwise from up, so the odd ones are diagonal. Empty when (x, y) is no border pixel or stands
// alone; cut short at `max_steps`.
std::vector<std::uint8_t> ImageContur(const CImage& image, int x, int y, int max_steps);

// The box of the ink that the border through pixel (x, y) goes round; all zero when the pixel is not ink.
tagRECT Kontur1l(const CImage& image, int x, int y);

}  // namespace zelk
