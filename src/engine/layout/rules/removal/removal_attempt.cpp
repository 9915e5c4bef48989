// The lines of one direction are cut first. Those of the other are then sought in the pieces, and so on in turn for as
// long as a piece looks like a line.

#include "engine/layout/rules/removal/removal_attempt.h"

#include <algorithm>
#include <cstdlib>
#include <optional>

#include "engine/layout/axis.h"
#include "engine/layout/outlines/levels.h"
#include "engine/layout/rules/removal/line_cut.h"
#include "engine/layout/rules/removal/line_debug.h"
#include "engine/layout/rules/removal/rule_line_joining.h"
#include "engine/layout/rules/removal/rule_placement.h"
#include "engine/layout/rules/shapes/line_end_pieces.h"
#include "engine/layout/rules/shapes/line_shape_tests.h"
#include "engine/layout/rules/shapes/page_line_hints.h"
#include "engine/layout/rules/tables/cell_stage.h"
#include "engine/layout/rules/tables/comb_detection.h"
#include "engine/layout/rules/tables/table_detection.h"

namespace zelk {
namespace {

// Elsewhere line_score() must reach 0. Inside a rectangular outline or a type 1 zone of the page
// anything above -0.5 will do: -0.3 passes, exactly -0.5 does not.
constexpr double min_score_in_table = -0.5;

// Why a piece is searched for lines of its own.
enum class Suspicion {
  line,
  spur,   // it ends on a line, so a shorter and stouter stroke will do
  tooth,  // it is a vertical line even if the cutter finds none
};

POLY_STEP_DIR other_direction(POLY_STEP_DIR direction) { return direction == EAST ? NORTH : EAST; }

// Works on its own copy, so the caller's limits stay as they are. The minimum only ever lowers the
// ratio; limits that are already looser are kept.
THR_PARAM limits_for_spur(THR_PARAM limits) {
  limits.aspect_ratio = std::min(limits.aspect_ratio, touchline_line_aspect_ratio / 2);
  return limits;
}

// So long and thin that it can be nothing but a line.
bool is_hairline(const POLY_STEP& piece, bool vertical) {
  // Height is the extent across the line and width the extent along it, for either direction. A
  // piece 3 pixels thick must be more than 300 long. The area test bounds the mean thickness below
  // 12, which a piece 13 to 15 high can still fail.
  constexpr int max_height = 15;
  constexpr int min_aspect = 100;
  constexpr int thickness_limit = 12;
  const I2BOX box = along_line(piece.box, vertical);
  return piece.shape_metric() == POLY_SHAPE::straight && box.height() <= max_height &&
         min_aspect * box.height() < box.width() && std::abs(piece.area) < thickness_limit * box.width();
}

// Serves one outline and one call of run(). The first cut fills `pieces_`; examine_piece() empties
// it into `results_`, cutting across the first direction, and examine_remains() starts nested
// attempts on what those cuts leave. Only then is the outline taken from the tree and replaced by
// the results.
class RemovalAttempt {
 public:
  // The walk must stand on a POLY_STEP, since the cast is not tested. The no_table flag is read
  // into `is_table_body_` before the body clears it, so it counts for this attempt alone.
  RemovalAttempt(const LineSearch& search, POLY_STEP_DIR direction, POLY_BASE_IT& walk)
      : search_(search),
        direction_(direction),
        walk_(walk),
        outline_(*walk->as<POLY_STEP>()),
        is_table_body_(outline_.custom_flag(POLY_CUSTOM::no_table)) {
    outline_.set_custom_flag(POLY_CUSTOM::no_table, false);
    // A nested attempt comes with both pointers set and adds to the outermost attempt's
    // collection. Only `crossing_lines` is tested, so a caller that sets it must set `line_ends`
    // as well. `search_` is a copy, and the pointers to own members never reach the caller.
    if (search_.crossing_lines) return;
    search_.crossing_lines = &own_crossing_lines_;
    search_.line_ends = &own_line_ends_;
  }

