// Several learners descend side by side, each on its own examples, and pool their weights after every round.

#include "training/pcc/trainer.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

#include "host/base/checksum.h"
#include "host/base/data_file.h"
#include "host/pcc/codes.h"
#include "training/corpus/parallel.h"
#include "training/pcc/examples.h"
#include "training/pcc/perceptron.h"

namespace zelk::training {

namespace {

constexpr int hidden_widths[] = {640, 320, 256};
constexpr int batch_size = 256;
constexpr int steps_per_round = 16;
constexpr float highest_learning_rate = 0.002f;
constexpr float resumed_rate_share = 0.5f;
constexpr int warm_up_rounds = 20;

// Drawing an example costs more than learning from it, so each is kept for a while and used a few times.
constexpr int fresh_per_step = batch_size / 4;
constexpr std::size_t first_pool_size = 200'000;  // fewer would be learnt by heart
constexpr std::size_t max_pool_size = 400'000;

// Features are centred for learning; the first layer's biases take that over afterwards.
constexpr float feature_centre = 0.2f;

int rounded_up(int value, int multiple) { return (value + multiple - 1) / multiple * multiple; }

class ExamplePool {
 public:
  ExamplePool(const PccExamples& examples, std::uint64_t seed, std::uint64_t number)
      : examples_(examples), first_index_(number << 40), random_(seed, number) {
    pool_.reserve(max_pool_size);
  }

  void fill_batch(Matrix& inputs, std::span<int> labels) {
    for (int count = pool_.empty() ? first_pool_size : fresh_per_step; count > 0; --count) draw_fresh();
    for (int row = 0; row < inputs.rows; ++row) {
      const PccExample& example = random_.pick(pool_);
      labels[row] = example.label;
      std::ranges::transform(example.features, inputs.row(row),
                             [](float feature) { return feature / pcc::activation_unit - feature_centre; });
    }
  }

 private:
  void draw_fresh() {
    if (pool_.size() < max_pool_size) pool_.emplace_back();
    pool_[drawn_ % max_pool_size] = examples_.example(first_index_ + drawn_);
    ++drawn_;
  }

