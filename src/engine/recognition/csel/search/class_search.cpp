/*
 * Narrows the library's classes down to one certain answer or a set of scored candidates for a
 * segment. cs_search_candidates takes the proposed classes first and then the library lists;
 * cs_test_class_list runs each list through the level cascade and hands the survivors to
 * cs_search_groups, which tries quick prototypes and then groups. The steps share the work struct:
 * `possible` loses classes as they are ruled out, `tried` marks those dealt with, and a direct
 * answer or a chosen group ends the search early. cs_search_all is a separate, looser pass that
 * clears `tried` and starts again.
 */
#include "engine/recognition/csel/search/class_search.h"

#include <algorithm>
#include <iterator>

#include "engine/recognition/csel/search/answer_list.h"
#include "engine/recognition/csel/search/level_cascade.h"
#include "engine/recognition/csel/search/library_sets.h"

namespace zelk::csel {
namespace {

// This lies above the 50 at which is_wide_for_its_rating flags any segment of aspect up to 179, so
// a list led by it still gets the join code, unless the mode is verbatim or the segment a single
// character.
constexpr int full_search_rating = 80;  // of all that only the full search finds

// Returns true when the class is certain.
bool test_quick_prototypes(ClassId id, cs_work_struct& work, const cs_context_struct& context) {
  const ShapeClass& shape_class = context.shape_class(id);
  int horizon = score_horizon(shape_class.code, work, context);
  // While the segment may still be joined, the horizon must reach the close limit, or a close
  // match could be passed over and may_be_joined would stay set.
  if (work.may_be_joined) horizon = std::max(horizon, shape_class.prototypes->close_limit());
  const PrototypeTest test = shape_class.prototypes->cs_proto_test(work.probe, horizon);
  if (test.certain) {
    work.answer_directly(shape_class.code, AnswerSource::quick_prototype, *test.certain);
    return true;
  }
  if (test.is_close) work.may_be_joined = false;
  // The level cascade may already have stored a lower score for this class, which must not be
  // lost.
  work.class_scores[id] = std::min(work.class_scores[id], test.score);
  work.best_class_score = std::min(work.best_class_score, test.score);
  return false;
}

Candidate candidate_for(ClassId id, const cs_work_struct& work, const cs_context_struct& context) {
  return {context.shape_class(id).code, work.class_scores[id]};
}

void keep_among_best_groups(ScoredGroup group, cs_work_struct& work) {
  // Ascending by score, with ties behind the earlier entry: if 300 and 500 are held, a new 300
  // goes second and the 500 drops out.
  work.best_groups.insert(std::ranges::upper_bound(work.best_groups, group.score, {}, &ScoredGroup::score), group);
  if (work.best_groups.size() > 2) work.best_groups.pop_back();
}

// The segment is one of the group's members: either one of them is certain, or all are candidates.
void settle_within_group(int group, ClassId found_through, cs_work_struct& work, const cs_context_struct& context) {
  const ClassList& members = context.library->groups[group].members;
  for (const ClassId member : members) {
    // The class that led here had its quick test in cs_search_groups, before any group was tried.
    const bool untested =
        member != found_through && context.in_language(context.shape_class(member).code) && work.is_open(member);
    if (untested && test_quick_prototypes(member, work, context)) return;
  }
  // Candidates from earlier lists give way to the group's members. All members are listed, even
  // untested ones, and chosen_group makes cs_work_finish cut only at the reject rating.
  work.candidates.clear();
  for (const ClassId member : members) work.candidates.push_back(candidate_for(member, work, context));
  work.chosen_group = group;
}

void test_groups_of(ClassId id, cs_work_struct& work, const cs_context_struct& context) {
  const auto is_possible = [&](ClassId member) {
    return work.possible[member] && context.in_language(context.shape_class(member).code);
  };
  for (const int index : context.shape_class(id).groups) {
    if (work.groups_tried[index]) continue;
    // Set before the checks, so that a group shared by several classes is tested once. Skipping it
    // for good is right even without a test, as `possible` only loses classes during the search.
    work.groups_tried[index] = true;
    const ClassGroup& group = context.library->groups[index];
    if (std::ranges::none_of(group.members, is_possible)) continue;
    const PrototypeTest test = group.prototypes->cs_proto_test(work.probe);
    if (test.is_close) work.may_be_joined = false;
    if (test.certain) return settle_within_group(index, id, work, context);
    if (test.score != no_score) keep_among_best_groups({index, test.score}, work);
  }
}

void list_members_of(ScoredGroup group, cs_work_struct& work, const cs_context_struct& context) {
  for (const ClassId member : context.library->groups[group.group].members) {
    // Members get the group's score, not their own; a code that is already listed keeps the lower
    // of the two scores.
    const Candidate candidate{context.shape_class(member).code, group.score};
    const auto listed = std::ranges::find(work.candidates, candidate.code, &Candidate::code);
    if (listed == work.candidates.end()) {
      work.candidates.push_back(candidate);
    } else if (candidate.score < listed->score) {
      *listed = candidate;
    }
  }
}

// The library sets are checked against the text library, which may be the larger.
bool in_library(ClassId id, const cs_context_struct& context) { return id < context.library->classes.size(); }

}  // namespace

void cs_search_groups(std::span<const ClassId> classes, cs_work_struct& work, const cs_context_struct& context) {
  for (const ClassId id : classes) {
    if (work.is_open(id) && test_quick_prototypes(id, work, context)) return;
  }

  if (!work.chosen_group && !context.library->groups.empty()) {
    for (const ClassId id : classes) {
      if (!work.tried[id]) test_groups_of(id, work, context);
      // Leaving here keeps the single classes below from being mixed with the members that
      // settle_within_group has listed.
      if (work.is_settled()) return;
    }
  }

  for (const ClassId id : classes) {
    if (work.tried[id] || work.class_scores[id] == no_score) continue;
    work.candidates.push_back(candidate_for(id, work, context));
    work.best_listed_score = std::min(work.best_listed_score, work.class_scores[id]);
  }
}

void cs_test_class_list(std::span<const ClassId> classes, cs_work_struct& work, const cs_context_struct& context) {
  for (const ClassId id : classes) {
    if (!work.is_open(id)) continue;
    const Ravlin code = in_library(id, context) ? context.shape_class(id).code : Ravlin::none;
    if (context.class_of(code) != no_class && context.admits_aspect(code, work.aspect)) {
      cs_test_class(id, work, context);
    } else {
      // This also counts against the class's groups, which are tested only while some member is
      // possible.
      work.possible.reset(id);
    }
    if (work.direct) return;
  }

  // Gathered only after the loop, because the cascade of a later class can rule out one that
  // passed before it.
  ClassList survivors;
  survivors.reserve(classes.size());
  std::ranges::copy_if(classes, std::back_inserter(survivors), [&](ClassId id) { return work.is_open(id); });
  cs_search_groups(survivors, work, context);
  if (work.direct) return;
  // This must follow cs_search_groups, which neither tries the groups of tried classes nor lists
  // them as candidates.
  for (const ClassId id : classes) work.tried.set(id);
  work.source = AnswerSource::candidate_search;
}

void cs_search_candidates(cs_work_struct& work, const cs_context_struct& context) {
  const SearchOrder order = choose_libset(work, context);
  cs_test_class_list(order.proposed, work, context);
  for (const ClassList& list : order.lists) {
    if (!work.is_settled()) cs_test_class_list(list, work, context);
  }
  // The two best groups are known only once all lists are done, so their members join the
  // candidates last.
  for (const ScoredGroup group : work.best_groups) list_members_of(group, work, context);
  work.source = AnswerSource::candidate_search;
}

void cs_search_all(cs_work_struct& work, const cs_context_struct& context) {
  work.source = AnswerSource::full_search;
  // From here on `tried` only stops a class that stands in several lists from being added twice.
  // `possible` is not consulted, so classes ruled out before get another chance.
  work.tried.reset();
  const auto search = [&](const ClassList& list) {
    for (const ClassId id : list) {
      if (work.tried[id] || !in_library(id, context)) continue;
      work.tried.set(id);
      const ShapeClass& shape_class = context.shape_class(id);
      if (shape_class.aspects.contains(work.aspect) && passes_loosely(shape_class, work.probe.shape)) {
        work.candidates.push_back({shape_class.code, work.class_scores[id], full_search_rating});
      }
    }
  };
  const SearchOrder order = choose_libset(work, context);
  search(order.proposed);
  std::ranges::for_each(order.lists, search);
}

}  // namespace zelk::csel
