/*
 * Grows a probability tree table by table, weighing the loss of an answer against the price of the
 * words that store it. The samples supply only the weights of the questions; the probabilities
 * come from the estimate. grow_tree gathers the weights as demand, adds common and neighbouring
 * keys, and turns them into cases. Grower splits the cases into nodes, and TreeWriter flattens
 * these into words. Refined leaves are collected across all tables, so their sub-trees are written
 * last.
 */
#include "training/langpack/tree_grower.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numeric>

#include "training/corpus/random.h"
#include "training/langpack/smooth_estimate.h"

namespace zelk::training {
namespace {

// Within what a choice can store, and above the value that means "not scored".
constexpr double min_probability = 0.0003;
constexpr double max_probability = 0.9999;

// Measured in weighted questions: samples of other trees count a tenth, so 600 of them are needed
// to reach it alone.
constexpr double min_asked_for_own_table = 60;
constexpr double weight_of_other_trees = 0.1;
// A table must also answer the keys that so far came up only with other classes: the commonest, each with this weight.
constexpr std::size_t borrowed_keys = 400;
constexpr double borrowed_weight = 0.15;
constexpr double neighbour_weight = 0.1;
constexpr int subtree_overhead_words = 10;
constexpr int min_branch_words = 3;

struct Case {
  Question question;
  double weight = 0;
  double probability = 0;
};

// Cases that get one answer.
struct Mass {
  double weight = 0;
  double right = 0;

  void add(const Case& item) {
    weight += item.weight;
    right += item.weight * item.probability;
  }
  double probability() const { return right / weight; }
  // The expected negative log-likelihood in nats. A weight of 10 with 8 right costs about 5.0 at
  // the answer 0.8 and 6.9 at 0.5. The answer must lie strictly between 0 and 1, which the clamp
  // in make_case ensures for all averages of cases.
  double loss_at(double answer) const { return -right * std::log(answer) - (weight - right) * std::log1p(-answer); }
  double loss() const { return weight > 0 ? loss_at(probability()) : 0; }
};

Mass mass_of(std::span<const Case> cases) {
  Mass mass;
  for (const Case& item : cases) mass.add(item);
  return mass;
}

TreeWord leaf_for(double probability) { return lp_leaf(probability_to_lp(probability)); }

// With children it is a branch on the digit, without them a leaf. In a refined leaf, the
// probability serves the second classes that have no entry of their own.
struct Node {
  double probability = 0;
  double cost = 0;  // the loss, plus the price of its words
  int digit = 0;
  std::vector<Node> children{};
  std::map<int, double> by_second_table{};  // of a leaf that a sub-tree refines
};

class Grower {
 public:
  Grower(const TreePlan& plan, const Estimate& estimate) : plan_(plan), estimate_(estimate) {
    // Dims {3, 4, 5} give the place values 20, 5 and 1, and a range of 60.
    std::exclusive_scan(plan.dims.rbegin(), plan.dims.rend(), std::back_inserter(place_values_), 1, std::multiplies());
    std::ranges::reverse(place_values_);
  }

  int range() const { return place_values_.front() * plan_.dims.front(); }

  Case make_case(const Question& question, double weight) const {
    // The clamp keeps the logarithms of the loss finite.
    return {question, weight, std::clamp(estimate_(question), min_probability, max_probability)};
  }

  int neighbour_of(int key, Random& random) const {
    // The new value is drawn from the digit's whole range, so it may be the old one and give the
    // key itself. With dims {3, 4, 5}, key 27 has the digits 1, 1, 2; a 3 in the middle makes it
    // 27 + 2 * 5 = 37.
    const std::size_t digit = random.below(plan_.dims.size());
    const int value = key / place_values_[digit] % plan_.dims[digit];
    return key + (static_cast<int>(random.below(plan_.dims[digit])) - value) * place_values_[digit];
  }

  // Even a constant needs a node to be its root.
  Node grow_root(std::span<const Case> cases) const {
    Node root = grow(cases);
    if (!root.children.empty()) return root;
    // The digit with the fewest values needs the fewest words. All its children are copies of the
    // same leaf, so the choice of digit doesn't change the answer. A refined leaf is wrapped in
    // the same way.
    const int smallest = static_cast<int>(std::ranges::min_element(plan_.dims) - plan_.dims.begin());
    return {.digit = smallest, .children = std::vector<Node>(plan_.dims[smallest], root)};
  }

