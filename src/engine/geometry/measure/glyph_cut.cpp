// Looks for a round tip at the left or right of a glyph, and follows the ink inwards from it: a dot that has run into
// its neighbour swells, narrows to a link and swells again.

#include "engine/geometry/measure/glyph_cut.h"

#include <algorithm>
#include <cstdlib>
#include <span>
#include <vector>

#include "engine/geometry/measure/glyph_cut_debug.h"
#include "engine/geometry/measure/glyph_polygon.h"
#include "host/image/pixels.h"
#include "host/image/runs.h"

namespace zelk {
namespace {

// The edge of a tip is short: under these many glyph units for every 40 pixels of the glyph's height.
constexpr int height_per_size_step = 40;
constexpr int short_edge_width = 65;
constexpr int short_edge_height = 50;
constexpr int vertices_to_notch = 7;

// How far from the sides of the box a tip may be, in pixels.
constexpr int left_tip_reach = 8;
constexpr int right_tip_reach = 6;
constexpr int top_tip_reach = 10;
constexpr int bottom_tip_reach = 12;

// The thickest link, as a share of the bodies on either side, that is pinched from both sides or from one.
constexpr double max_waist_share = 0.7;
constexpr double max_notch_share = 0.4;
constexpr double max_dot_aspect = 1.5;

constexpr std::size_t max_runs_per_column = 5;
constexpr int min_columns_beside_cut = 4;
constexpr int max_rows_to_link = 10;
constexpr int run_reach_above = 4;
constexpr int run_reach_below = 5;

enum class LinkKind { waist, notch_above, notch_below };

// The vertical runs of ink of a glyph, in page coordinates. One-pixel gaps are closed.
class ColumnRuns {
 public:
  explicit ColumnRuns(const POLY_STEP& outline) : left_(outline.box.left), columns_(outline.box.width()) {
    const I2BOX& box = outline.box;
    PIXELS image(box.width() + 1, box.height(), 1);
    outline.render(0, 0, image);
    for (int x = 0; x < box.width(); ++x) {
      std::vector<PixelRun>& column = columns_[x];
      for (const PixelRun run : GetVertRuns(*image.get_cimage(), x, 0, box.height())) {
        if (!column.empty() && column.back().end + 1 == box.top + run.start) {
          column.back().end = box.top + run.end;
        } else if (column.size() < max_runs_per_column) {
          column.push_back({box.top + run.start, box.top + run.end});
        }
      }
    }
  }

  // The only run near the point, or else the one whose middle is nearest.
  std::optional<PixelRun> run_at(I2COORD point) const {
    const std::span<const PixelRun> runs = column(point.x);
    if (runs.empty()) return std::nullopt;
    const auto is_near = [&](PixelRun run) {
      return run.end - 1 > point.y - run_reach_above && run.start <= point.y + run_reach_below;
    };
    if (std::ranges::count_if(runs, is_near) == 1) return *std::ranges::find_if(runs, is_near);
    return std::ranges::min(runs, {}, [&](PixelRun run) { return std::abs(run.start + run.end - 1 - 2 * point.y); });
  }

  // The run of column x that carries a neighbouring run on; none where the ink ends or forks.
  std::optional<PixelRun> continuation(int x, PixelRun neighbour) const {
    const std::span<const PixelRun> runs = column(x);
    const auto touches = [&](PixelRun run) { return run.start <= neighbour.end && neighbour.start <= run.end; };
    if (std::ranges::count_if(runs, touches) != 1) return std::nullopt;
    return *std::ranges::find_if(runs, touches);
  }

 private:
  std::span<const PixelRun> column(int x) const {
    if (x < left_ || x - left_ >= std::ssize(columns_)) return {};
    return columns_[x - left_];
  }

  int left_;
  std::vector<std::vector<PixelRun>> columns_;
};

class GLYPH_CUT_DESC {
 public:
  explicit GLYPH_CUT_DESC(const POLY_STEP& outline)
      : outline_(outline), box_(outline.box), polygon_(glyph_polygon(outline)) {
    for (int i = 0; i < std::ssize(polygon_) && !link_; ++i) {
      const std::optional<LinkKind> kind = is_tip(i) ? link_kind(i) : std::nullopt;
      if (kind) link_ = find_link(vertex(i), *kind);
      if (link_) middle_ = &polygon_[i];
    }
  }

  std::span<const GlyphVertex> polygon() const { return polygon_; }
  const GlyphVertex* middle() const { return middle_; }

