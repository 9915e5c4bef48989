// Takes every line off the page and puts back the pieces that run between the zones.
#include "engine/face/results/relay_lines.h"

#include <algorithm>
#include <optional>

#include "engine/postprocess/lines/line_view.h"
#include "host/base/arithmetic.h"
#include "host/page/page.h"
#include "host/services/errors.h"

namespace zelk {
namespace {

// In parts of an inch.
constexpr int thickest_relayed_divisor = 12;
constexpr int edge_margin_divisor = 10;
constexpr int frame_edge_divisor = 30;
// In pixels.
constexpr int deepest_graze = 5;
constexpr int thickest_horizontal_border = 18;

// The rows that a straight line may touch.
struct Band {
  // Uses y1 alone, so the line must be level. Halves are rounded up: width 5 at row 100 gives 97
  // to 103.
  explicit Band(const RLINE& line) : top(line.y1 - (line.width + 1) / 2), bottom(line.y1 + (line.width + 1) / 2) {}
  int top;
  int bottom;
};

bool reaches(const RLINE& line, const tagRECT& zone) {
  const Band band(line);
  return band.bottom >= zone.top && band.top < zone.bottom && line.x2 >= zone.left && line.x1 <= zone.right;
}

// Lays the lines of one direction. Inside, everything is as its view shows it.
class LineLayer {
 public:
  // The view turns vertical lines into horizontal ones, so one set of steps serves both
  // directions. Zones, frames and resolution must pass through it before they are compared with a
  // line, and results pass through it again on their way to the page.
  LineLayer(CPage& page, const CImage& image, LineView view)
      : page_(page),
        view_(view),
        dpi_(view(image.resolution())),
        height_(view(image.bounds()).height()),
        min_length_(static_cast<int>(dblmuldbl(dpi_.x, zone_minrulelength))) {}

  void lay(const RLINE& page_line) {
    RLINE line = view_(page_line);
    if (line.width > dpi_.y / thickest_relayed_divisor) return;
    line.y1 = line.y2 = (line.y1 + line.y2) / 2;
    const int margin = page_.isTextualPdf() ? 0 : dpi_.y / edge_margin_divisor;
    // A short line can only become a frame's border, because place_line_at_frames appends long
    // lines alone. It skips the zones and the margin test. A long line too near the page's edge is
    // dropped; at 300 dpi the margin is 30 pixels.
    if (line.x2 - line.x1 < min_length_) {
      place_line_at_frames(line, 0);
    } else if (line.y1 >= margin && line.y1 <= height_ - margin) {
      cut_line_at_zones(line, 0);
    }
  }

 private:
  bool is_long(const RLINE& line) const { return line.x2 - line.x1 > min_length_; }

  void cut_line_at_zones(RLINE line, int first_zone) {
    for (int index = first_zone; index < page_.OCRZoneCount(); ++index) {
      const CZone& zone = page_.OCRZone(index);
      const tagRECT bounds = view_(zone.bounds());
      if (!reaches(line, bounds)) continue;
      if (!view_.vertical && zone.type != ZONETYPE::table && nudge_out(line, bounds)) continue;
      // Both pieces are clear of a zone with one rectangle, so they go on with the next zone. With
      // several rectangles a piece may meet another one, so the same zone is tried again.
      if (zone.rects().size() < 2) return cut_out(line, bounds, index + 1);
      if (const auto rect = first_rect_met(line, zone)) return cut_out(line, *rect, index);
    }
    place_line_at_frames(line, 0);
  }

  // A line that only grazes a zone is moved clear of it.
  bool nudge_out(RLINE& line, const tagRECT& zone) const {
    const Band band(line);
    int y = line.y1;
    // For a zone from 100 to 200, a line at 198 of width 4 covers 196 to 200. It moves by 5 to 203
    // and covers 201 to 205. A line that lies deeper keeps its y, and the false result has it cut
    // instead.
    if (band.top > zone.bottom - deepest_graze) {
      y += zone.bottom + 1 - band.top;
    } else if (band.bottom < zone.top + deepest_graze) {
      y += zone.top - 1 - band.bottom;
    }
    if (y == line.y1 || y < 0 || y > GetImgSize(page_, IMAGEINDEX::bilevel).height) return false;
    line.y1 = line.y2 = y;
    return true;
  }

