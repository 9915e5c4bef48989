// Turns each pair of edges into a ruling line, closes what is left of the outline, and finds a new place for
// everything that lay inside it.

#include "engine/layout/rules/removal/line_cut.h"

#include <algorithm>
#include <cmath>

#include "engine/layout/outlines/levels.h"
#include "engine/layout/outlines/outline_nesting.h"
#include "engine/layout/rules/cutter/subtree_marks.h"
#include "engine/layout/rules/removal/line_debug.h"
#include "engine/layout/rules/shapes/line_end_pieces.h"
#include "engine/layout/rules/shapes/removal_acceptance.h"

namespace zelk {
namespace {

// Mends the letters that a line went through.
INT_THRESHOLD touchline_touchchar_ImproveTouchingCharacters{"touchline_touchchar_ImproveTouchingCharacters", 1};

// Compared with the mean slope of the two edges of a pair, so at 0.1 a line drifts one pixel
// sideways for every ten along.
constexpr double max_pair_slope = 0.1;
constexpr int min_square_piece_side = 6;

// Averages the signed slopes of both edges. An edge run backwards changes the sign of both parts
// of its vector, so the quotient stays the same and the two edges can be added whichever way they
// run.
bool line_pair_is_axis_aligned(int direction, const CROSSING_LINE& line, const CROSSING_LINE& partner) {
  double slopes = 0;
  for (const CROSSING_LINE* edge : {&line, &partner}) {
    const I2COORD vector = edge->end - edge->start;
    // An edge that is invalid, empty or without length along the direction gives no slope, and the
    // pair then passes as aligned. The zero test also guards the division below.
    if (!edge->valid || edge->segments.empty() || along(direction, vector) == 0) return true;
    slopes += static_cast<double>(across(direction, vector)) / along(direction, vector);
  }
  // The absolute value is taken after averaging, so opposite tilts cancel out: 0.16 and -0.02 give
  // 0.07, which passes, although the first edge alone would not.
  return std::abs(slopes / 2) < max_pair_slope;
}

void remove_point_segments(CROSSING_LINE& line) {
  line.segments.erase_if([](const LINE_SEGMENT& segment) { return segment.start == segment.end; });
}

bool is_square_and_letter_sized(const I2BOX& box, int dpi) {
  // The braces select the overload of std::minmax that returns values. The plain two-argument form
  // returns references, which would dangle if the sizes are temporaries.
  const auto [shorter, longer] = std::minmax({box.width(), box.height()});
  // At 300 dpi the longer side must stay under 50 pixels and under twice the shorter one: 20 by 39
  // passes, 20 by 40 does not.
  return shorter >= min_square_piece_side && longer < dpi / 6 && longer < 2 * shorter;
}

// A colourless seam and the one shape inside it are the same thing.
void exclude_from_search(POLY_BASE& piece) {
  // The search passes over whatever carries this flag, so a piece that goes back into the outline
  // list is not cut again.
  piece.set_custom_flag(POLY_CUSTOM::not_a_line);
  if (piece.flag(POLY_FLAGS::colorless) && piece.children.has_one_member()) {
    piece.children.front()->set_custom_flag(POLY_CUSTOM::not_a_line);
  }
}

// Holds the state of one cut. It is built for one call of run(), and keeps references to the
// search, the outline and the edge lists, which must outlive it.
class LineCut {
 public:
  LineCut(const LineSearch& search, CutOrder order, POLY_STEP& outline, CrossingLines& edges)
      : search_(search),
        cutter_(search.cutter),
        outline_(outline),
        direction_(order.direction),
        opposite_(reversed(order.direction)),
        step_(POLY_STEP::step_from_chain(order.direction)),
        edges_(edges),
        min_length_(search.dpi() / (order.half_length ? 16 : 8)) {
    // The caller's limit can lower the minimum but not raise it, and a limit below 1 is ignored.
    // At 300 dpi the start value is 37, or 18 with half_length; a limit of 25 leaves 25 and 18.
    if (search.limits.min_length >= 1) min_length_ = std::min(min_length_, search.limits.min_length);
  }

