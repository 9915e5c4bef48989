// The page that a pass of blocking works on, and how it is to do so.
#pragma once

#include "engine/geometry/outline/outline_node.h"
#include "engine/run/parse_flags.h"
#include "host/base/threshold.h"
#include "host/image/colour.h"

namespace zelk {

class BK_WORD;
class CLASSAPI;
class PIXELS;

// 0 leaves touching characters uncut.
inline INT_THRESHOLD blocking_run_vectchop{"blocking_run_vectchop", 1};

enum class IMAGE_ROTATION_DEGREE { automatic = 0, upright = 3 };

// What a pass works on.
struct BlockingPage {
  PIXELS& image;
  CLASSAPI* classifier;  // may be null
  POLY_BASE_LIST& region_tree;
  POLY_BASE_ILIST& text_regions;
  POLY_BASE_ILIST& other_regions;
  DLIST<BK_WORD>& words;         // receives the words that show the heights of the page's text
  POLY_BASE_LIST& page_regions;  // receives margins and frames
  const Palette* palette;        // may be null
  float& skew;                   // measured while the lines are made
};

struct BlockingOptions {
  ParseFlags parse_flags;
  IMAGE_ROTATION_DEGREE rotation = IMAGE_ROTATION_DEGREE::upright;
  bool colour_parse = false;  // the regions come from a palette page
  bool textual_pdf = false;
  bool table_text_apart = false;
  bool vertical = false;  // the pass on the turned page
  int legal_pleading = 0;
  int max_line_count = 0;
};

}  // namespace zelk
