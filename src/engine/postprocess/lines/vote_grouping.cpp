// Prepares the vote: the barriers that the zones make, the crossings, and the groups of collinear records.
#include <algorithm>
#include <functional>
#include <limits>
#include <ranges>
#include <utility>

#include "engine/postprocess/lines/vote_records.h"
#include "host/base/band_index.h"
#include "host/page/page.h"

namespace zelk {
namespace {

// Becomes pixels with the resolution across the lines: at 300 dpi about 7.09, so a whole offset of
// 7 passes and 8 does not.
constexpr double max_offset_millimetres = 0.6;
constexpr double max_width_difference_millimetres = 2.0;

// One side of a zone rectangle that runs in the direction of the lines: its place across them, and
// the stretch that it covers along them.
struct ZoneEdge {
  int across = 0;
  int from = 0;
  int to = 0;
};

// The stretch that two rectangles of a zone share is inside the zone, so it cancels.
void add_cancelling(std::vector<ZoneEdge>& edges, const ZoneEdge& added) {
  // Touching stretches count as met too. They share only a point, so both parts survive below.
  const auto met = std::ranges::find_if(edges, [&](const ZoneEdge& edge) {
    return edge.across == added.across && added.to >= edge.from && added.from <= edge.to;
  });
  if (met == edges.end()) return edges.push_back(added);
  // What only one of the two covers remains, before and after the shared stretch. With 0..100
  // stored and 40..60 added, 0..40 and 60..100 stay.
  const ZoneEdge before{added.across, std::min(added.from, met->from), std::max(added.from, met->from)};
  const ZoneEdge after{added.across, std::min(added.to, met->to), std::max(added.to, met->to)};
  *met = before.from == before.to ? after : before;
  // The stored edge is overwritten first, because push_back may move the vector's elements and
  // leave the iterator dangling.
  if (before.from != before.to && after.from != after.to) edges.push_back(after);
}

CVoteLine barrier(const ZoneEdge& edge, LineDirection direction) {
  CVoteLine line({}, direction, VoteState::zone_edge);
  line.start = {edge.from, edge.across};
  line.end = {edge.to, edge.across};
  line.fit_axis();
  return line;
}

// Looks for a barrier strictly inside the gap that separates the two records along the line. For
// stretches 0..100 and 150..300 the gap is 100..150, so an edge at 120 parts them and one at 100
// does not. Records that overlap have no gap and are never parted. Only the seed's crossings are
// read, so they must have been computed before the grouping.
bool zone_edge_between(const CVoteLine& seed, const CVoteLine& other) {
  const int gap_start = std::min(seed.end.along, other.end.along);
  const int gap_end = std::max(seed.start.along, other.start.along);
  return std::ranges::any_of(seed.crossings, [&](const LineCrossing& crossing) {
    return crossing.zone_edge && gap_start < crossing.at.along && crossing.at.along < gap_end;
  });
}

// Works with the places of the records, since their crossings make them costly to copy.
class Grouper {
 public:
  // Keeps a view of the records, not a copy, so they must stay in place until the last group is
  // made.
  Grouper(const DirectedPage& page, std::span<const CVoteLine> records)
      : records_(records),
        used_(records.size()),
        min_across_from_(records.size()),
        max_offset_(page.dpi_across() / millimetres_per_inch * max_offset_millimetres),
        max_width_difference_(page.dpi_across() / millimetres_per_inch * max_width_difference_millimetres) {
    int min_across = std::numeric_limits<int>::max();
    // Runs backwards so that each entry is the least start of its record and of all after it.
    // Starts of 10, 30, 20, 40 give 10, 20, 20, 40, which never falls and can therefore be
    // searched by bisection.
    for (int index = static_cast<int>(records.size()) - 1; index >= 0; --index) {
      const LinePoint start = records[index].start;
      min_across_from_[index] = min_across = std::min(min_across, start.across);
      min_along_ = std::min(min_along_, start.along);
      max_along_ = std::max(max_along_, start.along);
    }
  }

  bool used(int index) const { return used_[index]; }

  // Scans outwards from the seed on both sides. Each record is measured against the seed alone,
  // not against members that joined earlier, so a group cannot drift away step by step. Zone edges
  // are passed over, as they already have groups of their own.
  std::vector<int> group_around(int seed) {
    used_[seed] = true;
    std::vector<int> group{seed};
    const int end = end_of_reach(records_[seed]);
    for (const int step : {-1, 1}) {
      for (int index = seed + step; index >= 0 && index < end; index += step) {
        if (!records_[index].zone_edge() && JoinGroup(records_[seed], index, group)) break;
      }
    }
    // The scan finds members by their place in the list, but a group has to be ordered along the
    // line.
    std::ranges::stable_sort(
        group, {}, [&](int index) { return std::pair(records_[index].start.along, records_[index].end.across); });
    return group;
  }

 private:
  // All records from there on start behind the seed's line, wherever on the page they do.
  int end_of_reach(const CVoteLine& seed) const {
    // A straight line is farthest across at one end of the range, so testing the least and
    // greatest start along is enough. The pixel on top covers the rounding of offsets.
    const double last = std::max(seed.across_at(min_along_), seed.across_at(max_along_)) + max_offset_ + 1;
    return static_cast<int>(std::ranges::upper_bound(min_across_from_, last) - min_across_from_.begin());
  }

