// Tells faults that cost a page something from slips of the program that wrote it.
#pragma once

#include <Page.h>

namespace zelk::pdf {

// Whether the file lacks any of the streams that draw the page.
bool lacks_contents(Page& page, XRef& objects);

// Whether some of the page's placed objects are faulty, and all those are empty.
bool only_empty_objects_are_faulty(Page& page);

}  // namespace zelk::pdf
