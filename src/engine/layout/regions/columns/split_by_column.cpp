// A region that reaches into two columns is cut around the taller one, by the centres of its clumps. The pieces get new
// lines and may be cut again. A heading or an inset that belongs across the gutter stays whole.
#include "engine/layout/regions/columns/split_by_column.h"

#include <algorithm>
#include <optional>
#include <vector>

#include "engine/layout/records/region_lines.h"
#include "engine/layout/records/region_record.h"
#include "engine/layout/records/region_relations.h"
#include "engine/layout/regions/rebox.h"
#include "engine/layout/regions/split_join.h"
#include "engine/model/clump/candidate.h"
#include "host/base/arithmetic.h"

namespace zelk {
namespace {

constexpr int max_shared_gutter = 99;
constexpr int column_slack = 5;
constexpr int contested_size = 10;
constexpr double xheight_ratio = 1.8;
constexpr double symmetry_ratio = 1.1;
constexpr int centred_margin_xheights = 4;

// Line numbers in the gutter belong to neither column, which then get only a sliver of it.
int gutter_gap_width(const I2BOX& left, const I2BOX& right, const TidyPage& page) {
  const bool holds_numbers = any_region(page.text, [&](const POLY_REGN& region) {
    return region.box.left > left.right && region.box.right < right.left && region.box.v_overlap(left) > 0 &&
           reads_as_numbers(region);
  });
  // At 300 dpi the sliver is 10. Without numbers the whole gap counts: boxes that lie apart have a
  // negative overlap, which is its width.
  return holds_numbers ? page.dpi / 30 : -left.h_overlap(right);
}

I2BOX widened_into_gutter(const POLY_BASE& column, const TidyPage& page) {
  const I2BOX& box = column.box;
  const I2BOX* nearest = nullptr;
  for (const POLY_BASE& other : page.columns) {
    if (&other == &column || other.box.v_overlap(box) <= 0) continue;
    if (!nearest || box.h_overlap(other.box) > box.h_overlap(*nearest)) nearest = &other.box;
  }
  const int gap = nearest ? -box.h_overlap(*nearest) : 0;
  if (gap < 1 || gap > max_shared_gutter) return box;
  // A gutter of 40 gives 19 to the left column and 20 to the right one, so the widened boxes stay
  // one pixel apart.
  return box.left < nearest->left ? box.grown(gutter_gap_width(box, *nearest, page) / 2 - 1, 0)
                                  : box.grown(gutter_gap_width(*nearest, box, page) / 2, 0);
}

// Tallest first.
std::vector<I2BOX> widened_columns(const TidyPage& page) {
  std::vector<I2BOX> columns;
  for (const POLY_BASE& column : page.columns) columns.push_back(widened_into_gutter(column, page));
  // cutting_column relies on this order to find the tallest candidate at the front.
  std::ranges::stable_sort(columns, std::greater(), &I2BOX::height);
  return columns;
}

// Centres decide, so a letter that pokes over an edge does not. A piece that was cut off has no
// lines yet, only loose clumps, hence the second loop.
I2BOX box_of_centres(const POLY_REGN& region) {
  I2BOX centres;
  for (const BK_LINE& line : bk_lines(region.textlines)) {
    for (const CLUMP& clump : line.clumps) centres |= clump.box.centre();
  }
  for (const CLUMP& clump : region.clumps) centres |= clump.box.centre();
  return centres;
}

std::vector<const TEXT_LINE*> lines_in_column(const POLY_BASE_ILIST& text, const I2BOX& column) {
  std::vector<const TEXT_LINE*> lines;
  for (const POLY_REGN& region : only<POLY_REGN>(text)) {
    if (!column.grown(column_slack, column_slack).contains(region.box)) continue;
    for (const TEXT_LINE& line : region.textlines) lines.push_back(&line);
  }
  return lines;
}

// Only lines that share rows are compared: x-heights of 20 and 40 refuse the cut, as a heading
// beside body text would. A piece without lines passes.
bool column_heights_compatible(const POLY_BASE_ILIST& text, const POLY_REGN& region, const I2BOX& column) {
  for (const TEXT_LINE* line : lines_in_column(text, column)) {
    if (line->box.v_overlap(region.box) <= 0) continue;
    for (const TEXT_LINE& own : region.textlines) {
      if (own.box.v_overlap(line->box) > 0 && !approximately_equal(own.xheight, line->xheight, xheight_ratio)) {
        return false;
      }
    }
  }
  return true;
}

// The space that the lines of two columns leave around the centres. It has none on a side without such a line.
I2BOX free_box_between_columns(const POLY_BASE_ILIST& text, const I2BOX& left, const I2BOX& right,
                               const I2BOX& centres) {
  I2BOX free(0, 0, max_coordinate, max_coordinate);
  for (const bool on_right : {true, false}) {
    for (const TEXT_LINE* line : lines_in_column(text, on_right ? right : left)) {
      const I2BOX& box = line->box;
      // Lines above or below limit the space only if they reach over or under the centres; those
      // beside them do so without that condition.
      const bool shares_columns = on_right ? box.left < centres.right : box.right > centres.left;
      if (box.top >= centres.bottom) {
        if (shares_columns) free.bottom = std::min(free.bottom, box.top);
      } else if (box.bottom <= centres.top) {
        if (shares_columns) free.top = std::max(free.top, box.bottom);
      } else if (on_right) {
        free.right = std::min(free.right, box.left);
      } else {
        free.left = std::max(free.left, box.right);
      }
    }
  }
  // A side that no line has limited falls back to the centres, which leaves no room there, so
  // is_centred_inset then refuses.
  if (free.left == 0) free.left = centres.left;
  if (free.top == 0) free.top = centres.top;
  if (free.right == max_coordinate) free.right = centres.right;
  if (free.bottom == max_coordinate) free.bottom = centres.bottom;
  return free;
}

// As a quotation is that two columns flow around.
bool is_centred_inset(const POLY_BASE_ILIST& text, const POLY_REGN& region, const I2BOX& centres, const I2BOX& left,
                      const I2BOX& right) {
  // The sums are twice the middles: centres from 300 to 500 between columns from 100 to 720
  // compare 800 with 820.
  if (region.textlines.empty() || !approximately_equal(left.width(), right.width(), symmetry_ratio) ||
      !approximately_equal(centres.left + centres.right, left.left + right.right, symmetry_ratio)) {
    return false;
  }
  const I2BOX free = free_box_between_columns(text, left, right, centres);
  const int min_room = std::min(
      {centres.left - free.left, centres.top - free.top, free.right - centres.right, free.bottom - centres.bottom});
  STAT_1D margins;
  for (const TEXT_LINE& line : region.textlines) margins.add(free.width() - line.box.width());
  return min_room > region.xheight && margins.mean() > centred_margin_xheights * region.xheight;
}

// The clumps have to leave the lines before these are cleared, or they would go with them. Of
// aside_flat only clumps that have groups are kept.
void dissolve_lines(POLY_REGN& region) {
  region.clumps.splice_back(region.noise_clumps);
  for (BK_LINE& line : bk_lines(region.textlines)) {
    region.clumps.splice_back(line.clumps);
    region.clumps.splice_back(line.aside_odd);
    region.clumps.splice_back(line.aside_flat.extract_if([](const CLUMP& clump) { return !clump.groups.empty(); }));
  }
  region.textlines.clear();
  ensure_bk_regn(region);
  forget_end_lines(region);
}

void fit_region_to_clumps(POLY_REGN& region) {
  I2BOX box;
  for (const CLUMP& clump : region.clumps) box |= clump.box;
  region.setup(box);
}

enum Place { above, below, to_the_left, to_the_right, within };

// Rows are tested first, so a point off a corner counts as above or below. The edges belong to the
// column.
Place place_of(I2COORD point, const I2BOX& column) {
  if (point.y < column.top) return above;
  if (point.y > column.bottom) return below;
  if (point.x > column.right) return to_the_right;
  return point.x < column.left ? to_the_left : within;
}

// The new regions stand before `region` in the tree.
std::vector<POLY_REGN*> cut_off_around(POLY_REGN& region, const I2BOX& column) {
  std::vector<POLY_REGN*> pieces;
  // What is left in `region` after the four passes lies within the column. A place without clumps
  // makes no piece.
  for (const Place place : {above, below, to_the_left, to_the_right}) {
    CLUMP_LIST clumps =
        region.clumps.extract_if([&](const CLUMP& clump) { return place_of(clump.box.centre(), column) == place; });
    if (clumps.empty()) continue;
    // The parent is there: may_split refuses regions without one.
    POLY_REGN& piece = *region.parent->children.at(&region).insert(make_region_part(region))->as<POLY_REGN>();
    for (CLUMP& clump : clumps) clump.move_region(piece);
    piece.clumps.splice_back(clumps);
    fit_region_to_clumps(piece);
    pieces.push_back(&piece);
  }
  return pieces;
}

// The cutting is recursive: split_region_by_columns hands its pieces to split_further, which cuts
// them again or files them in pieces_. The column boxes are fixed at the start. The page is held
// by reference and must outlive the splitter.
class ColumnSplitter {
 public:
  explicit ColumnSplitter(const TidyPage& page) : page_(page), columns_(widened_columns(page)) {}

