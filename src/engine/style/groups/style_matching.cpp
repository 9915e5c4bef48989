// Compares two records measure by measure. A measure can contradict only where both records have enough samples of it.

#include "engine/style/groups/style_matching.h"

#include <algorithm>
#include <cstdlib>
#include <optional>
#include <utility>

#include "engine/style/support/arithmetic.h"

namespace zelk::style {
namespace {

// With so many letters on both sides a measure is firm, and a small difference shows two fonts.
constexpr int many_samples = 10;

int tenth_of(int value) { return percent_part(value, 10); }

// Three ascenders are worth one capital.
int tall_evidence(const StyleGroup& group) { return group.tall_count >= 0 ? group.tall_count : -group.tall_count / 3; }

bool pitches_differ(int a, int b) {
  const int difference = std::abs(std::abs(a) - std::abs(b));
  if (a == 0 || b == 0 || difference <= 1) return false;
  return a == proportional_pitch || b == proportional_pitch || difference > tenth_of(std::abs(a));
}

class Comparer {
 public:
  Comparer(const StyleGroup& a, const StyleGroup& b, MatchScope scope)
      : a_(a), b_(b), scope_(scope), page_wide_(scope == MatchScope::page) {}

  StyleMatch compare() {
    if (!cases_fit() || !tall_heights_fit() || !x_heights_fit() || !slants_fit() || !faces_fit()) return {};
    if (!case_shifted_ && !(fits_under(a_, b_) && fits_under(b_, a_))) return {};
    if (pitches_differ(a_.digit_pitch, b_.digit_pitch) || pitches_differ(a_.letter_pitch, b_.letter_pitch)) return {};
    if (page_wide_ && !inks_fit()) return {};
    return {shared_evidence() + (scope_ == MatchScope::run_against_group ? agreements_ : 0), height_difference()};
  }

 private:
  enum class Measure { tall_height, x_height, pitch };
  using Measures = Flags<Measure>;

  // A word in capitals beside small capitals may be the small ones without an initial.
  bool cases_fit() {
    if (!a_.is_small_capitals() && !b_.is_small_capitals()) return true;
    agreements_ += a_.case_mode == b_.case_mode;
    case_shifted_ = a_.case_mode != b_.case_mode;
    return a_.case_mode != CaseMode::lower_case && b_.case_mode != CaseMode::lower_case;
  }

  // The scan alone can make a difference of two pixels, here and among the x-heights.
  bool tall_heights_fit() {
    if (a_.tall_height == 0 || b_.tall_height == 0) return true;
    tall_difference_ = std::abs(a_.tall_height - b_.tall_height);
    const int percent = percent_of(std::min(a_.tall_height, b_.tall_height), std::max(a_.tall_height, b_.tall_height));
    const int evidence = std::min(tall_evidence(a_), tall_evidence(b_));
    const bool same_source = (a_.tall_count < 0) == (b_.tall_count < 0);

    // The heights are compared in percent of the greater one. Ascenders and capitals of one font differ by more than
    // capitals do among themselves.
    constexpr int min_percent_unproven = 70;
    bool match = percent >= min_percent_unproven;
    if (page_wide_ || evidence > 0) {
      match = *tall_difference_ < 3 || (evidence < many_samples && percent >= (same_source ? 85 : 75));
    }
    if (match) case_shifted_ = false;
    return match || case_shifted_;
  }

  bool x_heights_fit() {
    const bool by_tall_height = case_shifted_ && a_.x_height == 0;
    const int own = by_tall_height ? a_.tall_height : a_.x_height;
    const int other = case_shifted_ && !by_tall_height ? b_.tall_height : b_.x_height;
    if (own == 0 || other == 0) return true;
    const int difference = x_difference_.emplace(std::abs(own - other));
    if (page_wide_ && case_shifted_ && difference >= tenth_of(own)) return false;
    const bool well_measured = std::min(a_.x_count, case_shifted_ ? b_.tall_count : b_.x_count) >= many_samples;
    return difference <= 2 || (!well_measured && difference <= tenth_of(own));
  }

