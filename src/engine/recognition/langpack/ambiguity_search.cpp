// Walks the choices of consecutive candidates through a trie of the strings that are often misread. Only what the print
// leaves open is offered its look-alikes. The dictionaries lack many names and would make words of them: "Siena" would
// become "Sierra", and "Jones" on a Spanish page "Jorres".

#include "engine/recognition/langpack/ambiguity_search.h"

#include <algorithm>
#include <array>
#include <span>

#include "engine/model/choice/choice_order.h"
#include "engine/model/clump/lattice_choices.h"
#include "engine/model/word/hypothesis.h"
#include "engine/run/global_info.h"
#include "host/language/alphabets.h"
#include "host/language/character_classes.h"
#include "host/language/word_trie.h"

namespace zelk {
namespace {

struct Confusion {
  std::u16string_view read;
  std::u16string_view meant;
};

constexpr Confusion common_confusions[] = {
    {u"U", u"ll"}, {u"U", u"li"},  {u"U", u"il"},  {u"b", u"h"},   {u"c", u"e"},   {u"cl", u"d"},  {u"d", u"cl"},
    {u"e", u"c"},  {u"f", u"t"},   {u"iii", u"m"}, {u"ii", u"n"},  {u"ii", u"u"},  {u"i", u"l"},   {u"li", u"h"},
    {u"ll", u"n"}, {u"m", u"rn"},  {u"nn", u"rm"}, {u"rn", u"m"},  {u"r", u"T"},   {u"m", u"ra"},  {u"t", u"f"},
    {u"n", u"rr"}, {u"m", u"re"},  {u"n", u"rt"},  {u"l", u"r"},   {u"L", u"l."},  {u"fi", u"ti"}, {u"fi", u"th"},
    {u"n", u"tr"}, {u"ld", u"kl"}, {u"lc", u"k"},  {u"lO", u"fo"}, {u"IO", u"fo"},
};
// Not for Italian, where nearly any word would then have a twin.
constexpr Confusion vowel_confusions[] = {{u"a", u"o"}, {u"o,", u"a"}};
constexpr Confusion accent_confusions[] = {{u"i", u"ì"}, {u"i", u"í"}, {u"ì", u"i"}, {u"í", u"i"}};
// The dot of "instal·lar" is set so tight that it passes for the bar of an H.
constexpr Confusion catalan_confusions[] = {{u"H", u"l·l"}};
// The caron of a tall letter stands beside it, and in some faces so far off that it passes for an apostrophe.
constexpr Confusion caron_confusions[] = {{u"d’", u"ď"}, {u"l’", u"ľ"}, {u"L’", u"Ľ"}, {u"t’", u"ť"}};
// Of two letters that touch, the classifiers may see a third.
constexpr Confusion turkish_confusions[] = {{u"n", u"rı"}, {u"m", u"nı"}, {u"h", u"lı"}};
constexpr Confusion german_confusions[] = {{u"ffi", u"fü"}};
constexpr Confusion czech_confusions[] = {{u"w", u"vy"}, {u"W", u"Vy"}};
constexpr Confusion polish_confusions[] = {{u"m", u"wy"}, {u"m", u"ny"}, {u"m", u"yw"}, {u"rn", u"wy"}};
constexpr Confusion ij_confusions[] = {{u"y", u"ij"}};
// The serifs of bold Cyrillic letters meet, and what a cut between the uprights leaves resembles other letters.
constexpr Confusion cyrillic_confusions[] = {
    {u"тш", u"ни"}, {u"тш", u"ли"},   {u"тш", u"ин"}, {u"ют", u"ни"}, {u"шш", u"ини"}, {u"шс", u"ик"}, {u"шс", u"нк"},
    {u"шс", u"пк"}, {u"ппс", u"шк"},  {u"шо", u"лю"}, {u"яш", u"жн"}, {u"яш", u"жи"},  {u"яю", u"жн"}, {u"мс", u"ж"},
    {u"пм", u"ци"}, {u"юпо", u"клю"}, {u"пя", u"ци"}, {u"тц", u"щ"},  {u"ьт", u"ы"},   {u"іі", u"й"},
};
// Only where the reading is no word. In tight sans serif type a "к" runs into the "л", and in small print a "щ" and a
// "ц" lose their tails.
constexpr Confusion cyrillic_misspellings[] = {{u"е", u"кл"}, {u"ш", u"щ"}, {u"п", u"ц"}};
// A cut amid touching letters leaves part of the one to the other: "explanaticns", "wrthdrawn", "prIvacy".
constexpr Confusion latin_strokes[] = {{u"I", u"i"}, {u"1", u"i"}};
constexpr Confusion latin_confusions[] = {{u"c", u"o"},  {u"r", u"i"},  {u"rr", u"m"},
                                          {u"ni", u"m"}, {u"in", u"m"}, {u"im", u"un"}};
// Where two letters touch and no cut parts them, the classifiers guess: "dalmaians", "innially", "higant".
constexpr Confusion latin_pairs[] = {{u"i", u"ti"}, {u"t", u"ti"}, {u"d", u"iti"}, {u"ni", u"iti"},
                                     {u"h", u"li"}, {u"b", u"ti"}, {u"e", u"ti"},  {u"t", u"th"},
                                     {u"n", u"ri"}, {u"u", u"or"}, {u"a", u"cr"}};
// The crossbar of a tau runs into the iota beside it.
constexpr Confusion greek_confusions[] = {{u"π", u"τι"}, {u"α", u"ά"}};
// Only where the reading is no word. In tight type an alpha runs into the letter after it, and a cut may fall within
// the alpha, whose halves resemble Latin letters, too. Nearly every word has an accent, which may be lost, or be taken
// for an apostrophe. An alpha alone is no omicron: the dictionary may lack one of two forms like "σπάρους" and
// "σπόρους".
constexpr Confusion greek_misspellings[] = {
    {u"ca", u"αι"},  {u"cα", u"αι"},   {u"οα", u"αι"},   {u"οά", u"αί"}, {u"οd", u"αί"},  {u"οw", u"αν"},
    {u"οΝ", u"αν"},  {u"οαό", u"ανά"}, {u"οοσ", u"ακτ"}, {u"ισ", u"κτ"}, {u"ρσ", u"εκτ"}, {u"r", u"τ"},
    {u"rr", u"ιτ"},  {u"vr", u"ντ"},   {u"l", u"ι"},     {u"m", u"πι"},  {u"m", u"τι"},   {u"cc", u"α"},
    {u"όm", u"άτι"}, {u"όσ", u"άτ"},   {u"cσ", u"ατ"},   {u"α", u"ίλ"},  {u"ν", u"ψ"},    {u"οα", u"αν"},
    {u"σ", u"ό"},    {u"έι", u"ά"},    {u"τι", u"π"},    {u"ττ", u"π"},  {u"τι", u"η"},   {u"ΙΙ", u"Π"},
    {u"σ", u"ο"},    {u"ο", u"σ"},     {u"ε", u"έ"},     {u"η", u"ή"},   {u"ι", u"ί"},    {u"ο", u"ό"},
    {u"υ", u"ύ"},    {u"ω", u"ώ"},     {u"ι'", u"ί"},    {u"ι’", u"ί"},  {u"'Α", u"Ά"},   {u"'Ε", u"Έ"},
    {u"'Η", u"Ή"},   {u"'Ι", u"Ί"},    {u"'Ο", u"Ό"},    {u"'Υ", u"Ύ"},  {u"'Ω", u"Ώ"},   {u"’Α", u"Ά"},
    {u"’Ε", u"Έ"},   {u"’Η", u"Ή"},    {u"’Ι", u"Ί"},    {u"’Ο", u"Ό"},  {u"’Υ", u"Ύ"},   {u"’Ω", u"Ώ"},
};

void trie_add_table(TRIE& trie, std::span<const Confusion> table) {
  for (const auto& [read, meant] : table) trie.add_word(read).add_sublist(meant);
}

TRIE confusions_of(std::optional<LANGUAGES> language) {
  TRIE trie;
  trie_add_table(trie, common_confusions);
  if (language != LANGUAGES::italian) trie_add_table(trie, vowel_confusions);
  if (language == LANGUAGES::italian || language == LANGUAGES::portuguese) trie_add_table(trie, accent_confusions);
  if (language == LANGUAGES::catalan) trie_add_table(trie, catalan_confusions);
  if (language == LANGUAGES::czech || language == LANGUAGES::slovak) {
    trie_add_table(trie, caron_confusions);
    trie_add_table(trie, czech_confusions);
  }
  if (language == LANGUAGES::dutch || language == LANGUAGES::croatian || language == LANGUAGES::slovenian ||
      language == LANGUAGES::finnish) {
    trie_add_table(trie, ij_confusions);
  }
  if (language == LANGUAGES::polish) trie_add_table(trie, polish_confusions);
  if (language == LANGUAGES::turkish) trie_add_table(trie, turkish_confusions);
  if (language == LANGUAGES::german) trie_add_table(trie, german_confusions);
  return trie;
}

bool is_latin(std::optional<LANGUAGES> language) {
  return !language || (!is_cyrillic(*language) && language != LANGUAGES::greek);
}

// Of what was read only: the classifiers offer so many like letters there that half the words would have twins.
TRIE reading_confusions_of(std::optional<LANGUAGES> language) {
  TRIE trie;
  if (language && is_cyrillic(*language)) trie_add_table(trie, cyrillic_confusions);
  if (language == LANGUAGES::greek) trie_add_table(trie, greek_confusions);
  if (is_latin(language)) trie_add_table(trie, latin_strokes);
  return trie;
}

TRIE letter_confusions_of(std::optional<LANGUAGES> language) {
  TRIE trie;
  if (is_latin(language)) trie_add_table(trie, latin_confusions);
  return trie;
}

TRIE pair_confusions_of(std::optional<LANGUAGES> language) {
  TRIE trie;
  if (is_latin(language)) trie_add_table(trie, latin_pairs);
  return trie;
}

TRIE misspellings_of(std::optional<LANGUAGES> language) {
  TRIE trie;
  if (language && is_cyrillic(*language)) trie_add_table(trie, cyrillic_misspellings);
  if (language == LANGUAGES::greek) trie_add_table(trie, greek_misspellings);
  return trie;
}

TRIE confusions = confusions_of(std::nullopt);
TRIE reading_confusions;
TRIE misspellings;
TRIE letter_confusions;
TRIE pair_confusions;

void add_alternatives(const TRIE_NODE& node, CLUMP& start, CLUMP* end) {
  CLUMPGRP* group = group_between(start, end);
  if (!group) group = start.join(end);
  if (!group) return;
  for (const std::u16string& text : node.sublist()) offer_look_alike(*group, text);
}

// `from` stands for what has been read since `start`, and `is_open` says whether any of it is in doubt.
void walk(CLUMPGRP& group, const TRIE_NODE& from, CLUMP& start, const CLUMP* stop, bool is_open = false) {
  is_open |= !has_clear_shape(group);
  for (const CLASS_CH& choice : group.choices) {
    if (choice.classifier == CLASSIFIER_NAME::AMBI || choice.length() == 0) continue;
    const TRIE_NODE* node = &from;
    for (int i = 0; node && i < choice.length(); ++i) node = node->try_find_it(choice.get_ch(i));
    if (!node) continue;
    if (node->ends_word() && is_open) add_alternatives(*node, start, group.end);
    if (!group.end || group.end == stop) continue;
    for (CLUMPGRP& next : group.end->groups) walk(next, *node, start, stop, is_open);
  }
}

// Unlike the others, PCC has learnt to reject what is more or less than a letter.
bool is_letter_to_pcc(const CLUMPGRP* group) {
  const CLASS_CH* first = group ? group->first_choice_of(CLASSIFIER_NAME::PCC) : nullptr;
  return first && !first->is_reject();
}

// Beside smaller print, the omicrons of "κατάλογος" pass for capitals. No capital fits there, and each would be taken
// for a sigma: clear as their shape may be, it is not what was read.
bool is_other_shape(const CLUMPGRP& group, const CLASS_CH& choice) {
  const CLASS_CH* first = group.first_choice_of(CLASSIFIER_NAME::PCC);
  return GlobalInfo::nonlatin_lang() == LANGUAGES::greek && first && first->get_str() != choice.get_str();
}

void follow_reading(std::span<const GRPNCH> pairs, const TRIE& table, bool offers_pairs) {
  const TRIE_NODE* node = table.get_head();
  CLUMP& start = *pairs.front().group->start;
  bool is_open = false;
  for (const auto& [group, choice] : pairs) {
    if (group->is_space() || !choice || choice->length() == 0) return;
    is_open |= !has_clear_shape(*group) || is_other_shape(*group, *choice);
    for (const char16_t ch : choice->get_str()) {
      node = node->try_find_it(ch);
      if (!node) return;
    }
    if (node->ends_word() && is_open && !(offers_pairs && is_letter_to_pcc(group_between(start, group->end))))
      add_alternatives(*node, start, group->end);
  }
}

}  // namespace

bool has_clear_shape(const CLUMPGRP& group) {
  // Touching letters that pass for one are at 84 or more in 13 faces. The "d" of a French "dans" is at 40, and would
  // become "cl" to make a word.
  constexpr int max_clear_distance = 45;
  if (is_clearly_one_letter(group)) return true;
  if (group.flag(CLUMPGRP_FLAGS::chopped)) return false;  // half of an "o" is as clear a "c" as any
  const CLASS_CH* first = group.first_choice_of(CLASSIFIER_NAME::PCC);
  return first && !first->is_reject() && first->distance <= max_clear_distance;
}

CLASS_CH& offer_look_alike(CLUMPGRP& group, std::u16string_view text) {
  if (const auto present = std::ranges::find(group.choices, text, &CLASS_CH::get_str)) return *present;
  auto choice = std::make_unique<CLASS_CH>(CLASSIFIER_NAME::AMBI, worst_measured_distance, text);
  choice->set_flag(CLASS_CH_FLAGS::log_prob);
  choice->clp = unset_lp / CLASS_CH::lp_unit;
  return *insert_choice_into_poset(std::move(choice), group.choices);
}

CLASS_CH& correct_to(std::u16string_view text, CLUMPGRP& group) {
  CLASS_CH& choice = offer_look_alike(group, text);
  choice.set_flag(CLASS_CH_FLAGS::corrected);
  return choice;
}

void read_as(std::u16string_view text, GRPNCH& character, WORD_CH& word) {
  // A clear "m" is no "rn". One letter for one may differ in size alone, or by a mark that the classifiers overlook.
  const bool parts_letter = character.choice->length() == 1 && text.size() > 1;
  if (parts_letter && character.group->is_clear(character.choice->get_ch())) return;
  character.choice = &correct_to(text, *character.group);
  word.setup_str();
}

void ambig_set_lang(std::optional<LANGUAGES> language) {
  confusions = confusions_of(language);
  reading_confusions = reading_confusions_of(language);
  misspellings = misspellings_of(language);
  letter_confusions = letter_confusions_of(language);
  pair_confusions = pair_confusions_of(language);
}

void ambig_clear() {
  confusions.clear();
  reading_confusions.clear();
  misspellings.clear();
  letter_confusions.clear();
  pair_confusions.clear();
}

void ambig_best_path(const WORD_CH& reading) {
  for (const GRPNCH& pair : reading.pairs()) {
    if (!pair.group->is_space())
      walk(*pair.group, *confusions.get_head(), *pair.group->start, reading.pairs().back().group->end);
  }
  // The dictionaries lack many names, and would make others of them: "Petaling" would become "Retorting".
  const bool may_be_name = std::ranges::any_of(reading.string(), ChrUIsUpper);
  for (std::size_t i = 0; i < reading.pairs().size(); ++i) {
    follow_reading(reading.pairs().subspan(i), reading_confusions, false);
    if (!reading.from_dictionary()) follow_reading(reading.pairs().subspan(i), misspellings, false);
    if (may_be_name) continue;
    follow_reading(reading.pairs().subspan(i), letter_confusions, false);
    follow_reading(reading.pairs().subspan(i), pair_confusions, true);
  }
}

void ambig_try_every_position(CLUMP* first, const CLUMP* end) {
  for (CLUMP& clump : ClumpRun(first, end)) {
    for (CLUMPGRP& group : clump.groups) walk(group, *confusions.get_head(), clump, end);
  }
}

bool is_clear_capital(const CLUMPGRP& group) {
  constexpr std::array classifiers{CLASSIFIER_NAME::CSEL, CLASSIFIER_NAME::PCC, CLASSIFIER_NAME::ZPX};
  return std::ranges::any_of(std::u16string_view(u"HW"), [&](char16_t capital) {
    return std::ranges::all_of(classifiers, [&](CLASSIFIER_NAME classifier) {
      const CLASS_CH* first = group.first_choice_of(classifier);
      return first && latin_twin(first->get_ch()) == capital;
    });
  });
}

bool is_clearly_one_letter(const CLUMPGRP& group) {
  return group.is_clear_m() || group.pcc_is_sure_of(u'd') || group.pcc_is_sure_of(u'b') || group.pcc_is_sure_of(u'ñ') ||
         group.is_clear(u'ü');
}

}  // namespace zelk
