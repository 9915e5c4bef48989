// Sums up the letters of a word, and casts the votes on it.

#include "engine/style/letters/galley_word.h"

#include <algorithm>
#include <cstdlib>

#include "engine/style/letters/letter_traits.h"

namespace zelk::style {
namespace {

void count_alphanumeric(GalleyWord& word, const GalleyLetter& letter) {
  ++word.alphanumerics;
  word.capitals += is_upper(letter.code);
  word.s_count += letter.code == 's';
  word.bold_marked += letter.is_bold();
  word.recognised_bold += letter.attributes.has(LetterStyle::bold);
  word.bold_evidence += letter.flags.has(EntryFlag::bold_evidence);
  word.regular_resistance += letter.flags.has(EntryFlag::regular_evidence);
  word.italic_candidates += letter.italic_state.has(ItalicMark::candidate);
  word.upright_letters += letter.italic_state.has(ItalicMark::upright);
  // A letter without a height must not pull the minimum down to 0. If no letter has one, the word
  // keeps the starting value of 2048.
  if (letter.height > 0) word.min_height = std::min(word.min_height, letter.height);
  word.max_height = std::max(word.max_height, letter.height);
}

int mean_ink_of(std::span<const GalleyLetter> word) {
  int sum = 0;
  int count = 0;
  for (const GalleyLetter& letter : word) {
    if (!is_alphanumeric(letter.code) || is_single_stem(letter.code)) continue;
    sum += letter.ink_share;
    ++count;
  }
  // A word such as "Ill" has nothing to average and gets 0.
  return count == 0 ? 0 : sum / count;
}

// The letters of a ligature share a box, in which their strokes cannot be told apart. The diagonal of a "7" counts
// only in a word that has nothing better.
int mean_stem_of(std::span<const GalleyLetter> entries, int first, int end) {
  struct Sum {
    int total = 0;
    int count = 0;
    void add(int width, int times) {
      total += width * times;
      count += times;
    }
    // Rounds to the nearest pixel: 11 pixels over 2 letters give (11 + 1) / 2 = 6. The count must
    // not be 0, so it is tested before each call.
    int mean() const { return (total + count / 2) / count; }
  } stems, sevens;

  for (int i = first; i < end; ++i) {
    const GalleyLetter& letter = entries[i];
    if (!is_alphanumeric(letter.code)) continue;
    // The neighbours are looked up among all the entries, so that a word's first and last letters
    // can be compared as well. The first and the last entry of the batch lack a neighbour and do
    // not count.
    const bool has_own_box = i > 0 && i + 1 < std::ssize(entries) && letter.left != entries[i - 1].left &&
                             letter.left != entries[i + 1].left;
    if (letter.stroke_width != 0 && has_own_box) stems.add(letter.stroke_width, 1);
    if (letter.code != '7') continue;
    stems.add(letter.stroke_width, -1);
    sevens.add(letter.stroke_width, 1);
  }
  if (stems.count > 0) return std::max(stems.mean(), 0);
  return stems.count == 0 && sevens.count > 0 ? sevens.mean() : 0;
}

int count_code(const GalleyWord& word, char ascii) {
  return static_cast<int>(std::ranges::count(word.letters, ravlin(ascii), &GalleyLetter::code));
}

// Clears the bold flag outright instead of casting a vote, so evidence for bold neither prevents
// this nor is used up by it.
void take_regular_side(GalleyWord& word) {
  word.flags.clear({WordFlag::bold, WordFlag::bold_side});
  word.flags.set(WordFlag::plain_side);
  word.side = WeightSide::regular;
}

}  // namespace

// The word's letters are a view into `entries`, which must outlive the word and stay in place.
// `index` has to be the word's future place in its table, because each letter keeps it.
std::optional<GalleyWord> make_galley_word(std::span<GalleyLetter> entries, int index, int& cursor) {
  while (cursor < std::ssize(entries) && !entries[cursor].starts_word()) ++cursor;
  if (cursor >= std::ssize(entries)) return std::nullopt;

  GalleyWord word;
  word.letters = rest_of_word(entries, cursor);
  int italics = 0;
  for (int i = 0; i < word.length(); ++i) {
    GalleyLetter& letter = word.letters[i];
    letter.word = index;
    word.regular_evidence += letter.flags.has(EntryFlag::regular_evidence);
    if (letter.code == '-') word.hyphen = i;
    if (!is_alphanumeric(letter.code)) continue;
    count_alphanumeric(word, letter);
    italics += letter.is_italic();
  }
  // Votes for regular use up the resistance, while the evidence keeps its count.
  word.bold_resistance = word.bold_evidence;
  word.ink = mean_ink_of(word.letters);
  word.stem = mean_stem_of(entries, cursor, cursor + word.length());

  const GalleyLetter& last = word.letters.back();
  word.zone = last.zone;
  word.cell = last.cell;
  word.group = last.cluster;
  word.flags.set(WordFlag::ends_line, last.ends_line());
  // The half is rounded down, so 2 italic letters of 5 are enough. For a single letter the half is
  // 0, and only the first test keeps an upright one from passing.
  word.flags.set(WordFlag::italic, italics > 0 && italics >= word.alphanumerics / 2);
  cursor += word.length();
  return word;
}

// A resistance of 2 or more blocks the vote and is not used up. A resistance of 1, with none on
// the bold side, absorbs one vote, and the next one sets the flag. If the word has resistance on
// both sides, that 1 does not hold and the word turns bold at once.
void word_drop_flag13(GalleyWord& word) {
  if (word.regular_resistance >= 2) return;
  if (word.regular_resistance == 1 && word.bold_resistance < 1) {
    word.regular_resistance = 0;
  } else {
    word.flags.set(WordFlag::bold);
  }
}

// Each vote uses up one point: with 2 points and no resistance to bold, the third vote clears the
// flag. Any resistance to bold makes the first vote clear it.
void word_drop_flag14(GalleyWord& word) {
  if (word.bold_resistance != 0 && word.regular_resistance < 1) {
    --word.bold_resistance;
  } else {
    word.flags.clear(WordFlag::bold);
  }
}

void word_drop_flag14_if_marked(GalleyWord& word) {
  const auto is_disputed = [](const GalleyLetter& letter) { return letter.bold_votes > 0 && letter.regular_votes > 0; };
  if (std::ranges::any_of(word.letters, is_disputed)) vote_regular(word);
}

void word_slant_vote(GalleyWord& word) {
  int sum = 0;
  int total_weight = 0;
  int for_bold = 0;
  int for_regular = 0;
  for (const GalleyLetter& letter : word.letters) {
    // The sign of the weight gives the side. Margins of 20 and 10 with weights of 2 and -1 add up
    // to 30, and the mean is 30 / 3 = 10.
    sum += letter.margin * letter.weight;
    total_weight += std::abs(letter.weight);
    for_bold += letter.weight > 0;
    for_regular += letter.weight < 0;
  }
  // If all the weights are 0, so is the sum, and the mean is 0 without a division.
  const int margin = word.margin_mean = total_weight > 0 ? sum / total_weight : sum;

  // Means of the letters' margins, in percent of their ink. Where many letters speak for bold, a smaller mean will do.
  constexpr int min_bold_margin = 12;
  constexpr int max_doubtful_margin = 9;
  constexpr int max_regular_margin = -11;
  constexpr int many_letters = 4;
  const bool many_for_bold = for_bold > word.length() / 4;
  // Tested first, so that enough letters for regular decide whatever the mean is: 3 in a word of
  // 6.
  if (for_regular > word.length() / 3) {
    take_regular_side(word);
  } else if (many_for_bold && for_bold <= many_letters && margin >= min_bold_margin) {
    // The word may withstand this vote, but its side becomes bold all the same.
    vote_bold(word);
    word.side = WeightSide::bold;
  } else if (many_for_bold && for_bold >= many_letters && margin > max_doubtful_margin) {
    // A mean of 10 is enough here, but only the side is set and no vote is cast. With exactly 4
    // letters for bold, a mean of 12 or more has already gone to the branch above.
    word.flags.clear(WordFlag::plain_side);
    word.flags.set(WordFlag::bold_side);
    word.side = WeightSide::bold;
  } else if (margin <= max_regular_margin) {
    take_regular_side(word);
  }
}

bool word_mostly_flag5(const GalleyWord& word) {
  switch (word.length()) {
    case 1:
      return word.alphanumerics > 0 && word.bold_marked == word.alphanumerics;
    case 2:
    case 3:
      return word.bold_marked > word.alphanumerics / 2;
    case 4:
      return word.alphanumerics >= 2 && word.bold_marked > 1;
    default:
      return false;
  }
}

int word_count_digits(const GalleyWord& word) {
  return static_cast<int>(std::ranges::count_if(word.letters, is_digit, &GalleyLetter::code));
}
int word_count_dollars(const GalleyWord& word) { return count_code(word, '$'); }
int word_count_ones(const GalleyWord& word) { return count_code(word, '1'); }
int word_count_capital_i(const GalleyWord& word) { return count_code(word, 'I'); }

void word_set_italic_state(GalleyWord& word, ItalicMark mark) {
  const bool decides = mark != ItalicMark::looks_italic;
  const bool italic = mark == ItalicMark::italic;
  for (GalleyLetter& letter : word.letters) {
    // Only the candidate mark survives, so an earlier italic or upright mark cannot contradict the
    // new one.
    letter.italic_state = (letter.italic_state & ItalicMark::candidate) | mark;
    if (!decides) continue;
    letter.attributes.set(LetterStyle::italic, italic);
    letter.verdict.set(LetterStyle::italic, italic);
  }
  if (decides) word.flags.set(WordFlag::italic, italic);
  if (mark == ItalicMark::upright) word.flags.set(WordFlag::plain_side);
}

void word_count_italic_marks(GalleyWord& word) {
  word.italic_candidates = word.upright_letters = 0;
  for (const GalleyLetter& letter : word.letters) {
    word.italic_candidates += letter.italic_state.has(ItalicMark::candidate);
    // Stricter than the count made when the word was built: an upright letter must be a candidate
    // too.
    word.upright_letters += letter.italic_state.has_all({ItalicMark::candidate, ItalicMark::upright});
  }
}

std::optional<int> upright_weight_of(Ravlin code) {
  if (is_among(code, "569agimnru")) return 1;
  if (is_among(code, "04BDEFGHJKLMNPTU[]bdhjkpqt")) return 2;
  if (is_among(code, "1Il")) return 3;
  return std::nullopt;
}

void word_upright_vote(GalleyWord& word) {
  int candidates = 0;
  int proof = 0;
  for (const GalleyLetter& letter : word.letters) {
    const std::optional<int> weight = upright_weight_of(letter.code);
    if (!weight || !letter.italic_state.has(ItalicMark::candidate)) continue;
    ++candidates;
    // A letter marked both ways proves nothing, yet it was counted as a candidate and can raise
    // the proof needed.
    if (letter.italic_state.has(ItalicMark::upright) && !letter.italic_state.has(ItalicMark::italic)) proof += *weight;
  }
  // In the weights of `upright_weight_of`. A lone candidate has no other letter to bear it out.
  const int min_proof = candidates == 1 ? 1 : 3;
  // An upright "n" and "d" give 1 + 2 = 3, which is enough, while two of "n" give only 2. A lone
  // "n" passes with 1.
  if (proof >= min_proof) word_set_italic_state(word, ItalicMark::upright);
}

}  // namespace zelk::style
