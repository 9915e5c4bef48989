// Beside a letter or a figure, dots that stand above each other pass for an "i" or a colon, and a calendar drawn with
// them is no table. On a screen they are all alike and equally far apart.
#include "host/page/preparation/rules/dotted_grids.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <cstdlib>
#include <iterator>
#include <span>
#include <tuple>
#include <vector>

#include "host/base/band_index.h"
#include "host/base/median.h"
#include "host/image/components.h"
#include "host/image/image_ops.h"

namespace zelk {
namespace {

// In heights of the body text's capitals.
constexpr double longest_dash = 0.7;  // the bars that part the columns of typed tables are longer
constexpr double thickest_dash = 0.25;
constexpr double widest_gap = 0.6;
constexpr double widest_interruption = 1.5;  // by a line that crosses
constexpr double shortest_line = 3;
constexpr double densest_lines = 1.5;  // apart; cells hold text, and the dots of a tint or of a writing pad are closer

constexpr double widest_letter = 3;     // or letters that touch
constexpr double least_crossing = 0.1;  // of a letter, on both sides of a line

constexpr double min_regular = 0.7;  // of the gaps in a line
constexpr int shortest_row = 8;
constexpr int fewest_uprights = 2;  // of a level line, which else may be a leader

class DottedGrid {
 public:
  DottedGrid(const CImage& ink, int text_height) : text_height_(text_height) {
    level_ = lines_along(ink);
    upright_ = lines_along(transposed(ink));
    std::erase_if(level_, [&](const tagRECT& line) {
      return std::ranges::count_if(upright_, [&](const tagRECT& other) { return do_meet(line, other.transposed()); }) <
             fewest_uprights;
    });
  }

  bool empty() const { return level_.empty() && upright_.empty(); }

  void draw(CImage& page) const {
    for (const tagRECT& line : level_) fill(page, line, reaching(line, upright_));
    for (const tagRECT& line : upright_) fill(page, line.transposed(), reaching(line, level_).transposed());
  }

 private:
  int heights(double count) const { return static_cast<int>(std::lround(count * text_height_)); }

  int thickest() const { return std::max(heights(thickest_dash), 3); }

  bool is_dash(const Component& shape) const {
    const tagRECT& box = shape.box;
    return box.width() >= box.height() && box.width() <= heights(longest_dash) && box.height() <= thickest() &&
           2 * shape.area > box.area();
  }

  // Dashes that cross are smaller.
  bool may_be_letter(const tagRECT& box) const {
    const auto [shorter, longer] = std::minmax({box.width(), box.height()});
    return shorter > thickest() && longer > heights(longest_dash) && longer <= heights(widest_letter);
  }

  // The border of a cell keeps clear of text. A leader ends at it, and the lines of a map run through names, which
  // would be cut in two if they were drawn whole.
  bool runs_into(const tagRECT& line, const tagRECT& letter) const {
    return line.grown(heights(widest_gap), 0).h_overlap(letter) > 0 &&
           std::min(line.top - letter.top, letter.bottom - line.bottom) >= heights(least_crossing);
  }

  std::vector<tagRECT> lines_along(const CImage& ink) const {
    std::vector<tagRECT> dashes;
    std::vector<tagRECT> letters;
    BandIndex rows_of_letters;
    for (const Component& shape : Components(ink)) {
      if (is_dash(shape)) {
        dashes.push_back(shape.box);
      } else if (may_be_letter(shape.box)) {
        letters.push_back(shape.box);
        rows_of_letters.add(shape.box.top, shape.box.bottom);
      }
    }
    const auto meets_letters = [&](const tagRECT& line) {
      return rows_of_letters.any_near(line.top, line.bottom, [&](int i) { return runs_into(line, letters[i]); });
    };
    std::ranges::sort(dashes, {}, [](const tagRECT& box) { return std::tuple(box.top, box.bottom, box.left); });
    std::vector<tagRECT> all;
    for (auto first = dashes.begin(); first != dashes.end();) {
      auto end = first + 1;
      while (end != dashes.end() && end->top == first->top && end->bottom == first->bottom &&
             end->left - end[-1].right <= heights(widest_interruption)) {
        ++end;
      }
      if (is_line({first, end})) all.push_back(first[0] | end[-1]);
      first = end;
    }
    const int closest = heights(densest_lines);
    BandIndex rows;
    for (const tagRECT& line : all) rows.add(line.top, line.bottom);
    // Those that run into letters count here. Else the few lines of a dotted ground that miss all letters would pass.
    const auto is_of_ground = [&](const tagRECT& line) {
      return rows.any_near(line.top - closest, line.top + closest, [&](int i) {
        return all[i].top != line.top && std::abs(all[i].top - line.top) < closest && all[i].h_overlap(line) > 0;
      });
    };
    std::vector<tagRECT> lines;
    std::ranges::copy_if(all, std::back_inserter(lines),
                         [&](const tagRECT& line) { return !is_of_ground(line) && !meets_letters(line); });
    return lines;
  }

  // Where other lines cross it, dashes may be missing or moved.
  bool is_line(std::span<const tagRECT> dashes) const {
    if (std::ssize(dashes) < shortest_row || dashes.back().right - dashes.front().left < heights(shortest_line))
      return false;
    std::vector<int> gaps;
    for (std::size_t i = 1; i < dashes.size(); ++i) gaps.push_back(dashes[i].left - dashes[i - 1].right);
    const int usual = median_of(gaps);
    const auto regular = std::ranges::count_if(gaps, [&](int gap) { return std::abs(gap - usual) <= 1; });
    return usual <= heights(widest_gap) &&
           static_cast<double>(regular) >= min_regular * static_cast<double>(gaps.size());
  }

  bool do_meet(const tagRECT& line, const tagRECT& other) const {
    const int reach = heights(widest_gap) + heights(longest_dash);
    return line.grown(reach, reach).overlaps(other);
  }

  // As far as the lines that it meets.
  tagRECT reaching(tagRECT line, const std::vector<tagRECT>& others) const {
    for (const tagRECT& other : others) {
      const tagRECT across = other.transposed();
      if (do_meet(line, across)) line |= tagRECT{across.left, line.top, across.right, line.bottom};
    }
    return line;
  }

  // Letters may lie on the line.
  static void fill(CImage& page, const tagRECT& dashes, const tagRECT& whole) {
    const std::uint8_t level = page.row(dashes.top)[dashes.left];
    for (int y = whole.top; y < whole.bottom; ++y) {
      std::uint8_t* row = page.row(y);
      std::transform(row + whole.left, row + whole.right, row + whole.left,
                     [=](std::uint8_t own) { return std::min(own, level); });
    }
  }

  const int text_height_;
  std::vector<tagRECT> level_;
  std::vector<tagRECT> upright_;  // on the mirror image
};

}  // namespace

bool close_dotted_grids(EditedPage page, int text_height) {
  const int palest_line = 7 * page_white(page) / 8;
  const DottedGrid grid(ImageCutThreshold(page, palest_line), text_height);
  if (grid.empty()) return false;
  grid.draw(page.change());
  return true;
}

}  // namespace zelk
