/*
 * Turns the fuzzer's bytes into a bilevel picture of print, rules, tables, noise and other shapes.
 * `draw_picture` cuts the input into pieces of equal size and gives each to a Figure, which picks
 * a kind, an ink and an area from it and then lets that kind read its own settings. Figures are
 * drawn in order on one picture, so later ones can cover, erase or invert earlier ones.
 */
#include "fuzz/drawing.h"

#include <cmath>
#include <numbers>

#include "fuzz/print.h"
#include "host/image/runs.h"

namespace zelk::fuzz {
namespace {

// With 32 bytes for each figure, at most 768 bytes of the input are used.
constexpr int max_figures = 24;

// Every figure takes this many bytes, so that a mutation changes one of them and leaves the others.
constexpr std::size_t figure_size = 32;

// Lives for a single drawing: it borrows the picture and reads from its own piece of the input
// only, so it cannot shift the bytes of the next figure.
class Figure {
 public:
  Figure(CImage& picture, ByteSpan bytes) : picture_(picture), input_(bytes) {}

  void draw() {
    // Kinds listed more than once come up more often: of the 16 places, print and glyph rows have
    // three each and rules two.
    static constexpr void (Figure::*kinds[])() = {
        &Figure::print, &Figure::print, &Figure::print,  &Figure::glyph_rows, &Figure::glyph_rows, &Figure::rule,
        &Figure::rule,  &Figure::grid,  &Figure::panel,  &Figure::negative,   &Figure::screen,     &Figure::specks,
        &Figure::ring,  &Figure::slash, &Figure::pixels, &Figure::glyph_rows};
    const auto kind = input_.one_of(kinds);
    // One figure in eight draws in white, which cuts gaps into whatever is already there.
    is_ink_ = !input_.one_in(8);
    // Kind, ink and area are read first for every kind; what is left of the 32 bytes holds the
    // settings of the kind.
    area_ = draw_area(picture_.size(), input_);
    (this->*kind)();
  }

 private:
  // Right and bottom lie just outside the rectangle, so a width of 1 fills one column.
  void fill(int x, int y, int width, int height) {
    const tagRECT rect{x, y, x + width, y + height};
    picture_.FillRect(&rect, is_ink_);
  }

  // `slant` is in pixels to the right for each 16 rows up.
  void stamp(const CImage& ink, int x, int y, int weight = 0, int slant = 0) {
    std::vector<PixelRun> runs;
    for (int row = 0; row < std::min(ink.height(), picture_.height() - y); ++row) {
      runs.clear();
      append_runs(ink.row(row), 0, ink.width(), true, runs);
      // The top row moves furthest: ink 32 rows high with a slant of 8 starts 16 pixels to the
      // right, and its last row does not move.
      const int left = x + (ink.height() - row) * slant / 16;
      // The weight is added to the length of each run, so a weight of 2 turns a stroke of 3 pixels
      // into 5.
      for (const PixelRun& run : runs) fill(left + run.start, y + row, run.end - run.start + weight, 1);
    }
  }

  // Half of the figures keep their size.
  int draw_percent() { return input_.one_in(2) ? input_.between(25, 280) : 100; }

  static CImage scaled(const CImage& ink, const tagRECT& area, int percent) {
    // At least one pixel each way, since small ink at a low percentage would round down to
    // nothing.
    const ImageSize size{std::max(area.width() * percent / 100, 1), std::max(area.height() * percent / 100, 1)};
    CImage result;
    result.GetImageArea(ink, &area, &size);
    return result;
  }

