// Decides whether the gap between two recognised characters is a space, a possible space or a kern, and edits the
// region to match. The decisions answer true when they have made a definite space. Where no font is known they change
// nothing. A digit pitch of 0 is unknown.
#pragma once

#include <optional>

#include "engine/recognition/core/spacing/spacing_edit.h"
#include "engine/recognition/langpack/language_pack.h"

namespace zelk {

// A gap measured in two ways, and what the font and the line lead one to expect there.
struct MeasuredGap {
  float ink = 0;      // between the ink, along the slant
  float advance = 0;  // between the usual widths of the characters
  SpaceThreshold model;

  float above_kern(float gap) const { return (gap - model.kern) / model.kern_dev; }
  float below_space(float gap) const { return (model.space - gap) / model.space_dev; }
  // In deviations: positive when the gap is more like a space, negative when more like a kern.
  float leaning(float gap) const { return above_kern(gap) - below_space(gap); }
  float narrower() const { return ink < advance ? ink : advance; }
  float wider() const { return ink < advance ? advance : ink; }
};
// A positive `kern` replaces the font's.
std::optional<MeasuredGap> measure_gap(const PlacedChar& left, const PlacedChar& right, float digit_pitch = 0,
                                       float kern = 0);

bool on_fixed_pitch_line(const WORDGRP& word);

// For two characters without and with a space clump between them, and for whichever is the case.
bool decide_new_space(float digit_pitch, const PlacedChar& left, const PlacedChar& right, SpacingEdit& edit);
bool decide_existing_space(float digit_pitch, float kern, const PlacedChar& left, const PlacedChar& right,
                           SpacingEdit& edit);
bool decide_gap(float digit_pitch, const PlacedChar& left, const PlacedChar& right, SpacingEdit& edit);

// `before` and `after` are the characters around the two; either may be empty or a space. A space that this makes is
// forced.
bool split_at_compound_boundary(const PlacedChar& before, const PlacedChar& left, const PlacedChar& right,
                                const PlacedChar& after, SpacingEdit& edit);

// Both gaps of a point, comma or hyphen between two digits.
bool fix_digit_punctuation(float digit_pitch, const PlacedChar& first, const PlacedChar& separator,
                           const PlacedChar& second, SpacingEdit& edit);

// The words stay apart, but a narrow space between them is not written.
void demote_fixed_word_space(float digit_pitch, float kern, const PlacedChar& left, const PlacedChar& right);

}  // namespace zelk