  void run(RULE_LINE_LIST* upper_rules) {
    search_.windows.display_attempt(outline_);
    if (search_.in_mode(LineMode::pdf_underline)) {
      make_pdf_underline();
    } else if (!split_or_cut()) {
      return;
    }
    search_.windows.display_rule_lines(results_.rules);
    if (results_.rules.empty()) {
      // The outline stays in its list, so the walk has to step past it here. Its children are
      // searched only after that, and whatever is in `pieces_` is dropped.
      ++walk_;
      return analyse_lines(search_, outline_.children);
    }

    // Must be known before the pieces are examined, because suspicion_by_shape() is more lenient
    // inside a rectangle.
    is_rectangular_ = is_rectangular_outline(outline_, search_.resolution(), search_.in_mode(LineMode::palette));
    mark_comb_teeth(search_, outline_, is_rectangular_, results_.rules, pieces_);
    while (!pieces_.empty()) examine_piece(*pieces_.front()->as<POLY_STEP>());

    mark_lines_through_text(results_.rules, results_.characters);
    merge_collinear_rule_lines(results_.rules);
    // In a nested attempt this leaves no rules for the steps below, so place_rule_lines() moves
    // nothing and the strokes go back in at the walk. The outer attempt merges and places the
    // rules.
    if (upper_rules) upper_rules->splice_back(results_.rules);
    POLY_REGN* region = make_cell_regions(search_, walk_, is_table_body_, results_);
    if (!search_.in_mode(LineMode::palette)) delete_round_corners(results_.characters, results_.rules);
    // Holds the outline until the function ends, because `outline_` still refers to it in the
    // steps below.
    const std::unique_ptr<POLY_BASE> replaced = walk_.remove();
    if (is_rectangular_ && !region) mark_border_lines(results_.rules, outline_.box, search_.resolution());
    place_rule_lines(search_, region ? region : outline_.parent, results_);
    insert_results();
  }

 private:
  // An eighth of an inch unless the caller set a length: 37 pixels at 300 dpi.
  int search_length() const { return search_.limits.min_length != 0 ? search_.limits.min_length : search_.dpi() / 8; }

  void make_pdf_underline() {
    std::unique_ptr<RULE_LINE> line = rule_along_outline(outline_, POLY_SHAPE::horizontal_line);
    if (!search_.allows_line(line->start, line->end) || !passes_area_sign_filter(outline_, search_.modes)) return;
    // The stroke has to be an outline of its own, because run() destroys `outline_` once it has
    // been replaced. If the test above fails, `results_` stays empty and run() treats the outline
    // as one without lines.
    auto bar = std::make_unique<POLY_STEP>();
    bar->setup_outline(outline_);
    add_rule_of_stroke(std::move(line), std::move(bar), results_);
  }

  // False when the outline was a table that has been split instead; the walk then stands on its first part.
  bool split_or_cut() {
    CrossingLines edges;
    CrossingLines rejected;
    search_.cutter.find_lines(outline_, search_length(), edges, &rejected, search_.limits);
    if (!search_.in_mode(modes_without_tables) && direction_ == EAST && !is_table_body_) {
      POLY_BASE_LIST parts = split_table_at_header(search_, outline_, edges, rejected);
      if (!parts.empty()) {
        walk_.append_list(parts);
        // `outline_` must not be used after this, which is why run() returns at once on false.
        walk_.erase();
        return false;
      }
    }
    // Done only after the attempt to split, so a table that was split leaves none of its edges in
    // the shared collection.
    for (const int side : all_directions) (*search_.crossing_lines)[side].splice_back(rejected[side]);

    const auto cut = [&] {
      return check_line_removal_failure(search_, {direction_}, outline_, edges, pieces_, results_) > 0;
    };
    if (!cut() && !search_.in_mode(one_direction_only)) {
      // The lambda reads `direction_` when it is called, so the same edges are now cut the other
      // way. The change also has to last: if EAST cuts nothing and NORTH does, cut_piece() must
      // look for EAST lines in the pieces.
      direction_ = other_direction(direction_);
      cut();
    }
    return true;
  }

