// Makes of a prepared picture the page that the engine works on.
#pragma once

#include <memory>

#include "host/page/page.h"
#include "host/page/preparation/prepared_page.h"

namespace zelk {

// The page has its preprocessed, bilevel and recognition image, and knows the way back to the input's pixels.
std::unique_ptr<CPage> make_page(PreparedPage prepared);

}  // namespace zelk
