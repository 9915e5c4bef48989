// Compares the gap ratios of the letters that two words have in common.

#include "engine/style/weight/gap_differences.h"

#include <algorithm>
#include <cstdlib>

#include "engine/style/letters/letter_traits.h"

namespace zelk::style {
namespace {

// Compares the gap ratios of like letters in nearby words and votes on word weights by the result.
// `measure_word_gap_differences` must run first, since it stores the differences that
// `facing_difference` and the spreading functions read. Spreading also needs some words that
// already have a side flag to start from. Evening out lines and moving run ends compare pairs of
// words afresh, while `clear_long_runs` goes by evidence and ink alone. Without a common letter
// there is no mean, and that never passes for likeness.
struct MeanDifference {
  int sum = 0;
  int count = 0;

  void add(std::optional<int> difference) {
    sum += difference.value_or(0);
    count += difference.has_value();
  }
  std::optional<int> mean() const { return count == 0 ? std::nullopt : std::optional(sum / count); }
  // Opposite signs cancel before the absolute value is taken: 12 and -10 have a mean of 1.
  bool is_below(int limit) const { return count > 0 && std::abs(sum / count) < limit; }
};

// They differ by up to a point and a half.
bool have_similar_heights(const GalleyWord& a, const GalleyWord& b, int dpi) {
  // One close pair is enough, either the lowest or the highest heights. At 300 dpi the limit is 6
  // pixels, so heights of 20 to 40 match 22 to 30.
  return std::min(std::abs(a.min_height - b.min_height), std::abs(a.max_height - b.max_height)) <= dpi / 50;
}

// Pairs each usable letter with every like letter of the others, so repeated letters weigh more.
// The result is positive when the others have the larger ratios: 40 here against 52 and 47 there
// gives (12 + 7) / 2 = 9. The margin is asked only of the word's own letters.
std::optional<int> pair_difference(const GalleyWord& word, std::span<const GalleyWord> others, bool needs_margin) {
  MeanDifference difference;
  for (const GalleyLetter& letter : word.letters) {
    if (!is_alphanumeric(letter.code) || !letter.gap_ratio || (needs_margin && letter.margin == 0)) continue;
    for (const GalleyWord& other : others) {
      for (const GalleyLetter& twin : other.letters) {
        if (twin.code == letter.code && twin.gap_ratio) difference.add(*twin.gap_ratio - *letter.gap_ratio);
      }
    }
  }
  return difference.mean();
}

bool is_on_a_side(const GalleyWord& word) { return word.flags.has_any({WordFlag::plain_side, WordFlag::bold_side}); }

// `follows(word, neighbour, facing difference, the word's own difference)` is asked of each undecided word.
template <class Follows>
void spread_side(Words words, WordFlag side, Follows follows) {
  const int count = static_cast<int>(words.size());
  // This ends because each change puts a word on a side, and such words are passed over from then
  // on.
  for (bool changed = true; changed;) {
    changed = false;
    for (const int step : {1, -1}) {
      // The neighbour is the word visited just before, so a side can travel along many words in
      // one sweep. The signed `count` lets the backward start fall below zero for short lists.
      for (int i = step > 0 ? 1 : count - 2; i >= 0 && i < count; i += step) {
        GalleyWord& word = words[i];
        const GalleyWord& neighbour = words[i - step];
        // `facing_difference` takes its words in reading order, whatever the direction of the
        // sweep.
        const auto facing = step > 0 ? facing_difference(neighbour, word) : facing_difference(word, neighbour);
        const auto own = step > 0 ? word.difference_before : word.difference_after;
        if (is_on_a_side(word) || !facing || !follows(neighbour, *facing, own)) continue;
        vote_weight(word, side == WordFlag::bold_side);
        word.flags.set(side);
        changed = true;
      }
    }
  }
}

void spread_to_like_words(Words words, WordFlag side, int limit) {
  spread_side(words, side, [&](const GalleyWord& neighbour, int facing, std::optional<int>) {
    return neighbour.flags.has(side) && facing < limit;
  });
}

void vote_other_weight(GalleyWord& word) { vote_weight(word, !word.is_bold()); }

bool is_like_run(const GalleyWord& word, Words run, int dpi, int limit) {
  constexpr int min_comparisons = 6;
  MeanDifference difference;
  std::size_t similar = 0;
  for (const GalleyWord& other : run) {
    if (&other == &word || !have_similar_heights(word, other, dpi)) continue;
    ++similar;
    // Each other word adds one mean, however many letters it shares, so six words with a common
    // letter are needed.
    difference.add(letter_pair_difference(word, other));
  }
  // In a run of 8 more than 6 must be similar in height. When the word itself belongs to the run
  // it is skipped above, yet still counts in the size.
  return similar > 3 * run.size() / 4 && difference.count >= min_comparisons && difference.is_below(limit);
}

}  // namespace

void measure_word_gap_differences(Words words, int dpi) {
  constexpr std::size_t reach = 2;
  for (std::size_t i = 0; i < words.size(); ++i) {
    const auto difference_from = [&](Words others) {
      const auto is_similar = [&](const GalleyWord& other) { return have_similar_heights(words[i], other, dpi); };
      // One neighbour of another height drops the whole difference. With no neighbours, as before
      // the first word, the result is empty too.
      return std::ranges::all_of(others, is_similar) ? pair_difference(words[i], others, false) : std::nullopt;
    };
    words[i].difference_before = difference_from(words.first(i).last(std::min(i, reach)));
    words[i].difference_after = difference_from(words.subspan(i + 1, std::min(words.size() - i - 1, reach)));
  }
}

// The same boundary is measured from both sides, each time against up to two words. The smaller
// size counts, so -14 and 9 give 9; if only one side has a value, that one is used.
std::optional<int> facing_difference(const GalleyWord& earlier, const GalleyWord& later) {
  std::optional<int> smaller;
  for (const std::optional<int> difference : {earlier.difference_after, later.difference_before}) {
    if (difference && (!smaller || std::abs(*difference) < *smaller)) smaller = std::abs(*difference);
  }
  return smaller;
}

void spread_regular(Words words, int limit) { spread_to_like_words(words, WordFlag::plain_side, limit); }
void spread_bold(Words words, int limit) { spread_to_like_words(words, WordFlag::bold_side, limit); }

void spread_mixed(Words words, int limit) {
  constexpr int plainly_bolder = 21;  // a difference of gap ratios, as is `limit`
  spread_side(words, WordFlag::bold_side, [&](const GalleyWord& neighbour, int facing, std::optional<int> own) {
    // The word's own difference keeps its sign: 21 or more means that its gap ratios lie that far
    // below its neighbours'. A missing difference compares as less, so it fails here.
    return (neighbour.flags.has(WordFlag::bold_side) && facing < limit) ||
           (neighbour.flags.has(WordFlag::plain_side) && own >= plainly_bolder);
  });
}

// Swapping the words can change more than the sign, since only the letters of the first need a
// margin.
std::optional<int> letter_pair_difference(const GalleyWord& word, const GalleyWord& other) {
  return pair_difference(word, {&other, 1}, true);
}

void even_out_lines(Words words, int dpi, int limit) {
  for (const Words line : lines_of(words)) {
    // The longest word stands for the line, both in weight and in height; among equals the first
    // is taken.
    const GalleyWord& longest = *std::ranges::max_element(line, {}, &GalleyWord::length);
    const bool usual_weight = longest.is_bold();
    const auto usual = std::ranges::count(line, usual_weight, &GalleyWord::is_bold);
    const auto is_similar = [&](const GalleyWord& word) { return have_similar_heights(word, longest, dpi); };
    // A line of six may have two exceptions, but a line of five only one, since four words must
    // agree.
    if (usual < 4 || std::ssize(line) - usual > 2 || !std::ranges::all_of(line, is_similar)) continue;

    for (GalleyWord& word : line) {
      if (word.is_bold() == usual_weight) continue;
      MeanDifference difference;
      for (const GalleyWord& other : line) {
        // Weights are asked again for each word, so votes cast earlier in this loop can affect
        // later comparisons.
        if (other.is_bold() == usual_weight) difference.add(letter_pair_difference(word, other));
      }
      if (difference.is_below(limit)) vote_other_weight(word);
    }
  }
}

void move_run_ends(Words words, int dpi, int limit) {
  const auto same_weight = [](const GalleyWord& a, const GalleyWord& b) { return a.is_bold() == b.is_bold(); };
  // Votes wait until all runs have been compared, because both the runs and the comparisons depend
  // on the present weights.
  std::vector<GalleyWord*> marked;
  for (const Words run : runs_of(words, same_weight)) {
    GalleyWord* after = run.data() + run.size();
    if (!run.front().is_bold() || run.size() < 2 || run.data() == words.data() || after >= &words.back()) continue;
    for (GalleyWord* word : {run.data(), after}) {
      if (is_like_run(*word, run, dpi, limit)) marked.push_back(word);
    }
  }
  for (GalleyWord* word : marked) vote_other_weight(*word);
}

void clear_long_runs(Words words, bool of_bold_words) {
  constexpr int min_words = 21;
  constexpr int max_ink = 47;  // in percent of the boxes
  const auto alike = [](const GalleyWord& a, const GalleyWord& b) {
    return a.is_bold() == b.is_bold() && a.group == b.group;
  };
  for (const Words run : runs_of(words, alike)) {
    if (run.front().is_bold() != of_bold_words || std::ssize(run) < min_words) continue;
    int evidence = 0;
    int letters = 0;
    int ink = 0;
    for (const GalleyWord& word : run) {
      evidence += word.regular_evidence;
      letters += word.length();
      ink += word.ink;
    }
    // With 100 letters the evidence must be at least 21. The ink is a plain mean over the words,
    // whatever their length.
    if (evidence <= letters / 5 || ink / std::ssize(run) > max_ink) continue;
    for (GalleyWord& word : run) word.flags.clear({WordFlag::bold, WordFlag::bold_side});
  }
}

}  // namespace zelk::style
