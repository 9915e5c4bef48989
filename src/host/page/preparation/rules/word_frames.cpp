// Such frames touch the brackets and stops outside, and at a low resolution also the letters inside. So a frame is
// found by the white within it, and wiped without what touches it. A coloured one can be told from black letters even
// where they mix in one pixel.
#include "host/page/preparation/rules/word_frames.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <cstdlib>
#include <iterator>
#include <span>
#include <string_view>
#include <utility>
#include <vector>

#include "host/base/median.h"
#include "host/image/components.h"
#include "host/image/image_ops.h"
#include "host/image/morphology.h"
#include "host/image/text_measures.h"
#include "host/language/character_classes.h"
#include "host/page/preparation/letter_sense.h"

namespace zelk {
namespace {

constexpr double palest_frame = 0.7;  // of the paper's level
constexpr int least_colour_of_frame = 60;
constexpr int max_lean_share = 20;  // of the length
constexpr int soft_rim = 2;         // in pixels, beside the lines of a grey page

// One side of the white within a frame, which leans where the page is a little turned.
struct FrameSide {
  bool is_level = false;
  int outwards = 0;  // -1 up or to the left, 1 down or to the right
  PixelRun extent;
  double first = 0;  // the last white pixel at the extent's start
  double slope = 0;

  // At `distance` 1 the line begins.
  bool has_ink(int place, int distance, const CImage& ink) const {
    const auto [x, y] = pixel(place, distance);
    return ink.contains(x, y) && bit_at(ink.row(y), x);
  }
  std::pair<int, int> pixel(int place, int distance) const {
    const int across = static_cast<int>(std::lround(first + slope * (place - extent.start))) + distance * outwards;
    return is_level ? std::pair(place, across) : std::pair(across, place);
  }
};

struct WordFrame {
  tagRECT inside;
  FrameSide top, bottom, left, right;
  int thickness = 0;
  tagRECT text{};
  int letter_height = 0;       // of the highest
  bool may_be_ticked = false;  // unless it stands beside framed words, as in "Ctrl + C"

  std::array<FrameSide, 4> sides() const { return {top, bottom, left, right}; }
  tagRECT outside() const { return inside.grown(thickness, thickness); }
};

bool has_ink_in(const tagRECT& area, const CImage& ink) {
  const tagRECT on_page = area & ink.bounds();
  return !on_page.is_empty() && ImageHistogram(ink, &on_page)[1] > 0;
}

// Letters that touch the line hide where the white ends, so that only the furthest points of both halves tell.
FrameSide side_of_white(const Components& whites, int number, bool is_level, int outwards) {
  const tagRECT& box = whites[number].box;
  const tagRECT along = is_level ? box : box.transposed();
  FrameSide side{is_level, outwards, {along.left, along.right}, double(outwards < 0 ? along.top : along.bottom - 1)};
  struct Furthest {
    int lean;
    std::vector<int> places{};
  };
  const int max_lean = along.width() / max_lean_share;
  std::array<Furthest, 2> halves{Furthest{max_lean}, Furthest{max_lean}};
  for (int place = along.left; place < along.right; ++place) {
    auto& [least, places] = halves[place >= along.centre_x()];
    int lean = 0;
    const auto is_inside = [&] {
      const auto [x, y] = side.pixel(place, -lean);
      return whites.at(x, y) == number;
    };
    while (lean <= least && !is_inside()) ++lean;
    if (lean > least) continue;
    if (lean < least) places.clear();
    least = lean;
    places.push_back(place);
  }
  if (halves[0].places.empty() || halves[1].places.empty()) return side;
  const int start = median_of(std::move(halves[0].places));
  const int end = median_of(std::move(halves[1].places));
  side.slope = double(outwards * (halves[0].lean - halves[1].lean)) / (end - start);
  side.first -= outwards * halves[0].lean + side.slope * (start - along.left);
  return side;
}

// The share of the places from `start` to `end` that have ink within a pixel of the line's inner edge.
double share_with_line(const FrameSide& side, int start, int end, const CImage& ink) {
  int covered = 0;
  for (int place = start; place < end; ++place)
    covered += side.has_ink(place, 0, ink) || side.has_ink(place, 1, ink) || side.has_ink(place, 2, ink);
  return double(covered) / std::max(end - start, 1);
}

bool has_lines_on_all_sides(const WordFrame& frame, const CImage& ink) {
  constexpr double min_ink = 0.95;
  return std::ranges::all_of(frame.sides(), [&](const FrameSide& side) {
    return share_with_line(side, side.extent.start, side.extent.end, ink) >= min_ink;
  });
}

// The line's ink there, as distances from the white. Of what touches the line inside, none counts.
PixelRun across_line(const FrameSide& side, int place, int longest, const CImage& ink) {
  int start = side.has_ink(place, -1, ink) ? 1 : 0;
  while (start < 2 && !side.has_ink(place, start, ink)) ++start;
  int end = start;
  while (end - start < longest && side.has_ink(place, end, ink)) ++end;
  return {start, end};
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
    return 8 * std::int64_t{ImageHistogram(ink, &corner)[1]} <= 7 * corner.area();
  });
}

