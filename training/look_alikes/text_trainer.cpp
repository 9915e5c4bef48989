// Several learners descend side by side, each on its own text, and pool their weights after every round.

#include "training/look_alikes/text_trainer.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numeric>
#include <stdexcept>

#include "host/base/checksum_trailer.h"
#include "host/language/alphabets.h"
#include "host/language/character_classes.h"
#include "reader/mending/look_alikes/text_witness.h"
#include "training/corpus/parallel.h"
#include "training/look_alikes/worn_text.h"
#include "training/pcc/perceptron.h"

namespace zelk::training {
namespace {

using reader::TextWitness;

constexpr int hidden_widths[] = {512, 64};
constexpr int batch_size = 512;
// With 512 examples a step, each learner sees 20,480 examples between two poolings.
constexpr int steps_per_round = 40;
constexpr float highest_learning_rate = 0.003f;
// A network that has already learnt goes on in smaller steps, so that the first rounds do not undo
// what it knows.
constexpr float resumed_rate_share = 0.4f;
constexpr int warm_up_rounds = 10;
constexpr std::size_t pool_size = 200'000;

// Codes, names and capitals are full of surprises that no practice text has. With a few of them, the network never gets
// so sure of itself that clear print could not overrule it. A word in small letters has none.
constexpr float surprise_share = 0.003f;
// "Ill" and "III" look the same to it, and which names there are no corpus knows.
constexpr float surprise_share_in_run = 0.02f;

// As many signs on either side as the witness reaches, and the place itself in the middle.
constexpr int places = 2 * TextWitness::reach + 1;
constexpr int output_count = reader::all_readings.size();
constexpr int features = TextWitness::features_of_sign;
// With the sign for what lies beyond the text, there are at most 251, so a sign's number fits the
// byte it has in TextExample.
constexpr std::size_t most_signs = 250;
// Being first, it has the number 0, with which read_page fills the margins of its codes.
constexpr char16_t beyond_text = u'\0';  // the first in order

// Kept this small because each learner holds a pool of 200,000 of them. The features are looked up
// only when a batch is put together.
struct TextExample {
  std::uint8_t signs[places];
  std::uint8_t reading;  // counted through all kinds
};

// The commonest signs, in order. The one for what lies beyond the text comes first.
std::u16string common_signs(const PracticeText& source, TextShare share) {
  constexpr int passages = 30'000;
  std::map<char16_t, int> counts;
  // The fixed seed draws the same passages each time, so the same source and share give the same
  // signs.
  Random random(0);
  for (int count = 0; count < passages; ++count)
    for (const char16_t ch : source.passage(random, share)) ++counts[reader::masked(ch)];
  std::vector<std::pair<int, char16_t>> by_count;
  // Negative counts make the ascending sort put the commonest first. Among equally common signs
  // the lower code wins.
  for (const auto& [sign, count] : counts) by_count.emplace_back(-count, sign);
  std::ranges::sort(by_count);
  by_count.resize(std::min(by_count.size(), most_signs));
  std::u16string signs(1, beyond_text);
  for (const auto& [count, sign] : by_count) signs += sign;
  std::ranges::sort(signs);
  return signs;
}

// An endless supply of examples in random order.
class TextExamples {
 public:
  // Keeps only a reference to the source and a view of the signs, so both must outlive it.
  // Learners share the seed but have different numbers, which keeps their random draws apart.
  TextExamples(const PracticeText& source, TextShare share, std::u16string_view signs, std::uint64_t seed,
               std::uint64_t number)
      : source_(source), share_(share), signs_(signs), random_(seed, number) {}

  // Each example is drawn once on average, far from its neighbours.
  const TextExample& next() {
    while (pool_.size() < pool_size || fresh_ == 0) read_page();
    // Every new example in the pool pays for one draw. At first there are at least 200,000 to
    // spend; after that, a new page is read whenever the last one's examples are used up.
    --fresh_;
    return random_.pick(pool_);
  }

 private:
  // In plain words, what an l or an o is hardly needs learning, and there are very many.
  bool is_plain(std::u16string_view text, std::size_t place) const {
    // An index before the start wraps round to a huge number and fails the test against the size,
    // so callers may subtract freely.
    const auto is_small = [&](std::size_t at) {
      return at < text.size() && (ChrUIsLower(text[at]) || !reader::look_alikes_of(text[at]).empty());
    };
    // Wants both neighbours and one more beyond them. The l of "gold" is plain, with o, d and g
    // around it; that of "old" is not, as nothing stands two places away on either side.
    return is_small(place - 1) && is_small(place + 1) && (is_small(place - 2) || is_small(place + 2));
  }

