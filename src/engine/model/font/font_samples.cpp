// Adds the letters of a word to the statistics of its font.

#include <algorithm>
#include <cstdlib>
#include <optional>

#include "engine/model/choice/class_index.h"
#include "engine/model/font/font_samples_debug.h"
#include "engine/model/font/font_stats.h"
#include "engine/model/word/word_group.h"
#include "engine/run/global_info.h"
#include "host/base/threshold.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

// Also counts a letter as too tall when it is more than twice the x-height.
BOOL_THRESHOLD limit_caps_by_x_height{"fontmgr_limit_caps_by_x_height", false};

constexpr int max_class_area = 800;
constexpr bool weak = true;

// A clump and what it is read as.
struct Letter {
  const CLUMP& clump;
  const CLUMPGRP& group;
  const CLASS_CH& choice;
  int class_index;
};

std::optional<Letter> letter_of(const CLUMP& clump, CLASSIND& classes) {
  const CLUMPGRP* group = clump.is_space() ? nullptr : clump.single_group();
  const CLASS_CH* choice = group ? group->top_nonrej_lp() : nullptr;
  if (!choice || choice->is_reject()) return std::nullopt;
  return Letter{clump, *group, *choice, classes.ch_to_index(*choice)};
}

// The class whose usual width the letter shows. Before the words are read, a Cyrillic "м" is an "m" to CSEL. Measured
// with those, the true "m" of ".com" would be so wide that it passes for an "rn".
int width_class_of(const Letter& letter, CLASSIND& classes) {
  const CLASS_CH* choice = GlobalInfo::lang_isnt_latin() ? letter.group.first_choice_of(CLASSIFIER_NAME::PCC) : nullptr;
  return choice && !choice->is_reject() ? classes.ch_to_index(*choice) : letter.class_index;
}

void add_style_marks(FONT_STAT& font, const Letter& letter) {
  font.fixed_pitch_balance += letter.clump.flag(CLUMP_FLAGS::fixed_pitch) ? 1 : -1;
  if (letter.group.flag(CLUMPGRP_FLAGS::serif)) {
    ++font.serif_count;
    ++font.serif_balance;
  } else if (letter.group.flag(CLUMPGRP_FLAGS::sans_serif)) {
    ++font.sans_count;
    --font.serif_balance;
  } else {
    ++font.unmarked_count;
  }
}

// What one letter shows; 0 for what it does not. A letter like "o" fits both as a capital and as a small letter, and
// counts as whichever the font's heights so far are nearer to.
LetterHeights shown_heights(const FONT_STAT& font, const Letter& letter) {
  const std::optional<Sublines> lines = letter.choice.acceptable_sublines(letter.clump.sublines.baseline, letter.group);
  if (!lines) return {};
  LetterHeights shown{lines->x_height(), lines->cap_height(), lines->descender_depth()};
  if (shown.cap_height != 0 && shown.cap_height == shown.x_height && font.x_height.count != 0 &&
      font.cap().count != 0) {
    const auto height = static_cast<float>(shown.cap_height);
    const bool nearer_caps = height - font.x_height.mean > font.cap().mean - height;
    (nearer_caps ? shown.x_height : shown.cap_height) = 0;
  }
  return shown;
}

// The characters that are easily taken for one of another kind have no subtype.
void add_cap_height(FONT_STAT& font, char16_t ch, int height, bool is_weak) {
  font.cap().add(height, is_weak);
  if (is_one_of(ch, u"01IOl")) return;
  if (ChrUIsDigit(ch)) font.cap(CAP_STAT_SUBTYPE::digits).add(height, is_weak);
  if (ChrUIsUpper(ch)) font.cap(CAP_STAT_SUBTYPE::capitals).add(height, is_weak);
  if (ChrUIsLower(ch)) font.cap(CAP_STAT_SUBTYPE::ascenders).add(height, is_weak);
}

