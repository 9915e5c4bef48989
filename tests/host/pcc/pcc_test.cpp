#include "host/pcc/pcc.h"

#include <gmock/gmock.h>

#include <filesystem>
#include <string>
#include <vector>

#include "host/base/data_file.h"
#include "host/image/components.h"
#include "host/pcc/model.h"
#include "tests/support/paths.h"
#include "tests/support/rendered_text.h"
#include "training/pcc/examples.h"

namespace zelk::test {
namespace {

using training::ask_pcc;
using training::Bitmap;

std::u16string spelling(PccCandidate candidate) {
  std::uint16_t codes[20];
  const int count = _pcc_decompose(candidate, codes, 20);
  EXPECT_EQ(count, _pcc_length(candidate));
  std::u16string text;
  for (int i = 0; i < count; ++i) text += _pcc_int_2_U(codes[i]) ? _pcc_int_2_U(codes[i]) : u'~';
  return text;
}

pcc::LinePosition position_in(const RenderedPage& page, const tagRECT& box) {
  const auto& line = page.lines.front();
  return {static_cast<int>(line.cap_height + 0.5f), static_cast<int>(line.x_height + 0.5f),
          static_cast<int>(line.origin.y + 0.5f) - box.top};
}

PccAnswer ask_about(const RenderedPage& page, int glyph) {
  return ask_pcc(glyph_ink(page, glyph), position_in(page, page.glyphs[glyph].box));
}

// First answers for all glyphs of a line; ~ is a reject.
std::string read(std::u16string_view text, const PageDesign& design = {}) {
  const RenderedPage page = render_line(text, design);
  std::u16string result;
  for (int glyph = 0; glyph < std::ssize(page.glyphs); ++glyph)
    result += spelling(ask_about(page, glyph).candidates[0]);
  return to_utf8(result);
}

class Pcc : public testing::Test {
 protected:
  void SetUp() override {
    _pcc_set_path((source_folder() / "data").c_str());
    ASSERT_EQ(_pcc_init(), 0) << _pcc_error_text();
  }
  void TearDown() override { _pcc_end(); }
};

TEST_F(Pcc, ReadsLettersSignsAndLigaturesAndTellsCaseByPosition) {
  const std::u16string text = u"Thequickbrownfoxjumps,CcOoSsWw’23456789$%&?—éüß«£©“office";
  for (const char* font : {serif, book_face, serif_bold})
    EXPECT_EQ(
        read(text, {.font = font, .tracking = 0.05f, .features = {.ligatures = true}, .degradation = ordinary_scan}),
        to_utf8(text))
        << font;
}

TEST_F(Pcc, ReadsAnySizeWithoutSublines) {
  for (const float points : {6.f, 11.f, 200.f}) {
    const RenderedPage page = render_line(u"aegR4", {.font = sans, .points = points});
    for (int glyph = 0; glyph < 5; ++glyph)
      EXPECT_EQ(spelling(ask_pcc(glyph_ink(page, glyph), {}).candidates[0]), page.glyphs[glyph].text) << points;
  }
}

TEST_F(Pcc, IsCertainOnlyOfShapesWithoutATwin) {
  const RenderedPage page = render_line(u"g o");
  const PccAnswer g = ask_about(page, 0);
  EXPECT_TRUE(g.certain);
  EXPECT_EQ(pcc_score(g.candidates[1]), pcc_unused_score);

  const PccAnswer o = ask_pcc(glyph_ink(page, 1), {});
  EXPECT_FALSE(o.certain);
  EXPECT_LE(pcc_score(o.candidates[0]), 20);
  EXPECT_THAT(spelling(o.candidates[1]), testing::AnyOf(u"o", u"O", u"0", u"°"));
  EXPECT_GT(pcc_score(o.candidates[1]), pcc_score(o.candidates[0]));
  EXPECT_LT(pcc_score(o.candidates[1]), 100);
}

TEST_F(Pcc, RejectsTouchingPairsAndFlagsFragments) {
  const RenderedPage pairs = render_line(u"th es an ou Th", {.tracking = -0.06f});
  for (const auto& word : pairs.words) {
    const PccAnswer answer = ask_pcc(crop(pairs.ink, word.box), position_in(pairs, word.box));
    EXPECT_EQ(_pcc_int_2_U(answer.candidates[0]), 0) << to_utf8(word.text);
    EXPECT_EQ(answer.flags, 0u);
  }
  const RenderedPage letters = render_line(u"a g x S");
  for (const auto& glyph : letters.glyphs) {
    tagRECT half = glyph.box;
    half.right = half.centre_x();
    const Bitmap ink = crop(letters.ink, half);
    const tagRECT tight = ink_bounds(ink);
    const PccAnswer answer = ask_pcc(crop(ink, tight), position_in(letters, tight.moved(half.left, half.top)));
    EXPECT_EQ(_pcc_int_2_U(answer.candidates[0]), 0) << to_utf8(glyph.text);
    EXPECT_NE(answer.flags, 0u);
  }
}

TEST_F(Pcc, AnswersWithTheMarksOfLatinLettersOnPagesInThemOnly) {
  const LANGUAGES languages[] = {LANGUAGES::english, LANGUAGES::russian};
  _pcc_set_langs(languages, 1);
  EXPECT_EQ(read(u"éäñŠ"), "éäñŠ");
  _pcc_set_langs(languages + 1, 1);
  EXPECT_EQ(read(u"äñ"), "an");
}

TEST_F(Pcc, TellsLookAlikesOfDifferentScriptsApartByTheLanguage) {
  const auto read_in = [&](LANGUAGES language, std::u16string_view text) {
    _pcc_set_langs(&language, 1);
    return read(text, {.font = "LiberationSerif-Italic", .tracking = 0.1f});
  };
  EXPECT_EQ(read_in(LANGUAGES::english, u"unm"), "unm");
  EXPECT_EQ(read_in(LANGUAGES::russian, u"иптыюжё"), "иптыюжë");  // a twin goes by its Latin code
  EXPECT_EQ(read_in(LANGUAGES::greek, u"ινκμ"), "ινκμ");
}

// The network for receipts lacks them, and takes a "₺" for a 6.
TEST_F(Pcc, ReadsTheSignsForMoneyOnReceipts) {
  const std::pair<LANGUAGES, std::u16string_view> signs[] = {
      {LANGUAGES::turkish, u"₺"}, {LANGUAGES::russian, u"₽"}, {LANGUAGES::ukrainian, u"₴"}};
  for (const auto& [language, sign] : signs) {
    const PccReceiptScope receipt(true);
    _pcc_set_langs(&language, 1);
    EXPECT_EQ(read(sign, {.font = "DejaVuSans"}), to_utf8(sign));
  }
}

TEST_F(Pcc, RatesTheBitmapAsAGivenCode) {
  ask_about(render_line(u"fi", {.features = {.ligatures = true}}), 0);
  const std::uint16_t letters[] = {_pcc_U_2_int(u'f'), _pcc_U_2_int(u'i')};
  const PccCandidate as_ligature = _pcc_classify_bitmap2(5, _pcc_compose(letters, 2))->candidates[0];
  EXPECT_EQ(spelling(as_ligature), u"fi");
  EXPECT_LT(pcc_score(as_ligature), 40);
  for (const char16_t other : {u'w', u'Ж'})
    EXPECT_GT(pcc_score(_pcc_classify_bitmap2(5, _pcc_U_2_int(other))->candidates[0]), 100);
}

TEST_F(Pcc, TakesPagePositionsAndIgnoresPadding) {
  const RenderedPage page = render_line(u"’");
  const tagRECT box = page.glyphs[0].box;
  const pcc::LinePosition line = position_in(page, box);
  auto packed = pack(glyph_ink(page, 0));
  for (int y = 0; y < box.height(); ++y)
    for (int x = box.width(); x < 32; ++x) packed.bytes[4 * y + x / 8] |= 0x80 >> x % 8;
  ASSERT_TRUE(_pcc_set_bitmap(900, 40, packed.bytes.data(), box.width(), box.height(), 4));
  _pcc_set_sublines(line.cap_height, line.x_height, 900 + line.baseline, 900 + line.baseline - line.x_height);
  const PccAnswer answer = *_pcc_classify_bitmap1(0);
  EXPECT_EQ(answer.candidates, ask_about(page, 0).candidates);
}

TEST_F(Pcc, SurvivesExtremeBitmapsAndRefusesImpossibleOnes) {
  for (const auto& [width, height] : {std::pair{1, 1}, {1200, 1}, {1, 1200}, {1200, 1200}, {32, 33}})
    EXPECT_LT(pcc_score(ask_pcc(Bitmap(width, height, 1), {1, 1, -30000}).candidates[0]), 100);
  const std::vector<unsigned char> bits(4 * 1201);
  EXPECT_FALSE(_pcc_set_bitmap(0, 0, bits.data(), 8, 1201, 4));
  EXPECT_FALSE(_pcc_set_bitmap(0, 0, bits.data(), 0, 8, 4));
  EXPECT_EQ(_pcc_classify_bitmap1(0), nullptr);
}

TEST(PccModel, ADamagedOrMissingFileIsRefusedByName) {
  const auto file = LoadedFile::open(source_folder() / "data" / "pcc.bin");
  ASSERT_TRUE(file && pcc::parse_model(file->bytes()));
  const ByteSpan whole = file->bytes();
  for (const std::size_t at : {0ul, 8ul, 13ul, 900ul, whole.size() / 2, whole.size() - 1}) {
    EXPECT_FALSE(pcc::parse_model(whole.first(at))) << at;
    std::vector<std::uint8_t> changed(whole.begin(), whole.end());
    changed[at] ^= 0x41;
    EXPECT_FALSE(pcc::parse_model(changed)) << at;
  }
  _pcc_set_path("/nowhere/");
  EXPECT_NE(_pcc_init(), 0);
  EXPECT_THAT(_pcc_error_text(), testing::HasSubstr("/nowhere/pcc.bin"));
}

TEST_F(Pcc, JoinsAStrokeAcrossACrackButNotTheDotToAnI) {
  for (const auto& [letter, cracked] : {std::pair{u"H", true}, {u"i", false}}) {
    const RenderedPage page = render_line(letter, {.font = sans});
    CImage glyph = *to_pixels(glyph_ink(page, 0)).get_cimage();
    const tagRECT crack{glyph.width() / 2, 0, glyph.width() / 2 + 2, glyph.height()};
    if (cracked) glyph.FillRect(&crack, 0);
    ASSERT_EQ(Components(glyph).size(), 2);

    ASSERT_TRUE(_pcc_set_bitmap(0, 0, glyph.row(0), glyph.width(), glyph.height(), glyph.bytes_per_line()));
    EXPECT_EQ(_pcc_join_bitmap(1), cracked);
    EXPECT_EQ(_pcc_join_bitmap(1), 0);
    _pcc_get_bitmap(glyph.row(0), glyph.width(), glyph.height(), glyph.bytes_per_line());
    EXPECT_EQ(Components(glyph).size(), cracked ? 1 : 2);
  }
}

}  // namespace
}  // namespace zelk::test
