#include "training/langpack/experience.h"

#include <algorithm>
#include <cmath>

#include "engine/recognition/langpack/chop_valuer.h"
#include "engine/recognition/langpack/feature_keys.h"
#include "engine/recognition/langpack/language_pack.h"
#include "host/language/character_classes.h"
#include "training/corpus/parallel.h"
#include "training/langpack/smooth_estimate.h"
#include "training/langpack/tree_grower.h"

namespace zelk::training {
namespace {

constexpr float character_fading = 0.7f;
constexpr float word_fading = 0.5f;
// The keys of words are millions, and most of those that decide between two readings are rare.
constexpr double word_stiffness = 6;
constexpr int word_neighbours = 4;
constexpr float forgotten = 0.02f;
constexpr double min_asked_for_tree = 100;
constexpr double min_remembered = 0.0005;

using Correction = double (*)(const Question&, double log_odds);

// Trees with the same keys and the same meaning, which learn from each other's samples.
struct Family {
  std::span<const int> dims;
  std::vector<TreeId> trees;
  double word_cost = 0.25;
  // Changes the log-odds where one kind of mistake does more harm than the other.
  Correction correction = [](const Question&, double log_odds) { return log_odds; };
};

double cautiously(const Question&, double log_odds) { return log_odds - 1; }

int pcc_level_of(const Question& question) {
  constexpr int pre_levels_of_zpx = 3;
  if (is_pre(COMB_TYPES{question.tree.number})) return std::max(question.key % precomb_dims[1] - pre_levels_of_zpx, 0);
  return question.key / (comb_dims[3] * comb_dims[4]) % comb_dims[2];
}

int csel_level_of(const Question& question) {
  if (is_pre(COMB_TYPES{question.tree.number})) return question.key / precomb_dims[1];
  return question.key / (comb_dims[1] * comb_dims[2] * comb_dims[3] * comb_dims[4]);
}

// In most sans-serif type I and l are the same stroke, and l is the commoner letter by far. Were that held against each
// I, the words that begin with one would lose to what is no word: "Item" to "ltem".
double with_care_for_capital_i(const Question& question, double log_odds) {
  constexpr double min_for_stroke = -0.7;
  const bool is_bare =
      csel_level_of(question) == Agreement::first_rank && pcc_level_of(question) == Agreement::lower_rank;
  return is_bare ? std::max(log_odds, min_for_stroke) : log_odds;
}

// Any number is as good as another to the dictionaries, and only the best figure of a candidate is kept, so nothing
// later mends a wrong one. A figure that PCC rejects may hide a decimal point. One that it reads otherwise is mostly
// the echo of a mistake that AMM has learnt, except for the old-style 0 and 1. And whether a ring is O or 0 is for the
// word to say, not for the first ring that AMM happened to learn.
double with_care_for_figures(const Question& question, double log_odds) {
  constexpr double doubt = 2;
  constexpr double min_for_ring = -1.5;
  const CLASS_CH* choice = langpack.index_to_ch(question.table);
  const int pcc = pcc_level_of(question);
  if (!choice || pcc == Agreement::silent) return log_odds;
  if (pcc == Agreement::first_rank) return choice->is_any_of(u"0O") ? std::max(log_odds, min_for_ring) : log_odds;
  if (choice->is(u'I')) return with_care_for_capital_i(question, log_odds);
  return choice->is_any_of(pcc == Agreement::pcc_rejects ? u"0123456789" : u"23456789") ? log_odds - doubt : log_odds;
}

std::vector<Family> character_families() {
  using enum COMB_TYPES;
  using enum SEGP_TYPES;
  const auto of_kind = [](TreeId::Kind kind, std::initializer_list<COMB_TYPES> types) {
    std::vector<TreeId> trees;
    for (const COMB_TYPES type : types) trees.emplace_back(kind, type);
    return trees;
  };
  const auto pre = {PreFP, PreVP};
  const auto full = {FixedFP, FixedVP, AMMFP, AMMVP, FULLFP, FULLVP};
  return {
      {prebroken_dims, {pre_broken}},
      {prejoined_dims, {pre_joined}},
      {comb_dims, of_kind(TreeId::choice, full), 0.25, with_care_for_figures},
      {precomb_dims, of_kind(TreeId::choice, pre), 0.1, with_care_for_figures},
      {chop_dims, {TreeId()}, 0.5, cautiously},  // a likely seam is cut for good
      {wseg_dims, {known_width, unknown_width}, 1},
      {vpjoined_dims, {vp_joined}},
      {vpbroken_dims, {vp_broken}},
      {ammjoined_dims, {amm_joined}},
      {ammbroken_dims, {amm_broken}},
      {fixed_pitch_dims, {fp_pre_joined, fp_joined}},
      {fixed_pitch_dims, {fp_pre_broken, fp_broken}},
      {precomb_Il1_dims, of_kind(TreeId::stroke, pre), 0.02},
      {comb_Il1_dims, of_kind(TreeId::stroke, full), 0.02},
  };
}

// The modes without the Viterbi search keep their rules of thumb, since it is on for all languages.
std::vector<Family> word_families() {
  const auto of_modes = [](std::initializer_list<int> modes) {
    std::vector<TreeId> trees;
    for (const int mode : modes)
      for (const WTREE_TYPES stage : {WTREE_TYPES::precore, WTREE_TYPES::iterations, WTREE_TYPES::final})
        trees.push_back(word_tree_type(stage, mode));
    return trees;
  };
  const std::vector<TreeId> with_dictionary = of_modes({3, 5});
  const std::vector<TreeId> without_dictionary = of_modes({2, 4});
  // A doubtful word is seldom worth keeping even where it is text, and the engine keeps all above one chance in four.
  return {{word_dims, with_dictionary, 0.03},
          {word_dims, without_dictionary, 0.03},
          {junk_dims, {WTREE_TYPES::junk}, 0.05, cautiously}};
}

TREE_PROB& tree_of(TreeId id) {
  switch (id.kind) {
    case TreeId::choice:
      return langpack.set_cls_tree(COMB_TYPES{id.number});
    case TreeId::stroke:
      return langpack.set_Il1cls_tree(COMB_TYPES{id.number});
    case TreeId::segmentation:
      return langpack.set_seg_tree(SEGP_TYPES{id.number});
    case TreeId::word:
      return langpack.set_word_tree(WTREE_TYPES{id.number});
    default:
      return chop_valuer.set_chop_tree();
  }
}

// The letters that English lacks. Most languages have a few of their own, which come up too seldom to be judged alone.
std::vector<int> foreign_letters() {
  std::vector<int> classes;
  for (int i = 0; i < langpack.tables().class_count; ++i) {
    const std::u16string text(langpack.index_to_ch(i)->get_str());
    if (text.size() == 1 && text[0] >= 0x80 && ChrUIsAlpha(text[0])) classes.push_back(i);
  }
  return classes;
}

TreePlan plan_for(TreeId tree, const Family& family) {
  TreePlan plan{.tree = tree, .dims = family.dims, .word_cost = family.word_cost};
  if (tree.kind == TreeId::word) plan.neighbours = word_neighbours;
  if (tree.kind == TreeId::stroke) {
    plan.tables = 2;
  } else if (tree.kind != TreeId::word) {
    plan.tables = langpack.tables().class_count;
    plan.default_table = langpack.find({&LANGPACK::fallback_char, 1});
    if (tree.kind == TreeId::choice) plan.kin = foreign_letters();
  }
  return plan;
}

void fit(const Family& family, const std::map<Question, Tally>& tallies) {
  std::vector<Sample> samples;
  std::map<TreeId, double> asked;
  for (const TreeId tree : family.trees) {
    for (auto it = tallies.lower_bound({tree}); it != tallies.end() && it->first.tree == tree; ++it) {
      samples.push_back({it->first, it->second});
      asked[tree] += it->second.asked;
    }
  }
  const SmoothEstimate estimate(family.dims, samples, family.trees.front().kind == TreeId::word ? word_stiffness : 1);
  const Estimate probability = [&](const Question& question) {
    return probability_of(family.correction(question, estimate.log_odds(question)));
  };
  for (const auto& [tree, count] : asked)
    if (count >= min_asked_for_tree) tree_of(tree) = grow_tree(plan_for(tree, family), samples, probability);
}

void fit_all(const std::vector<Family>& families, const std::map<Question, Tally>& tallies, int threads) {
  parallel_for(families.size(), threads, [&](std::size_t i) { fit(families[i], tallies); });
}

}  // namespace

double model_probability(const Question& question) {
  return std::exp(tree_of(question.tree).ch_to_lp(question.table, question.key, question.table2) / lp_per_nat);
}

namespace {

// What the model was fitted to, without the family's correction, which would else be made again each time.
double remembered_probability(const Question& question) {
  static const std::map<TreeId, Correction> corrections = [] {
    std::map<TreeId, Correction> result;
    for (const std::vector<Family>& families : {character_families(), word_families()}) {
      for (const Family& family : families) {
        for (const TreeId tree : family.trees) result[tree] = family.correction;
      }
    }
    return result;
  }();
  const double answer = std::clamp(model_probability(question), min_remembered, 1 - min_remembered);
  const auto correction = corrections.find(question.tree);
  const double shift = correction == corrections.end() ? 0 : correction->second(question, 0);
  return probability_of(std::log(answer / (1 - answer)) - shift);
}

}  // namespace

void Experience::add(const PageLesson& lesson) {
  for (const auto& [question, tally] : lesson.samples) {
    // The words of one page go wrong together, so they are less evidence than their number says.
    const float weight = question.tree.kind == TreeId::word ? 1 / std::sqrt(tally.asked) : 1;
    const float asked = tally.asked * weight;
    Tally& total = tallies_[question];
    total += {asked, tally.right * weight};
    if (trusts_model_) total += {asked, asked * static_cast<float>(remembered_probability(question))};
  }
  spacing_.add(lesson.glyphs);
  // A lone dash is mostly print, and a lone full stop hardly ever.
  constexpr int weight_of_lone_print = 3;
  signs_of_dirt_.resize(langpack.tables().class_count);
  for (const int class_index : lesson.classes_on_dirt) ++signs_of_dirt_.at(class_index);
  for (const int class_index : lesson.classes_set_alone) signs_of_dirt_.at(class_index) -= weight_of_lone_print;
}

void Experience::fade() {
  for (auto& [question, tally] : tallies_) {
    const float factor = question.tree.kind == TreeId::word ? word_fading : character_fading;
    tally = {tally.asked * factor, tally.right * factor};
  }
  std::erase_if(tallies_, [](const auto& entry) { return entry.second.asked < forgotten; });
}

void Experience::fit_character_trees(int threads) const {
  spacing_.fill(langpack);
  langpack.set_junk_chars(signs_of_dirt_);
  fit_all(character_families(), tallies_, threads);
}

void Experience::fit_word_trees(int threads) const { fit_all(word_families(), tallies_, threads); }

}  // namespace zelk::training
