// The two votes that compare a word with the words next to it in its line.

#include <algorithm>
#include <cstdlib>

#include "engine/style/letters/letter_traits.h"
#include "engine/style/weight/word_votes.h"

namespace zelk::style {
namespace {

// Ink, in percent of the letters' boxes.
constexpr int dark_headline_letter = 50;
constexpr int dark_initial = 40;
constexpr int min_bold_ink = 45;
constexpr int min_bold_ink_of_display_type = 30;
// By which two words may differ that have one weight...
constexpr int like_ink = 8;
constexpr int hardly_darker = 9;
// ...and a bold word from those around it, if its stems are no thicker, and if they are.
constexpr int clearly_darker = 10;
constexpr int darker_and_thicker = 5;

bool is_short_letter(Ravlin code) { return is_among(code, "acemnorsuvwxz"); }
bool is_long_letter(Ravlin code) { return is_upper(code) || is_among(code, "bdfghijklpqty"); }

bool is_huge(const GalleyLetter& letter, const BoldPassState& state) {
  if (is_long_letter(letter.code)) return letter.height > state.huge_letter();
  return is_short_letter(letter.code) && letter.height > state.display_type();
}

bool is_huge_word(const GalleyWord& word, const BoldPassState& state) {
  const auto huge =
      std::ranges::count_if(word.letters, [&](const GalleyLetter& letter) { return is_huge(letter, state); });
  return huge >= std::max(1, word.length() / 2);
}

// The letters of a headline are too few and too large for the histograms.
bool big_letter_bold_vote(const WordContext& context, int index) {
  GalleyWord& word = context.words[index];
  const auto is_huge_and_dark = [&](const GalleyLetter& letter) {
    const bool is_bar = is_single_stem(letter.code) && letter.attributes.has(LetterStyle::sans_serif);
    return !is_bar && is_huge(letter, context.state) && letter.ink_share >= dark_headline_letter;
  };
  const bool is_dark_initial = context.is_drop_capital(index) && word.letters.front().ink_share > dark_initial;
  if (!is_dark_initial && std::ranges::count_if(word.letters, is_huge_and_dark) < 2) return false;
  vote_bold(word);
  return true;
}

bool has_like_ink(const GalleyWord& word, int ink) { return std::abs(word.ink - ink) < like_ink; }

// Between a bold and a regular word, thick stems decide; thin ones say too little.
bool is_like_bold_neighbours(const WordContext& context, int index) {
  constexpr int thick_stem = 7;  // pixels
  const GalleyWord& word = context.words[index];
  const auto is_like_all = [&](int ink) { return has_like_ink(word, ink) || is_huge_word(word, context.state); };
  if (const GalleyWord* other = context.partner_of(index)) {
    return other->is_bold() && other->length() >= std::max(2, word.length() - 3) && is_like_all(other->ink);
  }
  const auto references = context.references_of(index);
  if (!references) return false;
  const auto& [first, second] = *references;
  if (first.is_bold() && second.is_bold()) return is_like_all((first.ink + second.ink) / 2);

  const auto sides_with = [&](const GalleyWord& bold, const GalleyWord& regular) {
    return bold.is_bold() && bold.stem >= thick_stem && bold.stem <= word.stem && bold.stem - 1 > regular.stem &&
           has_like_ink(word, bold.ink);
  };
  return sides_with(first, second) || sides_with(second, first);
}

// One or two letters are too few to measure.
bool is_short_word_among_bold(const WordContext& context, int index) {
  const GalleyWord& word = context.words[index];
  if (word.alphanumerics < 1 || word.alphanumerics > 2 || word_count_digits(word) > 0) return false;
  const auto is_telling = [](const GalleyWord& other) { return other.is_bold() && other.length() >= 2; };
  return context.surroundings_are(
      index,
      [&](const GalleyWord& nearer, const GalleyWord& further) { return is_telling(nearer) && further.is_bold(); },
      [&](const GalleyWord& before, const GalleyWord& after) { return is_telling(before) && is_telling(after); });
}

bool is_sign_of_bold_amount(const WordContext& context, int index) {
  const GalleyWord& word = context.words[index];
  if (word.length() != 1 || word_count_dollars(word) != 1 || index + 1 == context.count()) return false;
  return context.words[index + 1].is_bold() && word_count_digits(context.words[index + 1]) > 0;
}

// A line that is bold but for one word is bold throughout: if that word is not much lighter, or the line is long.
void vote_with_rest_of_line(const WordContext& context, int index) {
  constexpr int words_of_long_line = 5;
  // In percent of ink. A single other word is a weaker witness.
  constexpr int max_lighter = 10;
  constexpr int max_lighter_than_one = 5;
  GalleyWord& word = context.words[index];
  const Words line = context.line_around(index);
  const int others = static_cast<int>(line.size()) - 1;
  if (others == 0 || word.is_bold() || count_bold(line) != others) return;
  int ink = -word.ink;
  for (const GalleyWord& other : line) ink += other.ink;
  ink /= others;

  const bool is_alike = others == 1
                            ? word.ink >= ink - max_lighter_than_one && word.bold_marked == word.alphanumerics / 2
                            : word.ink >= ink - max_lighter;
  if (is_alike) {
    vote_bold(word);
  } else if (others >= words_of_long_line) {
    vote_bold(word);
    word.flags.set(WordFlag::bold_by_line);
  }
}

// In large type, a word that is not clearly darker than the ten words of its family around it.
bool is_thin_in_context(const WordContext& context, int index) {
  constexpr int reach = 5;
  const GalleyWord& word = context.words[index];
  if (context.family_height(word) <= context.state.large_type()) return false;
  KnownMean ink, stem;
  int window = 0;
  int bold = 0;
  for (const int step : {-1, 1}) {
    for (int i = index + step; i >= 0 && i < context.count() && std::abs(i - index) <= reach; i += step) {
      const GalleyWord& other = context.words[i];
      if (context.family_of(other) != context.family_of(word)) break;
      ink.add(other.ink);
      stem.add(other.stem);
      bold += other.is_bold();
      ++window;
    }
  }
  const bool stands_out = word.ink > ink.value() + (word.stem > stem.value() + 1 ? darker_and_thicker : clearly_darker);
  return !stands_out && 3 * bold < window && word.bold_marked != word.alphanumerics;
}

bool is_no_darker_than_neighbours(const WordContext& context, int index) {
  const GalleyWord& word = context.words[index];
  const auto is_as_dark = [&](const GalleyWord& other) { return other.ink + hardly_darker >= word.ink; };
  if (const GalleyWord* other = context.partner_of(index)) {
    const int shorter_by =
        word.starts_line() ? word.alphanumerics - other->alphanumerics : word.length() - other->length();
    return !other->is_bold() && !(shorter_by > 3 && other->stem < word.stem) && is_as_dark(*other);
  }
  const auto references = context.references_of(index);
  if (!references) return false;
  const auto& [first, second] = *references;
  if (word.starts_line() || word.ends_line() || index + 1 == context.count()) {
    return !first.is_bold() && !second.is_bold() && is_as_dark(first);
  }
  return !context.words[index - 1].is_bold() && !context.words[index + 1].is_bold() && is_as_dark(first) &&
         is_as_dark(second);
}

bool is_false_lone_bold(const WordContext& context, int index) {
  const GalleyWord& word = context.words[index];
  // The boxes of italic letters are wide, so that even bold ones have little ink.
  const bool is_thick_italic = word.is_italic() && word.alphanumerics >= 5 && word.bold_marked > 0 &&
                               word.stem > context.families[context.family_of(word)].regular_stem() + 1;
  if (context.is_drop_capital(index) || is_thick_italic) return false;
  if (is_thin_in_context(context, index)) return true;
  if (word.bold_marked > 4) return false;

  const auto neither_is_bold = [](const GalleyWord& a, const GalleyWord& b) { return !a.is_bold() && !b.is_bold(); };
  if (word.alphanumerics == 1 && context.surroundings_are(index, neither_is_bold)) return true;
  return (word.length() == 1 && word_count_ones(word) == 1) || is_no_darker_than_neighbours(context, index);
}

}  // namespace

void neighbour_bold_vote(WordContext& context) {
  for (int index = 0; index < context.count(); ++index) {
    GalleyWord& word = context.words[index];
    const bool is_display_type = context.state.analysis.group(word.group).tall_height > context.state.display_type();
    const int min_ink = is_display_type ? min_bold_ink_of_display_type : min_bold_ink;
    if (word.is_bold() || (word.alphanumerics >= 2 && word.ink < min_ink)) continue;
    if (big_letter_bold_vote(context, index)) continue;
    if (is_like_bold_neighbours(context, index)) vote_bold(word);
    if (is_short_word_among_bold(context, index)) vote_bold(word);
    if (is_sign_of_bold_amount(context, index)) vote_bold(word);
    vote_with_rest_of_line(context, index);
  }
}

void isolated_bold_vote(WordContext& context) {
  for (int index = 0; index < context.count(); ++index) {
    if (context.words[index].is_bold() && is_false_lone_bold(context, index)) vote_regular(context.words[index]);
  }
}

}  // namespace zelk::style
