// One reading of a word: a choice for each candidate character along one segmentation, and the string they spell.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "engine/model/model_fwd.h"
#include "host/base/flags.h"
#include "host/language/languages.h"

namespace zelk {

// A candidate character and the choice it is read as.
struct GRPNCH {
  CLUMPGRP* group = nullptr;  // null for a mark that a search inserts, such as the joint of a compound
  CLASS_CH* choice = nullptr;
};

// Which search made a hypothesis.
enum class WordSource : std::uint8_t {
  USER_DICT,
  SYS_DICT,
  LEXER,
  VITERBI,
  ALLCAPS,
  COMPOUND,
  LEX_JUNK,
  TOPALPHA,
  TOPCHOICE,
};

// What kind of word it is.
enum class WordClass : std::uint8_t {
  USER_DICT,
  DOC_DICT,
  POST_I,
  SYS_DICT,
  INT_DICT,
  COMPOUND,
  UNITNUM,
  PURENUM,
  MIXED,
};

enum class WORD_CH_FLAGS {
  duplicate = 0,   // an earlier hypothesis of the list has the same string
  valued = 1,      // ranked by the language pack; these come first in the list
  unrivalled = 2,  // valued without a second top-choice reading
};

class WORD_CH : public DLIST_PTR {
 public:
  WordSource source = WordSource::TOPCHOICE;
  WordClass word_class = WordClass::MIXED;
  std::optional<LANGUAGES> language;  // of the dictionary or model that produced it
  int counted_length = 0;             // the string's length, unless the search counts fewer characters
  int rank = 1;                       // among the valued hypotheses

  int class_lp = 0;    // of its characters; the key of the list order
  int priority = 0;    // what the path cost the search
  int word_lp = 0;     // of the word as such
  int noise_lp = 0;    // that it is text and no noise
  int confidence = 0;  // class_lp + word_lp
  Flags<WORD_CH_FLAGS> flags;

  bool flag(Flags<WORD_CH_FLAGS> mask) const { return flags.has_any(mask); }
  void set_flag(Flags<WORD_CH_FLAGS> mask, bool on = true) { flags.set(mask, on); }

  // Copies the pairs and spells the strings. False if the word runs over a line end without a hyphen; the caller
  // then drops it.
  bool setup(std::span<const GRPNCH> pairs);
  bool setup_str();  // the same for the present pairs. Those without a candidate leave only their text behind.
  void clear();
  void clear_str();

  // Special characters (null, split, join, reject, no-space) are left out.
  const std::u16string& string() const { return string_; }
  int strlen() const { return static_cast<int>(string_.size()); }

  // With the inserted marks.
  const std::u16string& compound_string() const { return is_compound() ? compound_ : string_; }
  bool is_compound() const { return !compound_.empty(); }

  int grp_count() const { return static_cast<int>(pairs_.size()); }
  std::span<GRPNCH> pairs() { return pairs_; }
  std::span<const GRPNCH> pairs() const { return pairs_; }

  // An index out of range is logged and gives an empty pair.
  GRPNCH& operator[](int i) { return i >= 0 && i < grp_count() ? pairs_[i] : no_pair(i); }
  const GRPNCH& operator[](int i) const { return i >= 0 && i < grp_count() ? pairs_[i] : no_pair(i); }

  bool operator==(const WORD_CH& other) const { return string_ == other.string_; }

  bool from_dictionary() const { return source == WordSource::USER_DICT || source == WordSource::SYS_DICT; }
  bool part_of_word(const CLASS_CH* choice) const;
  int count_non_latin() const;  // letters of other scripts minus Latin letters
  bool is_Iword() const;        // a lone "I" or "1", perhaps after punctuation
  int worst_ch_lp() const;
  int worst_seg_lp() const;

  // Where the word is best split into a slanted and an upright part.
  struct ItalicBreak {
    int position = 0;  // the first pair of the right part; 0 for no split
    int left = 0;      // the summed italicness of each part; without a split both are the whole word's
    int right = 0;
  };
  ItalicBreak italic_break() const;

  std::string debug_str() const;  // one line of UTF-8

 private:
  static GRPNCH& no_pair(int index);

  std::u16string string_;
  std::u16string compound_;
  std::vector<GRPNCH> pairs_;
};

// Valued hypotheses first, each section by falling class_lp, a newcomer after its equals. Marks duplicates.
WORD_CH* insert_word_into_poset(std::unique_ptr<WORD_CH> word, WORD_CH_LIST& list);

// The order of falling confidence.
inline bool sort_words_by_conf(const WORD_CH& a, const WORD_CH& b) { return a.confidence > b.confidence; }

}  // namespace zelk
