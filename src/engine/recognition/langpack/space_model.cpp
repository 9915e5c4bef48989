// How wide a gap between two characters must be to be a space, going by the font, the line and the two characters.

#include <algorithm>
#include <cmath>

#include "engine/geometry/region/text_line.h"
#include "engine/model/font/font_manager.h"
#include "engine/model/font/font_tunables.h"
#include "engine/model/font/space_var.h"
#include "engine/model/word/word_group.h"
#include "engine/recognition/langpack/language_pack.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

DOUBLE_THRESHOLD langpack_space_min_sdev_ratio{"langpack_space_min_sdev_ratio", 0.0625};  // of the space
DOUBLE_THRESHOLD langpack_space_max_sdev_ratio{"langpack_space_max_sdev_ratio", 4.0};     // of the kern's deviation
// Kerns and spaces are never taken to lie more than so many deviations apart.
DOUBLE_THRESHOLD langpack_space_alpha_separation{"langpack_space_alpha_separation", 4.0};  // between two letters
DOUBLE_THRESHOLD langpack_space_other_separation{"langpack_space_other_separation", 6.0};  // beside anything else
// A space between digits, in digit pitches.
DOUBLE_THRESHOLD langpack_space_digit_pitch_ratio{"langpack_space_digit_pitch_ratio", 0.5};
// Begins a space half-way between kern and space, whatever their deviations.
INT_THRESHOLD langpack_space_midpoint{"langpack_space_midpoint", 0};
// Widens the space between a digit and a sign to that between digits.
INT_THRESHOLD langpack_space_digit_punc_fix{"langpack_space_digit_punc_fix", 0};

struct Spacing : SpaceThreshold {
  int space_count = 0;

  static Spacing of(const FONT_STAT& font) {
    return {{.space = font.space.mean,
             .space_dev = font.space.spread,
             .kern = font.kern.mean,
             .kern_dev = font.kern.spread},
            font.space.count};
  }
  static Spacing of(const SPACE_VAR& line) {
    return {{.space = line.space, .space_dev = line.space_spread, .kern = line.kern, .kern_dev = line.kern_spread},
            line.space_count};
  }
};

const SPACE_VAR* spacing_on(TEXT_LINE* line, int font) {
  return line ? find_space_var(line->space_vars, font) : nullptr;
}

// Between two fonts the narrowest spacing holds.
Spacing measured_spacing(int font, const WORDGRP& right_word) {
  TEXT_LINE* line = right_word.first_break->line;
  const SPACE_VAR* on_line = spacing_on(line, font);
  Spacing spacing = Spacing::of(*font_mgr.nfont_from_index(font));
  const FONT_STAT* second = right_word.font != font ? font_mgr.nfont_from_index(right_word.font) : nullptr;
  if (!second) return on_line ? Spacing::of(*on_line) : spacing;

  const auto take_if_narrower = [&](const auto* source) {
    if (source && Spacing::of(*source).space < spacing.space) spacing = Spacing::of(*source);
  };
  take_if_narrower(second);
  take_if_narrower(on_line);
  take_if_narrower(spacing_on(line, right_word.font));
  return spacing;
}

// How far the tail of a "j" or a "J" reaches out to the left, going by the slant. The gap tables know the tail of an
// italic "j", but a J has one in some faces only.
std::optional<float> tail_reach(const GapSide& side, const FONT_STAT& font, bool italic) {
  if (!is_one_of(side.choice->get_ch(), italic ? u"J" : u"jJ")) return std::nullopt;
  const CLUMPGRP& group = *side.group;
  const int baseline = group.start->sublines.baseline;
  I2BOX above_baseline;
  group.sub_box_tbchop(group.box.top, baseline, above_baseline);
  if (above_baseline.is_unset()) return 0.0f;

  const I2COORD slant = italic ? font.italic_vect() : upright_slant;
  const float lean = static_cast<float>(slant.x * (group.box.bottom - baseline)) / static_cast<float>(-slant.y);
  const float reach = static_cast<float>(above_baseline.left - group.box.left) - lean;
  return italic && reach <= 0 ? std::nullopt : std::optional(reach);
}

