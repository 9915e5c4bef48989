// Keeps a text line's clumps, baseboxes and running sizes in step.

#include "engine/layout/records/line_record.h"

#include <algorithm>
#include <limits>

#include "engine/layout/records/clump_heights.h"
#include "engine/model/choice/choice.h"
#include "host/base/arithmetic.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

DOUBLE_THRESHOLD bkline_sparse_factor{"bkline_sparse_factor", 0.5};  // a line with less ink is sparse
// Clumps without a band do not lower the mean.
BOOL_THRESHOLD bkline_ignore_zero_heights{"bkline_ignore_zero_heights", true};

// Heights that differ by more than this factor do not belong to one line.
constexpr int out_of_proportion = 2;
// A line of which at most one clump in so many is a letter has yet to show its size.
constexpr int clumps_per_letter_in_debris = 5;
// Up to this many clumps, and without a letter among them, a line is too young for its mean to
// limit a newcomer.
constexpr int young_line_clumps = 2;

// Orders by left edge, and at equal left edges puts the lower clump first, as rows grow downwards.
bool precedes(const CLUMP& a, const CLUMP& b) {
  return a.box.left < b.box.left || (a.box.left == b.box.left && a.box.top > b.box.top);
}

// In italics, what stands higher may start further right and still belong to the clump.
bool lies_clearly_right(const BASEBOX& basebox, const I2BOX& box) {
  // A basebox whose top is 40 rows higher must start more than 10 columns past the right edge.
  constexpr int steepest_slant = 4;
  const I2BOX& whole = basebox.clump->box;
  return steepest_slant * (basebox.box.left - box.right) > std::max(0, box.top - basebox.box.top) &&
         steepest_slant * (whole.left - box.right) > std::max(0, whole.top - box.top);
}

// A mean of 20 over 3 and a value of 24 with weight 1 give 21. Without any weight `a` is returned,
// which avoids dividing by zero.
double weighted_mean(double a, int weight_a, double b, int weight_b) {
  return weight_a + weight_b == 0 ? a : (a * weight_a + b * weight_b) / (weight_a + weight_b);
}

template <class Visit>
void for_all_clumps(BK_LINE& line, Visit visit) {
  for (CLUMP_LIST* list : line.clump_lists()) std::ranges::for_each(*list, visit);
}

}  // namespace

// Takes ownership, files the clump in reading order and returns the pointer to it. The ends can
// only widen here, and the running sizes are left to the callers.
CLUMP* BK_LINE::file_clump(std::unique_ptr<CLUMP> clump) {
  left = std::min<int>(left, clump->box.left);
  right = std::max<int>(right, clump->box.right);
  clump->blocking_line = this;
  if (line) line->set_flag(TEXTLINE_FLAGS::borrowed_xheight, false);

  // Searches from the end, so clumps that arrive from left to right find their place at once.
  auto before = clumps.last();
  while (before && !precedes(*before, *clump)) --before;
  return before.append(std::move(clump));
}

CLUMP* BK_LINE::add_clump(std::unique_ptr<CLUMP> clump) {
  const int height = band_height(*clump);
  // The count can be zero although the list is not empty, because the fits set it to their number
  // of points. The sums then start afresh.
  if (clumps.empty() || clump_count == 0) {
    clump_count = clump_width = alnum_count = 0;
    mean_height = height;
  } else if (height > 0 || !bkline_ignore_zero_heights) {
    // Weights the mean by the count before this clump. A clump without a band is skipped here but
    // still counted below.
    mean_height = weighted_mean(mean_height, clump_count, height, 1);
  }
  ++clump_count;
  clump_width += clump->box.width();
  if (ChrUIsAlNum(clump->first_char())) ++alnum_count;
  return file_clump(std::move(clump));
}

void BK_LINE::add_clumps(CLUMP_LIST added) {
  while (auto clump = added.pop_front()) add_clump(std::move(clump));
}

