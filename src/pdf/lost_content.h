// Tells faults that cost a page something from slips of the program that wrote it.
#pragma once

#include <Page.h>

namespace zelk::pdf {

// Whether the file lacks any of the streams that draw the page.
bool lacks_contents(Page& page, XRef& objects);

// Lets the page be drawn to its end. Poppler stops at an operator that restores more graphics states than were saved,
// and draws nothing if one of the page's streams is missing. To be called before the document is asked for the page.
void complete_contents(XRef& objects, Ref page);

// Whether some of the page's placed objects are faulty, and all those are empty.
bool only_empty_objects_are_faulty(Page& page);

}  // namespace zelk::pdf
