// What the child of a fork() can do here, whatever its parent was doing.
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <functional>
#include <future>
#include <utility>

#include "engine/face/zelk.h"
#include "host/base/memory.h"
#include "host/services/caught_output.h"
#include "host/services/threads.h"
#include "tests/support/rendered_text.h"
#include "zelk/reader.h"

namespace zelk::reader {
namespace {

constexpr unsigned longest_life = 1800;  // in seconds: it only ends a hang, since the thread sanitizer is slow
constexpr int as_expected = 0;

// The status with which a child ends, as wait() gives it.
int status_of(pid_t child) {
  int status = -1;
  waitpid(child, &status, 0);
  return status;
}

int status_of_child(const std::function<bool()>& is_as_expected) {
  const pid_t child = fork();
  if (child != 0) return status_of(child);
  alarm(longest_life);
  try {
    _exit(is_as_expected() ? as_expected : 1);
  } catch (const std::exception&) {
    _exit(2);
  }
}

constexpr const char* printed_text = "The boats came home\n";
Image printed_line() {
  const training::GreyImage grey = test::render_line(u"The boats came home", {}).grey;
  return Image::from_pixels({.bytes = grey.pixels, .width = grey.width, .height = grey.height});
}

bool is_refused(const std::function<void()>& call) try {
  call();
  return false;
} catch (const Error& error) {
  return std::string_view(error.what()).starts_with("forked while a page was being read");
}

TEST(ForkedChild, IsRefusedOnlyIfAnotherThreadWasReading) {
  const Image image = printed_line();
  std::promise<void> begun, forked;
  auto other = std::async(std::launch::async, [&] {
    Options options;
    options.progress = [&, is_first = true](Stage, int) mutable {
      if (std::exchange(is_first, false)) {
        begun.set_value();
        forked.get_future().wait();
      }
      return true;
    };
    return read_page(image, options).text;
  });
  begun.get_future().wait();

  const std::string pdf = "%PDF-1.4";
  const std::function<void()> calls[] = {
      [&] { read_page(image); },
      [&] {
        Image::from_bytes({reinterpret_cast<const std::uint8_t*>(pdf.data()), pdf.size()});
      },
      [] { settings(); },
      [] { on_warning(nullptr); },
  };
  for (const auto& call : calls) {
    EXPECT_EQ(status_of_child([&] { return is_refused(call); }), as_expected) << &call - calls;
  }
  EXPECT_EQ(status_of_child([] { return ShutdownRecognition() == RECERR::busy; }), as_expected);

  forked.set_value();
  EXPECT_EQ(other.get(), printed_text);
  EXPECT_EQ(status_of_child([&] { return read_page(image).text == printed_text; }), as_expected);
}

TEST(ForkedChild, IsRefusedAtOnceIfTheProgressFunctionForked) {
  const Image image = printed_line();
  for (const Stage stage : {Stage::layout, Stage::reading}) {
    pid_t child = -1;
    Options options;
    options.progress = [&](Stage current, int) {
      if (child == 0) _exit(2);  // it has gone on with the page
      if (child < 0 && current == stage && (child = fork()) == 0) alarm(longest_life);
      return true;
    };
    std::string text;
    const bool refused = is_refused([&] { text = read_page(image, options).text; });
    if (child == 0) _exit(refused ? as_expected : 1);
    EXPECT_EQ(text, printed_text);
    EXPECT_EQ(status_of(child), as_expected);
  }
}

TEST(ForkedChild, DoesNotWaitForATaskThatIsLeftBehind) {
  set("Kernel.Threads", "2");
  std::promise<void> forked;
  ForkHandle task = ImgFork([&] {
    forked.get_future().wait();
    return RECERR::ok;
  });
  EXPECT_EQ(status_of_child([&] { return ImgJoin(task) == RECERR::busy; }), as_expected);
  forked.set_value();
  EXPECT_EQ(ImgJoin(task), RECERR::ok);
  set("Kernel.Threads", "0");
}

TEST(ForkedChild, FindsTheMemoryPoolFree) {
  std::atomic<bool> done = false;
  const auto other = std::async(std::launch::async, [&] {
    while (!done) tidyup_fastmem();
  });
  for (int times = 0; times < 50; ++times) {
    EXPECT_EQ(status_of_child([] {
                tidyup_fastmem();
                return true;
              }),
              as_expected);
  }
  done = true;
}

TEST(ForkedChild, HasItsStandardErrorWhileTheParentCatchesItsOwn) {
  testing::internal::CaptureStderr();
  {
    const CaughtStandardError catcher;
    EXPECT_EQ(status_of_child([] { return write(STDERR_FILENO, "from the child", 14) == 14; }), as_expected);
  }
  EXPECT_EQ(testing::internal::GetCapturedStderr(), "from the child");
}

}  // namespace
}  // namespace zelk::reader
