// On a screen, icons stand before the labels of its menus and on its buttons. Each is read as the characters that it
// resembles most: an envelope as "E)", a cart as "Q" or three lines as "=".
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

// Marks as noise the short words that stand apart from the text and look less like characters than the print of a
// clear page does. Worn pages stay as they are, for there this is no sign.
void mark_icons_as_noise(POLY_BASE_ILIST& regions);

}  // namespace zelk
