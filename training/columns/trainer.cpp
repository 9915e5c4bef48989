/*
 * Teaches the judge of columns whether two neighbouring columns are read by rows or one after the
 * other. Pairs are found in the samples, true_order_of() gives each its answer from the printed
 * lines or rejects it, and the examples are weighted and boosted into trees. Training writes trees
 * grown on all examples to bytes; testing grows them on some kinds of parts and judges the others.
 */
#include "training/columns/trainer.h"

#include <algorithm>
#include <map>
#include <set>

#include "host/base/checksum_trailer.h"
#include "host/page/tables/columns/column_judge.h"

namespace zelk::training {
namespace {

constexpr int no_line = -1;

struct Example {
  std::vector<float> inputs;
  TrueOrder order;
};

// The printed line under most of the piece.
int line_under(const TextPiece& piece, const ColumnsSample& sample) {
  int best = no_line;
  int most = 0;
  for (int line = 0; line < std::ssize(sample.lines); ++line) {
    const tagRECT& box = sample.lines[line].box;
    // Each overlap is held at zero before they are multiplied, since two negative ones would make
    // a positive area.
    const int shared = std::max(box.h_overlap(piece.box), 0) * std::max(box.v_overlap(piece.box), 0);
    if (shared <= most) continue;
    most = shared;
    best = line;
  }
  return best;
}

// One entry for each piece that lies on a printed line, so a line read as two pieces is listed
// twice and counts twice in the shares below.
std::vector<int> printed_lines(const std::vector<TextPiece>& column, const ColumnsSample& sample) {
  std::vector<int> lines;
  for (const TextPiece& piece : column)
    if (const int line = line_under(piece, sample); line != no_line) lines.push_back(line);
  return lines;
}

// None if the columns reach over several.
std::optional<std::string> common_part(const std::vector<int>& left, const std::vector<int>& right,
                                       const ColumnsSample& sample) {
  constexpr double least_share = 0.85;
  std::map<std::string, std::size_t> counts;
  for (const std::vector<int>* lines : {&left, &right})
    for (const int line : *lines) ++counts[sample.lines[line].part];
  // At 0.85 no second part can reach the share as well. Of 10 lines, 9 must belong to the part.
  for (const auto& [part, count] : counts)
    if (count >= least_share * (left.size() + right.size())) return part;
  return {};
}

std::vector<Example> examples_of(std::span<const ColumnsSample> samples) {
  std::vector<Example> examples;
  for (const ColumnsSample& sample : samples) {
    Pieces pieces;
    for (const TextPiece& piece : sample.pieces) pieces.push_back(&piece);
    // The inputs are moved out of the pair, which is why the order is found first.
    for (ColumnPair& pair : find_column_pairs(pieces, sample.rules))
      if (const std::optional<TrueOrder> order = true_order_of(pair, sample))
        examples.push_back({std::move(pair.inputs), *order});
  }
  return examples;
}

// Each kind counts alike, and so do rows and columns.
std::vector<BoostingExample> weighted(const std::vector<const Example*>& examples) {
  // Keeps rare kinds from weighing too much. 200 examples of a kind get 1/200 each and 1 together;
  // 10 examples get 1/50 each and just 0.2 together.
  constexpr int fewest = 50;
  std::map<std::pair<std::string, bool>, int> counts;
  for (const Example* example : examples) ++counts[{example->order.part, example->order.by_rows}];
  std::vector<BoostingExample> result;
  double sums[2] = {};
  for (const Example* example : examples) {
    const bool by_rows = example->order.by_rows;
    const float weight = 1.F / std::max(counts[{example->order.part, by_rows}], fewest);
    result.push_back({.inputs = example->inputs, .reading = by_rows ? 1U : 0U, .weight = weight});
    sums[by_rows] += weight;
  }
  // Brings either reading to half the number of examples in total. With 300 examples and a sum of
  // 3 for rows, each weight of theirs is multiplied by 50 and they add up to 150.
  for (BoostingExample& example : result)
    example.weight *= static_cast<float>(result.size() / 2 / std::max(sums[example.reading], 1e-9));
  return result;
}

// Of two readings the trees mirror each other, so those of one say it all.
DecisionTrees grown_on(const std::vector<const Example*>& examples, const BoostingPlan& plan) {
  // Index 1 is the reading by rows, as weighted() numbers them, so an answer above zero speaks for
  // rows.
  DecisionTrees trees = boost(weighted(examples), 2, plan)[1];
  // Doubled leaves give the distance between the two readings: 0.4 against -0.4 is 0.8.
  for (TreeNode& node : trees)
    if (node.input == TreeNode::answer) node.value *= 2;
  return trees;
}

}  // namespace

// Finds the order from the numbers of the printed lines, which are stored as they are read. Gives
// nothing where the answer is in doubt, so that such pairs are neither learnt nor tested.
std::optional<TrueOrder> true_order_of(const ColumnPair& pair, const ColumnsSample& sample) {
  constexpr double most_shared = 0.3;
  const std::vector<int> left = printed_lines(pair.left, sample);
  const std::vector<int> right = printed_lines(pair.right, sample);
  const std::size_t fewer = std::min(left.size(), right.size());
  // Also keeps the division for the share below from being by zero.
  if (fewer < 2) return {};
  const auto is_on_right = [&](int line) { return std::ranges::count(right, line) > 0; };
  // Columns that lie on the same printed lines are pieces of one text and have no order of their
  // own. If the shorter one has 8 lines, 2 shared are allowed and 3 are not.
  if (std::ranges::count_if(left, is_on_right) > most_shared * fewer) return {};
  const std::optional<std::string> part = common_part(left, right, sample);
  if (!part) return {};

  // How much of the right is read before how much of the left: next to nothing of columns, a quarter of two rows, and
  // nearly half of many.
  constexpr double most_of_columns = 0.08;
  constexpr double least_of_rows = 0.2;
  constexpr double most_of_rows = 0.7;
  // Counts the pairs in which the right line is read first. Two rows with 0 and 2 on the left and
  // 1 and 3 on the right give 1 of 4, or 0.25; ten rows give 45 of 100. Columns with 0 and 1
  // beside 2 and 3 give none.
  int earlier = 0;
  for (const int line : left) earlier += std::ranges::count_if(right, [&](int other) { return other < line; });
  const double share = 1.0 * earlier / (left.size() * right.size());
  // Above 0.7 the right is mostly read before the left, which fits neither answer; between 0.08
  // and 0.2 it could be either.
  if (share > most_of_rows || (share > most_of_columns && share < least_of_rows)) return {};
  const bool by_rows = share >= least_of_rows;
  // Within a row of a table, long cells are read one after the other, too. Of headings that says nothing.
  constexpr std::size_t most_heading_lines = 4;
  if (!by_rows && part->starts_with("table") && fewer <= most_heading_lines) return {};
  return TrueOrder{.by_rows = by_rows, .part = *part};
}

std::vector<std::uint8_t> train_column_judge(std::span<const ColumnsSample> samples, const BoostingPlan& plan) {
  const std::vector<Example> examples = examples_of(samples);
  // Points into the examples, which must not grow or move from here on.
  std::vector<const Example*> all;
  for (const Example& example : examples) all.push_back(&example);
  DataWriter file;
  file.write_text(ColumnJudge::signature);
  file.write<std::uint16_t>(column_pair_inputs().size());
  write_trees(file, grown_on(all, plan));
  return with_checksum_trailer(file.bytes());
}

// Tests on kinds of parts that the trees have not seen: each fold leaves out whole kinds, grows
// trees on the rest and judges those left out. Splitting by single examples would let the trees
// meet the same kind in both roles.
std::vector<ColumnsReport> test_column_judge(std::span<const ColumnsSample> samples, const BoostingPlan& plan) {
  constexpr int folds = 4;
  const std::vector<Example> examples = examples_of(samples);
  std::map<std::string, int> fold_of;
  for (const Example& example : examples) fold_of.emplace(example.order.part, 0);
  int number = 0;
  // Deals the kinds out in turn by the order of their names; six kinds go to folds 0, 1, 2, 3, 0
  // and 1.
  for (auto& [part, fold] : fold_of) fold = number++ % folds;

  std::map<std::pair<bool, std::string>, ColumnsReport> reports;
  for (int fold = 0; fold < folds; ++fold) {
    std::vector<const Example*> learnt;
    for (const Example& example : examples)
      if (fold_of[example.order.part] != fold) learnt.push_back(&example);
    const DecisionTrees trees = grown_on(learnt, plan);
    for (const Example& example : examples) {
      const auto& [by_rows, part] = example.order;
      if (fold_of[part] != fold) continue;
      ColumnsReport& report = reports.try_emplace({by_rows, part}, ColumnsReport{part, by_rows}).first->second;
      ++report.pairs;
      report.misjudged += (answer_of(trees, example.inputs) > 0) != by_rows;
    }
  }
  std::vector<ColumnsReport> result;
  // The key puts columns before rows, and sorts by the name of the part within them.
  for (auto& [key, report] : reports) result.push_back(std::move(report));
  return result;
}

}  // namespace zelk::training
