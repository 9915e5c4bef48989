// A letter is marked when its group is dark, it is dark and thick itself, and its word is among the group's thicker.

#include "engine/style/weight/stroke_vote.h"

#include <algorithm>

#include "engine/style/letters/letter_traits.h"
#include "engine/style/weight/histogram_splits.h"

namespace zelk::style {
namespace {

// The mean ink share above which a group is dark.
struct DarkLimits {
  int upright = 0;
  int italic = 0;
};

int page_ink_mean(std::span<const StyleGroup> groups) {
  int sum = 0;
  int letters = 0;
  for (const StyleGroup& group : groups) {
    if (group.ink_mean == 0) continue;
    sum += group.ink_mean * group.letter_count;
    letters += group.letter_count;
  }
  constexpr int if_unknown = 55;
  return letters == 0 ? if_unknown : sum / letters;
}

// When even the body text is dark, it is the printing that is heavy.
bool is_heavily_printed(std::span<const StyleGroup> groups, int page_mean) {
  constexpr int min_body_letters = 201;
  constexpr int heavy = 56;  // in percent of ink
  std::vector<int> means;
  for (const StyleGroup& group : groups) {
    if (group.letter_count >= min_body_letters) means.push_back(group.ink_mean);
  }
  return !means.empty() && page_mean >= heavy && std::ranges::min(means) + std::ranges::max(means) >= 2 * heavy;
}

std::vector<std::optional<int>> stem_valleys(const PageAnalysis& analysis) {
  std::vector<PercentHistogram> stems(analysis.groups.size());
  for (const GalleyWord& word : analysis.words) {
    if (word.stem < std::ssize(stems[word.group])) ++stems[word.group][word.stem];
  }
  // Words without a group need only have a stem.
  std::vector<std::optional<int>> valleys{0};
  for (int group = 1; group <= analysis.group_count(); ++group) valleys.push_back(find_histogram_valley(stems[group]));
  return valleys;
}

}  // namespace

void vote_class_stroke(BoldPassState& state) {
  // Ink is in percent, here and in the limits.
  constexpr int min_ink_share = 46;
  PageAnalysis& analysis = state.analysis;
  const int mean = page_ink_mean(analysis.groups);
  // A dark group has clearly more ink than the page's mean. Where much of the page is bold the mean is high, and no
  // group could exceed it by so much: there the caps decide. Small type is denser in any weight, and has limits of its
  // own.
  const DarkLimits caps = is_heavily_printed(analysis.groups, mean) ? DarkLimits{58, 56} : DarkLimits{56, 55};
  const DarkLimits usual{std::min(mean + 9, caps.upright), std::min(mean + 9, caps.italic)};
  const DarkLimits in_small_type{std::min(mean, 49) + 10, std::min(mean, 47) + 12};
  const std::vector<std::optional<int>> valleys = stem_valleys(analysis);

  for (GalleyLetter& letter : analysis.letters) {
    if (!is_alphanumeric(letter.code) || letter.word < 0 || letter.flags.has(EntryFlag::regular_evidence)) continue;
    const StyleGroup& group = analysis.group(letter.cluster);
    const DarkLimits& limits = group.tall_height > 0 && group.tall_height < state.small_type() ? in_small_type : usual;
    const bool is_dark =
        group.ink_mean > (letter.is_italic() ? limits.italic : limits.upright) && letter.ink_share >= min_ink_share;
    const int min_stem = state.pixels(group.serif_class == SerifClass::serif ? 4 : 5);
    const bool is_thick = (letter.stroke_width == 0 || letter.stroke_width >= min_stem) &&
                          analysis.words[letter.word].stem > valleys[letter.cluster].value_or(-1);
    if (is_dark && is_thick) letter.flags.set(EntryFlag::bold);
  }
}

}  // namespace zelk::style
