// Measures the colours of the text and of what lies behind it.
#pragma once

namespace zelk {

class CImage;
class CPage;

// Colours the page's letters, zones and cells. `retain` is a value of sts_RetainColor; `background` may be null.
void Foreground_text_color(CPage& page, const CImage* background, int retain, bool text_only);

}  // namespace zelk
