// How the letters of a page were put on the paper.
#include "host/page/other_engines.h"
#include "host/page/preparation/dot_matrix.h"

namespace zelk {

RECERR DotTypeDetection(const CPage& page, FILLINGMETHOD& method) {
  const CImage* image = ImgGetImg(page, IMAGEINDEX::original);
  const bool dotted = image && image->bits_per_pixel() == 1 && with_dots_joined(*image, Components(*image));
  method = dotted ? FILLINGMETHOD::dot_matrix : FILLINGMETHOD::print;
  return RECERR::ok;
}

}  // namespace zelk
