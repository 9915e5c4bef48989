// The host's share of finishing a page, where that means forms and photographs. This host knows no form fields and
// leaves colours as they are, so none of these changes the page.
#pragma once

namespace zelk {

class CPage;

inline void ImgFormPostProcessCheckboxInfo(CPage&) {}
inline void ImgFormSortFormZoneLetters(CPage&) {}
inline void ImgFormSynchFormZoneLettersBeginEnd(CPage&) {}
inline void ImgFormVoteBackgroundColorsWithFrames(CPage&) {}
inline void ImgFormAdjustConflictingFrames(CPage&) {}
inline void ImgPageAWBPostProcess(CPage&) {}

}  // namespace zelk
