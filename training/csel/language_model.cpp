/*
 * Builds the classifier's model for one language from examples and learnt prototypes. The examples
 * decide which shapes become classes, and the code map made from them then filters both examples
 * and prototypes, so it has to be complete before anything else is done. From the prototypes come
 * packed vectors with their thresholds and the alternates that split the "l" class. From the
 * examples come the aspect ranges, the search lists by lines and the pre-classifier's patterns. A
 * class id is a position in the list of classes, and all other tables refer to it.
 */
#include "training/csel/language_model.h"

#include <algorithm>
#include <cstdint>
#include <functional>
#include <numeric>
#include <stdexcept>

#include "engine/recognition/csel/library/block_file.h"

namespace zelk::training {
namespace {

using csel::ClassId;
using csel::ClassList;
using csel::LibrarySet;
using csel::no_class;

// Radii are distances. Within the certain one a prototype answers alone, so it keeps well clear of all rivals.
constexpr int widest_certain_radius = 52;
// Share of the distance to the nearest rival that the certain radius may fill: a rival at 50
// allows 40. From 65 on, the widest radius is the limit.
constexpr double clearance = 0.8;
constexpr int near_beyond_certain = 200;
constexpr int close_beyond_certain = 64;  // anything further from all prototypes is offered for chopping

constexpr int aspect_slack_percent = 20;
constexpr double rarest_pattern_share = 0.01;
// All vectors of a class must fit into one block of the library file.
constexpr std::size_t max_prototypes = csel::BlockFile::max_block / sizeof(csel::PackedVector);

struct MarkSet {
  LibrarySet set;
  std::u16string_view marks;
};

// What else a segment may be that was taken for a hyphen, period or comma by its size and place.
constexpr MarkSet mark_sets[] = {{LibrarySet::dashes, u"-~=•+«»"},
                                 {LibrarySet::low_marks, u".,"},
                                 {LibrarySet::high_commas, u",\""},
                                 {LibrarySet::low_commas, u",\""},
                                 {LibrarySet::high_marks, u"*^\"™"}};

using Prototypes = std::span<const LearntPrototype*>;

// Halves the prototypes again and again across their widest spread, so that the engine's clusters are tight.
void put_similar_together(Prototypes prototypes) {
  // A group that fits into one cluster needs no order of its own.
  constexpr std::size_t cluster_size = csel::PrototypeSet::cluster_size;
  if (prototypes.size() <= cluster_size) return;
  const auto distance_from = [](const LearntPrototype* pole) {
    return [pole](const LearntPrototype* prototype) { return csel::level_distance(pole->shape, prototype->shape); };
  };
  // Two poles far apart: the prototype farthest from the first one, then the one farthest from
  // that. Sorting by the difference of the distances puts those nearer the north pole in front.
  const auto from_north = distance_from(std::ranges::max(prototypes, {}, distance_from(prototypes.front())));
  const auto from_south = distance_from(std::ranges::max(prototypes, {}, from_north));
  std::ranges::stable_sort(prototypes, {},
                           [&](const auto* prototype) { return from_north(prototype) - from_south(prototype); });
  // Cuts at a whole number of clusters, so that none straddles both halves. If a cluster held 10,
  // 45 prototypes would split into 20 and 25, and those 25 into 10 and 15. Neither part is ever
  // empty.
  const std::size_t half = (prototypes.size() / cluster_size + 1) / 2 * cluster_size;
  put_similar_together(prototypes.first(half));
  put_similar_together(prototypes.subspan(half));
}

int certain_radius(const LearntPrototype& prototype, const std::function<bool(Ravlin)>& is_rival) {
  // Stands when no listed rival counts.
  int nearest = rival_range;
  for (const auto& [code, distance] : prototype.rivals) {
    if (distance < nearest && is_rival(code)) nearest = distance;
  }
  return std::min(widest_certain_radius, static_cast<int>(clearance * nearest));
}

// Letters and ASCII characters, which keep their place when classes have to be dropped.
bool is_indispensable(Ravlin code) {
  constexpr int ascii_count = 128;
  return number_of(code) < ascii_count || _Xtype(code).has_any(letter_types);
}

std::int16_t as_score(int distance) { return static_cast<std::int16_t>(csel::score_per_distance * distance); }

// The classes with any count, the most frequent first.
ClassList by_frequency(const std::vector<int>& counts) {
  ClassList classes;
  for (ClassId id = 0; id < counts.size(); ++id) {
    if (counts[id] > 0) classes.push_back(id);
  }
  // The sort is stable, so classes with equal counts stay in order of their ids.
  std::ranges::stable_sort(classes, std::greater{}, [&](ClassId id) { return counts[id]; });
  return classes;
}

class ModelBuilder {
 public:
  // Keeps pointers to the examples, so they must outlive the builder. Those of other languages, of
  // dropped classes and of touching pairs are left out.
  ModelBuilder(RavlinLanguage language, std::span<const ShapeExample> examples) : language_(language) {
    choose_classes(examples);
    for (const ShapeExample& example : examples) {
      if (class_of(example.code) != no_class) examples_.push_back(&example);
    }
  }

