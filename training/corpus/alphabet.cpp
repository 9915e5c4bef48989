/*
 * Builds weighted lists of characters to draw, and maps characters that look alike to one another.
 * `western_alphabet` unrolls the tiers and ligatures, and the other alphabets start from its
 * result, then drop, reweight or add entries. Additions come from `characters_of` and take their
 * weight from `weight_of_further`, which asks `learnt_as` whether a character shares another's
 * class. `lists` guards these additions, so a character that is already present keeps its entry
 * and weight. Apart from constant tables there is no shared state.
 */
#include "training/corpus/alphabet.h"

#include <algorithm>
#include <filesystem>

#include "host/language/alphabets.h"
#include "host/language/character_classes.h"
#include "host/language/is_one_of.h"

namespace zelk::training {
namespace {

struct Tier {
  std::u16string_view characters;
  float weight;
};

// The weight goes to each character of a tier and is not divided among them: e gets 30, and t and
// a get 20 each. A character must stand in one tier only, as `western_alphabet` would enter it
// twice without noticing.
constexpr Tier tiers[] = {
    {u"e", 30},
    {u"taoinsr", 20},
    {u"hldcum", 14},
    {u"fpgwyb.,", 10},
    {u"vk13", 7},
    {u"TAISCMEBPHWRDNLFGO02456789-", 5},
    {u"xjqzJKUVY’';:()/$%", 3.5f},
    {u"QXZ!?\"“”‘—é&", 2.5f},
    {u"[]*–•àèäöü@£€₺₽₴₹_=", 1.2f},
    {u"√∞←→↑↓♠♥♦♣✓★☆", 3},
    {u"#+<>~\\{}§¥°©®«»êçñáíóúâîôûëïßÉ½¼¾⅓⅔", 0.7f},
    {u"^|¢¶†‡™±×÷„¡¿■ãõåøæœìòùÄÖÜÀÈÇ⅛⅜⅝⅞≤≥‰−", 0.4f},
    {u"`·‹›µýÿÁÂÃÅÆÊËÌÍÎÏÑÒÓÔÕØÙÚÛŒ≈", 0.25f},
    {u"≠", 0.1f},
};

const WeightedText ligatures[] = {{u"fi", 2.5f}, {u"ff", 1.5f}, {u"fl", 1.5f}, {u"ffi", 1}, {u"ffl", 0.5f}};

// The first character of a group represents it, so O, 0 and ° all become o. `shape_twin` takes the
// first group that contains the character, so a character listed in two groups would follow the
// earlier one.
constexpr std::u16string_view twins[] = {
    u"oO0°", u"lI1|", u"cC", u"jJ", u"pP", u"sS", u"uU",  u"vV",  u"wW", u"xX×", u"zZ", u",'’‘`", u"\"“”„",
    u"-–—_", u".·•■", u"çÇ", u"öÖ", u"óÓ", u"òÒ", u"ôÔ",  u"õÕ",  u"øØ", u"üÜ",  u"úÚ", u"ùÙ",    u"ûÛ",
    u"íÍ",   u"ìÌ",   u"îÎ", u"ïÏ", u"<‹", u">›", u"ćĆ",  u"čČ",  u"śŚ", u"šŠ",  u"şŞ", u"źŹ",    u"żŻ",
    u"žŽ",   u"őŐ",   u"űŰ", u"ůŮ", u"ūŪ", u"ųŲ", u"īĪ",  u"Bв",  u"Hн", u"Kкκ", u"Mм", u"Tт",    u"3зЗ",
    u"гГΓ",  u"дД",   u"жЖ", u"иИ", u"йЙ", u"лЛ", u"пПΠ", u"фФΦ", u"цЦ", u"чЧ",  u"шШ", u"щЩ",    u"ъЪ",
    u"ыЫ",   u"ьЬ",   u"эЭ", u"юЮ", u"яЯ", u"єЄ", u"ґҐ",  u"љЉ",  u"њЊ", u"џЏ",  u"yУ", u"µμ",
};

// Of the letters that Western European languages lack.
constexpr std::u16string_view frequent_letters = u"бвгдзиклмнптчыьяαεηικλμνπρςστυάέίıł";
// Small or bold type all but hides their marks.
constexpr std::u16string_view subtle_letters = u"їѐѝйґѓќήόύώϊϋāēīūģķļņėęįųő";

float weight_of_further(char16_t character) {
  // A character that is learnt as another one only adds samples to a class they share, so this
  // test comes before those for case and frequency.
  if (learnt_as({&character, 1})[0] != character) return 0.3f;
  if (character == u'З') return 0.35f;  // a 3 is as common on a Cyrillic page, and looks the same in many faces
  const bool is_frequent = is_one_of(ChrUConv2Lower(character), frequent_letters);
  // Frequency outranks the subtle marks: a small letter gets 3 if it is frequent, else 1.6 if its
  // mark is easily lost, else 1. Capitals are looked up by their small form.
  if (ChrUIsLower(character)) return is_frequent ? 3 : is_one_of(character, subtle_letters) ? 1.6f : 1;
  return is_frequent ? 0.8f : 0.35f;
}

// Both cases of the letters of the group's languages, and their own signs.
std::u16string characters_of(ScriptGroup group) {
  std::u16string characters = group == ScriptGroup::central_european ? u"șțȘȚ" : u"";
  for (const LANGUAGES language : languages_of(group)) {
    for (const char16_t own : own_characters(language)) {
      // A sign without case comes up twice here, and the test below drops the second one, as it
      // does letters that several languages share.
      for (const char16_t character : {own, ChrUConv2Upper(own)})
        if (!is_one_of(character, characters)) characters += character;
    }
  }
  std::erase(characters, u'‚');  // only context tells it from a comma
  return characters;
}

bool lists(const std::vector<WeightedText>& alphabet, char16_t character) {
  return std::ranges::count(alphabet, std::u16string{character}, &WeightedText::text) > 0;
}

}  // namespace

std::vector<WeightedText> western_alphabet() {
  std::vector<WeightedText> alphabet;
  for (const Tier& tier : tiers) {
    for (const char16_t character : tier.characters) alphabet.push_back({{character}, tier.weight});
  }
  alphabet.insert(alphabet.end(), std::begin(ligatures), std::end(ligatures));
  return alphabet;
}

std::vector<WeightedText> joint_alphabet() {
  std::vector<WeightedText> alphabet = western_alphabet();
  for (const ScriptGroup group : script_groups) {
    if (group == ScriptGroup::western) continue;
    for (const char16_t character : characters_of(group))
      if (!lists(alphabet, character)) alphabet.push_back({{character}, weight_of_further(character)});
  }
  return alphabet;
}

std::vector<WeightedText> receipt_alphabet() {
  constexpr std::u16string_view common = u"0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ.,-/:%";
  constexpr float weight_of_common = 3;
  std::vector<WeightedText> alphabet = western_alphabet();
  // Ligatures go by their length, and everything beyond ASCII by its code.
  std::erase_if(alphabet, [](const WeightedText& entry) { return entry.text.size() > 1 || entry.text[0] > u'~'; });
  // Capitals, figures and some signs are tripled: E rises from 5 to 15 and 1 from 7 to 21, while e
  // stays at 30.
  for (WeightedText& entry : alphabet)
    if (common.find(entry.text[0]) != common.npos) entry.weight *= weight_of_common;
  return alphabet;
}

std::vector<WeightedText> alphabet_of(ScriptGroup group) {
  constexpr float weight_at_home = 4;
  constexpr float weight_of_quoted_latin = 0.4f;
  std::vector<WeightedText> alphabet = western_alphabet();
  if (group == ScriptGroup::western) return alphabet;
  // Western accented letters leave before the group's own are added. Otherwise `lists` would find
  // the shared ones and they would keep their Western weight. Ligatures begin with an f, so they
  // stay.
  std::erase_if(alphabet, [](const WeightedText& entry) { return entry.text[0] > u'z' && ChrUIsAlpha(entry.text[0]); });
  // For Greek or Cyrillic, e falls from 30 to 12. This has to run before the group's own letters
  // are added, or it would lower them too.
  for (WeightedText& entry : alphabet)
    if (!is_latin(group) && ChrUIsAlpha(entry.text[0])) entry.weight *= weight_of_quoted_latin;
  // At home, a letter that weighs 3 in the joint alphabet weighs 12.
  for (const char16_t character : characters_of(group))
    if (!lists(alphabet, character)) alphabet.push_back({{character}, weight_at_home * weight_of_further(character)});
  return alphabet;
}

std::u16string learnt_as(std::u16string_view text) {
  // Y stands in for У well enough on a page, but the shape is that of a large y.
  if (text.size() != 1 || text == u"У") return std::u16string(text);
  if (text == u"−") return u"–";  // only its length tells a minus sign from a dash
  // The cedilla step works on the result of the Latin one, so a character can pass through both.
  return {with_cedilla(latin_twin(text[0]))};
}

std::u16string shape_twin(std::u16string_view text) {
  if (text.size() == 1) {
    for (const auto group : twins) {
      if (group.find(text[0]) != group.npos) return {group[0]};
    }
  }
  return std::u16string(text);
}

std::u16string to_utf16(std::string_view utf8) {
  // A path built from char8_t text is read as UTF-8 whatever the locale, which plain char would
  // not guarantee.
  return std::filesystem::path(std::u8string(utf8.begin(), utf8.end())).u16string();
}

}  // namespace zelk::training
