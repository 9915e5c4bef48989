// What a classifier offers the engine: a set of plain functions with state of their own.
#pragma once

#include <limits>
#include <span>

#include "engine/geometry/outline/outline_node.h"
#include "engine/model/choice/classifier_name.h"
#include "engine/model/model_fwd.h"
#include "host/language/languages.h"

namespace zelk {

class PIXELS;

// News for a classifier; only what has changed is set. A new document sets all but the characters.
struct ClassifierSetup {
  const char* path = nullptr;  // the data folder
  int dpi = 0;
  std::span<const LANGUAGES> languages{};
  bool forget = false;                   // drop all that was learnt from the document
  const char16_t* characters = nullptr;  // the only ones to answer
};

// A candidate character as a classifier is shown it.
struct Glyph {
  const PIXELS& image;  // its box, 1 for ink
  CLUMPGRP& group;
  int font = 0;                               // in font_mgr; 0 when unknown
  const POLY_BASE_ILIST* outlines = nullptr;  // null for a candidate of several clumps
};

// Any may be missing. New choices go into `answers`, which starts empty. Ratings are written into choices that the
// candidate already has: the "as" callbacks rate `proposed`, and a classification may rate any of them.
struct ClassifierCallbacks {
  // Answers the classifier's identifier, or UNKNOWN when it cannot work.
  CLASSIFIER_NAME (*init)(const ClassifierSetup& setup) = nullptr;
  void (*debug)(int level) = nullptr;
  // Ends a round of learning.
  int (*init_classifier)() = nullptr;
  int (*adapt_to_pixels)(const Glyph& glyph, const CLASS_CH& accepted) = nullptr;
  void (*classify_pixels)(const Glyph& glyph, CLASS_CH_LIST& answers) = nullptr;
  void (*classify_pixels_as)(const Glyph& glyph, CLASS_CH& proposed, CLASS_CH_LIST& answers) = nullptr;
  // These two need no image, and are preferred.
  void (*classify_grp)(CLUMPGRP& group, const POLY_BASE_ILIST& outlines, CLASS_CH_LIST& answers) = nullptr;
  void (*classify_grp_as)(CLUMPGRP& group, CLASS_CH& proposed, const POLY_BASE_ILIST& outlines,
                          CLASS_CH_LIST& answers) = nullptr;
  void (*end_recog)() = nullptr;
};

// The only bit of a debug level that holds outside the area of interest too.
inline constexpr int debug_everywhere = std::numeric_limits<int>::min();

}  // namespace zelk
