// Keeps the choices of a candidate in order and their duplicate marks right.

#include "engine/model/choice/choice_order.h"

#include <tuple>
#include <utility>

#include "engine/model/choice/ranked_insert.h"

namespace zelk {
namespace {

using enum CLASS_CH_FLAGS;

// The newcomer's kind decides the comparison for both, since insert_ranked compares it with
// members of its own zone. Both comparisons let an equal member stay ahead, which puts the
// newcomer after its equals.
template <class Key>
CLASS_CH* insert_by_key(std::unique_ptr<CLASS_CH> choice, CLASS_CH_LIST& list, Key distance_key) {
  return insert_ranked(
      std::move(choice), list, log_prob, duplicate, [&](const CLASS_CH& old, const CLASS_CH& newcomer) {
        return newcomer.is_log_prob() ? old.clp >= newcomer.clp : distance_key(old) <= distance_key(newcomer);
      });
}

// Exchanges a choice with the one that follows it.
void let_pass(CLASS_CH_IT& it, CLASS_CH& follower) {
  // The follower is about to become the earlier of two equal strings, so the duplicate mark
  // changes hands. If the front one is already marked, a still earlier choice has the string and
  // both marks stay.
  if (follower == *it && !it->flag(duplicate)) {
    follower.set_flag(duplicate, false);
    it->set_flag(duplicate);
  }
  // The iterator stays on the choice that was passed, which preen_poset_order then compares with
  // its next follower.
  it.insert_before(take_from_list(&follower));
}

}  // namespace

CLASS_CH* insert_choice_into_poset(std::unique_ptr<CLASS_CH> choice, CLASS_CH_LIST& list) {
  return insert_by_key(std::move(choice), list,
                       [](const CLASS_CH& c) { return std::tuple(c.rank, c.distance, c.classifier); });
}

CLASS_CH* insert_choice_into_poset2(std::unique_ptr<CLASS_CH> choice, CLASS_CH_LIST& list) {
  return insert_by_key(std::move(choice), list,
                       [](const CLASS_CH& c) { return std::tuple(c.flag(bad_sublines), c.distance, c.classifier); });
}

// What lies before the iterator is already in order. With -5, -9, -7, the -7 passes the -9 and
// stops behind the -5. With -5, -9, -3, the -3 also beats the leader, so it is taken out and
// inserted afresh from the front, which also renews the marks.
void preen_poset_order(CLASS_CH_LIST& list) {
  for (auto it = list.begin(); it && it->is_log_prob();) {
    CLASS_CH* follower = it[1];
    const CLASS_CH* leader = it[-1];
    if (!follower || !follower->is_log_prob() || follower->clp <= it->clp) {
      ++it;
    } else if (leader && leader->clp < follower->clp) {
      insert_choice_into_poset(take_from_list(follower), list);
    } else {
      let_pass(it, *follower);
    }
  }
}

void reset_duplicates(CLASS_CH_LIST& list) {
  for (CLASS_CH& choice : list) choice.set_flag(duplicate, false);
  for (CLASS_CH& choice : list) {
    // The first choice with this string has already marked all later repeats in the zone.
    if (choice.flag(duplicate)) continue;
    for (CLASS_CH* later = next_in_list(&choice); later; later = next_in_list(later)) {
      // The log-probability zone ends here; a classifier's own answer is no duplicate of a choice
      // in it.
      if (choice.is_log_prob() && !later->is_log_prob()) break;
      if (*later == choice) later->set_flag(duplicate);
    }
  }
}

}  // namespace zelk
