// The gaps between figures and around the points of numbers, which are measured in digit pitches. A digit pitch of 0 is
// unknown.
#pragma once

#include "engine/recognition/core/spacing/spacing_edit.h"

namespace zelk {

// From this share of the usual space on, the gap between a comma and a figure is one. The "5" of "17,5" stands up to
// 0.4 from its comma, and that of the list "17, 5" at least 0.75. A "1" may have as much room as 0.68 in a number.
inline constexpr float min_share_behind_comma = 0.65f;

// Where no font tells: in heights, the centres of the figures of a number are up to 0.87 apart, and with a space
// between them 0.95 or more. The wide figures of old catalogues would fall apart: "1 2 0 0".
bool are_too_close_for_space(const PlacedChar& left, const PlacedChar& right);
// The same for a 1 and the figure behind it. A bare 1 may leave as much room in its cell as a space, so that the gap
// does not tell, but the distance of the two does.
bool is_in_cell_beside(const PlacedChar& one, const PlacedChar& next);

bool is_pitched_digit(const PlacedChar& letter, float pitch);
// Makes or closes the space between two such digits. True when it has made a definite one.
bool decide_digit_gap(float pitch, const PlacedChar& left, const PlacedChar& right, SpacingEdit& edit);

// Whether the two figures are no further apart than those of one number. False if that pitch is unknown.
bool are_in_adjacent_cells(float pitch, const PlacedChar& left, const PlacedChar& right);

// Old catalogues set some numbers with wide gaps: "2 78." True if the gap between the two figures is no wider than
// that.
bool is_inside_spaced_out_number(float pitch, const PlacedChar& left, const PlacedChar& right);

// In a poor scan of thin type, no more may be left of a 1 or a 4 than its stem, which passes for any upright stroke.
bool may_be_bare_stem(const PlacedChar& letter, float digit_pitch);
// The room beside such a stem is no space where a figure stands in the next cell: "03.06.24" would become
// "03.06.2 1", and "(4,860.22)" "( 1,860.22)". False if it may be one.
bool close_gap_beside_stem(const PlacedChar& left, const PlacedChar& right, SpacingEdit& edit);

// Whether a point, comma or hyphen between two digits belongs to one number with both.
bool is_one_number(float pitch, const PlacedChar& first, const PlacedChar& separator, const PlacedChar& second);
// Closes both gaps of a point or comma between digits that stand too near for a space. False if they do not.
bool close_tight_number(const PlacedChar& first, const PlacedChar& separator, const PlacedChar& second,
                        SpacingEdit& edit);

}  // namespace zelk
