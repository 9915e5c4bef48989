/*
 * Gathers sentences, words, patterns and listings from installed files and mixes them into random
 * passages. The constructor does all the reading and sorts what it finds into `Sources`: sentences
 * and a grammar for each language, with topics and listings shared by all. After that `passage`
 * only draws, choosing a listing, prose salted with fragments, or fragments arranged as on a
 * printed page. Sentences, patterns and listings are split by checksum into a learnt and a
 * held-out part, and the caller's `TextShare` sets how often each is drawn from.
 */
#include "training/look_alikes/practice_text.h"

#include <algorithm>
#include <array>
#include <filesystem>
#include <fstream>
#include <ranges>
#include <set>
#include <stdexcept>

#include "host/base/checksum.h"
#include "host/language/alphabets.h"
#include "host/language/character_classes.h"
#include "host/language/lexicon.h"
#include "training/corpus/alphabet.h"
#include "training/look_alikes/pattern_grammar.h"
#include "training/look_alikes/print_patterns.h"
#include "training/pages/message_catalogue.h"
#include "training/pages/token_patterns.h"
#include "training/pages/translated_text.h"

namespace zelk::training {
namespace {

using Texts = std::vector<std::u16string>;

constexpr std::string_view catalogues[] = {"basctl", "chart", "cnr", "cui", "dba", "editeng", "flt", "for",
                                           "pcr",    "rpt",   "sc",  "sca", "sd",  "sfx",     "sm",  "svt",
                                           "svx",    "sw",    "uui", "vcl", "wiz", "xsc",     "dkt"};
constexpr std::string_view prose_folders[] = {"/usr/share/games/fortunes", "/usr/share/games/fortunes/de",
                                              "/usr/share/games/fortunes/es"};
constexpr std::string_view licence_folder = "/usr/share/common-licenses";
// The directory iterators throw when a folder is missing, so a system with other releases of
// Python or Perl needs these paths changed.
constexpr std::string_view listing_folders[] = {"/usr/share/doc/python3.11/html/_sources",
                                                "/usr/lib/python3.11",
                                                "/usr/share/perl/5.36",
                                                "/usr/include/leptonica",
                                                "/usr/include/poppler",
                                                "/usr/include/eigen3",
                                                "/usr/include/gtest"};
// The empty entry lets in files without an extension, such as Eigen's header "Dense".
constexpr std::string_view listing_extensions[] = {"", ".h", ".txt", ".py", ".pm", ".pod"};
// The world's regions, languages and currencies, each with a name and most with a code.
constexpr std::string_view region_lists[] = {"3166-1", "3166-2", "4217", "639-3"};

// One in so many texts and patterns is kept for the pages.
constexpr std::uint32_t parts = 4;

// Leaves out what only a program understands.
std::u16string plain_message(std::string_view message) {
  // The key marks go first, so "~File" becomes "File". A sign of a placeholder then rejects the
  // whole message, as in "Page %1"; the empty result is dropped by the callers, who ask for more
  // than one character.
  std::u16string text = to_utf16(message);
  std::erase_if(text, [](char16_t c) { return c == u'~' || c == u'_'; });
  std::ranges::replace(text, u'\u00A0', u' ');
  std::ranges::replace(text, u'\u202F', u' ');
  const bool has_placeholder = text.find_first_of(u"%$<{#") != text.npos;
  return has_placeholder ? std::u16string() : text;
}

// Words that the dictionary reaches by random letters, so that rare ones come up as often as common ones.
struct WordPool {
  // In small letters. The constructor adds frequent words to them before they reach the grammar.
  Texts words;
  Texts names;
};

WordPool words_of(const std::string& data_folder, LANGUAGES language) {
  constexpr int wanted_words = 60000;
  const std::string path = data_folder + "/words-" + std::string(language_code(language)) + ".bin";
  const std::optional<Lexicon> lexicon = Lexicon::open(path);
  if (!lexicon) throw std::runtime_error("cannot read " + path);
  std::u16string letters = u"abcdefghijklmnopqrstuvwxyz";
  std::ranges::copy_if(own_characters(language), std::back_inserter(letters), ChrUIsAlpha);
  // Seeded with the language alone, so that the same dictionary gives the same words on each run.
  Random random(static_cast<std::uint64_t>(language));
  WordPool pool;
  // Ends after 1,200,000 walks at the latest, which a small dictionary needs. Names do not count
  // towards the goal, and the same word may come in more than once.
  for (int tries = 0; tries < 20 * wanted_words && std::ssize(pool.words) < wanted_words; ++tries) {
    std::u16string word;
    Lexicon::Node node = lexicon->root();
    // Each step chooses evenly among the letters that lead on, whatever number of words lies
    // behind them. At an entry of two letters or more the walk stops 4 times in 10 and otherwise
    // goes on, so that "car" does not bar the way to "carpet". Where no letter follows, it has to
    // stop.
    for (;;) {
      std::vector<std::pair<char16_t, Lexicon::Node>> next;
      for (const char16_t letter : letters)
        if (const auto following = lexicon->follow(node, letter)) next.emplace_back(letter, *following);
      if (next.empty()) break;
      const auto [letter, following] = random.pick(next);
      word += letter;
      node = following;
      if (lexicon->flags(node).bits() != 0 && word.size() > 1 && random.chance(0.4f)) break;
    }
    const EntryFlags flags = lexicon->flags(node);
    // An entry with both flags counts as a word and not as a name.
    if (flags.has(EntryFlag::lower_case)) {
      pool.words.push_back(std::move(word));
    } else if (flags.has(EntryFlag::capitalised)) {
      pool.names.push_back(capitalised(std::move(word)));
    }
  }
  return pool;
}

void add_frequent_words(const Texts& sentences, Texts& words) {
  // At most doubles the list. Words are drawn by their place in running text, so common ones are
  // added again and again, and later picks from the grammar favour them.
  const std::size_t wanted = 2 * words.size();
  Random random(0);
  for (int tries = 0; tries < 100'000 && words.size() < wanted && !sentences.empty(); ++tries) {
    const std::u16string& sentence = random.pick(sentences);
    // In "The blue cat", place 5 finds the space at 8 and gives "cat". Place 9 finds none, and
    // npos + 1 is 0, which gives "The"; its capital then rules it out, as a comma or a full stop
    // would.
    const std::size_t start = sentence.find(u' ', random.below(sentence.size())) + 1;  // wraps round to the first
    const std::u16string word = sentence.substr(start, sentence.find(u' ', start) - start);
    if (!word.empty() && std::ranges::all_of(word, ChrUIsLower)) words.push_back(word);
  }
}

// A file that cannot be opened gives no lines and no error.
Texts lines_of(const std::filesystem::path& path) {
  std::ifstream file(path);
  Texts lines;
  for (std::string line; std::getline(file, line);) lines.push_back(to_utf16(line));
  return lines;
}

// What stands behind that label in the lists of regions, such as "Iloilo" and "PH-ILI".
Texts region_entries(std::u16string_view label) {
  Texts entries;
  for (const std::string_view list : region_lists) {
    for (const std::u16string& line : lines_of("/usr/share/iso-codes/json/iso_" + std::string(list) + ".json")) {
      // Reads the JSON line by line and counts on one member to a line. The label includes the
      // opening quote of the value, and the last quote of the line closes it, so a comma behind it
      // falls away. As the label also begins with a quote, "name" does not match inside
      // "common_name".
      const std::size_t start = line.find(label);
      if (start != line.npos)
        entries.push_back(line.substr(start + label.size(), line.rfind(u'"') - start - label.size()));
    }
  }
  if (entries.empty()) throw std::runtime_error("the lists of regions are missing");
  return entries;
}

// Such as "getTagName".
void add_joined_names(std::u16string_view line, std::set<std::u16string>& names) {
  // Goes through the runs of letters and digits and keeps those where a capital directly follows a
  // small letter: "getTagName" is kept, "HTMLParser" is not. A line that begins with another sign
  // gives an empty first run, which is passed over.
  for (auto start = line.begin(); start != line.end();) {
    const auto end = std::find_if_not(start, line.end(), ChrUIsAlNum);
    const auto is_joint = [](char16_t a, char16_t b) { return ChrUIsLower(a) && ChrUIsUpper(b); };
    if (std::adjacent_find(start, end, is_joint) != end) names.emplace(start, end);
    start = std::find_if(end, line.end(), ChrUIsAlNum);
  }
}

// Blank lines are not filtered out: a line end at the very end of the patterns would add an empty
// pattern.
Texts pattern_lines(std::u16string_view patterns) {
  Texts lines;
  for (const auto line : std::views::split(patterns, u'\n')) lines.emplace_back(line.begin(), line.end());
  return lines;
}

}  // namespace

struct PracticeText::Sources {
  // Some of the texts are kept for the pages.
  struct Shared {
    Texts learnt;
    Texts held_out;

