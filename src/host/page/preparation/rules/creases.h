// The folds of a sheet, and the streaks of a fax or a dirty scanner.
#pragma once

#include "host/page/preparation/edited_page.h"

namespace zelk {

// Wipes each thin line that runs straight from one edge of the page to the other through letters, and leaves these
// whole. True if there were any.
bool wipe_creases(EditedPage page, int text_height);

}  // namespace zelk
