// Poppler's own rasteriser does the drawing; this only watches it, and keeps it from resampling a scan.
#include "pdf/page_renderer.h"

#include <splash/Splash.h>
#include <splash/SplashBitmap.h>
#include <splash/SplashFont.h>
#include <splash/SplashGlyphBitmap.h>

#include <cstring>

#include "host/page/pdf_info.h"

namespace zelk::pdf {
namespace {

SplashColor white_paper = {255, 255, 255};
// In bytes. Rows are rounded up to a multiple of it: 5 pixels in colour need 15 bytes but take 16,
// so picture() copies row by row.
constexpr int row_padding = 4;
// In pixels. A watermark has larger ones, and lies under the text.
constexpr int max_text_letter = standard_dpi / 2;

// Lighter than any threshold takes for ink, so that the box holds all of the binarised letter.
constexpr int min_ink_coverage = 48;

// Narrows each row from both ends: coverages 0, 30, 90, 200, 10 give left 2 and right 4. Without
// antialiasing the data is packed bits, and the whole bitmap is taken.
tagRECT inked_part(const SplashGlyphBitmap& glyph) {
  if (!glyph.aa) return {0, 0, glyph.w, glyph.h};
  tagRECT ink;
  for (int y = 0; y < glyph.h; ++y) {
    const unsigned char* row = glyph.data + std::ptrdiff_t{y} * glyph.w;
    int left = 0;
    int right = glyph.w;
    while (left < right && row[left] < min_ink_coverage) ++left;
    while (left < right && row[right - 1] < min_ink_coverage) --right;
    ink |= {left, y, right, y + 1};
  }
  return ink;
}

// A ligature counts as its first letter.
char16_t code_of(const Unicode* text, int length) {
  // Also stands for spaces, control characters and codes too large for one char16_t. It lies far
  // above 'z', so drawChar does not count these as blank letters.
  constexpr char16_t unknown = 0xFFFD;
  return text && length > 0 && text[0] > u' ' && text[0] < unknown ? static_cast<char16_t>(text[0]) : unknown;
}

// Poppler spreads an image over every pixel that it touches, which makes a scan one pixel larger and blurs all of it.
// While this lives, an image of about its own size is placed so that it touches exactly its own number of pixels.
class PixelForPixel {
 public:
  PixelForPixel(GfxState& state, ImageSize own_size) : state_(state) {
    constexpr double tolerance = 1;
    constexpr double inset = 0.25;
    // Saved before the early return, since the destructor sets the matrix back in either case.
    std::copy_n(&state.getCTM()[0], matrix_.size(), matrix_.begin());
    const Extent extent = image_extent(state);
    const auto [width, height] = size_on_device(state, own_size);
    if (!(std::abs(extent.width() - width) < tolerance && std::abs(extent.height() - height) < tolerance)) return;
    // A scan 100 pixels wide that spans 10.3 to 110.7 is scaled by 99.5 / 100.4 and moved to
    // 10.25. It then ends at 109.75 and touches pixels 10 to 109, exactly 100.
    const double x = (width - 2 * inset) / extent.width();
    const double y = (height - 2 * inset) / extent.height();
    const auto [a, b, c, d, e, f] = matrix_;
    state.setCTM(a * x, b * y, c * x, d * y, std::round(extent.left) + inset + (e - extent.left) * x,
                 std::round(extent.top) + inset + (f - extent.top) * y);
  }
  PixelForPixel(const PixelForPixel&) = delete;
  PixelForPixel& operator=(const PixelForPixel&) = delete;
  ~PixelForPixel() {
    const auto [a, b, c, d, e, f] = matrix_;
    state_.setCTM(a, b, c, d, e, f);
  }