// Of one line of text.
bool may_be_inside_frame(const tagRECT& white, const CImage& ink) {
  constexpr int lowest = 8;
  constexpr int highest = 150;
  return white.height() >= lowest && white.height() <= highest && 2 * white.width() >= white.height() &&
         has_corners(white, ink);
}

// What touches the lines here and there does not count, nor does the rule of a table that runs along the frame.
int line_thickness(const WordFrame& frame, const CImage& ink) {
  const auto thickness = [&](const FrameSide& side, const FrameSide& other) {
    std::vector<int> lengths;
    for (const FrameSide& line : {side, other}) {
      for (int place = line.extent.start; place < line.extent.end; ++place)
        lengths.push_back(across_line(line, place, frame.inside.height(), ink).length());
    }
    return median_of(std::move(lengths));
  };
  // Of two pale pixels, an upright line may show but one.
  return std::max(thickness(frame.left, frame.right), std::min(thickness(frame.top, frame.bottom), 2));
}

// The lines of a table run on beyond the cell, and further than the arms of a bracket.
bool is_cell(const WordFrame& frame, const CImage& ink) {
  constexpr double min_ink = 0.9;
  const int reach = std::max(frame.inside.height() / 3, 2 * frame.thickness + soft_rim);
  const auto runs_on = [&](const FrameSide& side) {
    const int start = side.extent.start - frame.thickness;
    const int end = side.extent.end + frame.thickness;
    return share_with_line(side, start - reach, start, ink) > min_ink ||
           share_with_line(side, end, end + reach, ink) > min_ink;
  };
  return runs_on(frame.top) || runs_on(frame.left);
}

// The white of a box that holds the pixel and is as high as the frame, else null.
const tagRECT* box_at(int x, int y, const tagRECT& inside, const Components& whites) {
  const int white = whites.at(x, y);
  const bool is_box = white >= 0 && 10 * std::abs(whites[white].box.height() - inside.height()) <= inside.height();
  return is_box ? &whites[white].box : nullptr;
}

// What stands close to a frame at its left or right.
struct Neighbour {
  bool is_box = false;
  bool has_text = false;  // before the box
};

Neighbour neighbour_of(const WordFrame& frame, int outwards, const CImage& letters, const Components& whites) {
  const tagRECT& inside = frame.inside;
  const int line = frame.thickness + soft_rim;
  const int edge = outwards < 0 ? inside.left - line : inside.right + line;
  const int reach = std::max(inside.height() / 3, 2);
  const auto is_box = [&](int gap) {
    return box_at(outwards < 0 ? edge - 1 - gap : edge + gap, inside.centre_y(), inside, whites) != nullptr;
  };
  int gap = 0;
  while (gap < reach + line && !is_box(gap)) ++gap;
  const int end = edge + outwards * std::min(reach, gap - line);
  const tagRECT between{std::min(edge, end), inside.top, std::max(edge, end), inside.bottom};
  const bool has_text = gap > line && has_ink_in(between, letters);
  return {gap < reach + line, has_text};
}

// Web pages and calendars have tables of which each cell has a frame of its own. Such a cell has another one beside it,
// and above or below it one as wide.
bool has_cell_above_or_below(const WordFrame& frame, const Components& whites) {
  const tagRECT& inside = frame.inside;
  const tagRECT outside = frame.outside();
  const int tolerance = frame.thickness + 1;
  const auto is_as_wide = [&](const tagRECT* box) {
    return box && std::abs(box->left - inside.left) <= tolerance && std::abs(box->right - inside.right) <= tolerance;
  };
  // The month need not begin on the first day of the week.
  const int reach = 2 * (inside.height() / 3 + frame.thickness) + outside.height();
  for (int gap = 0; gap < reach; ++gap) {
    for (const int y : {outside.top - 1 - gap, outside.bottom + gap}) {
      if (is_as_wide(box_at(inside.centre_x(), y, inside, whites))) return true;
    }
  }
  return false;
}

