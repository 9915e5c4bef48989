#include "reader/mending/decimal_points.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>
#include <optional>
#include <span>
#include <string_view>
#include <utility>
#include <vector>

#include "host/base/median.h"
#include "host/language/character_classes.h"
#include "host/language/is_one_of.h"
#include "reader/mending/spaces.h"

namespace zelk::reader {
namespace {

bool is_figure(const LETTER& letter) { return ChrUIsDigit(letter.code); }
bool is_letter_or_figure(const LETTER& letter) { return ChrUIsAlNum(letter.code); }

bool is_plain_space(const LETTER& letter) {
  return letter.is_space() && letter.leader == LeaderKind::none && !letter.ends_line();
}

// The median width of the page's spaces between words, which receipts set a whole cell wide.
int usual_space(std::span<const LETTER> letters) {
  std::vector<int> widths;
  for (std::size_t index = 1; index + 1 < letters.size(); ++index) {
    const LETTER& before = letters[index - 1];
    const LETTER& after = letters[index + 1];
    if (is_plain_space(letters[index]) && ChrUIsAlNum(before.code) && ChrUIsAlNum(after.code) &&
        before.zone == after.zone)
      widths.push_back(after.left - before.right());
  }
  return median_of(std::move(widths));
}

// A mark between the figures of an amount, each perhaps a space away.
struct Separator {
  std::size_t before;  // the figure
  std::size_t mark;
  std::size_t after;
};

// Nothing but a figure may stand on the left, and just so many figures on the right. Only behind three does an amount
// go on.
std::optional<Separator> separator_at(std::span<const LETTER> letters, std::size_t mark, std::size_t figures = 2,
                                      bool (*may_be_figure)(const LETTER&) = is_figure) {
  const auto ends_line = [&](std::size_t index) { return letters[index].ends_line(); };
  if (mark == 0 || ends_line(mark) || ends_line(mark - 1)) return std::nullopt;
  const std::size_t before = mark - 1 - (mark > 1 && is_plain_space(letters[mark - 1]) ? 1 : 0);
  const std::size_t after = mark + 1 + (mark + 1 < letters.size() && is_plain_space(letters[mark + 1]) ? 1 : 0);
  const std::size_t next = after + figures;
  if (next > letters.size() || ends_line(before) || !may_be_figure(letters[before])) return std::nullopt;
  for (std::size_t index = after; index < next; ++index) {
    if (!may_be_figure(letters[index]) || (index + 1 < next && ends_line(index))) return std::nullopt;
  }
  if (next == letters.size() || ends_line(next - 1)) return Separator{before, mark, after};
  const bool is_mark = letters[next].code == u'.' || letters[next].code == u',';
  const bool is_time = letters[next].code == u':';  // "14.54, 00:26"
  const bool goes_on = may_be_figure(letters[next]) || is_time || (is_mark && figures == 2);
  return goes_on ? std::nullopt : std::optional(Separator{before, mark, after});
}

// Looks for a mark that was too pale to be ink. Faded points are 0.35 to 1 as deep as the figures, and the paper's
// grain is 0.25 at most. The mark must stand at the feet of the figures, with clean paper above it.
class PaleMarks {
 public:
  PaleMarks(const CImage& grey, int text_height) : grey_(grey), side_(std::max(text_height / 10, 2)) {}

  std::optional<tagRECT> between(const LETTER& before, const LETTER& after) const {
    constexpr double min_contrast = 40;      // of the figures; light ones on a dark ground have none
    constexpr double min_depth = 0.3;        // of their contrast
    constexpr double max_depth_above = 0.3;  // of that of the mark
    const int foot = (before.bottom() + after.bottom()) / 2;
    const int height = (before.height + after.height) / 2;
    const int margin = side_ / 2;
    const tagRECT gap{before.right() + margin, foot - height, after.left - margin, foot + height / 10};
    const tagRECT low{gap.left, foot - height * 3 / 10, gap.right, gap.bottom};
    const tagRECT high{gap.left, gap.top, gap.right, foot - height * 4 / 10};
    const Spot mark = darkest(low);
    const Spot above = darkest(high);
    const Spot figure = darkest(before.rect());
    if (!mark.count || !above.count || !figure.count) return std::nullopt;
    const double paper = above.mean;
    const double contrast = paper - figure.level;
    const double depth = paper - mark.level;
    const bool is_mark = contrast >= min_contrast && depth >= min_depth * contrast;
    if (!is_mark || paper - above.level > max_depth_above * depth) return std::nullopt;
    return tagRECT{mark.left, mark.top, mark.left + side_, mark.top + side_};
  }

