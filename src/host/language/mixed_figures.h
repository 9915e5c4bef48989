// Figures that look like letters of a Greek or Cyrillic page.
#pragma once

#include "host/language/mixed_scripts.h"

namespace zelk {

// In many faces nothing but its company tells a 3 from the Cyrillic З, or an old-style 0 from an o.
void settle_mixed_figures(LANGUAGES language, const KnownWords& known, PrintedText& print);

}  // namespace zelk