  void print() {
    const int percent = draw_percent();
    constexpr tagRECT corners{120, 160, 1500, 900};  // there is text below and to the right of these
    const int x = input_.between(corners.left, corners.right);
    const int y = input_.between(corners.top, corners.bottom);
    // The piece cut from the sample is sized so that scaling brings it back to the area: 300
    // pixels at 50 percent need 601. The extra pixel keeps it from being empty.
    const tagRECT wanted{x, y, x + 1 + area_.width() * 100 / percent, y + 1 + area_.height() * 100 / percent};
    CImage ink = scaled(sample_print(), sample_print().clipped(&wanted), percent);
    if (input_.one_in(8)) ink.RotateImageArea(ink, nullptr, static_cast<IMG_ROTATE>(input_.between(2, 4)));
    stamp(ink, area_.left, area_.top, input_.one_in(4) ? input_.between(-2, 5) : 0);
  }

  // The same few glyphs over and over: touching, spaced out or at a fixed pitch, on level or sinking lines.
  void glyph_rows() {
    constexpr int max_glyphs = 150;
    constexpr int glyphs_in_turn = 5;
    const int percent = draw_percent();
    // A negative gap makes neighbours touch or overlap.
    const int gap = input_.between(-4, 11);
    // Zero stands for no fixed pitch; the advance then follows the width of each glyph.
    const int pitch = input_.one_in(4) ? input_.between(8, 70) : 0;
    const int leading = input_.between(10, 100);
    const int word_length = input_.between(1, 12);
    const int slant = input_.one_in(4) ? input_.between(-4, 8) : 0;
    const int sinking = input_.one_in(4) ? input_.between(-32, 32) : 0;  // in 256 pixels
    std::vector<CImage> glyphs;
    while (glyphs.size() < glyphs_in_turn) {
      const CImage& glyph = input_.one_of(sample_glyphs());
      glyphs.push_back(scaled(glyph, glyph.bounds(), percent));
    }

    int count = 0;
    for (int baseline = area_.top + leading; baseline <= area_.bottom + leading; baseline += leading) {
      // The count runs on from line to line, so the limit of 150 holds for the whole figure.
      for (int x = area_.left; x < area_.right && count < max_glyphs;) {
        const CImage& glyph = glyphs[count % glyphs_in_turn];
        // Each glyph stands on its baseline, which drops with the distance from the left: a
        // sinking of 32 puts a glyph 256 pixels along 32 lower.
        stamp(glyph, x, baseline - glyph.height() + (x - area_.left) * sinking / 256, 0, slant);
        // A narrow glyph with a negative gap could give an advance of zero or less; the lower
        // limit keeps x moving right.
        const int advance = pitch > 0 ? pitch : std::max(glyph.width() + gap, 1);
        // The last glyph of a word gets a double advance, which leaves the space between words.
        x += ++count % word_length == 0 ? 2 * advance : advance;
      }
    }
  }

  void rule() {
    const bool is_upright = input_.one_in(2);
    const int thickness = input_.between(1, 8);
    const int length = is_upright ? area_.height() : area_.width();
    // A dash as long as the rule itself makes it solid, as the loop then ends after one piece.
    const int dash = input_.one_in(2) ? input_.between(1, 32) : length;
    const int gap = input_.between(1, 32);
    for (int along = 0; along < length; along += dash + gap) {
      is_upright ? fill(area_.left, area_.top + along, thickness, dash)
                 : fill(area_.left + along, area_.top, dash, thickness);
    }
  }

  void grid() {
    const int thickness = input_.between(1, 8);
    const int columns = input_.between(1, 6);
    const int rows = input_.between(1, 6);
    // One line more than there are columns, to close the far side: 100 pixels in 3 columns give
    // lines at 0, 33, 66 and 100. The height includes the thickness, so the uprights reach the
    // lower edge of the bottom line.
    for (int column = 0; column <= columns; ++column)
      fill(area_.left + column * area_.width() / columns, area_.top, thickness, area_.height() + thickness);
    for (int row = 0; row <= rows; ++row)
      fill(area_.left, area_.top + row * area_.height() / rows, area_.width(), thickness);
  }

  void panel() { picture_.FillRect(&area_, is_ink_); }
  void negative() { picture_.InvertRect(&area_); }

