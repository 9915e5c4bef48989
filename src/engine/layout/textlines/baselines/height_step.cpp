// Finds where the glyphs of a line change size, as between a run-in heading and its text.

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>

#include "engine/layout/textlines/baselines/line_baseline.h"
#include "engine/model/clump/candidate.h"

namespace zelk {
namespace {

INT_THRESHOLD baseline_size_window{"baseline_size_window", 3, {1, 100}};  // Glyphs in a row that make a new size.

// A glyph whose bottom lies this many tolerances off is raised or lowered, and not of another size.
constexpr int off_level_tolerances = 3;

struct HeightRange {
  double low = 0;
  double high = std::numeric_limits<int>::max();

  bool holds(double height) const { return low <= height && height <= high; }
  double middle() const { return (low + high) / 2; }
  void narrow_to(double from, double to) { *this = {std::max(low, from), std::min(high, to)}; }
};

enum class Shows { cap_height, x_height, either };

struct SizedGlyph {
  const BASEBOX* box;
  Shows shows;
  double height;
};

std::optional<SizedGlyph> measure(const BASEBOX& box) {
  const CLUMPGRP* group = box.lower_class == LowerClass::baseline ? box.clump->single_group() : nullptr;
  const CLASS_CH* choice = group ? group->top_nonrej() : nullptr;
  const std::optional<Sublines> lines = choice ? choice->acceptable_sublines(box.box.bottom, *group) : std::nullopt;
  if (!lines || (lines->cap_height() == 0 && lines->x_height() == 0)) return std::nullopt;
  if (lines->cap_height() == 0) return SizedGlyph{&box, Shows::x_height, static_cast<double>(lines->x_height())};
  return SizedGlyph{&box, lines->x_height() == 0 ? Shows::cap_height : Shows::either,
                    static_cast<double>(lines->cap_height())};
}

// Consecutive glyphs of one size, and the heights that this size may have.
struct Stretch {
  HeightRange cap;
  HeightRange x;
  int glyphs = 0;
  int x_glyphs = 0;
  const BASEBOX* first = nullptr;

  HeightRange range_for(Shows shows) const {
    if (shows == Shows::either) return {x.low, cap.high};
    return shows == Shows::cap_height ? cap : x;
  }
  bool suits(const SizedGlyph& glyph) const { return range_for(glyph.shows).holds(glyph.height); }

  void add(const SizedGlyph& glyph, double tolerance) {
    const double height = glyph.height;
    if (glyphs++ == 0) start_with(glyph);
    if (glyph.shows == Shows::cap_height) {
      cap.narrow_to(height - tolerance, height + tolerance);
    } else if (glyph.shows == Shows::x_height) {
      x.narrow_to(height - tolerance, height + tolerance);
      ++x_glyphs;
    } else {
      cap.low = std::max(cap.low, height - tolerance);
      x.high = std::min(x.high, height + tolerance);
    }
  }

  void start_with(const SizedGlyph& glyph) {
    const double height = glyph.height;
    first = glyph.box;
    if (glyph.shows != Shows::x_height) x.low = height / xheight_max_cap_ratio;
    if (glyph.shows != Shows::cap_height) cap.high = height * xheight_max_cap_ratio;
    if (glyph.shows == Shows::cap_height) x.high = height / xheight_min_cap_ratio;
    if (glyph.shows == Shows::x_height) cap.low = height * xheight_min_cap_ratio;
  }

  // Its capitals are as high as the other's small letters.
  bool is_small_capitals_of(const Stretch& other) const {
    return x_glyphs == 0 && other.x.holds(cap.middle()) && cap.holds(other.x.middle());
  }
};

// The clump after the widest gap between two clumps of a line; null unless `to` comes later than `from`.
CLUMP* clump_after_widest_gap(const CLUMP& from, const CLUMP& to) {
  CLUMP* widest = nullptr;
  const auto gap_before = [](const CLUMP& clump) { return clump.box.left - clump.previous()->box.right; };
  for (CLUMP* clump = from.next(); clump; clump = clump->next()) {
    if (!widest || gap_before(*clump) > gap_before(*widest)) widest = clump;
    if (clump == &to) return widest;
  }
  return nullptr;
}

class SizeWalk {
 public:
  explicit SizeWalk(double tolerance) : tolerance_(tolerance) {}

  // Answers the clump at which the new size starts, once that is certain.
  CLUMP* take(const SizedGlyph& glyph) {
    file(glyph);
    if (candidate_.glyphs < baseline_size_window && misfits_ < baseline_size_window) return nullptr;

    if (current_.glyphs < baseline_size_window || current_.is_small_capitals_of(candidate_)) {
      current_ = candidate_;
    } else if (!candidate_.is_small_capitals_of(current_) && candidate_stands_apart()) {
      return clump_after_widest_gap(*last_accepted_->clump, *candidate_.first->clump);
    }
    accept(glyph);
    return nullptr;
  }

 private:
  void accept(const SizedGlyph& glyph) {
    last_accepted_ = glyph.box;
    candidate_ = {};
    misfits_ = 0;
  }

  void file(const SizedGlyph& glyph) {
    if (current_.suits(glyph)) {
      // A glyph that both sizes could claim decides nothing.
      if (glyph.shows == Shows::either && candidate_.glyphs > 0 && candidate_.suits(glyph)) return;
      current_.add(glyph, tolerance_);
      return accept(glyph);
    }
    const int level_change = last_accepted_ ? glyph.box->box.bottom - last_accepted_->box.bottom : 0;
    if (std::abs(level_change) >= off_level_tolerances * tolerance_) return;

    if (candidate_.glyphs == 1 && !candidate_.suits(glyph)) candidate_ = {};
    if (glyph.height <= candidate_.range_for(glyph.shows).high) {
      candidate_.add(glyph, tolerance_);
      misfits_ = 0;
    } else {
      ++misfits_;
    }
  }

  bool candidate_stands_apart() const {
    return candidate_.first->box.left - last_accepted_->box.right >= std::min(current_.x.low, candidate_.x.low);
  }

  const double tolerance_;
  Stretch current_;
  Stretch candidate_;
  const BASEBOX* last_accepted_ = nullptr;
  int misfits_ = 0;  // In a row, that suit neither stretch.
};

}  // namespace

void split_line_at_height_step(BK_LINE& line, POLY_REGN& region) {
  SizeWalk walk(baseline_grouping_distance * line.mean_height);
  for (const BASEBOX& box : line.baseboxes) {
    const std::optional<SizedGlyph> glyph = measure(box);
    if (CLUMP* first = glyph ? walk.take(*glyph) : nullptr) {
      insert_split_part(line, line.split(first, bk_regn(region)->skew), region);
      return;
    }
  }
}

}  // namespace zelk
