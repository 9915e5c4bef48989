// Starts from thin scribbles that touch the rule, and grows over what lies near them and is unlike print.

#include "engine/layout/decomp/maps/signature_strokes.h"

#include <algorithm>
#include <utility>

#include "engine/geometry/region/region.h"
#include "engine/layout/decomp/maps/painting.h"
#include "engine/layout/outlines/metrics.h"

namespace zelk {
namespace {

// Line widths, in pixels.
constexpr double fine_pen = 5;
constexpr double broad_pen = 7;
constexpr int max_run_changes = 25;  // more than handwriting has
constexpr int max_dot_size = 5;
constexpr int rule_overlap = 2;  // how far a clump that stands on the rule reaches into it

// The measures that printed letters have.
struct PrintRange {
  int least;
  int most;

  bool holds(int value) const { return least <= value && value <= most; }
};
constexpr PrintRange print_votes_at_rule{5, 24};
constexpr PrintRange print_votes_far_above{5, 26};
constexpr PrintRange print_sizes{6, 16};
constexpr PrintRange print_compactness{2, 12};
constexpr PrintRange printed_word_compactness{2, 10};

int unit_width() { return pparse_signature_width; }
int unit_height() { return pparse_signature_height; }
// The division comes first and drops the remainder: a unit of 100 gives 66.
int wide_stroke() { return unit_width() / 3 * 2; }

I2BOX reach_of(const CLUMP& clump) {
  return {clump.box.left, clump.box.top, clump.box.right, clump.box.bottom + rule_overlap};
}

I2BOX raised(I2BOX area, int by) {
  area.top = static_cast<std::int16_t>(std::max(area.top - by, 0));
  return area;
}

bool is_more_than_dot(const POLY_BASE& outline) {
  return std::max(outline.box.width(), outline.box.height()) > max_dot_size;
}

// Only is_thin_scribble asks this. A clump of text therefore never starts a signature as a
// scribble, but the later tests for neighbours and for handwriting can still take it.
bool is_non_text(const CLUMP& clump) {
  const MAP_TYPE kind = clump.map_type();
  return kind == MAP_TYPE::undecided || kind == MAP_TYPE::noise || kind == MAP_TYPE::graphics;
}

// The line width is cut to a whole number, so 5.9 still counts as a fine pen here, while
// is_pen_thin compares the exact value.
bool is_thin_scribble(const CLUMP& clump, const POLY_BASE& outline) {
  constexpr int min_height = 21;
  constexpr int min_width = 16;

  const int line_width = static_cast<int>(evaluate_linewidth_metric(outline));
  const I2BOX& box = outline.box;
  return is_non_text(clump) && reach_of(clump).height() <= 6 * unit_height() && line_width <= unit_width() / 4 &&
         line_width <= broad_pen && (box.height() >= min_height || box.width() >= min_width) &&
         (line_width <= fine_pen || box.width() <= unit_height());
}

// Print may be as thin as a broad pen, but only at the size of a letter.
bool is_pen_thin(double line_width, int width, int dot_width) {
  return line_width <= broad_pen && (width <= dot_width || line_width <= fine_pen || width >= unit_height());
}

bool is_unlike_print(const CLUMP& clump, PrintRange votes) {
  return !votes.holds(evaluate_textline_metric(clump)) || static_cast<int>(evaluate_lininess_metric(clump)) > 1;
}

bool has_atypical_size_and_shape(const CLUMP& clump) {
  const int size = evaluate_neighbour_metric(clump);
  const int compactness = static_cast<int>(clump.evaluate_perimeter_metric());
  // Both measures must lie outside their ranges: a size of 20 with a compactness of 8 is still
  // taken for print.
  return !print_sizes.holds(size) && !print_compactness.holds(compactness);
}

// For a rule that nothing but text seems to touch. Marks a long stroke as such.
bool may_be_handwritten(const CLUMP& clump, POLY_BASE& outline) {
  constexpr int simple_run_changes = 5;

  const int width = outline.box.width();
  const int height = outline.box.height();
  const bool is_upright_rule = reach_of(clump).height() > 4 * unit_height() && clump.box.width() < unit_width() / 4;
  if (is_upright_rule || !is_pen_thin(clump.evaluate_linewidth_metric(), width, unit_height() / 5)) return false;

  const int changes = count_row_run_changes(outline);
  // A stroke with hardly any changes must be large, and also either steep or wide. With units of
  // 100 by 50, one that is 20 wide and 90 high passes, as 90 exceeds both 50 and 4 times 20.
  if (changes < 2 && (height > unit_height() || width > unit_width()) &&
      (height > 4 * width || width > wide_stroke())) {
    outline.set_custom_flag(POLY_CUSTOM::long_stroke);
    return true;
  }
  return changes <= max_run_changes && (width >= wide_stroke() || is_unlike_print(clump, print_votes_at_rule) ||
                                        changes <= simple_run_changes || has_atypical_size_and_shape(clump));
}

bool is_text_like_drawing(const POLY_BASE& outline, const CellMap& map) {
  CellCounts cells;
  map.for_each(cells_under(outline.box, map), [&](Cell cell) { cells.add(cell); });
  // Text must outnumber noise, lines and undecided cells taken together; a tie, or a map with
  // nothing there, does not make print.
  if (cells.text <= cells.noise_or_line + cells.undecided) return false;
  const int compactness = static_cast<int>(outline_compactness(outline));
  return static_cast<int>(evaluate_lininess_metric(outline)) < 2 || printed_word_compactness.holds(compactness);
}

// Marks a long stroke as such.
bool is_drawn_by_pen(POLY_BASE& outline) {
  constexpr int max_pen_depth = 6;
  constexpr int comb_teeth = 7;

  const bool is_thin = measure_outline_ink_depth(outline) <= max_pen_depth;
  // At least six entries, since runs[3] to runs[5] are read below even for an outline that is
  // lower than that.
  std::vector<int> runs(std::max(outline.box.height(), 6));
  const int changes = count_row_run_changes(outline, runs);
  const bool is_comb = std::min({runs[3], runs[4], runs[5]}) >= comb_teeth;
  // Many changes count against thick outlines only; the other three tests apply to thin ones too.
  if (outline.box.width() > 12 * unit_width() || changes < 2 || is_comb || (!is_thin && changes > max_run_changes)) {
    return false;
  }
  if (is_thin && outline.box.height() < 12 * unit_height()) outline.set_custom_flag(POLY_CUSTOM::long_stroke);
  return true;
}

// Holds the state that the passes share: `area_` grows with what is taken and decides what the
// next pass can touch, while `rule_y_` stays at the bottom of the seed. The result points into the
// block, which must outlive it.
class StrokeCollector {
 public:
  StrokeCollector(POLY_REGN& block, const I2BOX& seed) : block_(block), area_(seed), rule_y_(seed.bottom) {}

