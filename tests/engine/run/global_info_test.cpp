/*
 * Covers the run-wide state: the languages taken over from a page, progress reports with
 * cancellation, and the numbered log. These are static members that outlive a test, so what one
 * call leaves behind decides what the next one reports as changed. A callback or page pointer set
 * here is cleared again before the object it relies on goes away.
 */
#include "engine/run/global_info.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "engine/run/global_logger.h"
#include "host/page/page.h"
#include "host/services/files.h"
#include "host/services/settings.h"

namespace zelk {
namespace {

using enum LANGUAGES;

bool inherit(const LanguageSet& languages) {
  CPage page;
  page.SetEnabledLanguages(languages);
  GlobalInfo::set_hpage(&page);
  const bool changed = GlobalInfo::inherit_langs();
  // The page is a local object, so the global pointer to it has to be reset before returning.
  GlobalInfo::set_hpage(nullptr);
  return changed;
}

TEST(GlobalInfo, InheritsAndClassifiesThePagesLanguages) {
  EXPECT_TRUE(inherit({LANGUAGES{37}, french, serbian}));
  // The same languages in another order are no change, because the stored list has an order of its
  // own.
  EXPECT_FALSE(inherit({french, serbian, LANGUAGES{37}}));
  EXPECT_EQ(GlobalInfo::langs, (std::vector{french, serbian, LANGUAGES{37}}));
  EXPECT_EQ(GlobalInfo::nonlatin_lang(), russian);
  EXPECT_EQ(GlobalInfo::language_type().bits(), 5u);

  // A page without languages falls back to english, which still counts as a change from the three
  // stored before.
  EXPECT_TRUE(inherit({}));
  EXPECT_EQ(GlobalInfo::langs, std::vector{english});
  EXPECT_FALSE(GlobalInfo::lang_isnt_latin());
  EXPECT_TRUE(GlobalInfo::language_type().none());

  ASSERT_EQ(set_value("trv_vie_disables_eng", "1"), SetResult::done);
  // With the setting on, vietnamese pushes english out of the list.
  EXPECT_TRUE(inherit({english, vietnamese}));
  EXPECT_EQ(GlobalInfo::langs, std::vector{vietnamese});
}

TEST(GlobalInfo, ACallbacksAnswerCancelsTheRun) {
  int percent = 0;
  GlobalInfo::g_pUserData = &percent;
  GlobalInfo::g_pCallBack = [](const ProgressRecord* record, void* context) {
    *static_cast<int*>(context) = record->percent;
    // Any answer other than 0 stops the run and is kept as cancelRC. Here 10 passes, while 150
    // arrives capped as 99 and cancels.
    return record->percent < 50 ? 0 : static_cast<int>(RECERR::stopped_by_callback);
  };
  GlobalInfo::tarvo_progress(10);
  EXPECT_FALSE(GlobalInfo::cancel);
  GlobalInfo::tarvo_progress(150);
  EXPECT_EQ(percent, 99);
  EXPECT_TRUE(GlobalInfo::cancel);
  EXPECT_EQ(GlobalInfo::cancelRC, RECERR::stopped_by_callback);
  GlobalInfo::g_pCallBack = nullptr;
}

TEST(GlobalLogger, NumbersLinesByPage) {
  const std::string folder = testing::TempDir() + "zelk_logger_test";
  ASSERT_EQ(set_value("Kernel.DebugFolder", folder), SetResult::done);
  ASSERT_EQ(set_value("debugLogFname", "log.txt"), SetResult::done);
  GlobalLogger::log("forgotten\n");
  // Clearing drops the line logged before it, so the expected text starts with the first page.
  GlobalLogger::clearFile();
  // Folder and extension are stripped, and the dot in "scans.d" must not confuse that. The first
  // two names both become "a" and share a count, 0 and 1; "b" starts again at 0.
  for (const char* page : {"scans.d/a.png", "a.tif", "b"}) {
    GlobalInfo::set_name(page);
    GlobalLogger::my_snprintf("%s\n", GlobalInfo::get_name().c_str());
    GlobalLogger::countedLog();
  }
  const auto log = LoadedFile::open(folder + "/log.txt");
  ASSERT_TRUE(log);
  EXPECT_EQ(std::string(log->bytes().begin(), log->bytes().end()), "0: a\n1: a\n0: b\n");
  std::filesystem::remove_all(folder);
}

}  // namespace
}  // namespace zelk
