/*
 * Trains the global model in rounds and keeps the best one on disk. A round reads practice pages
 * with the current model, adds the lessons to the experience and fits new trees from it.
 * judge_model then writes the model to a trial file, loads that, and measures it on a fixed set of
 * test pages. The trial replaces the kept model if its error is no higher than the lowest so far.
 * A worse model is still the one that the next round starts from.
 */
#include "training/langpack/trainer.h"

#include <array>
#include <cmath>
#include <cstdio>
#include <filesystem>
#include <stdexcept>

#include "engine/face/zelk.h"
#include "engine/recognition/langpack/class_model.h"
#include "engine/recognition/langpack/language_pack.h"
#include "engine/recognition/langpack/model_file.h"
#include "host/services/files.h"
#include "host/services/settings.h"
#include "training/langpack/experience.h"
#include "training/langpack/page_workers.h"
#include "training/langpack/seed_model.h"

namespace zelk::training {
namespace {

// Practice seeds count up from 0, so the test pages stay unseen as long as fewer than a million
// pages are practised.
constexpr std::uint64_t first_test_seed = 1'000'000;
// A page that the layout has spoilt must not decide between two models.
constexpr double worst_counted_error = 0.15;

// Percent of the characters.
struct ErrorRates {
  std::array<STAT_1D, page_kind_count> of_kind;
  STAT_1D all;
  int failed_pages = 0;
  Tally likely_choices;  // those that the model gives about nine chances in ten

  void add_choices(const PageLesson& lesson) {
    for (const auto& [question, tally] : lesson.samples)
      if (question.tree.kind == TreeId::choice && std::abs(model_probability(question) - 0.9) < 0.05)
        likely_choices += tally;
  }
};

class Trainer {
 public:
  explicit Trainer(const LangpackTraining& options)
      : options_(options),
        model_path_(data_path(language_model_file_name)),
        trial_path_(model_path_ + ".trial"),
        experience_(options.resume) {}

  void run() {
    if (options_.resume) {
      load(model_path_);
    } else {
      fill_seed_model(langpack);
    }
    // This sets the error that later rounds have to match. It also writes and reads back the seed
    // model, which must happen before the first practice.
    judge_model(0);
    for (int round = 1; round <= options_.rounds; ++round) {
      // A single round from the seed model must fit the character trees too, as nothing has fitted
      // them before.
      const bool words_only = round == options_.rounds && (round > 1 || options_.resume);
      // With 5 rounds and 900 pages, the rounds take 225, 450, 675, 900 and again 900. The lower
      // bound of 1 avoids a division by 0 when there is one round.
      practise(words_only ? options_.pages : options_.pages * round / std::max(options_.rounds - 1, 1));
      if (!words_only) experience_.fit_character_trees(options_.workers);
      experience_.fit_word_trees(options_.workers);
      judge_model(round);
    }
  }

 private:
  static void load(const std::string& path) {
    if (!langpack.deserialize(path.c_str())) throw std::runtime_error("cannot read " + path);
  }

  void practise(int count) {
    // Fading comes before the new lessons are added, so it can touch those of earlier rounds
    // alone.
    experience_.fade();
    for (const std::optional<PageLesson>& lesson : learn_from_pages(pages_, next_seed_, count, options_.workers))
      if (lesson) experience_.add(*lesson);
    // The seeds move on even past pages that gave no lesson, so no round repeats a page.
    next_seed_ += count;
  }

  ErrorRates measure() const {
    ErrorRates rates;
    std::uint64_t seed = first_test_seed;
    for (const std::optional<PageLesson>& lesson :
         learn_from_pages(pages_, seed, options_.test_pages, options_.workers)) {
      // A page without a lesson counts as wholly wrong, which the cap then turns into 15 percent.
      // A page with 3 errors in 100 characters adds 3, one with 40 adds 15.
      const double error = lesson ? 1.0 * lesson->errors / lesson->characters : 1;
      const double percent = 100 * std::min(error, worst_counted_error);
      // The kind follows from the seed, so the lessons must come in seed order, with a place for
      // each failed page.
      rates.of_kind[static_cast<int>(kind_of_page(seed++))].add(percent);
      rates.all.add(percent);
      rates.failed_pages += !lesson;
      if (lesson) rates.add_choices(*lesson);
    }
    return rates;
  }

  // The model takes effect by being written and read back.
  void judge_model(int round) {
    if (!langpack.serialize(trial_path_.c_str())) throw std::runtime_error("cannot write " + trial_path_);
    load(trial_path_);
    const ErrorRates rates = measure();
    // Without this stop, a model that reads nothing would get a mean of 15 percent and, in the
    // first measurement, be kept as the best.
    if (rates.failed_pages == options_.test_pages) {
      std::filesystem::remove(trial_path_);
      throw std::runtime_error("the engine can read no page");
    }
    // On a tie the later model wins.
    const bool is_best = rates.all.mean() <= min_error_;
    std::printf("round %d: %.2f %% character error (old books %.2f, office %.2f, mixed %.2f), %d failed, %ju kB%s\n",
                round, rates.all.mean(), rates.of_kind[0].mean(), rates.of_kind[1].mean(), rates.of_kind[2].mean(),
                rates.failed_pages, std::filesystem::file_size(trial_path_) / 1000, is_best ? ", kept" : "");
    std::printf("  of the choices given 85-95 %%, %.1f %% are right\n",
                100 * rates.likely_choices.right / rates.likely_choices.asked);
    std::fflush(stdout);
    if (is_best) {
      min_error_ = rates.all.mean();
      // The trial file lies beside the model, so renaming it replaces the old model without
      // copying.
      std::filesystem::rename(trial_path_, model_path_);
    } else {
      std::filesystem::remove(trial_path_);
    }
  }

  // Held by reference, so the caller's options must outlive the trainer.
  const LangpackTraining& options_;
  const std::string model_path_;
  const std::string trial_path_;
  const PracticePages pages_;
  Experience experience_;
  std::uint64_t next_seed_ = 0;
  double min_error_ = HUGE_VAL;
};

}  // namespace

void train_langpack(const LangpackTraining& options) {
  // This must precede the making of the Trainer, whose constructor derives the model's path from
  // the data folder.
  set_data_folder(options.folder);
  InitTarvo();
  InitRecognition();
  // What these do rests on the model's answers, so it is trained without them.
  sts_quoteInTarvo = false;
  sts_DecompFindRotatedText = 0;
  if (set_value("runSetSmallcaps", "0") != SetResult::done) throw std::logic_error("runSetSmallcaps is no setting");
  // The engine loads this only together with a model.
  if (!read_vtdata()) throw std::runtime_error("cannot read the character-transition model");
  // The trainer is a temporary, so it is destroyed before the engine is shut down.
  Trainer(options).run();
  ShutdownRecognition();
  QuitTarvo();
}

}  // namespace zelk::training
