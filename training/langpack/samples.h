// What reading a page with known text teaches about the model.
#pragma once

#include <compare>
#include <cstdint>
#include <vector>

#include "engine/recognition/langpack/model_tables.h"

namespace zelk::training {

// One of the model's trees: its array, and its place there.
struct TreeId {
  enum Kind : std::uint8_t { choice, stroke, segmentation, word, seam };

  Kind kind = seam;
  std::uint8_t number = 0;

  TreeId() = default;
  template <class Type>
  TreeId(Kind kind, Type type) : kind(kind), number(static_cast<std::uint8_t>(type)) {}
  TreeId(SEGP_TYPES type) : TreeId(segmentation, type) {}
  TreeId(WTREE_TYPES type) : TreeId(word, type) {}
  auto operator<=>(const TreeId&) const = default;
};

// The arguments of one look-up.
struct Question {
  TreeId tree;
  std::int16_t table = 0;
  std::int32_t key = 0;
  std::int32_t table2 = 0;

  auto operator<=>(const Question&) const = default;
};

struct Tally {
  float asked = 0;
  float right = 0;

  Tally& operator+=(const Tally& other) {
    asked += other.asked;
    right += other.right;
    return *this;
  }
};

struct Sample {
  Question question;
  Tally tally;
};

// A printed character; lengths are in x-heights.
struct SpacingSample {
  int class_index = 0;
  float width = 0;
  bool italic = false;
  int previous_class = -1;  // none at the start of a word
  float extra_gap = 0;      // before it, beyond the page's usual gap between letters
};

struct PageLesson {
  std::vector<Sample> samples;
  std::vector<SpacingSample> glyphs;
  std::vector<int> classes_on_dirt;
  std::vector<int> classes_set_alone;  // of printed characters that are words by themselves
  int characters = 0;
  int errors = 0;
};

}  // namespace zelk::training