// A stroke passes for an "l", too.
bool is_no_tick(const tagRECT& sign, const CImage& ink, const LanguageSet& languages) {
  constexpr std::u16string_view like_ticks = u"vVxXхХχΧ";
  if (may_be_drawing(sign, ink)) return false;
  const char16_t character = known_character(ink, sign, languages);
  return ChrUIsAlNum(character) && like_ticks.find(character) == like_ticks.npos;
}

// A wide cell or a button would leave more room.
bool fits_closely(WordFrame& frame, const CImage& letters, const Components& whites, const LanguageSet& languages) {
  const tagRECT& inside = frame.inside;
  const int height = inside.height();
  int count = 0;
  int widths = 0;
  for (const Component& letter : Components(letters, true, &inside)) {
    if (3 * letter.box.height() < height) continue;
    ++count;
    widths += letter.box.width();
    frame.text |= letter.box;
    // Within a "0", pieces of itself touch the sides.
    if (letter.box.left > inside.left && letter.box.right < inside.right)
      frame.letter_height = std::max(frame.letter_height, letter.box.height());
  }
  if (5 * frame.letter_height < 2 * height || 4 * (inside.width() - frame.text.width()) > 3 * height) return false;
  bool has_text_beside = false;
  bool has_cell_beside = false;
  for (const int outwards : {-1, 1}) {
    const auto [is_box, has_text] = neighbour_of(frame, outwards, letters, whites);
    has_text_beside |= has_text && !is_box;  // the boxes for single letters in a form are no text to each other
    has_cell_beside |= is_box && !has_text;
  }
  if (has_cell_beside && has_cell_above_or_below(frame, whites)) return false;
  // Figures stand in narrow frames. The sign in a box to tick may be of several marks, but not side by side.
  const int tolerance = std::max(height / 10, 1);
  const bool is_narrow = inside.width() < height - tolerance;
  const bool is_wide = inside.width() > height + tolerance;
  const bool may_hold_tick = !is_narrow && (count == 1 || (!is_wide && widths > frame.text.width()));
  // The letters in a row of boxes are read with the boxes.
  frame.may_be_ticked = may_hold_tick && (has_cell_beside || !is_no_tick(frame.text, letters, languages));
  return !is_narrow || count > 1 || has_text_beside;
}

