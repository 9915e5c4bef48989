// Text in the languages other than English: the whole sentences among the translated messages of LibreOffice, the one
// source of prose that Debian has for all of them.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "host/language/languages.h"
#include "training/corpus/font_catalogue.h"
#include "training/corpus/random.h"
#include "training/pages/rendered_page.h"
#include "training/pages/token_patterns.h"

namespace zelk::training {

// The languages of all script groups, but for English.
std::vector<LANGUAGES> translated_languages();

// Those of the fonts that have all the language's letters.
std::vector<FontEntry> fonts_for(LANGUAGES language, std::vector<FontEntry> fonts);

class TranslatedText {
 public:
  // Throws when the language's package is not installed.
  explicit TranslatedText(LANGUAGES language);

  LANGUAGES language() const { return language_; }

  // Paragraphs of about `length` characters in all, one a line, with figures, names and emphasis strewn in.
  // `english_share` of the words are English ones.
  std::u16string paragraphs(std::size_t length, float english_share, Random& random) const;
  std::u16string heading(Random& random) const;

 private:
  const std::u16string& telling_sentence(Random& random) const;
  std::u16string salted_sentence(float english_share, Random& random) const;
  std::u16string with_capitals(std::u16string word, std::size_t count = std::u16string::npos) const;

  LANGUAGES language_;
  std::vector<std::u16string> sentences_;
  std::vector<std::u16string> long_words_;
  std::vector<std::u16string> english_words_;
  std::optional<TokenPatterns> patterns_;
};

// A page of such text in a random design; the same seed gives the same page.
RenderedPage random_page(const TranslatedText& source, const std::vector<FontEntry>& fonts, std::uint64_t seed,
                         float severity = 1);

}  // namespace zelk::training
