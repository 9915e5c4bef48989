/*
 * Measures a character from its runs and keeps its list of readings in order. The stroke width
 * comes from a histogram of run lengths, and the profiles from a painted image. Readings enter
 * through zpx_add_guess, which zpx_prefer_char also uses when the winner is not yet in the list.
 * The word test looks only at the front reading of each character, so it depends on the lists
 * being sorted.
 */
#include "engine/recognition/zpx/passes/char_record.h"

#include <algorithm>
#include <numeric>

#include "engine/recognition/zpx/data/char_properties.h"

namespace zelk {
namespace {

constexpr int beaten_rival_percent = 80;

// Of a histogram by length.
int median_length(std::span<const int> counts) {
  const int total = std::accumulate(counts.begin(), counts.end(), 0);
  // Half the total, rounded up. For a single run that would be 1, which the sum could never
  // exceed, so 1 is taken off.
  const int middle = (total + 1) / 2 - ((total + 1) / 2 == total);
  for (int length = 1, sum = 0; length < std::ssize(counts); ++length) {
    const int before = sum;
    sum += counts[length];
    if (sum <= middle) continue;
    // With five runs of length 3 and five of length 4, middle is 5. At length 4, before is 5 and
    // sum is 10, so the answer is 3.
    const bool previous_is_nearer = before > middle - middle / 4 && sum - middle > middle - before;
    return previous_is_nearer ? length - 1 : length;
  }
  return 0;
}

}  // namespace

const ZPX_BITMAP& ZPX_CHAR::image() {
  // Painted once and kept: whoever changes the runs later must empty the bitmap, or the old image
  // stays.
  if (bitmap.empty()) bitmap = zpx_bitmap_from_runs(box, run_lists);
  return bitmap;
}

int zpx_stroke_width(const ZPX_CHAR& character) {
  const ZpxBox& box = character.box;
  // Leaves out an eighth of the height at the top and at the bottom: 5 rows each for a height of
  // 40.
  const int margin = box.height() / 8;
  std::vector<int> counts(box.width() + 1);
  for (const ZPX_RUN_LIST& list : character.run_lists) {
    for (const ZPX_RUN& run : list.runs) {
      const bool is_inside = run.y >= box.top + margin && run.y <= box.bottom - margin;
      if (is_inside && run.length() < std::ssize(counts)) ++counts[run.length()];
    }
  }
  // Long runs lie along a stroke; they count only when there is hardly anything else.
  const int size = std::min(box.width(), box.height());
  // For a size of 32 this keeps lengths 0 to 18. Since size is at most the width, the span fits
  // into counts.
  const std::span short_runs = std::span(counts).first(size / 16 + size / 2 + 1);
  const int all_count = std::accumulate(counts.begin(), counts.end(), 0);
  const int short_count = std::accumulate(short_runs.begin(), short_runs.end(), 0);
  const int median = median_length(short_count > std::max(all_count / 16, 1) ? short_runs : counts);
  return std::min(median, size);
}

std::vector<std::optional<ZpxRowEnds>> zpx_profiles(const ZPX_CHAR& character) {
  const ZPX_BITMAP image =
      character.run_lists.empty() ? character.bitmap : zpx_bitmap_from_region(character.box, character.run_lists);
  std::vector<std::optional<ZpxRowEnds>> rows(character.box.height());
  for (int y = 0; y < std::min<int>(image.height, rows.size()); ++y) rows[y] = zpx_row_ends(image, y);
  return rows;
}

bool zpx_word_all_in_class(std::span<const ZPX_CHAR> word) {
  bool after_capital_i = false;
  for (const ZPX_CHAR& character : word) {
    const int code = character.guesses.empty() ? 0 : character.guesses.front().code();
    // In "aIb" the small letter after the "I" settles the answer at once. An "I" in first place
    // gets the ordinary test instead.
    if (code == 'I' && &character != word.data()) {
      after_capital_i = true;
    } else if (!zpx_char_has_class(code, ZpxClass::small_letter)) {
      return false;
    } else if (after_capital_i) {
      return true;
    }
  }
  return !word.empty();
}

bool zpx_add_guess(ZPX_CHAR& character, ZPX_GUESS guess) {
  if (guess.is_single() && !zpx_is_recognisable(guess.code())) return false;
  if (character.run_lists.size() > 1 && guess.is_single() &&
      zpx_char_has_mark1(guess.code(), ZpxTrait::several_parts)) {
    // An eighth more for a character that is in several parts and should be: 160 becomes 180.
    guess.score = std::min(guess.score + guess.score / 8, zpx_full_score);
  }
  guess.text.resize(std::min(guess.text.size(), ZPX_GUESS::longest_text));
  zpx_sort_guesses(character.guesses);
  zpx_readd_guess(character.guesses, std::move(guess));
  return true;
}

void zpx_prefer_char(ZPX_CHAR& character, char winner, char rival, ZpxEvidences evidence) {
  ZPX_GUESS& loser = *zpx_find_guess(character.guesses, {&rival, 1});
  ZPX_GUESS* preferred = zpx_find_guess(character.guesses, {&winner, 1});
  const int score = loser.score;
  if (preferred && preferred->score >= score) return;
  // With the rival at 200 and the winner at 150, the rival drops to 160 and the winner takes the
  // 200.
  loser.set_score(score * beaten_rival_percent / 100, evidence);
  if (preferred) {
    preferred->set_score(score, evidence);
  } else {
    zpx_add_guess(character, {{winner}, score, evidence, loser.attributes});
  }
  // Sorting waits until here because loser and preferred point into the list.
  zpx_sort_guesses(character.guesses);
}

}  // namespace zelk
