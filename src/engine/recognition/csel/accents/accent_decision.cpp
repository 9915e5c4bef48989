// Which accent a mark above a letter is.
//
// An accent is a few pixels high, and its shape is mostly noise. What lasts is where its ink lies, so it is laid on a
// grid of four rows and five columns and judged by the balance of the cells: a grave is heavy at the top left and the
// bottom right, a circumflex has two feet, a diaeresis has no middle. Only accents that the language has on this letter
// are candidates. Each test may count on the ones before it having failed, and the last weighs what evidence is left.

#include "engine/recognition/csel/accents/accent_decision.h"

#include <algorithm>
#include <bit>
#include <cstdlib>
#include <numeric>
#include <span>

namespace zelk::csel {
namespace {

using enum Accent;

// What the numbers of runs in the mark's rows suggest. Two strokes or two dots make two runs in a row. Four or more are
// a crowd, as where the arms of the letter stand beside them.
enum class RunShape { simple, forked, ringed };

RunShape run_shape(const AccentZone& zone) {
  const int rows = zone.rows >= 8 ? zone.rows - 1 : zone.rows;
  if (rows < 3) return RunShape::simple;
  const auto end = zone.row_runs.begin() + rows;
  const auto crowded = std::find_if(zone.row_runs.begin() + 2, end, [](int runs) { return runs >= 4; });
  if (crowded == end) return RunShape::simple;
  if (zone.row_runs[1] >= 3) return RunShape::ringed;
  return std::all_of(crowded + 1, end, [](int runs) { return runs >= 3; }) ? RunShape::forked : RunShape::simple;
}

// The zone's rows, less a single stray pixel at the top or the bottom.
std::span<const int> trimmed_rows(const AccentZone& zone) {
  std::span<const int> rows = std::span(zone.row_ink).first(zone.rows);
  if (rows.size() > 1 && rows.front() == 1) rows = rows.subspan(1);
  if (rows.size() > 1 && rows.back() == 1) rows = rows.first(rows.size() - 1);
  return rows;
}

int larger_middle(std::span<const int> counts) {
  return std::max(counts[counts.size() / 2], counts[(counts.size() - 1) / 2]);
}

// Whether the mark is solid and roundish. Its sides may differ by about a third of the shorter one, or by two thirds if
// enough rows and columns are full. Anything longer is a stroke. A high mark is only held to this where it could be an
// acute or a grave.
bool is_blob(const AccentZone& zone, Accents candidates) {
  const std::span<const int> rows = trimmed_rows(zone);
  const std::span<const int> columns = std::span(zone.column_ink).subspan(zone.left, zone.width());
  const int height = static_cast<int>(rows.size());
  const int width = zone.width();
  const int column_lack = std::max(height - larger_middle(columns), 0);
  const int row_lack = std::max(width - larger_middle(rows), 0);
  bool solid_cross = column_lack + row_lack <= 1;

  if (width > height || candidates.has_any({acute, grave})) {
    const int elongation = std::abs(height - width);
    const int allowed = (std::min(height, width) - 1) / 3 + 1;
    if (elongation > 2 * allowed) return false;
    if (elongation > allowed) solid_cross = false;
  }
  if (solid_cross) return true;
  const auto full_columns = std::ranges::count_if(columns, [&](int ink) { return ink >= height - 1; });
  const auto full_rows = std::ranges::count_if(rows, [&](int ink) { return ink >= width - 1; });
  return (full_columns >= width / 2 && full_rows >= height / 2) ||
         (full_columns > 0 && full_rows > 0 && full_columns + full_rows > std::min(height, width));
}

// Ink is measured by `peak_`, that of the fullest cell, so that the limits hold for marks of every size.
class AccentJudge {
 public:
  AccentJudge(const segment_struct& segment, const AccentZone& zone, Accents candidates)
      : segment_(segment), zone_(zone), candidates_(candidates) {}

  Accents cs_accent_decide() const {
    if (candidates_.has(dot) && is_dot()) return dot;
    if (candidates_.has_all({diaeresis, ring})) {
      if (const Accents accent = diaeresis_or_ring(); accent.any()) return accent;
    }
    if (candidates_.has(tilde) && is_tilde()) return tilde;
    if (const Accents accent = clear_slant(); accent.any()) return accent;
    const bool one_stroke = runs_ == RunShape::simple ||
                            (side_difference_ > peak_ && (side_difference_ >= 2 * peak_ || column(middle_) > peak_));
    if ((zone_.is_split || !one_stroke) && candidates_.has(default_guess())) return default_guess();
    return weigh_evidence();
  }

