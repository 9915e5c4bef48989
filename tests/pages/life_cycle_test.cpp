// Nothing that happened to one page may show on the next.
#include <gmock/gmock.h>

#include <algorithm>
#include <future>
#include <vector>

#include "host/language/utf8.h"
#include "host/services/log.h"
#include "tests/pages/read_page.h"

namespace zelk::test {
namespace {

// Worn enough for whatever the engine remembers to tip a choice.
CImage worn_page(std::size_t length) {
  return bilevel_scan(render_page(sample_text.substr(0, length), {.width = 1200, .degradation = worn_print}));
}

// Every letter with its place and its certainty.
std::string details_of(const CPage& page) {
  std::string details;
  for (const LETTER& letter : page.GetText()) {
    // One letter gives one line, so an "a" at left 10 and top 20 with error 3 becomes "a 10 20 3".
    // Comparing whole strings then also catches a letter that moved by a pixel or changed its
    // certainty while the text stayed the same.
    details +=
        to_utf8(std::u16string(1, letter.code)) + formatted(" %d %d %d\n", letter.left, letter.top, letter.error);
  }
  return details;
}

// Loads a new page for each call, so whatever links two readings lies outside the page. The checks
// are EXPECTs because gtest's fatal ASSERTs need a function that returns void; a failed step is
// recorded and the details are still returned.
std::string read(const CImage& picture, const LanguageSet& languages = {LANGUAGES::english}) {
  const auto page = load(picture, languages);
  EXPECT_EQ(run_steps(*page), RECERR::ok);
  EXPECT_FALSE(page->GetText().empty());
  return details_of(*page);
}

TEST(LifeCycle, APageReadsTheSameAloneAndAfterAnother) {
  const CImage page = worn_page(450);
  const CImage other = bilevel_scan(render_page(sample_text.substr(450, 400), {.font = typewriter, .width = 1500}));
  // Comes before the reference reading, so that "alone" does not lean on what tests run earlier in
  // this process have left behind.
  ASSERT_EQ(ShutdownRecognition(), RECERR::ok);
  const std::string alone = read(page);
  read(other);
  EXPECT_EQ(read(page), alone);
  // The second disturbance changes the languages as well as the page, so leftovers of another
  // language set would show in the next comparison.
  read(other, {LANGUAGES::german, LANGUAGES::spanish});
  EXPECT_EQ(read(page), alone);
}

// Cancels once, at a chosen report. With reports_left at 2 the calls see 2, 1 and 0; the third
// cancels and leaves -1. A value that is still 0 or more after a run therefore means that the run
// ended before its cancel was due.
struct Canceller {
  int reports_left;
  bool by_answer;