  SignatureStrokes collect(const CellMap& map) {
    bool found = collect_scribbles();
    // Neighbours are looked for only once a scribble is found, so that print standing on an empty
    // rule does not start a signature.
    if (found) collect_neighbours();

    I2BOX reach = raised(area_, unit_width());
    // `|=` does not stop at the first success, so every child is tried, and each one taken widens
    // `reach` for those after it.
    for (POLY_BASE& outline : block_.children) found |= collect_signature_outline(outline, reach, map);

    if (found) {
      // Drawings may have enlarged the area, so clumps that were out of reach get a second chance.
      collect_scribbles();
      collect_neighbours();
    } else {
      collect_above_rule();
    }
    // Moves the result out, so a collector serves for one call of collect.
    return std::move(strokes_);
  }

 private:
  void take(POLY_BASE& outline) {
    if (outline.box.width() > wide_stroke() && outline.box.height() > 4 * unit_height() / 5) {
      outline.set_custom_flag(POLY_CUSTOM::large_stroke);
    }
    strokes_.outlines.push_back(&outline);
  }

  // Takes the wanted outlines of the clumps in the area, which grows with them but not below the rule.
  template <class Wanted>
  bool collect_signature_clumps(Wanted wanted) {
    // The area grows during the loop, so the order of the clumps matters: one passed over early
    // may overlap the area only later, and has to wait for another pass.
    const std::size_t clumps_before = strokes_.clumps.size();
    for (CLUMP& clump : block_.clumps) {
      // The flag keeps a clump from being listed twice. It also means that outlines refused when
      // their clump was taken are not looked at again.
      if (clump.flag(CLUMP_FLAGS::in_signature) || !reach_of(clump).overlaps(area_)) continue;
      if (clump.box.top > rule_y_ || clump.area() <= 0) continue;
      const std::size_t outlines_before = strokes_.outlines.size();
      for (POLY_BASE& outline : clump.outlines) {
        if (wanted(clump, outline)) take(outline);
      }
      // A clump with no wanted outline stays unmarked, so that a later pass with another test can
      // still take it.
      if (strokes_.outlines.size() == outlines_before) continue;
      clump.set_flag(CLUMP_FLAGS::in_signature);
      strokes_.clumps.push_back(&clump);
      area_ |= I2BOX(clump.box.left, clump.box.top, clump.box.right, rule_y_ + rule_overlap);
    }
    return strokes_.clumps.size() > clumps_before;
  }

