// What is known about the type of a set of letters: a cluster of words that share glyphs, a group of clusters that are
// one font, or a run of words that belongs to neither. Lengths are in pixels, and 0 when they were not measured.
#pragma once

#include <algorithm>
#include <cstdlib>

#include "engine/style/letters/galley_letter.h"

namespace zelk::style {

enum class SerifClass { leaning_sans = -2, leaning_serif = -1, undecided = 0, serif = 1, sans = 2 };

constexpr bool tends_to_serif(SerifClass face) {
  return face == SerifClass::serif || face == SerifClass::leaning_serif;
}
constexpr bool tends_to_sans(SerifClass face) { return face == SerifClass::sans || face == SerifClass::leaning_sans; }
constexpr bool is_certain(SerifClass face) { return face > SerifClass::undecided; }
constexpr bool tend_apart(SerifClass a, SerifClass b) {
  return (tends_to_serif(a) && tends_to_sans(b)) || (tends_to_sans(a) && tends_to_serif(b));
}

// A positive pitch is the advance of a fixed-pitch font; another negative one is an advance that is in doubt.
inline constexpr int proportional_pitch = -1;

// The typical value of a measure of one character, and the number of letters that it comes from.
struct Sampled {
  int count = 0;
  int value = 0;
};

struct StyleGroup {
  int letter_count = 0;  // of letters and digits
  int tall_height = 0;   // of capitals, digits and ascenders
  int x_height = 0;
  int letter_pitch = 0;
  int digit_pitch = 0;
  int tall_count = 0;  // negative when the height comes from ascenders for want of capitals
  int x_count = 0;
  int mark_count = 0;   // of the letters that showed their face
  int slant_count = 0;  // negative when there were too few to rely on
  int ink_mean = 0;     // percent of the boxes
  int slant_class = 0;
  SerifClass serif_class = SerifClass::undecided;
  CaseMode case_mode = CaseMode::unknown;

  Sampled full_stop;   // width
  Sampled comma;       // height
  Sampled apostrophe;  // height
  int comma_measure = 0;
  Sampled capital_o;  // height in tenths of the width
  Sampled zero;
  // Shape measures, averaged field by field.
  Sampled capital_i;
  Sampled small_l;
  Sampled one;
  Sampled capital_s;
  Sampled five;

  bool is_small_capitals() const { return case_mode == CaseMode::small_capitals; }
  bool has_height_samples() const { return tall_count != 0 || x_count != 0; }
  bool has_character_samples() const {
    return std::ranges::any_of(
        std::initializer_list{full_stop, comma, apostrophe, capital_o, zero, capital_i, small_l, one, capital_s, five},
        [](const Sampled& sample) { return sample.count > 0; });
  }
};

}  // namespace zelk::style
