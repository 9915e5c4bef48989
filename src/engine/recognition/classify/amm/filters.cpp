// Retires the prototypes that seem to have been taught the wrong label. They stay, but give no more answers.

#include <algorithm>

#include "engine/recognition/classify/amm/amm_debug.h"
#include "engine/recognition/classify/amm/joined_i.h"
#include "engine/recognition/classify/amm/maintenance.h"
#include "engine/recognition/classify/amm/memory.h"

namespace zelk {
namespace {

// Another class is too close when it differs in less than this part of the ink.
INT_THRESHOLD amm_filter_divisor{"amm_filter_divisor", 3, {1, 1000}};

// mm_filter_protos spares any prototype whose mean confidence is not below this.
constexpr float doubtful_confidence = -10000;

// Classes that are expected to lie close together.
bool are_known_confusables(const CLASS_CH& own, const CLASS_CH& other) {
  if (other.length() != 1) return false;
  // When the other class is a, this gives o, so a prototype of o is excused.
  const std::u16string confusables =
      others_in_ring(other.get_ch(), {u",.", u"0O", u":;", u"ao", u"bh", u"ce", u"nu", u"1liI"});
  return is_one_of(own.get_ch(), confusables);
}

// The other active prototypes of its class and font.
std::vector<MM_PROTO*> fellows_of(const MM_PROTO& prototype) {
  std::vector<MM_PROTO*> fellows;
  for (MM_PROTO& other : prototype.record->prototypes) {
    if (&other != &prototype && other.is_active() && other.font == prototype.font) fellows.push_back(&other);
  }
  return fellows;
}

// Looks for the nearest fellow with at least min_samples samples, judged by this prototype's first
// kept sample.
void find_sibling(MM_PROTO& prototype, int min_samples) {
  prototype.sibling = {};
  if (prototype.kept_samples.empty()) return;
  int least = mm_no_match;
  for (MM_PROTO* fellow : fellows_of(prototype)) {
    if (fellow->sample_count < min_samples) continue;
    // Gives back the limit when nothing is nearer, hence the strict comparison.
    const int distance = fellow->sample_distance(*prototype.kept_samples.front(), least);
    if (distance < least) prototype.sibling = {fellow, least = distance};
  }
}

// Needs a kept sample, which is certain once a sibling has been found.
void find_neighbour(MM_PROTO& prototype) {
  const MM_SAMP& sample = *prototype.kept_samples.front();
  // A rival must beat both limits: with the sibling at 50 and an ink area of 120, a divisor of 3
  // leaves 40.
  int least = std::min(prototype.sibling.distance, prototype.ink_area / std::max<int>(amm_filter_divisor, 1));
  for (MM_ACHAR& other : amm_memory.records(Placement::baseline)) {
    // Skipping its own record also matters because best_match reorders the list it searches, and
    // the caller is walking this one.
    if (&other == prototype.record || are_known_confusables(prototype.record->label, other.label)) continue;
    // With the default thresholds this bound is 2.8.
    MM_PROTO* rival = other.best_match(sample, 2 * amm_bound() + amm_bound_margin).prototype;
    const int distance = rival ? rival->sample_distance(sample, least) : least;
    if (distance >= least) continue;
    prototype.neighbour = {rival, least = distance};
    prototype.set_flag(ProtoFlag::confusable);
    prototype.set_flag(ProtoFlag::clean, false);
  }
}

void start_examination(MM_PROTO& prototype) {
  prototype.set_flag(ProtoFlag::isolated, false);
  prototype.set_flag(ProtoFlag::clean);
}

void measure_surroundings(MM_PROTO& prototype) {
  // Cleared for inactive ones too, so that no old link survives.
  prototype.neighbour = prototype.sibling = {};
  if (!prototype.is_active()) return;
  start_examination(prototype);
  find_sibling(prototype, prototype.sample_count);
  if (prototype.sibling.prototype) find_neighbour(prototype);
}

// It lies nearer to another class than to its own, and its sibling is not as badly placed.
bool belongs_elsewhere(MM_PROTO& prototype) {
  if (!prototype.is_active() || !prototype.sibling.prototype) return false;
  // The sibling may have been retired earlier in this pass; then any active fellow will do,
  // however few its samples.
  if (!prototype.sibling.prototype->is_active()) find_sibling(prototype, 0);
  const auto [neighbour, distance] = prototype.neighbour;
  const MM_PROTO* sibling = prototype.sibling.prototype;
  if (!sibling || !neighbour || !neighbour->is_active() || distance >= prototype.sibling.distance) return false;
  if (!sibling->neighbour.prototype) return true;
  // With only one fellow, the case also needs that sibling to be at least as near to its own
  // sibling as to its neighbour.
  return distance < sibling->neighbour.distance &&
         (fellows_of(prototype).size() > 1 || sibling->neighbour.distance >= sibling->sibling.distance);
}

void mark_if_isolated(MM_PROTO& prototype) {
  start_examination(prototype);
  for (MM_PROTO* fellow : fellows_of(prototype)) {
    // The default bound of 1.25 makes distances up to 2.5 close.
    const bool close = std::min(prototype.distance(*fellow), fellow->distance(prototype)) / 2 <= amm_bound();
    // Ends up set only if there are fellows and none is close.
    prototype.set_flag(ProtoFlag::isolated, !close);
    if (close) return prototype.set_flag(ProtoFlag::near_sibling);
    prototype.neighbour.prototype = fellow;
  }
}

}  // namespace

int mm_filter_protos2() {
  int retired = 0;
  for (MM_ACHAR& record : amm_memory.records(Placement::baseline)) {
    // The whole class is measured before any is judged, because a verdict also reads the sibling's
    // neighbour.
    for (MM_PROTO& prototype : record.prototypes) measure_surroundings(prototype);
    for (MM_PROTO& prototype : record.prototypes) {
      if (!belongs_elsewhere(prototype)) continue;
      prototype.state = ProtoState::inactive;
      ++retired;
    }
  }
  amm_trace(AmmDebug::trace_search, "%d prototypes were nearer to another class", retired);
  return retired;
}

int mm_filter_protos() {
  std::vector<MM_PROTO*> active = amm_memory.prototypes(Placement::baseline);
  std::erase_if(active, [](const MM_PROTO* prototype) { return !prototype->is_active(); });
  // All are marked while all are still active, so retirements below cannot change who counts as a
  // fellow.
  for (MM_PROTO* prototype : active) mark_if_isolated(*prototype);

  int retired = 0;
  for (MM_PROTO* prototype : active) {
    MM_PROTO* rival = prototype->neighbour.prototype;
    if (!rival || !prototype->flag({ProtoFlag::isolated, ProtoFlag::confusable})) continue;
    // It goes only when below both limits: -12000 is retired against a rival at -11000 but stays
    // against one at -13000, and -9000 stays in any case.
    if (prototype->mean_confidence >= std::min(doubtful_confidence, rival->mean_confidence)) continue;
    prototype->state = ProtoState::inactive;
    rival->set_flag(ProtoFlag::outlived_rival);
    ++retired;
  }
  amm_trace(AmmDebug::trace_search, "%d prototypes were too doubtful", retired);
  return retired;
}

bool mm_joinedi_proto(int serial_number) {
  const MM_ACHAR* record = amm_memory.find_record(u"i", Placement::baseline);
  if (!record || serial_number == 0) return false;
  const auto prototype = std::ranges::find(record->prototypes, serial_number, &MM_PROTO::serial);
  // Needs more than one and more than half: 3 of 5 pass, 2 of 4 do not.
  return prototype && prototype->tall_single_count > 1 && 2 * prototype->tall_single_count > prototype->sample_count;
}

}  // namespace zelk
