// The walk over the outline tree that decides which outlines are handed to the cutter.

#include "engine/layout/rules/removal/line_search.h"

#include <cstdlib>
#include <optional>
#include <vector>

#include "engine/geometry/region/region.h"
#include "engine/layout/outlines/graphics_marking.h"
#include "engine/layout/outlines/levels.h"
#include "engine/layout/outlines/metrics.h"
#include "engine/layout/outlines/tunables.h"
#include "engine/layout/rules/cutter/outline_shape_tests.h"
#include "engine/layout/rules/removal/line_debug.h"
#include "engine/layout/rules/removal/removal_attempt.h"
#include "engine/layout/rules/removal/rule_line_joining.h"
#include "engine/layout/rules/shapes/chart_fields.h"
#include "engine/layout/rules/shapes/line_shape_tests.h"
#include "engine/layout/rules/shapes/page_line_hints.h"
#include "engine/layout/rules/shapes/reparent_children.h"

namespace zelk {
namespace {

// An outline this long for its height may be a line.
DOUBLE_THRESHOLD touchline_elongation_ratio{"touchline_elongation_ratio", 3.0};
// Looks for lines inside drawings and logos too.
INT_THRESHOLD touchline_check_compact_shapes{"touchline_check_compact_shapes", 1};

// Up to this box area judge() does not ask is_huge_outline at all.
constexpr int max_modest_box_area = 10800;
// On a colour page, a leaf whose longer side is no more than this is skipped before it is scored.
constexpr int max_colour_speck_side = 10;
// A leaf on a colour page that scores between this and 0 still gets a chance as a long frame.
constexpr double min_colour_frame_score = -2.8;
constexpr double min_underlined_word_lininess = -5;

// With skip, neither the outline nor its contents are searched. With look_inside the outline stays
// and its children are walked. The last verdict cuts with the pdf_underline mode switched on.
enum class Verdict { skip, look_inside, cut, cut_pdf_underline };

// At 300 dpi a smooth outline counts while its longer side is under 600 pixels and under four
// times the shorter: 100 by 350 passes. Any other must be under 60 high and 100 wide, and must not
// have been rejoined.
bool is_character_sized(const POLY_STEP& outline, int dpi) {
  const int width = outline.box.width();
  const int height = outline.box.height();
  const auto [shorter, longer] = std::minmax(width, height);
  if (outline.shape_metric() == POLY_SHAPE::smooth && longer < 2 * dpi && longer < 4 * shorter) return true;
  return !outline.flag(POLY_FLAGS::rejoined) && height < dpi / 5 && width < dpi / 3;
}

// Keeps the walk from working twice on the same thing: LineCut sets not_a_line on shapes it puts
// back on a colour page.
bool is_settled(const POLY_STEP& outline) {
  return outline.flag(POLY_FLAGS::rule_piece) || outline.custom_flag(POLY_CUSTOM::not_a_line) ||
         outline.custom_flag(POLY_CUSTOM::nil_sign);
}

// The first two exemptions hold only in their own mode. The area sign filter is asked in every
// mode.
bool is_spared(const POLY_STEP& outline, const LineSearch& search) {
  return (search.in_mode(LineMode::spare_characters) && is_character_sized(outline, search.dpi())) ||
         (search.in_mode(LineMode::spare_short_dashes) && is_short_dash_outline(outline, search.dpi())) ||
         !passes_area_sign_filter(outline, search.modes);
}

// The em dash of a light face is as thin as a rule. Taken for one, it would come back as a blank to fill in: "moment __
// but". Letters stand close by on both sides of it, and none above or below.
bool is_sign_between_letters(const POLY_STEP& bar, const POLY_BASE_LIST& neighbours) {
  // All distances are measured against the length of the bar. The neighbours can include the bar
  // itself, which the tests of height and top edge rule out.
  const int length = bar.box.width();
  bool follows_letter = false;
  bool precedes_letter = false;
  for (const POLY_BASE& neighbour : neighbours) {
    const I2BOX& letter = neighbour.box;
    const int height = letter.height();
    // For a bar of 50 pixels, neighbours from 20 to 150 high count as letters.
    if (5 * height < 2 * length || height > 3 * length) continue;
    // A letter must reach higher than the bar, and the bar may hang at most half a letter height
    // below it. For a letter from 100 to 140 the bar may end at 160.
    if (letter.top >= bar.box.top || bar.box.bottom > letter.bottom + height / 2) continue;
    const int gap_before = bar.box.left - letter.right;
    const int gap_after = letter.left - bar.box.right;
    // The larger gap belongs to the side where the letter stands. With a bar from 100 to 150 and a
    // letter from 60 to 90, the gaps are 10 and -90, so it stands 10 before the bar.
    const int gap = std::max(gap_before, gap_after);
    // A letter that overlaps the bar by more than a quarter of its length stands above it, and one
    // such letter settles the matter: the bar is no sign. Smaller overlaps are allowed.
    if (gap < -length / 4) return false;
    if (2 * gap <= length) (gap == gap_before ? follows_letter : precedes_letter) = true;
  }
  return follows_letter && precedes_letter;
}

// The outline must fill its box exactly, so one notch is enough to fail. The width must exceed ten
// times the height: a bar 4 high needs at least 41. The sign of the area is ignored.
bool is_solid_thin_bar(const POLY_STEP& outline) {
  constexpr int max_height = 14;
  constexpr int min_aspect = 10;
  const I2BOX& box = outline.box;
  return box.height() <= max_height && min_aspect * box.height() < box.width() &&
         outline.shape_metric() == POLY_SHAPE::straight && std::abs(outline.area) == box.area();
}

Verdict judge_leaf_by_shape(const POLY_STEP& outline, const LineSearch& search) {
  const bool palette = search.in_mode(LineMode::palette);
  if (palette && std::max(outline.box.width(), outline.box.height()) <= max_colour_speck_side) return Verdict::skip;
  const double score = line_score(outline);
  if (score >= 0) return Verdict::cut;
  if (palette && score > min_colour_frame_score && is_long_frame_outline(outline, true, score)) return Verdict::cut;
  // Asked before the forced mode, so that a bar below PDF letters gets the underline verdict even
  // when every leaf would be cut.
  if (!palette && is_solid_thin_bar(outline) && has_pdf_letter_above(outline.box, search.page())) {
    return Verdict::cut_pdf_underline;
  }
  return search.in_mode(LineMode::forced) ? Verdict::cut : Verdict::skip;
}

// An underline found through PDF letters gets past the spare rules, which could take it for a
// short dash. It still has to pass the pattern, settled and sign tests.
Verdict judge_leaf(const POLY_STEP& outline, const POLY_BASE_LIST& neighbours, const LineSearch& search) {
  const Verdict verdict = judge_leaf_by_shape(outline, search);
  if (verdict == Verdict::skip || outline.flag(POLY_FLAGS::pattern) || is_settled(outline)) return Verdict::skip;
  if (verdict != Verdict::cut_pdf_underline && is_spared(outline, search)) return Verdict::skip;
  return is_sign_between_letters(outline, neighbours) ? Verdict::skip : verdict;
}

bool may_hold_lines(const POLY_STEP& outline, const LineSearch& search) {
  const double lininess = evaluate_lininess_metric(outline);
  const double score = lininess + straight_edge_bonus(outline);
  // A score lifted to 0 only by the straight edge bonus needs a further check. With a lininess of
  // -1 and a bonus of 2, the outline passes only if it is not a thick block with holes. The tests
  // below see negative scores only.
  if (score >= 0) return lininess >= 0 || !is_thick_block_with_holes(outline, search.dpi());
  if (is_spur_of_crossing_line(outline, score, search.line_ends, search.dpi())) return true;
  if (!search.in_mode({LineMode::spare_characters, LineMode::spare_short_dashes}) &&
      lininess > min_underlined_word_lininess && is_profile_line_candidate(outline, search.dpi())) {
    return true;
  }
  return search.in_mode(LineMode::forced) || is_long_frame_outline(outline, search.in_mode(LineMode::palette), score);
}

// Only width against height is tested for elongation: 400 by 100 is plain, 300 by 100 is not.
// Otherwise up to four tiny holes, with nothing inside them, make an outline plain.
bool is_too_plain_for_drawing(const POLY_STEP& outline) {
  constexpr int max_pinholes = 4;
  return outline.box.width() > touchline_elongation_ratio * outline.box.height() ||
         (outline.levels == 1 && outline.children.size() <= max_pinholes && has_only_tiny_children(outline));
}

// At 300 dpi the shorter side must be at least 450 pixels. The runs of the outline and of its
// direct holes are added up, and more than 96 in 100 steps must be straight. With no steps at all
// the answer is false.
bool is_large_grid_of_thin_strokes(const POLY_STEP& outline, int dpi) {
  constexpr double max_stroke_width = 5;
  constexpr double min_straight_share = 0.96;
  if (std::min(outline.box.width(), outline.box.height()) < 3 * dpi / 2) return false;
  if (evaluate_linewidth_metric(outline) > max_stroke_width) return false;
  StraightRuns runs;
  count_straight_step_runs(outline, runs);
  for (const POLY_STEP& hole : only<POLY_STEP>(outline.children)) count_straight_step_runs(hole, runs);
  return runs.straight > min_straight_share * runs.steps;
}

bool looks_like_grid(const POLY_STEP& outline, int box_sides, const LineSearch& search) {
  constexpr float long_straight_perimeter = 10000;
  return fills_table_region(outline) || search.cutter.check_grid_shape(outline, box_sides) ||
         (outline.shape_metric() == POLY_SHAPE::straight && outline.two_line_perimeter() > long_straight_perimeter) ||
         is_large_grid_of_thin_strokes(outline, search.dpi());
}

// A drawing has straight strokes too, and must keep them. One that is found here is marked as graphics.
bool is_drawing(POLY_STEP& outline, const LineSearch& search) {
  if (!touchline_check_compact_shapes || is_too_plain_for_drawing(outline) ||
      search.in_mode({LineMode::forced, LineMode::palette, LineMode::ignore_regions})) {
    return false;
  }
  // check_box_shape fills this in, and the grid test uses it even though the outline turned out to
  // be no box, so the box test has to come first.
  int box_sides = 0;
  if (outline.check_box_shape(skew_tolerances(outline.box), &box_sides) || is_rounded_box(outline)) return false;
  // This may mark the outline as graphics, which is why it is not const. A grid skips the step but
  // still counts as a drawing if it carried the mark before.
  if (!looks_like_grid(outline, box_sides, search)) find_graphics_in_outline_tree(outline, search.dpi());
  return outline.flag(POLY_FLAGS::graphics);
}

Verdict judge_outline_with_holes(POLY_STEP& outline, const LineSearch& search) {
  if (outline.flag(POLY_FLAGS::pattern) ||
      (pparse_envelopenoise_detection && is_inv_envelope_noise_box_parent_graphics_outline(outline, search.dpi())) ||
      !may_hold_lines(outline, search) || is_settled(outline) || is_spared(outline, search)) {
    return Verdict::look_inside;
  }
  // Asked last, since it may mark the outline. A drawing is skipped with all its contents, whereas
  // the outlines refused above are still searched inside.
  return is_drawing(outline, search) ? Verdict::skip : Verdict::cut;
}

// Nodes other than POLY_STEP have no edge to cut, so only their children are walked. A huge
// outline is skipped together with its contents.
Verdict judge(POLY_BASE& node, const POLY_BASE_LIST& neighbours, const LineSearch& search) {
  POLY_STEP* outline = node.as<POLY_STEP>();
  if (!outline) return Verdict::look_inside;
  if (outline->box.area() > max_modest_box_area && is_huge_outline(*outline)) return Verdict::skip;
  return outline->levels == 0 ? judge_leaf(*outline, neighbours, search) : judge_outline_with_holes(*outline, search);
}

// Each field becomes a frame with its text.
bool take_chart_apart(const LineSearch& search, POLY_BASE_IT& walk) {
  POLY_STEP* outline = walk->as<POLY_STEP>();
  if (!outline || search.in_mode(modes_without_tables)) return false;
  const std::vector<ChartField> fields = chart_fields(*outline, search.dpi());
  if (fields.empty()) return false;
  for (const ChartField& field : fields) {
    auto frame = std::make_unique<POLY_REGN>();
    frame->setup(field.box);
    frame->type = REGN_TYPE::BOXR;
    frame->add_children(field.opening->children);
    // The contents are searched inside the new frame before its levels are set, because cuts
    // change the tree below it.
    analyse_lines(search, frame->children);
    setup_levels(*frame);
    // Inserted before the current position, so the walk does not come to the frame again and its
    // contents are searched only once.
    walk.insert_before(std::move(frame))->set_parent(outline->parent);
  }
  // The strokes are the borders of these frames. Two circles that overlap would else be a picture, without their words.
  outline->set_flag(POLY_FLAGS::rule_piece);
  outline->set_shape(POLY_SHAPE::horizontal_border);
  return true;
}

}  // namespace

// Outside the on_given_lines mode every line is allowed. In that mode a missing list allows none.
bool LineSearch::allows_line(F4COORD from, F4COORD to) const {
  return !in_mode(LineMode::on_given_lines) || (given_lines && lies_on_given_line(from, to, *given_lines));
}

void analyse_lines(const LineSearch& search, POLY_BASE_LIST& outlines) {
  const POLY_STEP_DIR direction = search.in_mode(LineMode::vertical_only) ? NORTH : EAST;
  // Set before each cut, because attempt_line_removal may replace the outline and move the walk.
  POLY_BASE* parent_of_cut = nullptr;
  for (POLY_BASE_IT walk = outlines.begin(); walk;) {
    if (take_chart_apart(search, walk)) {
      parent_of_cut = walk->parent;
      ++walk;
      continue;
    }
    const Verdict verdict = judge(*walk, outlines, search);
    if (verdict == Verdict::cut || verdict == Verdict::cut_pdf_underline) {
      // A copy, so that the underline mode holds for this one outline. An ordinary cut switches it
      // off, even if the search came with it on.
      LineSearch attempt = search;
      attempt.modes.set(LineMode::pdf_underline, verdict == Verdict::cut_pdf_underline);
      parent_of_cut = walk->parent;
      // The loop does not advance after a cut, so attempt_line_removal has to leave the walk on
      // the next outline to judge, or at the end.
      attempt_line_removal(attempt, direction, walk);
    } else {
      if (verdict == Verdict::look_inside) analyse_lines(search, walk->children);
      ++walk;
    }
  }
  // Levels are set once after the walk, not after each cut. The address test leaves out lists that
  // are not the parent's own children.
  if (parent_of_cut && &parent_of_cut->children == &outlines) setup_levels(*parent_of_cut);
}

void find_line_outlines(PIXELS& image, POLY_BASE_LIST& outlines, CrossingLines* crossing_lines, LineModes modes,
                        RULE_LINE_LIST* given_lines, const THR_PARAM& limits) {
  if (outlines.empty()) return;
  // The outlines must be children of a common parent. It is fetched now, since the first outline
  // may be gone after the search.
  POLY_BASE& root = *outlines.front()->parent;
  if (image.bits_per_pixel() != 1) modes.set(LineMode::palette);

  LINE_CHOP cutter(image);
  LineWindows windows(image);
  // Built only when crossing lines are collected, and from those running EAST. It lives in this
  // function, so the pointer given to the search stays valid throughout.
  std::optional<LineEnds> line_ends;
  if (crossing_lines) line_ends.emplace((*crossing_lines)[EAST]);
  analyse_lines({cutter, windows, modes, limits, crossing_lines, line_ends ? &*line_ends : nullptr, given_lines},
                outlines);
  if (modes.has(LineMode::palette)) {
    windows.display_chopped_outlines(outlines);
    reparent_line_children(outlines);
  }
  // Done for the whole tree at the end, because moving the children of lines on a colour page
  // changes the nesting after the search has set its levels.
  setup_levels(root);
}

}  // namespace zelk
