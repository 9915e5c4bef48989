// Such frames touch the brackets and stops outside, and at a low resolution also the letters inside. So a frame is
// found by the white within it, and wiped without what touches it. A coloured one can be told from black letters even
// where they mix in one pixel.
#include "host/page/preparation/rules/word_frames.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <utility>
#include <vector>

#include "host/base/median.h"
#include "host/image/components.h"
#include "host/image/image_ops.h"
#include "host/image/line_ink.h"
#include "host/image/morphology.h"

namespace zelk {
namespace {

constexpr double palest_frame = 0.7;  // of the paper's level
constexpr int least_colour_of_frame = 60;
constexpr int soft_rim = 2;  // in pixels, beside the lines of a grey page

struct WordFrame {
  tagRECT inside;
  tagRECT text;
  int thickness = 0;

  tagRECT outside() const { return inside.grown(thickness, thickness); }
};

bool has_ink_in(const tagRECT& area, const CImage& ink) {
  const tagRECT on_page = area & ink.bounds();
  return !on_page.is_empty() && ImageHistogram(ink, &on_page)[1] > 0;
}

bool has_lines_on_all_sides(const tagRECT& white, const CImage& ink) {
  constexpr double min_ink = 0.95;
  return level_ink(ink, white.top - 1, white.left, white.right) >= min_ink &&
         level_ink(ink, white.bottom, white.left, white.right) >= min_ink &&
         upright_ink(ink, white.left - 1, white.top, white.bottom) >= min_ink &&
         upright_ink(ink, white.right, white.top, white.bottom) >= min_ink;
}

// Small letters are as high as their strokes are thick, and pass for rectangles but for the corners within an "O".
bool has_corners(const tagRECT& white, const CImage& ink) {
  const int side = std::max(white.height() / 8, 2);
  const auto is_white = [&](int left, int top) {
    const tagRECT corner{left, top, left + side, top + side};
    return 2 * static_cast<int>(ImageHistogram(ink, &corner)[1]) <= side * side;
  };
  return is_white(white.left, white.top) && is_white(white.right - side, white.top) &&
         is_white(white.left, white.bottom - side) && is_white(white.right - side, white.bottom - side);
}

// Figures are narrow. The sign in a check box may be of several marks and have text close beside it.
bool is_square(const tagRECT& box) { return std::abs(box.width() - box.height()) <= std::max(box.height() / 10, 1); }

// Of one line of text.
bool may_be_inside_frame(const tagRECT& white, const CImage& ink) {
  constexpr int lowest = 8;
  constexpr int highest = 150;
  return white.height() >= lowest && white.height() <= highest && 2 * white.width() >= white.height() &&
         !is_square(white) && has_lines_on_all_sides(white, ink) && has_corners(white, ink);
}

// How far ink reaches up from the white, and down. What touches the lines here and there does not count.
int line_thickness(const tagRECT& white, const CImage& ink) {
  std::vector<int> reaches;
  for (int x = white.left; x < white.right; ++x) {
    for (const int step : {-1, 1}) {
      int y = step < 0 ? white.top - 1 : white.bottom;
      int reach = 0;
      for (; reach < white.height() && ink.contains(x, y) && bit_at(ink.row(y), x); y += step) ++reach;
      reaches.push_back(reach);
    }
  }
  return median_of(std::move(reaches));
}

// The lines of a table run on beyond the cell.
bool is_cell(const WordFrame& frame, const CImage& ink) {
  constexpr double min_ink = 0.9;
  const tagRECT& inside = frame.inside;
  const tagRECT outside = frame.outside();
  const int reach = 2 * frame.thickness + soft_rim;
  return level_ink(ink, inside.top - 1, outside.left - reach, outside.left) > min_ink ||
         level_ink(ink, inside.top - 1, outside.right, outside.right + reach) > min_ink ||
         upright_ink(ink, inside.left - 1, outside.top - reach, outside.top) > min_ink ||
         upright_ink(ink, inside.left - 1, outside.bottom, outside.bottom + reach) > min_ink;
}

bool has_text_beside(const WordFrame& frame, const CImage& letters) {
  const tagRECT& inside = frame.inside;
  const tagRECT outside = frame.outside().grown(soft_rim, 0);
  const int reach = std::max(inside.height() / 3, 2);
  return has_ink_in({outside.left - reach, inside.top, outside.left, inside.bottom}, letters) ||
         has_ink_in({outside.right, inside.top, outside.right + reach, inside.bottom}, letters);
}

// Forms have boxes for single letters, and web pages tables of which each cell has a frame of its own.
bool has_box_beside(const WordFrame& frame, int widest_gap, const Components& whites) {
  const tagRECT& inside = frame.inside;
  const tagRECT outside = frame.outside();
  const int reach = widest_gap + frame.thickness;
  const auto is_box = [&](int x) {
    const int white = whites.at(x, inside.centre_y());
    return white >= 0 && 10 * std::abs(whites[white].box.height() - inside.height()) <= inside.height();
  };
  for (int gap = 0; gap < reach; ++gap) {
    if (is_box(outside.left - 1 - gap) || is_box(outside.right + gap)) return true;
  }
  return false;
}

// A wide cell or a button would leave more room. A single mark without text beside it may be a key or a tick.
bool fits_closely(WordFrame& frame, const CImage& letters, const Components& whites) {
  const tagRECT& inside = frame.inside;
  const int height = inside.height();
  int highest = 0;
  int count = 0;
  for (const Component& letter : Components(letters, true, &inside)) {
    if (3 * letter.box.height() < height) continue;
    ++count;
    frame.text |= letter.box;
    // Within a "0", pieces of itself touch the sides.
    if (letter.box.left > inside.left && letter.box.right < inside.right)
      highest = std::max(highest, letter.box.height());
  }
  return 2 * highest >= height && 4 * (inside.width() - frame.text.width()) <= 3 * height &&
         (count > 1 || has_text_beside(frame, letters)) &&
         !has_box_beside(frame, count > 1 ? height / 6 : height / 2, whites);
}

// `lines` and `letters` may be the same ink.
std::vector<WordFrame> find_word_frames(const CImage& lines, const CImage& letters) {
  constexpr int min_slenderness = 5;
  std::vector<WordFrame> frames;
  const Components whites(lines, false);
  for (const Component& white : whites) {
    if (!may_be_inside_frame(white.box, lines)) continue;
    WordFrame frame{white.box, {}, line_thickness(white.box, lines)};
    if (min_slenderness * frame.thickness <= white.box.height() && !is_cell(frame, lines) &&
        fits_closely(frame, letters, whites)) {
      frames.push_back(frame);
    }
  }
  return frames;
}

// Takes the colour out of the pixels on and beside the frame's lines.
void take_colour_out(const WordFrame& frame, const CImage& colours, CImage& page) {
  const tagRECT& inside = frame.inside;
  const tagRECT upper_line{inside.left, inside.top - frame.thickness, inside.right, inside.top};
  const tagRECT line = upper_line & page.bounds();
  const int colour = std::max(level_fractile(ImageHistogram(colours, &line), 0.5), least_colour_of_frame);
  const int level = level_fractile(ImageHistogram(page, &line), 0.5);
  const int white = level_fractile(ImageHistogram(page, &inside), 0.95);
  const tagRECT outer = frame.outside().grown(soft_rim, soft_rim) & page.bounds();
  const tagRECT inner = inside.grown(-soft_rim, -soft_rim);
  for (int y = outer.top; y < outer.bottom; ++y) {
    for (int x = outer.left; x < outer.right; ++x) {
      if (inner.contains_pixel(x, y)) continue;
      std::uint8_t& pixel = page.row(y)[x];
      const int lightened = pixel + colours.row(y)[x] * std::max(white - level, 0) / colour;
      pixel = static_cast<std::uint8_t>(std::clamp<int>(lightened, pixel, std::max<int>(white, pixel)));
    }
  }
}

// Marks the ink of a line from its inner edge at (x, y) outwards. If that is more than an uneven line has, something
// touches it, which stays.
void mark_across_line(const WordFrame& frame, int x, int y, int step_x, int step_y, const CImage& ink, CImage& wiped) {
  const int thickest = frame.thickness + 1;  // any more, and the ends of round brackets would go with it
  const auto is_ink = [&](int pixel) {
    const int at_x = x + pixel * step_x;
    const int at_y = y + pixel * step_y;
    return ink.contains(at_x, at_y) && bit_at(ink.row(at_y), at_x);
  };
  int length = 0;
  while (length <= thickest && is_ink(length)) ++length;
  if (length > thickest) length = frame.thickness;
  for (int pixel = 0; pixel < length; ++pixel) set_bit(wiped.row(y + pixel * step_y), x + pixel * step_x);
}

void mark_lines(const WordFrame& frame, const CImage& ink, CImage& wiped) {
  const auto& [left, top, right, bottom] = frame.inside;
  const tagRECT outside = frame.outside() & ink.bounds();
  for (int x = outside.left; x < outside.right; ++x) {
    mark_across_line(frame, x, top - 1, 0, -1, ink, wiped);
    mark_across_line(frame, x, bottom, 0, 1, ink, wiped);
  }
  for (int y = outside.top; y < outside.bottom; ++y) {
    mark_across_line(frame, left - 1, y, -1, 0, ink, wiped);
    mark_across_line(frame, right, y, 1, 0, ink, wiped);
  }
}

void wipe_marked(const CImage& ink, CImage wiped, CImage& page) {
  CImage letters = ink;
  XorImgs(letters, wiped);
  if (page.bits_per_pixel() == 1) {
    page = std::move(letters);
    return;
  }
  ImgDilatation8(wiped);
  letters.InvertRect();
  AndImgs(wiped, letters);
  for (int y = 0; y < page.height(); ++y) {
    for (const PixelRun& run : GetRuns(wiped, y, 0, wiped.width()))
      std::fill(page.row(y) + run.start, page.row(y) + run.end, std::uint8_t{255});
  }
}

CImage dark_ink_of(const CImage& page, int white) {
  return page.bits_per_pixel() == 1 ? page : ImageCutThreshold(page, static_cast<int>(palest_frame * white));
}

enum class Side { left, right };

// What a frame's side has left of a bracket.
struct BracketRest {
  tagRECT box;
  bool is_round = false;
};

// Whether the middle of `shape` stands further from the frame than its ends.
bool is_bow(const tagRECT& shape, const CImage& ink, Side side) {
  const auto distance = [&](int y) {
    const std::vector<PixelRun> runs = GetRuns(ink, y, shape.left, shape.right);
    return side == Side::left ? shape.right - runs.front().start : runs.back().end - shape.left;
  };
  return distance(shape.centre_y()) > std::max(distance(shape.top), distance(shape.bottom - 1));
}

std::vector<BracketRest> rests_of_brackets(const WordFrame& frame, Side side, const CImage& page, int white) {
  const int height = frame.inside.height();
  const tagRECT outside = frame.outside();
  const int reach = height / 4;
  const int left = side == Side::left ? outside.left - reach : outside.right;
  const tagRECT area = tagRECT{left, outside.top - reach, left + reach, outside.bottom + reach} & page.bounds();
  if (area.is_empty()) return {};
  CImage place;
  place.GetImageArea(page, &area);
  const CImage ink = dark_ink_of(place, white);
  std::vector<BracketRest> rests;
  for (const Component& shape : Components(ink)) {
    const tagRECT box = shape.box.moved(area.left, area.top);
    const bool touches_frame = outside.grown(soft_rim, 0).h_overlap(box) > 0;
    if (!touches_frame || box.top == area.top || box.bottom == area.bottom) continue;
    // Nothing else stands as straight there and reaches as far down.
    const bool is_stem = 4 * box.height() >= 3 * height && 5 * box.width() <= box.height() && shape.density() > 0.8 &&
                         box.bottom >= frame.text.bottom + height / 12;
    const bool is_whole = side == Side::left ? box.left > area.left : box.right < area.right;
    const bool is_round =
        is_whole && 2 * box.height() >= height && 5 * box.width() <= 2 * box.height() && is_bow(shape.box, ink, side);
    if (is_stem || is_round) rests.push_back({box, is_round});
  }
  return rests;
}

// The sides of a frame hide the arms of the brackets round it, and "[12]" would be read as "1121", "(12)" as "(121".
void draw_arms_of_brackets(const WordFrame& frame, int white, CImage& page) {
  const int ink = page.bits_per_pixel() == 1 ? 1 : 0;
  for (const Side side : {Side::left, Side::right}) {
    for (const auto& [box, is_round] : rests_of_brackets(frame, side, page, white)) {
      const int arm = std::max(frame.inside.height() / 16, 1) + is_round;
      const int length = side == Side::left ? frame.inside.left - box.right : box.left - frame.inside.right;
      for (int i = 0; i < length; ++i) {
        const int x = side == Side::left ? box.right + i : box.left - 1 - i;
        const int rise = is_round ? 3 * i / 2 + 1 : 0;
        const tagRECT upper{x, box.top - rise, x + 1, box.top - rise + arm};
        const tagRECT lower{x, box.bottom + rise - arm, x + 1, box.bottom + rise};
        page.FillRect(&upper, ink);
        page.FillRect(&lower, ink);
      }
    }
  }
}

void wipe_coloured_frames(EditedPage& page, const CImage& colours, int white) {
  const CImage plain = ImageCutThreshold(colours, least_colour_of_frame);
  CImage coloured = plain;
  coloured.InvertRect();
  if (ImageHistogram(coloured)[1] == 0) return;
  CImage letters = dark_ink_of(page, white);
  AndImgs(letters, plain);
  const std::vector<WordFrame> frames = find_word_frames(coloured, letters);
  for (const WordFrame& frame : frames) take_colour_out(frame, colours, page.change());
  for (const WordFrame& frame : frames) draw_arms_of_brackets(frame, white, page.change());
}

void wipe_plain_frames(EditedPage& page, int white) {
  const CImage ink = dark_ink_of(page, white);
  const std::vector<WordFrame> frames = find_word_frames(ink, ink);
  if (frames.empty()) return;
  CImage wiped(ink.size(), {}, 1);
  for (const WordFrame& frame : frames) mark_lines(frame, ink, wiped);
  wipe_marked(ink, std::move(wiped), page.change());
  for (const WordFrame& frame : frames) draw_arms_of_brackets(frame, white, page.change());
}

}  // namespace

void wipe_frames_round_words(EditedPage page, const CImage& colours) {
  const int white = page->bits_per_pixel() == 1 ? 0 : page_white(*page);
  if (!colours.empty()) wipe_coloured_frames(page, colours, white);
  wipe_plain_frames(page, white);
}

}  // namespace zelk
