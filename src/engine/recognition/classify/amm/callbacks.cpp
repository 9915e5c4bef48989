/*
 * Joins the recogniser to the shapes held in amm_memory, in two directions. On the way in, an
 * accepted glyph is turned into up to two samples, one for each placement, and each goes to the
 * record of its class, where it joins a prototype, starts one or waits. On the way out, samples
 * made the same way are searched for, and the prototypes found become choices with ratings.
 * Waiting samples point to their glyph's group, so amm_init_classifier has to settle them while
 * those groups still exist.
 */
#include "engine/recognition/classify/amm/callbacks.h"

#include <algorithm>

#include "engine/model/choice/choice_order.h"
#include "engine/model/clump/candidate.h"
#include "engine/recognition/classify/amm/amm_debug.h"
#include "engine/recognition/classify/amm/memory.h"
#include "engine/recognition/classify/amm/search.h"
#include "host/image/pixels.h"

namespace zelk {
namespace {

INT_THRESHOLD amm_max_height{"amm_max_height", 64};          // in pixels; larger glyphs are not learnt
BOOL_THRESHOLD amm_use_baseline{"amm_use_baseline", true};   // compares glyphs on their baselines
BOOL_THRESHOLD amm_use_centroid{"amm_use_centroid", false};  // or by their centres of ink
// Off, answers are rated by their prototypes' scores.
BOOL_THRESHOLD amm_rate_by_samples{"amm_rate_by_samples", true};

// Only their place on the line tells these apart.
constexpr std::u16string_view placed_marks = u"'`,./-_\\";

// Only waiting means that a record has put the sample aside; not_accepted is given before any
// record is touched.
enum LearningResult { learnt = 0, waiting = -1, not_accepted = -3 };

bool is_too_tall(const Glyph& glyph) { return glyph.image.y_size() > amm_max_height; }

// Either sample may be missing, so callers test each before using it.
PlacedSamples make_samples(const Glyph& glyph) {
  PlacedSamples samples;
  if (amm_use_centroid) samples.centroid = MM_SAMP::create(glyph.image, glyph.font);
  const Sublines lines = glyph.group.start ? glyph.group.start->sublines : Sublines();
  if (amm_use_baseline && lines.x_height() >= 1) {
    // Brings the middle of the x-height into the image's own rows: a baseline at 100, an x-line at
    // 80 and a box top at 76 give 14.
    const float midline = (lines.baseline + lines.x_line) * 0.5f - glyph.group.box.top;
    samples.baseline = MM_SAMP::create_bln(glyph.image, glyph.font, midline, static_cast<float>(lines.x_height()));
  }
  return samples;
}

// The frequent classes are scanned first, which tightens the bound early.
void promote(MM_ACHAR& record) {
  // Equal counts stop the walk: when the last of 9, 4, 4 rises to 5, the list becomes 9, 5, 4.
  MM_ACHAR* place = &record;
  while (previous_in_list(place) && previous_in_list(place)->samples_offered < record.samples_offered) {
    place = previous_in_list(place);
  }
  if (place != &record) amm_memory.records(record.placement).at(place).insert(take_from_list(&record));
}

// All answers are measured against the ink of the best, so that their ratings can be compared.
int rating_of(const MM_ANSWER& answer, const MM_ANSWER& best, const std::optional<MM_SAMP>& sample) {
  if (!amm_rate_by_samples || !sample) return mm_rating(answer.score);
  return mm_rating(static_cast<float>(answer.prototype->sample_distance(*sample)), best.prototype->ink_area);
}

}  // namespace

CLASSIFIER_NAME amm_init(const ClassifierSetup& setup) {
  if (setup.forget) amm_memory.forget();
  // Removed first, so that a second initialisation does not leave the function registered twice.
  amm_shown_serial.remove_callback(mm_show_proto_by_serial);
  amm_shown_serial.add_callback(mm_show_proto_by_serial);
  return CLASSIFIER_NAME::AMM;
}

void amm_debug(int level) { amm_debug_mask = Flags<AmmDebug>::from_bits(static_cast<unsigned>(level)); }

int amm_init_classifier() {
  for (const Placement placement : all_placements) {
    for (MM_ACHAR& record : amm_memory.records(placement)) record.resolve_waiting();
  }
  return 0;
}

int amm_adapt_to_pixels(const Glyph& glyph, const CLASS_CH& accepted) {
  // class_of comes last because it adds unknown classes, and a rejected glyph must not use up a
  // place.
  if (is_too_tall(glyph) || accepted.get_ch() <= u' ' || amm_memory.class_of(accepted.get_str()) < 0) {
    return not_accepted;
  }
  PlacedSamples samples = make_samples(glyph);
  // Centring on the ink would make a comma and an apostrophe look much the same.
  if (is_one_of(accepted.get_ch(), placed_marks)) samples.centroid.reset();

  for (const Placement placement : all_placements) {
    if (!samples[placement]) continue;
    // Not null, because class_of has already found room for this class.
    MM_ACHAR& record = *amm_memory.record_for(accepted.get_str(), placement);
    const MM_PROTO* prototype =
        record.add_sample(std::make_unique<MM_SAMP>(std::move(*samples[placement])), glyph.group, accepted);
    if (placement == Placement::baseline && record.samples_offered > 1) promote(record);
    if (!prototype) return waiting;
  }
  return learnt;
}

void amm_classify_pixels(const Glyph& glyph, CLASS_CH_LIST& answers) {
  if (is_too_tall(glyph)) return;
  ++amm_counters.classifications;
  PlacedSamples samples = make_samples(glyph);
  const MM_ANSWERS found = mm_search(samples, glyph.group.choices);
  for (const MM_ANSWER& answer : found) {
    auto choice = std::make_unique<CLASS_CH>(CLASSIFIER_NAME::AMM, rating_of(answer, found.front(), samples.baseline),
                                             answer.record->label, answer.prototype->serial);
    // Copied before the choice is moved into the list.
    choice->amm_rating = choice->distance;
    amm_trace(AmmDebug::trace_search, "prototype %d scores %.3f, rated %d", choice->tag, answer.score,
              choice->distance);
    insert_choice_into_poset(std::move(choice), answers);
  }
  if (!found.empty() && amm_debug_mask.has(AmmDebug::show_best_answer)) {
    found.front().prototype->match(*samples[found.front().record->placement], true);
  }
}

// Rates one class without a full search, and leaves mm_unrated when neither placement has a match.
void amm_classify_pixels_as(const Glyph& glyph, CLASS_CH& proposed, CLASS_CH_LIST&) {
  if (is_too_tall(glyph) || amm_memory.class_of(proposed.get_str()) < 0) return;
  PlacedSamples samples = make_samples(glyph);
  float best = mm_no_match;
  for (const Placement placement : {Placement::baseline, Placement::centroid}) {
    MM_ACHAR* record = amm_memory.find_record(proposed.get_str(), placement);
    if (record && samples[placement]) best = std::min(best, record->best_match(*samples[placement]).score);
  }
  proposed.amm_rating = static_cast<std::int16_t>(best == mm_no_match ? mm_unrated : mm_rating(best));
}

void amm_end_recog() {
  amm_memory.forget();
  amm_shown_serial.remove_callback(mm_show_proto_by_serial);
  amm_trace(AmmDebug::trace_search, "end of document after %lld classifications", amm_counters.classifications);
}

}  // namespace zelk
