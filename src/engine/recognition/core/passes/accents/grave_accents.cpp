#include "engine/recognition/core/passes/accents/grave_accents.h"

#include <algorithm>
#include <optional>
#include <utility>
#include <vector>

#include "engine/geometry/outline/chain_outline.h"
#include "engine/model/clump/candidate.h"
#include "engine/model/clump/clump.h"
#include "engine/recognition/core/passes/each_reading.h"
#include "engine/recognition/langpack/ambiguity_search.h"
#include "host/base/median.h"
#include "host/language/character_classes.h"
#include "host/language/is_one_of.h"

namespace zelk {
namespace {

// Of that of the breves. In nine faces, upright and italic, a grave accent came to 0.73 at most, and a whole breve to
// 0.9 at least.
constexpr double widest_grave = 0.82;

// A grave accent is narrower than a breve, and stands further left. In widths of the letter; nothing if the two touch.
std::optional<double> reach_of_accent(const CLUMPGRP& group) {
  const POLY_STEP* accent = nullptr;
  int outlines = 0;
  for (const CLUMP& clump : group.clumps()) {
    for (const POLY_STEP& outline : only<POLY_STEP>(clump.outlines)) {
      ++outlines;
      if (!accent || outline.box.top < accent->box.top) accent = &outline;
    }
  }
  if (outlines < 2) return std::nullopt;
  const double shift = (accent->box.left + accent->box.right - group.box.left - group.box.right) / 2.0;
  return (accent->box.width() + shift) / group.box.width();
}

// In Carlito, the classifiers see an accent, but prefer the common word "и", "and".
bool is_accented_i(const GRPNCH& pair) {
  return pair.choice->is(u'и') && pair.group->loose_accents().count == 1 &&
         std::ranges::any_of(pair.group->choices, [](const CLASS_CH& choice) { return choice.is(u'й'); });
}

}  // namespace

void restore_grave_accents(const POLY_BASE_ILIST& regions) {
  std::vector<double> breves;
  std::vector<std::pair<GRPNCH*, WORD_CH*>> lone;
  for_each_reading(regions, [&](const WORDGRP&, WORD_CH& reading) {
    const bool is_alone = std::ranges::count_if(reading.string(), ChrUIsAlNum) == 1;
    for (GRPNCH& pair : reading.pairs()) {
      if (!pair.group || !pair.choice) continue;
      if (!pair.choice->is(u'й') && !(is_alone && is_accented_i(pair))) continue;
      if (is_alone) {
        lone.emplace_back(&pair, &reading);
      } else if (const auto reach = reach_of_accent(*pair.group)) {
        breves.push_back(*reach);
      }
    }
  });
  if (breves.empty()) return;
  const double usual = median_of(std::move(breves));
  for (const auto& [pair, reading] : lone) {
    const auto reach = reach_of_accent(*pair->group);
    // Where the two touch, a lone "й" may only be the number of an item.
    const bool is_grave = reach ? *reach <= widest_grave * usual : !is_one_of(reading->string().back(), u".)");
    if (is_grave) read_as(u"ѝ", *pair, *reading);
  }
}

}  // namespace zelk
