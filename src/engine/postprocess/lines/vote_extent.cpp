// The passes of the vote that work along a group: the engine's rules lengthen accepted lines or become lines.
#include <algorithm>
#include <optional>

#include "engine/postprocess/lines/vote_records.h"
#include "host/base/arithmetic.h"
#include "host/base/threshold.h"

namespace zelk {
namespace {

// In inches.
FLOAT_THRESHOLD min_solid_horizontal{"postprocess_Lines_MinLengths_Solid_Horizontal", 0.2f};
FLOAT_THRESHOLD min_solid_vertical{"postprocess_Lines_MinLengths_Solid_Vertical", 0.15f};
FLOAT_THRESHOLD min_dashed_horizontal{"postprocess_Lines_MinLengths_Dashed_Horizontal", 0.2f};
FLOAT_THRESHOLD min_dashed_vertical{"postprocess_Lines_MinLengths_Dashed_Vertical", 0.2f};
FLOAT_THRESHOLD min_dotted_horizontal{"postprocess_Lines_MinLengths_Dotted_Horizontal", 0.2f};
FLOAT_THRESHOLD min_dotted_vertical{"postprocess_Lines_MinLengths_Dotted_Vertical", 0.2f};

// A style other than dotted or dashed takes the solid limits.
float min_inches(LineStyle style, bool vertical) {
  if (style == LineStyle::dotted) return vertical ? min_dotted_vertical : min_dotted_horizontal;
  if (style == LineStyle::dashed) return vertical ? min_dashed_vertical : min_dashed_horizontal;
  return vertical ? min_solid_vertical : min_solid_horizontal;
}

// Compares strictly, so an accepted line that ends exactly at the position does not cover it.
bool earlier_line_passes(const VoteLineList& group, int index, int position) {
  return std::any_of(group.begin(), group.begin() + index,
                     [&](const CVoteLine& other) { return other.accepted() && other.end.along > position; });
}

const CVoteLine* next_accepted(const VoteLineList& group, int index) {
  const auto found =
      std::find_if(group.begin() + index + 1, group.end(), [](const CVoteLine& line) { return line.accepted(); });
  return found == group.end() ? nullptr : &*found;
}

// Walks back to the previous accepted line. The start moves with each piece taken, so pieces can
// form a chain: with a millimetre of 12 pixels and a start at 200, a piece from 150 to 190 moves
// it to 150, and one from 100 to 145 then moves it to 100.
void extend_start(const DirectedPage& page, VoteLineList& group, int index) {
  LinePoint& start = group[index].start;
  for (int before = index - 1; before >= 0 && !group[before].accepted(); --before) {
    const CVoteLine& piece = group[before];
    if (start.along - piece.end.along < page.millimetre() && piece.start.along < start.along) start = piece.start;
  }
}

// The accepted line that carries on from this one's end and reaches farthest.
std::optional<int> successor(const DirectedPage& page, const VoteLineList& group, int index) {
  const int end = group[index].end.along;
  std::optional<int> farthest;
  for (int after = index + 1; after < std::ssize(group); ++after) {
    const CVoteLine& other = group[after];
    if (!other.accepted()) continue;
    // Stopping at the first accepted line beyond the gap relies on the group being ordered by
    // start.
    if (other.start.along - end > page.millimetre()) break;
    const int reach = farthest ? group[*farthest].end.along : end;
    // The first one found must reach past this line's end. On equal reach a horizontal line
    // prefers the later record and a vertical one the earlier.
    if (other.end.along > reach || (farthest && other.end.along == reach && !page.vertical())) farthest = after;
  }
  return farthest;
}

// Looks among the earlier records for candidates that run past the end and takes the farthest. One
// that reaches the start of the next accepted line is refused whole, not cut short.
void extend_end(VoteLineList& group, int index) {
  const CVoteLine* next = next_accepted(group, index);
  LinePoint& end = group[index].end;
  for (int before = index - 1; before >= 0; --before) {
    const CVoteLine& piece = group[before];
    if (piece.candidate() && piece.end.along > end.along && (!next || piece.end.along < next->start.along)) {
      end = piece.end;
    }
  }
}

struct CandidateRun {
  const CVoteLine* last = nullptr;  // the member that reaches farthest
  int stop = 0;                     // the index of the record that ended the run
};

// Collects records until an accepted one or a gap of more than a millimetre after the farthest
// member. A piece that would run past the start of the next accepted line is skipped without
// ending the run, so last stays null if every piece is blocked: a piece from 100 to 300 before a
// line that starts at 250 cannot be used.
CandidateRun run_from(const DirectedPage& page, const VoteLineList& group, int first) {
  const CVoteLine* obstacle = next_accepted(group, first);
  CandidateRun run{nullptr, first};
  for (; run.stop < std::ssize(group); ++run.stop) {
    const CVoteLine& piece = group[run.stop];
    if (piece.accepted() || (run.last && piece.start.along - run.last->end.along > page.millimetre())) break;
    const bool lengthens = !run.last || piece.end.along >= run.last->end.along;
    const bool blocked = obstacle && obstacle->start.along < piece.end.along;
    if (lengthens && !blocked) run.last = &piece;
  }
  return run;
}

// The length runs from the first start to the last end, gaps included, and the first piece's style
// picks the limit: a solid horizontal run at 300 dpi needs 60 pixels with the default of 0.2 inch.
// Horizontal underlines are refused at any length.
bool deserves_line(const DirectedPage& page, const CVoteLine& first, const CVoteLine& last) {
  if (!page.vertical() && first.kind() == LineKind::underline) return false;
  const int min_length = static_cast<int>(dblmuldbl(min_inches(first.style(), page.vertical()), page.dpi_along()));
  return last.end.along - first.start.along >= min_length;
}

int first_candidate_beyond(const VoteLineList& group, int index) {
  const auto found = std::find_if(group.begin() + index + 1, group.end(), [&](const CVoteLine& other) {
    return other.candidate() && other.start.along >= group[index].end.along;
  });
  // Without a match this is the size of the group, which ends the loop in promote_runs.
  return static_cast<int>(found - group.begin());
}

void promote_runs(const DirectedPage& page, VoteLineList& group) {
  for (int index = 0; index < std::ssize(group);) {
    const CVoteLine& first = group[index];
    if (first.accepted()) {
      index = first_candidate_beyond(group, index);
      continue;
    }
    if (first.zone_edge() || earlier_line_passes(group, index, first.start.along)) {
      ++index;
      continue;
    }
    const CandidateRun run = run_from(page, group, index);
    // When the run has no usable member, the pass over this group ends here, later records
    // included.
    if (!run.last) return;
    if (!deserves_line(page, first, *run.last)) {
      ++index;
      continue;
    }
    // The new line is complete before the insertion, which can invalidate both first and run.last.
    // The candidates stay in the group beside it, but as they are not accepted, result leaves them
    // out.
    CVoteLine promoted(first.page_line(), page.direction(), VoteState::accepted);
    promoted.end = run.last->end;
    promoted.width = run.last->width;
    group.insert(group.begin() + index, std::move(promoted));
    // The insertion has moved the records up by one: a run from 3 that stopped at 6 has its
    // stopping record at 7 now, and the loop goes on there.
    index = run.stop + 1;
  }
}

}  // namespace

void ExtendPageLines(const DirectedPage& page, VoteGroups& groups) {
  for (VoteLineList& group : groups) {
    for (int index = 0; index < std::ssize(group); ++index) {
      const CVoteLine& line = group[index];
      // An accepted line that an earlier one already outreaches is left alone, as is one without
      // width.
      if (!line.accepted() || line.width == 0 || earlier_line_passes(group, index, line.end.along)) continue;
      extend_start(page, group, index);
      if (const std::optional<int> next = successor(page, group, index)) {
        // The loop's increment then lands on the successor. The end is therefore lengthened only
        // at the last line of a chain, where no accepted line carries on.
        index = *next - 1;
      } else {
        extend_end(group, index);
      }
    }
  }
}

void PromoteEngineLines(const DirectedPage& page, VoteGroups& groups) {
  for (VoteLineList& group : groups) promote_runs(page, group);
}

}  // namespace zelk
