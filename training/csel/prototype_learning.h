// Finds the prototypes of every character, for all languages at once.
#pragma once

#include <map>
#include <span>
#include <vector>

#include "training/csel/examples.h"

namespace zelk::training {

struct LearntPrototype {
  Ravlin code = Ravlin::none;
  csel::ShapeVector shape;
  std::map<Ravlin, int> rivals;  // the distance to the nearest example of each other code that comes near at all
};

// Examples further from a prototype than this are no rivals.
inline constexpr int rival_range = 160;

// Whether mistaking one for the other is an error of the classifier, and not left to size or position.
bool are_told_apart(Ravlin a, Ravlin b);

// Clusters each character's examples, then moves the centres so as to widen the margins between classes.
std::vector<LearntPrototype> learn_prototypes(std::span<const ShapeExample> examples, int examples_per_prototype,
                                              int threads);

}  // namespace zelk::training
