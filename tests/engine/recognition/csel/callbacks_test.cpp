/*
 * Runs the classifier through its callbacks, from a rendered letter to the characters it offers. A
 * test starts it for some languages, then renders a letter, classifies the pixels of its first
 * group and compares the characters in the order they were offered. The data folder is shared by
 * the whole process: it has to be set before the start, and the fixture resets it after each test.
 */
#include "engine/recognition/csel/callbacks.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>

#include "host/services/files.h"
#include "tests/support/clump_line.h"
#include "tests/support/csel_segments.h"
#include "tests/support/paths.h"

namespace zelk {
namespace {

class CselCallbacks : public testing::Test {
 protected:
  CselCallbacks() { set_data_folder(test::source_folder() / "data"); }
  ~CselCallbacks() override {
    // The classifier is shut down before the folder is reset, so neither a started classifier nor
    // a folder chosen by one test reaches the next.
    csel_end_recog();
    set_data_folder("");
  }

  // May be called again within a test to change the languages. UNKNOWN is the answer when the data
  // cannot be found.
  static CLASSIFIER_NAME start(std::vector<LANGUAGES> languages) {
    return csel_init({.dpi = 300, .languages = languages});
  }

  // The characters offered, each once; the candidate's flags are left in `flags`.
  std::u16string choices_for(std::u16string_view text, const char* font = test::serif) {
    const test::RenderedPage page = test::render_line(text, {.font = font});
    // The line is built anew for each call, so votes and flags from an earlier letter cannot show
    // up in the flags kept below.
    test::ClumpLine line(test::bilevel_pixels(page), test::true_sublines(page, 0));
    PIXELS image;
    line.group(0).render(image);
    CLASS_CH_LIST choices;
    csel_classify_pixels({image, line.group(0)}, choices);
    flags = line.group(0).flags;
    std::u16string characters;
    for (const CLASS_CH& choice : choices)
      if (!choice.flag(CLASS_CH_FLAGS::duplicate)) characters += choice.get_str();
    return characters;
  }

  Flags<CLUMPGRP_FLAGS> flags;
};

TEST_F(CselCallbacks, OfferTheTwinsOfAShapeAndJudgeSlantAndSublines) {
  ASSERT_EQ(start({LANGUAGES::english}), CLASSIFIER_NAME::CSEL);
  EXPECT_EQ(choices_for(u"l"), u"lI1");
  // A sans "l" is a bare stroke, so the 1 that the serif shape allows has to drop out.
  const std::u16string for_bare_stroke = choices_for(u"l", test::sans);
  EXPECT_TRUE(for_bare_stroke.starts_with(u"lI"));
  EXPECT_EQ(for_bare_stroke.find(u'1'), for_bare_stroke.npos);
  EXPECT_EQ(choices_for(u"o"), u"oO0");
  EXPECT_FALSE(flags.has(CLUMPGRP_FLAGS::bad_sublines));
  // Both sizes of the ring give the same list with the small "o" in front. The size shows in the
  // sublines alone, which do not fit when a capital is taken for a small letter.
  EXPECT_EQ(choices_for(u"O"), u"oO0");
  EXPECT_TRUE(flags.has(CLUMPGRP_FLAGS::bad_sublines));
  choices_for(u"H");
  EXPECT_TRUE(flags.has(CLUMPGRP_FLAGS::upright_vote));
  choices_for(u"H", test::serif_italic);
  EXPECT_TRUE(flags.has(CLUMPGRP_FLAGS::italic_vote));
}

TEST_F(CselCallbacks, EnglishGivesWayToALanguageWithMoreLetters) {
  start({LANGUAGES::english, LANGUAGES::french});
  EXPECT_EQ(choices_for(u"è"), u"è");
  start({LANGUAGES::english});
  EXPECT_FALSE(is_one_of(u'è', choices_for(u"è")));
}

TEST_F(CselCallbacks, EachLanguageOfAPageNeedsItsFiles) {
  // The process id keeps the folders of test runs at the same time apart.
  const std::filesystem::path folder = std::filesystem::path(testing::TempDir()) / ("csel-" + std::to_string(getpid()));
  std::filesystem::create_directory(folder);
  for (const auto& file : std::filesystem::directory_iterator(test::source_folder() / "data")) {
    // Links just the English and French files, so any other language is without its data.
    const std::string name = file.path().filename();
    if (name.starts_with("qveng") || name.starts_with("qvfrn")) std::filesystem::create_symlink(file, folder / name);
  }
  set_data_folder(folder);
  const std::vector with_french{LANGUAGES::english, LANGUAGES::french};
  ASSERT_EQ(start(with_french), CLASSIFIER_NAME::CSEL);
  EXPECT_TRUE(csel_can_read(with_french));
  const std::vector with_polish{LANGUAGES::english, *language_from_code("pol")};
  // The start succeeds even though a language lacks its files; csel_can_read is what tells the
  // difference.
  ASSERT_EQ(start(with_polish), CLASSIFIER_NAME::CSEL);
  EXPECT_FALSE(csel_can_read(with_polish));
  // This deletes the links and not the files they point to.
  std::filesystem::remove_all(folder);
}

TEST_F(CselCallbacks, WithoutDataTheyAnswerNothing) {
  // The folder exists but holds no classifier data. Classifying after the failed start must give
  // an empty list.
  set_data_folder(test::source_folder() / "tests");
  EXPECT_EQ(start({LANGUAGES::english}), CLASSIFIER_NAME::UNKNOWN);
  EXPECT_EQ(choices_for(u"a"), u"");
}

}  // namespace
}  // namespace zelk
