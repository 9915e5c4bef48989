// Page decomposition: from a page image to regions of text and of other things.
#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "engine/geometry/outline/outline_node.h"
#include "engine/run/parse_flags.h"

namespace zelk {

class CLASSAPI;
class CROSSING_LINE;
class PIXELS;

struct DecompRequest {
  PIXELS& image;         // bilevel, or the indices of a palette page
  POLY_BASE_LIST& tree;  // gets a page region when it is empty
  POLY_BASE_ILIST& text_regions;
  POLY_BASE_ILIST& other_regions;
  std::array<DLIST<CROSSING_LINE>, 4>& crossing_lines;  // by direction
  POLY_BASE_LIST* signature_regions = nullptr;          // needed with find_signatures
  PIXELS* noise_map = nullptr;
  int noise_map_scale = 1;                  // page pixels for each of its own
  std::span<std::uint8_t> colour_map = {};  // from the colour parse, a byte for each page cell; may be empty
  CLASSAPI* classifier = nullptr;
  ParseFlags parse_flags = {};
  bool dot_matrix = false;  // judge the shape of small outlines too
  bool palette_page = false;
  bool table_text_apart = false;
  bool prepared_tree = false;  // the tree holds its outlines already, and its clumps are marked
  bool find_signatures = false;
  bool test_noise = false;
  int (*callback)(tagRECT*, int, int, int, void*) = nullptr;
  void* callback_context = nullptr;
};

// A page that is too noisy has lost its outlines again; the caller may clean the image and try once more.
enum class DecompResult { done, too_noisy };

DecompResult real_text_decomp_image(const DecompRequest& request);

// Zone location calls decomposition through this, so a host may put its own in.
extern "C" decltype(&real_text_decomp_image) text_decomp_image;

}  // namespace zelk
