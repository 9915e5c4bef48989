// Such frames touch the brackets and stops outside, and at a low resolution also the letters inside. So a frame is
// found by the white within it, and wiped without what touches it. A coloured one can be told from black letters even
// where they mix in one pixel.
#include "host/page/preparation/rules/word_frames.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <cstdlib>
#include <iterator>
#include <span>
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

// No letter reaches into them, but the lines of a frame with round corners do.
std::array<tagRECT, 4> corners_within(const tagRECT& white) {
  const int side = std::max(white.height() / 8, 2);
  const tagRECT corner{white.left, white.top, white.left + side, white.top + side};
  const int right = white.width() - side;
  const int down = white.height() - side;
  return {corner, corner.moved(right, 0), corner.moved(0, down), corner.moved(right, down)};
}

// Small letters are as high as their strokes are thick, and pass for rectangles but for the corners within an "O".
bool has_corners(const tagRECT& white, const CImage& ink) {
  return std::ranges::all_of(corners_within(white), [&](const tagRECT& corner) {
    return 2 * std::int64_t{ImageHistogram(ink, &corner)[1]} <= corner.area();
  });
}

// Of one line of text.
bool may_be_inside_frame(const tagRECT& white, const CImage& ink) {
  constexpr int lowest = 8;
  constexpr int highest = 150;
  return white.height() >= lowest && white.height() <= highest && 2 * white.width() >= white.height() &&
         has_lines_on_all_sides(white, ink) && has_corners(white, ink);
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

// The white of a box that holds the pixel and is as high as the frame, else null.
const tagRECT* box_at(int x, int y, const tagRECT& inside, const Components& whites) {
  const int white = whites.at(x, y);
  const bool is_box = white >= 0 && 10 * std::abs(whites[white].box.height() - inside.height()) <= inside.height();
  return is_box ? &whites[white].box : nullptr;
}

// Web pages and calendars have tables of which each cell has a frame of its own. Such a cell has another one beside it,
// and above or below it one as wide.
bool is_in_grid(const WordFrame& frame, const Components& whites) {
  const tagRECT& inside = frame.inside;
  const tagRECT outside = frame.outside();
  const int reach = inside.height() / 3 + frame.thickness;
  const int tolerance = frame.thickness + 1;
  const auto is_as_wide = [&](const tagRECT* box) {
    return box && std::abs(box->left - inside.left) <= tolerance && std::abs(box->right - inside.right) <= tolerance;
  };
  bool has_box_beside = false;
  for (int gap = 0; gap < reach; ++gap) {
    for (const int x : {outside.left - 1 - gap, outside.right + gap})
      has_box_beside |= box_at(x, inside.centre_y(), inside, whites) != nullptr;
  }
  if (!has_box_beside) return false;
  // The month need not begin on the first day of the week.
  for (int gap = 0; gap < 2 * reach + outside.height(); ++gap) {
    for (const int y : {outside.top - 1 - gap, outside.bottom + gap}) {
      if (is_as_wide(box_at(inside.centre_x(), y, inside, whites))) return true;
    }
  }
  return false;
}

// On how many sides the line of text goes on. The boxes for single letters in a form are no text to each other.
int sides_with_text(const WordFrame& frame, const CImage& letters, const Components& whites) {
  const tagRECT& inside = frame.inside;
  const tagRECT outside = frame.outside().grown(soft_rim, 0);
  const int reach = std::max(inside.height() / 3, 2);
  const int line = frame.thickness + soft_rim;
  const auto has_text = [&](int left, int right) {
    for (int x = left - line; x < right + line; ++x) {
      if (box_at(x, inside.centre_y(), inside, whites)) return false;
    }
    return has_ink_in({left, inside.top, right, inside.bottom}, letters);
  };
  return has_text(outside.left - reach, outside.left) + has_text(outside.right, outside.right + reach);
}

// The sign in a check box may be of several marks, and has text on one side at most. Figures stand in narrow frames.
int min_sides_with_text(const tagRECT& inside, int marks) {
  const bool is_square = std::abs(inside.width() - inside.height()) <= std::max(inside.height() / 10, 1);
  if (marks > 1 && !is_square) return 0;
  return inside.width() < inside.height() ? 1 : 2;
}

// A wide cell or a button would leave more room.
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
         sides_with_text(frame, letters, whites) >= min_sides_with_text(inside, count) && !is_in_grid(frame, whites);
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
  for (const tagRECT& corner : corners_within(frame.inside)) wiped.paste(corner.left, corner.top, ink, corner);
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

// The frames of a chart are joined by lines, which would be read as letters once those are gone. No letter reaches from
// one frame to another that is half a line away.
void wipe_lines_between(std::span<const WordFrame> frames, int white, CImage& page) {
  const CImage ink = dark_ink_of(page, white);
  const Components shapes(ink);
  std::vector<tagRECT> first_met(shapes.size());
  std::vector<bool> joins_frames(shapes.size());
  for (const WordFrame& frame : frames) {
    const int height = frame.inside.height();
    const int reach = height / 8 + soft_rim;  // the head of an arrow may end before the frame
    const tagRECT outside = frame.outside();
    const tagRECT near = outside.grown(reach, reach) & ink.bounds();
    for (int y = near.top; y < near.bottom; ++y) {
      for (const PixelRun& run : GetRuns(ink, y, near.left, near.right)) {
        if (2 * run.length() > height) continue;  // the rule of a table, which runs along the frame
        const int shape = shapes.at(run.start, y);
        tagRECT& first = first_met[shape];
        if (first.is_empty()) first = outside;
        const int gap = -std::min(first.h_overlap(outside), first.v_overlap(outside));
        if (2 * gap > height) joins_frames[shape] = true;
      }
    }
  }
  CImage wiped(ink.size(), {}, 1);
  shapes.for_each_run([&](int shape, int y, const PixelRun& run) {
    if (joins_frames[shape]) fill_bits(wiped.row(y), run.start, run.end, true);
  });
  wipe_marked(ink, std::move(wiped), page);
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

std::vector<WordFrame> wipe_coloured_frames(EditedPage& page, const CImage& colours, int white) {
  const CImage plain = ImageCutThreshold(colours, least_colour_of_frame);
  CImage coloured = plain;
  coloured.InvertRect();
  if (ImageHistogram(coloured)[1] == 0) return {};
  CImage letters = dark_ink_of(page, white);
  AndImgs(letters, plain);
  std::vector<WordFrame> frames = find_word_frames(coloured, letters);
  for (const WordFrame& frame : frames) take_colour_out(frame, colours, page.change());
  return frames;
}

std::vector<WordFrame> wipe_plain_frames(EditedPage& page, int white) {
  const CImage ink = dark_ink_of(page, white);
  std::vector<WordFrame> frames = find_word_frames(ink, ink);
  if (frames.empty()) return frames;
  CImage wiped(ink.size(), {}, 1);
  for (const WordFrame& frame : frames) mark_lines(frame, ink, wiped);
  wipe_marked(ink, std::move(wiped), page.change());
  return frames;
}

}  // namespace

void wipe_frames_round_words(EditedPage page, const CImage& colours) {
  const int white = page->bits_per_pixel() == 1 ? 0 : page_white(*page);
  std::vector<WordFrame> frames;
  if (!colours.empty()) frames = wipe_coloured_frames(page, colours, white);
  std::ranges::copy(wipe_plain_frames(page, white), std::back_inserter(frames));
  if (frames.empty()) return;
  wipe_lines_between(frames, white, page.change());
  for (const WordFrame& frame : frames) draw_arms_of_brackets(frame, white, page.change());
}

}  // namespace zelk