  // A neighbour that has look-alikes itself proves nothing, so only other small letters count. A
  // digit on either side speaks against it, as in a code that mixes both.
  static bool stands_in_small_letters(std::u16string_view text, std::size_t place) {
    const auto beside = [&](auto is_of_sort) {
      return (place > 0 && is_of_sort(text[place - 1])) || (place + 1 < text.size() && is_of_sort(text[place + 1]));
    };
    return beside([](char16_t c) { return ChrUIsLower(c) && reader::look_alikes_of(c).empty(); }) &&
           !beside(ChrUIsDigit);
  }

  void read_page() {
    constexpr float plain_share = 0.25f;
    const std::u16string text = worn_page(source_, share_, random_);
    // The margins let an example be copied without checks at the ends of the text. What is copied
    // from index at onwards has the character itself in the middle, since codes are shifted by the
    // reach.
    std::vector<std::uint8_t> codes(text.size() + 2 * TextWitness::reach, 0);
    for (std::size_t at = 0; at < text.size(); ++at)
      codes[at + TextWitness::reach] = reader::number_of(text[at], signs_);
    for (std::size_t at = 0; at < text.size(); ++at) {
      const char16_t truth = latin_twin(text[at]);
      const std::u16string_view kind = reader::look_alikes_of(truth);
      // A quarter of the plain ones stay. The random number is drawn only for these, after the
      // cheaper tests.
      if (kind.empty() || (is_plain(text, at) && !random_.chance(plain_share))) continue;
      TextExample example;
      std::copy_n(codes.begin() + at, places, example.signs);
      // Compares codes and not characters, so it judges by what the network gets to see.
      const auto is_of_run = [&](std::size_t other) {
        return other < text.size() && codes[other + TextWitness::reach] == codes[at + TextWitness::reach];
      };
      // The run is tested first, so the last l of "all" gets the higher share although it stands
      // in a small word. Only strokes have this case; rings side by side are treated like the
      // rest.
      const float surprise = kind == reader::strokes && (is_of_run(at - 1) || is_of_run(at + 1)) ? surprise_share_in_run
                             : stands_in_small_letters(text, at)                                 ? 0
                                                                                                 : surprise_share;
      // A surprise is drawn from all readings of the kind, the true one included, so slightly
      // fewer labels are wrong than the share says.
      const std::size_t reading = random_.chance(surprise) ? random_.below(reader::reading_count) : kind.find(truth);
      // The offset of the kind makes the number unique among all outputs. loss_within_kind divides
      // it by reading_count to find the kind again, so every kind must fill one whole block of
      // all_readings.
      example.reading = reader::all_readings.find(kind) + reading;
      if (pool_.size() < pool_size) {
        pool_.push_back(example);
      } else {
        // Once full, the pool is a ring in which the new example takes the place of the oldest.
        pool_[oldest_++ % pool_size] = example;
      }
      ++fresh_;
    }
  }

  const PracticeText& source_;
  TextShare share_;
  std::u16string_view signs_;
  Random random_;
  std::vector<TextExample> pool_;
  std::size_t oldest_ = 0;
  std::size_t fresh_ = 0;
};

// Only the readings of the example's kind compete.
float loss_within_kind(std::span<const float> logits, int label, std::span<float> errors) {
  // Outputs of the other kind and those that only pad the layer must get no error, or they would
  // be taught by examples that say nothing about them.
  std::ranges::fill(errors, 0.f);
  constexpr int count = reader::reading_count;
  // Finds where the kind's block begins. With three readings a kind, label 4 gives 4 / 3 * 3 = 3,
  // so outputs 3 to 5 compete and the label among them is 1.
  const int first = label / count * count;
  return softmax_cross_entropy(logits.subspan(first, count), label - first, errors.subspan(first, count));
}

// Rounds up to whole blocks: with a block of 16, a width of 50 becomes 64, and 64 stays.
int padded(int width) { return (width + matrix_block - 1) / matrix_block * matrix_block; }

// The network, and the features of the signs, which are learnt with it.
class TextLearner {
 public:
  // The network must be asked for the errors of its inputs, because learn_signs has nothing else
  // to learn from.
  TextLearner(const Perceptron& start, std::vector<float> sign_features)
      : network_(start, output_count, batch_size, {.loss = loss_within_kind, .finds_input_errors = true}),
        sign_features_(std::move(sign_features)),
        means_(sign_features_.size()),
        mean_squares_(sign_features_.size()) {}

  // The features of an example's signs are laid side by side, place after place, to form a row of
  // inputs. The batch is kept until the network has stepped, since learn_signs needs to know which
  // sign stood where. Returns the loss of the batch.
  float step(TextExamples& examples, float rate) {
    Matrix& inputs = network_.inputs();
    std::vector<int> labels(batch_size);
    std::vector<TextExample> batch(batch_size);
    for (int row = 0; row < batch_size; ++row) {
      batch[row] = examples.next();
      labels[row] = batch[row].reading;
      for (int place = 0; place < places; ++place)
        std::copy_n(&sign_features_[batch[row].signs[place] * features], features, inputs.row(row) + place * features);
    }
    const float loss = network_.step(labels, rate);
    learn_signs(batch, rate);
    return loss;
  }

