// Round dots of one size are also what halftones and leaders are made of. Only those of a printer grow together, when
// they are thickened a little, into shapes of seven to nine dots' height that stand in words.
#include "host/page/preparation/dot_matrix.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>
#include <vector>

#include "host/base/median.h"
#include "host/image/image_ops.h"
#include "host/image/morphology.h"
#include "host/image/text_measures.h"

namespace zelk {
namespace {

constexpr int min_dots = 20;
constexpr double min_dot_share = 0.15;  // of the marks; in ordinary print the stops and i-dots come near a tenth
constexpr double min_dot_width = 2.2;

// In widths of a dot.
constexpr double widest_thickening = 0.8;
constexpr double lowest_dotted_letter = 3.5;
constexpr double tallest_dotted_letter = 16;
constexpr double blur_of_dots = 0.3;

constexpr double min_dots_per_height = 0.6;  // along the lines; the stops of addresses and amounts stay below it
constexpr double max_loose_share = 0.2;      // of the thickened marks
constexpr double longest_dotted_word = 8;    // in heights; a word that has grown into its leader is longer

constexpr int min_beaded_letters = 10;
constexpr double min_beaded_share = 0.33;  // the ragged edges of thermal print and of dithered type reach a fifth
constexpr double min_bead_spacing = 3;
constexpr double min_print_height = 6;  // lower marks are specks
// In widths of a stroke.
constexpr double closest_beads = 0.8;
constexpr double farthest_beads = 1.6;
constexpr double blur_of_beads = 0.42;

double width_as_disk(const Component& shape) {
  return 2 * std::sqrt(static_cast<double>(shape.area) / std::numbers::pi);
}

// The dots of an "i" or an umlaut stand well above a letter, or below it on a page that is upside down, and a printer's
// close to the next dot. A few words of Finnish have enough of them to pass for a printout.
bool belongs_to_letter(const tagRECT& dot, const Components& ink) {
  const int width = dot.width();
  const auto faces_letter = [&](int edge, int step) {
    for (int gap = 0; 2 * gap <= 5 * width; ++gap) {
      const int next = ink.at(dot.centre_x(), edge + step * gap);
      if (next >= 0) return 2 * gap >= width && ink[next].box.height() >= lowest_dotted_letter * width;
    }
    return false;
  };
  return faces_letter(dot.bottom, 1) || faces_letter(dot.top - 1, -1);
}

// Each dot of a printed stroke has the next one close by. Without this the colons of a timetable would pass for printer
// dots, and its times be thickened until nobody can read them.
bool has_dot_beside(const tagRECT& dot, const Components& ink) {
  const int reach = std::max(dot.width(), dot.height());
  for (const int down : {-1, 0, 1}) {
    for (const int right : {-1, 0, 1}) {
      for (int gap = 1; (down != 0 || right != 0) && gap <= reach; ++gap) {
        const int x = dot.centre_x() + right * (dot.width() / 2 + gap);
        const int y = dot.centre_y() + down * (dot.height() / 2 + gap);
        const int next = ink.at(x, y);
        if (next >= 0 && ink[next].box != dot && is_round_dot(ink[next])) return true;
      }
    }
  }
  return false;
}

struct PrinterDots {
  double width = 0;
  std::vector<tagRECT> boxes;
};

// The round marks of the commonest size, if they are many.
std::optional<PrinterDots> printer_dots(const Components& ink) {
  std::vector<double> widths;
  int marks = 0;
  for (const Component& shape : ink) {
    if (width_as_disk(shape) < min_dot_width) continue;
    ++marks;
    if (is_round_dot(shape)) widths.push_back(width_as_disk(shape));
  }
  if (std::ssize(widths) < min_dots) return std::nullopt;

  PrinterDots dots{median_of(std::move(widths)), {}};
  for (const Component& shape : ink) {
    if (is_round_dot(shape) && std::abs(width_as_disk(shape) - dots.width) <= dots.width / 4 &&
        !belongs_to_letter(shape.box, ink) && has_dot_beside(shape.box, ink)) {
      dots.boxes.push_back(shape.box);
    }
  }
  if (std::ssize(dots.boxes) < std::max<double>(min_dots, min_dot_share * marks)) return std::nullopt;
  return dots;
}

// By a disk. Specks far smaller than a dot are left out, or they would grow into stops.
CImage thickened(const Components& ink, ImageSize size, double radius, double dot_width) {
  const int reach = static_cast<int>(radius);
  CImage thick(size, {}, 1);
  for (int dy = -reach; dy <= reach; ++dy) {
    const int dx = static_cast<int>(std::sqrt(radius * radius - dy * dy));
    ink.for_each_run([&](int number, int y, const PixelRun& run) {
      if (!thick.contains(0, y + dy) || 2 * width_as_disk(ink[number]) < dot_width) return;
      fill_bits(thick.row(y + dy), std::max(run.start - dx, 0), std::min(run.end + dx, size.width), true);
    });
  }
  return thick;
}

// The dots at a letter's head do not count: in ordinary print, too, thickening joins an "i" or an umlaut to its dots.
bool dots_have_become_letters(const PrinterDots& dots, const Components& shapes) {
  std::vector<tagRECT> boxes;
  for (const Component& shape : shapes) boxes.push_back(shape.box);
  const std::optional<double> height = body_text_height(boxes);
  if (!height || *height < lowest_dotted_letter * dots.width || *height > tallest_dotted_letter * dots.width)
    return false;

  const auto is_loose = [&](const tagRECT& box) { return 2 * box.height() < *height; };
  if (std::ranges::count_if(boxes, is_loose) > max_loose_share * std::ssize(boxes)) return false;

  const auto is_within_letter = [&](const tagRECT& dot) {
    const int number = shapes.at(dot.centre_x(), dot.centre_y());
    if (number < 0) return false;
    const tagRECT& letter = boxes[number];
    return !is_loose(letter) && letter.height() <= 1.5 * *height && letter.width() <= longest_dotted_word * *height &&
           dot.top > letter.top + dots.width;
  };
  double text_length = 0;
  for (const tagRECT& box : boxes) text_length += is_loose(box) ? 0 : box.width() / *height;
  const auto within_letters = static_cast<double>(std::ranges::count_if(dots.boxes, is_within_letter));
  return within_letters >= min_dots_per_height * text_length;
}

// The fat dots of a fresh ribbon touch, and leave a row of beads along each level stroke: three or more runs of one
// letter, evenly spaced and about a stroke's width apart. Answers that width when many of the letters have them.
std::optional<double> beaded_stroke_width(const Components& ink) {
  std::vector<bool> is_beaded(ink.size());
  struct {
    int number = -1;
    int y = 0;
    double centre = 0;
    double spacing = 0;
  } last;
  ink.for_each_run([&](int number, int y, const PixelRun& run) {
    const double centre = (run.start + run.end) / 2.0;
    const double spacing = number == last.number && y == last.y ? centre - last.centre : 0;
    if (std::min(spacing, last.spacing) >= min_bead_spacing && std::abs(spacing - last.spacing) <= 1) {
      const double in_strokes = spacing / ink[number].stroke_width();
      if (in_strokes >= closest_beads && in_strokes <= farthest_beads) is_beaded[number] = true;
    }
    last = {number, y, centre, spacing};
  });

  int letters = 0;
  int beaded = 0;
  double widths = 0;
  for (int i = 0; i < ink.size(); ++i) {
    // Letters too low for beads count as well. Else a league table in small print would pass for a printout because of
    // its round badges, which look beaded where a light letter cuts them up.
    if (ink[i].box.height() < std::max(min_print_height, lowest_dotted_letter * ink[i].stroke_width())) continue;
    ++letters;
    beaded += is_beaded[i];
    widths += is_beaded[i] ? ink[i].stroke_width() : 0;
  }
  if (beaded < std::max<double>(min_beaded_letters, min_beaded_share * letters)) return std::nullopt;
  return widths / beaded;
}

// Scalloped strokes read worse than broken ones: a "y" becomes an "m", and a stop a "+".
// `blur` is the standard deviation in pixels.
CImage smoothed(const CImage& bilevel, double blur) {
  constexpr int max_passes = 24;
  CImage grey = ImgConvert1to8LUT(bilevel, {255, 0});
  const int passes = std::clamp(static_cast<int>(std::lround(2 * blur * blur)), 1, max_passes);
  for (int i = 0; i < passes; ++i) grey = sharpened(grey, -1);
  return grey;
}

}  // namespace

// The small letters of bold Cyrillic are square, dense and of one size too, but they have counters.
bool is_round_dot(const Component& shape) {
  constexpr double max_intricate_dot = 30;
  const auto [narrow, wide] = std::minmax({shape.box.width(), shape.box.height()});
  return narrow >= 2 && wide <= narrow + 1 + narrow / 4 && shape.density() >= 0.6 &&
         shape.intricacy() <= max_intricate_dot;
}

std::optional<CImage> with_dots_joined(const CImage& page, const Components& ink) {
  if (const std::optional<double> width = beaded_stroke_width(ink)) return smoothed(page, blur_of_beads * *width);
  const std::optional<PrinterDots> dots = printer_dots(ink);
  if (!dots) return std::nullopt;
  const double step = std::max(0.5, dots->width / 8);
  for (double radius = 1; radius <= widest_thickening * dots->width; radius += step) {
    const CImage thick = thickened(ink, page.size(), radius, dots->width);
    if (dots_have_become_letters(*dots, Components(thick))) return smoothed(thick, blur_of_dots * dots->width);
  }
  return std::nullopt;
}

}  // namespace zelk