  static int on_progress(const ProgressRecord*, void* context) {
    auto& self = *static_cast<Canceller*>(context);
    if (self.reports_left-- != 0) return 0;
    // The two ways to cancel: answering with the code, or calling CancelProcess from inside the
    // callback and handing on its result.
    return static_cast<int>(self.by_answer ? RECERR::cancelled : CancelProcess());
  }
};

TEST(LifeCycle, ACancelAtAnyReportEndsThePageAndSparesTheNext) {
  const CImage picture = worn_page(21);
  const std::string undisturbed = read(picture);
  int report = 0;
  // Has no upper bound of its own. A run that makes N reports leaves the counter at 0 when report
  // is N, so the loop ends there and report then holds the number of reports in a full run.
  for (;; ++report) {
    SCOPED_TRACE(report);
    Canceller canceller{.reports_left = report, .by_answer = report % 2 == 0};
    const auto page = load(picture);
    const RECERR result = run_steps(*page, Canceller::on_progress, &canceller);
    // Must precede the assertions, since a run that was not cancelled ends with ok and with text.
    if (canceller.reports_left >= 0) break;
    ASSERT_EQ(result, RECERR::cancelled);
    ASSERT_TRUE(page->GetText().empty());
    ASSERT_EQ(read(picture), undisturbed);
  }
  constexpr int zone_location_reports = 5;
  // More reports than zone location makes means that the cancels also reached the steps after it.
  EXPECT_GT(report, zone_location_reports);
}

TEST(LifeCycle, ACallbackCanStartNoOtherStep) {
  const CImage picture = worn_page(60);
  const auto page = load(picture);
  // Captures nothing, so that it converts to a plain callback pointer; the page comes in through
  // the context. It runs while a step is under way, and its 0 lets that step go on to a result
  // that must match an undisturbed one.
  const auto interfere = [](const ProgressRecord*, void* context) {
    auto* shown = static_cast<CPage*>(context);
    EXPECT_EQ(TarvoRecognize(shown, nullptr, nullptr, nullptr, &shown->GetLetters(), 0), RECERR::busy);
    EXPECT_EQ(FreeTarvoData(shown, false), RECERR::busy);
    EXPECT_EQ(ShutdownRecognition(), RECERR::busy);
    return 0;
  };
  ASSERT_EQ(run_steps(*page, interfere, page.get()), RECERR::ok);
  EXPECT_EQ(details_of(*page), read(picture));
}

TEST(LifeCycle, PagesThatAreReadOnTwoThreadsDoNotMix) {
  const CImage picture = worn_page(60);
  const std::string alone = read(picture);
  const auto read_again = [&] {
    for (int times = 0; times < 4; ++times) EXPECT_EQ(read(picture), alone);
  };
  // The launch policy forces a second thread; the default one could put the work off until someone
  // waits for it. The future's destructor waits for the thread, so picture and alone outlive their
  // use there.
  const auto other = std::async(std::launch::async, read_again);
  read_again();
}

TEST(LifeCycle, RecognitionAfterACancelReadsTheWholePage) {
  const CImage picture = worn_page(120);
  const auto undisturbed = load(picture);
  ASSERT_EQ(run_steps(*undisturbed), RECERR::ok);
  for (int report = 1;; report += 2) {
    SCOPED_TRACE(report);
    Canceller canceller{.reports_left = report, .by_answer = false};
    const auto page = load(picture);
    // One canceller serves both steps, so its count runs on from zone location into recognition.
    // If location is cancelled, recognition is not started here.
    if (LocateTarvoZones(page.get(), automatic_page.bits(), 0, Canceller::on_progress, &canceller) == RECERR::ok &&
        TarvoRecognize(page.get(), Canceller::on_progress, &canceller, nullptr, &page->GetLetters(), 0) == RECERR::ok) {
      break;
    }
    // Goes straight to recognition on the same page, without locating zones again, even when
    // location was the step that was cancelled.
    ASSERT_EQ(TarvoRecognize(page.get(), nullptr, nullptr, nullptr, &page->GetLetters(), 0), RECERR::ok);
    ASSERT_EQ(TarvoPostProcess(0, page.get(), false, false, false, 0), RECERR::ok);
    ASSERT_EQ(text_of(*page), text_of(*undisturbed));
  }
}

TEST(LifeCycle, AnEarlierCancelDoesNotEmptyAnImageService) {
  CImage picture = bilevel_scan(render_line(u"Some words"));
  const auto count = [](tagRECT*, int, int, int, void* counter) { return ++*static_cast<int*>(counter); };
  int before = 0, after = 0;
  ASSERT_EQ(TarvoSegmentation(&picture, nullptr, count, &before), RECERR::ok);
  ASSERT_GT(before, 0);
  // Called while no step is running: the request must not carry over to the service that starts
  // next.
  CancelProcess();
  EXPECT_EQ(TarvoSegmentation(&picture, nullptr, count, &after), RECERR::ok);
  EXPECT_EQ(after, before);
}

TEST(LifeCycle, ASecondZoneLocationKeepsOneOfEachUserTable) {
  const auto page = load(worn_page(120));
  page->InsertUserZone(0, CZone(ZONETYPE::table, page->GetImage(IMAGEINDEX::bilevel)->bounds()));
  for (int times = 0; times < 2; ++times) {
    ASSERT_EQ(LocateTarvoZones(page.get(), user_zones_only_page.bits(), 0, nullptr, nullptr), RECERR::ok);
    // Holds after the second pass too, so a repeated location must replace the zone it made before
    // and not add another.
    EXPECT_EQ(page->OCRZoneCount(), 1);
  }
  for (const RECERR refusal :
       {GetMargins(page.get(), nullptr), GetCountSignatureArea(page.get(), nullptr),
        GetSignatureImage(page.get(), 0, nullptr, nullptr), GetPPClumps(page.get(), nullptr),
        GetFrames(page.get(), nullptr, nullptr), GetMrcLayersNew(page.get(), 0, nullptr, nullptr),
        GetMrcMemLayers(page.get(), nullptr)}) {
    EXPECT_EQ(refusal, RECERR::bad_parameter);
  }
  EXPECT_EQ(CreateHorLineRects(page.get(), nullptr), 0);
}

TEST(LifeCycle, TheLastReportIsTheHighest) {
  std::vector<int> percents;
  const auto note = [](const ProgressRecord* record, void* context) {
    if (record->kind == ProgressKind::recognition) static_cast<std::vector<int>*>(context)->push_back(record->percent);
    return 0;
  };
  ASSERT_EQ(run_steps(*load(worn_page(200)), note, &percents), RECERR::ok);
  // Guards the next lines, since back() and max() are undefined on an empty vector.
  ASSERT_FALSE(percents.empty());
  EXPECT_EQ(percents.back(), std::ranges::max(percents));
  EXPECT_EQ(percents.back(), 99);
}

TEST(LifeCycle, StepsMayBeRepeated) {
  const CImage picture = worn_page(200);
  const auto page = load(picture);
  ASSERT_EQ(LocateTarvoZones(page.get(), automatic_page.bits(), 0, nullptr, nullptr), RECERR::ok);
  // Locates the zones a second time, as run_steps begins with that step.
  ASSERT_EQ(run_steps(*page), RECERR::ok);
  EXPECT_EQ(details_of(*page), read(picture));

  const std::u16string text = text_of(*page);
  // run_steps has already freed the engine's data, so these calls come late on purpose: they must
  // succeed and leave the text alone, while GetMargins has nothing left to answer from.
  EXPECT_EQ(TarvoPostProcess(0, page.get(), false, false, false, 0), RECERR::ok);
  EXPECT_EQ(FreeTarvoData(page.get(), false), RECERR::ok);
  EXPECT_EQ(text_of(*page), text);
  tagRECT margins;
  EXPECT_EQ(GetMargins(page.get(), &margins), RECERR::no_engine_data);
}

}  // namespace
}  // namespace zelk::test
