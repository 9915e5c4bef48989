// Long runs of dots or dashes are leaders wherever they stand. A short run may as well be an ellipsis or a dash, so it
// is held back until the long ones have shown where the page's leaders end.
#include "engine/postprocess/underlines/letter_leaders.h"

#include <algorithm>
#include <cstdlib>
#include <ranges>
#include <vector>

#include "engine/postprocess/underlines/leaders.h"

namespace zelk {
namespace {

constexpr int min_sure_run = 5;
constexpr int max_step_growth = 5;
constexpr int min_leaders_to_align = 5;
constexpr int min_leaders_in_column = 3;
constexpr int column_reach_in_heights = 3;
constexpr int dot_position_tolerance = 2;

using LetterTest = bool (*)(const LETTER&);

bool is_dot_or_comma(const LETTER& letter) { return letter.code == u'.' || letter.code == u','; }

tagRECT box_of_run(const PageLetters& letters, LetterRange run) {
  tagRECT box;
  for (const LETTER& letter : letters.range(run.first, run.last)) box |= letter.rect();
  return box;
}

LetterRange even_run_from(const PageLetters& letters, int first, LetterTest belongs) {
  const auto step_to = [&](int index) { return letters[index].left - letters[index - 1].left; };
  int last = first;
  while (!letters[last].ends_line() && letters.at(last + 1) && belongs(letters[last + 1])) {
    // A jump ends the run: dots at 100, 110, 120 and 180 give a run of three, as 60 is more than
    // five times 10. The first step has nothing to be compared with and is accepted at any width.
    if (last > first && step_to(last + 1) > max_step_growth * step_to(last)) break;
    ++last;
  }
  return {first, last};
}

void align_leader_candidates(const PageLetters& letters, std::span<const LetterRange> candidates,
                             std::span<const tagRECT> leaders, LeaderKind kind) {
  int heights = 0;
  for (const tagRECT& leader : leaders) heights += leader.height();
  // The reach is three mean heights: five leaders with heights adding up to 30 give 90 / 5 = 18.
  // There must be at least one leader, which the caller's minimum ensures.
  const int reach = column_reach_in_heights * heights / static_cast<int>(leaders.size());
  // From the back, since a replacement moves the letters behind it.
  for (const LetterRange& run : candidates | std::views::reverse) {
    const int right = letters[run.last].right();
    const auto ends_there = [&](const tagRECT& leader) { return std::abs(leader.right - right) <= reach; };
    // Only the sure leaders are counted; a short run that is replaced does not support the next.
    if (std::ranges::count_if(leaders, ends_there) >= min_leaders_in_column) replace_run_by_leader(letters, run, kind);
  }
}

void find_leaders_among(const PageLetters& letters, LetterTest belongs, LeaderKind kind) {
  std::vector<tagRECT> leaders;
  std::vector<LetterRange> candidates;
  for (int index = 0; index < letters.count(); ++index) {
    if (!belongs(letters[index])) continue;
    const LetterRange run = even_run_from(letters, index, belongs);
    if (run.last - run.first + 1 < min_sure_run) {
      // The indices stay valid during the search, since later replacements only move letters
      // behind them.
      candidates.push_back(run);
      index = run.last;
    } else if (replace_run_by_leader(letters, run, kind) == LeaderPlace::not_made) {
      index = run.last;
    } else {
      // The leader now stands at the run's first index, so the loop goes on right behind it.
      leaders.push_back(letters[index].rect());
    }
  }
  if (std::ssize(leaders) >= min_leaders_to_align) align_leader_candidates(letters, candidates, leaders, kind);
}

// A dot that printed fat is read as a bullet, and would cut its leader in two.
bool is_fat_dot(const LETTER& before, const LETTER& letter, const LETTER& after) {
  const auto is_level_dot = [&](const LETTER& other) {
    return is_dot_or_comma(other) && std::abs(other.top - letter.top) <= dot_position_tolerance;
  };
  return (letter.code == u'\u2022' || letter.code == u'\u25AA') && is_level_dot(before) && is_level_dot(after) &&
         std::abs((after.left - letter.left) - (letter.left - before.left)) <= dot_position_tolerance;
}

}  // namespace

LeaderPlace replace_run_by_leader(const PageLetters& letters, LetterRange run, LeaderKind kind) {
  const bool opens_line = letters.starts_line(run.first);
  const bool ends_line = letters[run.last].ends_line();
  const LETTER* next = letters.at(run.last + 1);
  // The line goes on only if the next letter is not its last. A run that opens a line with nothing
  // or just one letter after it is therefore left as text.
  const bool line_goes_on = !ends_line && next && !next->ends_line();
  if (opens_line && !line_goes_on) return LeaderPlace::not_made;
  const bool between_letters = !opens_line && line_goes_on && !next->is_space();

  const int count = run.last - run.first + 1;
  // A run at the start of a line takes the letter behind it as neighbour, any other the one before
  // it. Inserting before deleting keeps that index valid.
  const int neighbour = opens_line ? run.last + 1 : run.first - 1;
  letters.container().InsertLeader(run.last + 1, neighbour, box_of_run(letters, run), count, kind);
  letters.container().DeleteLetters(run.first, count);
  // The mark of the line's end stood on the last letter of the run, which is gone, so the leader
  // takes it over.
  letters[run.first].ends.set(LetterEnd::line, ends_line);
  return between_letters ? LeaderPlace::between_letters : LeaderPlace::apart;
}

void find_dash_leaders(CPage& page) { find_leaders_among(PageLetters(page), is_dash, LeaderKind::dashed); }

void find_dot_leaders(CPage& page) {
  const PageLetters letters(page);
  // Both neighbours are needed, so the first and last letters are left out. A bullet turned into a
  // dot here can serve as the level neighbour of the next one, and the search below then sees
  // unbroken runs.
  for (int index = 1; index + 1 < letters.count(); ++index) {
    if (is_fat_dot(letters[index - 1], letters[index], letters[index + 1])) letters[index].code = u'.';
  }
  find_leaders_among(letters, is_dot_or_comma, LeaderKind::dotted);
}

}  // namespace zelk
