// Connected areas of a cell map as trees of runs: a run hangs from a run of the row above that it touches.
#pragma once

#include "host/base/list.h"

namespace zelk {

class MAP_RUN;
using MAP_RUN_LIST = DLIST<MAP_RUN>;

// The text sizes recorded in some cells.
struct RunValues {
  int sum = 0;
  int count = 0;  // Of the cells that have one.

  RunValues& operator+=(const RunValues& other) {
    sum += other.sum;
    count += other.count;
    return *this;
  }
};

// The cells x0 <= x < x1 of one row. A run is owned by its parent, a root by the caller's list of trees.
class MAP_RUN : public DLIST_PTR {
 public:
  MAP_RUN(int x0, int x1, int row) : x0(x0), x1(x1), row(row) {}
  ~MAP_RUN() override;

  int width() const { return x1 - x0; }
  MAP_RUN& ancestor();  // The root of its tree.

  // Takes the run from its owner.
  void add_child(MAP_RUN& child);
  // Makes it a tree of its own.
  void disconnect_parent(MAP_RUN_LIST& trees);
  // Deletes this run and the chain above it, up to the nearest fork.
  void discard_branch();
  // Folds everything below this run into one run per row, down to `last_row`.
  void merge_children(int last_row);

  int x0;
  int x1;
  int row;
  RunValues values;  // A root also counts all that was ever added below it.
  MAP_RUN* parent = nullptr;
  MAP_RUN_LIST children;  // From left to right.

 private:
  void absorb(MAP_RUN& other, int last_row);
};

}  // namespace zelk
