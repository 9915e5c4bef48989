/*
 * Turns a list of words into lexicon entries and compiles them. Listed words are respelt, filtered
 * and then expanded by language into variants with their own flags, while the words picked by hand
 * go straight to the expansion. All of them collect in one vector, which is checked for spellings
 * the format cannot hold before it is compiled.
 */
#include "training/dictionary/dictionary_compiler.h"

#include <algorithm>
#include <ranges>
#include <stdexcept>
#include <utility>

#include "host/language/alphabets.h"
#include "host/language/character_classes.h"
#include "host/language/is_one_of.h"
#include "host/language/utf8.h"
#include "training/dictionary/own_words.h"

namespace zelk::training {
namespace {

using Entries = std::vector<LexiconEntry>;

constexpr std::size_t shortest_listed_word = 3;

// Before these a lone stroke is the pronoun, and not a one.
constexpr std::u16string_view words_after_pronoun_i =
    u"agree already also always am ask asked became began believe believed bought brought call called came can can't "
    u"cannot come could couldn't dare decided did didn't do don't doubt even ever expect fear feel felt find forget "
    u"found gave get give go got guess had hadn't hate have haven't hear heard held hope imagine intend just keep "
    u"kept knew know learned leave left like liked live lived look looked love loved made make may mean meant met "
    u"might must need never noticed now often once only ought promise put ran read realized really received remember "
    u"replied said sat saw say see seem sent shall should shouldn't soon speak spoke started still stood suppose "
    u"suspect take tell thank then think thought told took tried trust try turned understand used walked want wanted "
    u"was wasn't went were will wish won't wonder would wouldn't write wrote";

template <class Visit>
void for_each_word_in(std::u16string_view list, Visit visit) {
  // Exactly one space must part the words, since two in a row would yield an empty word.
  for (const auto word : std::views::split(list, u' ')) visit(std::u16string(word.begin(), word.end()));
}

// The word machine adds possessives itself.
bool is_wanted(std::u16string_view word) {
  // "don't" passes, while "it" is too short, "dog's" is a possessive and "e.g" has a full stop.
  return word.size() >= shortest_listed_word && !word.ends_with(u"'s") &&
         std::ranges::all_of(word, [](char16_t ch) { return ChrUIsAlpha(ch) || is_one_of(ch, u"'-·"); });
}

// The lists differ in their apostrophes, and in Romanian's commas and cedillas.
std::u16string in_engine_spelling(std::u16string word) {
  for (char16_t& ch : word) ch = is_one_of(ch, u"’ʼ") ? u'\'' : with_cedilla(ch);
  return word;
}

// Russian print mostly leaves the dots off the ё.
void add_without_dots(LexiconEntry entry, Entries& entries) {
  // The entry is a copy, so "ещё" stays in the dictionary and "еще" joins it with the same flags.
  if (!is_one_of(u'ё', entry.spelling)) return;
  std::ranges::replace(entry.spelling, u'ё', u'е');
  entries.push_back(std::move(entry));
}

// French and Spanish print often leaves the accents off capitals.
void add_unaccented_capitals(LexiconEntry entry, Entries& entries) {
  const auto strip = [](char16_t& ch) {
    const char16_t plain = ch == u'ñ' ? ch : U2I(ch).base;
    // Tells whether the letter changed, and leaves it plain either way.
    return std::exchange(ch, plain) != plain;
  };
  // The first letter alone comes first: "été" gives "eté", not for lower case, and then "ete" for
  // upper case only. "école" needs just the first of these, because its other letters are plain.
  if (strip(entry.spelling[0])) entries.push_back({entry.spelling, entry.flags.without(EntryFlag::lower_case)});
  bool stripped = false;
  // Every letter has to be stripped, which the |= ensures; a || would stop at the first change.
  for (char16_t& ch : entry.spelling) stripped |= strip(ch);
  if (stripped) entries.push_back({entry.spelling, EntryFlag::upper_case});
}

void add_oe_ligature(LexiconEntry entry, Entries& entries) {
  for (const char16_t* spelt_out : {u"oeu", u"oei"}) {
    const std::size_t at = entry.spelling.find(spelt_out);
    // "coeur" adds "cœur" and "oeil" adds "œil"; the spelt-out word stays as well.
    if (at != std::u16string::npos) entries.push_back({entry.spelling.replace(at, 2, u"œ"), entry.flags});
  }
}

// Only nouns combine, or small words would be glued to their neighbours. Some take an "s" when they do.
void let_noun_compound(LexiconEntry& entry, Entries& entries) {
  constexpr const char16_t* endings_with_link[] = {u"ung", u"heit", u"keit", u"schaft", u"ion", u"tät", u"arbeit"};
  const bool is_noun = entry.flags.has(EntryFlag::capitalised) && !entry.flags.has(EntryFlag::lower_case);
  // Short nouns such as "Ei" arrive through the hand-picked words, and are kept from combining
  // here.
  if (!is_noun || entry.spelling.size() < shortest_listed_word) return;
  entry.flags.set(EntryFlag::compounds);
  if (std::ranges::any_of(endings_with_link,
                          [&](const char16_t* ending) { return entry.spelling.ends_with(ending); })) {
    // "Zeitung" adds "Zeitungs", which carries no flag but the one for compounds.
    entries.push_back({entry.spelling + u's', EntryFlag::compounds});
  }
}

void add_word(LANGUAGES language, std::u16string_view word, Entries& entries) {
  for (LexiconEntry& entry : entries_for(word, language)) {
    // Marks forms such as "l'" and "qu'", going by the last character alone.
    entry.flags.set(EntryFlag::elided, language != LANGUAGES::english && word.ends_with(u'\''));
    if (language == LANGUAGES::french) add_oe_ligature(entry, entries);
    if (language == LANGUAGES::russian) add_without_dots(entry, entries);
    if (language == LANGUAGES::french || language == LANGUAGES::spanish) add_unaccented_capitals(entry, entries);
    if (language == LANGUAGES::german) let_noun_compound(entry, entries);
    // Must come last: the helpers copy the entry or change its flags, and the move empties it.
    entries.push_back(std::move(entry));
  }
}

}  // namespace

Lexicon compile_dictionary(LANGUAGES language, std::span<const std::u16string> words) {
  Entries entries;
  for (const std::u16string& listed : words) {
    // Respelling comes before the filter, which knows only the straight apostrophe.
    if (const std::u16string word = in_engine_spelling(listed); is_wanted(word)) add_word(language, word, entries);
  }
  // These skip both the filter, which would drop "a" and "e.g", and the respelling, so they must
  // already be in the engine's spelling.
  for_each_word_in(own_words(language), [&](const std::u16string& word) { add_word(language, word, entries); });
  if (language == LANGUAGES::english) {
    for_each_word_in(words_after_pronoun_i, [&](const std::u16string& word) {
      add_word(language, word, entries);
      // A further entry with only this flag, beside the ordinary ones that add_word() makes even
      // if the list lacks the word.
      entries.push_back({word, EntryFlag::follows_pronoun_i});
    });
  }
  // Checked beforehand so that the error can name the word.
  const auto unfit = std::ranges::find_if_not(entries, Lexicon::can_hold, &LexiconEntry::spelling);
  if (unfit != entries.end()) throw std::runtime_error("a dictionary cannot hold " + to_utf8(unfit->spelling));
  return Lexicon::compile(std::move(entries));
}

}  // namespace zelk::training
