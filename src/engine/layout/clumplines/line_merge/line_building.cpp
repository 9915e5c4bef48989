// Builds lines from characters, and drives the passes that merge them.
#include <cstdlib>

#include "engine/layout/clumplines/line_merge/clump_line_debug.h"
#include "engine/layout/clumplines/line_merge/clump_line_tunables.h"
#include "engine/layout/clumplines/line_merge/line_passes.h"

namespace zelk {
namespace {

// Turns characters into lines, then merges the lines until they settle. `build_clumplines` takes
// the characters in the order given, looks up the best line for each, and either appends to it or
// starts a new one. Both ways keep `set.lines` ordered by bottom edge, which the searches need.
// `process_lines` repeats the merge cycle until a cycle reports no merge, then measures the levels
// again and runs two closing passes once.
constexpr std::u16string_view marks = u"\"',-.\u00B7\u2018\u2019\u2022";
constexpr int min_overlap = 5;
constexpr int widest_box_level_tolerance = 8;
constexpr int small_line_limits[] = {8, 16};

// Needs at least one clump in the character, since it reads the first.
int size_of(const CLUMPCHAR& character) {
  return std::max({character.clumps.front()->band_quarter, character.box.width(), character.box.height()});
}

// Of two lines in one row the later is preferred, by as much as the rows that all three share.
bool is_better_line(const I2BOX& box, const I2BOX& line, const I2BOX& best) {
  // Lines in different rows compete by shared rows alone.
  if (line.v_overlap(best) <= 0) return box.v_overlap(line) > box.v_overlap(best);
  const int shared = std::min({line.bottom, best.bottom, box.bottom}) - std::max({line.top, best.top, box.top});
  // For a character in rows 0 to 20, a best line in 0 to 18 and a later one in 5 to 20, the shared
  // rows are 13. The later line scores 15 + 13 = 28 against 18 and wins, though it overlaps less.
  return best.left < line.left && box.v_overlap(line) + shared > box.v_overlap(best);
}

CLUMPLINE* best_line_for(const CLUMPLINE_SET& set, const I2BOX& box, int size) {
  CLUMPLINE* best = nullptr;
  for (CLUMPLINE* line : ending_below(set.lines, box.top)) {
    const bool in_reach = line->box.right >= box.left - 4 * std::min(size, line->box.height()) / 5;
    if (in_reach && box.v_overlap(line->box) >= min_overlap && (!best || is_better_line(box, line->box, best->box))) {
      best = line;
    }
    // Lines come in order of their bottoms, so the search can stop here. The first line that ends
    // too low has still been considered.
    if (line->box.bottom > box.bottom + size) break;
  }
  return best;
}

bool shares_a_level(const CLUMPCHAR& character, const CLUMPLINE& line, int tolerance) {
  const auto near = [&](int a, int b) { return std::abs(a - b) <= tolerance; };
  // An estimate of weight 0 says nothing about the level, so it must not match by chance.
  const auto agree = [&](LevelEstimate a, LevelEstimate b) { return a.weight > 0 && b.weight > 0 && near(a.y, b.y); };
  const LevelEstimates own = clumpchar_levels(character);
  return std::ranges::any_of(line.chars, [&](const CLUMPCHAR* other) {
    if (near(other->box.top, character.box.top) || near(other->box.bottom, character.box.bottom)) return true;
    const LevelEstimates levels = clumpchar_levels(*other);
    return agree(levels.top, own.top) || agree(levels.bottom, own.bottom);
  });
}

bool continues_line(const CLUMPLINE_SET& set, const CLUMPCHAR& character, int size, const CLUMPLINE& line) {
  const int overlap = character.box.v_overlap(line.box);
  const int height = character.box.height();
  const int gap = character.box.left - line.box.right;
  const bool is_mark = is_one_of(character.code(), marks);
  // The gap is negative where the character starts before the line ends, which passes.
  if (gap > size || overlap < height / 2) return false;
  if (overlap < 4 * line.box.height() / 9 && !is_mark) return false;
  if (overlap > 2 * height / 3 && (is_mark || overlap > 2 * line.box.height() / 3)) return true;
  // For a size of 40 the tolerance is 5 with box levels and 6 without; with box levels it never
  // exceeds 8.
  const int tolerance = set.box_levels ? std::min(size / 8, widest_box_level_tolerance) : size / 6;
  return gap < size / 2 && shares_a_level(character, line, tolerance);
}

// A line that has grown downwards moves past those that now end above it.
void add_to_line(CLUMPLINE_SET& set, CLUMPCHAR& character, CLUMPLINE& line) {
  // Must be looked up before the box grows, because the search starts from the old bottom edge.
  // Several lines may share that edge, hence the search for the pointer.
  const auto place =
      std::find(set.lines.begin() + first_bottom_after(set.lines, line.box.bottom - 1), set.lines.end(), &line);
  line.box |= character.box;
  line.chars.push_back(&character);
  // If the line grows from 100 to 110 and is followed by bottoms of 104 and 110, it moves behind
  // the 104 and stays ahead of the 110.
  const auto end = std::find_if(place + 1, set.lines.end(),
                                [&](const CLUMPLINE* other) { return other->box.bottom >= line.box.bottom; });
  std::rotate(place, place + 1, end);
}

CLUMPLINE& start_line(CLUMPLINE_SET& set, CLUMPCHAR& character) {
  CLUMPLINE& line = set.new_line();
  line.box = character.box;
  line.chars = {&character};
  set.lines.insert(set.lines.begin() + first_bottom_after(set.lines, line.box.bottom - 1), &line);
  return line;
}

int run_merge_cycle(CLUMPLINE_SET& set) {
  int merges = 0;
  for (const auto pass : {merge_contained_lines, merge_touching_lines, merge_short_line_fragments, merge_misc_chars,
                          merge_after_misc_chars, merge_gap_fragments, merge_nested_lines, merge_level_overlaps}) {
    merges += pass(set);
  }
  for (const int limit : small_line_limits) merges += merge_small_lines(set, limit);
  // These joins are within a line and are not counted, so they do not by themselves cause another
  // cycle.
  if (set.raw_clumps) {
    for (CLUMPLINE* line : set.lines) merge_split_chars(*line);
  }
  for (const auto pass : {merge_near_lines_left, merge_near_lines_right}) merges += pass(set);
  // `merge_by_baselines` compares these levels, so they are measured after the passes above have
  // changed the lines.
  find_clumpline_levels(set);
  for (const auto pass : {merge_by_baselines, merge_accents, merge_justified_lines}) merges += pass(set);
  // Done last, when the lines have their characters for this cycle.
  for (CLUMPLINE* line : set.lines) set_clumpline_mean_size(*line);
  return merges;
}

}  // namespace

void build_clumplines(CLUMPLINE_SET& set) {
  for (CLUMPCHAR* character : set.chars) {
    const int size = size_of(*character);
    CLUMPLINE* line = best_line_for(set, character->box, size);
    if (line && continues_line(set, *character, size, *line)) {
      add_to_line(set, *character, *line);
    } else {
      line = &start_line(set, *character);
    }
    // Covers both cases, as `line` now points to the grown line or the new one.
    set.max_line_height = std::max(set.max_line_height, line->box.height());
  }
}

void process_lines(CLUMPLINE_SET& set) {
  if (clumpline_display_processlines) show_clumplines("process_lines", set.lines);
  while (run_merge_cycle(set) > 0) continue;
  find_clumpline_levels(set);
  // These two run once, after the cycles, and what they join does not go through the cycle again.
  merge_3lines(set);
  merge_bullets(set);
}

}  // namespace zelk
