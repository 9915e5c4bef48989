// Grafts, prunes and folds trees of runs.

#include "engine/layout/decomp/cuts/run_tree.h"

#include <algorithm>

namespace zelk {

// A tree can be as deep as the map is high, so it is taken apart without recursion.
MAP_RUN::~MAP_RUN() {
  while (const auto child = children.pop_front()) children.splice_back(child->children);
}

MAP_RUN& MAP_RUN::ancestor() {
  MAP_RUN* run = this;
  while (run->parent) run = run->parent;
  return *run;
}

void MAP_RUN::add_child(MAP_RUN& child) {
  auto owned = take_from_list(&child);
  auto place = children.begin();
  while (place && place->x0 < child.x0) ++place;
  place.insert(std::move(owned));
  child.parent = this;
  ancestor().values += child.values;
}

void MAP_RUN::disconnect_parent(MAP_RUN_LIST& trees) {
  parent = nullptr;
  trees.push_back(take_from_list(this));
}

void MAP_RUN::discard_branch() {
  MAP_RUN* top = this;
  while (top->parent && top->parent->children.has_one_member()) top = top->parent;
  take_from_list(top);
}

void MAP_RUN::merge_children(int last_row) {
  for (MAP_RUN* run = this; run->row < last_row && !run->children.empty(); run = run->children.front()) {
    MAP_RUN& first = *run->children.front();
    while (MAP_RUN* other = next_in_list(&first)) first.absorb(*other, last_row);
  }
}

// Deletes the other run, which lies in the same row.
void MAP_RUN::absorb(MAP_RUN& other, int last_row) {
  x0 = std::min(x0, other.x0);
  x1 = std::max(x1, other.x1);
  values += other.values;
  while (MAP_RUN* child = other.children.front()) {
    if (row < last_row && !children.empty()) {
      children.front()->absorb(*child, last_row);
    } else {
      add_child(*child);
      child->merge_children(last_row);
    }
  }
  take_from_list(&other);
}

}  // namespace zelk
