// The engine with its trained files, on rendered text.

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "engine/model/choice/ravlin_code.h"
#include "engine/recognition/csel/accents/accent_check.h"
#include "engine/recognition/csel/message_stream.h"
#include "tests/support/csel_segments.h"
#include "tests/support/paths.h"
#include "training/corpus/random.h"

namespace zelk::csel {
namespace {

namespace fs = std::filesystem;
using test::glyph_segments;
using test::render_line;

fs::path data_folder() { return test::source_folder() / "data"; }

// Loads a new engine and sets up the page before any segment is prepared and classified; the
// accent check then edits the newest list in place. That check is a new object for each segment
// and has had no call to cs_set_language_accents, so lone marks are not offered as accents here. A
// failed setup is reported by EXPECT, since ASSERT cannot be used in a function that returns a
// value.
std::vector<AnswerList> classify(const std::vector<segment_struct>& segments, PageControl page = {}) {
  Engine engine(data_folder());
  EXPECT_TRUE(engine.cs_engine_page(page));
  std::vector<AnswerList> lists;
  for (const segment_struct& segment : segments) {
    lists.push_back(engine.cs_classify_segment(engine.prepare(segment)));
    AccentCheck().cs_verify_accents(segment, lists.back(), page.language);
  }
  return lists;
}

// Strings together the best answer for each segment. A space has no ink and gives no segment, so
// the expected texts contain none. The last page field is 1200 divided by the resolution: 6 at 200
// dpi, 4 at 300 and 2 at 600.
std::u16string read(std::u16string_view text, const test::PageDesign& design, RavlinLanguage language = {}) {
  std::u16string best;
  for (const AnswerList& answers :
       classify(glyph_segments(render_line(text, design)), {language, Mode::general, 1200 / design.dpi}))
    best += ChrConvFromRavlin2Unicode(answers.front().code).value();
  return best;
}

TEST(CselReading, ScannedTextIsReadWithConfidence) {
  for (const char* font : {test::serif, test::serif_italic, test::sans, test::typewriter}) {
    const auto page = render_page(test::sample_text,
                                  test::PageDesign{.font = font, .width = 1800, .degradation = test::ordinary_scan});
    const std::vector<AnswerList> lists = classify(glyph_segments(page));
    std::size_t right = 0;
    std::size_t certain = 0;
    // Segments and glyphs are paired by index, so both must run in the same order. The codes are
    // compared after _xchrep, so two codes that it maps to one value count as equal. A rating of 0
    // is counted as certain whether or not the letter is right.
    for (std::size_t glyph = 0; glyph < lists.size(); ++glyph) {
      right += _xchrep(lists[glyph].front().code) == _xchrep(*ChrConvFromUnicode2Ravlin(page.glyphs[glyph].text[0]));
      certain += lists[glyph].front().rating == 0;
    }
    // Integer division rounds both bars down: of 250 glyphs, 247 must be right and 175 certain.
    EXPECT_GE(right, lists.size() * 99 / 100) << font;
    EXPECT_GE(certain, lists.size() * 70 / 100) << font;
  }
}

TEST(CselReading, RepeatedCapitalsKeepTheirCase) { EXPECT_EQ(read(u"A a A A B b B", {}), u"AaAABbB"); }

TEST(CselReading, SmallMarksAreRightAtEveryResolution) {
  // The closing ’ is expected back as a comma, because the two marks share a shape and are not
  // told apart at this stage.
  for (const int dpi : {200, 300, 600})
    for (const char* font : {test::serif, test::sans})
      EXPECT_EQ(read(u"a. b, d-e’", {.font = font, .dpi = dpi}), u"a.b,d-e,") << font << " at " << dpi;
}

TEST(CselReading, AccentsAreToldApart) {
  for (const char* font : {test::serif, test::sans}) {
    EXPECT_EQ(read(u"é è ê ë à â i î ï ç", {.font = font}, RavlinLanguage::french), u"éèêëàâiîïç") << font;
    EXPECT_EQ(read(u"ä ö ü ß", {.font = font}, RavlinLanguage::german), u"äöüß") << font;
    EXPECT_EQ(read(u"i í ú ü ñ", {.font = font}, RavlinLanguage::spanish), u"iíúüñ") << font;
  }
}

TEST(CselReading, ALoneMarkIsOfferedAsAnAccentOnlyOnceTheAccentsAreSet) {
  // The list given to the check ends in the join code, so the expectations also fix the place of
  // an added accent: behind the marks already there and before the join.
  const auto codes_for = [](const AccentCheck& check, std::u16string_view mark) {
    const auto line = render_line(mark);
    AnswerList answers{{ravlin(','), 3}, {ravlin('-'), 4}, {Ravlin::join, 5}};
    check.cs_verify_accents(pixels_to_segment(test::to_pixels(crop(line.ink, ink_bounds(line.ink))), {}), answers,
                            RavlinLanguage::french);
    std::vector<Ravlin> codes;
    for (const Answer& answer : answers) codes.push_back(answer.code);
    return codes;
  };
  AccentCheck check;
  EXPECT_EQ(codes_for(check, u"`"), (std::vector{ravlin(','), ravlin('-'), Ravlin::join}));
  check.cs_set_language_accents(RavlinLanguage::french);
  EXPECT_EQ(codes_for(check, u"`"), (std::vector{ravlin(','), ravlin('-'), Ravlin::grave, Ravlin::join}));
  EXPECT_EQ(codes_for(check, u"´"), (std::vector{ravlin(','), ravlin('-'), Ravlin::acute, Ravlin::join}));
}

TEST(CselReading, PairsCarryTheJoinCodeAndWideLettersDoNot) {
  // The whole text becomes one segment: the negative tracking draws the letters together, and the
  // crop runs round all the ink without cutting between them. The verdict is read from the end of
  // the list, where a join or reject code stands if there is one.
  const auto may_be_chopped = [](std::u16string_view text) {
    const auto line = render_line(text, {.tracking = -0.06f});
    const PIXELS pixels = test::to_pixels(crop(line.ink, ink_bounds(line.ink)));
    const Ravlin last = classify({pixels_to_segment(pixels, {})}).front().back().code;
    return last == Ravlin::join || last == Ravlin::reject;
  };
  // About one pair in twenty lies close to a letter, and which it is changes with every training.
  const std::vector pairs{u"th", u"ea", u"on", u"st", u"ry", u"he", u"an", u"er", u"ou", u"nd",
                          u"es", u"or", u"te", u"ed", u"is", u"ar", u"ng", u"se", u"ha", u"ve"};
  EXPECT_GE(std::ranges::count_if(pairs, may_be_chopped), std::ssize(pairs) - 2);
  for (const auto* letter : {u"m", u"w", u"M", u"W"}) EXPECT_FALSE(may_be_chopped(letter));
}

TEST(CselReading, AGlyphScoresBetterAsItselfThanAsAnotherLetter) {
  Engine engine(data_folder());
  ASSERT_TRUE(engine.cs_engine_page({}));
  const PreparedSegment e = engine.prepare(glyph_segments(render_line(u"e")).front());
  // The lower value is the better fit. For the T and for code 500 there is no value at all, so a
  // caller has to test the result before using it.
  EXPECT_LT(engine.cs_classify_as(ravlin('e'), e).value(), engine.cs_classify_as(ravlin('C'), e).value());
  EXPECT_FALSE(engine.cs_classify_as(ravlin('T'), e));
  EXPECT_FALSE(engine.cs_classify_as(Ravlin{500}, e));
}

TEST(CselStream, AnswersComeBackInTheOrderOfTheMessages) {
  Engine engine(data_folder());
  MessageStream stream(engine);
  // The page message has to go in before the segments, as no call here sets up the page on the
  // engine directly.
  Message new_page;
  new_page.header.code = MessageCode::new_page;
  stream.cs_front_message(new_page);
  for (const segment_struct& segment : glyph_segments(render_line(u"hat"))) {
    auto message = stream.md_new_message(segment.width, segment.height);
    message->image = segment;
    stream.cs_front_message(stream.md_queue_message(std::move(message)));
  }
  // The front stage finishes nothing by itself; results appear once the loop below has run the
  // back stage on the waiting requests. The refused 4000 by 4000 message must leave those requests
  // undisturbed.
  EXPECT_EQ(stream.md_get_done(), nullptr);
  EXPECT_EQ(stream.md_new_message(4000, 4000), nullptr);

  while (stream.has_request()) stream.cs_back_message(*stream.MD_AO_get_gfx());
  std::string text;
  while (auto message = stream.md_get_done()) text += static_cast<char>(message->result->answer.first.front().code);
  EXPECT_EQ(text, "hat");
}

TEST(CselStream, AFreedMessageGivesBackTheRoomItTook) {
  Engine engine(data_folder());
  MessageStream stream(engine);
  auto large = stream.md_new_message(1600, 1600);
  ASSERT_NE(large, nullptr);
  EXPECT_EQ(stream.md_new_message(1600, 1600), nullptr);
  // Freeing has to return the room that was reserved for 1600 by 1600, whatever the image measures
  // by then. If it went by the 8 by 8 image, the last request could fail as the second one does.
  large->image = blank_segment(8, 8);
  stream.md_free_message(std::move(large));
  EXPECT_NE(stream.md_new_message(1600, 1600), nullptr);
}

// Gives each test its own copy of the four data files, one of which it may damage. The folder is
// named after that file, so runs for different files do not meet. Both paths are initialised
// before the constructor's body uses them, and folder has to stay declared ahead of file, which is
// built from it.
class CselFiles : public testing::TestWithParam<const char*> {
 protected:
  CselFiles() {
    fs::create_directories(folder);
    for (const char* name : {"qvengb.bin", "qvengf.bin", "qvengp.bin", "qvengz.bin"})
      fs::copy_file(data_folder() / name, folder / name, fs::copy_options::overwrite_existing);
  }
  ~CselFiles() override { fs::remove_all(folder); }

