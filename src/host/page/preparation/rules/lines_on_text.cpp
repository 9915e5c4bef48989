// In small print a line is as thick as the strokes of the letters, and what shows of a tail beside it is paler than
// both. Enlarged and sharpened, the tail is gone: "Copy" becomes "Copv". On a screen, though, a line still covers whole
// rows of pixels in one colour, and can be taken off cleanly.
#include "host/page/preparation/rules/lines_on_text.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <span>
#include <tuple>
#include <vector>

#include "host/base/median.h"
#include "host/image/components.h"
#include "host/image/image_ops.h"
#include "host/image/morphology.h"

namespace zelk {
namespace {

constexpr int palest_ink = 160;

// In heights of the body text's capitals.
constexpr double thickest_line = 0.2;
constexpr double shortest_solid_line = 2.5;  // the bars of "ee" run together, and icons are as wide
constexpr double least_inked = 1.2;          // of the length of a broken line
constexpr double widest_dash_gap = 0.5;      // in a dotted or dashed line...
constexpr double widest_letter_gap = 2.5;    // ...and where it makes way for the tails of letters
constexpr double widest_space = 1.2;         // between words
constexpr double stroke_reach = 0.2;         // from stroke to stroke of a word
constexpr double reach_above = 0.45;         // of an underline, up into the letters
constexpr double reach_below = 0.3;          // of a line that strikes them out, down into them
constexpr double highest_comma = 0.4;        // above an underline
constexpr double least_way = 0.1;            // of an underline that is moved
constexpr double farthest_way = 0.6;

// Of the length of a line.
constexpr double min_text = 0.7;
constexpr double max_text_below_underline = 0.6;
constexpr double max_standing = 0.14;         // what more letters stand on is the row of their own feet
constexpr double max_crossing = 0.6;          // a dark panel is dark on both sides all along
constexpr double max_hanging = 0.05;          // from an underline; the bars of "TTTT" and "7777" have more
constexpr double min_crossing_strike = 0.12;  // an underline close above the next row has less
constexpr double min_even = 0.95;

// One value for each column of a line.
using Columns = std::vector<bool>;

double share(const Columns& columns, const Columns& among) {
  int all = 0;
  int chosen = 0;
  for (std::size_t i = 0; i < columns.size(); ++i) {
    all += among[i];
    chosen += among[i] && columns[i];
  }
  return all == 0 ? 0 : static_cast<double>(chosen) / all;
}

bool has_ink(const CImage& ink, int y, int from, int to) { return !GetRuns(ink, y, from, to).empty(); }

class LinesOnText {
 public:
  LinesOnText(EditedPage page, int text_height)
      : page_(page), text_height_(text_height), ink_(ImageCutThreshold(page, palest_ink)), letters_(ink_) {
    find_pieces();
    for (const tagRECT& piece : pieces_) letters_.FillRect(&piece, 0);
  }

  bool part_text() {
    bool found = false;
    for (auto first = pieces_.begin(); first != pieces_.end();) {
      auto end = first + 1;
      while (end != pieces_.end() && goes_on(end[-1], *end)) ++end;
      found |= part_text_from({first, end});
      first = end;
    }
    return found;
  }

 private:
  struct Line {
    std::span<const tagRECT> pieces;
    tagRECT box;
    Columns inked;
    bool is_dashed = false;
  };

  // As shares of the length of a line.
  struct Strokes {
    double standing = 0;
    double crossing = 0;
    double hanging = 0;
  };

  int heights(double count) const { return static_cast<int>(std::lround(count * text_height_)); }

  // Flat marks that stand free, and long runs of ink among letters. Those of one line follow each other.
  void find_pieces() {
    const int thickest = std::max(heights(thickest_line), 2);
    const auto add = [&](const Component& shape) {
      const tagRECT& box = shape.box;
      if (box.height() <= thickest && box.width() >= box.height() && shape.area == box.area()) pieces_.push_back(box);
    };
    std::ranges::for_each(Components(ink_), add);
    std::ranges::for_each(Components(long_runs(ink_, heights(shortest_solid_line))), add);
    const auto order = [](const tagRECT& box) { return std::tuple(box.top, box.bottom, box.left, box.right); };
    std::ranges::sort(pieces_, {}, order);
    const auto twins = std::ranges::unique(pieces_, {}, order);
    pieces_.erase(twins.begin(), twins.end());
  }

  bool goes_on(const tagRECT& piece, const tagRECT& next) const {
    if (next.top != piece.top || next.bottom != piece.bottom) return false;
    const int gap = next.left - piece.right;
    return gap <= heights(widest_dash_gap) ||
           (gap <= heights(widest_letter_gap) && has_ink(ink_, piece.top, piece.right, next.left));
  }

