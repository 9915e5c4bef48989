/*
 * Draws small PDF pages from content operators and checks what becomes of them, from the rendered
 * picture to the final text. A sketch is written to a file, opened and rendered into a picture
 * with the letters that the PDF itself names; load_pdf_page makes a CPage of this, and run_steps
 * finds its zones and text. Some tests stop after rendering, others go through all the steps or
 * through reader::read_page, which also reports damage. Sketches count in points from the lower
 * left corner, pictures in pixels from the upper left, mostly at 300 dpi.
 */
#include "reader/pdf_pages.h"

#include <gmock/gmock.h>

#include "engine/face/locate/locate_entry.h"
#include "host/base/threshold.h"
#include "host/language/utf8.h"
#include "host/page/preparation/image_file.h"
#include "host/page/tables/ruled/table_finder.h"
#include "reader/missed_text.h"
#include "tests/pages/read_page.h"
#include "tests/pdf/pdf_sketch.h"

// Fontconfig keeps its settings until the program ends, where the leak sanitizer does not find them.
extern "C" const char* __lsan_default_suppressions();
// The leak sanitizer looks this function up by its C name. It has to stay outside the unnamed
// namespace below, which would give it internal linkage and hide it from the sanitizer.
extern "C" const char* __lsan_default_suppressions() { return "leak:libfontconfig"; }

