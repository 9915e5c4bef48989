// The place of the tables among the zones of a page.
#pragma once

#include <span>

#include "host/base/box.h"

namespace zelk {

class CPage;

// Tables are found before the page is laid out, so their zones come first. This moves each one that the user did not
// place to where its letters were read, and renumbers the zones of the letters. On a page without letters a table goes
// where it stands.
void move_tables_into_reading_order(CPage& page);

// Whether the user or the tags of a PDF page have put the zones in order.
bool has_given_order(const CPage& page);

// Puts all zones of a recognised page into reading order, unless that was given, with the notes beside running text
// after their paragraphs. What stands in a frame stays together.
void sort_zones_for_reading(CPage& page, std::span<const tagRECT> frames = {});

}  // namespace zelk
