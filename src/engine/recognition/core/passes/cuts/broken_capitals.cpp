#include "engine/recognition/core/passes/cuts/broken_capitals.h"

#include <algorithm>
#include <cstddef>
#include <string>
#include <vector>

#include "engine/model/clump/candidate.h"
#include "engine/model/clump/clump.h"
#include "engine/recognition/core/passes/each_reading.h"
#include "engine/recognition/langpack/ambiguity_search.h"

namespace zelk {
namespace {

// Old-style figures make the same shape, but lower on the line.
bool is_sound_b(const CLUMPGRP& whole) {
  const CLASS_CH* by_pcc = whole.first_choice_of(CLASSIFIER_NAME::PCC);
  return whole.top_choice && whole.top_choice->is(u'B') && !whole.top_choice->flag(CLASS_CH_FLAGS::bad_sublines) &&
         by_pcc && by_pcc->is(u'B');
}

// Empty if they are none.
GRPNCH broken_b(const GRPNCH& stem, const GRPNCH& bowls) {
  if (!stem.group || !stem.choice || !stem.choice->is_any_of(u"1Il)") || !bowls.group || !bowls.choice ||
      !bowls.choice->is(u'3'))
    return {};
  const auto whole = std::ranges::find_if(stem.group->start->groups, [&](const CLUMPGRP& group) {
    return group.end == bowls.group->end && is_sound_b(group);
  });
  if (!whole) return {};
  offer_look_alike(*whole, std::u16string{stem.choice->get_ch(), bowls.choice->get_ch()});
  return {whole.get(), &correct_to(u"B", *whole)};
}

}  // namespace

void rejoin_broken_capitals(const POLY_BASE_ILIST& regions) {
  for_each_reading(regions, [](const WORDGRP&, WORD_CH& reading) {
    std::vector<GRPNCH> pairs;
    for (const GRPNCH& pair : reading.pairs()) {
      const GRPNCH whole = pairs.empty() ? GRPNCH() : broken_b(pairs.back(), pair);
      if (whole.group) {
        pairs.back() = whole;
      } else {
        pairs.push_back(pair);
      }
    }
    if (std::ssize(pairs) < reading.grp_count()) reading.setup(pairs);
  });
}

}  // namespace zelk