 private:
  int cell(int row, int x) const { return zone_.grid[row][x]; }
  int upper(int x) const { return cell(0, x) + cell(1, x); }
  int lower(int x) const { return cell(2, x) + cell(3, x); }
  int column(int x) const { return upper(x) + lower(x); }
  int beside_middle() const { return column(middle_ - 1) + column(middle_ + 1); }

  int fullest_cell() const {
    int fullest = 0;
    for (const auto& row : zone_.grid) fullest = std::max(fullest, std::ranges::max(row));
    return std::min(fullest, zone_.cell_area);
  }

  // Positive when the ink runs from the top left to the bottom right.
  int diagonal_balance() const {
    const auto top_heaviness = [&](int x) { return upper(x) - lower(x); };
    return top_heaviness(left_) + top_heaviness(left_ + 1) - top_heaviness(right_ - 1) - top_heaviness(right_);
  }

  // How much more ink the lower half has on one side than in the middle.
  int foot(int side, int other_side) const {
    const bool only_other_side = lower(side) == 0 && lower(middle_) == 0 && lower(other_side) > 0;
    return only_other_side ? -peak_ : lower(side) - lower(middle_);
  }

  // The same for the bottom row alone.
  int toe(int side) const {
    return cell(3, left_) + cell(3, middle_) + cell(3, right_) > peak_ ? cell(3, side) - cell(3, middle_) : 0;
  }

  int difference_of_columns(int a, int b) const {
    int difference = 0;
    for (const auto& row : zone_.grid) difference += std::abs(row[a] - row[b]);
    return difference;
  }

  int difference_of_sides() const {
    const auto has_peak = [&](int x) {
      return std::ranges::any_of(zone_.grid, [&](const auto& row) { return row[x] == peak_; });
    };
    if (peak_ >= 4 && left_ == 0 && right_ == 4 && has_peak(0) && has_peak(4)) return difference_of_columns(0, 4);
    return difference_of_columns(left_ == 1 && right_ == 4 ? 2 : 1, left_ == 0 && right_ == 3 ? 2 : 3);
  }

  // For a mark of two parts or two strokes. Two dots leave the middle at most a quarter of the ink beside it, or an
  // eighth where all of it is at the top, as in the tip of a circumflex.
  Accent default_guess() const {
    const bool middle_only_on_top = lower(middle_) == 0 && cell(0, middle_) > 0;
    const int share = middle_only_on_top || column(middle_) == 0 ? 8 : 4;
    return zone_.is_split || column(middle_) <= beside_middle() / share ? diaeresis : circumflex;
  }

  // The density is the ink in percent of the mark's box: a disc fills 79, a slanted stroke much less. The height share
  // is in percent of the whole letter with its mark.
  bool is_dot() const {
    if (zone_.width() < 4) return true;
    const std::span<const int> rows = trimmed_rows(zone_);
    const int density =
        100 * std::accumulate(rows.begin(), rows.end(), 0) / static_cast<int>(rows.size() * zone_.width());
    const int height_share = 100 * zone_.rows / segment_.height;
    const int lean = std::abs(balance_);
    if (!blob_ || zone_.is_split || runs_ != RunShape::simple || lean > 3 * peak_) return false;
    if (density <= 64 && height_share >= 29) return false;
    if (column(middle_) >= beside_middle()) return true;
    if (candidates_.has_any({acute, grave}) && lean > 2 * peak_) return false;

    const int corners = cell(0, left_) + cell(0, right_) + cell(3, left_) + cell(3, right_);
    const int slight = peak_ < 4 ? peak_ + 1 : peak_ / 2;
    const bool dense = density >= 76 ? height_share < 30 : density >= 71 && height_share < 20;
    const bool symmetric = lean <= slight && side_difference_ <= slight;
    const bool round_below =
        lean <= peak_ && left_foot_ < 0 && right_foot_ < 0 && std::abs(left_foot_ - right_foot_) <= slight;
    return corners <= peak_ || dense || symmetric || round_below;
  }

  // Ink all round an empty cell.
  bool has_hollow_centre() const {
    const auto has_both_sides = [&](int row) {
      return cell(row, 0) + cell(row, 1) > 0 && cell(row, 3) + cell(row, 4) > 0;
    };
    if (cell(1, 2) <= peak_ / 2) return cell(0, 2) > 0 && lower(2) > 0 && has_both_sides(1);
    return cell(2, 2) <= peak_ / 2 && cell(3, 2) > 0 && upper(2) > 0 && has_both_sides(2);
  }

