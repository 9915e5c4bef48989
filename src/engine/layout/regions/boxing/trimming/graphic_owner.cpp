// A drawing is known by bands of rows, which take in the white around its ink. Where a line of text meets a band, the
// band is cut back to the ink, and the white that is left between the two becomes a margin that neither grows into.
#include "engine/layout/regions/boxing/trimming/graphic_owner.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "engine/geometry/outline/chain_outline.h"
#include "engine/layout/records/region_lines.h"
#include "engine/layout/records/region_relations.h"
#include "engine/layout/regions/boxing/bands.h"
#include "engine/layout/regions/boxing/trimming/swallowing.h"
#include "engine/layout/regions/boxing/tunables.h"

namespace zelk {
namespace {

// Kept as a double, because the product of four counts that is held against it can be larger than
// an int.
constexpr double max_work = 60'000'009'999;
constexpr int line_clearance = 2;

// The rows of one column that are free of a graphic's ink.
struct Clearing {
  int x;
  int top;
  int bottom;

  // All four comparisons are strict: a box whose side lies exactly on x, or that ends exactly at
  // the top row, does not enter.
  bool is_entered_by(const I2BOX& box) const {
    return box.left < x && x < box.right && box.top < bottom && top < box.bottom;
  }
};

// Children are tested against the clearing as it shrinks, so those beyond the rows already found
// are skipped. Text is passed over, since its letters must not close the gap. The walk goes down
// only into regions that hold the point; other shapes are asked directly where they cross the
// column.
void narrow_by_children(const POLY_BASE& node, I2COORD point, Clearing& clearing) {
  for (const POLY_BASE& child : node.children) {
    if (!clearing.is_entered_by(child.box)) continue;
    const auto* region = child.as<POLY_REGN>();
    if (region && region->type == REGN_TYPE::TEXT) continue;
    if (region && region->box.contains(point)) {
      if (!counts_as_solid(*region)) region->split_extent(point, clearing.top, clearing.bottom);
      narrow_by_children(child, point, clearing);
    } else if (const auto* chain = child.as<POLY_STEP>()) {
      chain->split_extent(point, clearing.top, clearing.bottom);
    } else if (const auto* polygon = child.as<POLY_VECT>()) {
      polygon->split_extent(point, clearing.top, clearing.bottom);
    }
  }
}

Clearing content_rows_around(const POLY_REGN& graphic, I2COORD point) {
  // Starts one row outside the box at both ends. With a box from 100 to 300 the clearing begins as
  // 99 to 301, so where no ink crosses the column the full height of the box stays inside it.
  Clearing clearing{point.x, graphic.box.top - 1, graphic.box.bottom + 1};
  if (counts_as_solid(graphic)) graphic.split_extent(point, clearing.top, clearing.bottom);
  narrow_by_children(graphic, point, clearing);
  return clearing;
}

// It may swallow all the text in the clearing.
bool graphic_covers_text_column(const POLY_REGN& graphic, const Clearing& clearing, const TidyPage& page) {
  // A text sibling counts only if one of its lines enters the clearing; a box that merely reaches
  // across is not enough. The costlier question to graphic_may_swallow() comes last. The graphic
  // must have a parent.
  for (const POLY_REGN& text : only<POLY_REGN>(graphic.parent->children)) {
    if (text.type == REGN_TYPE::TEXT && clearing.is_entered_by(text.box) &&
        std::ranges::any_of(text.textlines, [&](const TEXT_LINE& line) { return clearing.is_entered_by(line.box); }) &&
        !graphic_may_swallow(graphic, text, page)) {
      return false;
    }
  }
  return true;
}

// A band is left in two only where one part is a sliver, such as the side of a frame around the text.
void part_band(POLY_REGN& graphic, TEXT_LINE& left, int x, const I2BOX& text_line) {
  // `left` keeps the columns before x and `right` gets the rest. Either may come out without
  // width. Until it is put in the list, `right` belongs to this function and goes away on return.
  std::unique_ptr<TEXT_LINE> right = split_box_line_at(graphic, left, x);
  // Each limit may reach up to the text, but never cuts into the part's own box. For text from 100
  // to 200, a right part that starts at 230 gets the limit 200, and one that starts at 190 keeps
  // 190.
  right->left_limit = std::min(right->box.left, text_line.right);
  left.right_limit = std::max(left.box.right, text_line.left);
  if (!has_width(right->box)) return;

  const bool left_is_sliver = left.box.width() < min_band_size(graphic);
  const bool right_is_sliver = right->box.width() < min_band_size(graphic);
  if (has_width(left.box) && (left_is_sliver || right_is_sliver)) {
    // A wide part may grow as far as the sliver's limit. With text from 100 to 200, a wide left
    // part that ends at 90 and a sliver from 230 to 235, the left limit goes from 100 to 200. If
    // both are slivers, each keeps its own side of the text.
    if (!left_is_sliver) left.right_limit = right->left_limit;
    if (!right_is_sliver) right->left_limit = left.right_limit;
    graphic.textlines.at(&left).append(std::move(right));
    return;
  }
  // From here on the band stays a single one. If only the right part has width, the band takes
  // over its left side as well; if both have, they are joined again with the outer edges and
  // limits.
  if (!has_width(left.box)) {
    left.box.left = right->box.left;
    left.left_edge = right->left_edge;
    left.left_limit = right->left_limit;
  }
  left.box.right = right->box.right;
  left.right_edge = right->right_edge;
  left.right_limit = right->right_limit;
}

void split_lines_around_column(POLY_REGN& graphic, const Clearing& clearing, const I2BOX& text_line) {
  if (clearing.bottom <= clearing.top) return;
  // A box without width: the bare column, from the first to the last free row.
  const I2BOX rows(clearing.x, clearing.top, clearing.x, clearing.bottom);
  const auto spans = [&](const TEXT_LINE& band) { return band.left_edge < clearing.x && clearing.x < band.right_edge; };
  for (TEXT_LINE* band : graphic.textlines.pointers()) {
    if (spans(*band)) cut_region_line_at_box(graphic, *band, rows);
  }
  // The pointers are fetched again, so that bands cut off by the first loop are seen too. Only
  // those that lie wholly in the clearing are parted, as the others have ink in this column.
  for (TEXT_LINE* band : graphic.textlines.pointers()) {
    if (spans(*band) && band->box.top >= rows.top && band->box.bottom <= rows.bottom) {
      part_band(graphic, *band, clearing.x, text_line);
    }
  }
  // survey_line() finds its place again by top and left, which relies on this order.
  sort_region_lines(graphic.textlines);
}

// The white space between the lines of two regions that stand side by side.
struct Channel {
  int min_gap = max_coordinate;
  int left_bank = -max_coordinate;
  int right_bank = max_coordinate;

