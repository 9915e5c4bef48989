// Measures a region's line spacing and justification on pairs of lines: each line with the next one below it.

#include "engine/layout/records/line_pairs.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <vector>

#include "engine/geometry/region/justification.h"
#include "engine/layout/records/region_record.h"
#include "host/base/arithmetic.h"
#include "host/base/histogram.h"

namespace zelk {
namespace {

INT_THRESHOLD bkregn_min_spread_samples{"bkregn_min_spread_samples", 4};  // with fewer gaps their spread is unknown
// Measures regions whose lines are mostly white too.
BOOL_THRESHOLD bkregn_allow_sparse_regions{"bkregn_allow_sparse_regions", true};

constexpr int dense_line_clumps = 3;
constexpr int max_counted_clumps = 10;
constexpr float lower_quartile = 0.25f;
constexpr float upper_quartile = 0.75f;

using Lines = std::span<BK_LINE* const>;

// Collects the distances between the lines of each pair for a region's record.
class SpacingSamples {
 public:
  SpacingSamples(BK_REGN& record, Lines lines)
      : record_(record),
        default_spacing_(dblmuldbl(record.typical_height, makeline_line_expansion)),
        distances_(record.typical_height, static_cast<int>(2 * default_spacing_)) {
    record.first_line = record.last_line = nullptr;
    record.line_clump_count = 0;
    for (const BK_LINE* line : lines) record.line_clump_count += line->count_clumps();
  }

  bool any_pair() const { return pairs_ > 0; }

  void add(BK_LINE& upper, BK_LINE& lower, double distance) {
    if (!record_.first_line) record_.first_line = &upper;
    record_.last_line = &lower;
    distances_.add(static_cast<int>(distance + 0.5), std::max(upper.h_overlap(lower), 0) + 1);
    ++pairs_;
  }

  // The median is always one of the samples, never a value between two kinds of spacing.
  void store() const {
    record_.line_spacing = distances_.empty() ? default_spacing_ : distances_.median();
    record_.spacing_spread = pairs_ >= bkregn_min_spread_samples
                                 ? distances_.fractile(upper_quartile) - distances_.fractile(lower_quartile)
                                 : 0;
  }

 private:
  BK_REGN& record_;
  float default_spacing_;
  HISTOGRAM distances_;
  int pairs_ = 0;
};

// False for a region such as a column of single digits, whose lines are all sparse.
bool has_dense_lines(Lines lines) {
  if (!bkregn_allow_sparse_regions) return true;
  HISTOGRAM counts(0, max_counted_clumps);
  for (const BK_LINE* line : lines) counts.add(std::min(line->clump_count, max_counted_clumps));
  return counts.median() >= dense_line_clumps;
}

bool fit_lies_below(const BK_LINE& lower, const BK_LINE& upper, int x) {
  const auto middle = [x](const BK_LINE& line) { return (line.top_at(x) + line.bottom_at(x)) / 2; };
  return lower.top_at(x) > middle(upper) && middle(lower) > upper.bottom_at(x);
}

struct LineHeights {
  double xheight = 0;
  double capheight = 0;
  double descender = 0;
};

// A line that has not been measured is taken to be of its region's typical height.
LineHeights heights_of(const BK_LINE& line) {
  if (const BK_WORD* word = line.height_words.front()) return {word->xheight, word->capheight, word->descender};
  const BK_REGN* info = line.line->region ? bk_regn(*line.line->region) : nullptr;
  const double typical = info ? info->typical_height : line.mean_height;
  return {typical, typical, 0};
}

// What a search for partners reads of each line it passes. In a region of thousands of labels, the records themselves
// lie too far apart to be walked over for each line.
struct PairedLine {
  explicit PairedLine(BK_LINE& record)
      : line(&record),
        left(record.left),
        right(record.right),
        clump_count(record.clump_count),
        heights(heights_of(record)) {}

  int width() const { return right - left; }