  // True when the record lies so far before the seed's line that the scan may stop.
  bool JoinGroup(const CVoteLine& seed, int index, std::vector<int>& group) {
    const CVoteLine& other = records_[index];
    // Positive for a point before the seed's line, negative for one beyond it.
    const auto offset = [&](LinePoint point) { return static_cast<int>(seed.across_at(point.along)) - point.across; };
    const auto [least, greatest] = std::minmax({offset(other.start), offset(other.end)});
    if (greatest > max_offset_) return true;
    // Both ends must be near the line, so a slanting record that merely touches it stays out. At
    // 300 dpi, offsets of 3 and -5 with widths of 4 and 10 are accepted.
    if (!used_[index] && least >= -max_offset_ && std::abs(other.width - seed.width) <= max_width_difference_ &&
        !zone_edge_between(seed, other)) {
      used_[index] = true;
      group.push_back(index);
    }
    return false;
  }

  std::span<const CVoteLine> records_;
  // Set for seeds and members alike, so that no record enters two groups.
  std::vector<bool> used_;
  std::vector<int> min_across_from_;  // Of the starts of a record and all after it.
  int min_along_ = std::numeric_limits<int>::max();
  int max_along_ = std::numeric_limits<int>::lowest();
  double max_offset_;
  double max_width_difference_;
};

// The axis is fitted before the loop because the crossings are computed from it.
void add_crossings(const DirectedPage& page, CVoteLine& line, std::ranges::range auto others) {
  line.fit_axis();
  const auto [least, greatest] = std::minmax(line.start.across, line.end.across);
  for (const CVoteLine& other : others) {
    // The other records run at right angles, so their stretch along is compared with this line's
    // extent across.
    if (least > other.end.along || greatest < other.start.along) continue;
    const std::optional<LinePoint> point = line.crossing_with(other);
    // Points beyond the line's ends are kept on purpose: the search for a barrier in the gap
    // between two records depends on them. Only points off the page are dropped.
    if (point && page.bounds().contains_pixel(point->along, point->across)) {
      line.crossings.push_back({*point, other.width, other.zone_edge()});
    }
  }
  // They mostly come in order.
  const auto along = [](const LineCrossing& crossing) { return crossing.at.along; };
  if (!std::ranges::is_sorted(line.crossings, {}, along)) std::ranges::stable_sort(line.crossings, {}, along);
}

}  // namespace

void AddZoneEdges(const CPage& host_page, const DirectedPage& page, VoteLineList& records) {
  for (const CZone& zone : host_page.ocr_zones()) {
    // Collected anew for each zone, so that a border shared by two neighbouring zones does not
    // cancel.
    std::vector<ZoneEdge> edges;
    for (const tagRECT& zone_rect : zone.rects()) {
      const tagRECT rect = page.oriented(zone_rect);
      add_cancelling(edges, {rect.top, rect.left, rect.right});
      add_cancelling(edges, {rect.bottom, rect.left, rect.right});
    }
    for (const ZoneEdge& edge : edges) records.push_back(barrier(edge, page.direction()));
  }
}

void CrossLine(const DirectedPage& page, CVoteLine& line, std::span<const CVoteLine> others) {
  add_crossings(page, line, others);
}

void ComputeCrossings(const DirectedPage& page, VoteLineList& records, const VoteLineList& others) {
  BandIndex index;
  for (const CVoteLine& other : others) index.add(other.start.along, other.end.along);
  const auto other_at = [&](int place) -> const CVoteLine& { return others[place]; };
  for (CVoteLine& line : records) {
    // Zone edges never serve as seeds, so nothing in the grouping reads their crossings.
    if (line.zone_edge()) continue;
    const std::vector<int> places = index.near(line.start.across, line.end.across);
    // The view fetches the records one by one without copying them, and add_crossings still tests
    // the extent of each.
    add_crossings(page, line, places | std::views::transform(other_at));
  }
}

VoteGroups GroupCollinear(const DirectedPage& page, VoteLineList records) {
  std::vector<std::vector<int>> places;
  std::vector<int> seeds;
  for (int index = 0; index < std::ssize(records); ++index) {
    if (records[index].zone_edge()) {
      places.push_back({index});
    } else {
      seeds.push_back(index);
    }
  }
  // A line whose ends are the wrong way round counts as the longest.
  std::ranges::stable_sort(seeds, std::greater{},
                           [&](int index) { return static_cast<unsigned>(records[index].length()); });
  Grouper grouper(page, records);
  // The longest record still free leads, so short pieces join the axis of a long line and not the
  // reverse.
  for (const int seed : seeds) {
    if (!grouper.used(seed)) places.push_back(grouper.group_around(seed));
  }

  VoteGroups groups;
  for (const std::vector<int>& members : places) {
    VoteLineList& group = groups.emplace_back();
    // Records are moved out only now, because the grouper reads them until the last seed is done.
    for (const int index : members) group.push_back(std::move(records[index]));
  }
  std::ranges::stable_sort(groups, {}, [](const VoteLineList& group) { return group.front().order_across(); });
  return groups;
}

}  // namespace zelk
