/*
 * Fills a grammar with named fields and with words drawn from running text, and hands out makers,
 * functions that yield one entry at a call. column() settles how a column is written and returns a
 * maker that settles what stands in it. Sorts of free text are cut from the passages by phrase()
 * and prose(), the others are filled in from a pattern in the table of forms. few() draws a small
 * stock from such a column and repeats it. The makers of column() hold a pointer to the Entries
 * they came from, which must therefore outlive them.
 */
#include "training/columns/entries.h"

#include <algorithm>
#include <iterator>
#include <span>

#include "host/language/character_classes.h"
#include "host/language/is_one_of.h"

namespace zelk::training {
namespace {

// One way to write a sort of entry. Rows of the same sort are alternatives, of which column()
// picks one for a whole column.
struct Form {
  EntrySort sort;
  std::u16string_view pattern;  // see PatternGrammar
};

// clang-format off
constexpr std::pair<const char*, std::u16string_view> fields[] = {
    {"n", u"{~|~#|~#|~##|~##|~,###}"},
    {"Month", u"{January|February|March|April|May|June|July|August|September|October|November|December}"},
    {"Mon", u"{Jan|Feb|Mar|Apr|May|Jun|Jul|Aug|Sep|Oct|Nov|Dec}"},
    {"day", u"{~|1#|2#|30}"},
    {"mm", u"{0~|1{0|1|2}}"},
    {"year", u"{19##|20##|20{0|1|2}#}"},
    {"hour", u"{8|9|10|11|12|13|14|15|16|17|18|19|20}"},
    {"Place", u"{<Name>|<Name>|<Name>|<Name>|<Name>{ham|ton|ford|by|wick|field}|{North|South|East|West|New|Old|Great|St} <Name>|<Name> {Hill|Bridge|Cross|Green|upon Sea}}"},
    {"way", u"{Street|Road|Lane|Avenue|Close|Row|Hill|Square|Way}"},
    {"initial", u"{A|B|C|D|E|F|G|H|J|K|L|M|N|P|R|S|T|W}"},
};

// A sort that column() does not handle in its switch needs at least one row here, since it picks
// from the rows that match. A pattern given twice, as <Place> is, enters the draw twice. Names in
// angle brackets are the fields that the constructor adds, so a new name has to be added there,
// too.
constexpr Form forms[] = {
    {EntrySort::figure, u"{~|~#|~##}"},
    {EntrySort::figure, u"{~##|~,###|~#,###}"},
    {EntrySort::figure, u"{~##|~,###|~#,###|~##,###|(~,###)|–}"},
    {EntrySort::figure, u"{~##|~ ###|~# ###|~## ###}"},
    {EntrySort::figure, u"{~#|~##|~,###}.##"},
    {EntrySort::figure, u"{~|~#|~##}.##"},
    {EntrySort::figure, u"{~#|~##|~.###},##"},
    {EntrySort::figure, u"{~|~#}.#"},
    {EntrySort::figure, u"{0|0|~}.##{#|}"},
    {EntrySort::figure, u"{–|+|}{~|~#}.#"},
    {EntrySort::figure, u"{~|~#|~#} %"},
    {EntrySort::figure, u"{~|~#}.#%"},
    {EntrySort::figure, u"{£|$|€}{~|~#|~##}.##"},
    {EntrySort::figure, u"{~|~#}.## €"},
    {EntrySort::figure, u"{~|~#|~##|~.#} {kg|kg|m|km|ml|g|l|h|cm}"},
    {EntrySort::figure, u"{~#|~}.#±{0|~}.#"},
    {EntrySort::figure, u"<year>"},
    {EntrySort::figure, u"{~|~#|~##} {–|–|–|–|-} {~#|~##}"},
    {EntrySort::figure, u"{~|~#}.# – {~#}.#"},
    {EntrySort::figure, u"{~#|~##|~.#|~#.#}{||| H| L| *}"},
    {EntrySort::date, u"<day>/<mm>/<year>"},
    {EntrySort::date, u"<day> <Month> <year>"},
    {EntrySort::date, u"<day> <Month>"},
    {EntrySort::date, u"<day> <Mon> <year>"},
    {EntrySort::date, u"<Month> <day>, <year>"},
    {EntrySort::date, u"<day>.<mm>.<year>"},
    {EntrySort::date, u"<year>-<mm>-{0~|1#|2#}"},
    {EntrySort::date, u"{19##–20##|20##–20##|since 20##|until 19##}"},
    {EntrySort::date, u"{Mon|Tue|Wed|Thu|Fri|Sat|Sun}{day|} <day> <Mon>"},
    {EntrySort::date, u"{Monday|Tuesday|Wednesday|Thursday|Friday|Saturday|Sunday}"},
    {EntrySort::time, u"<hour>{:00|:15|:30|:45}"},
    {EntrySort::time, u"<hour>.{00|15|30|45}"},
    {EntrySort::time, u"{8|9|10}{:00|:30|} – {16|17|18}{:00|:30|}"},
    {EntrySort::time, u"{{8|9|10|11}–{12|17|18}|{8|9|10|11}–{12|17|18}|closed}"},
    {EntrySort::time, u"~:{0|1|2|3|4|5}# {am|pm}"},
    {EntrySort::name, u"<Name> <Name>"},
    {EntrySort::name, u"{<Name> <Name>|<Name> <Name>|<Name> <Name>-<Name>|<Name> {van|de|von} <Name>}"},
    {EntrySort::name, u"{Mr|Mrs|Ms|Dr|Prof.} {<initial>. |}<Name>"},
    {EntrySort::name, u"<Name>, <Name>"},
    {EntrySort::name, u"<initial>. {<initial>. |}<Name>"},
    {EntrySort::name, u"<Name>, <initial>.{ <initial>.|}"},
    {EntrySort::surname, u"<Name>"},
    {EntrySort::surname, u"{<Name>|<Name>|<Name> & <Name>|<Name> {Ltd|Inc.|& Sons|plc}}"},
    {EntrySort::place, u"<Place>"},
    {EntrySort::place, u"<Place>"},
    {EntrySort::place, u"{<Place>|<Place>, <Place>}"},
    {EntrySort::job, u"{Director|Head|Deputy head|Chair|Secretary|Clerk|Manager|Keeper}{ of <word>| of the <word>|}"},
    {EntrySort::job, u"{Teacher|Gardener|Driver|Nurse|Baker|Carpenter|Lawyer|Plumber|Pilot|Painter|Doctor|Tailor|Farmer|Editor|Cashier|Porter|Translator|Chemist|Senior <word> officer|<Word> assistant}"},
    {EntrySort::goods, u"<Word>{| <word>| <word>| and <word>| with <word>|, <word>}"},
    {EntrySort::goods, u"<Word> {<word>|<word> <word>|<word> with <word>|in <word> <word>|<word> and <word>}"},
    {EntrySort::goods, u"<word>{| <word>| <word>}"},
    {EntrySort::goods, u"{~##|~##|~} {g|ml|tbsp|cups} <word>{| <word>}"},
    {EntrySort::phone, u"0#### ######"},
    {EntrySort::phone, u"(0##) ### ####"},
    {EntrySort::phone, u"+~# ### ######"},
    {EntrySort::phone, u"~##-####"},
    {EntrySort::phone, u"{ext. |}~###"},
    {EntrySort::address, u"<word>{.<word>|}@<word>.{org|com|net|edu}"},
    {EntrySort::address, u"www.<word>{-<word>|}.{org|com|net|edu}"},
    {EntrySort::street, u"{~|~#|~##} <Name> <way>"},
    {EntrySort::street, u"<Place> {^^~ ~^^|^~# ~^^|#####}"},
    {EntrySort::street, u"{##### <Place>|~### <Place>}"},
    {EntrySort::code, u"^^-~###"},
    {EntrySort::code, u"^{~|~#|~##}"},
    {EntrySort::code, u"{~|~#}.{~|~#}{.~|}"},
    {EntrySort::code, u"~####{-#|}"},
    {EntrySort::code, u"^^^ ~##"},
    {EntrySort::value, u"{Yes|No|Yes|No|–}"},
    {EntrySort::value, u"{<Word>|<Word> <word>|None|Included|On request}"},
    {EntrySort::value, u"{good|fair|poor|very good}"},
    {EntrySort::value, u"{high|low|medium}"},
    {EntrySort::value, u"{A|B|C|D|x|–}"},
    {EntrySort::unit, u"{mg/l|g/l|mmol/l|mmol/l|U/l|%}"},
    {EntrySort::unit, u"{mg/dL|g/dL|µg/L|mmol/L|µmol/L|mm/h}"},
    {EntrySort::unit, u"{kg|kg|g|l|ml}"},
    {EntrySort::unit, u"{m|cm|mm|m²|km}"},
    {EntrySort::unit, u"{pcs|pcs|set|box|pair|each}"},
    {EntrySort::unit, u"{kWh|kWh|kW|days|hours|month}"},
    {EntrySort::unit, u"{EUR|EUR|USD|GBP|CHF}"},
    {EntrySort::word, u"<word>"},
    {EntrySort::word, u"<Word>"},
    {EntrySort::word, u"{<word>|<word>|to <word>|the <word>}"},
    {EntrySort::word, u"{<Word>|<Word>|<Word> <word>}"},
};
// clang-format on

bool is_mark(char16_t c) { return !ChrUIsAlNum(c); }

// A mark is whatever is neither letter nor digit, so spaces go as well. Marks inside the text
// stay: "(well, yes)." becomes "well, yes". Text that holds nothing but marks comes out empty,
// which phrase() has to deal with.
std::u16string without_marks_at_ends(std::u16string text) {
  while (!text.empty() && is_mark(text.back())) text.pop_back();
  // By now the text is empty or ends in a letter or digit, so the search stops before it could
  // erase what is wanted.
  text.erase(text.begin(), std::ranges::find_if_not(text, is_mark));
  return text;
}

}  // namespace

// Names come from the patterns of the running text, words from its passages. Both go into the
// grammar before a maker can ask for them.
Entries::Entries() {
  constexpr int names = 4000;
  // A fixed seed gives the same stock of names each time, so that a page hangs on its own seed
  // alone.
  Random random(0);
  for (const auto& [name, pattern] : fields) grammar_.add(name, pattern);
  for (int count = 0; count < names; ++count) grammar_.add("Name", text_.patterns().filled_in(u"N", random));
  // As often as in prose, so that common words prevail. Nobody puts "the" or "with" into a table.
  constexpr std::size_t shortest_word = 5;
  for (const std::u16string& passage : text_.passages()) {
    // A word counts only if a space follows it; the search for the next one starts behind that
    // space. Two spaces in a row give an empty word, which the test of length drops.
    for (std::size_t start = 0, end = 0; (end = passage.find(u' ', start)) != passage.npos; start = end + 1) {
      const std::u16string word = passage.substr(start, end - start);
      // One mark or capital is enough to drop a word, so "house," and "London" are left out while
      // "house" is taken. Names and ends of sentences thus stay out of the fields.
      if (word.size() < shortest_word || !std::ranges::all_of(word, ChrUIsLower)) continue;
      grammar_.add("word", word);
      grammar_.add("Word", capitalised(word));
    }
  }
}

// Starts at a word in the first two thirds of a passage, which leaves room for the words to come.
// From "the old mill stood by the river", a draw of 5 finds the space at 7 and starts at 8; two
// words then end at the space at 18, which gives "mill stood". Near the end of a passage there may
// be fewer words than asked for.
std::u16string Entries::phrase(int words, Random& random) const {
  const std::u16string& passage = random.pick(text_.passages());
  std::size_t start = passage.find(u' ', random.below(passage.size() * 2 / 3)) + 1;  // wraps round to the first word
  std::size_t end = start;
  // The search starts one further on, to get past the space found in the round before. If the
  // passage runs out, end is npos and substr() takes what is left.
  for (; words > 0 && end != passage.npos; --words) end = passage.find(u' ', end + 1);
  const std::u16string text = without_marks_at_ends(passage.substr(start, end - start));
  // A stretch of marks alone, such as a dash between spaces, would leave nothing, so a word stands
  // in and the phrase is not empty.
  return text.empty() ? u"so" : text;
}

// Takes sentences from the start of a passage drawn by lot, and draws another passage when one
// does not hold enough. At least one sentence must be asked for, since the last character is taken
// off at the end.
std::u16string Entries::prose(int sentences, Random& random) const {
  constexpr std::size_t longest = 200;
  std::u16string text;
  while (sentences > 0) {
    const std::u16string& passage = random.pick(text_.passages());
    for (std::size_t start = 0, end = 0; start < passage.size() && sentences > 0; start = end) {
      // A full stop with a space ends a sentence, and both stay with it, so that the next can be
      // joined on without a space of its own. An abbreviation such as "Mr. " ends one as well.
      end = passage.find(u". ", start);
      end = end == passage.npos ? passage.size() : end + 2;
      // Passes over the long sentence but not the rest of the passage: the loop still moves start
      // to end.
      if (end - start > longest) continue;
      text += passage.substr(start, end - start);
      --sentences;
    }
  }
  text.pop_back();
  return with_typographic_marks(text);
}

// Two generators are at work: the one given here decides what a whole column has in common, the
// one given to the maker decides the single entry. So a column of dates keeps to one pattern while
// the days differ.
Entries::Maker Entries::column(EntrySort sort, Random& random) const {
  // Makes a maker that draws the number of words anew at each call. It is local, so the makers
  // below copy it by [=]; a reference would dangle once column() returns.
  const auto words = [this](int least, int most) {
    return [=, this](Random& random) { return phrase(random.between(least, most), random); };
  };
  switch (sort) {
    case EntrySort::label:
      return [=](Random& random) { return capitalised(words(1, 3)(random)) + u':'; };
    case EntrySort::phrase:
      // Drawn once for the column, so that either each of its phrases begins with a capital or
      // none is given one.
      if (random.chance(0.5F)) return [=](Random& random) { return capitalised(words(1, 6)(random)); };
      return words(1, 5);
    case EntrySort::clause:
      return words(4, 14);
    case EntrySort::sentence:
      return [this](Random& random) { return prose(1, random); };
    case EntrySort::sentences:
      return [this](Random& random) { return prose(random.between(1, 4), random); };
    case EntrySort::question:
      return [=](Random& random) { return capitalised(words(3, 9)(random)) + u'?'; };
    default:
      break;
  }
  std::vector<std::u16string_view> patterns;
  for (const Form& form : forms)
    if (form.sort == sort) patterns.push_back(form.pattern);
  // The view points into the constant table, so the maker may keep it without copying the text.
  const std::u16string_view pattern = random.pick(patterns);
  return [=, this](Random& random) { return grammar_.filled_in(pattern, random); };
}

// Draws two to five entries of one form and repeats them in any order. Equal entries may be drawn,
// so there can be fewer different ones. The maker owns a copy of the list and, unlike those of
// column(), no longer needs the Entries.
Entries::Maker Entries::few(EntrySort sort, Random& random) const {
  const Maker any = column(sort, random);
  std::vector<std::u16string> few;
  std::generate_n(std::back_inserter(few), random.between(2, 5), [&] { return any(random); });
  return [few](Random& random) { return random.pick(few); };
}

}  // namespace zelk::training
