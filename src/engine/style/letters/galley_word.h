// A word of the galley: what its letters say about weight and slant, and the votes that are cast on it.
#pragma once

#include <optional>
#include <span>

#include "engine/style/letters/galley_letter.h"

namespace zelk::style {

enum class WordFlag {
  starts_sentence = 0,
  ends_sentence = 1,
  starts_line = 2,
  ends_line = 3,
  bold = 4,
  italic = 5,
  bold_by_line = 8,  // only because the rest of its line is
  plain_side = 9,    // found upright by its stems, or regular by its gaps
  bold_side = 10,    // found bold by its gaps
};
using WordFlags = Flags<WordFlag, std::uint16_t>;

enum class WeightSide { undecided, bold, regular };

struct GalleyWord {
  std::span<GalleyLetter> letters;  // never empty; punctuation included
  WordFlags flags;

  // Among the letters and digits.
  int alphanumerics = 0;
  int capitals = 0;
  int s_count = 0;
  int bold_marked = 0;      // by this pass
  int recognised_bold = 0;  // by recognition
  int bold_evidence = 0;
  int bold_resistance = 0;     // votes for regular that the word can still withstand
  int regular_resistance = 0;  // and votes for bold
  int italic_candidates = 0;
  int upright_letters = 0;
  int min_height = 2048;
  int max_height = 0;

  int regular_evidence = 0;  // among all its letters
  int ink = 0;               // mean ink share; 0 for a word of single stems
  int stem = 0;              // mean stroke width; 0 when no letter has one
  std::optional<int> hyphen;

  // Those of its last letter.
  int zone = 0;
  int cell = 0;
  int group = 0;

  int margin_mean = 0;
  WeightSide side = WeightSide::undecided;
  // By how much the gap ratios of the words before and after it exceed its own.
  std::optional<int> difference_before;
  std::optional<int> difference_after;

  int length() const { return static_cast<int>(letters.size()); }
  bool is_bold() const { return flags.has(WordFlag::bold); }
  bool is_italic() const { return flags.has(WordFlag::italic); }
  bool starts_line() const { return flags.has(WordFlag::starts_line); }
  bool ends_line() const { return flags.has(WordFlag::ends_line); }
};

// The next word at or after `cursor`, which moves past it. Its letters get `index` as their word.
std::optional<GalleyWord> make_galley_word(std::span<GalleyLetter> entries, int index, int& cursor);

// The votes for bold and for regular. Evidence for the other side lets a word withstand them, and is used up by that.
void word_drop_flag13(GalleyWord& word);
void word_drop_flag14(GalleyWord& word);
inline void vote_bold(GalleyWord& word) { word_drop_flag13(word); }
inline void vote_regular(GalleyWord& word) { word_drop_flag14(word); }
inline void vote_weight(GalleyWord& word, bool bold) { bold ? vote_bold(word) : vote_regular(word); }
// Votes for regular when a letter has votes from both sides.
void word_drop_flag14_if_marked(GalleyWord& word);
// Weighs the margins of the letters' gap ratios. Despite its name it is about weight.
void word_slant_vote(GalleyWord& word);
// Whether enough letters of a word of at most four are marked bold.
bool word_mostly_flag5(const GalleyWord& word);

int word_count_digits(const GalleyWord& word);
int word_count_dollars(const GalleyWord& word);
int word_count_ones(const GalleyWord& word);
int word_count_capital_i(const GalleyWord& word);

// `mark` is italic, upright or looks_italic; the last changes only the letters' state.
void word_set_italic_state(GalleyWord& word, ItalicMark mark);
void word_count_italic_marks(GalleyWord& word);
// How much an upright stem of this character proves; nothing for one without a stem.
std::optional<int> upright_weight_of(Ravlin code);
// Takes back the italic of a word whose stems are upright.
void word_upright_vote(GalleyWord& word);

}  // namespace zelk::style
