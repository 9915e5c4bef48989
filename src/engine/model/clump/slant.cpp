// The slant of a clump. Which strokes or corners show it depends on the letter: the left edge of "b", the hole of "6",
// the corners of "z".

#include <algorithm>
#include <cstdlib>
#include <optional>
#include <string_view>

#include "engine/geometry/outline/chain_outline.h"
#include "engine/model/clump/candidate.h"
#include "host/base/arithmetic.h"
#include "host/base/threshold.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

INT_THRESHOLD max_italic_steepness{"clump_max_italic_steepness", 8};        // anything steeper is upright
BOOL_THRESHOLD slant_by_letter_class{"clump_slant_by_letter_class", true};  // "A" and "/" lean by nature

constexpr int corner_scale = 10;
constexpr int hole_weight = 4;  // against the strokes, per pixel of its area
constexpr int stroke_inset_divisor = 4;
constexpr int min_hole_width = 3;
// The share of its box that a bold letter fills.
constexpr double min_bold_fill = 0.45;
constexpr double max_bold_fill = 0.7;

struct Slant {
  int x = 0;
  int y = 0;
  int extra_steepness = 0;  // by which this estimate may exceed the limit
};

struct StemLetters {
  std::u16string_view letters;
  SlantEdges edges;
};

constexpr StemLetters stem_letters[] = {
    {u"vVY", SlantEdges::all},
    {u"npkbrhEGFPDKLRB", SlantEdges::left},
    {u"qldJ1", SlantEdges::right},
    {u"uxwNAUHIXTW0/", SlantEdges::outer},
};

// The lean of the tall holes, summed with their areas as weights.
SlantVector weighted_hole_slant(const CLUMP& clump) {
  SlantVector sum;
  for (const POLY_BASE& outline : clump.outlines) {
    for (const POLY_STEP& hole : only<POLY_STEP>(outline.children)) {
      if (hole.box.width() < min_hole_width || hole.box.height() <= hole.box.width()) continue;
      const SlantVector lean = hole.compute_vsplit_centroids();
      if (lean.x == 0 && lean.y == 0) continue;
      const int weight = std::abs(hole.full_area());
      sum = {sum.x + lean.x * weight, sum.y + lean.y * weight, sum.weight + weight};
    }
  }
  return sum;
}

// The two rows at which a stem is measured, as fractions of its height.
struct StemGauge {
  float upper_row;
  float lower_row;
  int extra_steepness;
};

// The serifs of a bold letter reach further in, so it is measured nearer its middle.
constexpr StemGauge regular_gauge{0.75f, 0.25f, 0};
constexpr StemGauge bold_gauge{0.65f, 0.35f, 4};

bool looks_bold(const CLUMP& clump, char16_t letter) {
  const double fill = static_cast<double>(clump.area()) / clump.box.area();
  return !is_one_of(letter, u"lIJ1ij") && fill > min_bold_fill && fill < max_bold_fill;
}

Slant stem_slant(const CLUMP& clump, char16_t letter, SlantEdges edges) {
  const int top = std::max<int>(clump.sublines.cap_line, clump.box.top);
  const int bottom = std::min<int>(clump.sublines.baseline, clump.box.bottom);
  const StemGauge gauge = looks_bold(clump, letter) ? bold_gauge : regular_gauge;
  const bool has_arm = is_one_of(letter, u"krh");  // which may lean while the stem stands upright

  Slant sum;
  int count = 0;
  for (const POLY_STEP& outline : only<POLY_STEP>(clump.outlines)) {
    SlantVector own;
    const int found = outline.get_italic_vector(top, bottom, own, max_italic_steepness + gauge.extra_steepness, edges,
                                                gauge.upper_row, gauge.lower_row, has_arm);
    if (found <= 0) continue;
    sum.x += own.x;
    sum.y += own.y;
    ++count;
  }
  if (count == 0) return {};
  return {sum.x / count, sum.y / count, gauge.extra_steepness};
}

// From the lower to the upper corner, on either side.
struct SideChords {
  I2COORD right;
  I2COORD left;

  // The side to believe if the other is too short, else the one asked for.
  I2COORD usable(int height, bool prefer_right) const {
    if (-3 * right.y < height) return left;
    if (-3 * left.y < height) return right;
    return prefer_right ? right : left;
  }
  int relative_lean() const { return right.cross(left); }  // negative if the right side leans more
};

SideChords side_chords(const CLUMP& clump, bool lower_ties_down) {
  const I2COORD centre = clump.box.centre();
  SlantCorners corners{centre, centre, centre, centre};
  for (const POLY_STEP& outline : only<POLY_STEP>(clump.outlines))
    outline.compute_box_italic(centre.y, corners, lower_ties_down);
  return {corners.upper_right - corners.lower_right, corners.upper_left - corners.lower_left};
}