    void add(std::u16string text) {
      const auto* bytes = reinterpret_cast<const std::uint8_t*>(text.data());
      // The text alone decides, so equal texts land in the same part, in whatever order they are
      // read. A checksum of 30 gives 30 / 7 = 4 and 4 % 4 = 0, so the text is held out; 35 gives 5
      // and 1, so it is learnt.
      const bool holds_out = checksum_of({bytes, text.size() * sizeof(char16_t)}) / 7 % parts == 0;
      (holds_out ? held_out : learnt).push_back(std::move(text));
    }
    // Pages also have what the network knows, as real ones do.
    const std::u16string& pick(Random& random, TextShare share) const {
      // The network gets nothing held out as long as something is learnt, pages get it 7 times in
      // 10, and any other share 1 time in 4. If one part is empty the other steps in, so a single
      // text is enough to pick from.
      const float held_out_share = share == TextShare::network ? 0 : share == TextShare::pages ? 0.7f : 1.f / parts;
      const Texts& part = held_out.empty() || !random.chance(held_out_share) ? learnt : held_out;
      return random.pick(part.empty() ? held_out : part);
    }
  };

  struct Language {
    LANGUAGES code;
    Shared sentences;
    // The fields common to all languages, and the words and names of this one.
    PatternGrammar grammar;
  };
  explicit Sources(const std::string& data_folder);

