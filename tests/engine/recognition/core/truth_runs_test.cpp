/*
 * Reads printed lines with the help of boxes whose letters are known beforehand. Each test renders
 * a line, breaks it into words and passes the boxes with their true letters to the cheat module,
 * then runs over a page made of the line's regions and compares the words' text or outlines. The
 * page is built after the words are broken and the truth is told. The classifiers and dictionaries
 * are set up once and shared by the tests, while the truth is dropped after each of them.
 */
#include "engine/recognition/core/truth_runs.h"

#include <gtest/gtest.h>

#include "engine/geometry/rects/bucket_grids.h"
#include "engine/model/io/box_file.h"
#include "engine/model/word/word_path.h"
#include "engine/recognition/classify/registry.h"
#include "engine/recognition/core/word_path_search.h"
#include "engine/recognition/langpack/dictionary_manager.h"
#include "engine/recognition/langpack/language_pack.h"
#include "host/services/files.h"
#include "tests/engine/recognition/chop/printed_line.h"

namespace zelk::test {
namespace {

class TruthRuns : public testing::Test {
 protected:
  static void SetUpTestSuite() {
    static constexpr LANGUAGES english[] = {LANGUAGES::english};
    ASSERT_EQ(langpack.init_recognition(nullptr), RECERR::ok);
    ASSERT_TRUE(class_mgr.init(kRecGetDataPathU8().c_str(), 300, english));
    dict_mgr.set_langs(english);
    dict_mgr.init_all();
  }
  static void TearDownTestSuite() { class_mgr.shutdown(); }
  void TearDown() override { end_cheat_module(); }

  // The boxes are those of the line, but name the letters of `text`.
  void tell_truth(const PrintedLine& line, std::u16string_view text) {
    const auto edge = [](int position) { return static_cast<std::uint16_t>(position); };
    // One character of the text is used up per glyph, so it needs at least as many characters as
    // the line has glyphs. The glyph boxes end one past their last pixel and a boxstruct ends on
    // it: 10 to 20 becomes 10 to 19.
    for (std::size_t i = 0; const training::TrueGlyph& glyph : line.page.glyphs) {
      truth_.push_back({.left = edge(glyph.box.left),
                        .right = edge(glyph.box.right - 1),
                        .top = edge(glyph.box.top),
                        .bottom = edge(glyph.box.bottom - 1),
                        .code = text[i++]});
    }
    ISLIST<boxstruct> boxes;
    // The list links to the elements themselves, so it is filled after the vector has stopped
    // growing; a reallocation in between would leave dangling pointers.
    for (boxstruct& box : truth_) boxes.push_back(&box);
    init_cheat_module(boxes);
  }

  static std::u16string text_of(PrintedLine& line) {
    std::u16string text;
    for (const auto& [word, reading] : line.region().para()) text += reading->string();
    return text;
  }

  std::vector<boxstruct> truth_;
};

// The "m" is broken, and nobody can read the "r".
TEST_F(TruthRuns, ReadWithTheTrueBoxesAndThenWithTheTrueLetters) {
  PrintedLine line(broken_at(render_line(u"modexn", {.font = serif}), 0.67));
  ASSERT_EQ(line.ink().size(), 7u);
  line.break_words(20);
  tell_truth(line, u"modern");
  const ScopedValue truth_is_asked(pclass_debug_control, CDM_ENABLED);
  POLY_BASE_ILIST regions = line.regions();
  const CorePage page(regions);

  pxy_test_run(page, nullptr);
  EXPECT_EQ(text_of(line), u"modexn");
  // The halves of the "m" are clumps 0 and 1, which puts the "x" at 5. Without its choices,
  // nothing from the first run can supply that letter, and the truth has to give the "r".
  line.group(5).clear_choices();
  cheat_test_run(page, nullptr);
  EXPECT_EQ(text_of(line), u"modern");
}

// What the classifiers said before does not count.
TEST_F(TruthRuns, ReadTheWordsFromTheTruthAlone) {
  PrintedLine line(render_line(u"modern", {.font = serif}));
  line.break_words(20);
  // Leaves the choices of "modern" behind, so the last two letters, "r" and "n", have to yield to
  // "s" and "t".
  for (CLUMP* clump : line.ink()) class_mgr.main_classify_group(*clump->single_group(), 0, line.region());
  tell_truth(line, u"modest");
  POLY_BASE_ILIST regions = line.regions();
  postcore_test_hook(CorePage(regions));
  EXPECT_EQ(text_of(line), u"modest");
}

// Without its dot, the "i" reads worse as what it is.
TEST_F(TruthRuns, GiveALetterBackWhatPassedForASpeck) {
  PrintedLine line(render_line(u"i", {.font = serif}));
  line.break_words(20);
  tell_truth(line, u"i");
  CLUMP& letter = line.clump(0);
  ASSERT_EQ(letter.outlines.size(), 2);
  POLY_BASE* dot = letter.outlines.front();
  // Tops grow downwards, so the dot is the outline with the smallest top, whichever of the two
  // comes first in the list.
  for (POLY_BASE& outline : letter.outlines) {
    if (outline.box.top < dot->box.top) dot = &outline;
  }
  // The erase has to leave the outline alive, because the noise clump is made from the same
  // pointer.
  letter.outlines.erase(dot);
  line.region().noise_clumps.emplace_back(dot);
  // The boxes of the clump, its group and the truth must all shrink to the dotless letter.
  letter.recompute_box();
  letter.single_group()->box = letter.box;
  truth_.front().top = static_cast<std::uint16_t>(letter.box.top);  // as of the letter that was found
  POLY_BASE_ILIST regions = line.regions();
  postcore_test_hook(CorePage(regions));
  EXPECT_EQ(letter.outlines.size(), 2);
  EXPECT_TRUE(line.region().noise_clumps.empty());
}

}  // namespace
}  // namespace zelk::test