  // Leaves all learners with the same network and the same features. The running means of the
  // features stay with each learner. The networks are moved out and back because Learner::average
  // wants them in one vector, so until the last loop the learners are without theirs.
  static void average(std::vector<TextLearner>& learners) {
    std::vector<Learner> networks;
    std::vector<float> mean(learners.front().sign_features_.size());
    for (TextLearner& learner : learners) {
      networks.push_back(std::move(learner.network_));
      std::ranges::transform(mean, learner.sign_features_, mean.begin(), std::plus{});
    }
    Learner::average(networks);
    for (float& value : mean) value /= learners.size();
    for (std::size_t index = 0; index < learners.size(); ++index) {
      learners[index].network_ = std::move(networks[index]);
      learners[index].sign_features_ = mean;
    }
  }

  const Perceptron& perceptron() const { return network_.perceptron(); }
  const std::vector<float>& sign_features() const { return sign_features_; }

 private:
  // Must follow the network's step, whose input errors it reads. The update is that of Adam
  // without correction for the start: a first gradient g gives a mean of 0.1 g and a root of about
  // 0.07 |g|, hence a step of about 1.4 times the rate, whatever the size of g.
  void learn_signs(const std::vector<TextExample>& batch, float rate) {
    constexpr float mean_memory = 0.9f;
    constexpr float square_memory = 0.995f;
    std::vector<float> gradients(sign_features_.size());
    for (int row = 0; row < batch_size; ++row) {
      const float* errors = network_.input_errors().row(row);
      // One sign may stand in many places and rows, and its errors add up in one gradient. The
      // pointer runs through the row in the order in which step() filled it.
      for (const std::uint8_t sign : batch[row].signs)
        for (int feature = 0; feature < features; ++feature) gradients[sign * features + feature] += *errors++;
    }
    for (std::size_t i = 0; i < gradients.size(); ++i) {
      means_[i] = mean_memory * means_[i] + (1 - mean_memory) * gradients[i];
      mean_squares_[i] = square_memory * mean_squares_[i] + (1 - square_memory) * gradients[i] * gradients[i];
      // A sign that is missing from the batch still moves a little, carried by its earlier mean.
      // The small addend avoids dividing zero by zero for one that has not yet had an error.
      sign_features_[i] -= rate * means_[i] / (std::sqrt(mean_squares_[i]) + 1e-7f);
    }
  }

