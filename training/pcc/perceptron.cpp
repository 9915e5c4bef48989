#include "training/pcc/perceptron.h"

#include <algorithm>
#include <cmath>

#include "host/base/vectorised.h"

namespace zelk::training {
namespace {

constexpr float mean_memory = 0.9f;
constexpr float square_memory = 0.995f;
constexpr float weight_decay = 0.03f;
constexpr float negligible = 1e-15f;  // keeps idle weights away from the slow denormal numbers

ZELK_VECTORISED void descend(float* __restrict values, const float* __restrict gradients, float* __restrict means,
                             float* __restrict mean_squares, std::size_t count, float rate, float decay) {
  for (std::size_t i = 0; i < count; ++i) {
    const float gradient = gradients[i] + negligible;
    means[i] = mean_memory * means[i] + (1 - mean_memory) * gradient;
    mean_squares[i] = square_memory * mean_squares[i] + (1 - square_memory) * gradient * gradient;
    values[i] -= rate * means[i] / (std::sqrt(mean_squares[i]) + 1e-7f) + decay * values[i];
  }
}

// A rational approximation, which unlike the library's can be vectorised.
ZELK_VECTORISED void apply_tanh(float* values, int count) {
  for (int i = 0; i < count; ++i) {
    const float x = std::min(std::max(values[i], -4.f), 4.f);
    const float square = x * x;
    values[i] = x * (135135 + square * (17325 + square * (378 + square))) /
                (135135 + square * (62370 + square * (3150 + square * 28)));
  }
}

constexpr Matrix DenseLayer::*parts[] = {&DenseLayer::weights, &DenseLayer::biases};

}  // namespace

Perceptron random_perceptron(std::span<const int> widths, Random& random) {
  Perceptron layers;
  for (std::size_t i = 1; i < widths.size(); ++i) {
    layers.push_back({Matrix(widths[i - 1], widths[i]), Matrix(1, widths[i])});
    for (float& weight : layers.back().weights.values) weight = random.normal(std::sqrt(2.f / widths[i - 1]));
  }
  return layers;
}

float softmax_cross_entropy(std::span<const float> logits, int label, std::span<float> errors) {
  constexpr float hopeless = -20;
  const float highest = std::ranges::max(logits);
  float total = 0;
  for (std::size_t i = 0; i < logits.size(); ++i) {
    total += errors[i] = logits[i] - highest < hopeless ? 0 : std::exp(logits[i] - highest);
  }
  errors[label] -= total;
  for (float& error : errors) error *= 1 / total;
  return std::log(total) + highest - logits[label];
}

Learner::Learner(Perceptron start, int class_count, int batch_size, Recipe recipe)
    : class_count_(class_count), recipe_(std::move(recipe)), layers_(std::move(start)) {
  activations_.emplace_back(batch_size, layers_.front().weights.rows);
  for (const DenseLayer& layer : layers_) {
    const int outputs = layer.weights.columns;
    gradients_.push_back({Matrix(layer.weights.rows, outputs), Matrix(1, outputs)});
    activations_.emplace_back(batch_size, outputs);
    errors_.emplace_back(batch_size, outputs);
  }
  means_ = mean_squares_ = gradients_;
  if (recipe_.finds_input_errors) input_errors_ = activations_.front();
}

const Matrix& Learner::forward() {
  for (std::size_t layer = 0; layer < layers_.size(); ++layer) {
    Matrix& outputs = activations_[layer + 1];
    multiply(activations_[layer], layers_[layer].weights, outputs);
    const float* biases = layers_[layer].biases.row(0);
    const bool is_hidden = layer + 1 < layers_.size();
    const float lowest = is_hidden && recipe_.tanh_units == 0 ? 0 : -HUGE_VALF;
    for (int example = 0; example < outputs.rows; ++example) {
      float* row = outputs.row(example);
      for (int i = 0; i < outputs.columns; ++i) row[i] = std::max(row[i] + biases[i], lowest);
      if (!is_hidden || recipe_.tanh_units == 0) continue;
      apply_tanh(row, recipe_.tanh_units);
      std::fill(row + recipe_.tanh_units, row + outputs.columns, 0.f);
    }
  }
  return activations_.back();
}

float Learner::output_errors(std::span<const int> labels) {
  float loss = 0;
  for (int example = 0; example < std::ssize(labels); ++example) {
    const std::span errors(errors_.back().row(example), class_count_);
    loss += recipe_.loss(std::span(activations_.back().row(example), class_count_), labels[example], errors);
    for (std::size_t output = 0; output < errors.size(); ++output) {
      const bool learns = recipe_.learning_outputs.empty() || recipe_.learning_outputs[output];
      errors[output] *= learns ? 1.f / labels.size() : 0;
    }
  }
  return loss / labels.size();
}

void Learner::backward(std::size_t layer) {
  const Matrix& errors = errors_[layer];
  multiply_first_transposed(activations_[layer], errors, gradients_[layer].weights);
  std::vector<float>& of_biases = gradients_[layer].biases.values;
  std::ranges::fill(of_biases, 0.f);
  for (int example = 0; example < errors.rows; ++example) {
    std::transform(of_biases.begin(), of_biases.end(), errors.row(example), of_biases.begin(), std::plus{});
  }
  if (layer == 0) {
    if (recipe_.finds_input_errors) multiply_second_transposed(errors, layers_[0].weights, input_errors_);
    return;
  }
  Matrix& earlier = errors_[layer - 1];
  multiply_second_transposed(errors, layers_[layer].weights, earlier);
  const std::vector<float>& passed = activations_[layer].values;
  if (recipe_.tanh_units == 0) {
    for (std::size_t i = 0; i < passed.size(); ++i) earlier.values[i] *= static_cast<float>(passed[i] > 0);
  } else {
    for (std::size_t i = 0; i < passed.size(); ++i) earlier.values[i] *= 1 - passed[i] * passed[i];
  }
}

float Learner::step(std::span<const int> labels, float learning_rate) {
  forward();
  const float loss = output_errors(labels);
  ++steps_;
  const float rate =
      learning_rate * std::sqrt(1 - std::pow(square_memory, steps_)) / (1 - std::pow(mean_memory, steps_));
  const bool all_learn = recipe_.learning_outputs.empty();
  const std::size_t first_layer = all_learn ? 0 : layers_.size() - 1;
  for (std::size_t layer = layers_.size(); layer-- > first_layer;) {
    backward(layer);
    for (const auto part : parts) {
      std::vector<float>& values = (layers_[layer].*part).values;
      descend(values.data(), (gradients_[layer].*part).row(0), (means_[layer].*part).row(0),
              (mean_squares_[layer].*part).row(0), values.size(), rate, all_learn ? learning_rate * weight_decay : 0);
    }
  }
  return loss;
}

void Learner::average(std::span<Learner> learners) {
  Perceptron& mean = learners.front().layers_;
  for (std::size_t layer = 0; layer < mean.size(); ++layer) {
    for (const auto part : parts) {
      std::vector<float>& sums = (mean[layer].*part).values;
      for (const Learner& other : learners.subspan(1)) {
        std::ranges::transform(sums, (other.layers_[layer].*part).values, sums.begin(), std::plus{});
      }
      for (float& sum : sums) sum /= learners.size();
    }
  }
  for (Learner& other : learners.subspan(1)) other.layers_ = mean;
}

}  // namespace zelk::training