  std::optional<GlyphCut> find_cut() const {
    if (!link_ || !is_clear_of_sides(link_->x)) return std::nullopt;
    const std::optional<PixelRun> run = columns_->run_at(*link_);
    if (!run || std::abs(run->start - link_->y) > max_rows_to_link) return std::nullopt;
    GlyphCut cut{link_->x, run->start, run->end - 1};
    for (const int x : {link_->x - 1, link_->x + 1}) {
      const std::optional<PixelRun> beside = columns_->continuation(x, *run);
      if (beside && is_clear_of_sides(x) && beside->length() <= cut.bottom - cut.top)
        cut = {x, beside->start, beside->end - 1};
    }
    return cut;
  }

 private:
  const GlyphVertex& vertex(int i) const {
    const int count = static_cast<int>(polygon_.size());
    return polygon_[(i % count + count) % count];
  }

  static bool is_on_left(const GlyphVertex& tip) {
    return tip.heading == Heading::down || tip.heading == Heading::down_left;
  }
  bool is_clear_of_sides(int x) const { return std::min(x - box_.left, box_.right - x) >= min_columns_beside_cut; }

  bool is_tip(int i) const {
    const GlyphVertex& here = vertex(i);
    const GlyphVertex& next = vertex(i + 1);
    const int size = std::max(1, box_.height() / height_per_size_step);
    if (std::abs(here.edge.x) >= short_edge_width * size || std::abs(here.edge.y) >= short_edge_height * size)
      return false;
    if (here.heading == Heading::up || here.heading == Heading::down) return here.turn == -1 && next.turn < 0;
    return (here.heading == Heading::up_right || here.heading == Heading::down_left) && here.turn < 0 &&
           next.turn == -2;
  }

  bool has_notch(int tip, int direction) const {
    for (int k = 1; k <= vertices_to_notch; ++k) {
      if (vertex(tip + direction * k).turn > 0) return true;
    }
    return false;
  }

  // A link that is pinched from one side only lies along the top or the bottom of the glyph.
  std::optional<LinkKind> link_kind(int tip) const {
    const bool on_left = is_on_left(vertex(tip));
    const I2COORD at = vertex(tip).pixel().rounded();
    if (on_left ? at.x - box_.left > left_tip_reach : box_.right - at.x > right_tip_reach) return std::nullopt;
    // The outline comes to a left tip from above, and to a right tip from below.
    const bool above = has_notch(tip, on_left ? -1 : 1);
    const bool below = has_notch(tip, on_left ? 1 : -1);
    if (above && below) return LinkKind::waist;
    if (above && box_.bottom - at.y <= bottom_tip_reach) return LinkKind::notch_above;
    if (below && at.y - box_.top <= top_tip_reach) return LinkKind::notch_below;
    return std::nullopt;
  }

  // The top of the thinnest run between the dot at the tip and the body behind it.
  std::optional<I2COORD> find_link(const GlyphVertex& tip, LinkKind kind) {
    if (!columns_) columns_.emplace(outline_);
    const double max_share = kind == LinkKind::waist ? max_waist_share : max_notch_share;
    const int inwards = is_on_left(tip) ? 1 : -1;
    const I2COORD at = tip.pixel().rounded();
    const int first = std::clamp<int>(at.x + inwards, box_.left, box_.right - 1);

    int dot_thickness = 0;
    int link_thickness = 0;
    std::optional<I2COORD> link;
    std::optional<PixelRun> run = columns_->run_at({first, at.y});
    for (int x = first; run; x += inwards, run = columns_->continuation(x, *run)) {
      const int thickness = run->length();
      if (link && link_thickness <= max_share * thickness) return link;
      if (!link) dot_thickness = std::max(dot_thickness, thickness);
      const int distance = std::abs(x - first);
      if (distance > 2 * max_dot_aspect * dot_thickness) break;
      const bool is_thinner = link ? thickness < link_thickness : thickness <= max_share * dot_thickness;
      if (is_thinner && distance <= max_dot_aspect * dot_thickness) {
        link = I2COORD(x, run->start);
        link_thickness = thickness;
      }
    }
    return std::nullopt;
  }

  const POLY_STEP& outline_;
  I2BOX box_;
  std::vector<GlyphVertex> polygon_;
  std::optional<ColumnRuns> columns_;  // Made when first needed.
  const GlyphVertex* middle_ = nullptr;
  std::optional<I2COORD> link_;
};

}  // namespace

std::optional<GlyphCut> find_glyph_cut(const POLY_STEP& outline, const CImage& page_image) {
  const GLYPH_CUT_DESC glyph(outline);
  const std::optional<GlyphCut> cut = glyph.find_cut();
  if (enable_arabic_write && !glyph.polygon().empty())
    glyph_cut_desc_dump(page_image, glyph.polygon(), glyph.middle(), cut);
  return cut;
}

}  // namespace zelk
