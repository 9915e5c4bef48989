// Find the character boxes, letters or clumps that overlap a box without going through the whole page. The grids only
// point to the records, which must not move or change their boxes meanwhile.
#pragma once

#include <span>
#include <vector>

#include "host/base/box.h"
#include "host/base/list.h"

namespace zelk {

class CLUMP;
struct LETTER;
struct boxstruct;

// What overlaps a query, less the records at either end that belong rather to a neighbour.
template <class Record>
struct Overlapping {
  std::vector<Record*> records;
  Record* first = nullptr;   // The leftmost.
  Record* second = nullptr;  // The next, if there is one.
};

template <class Record>
class BucketGrid {
 public:
  bool non_empty() const { return !cells_.empty(); }
  void clear() { cells_.clear(); }

  // Sorts from left to right and drops repeats.
  static void uniq(std::vector<Record*>& records);

 protected:
  void fill(const std::vector<Record*>& records);
  // A record comes once for every cell that it shares with the query.
  std::vector<Record*> collect(const I2BOX& query) const;

 private:
  int columns_ = 0;
  int rows_ = 0;
  std::vector<std::vector<Record*>> cells_;
};

class PXY_GRID : public BucketGrid<boxstruct> {
 public:
  void init(const ISLIST<boxstruct>& boxes);
  // The records may hold repeats: see uniq.
  Overlapping<boxstruct> overlapping_boxes(const I2BOX& query) const;
};

// `left` and `right` are the boxes beside the query; either may be null. The records come from left to right.
class LETTER_GRID : public BucketGrid<const LETTER> {
 public:
  void init(std::span<const LETTER> letters);
  // Never finds a space.
  Overlapping<const LETTER> overlapping_boxes(const I2BOX& query, const I2BOX* left, const I2BOX* right) const;
};

class CLUMP_GRID : public BucketGrid<CLUMP> {
 public:
  // Does nothing when the grid was last built from the same list, even if that has changed since.
  void init(DLIST<CLUMP>& clumps);
  void clear();
  std::vector<CLUMP*> overlapping_boxes(const I2BOX& query) const;  // All of them.
  Overlapping<CLUMP> overlapping_boxes(const I2BOX& query, const I2BOX* left, const I2BOX* right) const;

 private:
  const DLIST<CLUMP>* source_ = nullptr;
};

// The true character boxes of the current page, for measuring the engine against them. Empty unless a client hands
// them in.
extern PXY_GRID pxy_grid;

void init_cheat_module(const ISLIST<boxstruct>& boxes);
void end_cheat_module();

}  // namespace zelk