bool is_too_tall(int height, const LetterHeights& line) {
  return height > line.cap_height + (line.cap_height - line.x_height) / 2 ||
         (limit_caps_by_x_height && height > 2 * line.x_height);
}

// Where the letter shows no believable height, the line's own stands in as a weak sample.
void add_heights(FONT_STAT& font, const Letter& letter, const LetterHeights& line) {
  const auto [x_height, cap_height, descender] = shown_heights(font, letter);
  const int between = line.x_height + line.cap_height;

  if (cap_height == 0 || 2 * cap_height <= between) {
    add_cap_height(font, letter.choice.get_ch(), line.cap_height, weak);
  } else if (is_too_tall(cap_height, line)) {
    font.cap(CAP_STAT_SUBTYPE::too_tall).add(cap_height);
  } else {
    add_cap_height(font, letter.choice.get_ch(), cap_height, !weak);
  }

  if (x_height != 0 && x_height > line.x_height / 2 && 2 * x_height < between) {
    font.x_height.add(x_height);
  } else {
    font.x_height.add(line.x_height, weak);
  }

  if (descender != 0 && descender < line.x_height) {
    font.descender.add(descender);
  } else {
    font.descender.add(line.descender, weak);
  }
}

// Of the parallelogram that a leaning letter stands in.
int slanted_area(const I2BOX& box, I2COORD slant) {
  const int lean = slant.x != 0 && slant.y != 0 ? box.height() / -slant.y : 0;
  return std::max(1, (box.width() - lean) * box.height());
}

void add_ink(FONT_STAT& font, const Letter& letter, float drift, I2COORD slant) {
  const int area = letter.clump.area();
  const int perimeter = letter.clump.perimeter();
  const double drift_area = perimeter * double{drift};
  const double ink = std::abs(area) + drift_area;
  FONT_STAT::ClassStats* own = font.has_class(letter.class_index) ? &font.classes[letter.class_index] : nullptr;
  if (own) {
    own->boldness.add(ink);
    own->drift.add(drift_area);
  }

  const char16_t ch = letter.choice.get_ch();
  if (!ChrUIsAlNum(ch) || perimeter == 0) return;
  font.stroke_width.add(ink / perimeter);
  if (!is_one_of(ch, u"1liI")) font.filledness.add(ink / slanted_area(letter.clump.box, slant));
  if (own) {
    if (own->areas.empty()) own->areas.set_min_max(0, max_class_area);
    own->areas.add(area);
  }
}

}  // namespace

void FONT_STAT::add_word(const WORDGRP& word, const LetterHeights& line, CLASSIND& class_index, float drift) {
  const int word_italic_count = word.italic_count();
  italic_count += word_italic_count;

  const FontSampleDump dump(*this, word);
  const CLUMP* previous = nullptr;
  for (const CLUMP& clump : word.clumps()) {
    if (const std::optional<Letter> letter = letter_of(clump, class_index)) {
      const I2COORD slant = clump.evaluate_italic_vect();
      if (slant.x != 0 && word_italic_count > 0) italic_slope.add(-slant.y);
      add_style_marks(*this, *letter);
      add_heights(*this, *letter, line);
      add_ink(*this, *letter, drift, slant);
      max_width = std::max(max_width, clump.box.width());
      if (previous) max_gap = std::max(max_gap, clump.box.left - previous->box.right);
      dump.add(letter->group, letter->choice, letter->class_index, drift);
    }
    if (!clump.is_space()) previous = &clump;
  }
}

void FONT_STAT::add_word_widths(const WORDBRK& run, CLASSIND& class_index) {
  for (const CLUMP& clump : run.clumps()) {
    const std::optional<Letter> letter = letter_of(clump, class_index);
    const int index = letter ? width_class_of(*letter, class_index) : -1;
    if (!has_class(index)) continue;
    HISTOGRAM& widths = classes[index].widths;
    if (widths.empty()) widths.set_min_max(0, max_width + 1);
    widths.add(letter->group.box.width());
  }
}

}  // namespace zelk
