// A second look at the text zones, now that their letters are known.
#pragma once

#include "host/page/descriptor.h"

namespace zelk {

class CPage;

// Deletes the text zones that turn out to be noise, and retypes those that are graphics. Both lose their letters.
void ConsolidatePage(CPage& page, PageDescriptor descriptor);

}  // namespace zelk
