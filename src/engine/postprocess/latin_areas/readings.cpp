// Groups of letters and the statistics of their lines.

#include "engine/postprocess/latin_areas/readings.h"

#include <algorithm>
#include <utility>

namespace zelk::latin_areas {
namespace {

constexpr bool is_small_ascii(char16_t code) { return code >= u'a' && code <= u'z'; }
constexpr bool counts_as_ascii_letter(char16_t code) { return (code >= u'?' && code <= u'Z') || is_small_ascii(code); }

LineStatistics::Sizes mean_sizes(std::span<const LETTER> line, bool (*counts)(char16_t)) {
  int count = 0;
  long widths = 0, heights = 0;
  for (const LETTER& letter : line) {
    if (!counts(letter.code)) continue;
    ++count;
    widths += letter.width;
    heights += letter.height;
  }
  if (count == 0) return {};
  return {count, static_cast<int>(widths / count), static_cast<int>(heights / count)};
}

}  // namespace

int LetterGroup::count_of(std::u16string_view codes) const {
  return static_cast<int>(
      std::ranges::count_if(letters, [codes](const LETTER* letter) { return is_one_of(letter->code, codes); }));
}

LetterGroup letter_group_box(std::vector<const LETTER*> letters) {
  LETTER_GRID::uniq(letters);
  LetterGroup group;
  group.letters = std::move(letters);
  for (const LETTER* letter : group.letters) {
    group.box |= to_box(letter->rect());
    group.non_latin += is_non_latin(letter->code);
    group.digit_like += is_digit_like(letter->code);
    group.points += is_point(letter->code);
  }
  return group;
}

Reading::Reading(std::span<const LETTER> letters) : letters_(letters), marks_(letters.size()) { grid_.init(letters); }

const LETTER* Reading::neighbour(const LETTER& letter, int places) const {
  const int index = index_of(letter) + places;
  return index >= 0 && index < size() ? &letters_[index] : nullptr;
}

LetterGroup Reading::overlapping(const I2BOX& box) const {
  return letter_group_box(grid_.overlapping_boxes(box, nullptr, nullptr).records);
}

LineStatistics Reading::line_statistics(const LETTER& letter) const {
  int first = index_of(letter), last = first;
  while (first > 0 && !letters_[first - 1].ends_line()) --first;
  while (last + 1 < size() && !letters_[last].ends_line()) ++last;
  const std::span<const LETTER> line = letters_.subspan(first, last - first + 1);

  LineStatistics statistics{.non_latin = mean_sizes(line, is_non_latin),
                            .ascii = mean_sizes(line, counts_as_ascii_letter),
                            .lower_case = mean_sizes(line, is_small_ascii),
                            .baseline = letter.baseline,
                            .zone = letter.zone,
                            .vertical = letter.ends.has(LetterEnd::vertical)};
  long baselines = 0;
  for (const LETTER& other : line)
    if (is_non_latin(other.code) || counts_as_ascii_letter(other.code)) baselines += other.baseline;
  if (const int count = statistics.non_latin.count + statistics.ascii.count; count > 0)
    statistics.baseline = static_cast<int>(baselines / count);
  return statistics;
}

void Reading::mark(const LetterGroup& group) {
  for (const LETTER* letter : group.letters) mark(*letter);
}

}  // namespace zelk::latin_areas
