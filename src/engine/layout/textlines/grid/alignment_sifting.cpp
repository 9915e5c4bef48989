#include "engine/layout/textlines/grid/alignment_sifting.h"

#include <cmath>
#include <optional>

#include "engine/layout/textlines/grid/alignment_tracing.h"
#include "host/base/arithmetic.h"
#include "host/base/histogram.h"
#include "host/base/threshold.h"

namespace zelk {
namespace {

DOUBLE_THRESHOLD align_regularity{"align_regularity", 0.125};  // The deviation allowed in a regular spacing.
// White narrower than this many pitches is only the gap between two characters.
DOUBLE_THRESHOLD align_narrow_on_short_edge{"align_narrow_on_short_edge", 1.5};
DOUBLE_THRESHOLD align_narrow_on_long_edge{"align_narrow_on_long_edge", 1.25};
// An edge is dropped when it has more narrow parts for each other one.
DOUBLE_THRESHOLD align_narrow_share{"align_narrow_share", 0.125};
// In typical heights; nearer edges are the sides of one thin line.
DOUBLE_THRESHOLD align_separator_width{"align_separator_width", 0.25};
// The least width of a gutter in typical heights, which the fewer parts its edges have the more is raised.
DOUBLE_THRESHOLD align_gutter_width{"align_gutter_width", 0.66};
DOUBLE_THRESHOLD align_gutter_parts{"align_gutter_parts", 6.5};
// How many parts of an edge one clump in its gutter outweighs.
DOUBLE_THRESHOLD align_big_clump_weight{"align_big_clump_weight", 8.0};
DOUBLE_THRESHOLD align_small_clump_weight{"align_small_clump_weight", 2.0};

constexpr int gap_partners_tried = 5;
constexpr int spacings_for_pitch = 10;
constexpr int parts_of_long_edge = 10;
constexpr int marks_for_rhythm = 4;
constexpr int separator_overhang = 2 * grid_cell_size;

void sort_by_intercept(BRK_LINE_LIST& lines) {
  lines.sort_by([](const BRK_LINE& line) { return line.intercept; });
}

bool has_edge_between(const BRK_LINE_LIST& edges, double from, double to) {
  return std::ranges::any_of(edges,
                             [&](const BRK_LINE& edge) { return from <= edge.intercept && edge.intercept <= to; });
}

// Between neighbouring gap lines within one run of text.
std::vector<double> gap_spacings(const Alignments& alignments, int least, int most) {
  std::vector<double> spacings;
  for (auto gap = alignments.gaps.begin(); gap; ++gap) {
    for (int ahead = 1; ahead <= gap_partners_tried && gap[ahead]; ++ahead) {
      const BRK_LINE& other = *gap[ahead];
      const double spacing = other.intercept - gap->intercept;
      if (spacing > most) break;
      if (spacing <= least || !other.runs_beside(*gap)) continue;
      if (!has_edge_between(alignments.left_edges, gap->intercept, other.intercept) &&
          !has_edge_between(alignments.right_edges, gap->intercept, other.intercept)) {
        spacings.push_back(spacing);
      }
      break;
    }
  }
  return spacings;
}

// The pitch, if the gap lines show one.
std::optional<double> check_alignment_spacing(const BK_GRID& grid, const Alignments& alignments) {
  const int most = text_run_reach * grid.typical_height / grid_cell_size * grid_cell_size + 1;
  const std::vector<double> spacings = gap_spacings(alignments, grid.small_limit, most);
  HISTOGRAM histogram(0, most);
  for (const double spacing : spacings) histogram.add(round_to_int(spacing));
  const double pitch = histogram.median();
  if (histogram.total_count() < spacings_for_pitch || pitch < std::max(grid.small_limit, 1)) return std::nullopt;

  histogram.clear();
  for (const double spacing : spacings) {
    histogram.add(round_to_int(spacing - (std::round(spacing / pitch) - 1) * pitch));
  }
  if (histogram.sd() > align_regularity * pitch) return std::nullopt;
  return histogram.median();
}

void drop_narrow_alignments(BRK_LINE_LIST& edges, double pitch) {
  edges.erase_if([&](const BRK_LINE& edge) {
    const bool is_long = edge.part_count() >= parts_of_long_edge;
    const double limit = pitch * (is_long ? align_narrow_on_long_edge : align_narrow_on_short_edge);
    const auto narrow =
        std::ranges::count_if(edge.parts, [&](const LINE_PART& part) { return part.thickness < limit; });
    return narrow > align_narrow_share * (edge.part_count() - narrow);
  });
}

// A strip of the page that leans with the edges; `left` and `right` are intercepts.
struct Strip {
  double left;
  double right;
  int top;
  int bottom;
};

Strip strip_between(const BRK_LINE& left, const BRK_LINE& right) {
  return {left.intercept, right.intercept, std::min(left.first, right.first), std::max(left.last, right.last)};
}

// A list may hold an "l" or a bar in every line. They are of one height, with the white between two lines of text under
// each. The pieces of a broken rule differ, or hardly part. The dots of "i" and "!" have no say.
bool are_characters(std::vector<I2BOX> pieces) {
  constexpr double tolerance = 1.15;
  constexpr int heights_per_gap = 8;
  const auto dots = std::ranges::partition(pieces, [](const I2BOX& box) { return box.height() >= 2 * box.width(); });
  if (dots.begin() != pieces.begin()) pieces.erase(dots.begin(), pieces.end());
  std::ranges::sort(pieces, {}, &I2BOX::top);
  const auto [lowest, highest] = std::ranges::minmax(pieces | std::views::transform(&I2BOX::height));
  const auto hardly_part = [&](const I2BOX& upper, const I2BOX& lower) {
    return heights_per_gap * (lower.top - upper.bottom) < highest;
  };
  return highest <= tolerance * lowest && std::ranges::adjacent_find(pieces, hardly_part) == pieces.end();
}

class EdgeSifter {
 public:
  EdgeSifter(BK_GRID& grid, double slope, Alignments& alignments)
      : grid_(grid), slope_(slope), lefts_(alignments.left_edges), rights_(alignments.right_edges) {}

