#include "engine/layout/textlines/grid/alignment_tracing.h"

#include <optional>

#include "engine/model/clump/widest_gap.h"
#include "host/base/threshold.h"

namespace zelk {
namespace {

// All in typical heights.
DOUBLE_THRESHOLD align_max_offset{"align_max_offset", 0.5};  // from a clump's edge to the line that it joins
DOUBLE_THRESHOLD align_max_rms{"align_max_rms", 0.25};       // deviation from a line that is kept
// The least deviation that a line is given, so that no exact one outweighs all others in the page's slope.
DOUBLE_THRESHOLD align_min_rms{"align_min_rms", 0.0025};
// A line ends after so much without another clump of its own, and one height sooner for each clump in its way.
DOUBLE_THRESHOLD align_reach{"align_reach", 6.0};

DOUBLE_THRESHOLD align_max_unknown_slope{"align_max_unknown_slope", 0.25};  // while the page's slope is unknown
INT_THRESHOLD align_settled_parts{"align_settled_parts", 5};  // from which an edge counts in the estimate of the slope
// Of traced edge, after which the slope is estimated anew.
INT_THRESHOLD align_inches_per_estimate{"align_inches_per_estimate", 2, {0, 1000}};
// In mean errors, beyond which a part is no part of the edge.
DOUBLE_THRESHOLD align_outlier_factor{"align_outlier_factor", 3.0};

// Looks left and right from one cell for the widest white in its row of text.
class FeatureMarker {
 public:
  FeatureMarker(BK_GRID& grid, int column, int row) : grid_(grid), column_(column), row_(row) {}

  void mark(const CLUMP& seed) {
    span_ = {seed.box.left, seed.box.right, seed.box.right, seed.box.left};
    feed_column(column_);
    if (!speckled_) mark_narrow_gap();
    const bool text_on_left = search(-1);
    const bool text_on_right = search(1);
    mark_edge(Feature::left_edge, text_on_left, span_.low, span_.gap_end);
    mark_edge(Feature::right_edge, text_on_right, span_.high, span_.gap_start);
    if (text_on_left || text_on_right) mark_narrow_gap();
  }

 private:
  FeatureMark& mark_at(Feature feature, int x) { return grid_.cell(grid_.column_of(x), row_).mark(feature); }

  bool feed_column(int column) {
    bool fed = false;
    const auto feed = [&](const CLUMP_LIST& clumps, int min_size) {
      for (const CLUMP& clump : clumps) {
        if (std::max(clump.box.width(), clump.box.height()) < min_size) continue;
        biggest_gap(clump.box.left, clump.box.right, span_);
        fed = true;
      }
    };
    grid_.for_each_cell({column, row_ - 1, column, row_ + 1}, [&](const BK_CELL& cell) {
      feed(cell.normal, speckled_ ? 0 : grid_.small_limit);
      feed(cell.tall, 0);
      if (!speckled_) return;
      feed(cell.small, 0);
      feed(cell.tiny, 0);
    });
    return fed;
  }

  bool search(int direction) {
    for (int distance = 1; distance <= reach_; ++distance) {
      if (!feed_column(column_ + direction * distance)) continue;
      if (!speckled_) mark_narrow_gap();
      return true;
    }
    return false;
  }

  void mark_narrow_gap() {
    if (span_.width() <= (speckled_ ? grid_.tiny_limit : 0) || span_.width() >= word_gap_) return;
    const int centre = (span_.gap_start + span_.gap_end) / 2;
    if (FeatureMark& gap = mark_at(Feature::gap, centre); gap.x < 0) gap.set(centre, span_.width());
  }

  void mark_edge(Feature edge, bool text_beyond, int span_end, int gap_side) {
    if (!text_beyond) return mark_at(edge, span_end).set(span_end, reach_ * grid_cell_size);
    if (span_.width() > word_gap_) return mark_at(edge, gap_side).set(gap_side, span_.width());
    if (grid_.cell(column_, row_).mark(edge).x != FeatureMark::none) return;

    const int first = std::min(column_, grid_.column_of(span_.low) + 1);
    const int last = std::max(column_, grid_.column_of(span_.high) - 1);
    grid_.for_each_cell({first, row_, last, row_}, [&](BK_CELL& cell) {
      if (cell.mark(edge).x == FeatureMark::none) cell.mark(edge).x = FeatureMark::blocked;
    });
  }

  BK_GRID& grid_;
  const int column_;
  const int row_;
  const bool speckled_ = grid_.is_speckled();  // The letters may then be made of dots.
  const int reach_ = text_run_reach * grid_.typical_height / grid_cell_size + 1;
  const int word_gap_ = speckled_ ? grid_.tall_limit : (grid_.typical_height + grid_.small_limit) / 2;
  WidestGap span_;
};

BRK_LINE_LIST& list_for(Feature feature, Alignments& alignments) {
  if (feature == Feature::gap) return alignments.gaps;
  return feature == Feature::left_edge ? alignments.left_edges : alignments.right_edges;
}

// Grows at most one line in each column of the grid, from the top down.
class AlignmentTracer {
 public:
  AlignmentTracer(BK_GRID& grid, Feature feature, Alignments& alignments)
      : grid_(grid), feature_(feature), alignments_(alignments), slots_(grid.cols) {}

  std::optional<double> run() {
    for (int row = 0; row < grid_.rows; ++row) {
      for (int column = 0; column < grid_.cols; ++column) {
        const FeatureMark& mark = grid_.cell(column, row).mark(feature_);
        if (mark.x >= 0) take({mark.x, grid_.y_of(row), row, mark.extent}, column);
      }
      close_exhausted_lines(row);
    }
    for (std::unique_ptr<BRK_LINE>& slot : slots_) close(std::move(slot));
    for (BRK_LINE& line : output_) prune(line);
    output_.erase_if([&](const BRK_LINE& line) { return !line.is_good(max_rms_); });
    return slope_;
  }