  bool collect_scribbles() { return collect_signature_clumps(is_thin_scribble); }

  void collect_neighbours() {
    collect_signature_clumps([&](const CLUMP& clump, const POLY_BASE& outline) {
      if (!is_more_than_dot(outline)) return false;
      // With a unit width of 100, a clump that ends 150 pixels above the rule must differ from
      // print, while one that ends 80 above it only has to be thin.
      if (rule_y_ - reach_of(clump).bottom > unit_width()) return is_unlike_print(clump, print_votes_far_above);
      return is_pen_thin(clump.evaluate_linewidth_metric(), clump.box.width(), unit_height() / 4);
    });
  }

  void collect_above_rule() {
    if (area_.width() > unit_width()) area_ = raised(area_, unit_height());
    const bool has_scribble = collect_scribbles();
    collect_signature_clumps([&](const CLUMP& clump, POLY_BASE& outline) {
      // may_be_handwritten has to run before the flag is read, because it is what sets
      // long_stroke. Without a scribble nearby, only such long strokes are taken.
      return is_more_than_dot(outline) && may_be_handwritten(clump, outline) &&
             (has_scribble || outline.custom_flag(POLY_CUSTOM::long_stroke));
    });
  }

  // A large flourish is no clump but a drawing.
  bool collect_signature_outline(POLY_BASE& outline, I2BOX& reach, const CellMap& map) {
    const I2BOX& box = outline.box;
    if (box.width() <= unit_height() || box.height() <= unit_height() / 2) return false;
    if (!outline.flag(POLY_FLAGS::graphics) || outline.flag(POLY_FLAGS::in_clump) ||
        outline.custom_flag(POLY_CUSTOM::long_stroke)) {
      return false;
    }
    if (!box.overlaps(reach) || box.top > rule_y_) return false;
    // Keeps the rule itself, and other flat pieces of rules, out of the signature.
    if (outline.flag(POLY_FLAGS::rule_piece) && box.height() < unit_height()) return false;
    // Stands last because is_drawn_by_pen may set long_stroke, the flag that bars an outline
    // above. A smooth outline is judged by the map instead, and is not flagged.
    if (outline.shape_metric() == POLY_SHAPE::smooth ? is_text_like_drawing(outline, map) : !is_drawn_by_pen(outline)) {
      return false;
    }
    take(outline);
    // Unlike a clump's, this box joins whole and can carry the area below the rule. Clumps that
    // start below the rule are still refused by their top.
    area_ |= box;
    reach |= box;
    return true;
  }

  POLY_REGN& block_;
  I2BOX area_;
  int rule_y_;
  SignatureStrokes strokes_;
};

}  // namespace

// The bottom of `seed` is taken as the height of the rule, and the seed itself as the first area
// to search.
SignatureStrokes collect_signature_strokes(POLY_REGN& block, const CellMap& map, const I2BOX& seed) {
  return StrokeCollector(block, seed).collect(map);
}

}  // namespace zelk
