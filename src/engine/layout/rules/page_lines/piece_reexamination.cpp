// Looks at the pieces of a line from each character beside it. Every verdict leaves a score on the piece, so that
// weak evidence at one character does not undo strong evidence at another.

#include "engine/layout/rules/page_lines/piece_reexamination.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <functional>
#include <optional>

namespace zelk {
namespace {

constexpr double min_character_millimetres = 0.88;

// Shares of the character's height.
constexpr double ascender_reach = 0.82;
constexpr double descender_reach = 0.3;
constexpr double overshoot = 0.1;
constexpr double top_slack = 0.15;
constexpr double min_stroke_height = 0.1;
constexpr double max_stroke_distance = 0.4;

// A character and the pieces of one line near it, in page coordinates.
class Encounter {
 protected:
  Encounter(const I2BOX& character, PAGE_LINE_PARTS& entry)
      : character_(character), height_(character.height()), line_(entry.band_line), parts_(entry.parts) {}

  const I2BOX& part(int index) const { return parts_[index]->box; }
  int part_count() const { return static_cast<int>(parts_.size()); }
  double above(double share) const { return character_.top - share * height_; }
  double below(double share) const { return character_.bottom + share * height_; }
  // Sideways; negative when the two overlap.
  int distance_to(int index) const { return -character_.h_overlap(part(index)); }

  void remark(int index, int distance) {
    LINE_PART_RECORD& record = *parts_[index];
    if (record.state == LPS_PART || distance < 0) return;
    const int score = height_ / std::max(distance, 1);
    if (score > 0 && record.score < 0) return;
    record.score = score;
    record.state = LPS_PART;
  }
  void remark(int index) { remark(index, distance_to(index)); }

  void unmark(int index, int distance, int score_when_touching) {
    LINE_PART_RECORD& record = *parts_[index];
    if (record.state == LPS_NONE) return;
    const int score = distance < 0 ? -height_ : distance == 0 ? score_when_touching : height_ / distance;
    if ((score > 0 && record.score < 0) || std::abs(record.score) > std::abs(score)) return;
    record.score = score;
    record.state = LPS_NONE;
  }
  void unmark(int index) { unmark(index, distance_to(index), height_); }

  const I2BOX character_;
  const int height_;
  const BAND_LINE& line_;
  std::vector<LINE_PART_RECORD*>& parts_;
};

class HorizontalEncounter : Encounter {
 public:
  HorizontalEncounter(const I2BOX& character, PAGE_LINE_PARTS& entry) : Encounter(character, entry) {}

  void examine() {
    const auto left_edge = [](const LINE_PART_RECORD* record) -> int { return record->box.left; };
    const auto beyond = std::ranges::upper_bound(parts_, character_.right + 1, {}, left_edge);
    const int rightmost = static_cast<int>(beyond - parts_.begin()) - 1;
    int overlapping = 0;
    for (int i = rightmost; i >= 0 && part(i).top <= character_.bottom; --i) {
      if (part(i).right < character_.left) continue;
      if (++overlapping == parts_that_prove_line) return remark_leftwards(rightmost);
      if (is_stroke(part(i))) parts_[i]->state = LPS_NONE;
    }
  }

 private:
  static constexpr int parts_that_prove_line = 4;
  static constexpr double max_gap_above = 0.3;
  static constexpr double max_stroke_height = 0.4;

  bool is_stroke(const I2BOX& piece) const {
    return character_.top - piece.bottom <= max_gap_above * height_ && piece.height() > line_.width &&
           piece.height() > min_stroke_height * height_ && piece.height() < max_stroke_height * height_;
  }

