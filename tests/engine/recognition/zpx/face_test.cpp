/*
 * Tests recognition from rendered glyphs to text, mostly through the public face of the engine.
 * The fixture points the engine at the source data, and each test starts it with the languages it
 * needs. Images come from rendered text, so the right answer is known. Some tests run the whole
 * classification; others prepare a character with chosen guesses and apply one pass, to see that
 * pass's effect alone. The last two need no engine and check plain calculations.
 */
#include <gmock/gmock.h>

#include <filesystem>

#include "engine/recognition/classify/zpx_face.h"
#include "engine/recognition/zpx/engine.h"
#include "engine/recognition/zpx/passes/classify_char.h"
#include "engine/recognition/zpx/passes/main_pass.h"
#include "engine/recognition/zpx/passes/verification.h"
#include "host/base/checksum_trailer.h"
#include "host/language/utf8.h"
#include "host/services/files.h"
#include "tests/support/clump_line.h"
#include "tests/support/paths.h"
#include "tests/support/rendered_text.h"
#include "training/corpus/alphabet.h"

namespace zelk::test {
namespace {

using enum LANGUAGES;
using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Not;

// Only the first glyph is cut out, so a text such as "fi" yields one image only if the font joins
// it into a ligature.
PIXELS printed(std::u16string_view text, PageDesign design = {}) {
  return to_pixels(glyph_ink(render_line(text, design), 0));
}

class ZpxFace : public testing::Test {
 protected:
  ZpxFace() { set_data_folder(source_folder() / "data"); }
  // Recognition ends before the folder is reset, so no engine state is carried into the next test.
  ~ZpxFace() override {
    zpx_end_recog();
    set_data_folder("");
  }

  static bool start(std::vector<LANGUAGES> languages = {english}, int dpi = 300) {
    return zpx_init({.dpi = dpi, .languages = languages}) == CLASSIFIER_NAME::ZPX;
  }

  // Keeps the order of the guesses, so element 0 is the engine's first choice.
  static std::vector<std::string> texts_of(const ZPX_CHAR& character) {
    std::vector<std::string> texts;
    for (const ZPX_GUESS& guess : character.guesses) texts.push_back(to_utf8(zpx_text_of(guess)));
    return texts;
  }

