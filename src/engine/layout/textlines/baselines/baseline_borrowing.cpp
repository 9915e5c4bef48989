// A line of a few marks cannot tell its own baseline. It takes that of a line beside it, or of one above or below moved
// by whole line spacings, if its glyphs are read better on that.

#include <algorithm>
#include <cmath>
#include <limits>
#include <vector>

#include "engine/layout/textlines/baselines/baseline_fit.h"
#include "engine/layout/textlines/baselines/curve_segments.h"
#include "engine/layout/textlines/baselines/line_baseline.h"
#include "engine/layout/textlines/baselines/subline_writer.h"
#include "engine/model/clump/candidate.h"
#include "host/base/arithmetic.h"

namespace zelk {
namespace {

// Share of the weak line that its donor must cover.
DOUBLE_THRESHOLD baseline_donor_overlap{"baseline_donor_overlap", 0.75};

constexpr double donor_reach_in_spacings = 3.5;  // In other regions.
constexpr int choices_of_unclear_glyph = 4;
constexpr int best_rank_weight = 2;

struct PlacedLine {
  BK_LINE* line = nullptr;
  const POLY_REGN* region = nullptr;
};

// The lines of a region that have a baseline to give. On a sheet of thousands of boxes to tick hardly any has.
struct Donors {
  explicit Donors(const POLY_REGN& lender) : region(&lender) {
    for (BK_LINE& line : bk_lines(lender.textlines)) {
      const bool is_weak = line.line->flag(TEXTLINE_FLAGS::weak_baseline);
      if (!is_weak && line.line->baseline.fit_error < baseline_curve_tolerance) lines.push_back(&line);
    }
  }

  const POLY_REGN* region;
  std::vector<BK_LINE*> lines;
};

bool has_several_lines(const POLY_REGN& region) { return region.textlines.begin()[1] != nullptr; }

// 1 if the glyph's readings mostly fit the sublines, -1 if they mostly do not.
int vote_on(const CLUMPGRP& glyph, const Sublines& lines) {
  const bool within_lines = glyph.box.top >= lines.cap_line && glyph.box.bottom <= lines.descender_line;
  if (within_lines && glyph.choices.size() >= choices_of_unclear_glyph) return 0;
  int balance = 0;
  for (const CLASS_CH& choice : glyph.choices) {
    if (choice.flag({CLASS_CH_FLAGS::rejected, CLASS_CH_FLAGS::duplicate})) continue;
    const int weight = std::max(1, best_rank_weight - choice.rank);
    balance += choice.check_sublines(glyph, true, lines) ? -weight : weight;
  }
  return std::clamp(balance, -1, 1);
}

int count_fitting_boxes(const BK_LINE& line, const BSPLINE& baseline) {
  int score = 0;
  for (const BASEBOX& box : line.baseboxes) {
    const CLUMPGRP* glyph = box.clump->single_group();
    if (!glyph) continue;
    const Sublines& lines = box.clump->sublines;
    score += vote_on(*glyph, lines.shifted(round_to_int(baseline.evaluate(glyph->box.centre_x())) - lines.baseline));
  }
  return score;
}

bool lies_beside(const BK_LINE& weak, const BK_LINE& other) {
  return weak.v_overlap(other) > baseline_donor_overlap * weak.fitted_height();
}

// The bottom offset that the weak line would have on the donor's baseline.
double borrowed_offset(const PlacedLine& weak, const PlacedLine& donor) {
  const BK_LINE& line = *weak.line;
  const auto offset_read_at = [&](double x) { return donor.line->line->baseline.evaluate(x) - line.slope * x; };
  if (lies_beside(line, *donor.line)) {
    return offset_read_at(donor.line->left > line.left ? donor.line->left : donor.line->right);
  }
  const double offset = offset_read_at((line.left + line.right) / 2.0);
  const double spacing = bk_regn(has_several_lines(*weak.region) ? *weak.region : *donor.region)->line_spacing;
  return spacing > 0 ? offset + spacing * std::round((line.bottom_offset - offset) / spacing) : offset;
}

enum class Direction { beside, above_or_below };

class NearestLine {
 public:
  NearestLine(const BK_LINE& weak, Direction direction) : weak_(weak), direction_(direction) {}

