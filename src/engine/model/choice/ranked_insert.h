// The insertion that the lists of choices and of word hypotheses share: two ordered zones, with repeats marked in each.
#pragma once

#include <memory>
#include <utility>

#include "host/base/list.h"

namespace zelk {

// Members with `front_flag` form the first zone. `stays_ahead(member, newcomer)` is the order within a zone.
template <class T, class Flag, class Order>
T* insert_ranked(std::unique_ptr<T> newcomer, DLIST<T>& list, Flag front_flag, Flag duplicate_flag, Order stays_ahead) {
  const bool in_front = newcomer->flag(front_flag);
  auto it = list.begin();
  while (!in_front && it && it->flag(front_flag)) ++it;
  const auto in_zone = [&] { return it && (!in_front || it->flag(front_flag)); };

  bool seen = false;
  for (; in_zone() && stays_ahead(*it, *newcomer); ++it) {
    if (*it == *newcomer) it->set_flag(duplicate_flag, std::exchange(seen, true));
  }
  newcomer->set_flag(duplicate_flag, seen);
  T* placed = it.insert_before(std::move(newcomer));
  for (; in_zone(); ++it) {
    if (*it == *placed) it->set_flag(duplicate_flag);
  }
  return placed;
}

}  // namespace zelk
