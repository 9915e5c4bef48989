// The spacing fix without dictionaries. It takes the digit pitch from the digits themselves, and judges the two gaps
// of a punctuation mark together.

#include "engine/recognition/core/spacing/plain_fix.h"

#include <algorithm>
#include <optional>

#include "engine/geometry/region/region.h"
#include "engine/model/clump/lattice_choices.h"
#include "engine/model/word/word_group.h"
#include "engine/recognition/core/spacing/path_gaps.h"
#include "engine/recognition/core/spacing/tunables.h"
#include "engine/recognition/core/word_path_search.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

// Figures of an even pitch have no spaces between them.
INT_THRESHOLD spacing_confirm_digit_pitch{"spacing_confirm_digit_pitch", 1};
// The share of a space by which one gap of a mark may be narrower than the other and still be a space too.
DOUBLE_THRESHOLD spacing_punc_gap_ratio{"spacing_punc_gap_ratio", 0.25};

bool is_mark(const PlacedChar& letter) { return spacing_punc_fix && !ChrUIsAlNum(letter.choice->get_ch()); }

// How clearly both measures put the gap on the same side.
float clarity(const MeasuredGap& gap) {
  return gap.leaning(gap.ink) >= 0 ? gap.leaning(gap.narrower()) : -gap.leaning(gap.wider());
}

bool is_space(const MeasuredGap& gap) { return gap.ink >= gap.model.threshold; }

bool is_space_beside(const MeasuredGap& gap, const MeasuredGap& clearer) {
  if (is_space(clearer))
    return gap.ink >= std::min(clearer.ink, clearer.model.space) - spacing_punc_gap_ratio * clearer.model.space;
  if (clarity(gap) > spacing_z_strong) return is_space(gap);
  return gap.above_kern(gap.ink) > spacing_z_strong + std::max(0.0f, clearer.above_kern(clearer.ink));
}

struct MarkSpaces {
  bool left = false;
  bool right = false;
};

std::optional<MarkSpaces> judge_punctuation_sides(const PlacedChar& before, const PlacedChar& mark,
                                                  const PlacedChar& after) {
  const std::optional<MeasuredGap> left = measure_gap(before, mark);
  const std::optional<MeasuredGap> right = measure_gap(mark, after);
  if (!left || !right) return std::nullopt;
  if (clarity(*left) > clarity(*right)) return MarkSpaces{is_space(*left), is_space_beside(*right, *left)};
  return MarkSpaces{is_space_beside(*left, *right), is_space(*right)};
}

void set_gap(bool space, const PlacedChar& left, const PlacedChar& right, SpacingEdit& edit) {
  if (space) {
    edit.make_space(left, right, "sides of a mark");
  } else {
    edit.close_gap(left, right, "sides of a mark");
  }
}

void fix_punctuation_spaces(const PlacedChar& before, const PlacedChar& mark, const PlacedChar& after,
                            SpacingEdit& edit) {
  const std::optional<MarkSpaces> spaces = judge_punctuation_sides(before, mark, after);
  if (!spaces) return;
  set_gap(spaces->left, before, mark, edit);
  set_gap(spaces->right, mark, after, edit);
}

// Where the two marks disagree, the gap between them goes with the outer gap that it is more like.
bool is_space_between_marks(const WordGap& gap, MarkSpaces first, MarkSpaces second) {
  if (first.right == second.left) return first.right;
  if (first.left == second.right) return first.left;
  const auto width = [](const PlacedChar& a, const PlacedChar& b) { return b.group->box.left - a.group->box.right; };
  const int before = width(gap.before, gap.left);
  const int middle = width(gap.left, gap.right);
  const int after = width(gap.right, gap.after);
  const bool follows_after =
      (second.right && after - middle < middle - before) || (second.left && before - middle > middle - after);
  return follows_after ? second.right : first.left;
}

