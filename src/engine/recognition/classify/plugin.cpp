// Calling one classifier.

#include "engine/recognition/classify/plugin.h"

#include <algorithm>

#include "engine/model/clump/candidate.h"
#include "engine/recognition/classify/answer_correction.h"
#include "engine/recognition/classify/answer_merge.h"
#include "engine/recognition/classify/italic_slash.h"
#include "engine/run/global_info.h"
#include "host/image/pixels.h"
#include "host/services/debug_window.h"

namespace zelk {
namespace {

INT_THRESHOLD classify_italic_slash{"classify_italic_slash", 1};  // tells an italic I, l or 1 from a slash

constexpr int max_glyph_side = 1200;

// The candidate's outlines where one clump lists them all; else null.
const POLY_BASE_ILIST* listed_outlines(const CLUMPGRP& group) {
  if (const CLUMP* clump = group.image_clump()) return &clump->outlines;
  return group.clumps().count() == 1 ? &group.start->outlines : nullptr;
}

// The result refers either to the candidate's own list or to `scratch`, so both must live as long
// as it is used. Only a candidate of several clumps without an image clump fills `scratch`, with
// copies, so that the clumps keep their outlines.
const POLY_BASE_ILIST& all_outlines(const CLUMPGRP& group, POLY_BASE_ILIST& scratch) {
  if (const POLY_BASE_ILIST* listed = listed_outlines(group)) return *listed;
  for (const CLUMP& clump : group.clumps()) scratch.splice_back(POLY_BASE_ILIST(clump.outlines));
  return scratch;
}

// The slant is measured in the way that suits the candidate's reading, so one without choices borrows the answers.
void decide_slash(CLASS_CH_LIST& answers, CLUMPGRP& group, int font) {
  if (!group.choices.empty()) return resolve_italic_slash(font, *group.start, group, answers, false);
  // The answers are lent to the candidate and taken back afterwards, because internal_classify
  // still has to correct, filter and merge them.
  group.choices.splice_back(answers);
  resolve_italic_slash(font, *group.start, group, group.choices, false);
  answers.splice_back(group.choices);
}

}  // namespace

bool CLASSAPI::setup(std::string_view name, const DEBUGCLASS* enable_switch, const char* path, int dpi,
                     std::span<const LANGUAGES> languages, const ClassifierCallbacks& callbacks) {
  if (enable_switch) switch_ = enable_switch;
  name_ = name;
  callbacks_ = callbacks;
  // A copy is kept, so the pointer given to `init` does not depend on the caller's string. Null
  // stays null and does not become an empty path.
  path_ = path ? std::optional<std::string>(path) : std::nullopt;
  return tell({.path = path_ ? path_->c_str() : nullptr, .dpi = dpi, .languages = languages, .forget = true});
}

// Each call to `init` replaces the id. One refusal, answered as UNKNOWN, therefore makes the
// classifier invalid, and a later call that succeeds makes it valid again. Without an `init`
// callback it cannot become valid.
bool CLASSAPI::tell(const ClassifierSetup& news) {
  if (callbacks_.init) id_ = callbacks_.init(news);
  return is_valid();
}

void CLASSAPI::set_debug(int level) {
  debug_level_ = level;
  if (callbacks_.debug) callbacks_.debug(level);
}

// Outside the area of interest only the debug_everywhere bits of the level are passed on.
void CLASSAPI::pass_debug_level(const CLUMPGRP& group) const {
  if (!callbacks_.debug) return;
  callbacks_.debug(GlobalInfo::area_of_interest.value().contains(group.box) ? debug_level_
                                                                            : debug_level_ & debug_everywhere);
}

int CLASSAPI::classify_group(CLUMPGRP& group, int font, const POLY_REGN* region, ClassifyOptions options) {
  return is_valid() && switch_->enabled() ? internal_classify(group, font, region, options) : 0;
}

int CLASSAPI::internal_classify(CLUMPGRP& group, int font, const POLY_REGN* region, const ClassifyOptions& options) {
  const bool rating = options.proposed != nullptr;
  // A side of 1200 is still read, while 1201 becomes a reject without asking the classifier. A
  // proposed choice is rated at any size.
  if (!rating && std::max(group.box.width(), group.box.height()) > max_glyph_side) {
    add_reject(group, id_);
    return 1;
  }

  pass_debug_level(group);
  CLASS_CH_LIST answers = ask(group, font, options);
  // No rating came back, so the candidate keeps its choices as they are. When reading, an empty
  // list goes on to merge_answers instead.
  if (rating && answers.empty()) return group.choices.size();

  if (font > 0 && classify_italic_slash) decide_slash(answers, group, font);
  // Many dashes of a table have no sublines.
  const bool is_correctable = group.start->sublines.known() || group.start->flag(CLUMP_FLAGS::nil_sign);
  if (is_correctable) answers = corrected_answers(std::move(answers), group, id_);
  if (region) drop_filtered_answers(answers, *region);
  return merge_answers(std::move(answers), group, id_, rating);
}

// Fills the list through one callback at most, preferring the one that takes outlines to the one
// that takes pixels. For a proposed choice only the rating callbacks count: a classifier without
// them answers nothing and is not asked for a reading instead. The image is rendered only when a
// pixel callback needs it.
CLASS_CH_LIST CLASSAPI::ask(CLUMPGRP& group, int font, const ClassifyOptions& options) const {
  CLASS_CH_LIST answers;
  POLY_BASE_ILIST scratch;
  PIXELS own_image;
  PIXELS& image = options.image ? *options.image : own_image;
  const auto rendered = [&] {
    // An image that is already filled is used as it stands, whichever way up it was rendered.
    // Calls that share one must therefore agree on the candidate and on `upside_down`.
    if (image.empty()) options.upside_down ? group.render_upside_down(image) : group.render(image);
    return Glyph{image, group, font, listed_outlines(group)};
  };

  if (options.proposed) {
    if (callbacks_.classify_grp_as) {
      callbacks_.classify_grp_as(group, *options.proposed, all_outlines(group, scratch), answers);
    } else if (callbacks_.classify_pixels_as) {
      callbacks_.classify_pixels_as(rendered(), *options.proposed, answers);
    }
  } else if (callbacks_.classify_grp) {
    callbacks_.classify_grp(group, all_outlines(group, scratch), answers);
  } else if (callbacks_.classify_pixels) {
    callbacks_.classify_pixels(rendered(), answers);
  }
  return answers;
}

int CLASSAPI::adapt_to_group(CLUMPGRP& group, int font, const CLASS_CH& accepted) {
  if (!is_adaptive()) return -1;
  pass_debug_level(group);
  PIXELS image;
  group.render(image);
  // Unlike listed_outlines, this does not consider an image clump.
  const POLY_BASE_ILIST* outlines = group.clumps().count() == 1 ? &group.start->outlines : nullptr;
  return callbacks_.adapt_to_pixels({image, group, font, outlines}, accepted);
}

int CLASSAPI::init_classifier() { return callbacks_.init_classifier ? callbacks_.init_classifier() : -1; }

void CLASSAPI::end() {
  if (callbacks_.init && callbacks_.end_recog) callbacks_.end_recog();
}

void CLASSAPI::shutdown() {
  // Has to come before `init` is cleared, since `end` does nothing without it. For the same reason
  // a second shutdown does not call end_recog again.
  end();
  if (callbacks_.end_recog) callbacks_.init = nullptr;
  name_.clear();
  path_.reset();
}

void CLASSAPI::show_info(MANWIN* window, const CLASS_CH_LIST& choices, const CLASS_CH* marked) const {
  if (!window) return;
  window->update();
  for (const CLASS_CH& choice : choices) {
    // One condition for both cases, so a marked choice of this classifier is saved once and not
    // twice.
    if (choice.classifier == id_ || &choice == marked) window->update();
  }
}

}  // namespace zelk
