/*
 * Grows the prototypes of one class at one placement, and finds the one nearest to a sample. A new
 * sample is scored against the prototypes and then joins the best, founds another or goes into
 * waiting_, which resolve_waiting later works through by moving the two limits towards each other.
 * Both ways of learning end in teach, which activates a prototype when it matures and widens the
 * record's size range. Classification uses best_match instead, which looks only at active
 * prototypes and reorders them. activate_ring reaches into the records of other classes through
 * amm_memory.
 */
#include "engine/recognition/classify/amm/class_record.h"

#include <algorithm>
#include <utility>

#include "engine/recognition/classify/amm/amm_debug.h"
#include "engine/recognition/classify/amm/memory.h"

namespace zelk {
namespace {

// A sample that scores between these two waits, which it can only when the second is the larger.
FLOAT_THRESHOLD amm_join_threshold{"amm_join_threshold", 1.0f};
// With the defaults, a score of 0.95 joins and 1.2 starts a prototype. Were this 1.5, 1.2 would
// wait.
FLOAT_THRESHOLD amm_new_threshold{"amm_new_threshold", 0.9f};
// Above 1, a prototype that has lost all its certain ink still takes new samples.
FLOAT_THRESHOLD amm_acceptance_factor{"amm_acceptance_factor", 1.0f};
INT_THRESHOLD amm_maturity_count{"amm_maturity_count", 1};  // samples from which a prototype may answer

constexpr float threshold_step = 0.125f;  // Of the distance between them.
constexpr std::u16string_view alike_in_any_font = u"0O1lI";

bool is_mature(const MM_PROTO& prototype) { return prototype.sample_count >= amm_maturity_count; }

// One that has lost all its certain ink would accept anything.
bool has_enough_ink(const MM_PROTO& prototype) {
  // At a factor of 1 any certain ink is enough. At 0.8, 40 uncertain pixels need more than 10
  // certain ones: 5 give 36, too few, while 15 give 44.
  return (prototype.uncertain_count + prototype.black_count) * amm_acceptance_factor > prototype.uncertain_count;
}

}  // namespace

std::u16string others_in_ring(char16_t ch, std::initializer_list<std::u16string_view> rings) {
  for (const std::u16string_view ring : rings) {
    const std::size_t at = ring.find(ch);
    // For l in 1lI this gives I1; the first ring that holds the character wins.
    if (at != ring.npos) return std::u16string(ring.substr(at + 1)).append(ring.substr(0, at));
  }
  return {};
}

std::u16string others_in_answer_ring(char16_t ch) { return others_in_ring(ch, {u",.", u"0O", u"1lI", u":;", u"ce"}); }

ProtoMatch MM_ACHAR::best_match(const MM_SAMP& sample, float bound) {
  const bool watched = is_debug_pair(label, amm_score_debug_pair);
  const bool display = watched && amm_debug_mask.has(AmmDebug::show_scores);
  ProtoMatch best;
  for (MM_PROTO& prototype : prototypes) {
    if (!prototype.is_active()) continue;
    const float score = prototype.match(sample, display, bound);
    // On a tie the earlier prototype stays, and each better score becomes the bound for the rest.
    if (score >= bound) continue;
    best = {&prototype, bound = score};
    if (score == 0) break;
  }
  if (!best.prototype) return best;
  if (watched && amm_debug_mask.has(AmmDebug::show_best_score)) best.prototype->match(sample, true);
  // Done after the loop, since relinking inside it would upset the walk through the list.
  prototypes.push_front(take_from_list(best.prototype));
  return best;
}

ProtoMatch MM_ACHAR::best_for_learning(const MM_SAMP& sample, bool must_have_ink, bool display) {
  ProtoMatch best;
  for (MM_PROTO& prototype : prototypes) {
    if (display) mm_show_learning(sample, &prototype);
    const float score = prototype.score(sample);
    // A perfect score is let through even without certain ink.
    if (score < best.score && (score == 0 || !must_have_ink || has_enough_ink(prototype))) best = {&prototype, score};
  }
  return best;
}

bool MM_ACHAR::teach(MM_PROTO& prototype, MM_WAIT_SAMP lesson) {
  // An empty prototype would pass as mature if the maturity count were 0, and would then never be
  // activated here.
  const bool was_mature = prototype.sample_count > 0 && is_mature(prototype);
  const bool learnt = prototype.add_sample(std::move(lesson.sample), *lesson.group, lesson.label_lp);
  // Only the step into maturity activates, so one that a filter has retired stays retired when it
  // learns more.
  if (!was_mature && is_mature(prototype)) prototype.state = ProtoState::active;
  cover(prototype.size);
  mm_trace_learning(prototype);
  return learnt;
}

void MM_ACHAR::cover(GlyphSize size) {
  // Width and height are tracked apart: 10 by 20 and 14 by 18 give a range from 10 by 18 to 14 by
  // 20.
  smallest_ = {std::min(smallest_.x, size.x), std::min(smallest_.y, size.y)};
  largest_ = {std::max(largest_.x, size.x), std::max(largest_.y, size.y)};
}

MM_PROTO* MM_ACHAR::add_sample(std::unique_ptr<MM_SAMP> sample, const CLUMPGRP& group, const CLASS_CH& accepted) {
  ++samples_offered;
  const bool watched = is_debug_pair(label, amm_learning_debug_pair);
  const ProtoMatch best = best_for_learning(*sample, true, watched && amm_debug_mask.has(AmmDebug::show_learning));
  if (watched && (amm_show_each_sample || amm_debug_mask.has(AmmDebug::show_each_sample))) {
    mm_show_learning(*sample, best.prototype);
  }

  MM_WAIT_SAMP lesson{std::move(sample), &group, accepted.class_lp()};
  const bool joins = best.prototype && best.score < amm_join_threshold;
  if (!joins && best.score < amm_new_threshold) {
    waiting_.push_back(std::move(lesson));
    return nullptr;
  }
  MM_PROTO* prototype = joins ? best.prototype : prototypes.emplace_back(this);
  teach(*prototype, std::move(lesson));
  return prototype;
}

bool MM_ACHAR::resolve_waiting_pass(float join_below, float new_above) {
  bool sound = true;
  // Emptied first, so that undecided samples can go back in during the loop.
  for (MM_WAIT_SAMP& lesson : std::exchange(waiting_, {})) {
    const ProtoMatch best = best_for_learning(*lesson.sample, false, false);
    const bool joins = best.prototype && best.score < join_below;
    if (sound && (joins || best.score > new_above)) {
      sound = teach(joins ? *best.prototype : *prototypes.emplace_back(this), std::move(lesson));
    } else {
      waiting_.push_back(std::move(lesson));
    }
  }
  return sound;
}

// The clearest cases are decided first, so that the others find more prototypes to choose from.
bool MM_ACHAR::resolve_waiting() {
  float join_below = amm_join_threshold;
  float new_above = amm_new_threshold;
  // From 1.0 and 1.8 the step is 0.1 and the limits meet at 1.4. Where there is no gap, the fixed
  // step keeps the loop from standing still.
  const float step = new_above > join_below ? (new_above - join_below) * threshold_step : threshold_step;
  for (; !waiting_.empty(); join_below += step, new_above -= step) {
    if (!resolve_waiting_pass(join_below, new_above)) return false;
  }
  return true;
}

int MM_ACHAR::count_active() const { return static_cast<int>(std::ranges::count_if(prototypes, &MM_PROTO::is_active)); }

bool MM_ACHAR::absorb_into_best(const MM_SAMP& sample, const MM_PROTO& other) {
  ProtoMatch best;
  for (MM_PROTO& prototype : prototypes) {
    if (!is_mature(prototype)) continue;
    if (const float score = prototype.match(sample); score < best.score) best = {&prototype, score};
  }
  return best.prototype ? best.prototype->absorb(other) : absorb_into_largest(other);
}

bool MM_ACHAR::absorb_into_largest(const MM_PROTO& other) {
  const auto largest = std::ranges::max_element(prototypes, {}, &MM_PROTO::sample_count);
  return largest && largest->sample_count > 0 && largest->absorb(other);
}

void MM_ACHAR::activate_ring(MM_PROTO& prototype) {
  const char16_t own = label.get_ch();
  // Left so unless every look-alike has a mature prototype of fitting size and font; 1 needs both
  // l and I.
  if (is_one_of(own, alike_in_any_font)) prototype.state = ProtoState::ring;
  const std::u16string look_alikes = others_in_answer_ring(own);
  if (look_alikes.empty()) return;

  const auto is_peer = [&](const MM_PROTO& other) { return prototype.fits(other) == 0 && is_mature(other); };
  std::vector<MM_ACHAR*> ring{this};
  for (const char16_t ch : look_alikes) {
    MM_ACHAR* record = amm_memory.find_record({&ch, 1}, placement);
    if (!record || std::ranges::none_of(record->prototypes, is_peer)) return;
    ring.push_back(record);
  }
  // Reached only when every class has a peer, so a ring is activated whole or not at all.
  for (MM_ACHAR* record : ring) {
    for (MM_PROTO& other : record->prototypes) {
      if (is_peer(other)) other.state = ProtoState::active;
    }
  }
}

}  // namespace zelk
