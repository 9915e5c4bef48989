// Double lines and double borders: what was drawn as one should not be reported as two.
#include "engine/postprocess/lines/rule_lines.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <optional>

#include "engine/geometry/outline/chain_outline.h"
#include "engine/geometry/region/rule_line_walk.h"
#include "engine/postprocess/lines/line_view.h"
#include "host/base/band_index.h"
#include "host/page/page_lines.h"
#include "host/services/errors.h"

namespace zelk {
namespace {

// At 300 dpi this gives a limit of 28 pixels, so gaps of 1 to 27 count as close.
constexpr double nested_frame_gap_inches = 0.09375;
// In parts of an inch.
constexpr int overshoot_divisor = 10;
constexpr int border_distance_divisor = 10;
constexpr int pdf_border_distance_divisor = 20;
constexpr int double_line_divisor = 20;
constexpr int inside_border_divisor = 8;
constexpr int inside_border_slack_divisor = 32;
constexpr int min_spanned_percent = 75;
// With more lines than this around it, a frame is double on every side.
constexpr int max_lines_of_single_frame = 6;

enum BorderIndex { left_border, top_border, right_border, bottom_border };
// The order must agree with BorderIndex and with the gaps from narrow_gaps, because one index
// serves all of them.
constexpr std::array all_borders{&CELL_INFO::left, &CELL_INFO::top, &CELL_INFO::right, &CELL_INFO::bottom};

// In the order of all_borders; none unless `outer` encloses `inner` closely and nowhere touches it.
std::optional<std::array<int, 4>> narrow_gaps(const tagRECT& inner, const tagRECT& outer, int limit) {
  const std::array gaps{inner.left - outer.left, inner.top - outer.top, outer.right - inner.right,
                        outer.bottom - inner.bottom};
  if (std::ranges::all_of(gaps, [&](int gap) { return gap > 0 && gap < limit; })) return gaps;
  return std::nullopt;
}

// The gap between the two becomes part of the border.
std::optional<CELL_INFO> merged_frame(const CELL_INFO& earlier, const CELL_INFO& later, int limit) {
  // If neither frame encloses the other, the earlier one is taken as the outer, and narrow_gaps
  // then refuses the pair because a gap is not positive. Equal frames fail likewise, with gaps of
  // 0.
  const bool later_is_outer = later.rect.contains(earlier.rect);
  const CELL_INFO& outer = later_is_outer ? later : earlier;
  // The result starts as a copy of the inner frame, so it keeps that frame's fill, and takes over
  // the outer rectangle below.
  CELL_INFO merged = later_is_outer ? earlier : later;
  const auto gaps = narrow_gaps(merged.rect, outer.rect, limit);
  if (!gaps) return std::nullopt;

  merged.rect = outer.rect;
  for (std::size_t side = 0; side < all_borders.size(); ++side) {
    Border& border = merged.*all_borders[side];
    const Border& outer_border = outer.*all_borders[side];
    // Where the later frame has no border, the gap itself becomes a single border, in the outer
    // border's colour or else the outer fill.
    if ((later.*all_borders[side]).style == LineStyle::none) {
      border = {LineStyle::single, static_cast<std::uint8_t>((*gaps)[side]),
                outer_border.style == LineStyle::none ? outer.fill : outer_border.colour};
    } else {
      border.style = LineStyle::doubled;
      // The gap is added to the inner border's width: 3 with a gap of 10 makes 13.
      border.width = static_cast<std::uint8_t>(border.width + (*gaps)[side]);
    }
  }
  return merged;
}

int merge_nested_frames(CPage& page, Resolution dpi) {
  const int limit = static_cast<int>((dpi.x + dpi.y) / 2 * nested_frame_gap_inches);
  int merges = 0;
  for (int index = 0; index < page.FrameCount(); ++index) {
    const CELL_INFO frame = page.Frame(index);
    for (int later = index + 1; later < page.FrameCount();) {
      if (const auto merged = merged_frame(frame, page.Frame(later), limit)) {
        page.SetFrame(index, *merged);
        // The next frame moves into this place, so the index must not advance after a merge.
        page.DeleteFrame(later);
        ++merges;
      } else {
        ++later;
      }
    }
  }
  return merges;
}

// Whether a horizontal line covers most of the frame's width and hardly more.
bool spans_frame(const RLINE& line, const CELL_INFO& frame, Resolution dpi) {
  // Measured from the middle of the side borders. At 300 dpi a line may stick out by up to 29
  // pixels at either end, and in a frame 1000 pixels wide it must cover more than 750. The line
  // and frame must already be turned so that the line runs along x.
  const int left = frame.rect.left + frame.left.width / 2;
  const int right = frame.rect.right - frame.right.width / 2;
  const int overshoot = dpi.x / overshoot_divisor;
  return line.x1 > left - overshoot && line.x2 < right + overshoot &&
         std::min(line.x2, right) - std::max(line.x1, left) > (right - left) * min_spanned_percent / 100;
}

// The lines along one border.
struct BorderLines {
  int count = 0;
  Extent across;
  Colour last_colour = no_colour;

