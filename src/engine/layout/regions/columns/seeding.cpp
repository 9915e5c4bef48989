/*
 * Grows columns out of wide text regions. estimate_columns takes the regions in list order as
 * seeds, lets a seed collect the regions that continue it, and then merges finished columns that
 * line up. Both steps feed a GrowingColumn, so the box and means that later candidates are
 * measured against change as members join, and the list order affects the result. The columns stay
 * in a list of their own, where find_column_below can search them, until move_columns_to_tree
 * empties it into the region tree.
 */
#include "engine/layout/regions/columns/seeding.h"

#include <algorithm>
#include <cstdlib>

#include "engine/layout/records/region_record.h"
#include "engine/layout/records/region_relations.h"
#include "engine/layout/regions/columns/estimate.h"
#include "engine/layout/regions/tunables.h"
#include "host/base/arithmetic.h"

namespace zelk {
namespace {

constexpr double long_region_width_share = 0.78;
constexpr double max_width_ratio = 1.6;
constexpr int max_gap_heights = 5;
// Of two columns, one above the other.
constexpr double min_stacked_width_ratio = 0.8334;
constexpr double max_stacked_width_ratio = 1.2;
constexpr double min_shared_width = 0.8;

struct PageRegions {
  const POLY_BASE_ILIST& text;
  const POLY_BASE_ILIST& other;
};

// The threshold is a share of the narrower box: at 0.8, widths of 500 and 300 need an overlap
// above 240. The floor of 0 keeps boxes that merely touch from passing when one has no width.
bool share_columns(const I2BOX& a, const I2BOX& b, double share) {
  return a.h_overlap(b) > std::max(0.0f, dblmuldbl(share, std::min(a.width(), b.width())));
}

// One matching edge or centre is enough. The added 1 keeps the tolerance positive at a ratio of 1;
// a ratio of 1.25 and a wider box of 400 allow differences up to 100.
bool are_aligned(const I2BOX& a, const I2BOX& b) {
  const int tolerance = static_cast<int>((regntidy_seed_alignment_ratio - 1) * std::max(a.width(), b.width()) + 1);
  return std::min({std::abs(a.left - b.left), std::abs(a.right - b.right), std::abs(a.centre_x() - b.centre_x())}) <
         tolerance;
}

// Text that is aligned with the target may serve as a stepping stone across the gap.
bool column_gap_blocked(const I2BOX& from, const I2BOX& target, double text_height, const PageRegions& page) {
  const I2BOX both = from | target;
  // Boxes at 100 to 300 and 360 to 500 leave a gap from 300 to 360. If they share rows, the two
  // limits change places, the height is negative and nothing can block.
  const I2BOX gap(both.left, std::min(from.bottom, target.bottom), both.right, std::max(from.top, target.top));
  if (gap.height() < 0) return false;
  const auto stands_in_gap = [&](const POLY_BASE& region) {
    return region.box.overlaps(gap) && !(region.box.overlaps(from) && region.box.overlaps(target));
  };
  if (std::ranges::any_of(page.other, stands_in_gap)) return true;

  const auto stone = std::ranges::find_if(
      page.text, [&](const POLY_BASE& region) { return region.box.overlaps(gap) && region.box.width() > text_height; });
  // Without a stone, text 20 high may be carried over a gap of up to 100. With one, only the first
  // that is found counts: it must hardly stick out of the gap sideways, be aligned with the target
  // and lie near `from`. The rest of the way is then tested from there.
  if (!stone) return gap.height() > max_gap_heights * text_height;
  const I2BOX& box = stone->box;
  return !approximately_equal(box.h_overlap(gap), box.width(), regntidy_seed_alignment_ratio) ||
         !are_aligned(box, target) || -from.v_overlap(box) >= max_gap_heights * text_height ||
         column_gap_blocked(box, target, text_height, page);
}

// Keeps a column's box and its means up to date as members join.
class GrowingColumn {
 public:
  // The column as it stands counts as one member, even if it was itself grown from several. With
  // an x-height of 20, a member of 26 brings the mean to 46 / 2 = 23.
  explicit GrowingColumn(POLY_REGN& column) : column_(column), heights_(column.xheight), widths_(column.unit_width) {}

  double summed_heights() const { return heights_; }

  void add(const POLY_REGN& member, double height, int width) {
    ++members_;
    heights_ += height;
    widths_ += width;
    column_.append_to_col(member);
    column_.setup(I2BOX(column_.box));
    column_.xheight = static_cast<float>(heights_ / members_);
    column_.unit_width = widths_ / members_;
  }

