// The trained data of one language, loaded whole and checked.
#pragma once

#include <array>
#include <bitset>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "engine/recognition/csel/features/pre_classifier.h"
#include "engine/recognition/csel/library/prototypes.h"

namespace zelk::csel {

using ClassId = std::uint8_t;
using ClassList = std::vector<ClassId>;

inline constexpr int max_classes = 108;
inline constexpr ClassId no_class = 255;
using ClassSet = std::bitset<max_classes>;

// Of cs_segment_struct::aspect_percent; both ends are included.
struct AspectRange {
  std::uint16_t lowest = 0;
  std::uint16_t highest = 0;

  bool contains(int aspect) const { return aspect >= lowest && aspect <= highest; }
};

// Eight of the classes that stay possible when a segment is at a certain distance from a level prototype.
struct MaskEntry {
  std::uint8_t key = 0;  // high half: the distance bucket; low half: which eight
  std::uint8_t classes = 0;
};

inline constexpr int level_count = 4;

// A stage of the optional cascade that rules classes out before their quick prototypes are tried.
struct LevelPrototype {
  ShapeVector vector;
  int radius = 0;
  int near_limit = 0;
  int certain_limit = 0;
  int close_limit = 0;
  std::vector<int> pass_limits;  // below the first its own level is passed, below the next the level after, ...
  int mask_offset = 0;
  std::vector<MaskEntry> masks;
};

struct ShapeClass {
  Ravlin code = Ravlin::none;
  AspectRange aspects;
  std::shared_ptr<const PrototypeSet> prototypes;
  std::vector<std::vector<LevelPrototype>> levels;  // all of them, or none
  std::vector<std::uint16_t> groups;
};

// Prototypes that several classes share.
struct ClassGroup {
  std::shared_ptr<const PrototypeSet> prototypes;
  ClassList members;
};

struct AlternatePrototype {
  ShapeVector vector;
  int radius = 0;
};

struct Library {
  std::vector<ShapeClass> classes;
  std::vector<ClassGroup> groups;
  std::vector<std::vector<AlternatePrototype>> alternates;  // shapes of "l" that can only be "I", then only "1"
};

struct CodeMap {
  ClassList classes;

  ClassId operator[](Ravlin code) const {
    return number_of(code) < std::ssize(classes) ? classes[number_of(code)] : no_class;
  }
};

// Lists of classes in the order in which to try them; the first sets go by the lines that the segment reaches.
// A "single" set serves segments that are known to be one character.
enum class LibrarySet {
  small = 0,
  small_single = 1,
  tall = 2,
  tall_single = 3,
  descending_single = 4,
  descending = 5,
  full_height = 6,
  full_height_single = 7,
  below_baseline = 8,
  high = 9,
  on_baseline = 10,
  on_x_line_single = 11,
  on_x_line = 12,
  unplaced_single = 13,
  unplaced = 14,
  alphabetic_single = 16,
  alphabetic = 18,
  all = 19,
  dashes = 20,
  low_marks = 21,
  high_commas = 22,
  low_commas = 23,
  high_marks = 24,
};
inline constexpr int library_set_count = 25;

struct LanguageData {
  NormalisationTables normalisation;
  PreClassifierTables pre_classifier;
  Library text_library;
  Library numeric_library;
  CodeMap general_code_map;
  CodeMap numeric_code_map;
  CodeMap alphabetic_code_map;
  std::array<std::vector<ClassList>, library_set_count> sets;

  const std::vector<ClassList>& lists_of(LibrarySet set) const { return sets[static_cast<int>(set)]; }
};

// Null, after a warning that names the file, when one is missing or unsound.
std::unique_ptr<const LanguageData> load_language_data(const std::string& folder, RavlinLanguage language);

}  // namespace zelk::csel
