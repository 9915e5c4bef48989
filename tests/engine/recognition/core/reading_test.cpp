// The core on rendered text, with the engine's own classifiers and models.

#include <gmock/gmock.h>

#include <algorithm>
#include <memory>

#include "engine/face/zelk.h"
#include "host/base/threshold.h"
#include "host/language/utf8.h"
#include "host/page/page.h"
#include "tests/support/rendered_text.h"
#include "training/langpack/page_truth.h"

namespace zelk::test {
namespace {

class Reading : public testing::Test {
 protected:
  void TearDown() override { reset_tunables(); }

  void set_tunable(const char* name, const char* value) {
    const std::vector<THRESHOLD*> found = THRESHOLD::find(name);
    ASSERT_EQ(found.size(), 1u) << name;
    ASSERT_TRUE(found.front()->set_from_text(value));
    changed_.push_back(found.front());
  }
  void reset_tunables() { std::ranges::for_each(std::exchange(changed_, {}), &THRESHOLD::reset); }

  static std::u16string read(const RenderedPage& rendered) {
    CPage page;
    page.Attach(IMAGEINDEX::bilevel, std::make_shared<CImage>(*bilevel_pixels(rendered).get_cimage()));
    page.CreateImage(IMAGEINDEX::recognition);
    EXPECT_EQ(LocateTarvoZones(&page, text_only_page.bits(), 0, nullptr, nullptr), RECERR::ok);
    EXPECT_EQ(TarvoRecognize(&page, nullptr, nullptr, nullptr, &page.GetLetters(), 0), RECERR::ok);
    std::u16string text;
    for (const LETTER& letter : page.GetText()) {
      if (!letter.is_space() || !letter.ends_line()) text += letter.code;
      if (letter.ends_line()) text += u'\n';
    }
    FreeTarvoData(&page, false);
    return text;
  }

  static void expect_exact(const RenderedPage& page) { EXPECT_EQ(to_utf8(read(page)), to_utf8(page.text())); }
  static int errors_on(const RenderedPage& page) { return training::edit_distance(read(page), page.text()); }

 private:
  std::vector<THRESHOLD*> changed_;
};

constexpr std::u16string_view reading_prose =
    u"I am told that the modern farmer pays 1,234.50 for 1 kg of seed, and that his cows stand behind a board which "
    u"says BEWARE OF COWS in large letters. They came from the northern counties in the summer of 1911.";

TEST_F(Reading, FindsTheWordsOfPlainTightAndJustifiedLines) {
  expect_exact(render_page(reading_prose, {.width = 1400}));
  expect_exact(render_page(reading_prose, {.font = book_face, .width = 1400, .word_space = 0.75f}));
  expect_exact(render_page(reading_prose, {.font = sans, .width = 1100, .justified = true}));
}

TEST_F(Reading, KeepsStrokesNamesAndPartNumbersAsPrinted) {
  constexpr std::u16string_view text =
      u"In Illinois 1911, I will be told, a clerk named Tolliver Quarmby sent a bill for parts KX4107 and 7B52 to "
      u"the mill at Wetherlow, and all 11 of them were paid for in April.";
  for (const char* font : {serif, book_face}) expect_exact(render_page(text, {.font = font, .width = 1400}));
}

TEST_F(Reading, LosesLittleWithoutAnyOneOfTheLesserClassifiers) {
  const RenderedPage page = render_page(reading_prose, {.width = 1400, .degradation = ordinary_scan});
  for (const char* classifier : {"amm_debug_control", "zpx_debug_control", "tarvo_uses_pcc"}) {
    set_tunable(classifier, "0");
    EXPECT_LE(errors_on(page), 4) << classifier;
    reset_tunables();
  }
}

TEST_F(Reading, PartsLettersThatTouch) {
  const RenderedPage page = render_page(reading_prose, {.font = book_face, .width = 1400, .tracking = -0.045f});
  EXPECT_THAT(to_utf8(read(page)), testing::HasSubstr("the modern farmer"));
}

TEST_F(Reading, RepairLowersTheErrorOnTouchingAndOnBrokenLetters) {
  training::Degradation badly_worn = worn_print;
  badly_worn.threshold = 0.6f;
  for (const PageDesign& design : {PageDesign{.width = 1400, .tracking = -0.05f, .degradation = ordinary_scan},
                                   PageDesign{.width = 1400, .degradation = badly_worn}}) {
    const RenderedPage page = render_page(reading_prose, design);
    const int repaired = errors_on(page);
    for (const char* tool : {"sepchop_debug_control", "vecchop_debug_control", "join_debug_control"})
      set_tunable(tool, "0");
    EXPECT_LT(repaired, errors_on(page));
    reset_tunables();
  }
}

TEST_F(Reading, TheOptionalStepsLeaveSoundTextAlone) {
  const RenderedPage page = render_page(reading_prose, {.width = 1400});
  const std::pair<const char*, const char*> steps[] = {{"fontmgr_new_fcon", "2"},       {"fontmgr_space_mode", "2"},
                                                       {"fontmgr_bold_vote_mode", "1"}, {"paws_reclassify", "1"},
                                                       {"coretest_postcore_test", "1"}, {"viterbi_size_weighting", "1"},
                                                       {"watch_use_ambigs", "2"},       {"runSetSmallcaps", "1"}};
  for (const auto& [name, value] : steps) {
    SCOPED_TRACE(name);
    set_tunable(name, value);
    expect_exact(page);
    reset_tunables();
  }
}

}  // namespace
}  // namespace zelk::test
