// The ruling lines of one kind that each region holds, picked out once for a step that visits every region. A form has
// thousands of rules, and nearly all hang in the page, which is around every region.
#pragma once

#include <ranges>
#include <unordered_map>
#include <vector>

#include "engine/geometry/region/region.h"

namespace zelk {

// While it is in use rules may cease to be of the kind, but none may become so or be deleted.
template <bool (*is_of_kind)(const RULE_LINE&)>
class RuleSelection {
 public:
  // Pointers, in the order of the region's list.
  auto held_by(POLY_REGN& holder) {
    const auto [place, is_new] = rules_.try_emplace(&holder);
    if (is_new) {
      for (RULE_LINE& rule : holder.lines) {
        if (is_of_kind(rule)) place->second.push_back(&rule);
      }
    }
    return place->second | std::views::filter([](const RULE_LINE* rule) { return is_of_kind(*rule); });
  }

 private:
  std::unordered_map<const POLY_REGN*, std::vector<RULE_LINE*>> rules_;
};

}  // namespace zelk
