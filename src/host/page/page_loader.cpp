// From a prepared picture to a page.
#include "host/page/page_loader.h"

#include <cmath>

namespace zelk {

std::unique_ptr<CPage> make_page(PreparedPage prepared) {
  auto page = std::make_unique<CPage>();
  // One image object serves several indices: bilevel and recognition, and preprocessed too when
  // there is no shaded picture. A change made through one index shows at the others.
  const auto bilevel = std::make_shared<CImage>(std::move(prepared.bilevel));
  page->Attach(IMAGEINDEX::bilevel, bilevel);
  page->Attach(IMAGEINDEX::recognition, bilevel);
  page->Attach(IMAGEINDEX::preprocessed,
               prepared.shaded.empty() ? bilevel : std::make_shared<CImage>(std::move(prepared.shaded)));
  if (!prepared.noise_map.empty()) page->SetNoiseMap(std::make_shared<CImage>(std::move(prepared.noise_map)));
  // Reads the preprocessed image without a null check, so it has to follow the Attach calls.
  page->SetPageFlag(PageFlag::own_colours, page->GetImage(IMAGEINDEX::preprocessed)->bits_per_pixel() == 24);
  if (prepared.dot_matrix) page->SetDetectedFM(FILLINGMETHOD::dot_matrix);
  page->SetSmallPrint(prepared.small_print);
  page->set_letter_boxes(std::move(prepared.letter_boxes));
  constexpr int per_thousand = 1000;
  // A slope of 0.012 is stored as 12.
  page->SetSlope(static_cast<int>(std::lround(prepared.slope * per_thousand)));
  const PageTransform& back = prepared.to_input;
  // Puts the offsets at m[6] and m[7], so x becomes x * xx + y * xy + dx.
  page->SetOriginalFrame(prepared.input_size, {back.xx, back.yx, 0, back.xy, back.yy, 0, back.dx, back.dy, 1});
  return page;
}

}  // namespace zelk
