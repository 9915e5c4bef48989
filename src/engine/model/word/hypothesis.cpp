// Spells a word hypothesis, answers questions about it, and keeps a word's hypotheses in order.

#include "engine/model/word/hypothesis.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "engine/model/choice/ranked_insert.h"
#include "engine/model/clump/candidate.h"
#include "host/language/character_classes.h"
#include "host/language/utf8.h"
#include "host/services/log.h"

namespace zelk {
namespace {

// Builds the text of a word hypothesis from pairs of a candidate group and a character choice, and
// derives scores and a debug line from those pairs. setup stores the pairs and setup_str spells
// them, dropping the pairs without a group; the later queries rely on that, as some of them use
// the group unchecked. insert_word_into_poset takes over a finished hypothesis and ranks it in a
// list by class_lp.
constexpr char16_t first_non_latin = 0x370;
constexpr int max_debug_length = 1000;

// Indexed by the number of the source, so the order must follow that enumeration, and a new value
// needs a name here. The same goes for class_names and word_class.
constexpr const char* source_names[] = {"USER_DICT", "SYS_DICT", "LEXER",    "VITERBI",  "ALLCAPS",
                                        "COMPOUND",  "LEX-JUNK", "TOPALPHA", "TOPCHOICE"};
constexpr const char* class_names[] = {"USER_DICT", "DOC_DICT", "POST-I",  "SYS_DICT", "INT_DICT",
                                       "COMPOUND",  "UNITNUM",  "PURENUM", "MIXED"};

bool is_line_end(const CLUMPGRP& group) { return group.start && group.start->flag(CLUMP_FLAGS::line_end); }

}  // namespace

bool WORD_CH::setup(std::span<const GRPNCH> pairs) {
  pairs_ = std::vector(pairs.begin(), pairs.end());
  return setup_str();
}

bool WORD_CH::setup_str() {
  clear_str();
  bool hyphenated_at_line_ends = true;
  for (const auto& [group, choice] : pairs_) {
    if (!is_special_char(choice->get_ch())) {
      compound_ += choice->get_str();
      // Characters without a group go into compound_ only. If the hyphen of \"well-known\" has
      // none, string_ becomes \"wellknown\" and compound_ keeps the hyphen.
      if (group) string_ += choice->get_str();
    }
    // Tested on the text so far: where a group's first clump is flagged as a line end, the word
    // must just have reached a hyphen.
    if (group && is_line_end(*group) && !string_.ends_with(u'-')) hyphenated_at_line_ends = false;
  }
  // Equal sizes mean that no character lacked a group, so the word is no compound.
  if (compound_.size() == string_.size()) compound_.clear();
  // Has to wait until the spelling is done. A second call would no longer see these pairs and
  // could not rebuild compound_.
  std::erase_if(pairs_, [](const GRPNCH& pair) { return !pair.group; });
  counted_length = strlen();

  // Rejects the word but leaves its text and pairs in place. Only the choices of an accepted word
  // are flagged as used.
  if (!hyphenated_at_line_ends) return false;
  for (const GRPNCH& pair : pairs_) pair.choice->set_flag(CLASS_CH_FLAGS::used_in_word);
  return true;
}

void WORD_CH::clear() {
  clear_str();
  pairs_.clear();
}

void WORD_CH::clear_str() {
  string_.clear();
  compound_.clear();
}

GRPNCH& WORD_CH::no_pair(int index) {
  log_message(LogLevel::error, "a word hypothesis has no character %d", index);
  static GRPNCH empty;
  // One shared object, emptied on each call, so whatever a caller writes into it is gone by the
  // next.
  return empty = {};
}

bool WORD_CH::part_of_word(const CLASS_CH* choice) const {
  // Compares addresses, so another choice with the same character does not count.
  return std::ranges::find(pairs_, choice, &GRPNCH::choice) != pairs_.end();
}

int WORD_CH::count_non_latin() const {
  int balance = 0;
  for (const GRPNCH& pair : pairs_) {
    for (const char16_t ch : pair.choice->get_str()) {
      // Letters below 0x370 count -1 and the others +1, so a positive balance means mostly
      // non-Latin letters. Other characters have no say.
      if (ChrUIsAlpha(ch)) balance += ch < first_non_latin ? -1 : 1;
    }
  }
  return balance;
}

bool WORD_CH::is_Iword() const {
  // A lone \"I\" or \"1\" qualifies, as there is nothing before it to fail the test; \"x1\" does
  // not.
  return !string_.empty() && is_one_of(string_.back(), u"I1") &&
         std::all_of(string_.begin(), string_.end() - 1, ChrUIsPunct);
}

int WORD_CH::worst_ch_lp() const {
  // Starting from 0 makes 0 the result for a word without pairs, and the upper limit for any
  // other.
  int worst = 0;
  for (const GRPNCH& pair : pairs_) worst = std::min(worst, pair.choice->class_lp());
  return worst;
}

int WORD_CH::worst_seg_lp() const {
  int worst = 0;
  for (const GRPNCH& pair : pairs_) worst = std::min(worst, pair.group->segmentation_lp);
  return worst;
}

WORD_CH::ItalicBreak WORD_CH::italic_break() const {
  std::vector<int> votes;
  for (const GRPNCH& pair : pairs_) votes.push_back(pair.group->italicness());
  const int total = std::accumulate(votes.begin(), votes.end(), 0);

  ItalicBreak best{0, total, total};
  double best_contrast = 1;
  int left = 0;
  for (int position = 1; position < grp_count(); ++position) {
    left += votes[position - 1];
    const int right = total - left;
    // The extra 1 in each divisor plays down short sides. Votes 1, 1, -1, -1 give |2/3 + 2/3| =
    // 1.33 at position 2, which beats the threshold of 1. Votes 1, -1 give only |1/2 + 1/2| = 1,
    // so position stays 0, meaning no break.
    const double contrast = std::abs(left / (position + 1.0) - right / (grp_count() - position + 1.0));
    if (contrast <= best_contrast) continue;
    best_contrast = contrast;
    best = {position, left, right};
  }
  return best;
}

std::string WORD_CH::debug_str() const {
  std::string text =
      formatted("%s[%s] rank %d cls=%d, pri=%d, w=%d, =%d, n=%d", source_names[static_cast<int>(source)],
                class_names[static_cast<int>(word_class)], rank, class_lp, priority, word_lp, confidence, noise_lp);
  for (const GRPNCH& pair : pairs_) {
    // Ends the character codes early, to leave room for the text itself.
    if (std::ssize(text) > max_debug_length - strlen()) break;
    if (pair.choice->get_ch() == no_space_char) continue;
    text += '[';
    for (const char16_t ch : pair.choice->get_str()) text += formatted("%x", unsigned{ch});
    text += ']';
  }
  text += ':' + (string_.empty() && pairs_.empty() ? "   Info Deleted!!!" : to_utf8(string_));
  if (is_compound()) text += '[' + to_utf8(compound_) + ']';
  return text + '\n';
}

WORD_CH* insert_word_into_poset(std::unique_ptr<WORD_CH> word, WORD_CH_LIST& list) {
  // The comparison also holds for equal scores, so an old word that ties with the newcomer counts
  // as at least as good.
  return insert_ranked(std::move(word), list, WORD_CH_FLAGS::valued, WORD_CH_FLAGS::duplicate,
                       [](const WORD_CH& old, const WORD_CH& newcomer) { return old.class_lp >= newcomer.class_lp; });
}

}  // namespace zelk
