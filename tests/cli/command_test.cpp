#include <gmock/gmock.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <fstream>
#include <iterator>
#include <nlohmann/json.hpp>
#include <sstream>

#include "host/language/utf8.h"
#include "tests/support/colour_page.h"
#include "tests/support/paths.h"
#include "tests/support/rendered_text.h"
#include "tests/support/tiff_file.h"
#include "training/corpus/alphabet.h"
#include "training/langpack/page_truth.h"

namespace zelk {
namespace {

namespace fs = std::filesystem;
using ::testing::HasSubstr;

test::TiffPage page_saying(std::u16string_view text, const test::PageDesign& design = {}) {
  const training::GreyImage grey = test::render_line(text, design).grey;
  return {static_cast<std::uint32_t>(grey.width), static_cast<std::uint32_t>(grey.height), grey.pixels};
}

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
    return shell(test::emulator() + " '" + (test::build_folder() / "zelk").string() + "' " + arguments);
  }

  std::string read(const fs::path& name) {
    std::ifstream file(folder_ / name);
    return {std::istreambuf_iterator<char>(file), {}};
  }

 private:
  const fs::path folder_ = fs::temp_directory_path() / ("zelk-command-" + std::to_string(getpid()));
};

TEST_F(Command, BadUsageIsNamedAndGivesStatus2) {
  const std::pair<const char*, const char*> cases[] = {
      {"", "IMAGE"},
      {"--frobnicate a.png", "--frobnicate"},
      {"-dash.png", "-dash.png"},
      {"--lang eng,xyz a.png", "xyz"},
      {"--lang eng,jpn a.png", "eng, deu, fra, "},
      {"--lang '' a.png", "--lang"},
      {"--dpi 0 a.png", "--dpi"},
      {"--set nonesuch=1 a.png", "nonesuch"},
      {"--set title_on a.png", "KEY=VALUE"},
      {"--set title_on=maybe a.png", "maybe"},
      {"--set chop_prefilter_divisor=0 a.png", "which takes 1 to"},
      {"--set edges_coverage_pad_divisor=0 a.png", "which takes 1 to"},
      {"--set simplify_gap_max_div=0 a.png", "which takes 1 to"},
      {"--set baseline_size_window=0 a.png", "which takes 1 to"},
      {"--set colcuts_default_value=2147483647 a.png", "colcuts_default_value"},
      {"--set fpdetect_min_width=1e30 a.png", "fpdetect_min_width"},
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

TEST_F(Command, NamesCannotAddLinesOrCommandsToAMessage) {
  write("note.tif", test::tiff_bytes({page_saying(u"The boats came home")}));
  const std::string name = R"sh("$(printf 'a\nb\033[31m')")sh";
  const std::string shown = R"(a\nb\x1B[31m)";
  const std::pair<std::string, std::string> cases[] = {
      {name, "zelk: " + shown + ": "},
      {"--lang " + name + " a.png", "zelk: --lang: unknown language '" + shown + "'"},
      {"--set " + name + " a.png", "zelk: --set: '" + shown + "' is not"},
      {"--set " + name + "=1 a.png", "zelk: --set: unknown key '" + shown + "'"},
      {"--set title_on=" + name + " a.png", "zelk: --set: '" + shown + "' is no value"},
      {"--data " + name + " a.png", shown},
      {"--" + name + " a.png", shown},
      {"--layers note.tif/" + name + " note.tif", "zelk: note.tif: cannot write note.tif/" + shown + "/note-1: "},
      {"--set Kernel.DataFolder=" + name + " --layout note.tif", "zelk: " + shown + "/"},
      {"--set Kernel.LogLevel=2 --set Kernel.DataFolder=" + name + " --layout note.tif", "zelk: " + shown + "/"},
  };
  for (const auto& [arguments, message] : cases) {
    const Outcome outcome = zelk(arguments);
    EXPECT_THAT(outcome.err, HasSubstr(message)) << arguments;
    EXPECT_THAT(outcome.err, ::testing::Not(::testing::AnyOf(HasSubstr("\033"), HasSubstr("\nb")))) << arguments;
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

TEST_F(Command, OnlyWornStripsAskForTheNetworkOfReceipts) {
  const std::u16string bill =
      u"Horses and carts\nHay 12.50\nOats 7.25\nShoes 31.00\nStable 18.40\nTotal 69.15\nCash 70.00\nChange 0.85";
  constexpr training::Degradation thermal{
      .blur = 1.6f, .upscaling = 2.4f, .sharpening = 1.5f, .dot_size = 3, .fading = 0.3f};
  const auto draw = [&](const char* name, const training::PageDesign& design) {
    return test::grey_pixels(test::render_page(bill, design)).write_file(path_of(name));
  };
  ASSERT_TRUE(draw("receipt.png", {.leading = 3, .degradation = thermal}));
  ASSERT_TRUE(draw("column.png", {.leading = 3}));
  ASSERT_TRUE(draw("page.png", {.width = 2000, .degradation = thermal}));
  const std::string receipt = zelk("receipt.png").out;
  EXPECT_EQ(zelk("receipt.png page.png receipt.png").out, receipt + '\f' + zelk("page.png").out + '\f' + receipt);

  fs::copy(test::source_folder() / "data", path_of("data"));
  ASSERT_TRUE(fs::remove(path_of("data") / "pcc-receipts.bin"));
  for (const auto& [pictures, warns] :
       {std::pair{"page.png column.png", false}, {"page.png receipt.png page.png", true}}) {
    const Outcome outcome = zelk(std::string("--data data ") + pictures);
    EXPECT_EQ(outcome.status, 0);
    EXPECT_THAT(outcome.out, HasSubstr("Change 0.85"));
    EXPECT_EQ(outcome.err.find("pcc-receipts.bin: cannot open") != std::string::npos, warns) << pictures;
  }
}

TEST_F(Command, ADataFileWithOneFlippedBitIsNamed) {
  write("note.tif", test::tiff_bytes({page_saying(u"The boats came home")}));
  fs::copy(test::source_folder() / "data", path_of("data"));
  for (const std::string name :
       {"charsettable.chr", "latin1.shp", "english.lng", "vtdata.bin", "words-eng.bin", "pcc.bin", "qvengb.bin"}) {
    const std::string whole = read("data/" + name);
    std::string damaged = whole;
    damaged[damaged.size() / 2] ^= 1;
    write("data/" + name, damaged);
    const Outcome outcome = zelk("--data data note.tif");
    EXPECT_LE(outcome.status, 1) << name;
    EXPECT_THAT(outcome.err, HasSubstr(name + ": this data file is damaged"));
    write("data/" + name, whole);
  }
}

#ifndef ZELK_SANITIZE  // the sanitizers need far more address space
TEST_F(Command, ShortOfMemoryItReadsTheSameOrSaysSo) {
  write("note.tif", test::tiff_bytes({page_saying(u"The boats came home")}));
  const std::string command = "'" + (test::build_folder() / "zelk").string() + "' note.tif";
  const std::string text = shell(command).out;
  // With less, the libraries do not even load, and nothing can answer yet.
  for (int mebibytes = 26; mebibytes <= 48; mebibytes += 2) {
    const Outcome outcome = shell("ulimit -v " + std::to_string(1024 * mebibytes) + "; " + command);
    if (outcome.status == 0) {
      EXPECT_EQ(outcome.out, text) << mebibytes << " MiB";
    } else {
      EXPECT_LT(outcome.status, 128) << mebibytes << " MiB";  // else it was killed by a signal
      EXPECT_EQ(std::ranges::count(outcome.err, '\n'), 1) << outcome.err;
    }
  }
}
#endif

TEST_F(Command, ReadsTheSamplePage) {
  const fs::path samples = test::source_folder() / "samples";
  const Outcome outcome = zelk("'" + (samples / "page.png").string() + "'");
  EXPECT_EQ(outcome.status, 0);
  EXPECT_EQ(outcome.err, "");
  const std::u16string truth = training::to_utf16(read(samples / "page.txt"));
  EXPECT_LE(training::edit_distance(training::to_utf16(outcome.out), truth), std::ssize(truth) / 200) << outcome.out;
}

TEST_F(Command, PagesArePartedByFormFeedsAndABadOneKeepsItsPlace) {
  write("book.tif",
        test::tiff_bytes(
            {page_saying(u"The boats came home"), {90000, 90000, {0, 0}}, page_saying(u"before the storm")}));
  write("note.tif", test::tiff_bytes({page_saying(u"and the harbour was calm")}));
  const Outcome outcome = zelk("book.tif note.tif");
  EXPECT_EQ(outcome.status, 1);
  EXPECT_EQ(outcome.out, "The boats came home\n\f\fbefore the storm\n\fand the harbour was calm\n");
  EXPECT_THAT(outcome.err, ::testing::StartsWith("zelk: book.tif, page 2: "));
}

TEST_F(Command, JsonAndLayoutSpeakInThePixelsOfTheInput) {
  constexpr std::u16string_view text = u"The boats came home before the storm";
  const test::PageDesign coarse{.dpi = 150};
  const test::RenderedPage printed = test::render_line(text, coarse);
  write("coarse.tif", test::tiff_bytes({page_saying(text, coarse)}));

  const Outcome outcome = zelk("--json --dpi 150 coarse.tif");
  ASSERT_EQ(outcome.status, 0) << outcome.err;
  EXPECT_EQ(std::ranges::count(outcome.out, '\n'), 1);
  const auto page = nlohmann::json::parse(outcome.out);
  EXPECT_EQ(page.at("width"), printed.grey.width);
  EXPECT_EQ(page.at("dpi"), 150);
  ASSERT_EQ(page.at("zones").size(), 1u);
  std::string letters;
  for (const auto& letter : page.at("letters")) letters += letter.at("text").get<std::string>();
  EXPECT_EQ(letters, to_utf8(printed.text()));
  const auto& first = page.at("letters").at(0);
  const tagRECT ink = printed.glyphs.front().box;
  EXPECT_THAT(first.at("box").get<std::vector<double>>(),
              ::testing::Pointwise(::testing::DoubleNear(2), std::vector{ink.left, ink.top, ink.right, ink.bottom}));
  EXPECT_GT(first.at("confidence"), 50);
  EXPECT_NEAR(first.at("size").get<double>(), 11, 1);
  EXPECT_EQ(first.at("style").dump(), R"(["serif"])");

  EXPECT_THAT(zelk("--layout coarse.tif").out, ::testing::MatchesRegex("text( [0-9]+){4}\n"));
}

TEST_F(Command, JsonGivesColoursOnlyWhenAsked) {
  test::ColourPage drawn({1000, 400});
  drawn.fill({60, 60, 940, 340}, test::yellow_tint);
  drawn.write({120, 120, 880, 300}, test::sample_text, {test::red_ink}, {.font = test::sans_bold});
  drawn.image.Save(path_of("tint.png"));

  const auto page = nlohmann::json::parse(zelk("--json --colour tint.png").out);
  EXPECT_EQ(page.at("zones").at(0).at("background"), "#fff0aa");
  EXPECT_EQ(page.at("letters").at(0).at("background"), "#fff0aa");
  EXPECT_THAT(page.at("letters").at(0).at("colour").get<std::string>(), ::testing::MatchesRegex("#[bc].[01].[12]."));
  EXPECT_THAT(zelk("--json tint.png").out, ::testing::Not(HasSubstr("#")));
}

TEST_F(Command, JsonGivesTheShadesOfAGreyPage) {
  test::ColourPage drawn({1000, 400});
  drawn.fill({60, 60, 940, 340}, {40, 40, 40});
  drawn.write({120, 120, 880, 300}, u"Boats - and more boats", {test::white_paper}, {.font = test::sans});
  drawn.image.ConvertImageArea(drawn.image, 8);
  drawn.image.Save(path_of("panel.png"));

  const auto letters = nlohmann::json::parse(zelk("--json --colour panel.png").out).at("letters");
  EXPECT_EQ(letters.at(0).at("background"), "#282828");
  for (const auto& letter : letters) EXPECT_EQ(letter.value("colour", ""), "#ffffff") << letter;
}

TEST_F(Command, WritesTheLayersOfEachPageIntoItsOwnFolder) {
  const auto files_in = [&](const std::string& folder) {
    std::vector<std::string> names;
    for (const auto& entry : fs::directory_iterator(path_of(folder))) names.push_back(entry.path().filename());
    return names;
  };
  using ::testing::UnorderedElementsAre;
  write("note.tif",
        test::tiff_bytes({page_saying(u"The boats came home"), {64, 64, std::vector<std::uint8_t>(4096, 240)}}));
  const Outcome outcome = zelk("--layers parts note.tif");
  EXPECT_EQ(outcome.status, 0) << outcome.err;
  EXPECT_THAT(files_in("parts/note-1"),
              UnorderedElementsAre("background.png", "selector.png", "foreground.png", "layers.json"));
  EXPECT_THAT(files_in("parts/note-2"), UnorderedElementsAre("background.png", "layers.json"));

  // The selector is bilevel, which is no failure.
  const Outcome bilevel = zelk("--layers parts parts/note-1/selector.png");
  EXPECT_EQ(bilevel.status, 0);
  EXPECT_EQ(bilevel.out, "The boats came home\n");
  EXPECT_THAT(bilevel.err, HasSubstr("no layers"));

  EXPECT_EQ(zelk("--layers parts --set Kernel.MRC.MultiSelectorLayer=1 note.tif ./note.tif").status, 0);
  const auto listing_in = [&](const std::string& folder) {
    return nlohmann::json::parse(read(folder + "/layers.json"));
  };
  for (const auto& [folder, file] : {std::pair("parts/note-1", "note.tif"), {"parts/note-1.2", "./note.tif"}}) {
    EXPECT_THAT(files_in(folder), UnorderedElementsAre("background.png", "layer-1-mask.png", "layers.json"));
    EXPECT_EQ(listing_in(folder)["file"], file);
  }
  const auto ink = listing_in("parts/note-1")["layers"][1];
  EXPECT_EQ(ink["mask"], "layer-1-mask.png");
  EXPECT_THAT(ink["colour"].get<std::string>(), ::testing::MatchesRegex("#([0-3].){3}"));

  const Outcome unwritable = zelk("--layers note.tif note.tif");
  EXPECT_EQ(unwritable.status, 1);
  EXPECT_THAT(unwritable.err, HasSubstr("cannot write note.tif/note-1: "));
}

TEST_F(Command, EverySettingCanBeGivenItsListedDefault) {
  write("note.tif", test::tiff_bytes({page_saying(u"The boats came home")}));
  const Outcome listed = zelk("--settings");
  ASSERT_THAT(listed.out, HasSubstr("\nKernel.Ocr.Quotes.ByShape=1\n"));
  std::string options;
  std::istringstream lines(listed.out);
  for (std::string line; std::getline(lines, line);) options += "--set '" + line.substr(0, line.find('\t')) + "' ";
  const Outcome outcome = zelk(options + "note.tif");
  EXPECT_EQ(outcome.out, "The boats came home\n") << outcome.err;
}

TEST_F(Command, TracesTheLettersInTheAreaOfInterest) {
  write("note.tif", test::tiff_bytes({page_saying(u"The boats came home")}));
  const std::string traced = "--set Kernel.LogLevel=6 --set amm_debug_level=15 note.tif";
  EXPECT_THAT(zelk(traced).err, ::testing::Not(HasSubstr("\nprototype ")));
  EXPECT_THAT(zelk("--set area_of_interest=0,0,9999,9999 " + traced).err, HasSubstr("\nprototype "));
}

TEST_F(Command, ReadsStandardInputAndPipes) {
  write("note.tif", test::tiff_bytes({page_saying(u"The boats came home")}));
  EXPECT_EQ(zelk("- <note.tif").out, "The boats came home\n");
  shell("mkfifo pipe && (cat note.tif >pipe &)");
  EXPECT_EQ(zelk("pipe").out, "The boats came home\n");
  EXPECT_EQ(zelk("- </dev/null").status, 1);
}

TEST_F(Command, AFailedWriteEndsTheRun) {
  write("note.tif", test::tiff_bytes({page_saying(u"The boats came home")}));
  const Outcome unwritten = zelk("note.tif note.tif 1<note.tif");
  EXPECT_EQ(unwritten.status, 1);
  EXPECT_THAT(unwritten.err, ::testing::MatchesRegex("zelk: standard output: [^\n]*\n"));
  EXPECT_THAT(zelk("--help 1<note.tif").err, ::testing::MatchesRegex("zelk: standard output: [^\n]*\n"));
}

TEST_F(Command, ReadsWhereverItsInstallationIsMoved) {
  write("note.tif", test::tiff_bytes({page_saying(u"The boats came home")}));
  const Outcome outcome =
      shell("cmake --install '" + test::build_folder().string() + "' --prefix first >log && mv first moved && " +
            test::emulator() + " moved/bin/zelk note.tif");
  EXPECT_EQ(outcome.status, 0) << outcome.err;
  EXPECT_EQ(outcome.out, "The boats came home\n");

  // As another's program would, from anywhere.
  const Outcome apart = shell(
      "mkdir -p far/away/bin far/away/data && cp moved/bin/zelk far/away/bin && "
      "export LD_LIBRARY_PATH=$(dirname $(find moved -name 'libzelk_host.*' | head -1)) && " +
      test::emulator() + " far/away/bin/zelk note.tif");
  EXPECT_EQ(apart.out, outcome.out) << apart.err;
}

}  // namespace
}  // namespace zelk
