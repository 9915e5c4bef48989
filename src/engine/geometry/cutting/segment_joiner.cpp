// The three rules for pairing segment ends, and what becomes of the outlines that they close.

#include "engine/geometry/cutting/segment_joiner.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "engine/geometry/cutting/cutting_debug.h"
#include "host/services/log.h"

namespace zelk {
namespace {

constexpr int max_ring_links = 100;

// When the nearest end on the other edge of a line is too far along it to continue the same stroke.
constexpr int max_extra_distance_across = 10;
constexpr int max_distance_ratio_across = 3;
constexpr double max_distance_ratio_to_rival = 1.03;
constexpr int clear_advantage_across = 5;

using Record = POLY_STEP_SEGMENT;

// Connects records and remembers what went wrong on the way.
struct Connector {
  // Takes two records of opposite kinds out of their lists and deletes them. The ends of one segment close it; those of
  // two join them and give null.
  std::unique_ptr<POLY_STEP> connect_segment_ends(Record* one, Record* other) {
    if (!one->is_start) std::swap(one, other);
    const std::unique_ptr<Record> start = take_from_list(one);
    const std::unique_ptr<Record> end = take_from_list(other);
    if (start->partner == end.get()) {
      std::unique_ptr<POLY_STEP> closed = start->close();
      if (closed) debug_closed_outline(*closed);
      discard_chop_pts(start->chop_points, discarded);
      return closed;
    }
    Record& joined = *end->partner;
    gaps_are_ink &= joined.join_segments(ink, *start);
    joined.partner = start->partner;
    joined.partner->partner = &joined;
    debug_joined_segment(joined);
    return nullptr;
  }