  // Answers what came of the regions that were split. These have loose clumps and are no longer in the text list.
  POLY_BASE_ILIST split_all() {
    for (POLY_BASE_IIT it = page_.text.begin(); it;) {
      POLY_REGN& region = region_at(it);
      if (const std::optional<I2BOX> column = may_split(region) ? cutting_column(region) : std::nullopt) {
        // Taken out before the cut, so that erase moves the loop on and the pieces are compared
        // with the text without this region.
        it.erase();
        split_region_by_columns(region, *column);
      } else {
        ++it;
      }
    }
    return std::move(pieces_);
  }

 private:
  bool may_split(const POLY_REGN& region) const {
    if (is_forced_text(region) || region.region_flag(REGN_FLAGS::caption) || !region.parent) return false;
    if (page_.colour_parse && region.textlines.size() > 1) return false;
    const auto is_straddled = [&](const I2BOX& c) { return c.overlaps(region.box) && !c.contains(region.box); };
    return std::ranges::count_if(columns_, is_straddled) >= 2;
  }

  bool is_contested(const I2BOX& column, const I2BOX& centres) const {
    return std::ranges::any_of(columns_, [&](const I2BOX& other) {
      // The column is told from the others by its address, so the caller must pass an element of
      // columns_, not a copy.
      return &other != &column && std::min(column.h_overlap(other), column.v_overlap(other)) > contested_size &&
             crosses_gap(column & other, centres);
    });
  }