 private:
  struct Spot {
    int left = 0;
    int top = 0;
    double level = 255;
    double mean = 0;  // of the whole area
    int count = 0;
  };

  Spot darkest(const tagRECT& area) const {
    Spot found;
    double sum = 0;
    for (int top = std::max(area.top, 0); top + side_ <= std::min(area.bottom, grey_.height()); ++top) {
      for (int left = std::max(area.left, 0); left + side_ <= std::min(area.right, grey_.width()); ++left) {
        int levels = 0;
        for (int y = top; y < top + side_; ++y)
          levels = std::accumulate(grey_.row(y) + left, grey_.row(y) + left + side_, levels);
        const double level = static_cast<double>(levels) / (side_ * side_);
        if (level < found.level) found = {left, top, level, 0, found.count};
        sum += level;
        ++found.count;
      }
    }
    found.mean = found.count ? sum / found.count : 0;
    return found;
  }

  const CImage& grey_;
  int side_;
};

// "9 50", with the width of a point between the figures at most.
constexpr double widest_step = 2.4;  // in steps from figure to figure; a typewriter's point makes it 2

double centre(const LETTER& letter) { return letter.rect().centre_x(); }

// From one figure of the cents to the other.
double pitch_of(std::span<const LETTER> letters, const Separator& gap) {
  return centre(letters[gap.after + 1]) - centre(letters[gap.after]);
}

// As in the date and time "03-2018 20:38".
bool joins_figures(std::span<const LETTER> letters, std::size_t mark) {
  constexpr std::u16string_view joiners = u":/-–";
  return mark > 0 && mark + 1 < letters.size() && is_one_of(letters[mark].code, joiners) &&
         is_figure(letters[mark - 1]) && is_figure(letters[mark + 1]);
}

std::size_t first_figure(std::span<const LETTER> letters, std::size_t figure) {
  while (figure > 0 && is_figure(letters[figure - 1])) --figure;
  return figure;
}

bool may_have_lost_point(std::span<const LETTER> letters, std::size_t space) {
  if (!is_plain_space(letters[space])) return false;
  const std::optional<Separator> found = separator_at(letters, space);
  if (!found || found->after - found->before != 2) return false;
  const std::size_t first = first_figure(letters, found->before);
  return centre(letters[found->after]) - centre(letters[found->before]) <= widest_step * pitch_of(letters, *found) &&
         !joins_figures(letters, found->after + 2) && !(first > 0 && joins_figures(letters, first - 1));
}

// Not one of several groups, as in the telephone number "01 44 16 50", nor a sum after a number of pieces.
bool is_only_gap(std::span<const LETTER> letters, const Separator& gap) {
  const auto is_gap = [&](std::size_t space) {
    return space > 0 && space + 1 < letters.size() && is_plain_space(letters[space]) && is_figure(letters[space - 1]) &&
           is_figure(letters[space + 1]) &&
           centre(letters[space + 1]) - centre(letters[space - 1]) <= widest_step * pitch_of(letters, gap);
  };
  const std::size_t first = first_figure(letters, gap.before);
  return !is_gap(gap.after + 2) && !(first > 0 && is_gap(first - 1));
}

// Distances are in figures. The space of a word is half of one, or a whole one and more on receipts.
bool ends_column(std::span<const LETTER> letters, const Separator& gap, double least_distance = 2) {
  const std::size_t last = gap.after + 1;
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
      (first > 1 && is_plain_space(letters[first - 1]) &&
       letters[first].left - letters[first - 2].right() >= min_distance * pitch_of(letters, gap));
  return is_clear_before && ends_column(letters, gap, min_distance);
}

std::size_t start_of_run(std::span<const LETTER> letters, std::size_t index) {
  while (index > 0 && is_letter_or_figure(letters[index - 1])) --index;
  return index;
}

// The narrowest space on the line that is not beside the point. A justified line may squeeze them all, and "won by 3.
// 24 left early" has no amount.
int narrowest_space_of_line(std::span<const LETTER> letters, const Separator& point) {
  std::size_t first = point.before;
  while (first > 0 && !letters[first - 1].ends_line()) --first;
  int narrowest = std::numeric_limits<int>::max();
  for (std::size_t index = first + 1; index + 1 < letters.size() && !letters[index].ends_line(); ++index) {
    const bool is_beside_point = index > point.before && index < point.after;
    if (is_plain_space(letters[index]) && !is_beside_point)
      narrowest = std::min(narrowest, letters[index + 1].left - letters[index - 1].right());
  }
  return narrowest;
}

// Where letters are wide, a point has a cell of its own, about in the middle. A full stop keeps to the figure before
// it: after "won by 5. 12 left early" the gap is 2.8 times as wide or more, and on receipts it was 2.5 times at most.
bool has_own_cell(const LETTER& before, const LETTER& point, const LETTER& after) {
  constexpr double max_ratio = 2.6;
  return after.left - point.right() <= max_ratio * (point.left - before.right());
}

// The marks that belong to a sum although a space seems to part them from its figures.
class CloseMarks {
 public:
  explicit CloseMarks(std::span<const LETTER> letters) : usual_space_(usual_space(letters)) {}

