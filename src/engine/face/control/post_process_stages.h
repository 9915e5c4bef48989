// Finishes a page after recognition.
#pragma once

#include "host/services/errors.h"

namespace zelk {

class CPage;

struct PostProcessModes {
  // Any of these leaves out facing pages, the search for tables without rules, and the stages for forms.
  bool text_only = false;
  bool colour_only = false;  // measure text colours even without engine data; no bullets
  bool no_bullets = false;

  bool keep_zone_overlaps = false;

  bool any() const { return text_only || colour_only || no_bullets; }
};

// Releases the page's engine data unless it fails, or the MRC layers are to use them. A page without engine data goes
// through the stages that need none; one without a recognition image is left alone.
RECERR post_process_page(CPage& page, PostProcessModes modes);

}  // namespace zelk
