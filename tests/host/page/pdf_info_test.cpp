/*
 * Attaches PDF content to a page that was enlarged after rendering, and reads it back. Letters and
 * tag boxes must come back in the page's present pixels, bitmaps and graphics in those of the
 * rendering, and content that contradicts itself must leave the page without any.
 */
#include "host/page/pdf_info.h"

#include <gtest/gtest.h>

#include <limits>

namespace zelk {
namespace {

// Rendered at 100 x 50, and enlarged twofold since.
CPage enlarged_pdf_page() {
  CPage page;
  page.Attach(IMAGEINDEX::bilevel, std::make_shared<CImage>(ImageSize{200, 100}, Resolution{}, 1));
  // Half a present coordinate is the rendered one, so content at x = 10 belongs at 20 on the page.
  page.SetOriginalFrame({100, 50}, {0.5, 0, 0, 0, 0.5, 0, 0, 0, 1});
  return page;
}

LETTER layer_letter(char16_t code, const tagRECT& box, std::uint16_t tag = 0) {
  LETTER letter;
  // In a text layer the zone holds the identity of the letter's tag.
  letter.zone = tag;
  letter.code = code;
  letter.set_rect(box);
  return letter;
}

TEST(PdfInfo, ComesIntoThePagesPixelsAndLosesWhatLiesOffThePage) {
  constexpr int far = std::numeric_limits<int>::max();
  PdfContent content;
  content.letters = {layer_letter(u'a', {10, 10, 15, 20}, 1), layer_letter(u' ', {15, 10, 20, 20}),
                     layer_letter(u'b', {95, 10, 105, 20}), layer_letter(u'c', {300, 10, 305, 20})};
  content.letters[0].alternative_count = 9;
  // The second box has its left beyond its right: the tag stays in the list but loses its box.
  content.tags = {{.identity = 1, .box = tagRECT{-far, 5, far, 25}}, {.identity = 2, .box = tagRECT{far, 0, -far, 9}}};
  content.bitmaps = {PDBITMAP::upright({10, 5, 30, 25}), PDBITMAP::upright({-far, -far, far, far})};
  content.graphics = {{-far, 0, 20, far}, {500, 0, 600, 10}};
  CPage page = enlarged_pdf_page();
  ASSERT_EQ(attach_pdf_content(page, content), RECERR::ok);

  const auto letters = page.GetPdfLetters()->GetText();
  ASSERT_EQ(letters.size(), 3u);
  EXPECT_EQ(letters[0].rect(), (tagRECT{20, 20, 30, 40}));
  EXPECT_EQ(letters[0].alternative_count, 0);
  EXPECT_TRUE(letters[1].rect().is_empty());
  // 95 to 105 doubles to 190 to 210 and is cut at the page's width of 200; the letter at 300 is
  // dropped whole.
  EXPECT_EQ(letters[2].rect(), (tagRECT{190, 20, 200, 40}));
  const auto tags = ImfGetTagsFromPdfInfo(page.GetPdfInfo());
  EXPECT_EQ(tags[0].box, (tagRECT{0, 10, 200, 50}));
  EXPECT_FALSE(tags[1].box);
  const auto bitmaps = TransOr2Ocr_PDFINFO_BITMAPS(page, ImfGetBitmapsFromPdfInfo(page.GetPdfInfo()));
  EXPECT_EQ(bitmaps[0].bounds(), (tagRECT{20, 10, 60, 50}));
  EXPECT_LE(bitmaps[1].bounds().width(), max_coordinate);
  // Not doubled: graphics are cut to the 100 x 50 frame of the rendering.
  EXPECT_EQ(page.pdf().graphics, (std::vector<tagRECT>{{0, 0, 20, 50}}));
  EXPECT_EQ(page.GetPdfGraphicsMode(), 1);
}

TEST(PdfInfo, ThatContradictsItselfIsRefused) {
  PdfContent missing_tag, no_identity, unknown_kind;
  // The letter refers to tag 1, but there are no tags.
  missing_tag.letters = {layer_letter(u'a', {1, 1, 5, 5}, 1)};
  no_identity.tags = {{}};
  unknown_kind.tags = {{.identity = 1, .kind = static_cast<PDFTAG::Kind>(3)}};
  for (const PdfContent& content : {missing_tag, no_identity, unknown_kind}) {
    CPage page = enlarged_pdf_page();
    EXPECT_EQ(attach_pdf_content(page, content), RECERR::bad_parameter);
    EXPECT_FALSE(page.GetPdfInfo());
    EXPECT_FALSE(page.isTextualPdf());
  }
}

}  // namespace
}  // namespace zelk
