/*
 * Turns the translated messages of a language into random prose and headings for rendered pages.
 * The constructor filters the messages into whole sentences and gathers lower-case words for
 * headings and fill-ins; after that the object is only read, and chance comes from the caller's
 * `Random`. A paragraph is a run of sentences, salted with figures, names, English words, capitals
 * and emphasis. Salted sentences end in a space, which is what a paragraph's line break replaces.
 */
#include "training/pages/translated_text.h"

#include <algorithm>
#include <ranges>
#include <stdexcept>

#include "host/language/alphabets.h"
#include "host/language/character_classes.h"
#include "host/language/is_one_of.h"
#include "training/corpus/alphabet.h"
#include "training/corpus/typeface.h"
#include "training/pages/markup.h"
#include "training/pages/message_catalogue.h"

namespace zelk::training {
namespace {

constexpr const char* catalogue_names[] = {"chart", "cui", "dba", "sc", "sd", "sfx", "svt", "svx", "sw", "uui", "wiz"};

// For `TokenPatterns`, whose own lists are English.
constexpr std::u16string_view strewn_patterns[] = {
    u"N",    u"N",          u"N",    u"N,",   u"(N)",   u"«N»",  u"N-N",   u"9",  u"9#", u"9##", u"1###",
    u"20##", u"9#.0#.20##", u"9#,#", u"9# %", u"9#:##", u"(9#)", u"9#–9#", u"N;", u"N!", u"N?"};

// Leaves out labels, and messages with placeholders.
bool is_sentence(const Message& message) {
  // Counted in UTF-8 bytes, so a Greek or Cyrillic sentence passes with about half as many letters
  // as a Latin one.
  constexpr std::size_t fewest_bytes = 30;
  const std::string& text = message.translation;
  return text.size() > fewest_bytes && (text.ends_with('.') || text.ends_with('?')) && text != message.original;
}

// One foreign character rejects the whole sentence. A line break is not among the signs either, so
// an accepted sentence never splits a paragraph.
bool is_plainly_written(LANGUAGES language, std::u16string_view sentence) {
  return std::ranges::all_of(sentence, [&](char16_t ch) {
    const bool is_plain = ChrUIsAlNum(ch) || is_one_of(ch, u" .,;:!?()/-–—'’\"„“”«»·");
    return is_plain && in_alphabet(language, with_cedilla(ch));
  });
}

std::vector<std::u16string> words_of(std::u16string_view sentence) {
  std::vector<std::u16string> words;
  for (const auto word : std::views::split(sentence, u' '))
    if (!word.empty()) words.emplace_back(word.begin(), word.end());
  return words;
}

// A word with a comma or full stop attached is passed over. Repeats stay in, which makes frequent
// words more likely to be picked.
void collect_words(std::u16string_view sentence, std::size_t shortest, std::vector<std::u16string>& words) {
  for (std::u16string& word : words_of(sentence))
    if (word.size() >= shortest && std::ranges::all_of(word, ChrUIsAlpha)) words.push_back(std::move(word));
}

}  // namespace

std::vector<LANGUAGES> translated_languages() {
  std::vector<LANGUAGES> languages;
  for (const ScriptGroup group : script_groups) std::ranges::copy(languages_of(group), std::back_inserter(languages));
  std::erase(languages, LANGUAGES::english);
  return languages;
}

std::vector<FontEntry> fonts_for(LANGUAGES language, std::vector<FontEntry> fonts) {
  std::u16string letters = language == LANGUAGES::romanian ? u"șț" : u"";
  std::ranges::copy_if(own_characters(language), std::back_inserter(letters), ChrUIsAlpha);
  std::erase_if(fonts, [&](const FontEntry& font) {
    const Typeface& typeface = Typeface::named(font.name);
    const auto is_drawn = [&](char16_t letter) { return typeface.glyph({&letter, 1}) != nullptr; };
    return font.ascii_only || !std::ranges::all_of(letters, is_drawn);
  });
  return fonts;
}

TranslatedText::TranslatedText(LANGUAGES language) : language_(language) {
  constexpr std::size_t shortest_long_word = 6;
  constexpr std::size_t shortest_english_word = 3;
  for (const char* name : catalogue_names) {
    for (const Message& message : read_catalogue(language, name)) {
      if (!is_sentence(message)) continue;
      std::u16string sentence = to_utf16(message.translation);
      // No-break spaces have to become plain ones first: the check below would reject them, and
      // `words_of` splits at plain spaces alone.
      std::ranges::replace_if(
          sentence, [](char16_t ch) { return is_one_of(ch, u"\u00A0\u202F"); }, u' ');
      if (!is_plainly_written(language, sentence)) continue;
      collect_words(sentence, shortest_long_word, long_words_);
      // For a Latin script the list of English words stays empty, and `salted_sentence` then
      // ignores its `english_share`.
      if (!is_latin(script_group_of(language)))
        collect_words(to_utf16(message.original), shortest_english_word, english_words_);
      sentences_.push_back(std::move(sentence));
    }
  }
  // Has to come before the patterns are made, which want small letters. It also drops sentence
  // openers and names, so that `heading` can set the case itself.
  std::erase_if(long_words_, [](const std::u16string& word) { return std::ranges::any_of(word, ChrUIsUpper); });
  patterns_.emplace(long_words_, std::vector<std::u16string>{});
}

// Greek words in capitals go without their accents.
std::u16string TranslatedText::with_capitals(std::u16string word, std::size_t count) const {
  // Only for more than one capital: "ώρα" becomes "ΩΡΑ" in full, but "Ώρα" with a `count` of 1.
  const bool drops_accents = language_ == LANGUAGES::greek && count > 1;
  for (char16_t& ch : word | std::views::take(std::min(count, word.size()))) {
    if (drops_accents && U2I(ch).accent == AccentMark::acute) ch = U2I(ch).base;
    // Turkish pairs "i" with "İ" and "ı" with "I", so its "i" cannot take the usual capital.
    ch = language_ == LANGUAGES::turkish && ch == u'i' ? u'İ' : ChrUConv2Upper(ch);
  }
  return word;
}

// Of a few sentences, the one richest in accents and special letters. In plain prose an "æ" or an "ő" is so rare that
// the classifiers' verdicts on it would be judged by a handful.
const std::u16string& TranslatedText::telling_sentence(Random& random) const {
  constexpr int candidates = 3;
  const auto share_of_special = [](const std::u16string& sentence) {
    return 1.0 * std::ranges::count_if(sentence, [](char16_t ch) { return ch > u'z' && ChrUIsAlpha(ch); }) /
           sentence.size();
  };
  const std::u16string* best = &random.pick(sentences_);
  // In other scripts nearly every letter comes after "z", so the comparison would tell nothing.
  if (!is_latin(script_group_of(language_))) return *best;
  for (int count = 1; count < candidates; ++count) {
    const std::u16string& other = random.pick(sentences_);
    if (share_of_special(other) > share_of_special(*best)) best = &other;
  }
  return *best;
}

std::u16string TranslatedText::salted_sentence(float english_share, Random& random) const {
  constexpr float salt = 0.07f;
  constexpr float capitalised_share = 0.04f;
  const bool is_shouted = random.chance(0.04f);
  // The chance for each word: about 6 sentences in 100 are emphasised throughout, the others in
  // about 2 words of 100.
  const float emphasis = random.chance(0.06f) ? 1 : 0.02f;
  std::u16string text;
  for (const std::u16string& word : words_of(telling_sentence(random))) {
    if (!text.empty() && random.chance(salt)) text += patterns_->filled_in(random.pick(strewn_patterns), random) + u' ';
    if (!english_words_.empty() && random.chance(english_share)) text += random.pick(english_words_) + u' ';
    // The result of `chance` serves as the count: true capitalises the first letter, false none.
    const std::u16string cased =
        is_shouted ? with_capitals(word) : with_capitals(word, random.chance(capitalised_share));
    text += (random.chance(emphasis) ? emphasis_mark + cased + emphasis_mark : cased) + u' ';
  }
  return text;
}

// Whole sentences are added until `length` is reached, so the text may overshoot by most of one.
// At a chance of 0.2 for a line break, a paragraph averages five sentences.
std::u16string TranslatedText::paragraphs(std::size_t length, float english_share, Random& random) const {
  std::u16string text;
  while (text.size() < length) {
    text += salted_sentence(english_share, random);
    if (random.chance(0.2f)) text.back() = u'\n';
  }
  return text;
}

std::u16string TranslatedText::heading(Random& random) const {
  const std::size_t capitals = random.chance(0.5f) ? std::u16string::npos : 1;
  std::u16string text = with_capitals(random.pick(long_words_), capitals);
  for (int count = random.between(1, 2); count > 0; --count)
    text += u' ' + with_capitals(random.pick(long_words_), capitals);
  return text;
}

RenderedPage random_page(const TranslatedText& source, const std::vector<FontEntry>& fonts, std::uint64_t seed,
                         float severity) {
  constexpr std::size_t more_than_fits = 12'000;
  // All draws come from this one generator in the order design, title, text. An added or moved
  // draw changes the pages that seeds give.
  Random random(seed);
  PageDesign design = random_design(fonts, random, severity);
  if (random.chance(0.6f)) design.title = source.heading(random);
  return render_page(source.paragraphs(more_than_fits, 0, random), design);
}

}  // namespace zelk::training
