/*
 * Supplies real print as a whole page, as separate marks and as pages ready for the engine. The
 * sample is read, made bilevel and cut up once, on first use, and kept for later runs, so the
 * references stay valid until the process exits.
 */
#include "fuzz/print.h"

#include "fuzz/files.h"
#include "host/image/components.h"
#include "host/image/image_ops.h"
#include "host/page/page_loader.h"
#include "host/page/preparation/image_file.h"

namespace zelk::fuzz {

const CImage& sample_print() {
  constexpr int mid_grey = 128;
  static const CImage print = ImageCutThreshold(ImageFile(source_path("samples/page.png")).read_page(0), mid_grey);
  return print;
}

const std::vector<CImage>& sample_glyphs() {
  static const std::vector<CImage> glyphs = [] {
    std::vector<CImage> cut;
    for (const Component& mark : Components(sample_print())) cut.emplace_back().GetImageArea(sample_print(), &mark.box);
    return cut;
  }();
  return glyphs;
}

const std::vector<PIXELS>& trial_glyphs() {
  constexpr std::size_t count = 16;
  static const std::vector<PIXELS> glyphs = [] {
    std::vector<PIXELS> picked(count);
    // Takes marks at even steps through the list: of 160, numbers 0, 10, 20 and so on to 150. The
    // sample must have at least one mark.
    for (std::size_t index = 0; index < count; ++index)
      picked[index].assign(CImage(sample_glyphs()[index * sample_glyphs().size() / count]));
    return picked;
  }();
  return glyphs;
}

std::unique_ptr<CPage> page_of_few_words() {
  constexpr tagRECT words{140, 405, 625, 462};
  CImage picture;
  picture.GetImageArea(sample_print(), &words);
  return unprepared_page(picture);
}

std::unique_ptr<CPage> unprepared_page(const CImage& bilevel) {
  PreparedPage prepared;
  prepared.bilevel = bilevel;
  prepared.input_size = bilevel.size();
  return make_page(std::move(prepared));
}

}  // namespace zelk::fuzz