  void remark_leftwards(int from) {
    for (int i = from; i >= 0 && part(i).right >= character_.left - 1; --i) {
      if (part(i).top <= below(descender_reach)) remark(i);
    }
  }
};

// Where a gap between two pieces of a vertical line lies, seen from the character.
enum GAP_KIND { GAP_ABOVE, GAP_AT_TOP, GAP_AT_BOTTOM, GAP_BELOW, GAP_OTHER };

struct GAP_SLOT {
  GAP_KIND kind = GAP_OTHER;
  std::uint64_t gap = 0;  // unsigned, so that pieces which overlap outweigh any gap
  int from = 0;           // the piece below it
  int to = 0;             // the piece above it
};

// The topmost gap of each kind.
struct Gaps {
  std::array<GAP_SLOT, 5> slots{{{GAP_ABOVE}, {GAP_AT_TOP}, {GAP_AT_BOTTOM}, {GAP_BELOW}, {GAP_OTHER}}};
  int count = 0;
};

class VerticalEncounter : Encounter {
 public:
  VerticalEncounter(const I2BOX& character, PAGE_LINE_PARTS& entry, int page_height)
      : Encounter(character, entry), endless_gap_(page_height) {
    const std::pair<int, int> probe(character.bottom + static_cast<int>(descender_reach * height_), character.left);
    const auto position = [&](const LINE_PART_RECORD* record) { return entry.position(*record); };
    const auto beyond = std::ranges::upper_bound(parts_, probe, {}, position);
    lowest_ = std::min(static_cast<int>(beyond - parts_.begin()), part_count() - 1);
  }

  void examine() {
    remark_long_pieces();
    const Gaps gaps = find_gaps();
    if (gaps.count >= gaps_that_prove_line) return remark_all_beside();
    judge_between_largest_gaps(gaps);
    unmark_strokes_at_bottom(unmark_strokes_at_top());
  }

 private:
  static constexpr int gaps_that_prove_line = 5;

  void remark_up_to(int row) {
    for (int i = lowest_; i >= 0; --i) {
      if (part(i).top > below(descender_reach)) continue;
      if (part(i).bottom < row) break;
      remark(i);
    }
  }
  void remark_all_beside() { remark_up_to(character_.top - static_cast<int>(ascender_reach * height_)); }

  // No stroke of a character reaches that far beyond it.
  void remark_long_pieces() {
    bool passes_above = false;
    bool passes_below = false;
    for (int i = lowest_; i > 0; --i) {
      const I2BOX& piece = part(i);
      if (piece.top >= below(descender_reach) + 1) continue;
      if (piece.bottom <= above(ascender_reach) - 1) break;
      const double rise = static_cast<double>(character_.top - piece.top) / height_;
      const double drop = static_cast<double>(piece.bottom - character_.bottom) / height_;
      const bool reaches_top = piece.bottom >= character_.top;
      const bool reaches_bottom = piece.top <= character_.bottom;
      if ((rise >= overshoot && drop >= overshoot) || (reaches_top && rise > ascender_reach)) {
        remark(i);
      } else if (reaches_bottom && drop > descender_reach) {
        remark_up_to(piece.top - 1);
      } else {
        passes_below |= reaches_bottom && drop >= overshoot;
        passes_above |= reaches_top && rise >= overshoot;
        if (passes_above && passes_below) remark_all_beside();
      }
    }
  }

  // Of the gap that runs from row `upper` to the next piece, if there is one.
  std::optional<GAP_KIND> gap_kind(int upper, std::optional<int> lower) const {
    const bool is_open = !lower || *lower > upper;
    if (upper > below(overshoot) && (!lower || *lower >= below(descender_reach))) return GAP_BELOW;
    if (upper >= below(-overshoot) && upper <= below(overshoot) && is_open) return GAP_AT_BOTTOM;
    if (!lower) return std::nullopt;
    if (is_open && *lower >= above(top_slack) && *lower <= above(-top_slack)) return GAP_AT_TOP;
    if (upper <= above(ascender_reach) && *lower > above(ascender_reach) && *lower < above(overshoot)) return GAP_ABOVE;
    return GAP_OTHER;
  }

  Gaps find_gaps() const {
    Gaps gaps;
    for (int i = lowest_; i >= 0; --i) {
      const int upper = part(i).bottom;
      if (upper > below(descender_reach)) continue;
      const std::optional<int> lower = i < lowest_ ? std::optional<int>(part(i + 1).top) : std::nullopt;
      if (const std::optional<GAP_KIND> kind = gap_kind(upper, lower)) {
        gaps.slots[*kind] = {*kind, lower ? static_cast<std::uint64_t>(*lower - upper) : endless_gap_, i + 1, i};
        gaps.count += *kind != GAP_AT_TOP && *kind != GAP_OTHER;
      }
      if (upper < above(ascender_reach)) break;
    }
    return gaps;
  }