  // Answers the pieces of edges that turn out to be the two sides of one thin line.
  BRK_LINE_LIST split_alignments() {
    for (auto left = lefts_.begin(); left; ++left) {
      auto right = right_edge_beside(*left);
      if (!right || right->intercept - left->intercept >= grid_.typical_height * align_separator_width) continue;
      cut_off_start(left, *right);
      cut_off_start(right, *left);
      cut_off_end(left, *right);
      cut_off_end(right, *left);
      left->is_separator = right->is_separator = true;
      if (!left->parts.empty() && !right->parts.empty()) delete_rule_in(strip_between(*left, *right));
    }
    BRK_LINE_LIST separators = lefts_.extract_if([](const BRK_LINE& edge) { return edge.is_separator; });
    separators.splice_back(rights_.extract_if([](const BRK_LINE& edge) { return edge.is_separator; }));
    return separators;
  }

  // An edge stays only if the white beside it is wide and empty enough for a gutter.
  void pair_alignments() {
    BRK_LINE_LIST kept_lefts;
    BRK_LINE_LIST kept_rights;
    for (BRK_LINE_LIST* edges : {&lefts_, &rights_}) {
      edges->erase_if([](const BRK_LINE& edge) { return edge.parts.empty(); });
    }
    while (!lefts_.empty() || !rights_.empty()) {
      if (lefts_.empty() || (!rights_.empty() && rights_.front()->intercept < lefts_.front()->intercept)) {
        std::unique_ptr<BRK_LINE> right = rights_.pop_front();
        if (settle_right_edge(*right)) kept_rights.push_back(std::move(right));
      } else {
        std::unique_ptr<BRK_LINE> left = lefts_.pop_front();
        if (left_edge_stays(*left, kept_rights)) kept_lefts.push_back(std::move(left));
      }
    }
    lefts_ = std::move(kept_lefts);
    rights_ = std::move(kept_rights);
  }

 private:
  using EdgeWalk = BRK_LINE_LIST::iterator;

  EdgeWalk right_edge_beside(const BRK_LINE& left) {
    return std::ranges::find_if(rights_, [&](const BRK_LINE& right) {
      const double distance = right.intercept - left.intercept;
      return distance >= 0 && (distance > grid_.small_limit || right.runs_beside(left));
    });
  }

  // Leaves the walk on the later piece.
  static void cut_off_start(EdgeWalk& edge, const BRK_LINE& other) {
    if (edge->runs_beside(other) && edge->first < other.first - separator_overhang) {
      edge.append(edge->split_at(other.first));
    }
  }
  static void cut_off_end(EdgeWalk& edge, const BRK_LINE& other) {
    if (edge->runs_beside(other) && edge->last > other.last + separator_overhang) {
      edge.append_after(edge->split_at(other.last));
    }
  }

  // `visit` gets each cell of the strip, and the strip's sides in that row.
  template <class Visit>
  void for_each_cell_of(const Strip& strip, Visit visit) {
    for (int row = grid_.row_of(strip.top); row <= grid_.row_of(strip.bottom); ++row) {
      const double left = strip.left + slope_ * grid_.y_of(row);
      const double right = strip.right + slope_ * grid_.y_of(row);
      grid_.for_each_cell({grid_.column_of(round_to_int(left)), row, grid_.column_of(round_to_int(right)), row},
                          [&](BK_CELL& cell) { visit(cell, left, right); });
    }
  }