  void add(const RLINE& line, int border_from, int border_to) {
    // A line that is already double counts for two, so it can make the border double by itself.
    count += line.style == LineStyle::doubled ? 2 : 1;
    // The border's own rows are included, so that the spread covers the border together with the
    // lines.
    for (const int y : {border_from, border_to, line.y1 - line.width / 2, line.y1 + line.width / 2}) across.include(y);
    last_colour = line.colour;
  }

  // The style changes in any case, but the width only grows. For a border of width 0 at row 100
  // and lines of width 2 at rows 98 and 106, the spread is 97 to 107 and the width becomes 10. The
  // lines lend their colour only to a border that had no width.
  void make_double(Border& border) const {
    border.style = LineStyle::doubled;
    if (count == 0 || across.high - across.low <= border.width) return;
    if (border.width == 0) border.colour = last_colour;
    border.width = static_cast<std::uint8_t>(across.high - across.low);
  }
};

// The page's lines by the row in which they start.
BandIndex index_by_rows(const CPage& page) {
  // The positions in this index are used as indices into the page's lines, so no line may be
  // inserted or deleted while it is in use.
  BandIndex rows;
  for (const RLINE& line : page.lines()) rows.add(line.y1, line.y1);
  return rows;
}

// In the order of all_borders.
std::array<BorderLines, 4> lines_along_borders(const CPage& page, const BandIndex& rows, int frame_index,
                                               Resolution page_dpi) {
  const int divisor = page.isTextualPdf() ? pdf_border_distance_divisor : border_distance_divisor;
  std::array<BorderLines, 4> sides;
  const CELL_INFO& page_frame = page.Frame(frame_index);
  // Wide enough for both directions: a horizontal line may lie off the border by the distance
  // allowed, and a vertical one may start above the frame by the overshoot. The smaller divisor
  // gives the larger reach, 30 pixels at 300 dpi before the border width is added.
  const int reach =
      page_dpi.y / std::min(divisor, overshoot_divisor) + std::max(page_frame.top.width, page_frame.bottom.width);
  for (const int index : rows.near(page_frame.rect.top - reach, page_frame.rect.bottom + reach)) {
    const RLINE& page_line = page.lines()[index];
    const LineView view = LineView::along(page_line);
    const RLINE line = view(page_line);
    const CELL_INFO frame = view(page_frame);
    const Resolution dpi = view(page_dpi);
    const tagRECT& rect = frame.rect;
    // At 300 dpi the middle of the border may be up to 29 pixels away, or 14 in a textual PDF.
    const auto is_along = [&](int centre) { return std::abs(line.y1 - centre) < dpi.y / divisor; };
    const bool along_top = is_along(rect.top + frame.top.width / 2);
    const bool along_bottom = is_along(rect.bottom - frame.bottom.width / 2);
    if (!(along_top || along_bottom) || line.style == LineStyle::frame_edge || !spans_frame(line, frame, dpi)) continue;
    // Last, because it looks at every frame.
    const int owner = find_frame_for_line(page_line, !view.vertical, page);
    // A line between two neighbouring frames counts for the one whose edge is nearer, so that it
    // does not double the borders of both.
    if (owner >= 0 && owner != frame_index) continue;

    BorderLines& top = sides[view.vertical ? left_border : top_border];
    BorderLines& bottom = sides[view.vertical ? right_border : bottom_border];
    // In a very flat frame one line can be near both borders and then counts for each.
    if (along_top && top.count < 2) top.add(line, rect.top, rect.top + frame.top.width);
    if (along_bottom && bottom.count < 2) bottom.add(line, rect.bottom - frame.bottom.width, rect.bottom);
  }
  return sides;
}

void find_double_borders(CPage& page, const BandIndex& rows, int frame_index, Resolution dpi) {
  const std::array<BorderLines, 4> sides = lines_along_borders(page, rows, frame_index, dpi);
  int total = 0;
  for (const BorderLines& side : sides) total += side.count;
  for (std::size_t side = 0; side < sides.size(); ++side) {
    // Two lines on three sides and one on the fourth make 7, which doubles the fourth side too;
    // with none on the fourth the total is 6 and that side stays as it is.
    if (sides[side].count == 2 || total > max_lines_of_single_frame) {
      sides[side].make_double(page.frames()[frame_index].*all_borders[side]);
    }
  }
}

// The line must lie strictly within the frame, so one that touches the rectangle is kept. At 300
// dpi the reach is 37 - 9 = 28 pixels from the top or bottom edge, as seen along the line.
bool runs_inside_border(const RLINE& page_line, const CELL_INFO& frame, Resolution dpi) {
  const LineView view = LineView::along(page_line);
  const RLINE line = view(page_line);
  const tagRECT rect = view(frame.rect);
  const int reach = view(dpi).y / inside_border_divisor - view(dpi).y / inside_border_slack_divisor;
  return line.x1 > rect.left && line.x2 < rect.right && line.y1 > rect.top && line.y2 < rect.bottom &&
         (line.y1 - rect.top < reach || rect.bottom - line.y1 < reach);
}

// A line that has absorbed a twin is double and the twin is discarded, so neither passes again: of
// three close lines two are joined and the third stays.
bool is_plain_single(const RLINE& line) {
  return line.style == LineStyle::single && line.kind == LineKind::plain && !line.has_role();
}

bool run_side_by_side(const RLINE& a, const RLINE& b, Resolution dpi) {
  // Lines without extent along x are refused because double_line divides by that extent. At 300
  // dpi the ends may differ by up to 15 pixels each way.
  return a.x1 != a.x2 && b.x1 != b.x2 &&
         std::max(std::abs(a.x1 - b.x1), std::abs(a.x2 - b.x2)) <= dpi.x / double_line_divisor &&
         std::max(std::abs(a.y1 - b.y1), std::abs(a.y2 - b.y2)) <= dpi.y / double_line_divisor;
}

// The distance is taken at the middle of the line, which allows for a slight slant. Lines at rows
// 200 and 208 with widths 2 and 4 become one at row 204 with width 8 + 1 + 2 = 11. The ends along
// x stay those of the first line.
RLINE double_line(RLINE line, const RLINE& twin) {
  const int middle = (line.x1 + line.x2) / 2;
  const auto y_at_middle = [&](const RLINE& l) { return l.y1 + (l.y2 - l.y1) * (middle - l.x1) / (l.x2 - l.x1); };
  line.width = std::abs(y_at_middle(line) - y_at_middle(twin)) + line.width / 2 + twin.width / 2;
  line.y1 = (line.y1 + twin.y1) / 2;
  line.y2 = (line.y2 + twin.y2) / 2;
  line.style = LineStyle::doubled;
  return line;
}

// The twin is sought among the later lines.
bool absorb_twin(std::span<RLINE> lines, int index, const BandIndex& rows, Resolution dpi) {
  RLINE& line = lines[index];
  const LineView view{!line.horizontal()};
  const int reach = dpi.y / double_line_divisor;
  // The rows are searched by where lines start. That serves vertical lines as well, since twins
  // must start close together in either direction.
  for (const int place : rows.near(line.y1 - reach, line.y1 + reach)) {
    RLINE& twin = lines[place];
    // Earlier lines have had their turn as the first of a pair. Equal flags also keep lines of
    // different directions apart.
    if (place <= index || !is_plain_single(twin) || twin.flags != line.flags) continue;
    if (!run_side_by_side(view(line), view(twin), view(dpi))) continue;
    line = view(double_line(view(line), view(twin)));
    // Marked rather than deleted, so that the indices in rows stay valid until the loop in
    // tidy_page_rule_lines is done.
    twin.kind = LineKind::discarded;
    return true;
  }
  return false;
}

}  // namespace

int add_rulelines(CPage& page) {
  const CImage* image = ImgGetImg(page, IMAGEINDEX::recognition);
  if (!image) {
    kRecSetError(RECERR::no_image);
    return 0;
  }
  // Nested frames are merged first, so that the lines are compared with the borders of the final
  // frames.
  const int merges = merge_nested_frames(page, image->resolution());
  const BandIndex rows = index_by_rows(page);
  for (int index = 0; index < page.FrameCount(); ++index) find_double_borders(page, rows, index, image->resolution());
  return merges;
}

// The distance has no upper limit, so the frame found may have its border far from the line; a
// caller that needs closeness must test it, as lines_along_borders does. On equal distance the
// earlier frame wins, and a distance of 0 ends the search.
int find_frame_for_line(const RLINE& page_line, bool horizontal, const CPage& page) {
  const LineView view{!horizontal};
  const RLINE line = view(page_line);
  const Resolution dpi = view(GetImgDPI(page, IMAGEINDEX::bilevel));
  const int y = (line.y1 + line.y2) / 2;
  const int overshoot = dpi.x / overshoot_divisor;
  int best = -1;
  int min_distance = std::numeric_limits<int>::max();
  const std::span<const CELL_INFO> frames = page.frames();
  for (int index = 0; index < std::ssize(frames) && min_distance > 0; ++index) {
    const tagRECT rect = view(frames[index].rect);
    // A line rejected here would fail spans_frame as well; the test only saves turning the whole
    // frame.
    if (line.x2 >= rect.right + overshoot || line.x1 <= rect.left - overshoot) continue;
    const int distance = std::min(std::abs(y - rect.top), std::abs(y - rect.bottom));
    if (distance < min_distance && spans_frame(line, view(frames[index]), dpi)) {
      best = index;
      min_distance = distance;
    }
  }
  return best;
}

int remove_line_zones_from_frame_boundaries(CPage& page) {
  const CImage* image = ImgGetImg(page, IMAGEINDEX::recognition);
  if (!image) {
    kRecSetError(RECERR::no_image);
    return 0;
  }
  BandIndex rows;
  // The frames are indexed by the rows they cover, because a line to be deleted must lie within
  // its frame.
  for (const CELL_INFO& frame : page.frames()) rows.add(frame.rect.top, frame.rect.bottom);
  return delete_lines_if(page, [&](const RLINE& line) {
    return std::ranges::any_of(rows.near(line.y1, line.y2), [&](int index) {
      return runs_inside_border(line, page.Frame(index), image->resolution());
    });
  });
}

int tidy_page_rule_lines(CPage& page) {
  const Resolution dpi = GetImgDPI(page, IMAGEINDEX::bilevel);
  const std::span<RLINE> lines = page.lines();
  int pairs = 0;
  const BandIndex rows = index_by_rows(page);
  for (int index = 0; index < std::ssize(lines); ++index) {
    // The count covers joined pairs only, while the deletion below also removes lines that arrived
    // as discarded.
    if (is_plain_single(lines[index]) && absorb_twin(lines, index, rows, dpi)) ++pairs;
  }
  delete_lines_if(page, [](const RLINE& line) { return line.kind == LineKind::discarded; });
  return pairs;
}

void delete_marked_lines(CPage& page) {
  delete_lines_if(page, [](const RLINE& line) {
    // These two compare the whole set of flags, so a line with a further flag is deleted only if
    // the last test finds one of its own.
    return line.flags == LineFlags(LineFlag::top_edge) || line.flags == LineFlags(LineFlag::bottom_edge) ||
           line.flags.has_any({LineFlag::vertical, LineFlag::far_border, LineFlag::frame_border});
  });
}

void count_region_lines_by_direction(const POLY_BASE& root, LineCounts& counts) {
  for_each_rule_line(root, [&](const RULE_LINE& line) {
    const F4COORD run = line.end - line.start;
    // Equal extents count as vertical, as in to_page_line. The counts are added to and not reset.
    ++(std::abs(run.x) > std::abs(run.y) ? counts.horizontal : counts.vertical);
  });
}

}  // namespace zelk
