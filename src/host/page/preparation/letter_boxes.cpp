// A row is found by its upper line. Letters hardly ever touch that, so the gaps in the pixels under it are the boxes.
#include "host/page/preparation/letter_boxes.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <optional>

#include "host/image/line_ink.h"
#include "host/image/runs.h"
#include "host/page/preparation/page_scale.h"

namespace zelk {
namespace {

constexpr int narrowest_box = usual_text_height * 4 / 5;
constexpr int widest_box = usual_text_height * 5 / 2;
constexpr int lowest_box = usual_text_height;
constexpr int highest_box = usual_text_height * 3;
constexpr int thickest_box_line = usual_text_height / 4;
constexpr double min_side_ink = 0.9;

class BoxFinder {
 public:
  explicit BoxFinder(const CImage& page) : page_(page) {}

  std::vector<LetterBoxes> rows() const {
    std::vector<LetterBoxes> rows;
    for (const tagRECT& box : boxes()) {
      const auto row = std::ranges::find_if(rows, [&](const LetterBoxes& boxes) { return continues(boxes, box); });
      row == rows.end() ? rows.push_back({box}) : append(box, *row);
    }
    std::erase_if(rows, [&](const LetterBoxes& row) { return !is_for_letters(row) || is_part_of_table(row); });
    return rows;
  }

 private:
  // From left to right.
  std::vector<tagRECT> boxes() const {
    std::vector<tagRECT> boxes;
    std::vector<PixelRun> lines;
    for (int y = 0; y + lowest_box < page_.height(); ++y) {
      if (!std::memchr(page_.row(y), 0xFF, static_cast<std::size_t>(page_.width() / 8))) continue;
      lines.clear();
      append_runs(page_.row(y), 0, page_.width(), true, lines);
      for (const PixelRun& line : lines) {
        if (line.length() > narrowest_box) add_boxes_under(line, y, boxes);
      }
    }
    std::ranges::sort(boxes, {}, &tagRECT::left);
    return boxes;
  }

  void add_boxes_under(const PixelRun& line, int y, std::vector<tagRECT>& boxes) const {
    // Where the line is not quite level, its ends lie in other rows.
    constexpr int clearance = 2;
    const int left = std::max(line.start - widest_box, 0);
    const int right = std::min(line.end + widest_box, page_.width());
    std::vector<PixelRun> gaps;
    append_runs(page_.row(y + clearance), left, right, false, gaps);
    for (const PixelRun& gap : gaps) {
      if (gap.length() < narrowest_box || gap.length() > widest_box) continue;
      if (level_ink(page_, y, gap.start, gap.end) < min_side_ink) continue;
      const std::optional<tagRECT> box = box_under(gap, y + 1);
      if (box && !is_known(*box, boxes)) boxes.push_back(*box);
    }
  }

  // `boxes` are in the order of their tops.
  static bool is_known(const tagRECT& box, const std::vector<tagRECT>& boxes) {
    for (auto other = boxes.rbegin(); other != boxes.rend() && other->top + highest_box >= box.top; ++other) {
      if (other->overlaps(box)) return true;
    }
    return false;
  }

  std::optional<tagRECT> box_under(const PixelRun& gap, int top) const {
    for (int bottom = top + lowest_box; bottom <= top + highest_box; ++bottom) {
      if (level_ink(page_, bottom, gap.start, gap.end) < min_side_ink) continue;
      const std::optional<int> left = side_near(gap.start - 1, -1, top, bottom);
      const std::optional<int> right = side_near(gap.end, 1, top, bottom);
      return left && right ? std::optional(tagRECT{*left + 1, top, *right, bottom}) : std::nullopt;
    }
    return std::nullopt;
  }

  // In a scan the corners are filled, so a side may lie a little further out than the gap under the line says.
  std::optional<int> side_near(int x, int step, int top, int bottom) const {
    constexpr int reach = usual_text_height / 6;
    for (int moved = 0; moved <= reach; ++moved, x += step) {
      if (upright_ink(page_, x, top, bottom) >= min_side_ink) return x;
    }
    return std::nullopt;
  }