  bool include(std::span<const LETTER> letters, const Separator& point) const {
    constexpr double widest_gap = 0.7;  // in spaces between words; beside a typewriter's points it is about half of one
    if (point.after - point.before == 2) return true;
    const LETTER& mark = letters[point.mark];
    const int gap = std::max(mark.left - letters[point.before].right(), letters[point.after].left - mark.right());
    const bool may_end_sentence = point.after - 1 != point.mark;
    return gap <= widest_gap * (may_end_sentence ? std::min(usual_space_, narrowest_space_of_line(letters, point))
                                                 : usual_space_);
  }

 private:
  int usual_space_;
};

// What a zero with missing dots may look like.
bool is_broken_ring(const LETTER& letter) { return is_one_of(letter.code, u"ODQU"); }

// The point of a sum in which a broken figure may pass for a letter, as in "7.U0", "U.00" and "2e.50". Another letter
// before all figures may belong to a currency: "S7.00".
std::optional<Separator> lettered_sum_at(std::span<const LETTER> letters, std::size_t mark) {
  if (letters[mark].code != u'.') return std::nullopt;
  const std::optional<Separator> point = separator_at(letters, mark, 2, is_letter_or_figure);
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

// As in "7.DO" for 7.00, but not in "7.DO NOT BEND".
bool ends_in_broken_rings(std::span<const LETTER> letters, const Separator& lettered) {
  const std::size_t first = start_of_run(letters, lettered.before);
  return ends_column(letters, lettered) &&
         std::ranges::all_of(letters.subspan(first, lettered.after + 2 - first),
                             [](const LETTER& letter) { return !ChrUIsAlpha(letter.code) || is_broken_ring(letter); });
}

// The amounts of the page, with their right ends, which tell the columns. Thermal print can lose points without a
// trace. But "16 50" is an amount where its figures stand as far apart as those of the others, if it ends flush with
// some of them or fills a column alone.
class Amounts {
 public:
  explicit Amounts(std::span<const LETTER> letters) : close_marks_(letters) {
    for (std::size_t mark = 1; mark < letters.size(); ++mark) {
      if (letters[mark].code == u'.') {
        const std::optional<Separator> found = separator_at(letters, mark);
        if (found && close_marks_.include(letters, *found)) amounts_.push_back(measure(letters, *found));
        if (const auto lettered = lettered_sum_at(letters, mark)) lettered_.push_back(measure(letters, *lettered));
      } else if (may_have_lost_point(letters, mark)) {
        gaps_.push_back(measure(letters, {mark - 1, mark, mark + 1}));
      }
    }
    is_worn_ = has_uneven_points();
  }

  // Most amounts must have kept their points. Otherwise "2 50" may be two pieces at 50. But "0 40" has no other
  // meaning.
  bool include(std::span<const LETTER> letters, const Separator& gap) const {
    constexpr int min_in_column = 2;
    constexpr int min_on_page = 5;
    const bool starts_with_zero = letters[gap.before].code == u'0' && first_figure(letters, gap.before) == gap.before;
    if ((!is_worn_ && !starts_with_zero) || !is_only_gap(letters, gap)) return false;
    const Amount here = measure(letters, gap);
    const auto outnumber_gaps = [&](int least, auto is_like) {
      const auto others = std::ranges::count_if(amounts_, is_like);
      return others >= least && others > std::ranges::count_if(gaps_, is_like);
    };
    return outnumber_gaps(min_in_column, [&](const Amount& other) { return share_column(here, other); }) ||
           (stand_alone(letters, gap) &&
            outnumber_gaps(min_on_page, [&](const Amount& other) { return are_spaced_alike(here, other); }));
  }

  // Whether the column holds nothing but sums, apart from a few with letters. The items "7.10" and "7.1A" may share one
  // in sound print, so there it must be longer.
  bool fill_column_of(std::span<const LETTER> letters, const Separator& lettered) const {
    const int min_in_column = is_worn_ ? 2 : 5;
    const Amount here = measure(letters, lettered);
    const auto is_like = [&](const Amount& other) { return share_column(here, other); };
    const auto others = std::ranges::count_if(amounts_, is_like);
    return others >= min_in_column && others > std::ranges::count_if(lettered_, is_like);
  }

  // Whether most sums whose figures stand as far apart are made of figures alone.
  bool outnumber_those_like(std::span<const LETTER> letters, const Separator& lettered) const {
    constexpr int min_on_page = 3;
    const Amount here = measure(letters, lettered);
    const auto is_like = [&](const Amount& other) { return are_spaced_alike(here, other); };
    const auto others = std::ranges::count_if(amounts_, is_like);
    return others >= min_on_page && others > std::ranges::count_if(lettered_, is_like);
  }

  // Whether another amount, whose figures stand as far apart, has its point close to both.
  bool have_one_like(std::span<const LETTER> letters, const Separator& point) const {
    const Amount here = measure(letters, point);
    return std::ranges::any_of(amounts_, [&](const Amount& other) { return are_spaced_alike(here, other); });
  }

  // Whether no space parts the point from the figures.
  bool have_close_point(std::span<const LETTER> letters, const Separator& point) const {
    const bool may_have_cell =
        has_own_cell(letters[point.before], letters[point.mark], letters[point.after]) || ends_column(letters, point);
    return close_marks_.include(letters, point) || (may_have_cell && have_one_like(letters, point)) ||
           fill_column_of(letters, point);
  }

 private:
  struct Amount {
    double right;
    double step;        // from the last figure before the point to the first after it
    double pitch;       // from figure to figure
    double point_size;  // its area, in that of a square as wide as the pitch
  };

  static Amount measure(std::span<const LETTER> letters, const Separator& gap) {
    const double pitch = pitch_of(letters, gap);
    return {static_cast<double>(letters[gap.after + 1].right()),
            centre(letters[gap.after]) - centre(letters[gap.before]), pitch,
            static_cast<double>(letters[gap.mark].rect().area()) / std::max(pitch * pitch, 1.0)};
  }

  static constexpr double max_difference = 0.25;  // in figures

  static bool are_spaced_alike(const Amount& a, const Amount& b) {
    return std::abs(a.pitch - b.pitch) <= max_difference * a.pitch &&
           std::abs(a.step - b.step) <= max_difference * a.pitch;
  }

  // The last sums of a receipt may be in smaller print.
  static bool share_column(const Amount& a, const Amount& b) {
    constexpr double max_shift = 0.3;  // in figures
    return std::abs(a.right - b.right) <= max_shift * a.pitch &&
           std::abs(a.step / a.pitch - b.step / b.pitch) <= max_difference;
  }

  // Sound print loses no points, and those that it has are all alike.
  bool has_uneven_points() const {
    constexpr double max_share = 0.6;  // of the largest; on a sound page at 300 dpi the smallest has 0.7 or more
    if (amounts_.empty()) return false;
    const auto [smallest, largest] = std::ranges::minmax(amounts_, {}, &Amount::point_size);
    return smallest.point_size < max_share * largest.point_size;
  }

  const CloseMarks close_marks_;
  std::vector<Amount> amounts_;
  std::vector<Amount> gaps_;
  std::vector<Amount> lettered_;
  bool is_worn_ = false;
};

// "@17.90" was read as "017.90", and "10.00" in even pitch as "l0.00". Elsewhere an l before figures may be meant.
void mend_start_of_amount(CLetterCont& container, const Separator& point) {
  const std::span<LETTER> letters = container.GetText();
  const auto begins_word = [&](std::size_t index) { return index == 0 || letters[index - 1].is_space(); };
  const std::size_t first = first_figure(letters, point.before);
  LETTER& figure = letters[first];
  if (begins_word(first)) {
    if (figure.code == u'0' && first < point.before && container.has_alternative(figure, u'@'))
      container.read_as(u'@', figure);
  } else if (LETTER& stroke = letters[first - 1]; (stroke.code == u'l' || stroke.code == u'i') &&
                                                  begins_word(first - 1) && container.has_alternative(stroke, u'1')) {
    container.read_as(u'1', stroke);
  }
}

// The only figure that the classifiers offer for the letter, if any. A zero with missing dots may look like a U or a D,
// and then they offer an O.
std::optional<char16_t> figure_offered(const CLetterCont& container, const LETTER& letter) {
  if (letter.code == u'O' || (is_broken_ring(letter) && container.has_alternative(letter, u'O'))) return u'0';
  std::optional<char16_t> offered;
  for (char16_t figure = u'0'; figure <= u'9'; ++figure) {
    if (!container.has_alternative(letter, figure)) continue;
    if (offered) return std::nullopt;
    offered = figure;
  }
  return offered;
}

// All letters of a sum are figures, or else the doubt must show. A clear letter is none, as "2.0S" may name a model,
// but for the O, which many faces hardly tell from a zero.
void read_in_figures(CLetterCont& container, const Separator& point) {
  const std::span<LETTER> letters = container.GetText();
  std::vector<std::pair<std::size_t, char16_t>> figures;
  for (std::size_t index = start_of_run(letters, point.before); index < point.after + 2; ++index) {
    if (!ChrUIsAlpha(letters[index].code)) continue;
    const std::optional<char16_t> figure = figure_offered(container, letters[index]);
    const bool is_clear = letters[index].code != u'O' && letters[index].clear_reading == letters[index].code;
    if (!figure || is_clear) return;
    figures.emplace_back(index, *figure);
  }
  for (const auto& [index, figure] : figures) container.read_as(figure, letters[index]);
}

// "5 .00", "96. 20" or "1, 250.00": receipts often print the total in letters of double width, whose marks stand
// further off than the words of the other lines. In ordinary type that is a space, as in "3 .22 rifles".
bool is_double_width_amount(std::span<const LETTER> letters, const Separator& mark) {
  const LETTER& before = letters[mark.before];
  const LETTER& after = letters[mark.after];
  const double pitch = pitch_of(letters, mark);  // at most 0.9 heights in ordinary type, and 1.1 or more in this
  const int height = std::max<int>(after.height, after.size);  // old-style figures may be no higher than an "x"
  return pitch >= height && centre(after) - centre(before) <= widest_step * pitch &&
         has_own_cell(before, letters[mark.mark], after);
}

// Whether that hyphen before cents is a point that has worn flat. It rests on the line as no hyphen does.
bool is_flat_point(std::span<const LETTER> letters, std::size_t mark, const Amounts& amounts) {
  constexpr double max_lift = 0.1;  // in heights of the figure before it, as is the next
  constexpr double max_height = 0.35;
  constexpr std::u16string_view marks_of_dates = u"-–/.";
  if (letters[mark].code != u'-') return false;
  const std::optional<Separator> found = separator_at(letters, mark);
  if (!found || found->after - found->before != 2) return false;
  const std::size_t first = first_figure(letters, found->before);
  if (first > 0 && is_one_of(letters[first - 1].code, marks_of_dates)) return false;
  const LETTER& figure = letters[found->before];
  return figure.bottom() - letters[mark].bottom() <= max_lift * figure.height &&
         letters[mark].height <= max_height * figure.height && amounts.have_one_like(letters, *found);
}

// "3, 085.00" or "3, 085. 00", where the comma has a cell of its own as the point has. A space after it would take
// another.
bool continues_to_cents(std::span<const LETTER> letters, const Separator& comma) {
  constexpr double max_difference = 0.25;  // in figures
  const std::size_t next = comma.after + 3;
  if (next >= letters.size() || letters[next].code != u'.') return false;
  const std::optional<Separator> point = separator_at(letters, next);
  if (!point) return false;
  const auto step = [&](const Separator& mark) { return centre(letters[mark.after]) - centre(letters[mark.before]); };
  return std::abs(step(comma) - step(*point)) <= max_difference * pitch_of(letters, *point);
}

}  // namespace

void find_lost_points(CLetterCont& container, const CImage* grey) {
  const std::span<LETTER> letters = container.GetText();
  const Amounts amounts(letters);
  for (std::size_t index = 0; index < letters.size(); ++index) {
    if (!may_have_lost_point(letters, index)) continue;
    LETTER& before = letters[index - 1];
    const LETTER& after = letters[index + 1];
    std::optional<tagRECT> mark;
    if (grey) mark = PaleMarks(*grey, before.size).between(before, after);
    if (!mark && amounts.include(letters, {index - 1, index, index + 1}))
      mark = tagRECT{before.right(), before.bottom() - 1, after.left, before.bottom()};
    if (!mark) continue;
    before.ends.clear(LetterEnd::word);
    letters[index] = before;
    letters[index].set_rect(*mark);
    letters[index].alternative_count = 0;
    letters[index].code = u' ';
    container.read_as(u'.', letters[index]);
  }
}

void mend_decimal_points(CLetterCont& container) {
  const std::span<LETTER> letters = container.GetText();
  const Amounts amounts(letters);
  for (std::size_t index = 0; index < letters.size(); ++index) {
    if (is_flat_point(letters, index, amounts)) container.read_as(u'.', letters[index]);
  }
  std::vector<std::size_t> gaps;
  const auto is_surely_sum = [&](const Separator& lettered) {
    return amounts.fill_column_of(letters, lettered) ||
           (ends_in_broken_rings(letters, lettered) && amounts.outnumber_those_like(letters, lettered));
  };
  for (std::size_t index = 0; index < letters.size(); ++index) {
    const bool is_point = letters[index].code == u'.';
    if (!is_point && letters[index].code != u',') continue;
    if (const auto lettered = lettered_sum_at(letters, index); lettered && is_surely_sum(*lettered))
      read_in_figures(container, *lettered);
    const std::optional<Separator> cents = separator_at(letters, index);
    const std::optional<Separator> found = cents ? cents : separator_at(letters, index, 3);
    if (!found) continue;
    if (found->after - found->before == 2) {
      if (is_point && cents) mend_start_of_amount(container, *found);
      continue;
    }
    const bool is_in_amount =
        is_point ? cents && amounts.have_close_point(letters, *found) : !cents && continues_to_cents(letters, *found);
    if (!is_in_amount && !is_double_width_amount(letters, *found)) continue;
    if (found->before + 1 != index) gaps.push_back(found->before + 1);
    if (found->after - 1 != index) gaps.push_back(found->after - 1);
  }
  take_out_spaces(container, gaps);
}

}  // namespace zelk::reader
