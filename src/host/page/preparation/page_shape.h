// Scales, turns and straightens a page, and remembers how.
#pragma once

#include <functional>
#include <vector>

#include "host/image/image.h"
#include "host/image/resample.h"

namespace zelk {

class PageShape {
 public:
  // From the first page's pixels to those of the page as it is now.
  const PageTransform& from_input() const { return from_input_; }

  // A bilevel page becomes grey if it has to be resampled.
  void resize(CImage& page, ImageSize size);
  void turn(CImage& page, IMG_ROTATE turn);
  // Levels text lines of the given dy/dx.
  void straighten(CImage& page, double slope);

  // Does all that to another picture of the input, which may be empty. That one is needed only in the end, and would
  // take memory for nothing until then.
  CImage reshaped(CImage picture) const;

 private:
  using Change = std::function<CImage(const CImage&)>;

  void resample(CImage& page, const PageTransform& transform, const Change& change);
  void remember(const PageTransform& transform, const Change& change);

  PageTransform from_input_;
  std::vector<Change> changes_;
};

}  // namespace zelk
