#include "engine/recognition/core/passes/stops/heavy_stops.h"

#include <algorithm>
#include <cstddef>
#include <optional>
#include <span>
#include <vector>

#include "engine/model/clump/candidate.h"
#include "engine/model/clump/clump.h"
#include "engine/recognition/core/passes/each_reading.h"
#include "engine/recognition/langpack/ambiguity_search.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

bool looks_round(const CLUMPGRP& group) {
  return std::ranges::any_of(group.choices, [](const CLASS_CH& choice) {
    return choice.classifier != CLASSIFIER_NAME::AMBI && choice.is_any_of(u".•·o0°");
  });
}

// What stands on the baseline, if it is about as wide as high and smaller than any letter.
std::optional<char16_t> low_mark(const CLUMPGRP& group, bool ends_known_word) {
  // In x-heights. Heavy stops are up to 0.75 high, and small letters begin at 0.85. But a worn "s" may be lower, and
  // "bras" is a word.
  const double max_height = ends_known_word ? 0.67 : 0.78;
  constexpr double max_distance = 0.2;  // from the baseline
  constexpr double longest_tail = 0.45;
  constexpr double max_ratio = 1.6;  // of its width and height
  const Sublines& lines = group.start->sublines;
  const I2BOX& box = group.box;
  const double x_height = lines.x_height();
  if (!lines.known() || x_height <= 0 || box.height() > max_height * x_height || !looks_round(group)) return {};
  const double drop = (box.bottom - lines.baseline) / x_height;
  const bool is_compact = std::max(box.width(), box.height()) <= max_ratio * std::min(box.width(), box.height());
  if (drop < -max_distance || drop > longest_tail || !is_compact) return {};
  return drop > max_distance ? u',' : u'.';
}

bool may_be_misread_stop(char16_t read) { return ChrUIsAlNum(read) || is_one_of(read, u"°•·®©@*\"“”‘’'«»"); }

// In a word of small print amid larger, all letters are low.
bool is_full_character(const CLUMPGRP& group) {
  constexpr double min_height = 0.85;  // in x-heights
  return group.box.height() >= min_height * group.start->sublines.x_height();
}

}  // namespace

bool has_heavy_stops(const POLY_BASE_ILIST& regions) {
  // In x-heights. The stops of word processors have 0.25, and those of typewriters with such blots begin at 0.46.
  constexpr double min_height = 0.38;
  std::vector<double> heights;
  for_each_reading(regions, [&](const WORDGRP&, const WORD_CH& reading) {
    const std::span<const GRPNCH> pairs = reading.pairs();
    for (std::size_t at = 1; at < pairs.size(); ++at) {
      if (char_at(pairs, at) != u'.' || !ChrUIsAlNum(char_at(pairs, at - 1))) continue;
      const double x_height = pairs[at].group->start->sublines.x_height();
      if (x_height > 0) heights.push_back(pairs[at].group->box.height() / x_height);
    }
  });
  if (heights.empty()) return false;
  // Specks between the words pass for small stops.
  const auto upper_quartile = heights.begin() + std::ssize(heights) * 3 / 4;
  std::ranges::nth_element(heights, upper_quartile);
  return *upper_quartile >= min_height;
}

void restore_heavy_stops(const POLY_BASE_ILIST& regions) {
  // In clear print a mark of this size is the zero of "T₀", a degree sign or half of a quotation mark.
  if (!has_heavy_stops(regions)) return;
  for_each_reading(regions, [](const WORDGRP&, WORD_CH& reading) {
    const std::span<GRPNCH> pairs = reading.pairs();
    for (std::size_t at = 1; at < pairs.size(); ++at) {
      GRPNCH& pair = pairs[at];
      // A worn letter amid a word may be as low as a heavy stop.
      if (!may_be_misread_stop(char_at(pairs, at)) || ChrUIsLower(char_at(pairs, at + 1))) continue;
      if (!ChrUIsAlNum(char_at(pairs, at - 1)) || !is_full_character(*pairs[at - 1].group)) continue;
      if (const std::optional<char16_t> mark = low_mark(*pair.group, reading.from_dictionary()))
        read_as({&*mark, 1}, pair, reading);
    }
  });
}

}  // namespace zelk
