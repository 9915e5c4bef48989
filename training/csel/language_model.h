// Puts together the classes, prototypes and search lists of one language.
#pragma once

#include <span>
#include <vector>

#include "training/csel/prototype_learning.h"

namespace zelk::training {

// Entry i of the thresholds belongs to vector i. Similar vectors stand next to each other, so
// their order matters.
struct TrainedClass {
  Ravlin code = Ravlin::none;
  csel::AspectRange aspects;
  std::vector<csel::PackedVector> vectors;
  std::vector<csel::ThresholdTriple> thresholds;
};

// One radius for each vector, as a score.
struct TrainedAlternate {
  std::vector<csel::PackedVector> vectors;
  std::vector<std::int16_t> radii;
};

// Class ids are positions in `classes`, so reordering these would invalidate the map, sets and
// tables.
struct LanguageModel {
  std::vector<TrainedClass> classes;  // the commonest first
  std::array<TrainedAlternate, 2> alternates;
  csel::CodeMap code_map;
  std::array<std::vector<csel::ClassList>, csel::library_set_count> sets;
  csel::PreClassifierTables pre_classifier;
};

// Throws std::runtime_error when a class has more prototypes than a block holds.
LanguageModel build_language_model(RavlinLanguage language, std::span<const ShapeExample> examples,
                                   std::span<const LearntPrototype> prototypes);

}  // namespace zelk::training