void fix_double_punctuation(const WordGap& gap, SpacingEdit& edit) {
  const std::optional<MarkSpaces> first = judge_punctuation_sides(gap.before, gap.left, gap.right);
  const std::optional<MarkSpaces> second = judge_punctuation_sides(gap.left, gap.right, gap.after);
  if (!first || !second) return;
  set_gap(first->left, gap.before, gap.left, edit);
  set_gap(is_space_between_marks(gap, *first, *second), gap.left, gap.right, edit);
  set_gap(second->right, gap.right, gap.after, edit);
}

// The pitch of the number being passed. Punctuation within it does not end it.
class DigitRun {
 public:
  float pitch_at(const POLY_REGN& region, int index, const InnerGap& gap) {
    const char16_t ch = gap.left.choice->get_ch();
    const int font = gap.left.word->font;
    const TEXT_LINE* line = gap.left.word->first_break->line;
    if (ChrUIsAlpha(ch)) {
      *this = {};
    } else if (spacing_confirm_digit_pitch && ChrUIsDigit(ch) && (font != font_ || line != line_)) {
      pitch_ = LANGPACK::confirm_fp_digits(region, index, gap.position, font, line);
      font_ = font;
      line_ = line;
    }
    return pitch_;
  }

 private:
  float pitch_ = 0;
  int font_ = 0;
  const TEXT_LINE* line_ = nullptr;  // null outside a number
};

// Returns the digit pitch at the start of the word. The gap before a mark waits for the one after it.
float fix_inner_gaps(int index, DigitRun& digits, SpacingEdit& edit) {
  const ChosenWord chosen = edit.region.para()[index];
  float word_pitch = 0;
  for (const InnerGap& gap : inner_gaps(chosen)) {
    const float pitch = digits.pitch_at(edit.region, index, gap);
    if (gap.position == 0) word_pitch = pitch;
    if (!gap.right) continue;
    if (gap.is_compound_joint) {
      decide_compound_joint(chosen, gap, edit);
    } else if (is_mark(gap.left)) {
      if (gap.before) fix_punctuation_spaces(gap.before, gap.left, gap.right, edit);
    } else if (!is_mark(gap.right)) {
      decide_gap(pitch, gap.left, gap.right, edit);
    }
  }
  return word_pitch;
}

// A mark that is a word of its own waits for the next word, unless it ends the line.
void fix_word_gap(const WordGap& gap, float pitch, SpacingEdit& edit) {
  if (gap.borders_fixed_word()) {
    if (spacing_leader_fix) demote_fixed_word_space(pitch, 0, gap.left, gap.right);
    return;
  }
  if (gap.is_forced()) return;

  if (is_mark(gap.left) && gap.before) {
    if (!is_mark(gap.right)) {
      fix_punctuation_spaces(gap.before, gap.left, gap.right, edit);
    } else if (gap.after) {
      fix_double_punctuation(gap, edit);
    }
  } else if (is_mark(gap.left) || !is_mark(gap.right) || is_line_end(gap.right.group->end)) {
    decide_existing_space(pitch, 0, gap.left, gap.right, edit);
  } else if (gap.after) {
    fix_punctuation_spaces(gap.left, gap.right, gap.after, edit);
  }
}

void fix_region(POLY_REGN& region) {
  SpacingEdit edit(region);
  const PARA_CH& path = region.para();
  DigitRun digits;
  int max_gap = 0;
  for (int index = 0; index < path.grp_count(); ++index) {
    if (!is_spaced_by_gaps(path[index])) continue;
    max_gap = std::max(max_gap, widest_gap_of(path, index));
    const float pitch = fix_inner_gaps(index, digits, edit);
    if (const std::optional<WordGap> gap = gap_before_word(path, index)) fix_word_gap(*gap, pitch, edit);
  }
  fix_spaced_letters(max_gap, edit);
  finish_spacing_edit(edit);
}

}  // namespace

void fix_spacing_plain(POLY_BASE_ILIST& regions) {
  renew_optimal_path(regions);
  for (POLY_REGN& region : only<POLY_REGN>(regions)) fix_region(region);
  rebuild_words(regions);
}

}  // namespace zelk