// A chord that lies too flat is a diagonal of the letter, not its side.
Slant slant_of_chord(I2COORD chord) {
  const auto rise = static_cast<float>(-chord.y);
  if (dblmuldbl(chord.x, polystep_italic_max) > rise || dblmuldbl(-chord.x, polystep_italic_min) > rise) return {};
  return {chord.x * corner_scale, chord.y * corner_scale};
}

// Nothing if there is no method for the letter.
std::optional<Slant> compute_new_italic_vector(const CLUMP& clump, const CLASS_CH* choice) {
  if (!choice || choice->length() != 1 || choice->is_any_of(u"Q69")) {
    const SlantVector holes = weighted_hole_slant(clump);
    if (holes.weight > 0) return Slant{holes.x / holes.weight, holes.y / holes.weight};
    return choice && choice->is_any_of(u"Q69") ? std::optional(Slant{}) : std::nullopt;
  }
  const char16_t letter = choice->get_ch();
  for (const auto& [letters, edges] : stem_letters) {
    if (is_one_of(letter, letters)) return stem_slant(clump, letter, edges);
  }
  if (is_one_of(letter, u"7y")) return slant_of_chord(side_chords(clump, true).left);
  if (is_one_of(letter, u"35")) return slant_of_chord(side_chords(clump, true).right);
  if (!is_one_of(letter, u"xszgSZX28")) return std::nullopt;
  const SideChords chords = side_chords(clump, true);
  return slant_of_chord(chords.usable(clump.box.height(), chords.relative_lean() < 0));
}

Slant compute_box_italic(const CLUMP& clump) {
  const SideChords chords = side_chords(clump, false);
  return slant_of_chord(chords.usable(clump.box.height(), chords.relative_lean() > 0));
}

void add_stroke_slant(const CLUMP& clump, const POLY_STEP& outline, char16_t letter, SlantVector& sum) {
  int top = clump.sublines.x_line;
  int bottom = clump.sublines.baseline;
  if (is_one_of(letter, u"CO")) {
    top = clump.box.top;
    bottom = clump.box.bottom;
  } else if (!clump.sublines.known()) {
    top = clump.evaluate_mcyam();
    bottom = clump.evaluate_mcybm();
  }
  if (is_one_of(letter, u"ceoCO")) {
    outline.round_italic_vector(top, bottom, true, sum);
    if (is_one_of(letter, u"oO")) outline.round_italic_vector(top, bottom, false, sum);
  } else {
    outline.compute_italic_vector(top, bottom, stroke_inset_divisor, sum);
  }
}

// From all strokes and holes, for any letter.
Slant general_slant(const CLUMP& clump, const CLASS_CH* choice) {
  if (choice && choice->is_any_of(u"gsxyz2358SXZ")) return compute_box_italic(clump);
  char16_t letter = choice ? choice->get_ch() : reject_char;
  if (letter >= 127 && choice->length() == 1) letter = U2I(letter).base;

  SlantVector strokes;
  for (const POLY_STEP& outline : only<POLY_STEP>(clump.outlines)) add_stroke_slant(clump, outline, letter, strokes);
  const bool holes_lean_anyway = choice && choice->is_any_of(u"4ae");
  const SlantVector holes = holes_lean_anyway ? SlantVector{} : weighted_hole_slant(clump);
  return {strokes.x + hole_weight * holes.x, strokes.y + hole_weight * holes.y};
}

Slant measure_slant(const CLUMP& clump) {
  const CLUMPGRP* alone = clump.single_group();
  const CLASS_CH* choice = alone ? alone->choices.front() : nullptr;
  if (slant_by_letter_class) {
    if (const std::optional<Slant> slant = compute_new_italic_vector(clump, choice)) return *slant;
  }
  return general_slant(clump, choice);
}

std::int8_t slope_of(const Slant& slant) {
  if (slant.x < 1) return 0;
  const float steepness = static_cast<float>(-slant.y) / static_cast<float>(slant.x) + 0.5f;
  if (steepness > static_cast<float>(max_italic_steepness + slant.extra_steepness)) return 0;
  return static_cast<std::int8_t>(static_cast<int>(steepness));
}

}  // namespace

I2COORD CLUMP::get_italic_vect() const {
  if (italic_slope_ == unknown_slope) return {-1, 0};
  return italic_slope_ == 0 ? upright_slant : I2COORD(1, -italic_slope_);
}

I2COORD CLUMP::evaluate_italic_vect(bool raw, bool recompute) const {
  if (italic_slope_ != unknown_slope && !raw && !recompute) return get_italic_vect();
  Slant slant = measure_slant(*this);
  italic_slope_ = slope_of(slant);
  if (!raw || slant.x < 1) return get_italic_vect();
  while (std::abs(slant.y) > max_coordinate) slant = {slant.x / 2, slant.y / 2};
  return {slant.x, slant.y};
}

}  // namespace zelk
