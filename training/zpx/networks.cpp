// Each output has its own logistic loss, because the engine takes its value as a score and not only as a rank.

#include "training/zpx/networks.h"

#include <algorithm>
#include <cmath>
#include <set>

#include "host/base/arithmetic.h"
#include "training/corpus/parallel.h"
#include "training/pcc/perceptron.h"

namespace zelk::training {
namespace {

constexpr int batch_size = 256;
// Each learner takes 32 * 256 = 8192 examples between two averagings.
constexpr int steps_per_round = 32;
constexpr int warm_up_rounds = 5;
constexpr int checked_batches = 80;
constexpr float highest_learning_rate = 0.004f;

// Inputs are centred and spread for learning; the first layer takes that over afterwards.
constexpr float input_centre = 0.15f;
constexpr float input_gain = 3;
constexpr float engine_tanh_gain = 502.f / 512;

// A look-alike of the right answer is hardly held against the network, so that both score well.
constexpr float look_alike_weight = 0.15f;

// Layers are widened to whole matrix blocks, so a row may have more columns than there are inputs
// or codes. Whoever reads a row must stop at the real count.
int padded(int count) { return ceil_div(count, matrix_block) * matrix_block; }

Loss logistic_loss(const std::vector<int>& codes, const NetTraining& training) {
  Matrix weights(codes.size(), codes.size());
  for (int truth = 0; truth < weights.rows; ++truth) {
    for (int other = 0; other < weights.columns; ++other) {
      const bool is_excused = other != truth && training.look_alike && training.look_alike(codes[truth], codes[other]);
      weights.row(truth)[other] = is_excused ? look_alike_weight : 1;
    }
  }
  return [weights](std::span<const float> logits, int label, std::span<float> errors) {
    constexpr float hopeless = -10;
    for (std::size_t i = 0; i < logits.size(); ++i) {
      // The error is the sigmoid of the logit, less 1 for the right output. At logit 0 a plain
      // rival gets 0.5, a look-alike 0.075 and the right output -0.5. Below -10 the sigmoid is
      // under 0.00005 and is taken as 0, which spares the exponential.
      errors[i] = logits[i] < hopeless ? 0 : weights.row(label)[i] / (1 + std::exp(-logits[i]));
    }
    errors[label] -= 1;
    return std::abs(errors[label]);
  };
}

// `real` reads a weight, or with `input` = in_count the bias, as the engine should have it.
void round_layer(ZPX_NET_LAYER& layer, int scale, const std::function<float(int input, int output)>& real) {
  constexpr int scale_unit = 65536;
  constexpr int max_weight = 127;
  float largest = 0;
  for (int output = 0; output < layer.out_count; ++output) {
    for (int input = 0; input <= layer.in_count; ++input) largest = std::max(largest, std::abs(real(input, output)));
  }
  // A stored weight w stands for w * scale / 65536, and a scale chosen here is just large enough
  // to bring the largest value within 127. If that value is 2, the scale is 1033, and 2 is stored
  // as 127, 0.5 as 32. The lower bound of 1 prevents a division by zero for a layer of zeros; the
  // upper one keeps the scale within the file's 16 bits.
  layer.scale = scale != 0 ? scale : std::clamp<int>(std::ceil(scale_unit * largest / max_weight), 1, scale_unit - 1);
  const auto rounded = [&](int input, int output) {
    return std::clamp(round_to_int(real(input, output) * scale_unit / layer.scale), -max_weight, max_weight);
  };
  for (int output = 0; output < layer.out_count; ++output) {
    layer.bias[output] = rounded(layer.in_count, output);
    for (int input = 0; input < layer.in_count; ++input) layer.weights_of(output)[input] = rounded(input, output);
  }
}

// Trains copies of one network in parallel, averages them after each round and rounds the result
// for the engine. An output's number is the position of its code in the sorted codes_, which the
// loss, the labels and the finished net share. Examples and settings are held by reference and
// must outlive the object.
class NetTrainer {
 public:
  NetTrainer(const std::vector<NetExample>& examples, const NetTraining& training)
      : examples_(examples), training_(training) {
    std::set<int> codes;
    for (const NetExample& example : examples) codes.insert(example.code);
    codes_.assign(codes.begin(), codes.end());
  }

