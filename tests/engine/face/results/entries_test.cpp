/*
 * Calls the functions that answer questions from a page's engine data and those that finish a
 * page, TarvoPostProcess and ParseTable. The tests build the engine data by hand: give_engine_data
 * attaches it with a bare root outline, and regions, letters or signature areas are hung into it
 * before a call. Questions have to come before post-processing, which normally frees the data, and
 * so regions and references taken from it end there too.
 */
#include <gmock/gmock.h>

#include "engine/face/page_engine.h"
#include "engine/face/zelk.h"
#include "engine/geometry/region/region.h"
#include "engine/geometry/region/trace_page.h"
#include "host/image/image_ops.h"
#include "host/services/mrc_settings.h"
#include "host/services/settings.h"
#include "tests/support/zoned_page.h"

namespace zelk {
namespace {

using Rects = std::vector<tagRECT>;

class Entries : public ::testing::Test {
 protected:
  // Replaces whatever engine data the page had. The reference holds until the data are replaced or
  // freed by post-processing.
  TarvoFaceClass& give_engine_data() {
    page.set_engine_data(new_tarvo_face(page, {}));
    make_master_outline(2400, 3000, face_of(page)->regions->tree);
    return *face_of(page);
  }
  // The parent owns the new region; the pointer is for further use by the test.
  static POLY_REGN* add_region(POLY_BASE& parent, const I2BOX& box, REGN_TYPE type) {
    return parent.add_child(std::make_unique<POLY_REGN>(box, type));
  }
  static int collect_frame(CELL_INFO* frame, void* rects) {
    static_cast<Rects*>(rects)->push_back(frame->rect);
    return 0;
  }
  RECERR post_process(int zone_mode = 0) { return TarvoPostProcess(0, &page, false, false, false, zone_mode); }
  CImage& image() { return *page.GetImage(IMAGEINDEX::bilevel); }

