// The line cutter: finds the straight strokes of an outline and cuts them out of the characters that they touch.
//
// After find_lines, each pair of partners is tidied (cleanup_line_membership, match_ends and
// remove_overlapping_segments on both, improve_touching_characters if wanted, last remove_out_of_order_segments on the
// first) and made into a ruling line (repair_underline, convert_line_list). extract_non_ul_outlines then closes what is
// left of the outline.
#pragma once

#include <memory>

#include "engine/geometry/region/rule_line.h"
#include "engine/layout/rules/cutter/band_skew.h"
#include "engine/layout/rules/cutter/crossing_line.h"
#include "engine/layout/rules/cutter/touchline_tunables.h"

namespace zelk {

class LINE_CHOP {
 public:
  LINE_CHOP() = default;
  explicit LINE_CHOP(const PIXELS& page) { setup(page); }

  // The image must outlive the cutter.
  void setup(const PIXELS& page);
  const PIXELS& image() const { return *image_; }
  int x_resolution() const;
  int y_resolution() const;

  // Fills the empty `lines` with valid lines longer than `min_length`, each with a partner. The others go to `rejected`
  // if that is given. The segments point to the outline and its holes.
  void find_lines(POLY_STEP& outline, int min_length, CrossingLines& lines, CrossingLines* rejected = nullptr,
                  const THR_PARAM& limits = {});

  // Drops segments that lie off the line, finds those that were missed in its gaps, and joins neighbours.
  void cleanup_line_membership(int direction, CROSSING_LINE& line, POLY_STEP& outline) const;
  // Shortens the line or its partner so that the line starts where the partner ends.
  static void match_ends(int direction, CROSSING_LINE& line);
  void remove_overlapping_segments(CROSSING_LINE& line, int direction) const;
  // Moves segment ends so that the cut spares characters. `direction` is that of `line`. May leave both lines empty.
  void improve_touching_characters(int direction, const POLY_STEP& outline, CROSSING_LINE& line,
                                   CROSSING_LINE& partner) const;
  // Settles overlaps along the chain code. Afterwards `line` holds the partner's segments too.
  static void remove_out_of_order_segments(CROSSING_LINE& line);

  // Puts the outline of the bare stroke at the front of `bars`. `step` is the direction of `line`. False when an edge
  // has no segment left or a gap between segments is not ink.
  bool repair_underline(const POLY_STEP& outline, CROSSING_LINE& line, CROSSING_LINE& partner, I2COORD step,
                        POLY_BASE_LIST& bars) const;
  // A ruling line that points to the bars and marks them. Null without bars, or if too thick or too steep.
  static std::unique_ptr<RULE_LINE> convert_line_list(const CROSSING_LINE& line, const CROSSING_LINE& partner,
                                                      POLY_BASE_LIST& bars);
  // Puts what is left of the outline without the strokes of `lines` at the front of `made`. The holes that the strokes
  // bordered move to `dead`; segments go on pointing to them.
  void extract_non_ul_outlines(CROSSING_LINE_LIST& lines, I2COORD step, POLY_STEP& outline, POLY_BASE_LIST& dead,
                               POLY_BASE_LIST& made) const;

  // A quarter turn of the outline, its holes and a pair of its edges, within a page of the size `frame`.
  static void rotate_right(I2COORD frame, POLY_STEP& outline, CROSSING_LINE& line, CROSSING_LINE& partner);

  // Looks like the grid of a table. `sides` is the count from POLY_STEP::check_box_shape.
  bool check_grid_shape(const POLY_STEP& outline, int sides) const;
  // The summed length of its long horizontal and vertical runs.
  int orthogonal_contour_length(const POLY_STEP& outline) const;

 private:
  const PIXELS* image_ = nullptr;
  BandSkew skew_;                 // Of the outline last searched.
  double run_tolerance_ = 0;      // How far a horizontal run may wander.
  double cluster_tolerance_ = 0;  // How far apart the segments of one line may lie.
};

}  // namespace zelk
