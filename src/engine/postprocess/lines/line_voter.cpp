/*
 * Combines two sources of lines, the page's own and the rules of the engine's regions, in one set
 * of records per direction. The page's lines enter as accepted and the rules as candidates, and
 * the accepted ones alone are handed out. The records are compared across directions first and
 * then grouped, after which the passes lengthen accepted lines and promote candidates. Vote must
 * run before result, which reads the groups that Vote builds.
 */
#include "engine/postprocess/lines/line_voter.h"

#include <algorithm>
#include <ranges>
#include <utility>

#include "engine/postprocess/lines/region_lines.h"

namespace zelk {
namespace {

// Equal ends are enough whatever the style. Otherwise both lines must be solid, overlap by more
// than a touch and lie close together at one end at least.
bool same_line(const DirectedLine& line, const DirectedLine& written) {
  if (line.start == written.start && line.end == written.end) return true;
  if (line.style() != LineStyle::single || written.style() != LineStyle::single) return false;
  // Widths 3 and 5 give 3, raised to 4, so such lines match up to 3 pixels apart; widths 10 and 8
  // give 8.
  const int tolerance = std::max((line.width + written.width) / 2 - 1, 4);
  // The list already holds vertical lines when horizontal ones are written; read in the wrong
  // direction, those extend mostly across and are refused here.
  const bool same_direction = written.length() > written.end.across - written.start.across;
  const bool overlap = line.start.along < written.end.along && line.end.along > written.start.along;
  return same_direction && overlap &&
         (std::abs(line.start.across - written.start.across) < tolerance ||
          std::abs(line.end.across - written.end.across) < tolerance);
}

void write_line(const DirectedLine& line, LineDirection direction, std::vector<RLINE>& lines) {
  const auto [first, last] = std::minmax(line.start.along, line.end.along);
  for (RLINE& other : std::views::reverse(lines)) {
    const auto [from, to] =
        direction == LineDirection::vertical ? std::minmax(other.y1, other.y2) : std::minmax(other.x1, other.x2);
    if (to < first || from > last) continue;
    const DirectedLine written(other, direction);
    if (!same_line(line, written)) continue;
    // The most recently written match decides alone. On equal length the new line takes its place.
    if (written.length() <= line.length()) other = line.page_line();
    return;
  }
  lines.push_back(line.page_line());
}

}  // namespace

CLineVoter::CLineVoter(const CPage& page)
    : page_(page),
      horizontal_{DirectedPage(page, LineDirection::horizontal), {}, {}},
      vertical_{DirectedPage(page, LineDirection::vertical), {}, {}} {}

void CLineVoter::add_record(const RLINE& line, VoteState state) {
  Lines& lines = line.vertical() ? vertical_ : horizontal_;
  lines.records.emplace_back(line, lines.page.direction(), state);
}

bool CLineVoter::CollectCandidates(const POLY_BASE_LIST& tree) {
  for (const RLINE& line : page_.lines()) add_record(line, VoteState::accepted);
  const std::vector<RLINE> rules = collect_region_rule_lines(page_, tree, nullptr);
  // The records then stay unsorted and without zone edges, and Vote stops after grouping them.
  if (rules.empty()) return false;
  for (const RLINE& rule : rules) add_record(rule, VoteState::candidate);
  for (Lines* lines : {&horizontal_, &vertical_}) {
    AddZoneEdges(page_, lines->page, lines->records);
    std::ranges::stable_sort(lines->records, {}, &CVoteLine::order_across);
  }
  return true;
}

void CLineVoter::Vote(const POLY_BASE_LIST& tree) {
  const bool has_candidates = CollectCandidates(tree);
  ComputeCrossings(vertical_.page, vertical_.records, horizontal_.records);
  ComputeCrossings(horizontal_.page, horizontal_.records, vertical_.records);
  for (Lines* lines : {&horizontal_, &vertical_})
    lines->groups = GroupCollinear(lines->page, std::move(lines->records));
  if (!has_candidates) return;

  AlignPageLines(horizontal_.groups);
  AlignPageLines(vertical_.groups);
  SplitThickLines(horizontal_.page, horizontal_.groups, vertical_.groups);
  SplitThickLines(vertical_.page, vertical_.groups, horizontal_.groups);
  for (Lines* lines : {&horizontal_, &vertical_}) {
    // Lengthening comes before promotion, because promotion passes over candidates that an
    // accepted line already covers.
    ExtendPageLines(lines->page, lines->groups);
    PromoteEngineLines(lines->page, lines->groups);
  }
}

std::vector<RLINE> CLineVoter::result() const {
  std::vector<RLINE> accepted;
  for (const Lines* lines : {&vertical_, &horizontal_}) {
    for (const VoteLineList& group : std::views::reverse(lines->groups)) {
      for (const CVoteLine& line : std::views::reverse(group)) {
        if (line.accepted()) write_line(line, lines->page.direction(), accepted);
      }
    }
  }
  return accepted;
}

}  // namespace zelk
