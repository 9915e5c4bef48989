// Construction of choices, and their text for debugging.

#include "engine/model/choice/choice.h"

#include <algorithm>
#include <utility>

#include "host/language/utf8.h"
#include "host/services/log.h"

namespace zelk {
namespace {

struct SpecialLabel {
  char16_t ch;
  const char* full;
  const char* brief;
};

constexpr SpecialLabel special_labels[] = {
    {null_char, "<NULL>", "[N]"},
    {split_char, "<Split>", "[S]"},
    {join_char, "<Join?>", "[J]"},
    {reject_char, "<Reject>", "[R]"},
};

// Labels are printed in the order of this table, not in the order of the flags' numbers.
constexpr std::pair<CLASS_CH_FLAGS, const char*> flag_labels[] = {
    {CLASS_CH_FLAGS::duplicate, "Dup"},      {CLASS_CH_FLAGS::rejected, "Rej"},
    {CLASS_CH_FLAGS::net_rejected, "NNRej"}, {CLASS_CH_FLAGS::optimal, "Opt"},
    {CLASS_CH_FLAGS::chop_tried, "DA"},      {CLASS_CH_FLAGS::used_in_word, "WUsed"},
    {CLASS_CH_FLAGS::bad_sublines, "BadSL"},
};

// Null for an ordinary character; otherwise a pointer into the static table, which stays valid.
const SpecialLabel* special_label(char16_t ch) {
  const auto* found = std::ranges::find(special_labels, ch, &SpecialLabel::ch);
  return found == std::end(special_labels) ? nullptr : found;
}

// Shows each character readably and then by its hexadecimal code, so that look-alikes can be told
// apart: "fi" gives "fi[66,69]", an empty string "[]".
std::string describe_string(std::u16string_view text) {
  std::string characters;
  std::string codes;
  for (const char16_t ch : text) {
    const SpecialLabel* special = special_label(ch);
    characters += special ? special->full : to_utf8({&ch, 1});
    codes += formatted(codes.empty() ? "%x" : ",%x", unsigned{ch});
  }
  return characters + '[' + codes + ']';
}

std::string describe_scores(const CLASS_CH& choice) {
  if (choice.is_log_prob()) return formatted(" CLP=%d SLP=%d", choice.class_lp(), choice.segmentation_lp());
  std::string text = formatted(" D=%d R=%d", choice.distance, choice.rank);
  // A rating still at unset_score is left out, so the line shows just the ratings that were given.
  if (choice.csel_rating != unset_score) text += formatted(" CSA=%d", choice.csel_rating);
  if (choice.amm_rating != unset_score) text += formatted(" AMA=%d", choice.amm_rating);
  return text;
}

std::string describe_flags(const CLASS_CH& choice) {
  std::string text;
  for (const auto& [flag, label] : flag_labels) {
    // The dashes go before the first label alone: a rejected duplicate gives " -- Dup Rej".
    if (choice.flag(flag)) text += formatted("%s %s", text.empty() ? " --" : "", label);
  }
  return text;
}

}  // namespace

const char* classifier_label(CLASSIFIER_NAME classifier) {
  // Indexed by the enumerator's number, so the labels must keep the order of CLASSIFIER_NAME, with
  // one for COUNT at the end.
  static constexpr const char* labels[classifier_count + 1] = {
      "CSEL", "PCC",    "SISITS",  "ZPX",   "STPM",   "AMM", "OLC",    "SYSTEM", "WILDCARD",
      "AMBI", "GTRUTH", "UNKNOWN", "RCOMB", "RCOMBA", "PDF", "ARABIC", "COUNT"};
  return labels[static_cast<int>(classifier)];
}

// A score of 300 is stored as 127, which equals unset_score. The rank keeps its unset default
// until someone assigns it.
CLASS_CH::CLASS_CH(CLASSIFIER_NAME maker, int score, std::u16string_view text, std::uint16_t tag)
    : distance(static_cast<std::int16_t>(std::clamp(score, INT8_MIN, INT8_MAX))), tag(tag), classifier(maker) {
  set_string(text);
}

CLASS_CH::CLASS_CH(CLASSIFIER_NAME maker, int score, char16_t ch, std::uint16_t tag)
    : CLASS_CH(maker, score, std::u16string_view(&ch, 1), tag) {}

CLASS_CH::CLASS_CH(CLASSIFIER_NAME maker, int score, const CLASS_CH& other, std::uint16_t tag)
    : CLASS_CH(maker, score, other.get_str(), tag) {
  flags.copy(CLASS_CH_FLAGS::bad_sublines, other.flags);
}

// Dividing by lp_unit lets the value fit 16 bits and drops the last digit: -1234 is stored as
// -123, and class_lp() returns -1230. Even unset_lp fits, as -30000. The rank is cleared here
// because the distance constructor leaves it at unset_score.
CLASS_CH::CLASS_CH(char16_t ch, CLASSIFIER_NAME maker, int lp, std::uint16_t tag) : CLASS_CH(maker, 0, ch, tag) {
  rank = 0;
  clp = static_cast<std::int16_t>(std::clamp(lp / lp_unit, INT16_MIN, INT16_MAX));
  set_flag(CLASS_CH_FLAGS::log_prob);
}

CLASS_CH::CLASS_CH(const CLASS_CH& other, CLASSIFIER_NAME maker, int lp, std::uint16_t tag)
    : CLASS_CH(null_char, maker, lp, tag) {
  set_string(other.get_str());
  flags.copy(CLASS_CH_FLAGS::bad_sublines, other.flags);
}

// Callers share one object, so whatever one of them changes in it lasts only until the next call
// assigns a new reject over it.
CLASS_CH* CLASS_CH::shared_reject() {
  static CLASS_CH reject;
  reject = CLASS_CH(CLASSIFIER_NAME::CSEL, reject_distance, reject_char);
  return &reject;
}

void CLASS_CH::set_string(std::u16string_view text) {
  length_ = static_cast<std::uint8_t>(std::min<std::size_t>(text.size(), max_length));
  // A move and not a copy, because the text may be a view of this choice's own characters.
  std::char_traits<char16_t>::move(text_.data(), text.data(), length_);
}

// For "a" from CSEL with distance 3, rank 0 and nothing else set, the line is "a[61] D=3 R=0
// C=CSEL". A tag of 0 is left out.
std::string CLASS_CH::debug_str() const {
  std::string text = describe_string(get_str()) + describe_scores(*this);
  if (tag != 0) text += formatted(" t=%d", tag);
  return text + formatted(" C=%s", name_str()) + describe_flags(*this) + '\n';
}

std::string CLASS_CH::debug_short() const {
  // get_ch() gives null_char for an empty string, so that too is shown as "[N]".
  const SpecialLabel* special = length_ <= 1 ? special_label(get_ch()) : nullptr;
  return special ? special->brief : to_utf8(get_str());
}

}  // namespace zelk
