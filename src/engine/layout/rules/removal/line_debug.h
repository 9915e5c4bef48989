// Debug pictures of the line search. Each does nothing unless its switch is on.
#pragma once

#include <memory>
#include <string_view>

#include "engine/geometry/region/region.h"
#include "engine/layout/rules/removal/search_context.h"
#include "engine/layout/rules/shapes/removal_acceptance.h"
#include "host/services/debug_window.h"

namespace zelk {

class LineWindows {
 public:
  explicit LineWindows(const PIXELS& page);

  void display_attempt(const POLY_BASE& outline) const;
  void display_rule_lines(const RULE_LINE_LIST& rules) const;
  void display_results(const POLY_BASE& outline, const RemovalResults& results) const;
  // The list around the walk, before or after the results go into it.
  void display_walk(std::string_view when, POLY_BASE_IT walk) const;
  void display_roughly_equal_outlines(const POLY_BASE& outline, const POLY_BASE& piece) const;
  void display_chopped_outlines(const POLY_BASE_LIST& outlines) const;

  void display_edge_pair(const POLY_BASE& outline, const CROSSING_LINE& line, const CROSSING_LINE& partner) const;
  void display_removal_step(int step, const POLY_BASE& outline, const CutPieces& cut,
                            const POLY_BASE_LIST& inside) const;
  void display_failed_cut(const POLY_BASE& outline, const CutPieces& cut) const;
  void display_finished_cut(const POLY_BASE_LIST& pieces, const RemovalResults& results);

  void display_table_edges(std::string_view title, const CrossingLines& accepted, const CrossingLines& rejected) const;
  void display_comb(const I2BOX& comb) const;
  void display_cells(const DLIST<POLY_REGN>& cells) const;

  void display_new_line(const RULE_LINE& line);
  void display_bridge_piece(const POLY_BASE& piece);
  void display_joined_line(const RULE_LINE& line);

 private:
  template <class... Layers>
  void show(std::string_view title, const Layers&... layers) const;

  const PIXELS& page_;
  // These two fill up during the whole search.
  std::unique_ptr<MANWIN> connections_;
  std::unique_ptr<MANWIN> underlines_;
};

}  // namespace zelk
