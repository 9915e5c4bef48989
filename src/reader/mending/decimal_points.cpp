#include "reader/mending/decimal_points.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <optional>
#include <span>
#include <string_view>
#include <utility>
#include <vector>

#include "host/language/character_classes.h"
#include "host/language/is_one_of.h"
#include "reader/mending/amounts.h"
#include "reader/mending/spaces.h"

namespace zelk::reader {
namespace {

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
  return pitch >= height && step_across(letters, mark) <= widest_step * pitch &&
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
// another. In "1978, 301.94" it is a narrow one, as no comma parts the thousands of four figures.
bool continues_to_cents(std::span<const LETTER> letters, const Separator& comma) {
  constexpr double max_difference = 0.25;  // in figures
  constexpr std::size_t max_figures_before = 3;
  const std::size_t next = comma.after + 3;
  if (comma.before + 1 - first_figure(letters, comma.before) > max_figures_before) return false;
  if (next >= letters.size() || letters[next].code != u'.') return false;
  const std::optional<Separator> point = separator_at(letters, next);
  if (!point) return false;
  return std::abs(step_across(letters, comma) - step_across(letters, *point)) <=
         max_difference * pitch_of(letters, *point);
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
  for (std::size_t index = 0; index < letters.size(); ++index) {
    const bool is_point = letters[index].code == u'.';
    if (!is_point && letters[index].code != u',') continue;
    if (const auto lettered = lettered_sum_at(letters, index); lettered && amounts.confirm(letters, *lettered))
      read_in_figures(container, *lettered);
    const std::optional<Separator> cents = separator_at(letters, index);
    const std::optional<Separator> found = cents ? cents : separator_at(letters, index, 3);
    if (!found) continue;
    if (found->after - found->before == 2) continue;
    const bool is_in_amount =
        is_point ? cents && amounts.have_close_point(letters, *found) : !cents && continues_to_cents(letters, *found);
    if (!is_in_amount && !is_double_width_amount(letters, *found)) continue;
    if (found->before + 1 != index) gaps.push_back(found->before + 1);
    if (found->after - 1 != index) gaps.push_back(found->after - 1);
  }
  take_out_spaces(container, gaps);
}

}  // namespace zelk::reader
