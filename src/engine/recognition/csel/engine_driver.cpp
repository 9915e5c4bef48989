// How a segment finds its answer, from the cheapest way to the dearest. A glyph like one seen before takes the answer
// that it had then. Dots, commas and dashes are told by size and place. All others are compared with the prototypes of
// a few likely classes, and only if none of them fits with those of all.

#include "engine/recognition/csel/engine_driver.h"

#include "engine/recognition/csel/search/answer_list.h"
#include "engine/recognition/csel/search/class_search.h"
#include "engine/recognition/csel/search/letter_alternates.h"
#include "engine/recognition/csel/search/library_sets.h"
#include "engine/recognition/csel/search/punctuation_position.h"

namespace zelk::csel {
namespace {

// From the ascender line to the descender line; 0 when too few lines are known.
int body_height(const ReferenceLines& lines) {
  // A larger number lies lower on the page. Whatever part is missing is estimated from the lines
  // that are known.
  const auto& [ascender, x_line, baseline, descender] = lines;
  if (ascender && descender) return *descender - *ascender;
  if (ascender && baseline) {
    const int cap_height = *baseline - *ascender;
    // Without a descender line, the part below the baseline counts as deep as the x-height, or as
    // half the cap height: ascender 0 and baseline 30 alone give 30 + 15 = 45.
    return cap_height + (x_line ? *baseline - *x_line : cap_height / 2);
  }
  if (x_line && descender) {
    // Without an ascender line, the part above the x-line counts as high as the descenders are
    // deep, or as half the lower body.
    const int lower_body = *descender - *x_line;
    return lower_body + (baseline ? *descender - *baseline : lower_body / 2);
  }
  return 0;
}

bool was_taken_for_a_mark(const cs_work_struct& work) {
  using enum AnswerSource;
  return work.source == position || work.source == mark_list_direct || work.source == mark_list_candidates;
}

bool is_empty(const cs_segment_struct& segment) { return segment.width <= 0 || segment.height <= 0; }

}  // namespace

// The order matters: the candidates are looked up from the normalised zoning that the first call
// fills in.
PreparedSegment prepare_segment(const segment_struct& segment, const LanguageData& data) {
  PreparedSegment prepared = cs_segment_features(segment, data.normalisation);
  cs_feature_candidates(prepared, data.pre_classifier);
  return prepared;
}

// This also clears the library pointer, so is_ready() is false until cs_engine_page succeeds
// again.
void Engine::cs_engine_setup() { context_ = {}; }

const LanguageData* Engine::fxem_chlang(RavlinLanguage language) {
  auto entry = languages_.find(language);
  // Short of memory this throws, and the next page tries again.
  if (entry == languages_.end()) entry = languages_.emplace(language, load_language_data(data_folder_, language)).first;
  // A null entry is kept too, which is why a failed load is not repeated. Entries are not erased,
  // so the pointer stays good as long as the engine lives.
  return entry->second.get();
}

bool Engine::cs_engine_page(const PageControl& page) {
  cs_page_setup(page, fxem_chlang(page.language), context_);
  return is_ready();
}

// Needs is_ready(), since it reads the library. Each pass over a segment needs a work of its own,
// as the source and the groups tried are recorded in it.
cs_work_struct Engine::cs_work_start(const PreparedSegment& prepared) const {
  cs_work_struct work(prepared);
  work.key = quick_key(prepared.features.zoning);
  work.is_short = context_.x_height_hint && *context_.x_height_hint > prepared.segment.height;
  work.groups_tried.resize(context_.library->groups.size());
  const LineCodes lines = cs_line_codes(prepared.segment, context_.resolution_factor);
  work.top_line = lines.top;
  work.bottom_line = lines.bottom;
  return work;
}

void Engine::cs_note_line_hints(const cs_work_struct& work) {
  if (!work.direct || context_.mode == Mode::verbatim) return;
  const Ravlin code = work.direct->code;
  // The hint lies 3 pixels above the height seen: after an "a" 20 pixels high it is 23, and
  // cs_work_start then calls segments of up to 22 pixels short.
  if (code == 'a' || code == 'e' || code == 'n' || code == 'r') context_.x_height_hint = work.segment.height + 3;
  if (code == 'm' || code == 'w') context_.wide_letter_width = work.segment.width;
}

// Expects work that already has its candidates, from the class search or from the recent answers.
AnswerList Engine::finish_search(cs_work_struct& work) {
  cs_check_alternates(work, context_);
  AnswerList answers = cs_work_finish(work, context_);
  cs_note_line_hints(work);
  if (answers.front().code != Ravlin::reject) {
    // Only an accepted answer is learnt. A rejected single character gets the search of all
    // classes, and that result goes into neither the quick memory nor the line hints.
    context_.quick.bquick_learn(work, answers, context_);
  } else if (work.is_single_character()) {
    cs_search_all(work, context_);
    answers = cs_work_finish(work, context_);
  }
  return answers;
}

AnswerList Engine::cs_classify_work(cs_work_struct& work, SizeTable sizes) {
  if (context_.quick.bquick_entry(work, context_)) {
    cs_note_line_hints(work);
    return cs_work_finish(work, context_);
  }
  // In numeric mode the position rules come before the recent answers, otherwise after them. A
  // mark found by position returns at once, without touching hints or memories here.
  const bool marks_first = context_.mode == Mode::numeric;
  if (marks_first && cs_punct_by_position(work, context_, sizes)) return cs_work_finish(work, context_);
  if (context_.recent_answers.cs_history_a_match(work, context_)) return finish_search(work);
  if (!marks_first && cs_punct_by_position(work, context_, sizes)) return cs_work_finish(work, context_);
  cs_search_candidates(work, context_);
  // Added before finish_search, so the history gets the work as the candidate search left it.
  if (work.direct) context_.recent_answers.cs_history_add(work);
  return finish_search(work);
}

cs_answer_struct Engine::cs_classify(const PreparedSegment& prepared) {
  if (is_empty(prepared.segment)) return cs_answer_merge({Answer{}}, {});
  cs_work_struct work = cs_work_start(prepared);
  AnswerList first = cs_classify_work(work, context_.normal_sizes());
  AnswerList second;
  const int body = body_height(prepared.segment.lines);
  // In very small text a small letter can pass for a mark, so the segment is tried again with
  // halved sizes. A body of 0 means unknown height and gets no second pass.
  if (was_taken_for_a_mark(work) && body > 0 && body <= context_.cs_small_size_limit()) {
    cs_work_struct again = cs_work_start(prepared);
    second = cs_classify_work(again, context_.halved_sizes());
  }
  return cs_answer_merge(std::move(first), std::move(second));
}

AnswerList Engine::cs_classify_segment(const PreparedSegment& prepared, const SublineFit& fits) {
  cs_answer_struct answer = cs_classify(prepared);
  // Only the first list is returned, so the choice between the two has to stand there after this
  // call.
  cs_answer_pick_list(prepared.segment, answer, fits);
  return std::move(answer.first);
}

std::optional<int> Engine::cs_classify_as(Ravlin code, const PreparedSegment& prepared) const {
  const ClassId id = context_.class_of(_xchrep(code));
  if (id == no_class) return std::nullopt;
  // One class is searched directly, without the memories or position rules, and nothing is learnt,
  // so asking does not influence later segments.
  cs_work_struct work = cs_work_start(prepared);
  cs_search_groups(std::array{id}, work, context_);
  cs_work_finish(work, context_);
  if (work.candidates.empty()) return std::nullopt;
  return work.candidates.front().score;
}

}  // namespace zelk::csel
