// Compares the box of a candidate with where the characters of a choice belong on the line, and derives sublines from
// a choice that is trusted.

#include "engine/model/clump/subline_check.h"

#include <algorithm>

#include "engine/model/characters/subline_classes.h"
#include "engine/model/choice/ravlin_code.h"
#include "engine/model/clump/candidate.h"
#include "engine/run/global_info.h"
#include "host/language/character_classes.h"
#include "host/language/character_extents.h"
#include "host/page/page_characters.h"

namespace zelk {
namespace {

using enum SublineBit;

// The share of the x-height by which an edge may miss its line. tolerance_of rounds it to whole
// rows and never goes below one: an x-height of 40 gives 3.75 and so 4 rows, an x-height of 5
// still gives 1.
constexpr float tolerance_per_x_height = 0.09375f;

// Sublines on which the bounds of a character name its class instead of rows.
constexpr Sublines symbolic_lines{.baseline = 4, .x_line = 2, .cap_line = 0, .descender_line = 6};

struct Character {
  // Consulted where the code has no class, so character_at leaves it alone even when it switches
  // to a Latin twin.
  char16_t unicode;
  // Decides case, digit and accent, and with them slack and headroom.
  InternalChar form;
  // Selects the subline class and the look-alike.
  Ravlin code;
};

// The lines that characters are placed on, and how strictly.
struct Gauge {
  // Rows of the page, or symbolic_lines.
  Sublines lines;
  // Rows by which an edge may miss; 0 with symbolic_lines, where only exact lines count.
  int tolerance;
};

int tolerance_of(const Sublines& lines) {
  return std::max(1, static_cast<int>(static_cast<float>(lines.x_height()) * tolerance_per_x_height + 0.5f));
}

// The bands around x-line and cap line must not meet, or the cases could not be told apart.
int separating_tolerance(const Sublines& lines) {
  const int ascent = lines.x_line - lines.cap_line;
  const int tolerance = tolerance_of(lines);
  // With an ascent of 6 and a tolerance of 3 the two bands would touch halfway, so the tolerance
  // drops to (6 - 1) / 2 = 2.
  return 2 * tolerance >= ascent ? std::max(1, (ascent - 1) / 2) : tolerance;
}

// These two marks have no place on a line. The check reports them as misfits at once, and
// acceptable_sublines derives nothing from them.
bool never_fits(char16_t ch) { return ch == join_char || ch == reject_char; }

// Guards the lookups in _xsubl and _xambig. A code that fails here is placed by its Unicode value
// instead.
bool has_class(Ravlin code) {
  return code != Ravlin::join && code != Ravlin::reject && number_of(code) < ravlin_latin_count;
}

// A letter of another script is placed like its Latin twin, if it has one.
Character character_at(const CLASS_CH& choice, int position) {
  const char16_t unicode = choice.get_ch(position);
  Character ch{unicode, U2I(unicode), RavlinChrConv::CLASS_CH2Ravlin(choice, position).code};
  if (ch.code == Ravlin::reject && GlobalInfo::lang_isnt_latin()) {
    ch.form = ChrPageModify2Language(LANGUAGES::portuguese, ch.form);
    if (const auto code = ChrConvFromUnicode2Ravlin(qI2U(ch.form))) ch.code = *code;
  }
  return ch;
}

int midway(int a, int b) { return (a + b) / 2; }

// Rows grow downwards, so the highest bottom is the smallest row. A class may allow several lines;
// the tests run from the top line down and the first hit wins, while lowest_bottom runs the other
// way. A class with the baseline and the descender bit thus gives 4 here and 6 there in
// symbolic_lines.
int highest_bottom(SublineClass where, const Sublines& lines, int slack) {
  if (where.has(bottom_on_top_line)) return lines.cap_line - slack;
  if (where.has(bottom_on_x_line)) return lines.x_line;
  if (where.has(bottom_mid_x_band)) return midway(lines.x_line, lines.baseline);
  if (where.has(bottom_on_baseline)) return lines.baseline;
  if (where.has(bottom_mid_descender)) return midway(lines.baseline, lines.descender_line);
  return lines.descender_line;
}

// The slack is added here and subtracted in highest_bottom, so it widens the range on both sides,
// but just at the top line.
int lowest_bottom(SublineClass where, const Sublines& lines, int slack) {
  if (where.has(bottom_on_descender)) return lines.descender_line;
  if (where.has(bottom_mid_descender)) return midway(lines.baseline, lines.descender_line);
  if (where.has(bottom_on_baseline)) return lines.baseline;
  if (where.has(bottom_mid_x_band)) return midway(lines.x_line, lines.baseline);
  if (where.has(bottom_on_x_line)) return lines.x_line;
  return lines.cap_line + slack;
}

bool has_acute(InternalChar form) {
  return form.accent == AccentMark::acute || form.accent == AccentMark::double_acute;
}

// Rows above the cap line that a mark over the letter may fill. Only the highest allowed top moves
// by this amount; for a capital lowest_top stays where it is, so one with a flat accent still
// fits.
int accent_headroom(InternalChar form, const Sublines& lines) {
  if (!is_above_letter(form.accent)) return 0;
  if (ChrIsLower(form)) return lines.x_line - lines.cap_line;
  return ChrIsUpper(form) ? lines.x_height() : 0;
}

int highest_top(SublineClass where, InternalChar form, const Sublines& lines, int slack) {
  if (where.has(top_on_top_line)) return lines.cap_line - slack - accent_headroom(form, lines);
  if (where.has(top_mid_ascender)) return midway(lines.cap_line, lines.x_line);
  if (where.has(top_on_x_line)) {
    const bool tall_accent = has_acute(form) || form.accent == AccentMark::diaeresis;
    // The mark may rise as far above the cap line as the x-line lies below it. With the cap line
    // at 10 and the x-line at 20, the top may reach row 0.
    return tall_accent ? 2 * lines.cap_line - lines.x_line : lines.x_line;
  }
  if (where.has(top_mid_x_band)) return midway(lines.x_line, lines.baseline);
  if (where.has(top_on_baseline)) return lines.baseline;
  return lines.descender_line;
}

// Tests the bits from the descender line up, against the order of highest_top. Accents lift the
// lowest allowed top by about half the ascent: with the cap line at 10 and the x-line at 20, an
// x-high letter with an acute must start at row 15 or above. A diaeresis raises only the highest
// top, so its letter may also start at the x-line.
int lowest_top(SublineClass where, InternalChar form, const Sublines& lines, int slack) {
  const int half_ascent = (lines.x_line - lines.cap_line + 1) / 2;
  if (where.has(top_on_descender)) return lines.descender_line;
  if (where.has(top_on_baseline)) return lines.baseline;
  if (where.has(top_mid_x_band)) return midway(lines.x_line, lines.baseline);
  if (where.has(top_on_x_line)) return has_acute(form) ? lines.cap_line + half_ascent : lines.x_line;
  if (where.has(top_mid_ascender)) return midway(lines.cap_line, lines.x_line);
  return lines.cap_line + slack + (is_above_letter(form.accent) && ChrIsLower(form) ? half_ascent : 0);
}

// Widens the bounds until they take in this character too. Where a class is known, low ends can
// only fall and high ends only rise, so the characters of a choice may come in any order and the
// result covers them all.
void admit(const Character& ch, const Gauge& gauge, SublineBounds& bounds) {
  const auto& [lines, tolerance] = gauge;
  if (!has_class(ch.code)) {
    ChrUFindValidSublines(ch.unicode, lines.cap_line, lines.x_line, lines.baseline, lines.descender_line, tolerance,
                          bounds);
    return;
  }
  const SublineClass where = _xsubl(ch.code);
  // Capitals and digits need not be as tall as the ascenders that share their line.
  const int slack = ChrIsUpper(ch.form) || ChrIsDigit(ch.form) ? tolerance / 2 : 0;
  // A comma or full stop may begin anywhere from the middle of the x-band down. The tolerance
  // added here is taken off again below, so with the x-line at 20 and the baseline at 40 the limit
  // is exactly row 30.
  const bool is_stop = ch.code == ',' || ch.code == '.';
  const int top_low =
      is_stop ? midway(lines.x_line, lines.baseline) + tolerance : highest_top(where, ch.form, lines, slack);
  bounds.top_low = std::min(bounds.top_low, top_low - tolerance);
  bounds.top_high = std::max(bounds.top_high, lowest_top(where, ch.form, lines, slack) + tolerance);
  bounds.bottom_low = std::min(bounds.bottom_low, highest_bottom(where, lines, slack) - tolerance);
  bounds.bottom_high = std::max(bounds.bottom_high, lowest_bottom(where, lines, slack) + tolerance);
}

// Each range is upside down, its low end below its high end on the page, so the first character
// admitted replaces both ends. If nothing is admitted, every box is a misfit.
SublineBounds admitting_nothing(const Sublines& lines) {
  return {lines.descender_line, lines.cap_line, lines.descender_line, lines.cap_line};
}

// The bounds come by value, so a caller can use the same start for a second reading.
SublineBounds own_bounds(const CLASS_CH& choice, const Gauge& gauge, SublineBounds bounds) {
  for (int i = 0; i < choice.length(); ++i) admit(character_at(choice, i), gauge, bounds);
  return bounds;
}

struct LookAlikeBounds {
  SublineBounds bounds;
  // Stays true only while each character had a partner other than itself.
  bool all_replaced = true;
};

// With each character that has a look-alike replaced by it.
LookAlikeBounds look_alike_bounds(const CLASS_CH& choice, const Gauge& gauge, SublineBounds start) {
  LookAlikeBounds result{start};
  for (int i = 0; i < choice.length(); ++i) {
    Character ch = character_at(choice, i);
    // A code without a class is its own partner. It clears all_replaced and is admitted as it was
    // read.
    const Ravlin partner = has_class(ch.code) ? _xambig(ch.code) : ch.code;
    result.all_replaced &= partner != ch.code;
    // Only the code changes. Case, digit and accent still come from the character as read.
    ch.code = partner;
    admit(ch, gauge, result.bounds);
  }
  return result;
}

// A row exactly on a bound fits. Top and bottom are judged apart, so up to two faults can be set.
Flags<SublineDetail> misfits(const I2BOX& box, const SublineBounds& bounds) {
  Flags<SublineDetail> found;
  if (box.top < bounds.top_low) {
    found.set(SublineDetail::top_too_high);
  } else if (box.top > bounds.top_high) {
    found.set(SublineDetail::top_too_low);
  }
  if (box.bottom < bounds.bottom_low) {
    found.set(SublineDetail::bottom_too_high);
  } else if (box.bottom > bounds.bottom_high) {
    found.set(SublineDetail::bottom_too_low);
  }
  return found;
}

Flags<SublineDetail> expectations(const CLASS_CH& choice, const SublineBounds& bounds, const Gauge& gauge) {
  const auto centred_on = [&](int low, int high, int line) {
    return low == line - gauge.tolerance && high == line + gauge.tolerance;
  };
  Flags<SublineDetail> found;
  found.set(SublineDetail::expects_descender,
            centred_on(bounds.bottom_low, bounds.bottom_high, gauge.lines.descender_line));
  if (centred_on(bounds.top_low, bounds.top_high, gauge.lines.x_line)) return found | SublineDetail::expects_x_top;

  const char16_t last = choice.get_ch(choice.length() - 1);
  // Capitals and digits get slack, which moves their bounds off the exact band around the cap
  // line: with a tolerance of 4 the top may start 6 rows above it, not 4. Hence the last character
  // is asked directly.
  const bool cap_high = (last >= u'0' && last <= u'9') || (last >= u'A' && last <= u'Z');
  if (cap_high || centred_on(bounds.top_low, bounds.top_high, gauge.lines.cap_line))
    return SublineDetail::expects_cap_top;
  return found;
}

SublineBounds deciding_bounds(const CLASS_CH& choice, const I2BOX& box, bool lenient, const Gauge& gauge) {
  const SublineBounds start = admitting_nothing(gauge.lines);
  if (!lenient) return own_bounds(choice, gauge, start);
  const LookAlikeBounds alike = look_alike_bounds(choice, gauge, start);
  // The choice as read gets its turn only when every character was replaced and that reading
  // fails. If some had no look-alike, the mixed bounds are final.
  return alike.all_replaced && misfits(box, alike.bounds).any() ? own_bounds(choice, gauge, start) : alike.bounds;
}

// Gathers what a box says about its line under each reading of a choice.
class SublineEvidence {
 public:
  // All four lines start on the baseline, so a line for which no evidence turns up has no height
  // above or below it.
  SublineEvidence(const CLUMPGRP& group, int baseline)
      : box_(group.box),
        expected_(group.start->sublines),
        tolerance_(tolerance_of(expected_)),
        found_{baseline, baseline, baseline, baseline} {}