// How far the hook of an "f" hangs over the figure after it. The gap tables go by faces with a short hook, but that of
// Garamond reaches over most of a space: "of 1950" would be read as "of1950".
float hook_reach(const GapSide& side) {
  const CLUMPGRP& group = *side.group;
  const Sublines& sublines = group.start->sublines;
  I2BOX below_hook;
  group.sub_box_tbchop(sublines.baseline - sublines.x_height(), sublines.baseline, below_hook);
  return below_hook.is_unset() ? 0.0f : static_cast<float>(group.box.right - below_hook.right);
}

bool is_digit(const GapSide& side) { return ChrUIsDigit(side.choice->get_ch()); }
bool is_single_digit(const GapSide& side) { return side.choice->length() == 1 && is_digit(side); }

// English opens a quotation with the mark that closes it in „German“ and many other languages. No space belongs behind
// an opening mark, however wide the gap. But here that made "„Wetter“und" of "„Wetter“ und".
bool closes_quotation(const GapSide& side) {
  const CLUMP* before = side.group->start->previous();
  if (!side.choice->is_any_of(u"“‘") || !before || before->is_space()) return false;
  // A sign that stands alone, as in "„+“", may not have been recognised yet.
  for (const CLUMP* clump = before; clump && !clump->is_space(); clump = clump->previous()) {
    if (is_one_of(clump->first_char(), u"„‚")) return true;
  }
  return !is_one_of(before->first_char(), u"([-–—“‘\"'");
}

// An opening mark stands close to the word. Where the spaces are narrow, what the gap tables add to those before it
// made "said,“if" of "said, “if". Swedish and Finnish open a quotation with the mark that closes it elsewhere.
bool opens_quotation(const GapSide& side) {
  return side.choice->is_any_of(u"“”") && side.group->end && !side.group->end->is_space();
}

// Negative by as much as a digit's ink stops short of its cell on the side of the gap.
float overhang(const GapSide& digit, float pitch, bool gap_on_right) {
  const I2BOX& box = digit.group->box;
  if (!digit.choice->is(u'1')) return (static_cast<float>(box.width()) - pitch) / 2;
  const double centre = digit.group->evaluate_x_cog();
  return static_cast<float>(gap_on_right ? box.right - centre : centre - box.left) - pitch / 2;
}

void allow_for_digit_pitch(const GapSide& left, const GapSide& right, float pitch, Spacing& spacing) {
  for (const GapSide* side : {&left, &right}) {
    const float ink_beyond_cell = is_single_digit(*side) ? overhang(*side, pitch, side == &left) : 0;
    if (ink_beyond_cell < 0) spacing.gap_correction += ink_beyond_cell + spacing.kern / 2;
  }

  const float digit_space = static_cast<float>(pitch * langpack_space_digit_pitch_ratio) + spacing.kern;
  const auto clear_of_kern = [&](float space) { return space > 2 * spacing.kern ? space : 2 * spacing.kern + 1; };
  if (is_single_digit(right) && is_digit(left) && spacing.space > digit_space)
    spacing.space = clear_of_kern(digit_space);

  const auto is_sign = [](const GapSide& side) { return !ChrUIsAlNum(side.choice->get_ch()); };
  if (langpack_space_digit_punc_fix && ((is_digit(left) && is_sign(right)) || (is_sign(left) && is_digit(right)))) {
    spacing.space = clear_of_kern(std::max(spacing.space, digit_space));
    if (is_one_of(left.choice->get_ch(), u"-+")) spacing.space += spacing.kern;
    spacing.space_dev = spacing.kern_dev = std::max(spacing.space_dev, spacing.kern_dev);
  }
}

