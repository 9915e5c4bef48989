// Reads the runs of a letter's rows and columns straight from the page image.

#include "engine/style/letters/stroke_runs.h"

#include <algorithm>
#include <span>
#include <vector>

#include "engine/style/letters/letter_traits.h"
#include "host/image/runs.h"

namespace zelk::style {
namespace {

using Runs = std::span<const PixelRun>;

// Calls `visit(row, runs)` for each row of the letter's box.
template <class Visit>
void for_each_row(const GalleyLetter& letter, const CImage& image, Visit visit) {
  const tagRECT box = letter.box();
  const tagRECT inside = image.clipped(&box);
  std::vector<PixelRun> runs;
  for (int y = inside.top; y < inside.bottom; ++y) {
    runs.clear();
    append_runs(image.row(y), inside.left, inside.right, true, runs);
    // The row is counted from the top of the letter even if the image cuts that off, so that
    // levels within the letter stay right. The runs lie in a buffer that the next row overwrites,
    // so a visitor must not keep them.
    visit(y - letter.top, Runs(runs));
  }
}

int ink_of(Runs runs) {
  int ink = 0;
  for (const PixelRun& run : runs) ink += run.length();
  return ink;
}

// White outside the first and last stroke does not count. Runs from 2 to 5 and from 9 to 12 span
// 10 pixels with 6 of ink, which leaves a gap of 4.
int gaps_of(Runs runs) { return runs.empty() ? 0 : runs.back().end - runs.front().start - ink_of(runs); }

// A run at least this long is a bar or an arch, not a stem.
int stem_length_limit(const GalleyLetter& letter) {
  if (letter.code == 'j' && letter.attributes.has(LetterStyle::sans_serif)) return letter.width;
  // One more than the width, so that a stem that fills its box still passes as one.
  if (is_single_stem(letter.code)) return letter.width + 1;
  // In a box 30 pixels wide, a run must stay below 15 for an "n" and below 20 for an "o".
  return is_among(letter.code, "38EPRbdefghknpq") ? letter.width / 2 : 2 * letter.width / 3;
}

class StemWidths {
 public:
  explicit StemWidths(const GalleyLetter& letter)
      : code_(letter.code), limit_(stem_length_limit(letter)), centre_(letter.left + letter.width / 2) {}

  void add_row(Runs runs) {
    if (runs.empty()) return;
    const bool starts_with_stem = runs.front().length() < limit_;
    // A run that ends before the centre is shorter than half the box, so the outer runs need no
    // test against the limit.
    const bool on_both_sides = runs.front().end < centre_ && runs.back().start > centre_;
    if (starts_with_stem && (code_ == 'E' || (runs.size() == 1 && !is_among(code_, "axyw")))) {
      add(runs.front());
    } else if (on_both_sides &&
               (runs.size() == 2 ? !is_among(code_, "ew") : runs.size() == 3 && is_among(code_, "mw"))) {
      add(runs.front());
      add(runs.back());
      // The middle stroke of an "m" is a stem, but that of a "w" is not, and only its outer runs
      // are taken.
      if (runs.size() == 3 && code_ == 'm') add(runs[1]);
    }
  }

  // Nothing for the characters whose strokes are mostly diagonal.
  std::optional<int> mean() const {
    if (count_ == 0 || is_among(code_, "AGKMNSWs")) return std::nullopt;
    // Rounds to the nearest, but takes one pixel off the sum for an "I": 10 pixels over 4 rows
    // give 2 there, and 3 for other characters.
    return (sum_ + count_ / 2 - (code_ == 'I' ? 1 : 0)) / count_;
  }

 private:
  void add(const PixelRun& run) {
    sum_ += run.length();
    ++count_;
  }