  // Can be called only once, because it moves the finished model out.
  LanguageModel build(std::span<const LearntPrototype> prototypes) {
    for (ClassId id = 0; id < model_.classes.size(); ++id) add_prototypes(id, prototypes);
    model_.alternates = {alternate(ravlin('I'), prototypes), alternate(ravlin('1'), prototypes)};
    measure_aspects();
    make_line_sets();
    make_mark_sets();
    fill_pre_classifier();
    return std::move(model_);
  }

 private:
  bool in_language(Ravlin code) const { return code != Ravlin::join && _xcinlang(code, language_, CharacterSet::all); }
  ClassId class_of(Ravlin code) const { return in_language(code) ? model_.code_map[code] : no_class; }

  // Where a language has more shapes than a library has room for, the rarest signs are left out.
  void choose_classes(std::span<const ShapeExample> examples) {
    std::map<Ravlin, int> counts;
    for (const ShapeExample& example : examples) {
      // Counts by shape: characters that share a representative are added up and become one class.
      if (in_language(example.code)) ++counts[_xchrep(example.code)];
    }
    std::vector<std::pair<Ravlin, int>> shapes(counts.begin(), counts.end());
    // The flag is compared before the count, so a letter seen 5 times ranks above a sign seen 500
    // times. Cutting off the end therefore drops the rarest signs first.
    std::ranges::stable_sort(shapes, std::greater{},
                             [](const auto& shape) { return std::pair(is_indispensable(shape.first), shape.second); });
    if (shapes.size() > csel::max_classes) shapes.resize(csel::max_classes);

    model_.code_map.classes.assign(ravlin_count, no_class);
    for (const auto& [shape, count] : shapes) {
      for (std::uint16_t number = 0; number < ravlin_count; ++number) {
        if (_xchrep(Ravlin{number}) == shape) {
          // The new class has not been appended yet, so the present size is its id. Every code of
          // the same shape gets it, even one without examples.
          model_.code_map.classes[number] = static_cast<ClassId>(model_.classes.size());
        }
      }
      model_.classes.emplace_back().code = shape;
    }
  }

  void add_prototypes(ClassId id, std::span<const LearntPrototype> all) {
    std::vector<const LearntPrototype*> prototypes;
    for (const LearntPrototype& prototype : all) {
      if (class_of(prototype.code) == id) prototypes.push_back(&prototype);
    }
    if (prototypes.size() > max_prototypes) throw std::runtime_error("a class has too many prototypes for its block");
    put_similar_together(prototypes);
    for (const LearntPrototype* prototype : prototypes) {
      const int certain = certain_radius(*prototype, [&](Ravlin code) {
        // A touching pair has no class but must still count as a rival, or it could be taken for a
        // single character with certainty. Rivals outside the language are ignored, which can
        // widen the radius.
        return code == Ravlin::join || (class_of(code) != no_class && are_told_apart(code, prototype->code));
      });
      // Vectors and thresholds are appended together and belong together by position.
      model_.classes[id].vectors.push_back(pack(prototype->shape));
      // Only the first value depends on the prototype. A certain radius of 40 gives the distances
      // -240, 200 and 64, each turned into a score.
      model_.classes[id].thresholds.push_back(
          {as_score(-certain - near_beyond_certain), as_score(near_beyond_certain), as_score(close_beyond_certain)});
    }
  }

  // The shapes of one member of the "l" class that neither of the others comes near.
  static TrainedAlternate alternate(Ravlin member, std::span<const LearntPrototype> prototypes) {
    constexpr int min_useful_radius = 8;
    TrainedAlternate alternate;
    for (const LearntPrototype& prototype : prototypes) {
      if (prototype.code != member) continue;
      // Here only the members of the "l" class count as rivals, whatever the language. A rival at
      // distance 9 leaves a radius of 7, which is dropped; one at 10 leaves 8, which is kept.
      const int radius = certain_radius(prototype, [](Ravlin code) { return _xchrep(code) == 'l'; });
      if (radius < min_useful_radius) continue;
      alternate.vectors.push_back(pack(prototype.shape));
      alternate.radii.push_back(as_score(radius));
    }
    return alternate;
  }