  void screen() {
    constexpr int max_dots_across = 40;
    const int pitch = input_.between(2, 33);
    const int width = input_.between(1, pitch);
    const int height = input_.between(1, pitch);
    // Every second row is shifted by half the pitch, as in a printed halftone. The limit on dots
    // each way keeps a fine pitch on a large area from taking long.
    for (int row = 0; row < std::min(max_dots_across, area_.height() / pitch); ++row) {
      for (int column = 0; column < std::min(max_dots_across, area_.width() / pitch); ++column)
        fill(area_.left + column * pitch + row % 2 * pitch / 2, area_.top + row * pitch, width, height);
    }
  }

  void specks() {
    std::uint32_t state = input_.below(256);
    // A small generator stretches one byte of input into many places and sizes. The state wraps as
    // an unsigned number, and the shift leaves 24 bits, so the result is not negative. It needs a
    // limit above zero, which `draw_area` ensures for the sides.
    const auto below = [&](int limit) { return static_cast<int>((state = state * 1664525 + 1013904223) >> 8) % limit; };
    const int largest = input_.between(1, 16);
    for (int count = 4 * input_.below(256); count > 0; --count) {
      const tagPOINT place{area_.left + below(area_.width()), area_.top + below(area_.height())};
      const ImageSize size{1 + below(largest), 1 + below(largest)};
      fill(place.x, place.y, size.width, size.height);
    }
  }

  void ring() {
    const int thickness = input_.between(1, 16);
    // As many steps as there are pixels around the area, so large rings get more squares.
    const int steps = 2 * (area_.width() + area_.height());
    for (int step = 0; step < steps; ++step) {
      const double angle = 2 * std::numbers::pi * step / steps;
      fill(area_.left + static_cast<int>((1 + std::cos(angle)) * area_.width() / 2),
           area_.top + static_cast<int>((1 + std::sin(angle)) * area_.height() / 2), thickness, thickness);
    }
  }

  void slash() {
    const int thickness = input_.between(1, 8);
    const bool rises = input_.one_in(2);
    // Going by the longer side moves each square by at most one pixel in either direction, so the
    // stroke has no breaks.
    const int steps = std::max(area_.width(), area_.height());
    for (int step = 0; step < steps; ++step) {
      const int down = step * area_.height() / steps;
      fill(area_.left + step * area_.width() / steps, rises ? area_.bottom - down : area_.top + down, thickness,
           thickness);
    }
  }

  // A byte for each row.
  void pixels() {
    const int side = input_.between(1, 8);
    // Runs until the figure's bytes are used up, not to the bottom of the area, so the pattern may
    // reach below it.
    for (int y = area_.top; !input_.empty(); y += side) {
      const std::uint8_t* row = input_.bytes(1).data();
      for (int x = 0; x < 8; ++x) {
        if (bit_at(row, x)) fill(area_.left + x * side, y, side, side);
      }
    }
  }

  CImage& picture_;
  Input input_;
  // Set in `draw` before the kind is called; the kinds rely on it being at least one pixel each
  // way.
  tagRECT area_;
  bool is_ink_ = true;
};

}  // namespace

// Picks a rectangle within the picture. Each share is below the whole length, 255 of 256 at most,
// so for a picture that is not empty left and top stay inside and at least one pixel remains each
// way. For a width of 1000, shares of 64 and 128 give left 250, then 375 off the remaining 750, so
// right is 625.
tagRECT draw_area(ImageSize size, Input& input) {
  constexpr int steps = 256;
  const auto share_of = [&](int length) { return length * input.below(steps) / steps; };
  const int left = share_of(size.width);
  const int top = share_of(size.height);
  return {left, top, size.width - share_of(size.width - left), size.height - share_of(size.height - top)};
}

CImage draw_picture(ImageSize size, Input& input) {
  CImage picture(size, {}, 1);
  // Stops when the input runs out, so a short input gives a picture with few figures and an empty
  // one a blank page.
  for (int count = 0; count < max_figures && !input.empty(); ++count) Figure(picture, input.bytes(figure_size)).draw();
  return picture;
}

}  // namespace zelk::fuzz
