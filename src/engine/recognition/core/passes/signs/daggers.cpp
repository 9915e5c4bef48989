#include "engine/recognition/core/passes/signs/daggers.h"

#include <algorithm>
#include <array>

#include "engine/model/clump/candidate.h"
#include "engine/recognition/core/passes/each_reading.h"
#include "engine/recognition/langpack/ambiguity_search.h"

namespace zelk {
namespace {

// A geometric sans serif has a plain cross for a "t". Of all classifiers only PCC then doubts the "†" of "las†", so it
// must be sure within a word.
bool is_dagger(const GRPNCH& pair, bool stands_alone) {
  constexpr int max_distance = 50;  // ZPX gives the "t" of a face without feet 61 and more
  if (!pair.group || !pair.choice) return false;
  return std::ranges::all_of(std::array{CLASSIFIER_NAME::CSEL, CLASSIFIER_NAME::PCC, CLASSIFIER_NAME::ZPX},
                             [&](CLASSIFIER_NAME classifier) {
                               const CLASS_CH* answer = pair.group->first_choice_of(classifier);
                               const bool may_doubt = stands_alone && classifier == CLASSIFIER_NAME::PCC;
                               return answer && answer->is(u'†') && (may_doubt || answer->distance <= max_distance);
                             });
}

}  // namespace

void restore_daggers(const POLY_BASE_ILIST& regions) {
  for_each_reading(regions, [](WORDGRP& word, WORD_CH& reading) {
    const bool stands_alone = reading.grp_count() == 1;
    for (GRPNCH& pair : reading.pairs()) {
      if (!is_dagger(pair, stands_alone)) continue;
      if (!pair.choice->is(u'†')) read_as(u"†", pair, reading);
      if (stands_alone) word.set_flag(WORDGRP_FLAGS::noise, false);
    }
  });
}

}  // namespace zelk
