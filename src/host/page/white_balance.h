// Gives a page on tinted paper, or one photographed under warm light, the colours that it would have on white.
#pragma once

namespace zelk {

class CPage;

// Changes the colour picture and all colours that were measured on it. A page whose paper is white or dark stays.
void ImgPageAWBPostProcess(CPage& page);

}  // namespace zelk
