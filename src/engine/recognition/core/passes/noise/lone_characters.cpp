/*
 * Single letters and digits marked as noise are weighed against unmarked text in the same row. One
 * pass over all regions sorts the words into witnesses and doubted ones, so that a witness may
 * come from another region. Only then are marks cleared, and a character kept this way does not
 * vouch for the next, so the order of words does not matter.
 */
#include "engine/recognition/core/passes/noise/lone_characters.h"

#include <algorithm>
#include <vector>

#include "engine/geometry/region/level_boxes.h"
#include "engine/geometry/region/region.h"
#include "engine/model/word/word_group.h"
#include "engine/model/word/word_path.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

constexpr int widest_comb_gap = 4;  // in heights of the character

bool is_lone_character(const ChosenWord& chosen) {
  return chosen.word && chosen.reading && chosen.reading->grp_count() == 1 &&
         ChrUIsAlNum((*chosen.reading)[0].choice->get_ch());
}

bool begins_with_digit(const ChosenWord& chosen) {
  return chosen.word && chosen.reading && chosen.reading->grp_count() > 0 &&
         ChrUIsDigit((*chosen.reading)[0].choice->get_ch());
}

}  // namespace

void keep_lone_characters_in_rows(POLY_BASE_ILIST& regions) {
  std::vector<I2BOX> sound;
  std::vector<I2BOX> figures;  // the first digit of each longer number
  std::vector<ChosenWord> doubted;
  for (const POLY_REGN& region : only<POLY_REGN>(regions)) {
    for (const ChosenWord& chosen : region.para()) {
      if (!is_lone_character(chosen)) {
        if (begins_with_digit(chosen) && !chosen.word->flag(WORDGRP_FLAGS::noise)) {
          figures.push_back((*chosen.reading)[0].group->box);
        }
      } else if (chosen.word->flag(WORDGRP_FLAGS::noise)) {
        doubted.push_back(chosen);
      } else {
        sound.push_back((*chosen.reading)[0].group->box);
      }
    }
  }
  for (const ChosenWord& chosen : doubted) {
    const I2BOX& box = (*chosen.reading)[0].group->box;
    const auto vouches = [&](const I2BOX& other) {
      // The overlap is negative where there is a gap: a doubted character 20 high accepts a
      // neighbour up to 80 away.
      return stand_level(box, other) && -box.h_overlap(other) <= widest_comb_gap * box.height();
    };
    const auto is_in_row = [&](const I2BOX& figure) { return stand_level(box, figure); };
    // Distance does not count here: a doubted 2 stays if an unmarked "150" begins level with it,
    // however far off.
    const bool is_quantity = begins_with_digit(chosen) && std::ranges::any_of(figures, is_in_row);
    if (is_quantity || std::ranges::any_of(sound, vouches)) chosen.word->set_flag(WORDGRP_FLAGS::noise, false);
  }
}

}  // namespace zelk
