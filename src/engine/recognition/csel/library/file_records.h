// The records of the classifier's data files, as they lie on disk. The loader and the trainer share them.
#pragma once

#include <array>
#include <compare>
#include <cstdint>

#include "engine/recognition/csel/features/pre_classifier.h"
#include "engine/recognition/csel/library/library.h"

namespace zelk::csel {

inline constexpr std::uint16_t end_of_groups = 65535;

// A table in the first block of the same file.
struct TableEntry {
  std::int16_t unused = 0;
  std::int16_t offset = 0;
  std::int16_t size = 0;  // in bytes
};

struct StoredLibrarySet {
  std::int16_t list_count = 0;
  std::array<TableEntry, 5> lists{};
};

struct StoredGroupLinks {
  TableEntry class_groups_index;
  TableEntry group_lists;
  TableEntry group_members_index;
  TableEntry member_lists;
};

// Opens the directory file. There is one library for text and one for numeric fields.
struct StoredDirectory {
  static constexpr int class_count_word = 0;  // of the header
  static constexpr int alternate_count_word = 4;

  TableEntry header;
  TableEntry general_code_map;
  TableEntry text_class_codes;
  TableEntry numeric_code_map;
  TableEntry numeric_class_codes;
  TableEntry alphabetic_code_map;
  TableEntry group_counts;
  StoredGroupLinks text_links;
  StoredGroupLinks numeric_links;
  std::array<StoredLibrarySet, library_set_count> sets{};
  TableEntry text_aspect_ranges;
  TableEntry numeric_aspect_ranges;
};
static_assert(sizeof(StoredDirectory) == 902);

// A place in the class file.
struct BlockReference {
  std::int16_t block = 0;
  std::int16_t offset = 0;

  auto operator<=>(const BlockReference&) const = default;
};

// All there is to an alternate record, and the start of a class or group record.
struct StoredPrototypes {
  BlockReference vectors;
  BlockReference thresholds;
  std::uint16_t count = 0;
  std::uint16_t unused = 0;

  auto operator<=>(const StoredPrototypes&) const = default;
};

// A group record has the same form, without levels.
struct StoredClass {
  StoredPrototypes quick;
  BlockReference level_vectors;
  BlockReference level_thresholds;
  std::array<std::uint16_t, level_count> level_counts{};
  BlockReference level_records;
};
static_assert(sizeof(StoredPrototypes) == 12 && sizeof(StoredClass) == 32);

struct StoredLevelPrototype {
  static constexpr int radius_unit = 1024;

  std::uint8_t mask_count = 0;
  std::uint8_t radius = 0;
  std::uint16_t mask_offset = 0;
  std::array<MaskEntry, 20> masks{};
};
static_assert(sizeof(StoredLevelPrototype) == 44);

// Opens the pre-classifier file.
struct StoredPreClassifier {
  TableEntry codes;
  std::array<TableEntry, pattern_table_count> tables{};
  std::int16_t class_count = 0;
  std::int16_t fx_nchbytes = 0;  // of a row, before it is padded to words
  std::int16_t words_per_row = 0;
};
static_assert(sizeof(StoredPreClassifier) == 156);

}  // namespace zelk::csel