 private:
  int digit_of(const Case& item, int digit) const {
    return item.question.key / place_values_[digit] % plan_.dims[digit];
  }

  Node grow(std::span<const Case> cases) const {
    // The cases must not be empty, because the mean divides by their weight.
    const Mass mass = mass_of(cases);
    Node best{mass.probability(), mass.loss()};
    double min_loss = 0;
    // This is the loss if every case had its own answer, which no tree can go below. The gap to
    // the common answer is thus the most that a split could gain, and the smallest branch, on a
    // digit with two values, already costs three words.
    for (const Case& item : cases) min_loss += Mass{item.weight, item.weight * item.probability}.loss();
    if (best.cost - min_loss < plan_.word_cost * min_branch_words) return best;

    if (Node refined = refine(cases, best.probability); refined.cost < best.cost) best = std::move(refined);
    if (const int digit = best_digit(cases); digit >= 0) {
      // The branch is compared with its whole subtree grown, so a split that gains little by
      // itself can still pay through those below it.
      if (Node branched = branch(cases, digit); branched.cost < best.cost) best = std::move(branched);
    }
    return best;
  }

  // -1 when all cases have one key.
  int best_digit(std::span<const Case> cases) const {
    int best = -1;
    double min_cost = HUGE_VAL;
    // Looks one level ahead: each part is priced as if it became a single leaf.
    for (int digit = 0; digit < std::ssize(plan_.dims); ++digit) {
      std::vector<Mass> parts(plan_.dims[digit]);
      for (const Case& item : cases) parts[digit_of(item, digit)].add(item);
      // A digit on which all cases agree would pass them all to one child, and the recursion would
      // never end.
      if (std::ranges::count_if(parts, [](const Mass& part) { return part.weight > 0; }) < 2) continue;
      double cost = plan_.word_cost * parts.size();
      for (const Mass& part : parts) cost += part.loss();
      if (cost < min_cost) {
        min_cost = cost;
        best = digit;
      }
    }
    return best;
  }

  Node branch(std::span<const Case> cases, int digit) const {
    std::vector<std::vector<Case>> parts(plan_.dims[digit]);
    for (const Case& item : cases) parts[digit_of(item, digit)].push_back(item);
    // One word names the digit and one stands for each child, so a digit with 5 values costs 6
    // words. A leaf's own word is thereby paid for by its parent.
    Node node{.cost = plan_.word_cost * (1 + parts.size()), .digit = digit};
    for (int value = 0; value < std::ssize(parts); ++value) {
      // A value that no case has still needs an answer, as the reader may meet it. Such a leaf
      // adds no loss.
      node.children.push_back(parts[value].empty() ? unseen_leaf(cases, digit, value) : grow(parts[value]));
      node.cost += node.children.back().cost;
    }
    return node;
  }

  // What the commonest case would be worth with that value in its digit.
  Node unseen_leaf(std::span<const Case> cases, int digit, int value) const {
    const Case& commonest = *std::ranges::max_element(cases, {}, &Case::weight);
    Question question = commonest.question;
    // Only this digit changes; the other digits and the second class stay those of the commonest
    // case. The weight of 0 is of no account, since just the clamped estimate is used.
    question.key += (value - digit_of(commonest, digit)) * place_values_[digit];
    return {make_case(question, 0).probability};
  }

  // Gives their own answers to those second classes that differ enough.
  Node refine(std::span<const Case> cases, double overall) const {
    std::map<int, Mass> parts;
    for (const Case& item : cases) parts[item.question.table2].add(item);
    // The infinite cost makes this node lose in grow if no second class turns out to deserve its
    // own answer.
    Node node{overall, HUGE_VAL};
    Mass rest;
    double own_loss = 0;
    for (const auto& [table2, part] : parts) {
      // A first, rough test, in which a higher class number must gain more because it lengthens
      // the sub-tree's list of tables. Class 40 must save the price of 2 + 10 = 12 words.
      if (part.loss_at(overall) - part.loss() > plan_.word_cost * (2 + table2 / 4)) {
        node.by_second_table[table2] = part.probability();
        own_loss += part.loss();
      } else {
        rest = {rest.weight + part.weight, rest.right + part.right};
      }
    }
    if (node.by_second_table.empty()) return node;
    // Once the deviating classes are gone, the mean of the others shifts. If none are left, the
    // overall mean remains for classes not seen here.
    if (rest.weight > 0) node.probability = rest.probability();
    // The map is sorted, so its last key is the highest class. Own answers for classes 3 and 40
    // are priced at 10 + 40 + 2 * 2 = 54 words.
    const auto words = subtree_overhead_words + node.by_second_table.rbegin()->first + 2 * node.by_second_table.size();
    node.cost = own_loss + rest.loss() + plan_.word_cost * words;
    return node;
  }