  const PccExamples& examples_;
  std::uint64_t first_index_;
  std::uint64_t drawn_ = 0;
  Random random_;
  std::vector<PccExample> pool_;
};

float learning_rate(int round, int rounds) {
  const float rise = (round + 1.f) / warm_up_rounds;
  const float fall = 1 - static_cast<float>(round) / rounds;
  return highest_learning_rate * std::min(rise, fall);
}

float learn_round(Learner& learner, ExamplePool& pool, float rate) {
  std::vector<int> labels(batch_size);
  float loss = 0;
  for (int step = 0; step < steps_per_round; ++step) {
    pool.fill_batch(learner.inputs(), labels);
    loss += learner.step(labels, rate);
  }
  return loss / steps_per_round;
}

pcc::Layer quantise(const DenseLayer& dense, int outputs, float input_centre) {
  const Matrix& weights = dense.weights;
  pcc::Layer layer;
  layer.inputs = weights.rows;
  layer.outputs = outputs;
  for (int output = 0; output < outputs; ++output) {
    float largest = 1e-6f;
    for (int input = 0; input < weights.rows; ++input)
      largest = std::max(largest, std::abs(weights.row(input)[output]));
    const float step = largest / 127;
    float bias = dense.biases.values[output];
    for (int input = 0; input < weights.rows; ++input) {
      layer.weights.push_back(static_cast<std::int8_t>(std::lround(weights.row(input)[output] / step)));
      bias -= input_centre * layer.weights.back() * step;
    }
    layer.scales.push_back(std::lround(std::ldexp(step, pcc::scale_bits)));
    layer.biases.push_back(std::lround(bias * pcc::activation_unit));
  }
  return layer;
}

void restore_output(const pcc::Layer& layer, int output, float input_centre, DenseLayer& dense, int column) {
  const float step = std::ldexp(static_cast<float>(layer.scales[output]), -pcc::scale_bits);
  float bias = static_cast<float>(layer.biases[output]) / pcc::activation_unit;
  for (int input = 0; input < dense.weights.rows; ++input) {
    const float weight = input < layer.inputs ? layer.weights[output * layer.inputs + input] * step : 0;
    dense.weights.row(input)[column] = weight;
    bias += input_centre * weight;
  }
  dense.biases.values[column] = bias;
}

// A layer may have got wider since. Its new units have random weights, but nothing listens to them yet, so the network
// answers as before. A class that the stored network lacks starts as an unlikely kind of dirt.
void restore(const TrainedPcc& stored, std::span<const pcc::CharacterClass> classes, Perceptron& perceptron) {
  constexpr float new_class_handicap = 3;
  const auto fits = [](const pcc::Layer& layer, const DenseLayer& dense) {
    return layer.inputs <= dense.weights.rows && layer.outputs <= dense.weights.columns;
  };
  if (!std::ranges::equal(stored.layers, perceptron, fits))
    throw std::runtime_error("the stored network has more or wider layers");
  for (std::size_t i = 0; i + 1 < perceptron.size(); ++i)
    for (int output = 0; output < stored.layers[i].outputs; ++output)
      restore_output(stored.layers[i], output, i == 0 ? feature_centre : 0, perceptron[i], output);

  const auto output_of = [&](char16_t code) {
    return static_cast<int>(std::ranges::find(stored.classes, code, &pcc::CharacterClass::code) -
                            stored.classes.begin());
  };
  for (int column = 0; column < std::ssize(classes); ++column) {
    const bool is_new = output_of(classes[column].code) == std::ssize(stored.classes);
    restore_output(stored.layers.back(), output_of(is_new ? pcc::dirt_code : classes[column].code), 0,
                   perceptron.back(), column);
    if (is_new) perceptron.back().biases.values[column] -= new_class_handicap;
  }
}

std::vector<bool> chosen_classes(const PccTraining& training, std::span<const pcc::CharacterClass> classes) {
  std::vector<bool> chosen;
  for (const pcc::CharacterClass& each : classes) {
    const bool is_new = std::ranges::count(training.start->classes, each.code, &pcc::CharacterClass::code) == 0;
    chosen.push_back((training.only_new_classes && is_new) || training.only.find(each.code) != std::u16string::npos);
  }
  return chosen;
}

}  // namespace

TrainedPcc train_pcc(const PccTraining& training) {
  TrainedPcc model{pcc_classes(), {}};
  const auto class_count = static_cast<int>(model.classes.size());
  std::vector<int> widths{pcc::feature_count};
  widths.insert(widths.end(), std::begin(hidden_widths), std::end(hidden_widths));
  widths.push_back(rounded_up(class_count, matrix_block));

  Random random(training.seed);
  Perceptron start = random_perceptron(widths, random);
  if (training.start) restore(*training.start, model.classes, start);
  const float rate_share = training.start ? resumed_rate_share : 1;
  Recipe recipe;
  if (training.only_new_classes || !training.only.empty())
    recipe.learning_outputs = chosen_classes(training, model.classes);
  std::vector learners(training.learners, Learner(std::move(start), class_count, batch_size, recipe));
  const PccExamples examples(training.seed, training.receipts);
  std::vector<ExamplePool> pools;
  for (int number = 1; number <= training.learners; ++number) pools.emplace_back(examples, training.seed, number);

  std::vector<float> losses(learners.size());
  for (int round = 0; round < training.rounds; ++round) {
    parallel_for(learners.size(), training.learners, [&](std::size_t index) {
      losses[index] = learn_round(learners[index], pools[index], rate_share * learning_rate(round, training.rounds));
    });
    Learner::average(learners);
    training.progress(round + 1, losses.front());
  }

  const Perceptron& trained = learners.front().perceptron();
  for (const DenseLayer& dense : trained) {
    const int outputs = &dense == &trained.back() ? rounded_up(class_count, pcc::rows_at_once) : dense.weights.columns;
    model.layers.push_back(quantise(dense, outputs, &dense == &trained.front() ? feature_centre : 0));
  }
  return model;
}

std::vector<std::uint8_t> serialise(const TrainedPcc& model) {
  DataWriter file;
  file.write_text(pcc::model_signature);
  file.write<std::uint16_t>(model.classes.size());
  file.write_all(model.classes);
  file.write<std::uint16_t>(model.layers.size());
  for (const pcc::Layer& layer : model.layers) {
    file.write<std::uint16_t>(layer.inputs);
    file.write<std::uint16_t>(layer.outputs);
    file.write_all(layer.scales);
    file.write_all(layer.biases);
    file.write_all(layer.weights);
  }
  file.write(checksum_of(file.bytes()));
  return file.bytes();
}

}  // namespace zelk::training
