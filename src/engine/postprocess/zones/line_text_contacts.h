// How each ruling line of a recognised page lies to the other lines and to the text. A query for callers that lay out
// forms; the engine's own stages do not ask it.
#pragma once

#include <vector>

#include "host/base/flags.h"
#include "host/page/page.h"

namespace zelk {

enum class LineContact {
  joined_left,  // that end of a horizontal line meets a vertical line of the page
  joined_right,
  text_over_left,  // a horizontal line without joints runs just below text that covers that end
  text_over_right,
  inside_text,  // a short line within a text line: more likely a stroke of a letter than a rule
};
using LineContacts = Flags<LineContact>;

// One entry for each line of the page, which must have its bilevel image.
std::vector<LineContacts> analyse_line_text_contacts(const CPage& page);

}  // namespace zelk
