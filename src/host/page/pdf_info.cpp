// Checks the content of a PDF page, which comes from outside, and brings it into the page's own pixels.
#include "host/page/pdf_info.h"

#include <algorithm>
#include <utility>

namespace zelk {

struct PdfInfo {
  PDFATTRIBS attributes;
  std::vector<PDFTAG> tags;
  std::vector<PDBITMAP> bitmaps;
};

namespace {

bool is_sound_tag(const PDFTAG& tag) {
  using enum PDFTAG::Kind;
  return tag.identity != 0 &&
         (tag.kind == paragraph || tag.kind == table || tag.kind == container_table || tag.kind == figure);
}

// Answers null for acceptable content, else the text for the error. The sizes are tested first,
// which bounds the work of the walks over tags and letters.
const char* fault_of(const PdfContent& content) {
  if (content.letters.size() > max_pdf_letters) return "too many letters";
  if (content.tags.size() > max_pdf_tags) return "too many tags";
  if (std::max({content.bitmaps.size(), content.graphics.size(), content.text_areas.size()}) > max_pdf_areas) {
    return "too many areas";
  }
  if (!std::ranges::all_of(content.tags, is_sound_tag)) return "a tag without identity or of an unknown kind";
  // With 3 tags, zones 0 to 3 pass and 4 is refused.
  const auto names_missing_tag = [&](const LETTER& letter) { return letter.zone > content.tags.size(); };
  return std::ranges::any_of(content.letters, names_missing_tag) ? "a letter of a missing tag" : nullptr;
}

// Unlike the rectangle's own operators, this survives any coordinates.
tagRECT cut_to(const tagRECT& rect, ImageSize size) {
  // A rectangle wholly outside collapses: in a width of 1000, edges 1200 and 1300 both become
  // 1000, and the result is the empty rectangle.
  const tagRECT cut{std::clamp(rect.left, 0, size.width), std::clamp(rect.top, 0, size.height),
                    std::clamp(rect.right, 0, size.width), std::clamp(rect.bottom, 0, size.height)};
  return cut.is_empty() ? tagRECT{} : cut;
}

// Cuts twice: first in the original's pixels, so that the transform gets only bounded coordinates,
// then in the bilevel image's, because transformed results are not clipped.
tagRECT on_page(const CPage& page, const tagRECT& rendered) {
  const tagRECT visible = cut_to(rendered, page.GetOriginalSize());
  return visible.is_empty() ? visible : cut_to(page.TransOr2Ocr(visible), GetImgSize(page, IMAGEINDEX::bilevel));
}

// The areas stay in the original's pixels, unlike the boxes of letters and tags.
std::vector<tagRECT> visible_areas(std::vector<tagRECT> areas, ImageSize size) {
  for (tagRECT& area : areas) area = cut_to(area, size);
  std::erase_if(areas, [](const tagRECT& area) { return area.is_empty(); });
  return areas;
}

// Only what a text layer can say is taken over: other fields of a letter index into its container.
std::shared_ptr<CLetterCont> text_layer(const CPage& page, std::span<const LETTER> given) {
  auto layer = std::make_shared<CLetterCont>();
  bool has_ink = false;
  for (const LETTER& source : given) {
    LETTER letter;
    // Spaces are kept without a box, while a letter with no visible part on the page is dropped.
    if (!source.is_space()) {
      const tagRECT box = on_page(page, source.rect());
      if (box.is_empty()) continue;
      letter.set_rect(box);
      has_ink = true;
    }
    letter.code = source.code;
    letter.zone = source.zone;
    letter.style = source.style;
    letter.ends = source.ends;
    letter.marks = source.marks & LetterMark::doubtful;
    layer->AddLetter(letter);
  }
  // A layer of nothing but spaces counts as no text layer, so isTextualPdf() then answers false.
  return has_ink ? layer : nullptr;
}

// The difference of two such corners still fits an I2COORD.
tagPOINT within_reach(tagPOINT corner) {
  // If max_coordinate were 32000, corners would be held between -4000 and 28000, and their
  // greatest difference would be 32000.
  constexpr int least = -max_coordinate / 8;
  constexpr int greatest = max_coordinate + least;
  return {std::clamp(corner.x, least, greatest), std::clamp(corner.y, least, greatest)};
}

}  // namespace

PDBITMAP PDBITMAP::upright(const tagRECT& rect) {
  return {{{{rect.left, rect.top}, {rect.right, rect.top}, {rect.right, rect.bottom}, {rect.left, rect.bottom}}}};
}

// Takes the extremes of x and y separately, so it also holds for a turned bitmap: corners (5,0),
// (10,5), (5,10), (0,5) give the box 0, 0, 10, 10.
tagRECT PDBITMAP::bounds() const {
  const auto [left, right] = std::ranges::minmax(corners, {}, &tagPOINT::x);
  const auto [top, bottom] = std::ranges::minmax(corners, {}, &tagPOINT::y);
  return {left.x, top.y, right.x, bottom.y};
}

// All checks come before the first change, so refused content leaves the page as it was. The
// original frame must be set beforehand, since the conversion of boxes and the clipping of areas
// rely on it.
RECERR attach_pdf_content(CPage& page, PdfContent content) {
  if (!page.GetImage(IMAGEINDEX::bilevel)) return kRecSetError(RECERR::no_image);
  if (const char* fault = fault_of(content)) return kRecSetError(RECERR::bad_parameter, fault);

  for (PDFTAG& tag : content.tags) {
    if (tag.box) tag.box = on_page(page, *tag.box);
    // A tag that is off the page loses its box but stays in the list, because the letters' zones
    // were checked against the number of tags.
    if (tag.box && tag.box->is_empty()) tag.box.reset();
  }
  // Bitmap corners are only limited here and remain in the original's pixels;
  // TransOr2Ocr_PDFINFO_BITMAPS converts them on request.
  for (PDBITMAP& bitmap : content.bitmaps) std::ranges::transform(bitmap.corners, bitmap.corners.begin(), within_reach);

  // Clears everything from an earlier call, including the tagged state, which returns to unknown.
  CPage::Pdf& pdf = page.pdf() = {};
  pdf.letters = text_layer(page, content.letters);
  pdf.text_areas = visible_areas(std::move(content.text_areas), page.GetOriginalSize());
  pdf.graphics = visible_areas(std::move(content.graphics), page.GetOriginalSize());
  // Counted after clipping. A page without visible graphics gets 0 here, not the -1 that stands
  // for graphics playing no part.
  pdf.graphics_mode = static_cast<int>(pdf.graphics.size());
  pdf.info =
      std::make_shared<PdfInfo>(PdfInfo{content.attributes, std::move(content.tags), std::move(content.bitmaps)});
  return RECERR::ok;
}

void take_underlines_from_text_layer(CPage& page) {
  if (!page.isTextualPdf()) return;
  // The underlined letters of the text layer are painted as filled boxes into a mask in the
  // bilevel image's frame. A recognised letter takes the style when its centre falls on one, so
  // the two readings need not match letter by letter. Underlines already set are kept.
  CImage underlined(GetImgSize(page, IMAGEINDEX::bilevel), {}, 1);
  for (const LETTER& letter : page.GetPdfLetters()->GetText()) {
    const tagRECT box = letter.rect();
    if (letter.style.has(LetterStyle::underlined)) underlined.nsW32_SetRect(&box);
  }
  for (LETTER& letter : page.GetText()) {
    const tagRECT box = letter.rect();
    if (!letter.is_space() && underlined.GetPixel(box.centre_x(), box.centre_y()) > 0) {
      letter.style.set(LetterStyle::underlined);
    }
  }
}

PDFATTRIBS ImfGetAttribsFromPdfInfo(const PdfInfo* info) { return info ? info->attributes : PDFATTRIBS{}; }

std::span<const PDFTAG> ImfGetTagsFromPdfInfo(const PdfInfo* info) {
  // The span looks into `info` and is valid only as long as that object lives.
  return info ? info->tags : std::span<const PDFTAG>{};
}

std::span<const PDBITMAP> ImfGetBitmapsFromPdfInfo(const PdfInfo* info) {
  return info ? info->bitmaps : std::span<const PDBITMAP>{};
}

std::vector<PDBITMAP> TransOr2Ocr_PDFINFO_BITMAPS(const CPage& page, std::span<const PDBITMAP> bitmaps) {
  std::vector<PDBITMAP> converted(bitmaps.begin(), bitmaps.end());
  for (PDBITMAP& bitmap : converted) {
    for (tagPOINT& corner : bitmap.corners) {
      // The corner travels as a rectangle of no size, whose transformed box is again a single
      // point, so left and top hold the result. The transform may carry it out of range, hence the
      // second limiting.
      const tagRECT point = page.TransOr2Ocr({corner.x, corner.y, corner.x, corner.y});
      corner = within_reach({point.left, point.top});
    }
  }
  return converted;
}

}  // namespace zelk
