/*
 * Runs a segment through a class's four levels of prototypes. cs_test_class does so strictly and
 * records what it learns in the work: a direct answer, a score, or classes that are no longer
 * possible. passes_loosely repeats the walk with wider limits and only reports the outcome.
 */
#include "engine/recognition/csel/search/level_cascade.h"

#include <algorithm>

namespace zelk::csel {
namespace {

using PassedLevels = std::bitset<level_count>;

// For segments that no class has accepted within its limits.
constexpr int widened(int limit) { return limit + limit / 2; }

// The nearer the segment is to a prototype, the fewer other classes it can be.
void restrict_classes(const LevelPrototype& prototype, int distance, ClassId own, ClassSet& possible) {
  constexpr int bucket_width = 1280;  // of distance
  constexpr int bucket_count = 15;
  constexpr int masked_classes = 104;  // the masks say nothing of the classes after these
  const int excess = distance - prototype.mask_offset;
  if (excess >= bucket_count * bucket_width || prototype.masks.empty()) return;
  // An excess below 0 gives bucket 0, 0 to 1279 gives 1, 1280 gives 2, and the last one admitted,
  // 19199, gives 15.
  const int bucket = excess < 0 ? 0 : excess / bucket_width + 1;
  // Past the last key the masks set no limit. This relies on the masks being sorted by key.
  if (bucket > prototype.masks.back().key >> 4) return;

  ClassSet kept = ~ClassSet() << masked_classes;
  kept.set(own);
  for (const auto [key, classes] : prototype.masks) {
    // The key's upper part is the bucket and its low four bits the shift in steps of 8: 0x23
    // applies from bucket 2 on and starts at class 24. Masks of nearer buckets count too, so the
    // kept set grows with distance.
    if (key >> 4 <= bucket) kept |= ClassSet(classes) << 8 * (key & 15);
  }
  possible &= kept;
}

// The levels from the prototype's own on that a segment at this distance from it has passed.
PassedLevels levels_passed(const LevelPrototype& prototype, int own_level, int distance) {
  PassedLevels passed;
  for (int level = own_level; level < level_count; ++level) {
    // Limits count from the prototype's own level: for one of level 1, pass_limits[2] belongs to
    // level 3.
    passed[level] = distance < prototype.pass_limits[level - own_level];
  }
  return passed;
}

}  // namespace

void cs_test_class(ClassId id, cs_work_struct& work, const cs_context_struct& context) {
  const ShapeClass& shape_class = context.shape_class(id);
  if (shape_class.levels.empty()) return;
  int best = work.class_scores[id];
  PassedLevels passed;
  for (int level = 0; level < level_count; ++level) {
    for (const LevelPrototype& prototype : shape_class.levels[level]) {
      const int margin = cs_proto_margin(prototype.radius, prototype.vector, work.probe.shape);
      if (margin > 0) continue;
      // The margin is the distance less the radius, so this restores the distance.
      const int distance = prototype.radius + margin;
      if (distance < prototype.pass_limits.front()) {
        if (distance < prototype.certain_limit) {
          return work.answer_directly(shape_class.code, AnswerSource::level_prototype,
                                      {prototype.vector, prototype.certain_limit, distance});
        }
        if (distance < prototype.near_limit) {
          if (distance < prototype.close_limit) work.may_be_joined = false;
          best = std::min(best, distance - prototype.certain_limit);
        }
        passed |= levels_passed(prototype, level, distance);
      }
      // Applies to any prototype whose radius holds the segment, even when the distance is beyond
      // its pass limit.
      restrict_classes(prototype, distance, id, work.possible);
    }
    // A pass may come from a prototype of an earlier level, so a level without a match of its own
    // need not fail.
    if (!passed[level]) {
      work.possible.reset(id);
      return;
    }
    work.class_scores[id] = best;
  }
}

bool passes_loosely(const ShapeClass& shape_class, const ShapeVector& shape) {
  if (shape_class.levels.empty()) return false;
  PassedLevels passed;
  for (int level = 0; level < level_count; ++level) {
    if (passed[level]) continue;
    const auto radius_of = [&](const LevelPrototype& prototype) {
      return level == 0 ? prototype.pass_limits.front() : widened(prototype.pass_limits.front());
    };
    const auto margin_to = [&](const LevelPrototype& prototype) {
      return cs_proto_margin(radius_of(prototype), prototype.vector, shape);
    };
    const auto& prototypes = shape_class.levels[level];
    const auto accepting = std::ranges::find_if(
        prototypes, [](int margin) { return margin <= 0; }, margin_to);
    if (accepting == prototypes.end()) return false;
    // Taken from the first accepting prototype, not the nearest. With pass limits 100 and 80, a
    // distance of 100 is accepted at level 0 and also passes level 1, as 80 widens to 120.
    const int distance = radius_of(*accepting) + margin_to(*accepting);
    for (int later = level + 1; later < level_count; ++later) {
      if (distance < widened(accepting->pass_limits[later - level])) passed.set(later);
    }
  }
  return true;
}

}  // namespace zelk::csel
