#include "host/language/own_spelling.h"

#include <algorithm>
#include <string_view>

#include "host/language/alphabets.h"
#include "host/language/character_classes.h"
#include "host/language/is_one_of.h"

namespace zelk {
namespace {

using namespace std::string_view_literals;

// In Bulgarian a "ь" stands before an "о" only. Elsewhere it is the "ъ" of "към" in small print.
void spell_bulgarian(std::u16string& text) {
  for (std::size_t i = 0; i < text.size(); ++i) {
    const char16_t next = i + 1 < text.size() ? text[i + 1] : u' ';
    if (text[i] == u'ь' && next != u'о') text[i] = u'ъ';
    if (text[i] == u'Ь' && next != u'О') text[i] = u'Ъ';
  }
}

// The dots of "її", another word for "her", run into each other. No other word is made of such letters alone. In longer
// words, an "і" that ends them after a vowel is an "ї", as in "події", and so is that of "поїзд", a listed word.
void spell_ukrainian(const KnownWords& known, std::u16string& text) {
  constexpr std::u16string_view vowels = u"аеєиіїоуюя";
  for (std::size_t i = 2; i < text.size(); ++i) {
    const bool ends = i + 1 == text.size() || !ChrUIsAlNum(text[i + 1]);
    if (!ends || !is_one_of(text[i - 1], vowels) || !ChrUIsAlpha(text[i - 2])) continue;
    if (text[i] == u'1') {
      std::size_t start = i;
      while (start > 0 && ChrUIsAlpha(text[start - 1])) --start;
      const std::u16string word = text.substr(start, i - start);
      if (known.in_own_script(word) || !known.in_own_script(word + u'ї')) continue;
    } else if (!is_one_of(text[i], u"ії")) {
      continue;
    }
    text[i] = u'ї';
    if (text[i - 1] == u'ї') text[i - 1] = u'і';
  }
  for (std::size_t i = 1; i + 1 < text.size(); ++i) {
    if (text[i] != u'і' || !is_one_of(ChrUConv2Lower(text[i - 1]), vowels) || !ChrUIsAlpha(text[i + 1])) continue;
    std::size_t start = i;
    while (start > 0 && ChrUIsAlpha(text[start - 1])) --start;
    std::size_t end = i;
    while (end < text.size() && ChrUIsAlpha(text[end])) ++end;
    std::u16string word = text.substr(start, end - start);
    if (known.in_own_script(word)) continue;
    word[i - start] = u'ї';
    if (known.in_own_script(word)) text[i] = u'ї';
  }
  for (std::size_t i = 0; i + 1 < text.size(); ++i) {
    const bool begins = i == 0 || !ChrUIsAlNum(text[i - 1]);
    const bool ends = i + 2 == text.size() || !ChrUIsAlNum(text[i + 2]);
    if (!begins || !ends || !is_one_of(text[i], u"іїІЇ") || !is_one_of(text[i + 1], u"ії")) continue;
    if (!is_one_of(text[i], u"їЇ") && text[i + 1] != u'ї') continue;
    text[i] = ChrUIsUpper(text[i]) ? u'Ї' : u'ї';
    text[i + 1] = u'ї';
  }
}

// No Russian word begins with "зт", and the "н. э." of "до н. э." and "в. н. э." is an era. Elsewhere, "н. з." is a
// reserve.
void spell_russian(std::u16string& text) {
  for (std::size_t i = 0; i + 1 < text.size(); ++i) {
    const bool begins = i == 0 || !ChrUIsAlNum(text[i - 1]);
    if (!begins || text[i] != u'з') continue;
    const std::u16string_view before = std::u16string_view(text).substr(0, i);
    const bool is_era = text[i + 1] == u'.' && (before.ends_with(u"до н. ") || before.ends_with(u". н. "));
    if (text[i + 1] == u'т' || is_era) text[i] = u'э';
  }
}

// No Greek word has an "l", and in worn sans serif print an omicron passes for a sigma: "στοlχεία" and "τσ" are
// "στοιχεία" and "το".
void spell_greek(const KnownWords& known, std::u16string& text) {
  for (std::size_t start = 0; start < text.size();) {
    std::size_t end = start;
    while (end < text.size() && ChrUIsAlpha(text[end])) ++end;
    std::u16string word = text.substr(start, end - start);
    const auto latin_letters = std::ranges::count_if(word, is_latin_letter);
    if (latin_letters < std::ssize(word) && latin_letters == std::ranges::count(word, u'l')) {
      std::ranges::replace(word, u'l', u'ι');
      for (std::size_t i = 1; i < word.size() && !known.in_own_script(word); ++i) {
        if (word[i] != u'σ') continue;
        for (const char16_t omicron : u"οόσ"sv) {
          word[i] = omicron;
          if (known.in_own_script(word)) break;
        }
      }
      text.replace(start, end - start, word);
    }
    start = end + 1;
  }
}

}  // namespace

void settle_spelling(LANGUAGES language, const KnownWords& known, std::u16string& text) {
  if (language == LANGUAGES::greek) spell_greek(known, text);
  if (language == LANGUAGES::bulgarian) spell_bulgarian(text);
  if (language == LANGUAGES::russian) spell_russian(text);
  if (language == LANGUAGES::ukrainian) spell_ukrainian(known, text);
}

}  // namespace zelk
