// The host's share of finishing the forms of a page.
#pragma once

namespace zelk {

class CPage;

// Puts a ballot box into the text for each square that is to be ticked, in place of what was read there.
void ImgFormPostProcessCheckboxInfo(CPage& page);

// This host reads a form as one block of text, whose letters are in order and whose frames agree. So none of these
// changes the page.
inline void ImgFormSortFormZoneLetters(CPage&) {}
inline void ImgFormSynchFormZoneLettersBeginEnd(CPage&) {}
inline void ImgFormVoteBackgroundColorsWithFrames(CPage&) {}
inline void ImgFormAdjustConflictingFrames(CPage&) {}

}  // namespace zelk