  // Keeps the narrowest gap of a single pair as well as the innermost banks of all pairs. Pairs of
  // 100|120 and 115|140 have gaps of 20 and 25, but the banks end at 115 and 120, which leaves 5.
  void add(const I2BOX& left, const I2BOX& right) {
    min_gap = std::min(min_gap, right.left - left.right);
    left_bank = std::max<int>(left_bank, left.right);
    right_bank = std::min<int>(right_bank, right.left);
  }
  // A line just above or below narrows it too, unless it lies right across.
  void narrow_from_left(const I2BOX& box) {
    // With the bank at 100 and a smallest gap of 20, a line that ends at 110 moves the bank there,
    // while one that ends at 130 is ignored.
    if (box.right > left_bank && box.right - left_bank < min_gap) left_bank = box.right;
  }
  void narrow_from_right(const I2BOX& box) {
    if (box.left < right_bank && right_bank - box.left < min_gap) right_bank = box.left;
  }
  int margin() const {
    // Boxes that overlap give a negative gap, which becomes a margin of 0. A gap of 5 gives 3,
    // after the clearance of 2.
    return std::min<int>(std::max(std::min(right_bank - left_bank, min_gap) - line_clearance, 0),
                         boxize_max_line_margin);
  }
};

// The lines of one region next to the rows that it shares with the other.
struct Fringe {
  std::optional<I2BOX> above;
  std::optional<I2BOX> below;
  bool met = false;