  void measure_aspects() {
    // An inverted range, which the first example replaces at both ends. Each class has at least
    // one, since classes are chosen from the examples.
    for (TrainedClass& shape_class : model_.classes) shape_class.aspects = {INT16_MAX, 0};
    for (const ShapeExample* example : examples_) {
      auto& [lowest, highest] = model_.classes[class_of(example->code)].aspects;
      // Widens the range by the slack on both sides: an aspect of 57 gives 45 to 68 after rounding
      // down.
      lowest = static_cast<std::uint16_t>(std::min<int>(lowest, example->aspect * (100 - aspect_slack_percent) / 100));
      highest =
          static_cast<std::uint16_t>(std::max<int>(highest, example->aspect * (100 + aspect_slack_percent) / 100));
    }
    // A rule, or a run of underscores, may be of any length.
    if (const ClassId dash = class_of(ravlin('-')); dash != no_class) model_.classes[dash].aspects.lowest = 0;
  }

  // First the classes seen between those lines, then all others, because sublines can be wrong.
  void make_line_sets() {
    const std::size_t class_count = model_.classes.size();
    std::vector counts(static_cast<int>(LibrarySet::all) + 1, std::vector<int>(class_count));
    for (const ShapeExample* example : examples_) {
      // Each example is counted once for either value of the flag, as the search may ask for both.
      for (const bool single : {false, true}) {
        ++counts[static_cast<int>(set_by_lines(example->lines, single))][class_of(example->code)];
      }
    }
    for (std::size_t set = 0; set < counts.size(); ++set) {
      ClassList rest;
      for (ClassId id = 0; id < class_count; ++id) {
        if (counts[set][id] == 0) rest.push_back(id);
      }
      // With counts of 0, 7, 0 and 9 the lists are {3, 1} and {0, 2}. A set that no example falls
      // into keeps a single list of all classes.
      model_.sets[set] = {by_frequency(counts[set]), rest};
      std::erase(model_.sets[set], ClassList{});
    }
    ClassList all(class_count);
    std::iota(all.begin(), all.end(), 0);
    // Replaces what the loop has put there by one plain list in the order of the classes.
    model_.sets[static_cast<int>(LibrarySet::all)] = {all};
  }

  void make_mark_sets() {
    for (const auto& [set, marks] : mark_sets) {
      ClassList classes;
      // Throws if a mark has no trained code. One that has a code but no class in this language is
      // merely dropped.
      for (const char16_t mark : marks) classes.push_back(class_of(trained_code({&mark, 1}).value()));
      std::erase(classes, no_class);
      model_.sets[static_cast<int>(set)] = {classes};
    }
  }

  // With its rare patterns too, a class would be proposed for nearly everything.
  void fill_pre_classifier() {
    using PatternCounts = std::array<std::array<int, csel::patterns_per_table>, csel::pattern_table_count>;
    std::vector<PatternCounts> counts(model_.classes.size());
    std::vector<int> totals(model_.classes.size());
    for (const ShapeExample* example : examples_) {
      const ClassId id = class_of(example->code);
      ++totals[id];
      for (int table = 0; table < csel::pattern_table_count; ++table) ++counts[id][table][example->patterns[table]];
    }
    for (ClassId id = 0; id < model_.classes.size(); ++id) {
      model_.pre_classifier.codes.push_back(model_.classes[id].code);
      for (int table = 0; table < csel::pattern_table_count; ++table) {
        for (int pattern = 0; pattern < csel::patterns_per_table; ++pattern) {
          // Among 250 examples a pattern must occur more than 2.5 times, so at least 3. In a class
          // with fewer than 100 examples a single occurrence is enough.
          model_.pre_classifier.rows[table][pattern][id] =
              counts[id][table][pattern] > rarest_pattern_share * totals[id];
        }
      }
    }
  }

  RavlinLanguage language_;
  std::vector<const ShapeExample*> examples_;
  LanguageModel model_;
};

}  // namespace

LanguageModel build_language_model(RavlinLanguage language, std::span<const ShapeExample> examples,
                                   std::span<const LearntPrototype> prototypes) {
  return ModelBuilder(language, examples).build(prototypes);
}

}  // namespace zelk::training
