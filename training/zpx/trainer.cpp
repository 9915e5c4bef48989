#include "training/zpx/trainer.h"

#include <algorithm>
#include <ostream>

#include "host/services/log.h"
#include "training/zpx/examples.h"
#include "training/zpx/networks.h"
#include "training/zpx/prototypes.h"

namespace zelk::training {
namespace {

constexpr float reject_share = 0.12f;
constexpr int normal_prototypes = 4000;
constexpr int small_prototypes = 500;
constexpr int low_resolution_prototypes = 2500;

// Body text at 150 to 200 dpi.
constexpr float min_coarse_em = 17;
constexpr float max_coarse_em = 27;

template <class Predicate>
std::vector<ZpxExample> those(const std::vector<ZpxExample>& examples, Predicate wanted) {
  std::vector<ZpxExample> chosen;
  std::ranges::copy_if(examples, std::back_inserter(chosen), wanted);
  return chosen;
}

ZPX_NET learn_net(const char* name, const std::vector<ZpxExample>& examples, const NetTraining& training,
                  std::ostream& log) {
  std::vector<NetExample> usable;
  for (const ZpxExample& example : examples) {
    if (example.features) usable.push_back({example.code, *example.features});
  }
  TrainedNet trained = train_zpx_net(usable, training);
  log << formatted("%s network: %zu examples, %.2f %% right; rounding keeps the winner in %.2f %%\n", name,
                   usable.size(), trained.right, trained.same_winner_after_rounding);
  return std::move(trained.net);
}

}  // namespace

ZpxModel train_zpx(const ZpxCharacters& characters, const ZpxTraining& training, std::ostream& log) {
  const int threads = training.threads;
  const int epochs = training.epochs;
  const SamplerOptions options{.alphabet = alphabet_of(characters.group()), .seed = training.seed};
  const SamplerOptions coarse_options{
      .alphabet = options.alphabet, .seed = training.seed, .min_em = min_coarse_em, .max_em = max_coarse_em};
  std::vector<ZpxExample> normal = draw_zpx_examples(characters, options, {training.samples, reject_share, threads});
  const std::vector<ZpxExample> small = those(normal, std::mem_fn(&ZpxExample::is_small));
  std::erase_if(normal, std::mem_fn(&ZpxExample::is_small));
  const std::vector<ZpxExample> coarse =
      draw_zpx_examples(characters, coarse_options, {training.samples / 16, 0, threads});
  const std::vector<ZpxExample> accents = draw_accent_examples(characters, options, {training.samples / 4, 0, threads});
  const std::vector<ZpxExample> digits =
      those(normal, [](const ZpxExample& example) { return example.code >= '0' && example.code <= '9'; });

  ZpxModel model;
  model.tables[zpx_normal_table] = learn_zpx_prototypes(normal, normal_prototypes, threads);
  model.tables[zpx_small_table] = learn_zpx_prototypes(small, small_prototypes, threads);
  model.tables[zpx_low_resolution_table] = learn_zpx_prototypes(coarse, low_resolution_prototypes, threads);
  for (const auto& table : model.tables) log << table.size() << " prototypes\n";

  const auto look_alike = [&](int a, int b) {
    return shape_twin(characters.text_of(a)) == shape_twin(characters.text_of(b));
  };
  model.accent_net = learn_net("accent", accents, {.epochs = epochs}, log);
  model.digit_net = learn_net("digit", digits, {.epochs = epochs}, log);
  model.small_net = learn_net("small", small, {.epochs = epochs, .look_alike = look_alike}, log);
  model.main_net = learn_net(
      "main", normal, {.hidden_count = 255, .epochs = epochs, .threads = threads, .look_alike = look_alike}, log);
  return model;
}

}  // namespace zelk::training