  // Whether the x-height of `small` suits the capitals of `tall`, which has no x-height to compare with. In text
  // faces it is 57 to 80 percent of theirs. The limits leave some room, and more where a few ascenders stand in for
  // them.
  bool fits_under(const StyleGroup& small, const StyleGroup& tall) const {
    if (small.x_height == 0 || tall.x_height != 0 || tall.tall_height == 0) return true;
    const auto at_most = [&](int percent) { return small.x_height <= percent_part(tall.tall_height, percent); };
    if (page_wide_ || tall.tall_count > 0) return small.x_height >= percent_part(tall.tall_height, 50) && at_most(85);
    const int ascenders = -tall.tall_count;
    return ascenders == 0 || at_most(ascenders > many_samples && ascenders > tall.letter_count / 2 ? 85 : 90);
  }

  // A slant class is two degrees. Between neighbours, two samples each tell an upright from an italic. Two italics need
  // many samples, or a difference of eight degrees.
  bool slants_fit() {
    if (a_.slant_class == 0 || b_.slant_class == 0) return true;
    const int difference = std::abs(a_.slant_class - b_.slant_class);
    if (difference < 2) {
      ++agreements_;
      return true;
    }
    const int samples = std::min(a_.slant_count, b_.slant_count);
    if (page_wide_ || samples >= many_samples || (samples > 5 && difference > 3)) return false;
    if (samples >= 2 && std::min(a_.slant_class, b_.slant_class) == upright_class) return false;

    const auto is_thinly_sampled = [](const StyleGroup& group) {
      return 4 * std::max(group.slant_count, 0) < group.letter_count;
    };
    const bool upright_then_italic = a_.slant_class == upright_class && difference > 4;
    return !upright_then_italic || std::max(a_.letter_count, b_.letter_count) <= 20 ||
           !(is_thinly_sampled(a_) || is_thinly_sampled(b_));
  }

  bool faces_fit() {
    if (a_.serif_class == SerifClass::undecided || b_.serif_class == SerifClass::undecided) return true;
    if (!tend_apart(a_.serif_class, b_.serif_class)) {
      ++agreements_;
      return true;
    }
    const auto is_proven = [](const StyleGroup& group) {
      return group.mark_count > 1 && is_certain(group.serif_class);
    };
    return !page_wide_ && !(is_proven(a_) && is_proven(b_));
  }

  bool inks_fit() const {
    if (std::min(a_.letter_count, b_.letter_count) <= many_samples || a_.ink_mean == 0 || b_.ink_mean == 0) return true;
    // About two thirds, either way round.
    constexpr int min_percent = 65;
    constexpr int max_percent = 150;
    const int percent = percent_of(a_.ink_mean, b_.ink_mean);
    return percent >= min_percent && percent <= max_percent;
  }

  int height_difference() const {
    if (tall_difference_ && x_difference_) return (*tall_difference_ + *x_difference_) / 2;
    return tall_difference_.value_or(x_difference_.value_or(-1));
  }

  Measures measures_of(const StyleGroup& group) const {
    Measures measures;
    measures.set(Measure::tall_height, group.tall_height != 0);
    measures.set(Measure::x_height, group.x_height != 0 && !case_shifted_);
    measures.set(Measure::pitch, group.letter_pitch != 0 || group.digit_pitch != 0);
    return measures;
  }

  // 6 when both records have every measure, 4 or 5 when they share some, and less when there was none to compare.
  int shared_evidence() const {
    constexpr Measures all{Measure::tall_height, Measure::x_height, Measure::pitch};
    const Measures a = measures_of(a_);
    const Measures b = measures_of(b_);
    if ((a & b) == all) return 6;
    if ((a & b).none()) return a.none() || b.none() ? 2 : 3;
    return (a | b) == all ? 5 : 4;
  }