  std::optional<tagRECT> first_rect_met(const RLINE& line, const CZone& zone) const {
    const Band band(line);
    for (const tagRECT& zone_rect : zone.rects()) {
      const tagRECT rect = view_(zone_rect);
      // The column tests are strict, so a piece that ends at a rectangle's side does not meet it
      // again. This is what ends the recursion through cut_out.
      if (rect.left < line.x2 && rect.right > line.x1 && rect.top <= band.bottom && rect.bottom >= band.top)
        return rect;
    }
    return std::nullopt;
  }

  void cut_out(const RLINE& line, const tagRECT& rect, int next_zone) {
    for (const RLINE& part : {line_part(line, line.x1, rect.left), line_part(line, rect.right, line.x2)}) {
      if (is_long(part)) cut_line_at_zones(part, next_zone);
    }
  }

  int edge_tolerance() const { return !view_.vertical && page_.isTextualPdf() ? 0 : dpi_.y / frame_edge_divisor; }

  // The first frame in reach takes the line over and passes its pieces to the frames behind it.
  // What no frame claims is laid, if it is long enough.
  void place_line_at_frames(const RLINE& line, int first_frame) {
    const Band band(line);
    for (int index = first_frame; index < page_.FrameCount(); ++index) {
      const tagRECT reach = view_(page_.Frame(index).rect).grown(0, edge_tolerance());
      if (band.bottom >= reach.top && band.top <= reach.bottom && line.x2 >= reach.left && line.x1 <= reach.right) {
        return settle_at_frame(line, index);
      }
    }
    if (is_long(line)) append(line);
  }

  void settle_at_frame(const RLINE& line, int index) {
    CELL_INFO frame = view_(page_.Frame(index));
    const tagRECT& rect = frame.rect;
    const int left_half = (frame.left.width + 1) / 2;
    const int right_half = (frame.right.width + 1) / 2;
    const auto hand_on = [&](int left, int right) {
      if (const RLINE part = line_part(line, left, right); is_long(part)) place_line_at_frames(part, index + 1);
    };
    hand_on(line.x1, rect.left - left_half);
    hand_on(rect.right + right_half, line.x2);

    const bool on_top = Band(line).top < rect.top + edge_tolerance();
    const bool on_bottom = Band(line).bottom >= rect.bottom - edge_tolerance();
    // A line through the middle of the frame survives between the borders. One along an edge is
    // not laid again over the frame's width: it fills a border of width 0, and otherwise
    // disappears.
    if (!on_top && !on_bottom) {
      hand_on(std::max(line.x1, rect.left + left_half), std::min(line.x2, rect.right - right_half));
    } else if (view_.vertical || line.width <= thickest_horizontal_border) {
      const Border border{LineStyle::single, static_cast<std::uint8_t>(line.width), line.colour};
      if (on_top && frame.top.width == 0) frame.top = border;
      if (on_bottom && frame.bottom.width == 0) frame.bottom = border;
      page_.SetFrame(index, view_(frame));
    }
  }

  void append(RLINE line) {
    line.kind = LineKind::relaid;
    line.flags = view_.vertical ? LineFlag::vertical : LineFlag::horizontal;
    page_.InsertLine(-1, view_(line));
  }

  CPage& page_;
  const LineView view_;
  const Resolution dpi_;
  const int height_;
  const int min_length_;
};

}  // namespace

void relay_page_lines(CPage& page) {
  const CImage* image = ImgGetImg(page, IMAGEINDEX::recognition);
  if (!image) {
    kRecSetError(RECERR::no_image);
    return;
  }
  // A copy, since the page's own list is emptied next. The image is checked before that, so a page
  // without one keeps its lines.
  const std::vector<RLINE> lines(page.lines().begin(), page.lines().end());
  page.DeleteLine(-1);
  for (const RLINE& line : lines) {
    // Lines skipped here are not put back. The rest see the borders set by earlier ones, so the
    // first line along a bare edge wins.
    if (line.has_role() || line.kind != LineKind::plain || line.style == LineStyle::frame_edge) continue;
    LineLayer(page, *image, {line.vertical()}).lay(line);
  }
}

}  // namespace zelk
