/*
 * Converts between text pictures, images, traced outlines and chain codes. Pictures become images
 * before tracing, and outlines are rendered into an image before they are turned into text again,
 * so results can be compared as plain strings.
 */
#include "tests/support/outlines.h"

#include <random>
#include <stdexcept>

#include "host/image/contour_tracer.h"

namespace zelk::test {
namespace {

// Builds the whole nest by recursion: each inner contour becomes a child owned by the outline
// around it.
std::unique_ptr<POLY_STEP> outline_of(Contour& contour) {
  auto outline = std::make_unique<POLY_STEP>();
  outline->setup(contour);
  for (Contour* inner = contour.first_inner; inner; inner = inner->next_sibling) outline->add_child(outline_of(*inner));
  return outline;
}

}  // namespace

PIXELS pixels_from_rows(const InkRows& rows) {
  // The first row sets the width, so there must be at least one row and none may be shorter than
  // the first.
  PIXELS image(static_cast<int>(rows.front().size()), static_cast<int>(rows.size()), 1);
  for (int y = 0; y < image.y_size(); ++y) {
    for (int x = 0; x < image.x_size(); ++x) image.set_pixel(x, y, rows[y][x] == '#');
  }
  return image;
}

InkRows rows_from_pixels(const PIXELS& image) {
  InkRows rows(image.y_size());
  for (int y = 0; y < image.y_size(); ++y) {
    for (int x = 0; x < image.x_size(); ++x) rows[y] += image.is_black(x, y) ? '#' : '.';
  }
  return rows;
}

InkRows random_rows(int width, int height, int ink_percent, unsigned seed) {
  std::mt19937 random(seed);
  InkRows rows(height, std::string(width, '.'));
  for (std::string& row : rows) {
    // The remainder is 0 to 99, so 0 percent gives no ink and 100 gives only ink. The standard
    // fixes the output of `mt19937`, so a seed gives the same picture on every platform.
    for (char& pixel : row) pixel = static_cast<int>(random() % 100) < ink_percent ? '#' : '.';
  }
  return rows;
}

POLY_BASE_LIST trace_rows(const InkRows& rows, I2COORD origin) {
  const PIXELS image = pixels_from_rows(rows);
  POLY_BASE_LIST outlines;
  ImageSegmentContour(*image.get_cimage(), 1, {0, 0, image.x_size(), image.y_size()}, [&](Contour& contour) {
    outlines.push_back(outline_of(contour))->move(origin);
    return 0;
  });
  return outlines;
}

std::unique_ptr<POLY_STEP> trace_shape(const InkRows& rows, I2COORD origin) {
  POLY_BASE_LIST outlines = trace_rows(rows, origin);
  // An empty picture is refused as well as one with several shapes.
  if (!outlines.has_one_member()) throw std::invalid_argument("the picture is not one shape");
  return take_from_list(outlines.front()->as<POLY_STEP>());
}

InkRows draw_outlines(const POLY_BASE_LIST& outlines, int width, int height) {
  PIXELS image(width, height, 1);
  for (const POLY_STEP& outline : only<POLY_STEP>(outlines)) outline.render(outline.box.left, outline.box.top, image);
  return rows_from_pixels(image);
}

std::unique_ptr<POLY_STEP> chain_outline(I2COORD start, std::string_view codes) {
  std::vector<std::uint8_t> bytes(codes.begin(), codes.end());  // The low bits of a digit are its value.
  auto outline = std::make_unique<POLY_STEP>();
  outline->setup(start, bytes);
  return outline;
}

std::string chain_codes(const POLY_STEP& outline) {
  std::string codes;
  for (const OutlineStep step : outline.steps()) codes += static_cast<char>('0' + step.code);
  return codes;
}

std::unique_ptr<POLY_STEP> rectangle_outline(const I2BOX& box) {
  // Down, right, up and left, with y growing downwards: a box 2 wide and 3 high gives 3330011122,
  // which ends where it starts.
  return chain_outline(box.min_corner(), std::string(box.height(), '3') + std::string(box.width(), '0') +
                                             std::string(box.height(), '1') + std::string(box.width(), '2'));
}

}  // namespace zelk::test
