// Traces and pictures of page decomposition, each behind its switch. None of them changes anything.
#pragma once

#include <memory>
#include <source_location>
#include <string_view>

#include "engine/geometry/outline/outline_node.h"
#include "engine/layout/records/cell_map.h"
#include "host/services/debug_window.h"

namespace zelk {

class CPage;
struct DecompRequest;

// Logs the caller's position while decomposition is being traced.
void trace_point(std::source_location where = std::source_location::current());
// Lets a debugger stop between the step that is done and the next.
void decomp_break(int level, const char* done, const char* next);

// Holds the page image while a page is decomposed, and shows its tree before and after.
class DecompDisplay {
 public:
  explicit DecompDisplay(const DecompRequest& request);
  DecompDisplay(const DecompDisplay&) = delete;
  DecompDisplay& operator=(const DecompDisplay&) = delete;
  ~DecompDisplay();

 private:
  const DecompRequest& request_;
};

// What show_outline_kinds shows, while the MRC layers are being saved.
void show_layer_outlines(const PIXELS& image, const POLY_BASE_LIST& tree);
void show_smoothness(const PIXELS& image, const POLY_BASE_LIST& tree);
void show_pdf_letters(const PIXELS& image, const CPage& page);
// Saves the tree and logs its size.
void report_traced_outlines(POLY_BASE_LIST& tree);
void dump_map(std::string_view title, const CellMap& map);

}  // namespace zelk
