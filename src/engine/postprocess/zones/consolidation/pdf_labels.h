// The text layer of a PDF page includes the labels of charts and drawings, which belong to their graphic.
#pragma once

namespace zelk {

class PconZoneList;

// Judges graphics the small text zones that graphics hem in.
void convert_pdf_text_near_graphics(PconZoneList& list);

}  // namespace zelk