  void add_prose(Shared& sentences) const;
  std::set<std::u16string> add_listings();  // returns the joined names in them
  const Shared& topic(Random& random, bool may_be_program) const;
  std::u16string patterned(const Language& language, const Shared& topic, Random& random, TextShare share) const;
  std::u16string prose(const Language& language, Random& random, TextShare share, bool may_be_program) const;

  std::vector<Language> languages;  // English is the first
  std::vector<Shared> topics;       // the first has what stands in any prose
  // Kept apart so that `topic` can leave them out.
  std::vector<Shared> program_topics;
  Shared listings;
};

// Runs of lines between blank ones.
void PracticeText::Sources::add_prose(Shared& sentences) const {
  // Lines are joined with spaces until a blank line, or the % between two fortunes, ends the
  // paragraph. Those of 20 characters or fewer are dropped, counting the space at the end.
  const auto add_file = [&](const std::filesystem::path& path) {
    std::u16string paragraph;
    for (const std::u16string& line : lines_of(path)) {
      const std::size_t start = line.find_first_not_of(u" \t");
      if (start == line.npos || line == u"%") {
        if (paragraph.size() > 20) sentences.add(std::move(paragraph));
        paragraph.clear();
      } else {
        paragraph += line.substr(start) + u' ';
      }
    }
  };
  // The .dat files beside the fortunes are binary indexes and not text.
  for (const std::string_view folder : prose_folders)
    for (const auto& entry : std::filesystem::directory_iterator(folder))
      if (entry.is_regular_file() && entry.path().extension() != ".dat" && entry.path().extension() != ".u8")
        add_file(entry.path());
  for (const auto& entry : std::filesystem::directory_iterator(licence_folder)) add_file(entry.path());
}

std::set<std::u16string> PracticeText::Sources::add_listings() {
  constexpr std::size_t lines_at_once = 12;
  std::set<std::u16string> joined_names;
  for (const std::string_view folder : listing_folders) {
    for (const auto& entry : std::filesystem::recursive_directory_iterator(folder)) {
      if (!entry.is_regular_file() || std::ranges::count(listing_extensions, entry.path().extension()) == 0) continue;
      std::u16string text;
      std::size_t count = 0;
      for (std::u16string line : lines_of(entry.path())) {
        // In a line of blanks alone nothing is found, and erasing up to npos empties it, so it is
        // skipped below.
        line.erase(0, line.find_first_not_of(u" \t"));
        std::erase(line, u'`');
        if (line.empty()) continue;
        add_joined_names(line, joined_names);
        text += line + u'\n';
        // A full block is handed over and an empty text begins the next. A file with 30 lines
        // gives two blocks and leaves out the last 6, though their joined names are still
        // gathered. Blocks do not run from one file into another.
        if (++count % lines_at_once == 0) listings.add(std::exchange(text, {}));
      }
    }
  }
  return joined_names;
}

PracticeText::Sources::Sources(const std::string& data_folder) {
  // Copied into each language below, so it has to be complete before that loop.
  PatternGrammar common;
  for (const PatternTopic& field : pattern_fields()) common.add(std::string(field.name), pattern_lines(field.patterns));
  common.add("region", region_entries(u"\"name\": \""));
  common.add("region code", region_entries(u"\"code\": \""));
  for (const PatternTopic& topic : pattern_topics()) {
    Shared& patterns = (topic.is_of_programs ? program_topics : topics).emplace_back();
    for (std::u16string& pattern : pattern_lines(topic.patterns)) patterns.add(std::move(pattern));
  }

  // "Ildikó" and "Ilkka" stand in texts of all languages, and begin like a word with an l.
  constexpr std::size_t names_of_start = 25;  // of a language
  Texts foreign_names;
  // English has to come first, because `languages.front()` below takes in English sentences while
  // another language is being read.
  std::vector<LANGUAGES> codes{LANGUAGES::english};
  std::ranges::copy(translated_languages(), std::back_inserter(codes));
  for (const LANGUAGES code : codes) {
    Language& language = languages.emplace_back(Language{.code = code, .sentences = {}, .grammar = common});
    if (code == LANGUAGES::english) add_prose(language.sentences);
    WordPool pool = words_of(data_folder, code);
    if (code != LANGUAGES::english) {
      for (const std::string_view name : catalogues)
        for (const Message& message : read_catalogue(code, name)) {
          if (std::u16string text = plain_message(message.translation); text.size() > 1)
            language.sentences.add(std::move(text));
          // The originals are taken along with one language only, or they would come in again with
          // every translation. By now the words of English have been gathered, so its frequent
          // words stem from the prose alone.
          if (code == LANGUAGES::german)
            if (std::u16string text = plain_message(message.original); text.size() > 1)
              languages.front().sentences.add(std::move(text));
        }
    }
    // Without names of its own, a language gets every tenth word with a capital, so that the
    // fields for names have patterns to offer.
    if (pool.names.empty())
      for (std::size_t index = 0; index < pool.words.size(); index += 10)
        pool.names.push_back(capitalised(pool.words[index]));
    // Comes after the sentences have been gathered and before the words go into the grammar. Only
    // learnt sentences are used, so the held-out ones lend it no words.
    add_frequent_words(language.sentences.learnt, pool.words);
    for (const std::u16string& word : pool.words) {
      language.grammar.add("word", word);
      if (word.size() <= 4) language.grammar.add("short word", word);
      language.grammar.add("Word", capitalised(word));
      language.grammar.add("WORD", in_capitals(word));
    }
    for (const std::u16string& name : pool.names) {
      language.grammar.add("Name", name);
      language.grammar.add("NAME", in_capitals(name));
    }
    // Up to 25 names for each start, so at most 50 from a language. A name with "Il" also begins
    // with "I" and may be taken twice.
    for (const std::u16string_view start : {u"I", u"Il"}) {
      const auto begins_so = [start](const std::u16string& name) { return name.starts_with(start); };
      std::ranges::copy(pool.names | std::views::filter(begins_so) | std::views::take(names_of_start),
                        std::back_inserter(foreign_names));
    }
  }
  const std::set<std::u16string> joined_names = add_listings();
  // Needs a second pass, since the foreign names are complete only when all languages have been
  // read.
  for (Language& language : languages) {
    language.grammar.add("Name", foreign_names);
    for (const std::u16string& name : joined_names) language.grammar.add("joinedName", name);
  }
}

const PracticeText::Sources::Shared& PracticeText::Sources::topic(Random& random, bool may_be_program) const {
  // One number runs over both lists: with 10 topics and 4 of programs, 12 means
  // `program_topics[2]`. Every topic is equally likely.
  const std::size_t number = random.below(topics.size() + (may_be_program ? program_topics.size() : 0));
  return number < topics.size() ? topics[number] : program_topics[number - topics.size()];
}

std::u16string PracticeText::Sources::patterned(const Language& language, const Shared& topic, Random& random,
                                                TextShare share) const {
  // Each call picks another pattern of the same topic, so fragments side by side are of one kind
  // but may differ in form.
  const auto fragment = [&] { return language.grammar.filled_in(topic.pick(random, share), random); };
  const auto word = [&] { return language.grammar.filled_in(u"{<word>|<word>|<Word>|<Name>}", random); };
  std::u16string text;
  const float arrangement = random.uniform();
  if (arrangement < 0.3f) {  // alone
    text = fragment();
  } else if (arrangement < 0.5f) {  // several beside each other
    // Space and comma stand here twice, which gives each of them 2 chances in 9.
    constexpr std::u16string_view separators[] = {u" ", u" ", u", ", u", ", u" / ", u"; ", u" - ", u" | ", u" · "};
    const std::u16string_view separator = random.pick(separators);
    text = fragment();
    for (int count = random.between(1, 4); count > 0; --count) text.append(separator).append(fragment());
  } else if (arrangement < 0.75f) {  // a table, or a list with leaders
    std::vector<std::u16string> columns;
    // The patterns are picked once and filled in anew for each row, so that a column keeps its
    // form while its contents change: ##.## may give 12.50 and then 73.08.
    for (int count = random.between(1, 3); count > 0; --count) columns.push_back(topic.pick(random, share));
    const bool has_labels = random.chance(0.4f);
    const std::u16string leader(random.chance(0.2f) ? random.between(3, 40) : 0, u'.');
    for (int rows = random.between(2, 8); rows > 0; --rows) {
      for (int words = has_labels ? random.between(1, 4) : 0; words > 0; --words) text += word() + u' ';
      if (!leader.empty()) text += leader + u' ';
      for (const std::u16string& column : columns) text += language.grammar.filled_in(column, random) + u' ';
      // Every row ends in a space, as there is at least one column, and that space becomes the
      // line end. The one after the last row is taken off below.
      text.back() = u'\n';
    }
    text.pop_back();
  } else {  // in a sentence
    // The two empty ends leave 2 in 7 of the fragments outside brackets without a sign behind
    // them.
    constexpr std::u16string_view ends[] = {u"", u"", u",", u".", u")", u";", u":"};
    for (int count = random.between(1, 3); count > 0; --count) text += word() + u' ';
    const bool is_in_brackets = random.chance(0.15f);
    text.append(is_in_brackets ? u"(" : u"").append(fragment());
    text.append(is_in_brackets ? u")" : random.pick(ends));
    for (int count = random.between(0, 4); count > 0; --count) text += u' ' + word();
  }
  if (random.chance(0.15f)) text = in_capitals(std::move(text));
  return text;
}

std::u16string PracticeText::Sources::prose(const Language& language, Random& random, TextShare share,
                                            bool may_be_program) const {
  constexpr float terms_share = 0.4f;
  // Half of the texts stay pure prose. In the others a fragment follows a word 8 times in 100, so
  // 100 words get about 8.
  const float salt = random.chance(0.5f) ? 0 : 0.08f;
  const bool is_shouted = random.chance(0.08f);
  std::u16string text;
  for (int count = random.between(1, 3); count > 0; --count) {
    for (const auto part : std::views::split(language.sentences.pick(random, share), u' ')) {
      // Paragraphs gathered from files end in a space, which leaves an empty last part; double
      // spaces do the same in the middle.
      if (part.empty()) continue;
      text.append(part.begin(), part.end()) += u' ';
      if (!random.chance(salt)) continue;
      // The first topic gets 40% outright and may also come up in the general draw.
      const Shared& patterns = random.chance(terms_share) ? topics.front() : topic(random, may_be_program);
      text += language.grammar.filled_in(patterns.pick(random, share), random) + u' ';
    }
  }
  if (!text.empty()) text.pop_back();
  return is_shouted ? in_capitals(std::move(text)) : text;
}

PracticeText::PracticeText(const std::string& data_folder) : sources_(std::make_unique<Sources>(data_folder)) {}
// Stands here, where `Sources` is complete, because a unique_ptr must know the whole type to
// delete it.
PracticeText::~PracticeText() = default;

std::u16string PracticeText::passage(Random& random, TextShare share) const {
  constexpr float english_share = 0.4f;
  const auto& languages = sources_->languages;
  // English is also among the languages of the second draw: with five of them it gets 0.4 + 0.6 /
  // 5 = 52%.
  return passage(random, share, random.chance(english_share) ? LANGUAGES::english : random.pick(languages).code);
}

std::u16string PracticeText::passage(Random& random, TextShare share, LANGUAGES code, bool may_be_program) const {
  constexpr float listing_share = 0.12f;
  constexpr float prose_share = 0.4f;
  const auto language = std::ranges::find(sources_->languages, code, &Sources::Language::code);
  if (language == sources_->languages.end()) throw std::logic_error("there is no practice text in this language");
  // Listings are kept for English. Where they are allowed they take 12%, prose 0.88 * 0.4 = 35%,
  // and arranged fragments the remaining 53%; elsewhere it is 40% prose and 60% fragments.
  if (may_be_program && code == LANGUAGES::english && random.chance(listing_share))
    return sources_->listings.pick(random, share);
  if (random.chance(prose_share)) return sources_->prose(*language, random, share, may_be_program);
  return sources_->patterned(*language, sources_->topic(random, may_be_program), random, share);
}

}  // namespace zelk::training
