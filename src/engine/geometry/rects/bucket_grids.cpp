// The square cells that list the records, and the rules for what at the ends of a query belongs to its neighbours.

#include "engine/geometry/rects/bucket_grids.h"

#include <algorithm>
#include <functional>

#include "engine/model/clump/clump.h"
#include "engine/model/io/box_file.h"
#include "host/base/threshold.h"
#include "host/page/letter.h"

namespace zelk {

// Sorts records into square cells so that a query looks only at the cells its box touches, then
// settles which records at its ends are its own. fill sizes the grid and enters the records;
// collect gathers candidates from the cells and tests their boxes exactly. The queries that answer
// a first and a second record hand the candidates to trim, which asks a judge about that pair
// until nothing more is dropped. A grid finds nothing until it is filled. pxy_grid is a shared
// instance that init_cheat_module fills and end_cheat_module empties.
PXY_GRID pxy_grid;

namespace {

// Of two letters in the box, the one that covers more of it.
INT_THRESHOLD letter_grid_prefer_overlap{"letter_grid_prefer_overlap", 1};

constexpr int cell_size = 64;
// A record that has no more than this many columns in the query only grazes it.
constexpr int max_grazing_width = 2;

I2BOX box_of(const boxstruct* character) { return character->box(); }
I2BOX box_of(const CLUMP* clump) { return clump->box; }
I2BOX box_of(const LETTER* letter) {
  return {letter->left, letter->top, letter->left + letter->width, letter->top + letter->height};
}

template <class Visit>
void for_each_cell(const I2BOX& box, int columns, int rows, Visit visit) {
  // Coordinates left of or above the page fall into cell 0, for records and queries alike, so they
  // still meet there. The loops stop at the last row and column, so a box beyond the grid visits
  // nothing.
  const auto cell = [](int coordinate) { return std::max(0, coordinate / cell_size); };
  for (int row = cell(box.top); row <= std::min(cell(box.bottom), rows - 1); ++row) {
    for (int column = cell(box.left); column <= std::min(cell(box.right), columns - 1); ++column) {
      visit(row * columns + column);
    }
  }
}

template <class Record>
Record* leftmost(const std::vector<Record*>& records, const void* except = nullptr) {
  // Stays null when there is no record besides `except`. Of several with the same left edge the
  // earliest in the list wins.
  Record* best = nullptr;
  for (Record* record : records) {
    if (record != except && (!best || box_of(record).left < box_of(best).left)) best = record;
  }
  return best;
}

// second_and_stop ends the trimming with only a first record, while second goes on to look for
// another one.
enum class Drop { neither, first, second, second_and_stop };

// Drops records from the left end for as long as `judge`, given the boxes of the first two, asks for it.
template <class Record, class PickSecond, class Judge>
Overlapping<Record> trim(std::vector<Record*> records, PickSecond pick_second, Judge judge) {
  // Each further round has erased one record, so the loop ends. With fewer than two records there
  // is no second, and the judge is not asked.
  for (;;) {
    Record* first = leftmost(records);
    Record* second = pick_second(records, first);
    const Drop drop = second ? judge(box_of(first), box_of(second)) : Drop::neither;
    if (drop == Drop::neither) return {std::move(records), first, second};
    records.erase(std::ranges::find(records, drop == Drop::first ? first : second));
    if (drop == Drop::second_and_stop) return {std::move(records), first, nullptr};
  }
}

// Then they lie one above the other, on different text lines.
bool both_reach_across(const I2BOX& query, const I2BOX& first, const I2BOX& second) {
  return first.right >= query.right - 1 && second.left <= query.left + 1;
}

Drop judge_character_boxes(const I2BOX& query, const I2BOX& first, const I2BOX& second) {
  if (both_reach_across(query, first, second)) {
    const auto covers_rows = [&](const I2BOX& box) { return box.top <= query.top && box.bottom >= query.bottom; };
    // Of two stacked boxes only one may stay. The first must span all rows of the query to be kept
    // at all.
    if (!covers_rows(first)) return Drop::first;
    // Compares the query's middle with the mean of the two boxes' middles, scaled by four to stay
    // in integers. With the query in rows 50 to 70, the first in 10 to 75 and the second in 40 to
    // 100, 240 > 225, so the query lies low and the first is dropped.
    const bool query_lies_low = 2 * (query.top + query.bottom) > first.top + first.bottom + second.top + second.bottom;
    return covers_rows(second) && query_lies_low ? Drop::first : Drop::second_and_stop;
  }
  // The first goes if it lies more outside the query than inside and the second starts almost at
  // the query's left edge. For a query from 100, a first box from 80 to 110 has 20 columns outside
  // and 10 inside.
  if (second.left <= query.left + max_grazing_width && query.left - first.left > first.right - query.left) {
    return Drop::first;
  }
  // The mirror image at the right end. What follows the second starts no further left, so the
  // search stops here.
  if (first.right >= query.right - max_grazing_width && query.right - second.left < second.right - query.right) {
    return Drop::second_and_stop;
  }
  return Drop::neither;
}

// A query among its neighbours on a text line.
struct QueryInLine {
  I2BOX box;
  const I2BOX* left;
  const I2BOX* right;

