// Decides whether a word is italic, from the measured slant of its letters and from what CSEL saw in them.

#include <cstdlib>

#include "engine/geometry/region/region.h"
#include "engine/model/word/word_group.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

// The share of its box that a bold letter fills; above this it is a blob and says nothing.
constexpr double min_bold_fill = 0.55;
constexpr double max_letter_fill = 0.7;

// Counts of votes.
constexpr int handful = 3;
constexpr int few_votes = 5;
constexpr int many_votes = 8;

struct SlantVotes {
  int measured_italic = 0;
  int measured_upright = 0;
  int csel_italic = 0;
  int csel_upright = 0;
  int letters_of_known_fill = 0;
  int bold_letters = 0;
  int doubtful_letters = 0;  // those that often pass for upright in an italic font

  int total() const { return measured_italic + measured_upright + csel_italic + csel_upright; }
  int balance() const { return measured_italic + csel_italic - measured_upright - csel_upright; }

  // Bold italic tends to measure as upright, so only a light word can be believed to be so.
  bool looks_light() const {
    return bold_letters <= letters_of_known_fill / 3 && (letters_of_known_fill > 3 || bold_letters == 0);
  }
};

// True for a bold letter.
bool note_fill(const CLUMP& clump, char16_t ch, SlantVotes& votes) {
  if (!ChrUIsAlNum(ch) || is_one_of(ch, u"il1IjJ")) return false;
  const double fill = static_cast<double>(clump.area()) / clump.box.area();
  if (fill >= max_letter_fill) return false;
  ++votes.letters_of_known_fill;
  votes.bold_letters += fill > min_bold_fill;
  return fill > min_bold_fill;
}

void note_csel_vote(const CLUMPGRP& group, char16_t ch, bool bold, SlantVotes& votes) {
  const bool serif = group.flag(CLUMPGRP_FLAGS::serif);
  if (is_one_of(ch, u"7v") || (bold && serif && is_one_of(ch, u"apnmt"))) return;
  if (group.flag(CLUMPGRP_FLAGS::italic_vote)) {
    ++votes.csel_italic;
  } else if (group.flag(CLUMPGRP_FLAGS::upright_vote) && !(serif && is_one_of(ch, u"il1"))) {
    ++votes.csel_upright;
  }
}

SlantVotes gather_votes(const WORDGRP& word, bool recompute) {
  SlantVotes votes;
  for (const CLUMP& clump : word.clumps()) {
    const CLUMPGRP* group = clump.single_group();
    if (clump.is_space() || !group) continue;
    const char16_t ch = group->first_char();
    const bool bold = note_fill(clump, ch, votes);
    votes.doubtful_letters += is_one_of(ch, u"cetimafjM4");
    note_csel_vote(*group, ch, bold, votes);
    if (ChrUIsAlNum(ch) && !is_one_of(ch, u"7WwYy")) {
      ++(clump.evaluate_italic_vect(false, recompute).x != 0 ? votes.measured_italic : votes.measured_upright);
    }
  }
  return votes;
}

// The fewer the votes, the more nearly unanimous they must be.
int clear_balance(const SlantVotes& votes) {
  const int total = votes.total();
  const int dissenters = (total - std::abs(votes.balance())) / 2;
  const bool disputed = (total <= few_votes && dissenters > 1) || (total < many_votes && dissenters > 2);
  return disputed ? 0 : votes.balance();
}

int decide_bold_word(const SlantVotes& votes) {
  const int total = votes.total();
  const int balance = votes.balance();
  const int measured_balance = votes.measured_italic - votes.measured_upright;
  if (measured_balance >= 2) return measured_balance;
  if (balance == 0 && total > few_votes) return 1;
  if (total >= handful && balance > -(total / 2)) return 0;
  return votes.doubtful_letters < total / 2 ? balance : 0;
}

int italic_count_of(const WORDGRP* word) { return word ? word->italic_count() : 0; }

bool has_italic_neighbours(const WORDGRP& word) {
  const int before = italic_count_of(word.first_break->ending_words().front());
  const int after = word.end_break ? italic_count_of(word.end_break->words.front()) : 0;
  return before >= 0 && after >= 0 && before + after > 0;
}

}  // namespace

int WORDGRP::italic_count(bool recompute) const {
  const SlantVotes votes = gather_votes(*this, recompute);
  const bool unanimous = std::abs(votes.balance()) == votes.total();
  if (votes.total() < 2 || (votes.total() <= handful && !unanimous)) return 0;
  return votes.balance() > 0 || votes.looks_light() ? clear_balance(votes) : decide_bold_word(votes);
}

void set_italic_flags(const POLY_BASE_ILIST& regions) {
  for (POLY_REGN& region : only<POLY_REGN>(regions)) {
    bool in_italic_run = false;
    for (WORDBRK& run : region.wordbrks) {
      for (WORDGRP& word : run.words) {
        const int count = word.italic_count();
        if (count != 0) in_italic_run = count > 0;
        word.set_flag(WORDGRP_FLAGS::italic, in_italic_run || (count == 0 && has_italic_neighbours(word)));
      }
    }
  }
}

}  // namespace zelk
