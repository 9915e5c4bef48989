// The evidence for the lines of one direction, and the steps of the vote on it.
#pragma once

#include <span>
#include <utility>
#include <vector>

#include "engine/postprocess/lines/crossed_line.h"

namespace zelk {

enum class VoteState {
  accepted,   // a page line, or made one by the vote
  candidate,  // a rule of the engine's regions
  zone_edge,  // a barrier, which keeps the lines on its two sides apart
};

struct CVoteLine : CrossedLine {
  CVoteLine(const RLINE& line, LineDirection direction, VoteState vote_state)
      : CrossedLine(line, direction), state(vote_state) {}

  bool accepted() const { return state == VoteState::accepted; }
  bool candidate() const { return state == VoteState::candidate; }
  bool zone_edge() const { return state == VoteState::zone_edge; }
  std::pair<int, int> order_across() const { return {start.across, end.along}; }

  VoteState state;
};

using VoteLineList = std::vector<CVoteLine>;
// Each group holds the records that lie on one line, ordered along it, and is never empty. Groups are ordered across.
using VoteGroups = std::vector<VoteLineList>;

// Adds the outlines of the page's zones.
void AddZoneEdges(const CPage& host_page, const DirectedPage& page, VoteLineList& records);
// Adds the crossings of the line's axis, also those beyond its ends, with the records of the other direction.
void CrossLine(const DirectedPage& page, CVoteLine& line, std::span<const CVoteLine> others);
// The same for all records but the edges of zones.
void ComputeCrossings(const DirectedPage& page, VoteLineList& records, const VoteLineList& others);
VoteGroups GroupCollinear(const DirectedPage& page, VoteLineList records);

// Moves an accepted line onto the candidates of a neighbouring group that lie within its width.
void AlignPageLines(VoteGroups& groups);
// A thick line with words inside is a bar: its two edges take its place.
void SplitThickLines(const DirectedPage& page, VoteGroups& groups, const VoteGroups& crossing_groups);
// Lengthens accepted lines over the candidates that continue them.
void ExtendPageLines(const DirectedPage& page, VoteGroups& groups);
// Makes an accepted line of each long enough run of candidates.
void PromoteEngineLines(const DirectedPage& page, VoteGroups& groups);

// The mark of a line that is made of the strokes of letters.
inline constexpr LineFlag within_words{4};
// Judges accepted lines by the words that they run through. Not a step of the vote, which trusts the line search.
void check_lines_in_words(const DirectedPage& page, VoteGroups& groups);

}  // namespace zelk