  Line line_of(std::span<const tagRECT> pieces) const {
    Line line{pieces, pieces.front(), {}};
    line.box.right = pieces.back().right;
    line.inked.resize(line.box.width());
    for (const tagRECT& piece : pieces)
      std::fill_n(line.inked.begin() + piece.left - line.box.left, piece.width(), true);
    // Dashes leave gaps everywhere, and some stick to the tails of letters. Where a line only makes way for these, all
    // ink in its gaps is theirs.
    int bare_gaps = 0;
    for (std::size_t i = 1; i < pieces.size(); ++i)
      bare_gaps += !has_ink(ink_, line.box.top, pieces[i - 1].right, pieces[i].left);
    line.is_dashed = 2 * bare_gaps >= std::ssize(pieces);
    return line;
  }

  // Which columns have letters in these rows, or a little beside them.
  Columns text_in(const Line& line, int top, int bottom, int reach) const {
    Columns columns(line.box.width());
    for (int y = top; y < bottom; ++y) {
      for (const PixelRun& run : GetRuns(letters_, y, line.box.left - reach, line.box.right + reach)) {
        if (run.length() >= heights(shortest_solid_line)) continue;  // the border of a cell above or below
        const int start = std::max(run.start - reach - line.box.left, 0);
        const int end = std::min(run.end + reach - line.box.left, line.box.width());
        std::fill(columns.begin() + start, columns.begin() + end, true);
      }
    }
    return columns;
  }

  // A rule of a table or of a form is mostly longer than the text on it.
  bool is_all_along(const Columns& text) const {
    int bare = 0;
    int most = 0;
    for (const bool covered : text) most = std::max(most, bare = covered ? 0 : bare + 1);
    return most <= heights(widest_space);
  }

  // Levels of a row of pixels along the line, wherever no letter touches it.
  std::vector<int> bare_levels(const Line& line, int y) const {
    const tagRECT& box = line.box;
    const Columns touched = text_in(line, box.top - 1, box.bottom + 1, 1);
    std::vector<int> levels;
    for (int x = box.left; x < box.right; ++x) {
      if (line.inked[x - box.left] && !touched[x - box.left]) levels.push_back(page_->row(y)[x]);
    }
    return levels;
  }

  // The feet and bars of letters may run together, too, but are paler in between. A line that was scanned or shrunk has
  // a grey rim.
  bool is_drawn(const Line& line, int paper) const {
    constexpr int unevenness = 20;
    constexpr int palest_rim = 4;  // as a part of the depth of the line
    const std::vector<int> levels = bare_levels(line, line.box.top);
    if (levels.empty()) return false;
    const int own = median_of(levels);
    const auto even = std::ranges::count_if(levels, [&](int level) { return std::abs(level - own) <= unevenness; });
    const auto has_rim = [&](int y) { return palest_rim * (paper - median_of(bare_levels(line, y))) > paper - own; };
    return static_cast<double>(even) >= min_even * static_cast<double>(levels.size()) && !has_rim(line.box.top - 1) &&
           !has_rim(line.box.bottom);
  }

  // Letters have strokes that stand on a line, hang from it or cross it. In pale ones only the feet may be ink, so that
  // any stroke counts that is half as deep as the line.
  Strokes strokes_at(const Line& line, int paper) const {
    const tagRECT& box = line.box;
    const std::uint8_t* above = page_->row(box.top - 1);
    const std::uint8_t* below = page_->row(box.bottom);
    const int palest_stroke = (paper + page_->row(box.top)[box.left]) / 2;
    const double step = 1.0 / box.width();
    Strokes strokes;
    for (int x = box.left; x < box.right; ++x) {
      if (above[x] < palest_stroke) {
        (darkest_near(below, x) < palest_stroke ? strokes.crossing : strokes.standing) += step;
      } else if (below[x] < palest_stroke && darkest_near(above, x) >= palest_stroke) {
        strokes.hanging += step;
      }
    }
    return strokes;
  }

  int paper_above(const tagRECT& line) const {
    int paper = 0;
    for (int y = line.top - 3; y < line.top; ++y)
      paper = std::max<int>(paper, *std::max_element(page_->row(y) + line.left, page_->row(y) + line.right));
    return paper;
  }

  // A stroke that goes on beyond a line may slant.
  int darkest_near(const std::uint8_t* row, int x) const {
    return *std::min_element(row + std::max(x - 1, 0), row + std::min(x + 2, page_->width()));
  }