  void search(const Donors& donors, double reach) {
    for (BK_LINE* line : donors.lines) {
      if (!is_in_direction(*line)) continue;
      const double distance = direction_ == Direction::beside ? -weak_.h_overlap(*line)
                                                              : std::abs(weak_.bottom_offset - line->bottom_offset);
      if (distance > reach || (found_.line && distance >= distance_)) continue;
      found_ = {line, donors.region};
      distance_ = distance;
    }
  }

  const PlacedLine& found() const { return found_; }

 private:
  bool is_in_direction(const BK_LINE& line) const {
    return direction_ == Direction::beside ? lies_beside(weak_, line)
                                           : weak_.h_overlap(line) > baseline_donor_overlap * weak_.width();
  }

  const BK_LINE& weak_;
  const Direction direction_;
  PlacedLine found_;
  double distance_ = 0;
};

PlacedLine nearest_in_own_region(const PlacedLine& weak, Direction direction, const Donors& own) {
  NearestLine nearest(*weak.line, direction);
  nearest.search(own, std::numeric_limits<double>::max());
  return nearest.found();
}

PlacedLine nearest_on_page(const PlacedLine& weak, Direction direction, const std::vector<Donors>& page) {
  NearestLine nearest(*weak.line, direction);
  for (const Donors& donors : page) {
    const POLY_REGN& region = *donors.region;
    if (donors.lines.empty() || !bk_regn(region)) continue;
    if (direction == Direction::beside && !has_several_lines(region)) continue;
    nearest.search(donors, std::trunc(donor_reach_in_spacings * bk_regn(region)->line_spacing));
  }
  return nearest.found();
}

PlacedLine find_baseline_donor(const PlacedLine& weak, const Donors& own, const std::vector<Donors>& page) {
  const BK_LINE& line = *weak.line;
  PlacedLine donor;
  int best_score = count_fitting_boxes(line, line.line->baseline);
  // The first donor needs only to be as good as the line's own baseline, if that is good enough.
  const auto offer = [&](const PlacedLine& candidate, int min_equal_score) {
    if (!candidate.line) return;
    const int score = count_fitting_boxes(line, straight_curve(line, borrowed_offset(weak, candidate)));
    if (score > best_score || (score == best_score && score >= min_equal_score && !donor.line)) {
      donor = candidate;
      best_score = score;
    }
  };
  offer(nearest_in_own_region(weak, Direction::beside, own), 0);
  offer(nearest_in_own_region(weak, Direction::above_or_below, own), 1);
  offer(nearest_on_page(weak, Direction::beside, page), 1);
  offer(nearest_on_page(weak, Direction::above_or_below, page), 1);
  return donor;
}

void take_neighbour_baseline(const PlacedLine& weak, const PlacedLine& donor) {
  weak.line->bottom_offset = borrowed_offset(weak, donor);
  straighten_baseline(*weak.line);
  measure_residuals(*weak.line);
}

}  // namespace

void borrow_neighbour_baselines(POLY_BASE_ILIST& regions) {
  // A line that has borrowed stays weak, so the donors are the same throughout.
  std::vector<Donors> page;
  for (const POLY_REGN& region : only<POLY_REGN>(regions)) page.emplace_back(region);

  for (const Donors& own : page) {
    for (BK_LINE& line : bk_lines(own.region->textlines)) {
      if (!line.line->flag(TEXTLINE_FLAGS::weak_baseline)) continue;
      const PlacedLine weak{&line, own.region};
      const PlacedLine donor = find_baseline_donor(weak, own, page);
      if (!donor.line) continue;
      take_neighbour_baseline(weak, donor);
      if (!line.height_words.empty()) set_line_sublines(*line.line);
    }
  }
}

}  // namespace zelk