 private:
  POLY_REGN& column_;
  int members_ = 1;
  double heights_;
  int widths_;
};

// The limits follow the column as it grows: an x-height of 20 admits heights between 10 and 40,
// and a box 400 wide admits widths from 251 to 639.
bool continues_column(const POLY_REGN& column, const POLY_REGN& region, const PageRegions& page) {
  const double height = text_height_of(region);
  const int width = region.box.width();
  const bool like_height = height > column.xheight / 2.0 && height < 2 * column.xheight;
  const bool like_width = std::max(width, column.box.width()) < max_width_ratio * std::min(width, column.box.width());
  return region.parent == column.parent && like_height && like_width &&
         share_columns(column.box, region.box, regntidy_seed_overlap) && !rule_separates_regions(column, region) &&
         !column_gap_blocked(column.box, region.box, (column.xheight + height) / 2, page);
}

// Null when the region is too narrow, or the column too short.
std::unique_ptr<POLY_REGN> grow_column(const POLY_REGN& seed, int page_width, const PageRegions& page) {
  const float full_width = dblmuldbl(regntidy_seed_page_share, page_width);
  int lines = seed.textlines.size();
  // A region with twice the required lines may be narrower: where 1000 is full width, 780 will do.
  // It also needs no further members to be accepted at the end.
  const bool is_long = seed.box.width() >= long_region_width_share * full_width && lines >= 2 * regntidy_seed_min_lines;
  if (!is_long && seed.box.width() < full_width) return nullptr;

  auto column = std::make_unique<POLY_REGN>();
  column->setup(seed);
  column->type = REGN_TYPE::CCOLR;
  column->xheight = static_cast<float>(text_height_of(seed));
  column->unit_width = seed.box.width();
  GrowingColumn growing(*column);
  for (const POLY_REGN& region : only<POLY_REGN>(page.text)) {
    if (&region == &seed || !continues_column(*column, region, page)) continue;
    growing.add(region, text_height_of(region), region.box.width());
    lines += region.textlines.size();
  }
  return is_long || lines >= regntidy_seed_min_lines ? std::move(column) : nullptr;
}

bool line_up(const I2BOX& column, const I2BOX& other) {
  const double width_ratio = static_cast<double>(other.width()) / std::max(column.width(), 1);
  return share_columns(column, other, regntidy_seed_overlap) && width_ratio > min_stacked_width_ratio &&
         width_ratio < max_stacked_width_ratio;
}

void merge_stacked_columns(POLY_REGN& column, POLY_BASE_LIST& columns, const PageRegions& page) {
  GrowingColumn growing(column);
  for (POLY_BASE* node : columns.pointers()) {
    const POLY_REGN& other = *node->as<POLY_REGN>();
    if (&other == &column || !line_up(column.box, other.box) || rule_separates_regions(column, other)) continue;
    const double text_height = (growing.summed_heights() + other.xheight) / 1.5;
    if (column_gap_blocked(column.box, other.box, text_height, page)) continue;
    growing.add(other, other.xheight, other.unit_width);
    columns.erase(node);
  }
}

bool holds(const POLY_REGN& outer, const POLY_REGN& inner) { return outer.box.contains(inner.box) && inner < outer; }

POLY_REGN* deepest_holder(const POLY_REGN& column, POLY_BASE_LIST& nodes) {
  for (POLY_REGN& region : only<POLY_REGN>(nodes)) {
    if (!holds(region, column)) continue;
    POLY_REGN* deeper = deepest_holder(column, region.children);
    return deeper ? deeper : &region;
  }
  return nullptr;
}

void place_column_in_tree(std::unique_ptr<POLY_BASE> node, POLY_BASE_LIST& tree) {
  POLY_REGN& column = *node->as<POLY_REGN>();
  POLY_REGN* holder = deepest_holder(column, tree);
  if (!holder) return;
  // The members are taken out before the column is added, and only from the holder's direct
  // children. Children that are not regions stay with the holder.
  POLY_BASE_LIST members = holder->children.extract_if(
      [&](const POLY_BASE& child) { return child.is_region() && holds(column, *child.as<POLY_REGN>()); });
  holder->add_child(std::move(node))->add_children(members);
}

template <class Test>
POLY_REGN* nearest_column(POLY_BASE_LIST& columns, const POLY_REGN& from, const I2BOX& box, Test qualifies) {
  POLY_REGN* nearest = nullptr;
  for (POLY_REGN& other : only<POLY_REGN>(columns)) {
    if (&other == &from || !qualifies(other) || rule_separates_regions(from, other)) continue;
    // Boxes that are apart have a negative overlap, so the greatest is the nearest: -20 wins over
    // -50. A tie keeps the earlier one.
    if (!nearest || other.box.v_overlap(box) > nearest->box.v_overlap(box)) nearest = &other;
  }
  return nearest;
}

}  // namespace

void estimate_columns(int page_width, POLY_BASE_ILIST& text, POLY_BASE_LIST& columns, const POLY_BASE_ILIST& other) {
  const PageRegions page{text, other};
  for (POLY_REGN& region : only<POLY_REGN>(text)) ensure_bk_regn(region).compute_justification(region);
  for (const POLY_REGN& seed : only<POLY_REGN>(text)) {
    // A region inside an earlier column, including one the caller passed in, starts no column of
    // its own.
    if (std::ranges::any_of(columns, [&](const POLY_BASE& column) { return column.box.contains(seed.box); })) continue;
    if (auto column = grow_column(seed, page_width, page)) columns.push_back(std::move(column));
  }
  for (POLY_REGN& column : only<POLY_REGN>(columns)) merge_stacked_columns(column, columns, page);
}

void move_columns_to_tree(POLY_BASE_LIST& columns, POLY_BASE_LIST& tree) {
  while (!columns.empty()) place_column_in_tree(columns.pop_front(), tree);
}

POLY_REGN* find_column_below(POLY_BASE_LIST& columns, const POLY_REGN& column, const I2BOX& box) {
  POLY_REGN* below = nearest_column(columns, column, box, [&](const POLY_REGN& other) {
    return other.box.top >= box.top && other.box.bottom >= box.bottom &&
           share_columns(other.box, box, min_shared_width);
  });
  if (!below) return nullptr;
  const bool below_is_wider = below->box.width() > column.box.width();
  const I2BOX& wide = below_is_wider ? below->box : column.box;
  const I2BOX& narrow = below_is_wider ? column.box : below->box;
  // The wider of the two may span a pair. If it runs from 100 to 900, the narrow one to 480 and a
  // rival from 520 at the same height, the overlap of -40 shows them side by side, and the answer
  // is null.
  const POLY_REGN* rival = nearest_column(
      columns, column, wide, [&](const POLY_REGN& other) { return &other != below && other.box.h_overlap(wide) > 0; });
  return rival && rival->box.h_overlap(narrow) < 0 && rival->box.v_overlap(narrow) > 0 ? nullptr : below;
}

}  // namespace zelk