 private:
  // The slot of the line that is to have the part, which is started if need be; none if the part is to be left out.
  std::optional<int> slot_for(const LINE_PART& part, int column) {
    const auto distance = [&](int slot) { return slots_[slot]->distance(part.across, part.along); };
    std::optional<int> nearest;
    for (const int slot : {column, column - 1, column + 1}) {
      if (slot < 0 || slot >= grid_.cols || !slots_[slot]) continue;
      if (!nearest || distance(slot) < distance(*nearest)) nearest = slot;
    }
    if (nearest) {
      const double limit = slope_ ? grid_.typical_height * align_max_offset
                                  : (part.along - slots_[*nearest]->last) * align_max_unknown_slope;
      if (distance(*nearest) <= limit) return nearest;
      if (slots_[column] || distance(*nearest) < grid_cell_size) return std::nullopt;
    }
    slots_[column] = std::make_unique<BRK_LINE>();
    return column;
  }

  void take(const LINE_PART& part, int column) {
    const std::optional<int> slot = slot_for(part, column);
    if (!slot) return;
    BRK_LINE& line = *slots_[*slot];
    if (line.part_count() >= align_settled_parts) growth_ += part.along - line.last;
    if (line.add_part(part) && line.part_count() == align_settled_parts) growth_ += line.last - line.first;
    if (growth_ > grid_.resolution * align_inches_per_estimate && (feature_ != Feature::gap || !slope_)) {
      estimate_vertical_slope();
      growth_ = 0;
    }
    if (!slots_[column]) slots_[column].swap(slots_[*slot]);
  }

  void estimate_vertical_slope() {
    std::vector<BRK_LINE*> lines;
    for (const std::unique_ptr<BRK_LINE>& slot : slots_) {
      if (slot) lines.push_back(slot.get());
    }
    for (BRK_LINE_LIST* list : {&alignments_.left_edges, &alignments_.right_edges, &alignments_.gaps}) {
      for (BRK_LINE& line : *list) lines.push_back(&line);
    }

    double sum = 0;
    double total_weight = 0;
    for (BRK_LINE* line : lines) {
      if (line->part_count() < align_settled_parts) continue;
      line->fit();
      const double weight =
          (line->last - line->first) * line->part_count() / std::max(line->rms, grid_.typical_height * align_min_rms);
      sum += weight * line->slope;
      total_weight += weight;
    }
    slope_ = total_weight > 0 ? sum / total_weight : 0;
    for (BRK_LINE* line : lines) line->fit_with_slope(*slope_);
  }

  bool is_blocked(int column, int row) const {
    return grid_.cell(column, row).mark(feature_).x == FeatureMark::blocked;
  }

  void close_exhausted_lines(int row) {
    for (int column = 0; column < grid_.cols; ++column) {
      BRK_LINE* line = slots_[column].get();
      if (!line) continue;
      line->pending_blocks += is_blocked(column, row);
      if (grid_.y_of(row) > line->last + (align_reach - line->pending_blocks) * grid_.typical_height) {
        close(std::move(slots_[column]));
      }
    }
  }

  void close(std::unique_ptr<BRK_LINE> line) {
    if (line && line->is_good(max_rms_)) output_.push_back(std::move(line));
  }

  bool text_lies_between(const LINE_PART& a, const LINE_PART& b) const {
    for (int row = std::min(a.step, b.step); row <= std::max(a.step, b.step); ++row) {
      if (is_blocked(grid_.column_of(a.across), row) || is_blocked(grid_.column_of(b.across), row)) return true;
    }
    return false;
  }

  // Drops stray parts from both ends, until two in a row are sound.
  void prune(BRK_LINE& line) const {
    std::vector<LINE_PART>& parts = line.parts;
    for (int end = 0; end < 2; ++end) {
      int sound = 0;
      for (auto part = parts.begin(); part != parts.end() && sound < 2;) {
        const bool stray = line.distance(part->across, part->along) > align_outlier_factor * line.rms + rounding ||
                           (part + 1 != parts.end() && text_lies_between(part[0], part[1]));
        sound = stray ? 0 : sound + 1;
        part = stray ? parts.erase(part) : part + 1;
      }
      std::ranges::reverse(parts);
    }
    line.refit();
  }

  static constexpr double rounding = 1e-6;  // Keeps a perfect line from being all outliers.

  BK_GRID& grid_;
  const Feature feature_;
  Alignments& alignments_;
  BRK_LINE_LIST& output_ = list_for(feature_, alignments_);
  const double max_rms_ = grid_.typical_height * align_max_rms;
  std::vector<std::unique_ptr<BRK_LINE>> slots_;
  std::optional<double> slope_;
  int growth_ = 0;  // Of the settled lines, since the slope was last estimated.
};

}  // namespace

void mark_text_features(BK_GRID& grid) {
  const int min_height = grid.is_speckled() ? 0 : grid.small_limit;
  for (int row = 0; row < grid.rows; ++row) {
    for (int column = 0; column < grid.cols; ++column) {
      const BK_CELL& cell = grid.cell(column, row);
      const auto seed = std::ranges::find_if(cell.normal.empty() ? cell.tall : cell.normal,
                                             [&](const CLUMP& clump) { return clump.box.height() >= min_height; });
      if (seed) FeatureMarker(grid, column, row).mark(*seed);
    }
  }
}

std::optional<double> trace_alignments(BK_GRID& grid, Feature feature, Alignments& alignments) {
  return AlignmentTracer(grid, feature, alignments).run();
}

}  // namespace zelk