  void narrow(Channel& on_its_left, Channel& on_its_right) const {
    for (const std::optional<I2BOX>& line : {above, below}) {
      // Neighbouring lines matter only if the two regions share rows at all.
      if (!met || !line) continue;
      on_its_right.narrow_from_left(*line);
      on_its_left.narrow_from_right(*line);
    }
  }
};

// How the lines of a region lie to the bands of one sibling.
class Encounter {
 public:
  Encounter(POLY_REGN& region, POLY_REGN& sibling, const TidyPage& page)
      : region_(region), sibling_(sibling), page_(page) {}

  // False when the sibling turns out to be a graphic that surrounds the region and may swallow it.
  bool survey() {
    // The bands must run from top to bottom, because survey_line() stops at the first one that
    // starts below the line. The survey has to come before the margins are asked for or the limits
    // moved, as it fills the channels.
    sort_region_lines(sibling_.textlines);
    for (const TEXT_LINE& line : region_.textlines) {
      if (rows_meet(line.box, sibling_.box)) {
        own_.met = true;
        own_.below.reset();
        if (!survey_line(line.box)) return false;
      } else if (!own_.met) {
        own_.above = line.box;
      } else if (!own_.below) {
        own_.below = line.box;
      }
    }
    own_.narrow(left_, right_);
    // The sides are swapped, since what lies to the right of the sibling is the channel on the
    // region's left.
    other_.narrow(right_, left_);
    return true;
  }

  bool has_conflict() const { return conflict_; }
  int min_margin() const { return std::min(left_.margin(), right_.margin()); }

  void move_limits_apart() {
    for (TEXT_LINE& line : region_.textlines) {
      if (!rows_meet(line.box, sibling_.box)) continue;
      for (TEXT_LINE& band : sibling_.textlines) {
        if (rows_meet(band.box, line.box) && has_width(band.box)) move_limits_apart(line, band);
      }
    }
  }

 private:
  bool sibling_is_drawing() const { return is_graphic_or_nonblock(sibling_); }
  // A `rectangular` sibling has a claim to its box, so its bands are not cut at the line and their
  // limits stay.
  bool sibling_gives_way() const { return !sibling_.region_flag(REGN_FLAGS::rectangular); }

  bool survey_line(const I2BOX& line) {
    TEXT_LINE_LIST& bands = sibling_.textlines;
    if ((sibling_is_drawing() || sibling_.type == REGN_TYPE::CTAB) && sibling_gives_way()) {
      cut_region_lines_at_box(sibling_, line);
    }
    TEXT_LINE_IT band = bands.begin();
    for (; band && band->box.bottom <= line.top; ++band) other_.above = band->box;
    for (; band && band->box.top < line.bottom; ++band) {
      // A copy, because make_room_for() may change the band or put others in its place.
      const I2BOX box = band->box;
      if (!rows_meet(box, line) || !has_width(box)) continue;
      other_.met = true;
      if (box.left < line.left && box.right > line.right && sibling_is_drawing()) {
        if (!make_room_for(line)) return false;
        // After the bands were parted and sorted, the walk is taken up by position, at the first
        // band past the old top and left. The strict comparison keeps it from stopping at the same
        // position again.
        band = std::ranges::find_if(bands, [&](const TEXT_LINE& next) {
          return std::pair(next.box.top, next.box.left) > std::pair(box.top, box.left);
        });
        if (!band) break;
      }
      if (box.left < line.left) left_.add(band->box, line);
      note_right_side(line, band->box);
    }
    // Overwritten for each line, so that in the end it tells what follows the last one; empty when
    // the bands have run out.
    other_.below = band ? std::optional(band->box) : std::nullopt;
    return true;
  }

  bool make_room_for(const I2BOX& line) {
    const Clearing clearing = content_rows_around(sibling_, line.centre());
    // Only text can end the survey here. For other regions, or when some text in the clearing has
    // to stay, the graphic's bands are opened around the line instead.
    if (region_.type == REGN_TYPE::TEXT && is_graphic(sibling_) &&
        graphic_covers_text_column(sibling_, clearing, page_)) {
      return false;
    }
    split_lines_around_column(sibling_, clearing, line);
    return true;
  }