  // `place` is in symbolic_lines.
  void consider(const SublineBounds& place) {
    const bool cap_top = place.top_low == symbolic_lines.cap_line;
    // Only a top tied to a single line tells something. An accented capital may reach above the
    // cap line, so its range has two different ends and is passed over, as is a choice that mixes
    // tall and x-high letters.
    if (place.top_low != place.top_high || (!cap_top && place.top_low != symbolic_lines.x_line)) return;

    // In symbolic_lines a bottom range of 4 to 4 must stand on the baseline, 6 to 6 must hang to
    // the descender line, and 4 to 6 may do either. The box itself settles the last case, and the
    // given baseline is tried first.
    const bool may_stand =
        place.bottom_low == symbolic_lines.baseline && place.bottom_high <= symbolic_lines.descender_line;
    const bool must_stand = may_stand && place.bottom_high == place.bottom_low;
    const bool must_hang = place.bottom_low == symbolic_lines.descender_line && place.bottom_high == place.bottom_low;
    if (may_stand && ends_on(found_.baseline)) {
      take_top(cap_top);
    } else if (must_stand) {
      (cap_top ? stray_cap_ : stray_small_) = true;
    } else if ((must_hang || (may_stand && ends_on(expected_.descender_line))) && crosses_baseline()) {
      found_.descender_line = box_.bottom;
      take_top(cap_top);
    }
  }

