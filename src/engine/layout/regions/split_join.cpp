#include "engine/layout/regions/split_join.h"

#include <span>
#include <vector>

#include "engine/layout/records/line_pairs.h"
#include "engine/layout/records/region_lines.h"
#include "engine/layout/records/region_relations.h"
#include "engine/layout/regions/rebox.h"
#include "engine/layout/regions/tunables.h"
#include "engine/layout/textlines/making/line_making.h"
#include "engine/layout/textlines/making/line_merging.h"
#include "engine/layout/textlines/making/row_order.h"

namespace zelk {
namespace {

// Lines that go on from each other become one when their regions are joined.
BOOL_THRESHOLD regntidy_merge_joined_lines{"regntidy_merge_joined_lines", true};

// Scattered labels, as on a map, can join into one region of thousands of lines. Arranging them all after each join
// would take longer than reading them, so a region of this many lines waits for a second join, one of twice as many for
// a third, and so on. Left to the very end, the letters of more labels that stand close together would get mixed.
INT_THRESHOLD regntidy_lines_per_waiting_join{"regntidy_lines_per_waiting_join", 150};

// From the descenders of the one to the capitals of the other.
double white_space_between(const TEXT_LINE& upper, const TEXT_LINE& lower, double skew) {
  return line_pair_baselines(upper, lower, skew).distance() - main_heights(upper).descender -
         main_heights(lower).capheight;
}

TEXT_LINE* line_below_widest_gap(TEXT_LINE& from, const TEXT_LINE* to, double skew) {
  TEXT_LINE* best = nullptr;
  double widest = 0;
  for (TEXT_LINE* line = next_in_list(&from); line; line = line == to ? nullptr : next_in_list(line)) {
    const double space = white_space_between(*previous_in_list(line), *line, skew);
    if (!best || space > widest) {
      best = line;
      widest = space;
    }
  }
  return best;
}

void hand_over_line(TEXT_LINE& line, POLY_REGN& region) {
  line.region = &region;
  for (CLUMP_LIST* clumps : bk_line(line)->clump_lists()) {
    for (CLUMP& clump : *clumps) clump.move_region(region);
  }
}

void refit_lines_to_region_skew(std::span<BK_LINE* const> lines, const BK_REGN& record) {
  for (BK_LINE* line : lines) {
    if (record.skew != BK_REGN::no_skew) line->slope = record.skew;
    line->refit_joined_line(record.small_limit);
  }
}

// True when the line spacing has to be measured again.
bool merge_broken_lines(POLY_REGN& region, std::vector<BK_LINE*>& lines, ParseFlags flags) {
  const BK_REGN& record = *bk_regn(region);
  for (BK_LINE* line : lines) line->reset_top_and_bottom(record.start_x, record.line_spacing);
  const bool merged = merge_overlapping_textlines(region, lines, makeline_gap_multiple * record.typical_height, flags,
                                                  record.line_spacing);
  refit_lines_to_region_skew(lines, record);
  return merged;
}

void grow_graphic_around(const POLY_REGN& region) {
  POLY_REGN* parent = parent_region(region);
  if (parent && is_free_graphic(*parent) && !parent->box.contains(region.box)) parent->setup(parent->box | region.box);
}

}  // namespace

bool is_wide_enough_to_split(const POLY_REGN& region) {
  return bk_regn(region) && regntidy_min_split_width * bk_regn(region)->line_spacing <= region.box.width();
}

std::unique_ptr<POLY_REGN> make_region_part(POLY_REGN& region) {
  auto part = std::make_unique<POLY_REGN>();
  part->setup(region);
  BK_REGN& record = ensure_bk_regn(region);
  part->block_info = std::make_unique<BK_REGN>(record);
  record.set_flag(BKREG_SUBLINES_DONE, false);
  return part;
}

void make_lines_anew(POLY_BASE_ILIST& parts, const TidyPage& page) {
  make_textlines(parts, page.dpi, page.flags, page.skew);
  boxize_regions_boxup(parts, nullptr, page.colour_parse, page.flags, /*renumber=*/false);
}

POLY_REGN* split_region_at_line(TEXT_LINE& from, POLY_REGN& region, const TEXT_LINE* to, double skew) {
  const TEXT_LINE* first_below = line_below_widest_gap(from, to, skew);
  if (!first_below || !region.parent) return nullptr;

  POLY_REGN* upper = region.parent->children.at(&region).insert(make_region_part(region))->as<POLY_REGN>();
  if (const BK_WORD* heights = bk_regn(region)->height_words.front()) {
    bk_regn(*upper)->height_words.push_back(heights->copy());
  }
  upper->textlines = region.textlines.extract(region.textlines.begin(), region.textlines.at(first_below));
  for (TEXT_LINE& line : upper->textlines) hand_over_line(line, *upper);

  bk_regn(*upper)->compute_line_spacing(*upper);
  bk_regn(region)->compute_line_spacing(region);
  return upper;
}

bool split_listed_region(POLY_BASE_IIT it, const LineStretch& stretch, double skew) {
  POLY_REGN* upper = stretch ? split_region_at_line(*stretch.from, region_at(it), stretch.to, skew) : nullptr;
  if (upper) it.insert_before(upper);
  return upper != nullptr;
}

RegionJoiner::~RegionJoiner() {
  for (BK_LINE& line : bk_lines(region_.textlines)) line.forget_glyphs();
}

void RegionJoiner::join(POLY_REGN& other) {
  text_.erase(&other);
  // It would otherwise become its own child.
  if (lies_below(region_, other)) lift_to_common_ancestor(region_, other);

  ensure_bk_regn(region_).append_regn(ensure_bk_regn(other));
  region_.append_regn(other);
  take_from_list(&other);

  ++waiting_joins_;
  if (region_.textlines.size() <= waiting_joins_ * regntidy_lines_per_waiting_join) arrange_lines();
}

void RegionJoiner::finish() {
  if (waiting_joins_ > 0) arrange_lines();
  bk_regn(region_)->compute_justification(region_);
}

void RegionJoiner::arrange_lines() {
  waiting_joins_ = 0;
  BK_REGN& record = *bk_regn(region_);
  refit_lines_to_region_skew(line_records(region_.textlines), record);
  sort_textlines_into_rows(region_.textlines);
  rebox_text_region(text_, region_);
  std::vector<BK_LINE*> lines = line_records(region_.textlines);
  const bool has_rows = record.compute_line_spacing(lines);
  if (regntidy_merge_joined_lines) {
    // Without a second row it is the lines' bands, now reset, that decide which line counts as the last.
    const bool merged = merge_broken_lines(region_, lines, flags_);
    if (merged || !has_rows) record.compute_line_spacing(lines);
  }
  grow_graphic_around(region_);
  if (renumber_) renumber_regions_in_reading_order(text_);
}

}  // namespace zelk