  const TreePlan& plan_;
  const Estimate& estimate_;
  std::vector<int> place_values_;
};

class TreeWriter {
 public:
  explicit TreeWriter(TREE_PROB& tree) : tree_(tree) {}

  void write_table(int table, const Node& root) {
    std::vector<TreeWord> words;
    write(root, words);
    tree_.setup(table, words);
  }

  void write_subtrees() {
    tree_.allocate_subtrees(static_cast<int>(refined_.size()));
    for (int i = 0; i < std::ssize(refined_); ++i) write_subtree(refined_[i], tree_.access_subtree(i));
  }

 private:
  TreeWord write(const Node& node, std::vector<TreeWord>& words) {
    if (!node.by_second_table.empty()) {
      refined_.push_back(node);
      // The leaf stores its position in the list, which is also the number of its sub-tree. The
      // list must therefore keep its order until write_subtrees has run.
      return refined_leaf(static_cast<int>(refined_.size()) - 1);
    }
    if (node.children.empty()) return leaf_for(node.probability);
    const auto start = static_cast<TreeWord>(words.size());
    // Room for all children is taken before any is written, so that they lie side by side. A root
    // with 3 children fills words 0 to 3, and its first branching child starts at 4.
    words.resize(start + 1 + node.children.size(), node.digit);
    for (std::size_t i = 0; i < node.children.size(); ++i) {
      // The recursion may move the storage of the words, so the child is complete before its slot
      // is addressed.
      const TreeWord child = write(node.children[i], words);
      words[start + 1 + i] = child;
    }
    return start;
  }

  // Its tables are constants; the last is for all other classes.
  static void write_subtree(const Node& leaf, TREE_PROB& subtree) {
    // With own answers for classes 3 and 7, this is 8 and the sub-tree has 9 tables.
    const int others = leaf.by_second_table.rbegin()->first + 1;
    const auto constant = [](double probability) { return std::array<TreeWord, 2>{0, leaf_for(probability)}; };
    subtree.create(others + 1, 1, std::array{1}, min_probability);
    subtree.setup(others, constant(leaf.probability));
    // All lower tables are first pointed to the shared one; the loop below then replaces those
    // with their own answers. The reverse order would wipe these out.
    for (int table = 0; table < others; ++table) subtree.setup(table, others);
    for (const auto& [table, probability] : leaf.by_second_table) subtree.setup(table, constant(probability));
    subtree.set_default(others);
  }

