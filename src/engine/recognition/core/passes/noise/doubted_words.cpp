#include "engine/recognition/core/passes/noise/doubted_words.h"

#include <algorithm>
#include <vector>

#include "engine/geometry/region/region.h"
#include "engine/model/word/word_group.h"
#include "engine/model/word/word_path.h"
#include "host/base/arithmetic.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

constexpr double height_tolerance = 1.6;
constexpr double widest_gap = 1.2;  // in heights of the sound word

bool is_noise(const ChosenWord& chosen) { return chosen.word->flag(WORDGRP_FLAGS::noise); }

// Scratches read as 1, I and l.
bool is_upright_stroke(char16_t code) { return is_one_of(code, u"1Iil|!"); }

bool has_characters(const ChosenWord& chosen, int min_count) {
  const auto pairs = chosen.reading->pairs();
  const auto is_character = [](const GRPNCH& pair) { return ChrUIsAlNum(pair.choice->get_ch()); };
  const auto is_plain = [&](const GRPNCH& pair) {
    return is_character(pair) && !is_upright_stroke(pair.choice->get_ch());
  };
  return std::ranges::count_if(pairs, is_character) >= min_count && std::ranges::any_of(pairs, is_plain);
}

// Specks and strokes pass for one letter, but seldom for two.
bool may_be_text(const ChosenWord& chosen) { return has_characters(chosen, 2); }

bool vouches_for(const ChosenWord& sound, const ChosenWord& doubted) {
  const I2BOX& box = sound.word->box;
  const I2BOX& other = doubted.word->box;
  return !is_noise(sound) && may_be_text(sound) && sound.word->first_break->line == doubted.word->first_break->line &&
         approximately_equal(box.height(), other.height(), height_tolerance) &&
         -box.h_overlap(other) <= widest_gap * box.height();
}

// Between two sound words of its line, a lone character is text, however doubtful: the 3 of a Russian "— 3 Гб" may as
// well be a "З".
bool is_character_amid_line(const PARA_CH& path, int index) {
  if (index == 0 || index + 1 >= path.grp_count() || !has_characters(path[index], 1)) return false;
  const ChosenWord& previous = path[index - 1];
  const ChosenWord& next = path[index + 1];
  return !is_noise(previous) && !is_noise(next) &&
         previous.word->last_break->line == path[index].word->first_break->line &&
         next.word->first_break->line == path[index].word->last_break->line &&
         (vouches_for(previous, path[index]) || vouches_for(next, path[index]));
}

// As the "·" of "82 Forge Terrace · 01632 960018" and "Am Markt 1 · 89231 Neu-Ulm", half-way up with as much room on
// either side. A speck lies anywhere.
bool is_point_between_words(const PARA_CH& path, int index) {
  constexpr int min_rise = 4;  // in an x-height
  constexpr double max_imbalance = 1.5;
  if (index == 0 || index + 1 >= path.grp_count() || path[index].reading->string() != u"·") return false;
  const I2BOX& point = path[index].word->box;
  const ChosenWord& previous = path[index - 1];
  const ChosenWord& next = path[index + 1];
  const auto is_text_beside = [&](const ChosenWord& chosen) {
    return !is_noise(chosen) && std::ranges::any_of(chosen.reading->string(), ChrUIsAlNum) &&
           chosen.word->first_break->line == path[index].word->first_break->line;
  };
  const Sublines& lines = path[index].word->first_break->first_clump->sublines;
  const int middle = (lines.baseline + lines.x_line) / 2;
  return is_text_beside(previous) && is_text_beside(next) && (may_be_text(previous) || may_be_text(next)) &&
         min_rise * std::abs(point.centre_y() - middle) <= lines.x_height() &&
         approximately_equal(point.left - previous.word->box.right, next.word->box.left - point.right, max_imbalance);
}

}  // namespace

void keep_doubted_words_in_text(POLY_BASE_ILIST& regions) {
  for (POLY_REGN& region : only<POLY_REGN>(regions)) {
    const auto& path = region.para();
    std::vector<WORDGRP*> kept;
    for (int i = 0; i < path.grp_count(); ++i) {
      if (!is_noise(path[i])) continue;
      const bool is_in_text = (i > 0 && vouches_for(path[i - 1], path[i])) ||
                              (i + 1 < path.grp_count() && vouches_for(path[i + 1], path[i]));
      if ((may_be_text(path[i]) && is_in_text) || is_character_amid_line(path, i) || is_point_between_words(path, i))
        kept.push_back(path[i].word);
    }
    for (WORDGRP* word : kept) word->set_flag(WORDGRP_FLAGS::noise, false);
  }
}

}  // namespace zelk