  static std::vector<std::string> read(const PIXELS& image) {
    ZPX_CHAR character = zpx_char_of(image, 100, 200);
    zpx_classify_char(character, {});
    return texts_of(character);
  }
};

TEST_F(ZpxFace, ReadsAScannedPageWithAndWithoutItsNetworks) {
  // The same image serves both resolutions, so only the dpi setting differs between the two
  // rounds.
  const RenderedPage page = render_page(sample_text, {.width = 1800, .degradation = ordinary_scan});
  for (const int dpi : {300, 200}) {
    ASSERT_TRUE(start({english}, dpi));
    EXPECT_EQ(zpx_in_low_resolution_mode(), dpi == 200);
    int wrong = 0;
    for (int glyph = 0; glyph < 300; ++glyph) {
      const std::vector<std::string> texts = read(to_pixels(glyph_ink(page, glyph)));
      // No answer counts as an error, and testing for it first protects texts[0]. Shape twins
      // count as equal because an isolated glyph does not show its size relative to its line.
      wrong += texts.empty() ||
               training::shape_twin(training::to_utf16(texts[0])) != training::shape_twin(page.glyphs[glyph].text);
    }
    EXPECT_LE(wrong, 3) << dpi;
  }
}

TEST_F(ZpxFace, AnswersSmallMarksLigaturesAndFractions) {
  ASSERT_TRUE(start());
  for (const std::u16string_view text : {u".", u"-", u"fi"})
    EXPECT_EQ(read(printed(text, {.features = {.ligatures = true}})).at(0), to_utf8(text));
  // The comma only has to be among the answers, whereas the marks above must come first.
  EXPECT_THAT(read(printed(u",")), Contains(","));
  EXPECT_EQ(read(printed(u"½")).at(0), "1/2");
}

TEST_F(ZpxFace, OffersBothCasesOfOneShapeAndMarksPairsAsNoCharacter) {
  ASSERT_TRUE(start());
  const auto choices_for = [](const PIXELS& image) {
    ClumpLine line(image);
    PIXELS copy = image;
    CLASS_CH_LIST answers;
    zpx_classify_pixels({copy, line.group(0)}, answers);
    return answers;
  };
  const CLASS_CH_LIST letter = choices_for(printed(u"S"));
  ASSERT_GE(letter.size(), 2);
  // Both cases are offered, the small letter first, although a capital was printed.
  EXPECT_EQ(letter.pointers()[0]->get_str(), u"s");
  EXPECT_EQ(letter.pointers()[1]->get_str(), u"S");
  EXPECT_LT(letter.front()->distance, 38);
  EXPECT_FALSE(letter.front()->flag(CLASS_CH_FLAGS::net_rejected));

  // Some pairs match no shape at all. The others resemble a character, as "cl" does "d", and need the mark.
  int marked = 0;
  for (const std::u16string_view text : {u"th", u"ri", u"li", u"tt", u"cl", u"rt", u"ti", u"in"}) {
    // Negative tracking pushes the two letters together, and the crop keeps them as one image,
    // like a pair that segmentation failed to split.
    const RenderedPage pair = render_line(text, {.tracking = -0.05f});
    const CLASS_CH_LIST choices = choices_for(to_pixels(training::crop(pair.ink, training::ink_bounds(pair.ink))));
    if (choices.empty()) continue;
    EXPECT_TRUE(choices.front()->flag(CLASS_CH_FLAGS::net_rejected)) << to_utf8(text);
    ++marked;
  }
  // Pairs without an answer were skipped, so this makes sure that the mark was really seen on at
  // least half of the eight.
  EXPECT_GE(marked, 4);
}

TEST_F(ZpxFace, KeepsToTheLettersOfTheLanguages) {
  const PIXELS accented = printed(u"è");
  ASSERT_TRUE(start({english}));
  EXPECT_THAT(read(accented), Not(Contains("è")));
  // Adding French goes beyond what is loaded and forces a new load. The next start relies on this
  // one: English alone is already covered, so the French letters stay available.
  ASSERT_TRUE(start({english, french}));
  EXPECT_EQ(read(accented).at(0), "è");
  ASSERT_TRUE(start({english}));
  EXPECT_EQ(read(accented).at(0), "è") << "a subset of the languages is no reason to load again";
}

TEST_F(ZpxFace, SeveralLanguagesKeepAllTheirLettersAndNoOthers) {
  ASSERT_TRUE(start({german, french}));
  for (const std::u16string_view text : {u"ß", u"ö", u"é", u"ç"})
    EXPECT_THAT(read(printed(text)), Contains(to_utf8(text)));
  // The script could represent ñ, but neither German nor French uses it.
  EXPECT_THAT(read(printed(u"ñ")), Not(Contains("ñ")));
}

// Czech shares its script with the breve of Romanian, which looks the same and would win.
TEST_F(ZpxFace, ConfirmsTheAccentThatTheLanguageHas) {
  ASSERT_TRUE(start({czech}));
  ZPX_CHAR character = zpx_char_of(printed(u"č"), 0, 0);
  zpx_classify_char(character, {});
  EXPECT_EQ(texts_of(character).at(0), "č");
  EXPECT_TRUE(character.guesses[0].evidence.has(ZpxEvidence::accent));
}

TEST_F(ZpxFace, FailsWithoutItsFilesAndRecovers) {
  const std::filesystem::path folder = std::filesystem::path(testing::TempDir()) / "zpx_cut_short";
  std::filesystem::create_directories(folder);
  const auto files = {"charsettable.chr", "latin1.shp", "english.lng"};
  set_data_folder(folder);
  EXPECT_FALSE(start({russian}));
  // The repeated call makes sure that a failed start leaves nothing behind that a later one would
  // take for a finished setup.
  EXPECT_FALSE(start({russian}));

  for (const char* damaged : files) {
    // All three files are copied afresh each round, replacing the one cut in the round before, so
    // exactly one is damaged at a time.
    for (const char* name : files)
      copy_file(source_folder() / "data" / name, folder / name, std::filesystem::copy_options::overwrite_existing);
    // The new length drops the checksum trailer and the last five bytes of the contents as well.
    resize_file(folder / damaged, checked_contents(LoadedFile::open(folder / damaged)->bytes()).size() - 5);
    EXPECT_FALSE(start()) << damaged;
  }
  std::filesystem::remove_all(folder);

  set_data_folder(source_folder() / "data");
  EXPECT_TRUE(start());
  zpx_end_recog();
  // Ending recognition must return all memory, even after the failed starts.
  EXPECT_EQ(zpx_memory_stats().used, 0);
}

TEST_F(ZpxFace, SerifsDecideAmongStrokes) {
  ASSERT_TRUE(start());
  const auto after_pass = [](const PIXELS& image, ZpxGuessList guesses) {
    ZPX_CHAR character = zpx_char_of(image, 50, 70);
    character.guesses = std::move(guesses);
    // The pass may reorder or drop guesses, but the best score stays with the first place: in the
    // first case "l" moves up from 700 and receives the 800.
    zpx_one_ell_pass(character, false);
    EXPECT_EQ(character.guesses.front().score, 800);
    return texts_of(character);
  };
  EXPECT_THAT(after_pass(printed(u"l", {.font = sans}), {{"1", 800}, {"l", 700}}), ElementsAre("l", "1"));
  EXPECT_THAT(after_pass(printed(u"I"), {{"l", 800}, {"1", 750}, {"I", 700}}), ElementsAre("I", "l", "1"));
  // An "l" from a typewriter font keeps its place, and the competing "I" is removed rather than
  // moved down.
  EXPECT_THAT(after_pass(printed(u"l", {.font = typewriter}), {{"l", 800}, {"I", 700}}), ElementsAre("l"));
  EXPECT_THAT(after_pass(printed(u"I", {.font = "NimbusMonoPS-Italic"}), {{"l", 800}, {"I", 700}}),
              ElementsAre("I", "l"));
}

TEST_F(ZpxFace, VerificationsCorrectAWrongFirstReading) {
  ASSERT_TRUE(start({french}));
  // The image shows one character while the only guess names another, as if the first matching had
  // gone wrong. Guesses hold code page bytes, so \xE9 stands for é.
  const auto misread = [](std::u16string_view text, std::string reading) {
    ZPX_CHAR character = zpx_char_of(printed(text), 0, 0);
    character.guesses = {{std::move(reading), 600}};
    return character;
  };
  ZPX_CHAR accent = misread(u"è", "\xE9");
  ASSERT_TRUE(zpx_accent_check_applies(accent));
  zpx_verify_accents(accent);
  EXPECT_EQ(texts_of(accent).at(0), "è");

  ZPX_CHAR digit = misread(u"8", "3");
  ASSERT_TRUE(zpx_digit_check_applies(digit));
  zpx_verify_digit(digit);
  EXPECT_THAT(texts_of(digit), ElementsAre("8", "3"));

  ZPX_CHAR comma = misread(u",", ".");
  zpx_period_comma(comma);
  EXPECT_THAT(texts_of(comma), ElementsAre(",", "."));

  ZPX_CHAR dotted = misread(u"i", "l");
  // No classification has run on this character, so the stroke width that the dot check works with
  // has to be set by hand.
  dotted.stroke_width = 4;
  zpx_dot_i_check(dotted, {0, 10, dotted.box.bottom + 1, dotted.box.bottom + 10});
  EXPECT_THAT(texts_of(dotted), ElementsAre("i", "l"));

  ZPX_CHAR cyrillic = misread(u"п", "\xED");
  zpx_verify_cyrillic(cyrillic);
  // In the Windows Cyrillic code page \xED is н and \xEF is п. The raw code is compared because
  // French is the loaded language.
  EXPECT_EQ(cyrillic.guesses.at(0).text, "\xEF");
}

TEST_F(ZpxFace, TheSecondMatcherKeepsToTheAllowedCharacters) {
  ASSERT_TRUE(start());
  ZPX_CHAR character = zpx_char_of(printed(u"B"), 0, 0);
  // The image is a B, but only digits are allowed, so the closest digit must win.
  const ZpxMatches matches = zpx_match_shapes_alt(character, "0123456789", 20);
  ASSERT_THAT(matches.list, Not(IsEmpty()));
  EXPECT_EQ(matches.list.front().code, '8');
}

TEST(ZpxStrokeWidth, LeavesOutRunsOfMoreThanHalfTheWidth) {
  ZPX_CHAR character{.box = {0, 19, 0, 8}};
  std::vector<ZPX_RUN>& runs = character.run_lists.emplace_back(ZPX_RUN_LIST{character.box}).runs;
  // Run ends are inclusive and the box is 9 wide. The 14 runs from 0 to 4 are 5 long, more than
  // 4.5, and are left out despite being the majority; the other six are 2 long and decide the
  // result.
  for (int y = 0; y < 20; ++y) runs.push_back({y, 0, y < 14 ? 4 : 1});
  EXPECT_EQ(zpx_stroke_width(character), 2);
}

TEST(ZpxGuesses, IndependentEvidenceAddsUpAndContradictionsStayApart) {
  using enum ZpxAttribute;
  const auto scores_after = [](ZPX_GUESS added) {
    ZpxGuessList guesses{{"l", 500, ZpxEvidence::template_match, {yes, unset}}};
    zpx_readd_guess(guesses, std::move(added));
    std::vector<int> scores;
    for (const ZPX_GUESS& guess : guesses) scores.push_back(guess.score);
    return scores;
  };
  // Different evidence combines like independent probabilities in thousandths: 1 - 0.5 * 0.4 =
  // 0.8, hence 800. The same kind of evidence proves nothing new, so the higher score of 600
  // stands.
  EXPECT_THAT(scores_after({"l", 600, ZpxEvidence::verified}), ElementsAre(800));
  EXPECT_THAT(scores_after({"l", 600, ZpxEvidence::template_match}), ElementsAre(600));
  // Here yes meets no, so the guesses stay separate, best first. An unset attribute contradicts
  // nothing, which is why the two cases above could merge.
  EXPECT_THAT(scores_after({"l", 600, ZpxEvidence::verified, {no, unset}}), ElementsAre(600, 500));
}

}  // namespace
}  // namespace zelk::test