  TREE_PROB& tree_;
  std::vector<Node> refined_;
};

// How often each key and second class comes up.
using Demand = std::map<std::pair<int, int>, double>;

// A tree branches only on the digits in which its cases differ. Where most keys never come up in training, a new one
// would get the answer of any old one that shares its first few digits, however much better or worse that is.
void add_neighbours(Demand& demand, int count, const Grower& grower) {
  // The fixed seed makes the same demand give the same tree.
  Random random(1);
  // The loop runs over a copy, as otherwise the neighbours just added could be visited too and get
  // neighbours of their own.
  for (const auto& [question, weight] : Demand(demand))
    for (int i = 0; i < count; ++i)
      demand[{grower.neighbour_of(question.first, random), question.second}] +=
          neighbour_weight * std::min(weight, 1.0);
}

Demand commonest(const std::vector<Demand>& demands) {
  std::map<int, Demand> by_key;
  for (const Demand& demand : demands) {
    for (const auto& [question, weight] : demand) by_key[question.first][question] += weight;
  }

  std::vector<std::pair<double, Demand::key_type>> ranked;
  for (const auto& [key, demand] : by_key) {
    double total = 0;
    for (const auto& [question, weight] : demand) total += weight;
    // A key is lent with just one second class, the one it was asked with most.
    ranked.emplace_back(total, std::ranges::max_element(demand, {}, &Demand::value_type::second)->first);
  }
  std::ranges::sort(ranked, std::greater());
  ranked.resize(std::min(ranked.size(), borrowed_keys));
  Demand result;
  // The logarithm keeps very common keys from drowning a table's own: a total of 1 gets a weight
  // of 0.10, a total of 100 only 0.69.
  for (const auto& [total, question] : ranked) result[question] = borrowed_weight * std::log1p(total);
  return result;
}

// A table that answers as the given ones do on average.
Node grow_average(const TreePlan& plan, std::span<const int> tables, const Demand& demand,
                  const Estimate& probability) {
  // Averages log-odds rather than probabilities, so 0.5 and 0.99 give 0.91 and not 0.745. The
  // question is taken by value, since its table is overwritten. There must be at least one table,
  // as the sum is divided by their number.
  const Estimate average = [&](Question question) {
    double log_odds = 0;
    for (const int table : tables) {
      question.table = static_cast<std::int16_t>(table);
      const double p = std::clamp(probability(question), min_probability, max_probability);
      log_odds += std::log(p / (1 - p));
    }
    return probability_of(log_odds / static_cast<double>(tables.size()));
  };
  const Grower grower(plan, average);
  std::vector<Case> cases;
  for (const auto& [question, weight] : demand) {
    cases.push_back(grower.make_case({plan.tree, 0, question.first, question.second}, weight));
  }
  return grower.grow_root(cases);
}

}  // namespace

TREE_PROB grow_tree(const TreePlan& plan, std::span<const Sample> samples, const Estimate& probability) {
  std::vector<Demand> demands(plan.tables);
  std::vector<double> asked(plan.tables);
  for (const auto& [question, tally] : samples) {
    const double weight = tally.asked * (question.tree == plan.tree ? 1 : weight_of_other_trees);
    // The checked access throws on a table outside the plan, before the unchecked one below is
    // reached.
    demands.at(question.table)[{question.key, question.table2}] += weight;
    asked[question.table] += weight;
  }
  // Taken before any table is grown, because grow_table adds to the demands and would distort the
  // ranking.
  const Demand borrowed = commonest(demands);

  const Grower grower(plan, probability);
  TREE_PROB tree(plan.tables, grower.range(), plan.dims, min_probability);
  TreeWriter writer(tree);
  const auto grow_table = [&](int table) {
    for (const auto& [question, weight] : borrowed) demands[table][question] += weight;
    // The borrowed keys are already in the demand, so they get neighbours as well.
    add_neighbours(demands[table], plan.neighbours, grower);
    std::vector<Case> cases;
    for (const auto& [question, weight] : demands[table]) {
      cases.push_back(
          grower.make_case({plan.tree, static_cast<std::int16_t>(table), question.first, question.second}, weight));
    }
    writer.write_table(table, grower.grow_root(cases));
  };

  std::vector<int> practised;
  std::vector<int> strangers;
  for (int table = 0; table < plan.tables; ++table) {
    if (table == plan.default_table) continue;
    (asked[table] >= min_asked_for_own_table ? practised : strangers).push_back(table);
  }
  // The default table is grown however seldom it was asked, since others are pointed to it.
  grow_table(plan.default_table);
  for (const int table : practised) grow_table(table);
  for (const int table : strangers) tree.setup(table, plan.default_table);

  // The default also stands for strings that are no characters at all, and these are hardly ever right. With it, no
  // answer of "ñ" would be believed, and "Núñez" would be read as "Núfiez".
  const auto is_no_kin = [&](int table) { return std::ranges::count(plan.kin, table) == 0; };
  std::erase_if(practised, is_no_kin);
  std::erase_if(strangers, is_no_kin);
  // An average needs at least one practised relative, and is of use only if a stranger is there to
  // take it.
  if (!practised.empty() && !strangers.empty()) {
    const int shared = strangers.front();
    writer.write_table(shared, grow_average(plan, practised, borrowed, probability));
    for (const int table : strangers) tree.setup(table, shared);
  }
  tree.set_default(plan.default_table);
  // By now every table, including the averaged one, has added its refined leaves, so the number of
  // sub-trees is final.
  writer.write_subtrees();
  return tree;
}

}  // namespace zelk::training