// In most fonts a "1" is far narrower than its cell, and "11" must not fall apart. But where it has a broad foot, as in
// "BS1 4DJ", a gap as wide as the spaces is one. A space is half a digit wide; where that cannot be, the spaces are not
// well known.
void allow_for_broad_digits(const GapSide& left, const GapSide& right, Spacing& spacing) {
  constexpr float min_share_of_space = 0.8f;
  const I2BOX& first = left.group->box;
  const I2BOX& second = right.group->box;
  const float pitch = 2 * (spacing.space - spacing.kern);
  const bool knows_spaces = pitch >= static_cast<float>(std::max(first.width(), second.width()));
  const auto gap = static_cast<float>(second.left - first.right);
  if (!knows_spaces || gap < min_share_of_space * spacing.space) return;
  const float blank_in_cells = pitch - static_cast<float>(first.width() + second.width()) / 2;
  spacing.gap_correction = std::max(spacing.gap_correction, std::min(spacing.kern - blank_in_cells, 0.0f));
}

// The space between two figures is no narrower than others, or half as wide where it parts thousands. One loose pair of
// italic figures would else make a space of every gap in a number: "1959" would be read as "19 5 9".
bool knows_digit_space(const FONT_STAT& font, const Spacing& spacing) {
  return font.digit_gap.count > 0 && 2 * font.digit_gap.mean >= spacing.space;
}

void bound_deviations(Spacing& spacing, bool between_letters) {
  constexpr double min_kern_dev = 0.5;
  constexpr double min_space_dev = 1.0;
  const double kern_dev = std::max<double>(spacing.kern_dev, min_kern_dev);
  const double separation = between_letters ? langpack_space_alpha_separation : langpack_space_other_separation;
  const double space_dev =
      std::max<double>({spacing.space_dev, min_space_dev, spacing.space * langpack_space_min_sdev_ratio, kern_dev,
                        (spacing.space - spacing.kern) / separation - kern_dev});
  spacing.kern_dev = static_cast<float>(kern_dev);
  spacing.space_dev = static_cast<float>(std::min(space_dev, kern_dev * langpack_space_max_sdev_ratio));
}

// The point between kern and space that lies equally many deviations from both.
float threshold_of(const Spacing& spacing) {
  constexpr double alike_variances = 0.001;
  const double kern_dev = spacing.kern_dev;
  const double space_dev = spacing.space_dev;
  if (langpack_space_midpoint || spacing.space_count < langpack_space_min || spacing.space < spacing.kern ||
      std::abs(kern_dev * kern_dev - space_dev * space_dev) <= alike_variances) {
    return (spacing.kern + spacing.space) / 2;
  }
  return static_cast<float>((spacing.space * kern_dev + spacing.kern * space_dev) / (kern_dev + space_dev));
}

}  // namespace

const CHAR_SIZE_ARRAY& LANGPACK::sizes_of(const CLASS_CH& choice, SizeTable table) const {
  static const CHAR_SIZE_ARRAY without_model;
  const int index = ch_to_index(choice);
  return class_count > 0 ? size_table[table][has_class(index) ? index : 0] : without_model;
}

FontMeasure LANGPACK::ch_width(const CLASS_CH& choice, const WORDGRP* word) const {
  if (const FontMeasure own = font_mgr.ch_width(choice, word); own.mean > 0) return own;
  const bool italic = word && font_mgr.is_font_italic(word->font);
  for (const CHAR_SIZER& sizer : sizes_of(choice, italic ? italic_widths : upright_widths).pairs) {
    const CLASS_CH* reference = index_to_ch(sizer.reference);
    FontMeasure width = reference ? font_mgr.ch_width(*reference, word) : FontMeasure{};
    if (width.mean <= 0) continue;
    width.mean = sizer.at(width.mean);
    return width;
  }
  return {};
}

float LANGPACK::backward_kern_size(int gap, float size, bool italic, const CLASS_CH& left, const CLASS_CH& right,
                                   bool digits) const {
  const SizeTable table = italic ? italic_gaps : upright_gaps;
  const CHAR_SIZE_ARRAY& left_sizes = sizes_of(left, table);
  const CHAR_SIZER& after = left_sizes.trailing;
  const CHAR_SIZER& before = sizes_of(right, table).leading;
  const auto measured = static_cast<float>(gap);

  const bool left_digit = digits && ChrUIsDigit(left.get_ch());
  const bool right_digit = digits && ChrUIsDigit(right.get_ch());
  if (left_digit || right_digit)
    return measured - (left_digit ? 0 : after.at(size)) - (right_digit ? 0 : before.at(size));

  const auto pair = std::ranges::find(left_sizes.pairs, std::max(ch_to_index(right), 0), &CHAR_SIZER::reference);
  if (pair != left_sizes.pairs.end()) return measured - pair->at(size);
  // Two overhangs share the room that they take.
  const float offset = after.b < 0 && before.b < 0 ? std::min(after.b, before.b) : after.b + before.b;
  return measured - (size * (after.a + before.a) + offset);
}

