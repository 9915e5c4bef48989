#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <filesystem>
#include <new>
#include <stdexcept>

#include "host/base/memory.h"
#include "host/image/pixels.h"
#include "host/page/preparation/image_file.h"
#include "host/services/debug_window.h"
#include "host/services/files.h"
#include "host/services/log.h"
#include "host/services/settings.h"
#include "host/services/threads.h"

namespace zelk {
namespace {

TEST(Settings, AreSetByKeyInAnyCaseAndRefuseNonsense) {
  DOUBLE_THRESHOLD factor{"test_factor", 1.5};
  EXPECT_EQ(set_value("KERNEL.Decomp.Table.Flags", "0x1e"), SetResult::done);
  EXPECT_EQ(set_value("test_factor", "2.25"), SetResult::done);
  EXPECT_EQ(set_value("test_factors", "2"), SetResult::unknown_key);
  for (const char* text : {"", "3x", "nan", "99999999999e999", "2000000"}) {
    EXPECT_EQ(set_value("test_factor", text), SetResult::bad_value) << text;
    EXPECT_EQ(set_value("Kernel.Decomp.Table.Flags", text), SetResult::bad_value) << text;
  }
  EXPECT_EQ(factor.value(), 2.25);
  EXPECT_EQ(sts_DecompTableFlags.value(), 30);
  sts_DecompTableFlags.reset();

  Tunable<I2BOX> area{"test_area", {}};
  EXPECT_EQ(set_value("test_area", "10,20,300,40"), SetResult::done);
  EXPECT_EQ(area.text(), "10,20,300,40");
  for (const char* text : {"10,20,300", "10,20,300,40,5", "10,20,300,", "10,20,300,99999"}) {
    EXPECT_EQ(set_value("test_area", text), SetResult::bad_value) << text;
  }
  EXPECT_EQ(set_value("test_area", ""), SetResult::done);
  EXPECT_TRUE(area.value().is_unset());
}

TEST(Threads, ATaskKeepsTheSettingsItWasForkedWith) {
  ForkHandle task;
  int seen = 0;
  {
    const SettingsScope scope{{sts_DecompTableDetectFlags, 8}};
    task = ImgFork([&] {
      seen = sts_DecompTableDetectFlags;
      return RECERR::no_image;
    });
  }
  EXPECT_EQ(sts_DecompTableDetectFlags.value(), 0);
  EXPECT_EQ(ImgJoin(task), RECERR::no_image);
  EXPECT_EQ(ImgJoin(task), RECERR::ok);
  EXPECT_EQ(seen, 8);
}

TEST(Threads, FailuresReachTheCaller) {
  const Task fine = [] { return RECERR::ok; };
  EXPECT_EQ(ImgStartFunctionsParallel([]() -> RECERR { throw std::bad_alloc(); }, fine), RECERR::out_of_memory);
  EXPECT_EQ(ImgStartFunctionsParallel(fine, []() -> RECERR { throw RECERR::cancelled; }), RECERR::cancelled);
  const auto fails_once = [](int index) {
    if (index == 50) throw std::runtime_error("failed");
  };
  EXPECT_THROW(ImgStartMultiThreadFunction(100, fails_once), std::runtime_error);
}

TEST(SmallBlocks, NeverOverlapAndMayChangeThreads) {
  constexpr int count = 3000;
  const auto size_of = [](int i) { return i % 600 + 1; };
  std::vector<char*> blocks(count);
  for (int round = 0; round < 3; ++round) {
    ImgStartMultiThreadFunction(count, [&](int i) {
      blocks[i] = static_cast<char*>(D_alloc_small(size_of(i)));
      std::memset(blocks[i], i, size_of(i));
    });
    for (int i = 0; i < count; ++i) {
      ASSERT_EQ(std::count(blocks[i], blocks[i] + size_of(i), static_cast<char>(i)), size_of(i));
      D_free_small(blocks[i], size_of(i));
    }
    tidyup_fastmem();
  }
}

TEST(Files, AMissingDataFileIsReportedOnce) {
  static std::vector<std::string> heard;
  set_warning_handler([](std::string_view message) { heard.emplace_back(message); });
  set_data_folder("/no/such/folder");
  EXPECT_FALSE(open_data_file("model.bin"));
  EXPECT_FALSE(open_data_file("model.bin"));
  set_data_folder("");
  set_warning_handler(nullptr);
  ASSERT_EQ(heard.size(), 1u);
  EXPECT_TRUE(heard[0].starts_with("/no/such/folder/model.bin: "));
}

TEST(Files, DebugOutputStaysInTheDebugFolder) {
  const std::string folder = testing::TempDir() + "zelk_debug_folder_test";
  ASSERT_EQ(set_value("Kernel.DebugFolder", folder), SetResult::done);
  EXPECT_EQ(debug_path("c:\\temp\\../tree.txt"), folder + "/tree.txt");

  PIXELS page(100, 60, 1);
  page.fill({10, 10, 30, 40}, 1);
  const auto window = MANWIN::create_window("../blocks", page);
  window->pen_color(MW_COLOR::red);
  window->brush_color(MW_COLOR::yellow);
  window->rectangle(I2BOX(50, 10, 900, 30));
  window->text({40, 50}, "line 1");
  const std::filesystem::path picture = window->update();
  EXPECT_EQ(picture.parent_path(), folder);
  EXPECT_GT(std::filesystem::file_size(picture), 0u);
  std::filesystem::remove_all(folder);
}

TEST(DebugPictures, KeepTheColoursOfTheirBackground) {
  const std::string folder = testing::TempDir() + "zelk_debug_colours_test";
  ASSERT_EQ(set_value("Kernel.DebugFolder", folder), SetResult::done);
  std::filesystem::create_directories(folder);
  PIXELS coloured(1, 1, 24);
  coloured.set_pixel(0, 0, 0x0000FF);
  PIXELS indexed(1, 1, 8);
  indexed.set_palette({RGB8{255, 0, 0}});
  for (const PIXELS* background : {&coloured, &indexed}) {
    const CImage picture = ImageFile(MANWIN::create_window("red", *background)->update()).read_page(0);
    EXPECT_EQ(picture.GetPixel(1, 1), (RGB8{255, 160, 160}.packed()));
  }
  std::filesystem::remove_all(folder);
}

}  // namespace
}  // namespace zelk
