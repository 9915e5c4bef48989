// Two depth-first matchers of a text against a run of clumps: an exact one and a tolerant one.

#include "engine/recognition/core/word_search/string_match.h"

#include <bitset>

#include "engine/model/clump/lattice_choices.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

using enum MatchQuality;

// Both matchers follow candidates from clump to clump, using up the text as they go, and a path
// counts only if it reaches the end clump with no text left. The exact one stops at its first
// success, while the tolerant one grades each step and searches on for a path whose worst step is
// better. Both keep the present path in one vector and undo their last step on the way back.
std::unique_ptr<WORD_CH> reading_of(std::span<const GRPNCH> pairs) {
  auto reading = std::make_unique<WORD_CH>();
  reading->setup(pairs);
  return reading;
}

// The less blank a choice is, the fewer candidates may have been passed over just before it.
bool may_skip(const CLASS_CH& choice, int skips) {
  if (choice.flag(CLASS_CH_FLAGS::duplicate)) return false;
  // After one skip a reject_char no longer passes, and after two only a no_space_char does.
  return choice.is(no_space_char) || (skips < 2 && choice.is(null_char)) || (skips == 0 && choice.is(reject_char));
}

class ExactMatcher {
 public:
  explicit ExactMatcher(const CLUMP* end) : end_(end) {}

  // `skips` counts the candidates just passed over.
  bool match(std::u16string_view text, CLUMP& clump, int skips) {
    // For each candidate, spelling is tried before passing over, so a skip is used only where no
    // choice leads to the end.
    return std::ranges::any_of(clump.groups,
                               [&](CLUMPGRP& group) { return spell(text, group) || skip(text, group, skips); });
  }

  std::vector<GRPNCH> path;

 private:
  bool spell(std::u16string_view text, CLUMPGRP& group) {
    std::bitset<CLASS_CH::max_length + 1> failed_lengths;
    for (CLASS_CH& choice : group.choices) {
      // Two choices of one length that both start the text are the same string and leave the same
      // rest, so once one has failed the others need no try.
      if (choice.flag(CLASS_CH_FLAGS::duplicate) || is_proposal(choice) || failed_lengths[choice.length()]) continue;
      if (!text.starts_with(choice.get_str())) continue;
      if (take({&group, &choice}, text.substr(choice.length()), 0)) return true;
      failed_lengths.set(choice.length());
    }
    return false;
  }

  bool skip(std::u16string_view text, CLUMPGRP& group, int skips) {
    const auto blank =
        std::ranges::find_if(group.choices, [&](const CLASS_CH& choice) { return may_skip(choice, skips); });
    // The skipped candidate enters the path with its blank choice, so the path still covers every
    // clump up to the end.
    return blank && take({&group, blank.get()}, text, skips + 1);
  }

  bool take(GRPNCH pair, std::u16string_view rest, int skips) {
    CLUMP* const next = pair.group->end;
    path.push_back(pair);
    // Success leaves the pair in place, and failure removes it. A failed match therefore ends with
    // an empty path, which callers take as no match.
    if (next == end_ ? rest.empty() : next && match(rest, *next, skips)) return true;
    path.pop_back();
    return false;
  }

  const CLUMP* end_;
};

MatchQuality character_quality(char16_t wanted, char16_t read) {
  if (wanted == read) return exact;
  for (const std::u16string_view family : {u"0O", u"1Il"}) {
    if (is_one_of(wanted, family) && is_one_of(read, family)) return look_alike;
  }
  return ChrUConv2Upper(wanted) == ChrUConv2Upper(read) ? other_case : none;
}

// The text is as long as the choice.
MatchQuality choice_quality(std::u16string_view text, const CLASS_CH& choice) {
  // Proposals and answers without a log-probability must spell the text exactly; there is no
  // credit for a similar character.
  if (is_proposal(choice) || !choice.is_log_prob()) {
    if (choice.get_str() != text) return none;
    if (!is_proposal(choice)) return raw_choice;
    return choice.classifier == CLASSIFIER_NAME::AMBI ? ambiguity : wildcard;
  }
  MatchQuality worst = exact;
  for (int i = 0; i < choice.length(); ++i) worst = std::max(worst, character_quality(text[i], choice.get_ch(i)));
  return worst;
}

