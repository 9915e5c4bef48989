/*
 * Lays a random number of passages under each other at one random width, then in about half of the
 * pages changes or drops single characters. Wrapping comes first, so mistakes can also fall on
 * hyphens and line ends. Every choice is drawn from the caller's Random in turn, so an added or
 * moved draw changes the pages that follow.
 */
#include "training/look_alikes/worn_text.h"

#include <algorithm>

#include "host/language/character_classes.h"

namespace zelk::training {
namespace {

// Breaks lines at spaces, and now and then within a long word.
void append_wrapped(std::u16string& page, std::u16string_view passage, std::size_t width, Random& random) {
  constexpr float hyphenated_share = 0.3f;
  constexpr std::size_t shortest_part = 3;
  std::size_t line_start = page.size();
  std::size_t word_start = page.size();
  for (const char16_t ch : passage) {
    page += ch;
    if (ch == u'\n') line_start = word_start = page.size();
    if (ch == u' ') word_start = page.size();
    // A word that alone fills the line has no space before it to break at, so it runs on past the
    // width.
    if (page.size() - line_start <= width || word_start == line_start) continue;
    const bool can_part = page.size() - word_start > shortest_part && ChrUIsLower(page.back());
    if (can_part && random.chance(hyphenated_share)) {
      page += u"-\n";
      line_start = word_start = page.size();
    } else {
      // Here word_start lies past line_start, so the character before it is a space, and turning
      // it into a line end keeps the length of the page.
      page[word_start - 1] = u'\n';
      line_start = word_start;
    }
  }
}

// The first character is what the page holds, the second what is read for it, so a pair works one
// way: ec turns e into c.
constexpr std::u16string_view misreadings[] = {u"ec", u"ce", u"S5", u"5S", u"B8", u"8B", u"Z2", u"2Z", u"G6",  u"6G",
                                               u",.", u".,", u"hb", u"nu", u"un", u"ao", u"ti", u"ft", u"vy",  u"aä",
                                               u"D0", u"QO", u"3B", u"4A", u"7T", u"gq", u"9g", u"i1", u"tl",  u"]1",
                                               u"/l", u"!l", u"-—", u"rn", u"mn", u"wv", u":;", u"'‘", u"*\"", u"C0"};

std::u16string with_mistakes(std::u16string_view page, float share, Random& random) {
  std::u16string text;
  for (const char16_t ch : page) {
    if (!random.chance(share)) {
      text += ch;
      continue;
    }
    // Of the characters hit, a quarter gain a space after them, 15% become some character of the
    // page, 40% are misread and 20% are lost. A space that is hit is lost whatever the draw. A
    // misread character without a pair stays as it is.
    const float kind = random.uniform();
    if (kind < 0.25f && ch != u' ') {
      text.append({ch, u' '});
    } else if (kind < 0.4f && ch != u' ') {
      text += random.pick(page);
    } else if (kind < 0.8f && ch != u' ') {
      const auto* found = std::ranges::find(misreadings, ch, [](std::u16string_view pair) { return pair[0]; });
      text += found == std::end(misreadings) ? ch : (*found)[1];
    }  // else it is lost
  }
  return text;
}

}  // namespace

std::u16string worn_page(const PracticeText& source, TextShare share, Random& random) {
  const std::size_t width = random.between(20, 100);
  std::u16string page;
  for (int count = static_cast<int>(random.log_uniform(1, 40)); count > 0; --count) {
    append_wrapped(page, source.passage(random, share), width, random);
    // After a space the next passage goes on along the same line, but append_wrapped counts its
    // width afresh, so that line can exceed the width.
    page += random.chance(0.1f) ? u' ' : u'\n';
  }
  page.pop_back();
  return random.chance(0.5f) ? page : with_mistakes(page, random.log_uniform(0.003f, 0.06f), random);
}

}  // namespace zelk::training
