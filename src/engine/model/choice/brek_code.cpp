// The tables of the Brek code, and the conversions through them.

#include "engine/model/choice/brek_code.h"

#include <algorithm>
#include <memory>

#include "engine/model/characters/character_tables.h"
#include "engine/model/choice/choice_order.h"
#include "engine/model/choice/ravlin_code.h"

namespace zelk {
namespace {

constexpr int first_non_ascii = static_cast<int>(Brek::first_non_ascii);
constexpr int first_ambiguity = static_cast<int>(Brek::first_ambiguity);

// The position is the code less 128. Some entries are ASCII characters, such as 0 at code 148;
// `code_of` answers for ASCII before it searches here, so those entries serve the way from code to
// character alone.
constexpr std::array<char16_t, 128> upper_half = {
    u'^', u'¨', u'`', u'´', u'~', u'˚', u'ﬁ', u'ﬂ', u'ﬄ', u'ﬀ', u'—', u'·', u'£', u'æ', u'Æ', u'œ',  //
    u'ﬃ', u'¢', u'ø', u'Ø', u'0', u'Œ', u'ß', u'ñ', u'«', u'»', u'¿', u'a', u'g', u'ç', u'Ç', u'Ñ',  //
    u'â', u'ä', u'à', u'á', u'ã', u'å', u'ª', u'¡', u'Â', u'Ä', u'À', u'Á', u'Ã', u'Å', 0,    u'§',  //
    u'ê', u'ë', u'è', u'é', 0,    0,    0,    u'°', u'Ê', u'Ë', u'È', u'É', 0,    0,    0,    u'„',  //
    u'î', u'ï', u'ì', u'í', 0,    0,    0,    u'ı', u'Î', u'Ï', u'Ì', u'Í', 0,    0,    0,    0,     //
    u'ô', u'ö', u'ò', u'ó', u'õ', 0,    u'º', 0,    u'Ô', u'Ö', u'Ò', u'Ó', u'Õ', 0,    0,    0,     //
    u'û', u'ü', u'ù', u'ú', 0,    0,    0,    0,    u'Û', u'Ü', u'Ù', u'Ú', 0,    u'®', u'|', 0,     //
    u'µ', u'ÿ', u'¤', u'ý', u'±', u'²', u'¼', u'½', u'¥', u'Ÿ', u'ƒ', u'Ý', 0,    0,    0,    0};

struct BrekLigature {
  Brek code;
  std::u16string_view letters;
};

// The codes must agree with the places of the ligature characters in `upper_half`, where 134 holds
// the single character for "fi".
constexpr BrekLigature brek_ligatures[] = {
    {Brek{134}, u"fi"}, {Brek{135}, u"fl"}, {Brek{136}, u"ffl"}, {Brek{137}, u"ff"}, {Brek{144}, u"ffi"}};

// The bullet takes the code of the middle dot, and a ligature has its code only when it is spelt out.
constexpr Brek code_of(char16_t character) {
  if (character < first_non_ascii) return Brek{character};
  if (character == u'•') character = u'·';
  const auto entry = std::ranges::find(upper_half, character);
  if (entry == upper_half.end() || character >= u'ﬀ') return Brek::none;
  // For é, at position 51, this gives 128 + 51 = 179.
  return static_cast<Brek>(first_non_ascii + (entry - upper_half.begin()));
}

// The position is the character less U+0080, so é, U+00E9, has its code 179 at position 105.
// Characters without a code hold `Brek::none`.
constexpr std::array<Brek, 128> codes_of_latin1() {
  std::array<Brek, 128> codes{};
  for (char16_t character = first_non_ascii; Brek & code : codes) code = code_of(character++);
  return codes;
}

}  // namespace

const std::array<char16_t, 128> BrekChrConv::d_Unicode = upper_half;
const std::array<Brek, 128> BrekChrConv::d_Brek = codes_of_latin1();
// The position plus 256 is the code, so repeated sets such as "ij;", codes 271 and 274, must stay:
// removing one would shift all codes after it.
const std::array<std::string_view, 56> BrekChrConv::ambig_strs = {
    "cC",   "kK",  "mM", "pP",  "sS",   "uU", "vV",   "wW",  "xX",  "zZ",  "sS5", "oO0", "Qa",  "b6",
    "9g",   "ij;", "l1", "lI1", "ij;",  "9q", ".,`'", "',",  "lZ",  "gB8", "yY",  "17",  "-_",  ",'`",
    "lI1/", "sB8", "J)", "2zZ", "gB8s", "g8", "a8",   "sS$", "l1]", "l1[", ",'",  "`",   "oO0", "",
    "i",    "B",   "6",  "n\"", "i1",   "Jj", "s5",   "7?",  "G6",  "Xx%", "Il",  ":|",  ".\"", "-_~"};

// Goes by way of a choice, so that a ligature which the conversion spells out can be matched by
// its letters.
Brek BrekChrConv::Ravlin2Brek(Ravlin code) {
  CLASS_CH choice;
  RavlinChrConv::Ravlin2CLASS_CH(code, choice);
  return CLASS_CH2Brek(choice);
}

Brek BrekChrConv::CLASS_CH2Brek(const CLASS_CH& choice) {
  if (choice.length() == 1) return code_of(choice.get_ch());
  const auto* ligature = std::ranges::find(brek_ligatures, choice.get_str(), &BrekLigature::letters);
  return choice.length() == 2 && ligature != std::end(brek_ligatures) ? ligature->code : Brek::none;
}

// The ranges are tried in ascending order, except that ligatures go before the other codes from
// 128 on: `d_Unicode` has one character for them, but the choice should hold the letters. Code 0
// becomes the reject character. Numbers past the last set insert nothing.
void BrekChrConv::InsertChoices(CLASS_CH_LIST& list, Brek code, int score, CLASSIFIER_NAME classifier) {
  const auto insert = [&](auto text, int tag) {
    insert_choice_into_poset(std::make_unique<CLASS_CH>(classifier, score, text, static_cast<std::uint16_t>(tag)),
                             list);
  };
  const int number = static_cast<int>(code);
  if (number < first_non_ascii) {
    const char16_t character = number == 0 ? reject_char : static_cast<char16_t>(number);
    insert(character, character);
  } else if (const auto* ligature = std::ranges::find(brek_ligatures, code, &BrekLigature::code);
             ligature != std::end(brek_ligatures)) {
    insert(ligature->letters, number);
  } else if (number < first_ambiguity) {
    insert(d_Unicode[number - first_non_ascii], number);
  } else if (const int set = number - first_ambiguity; set < std::ssize(ambig_strs)) {
    // All characters of a set get the same score, and the tag is the set's position, not its code:
    // 266 inserts s, S and 5, tagged 10.
    for (const char16_t character : ambig_strs[set]) insert(character, set);
  }
}

// The figure 5 occurs in "sS5" and "s5", which gives 266 and 304. The sets are ASCII, so any other
// character gives an empty list.
std::vector<Brek> BrekChrConv::GetResolve(char16_t character) {
  std::vector<Brek> codes;
  for (int number = first_ambiguity; const std::string_view set : ambig_strs) {
    if (std::ranges::count(set, character) > 0) codes.push_back(static_cast<Brek>(number));
    ++number;
  }
  return codes;
}

std::string xchar2ochar(Ravlin code) {
  // `Ravlin2Brek` gives no ambiguity codes, so its result is below 256 and fits one byte.
  if (const Brek own = BrekChrConv::Ravlin2Brek(code); own != Brek::none) return {static_cast<char>(own)};
  std::string bytes;
  // No code is in both spelling tables, so at most one of the two loops adds bytes. The parts have
  // no spellings of their own, which ends the recursion after one level. Code 246 has no Brek code
  // and becomes the three bytes "1/3"; parts without a code add nothing.
  for (const Ravlin part : x_fromdigraph(code)) bytes += xchar2ochar(part);
  for (const Ravlin part : x_fromtrigraph(code)) bytes += xchar2ochar(part);
  return bytes;
}

}  // namespace zelk