// Updates the line's fits with the clump, cutting its bottom where its height does not suit the
// line, and then files it. The clump itself keeps its measured band.
CLUMP* BK_LINE::add_clump_pretend(std::unique_ptr<CLUMP> clump, bool alnum, int min_height, int cap) {
  const int top = clump->band_top;
  const int height = band_height(*clump);
  // With a mean of 20, heights above 40 are too tall and those below 10 too small.
  const bool too_tall = height > out_of_proportion * mean_height;
  const bool too_small = mean_height > out_of_proportion * height;
  const bool young = clump_count <= young_line_clumps && alnum_count == 0;

  int bottom = clump->band_bottom;
  // Of 10 clumps at most 2 may be letters for the line to pass as debris. A letter of another size
  // then restarts the sizes and fits, so that it alone sets them.
  if (alnum && clump_count >= 1 && alnum_count <= clump_count / clumps_per_letter_in_debris &&
      (too_tall || too_small)) {
    clump_count = alnum_count = 0;
    bottom_fit = saved_bottom_fit = top_fit = {};
  } else if (!young && too_tall) {
    // Cuts the clump to the mean height: a top of 100 and a mean of 20 give a bottom of 120.
    bottom = static_cast<int>(mean_height + top + 0.5);
  } else if (young && height > cap) {
    bottom = top + cap;
  }
  const bool as_measured = bottom == clump->band_bottom;

  const int x = clump->box.left;
  top_fit.add(x, top);
  saved_bottom_fit.add(x, bottom);
  // Cut or low clumps reach only `saved_bottom_fit`, which serves as long as `bottom_fit` has no
  // points.
  if (as_measured && height > min_height) bottom_fit.add(x, bottom);
  bottom_offset = band_bottom = (bottom_fit.count() > 0 ? bottom_fit : saved_bottom_fit).c(slope);
  top_offset = band_top = top_fit.c(slope);

  if (clump_count == 0) clump_width = alnum_count = 0;
  // The first clump always counts, with its full height even when its bottom was cut. Later ones
  // count only as measured.
  if (clump_count == 0 || (as_measured && height > 0)) {
    mean_height = weighted_mean(mean_height, clump_count, height, 1);
    ++clump_count;
    clump_width += clump->box.width();
    if (alnum) ++alnum_count;
  }
  return file_clump(std::move(clump));
}

// The clump must be in `clumps`, and its ownership passes to the caller. The mean height and the
// count of letters stay as they were.
std::unique_ptr<CLUMP> BK_LINE::remove_clump(CLUMP* clump) {
  --clump_count;
  clump_width -= clump->box.width();
  std::unique_ptr<CLUMP> removed = clumps.remove(clump);
  recompute_ends();
  return removed;
}

void BK_LINE::filter_fake_clumps() {
  for (const CLUMP& fake : clumps.extract_if([](const CLUMP& clump) { return clump.outlines.empty(); })) {
    --clump_count;
    clump_width -= fake.box.width();
    // Baseboxes refer to their clump by address, so those of a removed clump have to go with it.
    baseboxes.erase_if([&](const BASEBOX& box) { return box.clump == &fake; });
  }
}

// Unlike filing, this can also draw the ends in. Without clumps they are those of an unset box.
void BK_LINE::recompute_ends() {
  I2BOX bounds;
  for (const CLUMP& clump : clumps) bounds |= clump.box;
  left = bounds.left;
  right = bounds.right;
}

// Counts afresh from the recognised choices. Clumps without a choice, or whose choice has bad
// sublines, are not letters here.
void BK_LINE::count_alphanum() {
  alnum_count = static_cast<int>(std::ranges::count_if(clumps, [](const CLUMP& clump) {
    const CLASS_CH* choice = clump.first_choice();
    return choice && !choice->flag(CLASS_CH_FLAGS::bad_sublines) && ChrUIsAlNum(choice->get_ch());
  }));
}

LineInk BK_LINE::ink() const {
  if (memory_.ink) return *memory_.ink;
  LineInk ink;
  for (const CLUMP& clump : clumps) {
    ink.box |= clump.box;
    ++ink.clump_count;
    ink.text_vote += clump.line_vote;
  }
  // Clumps set aside widen the box but add neither to the count nor to the vote.
  for (const CLUMP& clump : aside_flat) ink.box |= clump.box;
  if (memory_.in_use) memory_.ink = ink;
  return ink;
}

bool BK_LINE::is_sparse() const {
  return clump_count < 2 || dblmuldbl(bkline_sparse_factor, width()) > static_cast<float>(clump_width);
}

bool BK_LINE::holds_only_nil_signs() const {
  // An empty line would pass `all_of`, hence the separate test.
  return !clumps.empty() &&
         std::ranges::all_of(clumps, [](const CLUMP& clump) { return clump.flag(CLUMP_FLAGS::nil_sign); });
}

// Measured at the middle of the columns both share, or of the gap between them. A negative result
// is the vertical distance.
double BK_LINE::v_overlap(const BK_LINE& other) const {
  const double x = (std::max(left, other.left) + std::min(right, other.right)) * 0.5;
  return std::min(bottom_at(x), other.bottom_at(x)) - std::max(top_at(x), other.top_at(x));
}

int BK_LINE::nearest_y_dist(int x0, int x1, int y) const {
  int nearest = std::numeric_limits<int>::max();
  for (const CLUMP& clump : clumps) {
    const I2BOX& box = clump.box;
    if (box.right < x0) continue;
    // Relies on the order by left edge: no later clump can reach back into the range.
    if (box.left > x1) break;
    // A clump that spans `y` gives zero or less, so it beats any that lies apart. With no clump in
    // range the result is the largest int.
    nearest = std::min(nearest, box.bottom < y ? y - box.bottom : box.top - y);
  }
  return nearest;
}