  const fs::path folder = test::build_folder() / (std::string("damaged_") + GetParam());
  const fs::path file = folder / GetParam();
};

TEST_P(CselFiles, TruncatedOrMissingIsRefused) {
  EXPECT_TRUE(Engine(folder).cs_engine_page({}));
  // The list is built before the first cut, so the file size in it is that of the whole file.
  for (const std::uintmax_t size : {fs::file_size(file) - 1, std::uintmax_t{600}, std::uintmax_t{0}}) {
    fs::resize_file(file, size);
    EXPECT_FALSE(Engine(folder).cs_engine_page({})) << size;
  }
  fs::remove(file);
  EXPECT_FALSE(Engine(folder).cs_engine_page({}));
}

TEST_P(CselFiles, OneChangedBitIsRefused) {
  std::fstream bytes(file, std::ios::in | std::ios::out | std::ios::binary);
  const int last = bytes.seekg(-1, std::ios::end).peek();
  // Flipping the lowest bit guarantees a byte that differs from the old one. The flush is needed
  // because the stream is still open when the engine reads the file.
  bytes.seekp(-1, std::ios::end).put(static_cast<char>(last ^ 1)).flush();
  EXPECT_FALSE(Engine(folder).cs_engine_page({}));
}

// Without a checksum, whatever is accepted must be safe to classify with; the sanitizers are the judge.
TEST_P(CselFiles, CorruptIsRefusedOrHarmless) {
  const std::vector<segment_struct> segments = glyph_segments(render_line(u"a, l-Q"));
  training::Random random(3);
  for (int trial = 0; trial < 25; ++trial) {
    // A new copy for each trial keeps the damage from piling up, and the fixed seed makes a
    // failing trial repeatable.
    fs::copy_file(data_folder() / GetParam(), file, fs::copy_options::overwrite_existing);
    std::fstream bytes(file, std::ios::in | std::ios::out | std::ios::binary);
    // The search consumes the colon it finds, so one step back lands on it again.
    bytes.ignore(512, ':');
    bytes.seekp(-1, std::ios::cur).put(' ');  // spoils the checksum's mark
    // The six bytes land at offset 512 or later, which leaves the start of the file as it was
    // apart from the colon.
    for (int count = 0; count < 6; ++count)
      bytes.seekp(random.between(512, 4000)).put(static_cast<char>(random.bits()));
    bytes.close();
    Engine engine(folder);
    if (!engine.cs_engine_page({})) continue;
    for (const segment_struct& segment : segments)
      EXPECT_FALSE(engine.cs_classify_segment(engine.prepare(segment)).empty());
  }
}

INSTANTIATE_TEST_SUITE_P(Each, CselFiles, testing::Values("qvengb.bin", "qvengf.bin", "qvengp.bin", "qvengz.bin"));

}  // namespace
}  // namespace zelk::csel
