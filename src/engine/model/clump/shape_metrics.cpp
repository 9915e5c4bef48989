// The numbers by which the shape of a clump is judged, summed over its outlines.

#include <algorithm>
#include <cstdlib>
#include <numeric>
#include <vector>

#include "engine/geometry/measure/run_iterators.h"
#include "engine/model/clump/bullet_limits.h"
#include "engine/model/clump/candidate.h"
#include "host/language/character_classes.h"
#include "host/services/settings.h"

namespace zelk {
namespace {

// A square of side 10 has a perimeter of 40 and an area of 100, and 1600 / 100 is 16; dividing by
// this makes a square count as 1.
constexpr float square_compactness = 16;  // perimeter squared over area
constexpr float min_letter_perimeter_metric = 2;
// To the typical run; one that is within a pixel of it is alike too.
constexpr double min_alike_run_ratio = 0.85;
constexpr double max_alike_run_ratio = 1.15;

template <class Measure>
auto sum_over(const POLY_BASE_ILIST& outlines, Measure measure) {
  // decltype does not evaluate its operand, so front() is never dereferenced and an empty list
  // simply sums to 0.
  decltype(measure(*outlines.front())) sum = 0;
  for (const POLY_BASE& outline : outlines) sum += measure(outline);
  return sum;
}

float two_level_perimeter(const CLUMP& clump) {
  return sum_over(clump.outlines, [](const POLY_BASE& outline) { return outline.two_level_perimeter(); });
}

int two_level_ink(const CLUMP& clump) {
  // The sign is dropped after summing, so a clump of inverse text, whose area is negative, has a
  // positive amount of ink too.
  return std::abs(sum_over(clump.outlines, [](const POLY_BASE& outline) { return outline.two_level_area(); }));
}

const POLY_STEP* first_chain(const CLUMP& clump) { return outline_cast<POLY_STEP>(clump.first_outline()); }

// Runs along a stroke are long and those across it short, so its width is found among the shorter ones.
double typical_run_length(OutlineRuns& runs, const CLUMP& clump, int first_line, int end_line, double* share) {
  // Set before the early returns, so that the caller gets a defined share even when there are no
  // runs.
  if (share) *share = 0;
  if (clump.outlines.empty()) return 0;
  runs.setup(clump.outlines, first_line, end_line);
  std::vector<int> lengths;
  lengths.reserve(runs.num_of_runs());
  for (int line = first_line; line < end_line; ++line) {
    for (const I2COORD run : runs.scan_line(line)) lengths.push_back(run.y - run.x);
  }
  if (lengths.empty()) return 0;

  std::ranges::sort(lengths);
  const auto count = std::ssize(lengths);
  // The mean is taken from the quarter up to the third of the sorted lengths, which passes over
  // the shortest runs, such as those at tips and corners. Of 12 runs it uses those at index 3 and
  // 4. The + 1 keeps the range from being empty: a single run gives 0 to 1.
  const auto first = lengths.begin() + count / 4;
  const auto end = lengths.begin() + count / 3 + 1;
  const double typical = std::accumulate(first, end, 0.0) / static_cast<double>(end - first);
  if (share) {
    // The pixel of tolerance decides for thin strokes and the ratio for thick ones: a typical run
    // of 4 accepts 3 to 5, one of 20 accepts 17 to 23. The change comes at a little under 7
    // pixels.
    const double low = std::min(typical - 1, min_alike_run_ratio * typical);
    const double high = std::max(typical + 1, max_alike_run_ratio * typical);
    const auto alike = std::ranges::count_if(lengths, [&](int length) { return low <= length && length <= high; });
    *share = static_cast<double>(alike) / static_cast<double>(count);
  }
  return typical;
}

// The chessboard distance from the background of the ink pixel that lies deepest.
int max_depth(const CLUMP& clump) {
  // The margin of one background pixel lets from_row look at the neighbours of any ink pixel, also
  // at the edge of the box, without leaving the array.
  const I2BOX frame = clump.box.grown(1, 1);
  POLY_STEP_RUN_IT runs;
  runs.setup(clump.outlines, clump.box.top, clump.box.bottom);
  std::vector<std::uint8_t> depths(frame.area());
  const auto depth = [&](int x, int y) -> std::uint8_t& {
    return depths[(y - frame.top) * frame.width() + x - frame.left];
  };
  const auto from_row = [&](int x, int y) { return std::min({depth(x - 1, y), depth(x, y), depth(x + 1, y)}) + 1; };
  // Pixels are clipped to the box to stay inside that margin, but the visitor gets the whole run,
  // so distances are measured to its true ends.
  const auto for_each_ink_pixel = [&](int y, auto visit) {
    for (const I2COORD run : runs.scan_line(y)) {
      for (int x = std::max(run.x, clump.box.left); x < std::min(run.y, clump.box.right); ++x) visit(x, run);
    }
  };

  for (int y = clump.box.top; y < clump.box.bottom; ++y) {
    for_each_ink_pixel(y, [&](int x, I2COORD run) {
      // The downward pass takes the nearest of the background to the left, to the right and above.
      // It relies on the row above being finished, so the rows must go from top to bottom.
      depth(x, y) = saturated_byte(std::min({x - run.x + 1, run.y - x, from_row(x, y - 1)}));
    });
  }
  for (int y = clump.box.bottom - 1; y >= clump.box.top; --y) {
    // The upward pass adds the background below and needs the depths of the first pass. In a solid
    // square of 3 by 3 the middle of the bottom row falls from 2 back to 1, and only the centre
    // keeps 2.
    for_each_ink_pixel(
        y, [&](int x, I2COORD) { depth(x, y) = saturated_byte(std::min<int>(depth(x, y), from_row(x, y + 1))); });
  }
  return std::ranges::max(depths);
}

int overlap_with_columns(const I2BOX& box, int left, int right) {
  return std::min<int>(box.right, right) - std::max<int>(box.left, left);
}

void add_part_between_columns(const POLY_STEP& outline, int left, int right, I2BOX& part) {
  // An outline that lies wholly inside adds its box as it is; only one that crosses an edge has to
  // be measured. One that merely touches the columns adds nothing.
  if (outline.box.left >= left && outline.box.right <= right) {
    part |= outline.box;
  } else if (overlap_with_columns(outline.box, left, right) > 0) {
    outline.sub_box_lrchop(left, right, part);
  }
}

}  // namespace

int CLUMP::perimeter() const {
  return sum_over(outlines, [](const POLY_BASE& outline) { return outline.full_perimeter(); });
}

int CLUMP::area() const {
  return sum_over(outlines, [](const POLY_BASE& outline) { return outline.full_area(); });
}

int CLUMP::holiness_metric() const {
  return sum_over(outlines, [](const POLY_BASE& outline) { return outline.children.size(); });
}

float CLUMP::evaluate_perimeter_metric() const {
  const float length = two_level_perimeter(*this);
  // Dividing by the number of outlines keeps the value from growing with it: two squares of side
  // 10 have a perimeter of 80 and 200 pixels of ink, and 6400 / (2 * 16 * 200) is again 1.
  return length * length /
         (static_cast<float>(outlines.size()) * square_compactness * static_cast<float>(two_level_ink(*this)));
}

float outline_compactness(const POLY_BASE& outline) {
  const float length = outline.two_level_perimeter();
  return length * length / (square_compactness * static_cast<float>(std::abs(outline.two_level_area())));
}

// A long stroke has about twice its length as perimeter, so the quotient comes close to its width.
// The ends make it a little less: a bar of 40 by 4 gives 2 * 160 / 88, about 3.6.
double CLUMP::evaluate_linewidth_metric() const { return 2.0 * two_level_ink(*this) / two_level_perimeter(*this); }

bool CLUMP::bullet_shape() const { return is_compact_as_bullet(perimeter(), area()); }

bool CLUMP::believable_alnum() const {
  const char16_t ch = first_char();
  return ChrUIsAlNum(ch) && !is_one_of(ch, u"1Il") && evaluate_perimeter_metric() > min_letter_perimeter_metric;
}

int CLUMP::evaluate_mcyam() const {
  // Only the first outline is looked at, and the edge of the box serves if that is no chain. The
  // result is kept in 16 bits, where the value of `unknown` must not occur as a row.
  if (upper_mode_y_ == unknown) {
    const POLY_STEP* outline = first_chain(*this);
    upper_mode_y_ = static_cast<std::int16_t>(outline ? outline->evaluate_mcyam() : box.top);
  }
  return upper_mode_y_;
}

int CLUMP::evaluate_mcybm() const {
  if (lower_mode_y_ == unknown) {
    const POLY_STEP* outline = first_chain(*this);
    lower_mode_y_ = static_cast<std::int16_t>(outline ? outline->evaluate_mcybm() : box.bottom);
  }
  return lower_mode_y_;
}

double CLUMP::evaluate_x_cog() const {
  // The two sides of the box count as points of weight 1 each. That keeps the divisor above 0, and
  // a clump without chain outlines gets the middle of its box.
  double moment = box.left + box.right;
  double total = 2;
  for (const POLY_STEP& outline : only<POLY_STEP>(outlines)) {
    moment += outline.count * outline.evaluate_x_cog();
    total += outline.count;
  }
  return moment / total;
}

double CLUMP::evaluate_hwidth_metric(double* share) const {
  POLY_STEP_RUN_IT rows;
  return typical_run_length(rows, *this, box.top, box.bottom, share);
}

double CLUMP::evaluate_vwidth_metric(double* share) const {
  POLY_STEP_VRUN_IT columns;
  return typical_run_length(columns, *this, box.left, box.right, share);
}

double CLUMP::evaluate_spot_metric() const {
  const int depth = outlines.empty() || box.is_empty() ? 0 : max_depth(*this);
  // The depth of a solid blob is about half its width, so a square of 20 gives 20 / (2 * 10) = 1,
  // while a bar of 40 by 4 gives 40 / (2 * 2) = 10.
  return std::max(box.width(), box.height()) / (2.0 * depth);
}

int CLUMP::cross_section_x(int weight_above, int weight_below) const {
  const POLY_STEP* outline = first_chain(*this);
  return outline ? outline->cross_section_x(box, weight_above, weight_below) : 0;
}

I2COORD CLUMP::clump_centre_coord() const {
  return outlines.empty() ? box.centre() : first_outline()->outline_centre_coord();
}

void CLUMP::sub_box_lrchop(int left, int right, I2BOX& part) const {
  for (const POLY_STEP& outline : only<POLY_STEP>(outlines)) add_part_between_columns(outline, left, right, part);
}

void CLUMP::sub_box_lrchop_arabic(int left, int right, I2BOX& part) const {
  const POLY_STEP* widest = nullptr;
  // What counts is the width inside the columns, not that of the whole outline. Starting from 0
  // leaves out those that only touch, and then `part` may stay as it was.
  int widest_overlap = 0;
  for (const POLY_STEP& outline : only<POLY_STEP>(outlines)) {
    const int overlap = overlap_with_columns(outline.box, left, right);
    if (overlap <= widest_overlap) continue;
    widest = &outline;
    widest_overlap = overlap;
  }
  if (widest) add_part_between_columns(*widest, left, right, part);
}

void CLUMP::sub_box_tbchop(int top, int bottom, I2BOX& part) const {
  constexpr int unlimited = std::numeric_limits<int>::max();
  for (const POLY_STEP& outline : only<POLY_STEP>(outlines)) {
    if (outline.box.top >= top && outline.box.bottom <= bottom) {
      part |= outline.box;
    } else if (outline.box.top < bottom && outline.box.bottom > top) {
      outline.sub_box_tbchop(top, bottom, part, -unlimited, unlimited);
    }
  }
}

int quote_wider_part(const CLUMP& clump) {
  const int upper = clump.cross_section_x(1, 2);
  const int lower = clump.cross_section_x(2, 1);
  const int percent = sts_quoteWiderPartRate;
  // Multiplying crosswise needs no division, so a width of 0 does no harm, and two of them give 0.
  // If the rate were 120, widths of 12 and 9 would give 1, as 1200 > 1080, but 10 and 9 would give
  // 0.
  if (upper >= lower) return 100 * upper > percent * lower ? 1 : 0;
  return 100 * lower > percent * upper ? -1 : 0;
}

const CLASS_CH* CLUMPGRP::sure_quote() const {
  constexpr int min_guess_distance = 50;
  const CLASS_CH* pcc = first_choice_of(CLASSIFIER_NAME::PCC);
  return pcc && pcc->distance < min_guess_distance && pcc->is_any_of(u"'\"‘’“”") ? pcc : nullptr;
}

// Many typefaces taper their straight marks as well, and PCC knows those: "no" would be read as ”no”.
int CLUMPGRP::quote_side() const {
  const CLASS_CH* mark = sure_quote();
  if (!mark) return quote_wider_part(*start);
  // The signs agree with quote_wider_part: 1 for a closing mark, -1 for an opening one. A straight
  // mark is in neither set and gives 0, whatever its shape.
  return mark->is_any_of(u"’”") - mark->is_any_of(u"‘“");
}

}  // namespace zelk