 private:
  GfxState& state_;
  std::array<double, 6> matrix_;
};

}  // namespace

PageRenderer::PageRenderer(PDFDoc& document, bool in_colour)
    : SplashOutputDev(in_colour ? splashModeRGB8 : splashModeMono8, row_padding, /*reverseVideo=*/false, white_paper) {
  setFontAntialias(true);
  setVectorAntialias(true);
  startDoc(&document);
}

CImage PageRenderer::picture() {
  SplashBitmap* drawn = getBitmap();
  if (!drawn || !drawn->getDataPtr()) return {};
  const int channels = drawn->getMode() == splashModeRGB8 ? 3 : 1;
  CImage image({drawn->getWidth(), drawn->getHeight()}, {}, 8 * channels);
  for (int y = 0; y < image.height(); ++y) {
    std::memcpy(image.row(y), drawn->getDataPtr() + std::ptrdiff_t{y} * drawn->getRowSize(), image.width() * channels);
  }
  return image;
}

void PageRenderer::note_lettering(const SplashGlyphBitmap& glyph, tagPOINT corner) {
  const tagRECT box = on_page({corner.x, corner.y, corner.x + glyph.w, corner.y + glyph.h});
  if (std::max(glyph.w, glyph.h) > max_text_letter) return;
  if (lettering_.empty()) lettering_ = CImage(page_size_, {}, 8);
  // The box may reach beyond the page, so the glyph's rows and columns are counted from it and not
  // from the visible part.
  const tagRECT visible = box & lettering_.bounds();
  const int row_size = glyph.aa ? glyph.w : (glyph.w + 7) / 8;
  for (int y = visible.top; y < visible.bottom; ++y) {
    const unsigned char* row = glyph.data + std::ptrdiff_t{y - box.top} * row_size;
    std::uint8_t* covered = lettering_.row(y);
    for (int x = visible.left; x < visible.right; ++x) {
      const int column = x - box.left;
      // Without antialiasing a byte holds eight pixels, the leftmost in its highest bit: column 10
      // is in byte 1, shifted left by 2.
      const int coverage = glyph.aa ? row[column] : (row[column / 8] << column % 8 & 0x80) != 0 ? 255 : 0;
      covered[x] = std::max(covered[x], static_cast<std::uint8_t>(coverage));
    }
  }
}

// The glyph has just been drawn, so it comes from the font's cache. Nothing when the font has no shape for it.
std::optional<tagRECT> PageRenderer::ink_of(CharCode code, PagePoint origin, bool is_filled) {
  const int x = to_pixel(std::floor(origin.x));
  const int y = to_pixel(std::floor(origin.y));
  const auto fraction = [](double rest) {
    // Once to_pixel has capped a far-off coordinate, the rest can be of any size; the clamp keeps
    // it a valid step.
    return std::clamp(to_pixel(rest * splashFontFraction), 0, splashFontFraction - 1);
  };
  SplashGlyphBitmap glyph;
  SplashClipResult clipped = splashClipAllOutside;
  if (!getCurrentFont()->getGlyph(static_cast<int>(code), fraction(origin.x - x), fraction(origin.y - y), &glyph, x, y,
                                  getSplash()->getClip(), &clipped)) {
    return std::nullopt;
  }
  // A glyph wholly outside the clip gives an empty box rather than nothing, so drawChar drops it
  // without counting it as blank.
  if (clipped != splashClipAllOutside && is_filled) note_lettering(glyph, {x - glyph.x, y - glyph.y});
  const tagRECT ink = clipped == splashClipAllOutside ? tagRECT{} : inked_part(glyph).moved(x - glyph.x, y - glyph.y);
  // Freed only now, as inked_part still reads the data.
  if (glyph.freeData) gfree(glyph.data);
  return ink;
}

void PageRenderer::drawChar(GfxState* state, double x, double y, double dx, double dy, double origin_x, double origin_y,
                            CharCode code, int byte_count, const Unicode* text, int length) {
  // Drawing comes first: it brings the current font up to date and puts the glyph in the cache for
  // ink_of.
  SplashOutputDev::drawChar(state, x, y, dx, dy, origin_x, origin_y, code, byte_count, text, length);
  if (state->getRender() == invisible_text || state->getFillOpacity() == 0 || !getCurrentFont()) return;
  // Even rendering modes fill the letter. One that is only outlined still gets its box, but leaves
  // no trace in lettering_.
  const std::optional<tagRECT> ink =
      ink_of(code, on_device(*state, x - origin_x, y - origin_y), (state->getRender() & 1) == 0);
  const char16_t letter = code_of(text, length);
  blank_letter_count_ += !ink && letter <= u'z';
  // The list can grow to one more than max_pdf_letters, so a larger size than the limit shows that
  // the page exceeds it.
  if (ink && !ink->is_empty() && glyphs_.size() <= max_pdf_letters)
    glyphs_.push_back({on_page(*ink), letter, marks_.current(), turn_of_text(*state)});
}

void PageRenderer::drawImage(GfxState* state, Object* ref, Stream* data, int width, int height, GfxImageColorMap* map,
                             bool interpolate, const int* masked_colours, bool is_inline) {
  // Inside a group nothing is erased, since the group may yet be blended with what is below.
  // Glyphs that are partly covered stay.
  if (hides_what_is_below(*state, masked_colours) && group_corners_.size() == 1) {
    const tagRECT covered = (image_extent(*state) & clip_extent(*state)).pixels();
    std::erase_if(glyphs_, [&](const Glyph& glyph) { return covered.contains(glyph.box); });
  }
  // Has to live until the image is drawn, and comes after image_extent, which needs the unchanged
  // matrix.
  const PixelForPixel placement(*state, {width, height});
  SplashOutputDev::drawImage(state, ref, data, width, height, map, interpolate, masked_colours, is_inline);
}

void PageRenderer::drawImageMask(GfxState* state, Object* ref, Stream* data, int width, int height, bool invert,
                                 bool interpolate, bool is_inline) {
  const PixelForPixel placement(*state, {width, height});
  SplashOutputDev::drawImageMask(state, ref, data, width, height, invert, interpolate, is_inline);
}

void PageRenderer::beginTransparencyGroup(GfxState* state, const double* box, GfxColorSpace* blending, bool isolated,
                                          bool knockout, bool for_soft_mask) {
  // The base class moves the origin to the corner of the group's bitmap, so the shift of (0, 0) is
  // that corner. From (50, 700) to (20, 600) it is (30, 100), which is added to the enclosing
  // group's corner.
  const PagePoint before = on_device(*state, 0, 0);
  SplashOutputDev::beginTransparencyGroup(state, box, blending, isolated, knockout, for_soft_mask);
  const PagePoint after = on_device(*state, 0, 0);
  const tagPOINT outer = group_corners_.back();
  group_corners_.push_back(
      {to_pixel(outer.x + std::round(before.x - after.x)), to_pixel(outer.y + std::round(before.y - after.y))});
}

void PageRenderer::endTransparencyGroup(GfxState* state) {
  SplashOutputDev::endTransparencyGroup(state);
  // The first entry is the page itself and stays even if ends outnumber begins, as on_page reads
  // the last one.
  if (group_corners_.size() > 1) group_corners_.pop_back();
}

}  // namespace zelk::pdf