  void delete_rule_in(Strip strip) {
    strip.left -= 1;
    strip.right += 1;
    std::vector<CLUMP*> pieces;
    std::vector<I2BOX> boxes;
    for_each_cell_of(strip, [&](BK_CELL& cell, double left, double right) {
      for (CLUMP_LIST* clumps : cell.lists()) {
        for (CLUMP& clump : *clumps) {
          const I2BOX& box = clump.box;
          if (box.right <= left || box.left >= right || box.bottom <= strip.top || box.top >= strip.bottom ||
              box.left < left - grid_.small_limit || box.right > right + grid_.small_limit) {
            continue;
          }
          pieces.push_back(&clump);
          boxes.push_back(box);
        }
      }
    });
    if (pieces.empty() || are_characters(std::move(boxes))) return;
    for (CLUMP* piece : pieces) take_from_list(piece);
  }

  double min_gutter(int parts) const {
    return align_gutter_width * grid_.typical_height * (align_gutter_parts + parts) / parts;
  }

  // Punctuation that recurs down the strip at even steps ends the lines of a text.
  bool holds_text(const Strip& strip, int parts) {
    int big = 0;
    int small = 0;
    std::vector<int> mark_rows;
    for_each_cell_of(strip, [&](const BK_CELL& cell, double left, double right) {
      const auto inside = [&](const CLUMP& clump) {
        return left < clump.box.centre_x() && clump.box.centre_x() < right;
      };
      big += static_cast<int>(std::ranges::count_if(cell.tall, inside));
      small += static_cast<int>(std::ranges::count_if(cell.small, inside));
      for (const CLUMP& clump : cell.normal | std::views::filter(inside)) {
        const bool is_big = std::max(clump.box.width(), clump.box.height()) > grid_.small_limit;
        ++(is_big ? big : small);
        if (!is_big) mark_rows.push_back(clump.box.centre_y());
      }
    });

    HISTOGRAM steps(0, static_cast<int>(2 * (strip.right - strip.left)));
    for (std::size_t i = 2; i < mark_rows.size(); ++i) {
      steps.add(std::max(mark_rows[i] - mark_rows[i - 1], mark_rows[i - 1] - mark_rows[i - 2]));
    }
    if (steps.total_count() >= marks_for_rhythm) {
      const double allowed = align_regularity * steps.median();
      if (steps.sd() < allowed) big += steps.total_count();
      if (steps.sd() > 2 * allowed) small -= steps.total_count();
    }
    return small * align_small_clump_weight + big * align_big_clump_weight > parts;
  }

  // True if it stays. If it does not, neither does the left edge that faces it.
  bool settle_right_edge(const BRK_LINE& right) {
    const double gutter = min_gutter(right.part_count());
    const auto left = std::ranges::find_if(lefts_, [&](const BRK_LINE& edge) { return edge.runs_beside(right); });
    if (!left || left->intercept > right.intercept + 2 * gutter) {
      return !holds_text({right.intercept, right.intercept + gutter, right.first, right.last}, right.part_count());
    }
    const int parts = std::max(left->part_count(), right.part_count());
    if (left->intercept - right.intercept >= min_gutter(parts) && !holds_text(strip_between(right, *left), parts)) {
      return true;
    }
    lefts_.erase(left.get());
    return false;
  }

  bool left_edge_stays(const BRK_LINE& left, const BRK_LINE_LIST& kept_rights) {
    const double gutter = min_gutter(left.part_count());
    for (auto right = kept_rights.last(); right && right->intercept >= left.intercept - 2 * gutter; --right) {
      if (right->runs_beside(left)) {
        return !holds_text(strip_between(*right, left), std::max(left.part_count(), right->part_count()));
      }
    }
    return !holds_text({left.intercept - gutter, left.intercept, left.first, left.last}, left.part_count());
  }

  BK_GRID& grid_;
  const double slope_;
  BRK_LINE_LIST& lefts_;
  BRK_LINE_LIST& rights_;
};

}  // namespace

void sift_alignments(BK_GRID& grid, double slope, Alignments& alignments) {
  const auto edge_lists = {&alignments.left_edges, &alignments.right_edges};
  for (BRK_LINE_LIST* edges : edge_lists) sort_by_intercept(*edges);
  sort_by_intercept(alignments.gaps);
  if (const std::optional<double> pitch = check_alignment_spacing(grid, alignments)) {
    for (BRK_LINE_LIST* edges : edge_lists) drop_narrow_alignments(*edges, *pitch);
  }
  EdgeSifter sifter(grid, slope, alignments);
  alignments.separators = sifter.split_alignments();
  sifter.pair_alignments();
  for (BRK_LINE_LIST* edges : edge_lists) sort_by_intercept(*edges);
}

}  // namespace zelk