  const Ravlin code_;
  const int limit_;
  const int centre_;
  int sum_ = 0;
  int count_ = 0;
};

// In eighths of the height, from the top.
std::optional<int> plain_stem_level(Ravlin code) {
  if (is_among(code, "37Pbhu")) return 2;
  if (is_among(code, "CV")) return 3;
  if (is_among(code, "012DILOQTUZcilnoq")) return 4;
  if (code == 'p') return 5;
  return std::nullopt;
}

}  // namespace

int measure_letter_ink(GalleyLetter& letter, const CImage& image) {
  // The top and bottom seventh hold the serifs.
  const int seventh = letter.height / 7;
  StemWidths stems(letter);
  int ink = 0;
  for_each_row(letter, image, [&](int row, Runs runs) {
    ink += ink_of(runs);
    // The ink is summed over all the rows, the stems only over the middle ones. At a height of 35
    // these are rows 5 to 30.
    if (row >= seventh && row <= 6 * seventh) stems.add_row(runs);
  });
  letter.stroke_width = stems.mean().value_or(0);
  return ink;
}

int row_gap_total(const GalleyLetter& letter, const CImage& image) {
  int gaps = 0;
  for_each_row(letter, image, [&](int, Runs runs) { gaps += gaps_of(runs); });
  return gaps;
}

int row_ink_total(const GalleyLetter& letter, const CImage& image) {
  int ink = 0;
  for_each_row(letter, image, [&](int, Runs runs) { ink += ink_of(runs); });
  return ink;
}

int column_gap_total(const GalleyLetter& letter, const CImage& image) {
  int gaps = 0;
  for (int x = letter.left; x < letter.right(); ++x) {
    // Finds white that the rows miss: between the bars of an "E" a row meets only the stem and has
    // no gap, while a column crosses the bars.
    gaps += gaps_of(GetVertRuns(image, x, letter.top, letter.top + letter.height));
  }
  return gaps;
}

std::optional<int> gap_ink_ratio(const GalleyLetter& letter, const CImage& image, Along direction) {
  // The ink is the same in either direction, so the rows serve for both. 300 pixels of gap on 400
  // of ink give 75, and bolder strokes lower the ratio.
  const int ink = row_ink_total(letter, image);
  if (ink == 0) return std::nullopt;
  return (direction == Along::rows ? row_gap_total(letter, image) : column_gap_total(letter, image)) * 100 / ink;
}

std::optional<int> band_stem_width(const GalleyLetter& letter, const CImage& image) {
  constexpr int min_height = 8;  // in pixels
  const std::optional<int> level = plain_stem_level(letter.code);
  if (!level || letter.height < min_height) return std::nullopt;

  // Three 32nds of the height to either side of the level.
  const int above = (4 * *level - 3) * letter.height / 32;
  const int below = (4 * *level + 3) * letter.height / 32;
  int sum = 0;
  int rows = 0;
  for_each_row(letter, image, [&](int row, Runs runs) {
    // Both bounds are left out. At level 4 a height of 32 gives the bounds 13 and 19, and rows 14
    // to 18 are read.
    if (row <= above || row >= below || runs.empty()) return;
    sum += runs.front().length();
    ++rows;
  });
  // A low letter may have no row between the bounds: a height of 8 at level 4 gives 3 and 4.
  return rows == 0 ? std::nullopt : std::optional(sum / rows);
}

std::optional<tagPOINT> edge_run_probe(const GalleyLetter& letter, const tagRECT& area, const CImage& image) {
  if (area.left <= 0 || area.bottom < 1 || area.right >= image.width() || area.bottom >= image.height()) {
    return std::nullopt;
  }
  for (const int y : {letter.top, letter.top + letter.height - 1}) {
    const std::vector<PixelRun> runs = GetRuns(image, y, area.left, area.right);
    // A run that begins at the area's left edge may go on beyond it, so it does not show white on
    // its left. The top row is tried before the bottom one.
    if (!runs.empty() && runs.front().start > area.left) return tagPOINT{runs.front().start, y};
  }
  return std::nullopt;
}

BoxPixels count_box_pixels(const tagRECT& box, const CImage& image) {
  const tagRECT inside = image.clipped(&box);
  const auto is_ink = [&](int x, int y) {
    // The bounds are tested before the pixel is read, so the neighbours of an edge pixel can be
    // asked for freely. They count as white, so a solid box of 3 by 3 has 9 black pixels, 8 of
    // them on the boundary.
    return x >= inside.left && x < inside.right && y >= inside.top && y < inside.bottom && bit_at(image.row(y), x);
  };
  BoxPixels pixels;
  for (int y = inside.top; y < inside.bottom; ++y) {
    for (int x = inside.left; x < inside.right; ++x) {
      if (!is_ink(x, y)) continue;
      ++pixels.black;
      pixels.boundary += !(is_ink(x - 1, y) && is_ink(x + 1, y) && is_ink(x, y - 1) && is_ink(x, y + 1));
    }
  }
  return pixels;
}

}  // namespace zelk::style
