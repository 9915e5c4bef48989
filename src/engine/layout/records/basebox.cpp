#include "engine/layout/records/basebox.h"

#include <algorithm>
#include <cstdlib>
#include <string_view>

#include "engine/model/characters/subline_classes.h"
#include "engine/model/choice/choice.h"
#include "engine/model/choice/ravlin_code.h"
#include "engine/model/clump/clump.h"
#include "engine/run/global_info.h"
#include "host/base/threshold.h"
#include "host/language/alphabets.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

// A reading this close tells where a glyph stands.
INT_THRESHOLD basebox_confident_distance{"basebox_confident_distance", 2};
INT_THRESHOLD basebox_usable_distance{"basebox_usable_distance", 10};   // a worse one tells nothing at all
BOOL_THRESHOLD basebox_read_ligatures{"basebox_read_ligatures", true};  // "fi" tells as well as "f"

// Readings that are too often given to glyphs of another height.
constexpr std::string_view unreliable_tops = "Lr";
constexpr std::string_view unreliable_bottoms = "MmWw34579";

// Old-style figures hang below the line, and brackets do in most typefaces.
constexpr std::u16string_view hanging_characters = u"34579()[]{}";

// To CSEL a small Cyrillic н is an H, so on a page in another script only these readings say how tall a glyph is: the
// a, e, A and E of all three, and the figures that are always tall and resemble no small letter, as 3 does the з and 4
// the ч. Without them "НОВЫЙ ЗАКОН" and "ИНН 7707" would pass for small letters, and "43 %" become "4з %".
constexpr std::u16string_view reliable_in_any_script = u"aeAEаеАЕΑΕ56789";
// Without e and E: to CSEL the ε of Carlito is an E, and its θ an e. One such E would make capitals of a whole line of
// small letters, "τόν" or "ταν" of "τον".
constexpr std::u16string_view reliable_in_greek = u"aAΑ56789";

std::u16string_view reliable_characters() {
  return GlobalInfo::nonlatin_lang() == LANGUAGES::greek ? reliable_in_greek : reliable_in_any_script;
}

bool is_among(Ravlin code, std::string_view characters) {
  return std::ranges::any_of(characters, [code](char character) { return code == character; });
}

bool is_punctuation(Ravlin code) { return _Xtype(code).has(CharType::punctuation); }

UpperClass upper_class_of(Ravlin code) {
  using enum SublineBit;
  if (is_among(code, unreliable_tops)) return UpperClass::none;
  const SublineClass top = _xsubl(code) & subline_top_bits;
  if (top == SublineClass{top_on_x_line}) return UpperClass::x_line;
  if (top == SublineClass{top_on_x_line, top_on_baseline}) return UpperClass::below_x_line;
  if (top == SublineClass{top_on_top_line}) return UpperClass::ascender;
  if (top == SublineClass{top_on_top_line, top_on_x_line}) return UpperClass::between;
  return UpperClass::none;
}

LowerClass lower_class_of(Ravlin code) {
  using enum SublineBit;
  const SublineClass bottom = _xsubl(code) & subline_bottom_bits;
  if (bottom == SublineClass{bottom_on_descender}) return LowerClass::descender;
  if (bottom == SublineClass{bottom_on_baseline}) return LowerClass::baseline;
  if (bottom == SublineClass{bottom_on_baseline, bottom_on_descender}) return LowerClass::on_or_below;
  if (bottom == SublineClass{bottom_on_baseline, bottom_on_x_line}) return LowerClass::above_baseline;
  return LowerClass::none;
}

bool stands_on_baseline(Ravlin code) { return lower_class_of(code) == LowerClass::baseline; }

// Of a word that descends somewhere, only the slices that reach far enough down do.
bool slice_descends(const I2BOX& slice, const CLUMP& clump) {
  const int baseline = clump.sublines.baseline;
  return baseline == Sublines::unset || std::abs(slice.bottom - baseline) >= std::abs(slice.bottom - clump.box.bottom);
}

// To the first classifier, M and m are one letter. Taken for small, the M of a lone "Määrä" has the height of its
// marked letters, and the word is read as "määrä". But marks rise above an m, by a third of its height.
bool is_capital_m(Ravlin code, const CLUMP& clump) {
  constexpr double max_rise = 1.15;
  const CLUMP* next = clump.next();
  return code == 'm' && next && is_above_letter(U2I(next->first_char()).accent) &&
         next->box.height() <= max_rise * clump.box.height();
}

}  // namespace

// Answers the clump's first choice, if that is good enough to give classes.
const CLASS_CH* BASEBOX::start_over(CLUMP& source) {
  clump = &source;
  band_shift = BandShift::main;
  upper_class = upper_class_sure = UpperClass::none;
  lower_class = lower_class_sure = LowerClass::none;
  const CLASS_CH* choice = source.first_choice();
  return choice && choice->distance <= basebox_usable_distance ? choice : nullptr;
}

void BASEBOX::set_classes(const CLASS_CH& choice, UpperClass upper, LowerClass lower) {
  upper_class = upper;
  lower_class = lower;
  if (choice.distance > basebox_confident_distance) return;
  upper_class_sure = upper;
  lower_class_sure = lower;
}

bool BASEBOX::may_hang() const { return clump && is_one_of(clump->first_char(), hanging_characters); }

void BASEBOX::forget_top_if_hanging() {
  constexpr double shallowest = 0.15;  // in heights of the figure; old-style ones hang by 0.25 or more
  // Latin letters show their heights well enough to outvote a few figures.
  if (GlobalInfo::lang_isnt_latin() && may_hang() && base_dist > shallowest * box.height())
    upper_class = upper_class_sure = UpperClass::none;
}

void BASEBOX::set_from_clump(CLUMP& source) {
  box = source.box;
  const CLASS_CH* choice = start_over(source);
  if (!choice || (GlobalInfo::lang_isnt_latin() && !choice->is_any_of(reliable_characters()))) return;

  const Ravlin code = GlobalInfo::lang_isnt_latin()
                          ? Ravlin{latin_twin(choice->get_ch())}
                          : RavlinChrConv::CLASS_CH2Ravlin(*choice, 0, basebox_read_ligatures).code;
  const bool ambiguous = _xambig(code) != code;
  if (is_punctuation(code) || (ambiguous && !std::ranges::all_of(x_ambiglist(code), stands_on_baseline))) return;

  set_classes(*choice, ambiguous || is_capital_m(code, source) ? UpperClass::none : upper_class_of(code),
              is_among(code, unreliable_bottoms) ? LowerClass::none : lower_class_of(code));
}

void BASEBOX::set_piece_class(CLUMP& source) {
  const CLASS_CH* choice = start_over(source);
  if (!choice) return;
  const auto code = static_cast<Ravlin>(choice->get_ch());
  if (is_punctuation(code)) return;

  LowerClass lower = lower_class_of(code);
  if (lower == LowerClass::descender && !slice_descends(box, source)) lower = LowerClass::baseline;
  if (lower != LowerClass::descender && lower != LowerClass::baseline) lower = LowerClass::none;
  set_classes(*choice, upper_class_of(code), lower);
}

}  // namespace zelk