MatchQuality skip_quality(CLUMPGRP& group, bool follows_skip) {
  // A second skip in a row starts from none, so only a blank or a mark can save it. A reject_char
  // counts as blank for the first skip only.
  MatchQuality best = follows_skip ? none : skipped_other;
  for (const CLASS_CH& choice : scored_choices(group)) {
    if (choice.flag(CLASS_CH_FLAGS::duplicate)) continue;
    if (choice.is(null_char) || choice.is(no_space_char) || (!follows_skip && choice.is(reject_char)))
      return skipped_blank;
    if (choice.is_any_of(u"'`-_,.\"")) best = skipped_mark;
  }
  return best;
}

class TolerantMatcher {
 public:
  struct Progress {
    // The text still to be spelt. The quality is the worst so far, and only the count in a row
    // goes back to 0 when a choice is read.
    std::u16string_view rest;
    MatchQuality quality = exact;
    int skips_in_a_row = 0;
    int skips = 0;
  };

  explicit TolerantMatcher(const CLUMP* end) : end_(end) {}

  void match(CLUMP& clump, const Progress& progress) {
    for (CLUMPGRP& group : clump.groups) {
      const bool spelt = spell(group, progress);
      // In a clump with this flag only the first candidate is tried, and it is never passed over.
      if (clump.flag(CLUMP_FLAGS::row_repeat)) return;
      // A candidate that matched any part of the text is not also skipped, even if that match led
      // nowhere.
      if (spelt || progress.skips >= max_skips || progress.skips_in_a_row >= max_skips_in_a_row) continue;
      const MatchQuality quality = std::max(progress.quality, skip_quality(group, progress.skips_in_a_row > 0));
      go_past(group, {progress.rest, quality, progress.skips_in_a_row + 1, progress.skips + 1});
    }
  }

  MatchQuality best = none;
  std::vector<GRPNCH> best_path;

 private:
  static constexpr std::size_t max_characters_per_group = 3;
  static constexpr int max_skips = 4;
  static constexpr int max_skips_in_a_row = 2;

  // True if any choice matches the start of the text.
  bool spell(CLUMPGRP& group, const Progress& progress) {
    bool spelt = false;
    for (std::size_t length = 1; length <= std::min(max_characters_per_group, progress.rest.size()); ++length) {
      MatchQuality quality = none;
      CLASS_CH* chosen = nullptr;
      for (CLASS_CH& choice : group.choices) {
        if (choice.flag(CLASS_CH_FLAGS::duplicate) || choice.get_str().size() != length) continue;
        const MatchQuality offered = choice_quality(progress.rest.substr(0, length), choice);
        // Of equally good choices the first stays.
        if (offered >= quality) continue;
        quality = offered;
        chosen = &choice;
      }
      if (!chosen) continue;
      spelt = true;
      path_.push_back({&group, chosen});
      go_past(group, {progress.rest.substr(length), std::max(progress.quality, quality), 0, progress.skips});
      path_.pop_back();
    }
    return spelt;
  }

  void go_past(const CLUMPGRP& group, const Progress& progress) {
    // Quality can only get worse along a path, so one that is no better than the best complete
    // path is given up. This also drops steps of quality none, and ends all further search once an
    // exact path is found.
    if (progress.quality >= best) return;
    if (group.end != end_) {
      if (group.end) match(*group.end, progress);
    } else if (progress.rest.empty()) {
      best = progress.quality;
      best_path = path_;
    }
  }

  const CLUMP* end_;
  std::vector<GRPNCH> path_;
};

}  // namespace

std::vector<GRPNCH> match_string_groups(std::u16string_view text, CLUMP* first, CLUMP* end) {
  ExactMatcher matcher(end);
  matcher.match(text, *first, 0);
  return std::move(matcher.path);
}

std::unique_ptr<WORD_CH> extract_string(std::u16string_view text, CLUMP* first, CLUMP* end) {
  const std::vector<GRPNCH> pairs = match_string_groups(text, first, end);
  return pairs.empty() ? nullptr : reading_of(pairs);
}

MatchQuality find_string_match(std::u16string_view text, CLUMP* first, CLUMP* end, std::unique_ptr<WORD_CH>* reading) {
  TolerantMatcher matcher(end);
  matcher.match(*first, {text});
  // Without a match the caller's reading is left as it was.
  if (reading && matcher.best != none) *reading = reading_of(matcher.best_path);
  return matcher.best;
}

}  // namespace zelk
