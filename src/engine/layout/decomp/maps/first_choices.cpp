// Classifies the clumps of a block one by one, and notes what a sure reading says about their shape.

#include "engine/layout/decomp/maps/first_choices.h"

#include "engine/geometry/region/region.h"
#include "engine/layout/outlines/metrics.h"
#include "engine/layout/records/region_relations.h"
#include "engine/model/characters/subline_classes.h"
#include "engine/model/choice/ravlin_code.h"
#include "engine/model/clump/candidate.h"
#include "engine/recognition/classify/plugin.h"
#include "engine/run/global_info.h"

namespace zelk {
namespace {

INT_THRESHOLD pparse_sure_choice_distance{"pparse_sure_choice_distance", 2};  // a reading this close is trusted
// A clump that reads as a character is one, however ragged.
INT_THRESHOLD pparse_shape_from_choice{"pparse_shape_from_choice", 1};

// Specks and scratches are easily read as one of these.
constexpr std::u16string_view noise_like_characters = u"IJLfijlrt!()?13'`[]{}<>/\\,-.:;~|+^¡=*#$&@%mMwW";

bool is_sure(const CLASS_CH& choice) { return choice.distance <= pparse_sure_choice_distance; }

bool descends(const CLASS_CH& choice) {
  const Ravlin code = RavlinChrConv::CLASS_CH2Ravlin(choice).code;
  return code != Ravlin::reject && (_xsubl(code) & subline_bottom_bits) == SublineBit::bottom_on_descender;
}

void note_reading(CLUMP& clump, const CLASS_CH_LIST& choices) {
  const CLASS_CH* first = choices.front();
  if (pparse_shape_from_choice && clump.shape_metric() == POLY_SHAPE::ragged && first && is_sure(*first) &&
      !is_one_of(first->get_ch(), noise_like_characters)) {
    clump.set_shape(POLY_SHAPE::smooth);
  }
  if (std::ranges::any_of(choices, [](const CLASS_CH& choice) { return is_sure(choice) && descends(choice); })) {
    clump.set_flag(CLUMP_FLAGS::descender);
  }
}

}  // namespace

void classify_clumps(CLUMP_LIST& clumps, CLASSAPI* classifier, ParseFlags flags) {
  for (CLUMP& clump : clumps) {
    if (!clump.groups.empty()) continue;
    CLUMPGRP& group = *clump.make_clumpgrp();
    if (classifier) {
      classifier->classify_group(group, 0, text_region_around(clump.first_outline()));
      note_reading(clump, group.choices);
      if (GlobalInfo::cancel) return;
    } else if (flags.any()) {
      group.choices.emplace_back(CLASSIFIER_NAME::CSEL, 0, dot_or_char_code(clump));
    }
  }
}

}  // namespace zelk