  bool grazed_from_left(const I2BOX& record) const {
    // Counts only the columns that the left neighbour does not cover already. If that neighbour
    // ends at 99, a record from 90 to 101 has 2 columns of its own and grazes, however far it
    // reaches into the query. The width turns negative when the neighbour covers the record's end,
    // which also counts as grazing.
    const int own_width = record.right - (left ? std::max(record.left, left->right) : record.left);
    return std::min(own_width, box.h_overlap(record)) <= max_grazing_width;
  }

  bool grazed_from_right(const I2BOX& record) const {
    const int own_width = (right ? std::min(record.right, right->left) : record.right) - record.left;
    return std::min(own_width, box.h_overlap(record)) <= max_grazing_width;
  }

  Drop judge(const I2BOX& first, const I2BOX& second, bool drop_grazing) const {
    // Of two stacked records, the one that misses the query's middle row belongs to another line.
    // If both hold it, the widths decide below.
    if (both_reach_across(box, first, second)) {
      const auto holds_middle = [&](const I2BOX& b) { return b.top <= box.centre_y() && box.centre_y() <= b.bottom; };
      if (!holds_middle(first)) return Drop::first;
      if (!holds_middle(second)) return Drop::second;
    }
    if (!drop_grazing) return Drop::neither;
    // Only the record with the smaller overlap can be dropped as grazing, so with equal overlaps
    // both stay.
    if (box.h_overlap(second) < box.h_overlap(first) && grazed_from_right(second)) return Drop::second;
    if (box.h_overlap(first) < box.h_overlap(second) && grazed_from_left(first)) return Drop::first;
    return Drop::neither;
  }
};

// The letters are sorted from left to right.
const LETTER* second_letter(const std::vector<const LETTER*>& letters, const LETTER* first, const QueryInLine& query) {
  const LETTER* second = leftmost(letters, first);
  // Without both neighbours it can't be told whether the next letter merely grazes, so plain
  // left-to-right order holds.
  if (!second || !letter_grid_prefer_overlap || !query.left || !query.right) return second;
  for (const LETTER* letter : letters) {
    const bool overlaps_more = query.box.h_overlap(box_of(letter)) > query.box.h_overlap(box_of(second));
    // Moves on only while the present choice grazes the query from the left. A letter passed over
    // stays in the records.
    if (letter != first && overlaps_more && query.grazed_from_left(box_of(second))) second = letter;
  }
  return second;
}

}  // namespace

template <class Record>
void BucketGrid<Record>::uniq(std::vector<Record*>& records) {
  std::ranges::sort(records, [](Record* a, Record* b) {
    // The address breaks ties between equal left edges. Without it the repeats of two such records
    // could alternate, and unique drops only adjacent ones.
    return box_of(a).left != box_of(b).left ? box_of(a).left < box_of(b).left : std::less<>()(a, b);
  });
  records.erase(std::unique(records.begin(), records.end()), records.end());
}

template <class Record>
void BucketGrid<Record>::fill(const std::vector<Record*>& records) {
  // Comes before the early return, so that a grid without usable records ends up empty instead of
  // keeping the old ones.
  clear();
  I2BOX bounds;
  for (Record* record : records) bounds |= box_of(record);
  if (bounds.right <= 0 || bounds.bottom <= 0) return;

  // The extra column is for a right edge on a cell border: 128 rounds up to 2 columns, but
  // for_each_cell also visits column 2, so 3 are needed. Rows work the same way.
  columns_ = (bounds.right + cell_size - 1) / cell_size + 1;
  rows_ = (bounds.bottom + cell_size - 1) / cell_size + 1;
  cells_.resize(static_cast<std::size_t>(columns_) * rows_);
  for (Record* record : records) {
    for_each_cell(box_of(record), columns_, rows_, [&](int cell) { cells_[cell].push_back(record); });
  }
}

template <class Record>
std::vector<Record*> BucketGrid<Record>::collect(const I2BOX& query) const {
  std::vector<Record*> found;
  // clear leaves the old column and row counts in place, so without this test the walk would index
  // into an empty vector.
  if (!non_empty()) return found;
  for_each_cell(query, columns_, rows_, [&](int cell) {
    for (Record* record : cells_[cell]) {
      const I2BOX box = box_of(record);
      // Sharing a cell is only a coarse match. Boxes that merely touch do not overlap.
      if (query.left < box.right && box.left < query.right && query.top < box.bottom && box.top < query.bottom) {
        found.push_back(record);
      }
    }
  });
  return found;
}

// The member templates are defined in this file, so each record type that other files use must be
// instantiated here.
template class BucketGrid<boxstruct>;
template class BucketGrid<const LETTER>;
template class BucketGrid<CLUMP>;

void PXY_GRID::init(const ISLIST<boxstruct>& boxes) {
  std::vector<boxstruct*> characters = boxes.pointers();
  // Boxes with code 0 are left out of the grid and can't be found by a query.
  std::erase_if(characters, [](const boxstruct* box) { return box->code == 0; });
  fill(characters);
}

Overlapping<boxstruct> PXY_GRID::overlapping_boxes(const I2BOX& query) const {
  return trim(collect(query), leftmost<boxstruct>,
              [&](const I2BOX& first, const I2BOX& second) { return judge_character_boxes(query, first, second); });
}

void LETTER_GRID::init(std::span<const LETTER> letters) {
  std::vector<const LETTER*> pointers;
  for (const LETTER& letter : letters) pointers.push_back(&letter);
  fill(pointers);
}

Overlapping<const LETTER> LETTER_GRID::overlapping_boxes(const I2BOX& query, const I2BOX* left,
                                                         const I2BOX* right) const {
  std::vector<const LETTER*> letters = collect(query);
  // Spaces go before the trimming, so that they can't take the place of the first or second
  // letter.
  std::erase_if(letters, [](const LETTER* letter) { return letter->code == LETTER::space_code; });
  uniq(letters);
  const QueryInLine in_line{query, left, right};
  // Grazing letters are dropped only if both neighbours are known; a query at the end of a line
  // keeps them.
  return trim(
      std::move(letters), [&](const auto& rest, const LETTER* first) { return second_letter(rest, first, in_line); },
      [&](const I2BOX& first, const I2BOX& second) { return in_line.judge(first, second, left && right); });
}

void CLUMP_GRID::init(DLIST<CLUMP>& clumps) {
  // Compares only the list's address. To take in changes to the same list, call clear first, which
  // forgets the source.
  if (&clumps == source_) return;
  fill(clumps.pointers());
  source_ = &clumps;
}

void CLUMP_GRID::clear() {
  BucketGrid::clear();
  source_ = nullptr;
}

std::vector<CLUMP*> CLUMP_GRID::overlapping_boxes(const I2BOX& query) const {
  std::vector<CLUMP*> clumps = collect(query);
  uniq(clumps);
  return clumps;
}

Overlapping<CLUMP> CLUMP_GRID::overlapping_boxes(const I2BOX& query, const I2BOX* left, const I2BOX* right) const {
  const QueryInLine in_line{query, left, right};
  // Unlike for letters, grazing clumps are dropped even if a neighbour is null.
  return trim(overlapping_boxes(query), leftmost<CLUMP>,
              [&](const I2BOX& first, const I2BOX& second) { return in_line.judge(first, second, true); });
}

void init_cheat_module(const ISLIST<boxstruct>& boxes) { pxy_grid.init(boxes); }

void end_cheat_module() { pxy_grid.clear(); }

}  // namespace zelk
