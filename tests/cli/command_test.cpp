#include <gmock/gmock.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <fstream>
#include <iterator>

#include "tests/support/paths.h"
#include "tests/support/rendered_text.h"

namespace zelk {
namespace {

namespace fs = std::filesystem;
using ::testing::HasSubstr;

class Command : public ::testing::Test {
 protected:
  struct Outcome {
    int status;
    std::string out;
    std::string err;
  };

  void SetUp() override { fs::create_directories(folder_); }
  void TearDown() override { fs::remove_all(folder_); }

  void write(const std::string& name, const std::string& bytes) { std::ofstream(folder_ / name) << bytes; }

  fs::path path_of(const std::string& name) const { return folder_ / name; }

  Outcome shell(const std::string& line) {
    const int status = std::system(("cd '" + folder_.string() + "' && (" + line + ") >out 2>err").c_str());
    return {WEXITSTATUS(status), read("out"), read("err")};
  }
  Outcome zelk(const std::string& arguments) {
    return shell("'" + (test::build_folder() / "zelk").string() + "' " + arguments);
  }

 private:
  std::string read(const std::string& name) {
    std::ifstream file(folder_ / name);
    return {std::istreambuf_iterator<char>(file), {}};
  }

  const fs::path folder_ = fs::temp_directory_path() / ("zelk-command-" + std::to_string(getpid()));
};

TEST_F(Command, BadUsageIsNamedAndGivesStatus2) {
  const std::pair<const char*, const char*> cases[] = {
      {"", "IMAGE"},
      {"--frobnicate a.png", "--frobnicate"},
      {"--lang eng,xyz a.png", "xyz"},
      {"--lang eng,swe a.png", "eng, deu, fra, spa"},
      {"--lang '' a.png", "--lang"},
      {"--dpi 0 a.png", "--dpi"},
      {"--set nonesuch=1 a.png", "nonesuch"},
      {"--set title_on a.png", "KEY=VALUE"},
      {"--set title_on=maybe a.png", "maybe"},
      {"--data nowhere a.png", "nowhere"},
  };
  for (const auto& [arguments, named] : cases) {
    const Outcome outcome = zelk(arguments);
    EXPECT_EQ(outcome.status, 2) << arguments;
    EXPECT_THAT(outcome.err, HasSubstr(named));
    EXPECT_EQ(outcome.out, "");
  }
}

TEST_F(Command, EachBadFileGetsOneLineAndTheRunGoesOn) {
  write("empty.png", "");
  write("prose.png", "This is not a picture at all.");
  write("cut.pgm", "P5 100 100 255\nabc");
  write("huge.pbm", "P4 90000 90000\nabc");
  const Outcome outcome = zelk(
      "--lang eng,fra --set title_on=0 --set kernel.retaincolor=0 absent.png empty.png prose.png cut.pgm huge.pbm");
  EXPECT_EQ(outcome.status, 1);
  EXPECT_EQ(outcome.out, "");
  EXPECT_EQ(std::ranges::count(outcome.err, '\n'), 5) << outcome.err;
  for (const std::string name : {"absent.png", "empty.png", "prose.png", "cut.pgm", "huge.pbm"}) {
    EXPECT_THAT(outcome.err, HasSubstr("zelk: " + name + ": "));
  }
}

TEST_F(Command, OnlyTheMainClassifiersFilesAreIndispensable) {
  ASSERT_TRUE(test::bilevel_pixels(
                  test::render_page(
                      u"The horses of the king were the swiftest in all the land, and nobody could overtake them.", {}))
                  .write_file(path_of("page.png")));
  const struct {
    std::string lost;
    std::string options;
    bool is_read;
  } cases[] = {
      {"qvengb.bin", "", false}, {"qvengz.bin", "--layout", false}, {"qvspnp.bin", "--lang eng,fra,spa", false},
      {"pcc.bin", "", true},     {"latin1.shp", "", true},
  };
  for (const auto& [lost, options, is_read] : cases) {
    fs::copy(test::source_folder() / "data", path_of("data"));
    ASSERT_TRUE(fs::remove(path_of("data") / lost));
    const Outcome outcome = zelk("--data data " + options + " page.png");
    EXPECT_EQ(outcome.status, is_read ? 0 : 1) << lost;
    EXPECT_THAT(outcome.err, HasSubstr(lost + ": cannot open"));
    EXPECT_EQ(outcome.out.find("horses") != std::string::npos, is_read) << lost << outcome.out;
    fs::remove_all(path_of("data"));
  }
}

TEST_F(Command, RunsWhereverItsInstallationIsMoved) {
  const Outcome outcome = shell("cmake --install '" + test::build_folder().string() +
                                "' --prefix first >log && mv first moved && moved/bin/zelk --help");
  EXPECT_EQ(outcome.status, 0) << outcome.err;
  EXPECT_THAT(outcome.out, HasSubstr("--layout"));
}

}  // namespace
}  // namespace zelk