  // A ring is about as wide as high. Two dots side by side are wider, by three quarters or more.
  Accents diaeresis_or_ring() const {
    if (blob_) {
      const int off_centre = std::abs((zone_.left + zone_.right) / 2 - segment_.width / 2);
      return off_centre <= segment_.width / 6 ? ring : diaeresis;
    }
    const bool open_top = cell(0, middle_ - 1) == 0 || cell(0, middle_) == 0 || cell(0, middle_ + 1) == 0;
    const bool wide_with_gaps = runs_ != RunShape::simple && 4 * zone_.width() >= 7 * zone_.rows;
    if ((zone_.is_split && open_top) || wide_with_gaps) return diaeresis;
    return candidates_ == Accents{diaeresis, ring} || has_hollow_centre() ? ring : Accents{};
  }

  // Wide and low, with a wave in it or none left. Otherwise "VÕI" reads as "Vol".
  bool is_tilde() const {
    const int width = zone_.width();
    if (width <= zone_.rows + 1) return false;
    const auto wave = [&](int side) { return lower(side) - lower(middle_) + upper(middle_) - upper(side); };
    const int stronger = std::max(wave(left_), wave(right_));
    const int weaker = std::min(wave(left_), wave(right_));
    const int asymmetry = difference_of_columns(0, 4) + difference_of_columns(1, 3);
    if (width > 2 * zone_.rows || (stronger < peak_ && asymmetry <= 3 * peak_)) return true;
    if (stronger > 2 * peak_) return false;
    const bool is_flat_wave = asymmetry <= 4 * peak_ && 5 * width >= 7 * zone_.rows && weaker < 1;
    const bool is_large_and_even =
        segment_.height / 3 < zone_.rows && asymmetry <= peak_ && 2 * segment_.width < 3 * width;
    return is_flat_wave || is_large_and_even;
  }

  Accents slant() const { return candidates_ & (balance_ > 0 ? grave : acute); }

  // One stroke that leans, and so stands on one foot only.
  Accents clear_slant() const {
    const bool stands_on_toes = toe(left_) > 0 && toe(right_) > 0 && toe(left_) + toe(right_) > peak_;
    const bool has_top_corner = upper(left_) + upper(right_) > 0;
    const int lifted_feet = has_top_corner ? (left_foot_ < 0) + (right_foot_ < 0) - stands_on_toes : 0;
    const int lean = std::abs(balance_);
    const bool one_slanted_stroke = !zone_.is_split && lifted_feet >= 1 && runs_ == RunShape::simple &&
                                    side_difference_ >= 2 * peak_ && column(middle_) > peak_ && lean > peak_;
    const bool steep = (balance_ > 0 ? left_foot_ : right_foot_) <= -peak_ && lean > 2 * peak_;
    return one_slanted_stroke || steep ? slant() : Accents{};
  }

  Accents weigh_evidence() const {
    const int slack = segment_.height / 16;  // in pixels, between a mark's height and its width
    const bool two_feet = left_foot_ > 0 && right_foot_ > 0;
    const int for_circumflex = (slack + zone_.rows < zone_.width()) + (runs_ == RunShape::forked) +
                               (right_foot_ > peak_ && left_foot_ > 0) + (left_foot_ > peak_ && right_foot_ > 0) +
                               (two_feet && left_foot_ + right_foot_ > peak_) + (toe(left_) + toe(right_) > peak_);
    const int for_slant =
        (runs_ == RunShape::simple) + (zone_.rows - slack > zone_.width()) + (right_foot_ < 0) + (left_foot_ < 0);
    if (candidates_.has(circumflex) && (for_slant < for_circumflex || (for_slant == for_circumflex && two_feet))) {
      return circumflex;
    }
    if (slant().any()) return slant();
    for (const Accent accent : {dot, acute, grave, circumflex, diaeresis}) {
      if (candidates_.has(accent)) return accent;
    }
    return {};
  }

  const segment_struct& segment_;
  const AccentZone& zone_;
  const Accents candidates_;
  // The columns of the grid that the mark occupies.
  const int left_ = column(0) == 0 ? 1 : 0;
  const int right_ = column(4) == 0 ? 3 : 4;
  const int middle_ = (left_ + right_) / 2;
  const int peak_ = fullest_cell();
  const int balance_ = diagonal_balance();
  const int left_foot_ = foot(left_, right_);
  const int right_foot_ = foot(right_, left_);
  const int side_difference_ = difference_of_sides();
  const RunShape runs_ = run_shape(zone_);
  const bool blob_ = candidates_.has(dot) && is_blob(zone_, candidates_);
};

}  // namespace

Accents cs_detect_accent(const segment_struct& segment, Accents candidates, MarkPlace place) {
  if (std::popcount(candidates.without(macron).bits()) <= 1) return candidates;
  const auto zone = find_accent_zone(segment, candidates, place);
  return zone ? AccentJudge(segment, *zone, candidates).cs_accent_decide() : Accents{};
}

}  // namespace zelk::csel
