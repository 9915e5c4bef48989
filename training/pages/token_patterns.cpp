/*
 * Expands patterns into made-up names, numbers, codes, addresses and table cells. In a pattern 9
 * is a figure from 1 to 9, # any figure, A and a a random letter of that case, and N a name;
 * braces hold alternatives that are copied as they stand, angle brackets name a field, and other
 * characters stand for themselves. The kind of token selects a table, from which a pattern is
 * picked at random. filled_in and field call each other, so a field may consist of further fields.
 * The object holds only its words and names; the random source is the caller's.
 */
#include "training/pages/token_patterns.h"

#include <algorithm>
#include <span>
#include <stdexcept>

#include "host/language/character_classes.h"
#include "training/corpus/alphabet.h"

namespace zelk::training {
namespace {

// clang-format off
constexpr std::u16string_view name_patterns[] = {
    u"N", u"N", u"N", u"N", u"N", u"N", u"N N", u"N N", u"N,", u"N,", u"N.", u"N;", u"A. N", u"A. A. N", u"N's", u"(N)",
    u"N-N", u"N—N", u"N*", u"{Mr|Mrs|Dr|St}. N", u"{Mc|Mac|De|O'}N", u"AAA", u"AAAA", u"A.A.", u"(A.A.)", u"&", u"O N",
    u"N & {Co.|Sons}",
};

// Repeated entries come up more often, here and in the other tables. A 0 stands for itself, so 90
// gives round numbers from 10 to 90.
constexpr std::u16string_view reference_patterns[] = {
    u"<year>", u"<year>", u"<year>,", u"<year>,", u"<year>.", u"<year>;", u"(<year>)", u"<year>-9#", u"<year>–<year>",
    u"9, <year>", u"9#, <year>,", u"1#, <year>.", u"9", u"9#", u"1#", u"9##", u"1##", u"90", u"900", u"9,000",
    u"90,000", u"9,###", u"9#{th|st|d|nd}", u"1#{th}", u"{p.|No.|Fig.|vol.|ch.} 9#", u"{p.|pp.} 9##,", u"{pp.} 9#–9##",
    u"[9]", u"(9)", u"(a)", u"9#a", u"9.", u"§ 9#", u"9#°", u"£9#", u"$9##", u"9{s.} 9{d.}", u"<roman>", u"<roman>.",
    u"<roman>,", u"<small roman>.", u"9<fraction>", u"<fraction>", u"<fraction> {in.}",
    u"9<fraction> {x|×|by} 9#<fraction>", u"9#\"", u"{&c.|i.e.|e.g.,|viz.,|etc.}",
};

// Braces shield signs that would otherwise be expanded: without them the a of am would become a
// random letter.
constexpr std::u16string_view figure_patterns[] = {
    u"9", u"9#", u"9##", u"20##", u"19##,", u"9,###", u"<amount>", u"<amount>", u"$<amount>", u"$<amount>",
    u"{€|£|$|¥}<amount>", u"{€|£}<amount>", u"(<amount>)", u"-<amount>", u"$9.##", u"$9#.#", u"$9,###,###", u"9.#",
    u"9#.#%", u"9.##%", u"9#%", u"<amount>%", u"0.###", u".##", u"9#-9#", u"9#–9#", u"20##–20##", u"20##-1#-##",
    u"9/9#/##", u"0#/1#/20##", u"9#.0#.20##", u"9#:##", u"9:## {am|pm|a.m.|PM}", u"0#:##:##", u"9##-####",
    u"(9##) 9##-####", u"+9# 9## ######", u"9#{mm|kg|m|k|GB|ml|x}", u"9.#{m|bn|x|V}", u"9#°{C|F}",
    u"9 {+|×|-|/} 9 = 9#", u"{<|>|~|±|#}9#", u"9.9.9", u"9.9(a)", u"9#-<word>", u"•", u"–", u"–", u"-",
    u"<word>/<word>", u"N{®|™}", u"© 20##", u"9½", u"{Q}9",
};

constexpr std::u16string_view code_patterns[] = {
    u"<code>", u"<code>", u"<code>", u"<code>", u"<code>", u"<code>", u"<code>", u"<code>", u"A-9#", u"AA-9##",
    u"AAA-#####", u"9#-A", u"9AA#", u"A9# 9AA", u"{#}9####", u"<hex>", u"<hex>-<hex>", u"{0x|#}<hex>", u"{v}9.#.##",
    u"9.9#.#", u"9##.9#.#.9#", u"<WORD>-9#", u"N-9###", u"AA## #### ####", u"9##-#-####-####-#", u"AAA/<year>/0##",
    u"(<code>)",
};

// No pattern of this kind holds a space: salted_passage may put a single typewriter mark before an
// address, and its effect ends at the first space.
constexpr std::u16string_view address_patterns[] = {
    u"<user>@<host>", u"<user>@<host>", u"<user>@<host>", u"<user>@<host>", u"{<}<user>@<host>{>}", u"N.N@<host>",
    u"{www}.<host>", u"{http|https}://<host>/<path>", u"{http|https}://{www}.<host>/<path>/",
    u"{http|https|ftp}://<part>.<host>/<path>.<extension>", u"{https}://<host>/~<part>/<path>",
    u"{https}://N.<host>/<path>?<part>=9##&a=<part>", u"{http|https}://AAAA.<host>/<part>=N", u"<host>",
    u"/{usr|etc|home|var|tmp|opt}/<path>", u"{~|.|..}/<path>.<extension>",
    u"{C|D}:\\<Word>\\<part>\\<part>.<extension>", u"<part>.<extension>", u"<word>_<word>_20##.<extension>",
    u"<Word>-9#.<extension>", u"@<user>",
};

// These must be free of spaces for the same reason. A bar splits alternatives only inside braces;
// elsewhere it is printed.
constexpr std::u16string_view identifier_patterns[] = {
    u"<part>_<part>", u"<part>_<part>_<part>", u"<WORD>_<WORD>", u"<word><Word>", u"<Word><Word>", u"<part>()",
    u"<part>.<part>(a)", u"<part>[{i|0|1|j}]", u"--<word>", u"--<word>-<word>=9", u"-a", u"$<WORD>", u"\\<word>",
    u"<part>|<part>", u"|", u"||", u"<part>::<part>", u"a{->|<-|=|*|^|+}a", u"{<}<word>{>}", u"*.<extension>",
    u"<part>9", u"<part>9()",
};

// N/A has to stand in braces, or N would turn into a name and A into a random letter.
constexpr std::u16string_view cell_patterns[] = {
    u"9", u"9", u"9#", u"9##", u"9,###", u"9#,###", u"9##,###", u"$9,###", u"$ 9##", u"(9##)", u"(9.#)", u"9#.#",
    u"9##.#", u"9.##", u"0.###", u"9#%", u"9.#%", u"9#.#%", u"-9.#", u"+9.##", u"20##", u"20##-0#-1#", u"9#a", u"$9.##",
    u"$9#.##", u"<amount>", u"<amount>", u"<amount>", u"{$|€|£}<amount>", u"9,###.#", u"<code>", u"<code>", u"AA-9##",
    u"A", u"N", u"<Word>", u"{—|–|-}", u"{N/A|Yes|No|n/a}",
};

// Fields that are patterns themselves.
struct Synonym {
  std::u16string_view name;
  std::u16string_view pattern;
};
// field picks among the entries that share a name. Three of the six for path contain path again,
// so about half the time it goes one step deeper, and it ends sooner or later.
constexpr Synonym synonyms[] = {
    {u"year", u"1{5|6|7|7|8|8|8|8|9|9|0|1|2|4}##"},
    {u"fraction", u"{½|½|½|¼|¼|¾|¾|⅛|⅜|⅝|⅞}"},
    {u"extension", u"{txt|pdf|html|html|htm|php|png|jpg|csv|xml|doc|xlsx|c|h|py|sh|log|zip|tar.gz|conf|json}"},
    {u"host", u"<part>.{com|com|com|com|org|org|net|edu|gov|io|de|co.uk|ac.at|info}"},
    {u"user", u"<part>"}, {u"user", u"a<part>"}, {u"user", u"a{.|_|-}<part>"}, {u"user", u"<part>{.|.|_}<part>"},
    {u"user", u"<part>9#"},
    {u"path", u"<part>"}, {u"path", u"<part>/<path>"}, {u"path", u"<part>{-|_|.}<part>"}, {u"path", u"<Word>"},
    {u"path", u"{9|20##|9.#|AAA}/<path>"}, {u"path", u"{bin|doc|src|lib|en|pub|wiki|index}/<path>"},
    {u"amount", u"#.##"}, {u"amount", u"9#.##"}, {u"amount", u"9##.##"}, {u"amount", u"9,###.##"},
    {u"amount", u"9#,###.##"}, {u"amount", u"9#.{00|50|99|95}"},
};
// clang-format on

std::span<const std::u16string_view> patterns_of(TokenKind kind) {
  switch (kind) {
    case TokenKind::name:
      return name_patterns;
    case TokenKind::reference:
      return reference_patterns;
    case TokenKind::figure:
      return figure_patterns;
    case TokenKind::code:
      return code_patterns;
    case TokenKind::address:
      return address_patterns;
    case TokenKind::identifier:
      return identifier_patterns;
    default:
      return cell_patterns;
  }
}

// Skips a random number of alternatives, then cuts at the next bar. am|pm|a.m. has two bars, so 0
// to 2 are skipped; after two, no bar is left and the rest, a.m., is taken whole. Text without a
// bar comes back unchanged.
std::u16string_view one_of(std::u16string_view texts, Random& random) {
  for (auto skipped = random.below(std::ranges::count(texts, u'|') + 1); skipped > 0; --skipped)
    texts.remove_prefix(texts.find(u'|') + 1);
  return texts.substr(0, texts.find(u'|'));
}

// Takes 0 to 59, the reach of the two arrays; 0 gives an empty text. For 47, 47 / 10 = 4 gives xl
// and 47 % 10 = 7 gives vii.
std::u16string small_roman_numeral(int number) {
  constexpr std::u16string_view tens[] = {u"", u"x", u"xx", u"xxx", u"xl", u"l"};
  constexpr std::u16string_view units[] = {u"", u"i", u"ii", u"iii", u"iv", u"v", u"vi", u"vii", u"viii", u"ix"};
  return std::u16string(tens[number / 10]).append(units[number % 10]);
}

// Characters may repeat, and one that is listed twice comes up twice as often.
std::u16string drawn_from(std::u16string_view characters, int count, Random& random) {
  std::u16string text;
  while (std::ssize(text) < count) text += random.pick(characters);
  return text;
}

}  // namespace

std::u16string in_capitals(std::u16string text) {
  std::ranges::transform(text, text.begin(), ChrUConv2Upper);
  return text;
}

std::u16string capitalised(std::u16string text) {
  if (!text.empty()) text[0] = ChrUConv2Upper(text[0]);
  return text;
}

// The words must include one of six letters or more, as made_up_word searches until it finds one.
// The names may be empty.
TokenPatterns::TokenPatterns(std::vector<std::u16string> words, std::vector<std::u16string> names)
    : words_(std::move(words)), names_(std::move(names)) {}

// The view points into a constant table, so callers may keep it, as RunningText::table does.
std::u16string_view TokenPatterns::pattern(TokenKind kind, Random& random) { return random.pick(patterns_of(kind)); }

std::u16string TokenPatterns::filled_in(std::u16string_view pattern, Random& random) const {
  constexpr int letters = 26;
  std::u16string text;
  for (std::size_t at = 0; at < pattern.size(); ++at) {
    const char16_t c = pattern[at];
    if (c == u'{' || c == u'<') {
      // The first closing sign counts, so brackets of one kind cannot be nested. Each must be
      // closed, since the scan goes on from there.
      const std::size_t end = pattern.find(c == u'{' ? u'}' : u'>', at);
      const std::u16string_view inside = pattern.substr(at + 1, end - at - 1);
      text += c == u'{' ? std::u16string(one_of(inside, random)) : field(inside, random);
      at = end;
    } else if (c == u'N') {
      text += proper_name(random);
    } else if (c == u'#' || c == u'9') {
      // As 9 never gives 0, a number that starts with it has no leading zero: 9## lies between 100
      // and 999.
      text += random.between(c == u'#' ? u'0' : u'1', u'9');
    } else {
      text += c == u'A' || c == u'a' ? c + random.below(letters) : c;
    }
  }
  return text;
}

std::u16string TokenPatterns::field(std::u16string_view name, Random& random) const {
  if (name == u"word") return word_of_at_least(3, random);
  if (name == u"Word") return capitalised(word_of_at_least(3, random));
  if (name == u"WORD") return in_capitals(word_of_at_least(3, random));
  if (name == u"part") return random.chance(0.7f) ? word_of_at_least(3, random) : made_up_word(random);
  if (name == u"code") return code(random);
  // An even number of digits, from 4 to 10, as whole bytes have.
  if (name == u"hex") return drawn_from(u"0123456789abcdef", 2 * random.between(2, 5), random);
  // The logarithmic scale favours small numbers: 1 to 6 is as wide on it as 6 to 36.
  if (name == u"small roman") return small_roman_numeral(static_cast<int>(random.log_uniform(1, 60)));
  if (name == u"roman") return in_capitals(field(u"small roman", random));

  std::vector<std::u16string_view> patterns;
  for (const Synonym& synonym : synonyms)
    if (synonym.name == name) patterns.push_back(synonym.pattern);
  // A misspelt field name shows only when its pattern is drawn.
  if (patterns.empty()) throw std::logic_error("no field is called " + to_utf8(name));
  return filled_in(random.pick(patterns), random);
}

std::u16string TokenPatterns::word_of_at_least(std::size_t letters, Random& random) const {
  for (;;)
    if (const std::u16string& word = random.pick(words_); word.size() >= letters) return word;
}

// The start of one word and the end of another: it can be pronounced, but no dictionary has it.
std::u16string TokenPatterns::made_up_word(Random& random) const {
  // With at least 6 letters in both words, cuts of up to 4 and 5 letters always fit. The first 3
  // letters of garden and the last 4 of thunder give garnder.
  constexpr std::size_t long_word = 6;
  std::u16string word = word_of_at_least(long_word, random);
  word.resize(random.between(2, 4));
  const std::u16string ending = word_of_at_least(long_word, random);
  return word + ending.substr(ending.size() - random.between(2, 5));
}

// A made-up name is one slip away from a common word more often than a real one is.
std::u16string TokenPatterns::proper_name(Random& random) const {
  // The test for an empty list comes first, so that nothing is picked from it. Even with names at
  // hand, about a third are made up.
  return names_.empty() || random.chance(0.35f) ? capitalised(made_up_word(random)) : random.pick(names_);
}

// Runs of capitals and of figures by turns. Who designs a code mostly keeps clear of I and O.
std::u16string TokenPatterns::code(Random& random) const {
  // The second set lists E, I, O and S twice and so favours them.
  const std::u16string_view capitals = random.chance(0.7f) ? u"ABCDEFGHJKLMNPQRSTUVWXYZ" : u"ABCDEEFGHIILMNOOPRSSTUVW";
  // Three codes in ten have no separators; in the others each gap between runs gets one with a
  // chance of 0.8.
  const float parted_share = random.chance(0.3f) ? 0 : 0.8f;
  std::u16string text;
  bool in_letters = random.chance(0.7f);
  for (int runs = random.between(2, 4); runs > 0; --runs, in_letters = !in_letters) {
    // Unlike a number that starts with 9 in a pattern, a run of figures may begin with 0, which is
    // listed twice.
    text += in_letters ? drawn_from(capitals, random.between(1, 3), random)
                       : drawn_from(u"00123456789", random.between(1, 5), random);
    // Only between runs, so that no code ends in a separator. Three runs may give KR-0415B.
    if (runs > 1 && random.chance(parted_share)) text += random.pick(std::u16string_view(u"------//__."));
  }
  return text;
}

}  // namespace zelk::training
