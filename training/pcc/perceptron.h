// A multi-layer perceptron in floating point, and the gradient descent that trains it.
#pragma once

#include <functional>
#include <span>
#include <vector>

#include "training/corpus/random.h"
#include "training/pcc/matrix.h"

namespace zelk::training {

struct DenseLayer {
  Matrix weights;  // a row for each input
  Matrix biases;   // one row
};

using Perceptron = std::vector<DenseLayer>;

// `widths` runs from the inputs to the outputs; all are multiples of `matrix_block`.
Perceptron random_perceptron(std::span<const int> widths, Random& random);

// Writes the loss's derivative by each logit of one example, and returns the loss.
using Loss = std::function<float(std::span<const float> logits, int label, std::span<float> errors)>;

float softmax_cross_entropy(std::span<const float> logits, int label, std::span<float> errors);

struct Recipe {
  Loss loss = softmax_cross_entropy;
  int tanh_units = 0;  // in place of rectifiers, a hidden layer has this many tanh units, and the rest are idle
  std::vector<bool> learning_outputs = {};  // where given, all that does not lead to these alone stays as it is
  bool finds_input_errors = false;
};

// Adam with weight decay, on the loss of the first `class_count` outputs.
class Learner {
 public:
  Learner(Perceptron start, int class_count, int batch_size, Recipe recipe = {});

  // A row for each example, to be filled before each step.
  Matrix& inputs() { return activations_.front(); }
  // Returns the batch's mean loss.
  float step(std::span<const int> labels, float learning_rate);

  // Gives every learner the mean of their weights.
  static void average(std::span<Learner> learners);
  const Perceptron& perceptron() const { return layers_; }
  // The outputs for the current inputs.
  const Matrix& forward();
  // The loss's derivatives by the inputs of the last step, for inputs that are learnt too.
  const Matrix& input_errors() const { return input_errors_; }

 private:
  float output_errors(std::span<const int> labels);
  void backward(std::size_t layer);

  int class_count_;
  Recipe recipe_;
  Perceptron layers_;
  Perceptron gradients_;
  Perceptron means_;
  Perceptron mean_squares_;
  std::vector<Matrix> activations_;  // the inputs, then each layer's outputs
  std::vector<Matrix> errors_;       // of each layer's outputs
  Matrix input_errors_;
  int steps_ = 0;
};

}  // namespace zelk::training