  const POLY_BASE* ink;
  CHOP_PT_LIST& discarded;
  bool gaps_are_ink = true;
};

bool is_usable(const POLY_STEP& outline, F4COORD min_size) {
  if (outline.flag(POLY_FLAGS::invalid)) {
    log_message(LogLevel::trace, "Dropped a cut outline that crosses itself");
    debug_invalid_outline(outline);
    return false;
  }
  const F4COORD size = outline.box.size();
  if (outline.area == 0 || (size.x < min_size.x && size.y < min_size.y)) {
    log_message(LogLevel::trace, "Dropped a cut outline that is too small");
    return false;
  }
  return true;
}

void settle(POLY_STEP& outline, POLY_BASE_LIST& pool, POLY_BASE* parent) {
  outline.children = pool.extract_if(
      [&](const POLY_BASE& candidate) { return candidate.is_step() && *candidate.as<POLY_STEP>() < outline; });
  int levels = -1;
  for (POLY_BASE& child : outline.children) {
    child.set_parent(&outline);
    levels = std::max<int>(levels, child.levels);
  }
  outline.set_parent(parent);
  for (POLY_BASE* node = &outline; node && levels >= node->levels; node = node->parent) {
    node->set_levels(++levels);
    if (node->parent == node) break;
  }
}

// From `candidate` on in its list.
Record* next_opposite_record(Record* candidate, const Record& to) {
  while (candidate && candidate->is_start == to.is_start) candidate = next_in_list(candidate);
  return candidate;
}

// The earliest end along a removed line, and the two that it might be connected with.
struct Rivals {
  Record* lead;
  Record* along;   // On the same edge.
  Record* across;  // On the other edge.
};

// `enters_line` tells that the stroke at the lead goes on into the line, so that it is likelier to come out opposite.
bool should_pair_across(const Rivals& ends, bool enters_line, I2COORD direction) {
  const auto distance = [&](const Record* a, const Record* b) {
    return std::abs((b->point - a->point).dot(direction));
  };
  const int along = distance(ends.lead, ends.along);
  const int across = distance(ends.lead, ends.across);
  const Record* competitor = next_opposite_record(next_in_list(ends.lead), *ends.across);
  if (enters_line) {
    if (across > along + max_extra_distance_across || across > max_distance_ratio_across * along) return false;
    return !competitor || across <= max_distance_ratio_to_rival * distance(ends.across, competitor);
  }
  if (across >= along) return false;
  if (across <= along - clear_advantage_across) return true;
  return competitor != ends.across->partner || ends.along != ends.lead->partner;
}

// The second is null when the earliest end has nothing to be connected with.
std::pair<Record*, Record*> find_segment_pair(Record* first_head, Record* second_head, I2COORD direction) {
  const bool first_leads = !second_head || (first_head && first_head->fraction < second_head->fraction);
  Record* lead = first_leads ? first_head : second_head;
  const Rivals ends{lead, next_opposite_record(lead, *lead),
                    next_opposite_record(first_leads ? second_head : first_head, *lead)};
  if (!ends.along || !ends.across) return {lead, ends.along ? ends.along : ends.across};
  return {lead, should_pair_across(ends, first_leads == lead->is_start, direction) ? ends.across : ends.along};
}

void leave_ring_of_next_links(CHOP_PT& point) {
  CHOP_PT* before = point.next_chop;
  for (int links = 0; before && links < max_ring_links; ++links, before = before->next_chop) {
    if (before->next_chop != &point) continue;
    before->next_chop = before == point.next_chop ? nullptr : point.next_chop;
    return;
  }
}

}  // namespace

void discard_chop_pts(CHOP_PT_LIST& points, CHOP_PT_LIST& discarded) {
  for (CHOP_PT& point : points) point.set_flag(CHOP_FLAGS::dead);
  discarded.splice_back(points);
}

void unlink_chop_pts(POLY_STEP& outline, CHOP_PT_LIST& discarded) {
  for (CHOP_PT& point : outline.chop_pts()) {
    if (point.is_mutual()) point.partner->partner = nullptr;
    leave_ring_of_next_links(point);
  }
  discard_chop_pts(outline.chop_pts(), discarded);
}

void join_all_segments(POLY_STEP_SEGMENT_LIST& segments, POLY_BASE_LIST& pool, F4COORD min_size, POLY_BASE* parent,
                       POLY_BASE_IT& output, CHOP_PT_LIST& discarded) {
  Connector connector{nullptr, discarded};
  while (Record* lead = segments.front()) {
    Record* nearest = next_opposite_record(lead, *lead);
    if (!nearest) return;
    std::unique_ptr<POLY_STEP> outline = connector.connect_segment_ends(lead, nearest);
    if (!outline) continue;
    if (!is_usable(*outline, min_size)) {
      unlink_chop_pts(*outline, discarded);
      continue;
    }
    settle(*outline, pool, parent);
    for (POLY_STEP& hole : only<POLY_STEP>(outline->children)) {
      for (CHOP_PT& point : hole.chop_pts()) point.remap();
    }
    output.insert_before(std::move(outline));
  }
}

bool join_paired_segments(POLY_STEP_SEGMENT_LIST& first, POLY_STEP_SEGMENT_LIST& second, I2COORD direction,
                          F4COORD min_size, const POLY_BASE* ink, POLY_BASE* parent, POLY_BASE_IT& output,
                          I2COORD limit) {
  CHOP_PT_LIST discarded;
  Connector connector{ink, discarded};
  POLY_BASE_LIST made;
  while (!first.empty() || !second.empty()) {
    const auto [lead, other] = find_segment_pair(first.front(), second.front(), direction);
    if (!other) {
      log_message(LogLevel::trace, "A segment end along a removed line found no partner");
      break;
    }
    std::unique_ptr<POLY_STEP> outline = connector.connect_segment_ends(lead, other);
    if (!outline) continue;
    // The copies still link to the points of the outline that was cut, which the caller is about to delete.
    outline->remove_all_chops();
    if (!is_usable(*outline, min_size) || !I2BOX(0, 0, limit.x, limit.y).contains(outline->box)) continue;
    settle(*outline, made, parent);
    made.push_back(std::move(outline));
  }
  output.insert_list(made);
  return connector.gaps_are_ink;
}

bool connect_segment_pairs(POLY_STEP_SEGMENT_LIST& first, POLY_STEP_SEGMENT_LIST& second, const POLY_BASE* ink,
                           POLY_BASE* parent, POLY_BASE_IT& output) {
  CHOP_PT_LIST discarded;
  Connector connector{ink, discarded};
  const auto connect = [&](Record* a, Record* b) {
    return a && b && a->is_start != b->is_start ? connector.connect_segment_ends(a, b) : nullptr;
  };
  if (first.empty() || second.empty()) return true;
  connect(first.front(), second.front());
  for (POLY_STEP_SEGMENT_LIST* list : {&first, &second}) {
    for (int pairs = list->size() / 2; pairs > 0; --pairs) connect(list->front(), next_in_list(list->front()));
  }
  if (std::unique_ptr<POLY_STEP> outline = connect(first.back(), second.back())) {
    outline->remove_all_chops();
    outline->set_parent(parent);
    output.insert_before(std::move(outline));
  }
  return connector.gaps_are_ink;
}

}  // namespace zelk