  // The steps depend on each other: rules are made first, then the outline is cut, and `results`
  // and `pieces` are changed only once cut_out has accepted the pieces. Both returns of 0 come
  // before that point.
  int run(POLY_BASE_LIST& pieces, RemovalResults& results) {
    const auto on_outline = [](const CROSSING_LINE& line) { return line.on_outline || line.partner->on_outline; };
    if (std::ranges::none_of(edges_[direction_], on_outline)) return 0;
    // The loop goes over pointers because convert_pair takes a pair that fails out of the list
    // while the loop is running.
    for (CROSSING_LINE* line : edges_[direction_].pointers()) convert_pair(*line, *line->partner);
    // Counted now, because the splice below empties rules_.
    const int count = rules_.size();
    if (count == 0 || !cut_out(results.rules)) return 0;

    // This waits for cut_out, which needs the older rules by themselves and may still refuse the
    // new ones.
    results.rules.splice_back(rules_);
    // On a colour page this hands all the used holes over to `pieces`, so the later steps that go
    // through cut_.used_holes find none.
    if (search_.in_mode(LineMode::palette)) settle_colours(pieces);
    nest_outline_pieces(outline_.area >= 0 ? 1 : -1, cut_.remains);
    rehouse_contents(results);
    keep_edges();
    for (POLY_BASE& piece : cut_.remains) {
      setup_levels(piece);
      if (is_square_and_letter_sized(piece.box, search_.dpi())) piece.set_flag(POLY_FLAGS::square_piece);
    }
    hand_over(cut_.strokes, results.line_outlines);
    hand_over(cut_.remains, pieces);
    search_.windows.display_finished_cut(pieces, results);
    return count;
  }

 private:
  // The parent is set before the splice, while `from` still holds just the outlines that are
  // moving. Afterwards `from` is empty.
  void hand_over(POLY_BASE_LIST& from, POLY_BASE_LIST& to) const {
    set_parents(from, outline_.parent);
    to.splice_back(from);
  }

  void remove_overlaps(CROSSING_LINE& line, CROSSING_LINE& partner) const {
    cutter_.remove_overlapping_segments(line, direction_);
    cutter_.remove_overlapping_segments(partner, opposite_);
  }

  void tidy_pair(CROSSING_LINE& line, CROSSING_LINE& partner) const {
    cutter_.cleanup_line_membership(direction_, line, outline_);
    cutter_.cleanup_line_membership(opposite_, partner, outline_);
    remove_overlaps(line, partner);
    LINE_CHOP::match_ends(direction_, line);
    LINE_CHOP::match_ends(opposite_, partner);
  }

  // Mending touching characters works on the segments of both edges, so the overlap removal
  // already done in tidy_pair is repeated after it.
  void prepare_segments(CROSSING_LINE& line, CROSSING_LINE& partner) const {
    remove_point_segments(line);
    remove_point_segments(partner);
    if (touchline_touchchar_ImproveTouchingCharacters) {
      cutter_.improve_touching_characters(direction_, outline_, line, partner);
      remove_overlaps(line, partner);
    }
    LINE_CHOP::remove_out_of_order_segments(line);
  }

  // Nothing is recorded until every test has passed. On a refusal the bars made so far die with
  // the local list, and rules_ and cut_.strokes stay as they were.
  bool make_rule(CROSSING_LINE& line, CROSSING_LINE& partner) {
    POLY_BASE_LIST bars;
    if (!cutter_.repair_underline(outline_, line, partner, step_, bars)) return false;
    const I2BOX span(line.start, line.end);
    // The length must exceed the minimum: with 37, a span of 37 is refused and one of 38 is kept.
    // The partner runs the other way, so its end is averaged with the start of the line. Edges at
    // heights 100 and 104 give a middle line at 102.
    if (std::max(span.width(), span.height()) <= min_length_ ||
        !search_.allows_line((line.fit_start + partner.fit_end) / 2, (line.fit_end + partner.fit_start) / 2)) {
      return false;
    }
    std::unique_ptr<RULE_LINE> rule = LINE_CHOP::convert_line_list(line, partner, bars);
    if (!rule) return false;
    for (POLY_BASE& bar : bars) bar.set_color(outline_.color());
    rules_.push_back(std::move(rule));
    cut_.strokes.splice_back(bars);
    return true;
  }

  // A pair that makes no rule leaves `edges_`.
  void convert_pair(CROSSING_LINE& line, CROSSING_LINE& partner) {
    search_.windows.display_edge_pair(outline_, line, partner);
    tidy_pair(line, partner);
    const bool is_aligned = line_pair_is_axis_aligned(direction_, line, partner);
    if (is_aligned) {
      prepare_segments(line, partner);
      if (make_rule(line, partner)) return;
    }
    // Edges moved into this local list are destroyed when the function returns, so neither
    // reference may be used after that.
    CrossingLines dropped;
    // Kept are the aligned pairs that made no rule, provided the search collects crossing lines.
    // Slanted pairs are always dropped.
    CrossingLines& destination = is_aligned && search_.crossing_lines ? *search_.crossing_lines : dropped;
    destination[direction_].push_back(take_from_list(&line));
    destination[opposite_].push_back(take_from_list(&partner));
  }

  // What is left in edges_ by now are the pairs that became rules. They move out last, since
  // extract_non_ul_outlines still had to read them.
  void keep_edges() {
    if (!search_.crossing_lines) return;
    for (const int side : {direction_, opposite_}) (*search_.crossing_lines)[side].splice_back(edges_[side]);
  }

