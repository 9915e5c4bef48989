/*
 * Collects the horizontal lines once and passes the same list through each step, which records in
 * it what a line was found to be. Table rules are claimed first, then underlines, and leaders are
 * sought last among what remains. Without a tree the list is empty, but runs of dots are still
 * examined.
 */
#include "engine/postprocess/underlines/stage.h"

#include "engine/postprocess/underlines/steps.h"
#include "host/services/log.h"

namespace zelk {

void find_underlines_and_leaders(CPage& page, const PIXELS& image, const POLY_BASE_LIST* tree,
                                 UnderlineOptions options) {
  std::vector<HLINE_REC> lines;
  if (tree) lines = collect_horizontal_rule_lines(*tree, options.palette_page);
  const auto show = [&](const char* title) { show_leader_window(image, lines, page, title); };

  // Must come before the splitters, which claim a rule's partner along with it.
  pair_double_lines(lines);
  show("Original letters and lines");
  apply_table_splitters(page, lines);
  show("After finding splitters");

  log_message(LogLevel::trace, "find_underlines...\n");
  assign_underlines(page, lines, options);
  log_message(LogLevel::trace, "ok find_underlines\n");
  show("After finding underlines");

  log_message(LogLevel::trace, "Find leaders...\n");
  find_leader_lines(page, lines, options.textual_pdf);
  show("After finding leader lines");
  leaders_from_dot_runs(page);
  log_message(LogLevel::trace, "All leaders found.\n");
  show("Final leaders and underlines");
}

}  // namespace zelk
