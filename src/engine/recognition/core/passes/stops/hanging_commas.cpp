#include "engine/recognition/core/passes/stops/hanging_commas.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <optional>
#include <span>
#include <vector>

#include "engine/model/clump/clump.h"
#include "engine/recognition/core/passes/each_reading.h"
#include "engine/recognition/langpack/ambiguity_search.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

// In pixels below the baseline. Stops reach 1, and commas that have kept their tail 2 to 8.
constexpr int highest_mark = -2;
constexpr double lowest_stop = 1.5;
constexpr double usual_border = 2.5;

int depth_of(const GRPNCH& mark) { return mark.group->box.bottom - mark.group->start->sublines.baseline; }

// Calls visit(reading, characters, index) for each stop and comma behind a letter or figure.
template <class Visit>
void for_each_mark(const POLY_BASE_ILIST& regions, Visit visit) {
  for_each_reading(regions, [&](const WORDGRP& word, WORD_CH& reading) {
    if (word.flag(WORDGRP_FLAGS::noise)) return;
    const std::span<GRPNCH> pairs = reading.pairs();
    for (std::size_t at = 1; at < pairs.size(); ++at) {
      if (!is_one_of(char_at(pairs, at), u".,") || !ChrUIsAlNum(char_at(pairs, at - 1))) continue;
      if (pairs[at].group->start->sublines.known() && depth_of(pairs[at]) >= highest_mark) visit(reading, pairs, at);
    }
  });
}

struct Group {
  double count = 0;
  double mean = 0;
  double deviation = 0;
};

std::optional<Group> group_of(std::span<const int> depths) {
  if (depths.empty()) return std::nullopt;
  const auto count = static_cast<double>(depths.size());
  double sum = 0, squares = 0;
  for (const int depth : depths) {
    sum += depth;
    squares += depth * depth;
  }
  const double mean = sum / count;
  return Group{count, mean, std::sqrt(std::max(squares / count - mean * mean, 0.0))};
}

// Commas that have lost their tail hang by 1 to 3. One such mark may be a stop with haze below it, but a whole page of
// them is not: on average, the stops of clear tables hang by 1.0 at most, and the commas by 1.4 or more.
double border_of_single_group(const Group& marks) {
  constexpr int min_count = 10;
  constexpr double deepest_stops = 1.25;
  constexpr double max_deviation = 0.9;  // points and commas together have more
  const bool are_commas = marks.count >= min_count && marks.mean > deepest_stops && marks.deviation < max_deviation;
  return are_commas ? std::min(marks.mean / 3, usual_border) : usual_border;
}

// What parts the page's stops from its commas, if its marks make two groups, or a single one. `depths` are sorted.
std::optional<double> border_between_marks(std::span<const int> depths) {
  constexpr double min_difference = 1.5;
  constexpr double min_difference_in_deviations = 4;  // evenly spread depths come to 3.5
  constexpr double max_deviation = 1.3;               // of a single group
  constexpr double min_share = 0.02;                  // a few odd marks are no group
  std::optional<double> border;
  double best = 0;
  for (std::size_t stops = 1; stops < depths.size(); ++stops) {
    const std::optional<Group> upper = group_of(depths.first(stops));
    const std::optional<Group> lower = group_of(depths.subspan(stops));
    const double count = upper->count + lower->count;
    if (std::abs(upper->mean) > lowest_stop || std::min(upper->count, lower->count) < min_share * count) continue;
    const double difference = lower->mean - upper->mean;
    const double deviation = std::sqrt(
        (upper->count * upper->deviation * upper->deviation + lower->count * lower->deviation * lower->deviation) /
        count);
    const double distinctness = difference / std::max(deviation, min_difference / min_difference_in_deviations);
    if (distinctness < min_difference_in_deviations || distinctness <= best) continue;
    best = distinctness;
    // Nearer to the commas, for the haze below a stop may hang, too.
    border = std::max((upper->mean + 2 * lower->mean) / 3, lowest_stop);
  }
  if (border) return border;
  const std::optional<Group> all = group_of(depths);
  return all && all->deviation <= max_deviation ? std::optional(border_of_single_group(*all)) : std::nullopt;
}

}  // namespace

bool restore_hanging_commas(const POLY_BASE_ILIST& regions) {
  std::vector<int> depths;
  for_each_mark(regions, [&](const WORD_CH&, std::span<const GRPNCH> pairs, std::size_t at) {
    depths.push_back(depth_of(pairs[at]));
  });
  std::ranges::sort(depths);
  const std::optional<double> border = border_between_marks(depths);
  if (!border) return false;
  for_each_mark(regions, [&](WORD_CH& reading, std::span<GRPNCH> pairs, std::size_t at) {
    // A comma within a word stands between figures only: there is none in "libfoo.so.1".
    const char16_t next = char_at(pairs, at + 1);
    const bool may_be_comma = next == u' ' || (ChrUIsDigit(next) && ChrUIsDigit(char_at(pairs, at - 1)));
    if (char_of(pairs[at]) == u'.' && may_be_comma && depth_of(pairs[at]) > *border) read_as(u",", pairs[at], reading);
  });
  return true;
}

}  // namespace zelk
