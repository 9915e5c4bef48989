// White runs down the page between two columns. It begins with a gap between two pieces that stand side by side, and
// goes on as long as the gaps below it leave it some width and no line crosses it.
#include "host/page/tables/columns/column_pairs.h"

#include <algorithm>
#include <cstdlib>
#include <limits>
#include <optional>

#include "host/page/tables/columns/pair_measures.h"

namespace zelk {
namespace {

constexpr std::size_t min_lines = 2;         // of either column
constexpr std::size_t min_longer_lines = 3;  // of one of them

// Two pieces side by side, with nothing between them.
struct Gap {
  const TextPiece* left = nullptr;
  const TextPiece* right = nullptr;

  int top() const { return std::min(left->box.top, right->box.top); }
  int bottom() const { return std::max(left->box.bottom, right->box.bottom); }
};

struct Gutter {
  std::vector<Gap> gaps;  // from the top
  tagRECT white;
  bool ended = false;

  bool is_crossed_by(const TextPiece& piece) const {
    const double slack = 0.15 * piece.size;
    return piece.box.left < white.right - slack && piece.box.right > white.left + slack;
  }
};

bool stand_side_by_side(const TextPiece& a, const TextPiece& b) {
  constexpr double min_overlap = 0.3;  // of the lower piece
  return a.box.v_overlap(b.box) > min_overlap * std::min(a.box.height(), b.box.height());
}

// Lines of two texts seldom stand quite level. Of two that a line meets halfway, the next column's counts, unless
// another column begins before it.
std::optional<Gap> gap_behind(const TextPiece& piece, const Pieces& pieces) {
  constexpr double farthest_behind_nearest = 3;  // in sizes
  const TextPiece* nearest = nullptr;
  const TextPiece* most_level = nullptr;
  const auto distance = [&](const TextPiece* other) {
    return other->box.left - piece.box.right + 2 * std::abs(other->baseline - piece.baseline);
  };
  for (const TextPiece* other : pieces) {
    if (other->box.left < piece.box.right || !stand_side_by_side(piece, *other)) continue;
    if (!nearest || other->box.left < nearest->box.left) nearest = other;
    if (!most_level || distance(other) < distance(most_level)) most_level = other;
  }
  if (!nearest) return {};
  const bool skips_column = most_level->box.left - nearest->box.left > farthest_behind_nearest * piece.size;
  return Gap{&piece, skips_column ? nearest : most_level};
}

// `pieces` are in the order of their baselines.
bool take_in(Gutter& gutter, const Gap& gap, const Pieces& pieces) {
  constexpr double farthest_gap = 7;  // in sizes, down the page; lists in the next section of a page began at 10
  constexpr double min_white = 0.65;  // likewise, across
  const int size = gap.left->size;
  const Gap& above = gutter.gaps.back();
  const int drop =
      std::min(gap.left->baseline, gap.right->baseline) - std::max(above.left->baseline, above.right->baseline);
  gutter.ended = drop > farthest_gap * size;
  Gutter narrowed{.gaps = {}, .white = gutter.white};
  narrowed.white.left = std::max(gutter.white.left, gap.left->box.right);
  narrowed.white.right = std::min(gutter.white.right, gap.right->box.left);
  if (gutter.ended || narrowed.white.width() < min_white * size) return false;
  const int slack = size / 2;
  const auto first = std::ranges::lower_bound(pieces, above.left->baseline - slack, {}, &TextPiece::baseline);
  const auto last = std::ranges::lower_bound(pieces, gap.left->baseline + slack, {}, &TextPiece::baseline);
  if (std::any_of(first, last, [&](const TextPiece* piece) { return narrowed.is_crossed_by(*piece); })) return false;
  gutter.white = narrowed.white;
  gutter.white.bottom = std::max(gutter.white.bottom, gap.bottom());
  gutter.gaps.push_back(gap);
  return true;
}

// The spaces of a few lines may stand below each other by chance, as a river of white in a paragraph.
bool is_river(const Gutter& gutter) {
  constexpr double widest = 1.3;  // in sizes
  constexpr std::size_t longest = 4;
  return gutter.gaps.size() < 2 ||
         (gutter.gaps.size() <= longest && gutter.white.width() <= widest * gutter.gaps.front().left->size);
}

// One column may go on above or below the other. A title in larger letters is no part of it.
void lengthen(Gutter& gutter, const Pieces& pieces) {
  constexpr double widest_step = 1.6;  // in sizes, from line to line
  constexpr double largest_letters = 1.2;
  const int size = gutter.gaps.front().left->size;
  tagRECT columns = gutter.white;
  for (const Gap& gap : gutter.gaps) columns = columns | gap.left->box | gap.right->box;
  const auto goes_on = [&](const TextPiece& piece, int step) {
    return step <= widest_step * piece.size && piece.size <= largest_letters * size && !gutter.is_crossed_by(piece);
  };
  for (const TextPiece* piece : pieces) {
    if (piece->baseline <= gutter.white.bottom || piece->box.h_overlap(columns) <= 0) continue;
    if (!goes_on(*piece, piece->box.top - gutter.white.bottom)) break;
    gutter.white.bottom = std::max(gutter.white.bottom, piece->box.bottom);
  }
  // The last line of a paragraph that runs over both columns.
  const auto ends_paragraph = [&](const TextPiece& piece, int step) {
    return std::ranges::any_of(pieces, [&](const TextPiece* above) {
      return above->baseline < piece.baseline && piece.box.top - above->box.bottom < step &&
             gutter.is_crossed_by(*above);
    });
  };
  for (auto piece = pieces.rbegin(); piece != pieces.rend(); ++piece) {
    if ((*piece)->baseline >= gutter.white.top || (*piece)->box.h_overlap(columns) <= 0) continue;
    const int step = gutter.white.top - (*piece)->box.bottom;
    if (!goes_on(**piece, step) || ends_paragraph(**piece, step)) break;
    gutter.white.top = std::min(gutter.white.top, (*piece)->box.top);
  }
}

std::vector<Gutter> find_white(const Pieces& pieces) {
  std::vector<Gutter> gutters;
  for (const TextPiece* piece : pieces) {
    const std::optional<Gap> gap = gap_behind(*piece, pieces);
    if (!gap) continue;
    bool is_taken = false;
    for (Gutter& gutter : gutters) is_taken |= !gutter.ended && take_in(gutter, *gap, pieces);
    const tagRECT white{gap->left->box.right, gap->top(), gap->right->box.left, gap->bottom()};
    if (!is_taken) gutters.push_back({.gaps = {*gap}, .white = white});
  }
  std::erase_if(gutters, is_river);
  for (Gutter& gutter : gutters) lengthen(gutter, pieces);
  return gutters;
}

// The nearest on that side, level with the piece; -1 without any.
int gutter_beside(const TextPiece& piece, std::span<const Gutter> gutters, bool on_right) {
  const int slack = piece.size / 4;
  int nearest = -1;
  int least = std::numeric_limits<int>::max();
  for (std::size_t i = 0; i < gutters.size(); ++i) {
    const tagRECT& white = gutters[i].white;
    const int distance = on_right ? white.left - piece.box.right : piece.box.left - white.right;
    const int height = piece.box.centre_y();
    if (height < white.top || height > white.bottom || distance < -slack || distance >= least) continue;
    least = distance;
    nearest = static_cast<int>(i);
  }
  return nearest;
}

// `pieces` are in the order of their baselines.
std::vector<TextPiece> joined_lines(const Pieces& pieces) {
  constexpr double aligned = 0.5;  // in sizes
  std::vector<TextPiece> lines;
  for (const TextPiece* piece : pieces) {
    if (lines.empty() || piece->baseline - lines.back().baseline >= aligned * piece->size) {
      lines.push_back(*piece);
      continue;
    }
    TextPiece& line = lines.back();
    line.text = piece->box.left < line.box.left ? piece->text + u' ' + line.text : line.text + u' ' + piece->text;
    line.box |= piece->box;
    line.bold = line.bold && piece->bold;
  }
  return lines;
}

}  // namespace

std::vector<ColumnPair> find_column_pairs(const Pieces& pieces, std::span<const RLINE> rules) {
  Pieces in_order = pieces;
  std::ranges::stable_sort(in_order, {}, &TextPiece::baseline);
  const std::vector<Gutter> gutters = find_white(in_order);
  std::vector<Pieces> left(gutters.size());
  std::vector<Pieces> right(gutters.size());
  for (const TextPiece* piece : in_order) {
    if (const int gutter = gutter_beside(*piece, gutters, true); gutter >= 0) left[gutter].push_back(piece);
    if (const int gutter = gutter_beside(*piece, gutters, false); gutter >= 0) right[gutter].push_back(piece);
  }
  std::vector<ColumnPair> pairs;
  for (std::size_t i = 0; i < gutters.size(); ++i) {
    ColumnPair pair{joined_lines(left[i]), joined_lines(right[i]), gutters[i].white, {}};
    const std::size_t shorter = std::min(pair.left.size(), pair.right.size());
    const std::size_t longer = std::max(pair.left.size(), pair.right.size());
    if (shorter >= min_lines && longer >= min_longer_lines) pairs.push_back(std::move(pair));
  }
  measure_pairs(pairs, rules);
  return pairs;
}

}  // namespace zelk