namespace zelk::test {
namespace {

using reader::load_pdf_page;
using reader::open_pdf_file;
using ::testing::HasSubstr;
using ::testing::ThrowsMessage;

// The sketch is a temporary that lasts until the end of the full expression, so its path holds
// until page 0 has been rendered.
RenderedPdfPage rendered(const PdfPageSketch& page, const std::vector<PdfElement>& elements = {}) {
  return open_pdf_file(PdfSketch({page}, elements).path())->render_page(0);
}

// Runs the steps on the page directly, so that a test can look at zones, lines and images as well
// as at the text. A failed step is noted, but the page is still returned.
std::unique_ptr<CPage> read(const PdfPageSketch& sketch, const std::vector<PdfElement>& elements = {}) {
  std::unique_ptr<CPage> page = load_pdf_page(rendered(sketch, elements), {}).page;
  EXPECT_EQ(run_steps(*page), RECERR::ok);
  return page;
}

// Goes through the reader's own entry for callers, whose result carries the text with its tabs and
// line ends, the styles of letters and a note of damage.
reader::Page read_as_file(const PdfPageSketch& sketch, const std::vector<PdfElement>& elements = {}) {
  return reader::read_page(reader::Image::from_file(PdfSketch({sketch}, elements).path()));
}

// At 300 dpi.
std::string pdf_scan(int x, int y, const CImage& scan) {
  // One pixel at 300 dpi is 72 / 300 = 0.24 points, so a scan of 500 by 240 pixels covers 120 by
  // 57.6 points. The lower left corner of the image comes to x, y.
  return formatted("q %f 0 0 %f %d %d cm ", scan.width() * 0.24, scan.height() * 0.24, x, y) + pdf_image(scan) + "Q ";
}

// Line ends become spaces, so a test does not depend on where lines are broken. The end of the
// last line counts too, which is why expected texts end in a space.
std::string words_of(const CPage& page) {
  std::string text = to_utf8(text_of(page));
  std::ranges::replace(text, '\n', ' ');
  return text;
}

// Each pixel darker than 128 adds a square whose right and bottom edges are exclusive: a lone one
// at (4, 7) gives 4, 7, 5, 8. Without ink the result stays empty.
tagRECT ink_bounds(const CImage& grey) {
  tagRECT ink;
  for (int y = 0; y < grey.height(); ++y) {
    for (int x = 0; x < grey.width(); ++x) {
      if (grey.row(y)[x] < 128) ink |= {x, y, x + 1, y + 1};
    }
  }
  return ink;
}

TEST(PdfFile, LettersHugTheirInkHoweverThePageIsTurnedOrCropped) {
  // The media box of 144 by 72 points makes 600 by 300 pixels, and a quarter turn swaps the two.
  // The crop box leaves 72 by 48 points, hence 300 by 200. The border of the link runs around the
  // letter, so if it were drawn, the ink would reach far beyond the letter's box.
  const std::pair<const char*, ImageSize> cases[] = {
      {"", {600, 300}},
      {"/Rotate 90", {300, 600}},
      {"/Rotate 180 /CropBox [12 12 84 60]", {300, 200}},
      {"/Annots [<</Subtype/Link /Rect [20 20 90 50] /Border [0 0 2]>>]", {600, 300}}};
  for (const auto& [attributes, size] : cases) {
    SCOPED_TRACE(attributes);
    const RenderedPdfPage page = rendered({pdf_text(30, 30, "g "), std::string("/MediaBox [0 0 144 72]") + attributes});
    ASSERT_EQ(page.picture.size(), size);
    // The space after the "g" must not be counted as a letter.
    ASSERT_EQ(page.content.letters.size(), 1u);
    const LETTER& letter = page.content.letters[0];
    EXPECT_EQ(letter.code, u'g');
    // Together the two checks allow no ink outside the letter's box and at most one pixel of slack
    // on each side.
    EXPECT_TRUE(letter.rect().contains(ink_bounds(page.picture)));
    EXPECT_TRUE(ink_bounds(page.picture).grown(1, 1).contains(letter.rect()));
  }
}

TEST(PdfFile, TextThatCannotBeSeenIsNoLetter) {
  // Four ways to be hidden: text mode 3, which paints nothing, white on white, a rectangle painted
  // over the word afterwards, and a place outside the page. What remains are the four letters of
  // "seen".
  const std::string hidden = "q 3 Tr " + pdf_text(30, 60, "ghost") + "Q q 1 g " + pdf_text(30, 90, "white") + "Q " +
                             pdf_text(30, 120, "secret") + "20 110 90 30 re f " + pdf_text(900, 30, "away");
  EXPECT_EQ(rendered({hidden + pdf_text(30, 30, "seen")}).content.letters.size(), 4u);
}

TEST(PdfFile, AScanKeepsItsPixelsAndItsOldTextLayerIsNotBelieved) {
  // The two resolutions differ on purpose: 403 pixels at 200 dpi are 145.08 points and 250 pixels
  // at 100 dpi are 180, just the size of the page below. The scan thus fills the page and can be
  // taken over pixel for pixel.
  CImage scan({403, 250}, {200, 100}, 1);
  for (int y = 0; y < scan.height(); ++y) {
    // A pattern this fine changes under any scaling or shift, so the count of differences below
    // would show it.
    for (int x = 0; x < scan.width(); ++x) scan.SetPixel(x, y, (x * x + 3 * y) % 7 < 2);
  }
  const std::string image = "q 145.08 0 0 180 0 0 cm " + pdf_image(scan) + "Q ";
  // The text layer comes once as invisible text over the scan and once as ordinary text that the
  // scan then covers. Neither may yield letters.
  for (const std::string& content : {image + "3 Tr " + pdf_text(9, 9, "over"), pdf_text(9, 9, "under") + image}) {
    const RenderedPdfPage page = rendered({content, "/MediaBox [0 0 145.08 180]"});
    EXPECT_TRUE(page.content.letters.empty());
    EXPECT_EQ(page.picture.resolution(), scan.resolution());
    ASSERT_EQ(page.picture.size(), scan.size());
    int differences = 0;
    for (int y = 0; y < scan.height(); ++y) {
      for (int x = 0; x < scan.width(); ++x) differences += page.picture.GetPixel(x, y) != scan.GetPixel(x, y);
    }
    EXPECT_EQ(differences, 0);
  }
}

TEST(PdfFile, ABadPageIsNamedAndTheOthersAreSound) {
  const PdfSketch sketch(
      {PdfPageSketch{"", "/MediaBox [0 0 14000 14000]"}, {"BT /Missing 9 Tf (lost) Tj ET"}, {pdf_text(9, 9, "a")}});
  // Opening succeeds although two of the pages are bad: each page is judged when it is rendered,
  // and a failure must leave the file usable for the next one.
  const auto file = open_pdf_file(sketch.path());
  EXPECT_THAT([&] { file->render_page(0); }, ThrowsMessage<ImageFileError>(HasSubstr("too large")));
  // The text in the missing font is all that this page has, so it throws. Beside sound text the
  // same slip gives a page with a note of damage, as a later test shows.
  EXPECT_THAT([&] { file->render_page(1); }, ThrowsMessage<ImageFileError>(HasSubstr("damaged")));
  EXPECT_FALSE(file->render_page(2).is_incomplete);

  // With 40 bytes left there is no page to ask for, so the opening itself fails, and with
  // reader::Error instead of ImageFileError.
  std::filesystem::resize_file(sketch.path(), 40);
  EXPECT_THAT([&] { open_pdf_file(sketch.path()); }, ThrowsMessage<reader::Error>(HasSubstr("damaged")));
  // The standard handler at revision 2 expects /O and /U to be strings of 32 bytes, hence the
  // length of the filler.
  const std::string key = "(" + std::string(32, 'k') + ")";
  const PdfSketch locked({PdfPageSketch{}}, {},
                         "/ID [(a) (a)] /Encrypt <</Filter/Standard /V 1 /R 2 /P -4 /O" + key + "/U" + key + ">>");
  EXPECT_THAT([&] { open_pdf_file(locked.path()); }, ThrowsMessage<reader::Error>(HasSubstr("encrypted")));
}

TEST(PdfFile, LightTextAndLightCurvesOnDarkGroundAreBothInk) {
  const std::string ground = "q .1 .2 .4 rg 0 0 360 288 re f ";
  const std::string pale = "1 .9 .8 rg 0 0 360 40 re f 1 .7 .5 rg " + pdf_text(30, 15, "I");
  // White shapes go two ways here. The triangle stands alone on the dark ground and counts as ink,
  // while the box has the black word "Free" on it and counts as ground.
  const std::string curves = "1 g 100 100 m 120 100 l 110 120 l f 200 80 100 60 re f ";
  const CImage ink =
      rendered({ground + curves + pdf_text(30, 200, "I") + "0 g " + pdf_text(220, 100, "Free") + pale + "Q "})
          .black_on_white;
  // Turns points into pixels and flips the y axis on a page 288 points high. The division is of
  // whole numbers: (50, 50) becomes column 208 and row 238 * 300 / 72 = 991.
  const auto level_at = [&](int x, int y) { return ink.GetPixel(x * 300 / 72, (288 - y) * 300 / 72); };
  EXPECT_EQ(level_at(50, 50), 255) << "the ground";
  EXPECT_LT(level_at(110, 105), 40) << "the triangle";
  EXPECT_EQ(level_at(210, 90), 255) << "a white box with text";
  EXPECT_LT(level_at(32, 18), 40) << "pale text on a tint";
}

// The tails of the letters touch the rule, which is a part of the whole grid.
TEST(PdfFile, TheRulesOfATableOutlastTheTintOfItsCells) {
  // The tint covers the cell from x = 30 to 130, while the rule along its lower edge runs on to
  // 330. The word stands one point above the rule, so its tails reach down to it.
  const RenderedPdfPage page =
      rendered({"q .66 .82 0 rg 30 100 100 14 re f Q .5 w 30 100 m 330 100 l S " + pdf_text(34, 101, "pages")});
  // A rule of half a point is about two pixels high, and rounding decides in which rows it falls.
  // Seven rows around the place are searched, so a shift by a pixel does no harm.
  const auto darkest_at = [&](int x, int y) {  // in points
    int darkest = 255;
    for (int row = -3; row <= 3; ++row)
      darkest = std::min<int>(darkest, page.black_on_white.row((288 - y) * 300 / 72 + row)[x * 300 / 72]);
    return darkest;
  };
  // The first place is on the rule, well past the tint; the second is inside the tint, to the
  // right of the word. The rule must stay dark while the tint turns white.
  EXPECT_LT(darkest_at(300, 100), 128);
  EXPECT_GT(darkest_at(120, 107), 250);
}

TEST(PdfFile, ALongBannerIsRenderedAtALowerResolution) {
  // At 300 dpi 14000 points would make 58333 pixels. The width is held to max_image_side instead,
  // and the picture has to state the lower resolution that results. A page this long in both
  // directions is refused, as seen above.
  const RenderedPdfPage banner = rendered({pdf_text(30, 30, "Welcome", 30), "/MediaBox [0 0 14000 72]"});
  EXPECT_EQ(banner.picture.width(), max_image_side);
  EXPECT_EQ(banner.picture.resolution().x, 169);
  EXPECT_EQ(banner.content.letters.size(), 7u);
}

// Nine drawings that show the next one ten times each. The page after it is sound.
TEST(PdfFile, OnlyThePageOfABillionLinesIsGivenUp) {
  // The file is written without a table of objects, so no offsets need to be worked out here, and
  // the objects have to be found by their headers.
  std::string file =
      "%PDF-1.7\n1 0 obj <</Type/Catalog /Pages 2 0 R>> endobj\n"
      "2 0 obj <</Type/Pages /Count 2 /Kids [3 0 R 15 0 R]>> endobj\n"
      "3 0 obj <</Type/Page /Parent 2 0 R /MediaBox [0 0 99 99] /Contents 4 0 R /Resources 5 0 R>> endobj\n"
      "15 0 obj <</Type/Page /Parent 2 0 R /MediaBox [0 0 99 99] /Contents 14 0 R>> endobj\n";
  std::string names;
  // Number 5 is taken by the shared resources, so the drawings are objects 4 and 6 to 14: i = 4
  // writes object 4, which shows X6, and i = 5 writes object 6, which shows X7. Nine levels of ten
  // show object 14 a billion times. The second page has object 14 as its contents and draws ten
  // lines.
  for (int i = 4; i < 14; ++i) {
    std::string content;
    for (int times = 0; times < 10; ++times) content += i < 13 ? formatted("/X%d Do ", i + 2) : "0 0 m 9 9 l S ";
    const int number = i == 4 ? 4 : i + 1;
    file += formatted("%d 0 obj <</Subtype/Form /BBox [0 0 99 99] /Resources 5 0 R /Length %zu>> stream\n", number,
                      content.size()) +
            content + "\nendstream endobj\n";
    names += formatted("/X%d %d 0 R ", number, number);
  }
  file += "5 0 obj <</XObject <<" + names + ">> >> endobj\ntrailer <</Root 1 0 R>>\n%%EOF\n";
  const auto pdf = open_pdf_file(std::span(reinterpret_cast<const std::uint8_t*>(file.data()), file.size()));
  // The threshold outlives this test, so it must be reset before page 1 is rendered and other
  // tests run. The check in between is an EXPECT, which lets the reset happen even if it fails.
  THRESHOLD& seconds = *THRESHOLD::find("pdf_max_seconds_to_survey").at(0);
  seconds.set_from_text("0.3");
  EXPECT_THAT([&] { pdf->render_page(0); }, ThrowsMessage<ImageFileError>(HasSubstr("too complex")));
  seconds.reset();
  // Some ink on the second page shows that giving up the first one did not spoil the open file.
  EXPECT_FALSE(ink_bounds(pdf->render_page(1).picture).is_empty());
}

TEST(PdfPages, LinesThatLayoutMissedAreNoticed) {
  const auto page =
      load_pdf_page(rendered({pdf_lines(30, 200, {"This line was read.", "This one", "was not."})}), {}).page;
  const std::span<const LETTER> letters = page->GetPdfLetters()->GetText();
  // Plays the part of a layout that found the first line alone. Letters that begin above the
  // bottom of the first letter are handed to the page as if recognized; those of the two lower
  // lines go into the box expected to be missed.
  const int first_bottom = letters.front().bottom();
  tagRECT missed;
  for (const LETTER& letter : letters) {
    if (letter.top < first_bottom) {
      page->GetLetters().AddLetter(letter);
    } else {
      missed |= letter.rect();
    }
  }
  // Both lost lines come back as one entry, with a margin of two pixels and no cell, as there is
  // no table.
  EXPECT_EQ(reader::missed_text(*page), (std::vector<reader::MissedText>{{missed.grown(2, 2), {}}}));

  // A row of dots is a place to write on and not text, so nothing is missed although no letter was
  // recognized.
  const auto unfilled_form = load_pdf_page(rendered({pdf_text(30, 200, "............")}), {}).page;
  EXPECT_TRUE(reader::missed_text(*unfilled_form).empty());
}

TEST(PdfPages, AMissedFigureIsTheEntryOfItsCell) {
  const auto page = load_pdf_page(rendered({pdf_text(30, 200, "0")}), {}).page;
  const tagRECT figure = page->GetPdfLetters()->GetText().front().rect();
  EXPECT_TRUE(reader::missed_text(*page).empty());  // a speck, for all that one knows

  // A table with a single cell is put around the same figure, 20 pixels wider on each side. Now
  // the lone figure is reported, with row and column 0 as its place.
  const tagRECT area = figure.grown(20, 20);
  CZone table(ZONETYPE::table, area);
  std::vector<CELL_INFO> cells(1);
  cells[0].rect = area;
  table.table = table_of(cells, area);
  page->InsertOCRZone(-1, std::move(table));
  EXPECT_EQ(reader::missed_text(*page),
            (std::vector<reader::MissedText>{{figure.grown(2, 2), reader::CellPlace{0, 0}}}));
}

TEST(PdfPages, AScanWithAStampKeepsItsText) {
  const CImage scan = bilevel_scan(render_line(u"The scanned words are still read."));
  // The page is as wide as the scan but 20 points higher, and the stamp stands in the strip below
  // it. The stamp gives the page real PDF letters, which must not be taken for all of its text:
  // the scanned line still has to be recognized.
  const double width = scan.width() * 72.0 / 300, height = scan.height() * 72.0 / 300;
  const auto page =
      read({formatted("q %f 0 0 %f 0 20 cm ", width, height) + pdf_image(scan) + "Q " + pdf_text(9, 6, "Copy"),
            formatted("/MediaBox [0 0 %f %f]", width, height + 20)});
  EXPECT_THAT(words_of(*page), HasSubstr("The scanned words are still read."));
}

TEST(PdfPages, ThatAreDamagedGiveWhatIsLeftAndSaySo) {
  const std::string sound = pdf_text(30, 200, "These words are sound.");
  const reader::Page page = read_as_file({sound + "BT /Missing 9 Tf 30 100 Td (lost) Tj ET"});
  EXPECT_EQ(page.text, "These words are sound.\n");
  EXPECT_THAT(page.damage, HasSubstr("damaged"));
  // None of these slips loses any text: a link with an empty rectangle, a missing font in which
  // nothing is shown, a path closed before it was begun and a Q without its q.
  const std::string bad_link = "/MediaBox [0 0 360 288] /Annots [<</Subtype/Link /Rect []>>]";
  const std::string unused_font = "BT /Missing 9 Tf ET ";
  EXPECT_EQ(read_as_file({sound + unused_font + "h Q", bad_link}).damage, "") << "slips that cost nothing";
  const std::string page_size = "/MediaBox [0 0 360 288]";
  // X is an empty dictionary here and has nothing to draw. In the next line it names object 8,
  // which in these sketches is the stream of the page's contents, so what it fails to show counts
  // as damage.
  EXPECT_EQ(read_as_file({sound + "/X Do", page_size, "/XObject <</X <<>> >>"}).damage, "");
  EXPECT_NE(read_as_file({sound + "/X Do", page_size, "/XObject <</X 8 0 R>>"}).damage, "") << "it holds the text";
}

TEST(PdfPages, AreDrawnToTheirEnd) {
  const std::string text = pdf_text(30, 200, "All is here.");
  // A hundred Q without a q before them must not end the drawing before the text is reached.
  std::string stray_operators;
  for (int i = 0; i < 100; ++i) stray_operators += "Q ";
  const reader::Page page = read_as_file({stray_operators + text});
  EXPECT_EQ(page.text, "All is here.\n");
  EXPECT_EQ(page.damage, "");

  const PdfSketch sketch({{text}});
  std::ifstream written(sketch.path(), std::ios::binary);
  std::string file{std::istreambuf_iterator<char>(written), {}};
  const std::string contents = "/Contents 8 0 R";
  ASSERT_NE(file.find(contents), file.npos);
  // The stream is still there, but the null beside it stands for one that is gone, so the text
  // comes with a note of damage. The seven added bytes also shift whatever stands behind them; the
  // next test shows that a wrong offset alone is no damage.
  file.replace(file.find(contents), contents.size(), "/Contents [8 0 R null]");
  // The temporary stream is closed at the end of this statement, so the file is complete on disk
  // before it is read.
  std::ofstream(sketch.path()) << file;
  const reader::Page without_a_stream = reader::read_page(reader::Image::from_file(sketch.path()));
  EXPECT_EQ(without_a_stream.text, "All is here.\n");
  EXPECT_NE(without_a_stream.damage, "");
}

TEST(PdfPages, AreSoundIfOnlyTheTableOfObjectsIsWrong) {
  const PdfSketch sketch({{pdf_text(30, 200, "All is here.")}, {" "}});
  std::ifstream written(sketch.path(), std::ios::binary);
  std::string file{std::istreambuf_iterator<char>(written), {}};
  // ASSERT_NE needs a function that returns nothing, and a failure leaves this lambda, not the
  // whole test. Both uses put in text of the same length, so no other object moves.
  const auto replace = [&](const std::string& old, const std::string& text) {
    ASSERT_NE(file.find(old), file.npos);
    file.replace(file.find(old), old.size(), text);
  };
  // Offsets in the table have ten digits. Adding 2 makes the entry of object 8 point at "0 obj"
  // instead of "8 0 obj", while the object itself is intact and can still be found by its header.
  const std::size_t contents = file.find("8 0 obj");
  replace(formatted("%010zu", contents), formatted("%010zu", contents + 2));
  std::ofstream(sketch.path()) << file;
  EXPECT_FALSE(open_pdf_file(sketch.path())->render_page(0).is_incomplete);
  EXPECT_FALSE(open_pdf_file(sketch.path())->render_page(1).is_incomplete);
  // Now the header itself is spoiled, so a search through the file cannot find the object either,
  // and the page has lost its contents.
  replace("8 0 obj", "8 0 ###");
  std::ofstream(sketch.path()) << file;
  EXPECT_THAT([&] { open_pdf_file(sketch.path())->render_page(0); },
              ThrowsMessage<ImageFileError>(HasSubstr("damaged")));
}

TEST(PdfPages, AreReadWithoutAReviewersMarks) {
  // The four kinds of markup cover the line of text, and the ink stroke runs through the letters
  // between y = 202 and 204. Had any of them been drawn, they would cross or touch the words.
  std::string marks;
  for (const char* kind : {"StrikeOut", "Underline", "Squiggly", "Highlight"}) {
    marks += formatted("<</Subtype/%s /Rect [30 197 230 210] /QuadPoints [30 210 230 210 30 197 230 197]>>", kind);
  }
  marks += "<</Subtype/Ink /Rect [25 201 235 205] /C [0 0 0] /InkList [[28 204 130 202 232 204]]>>";
  const std::string attributes = "/MediaBox [0 0 360 288] /Annots [" + marks + "]";
  EXPECT_EQ(words_of(*read({pdf_text(30, 200, "These words are struck out by hand."), attributes})),
            "These words are struck out by hand. ");

  // But a large tick in a box of a form is an answer, and may reach over its label.
  const std::string tick = "/Annots [<</Subtype/Ink /Rect [8 18 42 42] /C [0 0 0] /InkList [[10 30 20 20 40 40]]>>]";
  // The label starts at 24 points, which is column 100, and the tick at 10 points, near column 41.
  // A left edge under 60 is thus possible only if the tick was drawn.
  EXPECT_LT(ink_bounds(rendered({pdf_text(24, 24, "Yes"), "/MediaBox [0 0 72 72]" + tick}).picture).left, 60);
}

TEST(PdfPages, KeepTheWordsOfAPlacedImageWithOrWithoutTags) {
  // The second sentence exists as pixels alone and has to be recognized, while the first has PDF
  // letters. Tagging the image as a figure must not cost its words.
  const std::string content = pdf_marked(0, pdf_text(30, 250, "The letter is enclosed.")) +
                              pdf_marked(1, pdf_scan(20, 100, bilevel_scan(render_line(u"Pasted words are read."))));
  for (const auto& structure : {std::vector<PdfElement>{}, {{"P", "0"}, {"Figure", "1"}}}) {
    EXPECT_EQ(words_of(*read({content}, structure)), "The letter is enclosed. Pasted words are read. ");
  }
}

TEST(PdfPages, KeepPaleTextOverAWatermark) {
  // Three levels meet here: the watermark at .95, the lines across it at .62 and a white word on a
  // blue bar. The pale lines must be told from the watermark, and the white word from the paper.
  const std::string content = "q .95 g " + pdf_text(10, 120, "DRAFT", 110) + "0 .3 .6 rg 30 240 300 20 re f 1 g " +
                              pdf_text(40, 246, "Remark") + ".62 g " +
                              pdf_lines(30, 190, {"These pale words run across the large letters", "of a watermark."}) +
                              "Q ";
  EXPECT_EQ(words_of(*read({content})), "Remark These pale words run across the large letters of a watermark. ");
}

TEST(PdfPages, DrawAMissingFontInAFaceOfItsWidths) {
  // One width for each letter from a (97) to z (122), in thousandths of the font size: an "a" at
  // 11 points is 7.5 points wide. The space lies outside this range and takes MissingWidth. No
  // font file is embedded, so another face is drawn, and if its letters did not suit these widths,
  // they would run together or stand apart.
  const std::string widths =
      "683 682 647 685 650 314 673 610 200 203 502 200 938 610 655 682 682 301 388 339 608 554 831 480 536 425";
  const std::string font =
      "/Gothic <</Type/Font /Subtype/TrueType /BaseFont/CenturyGothic /Encoding/WinAnsiEncoding /FirstChar 97 "
      "/LastChar 122 /Widths [" +
      widths +
      "] /FontDescriptor <</Type/FontDescriptor /FontName/CenturyGothic /Flags 32 "
      "/MissingWidth 277>> >>";
  const std::string content = "BT /Gothic 11 Tf 30 200 Td (the municipal council was once again in favour) Tj ET ";
  EXPECT_EQ(words_of(*read({.content = content, .fonts = font})), "the municipal council was once again in favour ");
}

TEST(PdfPages, KeepTheUnderscoresOfAnUnderlinedAddress) {
  // The rule lies 1.5 points below the baseline, where the underscore has its stroke too. Taking
  // the rule away must not take the underscore with it.
  const std::string content = pdf_text(30, 200, "anna_hill@parish.org") + ".7 w 30 198.5 m 134 198.5 l S ";
  EXPECT_EQ(read_as_file({content}).text, "anna_hill@parish.org\n");
}

TEST(PdfPages, KeepTheTitleOfAnUprightAxisBesideItsNumbers) {
  // The matrix 0 1 -1 0 makes the title run upwards at x = 36, six points left of the numbers.
  // These go from 10 at y = 100 up to 30 at y = 240, so read from the top they come as 30 down to
  // 10.
  std::string chart = "BT /F 11 Tf 0 1 -1 0 36 120 Tm (Thousands of pounds) Tj ET 60 90 m 60 250 l 340 250 l S ";
  for (int i = 0; i < 5; ++i) chart += pdf_text(42, 100 + 35 * i, std::to_string(10 + 5 * i));
  chart += pdf_lines(30, 60, {"Sales grew in each of the five years, and", "most of all in the last."});
  const PdfSketch file({PdfPageSketch{chart}});
  const reader::Image image = reader::Image::from_file(file.path());
  EXPECT_THAT(reader::read_page(image).text, HasSubstr("Thousands of pounds\n\n30\n25\n20\n15\n10\n"));
  reader::Options options;
  options.layout_only = true;
  // The layout alone must already set the title apart as a turned zone that comes first.
  EXPECT_EQ(reader::read_page(image, options).zones.front().type, "left_text");
}

TEST(PdfPages, KeepTheTextOverASidewaysWatermark) {
  const std::vector<std::string> lines = {"These lines of text run on across the large",
                                          "letters of a watermark that stands",
                                          "upright on the page, and are all there."};
  // The watermark runs upwards from x = 170, across the lines that start at x = 30. They must
  // neither be turned along with it nor be broken where they cross it.
  const std::string content = "q .8 g BT /F 80 Tf 0 1 -1 0 170 40 Tm (DRAFT) Tj ET Q " + pdf_lines(30, 190, lines);
  EXPECT_THAT(words_of(*read({content})), HasSubstr(lines[0] + " " + lines[1] + " " + lines[2]));
}

TEST(PdfPages, KeepTheTailsOfSidewaysHeadings) {
  // The grid has four rows of 20 points and above them a head 80 points high, in which the
  // headings run upwards. Turned this way, the tails of p and y point to the right, towards the
  // next upright rule.
  std::string table = pdf_text(30, 60, "Nobody was asked twice.");
  for (int row = 0; row <= 4; ++row) table += formatted("30 %d m 150 %d l S ", 100 + 20 * row, 100 + 20 * row);
  for (const int x : {30, 90, 120, 150}) table += formatted("%d 100 m %d 260 l S ", x, x);
  table += "30 260 m 150 260 l S ";
  for (int row = 0; row < 4; ++row)
    table += pdf_text(35, 105 + 20 * row, "Region") + pdf_text(97, 105 + 20 * row, "15") +
             pdf_text(127, 105 + 20 * row, "24");
  for (const auto& [x, heading] : {std::pair(109, "Happy people"), {139, "Prompt reply"}})
    table += formatted("BT /F 9 Tf 0 1 -1 0 %d.1 185 Tm (%s) Tj ET ", x, heading);
  // The head cell over the regions is empty, so the match starts at the second column. The tab
  // shows that each heading kept its own cell.
  EXPECT_THAT(read_as_file({table}).text, HasSubstr("Happy people\tPrompt reply"));
}

// A heartbeat is as high as a letter, and they stand in rows like words.
TEST(PdfPages, ReadNoCurvesOfADiagram) {
  std::string content = pdf_text(30, 260, "The patient was at rest.") + pdf_text(30, 20, "No change since March.");
  // Twelve beats stand in each of four rows: beat 13 goes to x = 30 + 1 * 25 = 55 and y = 200 - 1
  // * 40 = 160. Each is 22 points wide, which leaves narrow gaps like those between words.
  for (int beat = 0; beat < 48; ++beat) {
    content += formatted("q 1 0 0 1 %d %d cm 0 0 m 2 4 5 4 7 0 c 9 -3 l 11 16 l 13 -5 l 15 0 l 17 6 20 6 22 0 c S Q ",
                         30 + beat % 12 * 25, 200 - beat / 12 * 40);
  }
  EXPECT_EQ(words_of(*read({content})), "The patient was at rest. No change since March. ");
}

// No threshold parts the letters of all these boxes from their ground.
TEST(PdfPages, KeepTheTextOfBoxesInManyColours) {
  const std::string boxes =
      "q .13 g 0 0 360 288 re f .9 .15 .15 rg 20 160 150 100 re f .7 .8 .2 rg 190 160 150 100 re f "
      "0 .6 1 rg 20 30 150 100 re f .3 g 190 30 150 100 re f ";
  // Nearly the same red is the ground of the first box and the ink of the last. In grey that ink
  // comes to about .34 on a ground of .3, so brightness hardly parts them and colour has to.
  const std::string text = "0 g " + pdf_text(40, 210, "Friday evening") + pdf_text(210, 210, "Saturday at noon") +
                           pdf_text(40, 80, "Sunday morning") + ".9 .1 .1 rg " + pdf_text(210, 80, "Closed on Monday");
  EXPECT_EQ(words_of(*read({boxes + text + "Q "})), "Friday evening Saturday at noon Sunday morning Closed on Monday ");
}

TEST(PdfPages, KeepShortLinesAtTheEdgesOfAPhotograph) {
  // The picture is 57.6 points high and reaches from y = 150 to 207.6. The short lines above and
  // below stand about a dozen points from it, close enough to be taken for parts of it.
  CImage photograph({500, 240}, {}, 1);
  for (int y = 0; y < 240; ++y) {
    for (int x = 0; x < 500; ++x) photograph.SetPixel(x, y, (x / 5 * 7 + y / 4 * (x / 9)) % 11 < 6);
  }
  const std::string content = pdf_text(50, 220, "Lost cat", 16) + pdf_scan(50, 150, photograph) +
                              pdf_text(50, 140, "Milo") + pdf_text(50, 80, "Please call us if you have seen him.");
  EXPECT_EQ(words_of(*read({content})), "Lost cat Milo Please call us if you have seen him. ");
}

// The serifs of "i" and "r" meet in the last "first". Cutting them takes more rounds than the other words need.
TEST(PdfPages, TheLastDoubtfulWordIsFinished) {
  // The wording and the start at x = 50 decide how the letters fall on the pixels. If either is
  // changed, the serifs may no longer meet, and the test would pass without trying anything.
  const std::string line = "on the first day of each month the first ship and his first letter";
  EXPECT_EQ(words_of(*read({pdf_text(50, 226, line)})), line + " ");
}

TEST(PdfPages, InFlatColoursTakeThePaletteParse) {
  const auto page = read({"q 1 .9 .6 rg 20 170 320 90 re f Q 30 140 300 1 re f " +
                          pdf_lines(30, 230, {"These lines stand in a tinted box", "above a rule."}) +
                          pdf_text(30, 100, "This one stands below it.")});
  // Checked first, since without the palette image the text below could be right by way of another
  // parse.
  ASSERT_TRUE(page->GetImage(IMAGEINDEX::palette));
  EXPECT_EQ(words_of(*page), "These lines stand in a tinted box above a rule. This one stands below it. ");
  // The rule is a filled rectangle from y = 140 to 141 points, that is around row (288 - 140.5) *
  // 300 / 72 = 614 of the picture. Lines are kept in the coordinates of recognition, so the place
  // is converted first. Exactly one line may be found there, not one for each long edge.
  const int rule_y = page->TransOr2Ocr({0, 615, 1, 616}).top;
  EXPECT_EQ(std::ranges::count_if(page->lines(), [&](const RLINE& line) { return std::abs(line.y1 - rule_y) < 5; }), 1);
}

// The right column is tagged first, and its paragraph goes on in the left one. A figure is cut into the last paragraph.
const std::string tagged_page =
    "/Artifact BMC " + pdf_text(30, 20, "Page seven") + "EMC " +
    pdf_marked(0, pdf_lines(200, 250, {"The first lines stand on the", "right, and they go"})) +
    pdf_marked(1, pdf_lines(30, 250, {"on at the left, where the", "reader must follow them."})) +
    pdf_marked(2, pdf_text(70, 200, "North")) + pdf_marked(3, pdf_text(200, 200, "twelve")) +
    pdf_marked(4, pdf_text(30, 180, "South")) + pdf_marked(5, pdf_text(200, 180, "thirty")) +
    pdf_marked(6, pdf_lines(30, 140,
                            {"A long line of text runs above the picture and", "short lines stand", "close beside it",
                             "before one more long line runs on under it."})) +
    pdf_marked(7, "150 112 m 230 112 l 190 133 l f ");

// The second string lists the marks that an element holds: the first paragraph takes 0 and 1 and
// so joins the two columns. The page number is an artifact and appears nowhere here. Some tests
// replace element 1, the table, so the order must stay.
const std::vector<PdfElement> tagged_structure = {
    {"P", "0 1"},
    {"Table", "", {{"TR", "", {{"TD", "2"}, {"TD", "3"}}}, {"TR", "", {{"TD", "4"}, {"TD", "5"}}}}},
    {"P", "6"},
    {"Figure", "7"}};

TEST(TaggedPages, AreReadInTheOrderOfTheirTags) {
  const auto page = read({tagged_page}, tagged_structure);
  ASSERT_EQ(page->GetTaggedPdfInfo(), TAGGED_PDF_INFO::projected);
  // The artifact has no place in the order of the tags and comes last.
  EXPECT_EQ(words_of(*page),
            "The first lines stand on the right, and they go on at the left, where the reader must follow them. North "
            "twelve South thirty A long line of text runs above the picture and short lines stand close beside it "
            "before one more long line runs on under it. Page seven ");

  const auto zones = page->ocr_zones();
  EXPECT_EQ(std::ranges::count(zones, ZONETYPE::table, &CZone::type), 1);
  for (const LETTER& letter : page->GetText()) {
    // Zones are cut to fit the tags, so each visible letter must still touch the zone whose number
    // it bears.
    EXPECT_TRUE(letter.is_space() || page->OCRZone(letter.zone).intersects(letter.rect()));
  }
  const auto figure = std::ranges::find(zones, ZONETYPE::graphic, &CZone::type);
  ASSERT_NE(figure, zones.end());
  // The last paragraph runs around the figure, so one box for all of it would cover the figure. It
  // has to be split into text zones that leave the figure free.
  for (const CZone& zone : zones) EXPECT_TRUE(zone.type != ZONETYPE::text || !zone.intersects(figure->bounds()));
}

TEST(TaggedPages, GiveTablesWithoutRulesTheirCells) {
  const PdfSketch sketch({PdfPageSketch{tagged_page}, {""}}, tagged_structure);
  std::ifstream file(sketch.path());
  const std::vector<std::uint8_t> bytes{std::istreambuf_iterator<char>(file), {}};
  // The second page is empty, which shows that the index picks the page. Without an index the same
  // bytes give the first one.
  EXPECT_EQ(reader::read_page(reader::Image::from_bytes(bytes), {}, 1).text, "");
  // No rules are drawn between these words, so the cells come from the tags: a tab parts the
  // cells, a line end the rows.
  EXPECT_THAT(reader::read_page(reader::Image::from_bytes(bytes)).text, HasSubstr("North\ttwelve\nSouth\tthirty\n"));
}

TEST(TaggedPages, KeepTheLabelsOfAFigure) {
  // The words stand over the slope of the triangle and under the same mark, so they lie within the
  // bounds of the figure. They must be read as text and not be lost in the picture.
  const auto page = read({pdf_marked(0, pdf_text(30, 250, "The chart follows.")) +
                          pdf_marked(1, "30 60 m 300 60 l 300 200 l f " + pdf_text(40, 170, "Sales in winter"))},
                         {{"P", "0"}, {"Figure", "1"}});
  EXPECT_EQ(page->GetTaggedPdfInfo(), TAGGED_PDF_INFO::projected);
  EXPECT_EQ(words_of(*page), "The chart follows. Sales in winter ");
}

TEST(TaggedPages, TellWhichLettersOfATableAreUnderlined) {
  std::vector<PdfElement> structure = tagged_structure;
  // Replaces the cell of mark 3, "twelve", by one with an underlined span around the same mark. No
  // line is drawn on the page, so the tag is the sole source of the style.
  structure[1].kids[0].kids[1] = {"TD", "", {{"Span", "3", {}, "/A <</O/Layout /TextDecorationType/Underline>>"}}};
  std::string underlined;
  for (const reader::Letter& letter : read_as_file({tagged_page}, structure).letters) {
    if (std::ranges::count(letter.style, "underline") > 0) underlined += letter.text;
  }
  EXPECT_EQ(underlined, "twelve");
}

// The paragraph's box cuts off the top and the bottom of the frame.
TEST(TaggedPages, ReadNoFrameAsLetters) {
  // What remains of the frame inside that box are two upright strokes at x = 59 and x = 89, on
  // either side of "Enter", which could pass for an l or an I.
  const auto page = read({pdf_marked(0, pdf_text(30, 200, "Press") + pdf_text(62, 200, "Enter") +
                                            pdf_text(94, 200, "to begin a new line.")) +
                          ".7 w 59 195 30 15 re S "},
                         {{"P", "0"}});
  EXPECT_EQ(page->GetTaggedPdfInfo(), TAGGED_PDF_INFO::projected);
  EXPECT_EQ(words_of(*page), "Press Enter to begin a new line. ");
}

TEST(TaggedPages, KeepALineWholeAtAnUnderscore) {
  const auto page =
      read({pdf_marked(0, pdf_lines(30, 250, {"SET_PAGE_SIZE takes the", "width of the page."}))}, {{"P", "0"}});
  // Underscores hang below the baseline like a rule between lines. A count of one shows that they
  // split neither the first line nor the paragraph.
  EXPECT_EQ(page->OCRZoneCount(), 1);
}

TEST(TaggedPages, ReadATableOfTablesInItsTurn) {
  std::vector<PdfElement> structure = tagged_structure;
  // The whole table becomes the content of a single cell in an outer table. Its words must still
  // come between the two paragraphs.
  structure[1] = {"Table", "", {{"TR", "", {{"TD", "", {structure[1]}}}}}};
  const auto page = read({tagged_page}, structure);
  EXPECT_THAT(words_of(*page), ::testing::ContainsRegex("follow them. North .*thirty A long"));
}

TEST(TaggedPages, WinOverThePaletteParse) {
  // The tint lies behind the opening lines and gives the page a palette image. By position the
  // left column would come first, so the start of the text tells that the tags decided.
  const auto page = read({"q .8 .9 1 rg 20 225 330 40 re f Q " + tagged_page}, tagged_structure);
  ASSERT_TRUE(page->GetImage(IMAGEINDEX::palette));
  EXPECT_THAT(words_of(*page), ::testing::StartsWith("The first lines stand on the right, and they go on at the left"));
}

TEST(TaggedPages, WhoseTagsMissOrMisplaceALetterAreParsedLikeOthers) {
  // The first extra is text with no mark at all. The second uses mark 0 again and shows a word at
  // x = 300 before one at x = 100 on the same line. In both cases the tags are dropped for the
  // whole page, and the stray word is still read.
  const std::string backwards = pdf_marked(0, pdf_text(300, 60, "back") + pdf_text(100, 60, "Stray"));
  for (const std::string& extra : {pdf_text(100, 60, "Stray"), backwards}) {
    const auto page = read({tagged_page + extra}, tagged_structure);
    EXPECT_EQ(page->GetTaggedPdfInfo(), TAGGED_PDF_INFO::not_projected);
    EXPECT_THAT(words_of(*page), HasSubstr("Stray"));
  }
}

TEST(TaggedPages, WhoseTagsTearUpTheLinesOfAFormAreParsedLikeOthers) {
  std::string form;
  std::vector<PdfElement> structure;
  // Each row is torn into two paragraphs, one for the words and one for the number: row 1 has
  // marks 2 and 3 and the number 32. Followed to the letter, the tags would part what belongs on
  // one line, so the expected text has a tab between the two.
  for (int row = 0; row < 10; ++row) {
    const int mark = 2 * row;
    form += pdf_marked(mark, pdf_text(30, 250 - 20 * row, "Goods landed here")) +
            pdf_marked(mark + 1, pdf_text(200, 250 - 20 * row, std::to_string(row + 31)));
    for (const int number : {mark, mark + 1}) structure.push_back({"P", std::to_string(number)});
  }
  EXPECT_THAT(read_as_file({form}, structure).text, HasSubstr("Goods landed here\t32\nGoods landed here\t33\n"));
}

TEST(TaggedPages, YieldToTheCallersZones) {
  const auto page = load_pdf_page(rendered({tagged_page}, tagged_structure), {}).page;
  // In points the zone covers x from 168 to 357.6 and y from 168 to 268.8: the right column and
  // the numbers "twelve" and "thirty". The tags still give the order of what is left. The zone has
  // to be in place before the steps run, in the coordinates of recognition.
  page->InsertUserZone(-1, CZone(ZONETYPE::ignore, page->TransOr2Ocr({700, 80, 1490, 500})));
  ASSERT_EQ(run_steps(*page), RECERR::ok);
  EXPECT_EQ(page->GetTaggedPdfInfo(), TAGGED_PDF_INFO::projected);
  EXPECT_THAT(words_of(*page),
              ::testing::StartsWith("on at the left, where the reader must follow them. North South A"));
}

TEST(PdfPages, TheirParseStandsOnlyWhereItFindsTheText) {
  const auto page = load_pdf_page(rendered({tagged_page}), {}).page;
  // This page has no structure, so its zones come from the parse of its PDF graphics. The mode
  // must still be positive after the steps, which means that the parse was accepted.
  ASSERT_GT(page->GetPdfGraphicsMode(), 0);
  ASSERT_EQ(run_steps(*page), RECERR::ok);
  EXPECT_GT(page->GetPdfGraphicsMode(), 0) << "the page was parsed again";
  EXPECT_THAT(words_of(*page), HasSubstr("short lines stand"));
  // The zones are changed in place. With none of them left for text, the same parse must be judged
  // a failure.
  for (CZone& zone : page->ocr_zones()) zone.type = ZONETYPE::graphic;
  EXPECT_FALSE(pdf_auto_parse_ok(*page));
}

}  // namespace
}  // namespace zelk::test
