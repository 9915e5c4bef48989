#include "reader/mending/bar_spaces.h"

#include <algorithm>
#include <optional>

#include "host/base/median.h"

namespace zelk::reader {
namespace {

// The letter that stands before or after another, with or without a space between the two.
struct Neighbour {
  std::size_t index = 0;
  bool is_parted = false;
};

std::optional<Neighbour> neighbour_of(std::span<const LETTER> line, std::size_t index, int step) {
  const auto is_inside = [&](std::size_t at) { return at < line.size(); };  // below 0 it wraps round
  std::size_t at = index + step;
  const bool is_parted = is_inside(at) && line[at].is_space();
  if (is_parted) at += step;
  return is_inside(at) && !line[at].is_space() ? std::optional(Neighbour{at, is_parted}) : std::nullopt;
}

// 0 if there are too few. What is wider than a capital is high parts columns.
int width_of_usual_space(std::span<const LETTER> line) {
  constexpr std::size_t min_spaces = 3;
  std::vector<int> widths;
  for (std::size_t i = 1; i + 1 < line.size(); ++i) {
    const int width = line[i + 1].left - line[i - 1].right();
    if (line[i].is_space() && line[i - 1].code != u'|' && line[i + 1].code != u'|' && width <= line[i + 1].size)
      widths.push_back(width);
  }
  return widths.size() < min_spaces ? 0 : median_of(widths);
}

void find_in_line(std::span<const LETTER> line, std::size_t start, std::vector<std::size_t>& found) {
  // Between the letters on either side, in usual spaces of the line. In 15 faces it was 2 or more with a space on both
  // sides. Without any it was mostly less, though up to 2.5 where the bar is set widest.
  constexpr double widest_without_space = 1.95;
  if (std::ranges::find(line, u'|', &LETTER::code) == line.end()) return;
  const int usual = width_of_usual_space(line);
  for (std::size_t i = 0; i < line.size(); ++i) {
    if (line[i].code != u'|') continue;
    const auto before = neighbour_of(line, i, -1);
    const auto after = neighbour_of(line, i, 1);
    if (!before || !after || line[before->index].code == u'|' || line[after->index].code == u'|') continue;
    const int room = line[after->index].left - line[before->index].right();
    if (room > widest_without_space * usual) continue;
    if (before->is_parted) found.push_back(start + i - 1);
    if (after->is_parted) found.push_back(start + i + 1);
  }
}

}  // namespace

std::vector<std::size_t> spaces_made_by_bars(std::span<const LETTER> letters) {
  std::vector<std::size_t> found;
  for (std::size_t start = 0; start < letters.size();) {
    const auto rest = letters.subspan(start);
    const auto last = std::ranges::find_if(rest, &LETTER::ends_line);
    const std::size_t size = last == rest.end() ? rest.size() : last - rest.begin() + 1;
    find_in_line(rest.first(size), start, found);
    start += size;
  }
  return found;
}

}  // namespace zelk::reader