// `lines` and `letters` may be the same ink.
std::vector<WordFrame> find_word_frames(const CImage& lines, const CImage& letters, const LanguageSet& languages) {
  constexpr int min_slenderness = 5;
  std::vector<WordFrame> frames;
  const Components whites(lines, false);
  for (int white = 0; white < whites.size(); ++white) {
    const tagRECT& inside = whites[white].box;
    if (!may_be_inside_frame(inside, lines)) continue;
    const auto side = [&](bool is_level, int outwards) { return side_of_white(whites, white, is_level, outwards); };
    WordFrame frame{inside, side(true, -1), side(true, 1), side(false, -1), side(false, 1)};
    if (!has_lines_on_all_sides(frame, lines)) continue;
    frame.thickness = line_thickness(frame, lines);
    if (min_slenderness * frame.thickness <= inside.height() && !is_cell(frame, lines) &&
        fits_closely(frame, letters, whites, languages)) {
      frames.push_back(frame);
    }
  }
  const auto is_beside = [](const WordFrame& frame, const WordFrame& other) {
    const int tolerance = frame.inside.height() / 8;
    return std::abs(other.inside.top - frame.inside.top) <= tolerance &&
           std::abs(other.inside.bottom - frame.inside.bottom) <= tolerance;
  };
  std::vector<WordFrame> word_frames;
  std::ranges::copy_if(frames, std::back_inserter(word_frames), [&](const WordFrame& frame) {
    return !frame.may_be_ticked || std::ranges::any_of(frames, [&](const WordFrame& other) {
      return !other.may_be_ticked && is_beside(frame, other);
    });
  });
  return word_frames;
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

// If the ink is thicker than an uneven line, something touches the line, and stays.
void mark_lines(const WordFrame& frame, const CImage& ink, CImage& wiped) {
  const int thickest = frame.thickness + 1;  // any more, and the ends of round brackets would go with it
  for (const FrameSide& side : frame.sides()) {
    for (int place = side.extent.start - frame.thickness; place < side.extent.end + frame.thickness; ++place) {
      auto [distance, end] = across_line(side, place, thickest + 1, ink);
      if (end - distance > thickest) end = distance + frame.thickness;
      for (; distance < end; ++distance) {
        const auto [x, y] = side.pixel(place, distance);
        set_bit(wiped.row(y), x);
      }
    }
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

// The upright lines that run from one of the boxes to another, or to a level line of at least `length`.
CImage lines_between(std::span<const tagRECT> boxes, const CImage& ink, int length) {
  CImage ends = long_runs(ink, length);
  CImage parts = ink;
  XorImgs(parts, ends);
  for (const tagRECT& box : boxes) ends.FillRect(&box, 1);
  const auto is_line = [&](const Component& part) {
    const tagRECT& line = part.box;
    if (line.height() < length || line.width() >= line.height()) return false;
    const auto begins_at = [&](const tagRECT& box) {
      return box.h_overlap(line) == line.width() && box.grown(0, 1).v_overlap(line) >= 0;
    };
    const bool has_ends = has_ink_in({line.left, line.top - 1, line.right, line.top}, ends) &&
                          has_ink_in({line.left, line.bottom, line.right, line.bottom + 1}, ends);
    if (!has_ends || std::ranges::none_of(boxes, begins_at)) return false;
    // It may have an arrow's head. What stands out on one side only is text that touches the line.
    const std::vector<PixelRun> middle = GetRuns(ink, line.centre_y(), line.left, line.right);
    return middle.size() == 1 && std::abs(middle[0].start - line.left - (line.right - middle[0].end)) <= soft_rim;
  };
  CImage lines(ink.size(), {}, 1);
  Components(parts).paint(lines, true, is_line);
  return lines;
}

// The boxes of a chart are joined by lines. Without the boxes, the upright ones would be read as "l" or "1", and the
// level ones as dashes.
void wipe_lines_of_chart(std::span<const WordFrame> frames, int white, CImage& page) {
  // In heights of the highest letter. A dash is 1.4 long, and 2.18 if all framed words are as low as "ace". The arrows
  // of charts begin at 2.25.
  constexpr double longest_dash = 2.2;
  const auto highest = std::ranges::max_element(frames, {}, &WordFrame::letter_height);
  const int arrow_gap = highest->letter_height / 4;
  std::vector<tagRECT> boxes;
  std::vector<tagRECT> middles;  // the line to fill in between "Name" and "Date" runs along their feet
  for (const WordFrame& frame : frames) {
    boxes.push_back(frame.outside());
    middles.push_back(boxes.back().grown(arrow_gap, -boxes.back().height() / 4));
  }
  const CImage ink = dark_ink_of(page, white);
  CImage around = ink;
  for (const tagRECT& box : boxes) around.ClearRect(&box);
  CImage lines = lines_between(boxes, around, highest->letter_height + 1);
  const int min_length = static_cast<int>(longest_dash * highest->letter_height) + 1;
  OrImgs(lines, transposed(lines_between(transposed(middles), transposed(around), min_length)));
  wipe_marked(ink, std::move(lines), page);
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

std::vector<WordFrame> wipe_coloured_frames(EditedPage& page, const CImage& colours, int white,
                                            const LanguageSet& languages) {
  const CImage plain = ImageCutThreshold(colours, least_colour_of_frame);
  CImage coloured = plain;
  coloured.InvertRect();
  if (ImageHistogram(coloured)[1] == 0) return {};
  CImage letters = dark_ink_of(page, white);
  AndImgs(letters, plain);
  std::vector<WordFrame> frames = find_word_frames(coloured, letters, languages);
  for (const WordFrame& frame : frames) take_colour_out(frame, colours, page.change());
  return frames;
}

std::vector<WordFrame> wipe_plain_frames(EditedPage& page, int white, const LanguageSet& languages) {
  const CImage ink = dark_ink_of(page, white);
  std::vector<WordFrame> frames = find_word_frames(ink, ink, languages);
  if (frames.empty()) return frames;
  CImage wiped(ink.size(), {}, 1);
  for (const WordFrame& frame : frames) mark_lines(frame, ink, wiped);
  wipe_marked(ink, std::move(wiped), page.change());
  return frames;
}

}  // namespace

void wipe_frames_round_words(EditedPage page, const CImage& colours, const LanguageSet& languages) {
  const int white = page->bits_per_pixel() == 1 ? 0 : page_white(*page);
  std::vector<WordFrame> frames;
  if (!colours.empty()) frames = wipe_coloured_frames(page, colours, white, languages);
  std::ranges::copy(wipe_plain_frames(page, white, languages), std::back_inserter(frames));
  if (frames.empty()) return;
  wipe_lines_of_chart(frames, white, page.change());
  for (const WordFrame& frame : frames) draw_arms_of_brackets(frame, white, page.change());
}

}  // namespace zelk
