// The passes of the vote that move accepted lines across: onto the engine's own rules, or to the edges of a bar.
#include <algorithm>
#include <cmath>
#include <optional>

#include "engine/postprocess/lines/vote_records.h"
#include "host/base/arithmetic.h"

namespace zelk {
namespace {

constexpr int min_bar_width = 20;

// Stretches that only touch do not overlap: 0..50 and 50..80 give false.
bool overlaps_along(const CVoteLine& line, int from, int to) { return from < line.end.along && to > line.start.along; }

// Tells whether a candidate of the same group runs beside the accepted line. The search starts one
// record earlier, since that one may reach into the line; the line itself is no candidate and
// cannot confirm itself.
bool confirmed_in_group(const VoteLineList& group, int index) {
  return std::any_of(group.begin() + std::max(index - 1, 0), group.end(), [&](const CVoteLine& other) {
    return other.candidate() && overlaps_along(group[index], other.start.along, other.end.along);
  });
}

// Answers the nearest group on one side that shares a stretch with the line, passing over barriers
// and groups that lie elsewhere along. The pointer holds only as long as no group is added or
// removed.
VoteLineList* group_beside(VoteGroups& groups, int own, int step, const CVoteLine& line) {
  for (int index = own + step; index >= 0 && index < std::ssize(groups); index += step) {
    VoteLineList& group = groups[index];
    if (!group.front().zone_edge() && overlaps_along(line, group.front().start.along, group.back().end.along)) {
      return &group;
    }
  }
  return nullptr;
}

bool within_width(const CVoteLine& line, LinePoint point) {
  return std::abs(point.across - std::max(round_to_int(line.across_at(point.along)), 0)) <= line.width / 2;
}

// Nothing when the group has a line of its own there, or candidates that reach beyond this one.
std::optional<CVoteLine> moved_onto(const CVoteLine& line, const VoteLineList& group) {
  std::vector<const CVoteLine*> on_line;
  int widths = 0;
  for (const CVoteLine& member : group) {
    // Members are ordered by their start, so none after this one can reach the line.
    if (member.start.along >= line.end.along) break;
    if (member.accepted() && member.end.along > line.start.along) return std::nullopt;
    if (!member.candidate()) continue;
    if (member.start.along < line.start.along || member.end.along > line.end.along) return std::nullopt;
    // One end within the width is enough, so a candidate may slant out of the line.
    if (within_width(line, member.start) || within_width(line, member.end)) {
      on_line.push_back(&member);
      widths += member.width;
    }
  }
  if (on_line.empty()) return std::nullopt;
  const auto offset = [&](LinePoint point) { return static_cast<int>(point.across - line.across_at(point.along)); };
  CVoteLine moved = line;
  // Each end follows its own candidate, so the slant may change: a level line at 100 whose first
  // candidate starts at 103 and whose last ends at 101 then runs from 103 to 101.
  moved.start.across += offset(on_line.front()->start);
  moved.end.across += offset(on_line.back()->end);
  moved.width = round_to_int(static_cast<double>(widths) / static_cast<double>(on_line.size()));
  return moved;
}

// A line may be copied to both sides; the caller removes the original. The insertion touches only
// neighbouring groups, so the reference to the line in its own group stays valid.
bool copy_to_neighbours(VoteGroups& groups, int own, const CVoteLine& line) {
  bool copied = false;
  for (const int step : {-1, 1}) {
    VoteLineList* group = group_beside(groups, own, step, line);
    const std::optional<CVoteLine> moved = group ? moved_onto(line, *group) : std::nullopt;
    if (!moved) continue;
    const auto start_of = [](const CVoteLine& member) { return member.start.along; };
    // Inserting by start keeps the group ordered along, which the early break in moved_onto relies
    // on.
    group->insert(std::ranges::lower_bound(*group, moved->start.along, {}, start_of), *moved);
    copied = true;
  }
  return copied;
}

// Between the words in a bar and its two edges.
struct BarMargins {
  double near_side;
  double far_side;
};

// Nothing when no real word lies inside the line, or some word sticks out of it.
std::optional<BarMargins> margins_around_words(const DirectedPage& page, const CVoteLine& line) {
  // One pixel more than half the width, so a word that just touches the edge does not count as
  // sticking out.
  const int reach = line.width / 2 + 1;
  BarMargins margins{max_coordinate, max_coordinate};
  bool holds_text = false;
  for (const tagRECT& word : page.words()) {
    if (line.start.along > word.right || line.end.along < word.left) continue;
    const double centre = line.across_at(word.left);
    const auto [least, greatest] = std::minmax({centre, line.across_at(word.right)});
    if (word.top > greatest || least > word.bottom) continue;
    // A single word that sticks out rules out the bar, however small the word is.
    if (greatest - reach > word.top || word.bottom > least + reach) return std::nullopt;
    // The tightest word decides. In a level bar at 100 that is 40 wide the reach is 21, so a word
    // from 90 to 112 leaves 11 on the near side and 9 on the far side.
    margins.near_side = std::min(margins.near_side, word.top - (centre - reach));
    margins.far_side = std::min(margins.far_side, centre + reach - word.bottom);
    // Small marks narrow the margins but do not prove text; one word that is large enough does.
    holds_text |= std::min(word.width(), word.height()) > page.min_word_side();
  }
  return holds_text ? std::optional(margins) : std::nullopt;
}

// As thick as the lines that cross the bar, as far as the margin allows.
int edge_width(const CVoteLine& bar, double margin) {
  int count = 0;
  int widths = 0;
  for (const LineCrossing& crossing : bar.crossings) {
    if (crossing.zone_edge) continue;
    ++count;
    widths += crossing.width;
  }
  // Also covers a bar without crossing lines, which would otherwise divide by zero below.
  if (widths == 0) return std::max(static_cast<int>(margin) / 2, 1);
  const int mean = widths / count;
  // A mean of 6 with a margin of 5 gives 4, which keeps the edge clear of the words. The result is
  // never below 1.
  return std::max(mean > margin ? static_cast<int>(margin - 1) : mean, 1);
}

CVoteLine bar_edge(const CVoteLine& bar, int side, double margin) {
  CVoteLine edge = bar;
  edge.width = edge_width(bar, margin);
  // Puts the outer side of the edge on the outer side of the bar: for widths of 40 and 6 the shift
  // is 17 pixels.
  const int shift = side * (bar.width / 2 - edge.width / 2);
  edge.start.across += shift;
  edge.end.across += shift;
  return edge;
}

// Takes the bars out of the groups and answers their edges.
VoteLineList take_bars(const DirectedPage& page, VoteGroups& groups) {
  // The edges are gathered here and not put into the groups at once, as that would disturb the
  // loop over them.
  VoteLineList edges;
  for (VoteLineList& group : groups) {
    for (auto line = group.begin(); line != group.end();) {
      const bool thick = line->accepted() && line->width >= min_bar_width;
      if (const auto margins = thick ? margins_around_words(page, *line) : std::nullopt) {
        edges.push_back(bar_edge(*line, -1, margins->near_side));
        edges.push_back(bar_edge(*line, 1, margins->far_side));
        line = group.erase(line);
      } else {
        ++line;
      }
    }
  }
  // Later steps read the front of every group, so none may stay empty.
  std::erase_if(groups, [](const VoteLineList& group) { return group.empty(); });
  return edges;
}

}  // namespace

void AlignPageLines(VoteGroups& groups) {
  for (int own = 0; own < std::ssize(groups); ++own) {
    VoteLineList& group = groups[own];
    for (int index = 0; index < std::ssize(group); ++index) {
      // A line moved into a later group is met again there, but the candidates that it was moved
      // onto confirm it, so it does not wander on.
      if (group[index].accepted() && !confirmed_in_group(group, index) &&
          copy_to_neighbours(groups, own, group[index])) {
        // Stepping back makes the loop visit the record that slid into the freed place.
        group.erase(group.begin() + index--);
      }
    }
    // Done after the inner loop, which still holds a reference to the group.
    if (group.empty()) groups.erase(groups.begin() + own--);
  }
}

void SplitThickLines(const DirectedPage& page, VoteGroups& groups, const VoteGroups& crossing_groups) {
  for (CVoteLine& edge : take_bars(page, groups)) {
    for (const VoteLineList& others : crossing_groups) CrossLine(page, edge, others);
    const auto place = std::ranges::find_if(
        groups, [&](const VoteLineList& group) { return group.front().order_across() >= edge.order_across(); });
    // Each edge becomes a group of its own, placed before the first group that does not precede
    // it, so the order across is kept.
    groups.insert(place, VoteLineList{std::move(edge)});
  }
}

}  // namespace zelk
