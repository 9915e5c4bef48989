/*
 * Finds the marks that part the last figures of a sum from the rest, and judges by spacing whether
 * a doubtful space, or a point amid letters, is one too. The searches for a separator all go
 * through find_separator, which returns places in the span. The constructor of Amounts walks the
 * page once and sorts what it finds into sums, gaps and sums with letters; the queries then
 * measure a candidate afresh and count its like in these lists. The lists hold measures and no
 * places, so later changes to the letters do not reach them, but a Separator must fit the span
 * passed with it.
 */
#include "reader/mending/amounts.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

#include "host/base/median.h"
#include "host/language/character_classes.h"
#include "host/language/is_one_of.h"

namespace zelk::reader {
namespace {

constexpr double max_difference = 0.25;  // in figures

bool is_figure(const LETTER& letter) { return ChrUIsDigit(letter.code); }
bool is_letter_or_figure(const LETTER& letter) { return ChrUIsAlNum(letter.code); }

// The median width of the page's spaces between words, which receipts set a whole cell wide.
int usual_space(std::span<const LETTER> letters) {
  std::vector<int> widths;
  for (std::size_t index = 1; index + 1 < letters.size(); ++index) {
    const LETTER& before = letters[index - 1];
    const LETTER& after = letters[index + 1];
    if (letters[index].is_word_space() && ChrUIsAlNum(before.code) && ChrUIsAlNum(after.code) &&
        before.zone == after.zone)
      widths.push_back(after.left - before.right());
  }
  return median_of(std::move(widths));
}

// Looks past at most one space on either side of the mark. In "12. 50" the mark is 2, so before is
// 1, after is 4 and next is 6, the end. The caller's test decides what passes for a figure, so
// plain and lettered sums share one search.
std::optional<Separator> find_separator(std::span<const LETTER> letters, std::size_t mark, std::size_t figures,
                                        bool (*may_be_figure)(const LETTER&)) {
  const auto ends_line = [&](std::size_t index) { return letters[index].ends_line(); };
  if (mark == 0 || ends_line(mark) || ends_line(mark - 1)) return std::nullopt;
  // With the mark at 1 a space before it is not skipped, as that would lead below 0; it then fails
  // the test for a figure.
  const std::size_t before = mark - 1 - (mark > 1 && letters[mark - 1].is_word_space() ? 1 : 0);
  const std::size_t after = mark + 1 + (mark + 1 < letters.size() && letters[mark + 1].is_word_space() ? 1 : 0);
  const std::size_t next = after + figures;
  if (next > letters.size() || ends_line(before) || !may_be_figure(letters[before])) return std::nullopt;
  for (std::size_t index = after; index < next; ++index) {
    // The last of the figures may end the line, but an earlier one may not, or the group would run
    // over two lines.
    if (!may_be_figure(letters[index]) || (index + 1 < next && ends_line(index))) return std::nullopt;
  }
  if (next == letters.size() || ends_line(next - 1)) return Separator{before, mark, after};
  const bool is_mark = letters[next].code == u'.' || letters[next].code == u',';
  const bool is_time = letters[next].code == u':';  // "14.54, 00:26"
  // After two figures another point or comma rules the mark out, as at the first point of
  // "12.05.98". After three it does not, so the point of "1.250,00" is found when three are asked
  // for.
  const bool goes_on = may_be_figure(letters[next]) || is_time || (is_mark && figures == 2);
  return goes_on ? std::nullopt : std::optional(Separator{before, mark, after});
}

double centre(const LETTER& letter) { return letter.rect().centre_x(); }

// As in the date and time "03-2018 20:38".
bool joins_figures(std::span<const LETTER> letters, std::size_t mark) {
  constexpr std::u16string_view joiners = u":/-–";
  return mark > 0 && mark + 1 < letters.size() && is_one_of(letters[mark].code, joiners) &&
         is_figure(letters[mark - 1]) && is_figure(letters[mark + 1]);
}

// Not one of several groups, as in the telephone number "01 44 16 50", nor a sum after a number of pieces.
bool is_only_gap(std::span<const LETTER> letters, const Separator& gap) {
  const auto is_gap = [&](std::size_t space) {
    return space > 0 && space + 1 < letters.size() && letters[space].is_word_space() && is_figure(letters[space - 1]) &&
           is_figure(letters[space + 1]) &&
           centre(letters[space + 1]) - centre(letters[space - 1]) <= widest_step * pitch_of(letters, gap);
  };
  // Looks at the space behind the two cents and at the one before the whole figures. In "01 44 16
  // 50", with the gap before 50, the narrow space after 44 makes the answer no.
  const std::size_t first = first_figure(letters, gap.before);
  return !is_gap(gap.after + 2) && !(first > 0 && is_gap(first - 1));
}

// Distances are in figures. The space of a word is half of one, or a whole one and more on receipts.
bool ends_column(std::span<const LETTER> letters, const Separator& gap, double least_distance = 2) {
  const std::size_t last = gap.after + 1;
  // The order of the tests matters: letters[last + 2] may be read only once the first has shown
  // that it exists.
  return last + 2 >= letters.size() || letters[last].ends_line() || letters[last + 1].ends_line() ||
         (letters[last + 1].is_space() &&
          letters[last + 2].left - letters[last].right() >= least_distance * pitch_of(letters, gap));
}

// Whether nothing near stands on the line beside the two groups of figures, as in a column of its own.
bool stand_alone(std::span<const LETTER> letters, const Separator& gap) {
  constexpr double min_distance = 1.2;
  const std::size_t first = first_figure(letters, gap.before);
  const bool is_clear_before =
      first == 0 || letters[first - 1].ends_line() ||
      (first > 1 && letters[first - 1].is_word_space() &&
       letters[first].left - letters[first - 2].right() >= min_distance * pitch_of(letters, gap));
  return is_clear_before && ends_column(letters, gap, min_distance);
}

// The narrowest space on the line that is not beside the point. A justified line may squeeze them all, and "won by 3.
// 24 left early" has no amount.
int narrowest_space_of_line(std::span<const LETTER> letters, const Separator& point) {
  std::size_t first = point.before;
  while (first > 0 && !letters[first - 1].ends_line()) --first;
  // Stays at the largest int when the line has no other space, so that the std::min in is_close
  // falls back on the usual one.
  int narrowest = std::numeric_limits<int>::max();
  for (std::size_t index = first + 1; index + 1 < letters.size() && !letters[index].ends_line(); ++index) {
    const bool is_beside_point = index > point.before && index < point.after;
    if (letters[index].is_word_space() && !is_beside_point)
      narrowest = std::min(narrowest, letters[index + 1].left - letters[index - 1].right());
  }
  return narrowest;
}

// As in "7.DO" for 7.00, but not in "7.DO NOT BEND".
bool ends_in_broken_rings(std::span<const LETTER> letters, const Separator& lettered) {
  const std::size_t first = start_of_run(letters, lettered.before);
  return ends_column(letters, lettered) &&
         std::ranges::all_of(letters.subspan(first, lettered.after + 2 - first),
                             [](const LETTER& letter) { return !ChrUIsAlpha(letter.code) || is_broken_ring(letter); });
}

// An O may be a zero, which looks the same in many faces: "0.0O" is as good a sum as "0.00".
bool has_clear_letter(std::span<const LETTER> letters, const Separator& lettered) {
  // U, D and Q count as clear letters here, although is_broken_ring accepts them; only O is let
  // pass.
  const std::size_t first = start_of_run(letters, lettered.before);
  return std::ranges::any_of(letters.subspan(first, lettered.after + 2 - first),
                             [](const LETTER& letter) { return ChrUIsAlpha(letter.code) && letter.code != u'O'; });
}

}  // namespace

std::optional<Separator> separator_at(std::span<const LETTER> letters, std::size_t mark, std::size_t figures) {
  return find_separator(letters, mark, figures, is_figure);
}

// The mark must be a place within the letters. Without a letter in the run or the cents there is
// no result, so "7.00" gives none. "S7.00" is refused because its run starts with S, while "U.00"
// passes because a lone broken ring may start one. "1.2e.50" fails at its second point, since
// another point stands before the run.
std::optional<Separator> lettered_sum_at(std::span<const LETTER> letters, std::size_t mark) {
  if (letters[mark].code != u'.') return std::nullopt;
  const std::optional<Separator> point = find_separator(letters, mark, 2, is_letter_or_figure);
  if (!point) return std::nullopt;
  const std::size_t first = start_of_run(letters, point->before);
  const bool goes_on_before = first > 0 && (letters[first - 1].code == u'.' || letters[first - 1].code == u',');
  const auto is_lettered = [&](std::size_t from, std::size_t to) {
    return std::ranges::any_of(letters.subspan(from, to - from),
                               [](const LETTER& letter) { return ChrUIsAlpha(letter.code); });
  };
  const bool has_letter = is_lettered(first, point->before + 1) || is_lettered(point->after, point->after + 2);
  const bool starts_with_figure =
      is_figure(letters[first]) || (first == point->before && is_broken_ring(letters[first]));
  return starts_with_figure && has_letter && !goes_on_before ? point : std::nullopt;
}

bool may_have_lost_point(std::span<const LETTER> letters, std::size_t space) {
  if (!letters[space].is_word_space()) return false;
  const std::optional<Separator> found = separator_at(letters, space);
  // A second space beside this one would set the two places more than 2 apart. The constructor
  // relies on this when it records the gap as mark - 1, mark, mark + 1.
  if (!found || found->after - found->before != 2) return false;
  const std::size_t first = first_figure(letters, found->before);
  // At a pitch of 20 the step may be 48 at most. Figures tied to others by a sign are refused on
  // either side: in "03-2018 20" the hyphen before 2018 decides.
  return step_across(letters, *found) <= widest_step * pitch_of(letters, *found) &&
         !joins_figures(letters, found->after + 2) && !(first > 0 && joins_figures(letters, first - 1));
}

std::size_t first_figure(std::span<const LETTER> letters, std::size_t figure) {
  while (figure > 0 && is_figure(letters[figure - 1])) --figure;
  return figure;
}

std::size_t start_of_run(std::span<const LETTER> letters, std::size_t index) {
  while (index > 0 && is_letter_or_figure(letters[index - 1])) --index;
  return index;
}

// Reads the second figure after the mark, so the separator must come from a search for at least
// two.
double pitch_of(std::span<const LETTER> letters, const Separator& gap) {
  return centre(letters[gap.after + 1]) - centre(letters[gap.after]);
}

double step_across(std::span<const LETTER> letters, const Separator& mark) {
  return centre(letters[mark.after]) - centre(letters[mark.before]);
}

// With a gap of 4 before the point, the one after it may be up to 10.4: 10 passes and 11 does not.
bool has_own_cell(const LETTER& before, const LETTER& point, const LETTER& after) {
  constexpr double max_ratio = 2.6;
  return after.left - point.right() <= max_ratio * (point.left - before.right());
}

bool is_broken_ring(const LETTER& letter) { return is_one_of(letter.code, u"ODQU"); }

// The usual space must be known before the loop, because is_close reads it, and amounts_ must be
// complete before is_worn_ is derived from it.
Amounts::Amounts(std::span<const LETTER> letters) : usual_space_(usual_space(letters)) {
  for (std::size_t mark = 1; mark < letters.size(); ++mark) {
    if (letters[mark].code == u'.') {
      const std::optional<Separator> found = separator_at(letters, mark);
      if (found && is_close(letters, *found)) amounts_.push_back(measure(letters, *found));
      if (const auto lettered = lettered_sum_at(letters, mark)) {
        // A sum with a clear letter is recorded even if its point stands apart, to be weighed
        // against the plain ones. One whose only letters are O counts as plain, but its point must
        // be close.
        if (has_clear_letter(letters, *lettered)) {
          lettered_.push_back(measure(letters, *lettered));
        } else if (is_close(letters, *lettered)) {
          amounts_.push_back(measure(letters, *lettered));
        }
      }
    } else if (may_have_lost_point(letters, mark)) {
      gaps_.push_back(measure(letters, {mark - 1, mark, mark + 1}));
    }
  }
  is_worn_ = has_uneven_points();
}

// Whether the point belongs to a sum although a space seems to part it from the figures.
bool Amounts::is_close(std::span<const LETTER> letters, const Separator& point) const {
  constexpr double widest_gap = 0.7;  // in spaces between words; beside a typewriter's points it is about half of one
  if (point.after - point.before == 2) return true;
  const LETTER& mark = letters[point.mark];
  const int gap = std::max(mark.left - letters[point.before].right(), letters[point.after].left - mark.right());
  // A space after the point may part two sentences, so then the narrowest other space of the line
  // also sets the limit. With a usual space of 20 the gap may be 14, but only 10.5 if the line has
  // a space of 15.
  const bool may_end_sentence = point.after - 1 != point.mark;
  return gap <= widest_gap *
                    (may_end_sentence ? std::min(usual_space_, narrowest_space_of_line(letters, point)) : usual_space_);
}

bool Amounts::include(std::span<const LETTER> letters, const Separator& gap) const {
  constexpr int min_in_column = 2;
  constexpr int min_on_page = 5;
  // In "10 40" the figures begin before the 0, so only worn print can make that a sum.
  const bool starts_with_zero = letters[gap.before].code == u'0' && first_figure(letters, gap.before) == gap.before;
  if ((!is_worn_ && !starts_with_zero) || !is_only_gap(letters, gap)) return false;
  const Amount here = measure(letters, gap);
  const auto outnumber_gaps = [&](int least, auto is_like) {
    const auto others = std::ranges::count_if(amounts_, is_like);
    // A gap that the constructor recorded is counted among gaps_ itself. Two sums in the column
    // therefore outvote it alone, but if a second gap is like it, three are needed.
    return others >= least && others > std::ranges::count_if(gaps_, is_like);
  };
  return outnumber_gaps(min_in_column, [&](const Amount& other) { return share_column(here, other); }) ||
         (stand_alone(letters, gap) &&
          outnumber_gaps(min_on_page, [&](const Amount& other) { return are_spaced_alike(here, other); }));
}

bool Amounts::fill_column_of(std::span<const LETTER> letters, const Separator& lettered) const {
  const int min_in_column = is_worn_ ? 2 : 5;
  const Amount here = measure(letters, lettered);
  const auto is_like = [&](const Amount& other) { return share_column(here, other); };
  const auto others = std::ranges::count_if(amounts_, is_like);
  return others >= min_in_column && others > std::ranges::count_if(lettered_, is_like);
}

bool Amounts::confirm(std::span<const LETTER> letters, const Separator& lettered) const {
  return fill_column_of(letters, lettered) ||
         (ends_in_broken_rings(letters, lettered) && outnumber_those_like(letters, lettered));
}

// Asks nothing of the right ends, unlike fill_column_of. That is weaker evidence, so confirm
// accepts it only where the letters are all broken rings and the column ends there.
bool Amounts::outnumber_those_like(std::span<const LETTER> letters, const Separator& lettered) const {
  constexpr int min_on_page = 3;
  const Amount here = measure(letters, lettered);
  const auto is_like = [&](const Amount& other) { return are_spaced_alike(here, other); };
  const auto others = std::ranges::count_if(amounts_, is_like);
  return others >= min_on_page && others > std::ranges::count_if(lettered_, is_like);
}

bool Amounts::have_one_like(std::span<const LETTER> letters, const Separator& point) const {
  const Amount here = measure(letters, point);
  return std::ranges::any_of(amounts_, [&](const Amount& other) { return are_spaced_alike(here, other); });
}

bool Amounts::have_close_point(std::span<const LETTER> letters, const Separator& point) const {
  const bool may_have_cell =
      has_own_cell(letters[point.before], letters[point.mark], letters[point.after]) || ends_column(letters, point);
  // The constructor kept only sums with a close point. So where is_close fails and have_one_like
  // decides, the point does not find itself in the list, as long as the letters are unchanged.
  return is_close(letters, point) || (may_have_cell && have_one_like(letters, point)) || fill_column_of(letters, point);
}

// Dividing the area by the square of the pitch makes points in large and small print comparable:
// 16 at a pitch of 20 gives 0.04. The floor of 1.0 prevents a division by zero.
Amounts::Amount Amounts::measure(std::span<const LETTER> letters, const Separator& gap) {
  const double pitch = pitch_of(letters, gap);
  return {static_cast<double>(letters[gap.after + 1].right()), step_across(letters, gap), pitch,
          static_cast<double>(letters[gap.mark].rect().area()) / std::max(pitch * pitch, 1.0)};
}

// Both limits scale with the pitch of the first argument, which is the candidate in each call. If
// that is 20, the other's pitch and step may each differ by 5.
bool Amounts::are_spaced_alike(const Amount& a, const Amount& b) {
  return std::abs(a.pitch - b.pitch) <= max_difference * a.pitch &&
         std::abs(a.step - b.step) <= max_difference * a.pitch;
}

// The last sums of a receipt may be in smaller print.
bool Amounts::share_column(const Amount& a, const Amount& b) {
  // Steps are compared in pitches: 40 at a pitch of 20 and 30 at a pitch of 15 are both 2 and
  // match here, while are_spaced_alike refuses the difference of 10.
  constexpr double max_shift = 0.3;  // in figures
  return std::abs(a.right - b.right) <= max_shift * a.pitch &&
         std::abs(a.step / a.pitch - b.step / b.pitch) <= max_difference;
}

// Sound print loses no points, and those that it has are all alike.
bool Amounts::has_uneven_points() const {
  constexpr double max_share = 0.6;  // of the largest; on a sound page at 300 dpi the smallest has 0.7 or more
  // The minmax below needs at least one element. A page without sums counts as sound.
  if (amounts_.empty()) return false;
  const auto [smallest, largest] = std::ranges::minmax(amounts_, {}, &Amount::point_size);
  // With sizes of 0.05 and 0.09 the print counts as worn, since 0.05 is below 0.054.
  return smallest.point_size < max_share * largest.point_size;
}

}  // namespace zelk::reader
