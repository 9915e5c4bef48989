// Which regions become frames, and with what fill and borders. A box as large as the page gives the page its colour.
#include "engine/face/results/frames.h"

#include <algorithm>
#include <cstdlib>
#include <optional>

#include "engine/face/results/frame_fitting.h"
#include "engine/postprocess/lines/line_view.h"
#include "engine/postprocess/zones/zone_colours.h"
#include "engine/postprocess/zones/zone_placement.h"
#include "host/base/band_index.h"
#include "host/services/errors.h"

namespace zelk {
namespace {

// White, too, counts as a colour of the page.
BOOL_THRESHOLD cpparse_debuglikeop{"cpparse_debuglikeop", false};

// In parts of an inch.
constexpr int page_edge_divisor = 10;
constexpr int thickest_rule_divisor = 10;
// At 300 dots per inch this is 10 pixels. It limits how far a rule's ends may lie from a frame's,
// and how far a border line may lie from its edge.
constexpr int line_distance_divisor = 30;
constexpr int border_end_divisor = 10;
// A larger slack than for plain frames: at 300 dots per inch 37 pixels instead of 30.
constexpr int tagged_border_end_divisor = 8;

// In pixels.
constexpr int rule_width_slack = 7;
constexpr int min_ignore_slack = 4;  // a frame may stick out of an ignore zone by a hundredth of its size, within these
constexpr int max_ignore_slack = 8;

// A tagged frame that is alone in another leaves its tag, and its place, to that one.
bool yield_to_parent(const POLY_REGN& region) {
  POLY_REGN* parent = outline_cast<POLY_REGN>(region.parent);
  if (!region.region_flag(REGN_FLAGS::tagged) || !parent) return false;
  if (parent->type != REGN_TYPE::CONT && parent->type != REGN_TYPE::BOXR) return false;
  // Children that are steps do not count, so a region beside nothing but steps is still alone.
  if (std::ranges::count(parent->children, false, &POLY_BASE::is_step) != 1) return false;
  // This changes the parent although the region itself is const. A true result therefore means
  // that the tag has moved up and the caller must leave the region out.
  parent->set_region_flag(REGN_FLAGS::tagged);
  return true;
}

std::optional<FRAME_CAND> make_frame_record(const POLY_REGN& region, bool coloured_boxes_too) {
  const bool coloured_box = region.type == REGN_TYPE::CONT && region.color() != no_outline_color;
  if (region.type != REGN_TYPE::BOXR && !(coloured_boxes_too && coloured_box)) return std::nullopt;
  // Asked only after the type test, so that a region that would not become a frame cannot pass its
  // tag on.
  if (yield_to_parent(region)) return std::nullopt;
  FRAME_CAND candidate;
  // The candidate keeps a pointer, so the region list must outlive the candidates.
  candidate.region = &region;
  candidate.frame = to_rect(region.box);
  return candidate;
}

bool is_outline_of_rule(const tagRECT& page_frame, const RLINE& page_line, Resolution page_dpi) {
  const LineView view{page_line.vertical()};
  const tagRECT frame = view(page_frame);
  const RLINE line = view(page_line);
  const Resolution dpi = view(page_dpi);
  return frame.height() < dpi.y / thickest_rule_divisor && line.y1 >= frame.top && line.y1 <= frame.bottom &&
         std::max(std::abs(line.x1 - frame.left), std::abs(line.x2 - frame.right)) < dpi.x / line_distance_divisor &&
         std::abs(frame.height() - line.width) < rule_width_slack;
}

// The rows in which the page's lines start.
BandIndex rows_of_lines(const CPage& page) {
  BandIndex rows;
  // The bands are added in the order of the page's lines, because the index returns positions that
  // are used directly in page.lines(). A line at row 500 with width 6 is found from 494 to 506.
  for (const RLINE& line : page.lines()) rows.add(line.y1 - line.width, line.y1 + line.width);
  return rows;
}

void drop_thick_rules(std::span<FRAME_CAND> candidates, const CPage& page, const BandIndex& rows) {
  const CImage* image = ImgGetImg(page, IMAGEINDEX::bilevel);
  // Without a bilevel image there is no resolution to measure by, and no frame is dropped here.
  if (!image) return;
  const int reach = image->resolution().y / line_distance_divisor;
  for (FRAME_CAND& candidate : candidates) {
    const tagRECT& frame = candidate.frame;
    // The row search only narrows the choice, and is_outline_of_rule decides. The reach lets in a
    // vertical rule that starts a little above the frame. Frames dropped earlier stay dropped.
    candidate.dropped |= rows.any_near(frame.top - reach, frame.bottom + reach, [&](int index) {
      return is_outline_of_rule(frame, page.lines()[index], image->resolution());
    });
  }
}

// User zones count only where nothing but they was to be parsed.
bool is_wanted_by_user(const tagRECT& frame, const CPage& page) {
  const PageDescriptor descriptor = page.GetPageDescriptor();
  if (std::max({descriptor.columns, descriptor.tables, descriptor.graphics}) > PageDescriptor::Expect::none) {
    return false;
  }
  // A width of 300 gives 4 pixels instead of 3, 600 gives 6, and 2000 gives 8 instead of 20.
  const auto slack = [](int size) { return std::clamp(size / 100, min_ignore_slack, max_ignore_slack); };
  const tagRECT core = frame.grown(-slack(frame.width()), -slack(frame.height()));
  for (const CZone& zone : page.user_zones()) {
    const bool ignored = zone.type == ZONETYPE::ignore;
    // The first user zone that holds the frame decides, so their order matters. For an ignore zone
    // the shrunken core is enough; other zones must hold the whole frame.
    if (zone.RectInZone(ignored ? core : frame)) return !ignored;
  }
  return false;
}

// The page line that runs nearest to the top or the bottom edge of a frame as the view shows it; may be null.
RLINE* line_along_edge(CPage& page, const BandIndex& rows, const CELL_INFO& frame, LineView view, BoxSide side) {
  const Resolution dpi = view(GetImgDPI(page, IMAGEINDEX::bilevel));
  const tagRECT rect = view(frame.rect);
  const int end_slack = dpi.x / (frame.flags.any() ? tagged_border_end_divisor : border_end_divisor);
  // Starts as the limit and then falls to the best distance so far. A line exactly at the limit is
  // not taken, and of two equally near lines the first stays.
  int min_distance = dpi.y / line_distance_divisor;
  RLINE* nearest = nullptr;
  // The index knows page rows only. For a horizontal edge the distance to the edge matters, for a
  // vertical one the slack at the line's end, so the larger of the two covers both.
  const int reach = std::max(end_slack, min_distance);
  for (const int index : rows.near(frame.rect.top - reach, frame.rect.bottom + reach)) {
    RLINE& page_line = page.lines()[index];
    const RLINE line = view(page_line);
    if (line.style == LineStyle::frame_edge || page_line.horizontal() == view.vertical) continue;
    if (std::abs(line.x1 - rect.left) >= end_slack || std::abs(line.x2 - rect.right) >= end_slack) continue;
    // Positive towards the inside of the frame, at either edge.
    const int inwards = side == BoxSide::bottom ? rect.bottom - line.y1 : line.y1 - rect.top;
    // A thick line may lie with its outer side on the edge. At width 10 and 5 pixels inwards the
    // second term is 0, so the line counts as lying exactly on the edge.
    const int distance = std::min(std::abs(inwards), std::abs(inwards - line.width / 2));
    if (distance < min_distance) {
      min_distance = distance;
      nearest = &page_line;
    }
  }
  return nearest;
}

// Only the colour is taken from the line; the border keeps its own style and width. In the
// vertical view the left edge plays the top and the right edge the bottom, so far_border marks
// lines at the right or the bottom.
void adopt_border_lines(CELL_INFO& frame, CPage& page, const BandIndex& rows) {
  const auto adopt = [&](Border& border, LineView view, BoxSide side) {
    RLINE* line = line_along_edge(page, rows, frame, view, side);
    if (!line) return;
    border.colour = line->colour;
    line->flags.set(LineFlag::frame_border);
    if (side == BoxSide::bottom) line->flags.set(LineFlag::far_border);
    if (view.vertical) line->flags.set(LineFlag::vertical);
  };
  adopt(frame.left, vertical_view, BoxSide::top);
  adopt(frame.top, horizontal_view, BoxSide::top);
  adopt(frame.right, vertical_view, BoxSide::bottom);
  adopt(frame.bottom, horizontal_view, BoxSide::bottom);
}

// Writes the frames one by one and gathers a page colour on the way. That colour reaches the page
// only through set_page_colour, which must therefore come after the last write.
class FrameWriter {
 public:
  FrameWriter(CPage& page, const CImage& image, const Palette* palette, RetainColour retain, const BandIndex& rows)
      : page_(page), image_(image), palette_(palette), keep_colour_(retain != RetainColour::none), line_rows_(rows) {}

