#include "engine/recognition/core/passes/signs/typed_marks.h"

#include <algorithm>
#include <cstddef>
#include <span>

#include "engine/model/clump/candidate.h"
#include "engine/model/font/font_manager.h"
#include "engine/recognition/core/passes/each_reading.h"
#include "engine/recognition/core/passes/stops/heavy_stops.h"
#include "engine/recognition/langpack/ambiguity_search.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

// Between words, or at the end of a line. A formula has a single letter before the sign.
bool joins_words(std::span<const GRPNCH> pairs, std::size_t at) {
  const bool is_behind_word = at >= 2 && ChrUIsAlpha(char_at(pairs, at - 1)) && ChrUIsAlpha(char_at(pairs, at - 2));
  return is_behind_word && (at + 1 == pairs.size() || ChrUIsAlpha(char_at(pairs, at + 1)));
}

// No letter hangs so high. In other than typewritten text it may be a raised one.
bool hangs_like_apostrophe(const CLUMPGRP& group) {
  constexpr double min_rise = 0.25;   // of the foot over the baseline, in x-heights
  constexpr double max_height = 0.8;  // in cap heights
  constexpr double max_width = 0.7;   // in heights
  const Sublines& lines = group.start->sublines;
  const I2BOX& box = group.box;
  return lines.known() && lines.baseline - box.bottom >= min_rise * lines.x_height() && box.top < lines.x_line &&
         box.height() <= max_height * (lines.baseline - lines.cap_line) && box.width() <= max_width * box.height() &&
         std::ranges::any_of(group.choices, [](const CLASS_CH& choice) { return choice.is_any_of(u"'’"); });
}

}  // namespace

void restore_smudged_hyphens(const POLY_BASE_ILIST& regions) {
  if (!has_heavy_stops(regions)) return;  // a clear "cost≈value" is what it seems
  for_each_reading(regions, [](const WORDGRP&, WORD_CH& reading) {
    const std::span<GRPNCH> pairs = reading.pairs();
    for (std::size_t at = 0; at < pairs.size(); ++at) {
      if (char_at(pairs, at) == u'≈' && joins_words(pairs, at)) read_as(u"-", pairs[at], reading);
    }
  });
}

void restore_typed_apostrophes(const POLY_BASE_ILIST& regions) {
  const bool is_worn = has_heavy_stops(regions);
  for_each_reading(regions, [&](const WORDGRP& word, WORD_CH& reading) {
    if (!is_worn && !font_mgr.is_font_fixed_pitch(word.font)) return;
    const std::span<GRPNCH> pairs = reading.pairs();
    for (std::size_t at = 1; at < pairs.size(); ++at) {
      if (ChrUIsAlpha(char_at(pairs, at)) && ChrUIsAlpha(char_at(pairs, at - 1)) &&
          hangs_like_apostrophe(*pairs[at].group))
        read_as(u"'", pairs[at], reading);
    }
  });
}

}  // namespace zelk
