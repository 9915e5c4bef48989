// The vote that compares a word's stems with those usual in its family. Stems are in pixels, and one more or less is
// within the noise of the print. Ink is in percent of the letters' boxes.

#include <algorithm>
#include <cstdlib>

#include "engine/style/letters/letter_traits.h"
#include "engine/style/weight/word_votes.h"

namespace zelk::style {
namespace {

constexpr std::size_t max_doubted_words = 1024;

void count_in(std::span<int> bins, int value) {
  if (value < std::ssize(bins)) ++bins[value];
}

// Answers the bold words that are to be checked. Headings are not, nor is the page number.
std::vector<int> count_family_words(WordContext& context) {
  std::vector<int> doubted;
  for (int index = 0; index < context.count(); ++index) {
    const GalleyWord& word = context.words[index];
    FamilyWords& family = context.families[context.family_of(word)];
    count_in(word.is_bold() ? family.bold_stems : family.regular_stems, word.stem);
    if (!word.is_bold()) count_in(family.regular_inks, word.ink);

    if (index + 1 == context.count() && word_count_digits(word) == word.length()) continue;
    ++family.total;
    if (word.is_bold() && !word.flags.has(WordFlag::bold_by_line) && doubted.size() < max_doubted_words &&
        context.family_height(word) < context.state.heading_type()) {
      doubted.push_back(index);
      ++family.doubted;
    }
  }
  return doubted;
}

bool is_thicker_than_usual(const GalleyWord& word, const FamilyWords& family) {
  const int stem = family.regular_stem();
  const int ink = first_maximum(std::span(family.regular_inks).first(family.regular_stems.size()));
  return stem >= 3 && word.stem > stem + 1 && word.ink > ink - 5;
}

// The family's "bold" words are no thicker than its regular ones, or so little and so many that it is uneven printing.
bool has_one_weight(const FamilyWords& family, bool is_tiny) {
  const int regular = family.regular_stem();
  const int bold = first_maximum(family.bold_stems);
  if (regular == 0 || bold == 0 || family.doubted >= 7 * family.total / 10) return false;
  if (bold <= regular) return family.total > 20;
  return bold == regular + 1 && family.total > 40 && family.doubted > (is_tiny ? 20 : 35) * family.total / 100;
}

bool has_usual_stem(const GalleyWord& word, const FamilyWords& family) {
  const int usual = family.regular_stem();
  const bool usual_prevails = family.regular_stems[usual] >= (family.total < 20 ? 5 : 4) * family.total / 10;
  const bool is_common = sum_of_bins(family.regular_stems, word.stem, word.stem) > std::min(family.total / 10, 15);
  return std::abs(word.stem - usual) < 2 && usual_prevails && (is_common || (word.stem > 0 && word.stem <= usual));
}

// Capitals, italics and a "y" with serifs leave much of their boxes empty, whatever their weight.
bool has_misleading_ink(const GalleyWord& word) {
  if (word.letters.front().is_italic()) return true;
  int capitals = 0;
  int serif_ys = 0;
  for (const GalleyLetter& letter : word.letters) {
    capitals += is_upper(letter.code) && !letter.flags.has(EntryFlag::small_capitals);
    serif_ys += letter.code == 'y' && letter.attributes.has(LetterStyle::serif);
  }
  return word.length() >= 3 ? std::max(capitals, serif_ys) > word.length() / 2 : serif_ys == 1;
}

bool has_usual_ink(const GalleyWord& word, const FamilyWords& family) {
  constexpr int reach = 5;
  return word.alphanumerics >= 2 &&
         sum_of_bins(family.regular_inks, word.ink - reach, word.ink + reach) > family.total / 3;
}

bool is_of_regular_weight(const WordContext& context, int index) {
  const GalleyWord& word = context.words[index];
  const FamilyWords& family = context.families[context.family_of(word)];
  const bool is_tiny = context.family_height(word) <= context.state.tiny_type();
  // So many marks are no accident, except in tiny type and in a row of capital "I"s.
  const bool is_well_marked = word.bold_marked > 7 || (word.bold_marked >= 5 && word.bold_marked == word.length());
  if (word.stem > family.regular_stem() + 1) return false;
  if (is_well_marked && word_count_capital_i(word) < 4 && !is_tiny) return false;

  if (word.stem > 0 && has_one_weight(family, is_tiny)) return true;
  if (context.is_in_table(word) && word_count_digits(word) > word.length() / 2) return false;
  if (has_usual_stem(word, family)) return true;
  const auto both_are_bold = [](const GalleyWord& a, const GalleyWord& b) { return a.is_bold() && b.is_bold(); };
  return !context.surroundings_are(index, both_are_bold) && !has_misleading_ink(word) && has_usual_ink(word, family);
}

}  // namespace

void stem_mode_vote(WordContext& context) {
  const std::vector<int> doubted = count_family_words(context);
  for (GalleyWord& word : context.words) {
    const int family = context.family_of(word);
    if (!word.is_bold() && family != 0 && is_thicker_than_usual(word, context.families[family])) vote_bold(word);
  }
  for (const int index : doubted) {
    if (is_of_regular_weight(context, index)) vote_regular(context.words[index]);
  }
}

}  // namespace zelk::style
