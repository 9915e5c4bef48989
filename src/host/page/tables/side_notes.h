// Notes beside running text: the names in the minutes of a meeting, or the years in a curriculum vitae.
#pragma once

namespace zelk {

class CPage;

// Layout joins the paragraphs of a recognised page to one zone and their notes to another, so that nobody could tell
// which belongs to which. This cuts both wherever a paragraph has a note. The new zones come last.
void part_paragraphs_with_notes(CPage& page);

}  // namespace zelk
