// Mends a line of text that fell apart where some of its characters lie in pieces, one above the other.
#include <cstdlib>

#include "engine/layout/clumplines/line_merge/line_neighbours.h"
#include "engine/layout/clumplines/line_merge/line_passes.h"

namespace zelk {
namespace {

// Two passes over short lines that may be pieces of broken characters. Both look for a flank on
// each side, two lines of similar height, and take the box between them as the gap that the pieces
// must fit into. `merge_stacked_pieces` joins only the pieces, leaving the flanks as they are,
// while `close_gap` joins pieces and flanks into the left flank, and so asks for even lines above
// and below as well. The searches rely on `set.lines` being ordered by bottom edge.
constexpr int bottom_slack = 6;
constexpr int max_flank_ratio = 5;
constexpr int line_spacing_slack = 5;

// The lines on either side of a fragment.
struct Flanks {
  CLUMPLINE* left;
  CLUMPLINE* right;

  // Spans the rows of both flanks. With the left one ending at x 200 in rows 50 to 80 and the
  // right one starting at 260 in rows 52 to 84, the gap is 200 to 260 by 50 to 84.
  I2BOX gap() const {
    const I2BOX both = left->box | right->box;
    return {left->box.right, both.top, right->box.left, both.bottom};
  }
};

bool is_short(const CLUMPLINE& line) { return line.box.width() <= 3 * line.box.height(); }

// Selects by bottom edge: for a line in rows 100 to 110 and a depth of 0, bottoms from about 70 to
// 116.
std::vector<CLUMPLINE*> lines_around(const CLUMPLINE_SET& set, const CLUMPLINE& line, int depth) {
  return other_lines_ending_in(set, line, line.box.top - 3 * line.box.height(), line.box.bottom + depth + bottom_slack);
}

std::optional<Flanks> matching_flanks(std::span<CLUMPLINE* const> around, const CLUMPLINE& line) {
  const Flanks flanks{closest_beside(around, line, RowSide::left, 1).record,
                      closest_beside(around, line, RowSide::right, 1).record};
  if (!flanks.left || !flanks.right) return std::nullopt;
  // The list form of `std::minmax` returns values, not references, so the temporary heights may
  // go.
  const auto [lower, higher] = std::minmax({flanks.left->box.height(), flanks.right->box.height()});
  const int height = line.box.height();
  if (lower < height || higher > max_flank_ratio * height || higher - lower > lower / 4) return std::nullopt;
  return flanks;
}

// Keeps those that overlap the gap. False when one of them sticks out of it.
bool keep_pieces_in(const I2BOX& gap, std::vector<CLUMPLINE*>& pieces) {
  std::erase_if(pieces, [&](const CLUMPLINE* piece) { return piece->merged || !gap.overlaps(piece->box); });
  return std::ranges::all_of(pieces, [&](const CLUMPLINE* piece) { return gap.contains(piece->box); });
}

bool merge_stacked_pieces(const CLUMPLINE_SET& set, CLUMPLINE& line) {
  std::vector<CLUMPLINE*> pieces = lines_around(set, line, 0);
  const std::optional<Flanks> flanks = matching_flanks(pieces, line);
  if (!flanks || gap_towards(RowSide::left, line.box, flanks->left->box) > flanks->left->box.height() ||
      gap_towards(RowSide::right, line.box, flanks->right->box) > flanks->right->box.height()) {
    return false;
  }
  std::erase_if(pieces, [&](const CLUMPLINE* piece) {
    // A piece may merely touch the rows of the line, but must share columns with it: pieces are
    // stacked, not side by side.
    return line.box.v_overlap(piece->box) < 0 || line.box.h_overlap(piece->box) <= 0;
  });
  // The emptiness test comes second because `keep_pieces_in` removes pieces, and returns true for
  // an empty list.
  if (!keep_pieces_in(flanks->gap(), pieces) || pieces.empty()) return false;
  merge_into_lowest(line, pieces);
  return true;
}

// Whether whole lines run above and below the gap, equally far from it.
bool lies_between_even_lines(const CLUMPLINE_SET& set, const CLUMPLINE& line, const Flanks& flanks) {
  const I2BOX gap = flanks.gap();
  const int height = gap.height();
  const I2BOX span = gap.grown(3 * height / 4, 0);
  const CLUMPLINE* above = find_earlier_text_line(set, line, flanks.left->box.top - height, span, height);
  if (!above) return false;
  Closest<CLUMPLINE> below;
  // For a gap 40 high that ends at 200, candidates end between about 220 and 280, and must start
  // below 200.
  for (CLUMPLINE* other : other_lines_ending_in(set, line, gap.bottom + height / 2, gap.bottom + 2 * height)) {
    if (other->box.top > gap.bottom && spans_at_height(*other, span, height)) {
      below.offer(other, other->box.top - gap.bottom);
    }
  }
  // With 10 free rows above the gap, the nearest line below may be up to 15 away, but not 16.
  return below.record && std::abs(gap.top - above->box.bottom - below.distance) <= line_spacing_slack;
}

bool close_gap(const CLUMPLINE_SET& set, const CLUMPLINE& line) {
  const std::optional<Flanks> flanks = matching_flanks(lines_around(set, line, 3 * line.box.height()), line);
  if (!flanks) return false;
  const I2BOX gap = flanks->gap();
  if (gap.width() > 2 * gap.height() || !lies_between_even_lines(set, line, *flanks)) return false;
  // Taken from the set itself, so the examined line can be among the pieces, hence the minimum of
  // two. Lines further down the page are dropped by the overlap test.
  std::vector pieces(set.lines.begin() + first_bottom_after(set.lines, gap.top), set.lines.end());
  if (!keep_pieces_in(gap, pieces) || pieces.size() < 2) return false;
  for (CLUMPLINE* piece : pieces) absorb_clumpline(*flanks->left, *piece);
  absorb_clumpline(*flanks->left, *flanks->right);
  return true;
}

}  // namespace

int merge_short_line_fragments(CLUMPLINE_SET& set) {
  return merge_each_line(set, [&](CLUMPLINE& line) { return is_short(line) && merge_stacked_pieces(set, line); });
}

int merge_gap_fragments(CLUMPLINE_SET& set) {
  return merge_each_line(set, [&](CLUMPLINE& line) { return is_short(line) && close_gap(set, line); });
}

}  // namespace zelk
