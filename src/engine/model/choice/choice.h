// One answer to the question what a candidate character is.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "engine/model/characters/sublines.h"
#include "engine/model/choice/classifier_name.h"
#include "engine/model/model_fwd.h"
#include "host/base/flags.h"
#include "host/language/is_one_of.h"

namespace zelk {

// Answers that are no letters; each stands alone in its choice.
inline constexpr char16_t null_char = 0;
inline constexpr char16_t split_char = 2;
inline constexpr char16_t join_char = 13;      // "several letters, joined": worth chopping
inline constexpr char16_t reject_char = 15;    // not recognised
inline constexpr char16_t no_space_char = 31;  // a space clump read as no space

constexpr bool is_special_char(char16_t ch) {
  return ch == null_char || ch == split_char || ch == join_char || ch == reject_char || ch == no_space_char;
}

inline constexpr int unset_score = 127;
inline constexpr int reject_distance = 126;
inline constexpr int unset_lp = -300000;  // a log-probability that has not been computed

enum class CLASS_CH_FLAGS {
  log_prob = 0,      // scored by clp and slp instead of distance and rank
  optimal = 1,       // on the word path finally chosen
  rejected = 2,      // searches pass it over
  duplicate = 3,     // an earlier choice in the same zone of the list has the same string
  chop_tried = 4,    // the chopper has been asked to split the candidate for this string
  used_in_word = 5,  // some word hypothesis reads it
  net_rejected = 6,
  bad_sublines = 7,  // the string does not fit where the candidate lies on its line
  corrected = 8,     // the print of the page told it after the search, whatever the classifiers say
};

// What check_sublines expected of a string, and where the box failed it.
enum class SublineDetail {
  expects_descender = 0,
  expects_x_top = 1,
  expects_cap_top = 2,
  top_too_high = 3,
  top_too_low = 4,
  bottom_too_low = 5,
  bottom_too_high = 6,
};

// A short Unicode string, usually one character, with who proposed it and how good it is.
class CLASS_CH : public DLIST_PTR {
 public:
  static constexpr int max_length = 15;  // longer strings are cut
  static constexpr int lp_unit = 10;

  // A classifier's own answer: signed bytes, smaller is better.
  std::int16_t distance = unset_score;
  std::int16_t rank = unset_score;         // 0 for the classifier's best distance, 1 for the next, ...
  std::int16_t csel_rating = unset_score;  // what CSEL and AMM think of another classifier's answer
  std::int16_t amm_rating = unset_score;

  // A log-probability choice: the log-probabilities of class and segmentation, divided by lp_unit.
  std::int16_t clp = 0;
  std::int16_t slp = 0;

  std::uint16_t tag = 0;  // the maker's own number, such as a class index or a prototype
  CLASSIFIER_NAME classifier = CLASSIFIER_NAME::CSEL;
  Flags<CLASS_CH_FLAGS> flags;

  CLASS_CH() = default;

  // Distance choices. The score is clamped to a signed byte. Of another choice, string and bad_sublines are taken.
  CLASS_CH(CLASSIFIER_NAME maker, int score, char16_t ch, std::uint16_t tag = 0);
  CLASS_CH(CLASSIFIER_NAME maker, int score, std::u16string_view text, std::uint16_t tag = 0);
  CLASS_CH(CLASSIFIER_NAME maker, int score, const CLASS_CH& other, std::uint16_t tag = 0);

  // Log-probability choices; their distance and rank are 0.
  CLASS_CH(const CLASS_CH& other, CLASSIFIER_NAME maker, int lp, std::uint16_t tag = 0);
  CLASS_CH(char16_t ch, CLASSIFIER_NAME maker, int lp, std::uint16_t tag = 0);

  // The reject that stands in where a candidate has no choice to offer. It is in no list, and is reset on each call.
  static CLASS_CH* shared_reject();

  bool flag(Flags<CLASS_CH_FLAGS> mask) const { return flags.has_any(mask); }
  void set_flag(Flags<CLASS_CH_FLAGS> mask, bool on = true) { flags.set(mask, on); }
  void set_classifier(CLASSIFIER_NAME maker) { classifier = maker; }

  bool is_log_prob() const { return flag(CLASS_CH_FLAGS::log_prob); }
  int class_lp() const { return clp * lp_unit; }
  int segmentation_lp() const { return slp * lp_unit; }

  int length() const { return length_; }
  char16_t get_ch(int i = 0) const { return i >= 0 && i < length_ ? text_[i] : null_char; }
  std::u16string_view get_str() const { return {text_.data(), length_}; }
  std::u16string safe_get_str() const { return std::u16string(get_str()); }
  bool is(char16_t ch) const { return length_ == 1 && text_[0] == ch; }
  bool is_any_of(std::u16string_view set) const { return length_ == 1 && is_one_of(text_[0], set); }
  bool is_reject() const { return get_ch() == reject_char; }

  // The choice's length if `text` begins with its string, else 0.
  int match_str(std::u16string_view text) const { return text.starts_with(get_str()) ? length_ : 0; }

  void set_string(std::u16string_view text);
  void set_ch(char16_t ch) { set_string({&ch, 1}); }

  // Compares the strings only.
  bool operator==(const CLASS_CH& other) const { return get_str() == other.get_str(); }

  // True if the candidate's box does NOT lie where this string would on `lines`. Rejects and joins never fit.
  // `lenient` also lets a look-alike of another height fit, as "0" for "o".
  bool check_sublines(const CLUMPGRP& group, bool lenient, const Sublines& lines,
                      Flags<SublineDetail>* detail = nullptr) const;

  // Sets bad_sublines by the sublines of the candidate's start clump, and returns it.
  bool set_subline_flag(const CLUMPGRP& group);

  // Swaps the case of a letter if only the other case fits. True if it did.
  bool fiddle_subline_case(const CLUMPGRP& group, const Sublines& lines);

  // The sublines that the candidate's box shows if this choice is right, given the expected baseline. A line that
  // the character says nothing about equals the baseline. Nothing if it shows none.
  std::optional<Sublines> acceptable_sublines(int baseline, const CLUMPGRP& group) const;

  const char* name_str() const { return classifier_label(classifier); }
  std::string debug_str() const;    // one line of UTF-8 with everything
  std::string debug_short() const;  // the string alone

 private:
  std::uint8_t length_ = 0;
  std::array<char16_t, max_length> text_{};
};

}  // namespace zelk
