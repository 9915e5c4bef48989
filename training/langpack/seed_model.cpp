/*
 * Fills a language pack with probabilities set by hand, so that the engine has a model to start
 * from without any samples. The classes are listed first, because their number sizes the trees and
 * their order tells characters from non-characters. Each tree then gets its tables from a rule
 * that table_by_rule() compiles. The seam tree lies outside the pack, in the global chop_valuer,
 * and is filled along with it.
 */
#include "training/langpack/seed_model.h"

#include <algorithm>
#include <numeric>

#include "engine/recognition/langpack/chop_valuer.h"
#include "engine/recognition/langpack/feature_keys.h"
#include "engine/recognition/langpack/language_pack.h"
#include "training/corpus/alphabet.h"
#include "training/langpack/rule_tree.h"

namespace zelk::training {
namespace {

constexpr int class_capacity = 1024;
constexpr double probability_floor = 0.0003;
constexpr double sure = 0.99;

// The answers that are no characters; their classes come first.
constexpr char16_t non_characters[] = {reject_char, join_char, split_char};
// plant() takes the class indexes below this for non-characters, so list_classes() must enter them
// before anything else.
constexpr int non_character_count = std::size(non_characters);

// An empty tree would take every seam for certain, and sound letters would be cut for good.
constexpr double seam_probability = 0.05;

// The look-ups are made for their side effect, which is to enter each character; the order of the
// calls fixes the indexes. The pack and chop_valuer both go through here and so number their
// classes alike.
int list_classes(CLASSIND& classes) {
  classes.setup(class_capacity);
  for (const char16_t ch : non_characters) classes.ch_to_index(ch);
  for (const char16_t ch : {LANGPACK::fallback_char, u' ', no_space_char}) classes.ch_to_index(ch);
  for (const WeightedText& character : joint_alphabet()) classes.ch_to_index(character.text);
  return classes.ch_count();
}

// Looks at no digit, so its table is a single node on digit 0 with equal leaves.
Rule constant(double probability) {
  return [=](const RuleKey&) { return probability; };
}

void create(TREE_PROB& tree, int tables, std::span<const int> dims) {
  // The product is the number of different keys: dims of 2, 3 and 4 make 24.
  tree.create(tables, std::reduce(dims.begin(), dims.end(), 1, std::multiplies()), dims, probability_floor);
}

// The characters share one table, and the non-characters another.
void plant(TREE_PROB& tree, int classes, std::span<const int> dims, const Rule& rule, double for_non_characters) {
  create(tree, classes, dims);
  for (int table = 0; table < classes; ++table) {
    // Tables 0 and 3 are written out, and the rest refer to one of them: table 2 to 0, table 5 to
    // 3. Going upwards, a table is always there before another refers to it.
    const int shared = table < non_character_count ? 0 : non_character_count;
    if (table == shared) {
      tree.setup(table, table_by_rule(dims, table == 0 ? constant(for_non_characters) : rule));
    } else {
      tree.setup(table, shared);
    }
  }
}

// Any level above first_rank counts as a vote against. Two first ranks and one against give 0.99,
// two and two give 0.7; a single first rank gives 0.9 unopposed and 0.4 otherwise.
double by_votes(std::initializer_list<int> levels) {
  const auto first = std::ranges::count(levels, Agreement::first_rank);
  const auto lower = std::ranges::count(levels, Agreement::lower_rank);
  const auto against = std::ranges::count_if(levels, [](int level) { return level > Agreement::first_rank; });
  if (first >= 2) return against < first ? sure : 0.7;
  if (first == 1) return against == 0 ? 0.9 : 0.4;
  return lower > 0 ? 0.05 : 0.01;
}

void plant_class_trees(LANGPACK& model, int classes) {
  constexpr double for_non_characters = 0.01;
  // Values of digit 1 above 3 are folded back by 3, so that 5 votes as 2 does.
  const Rule pre = [](const RuleKey& key) { return by_votes({key[0], key[1] > 3 ? key[1] - 3 : key[1]}); };
  // Digit 3 is left out, so these trees never branch on it.
  const Rule full = [](const RuleKey& key) { return by_votes({key[0], key[1], key[2], key[4]}); };
  for (int number = 0; number < static_cast<int>(COMB_TYPES::Auto); ++number) {
    const auto type = static_cast<COMB_TYPES>(number);
    if (is_pre(type)) {
      plant(model.set_cls_tree(type), classes, precomb_dims, pre, for_non_characters);
    } else {
      plant(model.set_cls_tree(type), classes, comb_dims, full, for_non_characters);
    }
  }
}

// Doubts a candidate on which any of these digits of its key is set.
Rule doubtful_on(std::vector<int> digits) {
  // any_of stops at the first digit that is set, so for digits 5 and 6 the tree asks about 6 only
  // where 5 is 0. The digits are captured by value, since the rule outlives the call that makes
  // it.
  return [=](const RuleKey& key) {
    return std::ranges::any_of(digits, [&](int digit) { return key[digit]; }) ? 0.4 : sure;
  };
}

void plant_segmentation_trees(LANGPACK& model, int classes) {
  using enum SEGP_TYPES;
  constexpr double for_non_characters = 0.2;
  const auto plant_tree = [&](SEGP_TYPES type, std::span<const int> dims, const Rule& rule) {
    plant(model.set_seg_tree(type), classes, dims, rule, for_non_characters);
  };
  for (const SEGP_TYPES type : {fp_pre_joined, fp_pre_broken, fp_joined, fp_broken}) {
    // These trees raise no doubts about characters, whatever the key; non-characters still get
    // 0.2.
    plant_tree(type, fixed_pitch_dims, constant(sure));
  }
  for (const SEGP_TYPES type : {known_width, unknown_width}) plant_tree(type, wseg_dims, constant(sure));

  // Several characters, when CSEL offers a join or the top choice misses its sublines.
  plant_tree(pre_joined, prejoined_dims, doubtful_on({5, 6}));
  // The keys of these trees are laid out differently, hence other digit numbers for each.
  plant_tree(vp_joined, vpjoined_dims, doubtful_on({2, 3}));
  plant_tree(amm_joined, ammjoined_dims, doubtful_on({3, 4}));
  // A piece, when PCC says so.
  plant_tree(pre_broken, prebroken_dims, constant(sure));
  plant_tree(vp_broken, vpbroken_dims, doubtful_on({2}));
  plant_tree(amm_broken, ammbroken_dims, doubtful_on({3}));
}

// The top choice gets 0.99 when known and 0.6 when not. Any other gets 0.1 when unknown, and when
// known 0.8, or 0.3 if it is far behind. As `delta` is read in that last case alone, the tree
// branches on it nowhere else.
double word_probability(const RuleKey& key) {
  constexpr int far_behind = 2;
  const int dictionary = key[WordDigit::dictionary];
  const bool is_known = (dictionary >= 1 && dictionary <= 3) || (dictionary >= 7 && dictionary <= 13);
  if (key[WordDigit::top_choice] == 1) return is_known ? sure : 0.6;
  if (!is_known) return 0.1;
  return key[WordDigit::delta] == far_behind ? 0.3 : 0.8;
}

void plant_word_trees(LANGPACK& model) {
  for (const WTREE_TYPES stage : {WTREE_TYPES::precore, WTREE_TYPES::iterations, WTREE_TYPES::final}) {
    // No word is settled before all classifiers have seen it.
    const double ceiling = stage == WTREE_TYPES::precore ? 0.9 : 1;
    // The ceiling cuts 0.99 to 0.9 in the precore stage and changes nothing in the others. The
    // table does not depend on the mode, so it is compiled once per stage and given to each mode's
    // tree.
    const auto table =
        table_by_rule(word_dims, [=](const RuleKey& key) { return std::min(word_probability(key), ceiling); });
    for (int mode = 0; mode < word_mode_count; ++mode) {
      TREE_PROB& tree = model.set_word_tree(word_tree_type(stage, mode));
      create(tree, 1, word_dims);
      tree.setup(0, table);
    }
  }
}

}  // namespace

void fill_seed_model(LANGPACK& model) {
  model.clear_all();
  const int classes = list_classes(model);
  model.set_char_sizer(classes);
  model.set_width_stats({});
  plant_class_trees(model, classes);
  plant_segmentation_trees(model, classes);
  plant_word_trees(model);
  // Characters and non-characters get the same low value here, so no class favours a cut.
  plant(chop_valuer.set_chop_tree(), list_classes(chop_valuer.classes()), chop_dims, constant(seam_probability),
        seam_probability);
}

}  // namespace zelk::training