  std::optional<I2BOX> cutting_column(const POLY_REGN& region) const {
    const I2BOX centres = box_of_centres(region);
    std::vector<I2BOX> candidates;
    int reached = 0;
    for (const I2BOX& column : columns_) {
      // A region whose centres one column holds is not cut, even if its box reaches over the edge.
      if (column.contains(centres)) return std::nullopt;
      if (!crosses_gap(column, centres)) continue;
      ++reached;
      // Contested columns still count as reached, but the region is not cut around them.
      if (!is_contested(column, centres)) candidates.push_back(column);
    }
    if (reached < 2 || candidates.empty()) return std::nullopt;

    // Copied before the sort by left edge moves it.
    const I2BOX tallest = candidates.front();
    std::ranges::stable_sort(candidates, {}, &I2BOX::left);
    for (const I2BOX& column : {candidates.front(), candidates.back(), tallest}) {
      if (!column_heights_compatible(page_.text, region, column)) return std::nullopt;
    }
    const bool lies_on_two = reached == 2 && candidates.size() == 2;
    if (lies_on_two && is_centred_inset(page_.text, region, centres, candidates[0], candidates[1])) return std::nullopt;
    return tallest;
  }

  void split_region_by_columns(POLY_REGN& region, const I2BOX& column) {
    const I2BOX old_box = region.box;
    dissolve_lines(region);
    const std::vector<POLY_REGN*> pieces = cut_off_around(region, column);
    // No centre lay in the column, so nothing stays in the region; its children move up to the
    // parent and it is removed.
    if (region.clumps.empty()) {
      region.parent->add_children(region.children);
      take_from_list(&region);
    } else {
      ensure_bk_regn(region).set_flag(BKREG_SUBLINES_DONE, false);
      fit_region_to_clumps(region);
      // A region that kept its box is done; one whose box changed is measured against the columns
      // anew.
      if (region.box == old_box) {
        pieces_.push_back(&region);
      } else {
        split_further(region);
      }
    }
    for (POLY_REGN* piece : pieces) split_further(*piece);
  }

  void split_further(POLY_REGN& piece) {
    if (const std::optional<I2BOX> column = cutting_column(piece)) {
      split_region_by_columns(piece, *column);
    } else {
      pieces_.push_back(&piece);
    }
  }

  const TidyPage& page_;
  const std::vector<I2BOX> columns_;
  POLY_BASE_ILIST pieces_;
};

}  // namespace

void split_by_columns(const TidyPage& page) {
  POLY_BASE_ILIST pieces = ColumnSplitter(page).split_all();
  if (!pieces.empty()) {
    // The pieces come back with loose clumps and need lines before the text list takes them.
    make_lines_anew(pieces, page);
    page.text.splice_back(pieces);
  }
  if (page.colour_parse) renumber_regions_in_reading_order(page.text);
}

// Columns stacked above one another, a lone one and an empty list all answer true. A column shares
// rows with itself, hence the test on addresses.
bool determine_single_column(const POLY_BASE_LIST& columns) {
  return std::ranges::none_of(columns, [&](const POLY_BASE& a) {
    return std::ranges::any_of(columns, [&](const POLY_BASE& b) { return &a != &b && a.box.v_overlap(b.box) > 0; });
  });
}

}  // namespace zelk
