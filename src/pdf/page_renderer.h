// Draws a page, and notes the ink of each character on the way.
#pragma once

#include <PDFDoc.h>
#include <SplashOutputDev.h>
#include <splash/SplashGlyphBitmap.h>

#include <optional>
#include <vector>

#include "pdf/device_space.h"
#include "pdf/glyph.h"

namespace zelk::pdf {

class PageRenderer : public SplashOutputDev {
 public:
  PageRenderer(PDFDoc& document, bool in_colour);

  // After the page has been displayed: grey or colour, without a resolution. Empty when there was no memory for it.
  CImage picture();
  // In the order of drawing, without those that an image has covered.
  std::vector<Glyph>& glyphs() { return glyphs_; }
  // Of the page's size, or empty when it has none: how far each pixel is covered by letters, from 0 to 255.
  // Those of the size of a watermark are left out.
  const CImage& lettering() const { return lettering_; }
  // The letters for which their font had no shape.
  std::size_t blank_letter_count() const { return blank_letter_count_; }

  void startPage(int number, GfxState* state, XRef* objects) override {
    SplashOutputDev::startPage(number, state, objects);
    page_size_ = {getBitmapWidth(), getBitmapHeight()};
  }
  void beginMarkedContent(const char* name, Dict* properties) override { marks_.begin(name, properties); }
  void endMarkedContent(GfxState*) override { marks_.end(); }
  void drawChar(GfxState* state, double x, double y, double dx, double dy, double origin_x, double origin_y,
                CharCode code, int byte_count, const Unicode* text, int length) override;
  void drawImage(GfxState* state, Object* ref, Stream* data, int width, int height, GfxImageColorMap* map,
                 bool interpolate, const int* masked_colours, bool is_inline) override;
  void drawImageMask(GfxState* state, Object* ref, Stream* data, int width, int height, bool invert, bool interpolate,
                     bool is_inline) override;
  void beginTransparencyGroup(GfxState* state, const double* box, GfxColorSpace* blending, bool isolated, bool knockout,
                              bool for_soft_mask) override;
  void endTransparencyGroup(GfxState* state) override;

 private:
  std::optional<tagRECT> ink_of(CharCode code, PagePoint origin, bool is_filled);
  void note_lettering(const SplashGlyphBitmap& glyph, tagPOINT corner);
  tagRECT on_page(const tagRECT& rect) const { return rect.moved(group_corners_.back().x, group_corners_.back().y); }

  MarkStack marks_;
  std::vector<Glyph> glyphs_;
  ImageSize page_size_;
  CImage lettering_;
  std::size_t blank_letter_count_ = 0;
  // A transparency group is drawn on a bitmap of its own; these are the corners of the open ones, on the page.
  std::vector<tagPOINT> group_corners_{{0, 0}};
};

}  // namespace zelk::pdf