  void write(const FRAME_CAND& candidate) {
    const POLY_REGN& region = *candidate.region;
    if (page_.UserZoneCount() > 0 && !is_wanted_by_user(candidate.frame, page_)) {
      const bool own_colour = keep_colour_ && palette_ && region.color() < no_outline_color;
      // A box that the user's zones leave out makes no frame, but if it is as large as the page it
      // may still give the page its colour.
      if (own_colour && covers_page(candidate.frame)) offer_page_colour(region);
      return;
    }
    // The tag is asked for again, because a child that came later in the list may have tagged this
    // region after its own record was made.
    if ((region.type != REGN_TYPE::BOXR && !has_colour(region)) || yield_to_parent(region)) return;
    // Such a box is a background rather than a frame. On a page with a palette image, whose page
    // colour is not set here, it is written as a frame all the same.
    if (border_width(region) == 0 && covers_page(candidate.frame) && !is_palette_page()) {
      if (has_colour(region)) offer_page_colour(region);
      // Black is only a fallback and does not replace a colour offered before.
      if (is_inverse(region) && page_colour_ == no_colour) page_colour_ = black_colour;
    } else if (!candidate.frame.is_empty()) {
      page_.InsertFrame(page_.FrameCount(), make_frame(region, candidate.frame));
    }
  }

