// What the language pack's trained model is made of. Tables are indexed by the model's class index.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "engine/model/choice/classifier_name.h"
#include "engine/recognition/langpack/probability_tree.h"

namespace zelk {

// Whose answers a candidate has: those of the pre-classification, of all fixed classifiers, of AMM and the
// pre-classification, or of everyone. FP is fixed pitch, VP variable pitch.
enum class COMB_TYPES { PreFP, PreVP, FixedFP, FixedVP, AMMFP, AMMVP, FULLFP, FULLVP, Auto };
inline constexpr std::array comb_names = {"PreFP", "PreVP",  "FixedFP", "FixedVP", "AMMFP",
                                          "AMMVP", "FULLFP", "FULLVP",  "Auto"};

// The segmentation trees. A "joined" tree estimates that a candidate is NOT several characters, a "broken" one that
// it is NOT a piece of one. Where a pair of trees is meant, either of the two names it.
enum class SEGP_TYPES {
  fp_pre_joined,
  fp_pre_broken,
  fp_joined,
  fp_broken,
  known_width,  // these two judge a choice by the candidate's width and gaps
  unknown_width,
  p1_joined,
  p1_broken,
  pre_joined,
  pre_broken,
  vp_joined,
  vp_broken,
  amm_joined,
  amm_broken,
  automatic,  // as segmenter_for_group says
};

// The stage at which a word is valued. Each word mode has four trees; see word_tree_type.
enum class WTREE_TYPES { precore, iterations, final, junk };
inline constexpr int word_mode_count = 6;
constexpr WTREE_TYPES word_tree_type(WTREE_TYPES stage, int mode) {
  return static_cast<WTREE_TYPES>(static_cast<int>(stage) + 4 * mode);
}

// A straight line, a x + b. The spreads `c` and `d` are only stored.
struct CHAR_SIZER {
  int reference = 0;  // the other class of a pair
  float a = 0;
  float b = 0;
  float c = 0;
  float d = 0;

  float at(float x) const { return x * a + b; }
};

// In a width table `pairs` predict the class's width from another's. In a gap table all predict a gap from the
// font's space size: `pairs` the whole gap before another class, the two others the class's own halves of a gap.
struct CHAR_SIZE_ARRAY {
  CHAR_SIZER leading;
  CHAR_SIZER trailing;
  std::vector<CHAR_SIZER> pairs;
};

enum SizeTable { upright_widths, italic_widths, upright_gaps, italic_gaps, size_table_count };
using SizeTables = std::array<std::vector<CHAR_SIZE_ARRAY>, size_table_count>;

// By how much distance another class may trail a classifier's top choice and still be worth considering.
struct CHOICE_PRUNER {
  int default_margin = 0;
  std::vector<int> keys;  // ascending
  std::vector<int> margins;

  int margin_of(int class_index) const;
};
// By the class of the top choice. An empty one prunes nothing.
using CP_ARRAY = std::vector<CHOICE_PRUNER>;

// In x-heights.
struct ClassWidth {
  float mean = 1;
  float sd = 0;
};

struct ModelTables {
  static constexpr int no_class = -1;
  using JunkClasses = std::array<int, 10>;

  int class_count = 0;
  std::vector<ClassWidth> widths{1};  // of all classes together, then of each
  std::array<TREE_PROB, static_cast<int>(COMB_TYPES::Auto)> cls_tree;
  std::array<TREE_PROB, static_cast<int>(COMB_TYPES::Auto)> Il1cls_tree;
  std::array<TREE_PROB, static_cast<int>(SEGP_TYPES::automatic)> seg_tree;
  std::array<TREE_PROB, 4 * word_mode_count> word_tree;
  SizeTables size_table;
  JunkClasses junk_chars{-1, -1, -1, -1, -1, -1, -1, -1, -1, -1};  // those most often read on noise, commonest first
  std::array<CP_ARRAY, classifier_count> pruner;

  bool has_class(int index) const { return index >= 0 && index < class_count; }
};

}  // namespace zelk
