#include "host/page/preparation/page_shape.h"

#include <cmath>
#include <utility>

#include "host/image/components.h"
#include "host/image/image_ops.h"
#include "host/page/preparation/page_scale.h"
#include "host/page/preparation/straighten.h"

namespace zelk {
namespace {

CImage turned(const CImage& image, IMG_ROTATE turn) {
  CImage result;
  result.RotateImageArea(image, nullptr, turn);
  return result;
}

PageTransform turning(ImageSize size, IMG_ROTATE turn) {
  const double width = size.width;
  const double height = size.height;
  if (turn == IMG_ROTATE::right) return {0, -1, height, 1, 0, 0};
  if (turn == IMG_ROTATE::left) return {0, 1, 0, -1, 0, width};
  return {-1, 0, width, 0, -1, height};
}

}  // namespace

void PageShape::resize(CImage& page, ImageSize size) {
  if (size == page.size()) return;
  const PageTransform scaling{.xx = static_cast<double>(size.width) / page.width(),
                              .yy = static_cast<double>(size.height) / page.height()};
  resample(page, scaling, [size](const CImage& image) { return scale_smoothly(image, size); });
}

void PageShape::turn(CImage& page, IMG_ROTATE turn) {
  remember(turning(page.size(), turn), [turn](const CImage& image) { return turned(image, turn); });
  page = turned(page, turn);
}

void PageShape::straighten(CImage& page, double slope) {
  constexpr int max_letter_in_heights = 4;
  const Straightening plan(page.size(), slope);
  const auto level = [plan](const CImage& image) { return straightened(image, plan); };
  if (page.bits_per_pixel() == 1 && std::abs(slope) <= steepest_slope_for_moving) {
    page = straighten_by_moving(Components(page), plan, max_letter_in_heights * usual_text_height);
    remember(plan.to_straight, level);
  } else {
    resample(page, plan.to_straight, level);
  }
}

CImage PageShape::reshaped(CImage picture) const {
  if (picture.empty()) return picture;
  for (const Change& change : changes_) picture = change(picture);
  return picture;
}

void PageShape::resample(CImage& page, const PageTransform& transform, const Change& change) {
  if (page.bits_per_pixel() == 1) page = ImgConvert1to8LUT(page, {255, 0});
  page = change(page);
  remember(transform, change);
}

void PageShape::remember(const PageTransform& transform, const Change& change) {
  from_input_ = from_input_.then(transform);
  changes_.push_back(change);
}

}  // namespace zelk
