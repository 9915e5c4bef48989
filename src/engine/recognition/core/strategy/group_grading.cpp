// Finds the candidates of a reading that are worth chopping or joining.

#include "engine/recognition/core/strategy/group_grading.h"

#include <array>

#include "engine/recognition/langpack/language_pack.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

using enum CLUMPGRP_FLAGS;

constexpr Flags<CLUMPGRP_FLAGS> both_marks{suspect_joined, suspect_broken};
constexpr int even_odds_lp = -24660;

// The least log-probability of each grade.
struct GradeLimits {
  int good;
  int fair;
  int poor;
};

constexpr std::array<GradeLimits, 5> limits_by_cycle = {
    {{-50, -100, -10000}, {-50, -100, -10000}, {-50, -100, -5000}, {-50, -250, -5000}, {-50, -1000, -1000}}};
constexpr int amm_limit_factor = 2;

bool is_join_or_reject(char16_t ch) { return ch >= join_char && ch <= reject_char; }

bool is_trusted(const CLASS_CH& choice) {
  using enum CLASSIFIER_NAME;
  return choice.classifier == GROUNDTRUTH || choice.classifier == RCOMB || choice.classifier == RCOMBA;
}

Flags<CLUMPGRP_FLAGS> marks_by_segmentation(const CLUMPGRP& group) {
  Flags<CLUMPGRP_FLAGS> marks;
  marks.set(suspect_joined, langpack.is_trained() && group.joined_lp < even_odds_lp);
  marks.set(suspect_broken, langpack.is_trained() && group.broken_lp < even_odds_lp);
  return marks;
}

bool has_small_letter(const WORD_CH& reading) { return std::ranges::any_of(reading.string(), ChrUIsLower); }

// Most capitals of a code are new to the page. AMM, which has no sample of them, then disagrees with the others, and by
// the limits of the last cycle that alone makes a letter bad: the "H" of "NHS 4471" would be cut into "FI".
bool is_clear_capital(const CLASS_CH& choice) {
  return choice.length() == 1 && ChrUIsUpper(choice.get_ch()) && is_trusted(choice) &&
         choice.class_lp() >= even_odds_lp;
}

struct Tally {
  int bad = 0;
  bool has_poor = false;

  void add(const CLUMPGRP& group, Grade grade) {
    bad += group.flag(both_marks);
    has_poor |= grade == Grade::poor;
  }
  int result() const { return bad > 0 || has_poor ? bad : all_sound; }
};

}  // namespace

bool is_suspect_char(char16_t ch) {
  return is_join_or_reject(ch) || is_one_of(ch, u"IJLfijlrt!()1'`\"=[]{}<>/\\,-._:;~*|+^#$&@%¡mMwW");
}

Grade grade_choice(const CLASS_CH& choice, int cycle, const CLUMPGRP& group) {
  if (is_join_or_reject(choice.get_ch()) || (is_suspect_char(choice.get_ch()) && !is_trusted(choice)))
    return Grade::bad;
  const GradeLimits& limits = limits_by_cycle[std::min<std::size_t>(cycle, limits_by_cycle.size() - 1)];
  const int factor = group.flag(amm_segmented) ? amm_limit_factor : 1;
  const int lp = LANGPACK::log_prob(choice);
  if (lp >= factor * limits.good) return Grade::good;
  if (lp >= factor * limits.fair) return Grade::fair;
  return lp >= factor * limits.poor ? Grade::poor : Grade::bad;
}

int mark_bad_groups(const WORD_CH& reading, int cycle) {
  Tally tally;
  const bool may_be_code = !has_small_letter(reading);
  for (const auto& [group, choice] : reading.pairs()) {
    if (group->is_space()) continue;
    group->set_flag(marks_by_segmentation(*group));
    Grade grade = grade_choice(*choice, cycle, *group);
    if (grade == Grade::bad && may_be_code && is_clear_capital(*choice)) grade = Grade::poor;
    if (!group->flag(both_marks) && grade == Grade::bad) group->set_flag(both_marks);
    tally.add(*group, grade);
  }
  return tally.result();
}

int regrade_marked_groups(const WORD_CH& reading, int cycle) {
  Tally tally;
  for (const auto& [group, choice] : reading.pairs()) {
    const Grade grade = grade_choice(*choice, cycle, *group);
    const auto supported = marks_by_segmentation(*group);
    const bool is_unlikely = langpack.is_trained() && choice->class_lp() < even_odds_lp;
    const bool keeps_marks = grade == Grade::bad || supported == both_marks || is_unlikely;
    if (group->flag(both_marks) && !keeps_marks) group->flags.copy(both_marks, supported);
    tally.add(*group, grade);
  }
  return tally.result();
}

int mark_suspect_chars(const WORD_CH& reading, int cycle) {
  int marked = 0;
  for (const auto& [group, choice] : reading.pairs()) {
    if (is_suspect_char(choice->get_ch()) && grade_choice(*choice, cycle, *group) != Grade::good) {
      group->set_flag(both_marks);
      ++marked;
    }
    if (group->clump_count != 1 || group->flag(suspect_joined)) continue;
    for (const CLASS_CH& other : group->choices) {
      if (other.get_ch() != join_char) continue;
      group->set_flag(suspect_joined);
      ++marked;
    }
  }
  return marked;
}

void clear_marks(const WORD_CH& reading) {
  for (const GRPNCH& pair : reading.pairs()) pair.group->set_flag(both_marks, false);
}

}  // namespace zelk
