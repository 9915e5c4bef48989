// Gives dots, dashes, lone letters and pieces of broken characters to the nearest line that suits them.
#include <cstdlib>

#include "engine/layout/clumplines/line_merge/clump_line_debug.h"
#include "engine/layout/clumplines/line_merge/clump_line_tunables.h"
#include "engine/layout/clumplines/line_merge/line_neighbours.h"
#include "engine/layout/clumplines/line_merge/line_passes.h"
#include "host/base/statistics.h"

namespace zelk {
namespace {

// For a line that is low or narrow enough, this gathers the nearest lines around it, chooses one
// partner and tests it before the line absorbs it. A partner in the row needs a free way to the
// line; one above or below must be a small piece that fits the row. Closest carries the distances,
// and its default, the largest int, stands for no line. merge_split_chars is separate: it joins
// characters inside one line.
constexpr int small_line_search_above = 10;
constexpr int search_below = 300;
constexpr int max_distance = 32;
constexpr int widest_stacked_partner = 50;
constexpr int max_stacked_partner_chars = 3;
constexpr int row_slack = 5;
constexpr int row_neighbours = 3;  // on each side
constexpr int min_chars_for_width = 5;
constexpr int show_stacked_only = 2;  // a value of clumpline_display_merge_smalllines

struct Surroundings {
  Closest<CLUMPLINE> left, right, above, below;
  Closest<CLUMPLINE> covering;  // the distance is minus the shared area
};

Surroundings surroundings_of(const CLUMPLINE_SET& set, const CLUMPLINE& line) {
  const I2BOX& box = line.box;
  Surroundings around;
  for (CLUMPLINE* candidate : ending_below(set.lines, box.top - small_line_search_above)) {
    if (candidate == &line) continue;
    const I2BOX& other = candidate->box;
    if (other.top > box.bottom + search_below) break;
    if (box.v_overlap(other) > 0) {
      // A line in the same rows counts as left if it ends before this one does, even when the two
      // overlap, and its distance is then negative. What is neither left nor right spans all the
      // columns of the line.
      if (other.right < box.right) {
        around.left.offer(candidate, box.left - other.right);
      } else if (other.left > box.left) {
        around.right.offer(candidate, other.left - box.right);
      } else if (!candidate->merged) {
        // Negating the area makes the largest overlap the least distance. Merged lines are kept
        // out here but can win the other places, so merge_small_line checks the chosen partner for
        // that.
        around.covering.offer(candidate, -(box & other).area());
      }
    } else if (box.h_overlap(other) > 0) {
      (other.bottom <= box.top ? around.above : around.below).offer(candidate, -box.v_overlap(other));
    }
  }
  return around;
}

struct Partner {
  Closest<CLUMPLINE> nearest;
  RowSide side = RowSide::left;
  bool stacked = false;  // above or below, rather than in the row
};

// A covering line is taken only if there is some other neighbour, which gives the side.
Partner choose_partner(const CLUMPLINE& line, const Surroundings& around) {
  Partner partner;
  const auto offer = [&](const Partner& candidate) {
    // An empty candidate has the largest int as its distance and is dropped here, before its null
    // record is read. Equal distances keep the earlier offer, so left goes before right, above and
    // below.
    if (candidate.nearest.distance >= partner.nearest.distance) return;
    if (candidate.stacked || line.box.v_overlap(candidate.nearest.record->box) > line.box.height() / 2) {
      partner = candidate;
    }
  };
  offer({.nearest = around.left, .side = RowSide::left});
  offer({.nearest = around.right, .side = RowSide::right});
  offer({.nearest = around.above, .side = RowSide::left, .stacked = true});
  offer({.nearest = around.below, .side = RowSide::right, .stacked = true});
  if (partner.nearest.record && around.covering.record) partner = {{around.covering.record, 0}, partner.side, false};
  return partner;
}

bool has_free_way(const CLUMPLINE_SET& set, const CLUMPLINE& line, const Partner& partner) {
  const I2BOX& box = partner.nearest.record->box;
  if (partner.nearest.distance > box.height()) return false;
  // Inside out when the partner covers the line; then only a line that spans it is in the way.
  const I2BOX way = partner.side == RowSide::left ? I2BOX(box.right, box.top, line.box.right, box.bottom)
                                                  : I2BOX(line.box.left, box.top, box.left, box.bottom);
  // The way runs to the far edge of the line: with a left partner that ends at 100 and a line from
  // 110 to 118, it is 100 to 118. Lines that end at or above the partner's top cannot cross it, so
  // the search starts there.
  return std::ranges::none_of(ending_below(set.lines, box.top), [&](const CLUMPLINE* other) {
    return other != &line && other != partner.nearest.record && way.left < other->box.right &&
           way.right > other->box.left && way.v_overlap(other->box) > 0;
  });
}

bool is_piece_in_row(const CLUMPLINE& piece, const Surroundings& around) {
  const auto fits = [&](const Closest<CLUMPLINE>& beside) {
    // A neighbour that is absent, or at least its own height away, sets no condition. A near one
    // with rows 100 to 130 demands that the piece lie within 95 to 135.
    if (!beside.record || beside.distance >= beside.record->box.height()) return true;
    const I2BOX row = beside.record->box.grown(0, row_slack);
    return piece.box.top >= row.top && piece.box.bottom <= row.bottom;
  };
  return piece.box.width() <= widest_stacked_partner && piece.char_count() <= max_stacked_partner_chars &&
         fits(around.left) && fits(around.right);
}

I2BOX row_around(const CLUMPLINE_SET& set, const CLUMPLINE& line) {
  I2BOX row = line.box;
  const int height = line.box.height();
  for (const RowSide side : both_row_sides) {
    const CLUMPLINE* reached = &line;
    for (int step = 0; step < row_neighbours; ++step) {
      const CLUMPLINE* next = find_neighbour_line(set, *reached, side);
      // The limit stays the height of the starting line, while the gap is measured from the line
      // last reached.
      if (!next || gap_towards(side, reached->box, next->box) >= height) break;
      if (std::abs(reached->box.height() - next->box.height()) >= height) break;
      row |= next->box;
      reached = next;
    }
  }
  return row;
}

bool merge_small_line(const CLUMPLINE_SET& set, CLUMPLINE& line, MergePicture& picture) {
  const Surroundings around = surroundings_of(set, line);
  const Partner partner = choose_partner(line, around);
  // The distance must be tested first: without a partner it is the largest int, and this returns
  // before the null record is read.
  if (partner.nearest.distance > max_distance || partner.nearest.record->merged) return false;
  CLUMPLINE& other = *partner.nearest.record;
  if (partner.stacked ? !is_piece_in_row(other, around) : !has_free_way(set, line, partner)) return false;

  const bool stacked_only = clumpline_display_merge_smalllines == show_stacked_only;
  // The row of a stacked partner must share at least half the height of the line, so 6 rows for a
  // height of 12. Otherwise the two belong to different rows.
  if (partner.stacked && row_around(set, other).v_overlap(line.box) < line.box.height() / 2) {
    if (stacked_only) picture.mark(line.box, MergePicture::refused);
    return false;
  }
  absorb_clumpline(line, other);
  if (partner.stacked || !stacked_only) picture.mark(line.box);
  return true;
}

std::optional<int> regular_width(const CLUMPLINE& line) {
  if (line.char_count() < min_chars_for_width) return std::nullopt;
  CMean widths;
  for (const CLUMPCHAR* character : line.chars) widths.Add(character->box.width());
  const int mean = widths.Get(10, 3);
  const auto regular = std::ranges::count_if(
      line.chars, [&](const CLUMPCHAR* character) { return std::abs(character->box.width() - mean) < mean / 5; });
  // With a mean of 30, widths of 25 to 35 are regular, and 3 of 10 characters have to be. A mean
  // below 5 makes the tolerance 0, so no width is regular and the answer is empty.
  return regular >= line.char_count() / 3 ? std::optional(mean) : std::nullopt;
}

}  // namespace

int merge_small_lines(CLUMPLINE_SET& set, int limit) {
  MergePicture picture(clumpline_display_merge_smalllines, "merge_small_lines", set.lines);
  return merge_each_line(set, [&](CLUMPLINE& line) {
    return std::min(line.box.width(), line.box.height()) <= limit && merge_small_line(set, line, picture);
  });
}

void merge_split_chars(CLUMPLINE& line) {
  const std::optional<int> width = regular_width(line);
  if (!width) return;
  std::vector<CLUMPCHAR*> whole;
  const auto continues_last = [&](const I2BOX& piece) {
    const I2BOX& last = whole.back()->box;
    // For a width of 30 the joined box must stay narrower than 37.
    if ((last | piece).width() >= 5 * *width / 4) return false;
    // The piece must be nearer to the last character than that one is to its predecessor: with
    // gaps of 4 and 10 it joins. The first character has no such gap to compare.
    return whole.size() == 1 || piece.left - last.right < last.left - whole[whole.size() - 2]->box.right;
  };
  for (CLUMPCHAR* character : line.chars) {
    if (whole.empty() || !continues_last(character->box)) {
      whole.push_back(character);
    } else {
      whole.back()->box |= character->box;
      whole.back()->clumps.splice_back(character->clumps);
    }
  }
  if (whole.size() == line.chars.size()) return;
  line.chars = std::move(whole);
  set_clumpline_mean_size(line);
}

}  // namespace zelk