  // What lies between two gaps that frame the character is more likely a part of it than of the line.
  void judge_between_largest_gaps(Gaps gaps) {
    const int line_top = part(0).top;
    if (line_top >= above(ascender_reach) && line_top <= above(-overshoot)) {
      GAP_SLOT& before_line = gaps.slots[line_top < above(overshoot) ? GAP_ABOVE : GAP_AT_TOP];
      before_line.gap = endless_gap_;
      before_line.from = 0;
    }
    std::ranges::stable_sort(gaps.slots, std::greater(), &GAP_SLOT::gap);
    const auto [upper, lower] = std::ranges::minmax(gaps.slots[0], gaps.slots[1], {}, &GAP_SLOT::kind);
    if (lower.kind == GAP_OTHER || upper.gap == 0 || lower.gap == 0) return remark_all_beside();

    const bool belongs_to_line = upper.kind == GAP_ABOVE && lower.kind != GAP_AT_BOTTOM;
    for (int i = upper.from; i <= lower.to; ++i) {
      if (belongs_to_line) {
        remark(i, distance_to(0));
      } else {
        unmark(i, distance_to(0), -height_);
      }
    }
  }

  // A character no wider than the line can claim only the first piece that it meets.
  bool may_claim(int index, int pieces_met) const {
    return distance_to(index) <= max_stroke_distance * height_ + 1 &&
           (pieces_met == 0 || character_.width() > line_.width);
  }

  // Such as the dot of an "i". Answers the first piece that lies far above the character.
  int unmark_strokes_at_top() {
    constexpr double upper_zone = 0.4;
    constexpr double foot_zone = 0.2;
    constexpr double max_stroke_height = 0.6;
    constexpr double max_gap_above = 0.58;
    int pieces_met = 0;
    for (int i = lowest_; i >= 0; --i) {
      const I2BOX& piece = part(i);
      if (piece.bottom > above(-upper_zone)) {
        if (piece.bottom <= below(-foot_zone) && piece.top < above(overshoot)) remark(i);
        continue;
      }
      if (piece.bottom < above(ascender_reach)) return i;
      if (piece.top > above(-overshoot)) continue;
      const bool is_off_line = piece.top < line_.x1 || piece.bottom > line_.x2;
      const bool is_stroke_sized =
          piece.height() > min_stroke_height * height_ && piece.height() < max_stroke_height * height_;
      const bool is_near = character_.top - piece.bottom <= max_gap_above * height_;
      if (is_off_line && is_stroke_sized && is_near && may_claim(i, pieces_met)) unmark(i);
      ++pieces_met;
    }
    return 0;
  }

  void unmark_strokes_at_bottom(int first) {
    int pieces_met = 0;
    for (int i = first; i < part_count() && part(i).bottom <= below(descender_reach); ++i) {
      const I2BOX& piece = part(i);
      if (piece.bottom < character_.bottom) continue;
      const bool is_tail = piece.top >= character_.bottom && piece.bottom > line_.x2 &&
                           piece.height() >= min_stroke_height * height_ && may_claim(i, pieces_met);
      if (piece.top < line_.x1 || is_tail) unmark(i);
      ++pieces_met;
    }
  }

  const std::uint64_t endless_gap_;
  int lowest_ = 0;  // where the walks up the line begin
};

void reexamine_cell(const LINE_GRID_CELL& cell, const LineGrid& grid) {
  const int min_height = std::max(grid.pixels_in(min_character_millimetres), 1);
  for (LINE_PART_RECORD* character : cell.clumps) {
    if (character->thin_part || character->box.height() < min_height) continue;
    for (PAGE_LINE_PARTS* line : cell.lines) {
      if (line->parts.empty() || !character->meets_first_time(*line)) continue;
      if (line->band_line.vertical) {
        VerticalEncounter(character->box, *line, grid.page_height()).examine();
      } else {
        HorizontalEncounter(character->box, *line).examine();
      }
    }
  }
}

}  // namespace

void reexamine_line_pieces(LineGrid& grid, const I2BOX& block) {
  for (LINE_PART_RECORD& record : grid.records) record.lines_met.clear();
  const I2BOX area = block.grown(grid.cell_side(), grid.cell_side());
  const GridSpan columns = grid.columns_of(area);
  const GridSpan rows = grid.rows_of(area);
  for (int column = columns.first; column <= columns.last; ++column) {
    for (int row = rows.first; row <= rows.last; ++row) reexamine_cell(grid.cell(column, row), grid);
  }
}

}  // namespace zelk