float LANGPACK::backward_space_size(int gap, bool italic, const CLASS_CH& left, const CLASS_CH& right) const {
  const SizeTable table = italic ? italic_gaps : upright_gaps;
  const CHAR_SIZE_ARRAY& left_sizes = sizes_of(left, table);
  const auto measured = static_cast<float>(gap);
  const int right_class = std::max(ch_to_index(right), 0);
  for (const CHAR_SIZER& pair : left_sizes.pairs) {
    if (pair.reference == right_class && pair.a + 1 != 0) return (measured - pair.b) / (pair.a + 1);
  }
  const CHAR_SIZER& after = left_sizes.trailing;
  const CHAR_SIZER& before = sizes_of(right, table).leading;
  const double slope = double{after.a} + before.a + 1;
  return slope == 0 ? measured : static_cast<float>((measured - (after.b + before.b)) / slope);
}

PairFont LANGPACK::font_id_and_italic_flag(const WORDGRP* left, const WORDGRP* right) {
  PairFont pair;
  for (const WORDGRP* word : {left, right}) {
    if (!word) continue;
    if (pair.font == 0) pair.font = word->font;
    pair.italic |= word->flag(WORDGRP_FLAGS::italic);
  }
  return pair;
}

std::optional<SpaceThreshold> LANGPACK::compute_space_thr(const GapSide& left, const GapSide& right, float digit_pitch,
                                                          float kern) const {
  auto [font, italic] = font_id_and_italic_flag(left.word, right.word);
  if (font == 0) font = font_mgr.get_font_by_size(*left.group->start);
  const FONT_STAT* stats = font_mgr.nfont_from_index(font);
  if (!stats) return std::nullopt;

  Spacing spacing = measured_spacing(font, *right.word);
  if (kern > 0) {
    spacing.space += kern - spacing.kern;
    spacing.kern = kern;
  }

  const char16_t left_ch = left.choice->get_ch();
  const char16_t right_ch = right.choice->get_ch();
  const bool has_narrow_one = !stats->has_fixed_digits() && !(left_ch == u'1' && right_ch == u'1');
  float correction =
      backward_kern_size(0, spacing.space, italic, *left.choice, *right.choice, digit_pitch > 0 || has_narrow_one);
  if (const std::optional<float> tail = tail_reach(right, *stats, italic)) {
    // The hook of the "f" in "of July" takes room at the top.
    const CHAR_SIZER& after = sizes_of(*left.choice, italic ? italic_gaps : upright_gaps).trailing;
    correction = *tail + std::max(0.0f, -after.at(spacing.space));
  }
  if (!italic && left_ch == u'f' && is_single_digit(right)) correction = std::max(correction, hook_reach(left));
  const bool is_plain_gap = left_ch == u'•' || closes_quotation(left) || opens_quotation(right);
  spacing.gap_correction = is_plain_gap ? 0 : std::max(-spacing.space, std::min(correction, spacing.space));

  if (digit_pitch <= 0 && is_single_digit(left) && is_single_digit(right)) allow_for_broad_digits(left, right, spacing);
  if (digit_pitch > 0) {
    allow_for_digit_pitch(left, right, digit_pitch, spacing);
  } else if (knows_digit_space(*stats, spacing) && is_digit(left) && is_digit(right)) {
    spacing.space = stats->digit_gap.mean;
    spacing.gap_correction /= 2;
  }

  bound_deviations(spacing, ChrUIsAlpha(left_ch) && ChrUIsAlpha(right_ch));
  spacing.threshold = threshold_of(spacing);
  return spacing;
}

}  // namespace zelk