  TrainedNet train() const {
    std::vector learners(training_.threads, first_learner());
    const std::int64_t per_round = batch_size * steps_per_round * training_.threads;
    // At least 10 rounds are run. With 4 threads a round takes 32768 examples, so a million
    // examples and 10 epochs give 305 rounds.
    const int rounds = std::max<int>(std::ssize(examples_) * training_.epochs / per_round, 2 * warm_up_rounds);
    for (int round = 0; round < rounds; ++round) {
      // The rate climbs for five rounds while a falling line caps it. With 100 rounds the share is
      // 0.2 in round 0, 0.96 in round 4 and 0.01 in round 99.
      const float share = std::min((round + 1.f) / warm_up_rounds, 1 - static_cast<float>(round) / rounds);
      parallel_for(learners.size(), training_.threads, [&](std::size_t index) {
        Random random(round, index);
        for (int step = 0; step < steps_per_round; ++step) {
          learners[index].step(labels_of(fill_batch(learners[index], random)), highest_learning_rate * share);
        }
      });
      Learner::average(learners);
    }
    return checked(learners.front());
  }

 private:
  Learner first_learner() const {
    constexpr float prior_logit = -3;
    const int outputs = static_cast<int>(codes_.size());
    const int widths[] = {padded(training_.input_count), padded(training_.hidden_count), padded(outputs)};
    Random random(1);
    Perceptron start = random_perceptron(widths, random);
    // At logit -3 the outputs start near 0.05, since for each example all but one of them should
    // be low.
    std::ranges::fill(start.back().biases.values, prior_logit);
    return {start, outputs, batch_size, {logistic_loss(codes_, training_), training_.hidden_count}};
  }

  std::vector<const NetExample*> fill_batch(Learner& learner, Random& random) const {
    std::vector<const NetExample*> batch(batch_size);
    for (const NetExample*& example : batch) example = &random.pick(examples_);
    for (int row = 0; row < batch_size; ++row) {
      // An input of 0 becomes -0.45 and one of 256 becomes 2.55.
      std::ranges::transform(std::span(batch[row]->inputs).first(training_.input_count), learner.inputs().row(row),
                             [](float input) { return (input / 256 - input_centre) * input_gain; });
    }
    return batch;
  }

  std::vector<int> labels_of(const std::vector<const NetExample*>& batch) const {
    std::vector<int> labels;
    for (const NetExample* example : batch) {
      // The binary search relies on codes_ being sorted and holding the code of every example.
      labels.push_back(std::ranges::lower_bound(codes_, example->code) - codes_.begin());
    }
    return labels;
  }

  ZPX_NET rounded(const Perceptron& layers) const {
    const int inputs = training_.input_count;
    const int hidden = training_.hidden_count;
    ZPX_NET net = zpx_net_create(inputs, hidden, codes_.size());
    net.codes = codes_;
    round_layer(net.layers[0], training_.scales[0], [&](int input, int output) {
      if (input < inputs) return layers[0].weights.row(input)[output] * input_gain;
      // The centring moves into the bias and the gain into the weights. With one input, weight 2
      // and bias 1 become 6 and 0.1, and an input of 256 gives 6.1 either way.
      float bias = layers[0].biases.values[output];
      for (int i = 0; i < inputs; ++i) bias -= layers[0].weights.row(i)[output] * input_gain * input_centre;
      return bias;
    });
    round_layer(net.layers[1], training_.scales[1], [&](int input, int output) {
      // The division makes up for the engine's hidden values being 502/512 of the learner's.
      return input < hidden ? layers[1].weights.row(input)[output] / engine_tanh_gain : layers[1].biases.values[output];
    });
    return net;
  }

  TrainedNet checked(Learner& learner) const {
    // Makes both results percentages: each of the 80 * 256 = 20480 examples adds about 0.0049.
    constexpr double one_example = 100. / (checked_batches * batch_size);
    const auto winner = [](const auto& outputs) { return std::ranges::max_element(outputs) - outputs.begin(); };
    TrainedNet trained{rounded(learner.perceptron())};
    Random random(0);
    for (int number = 0; number < checked_batches; ++number) {
      const std::vector<const NetExample*> batch = fill_batch(learner, random);
      const Matrix& logits = learner.forward();
      for (int row = 0; row < batch_size; ++row) {
        // An example that the rounded net cannot evaluate counts against both figures.
        if (!zpx_net_eval(batch[row]->inputs, trained.net)) continue;
        const auto chosen = winner(trained.net.sums());
        const int truth = batch[row]->code;
        if (codes_[chosen] == truth || (training_.look_alike && training_.look_alike(codes_[chosen], truth))) {
          trained.right += one_example;
        }
        if (chosen == winner(std::span(logits.row(row), codes_.size()))) {
          trained.same_winner_after_rounding += one_example;
        }
      }
    }
    return trained;
  }

  const std::vector<NetExample>& examples_;
  const NetTraining& training_;
  std::vector<int> codes_;
};

}  // namespace

TrainedNet train_zpx_net(const std::vector<NetExample>& examples, const NetTraining& training) {
  return NetTrainer(examples, training).train();
}

}  // namespace zelk::training