  void set_page_colour() {
    // A single form zone over the whole page overrules whatever colour the boxes offered.
    if (page_.OCRZoneCount() == 1 && is_whole_page_form(page_.OCRZone(0))) page_colour_ = page_.OCRZone(0).colour;
    if (!is_palette_page()) page_.SetPageColor(is_colour(page_colour_) ? page_colour_ : white_colour);
  }

 private:
  static int border_width(const POLY_REGN& region) { return region.type == REGN_TYPE::BOXR ? region.unit_width : 0; }

  bool is_palette_page() const { return page_.GetImage(IMAGEINDEX::palette) != nullptr; }
  bool has_colour(const POLY_REGN& region) const {
    return keep_colour_ && (palette_ || is_palette_page()) && region.color() != no_outline_color;
  }
  bool is_inverse(const POLY_REGN& region) const {
    return keep_colour_ && region.type == REGN_TYPE::BOXR && region.region_flag(REGN_FLAGS::inverse);
  }
  bool covers_page(const tagRECT& frame) const {
    return nearly_fills(frame, image_.bounds(), image_.resolution(), page_edge_divisor);
  }
  bool is_whole_page_form(const CZone& zone) const {
    return zone.type == ZONETYPE::form && zone.rects().size() == 1 && zone.bounds() == image_.bounds();
  }

  void offer_page_colour(const POLY_REGN& region) {
    const Colour colour = color_from_index(palette_, region.color());
    // A white box is passed over, so that it cannot replace a colour from an earlier box. Among
    // the others the last one wins.
    if (colour != white_colour || cpparse_debuglikeop) page_colour_ = colour;
  }

  Colour fill_colour(const POLY_REGN& region) const {
    if (has_colour(region)) return color_from_index(palette_, region.color());
    return is_inverse(region) ? black_colour : white_colour;
  }

  Colour border_colour(const POLY_REGN& region) const {
    // Without a colour of its own the border contrasts with the fill: white around an inverse box,
    // black around a plain one.
    if (!has_colour(region)) return is_inverse(region) ? white_colour : black_colour;
    return region.border_colour == no_outline_color ? black_colour : color_from_index(palette_, region.border_colour);
  }

  CELL_INFO make_frame(const POLY_REGN& region, const tagRECT& rect) {
    CELL_INFO frame;
    frame.rect = rect;
    frame.fill = fill_colour(region);
    frame.flags.set(FrameFlag::tagged, region.region_flag(REGN_FLAGS::tagged));
    // Must be set before the border lines are sought, since any flag widens the slack at their
    // ends.
    if (region.flag(POLY_FLAGS::square_piece)) frame.flags.set({FrameFlag::tagged, FrameFlag::from_outline});

    const int width = border_width(region);
    frame.left = frame.top = frame.right = frame.bottom =
        width == 0 ? Border{.colour = no_colour}
                   : Border{LineStyle::single, static_cast<std::uint8_t>(width), border_colour(region)};
    // line_along_edge measures in the resolution of the bilevel image, so lines are sought only
    // where there is one.
    if (width != 0 && page_.GetImage(IMAGEINDEX::bilevel)) adopt_border_lines(frame, page_, line_rows_);
    return frame;
  }

  CPage& page_;
  const CImage& image_;
  const Palette* palette_;
  const bool keep_colour_;
  const BandIndex& line_rows_;
  Colour page_colour_ = no_colour;
};

}  // namespace

void add_frames(POLY_BASE_ILIST& non_text_regions, const Palette* palette, CPage& page, RetainColour retain) {
  if (non_text_regions.empty()) {
    const bool stays_dark = retain == RetainColour::light_on_dark && page.GetPageColor() == black_colour;
    // Without regions the page becomes white, except where its own colours are kept, or where
    // light on dark is kept and the page is already black.
    if (retain != RetainColour::own_colours && !stays_dark) page.SetPageColor(white_colour);
    return;
  }
  const CImage* image = ImgGetImg(page, IMAGEINDEX::recognition);
  if (!image) {
    // Leaves before anything is changed: no frames are added and the page keeps its colour.
    kRecSetError(RECERR::no_image);
    return;
  }

  std::vector<FRAME_CAND> candidates;
  for (const POLY_REGN& region : only<POLY_REGN>(non_text_regions)) {
    if (const auto candidate = make_frame_record(region, retain != RetainColour::none && palette)) {
      candidates.push_back(*candidate);
    }
  }
  fit_frames_to_zones(page, candidates, palette);
  const BandIndex line_rows = rows_of_lines(page);
  // Comes after the fitting, so the edges compared with the rules are the final ones.
  drop_thick_rules(candidates, page, line_rows);

  FrameWriter writer(page, *image, palette, retain, line_rows);
  for (const FRAME_CAND& candidate : candidates) {
    if (!candidate.dropped) writer.write(candidate);
  }
  writer.set_page_colour();
}

}  // namespace zelk