  BK_LINE* line;
  int left;
  int right;
  int clump_count;
  LineHeights heights;
};

struct Partner {
  BK_LINE* line = nullptr;
  double distance = 0;  // Between the baselines.
  int skipped = 0;      // Lines passed over on the way.
};

// The first line after `place` that is of like size and lies wholly below. A larger line below, or a longer one in the
// same row, ends the search.
Partner partner_below(std::span<const PairedLine> lines, std::size_t place, bool allow_gap) {
  const PairedLine& upper = lines[place];
  Partner partner;
  for (const PairedLine& lower : lines.subspan(place + 1)) {
    const int max_gap = allow_gap ? std::max(upper.width(), lower.width()) : 0;
    const int last_start = std::max(upper.left, lower.left);
    const int first_end = std::min(upper.right, lower.right);
    if (first_end - last_start >= -max_gap) {
      const double x = (first_end + last_start) * 0.5;
      const double distance = lower.line->line->baseline.evaluate(x) - upper.line->line->baseline.evaluate(x);
      const bool below =
          distance > lower.heights.xheight + upper.heights.descender && distance > lower.heights.capheight;
      if (below && approximately_equal(upper.heights.xheight, lower.heights.xheight, spacing_height_ratio)) {
        return {lower.line, distance, partner.skipped};
      }
      if (below ? lower.heights.xheight > upper.heights.xheight : lower.clump_count > upper.clump_count) break;
    }
    ++partner.skipped;
  }
  return partner;
}

std::vector<PairedLine> lines_to_pair(Lines lines) {
  std::vector<PairedLine> paired;
  paired.reserve(lines.size());
  for (BK_LINE* line : lines) paired.emplace_back(*line);
  return paired;
}

// Both lines of every pair, so that most lines come twice.
std::vector<const BK_LINE*> paired_lines(Lines lines, int small_limit, AlignmentTally& tally) {
  const std::vector<PairedLine> candidates = lines_to_pair(lines);
  std::vector<const BK_LINE*> paired;
  const BK_LINE* previous = nullptr;
  for (std::size_t i = 0; i < lines.size(); ++i) {
    const BK_LINE& line = *lines[i];
    if (line.mean_height < small_limit) continue;
    if (!previous || previous->right > line.left) ++tally.rows;
    previous = &line;

    const Partner partner = partner_below(candidates, i, false);
    tally.skipped_lines += partner.skipped;
    if (partner.line) paired.insert(paired.end(), {&line, partner.line});
  }
  tally.paired_lines = tally.left.tested = tally.right.tested = static_cast<int>(paired.size());
  return paired;
}

}  // namespace

bool BK_REGN::estimate_line_spacing(const POLY_REGN& region) {
  const std::vector<BK_LINE*> lines = line_records(region.textlines);
  const bool dense = has_dense_lines(lines);
  SpacingSamples samples(*this, lines);
  for (auto place = lines.begin(); place != lines.end(); ++place) {
    BK_LINE& line = **place;
    const bool sparse_counts = !dense && line.clump_count <= 1;
    const auto counts = [&](const BK_LINE& candidate) {
      return candidate.fitted_height() >= small_limit && (sparse_counts || !candidate.is_sparse());
    };
    if (!counts(line)) continue;

    const auto partner = std::find_if(place + 1, lines.end(), [&](const BK_LINE* other) {
      return counts(*other) && line.h_overlap(*other) >= 0 && fit_lies_below(*other, line, start_x);
    });
    if (partner != lines.end()) {
      samples.add(line, **partner, (*partner)->bottom_at(start_x) - line.bottom_at(start_x));
    } else if (!samples.any_pair() && (!first_line || line.width() > first_line->width())) {
      first_line = &line;
    }
  }
  if (!last_line) last_line = first_line;
  samples.store();
  return last_line != nullptr;
}

bool BK_REGN::compute_line_spacing(Lines lines) {
  const std::vector<PairedLine> candidates = lines_to_pair(lines);
  SpacingSamples samples(*this, lines);
  for (std::size_t i = 0; i < lines.size(); ++i) {
    BK_LINE& line = *lines[i];
    if (!samples.any_pair() && (!last_line || line.band_top > last_line->band_bottom)) last_line = &line;
    if (line.mean_height < small_limit) continue;
    const Partner partner = partner_below(candidates, i, true);
    if (partner.line) samples.add(line, *partner.line, partner.distance);
  }
  if (!first_line && !lines.empty()) first_line = lines.front();
  samples.store();
  return samples.any_pair();
}

void BK_REGN::compute_justification(POLY_REGN& region) const {
  region.justification = justification_of_lines(line_records(region.textlines), region.box, small_limit);
}

JUSTIFICATION justification_of_lines(std::span<BK_LINE* const> lines, const I2BOX& box, int small_limit) {
  AlignmentTally tally;
  const std::vector<const BK_LINE*> paired = paired_lines(lines, small_limit, tally);

  // Centres are kept doubled, as the sum of both ends.
  HISTOGRAM lefts(0, box.width());
  HISTOGRAM rights(0, box.width());
  HISTOGRAM centres(0, 2 * box.width());
  for (const BK_LINE* line : paired) {
    lefts.add(line->left - box.left);
    rights.add(box.right - line->right);
    centres.add(line->left + line->right - box.left);
  }
  const int left_margin = static_cast<int>(box.left + lefts.fractile(lower_quartile));
  const int right_margin = static_cast<int>(box.right - rights.fractile(upper_quartile));
  const double centre = box.left + centres.median();

  for (const BK_LINE* line : paired) {
    const double tolerance = heights_of(*line).xheight * spacing_justify_errorfaction;
    if (std::abs(line->left - left_margin) < tolerance) ++tally.left.aligned;
    if (std::abs(line->right - right_margin) < tolerance) ++tally.right.aligned;
    if (std::abs(line->left + line->right - centre) < tolerance) ++tally.centred;
  }
  return tally.verdict();
}

}  // namespace zelk