  // A letter that should stand on the baseline but does not still shows its height, on a baseline of its own.
  std::optional<Sublines> result() const {
    // A top measured on the given baseline outweighs a stray one, and a stray tall letter
    // outweighs a stray small one.
    if (on_line_) return found_;
    if (stray_cap_) return Sublines::from_heights(box_.bottom, 0, box_.height(), 0);
    if (stray_small_) return Sublines::from_heights(box_.bottom, box_.height(), 0, 0);
    return std::nullopt;
  }

 private:
  bool ends_on(int row) const { return std::abs(box_.bottom - row) <= tolerance_; }
  bool crosses_baseline() const {
    // The box must reach past the baseline by more than the tolerance on both sides: with a
    // baseline of 100 and a tolerance of 3, from 96 or above to 104 or below.
    return box_.bottom > found_.baseline + tolerance_ && box_.top < found_.baseline - tolerance_;
  }
  void take_top(bool cap_top) {
    (cap_top ? found_.cap_line : found_.x_line) = box_.top;
    on_line_ = true;
  }

  I2BOX box_;
  Sublines expected_;
  // Must stay declared after expected_, from which the constructor computes it.
  int tolerance_;
  Sublines found_;
  bool on_line_ = false;
  bool stray_cap_ = false;
  bool stray_small_ = false;
};

}  // namespace

bool CLASS_CH::check_sublines(const CLUMPGRP& group, bool lenient, const Sublines& lines,
                              Flags<SublineDetail>* detail) const {
  // Cleared first, so that the early return leaves no old details behind.
  if (detail) *detail = {};
  if (never_fits(get_ch())) return true;
  const Gauge gauge{lines, separating_tolerance(lines)};
  const SublineBounds bounds = deciding_bounds(*this, group.box, lenient, gauge);
  const Flags<SublineDetail> faults = misfits(group.box, bounds);
  if (detail) *detail = expectations(*this, bounds, gauge) | faults;
  return faults.any();
}

bool CLASS_CH::set_subline_flag(const CLUMPGRP& group) {
  const bool bad = check_sublines(group, false, group.start->sublines);
  set_flag(CLASS_CH_FLAGS::bad_sublines, bad);
  return bad;
}

bool CLASS_CH::fiddle_subline_case(const CLUMPGRP& group, const Sublines& lines) {
  const char16_t letter = get_ch();
  if (length() != 1 || !ChrUIsAlpha(letter)) return false;
  // The case is changed only where the letter as read fails but the lenient reading, with its
  // look-alike, fits.
  if (!check_sublines(group, false, lines) || check_sublines(group, true, lines)) return false;
  // The check reads this very choice, so the other case is put in place for the trial and taken
  // back if it fails too.
  set_ch(ChrUIsUpper(letter) ? ChrUConv2Lower(letter) : ChrUConv2Upper(letter));
  if (check_sublines(group, false, lines)) {
    set_ch(letter);
    return false;
  }
  set_flag(CLASS_CH_FLAGS::bad_sublines, false);
  return true;
}

std::optional<Sublines> CLASS_CH::acceptable_sublines(int baseline, const CLUMPGRP& group) const {
  if (never_fits(get_ch())) return std::nullopt;
  // Without tolerance the bounds are the symbolic rows themselves, which consider compares for
  // equality.
  const Gauge gauge{symbolic_lines, 0};
  const SublineBounds nowhere{max_coordinate, -max_coordinate, max_coordinate, -max_coordinate};
  SublineEvidence evidence(group, baseline);
  const LookAlikeBounds alike = look_alike_bounds(*this, gauge, nowhere);
  evidence.consider(alike.bounds);
  // Both readings feed the same evidence, so one box can supply a cap line and an x-line at once.
  if (alike.all_replaced) evidence.consider(own_bounds(*this, gauge, nowhere));
  return evidence.result();
}

bool verify_sublines(Ravlin code, const CLUMPGRP& group) {
  if (code == Ravlin::join || code == Ravlin::reject) return true;
  const Sublines& lines = group.start->sublines;
  // A code without a Unicode value is treated as a space, which is neither capital nor digit and
  // so gets no slack.
  const char16_t unicode = ChrConvFromRavlin2Unicode(code).value_or(u' ');
  SublineBounds bounds = admitting_nothing(lines);
  admit({unicode, U2I(unicode), code}, {lines, tolerance_of(lines)}, bounds);
  return misfits(group.box, bounds).any();
}

}  // namespace zelk
