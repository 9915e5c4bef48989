// In most faces all digits have one width, so a gap beside a narrow "1" need not be a space.

#include <algorithm>

#include "engine/geometry/region/region.h"
#include "engine/model/font/font_manager.h"
#include "engine/model/font/font_tunables.h"
#include "engine/model/word/word_group.h"
#include "engine/model/word/word_path.h"
#include "engine/recognition/langpack/language_pack.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

// Decides whether a run of digits agrees with one fixed width per digit, and which width that is.
// confirm_fp_digits tries the pitch of the font, the region and the line in turn; test_fp_digits
// walks the reading from a given place and looks for a digit or a pair of neighbouring digits that
// contradicts the pitch. A result of 0 means that no pitch was confirmed.
constexpr int min_line_pitch_count = 3;

double box_centre(const CLUMPGRP& group) { return (group.box.left + group.box.right) / 2.0; }

double digit_centre(const CLUMPGRP& group, const CLASS_CH& choice) {
  return choice.get_ch() == u'1' ? group.evaluate_x_cog() : box_centre(group);
}

bool is_digit(const GRPNCH& character) { return ChrUIsDigit(character.choice->get_ch()); }

bool width_fits(const GRPNCH& digit, double pitch) {
  const int width = digit.group->box.width();
  // One unit of width is forgiven: with a wobble of 0.25 and a pitch of 20, a box of 26 passes and
  // one of 27 fails. A "1" may be as narrow as it likes.
  return width - 1 <= (1 + langpack_digitpitchwobble) * pitch &&
         (digit.choice->get_ch() == u'1' || width >= langpack_digitminwidth * pitch);
}

// Digits that stand far enough apart to have a space between them do not speak against the pitch.
bool distance_fits(const GRPNCH& left, const GRPNCH& right, double pitch) {
  const auto [centres, boxes] = compute_digit_pitch(*left.group, *left.choice, *right.group, *right.choice);
  const auto [least, most] = std::minmax(centres, boxes);
  // A misfit needs both distances on the same side of the band. For a band of 15 to 25, 14 and 16
  // fit, and 26 and 28 do not.
  const bool misfits =
      most < (1 - langpack_digitpitchwobble) * pitch || least > (1 + langpack_digitpitchwobble) * pitch;
  // A distance of 0 or less means that the second digit does not stand to the right of the first,
  // so it proves nothing about the pitch.
  return !misfits || centres <= 0 || most >= langpack_digitminspace * pitch;
}

}  // namespace

DigitPitch compute_digit_pitch(const CLUMPGRP& left_group, const CLASS_CH& left, const CLUMPGRP& right_group,
                               const CLASS_CH& right) {
  return {digit_centre(right_group, right) - digit_centre(left_group, left),
          box_centre(right_group) - box_centre(left_group)};
}

bool LANGPACK::test_fp_digits(const POLY_REGN& region, int word, int group, float pitch) {
  const PARA_CH& path = region.para();
  const GRPNCH* previous = nullptr;
  // The starting position applies to the first word alone; later words are read from their
  // beginning.
  for (int i = word; i < path.grp_count() && path[i].reading; ++i, group = 0) {
    const WORDGRP& first = *path[word].word;
    const bool same_run =
        path[i].word->first_break->line == first.first_break->line && path[i].word->font == first.font;
    for (int position = group; position < path[i].reading->grp_count(); ++position) {
      const GRPNCH& character = (*path[i].reading)[position];
      // Tested before the end of the run, so the last digit is still measured against a digit that
      // follows in another font or line. Digits with a mark between them are not compared.
      if (previous && is_digit(*previous) && is_digit(character) && !distance_fits(*previous, character, pitch))
        return false;
      // A letter or a change of line or font ends the run in favour of the pitch. The first
      // character cannot end it.
      if (previous && (!same_run || ChrUIsAlpha(character.choice->get_ch()))) return true;
      if (is_digit(character) && !width_fits(character, pitch)) return false;
      previous = &character;
    }
  }
  // Reached without a contradiction, which includes a run that has no digits.
  return true;
}

float LANGPACK::confirm_fp_digits(const POLY_REGN& region, int word, int group, int font, const TEXT_LINE* line) {
  const auto fits = [&](float pitch) { return test_fp_digits(region, word, group, pitch); };
  if (font != 0) {
    if (const float pitch = font_mgr.get_digit_pitch(font).mean; fits(pitch)) return pitch;
    // At this setting a known font whose pitch fails rules out the region's and the line's.
    if (fontmgr_new_fcon > 1) return 0;
  }
  if (fits(region.digit_pitch)) return region.digit_pitch;
  // The line may be null, and its pitch counts only from three observations on.
  return line && line->digit_pitch_count >= min_line_pitch_count && fits(line->digit_pitch) ? line->digit_pitch : 0;
}

}  // namespace zelk