  // False, with the outline whole again, when the pieces are not believable.
  bool cut_out(RULE_LINE_LIST& older_rules) {
    cutter_.extract_non_ul_outlines(edges_[direction_], step_, outline_, cut_.used_holes, cut_.remains);
    search_.windows.display_removal_step(1, outline_, cut_, {});
    // End pieces are taken out before the debris is deleted from the same list. They join the rule
    // lines only after the cut is accepted.
    std::vector<EndPiece> end_pieces = take_end_pieces(cut_.remains, older_rules);
    delete_line_end_debris(cut_.remains, rules_);
    if (line_removal_failed(outline_, cut_, search_.modes)) {
      search_.windows.display_failed_cut(outline_, cut_);
      outline_.set_flag(POLY_FLAGS::rule_piece, false);
      outline_.add_children(cut_.used_holes);
      return false;
    }
    attach_end_pieces_to_rule_lines(std::move(end_pieces));
    return true;
  }

  // On a colour page a hole is a shape of another colour, so it outlives the outline around it.
  void settle_colours(POLY_BASE_LIST& pieces) {
    for (POLY_BASE& piece : cut_.remains) {
      // A sign opposite to the outline's marks a hole. The product needs 64 bits: areas of 100000
      // and -50000 already give -5000000000.
      if (std::int64_t{piece.area} * outline_.area < 0) {
        piece.set_custom_flag(POLY_CUSTOM::cut_piece);
        exclude_from_search(piece);
      } else {
        piece.set_color(outline_.color());
      }
    }
    for (POLY_BASE& hole : cut_.used_holes) exclude_from_search(hole);
    hand_over(cut_.used_holes, pieces);
  }

  void let_remains_adopt_contents(const POLY_BASE_LIST& inside) {
    for (POLY_BASE& piece : cut_.remains) {
      for (POLY_BASE& old_hole : cut_.used_holes) {
        for (POLY_BASE& new_hole : piece.children) adopt_contained(new_hole, old_hole.children);
      }
    }
    search_.windows.display_removal_step(2, outline_, cut_, inside);
    mark_subtree(cut_.remains);
    // The working mark tells the two lists apart for reparent_marked: set in the remains, cleared
    // on the holes still held by the outline.
    for (POLY_BASE& hole : outline_.children) hole.set_custom_flag(POLY_CUSTOM::working_mark, false);
    reparent_marked(cut_.remains, outline_.children);
    search_.windows.display_removal_step(3, outline_, cut_, inside);
  }

  // Pinholes in a line are dropped; a line that was found inside one is not.
  void drop_holes_in_lines(RemovalResults& results) {
    // The new rules have already been spliced into results.rules, so this covers them together
    // with those of earlier cuts.
    for (const RULE_LINE& rule : results.rules) {
      for (const POLY_BASE& member : rule.members) {
        POLY_BASE_LIST in_line;
        member.fast_containment(outline_.children, in_line);
        keep_line_flagged_outlines(in_line);
        hand_over(in_line, results.inside);
      }
    }
  }

  // Contents find a home in order of preference: a new hole of the remains, then the remains
  // themselves, then results.inside. At the end the outline has no children left.
  void rehouse_contents(RemovalResults& results) {
    let_remains_adopt_contents(results.inside);
    for (POLY_BASE& hole : cut_.used_holes) hand_over(hole.children, results.inside);
    search_.windows.display_removal_step(4, outline_, cut_, results.inside);
    // Holes without the line flag are dropped here, so their children had to be moved out first.
    keep_line_flagged_outlines(cut_.used_holes);
    hand_over(cut_.used_holes, results.inside);
    search_.windows.display_removal_step(5, outline_, cut_, results.inside);
    drop_holes_in_lines(results);
    hand_over(outline_.children, results.inside);
    search_.windows.display_removal_step(6, outline_, cut_, results.inside);
  }

  const LineSearch& search_;
  const LINE_CHOP& cutter_;
  POLY_STEP& outline_;
  const int direction_;
  const int opposite_;
  const I2COORD step_;
  CrossingLines& edges_;
  // Not const, because the constructor may lower it to the caller's limit.
  int min_length_;
  // Kept apart from results.rules until the cut is accepted. After a refusal they vanish with this
  // object.
  RULE_LINE_LIST rules_;
  // make_rule fills the strokes, cut_out the remains and used holes, and run() empties all three
  // lists into the caller's.
  CutPieces cut_;
};

}  // namespace

int check_line_removal_failure(const LineSearch& search, CutOrder order, POLY_STEP& outline, CrossingLines& edges,
                               POLY_BASE_LIST& pieces, RemovalResults& results) {
  return LineCut(search, order, outline, edges).run(pieces, results);
}

}  // namespace zelk
