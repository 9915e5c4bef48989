// The records in which text clumps are grouped into characters, lines and blocks. Every pass works on rows: the boxes
// of vertical text are transposed until its blocks are finished. Clumps always keep page coordinates.
#pragma once

#include <algorithm>
#include <deque>
#include <optional>
#include <span>
#include <vector>

#include "engine/model/clump/candidate.h"

namespace zelk {

struct CLUMPBLOCK;

struct CLUMPCHAR {
  I2BOX box;
  CLUMP_LIST clumps;  // the first stands for the character

  char16_t code() const { return clumps.empty() ? null_char : clumps.front()->first_char(); }
};

struct CLUMPLINE {
  I2BOX box;
  I2BOX band;                     // the strip of its block that the line stands for
  std::vector<CLUMPCHAR*> chars;  // by left edge
  CLUMPBLOCK* block = nullptr;
  bool merged = false;  // has given its characters away, and is dropped when the pass ends

  std::optional<int> top_level;     // of its small letters
  std::optional<int> bottom_level;  // the baseline
  int mean_size = 0;

  // Its neighbours at the same level, and how far its column reaches along that row.
  CLUMPLINE* left_line = nullptr;
  CLUMPLINE* right_line = nullptr;
  int left_reach = 0;
  int right_reach = 0;

  int char_count() const { return static_cast<int>(chars.size()); }
};

struct CLUMPBLOCK {
  I2BOX box;
  std::vector<CLUMPLINE*> lines;  // by top edge
  int mean_size = 0;
  int line_gap = 0;  // 0 when no line stands under another
  int line_height = 0;
  bool merged = false;
  bool vertical = false;

  int line_count() const { return static_cast<int>(lines.size()); }
};

// The text of one direction. It owns its records, and one that a pass drops stays in memory as long as the set.
class CLUMPLINE_SET {
 public:
  bool box_levels = false;  // a line's levels are the edges of its box
  bool raw_clumps = false;  // the clumps come from the page's outlines, not from recognised letters
  I2COORD resolution;

  std::vector<CLUMPCHAR*> chars;    // by left edge; also those that are in no line
  std::vector<CLUMPLINE*> lines;    // by bottom edge; not kept up once there are blocks
  std::vector<CLUMPBLOCK*> blocks;  // by bottom edge
  int max_line_height = 0;

  // The caller enters these in the arrays.
  CLUMPCHAR& new_char() { return char_store_.emplace_back(); }
  CLUMPLINE& new_line() { return line_store_.emplace_back(); }
  CLUMPBLOCK& new_block() { return block_store_.emplace_back(); }

 private:
  std::deque<CLUMPCHAR> char_store_;
  std::deque<CLUMPLINE> line_store_;
  std::deque<CLUMPBLOCK> block_store_;
};

// For the arrays that are ordered by bottom edge: the index of the first record whose bottom is greater than y, and the
// records from there on.
template <class Record>
int first_bottom_after(const std::vector<Record*>& records, int y) {
  const auto ends_above = [y](const Record* record) { return record->box.bottom <= y; };
  return static_cast<int>(std::ranges::partition_point(records, ends_above) - records.begin());
}

template <class Record>
std::span<Record* const> ending_below(const std::vector<Record*>& records, int y) {
  return std::span(records).subspan(first_bottom_after(records, y));
}

template <class Record>
void sort_by_bottom(std::vector<Record*>& records) {
  std::ranges::stable_sort(records, {}, [](const Record* record) { return record->box.bottom; });
}

constexpr bool straddles(const I2BOX& box, const I2BOX& area) { return area.overlaps(box) && !area.contains(box); }

// Grows `area` until no record that `counts` lies partly inside it.
template <class Record, class Predicate>
I2BOX closed_over(I2BOX area, const std::vector<Record*>& records, Predicate counts) {
  const auto sticks_out = [&](const Record* record) { return straddles(record->box, area) && counts(*record, area); };
  for (;;) {
    const auto found = std::ranges::find_if(records, sticks_out);
    if (found == records.end()) return area;
    area |= (*found)->box;
  }
}

template <class Record>
I2BOX closed_over(const I2BOX& area, const std::vector<Record*>& records) {
  return closed_over(area, records, [](const Record& record, const I2BOX&) { return !record.merged; });
}

// Where a character's class puts the levels of its line. A weight of 0 means that it does not tell.
struct LevelEstimate {
  int y = 0;
  int weight = 0;
};
struct LevelEstimates {
  LevelEstimate top;
  LevelEstimate bottom;
};
LevelEstimates clumpchar_levels(const CLUMPCHAR& character);

void set_clumpline_mean_size(CLUMPLINE& line);
// By how much another size may differ and still be the same type.
int size_tolerance(int mean_size);

// Moves the victim's characters over and marks it merged.
void absorb_clumpline(CLUMPLINE& survivor, CLUMPLINE& victim);
void drop_merged_clumplines(CLUMPLINE_SET& set);
// Ends a pass: drops the merged lines and restores the order. Answers `merges`.
int finish_line_pass(CLUMPLINE_SET& set, int merges);

// A pass that tries `merge` on every line that is still there; it answers how many merges it made of that line.
template <class Merge>
int merge_each_line(CLUMPLINE_SET& set, Merge merge) {
  int merges = 0;
  for (CLUMPLINE* line : set.lines) {
    if (!line->merged) merges += merge(*line);
  }
  return finish_line_pass(set, merges);
}

void transpose_clumpblock(CLUMPBLOCK& block);

}  // namespace zelk
