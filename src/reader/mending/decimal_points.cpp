#include "reader/mending/decimal_points.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <optional>
#include <span>
#include <utility>
#include <vector>

#include "host/base/median.h"
#include "host/language/character_classes.h"

namespace zelk::reader {
namespace {

bool is_figure(const LETTER& letter) { return ChrUIsDigit(letter.code); }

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

// Nothing but a figure may stand on the left, and just two figures on the right.
std::optional<Separator> separator_at(std::span<const LETTER> letters, std::size_t mark) {
  const auto ends_line = [&](std::size_t index) { return letters[index].ends_line(); };
  if (mark == 0 || ends_line(mark) || ends_line(mark - 1)) return std::nullopt;
  const std::size_t before = mark - 1 - (mark > 1 && is_plain_space(letters[mark - 1]) ? 1 : 0);
  const std::size_t after = mark + 1 + (mark + 1 < letters.size() && is_plain_space(letters[mark + 1]) ? 1 : 0);
  if (after + 1 >= letters.size() || ends_line(before) || ends_line(after) || !is_figure(letters[before]) ||
      !is_figure(letters[after]) || !is_figure(letters[after + 1]))
    return std::nullopt;
  const std::size_t next = after + 2;
  const bool goes_on = next < letters.size() && !ends_line(after + 1) && !letters[next].is_space() &&
                       (is_figure(letters[next]) || letters[next].code == u'.' || letters[next].code == u',');
  return goes_on ? std::nullopt : std::optional(Separator{before, mark, after});
}

// "6.750,97": there the comma parts the cents.
bool has_pointed_thousands(std::span<const LETTER> letters) {
  for (std::size_t mark = 5; mark < letters.size(); ++mark) {
    if (letters[mark].code == u',' && letters[mark - 4].code == u'.' && is_figure(letters[mark - 5]) &&
        std::ranges::all_of(letters.subspan(mark - 3, 3), is_figure) && separator_at(letters, mark))
      return true;
  }
  return false;
}

// In faces whose comma stands on the baseline, it is higher than a point.
bool looks_like_point(const LETTER& mark, const LETTER& before, const LETTER& after) {
  constexpr double max_drop = 0.05;  // below the feet of the figures, in their heights, as is the next
  constexpr double max_height = 0.34;
  const double height = (before.height + after.height) / 2.0;
  const double feet = (before.bottom() + after.bottom()) / 2.0;
  return mark.bottom() - feet <= max_drop * height && mark.height <= max_height * height;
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

// The amounts that stand in columns, by their right ends.
class AmountColumns {
 public:
  explicit AmountColumns(std::span<const LETTER> letters) {
    for (std::size_t mark = 0; mark < letters.size(); ++mark) {
      if (letters[mark].code != u'.') continue;
      const std::optional<Separator> found = separator_at(letters, mark);
      if (found && found->after - found->before == 2) amounts_.push_back(measure(letters, *found));
    }
  }

  // Thermal print can lose points without a trace. But "16 50" is an amount where it ends flush with others, and its
  // figures stand as far apart as theirs.
  bool ends_one(std::span<const LETTER> letters, const Separator& gap) const {
    constexpr int min_others = 2;
    constexpr double max_shift = 0.3;  // in figures, as is the next
    constexpr double max_difference = 0.25;
    const Amount here = measure(letters, gap);
    return std::ranges::count_if(amounts_, [&](const Amount& other) {
             return std::abs(other.right - here.right) <= max_shift * here.pitch &&
                    std::abs(other.pitch - here.pitch) <= max_difference * here.pitch &&
                    std::abs(other.step - here.step) <= max_difference * here.pitch;
           }) >= min_others;
  }

 private:
  struct Amount {
    double right;
    double step;   // from the last figure before the point to the first after it
    double pitch;  // from figure to figure
  };

  static Amount measure(std::span<const LETTER> letters, const Separator& gap) {
    const auto centre = [&](std::size_t index) { return letters[index].rect().centre_x(); };
    return {static_cast<double>(letters[gap.after + 1].right()),
            static_cast<double>(centre(gap.after) - centre(gap.before)),
            static_cast<double>(centre(gap.after + 1) - centre(gap.after))};
  }

  std::vector<Amount> amounts_;
};

// "9 50", with the width of a point between the figures at most.
bool may_have_lost_point(std::span<const LETTER> letters, std::size_t space) {
  constexpr double widest_step = 2.4;  // in steps from figure to figure; a typewriter's point makes it 2
  if (!is_plain_space(letters[space])) return false;
  const std::optional<Separator> found = separator_at(letters, space);
  if (!found || found->after - found->before != 2) return false;
  const LETTER& first = letters[found->after];
  const LETTER& second = letters[found->after + 1];
  return first.rect().centre_x() - letters[found->before].rect().centre_x() <=
         widest_step * (second.rect().centre_x() - first.rect().centre_x());
}

}  // namespace

void find_lost_points(CLetterCont& container, const CImage* grey) {
  const std::span<LETTER> letters = container.GetText();
  const AmountColumns columns(letters);
  for (std::size_t index = 0; index < letters.size(); ++index) {
    if (!may_have_lost_point(letters, index)) continue;
    LETTER& before = letters[index - 1];
    const LETTER& after = letters[index + 1];
    std::optional<tagRECT> mark;
    if (grey) mark = PaleMarks(*grey, before.size).between(before, after);
    if (!mark && columns.ends_one(letters, {index - 1, index, index + 1}))
      mark = tagRECT{before.right(), before.bottom() - 1, after.left, before.bottom()};
    if (!mark) continue;
    before.ends.clear(LetterEnd::word);
    letters[index] = before;
    letters[index].set_rect(*mark);
    letters[index].alternative_count = 0;
    letters[index].code = u'.';
  }
}

void mend_decimal_points(CLetterCont& container) {
  constexpr double widest_gap = 0.7;  // in spaces between words; beside a typewriter's points it is about half of one
  const std::span<LETTER> letters = container.GetText();
  const bool has_decimal_commas = has_pointed_thousands(letters);
  std::vector<std::size_t> gaps;
  std::optional<int> space;
  for (std::size_t index = 0; index < letters.size(); ++index) {
    LETTER& mark = letters[index];
    if (mark.code != u'.' && mark.code != u',') continue;
    const std::optional<Separator> found = separator_at(letters, index);
    if (!found) continue;
    const LETTER& before = letters[found->before];
    const LETTER& after = letters[found->after];
    if (mark.code == u',' && !has_decimal_commas && looks_like_point(mark, before, after))
      container.read_as(u'.', mark);
    if (mark.code != u'.' || found->after - found->before == 2) continue;
    if (!space) space = usual_space(letters);
    if (std::max(mark.left - before.right(), after.left - mark.right()) > widest_gap * *space) continue;
    if (found->before + 1 != index) gaps.push_back(found->before + 1);
    if (found->after - 1 != index) gaps.push_back(found->after - 1);
  }
  if (gaps.empty()) return;

  std::vector<LETTER> kept;
  kept.reserve(letters.size());
  for (std::size_t index = 0; index < letters.size(); ++index) {
    if (std::ranges::binary_search(gaps, index)) {
      kept.back().ends.clear(LetterEnd::word);
    } else {
      kept.push_back(letters[index]);
    }
  }
  container.Attach(std::move(kept));
}

}  // namespace zelk::reader