BK_WORD* BK_LINE::nearest_word(const I2BOX& box) {
  BK_WORD* nearest = nullptr;
  int least = std::numeric_limits<int>::max();
  for (BK_WORD& word : words) {
    // Negative for a word that overlaps the box, so such a word wins over one beside it.
    const int distance = word.box.left >= box.right ? word.box.left - box.right : box.left - word.box.right;
    if (distance < least) {
      least = distance;
      nearest = &word;
    }
    if (word.box.left > box.right) break;
  }
  return nearest;
}

// Averages are weighted by the clump counts of both lines, so they must be taken before
// `add_clumps` changes this line's count.
void BK_LINE::merge(BK_LINE& other, double max_extent) {
  forget_glyphs();
  for (const BK_WORD& word : other.height_words) word.add_height_evidence(height_words);

  const auto mean_of = [&](double BK_LINE::*field) {
    return weighted_mean(this->*field, clump_count, other.*field, other.clump_count);
  };
  if (!bkline_ignore_zero_heights) mean_height = mean_of(&BK_LINE::mean_height);
  const double top = std::min(band_top, other.band_top);
  const double bottom = std::max(band_bottom, other.band_bottom);
  const bool too_high = bottom - top > max_extent;
  // If the joined band would exceed `max_extent`, both edges become averages instead of the
  // outermost ones.
  band_top = too_high ? mean_of(&BK_LINE::band_top) : top;
  band_bottom = too_high ? mean_of(&BK_LINE::band_bottom) : bottom;
  bottom_offset = mean_of(&BK_LINE::bottom_offset);
  top_offset = mean_of(&BK_LINE::top_offset);
  if (other.clump_count > clump_count) median_height = other.median_height;

  // Leaves `other` without clumps. Its ends are taken over separately, as they may reach beyond
  // them.
  add_clumps(std::move(other.clumps));
  left = std::min(left, other.left);
  right = std::max(right, other.right);
  aside_flat.splice_front(other.aside_flat);
  aside_odd.splice_front(other.aside_odd);
  if (!baseboxes.empty() || !other.baseboxes.empty()) {
    other.baseboxes.clear();
    // Rebuilt from the joined clumps, so that the baseboxes cover those of both lines in order.
    simply_create_baseboxes();
  }
  if (line && other.line && !other.line->flag(TEXTLINE_FLAGS::borrowed_xheight)) {
    line->set_flag(TEXTLINE_FLAGS::borrowed_xheight, false);
  }
}

void BK_LINE::simply_create_baseboxes() {
  baseboxes.clear();
  for (CLUMP& clump : clumps) {
    if (clump.sublines.baseline == Sublines::unset) continue;
    // Subscripts and superscripts stand off the baseline and would mislead the fits.
    if (clump.flag({CLUMP_FLAGS::subscript, CLUMP_FLAGS::superscript})) continue;
    BASEBOX& box = *baseboxes.emplace_back(clump);
    box.sublines = clump.sublines;
    // A bottom at 120 over a baseline at 118 gives 2; positive values reach below the baseline.
    box.base_dist = clump.box.bottom - clump.sublines.baseline;
  }
}

// Returns the clump's own basebox if it meets one, otherwise the one with the most horizontal
// overlap, the first among equals. Null only without baseboxes.
BASEBOX* BK_LINE::nearest_box(const CLUMP& clump) {
  BASEBOX* nearest = nullptr;
  for (BASEBOX& candidate : baseboxes) {
    if (candidate.clump == &clump) return &candidate;
    if (!nearest || candidate.box.h_overlap(clump.box) > nearest->box.h_overlap(clump.box)) nearest = &candidate;
    if (lies_clearly_right(candidate, clump.box)) break;
  }
  return nearest;
}

// Baseboxes follow the order of `clumps`. The walk passes those of each clump up to and including
// its own, so the box lands behind its siblings.
void BK_LINE::reinsert_basebox(BASEBOX* box) {
  // Taken out first, so that the walk does not meet the box itself.
  std::unique_ptr<BASEBOX> moved = baseboxes.remove(box);
  auto place = baseboxes.begin();
  for (const CLUMP& clump : clumps) {
    while (place && place->clump == &clump) ++place;
    if (&clump == box->clump) break;
  }
  place.insert(std::move(moved));
}

std::unique_ptr<TEXT_LINE> make_text_line(POLY_REGN* region, std::unique_ptr<BK_LINE> record) {
  auto line = std::make_unique<TEXT_LINE>();
  if (!record) record = std::make_unique<BK_LINE>(nullptr);
  // The record points back to the line that owns it, so this is set before ownership moves into
  // `block_info`.
  record->line = line.get();
  line->region = region;
  line->block_info = std::move(record);
  return line;
}

void rotate_bk_line_right(BK_LINE& line, I2COORD frame) {
  // Turns the clumps of every list the line gives out; its ends, band and fits are not updated.
  for_all_clumps(line, [frame](CLUMP& clump) { clump.rotate_right(frame); });
}

void rotate_bk_line_left(BK_LINE& line, I2COORD frame) {
  for_all_clumps(line, [frame](CLUMP& clump) { clump.rotate_left(frame); });
}

}  // namespace zelk
