// A first look at a page that draws nothing and decodes no image. It decides how the page is rendered.
#pragma once

#include <OutputDev.h>

#include <map>
#include <memory>
#include <vector>

#include "pdf/device_space.h"
#include "pdf/marked_content.h"

namespace zelk::pdf {

struct PlacedImage {
  std::array<PagePoint, 4> corners;
  Extent visible;
  PagePoint dpi;
  bool is_bilevel = false;
};

// Upright letters, or letters that a quarter turn makes upright, on one line.
struct TextRun {
  Extent extent{};
  IMG_ROTATE turn = IMG_ROTATE::none;
  int letter_count = 0;
};

// Everything is in points.
struct PageSurvey {
  Extent page;
  std::vector<PagePoint> letters;  // the origins of those that can be seen
  std::vector<TextRun> turned_runs;
  std::vector<PagePoint> other_letters;  // the middles of those that are not turned a quarter
  std::vector<PlacedImage> images;
  std::vector<Extent> drawings;         // groups of curves and slanted lines
  std::vector<Extent> drawn_letters;    // those that may be letters
  std::map<Mark, Extent> marked_areas;  // what the images and paths of each mark cover
  int path_count = 0;
  int filled_curve_count = 0;
  bool has_drawn_font = false;  // Type 3: its letters are small drawings, whose ink the renderer cannot tell apart
  bool has_jpeg = false;
  bool has_colour = false;
  bool has_coloured_area = false;

  bool is_blank() const { return letters.empty() && images.empty() && path_count == 0; }
};

// The device fills `survey` with the page that is displayed on it at 72 dpi.
std::unique_ptr<OutputDev> make_surveyor(PageSurvey& survey);

}  // namespace zelk::pdf
