/*
 * Runs LocateTarvoZones on a 400 by 300 bilevel page and checks its progress reports, result codes
 * and what it leaves on the page. The fixture swaps two hooks shared with the rest of the program,
 * text_decomp_image and blocking, for lambdas that forward to the functions a test has set, so a
 * test decides what those stages return, throw or observe. A progress callback notes the
 * percentages and can refuse one of them to stop the run. The last three tests skip the whole run
 * and call one step directly on the same page.
 */
#include <gmock/gmock.h>

#include <functional>
#include <new>

#include "engine/face/locate/blocking_driver.h"
#include "engine/face/locate/line_detection.h"
#include "engine/face/locate/locate_entry.h"
#include "engine/face/locate/pipeline.h"
#include "engine/face/zelk.h"
#include "engine/layout/decomp/entry.h"
#include "host/services/settings.h"

namespace zelk {
namespace {

using ::testing::ElementsAre;

// Zone location on a small page, with decomposition and blocking replaced by what each test gives.
class Locate : public ::testing::Test {
 protected:
  // Static, so that the hooks installed by the constructor can reach them without a capture. They
  // outlive a test for that reason, and the constructor sets both afresh.
  static inline std::function<DecompResult(const DecompRequest&)> on_decomposition;
  static inline std::function<void()> on_blocking;

  Locate() {
    on_decomposition = [](const DecompRequest&) { return DecompResult::done; };
    on_blocking = [] {};
    text_decomp_image = [](const DecompRequest& request) { return on_decomposition(request); };
    // The comma runs the test's function first and then gives false as the result of blocking.
    blocking = [](const BlockingPage&, BlockingOptions) { return on_blocking(), false; };
    attach({400, 300});
  }
  ~Locate() override {
    // The hooks outlive the fixture. Without this, later tests in the same program would run the
    // replacements.
    text_decomp_image = real_text_decomp_image;
    blocking = real_blocking;
  }

  void attach(ImageSize size) { page.Attach(IMAGEINDEX::bilevel, std::make_shared<CImage>(size, Resolution{}, 1)); }
  CImage& image() { return *page.GetImage(IMAGEINDEX::bilevel); }

  RECERR locate(PageDescriptor descriptor = automatic_page) {
    reports.clear();
    const auto report = [](const ProgressRecord* record, void* context) {
      auto& test = *static_cast<Locate*>(context);
      test.reports.push_back(record->percent);
      // The default stop_at of -1 matches no percentage, so a run goes through unless a test sets
      // it.
      return record->percent == test.stop_at ? static_cast<int>(RECERR::stopped_by_callback) : 0;
    };
    return LocateTarvoZones(&page, descriptor.bits(), 0, report, this);
  }