  test::ZonedPage page;
  tagRECT rect;
  Rects frames;
  int count = -1;
  CPage* signature = nullptr;
  CLetterCont* letters = nullptr;
};

TEST_F(Entries, QueriesNeedEngineData) {
  page.add_text({100, 100, 900, 200}, u"Text");
  for (CPage* handle : {static_cast<CPage*>(&page), static_cast<CPage*>(nullptr)}) {
    EXPECT_EQ(GetMargins(handle, &rect), RECERR::no_engine_data);
    EXPECT_EQ(GetFrames(handle, collect_frame, &frames), RECERR::no_engine_data);
    // This one returns a count, so a failure shows as -1 rather than as a code.
    EXPECT_EQ(GetLineNumber(handle, 0), -1);
    EXPECT_EQ(GetCountSignatureArea(handle, &count), RECERR::no_engine_data);
    EXPECT_EQ(GetSignatureImage(handle, 0, &signature, &rect), RECERR::no_engine_data);
    EXPECT_EQ(GetPPClumps(handle, &letters), RECERR::no_engine_data);
  }
}

TEST_F(Entries, QueriesTellOfMarginsFramesLinesAndLetters) {
  TarvoFaceClass& face = give_engine_data();
  // Engine data alone do not suffice: the margins are the box of a page region, and there is none
  // yet.
  EXPECT_EQ(GetMargins(&page, &rect), RECERR::no_engine_data);
  face.page_regions.push_back(std::make_unique<POLY_REGN>(I2BOX(50, 60, 2000, 2500), REGN_TYPE::NOIS));
  EXPECT_EQ(GetMargins(&page, &rect), RECERR::ok);
  EXPECT_EQ(rect, (tagRECT{50, 60, 2000, 2500}));

  POLY_REGN* outer = add_region(*face.regions->tree.front(), {100, 100, 900, 900}, REGN_TYPE::BOXR);
  POLY_REGN* text =
      add_region(*add_region(*outer, {200, 200, 800, 800}, REGN_TYPE::BOXR), {250, 250, 750, 750}, REGN_TYPE::TEXT);
  EXPECT_EQ(GetFrames(&page, collect_frame, &frames), RECERR::ok);
  // Both nested boxes are listed, the outer first, while the text region within them is not a
  // frame.
  EXPECT_EQ(frames, (Rects{{100, 100, 900, 900}, {200, 200, 800, 800}}));

  text->textlines.emplace_back();
  page.add_text(to_rect(text->box), u"Text");
  // The link from zone to region leads to the text lines, one here. Zone 1 does not exist and
  // gives -1.
  page.OCRZone(0).region = text;
  EXPECT_EQ(GetLineNumber(&page, 0), 1);
  EXPECT_EQ(GetLineNumber(&page, 1), -1);

  // The first round finds no stored letters and still gets a container, an empty one. The page's
  // letters are stored after that, and the second round finds 5, one more than the word has. The
  // caller owns the container.
  for (const int expected : {0, 5}) {
    ASSERT_EQ(GetPPClumps(&page, &letters), RECERR::ok);
    EXPECT_EQ(std::unique_ptr<CLetterCont>(letters)->size(), expected);
    face.page_parse_letters = page.GetLetters();
  }
}

TEST_F(Entries, ASignatureIsDrawnFromItsOutlines) {
  TarvoFaceClass& face = give_engine_data();
  const tagRECT stroke{120, 130, 180, 135};
  // The stroke has to be on the image before the outlines within the signature area are traced
  // from it.
  image().FillRect(&stroke, 1);
  PIXELS pixels(&image());
  make_master_outline({100, 100, 200, 150}, face.signature_areas)->type = REGN_TYPE::SIGN;
  complete_outline_tree(pixels, face.signature_areas);

  EXPECT_EQ(GetCountSignatureArea(&page, &count), RECERR::ok);
  // With one area, count as an index is one past the last.
  EXPECT_EQ(GetSignatureImage(&page, count, &signature, &rect), RECERR::bad_parameter);
  ASSERT_EQ(GetSignatureImage(&page, 0, &signature, &rect), RECERR::ok);
  const std::unique_ptr<CPage> owned(signature);
  const CImage& picture = *owned->GetImage(IMAGEINDEX::preprocessed);
  EXPECT_EQ(picture.size(), (ImageSize{100, 50}));
  // The picture starts at the corner of the area, so the stroke at (120, 130) appears at (20, 30).
  // Its 60 by 5 pixels are the sole black ones.
  EXPECT_EQ(picture.GetPixel(20, 30), 1);
  EXPECT_EQ(ImageHistogram(picture)[1], stroke.area());
}

TEST_F(Entries, PostProcessingFinishesThePageWithOrWithoutEngineData) {
  TarvoFaceClass& face = give_engine_data();
  face.regions->non_text.push_back(add_region(*face.regions->tree.front(), {50, 50, 950, 950}, REGN_TYPE::BOXR));
  // The first run has engine data and frees them, so the second goes without. In both the zone
  // with "~" disappears and the text zone, 800 wide at first, ends up 96 wide. The frame found in
  // the first run is still the only one after the second.
  for (int run = 0; run < 2; ++run) {
    page.add_text({200, 2000, 220, 2030}, u"~", 99);
    page.add_text({100, 100 + 200 * run, 900, 200 + 200 * run}, u"Text");
    ASSERT_EQ(post_process(), RECERR::ok);
    EXPECT_EQ(face_of(page), nullptr);
    EXPECT_EQ(page.FrameCount(), 1);
    ASSERT_EQ(page.OCRZoneCount(), run + 1);
    EXPECT_EQ(page.OCRZone(run).bounds().width(), 96);
    EXPECT_EQ(page.text_of(run), u"Text\n");
    EXPECT_TRUE(page.GetText().back().ends.has(LetterEnd::page));
  }
  EXPECT_EQ(TarvoPostProcess(0, nullptr, false, false, false, 0), RECERR::invalid_page_handle);
}

TEST_F(Entries, EngineDataOutlastPostProcessingOnlyForTheMrcLayersOrWithoutAnImage) {
  give_engine_data().mrc_map_built = true;
  {
    const SettingsScope scope{{sts_bMRCEnableKeepTarvodata, 1}};
    EXPECT_EQ(post_process(), RECERR::ok);
  }
  page.DropImage(IMAGEINDEX::recognition);
  EXPECT_EQ(post_process(), RECERR::ok);
  // One check covers both runs above, as nothing makes new data in between: the first kept them
  // for the setting, the second for want of the recognition image.
  EXPECT_NE(face_of(page), nullptr);
  page.CreateImage(IMAGEINDEX::recognition);
  EXPECT_EQ(post_process(), RECERR::ok);
  EXPECT_EQ(face_of(page), nullptr);
}

TEST_F(Entries, ANegativeZoneModeLeavesOverlaps) {
  page.add_zone(ZONETYPE::vertical_text, {100, 100, 500, 500});
  page.add_zone(ZONETYPE::vertical_text, {100, 400, 500, 900});
  // 128 is negative when read as a signed byte. The overlap from 400 to 500 stays with it, and the
  // next call with mode 0 cuts the upper zone back to 400.
  post_process(128);
  EXPECT_EQ(page.OCRZone(0).bounds().bottom, 500);
  post_process();
  EXPECT_EQ(page.OCRZone(0).bounds().bottom, 400);
}

TEST_F(Entries, ParseTableMakesTheFirstUserZoneATable) {
  page.add_text({100, 2000, 900, 2100}, u"Below");
  page.add_text({150, 150, 400, 200}, u"Cell");
  page.add_line(100, 2500, 900, 2500);
  // Without a user zone the call succeeds and leaves the page's line alone.
  EXPECT_EQ(ParseTable(&page), RECERR::ok);
  EXPECT_EQ(page.LineCount(), 1);

  for (const tagRECT& rule : Rects{{100, 300, 900, 303}, {100, 1500, 900, 1503}}) image().FillRect(&rule, 1);
  page.InsertUserZone(-1, CZone(ZONETYPE::table, {90, 90, 910, 510}));
  page.InsertUserZone(-1, CZone(ZONETYPE::table, {90, 1400, 910, 1600}));
  // Each parse puts one more zone in front, which takes the text "Cell", so "Below" moves from
  // index 1 to 2. The one line left is the rule inside the first user zone, at the middle of its
  // rows 300 to 302; the second zone's rule is not picked up.
  for (const int zones : {3, 4}) {
    EXPECT_EQ(ParseTable(&page), RECERR::ok);
    ASSERT_EQ(page.OCRZoneCount(), zones);
    EXPECT_EQ(page.text_of(0), u"Cell\n");
    EXPECT_EQ(page.text_of(zones - 2), u"Below\n");
    ASSERT_EQ(page.LineCount(), 1);
    EXPECT_EQ(page.Line(0).y1, 301);
    // The second round starts with engine data, the first without, and the results have to agree.
    give_engine_data();
  }
}

}  // namespace
}  // namespace zelk
