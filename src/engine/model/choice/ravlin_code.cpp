// Single characters go through the host's code page; ligatures are spelt out here.

#include "engine/model/choice/ravlin_code.h"

#include <algorithm>
#include <memory>
#include <string_view>

#include "engine/model/choice/choice_order.h"
#include "host/language/code_pages.h"

namespace zelk {
namespace {

// With recognised_in_strings false, the code is still spelt out as letters, but the letters are
// not turned back into the code.
struct Ligature {
  Ravlin code;
  std::u16string_view letters;
  bool recognised_in_strings = true;
};

constexpr Ligature ligature_spellings[] = {
    {Ravlin::ff, u"ff"},   {Ravlin::fi, u"fi"},        {Ravlin::fl, u"fl"},        {Ravlin::ft, u"ft"},
    {Ravlin::ffi, u"ffi"}, {Ravlin::ffl, u"ffl"},      {Ravlin::il, u"il"},        {Ravlin::li, u"li"},
    {Ravlin::ll, u"ll"},   {Ravlin::ij, u"ij", false}, {Ravlin::IJ, u"IJ", false},
};

// Codes from 0x4000 up to, but not including, 0x5000 carry a character as an offset: 0x4041 stands
// for U+0041.
constexpr int unicode_escape = 0x4000;
constexpr int unicode_escape_end = 0x5000;

char16_t character_of(Ravlin code) {
  const int number = number_of(code);
  // Table codes go through the code page, and one without a character there becomes the reject.
  // Higher codes outside the escape range are taken as the character's number itself.
  if (number < ravlin_count) return ChrConvFromRavlin2Unicode(code).value_or(reject_char);
  const bool escaped = number >= unicode_escape && number < unicode_escape_end;
  return static_cast<char16_t>(escaped ? number - unicode_escape : number);
}

}  // namespace

void RavlinChrConv::Ravlin2CLASS_CH(Ravlin code, CLASS_CH& choice) {
  // Ligatures are looked up first, because character_of can give one character only.
  const auto* ligature = std::ranges::find(ligature_spellings, code, &Ligature::code);
  if (ligature != std::end(ligature_spellings))
    choice.set_string(ligature->letters);
  else
    choice.set_ch(character_of(code));
}

RavlinChrConv::Converted RavlinChrConv::CLASS_CH2Ravlin(const CLASS_CH& choice, int position, bool ligatures) {
  const int remaining = choice.length() - position - 1;
  // At least two characters must be left, as each ligature has two or more. This also keeps the
  // position inside the string for substr.
  if (ligatures && remaining > 0) {
    // The whole rest of the string must match: "ffi" gives the ffi code with 0 remaining, while
    // "fix" gives the code of "f" with 2 remaining.
    const auto* ligature = std::ranges::find(ligature_spellings, choice.get_str().substr(position), &Ligature::letters);
    if (ligature != std::end(ligature_spellings) && ligature->recognised_in_strings) return {ligature->code, 0};
  }
  const Ravlin code = ChrConvFromUnicode2Ravlin(choice.get_ch(position)).value_or(Ravlin::reject);
  // A code at or above ravlin_indexed_count is replaced by the reject, but the position still
  // counts as converted.
  return {number_of(code) < ravlin_indexed_count ? code : Ravlin::reject, remaining};
}

void RavlinChrConv::InsertChoices(CLASS_CH_LIST& list, Ravlin code, int score, CLASSIFIER_NAME classifier) {
  // The reject only fills the place until the next line sets the string, which must be there
  // before insertion because duplicates are found by it. The rank stays unset, so the choice goes
  // behind those with a lower rank.
  auto choice = std::make_unique<CLASS_CH>(classifier, score, reject_char);
  Ravlin2CLASS_CH(code, *choice);
  insert_choice_into_poset(std::move(choice), list);
}

std::optional<char16_t> ChrConvFromRavlin2Unicode(Ravlin code) {
  return ChrConvCP2Unicode(CodePage::engine, number_of(code));
}

std::optional<Ravlin> ChrConvFromUnicode2Ravlin(char16_t character) {
  const auto code = ChrConvUnicode2CP(character, CodePage::engine);
  if (!code) return std::nullopt;
  return Ravlin{*code};
}

}  // namespace zelk