  void note_right_side(const I2BOX& line, const I2BOX& band) {
    if (band.right > line.right) {
      right_.add(line, band);
    } else if (band.left >= line.left) {
      conflict_ |= band.v_overlap(line) > std::min<int>({band.height() / 2, line.height() / 2, boxize_graphic_reach});
    }
  }

  void move_limits_apart(TEXT_LINE& line, TEXT_LINE& band) const {
    const I2BOX& own = line.box;
    const I2BOX& other = band.box;
    // Each side keeps the margin from the other's box. With a line that ends at 200, a band that
    // starts at 230 and a margin of 8, the line's limit drops to 222 and the band's left limit
    // rises to 208. Limits are only ever tightened, and not past the box they belong to.
    const int left = left_.margin();
    const int right = right_.margin();
    if (other.right > own.right && other.left - right < line.right_limit) {
      line.right_limit = std::max<int>(other.left - right, own.right);
    } else if (own.right > other.right && own.left - left < band.right_limit && sibling_gives_way()) {
      band.right_limit = std::max<int>(own.left - left, other.right);
    }
    if (other.left < own.left && other.right + left > line.left_limit) {
      line.left_limit = std::min<int>(other.right + left, own.left);
    } else if (own.left < other.left && own.right + right > band.left_limit && sibling_gives_way()) {
      band.left_limit = std::min<int>(own.right + right, other.left);
    }
  }

  POLY_REGN& region_;
  POLY_REGN& sibling_;
  const TidyPage& page_;
  Channel left_;  // Of the region.
  Channel right_;
  Fringe own_;
  Fringe other_;
  bool conflict_ = false;  // A band lies right on a line.
};

bool lies_between_bands(const I2BOX& box, const POLY_REGN& graphic) {
  bool above = false;
  bool below = false;
  for (const TEXT_LINE& band : graphic.textlines) {
    // Only bands that share columns with the box count as lying above or below it.
    if (band.box.h_overlap(box) <= 0) continue;
    above |= band.box.top < box.top;
    below |= band.box.bottom > box.bottom;
  }
  return graphic.box.contains(box) && above && below;
}

bool is_too_much_work(const POLY_REGN& region, const POLY_REGN& sibling) {
  // The leading 1.0 turns the whole product into a double. A parent with 1000 children, 100 lines,
  // and a sibling with 1000 children and 1000 bands make 100,000,000,000, which is over the limit.
  return 1.0 * region.parent->children.size() * region.textlines.size() * sibling.children.size() *
             sibling.textlines.size() >
         max_work;
}

}  // namespace

POLY_REGN* find_owning_graphic(POLY_REGN& region, const TidyPage& page) {
  const bool may_be_owned = region.type == REGN_TYPE::TEXT || is_graphic(region);
  POLY_REGN* owner = nullptr;
  int best_margin = max_coordinate;
  any_overlapping_sibling(region, [&](POLY_REGN& sibling) {
    if (is_too_much_work(region, sibling)) {
      // Gives up altogether: an owner found earlier is dropped too, though the bands and limits of
      // the siblings already visited stay changed.
      owner = nullptr;
      return true;
    }
    Encounter encounter(region, sibling, page);
    if (!encounter.survey()) {
      // A graphic that surrounds the text wins at once over any that was merely close, and no
      // limits are moved for it.
      owner = &sibling;
      return true;
    }
    const int margin = encounter.has_conflict() ? 0 : encounter.min_margin();
    // A conflict counts as margin 0 and replaces any earlier owner. Otherwise the margin must beat
    // the best so far and be below the reach, so of two graphics at the same distance the first is
    // kept.
    const bool is_closest = encounter.has_conflict() || margin < std::min<int>(best_margin, boxize_graphic_reach);
    if (may_be_owned && is_graphic(sibling) && (is_closest || (!owner && lies_between_bands(region.box, sibling)))) {
      owner = &sibling;
      best_margin = margin;
    }
    // Done for each surveyed sibling, even one that cannot be the owner, since their lines must
    // keep apart all the same.
    encounter.move_limits_apart();
    return false;
  });
  return owner;
}

}  // namespace zelk