  bool part_text_from(std::span<const tagRECT> pieces) {
    const Line line = line_of(pieces);
    const auto& [left, top, right, bottom] = line.box;
    if (std::ranges::count(line.inked, true) < heights(pieces.size() == 1 ? shortest_solid_line : least_inked) ||
        top < heights(1) || bottom + heights(1) >= page_->height()) {
      return false;
    }
    const int reach = std::max(heights(stroke_reach), 1);
    const Columns text = text_in(line, top - heights(reach_above), top, reach);
    if (share(text, line.inked) < min_text || !is_all_along(text)) return false;
    const Columns text_below = text_in(line, bottom + 1, bottom + heights(reach_below) + 1, reach);
    const bool has_text_below = share(text_below, line.inked) > max_text_below_underline;
    const int paper = paper_above(line.box);
    const bool is_free = !has_ink(letters_, top - 1, left, right) && !has_ink(letters_, bottom, left, right);
    if (pieces.size() == 1 ? is_free : has_text_below) return false;  // the layout parts the free ones as well
    if (!is_drawn(line, paper)) return false;
    const auto [standing, crossing, hanging] = strokes_at(line, paper);
    if (standing > max_standing || crossing > max_crossing) return false;
    const bool is_strike = has_text_below && crossing >= min_crossing_strike;
    if (has_text_below && !is_strike && hanging > max_hanging) return false;
    const int level = page_->row(top)[left];
    wipe(line, is_strike);
    if (!is_strike) draw_below(line, level);
    return true;
  }

  void wipe(const Line& line, bool is_strike) {
    CImage& page = page_.change();
    const auto& [left, top, right, bottom] = line.box;
    const Columns hidden = hidden_ink(line, is_strike);
    const std::uint8_t* above = page.row(top - 1);
    const std::uint8_t* below = page.row(bottom);
    for (int x = left; x < right; ++x) {
      if (!(line.inked[x - left] || line.is_dashed) || (is_strike && hidden[x - left])) continue;
      const int passing =
          std::min(std::max<int>(above[x], darkest_near(below, x)), std::max<int>(below[x], darkest_near(above, x)));
      const auto level = static_cast<std::uint8_t>(hidden[x - left] ? above[x] : passing);
      for (int y = top; y < bottom; ++y) page.row(y)[x] = std::max(page.row(y)[x], level);
    }
    for (const tagRECT& piece : line.pieces) ink_.FillRect(&piece, 0);
  }

  // Which columns of the line are ink of the letters, too. Without its tail a comma would be a full stop. And no stroke
  // ends in the air: where one of two that meet above a strike goes no further, the bar between them lies in it. A 4
  // would be a 1 without that.
  Columns hidden_ink(const Line& line, bool is_strike) const {
    const tagRECT& box = line.box;
    const tagRECT above{box.left, box.top - heights(1), box.right, box.top};
    const Components shapes(letters_, true, &above);
    const auto shape_of = [&](const PixelRun& stroke) { return shapes.at(stroke.start, box.top - 1); };
    const auto goes_on_below = [&](const PixelRun& stroke) {
      return has_ink(letters_, box.bottom, stroke.start - 1, stroke.end + 1);
    };
    Columns hidden(box.width());
    const auto hide = [&](int start, int end) {
      std::fill(hidden.begin() + start - box.left, hidden.begin() + end - box.left, true);
    };
    PixelRun last;
    for (const PixelRun& stroke : GetRuns(letters_, box.top - 1, box.left, box.right)) {
      if (!is_strike) {
        if (shapes[shape_of(stroke)].box.height() <= heights(highest_comma)) hide(stroke.start, stroke.end);
      } else if (last.length() > 0 && shape_of(last) == shape_of(stroke) &&
                 goes_on_below(last) != goes_on_below(stroke)) {
        hide(last.start, stroke.end);
      }
      last = stroke;
    }
    return hidden;
  }

  // Where the next line of text leaves no room, the underline is lost.
  void draw_below(const Line& line, int level) {
    CImage& page = page_.change();
    const int lowest = line.box.bottom + heights(farthest_way);
    for (int top = line.box.bottom + std::max(heights(least_way), 1); top <= lowest; ++top) {
      const tagRECT place{line.box.left, top, line.box.right, top + line.box.height()};
      const tagRECT around = place.grown(0, 1);
      if (around.bottom > page.height()) return;
      if (ImageHistogram(ink_, &around)[1] > 0) continue;
      page.FillRect(&place, level);
      ink_.FillRect(&place, 1);
      return;
    }
  }

  EditedPage page_;
  const int text_height_;
  CImage ink_;
  CImage letters_;  // the ink without any pieces of lines
  std::vector<tagRECT> pieces_;
};

}  // namespace

bool part_text_from_lines(EditedPage page, int text_height) {
  constexpr int lowest_print = 5;
  return text_height >= lowest_print && LinesOnText(page, text_height).part_text();
}

}  // namespace zelk