  bool is_column_bar(const POLY_STEP& piece) const {
    return is_table_column_bar(piece, search_.page(), search_.resolution());
  }

  // The first test that fits decides. A spur is recognised before forced mode and the teeth are
  // considered, since only a spur gets the shorter length and the looser ratio.
  std::optional<Suspicion> suspicion_by_shape(const POLY_STEP& piece, bool is_tooth) const {
    const bool palette = search_.in_mode(LineMode::palette);
    const double score = line_score(piece);
    if (score >= 0 || is_long_frame_outline(piece, palette, score)) return Suspicion::line;
    if (is_spur_of_crossing_line(piece, score, search_.line_ends, search_.dpi())) return Suspicion::spur;
    if (search_.in_mode(LineMode::forced) || is_tooth || (palette && is_rectangular_)) return Suspicion::line;
    if (score > min_score_in_table && (is_rectangular_ || inside_type1_ocr_zone(piece, search_.page()))) {
      return Suspicion::line;
    }
    return is_column_bar(piece) ? std::optional(Suspicion::tooth) : std::nullopt;
  }

  // The body of a table that has lost its header may be too low for its column rules to look like lines.
  bool is_column_rule_of_table_body(const POLY_STEP& piece) const {
    constexpr int max_thickness = 10;
    constexpr int max_shortfall = 16;
    const int height = piece.box.height();
    // For an outline 60 high, a piece must be at least 44 high, and at that height its area may be
    // at most 440.
    return is_table_body_ && piece.area <= max_thickness * height && height >= outline_.box.height() - max_shortfall;
  }

  bool may_be_cut(const POLY_STEP& piece) const {
    return !piece.flag(POLY_FLAGS::pattern) && passes_area_sign_filter(piece, search_.modes);
  }

  // The piece leaves `pieces_`.
  void examine_piece(POLY_STEP& piece) {
    // Unlinking the piece first is what lets the loop in run() end. `owner` keeps it alive, and
    // destroys it on return if it was cut up.
    std::unique_ptr<POLY_BASE> owner = take_from_list(&piece);
    bool is_tooth = piece.custom_flag(POLY_CUSTOM::comb_tooth);
    piece.set_custom_flag(POLY_CUSTOM::comb_tooth, false);
    std::optional<Suspicion> suspicion = suspicion_by_shape(piece, is_tooth);
    // The flag overrules the shape tests, but the test for table bodies below can still make the
    // piece a tooth.
    if (piece.custom_flag(POLY_CUSTOM::not_a_line)) suspicion.reset();
    if (!suspicion && is_column_rule_of_table_body(piece)) suspicion = Suspicion::tooth;
    is_tooth |= suspicion == Suspicion::tooth;

    if (suspicion && !search_.in_mode(one_direction_only) && may_be_cut(piece)) {
      // The piece is taken as one whole line only if no line could be cut out of it.
      if (cut_piece(piece, suspicion == Suspicion::spur)) return;
      if (std::unique_ptr<RULE_LINE> line = rule_of_whole_piece(piece, is_tooth)) {
        return add_rule_of_stroke(std::move(line), std::move(owner), results_);
      }
    }
    results_.characters.push_back(std::move(owner));
  }

  bool cut_piece(POLY_STEP& piece, bool is_spur) {
    CrossingLines edges;
    // At 300 dpi a spur needs 15 pixels where other lines need 37, provided that the caller set no
    // length.
    search_.cutter.find_lines(piece, is_spur ? search_.dpi() / 20 : search_length(), edges, nullptr,
                              is_spur ? limits_for_spur(search_.limits) : search_.limits);
    POLY_BASE_LIST remains;
    const CutOrder order{.direction = other_direction(direction_), .half_length = is_spur};
    // With nothing cut the piece is still whole, and the caller decides what becomes of it.
    if (check_line_removal_failure(search_, order, piece, edges, remains, results_) == 0) return false;
    examine_remains(remains);
    results_.characters.splice_back(remains);
    return true;
  }

