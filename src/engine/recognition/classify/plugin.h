// One classifier as the engine sees it: its callbacks, its switch, and the way its answers become choices.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "engine/recognition/classifier_callbacks.h"
#include "engine/run/debug_control.h"

namespace zelk {

class MANWIN;
class PIXELS;

struct ClassifyOptions {
  CLASS_CH* proposed = nullptr;  // one of the candidate's choices: have it rated instead of asking for answers
  bool upside_down = false;
  PIXELS* image = nullptr;  // keeps the rendered candidate from one classifier to the next; empty at first
};

class CLASSAPI {
 public:
  // A null switch keeps the present one. This and the next four answer whether the classifier can work.
  bool setup(std::string_view name, const DEBUGCLASS* enable_switch, const char* path, int dpi,
             std::span<const LANGUAGES> languages, const ClassifierCallbacks& callbacks);
  bool forget() { return tell({.forget = true}); }
  bool new_page(int dpi) { return tell({.dpi = dpi}); }
  bool set_langs(std::span<const LANGUAGES> languages) { return tell({.languages = languages}); }
  bool set_chars(const char16_t* characters) { return tell({.characters = characters}); }

  // It is set up, and did not refuse the last of those calls.
  bool is_valid() const { return callbacks_.init && id_ != CLASSIFIER_NAME::UNKNOWN; }
  bool is_on() const { return is_valid() && switch_->value() > 0; }
  bool is_adaptive() const { return callbacks_.adapt_to_pixels != nullptr; }
  CLASSIFIER_NAME get_id() const { return id_; }
  const std::string& name() const { return name_; }
  void set_debug(int level);

  // Merges the classifier's answers into the candidate's choices, corrected by its place on the line and kept to the
  // characters that the region (if any) allows. Leaves at least a reject, and returns the number of answers; a
  // classifier that is switched off or not valid does nothing and returns 0. The top choice is not set.
  int classify_group(CLUMPGRP& group, int font, const POLY_REGN* region, ClassifyOptions options = {});

  // These two return -1 when the classifier does not learn.
  int adapt_to_group(CLUMPGRP& group, int font, const CLASS_CH& accepted);
  int init_classifier();

  // Ends recognition. After `end` the classifier stays set up, after `shutdown` it does not.
  void end();
  void shutdown();

  // Saves the window once, and again for each choice that is this classifier's or is `marked`.
  void show_info(MANWIN* window, const CLASS_CH_LIST& choices, const CLASS_CH* marked) const;

 private:
  bool tell(const ClassifierSetup& news);
  void pass_debug_level(const CLUMPGRP& group) const;
  CLASS_CH_LIST ask(CLUMPGRP& group, int font, const ClassifyOptions& options) const;
  int internal_classify(CLUMPGRP& group, int font, const POLY_REGN* region, const ClassifyOptions& options);

  std::string name_;
  std::optional<std::string> path_;
  CLASSIFIER_NAME id_ = CLASSIFIER_NAME::UNKNOWN;
  int debug_level_ = 0;
  const DEBUGCLASS* switch_ = &debug_dummy;
  ClassifierCallbacks callbacks_;
};

}  // namespace zelk