  const StyleGroup& a_;
  const StyleGroup& b_;
  const MatchScope scope_;
  const bool page_wide_;
  bool case_shifted_ = false;  // the capitals of one are the small capitals of the other
  int agreements_ = 0;
  std::optional<int> tall_difference_;
  std::optional<int> x_difference_;
};

int mean_by_count(int value, int count, int other_value, int other_count) {
  return count + other_count == 0 ? value : (value * count + other_value * other_count) / (count + other_count);
}

// The capitals of `plain` are either small capitals or initials.
void file_capitals(StyleGroup& small_capitals, StyleGroup& plain) {
  if (plain.tall_count > 0) {
    const bool are_small = plain.tall_height < (small_capitals.x_height + small_capitals.tall_height) / 2;
    int& height = are_small ? small_capitals.x_height : small_capitals.tall_height;
    int& count = are_small ? small_capitals.x_count : small_capitals.tall_count;
    height = mean_by_count(height, count, plain.tall_height, plain.tall_count);
    count += plain.tall_count;
  }
  plain.tall_count = plain.x_count = 0;
}

// Capitals outrank ascenders.
void merge_tall_counts(StyleGroup& target, const StyleGroup& source) {
  if (target.tall_count < 0 && source.tall_count > 0) {
    target.tall_height = source.tall_height;
    target.tall_count = source.tall_count;
  } else if (target.tall_count <= 0 || source.tall_count > 0) {
    target.tall_count += source.tall_count;
  }
}

void fill_missing_measures(StyleGroup& target, const StyleGroup& source) {
  for (const auto measure : {&StyleGroup::tall_height, &StyleGroup::x_height, &StyleGroup::slant_class,
                             &StyleGroup::letter_pitch, &StyleGroup::digit_pitch}) {
    if (target.*measure == 0) target.*measure = source.*measure;
  }
  if (target.serif_class == SerifClass::undecided) target.serif_class = source.serif_class;
  if (target.letter_pitch < 0 || target.digit_pitch < 0) {
    target.letter_pitch = -std::abs(target.letter_pitch);
    target.digit_pitch = -std::abs(target.digit_pitch);
  }
}

void merge_character_samples(StyleGroup& target, const StyleGroup& source) {
  if (target.zero.count == source.zero.count) target.zero.value = std::min(target.zero.value, source.zero.value);
  if (target.capital_o.count == source.capital_o.count) {
    target.capital_o.value = std::max(target.capital_o.value, source.capital_o.value);
  }
  for (const auto sample : {&StyleGroup::capital_o, &StyleGroup::zero, &StyleGroup::capital_i, &StyleGroup::small_l,
                            &StyleGroup::one, &StyleGroup::capital_s, &StyleGroup::five}) {
    if ((target.*sample).count < (source.*sample).count) target.*sample = source.*sample;
  }
}

// The larger group's measures hold; the other fills its gaps.
StyleGroup merged(StyleGroup source, StyleGroup target) {
  if (source.letter_count > target.letter_count) std::swap(source, target);
  if (source.is_small_capitals() && target.case_mode == CaseMode::unknown) std::swap(source, target);
  if (target.is_small_capitals() && source.case_mode == CaseMode::unknown) file_capitals(target, source);

  if (target.ink_mean != 0 && source.ink_mean != 0) {
    // Rounded, or each of a page's many small clusters would take a point off.
    target.ink_mean = round_div(target.ink_mean * target.letter_count + source.ink_mean * source.letter_count,
                                target.letter_count + source.letter_count);
  }
  merge_tall_counts(target, source);
  fill_missing_measures(target, source);
  merge_character_samples(target, source);
  target.letter_count += source.letter_count;
  target.x_count += source.x_count;
  target.mark_count += source.mark_count;

  const bool was_unsure = target.slant_count < 0 || source.slant_count < 0;
  const int slants = std::abs(target.slant_count) + std::abs(source.slant_count);
  target.slant_count = was_unsure && (slants == 1 || slants <= tenth_of(target.letter_count)) ? -slants : slants;
  return target;
}

}  // namespace

StyleMatch score_style_match(const StyleGroup& a, const StyleGroup& b, MatchScope scope) {
  return Comparer(a, b, scope).compare();
}

int merge_style_groups(int first, int second, PageAnalysis& analysis) {
  const int kept = std::min(first, second);
  const int removed = std::max(first, second);
  analysis.groups[kept] = merged(analysis.groups[first], analysis.groups[second]);
  analysis.groups.erase(analysis.groups.begin() + removed);
  for (int& group : analysis.group_of_cluster) group = group == removed ? kept : group - (group > removed);
  return kept;
}

}  // namespace zelk::style
