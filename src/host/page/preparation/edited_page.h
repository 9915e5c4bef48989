// A page as a cleaning step is given it.
#pragma once

#include "host/image/image.h"

namespace zelk {

// Free to look at. A step asks for `change()` only once it has found something to do. The page is then kept as it was,
// so that the change can be judged, and the many steps that find nothing cost no copy.
class EditedPage {
 public:
  // Implicit, so that a step can also be run on a mere image.
  EditedPage(CImage& page) : page_(&page) {}
  // `before` is empty, and stays so if nothing changes.
  EditedPage(CImage& page, CImage& before) : page_(&page), before_(&before) {}

  operator const CImage&() const { return *page_; }
  const CImage& operator*() const { return *page_; }
  const CImage* operator->() const { return page_; }

  CImage& change() {
    if (before_ && before_->empty()) *before_ = *page_;
    return *page_;
  }

  // Leaves paper there.
  void wipe(const tagRECT& area) { change().FillRect(&area, page_->bits_per_pixel() == 1 ? 0 : 255); }

 private:
  CImage* page_;
  CImage* before_ = nullptr;
};

}  // namespace zelk