  Learner network_;
  std::vector<float> sign_features_;
  std::vector<float> means_;
  std::vector<float> mean_squares_;
};

// Rises over ten rounds, then falls in a straight line. Of 100 rounds, the first has a tenth of
// the highest rate, the tenth has min(1, 0.91) = 0.91 of it and the last a hundredth.
float learning_rate_in(int round, int rounds) {
  const float rise = (round + 1.f) / warm_up_rounds;
  const float fall = 1 - static_cast<float>(round) / rounds;
  return highest_learning_rate * std::min(rise, fall);
}

// The stored layers have no padding, so they may be narrower than those in memory. Weights outside
// the stored part keep their starting values.
void restore(std::span<const TextWitness::Layer> stored, Perceptron& layers) {
  if (stored.size() != layers.size()) throw std::runtime_error("the stored network has other layers");
  for (std::size_t index = 0; index < stored.size(); ++index) {
    const std::vector<float>& weights = stored[index].weights;
    const std::size_t outputs = stored[index].biases.size();
    DenseLayer& layer = layers[index];
    // Weights are stored input by input, each with one weight for every output, as witness_of lays
    // them out.
    const std::size_t inputs = weights.size() / outputs;
    if (outputs > static_cast<std::size_t>(layer.weights.columns) ||
        inputs > static_cast<std::size_t>(layer.weights.rows))
      throw std::runtime_error("the stored network has wider layers");
    for (std::size_t input = 0; input < inputs; ++input)
      std::copy_n(&weights[input * outputs], outputs, layer.weights.row(static_cast<int>(input)));
    std::ranges::copy(stored[index].biases, layer.biases.row(0));
  }
}

void write_table(DataWriter& file, const std::vector<float>& values) {
  constexpr float most = 32767;
  // Starting above zero keeps the division below defined for a table of nothing but zeros.
  float largest = 1e-6f;
  for (const float value : values) largest = std::max(largest, std::abs(value));
  // The reader needs this step to get the values back. If the largest is 2, then 0.5 is stored as
  // 8192, and 8192 * 2 / 32767 is again about 0.5. One outlier makes the whole table coarser.
  file.write(largest / most);
  for (const float value : values) file.write(static_cast<std::int16_t>(std::lround(value * most / largest)));
}

TextWitness witness_of(std::u16string_view signs, const TextLearner& learner) {
  TextWitness witness{.signs = std::u16string(signs), .sign_features = learner.sign_features(), .layers = {}};
  const Perceptron& layers = learner.perceptron();
  int inputs = places * features;
  for (const DenseLayer& layer : layers) {
    // Only the last layer's outputs are padded, and here they are cut to the real ones. The inputs
    // of the first layer are cut likewise, by starting from places * features.
    const int outputs = &layer == &layers.back() ? output_count : layer.weights.columns;
    TextWitness::Layer& stored = witness.layers.emplace_back();
    for (int input = 0; input < inputs; ++input)
      stored.weights.insert(stored.weights.end(), layer.weights.row(input), layer.weights.row(input) + outputs);
    stored.biases.assign(layer.biases.row(0), layer.biases.row(0) + outputs);
    inputs = outputs;
  }
  return witness;
}

std::vector<std::uint8_t> witness_file(const TextWitness& witness) {
  DataWriter file;
  file.write_text(TextWitness::signature);
  file.write<std::uint16_t>(witness.signs.size());
  file.write_all(witness.signs);
  write_table(file, witness.sign_features);
  file.write<std::uint16_t>(witness.layers.size());
  for (const TextWitness::Layer& layer : witness.layers) {
    file.write<std::uint16_t>(layer.biases.size());
    write_table(file, layer.weights);
    // Biases are few, so they are written as they are, without rounding to a table.
    file.write_all(layer.biases);
  }
  return with_checksum_trailer(file.bytes());
}

void move_halfway(std::vector<float>& values, const std::vector<float>& others) {
  if (values.size() != others.size()) throw std::runtime_error("the two networks differ in size");
  std::ranges::transform(values, others, values.begin(), [](float a, float b) { return std::midpoint(a, b); });
}

}  // namespace

std::vector<std::uint8_t> train_text_witness(const PracticeText& source, const TextTraining& training) {
  const std::u16string signs = training.start ? training.start->signs : common_signs(source, training.share);
  // The two ends are padded to whole blocks, while the hidden widths go in as they stand.
  std::vector<int> widths{padded(places * features)};
  widths.insert(widths.end(), std::begin(hidden_widths), std::end(hidden_widths));
  widths.push_back(padded(output_count));

  Random random(training.seed);
  Perceptron start = random_perceptron(widths, random);
  std::vector<float> sign_features(signs.size() * features);
  for (float& value : sign_features) value = random.normal();
  // Features and layers are taken over together, since the first layer makes sense only with the
  // features it was trained on. The signs above come from the same witness, which keeps their
  // numbers valid.
  if (training.start) {
    restore(training.start->layers, start);
    sign_features = training.start->sign_features;
  }
  std::vector<TextLearner> learners;
  std::vector<TextExamples> examples;
  for (int number = 1; number <= training.learners; ++number) {
    learners.emplace_back(start, sign_features);
    examples.emplace_back(source, training.share, signs, training.seed, number);
  }

  std::vector<float> losses(learners.size());
  for (int round = 0; round < training.rounds; ++round) {
    const float rate = learning_rate_in(round, training.rounds) * (training.start ? resumed_rate_share : 1);
    // Each task touches only the learner, the examples and the loss of its own index, so no locks
    // are needed. The pooling waits until all are done.
    parallel_for(learners.size(), training.learners, [&](std::size_t index) {
      losses[index] = 0;
      for (int step = 0; step < steps_per_round; ++step) losses[index] += learners[index].step(examples[index], rate);
    });
    TextLearner::average(learners);
    // Reports the mean loss of the first learner only, measured during the round, before the
    // pooling.
    training.progress(round + 1, losses.front() / steps_per_round);
  }
  // The round ended with a pooling, so the first learner stands for all of them.
  return witness_file(witness_of(signs, learners.front()));
}

// Averaging weight by weight helps only if the same unit does the same work in both networks, as
// when one was trained on from the other. The signs must agree too, since the features are stored
// by sign number. Equal signs and sizes are all that is checked.
std::vector<std::uint8_t> mean_of(TextWitness witness, const TextWitness& other) {
  if (witness.signs != other.signs || witness.layers.size() != other.layers.size())
    throw std::runtime_error("neither network comes from the other");
  move_halfway(witness.sign_features, other.sign_features);
  for (std::size_t index = 0; index < witness.layers.size(); ++index) {
    move_halfway(witness.layers[index].weights, other.layers[index].weights);
    move_halfway(witness.layers[index].biases, other.layers[index].biases);
  }
  return witness_file(witness);
}

}  // namespace zelk::training