  std::unique_ptr<RULE_LINE> rule_of_whole_piece(const POLY_STEP& piece, bool is_tooth) const {
    const bool takes_any_line = !search_.in_mode(LineMode::on_given_lines);
    if (is_tooth || is_column_bar(piece) || (takes_any_line && is_hairline(piece, true))) {
      // Placed at the centroid, so the line follows the bulk of the ink and not the middle of a
      // box that a speck may have widened.
      auto line = rule_along_outline(piece, POLY_SHAPE::vertical_line, piece.compute_centroid(false).x);
      return search_.allows_line(line->start, line->end) ? std::move(line) : nullptr;
    }
    if (!takes_any_line || !is_hairline(piece, false)) return nullptr;
    // No allows_line() here: this point is reached only without on_given_lines, the one mode in
    // which that test refuses anything.
    return rule_along_outline(piece, POLY_SHAPE::horizontal_line, piece.compute_centroid(false).y);
  }

  void examine_remains(POLY_BASE_LIST& remains) {
    for (POLY_BASE_IT walk = remains.begin(); walk;) {
      const POLY_STEP& piece = *walk->as<POLY_STEP>();
      const double score = line_score(piece);
      const bool is_spur = is_spur_of_crossing_line(piece, score, search_.line_ends, search_.dpi());
      if (!(score >= 0 || is_spur || search_.in_mode(LineMode::forced)) || !may_be_cut(piece)) {
        ++walk;
      } else if (is_roughly_equal_outline(outline_, piece)) {
        search_.windows.display_roughly_equal_outlines(outline_, piece);
        // Another attempt on it would make the same cuts and recurse without end.
        results_.unchanged.push_back(walk.remove());
      } else {
        // A copy for each piece, so that the looser ratio for a spur does not pass to its
        // neighbours. The pointers in it still lead to the shared crossing lines.
        LineSearch deeper = search_;
        if (is_spur) deeper.limits = limits_for_spur(deeper.limits);
        // Looks in `direction_` first, since the remains come from a cut in the other one. The
        // call moves the walk on itself, so this branch must not advance it.
        attempt_line_removal(deeper, direction_, walk, &results_.rules);
      }
    }
  }

  // A seam that was cut gives the same outline again inside its piece.
  bool holds_outline_again(const POLY_BASE& piece) const {
    return search_.in_mode(LineMode::palette) && piece.box == outline_.box &&
           has_same_box_and_area(outline_, piece.children);
  }

  void insert_results() {
    analyse_lines(search_, results_.inside);
    search_.windows.display_results(outline_, results_);
    search_.windows.display_walk("before", walk_);
    // These are the strokes that place_rule_lines() found no node for.
    insert(results_.line_outlines);
    insert(results_.inside);
    for (POLY_BASE& piece : results_.characters) {
      if (!holds_outline_again(piece)) analyse_lines(search_, piece.children);
    }
    insert(results_.characters);
    insert(results_.unchanged);
    search_.windows.display_walk("after", walk_);
  }

  // The parent's level is counted once, when all its children have been searched.
  void insert(POLY_BASE_LIST& outlines) {
    for (POLY_BASE& outline : outlines) setup_levels(outline);
    walk_.insert_list(outlines);
  }

  // Must be declared before `own_line_ends_`, which is bound to its EAST entry, since members are
  // initialised in order of declaration.
  CrossingLines own_crossing_lines_;
  LineEnds own_line_ends_{own_crossing_lines_[EAST]};
  LineSearch search_;
  POLY_STEP_DIR direction_;
  POLY_BASE_IT& walk_;
  POLY_STEP& outline_;
  const bool is_table_body_;
  bool is_rectangular_ = false;
  POLY_BASE_LIST pieces_;  // yet to be examined
  RemovalResults results_;
};

}  // namespace

void attempt_line_removal(const LineSearch& search, POLY_STEP_DIR direction, POLY_BASE_IT& walk,
                          RULE_LINE_LIST* upper_rules) {
  RemovalAttempt(search, direction, walk).run(upper_rules);
}

}  // namespace zelk