  static int pitch_of(const LetterBoxes& row) {
    return row.size() < 2 ? 0 : row.back().left - row[row.size() - 2].left;
  }

  // One that the scan has broken may lie between.
  static bool continues(const LetterBoxes& row, const tagRECT& box) {
    constexpr int tolerance = 3;
    const tagRECT& last = row.back();
    const int step = box.left - last.left;
    const int pitch = pitch_of(row);
    const bool is_next =
        step > last.width() && step <= last.width() * 3 / 2 && (pitch == 0 || std::abs(step - pitch) <= tolerance);
    const bool is_next_but_one = pitch > 0 && std::abs(step - 2 * pitch) <= tolerance;
    return (is_next || is_next_but_one) && std::abs(box.top - last.top) <= tolerance &&
           std::abs(box.bottom - last.bottom) <= tolerance &&
           std::abs(box.width() - last.width()) <= tolerance + last.width() / 10;
  }

  static void append(const tagRECT& box, LetterBoxes& row) {
    const int pitch = pitch_of(row);
    if (pitch > 0 && 2 * (box.left - row.back().left) > 3 * pitch) row.push_back(row.back().moved(pitch, 0));
    row.push_back(box);
  }

  // Two or three squares that stand apart are check boxes.
  static bool is_for_letters(const LetterBoxes& row) {
    constexpr std::size_t min_boxes = 2;
    constexpr std::size_t min_boxes_apart = 4;
    if (row.size() < min_boxes) return false;
    return row[1].left - row[0].right <= thickest_box_line || row.size() >= min_boxes_apart;
  }

  // Then lines run on beyond the row.
  bool is_part_of_table(const LetterBoxes& row) const {
    constexpr int reach = usual_text_height / 2;
    constexpr double max_ink = 0.7;
    const int left = row.front().left - thickest_box_line;
    const int right = row.back().right + thickest_box_line;
    if (level_ink(page_, row.front().top - 1, left - reach, left) > max_ink) return true;
    if (level_ink(page_, row.back().top - 1, right, right + reach) > max_ink) return true;
    return std::ranges::any_of(row, [&](const tagRECT& box) {
      const int above = box.top - thickest_box_line;
      const int below = box.bottom + thickest_box_line;
      return upright_ink(page_, box.left - 1, above - reach, above) > max_ink ||
             upright_ink(page_, box.left - 1, below, below + reach) > max_ink;
    });
  }

  const CImage& page_;
};

int thickness_below(const tagRECT& box, const CImage& page) {
  int thickness = 1;  // the line may begin a pixel further down
  while (thickness < thickest_box_line && page.GetPixel(box.centre_x(), box.bottom + thickness) == 1) ++thickness;
  return thickness;
}

// The lines round a box, and what reaches in from them where they are not quite straight.
void wipe_lines_round(const tagRECT& box, CImage& page) {
  const int reach = thickness_below(box, page) + 2;
  const tagRECT outer = box.grown(reach, reach);
  const tagRECT inner = box.grown(-1, -1);
  for (const tagRECT& side : {tagRECT{outer.left, outer.top, outer.right, inner.top},
                              tagRECT{outer.left, inner.bottom, outer.right, outer.bottom},
                              tagRECT{outer.left, inner.top, inner.left, inner.bottom},
                              tagRECT{inner.right, inner.top, outer.right, inner.bottom}}) {
    page.ClearRect(&side);
  }
}

}  // namespace

std::vector<LetterBoxes> wipe_letter_boxes(EditedPage page) {
  std::vector<LetterBoxes> rows = BoxFinder(page).rows();
  for (const LetterBoxes& row : rows) {
    for (const tagRECT& box : row) wipe_lines_round(box, page.change());
  }
  return rows;
}

}  // namespace zelk