  CPage page;
  std::vector<int> reports;
  int stop_at = -1;
};

TEST_F(Locate, StopsAtWhicheverReportIsRefused) {
  for (const int percent : {0, 25, 50, 75, 100}) {
    stop_at = percent;
    EXPECT_EQ(locate(), RECERR::cancelled);
    // The refused percentage must be the last one noted, which shows that the run reports nothing
    // further after a refusal.
    EXPECT_EQ(reports.back(), percent);
  }
  EXPECT_THAT(reports, ElementsAre(0, 25, 50, 75, 100));
}

TEST_F(Locate, ACancelledParseIsNoSuccessAndDoesNotAffectTheNext) {
  // The stage cancels the process and yet returns done, so the cancellation itself has to be
  // noticed before blocking starts.
  on_decomposition = [](const DecompRequest&) { return CancelProcess(), DecompResult::done; };
  on_blocking = [] { ADD_FAILURE() << "blocked a cancelled page"; };
  EXPECT_EQ(locate(), RECERR::cancelled);

  on_decomposition = [](const DecompRequest&) { return DecompResult::done; };
  on_blocking = [] {};
  locate();
  // A report of 100 shows that the cancellation did not linger into this run.
  EXPECT_EQ(reports.back(), 100);
}

TEST_F(Locate, ExceptionsBecomeCodesAndThePageGetsItsDescriptorBack) {
  PageDescriptor asked;
  asked.table_text_apart = true;
  on_decomposition = [&](const DecompRequest& request) -> DecompResult {
    EXPECT_TRUE(request.table_text_apart);
    // While decomposition runs, the page carries a changed descriptor. It has to be put back even
    // when the stage leaves by an exception.
    EXPECT_EQ(page.GetPageDescriptor().tables, PageDescriptor::Expect::none);
    throw std::bad_alloc();
  };
  EXPECT_EQ(locate(asked), RECERR::out_of_memory);
  EXPECT_EQ(page.GetPageDescriptor(), automatic_page);

  on_decomposition = [](const DecompRequest&) { return DecompResult::done; };
  // An int is no std::exception, so this takes another way out than bad_alloc and gets the general
  // code.
  on_blocking = [] { throw 1; };
  EXPECT_EQ(locate(), RECERR::exception_caught);
  EXPECT_EQ(FreeTarvoData(&page, false), RECERR::ok);
  EXPECT_EQ(face_of(page), nullptr);
  // Freeing again, with no engine data left on the page, is still ok.
  EXPECT_EQ(FreeTarvoData(&page, false), RECERR::ok);
}

TEST_F(Locate, ANoisyPageIsDespeckledThreeTimesOnTheEnginesCopy) {
  image().SetPixel(50, 50, 1);
  std::vector<std::pair<bool, bool>> tested_and_speckled;
  // Decomposition keeps answering too_noisy. The first run sees the speck, two more see it gone,
  // and the fourth no longer tests for noise, which ends the repetition. Black is 0 in the image
  // handed over, but 1 on the page.
  on_decomposition = [&](const DecompRequest& request) {
    EXPECT_EQ(request.image.black_pixel_value(), 0);
    tested_and_speckled.emplace_back(request.test_noise, request.image.is_black(50, 50));
    return DecompResult::too_noisy;
  };
  locate();
  using Run = std::pair<bool, bool>;
  EXPECT_THAT(tested_and_speckled, ElementsAre(Run{true, true}, Run{true, false}, Run{true, false}, Run{false, false}));
  EXPECT_EQ(image().GetPixel(50, 50), 1);
}

TEST_F(Locate, RefusesPagesItCannotWorkOn) {
  EXPECT_EQ(LocateTarvoZones(nullptr, automatic_page.bits(), 0, nullptr, nullptr), RECERR::invalid_page_handle);
  EXPECT_EQ(TarvoRecognize(&page, nullptr, nullptr, nullptr, &page.GetLetters(), 0), RECERR::no_image);
  // A successful run first, so that the refused run below has engine data to clear away.
  locate();
  // The width alone makes this page too large, as it is just 8 high.
  attach({32768, 8});
  EXPECT_EQ(locate(), RECERR::image_too_large);
  EXPECT_EQ(face_of(page), nullptr);
  page.DropImage(IMAGEINDEX::bilevel);
  EXPECT_EQ(locate(), RECERR::no_image);
}

TEST_F(Locate, GraphicZonesMoveIntoTheCellMap) {
  page.InsertOCRZone(-1, CZone(ZONETYPE::graphic, {8, 16, 24, 17}));
  page.InsertOCRZone(-1, CZone(ZONETYPE::text, {100, 100, 200, 200}));
  TarvoFaceClass face(page, {});
  build_zone_cell_map(face);
  EXPECT_EQ(page.OCRZoneCount(), 1);
  // Cells are 8 pixels wide and high, and the cell at the right edge counts: x from 8 to 24 gives
  // columns 1, 2 and 3, all in row 2. A row of the map has 52 entries, two more than the 50 cells
  // across the page.
  EXPECT_EQ(std::ranges::count(face.zone_cell_map, 12), 3);
  EXPECT_EQ(face.zone_cell_map[2 * 52 + 3], 12);
}

TEST_F(Locate, APdfParseStandsWhenTextCoversMostOfItsGraphics) {
  page.pdf().graphics = {{0, 0, 9000, 9000}};
  page.InsertOCRZone(-1, CZone(ZONETYPE::graphic, {0, 0, 9000, 4000}));
  page.InsertOCRZone(-1, CZone(ZONETYPE::text, {0, 4200, 9000, 6400}));
  EXPECT_FALSE(pdf_auto_parse_ok(page));
  // Only with the gap between them do the two text zones reach 52 percent.
  page.InsertOCRZone(-1, CZone(ZONETYPE::text, {0, 6520, 9000, 8600}));
  // The zones are equally wide, so heights suffice. Text of 2200 and 2080 is 4280 out of 8280 with
  // the graphics, or 51.7 percent; with the gap of 120 it is 4400 out of 8400, or 52.4.
  EXPECT_TRUE(pdf_auto_parse_ok(page));
}

TEST_F(Locate, OnlyNoisyCellsAreDilatedForTheLineSearch) {
  // One entry for 8 by 8 pixels: 400 / 8 is 50, and 300 / 8 is rounded up to 38. Entry (1, 1)
  // covers pixels 8 to 15, so (12, 12) lies in the noisy cell and (100, 100) does not.
  page.SetNoiseMap(std::make_shared<CImage>(ImageSize{50, 38}, Resolution{}, 8));
  page.GetNoiseMap()->SetPixel(1, 1, 4);
  image().SetPixel(12, 12, 1);
  image().SetPixel(100, 100, 1);
  dilate_for_line_detection(page, image());
  EXPECT_EQ(image().GetPixel(13, 12), 1);
  // The dot grows sideways but not diagonally.
  EXPECT_EQ(image().GetPixel(13, 13), 0);
  EXPECT_EQ(image().GetPixel(101, 100), 0);
}

}  // namespace
}  // namespace zelk
