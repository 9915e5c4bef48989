// The styles that the engine finds on drawn pages, and that callers side by side get the same as one alone.
#include <gmock/gmock.h>

#include <future>

#include "host/base/threshold.h"
#include "tests/pages/read_page.h"

namespace zelk::test {
namespace {

using LetterStyle::bold, LetterStyle::not_bold, LetterStyle::italic, LetterStyle::upright, LetterStyle::sans_serif,
    LetterStyle::proportional, LetterStyle::fixed_pitch;

// The underscores enclose the words that are set in the emphasis font. A change to them must be
// repeated in the expected text of the test for emphasised words.
constexpr char16_t prose[] =
    u"When the harbour master had counted the barrels, he found that _three hundred_ were missing from the hold. The "
    u"captain blamed the weather, the mate blamed the captain, and _nobody remembered_ the little boat that had "
    u"followed them from Dublin. In the morning _a magistrate_ came on board with his clerk, and asked to see the log.";

// Giving the same font twice yields a page on which the emphasised words look like the rest.
RenderedPage print(const char* font, const char* emphasis, std::u16string_view text = prose) {
  return render_page(text, {.font = font, .width = 1500, .emphasis_font = emphasis, .degradation = ordinary_scan});
}

// The caller owns the page. A failed step is reported without stopping, as a function that returns
// a value cannot use ASSERT.
std::unique_ptr<CPage> read_styled(const RenderedPage& printed) {
  std::unique_ptr<CPage> page = load(bilevel_scan(printed));
  EXPECT_EQ(run_steps(*page), RECERR::ok);
  return page;
}

// The words whose first letter has the style.
std::u16string words_in(const CPage& page, LetterStyle style) {
  std::u16string words;
  bool at_start = true;
  bool taken = false;
  for (const LETTER& letter : page.GetText()) {
    // The choice is made at the first letter of a word and holds until the next word starts. The
    // space after a chosen word is therefore taken too, which is why the expected texts end in a
    // space.
    if (at_start) taken = letter.style.has(style) && !letter.is_space();
    if (taken) words += letter.code;
    at_start = letter.is_space();
  }
  return words;
}

// Positions are left out: two pages count as equal here if their letters agree in code, style and
// size.
std::vector<std::tuple<char16_t, int, int>> styled_letters(const CPage& page) {
  std::vector<std::tuple<char16_t, int, int>> letters;
  for (const LETTER& letter : page.GetText()) letters.emplace_back(letter.code, letter.style.bits(), letter.size);
  return letters;
}

// Makes the pass decide all styles by itself.
void forget_styles(CPage& page) {
  // The codes stay, so the style pass can be run again on the same recognised text without finding
  // its earlier results.
  for (LETTER& letter : page.GetText()) letter.source = 0, letter.size = 0, letter.style = {};
}

TEST(LetterStyles, EachKindOfTypeGetsItsFaceAndPitch) {
  for (const auto& [font, styles] : {std::pair{"PTF55F", LetterStyles{LetterStyle::serif, proportional}},
                                     {"Lato-Regular", {sans_serif, proportional}},
                                     {typewriter, {LetterStyle::serif, fixed_pitch}}}) {
    const RenderedPage printed = print(font, font);
    const std::unique_ptr<CPage> page = read_styled(printed);
    forget_styles(*page);
    ASSERT_EQ(TarvoPCON1(0, page.get()), RECERR::ok);
    for (const LETTER& letter : page->GetText()) {
      // The upright bit is removed because it may be set or not. All other bits must match
      // exactly, so a stray bold or italic fails as well as a missing face or pitch.
      ASSERT_EQ(letter.style.without(upright).bits(), (styles | not_bold).bits()) << font;
      // The size is compared with the height of the capitals in the first printed line, with 3
      // allowed either way.
      ASSERT_NEAR(letter.size, printed.lines[0].cap_height, 3) << font;
    }
  }
}

TEST(LetterStyles, FindsTheEmphasisedWordsByEitherMethod) {
  constexpr char16_t emphasised[] = u"three hundred nobody remembered a magistrate ";
  // This is a reference to the engine's own threshold, so setting it changes what later passes do.
  // The italic page at the end is read with the last value, "0".
  THRESHOLD& gap_method = *THRESHOLD::find("fcon_bold_new").at(0);
  const std::unique_ptr<CPage> page = read_styled(print("PTF55F", "PTF75F"));
  for (const char* with_gaps : {"1", "0"}) {
    gap_method.set_from_text(with_gaps);
    // Without this, the second round could pass on styles left over from the first.
    forget_styles(*page);
    TarvoPCON1(0, page.get());
    EXPECT_EQ(words_in(*page, bold), emphasised) << with_gaps;
    // The emphasis on this page is bold, and must not be taken for italic as well.
    EXPECT_EQ(words_in(*page, italic), u"");
  }
  EXPECT_EQ(words_in(*read_styled(print("PTF55F", "PTF56F")), italic), emphasised);
}

TEST(LetterStyles, SmallCapitalsAreMarkedButNotTheirInitials) {
  const std::u16string text = u"\uE000William \uE000Harbottle kept the books. " + std::u16string(prose);
  const std::unique_ptr<CPage> page = read_styled(print("CharisSIL-Regular", "CharisSIL-Regular", text));
  std::u16string marked;
  for (const LETTER& letter : page->GetText()) {
    if (letter.style.has(LetterStyle::small_capital) && !letter.is_space()) marked += letter.code;
  }
  // The words are read as capitals, but W and H are absent because they are initials of full size.
  // The prose behind them must add nothing.
  EXPECT_EQ(marked, u"ILLIAMARBOTTLE");
}

TEST(LetterStyles, APageOfSeveralBatchesIsStyledToItsLastLetter) {
  const std::unique_ptr<CPage> page = read_styled(print("PTF55F", "PTF55F"));
  forget_styles(*page);
  // The letters are copied first, since the loop below adds to the very list they come from.
  const std::vector<LETTER> once(page->GetText().begin(), page->GetText().end());
  // Whole copies of the text are added, so the count may end somewhat above 14000. The copied
  // letters have no styles either, so a batch that the pass skipped would show.
  while (page->GetLetters().size() < 14000) {
    for (const LETTER& letter : once) page->GetLetters().AddLetter(letter);
  }
  ASSERT_EQ(TarvoPCON1(0, page.get()), RECERR::ok);
  EXPECT_TRUE(
      std::ranges::all_of(page->GetText(), [](const LETTER& letter) { return letter.style.has(LetterStyle::serif); }));
}

TEST(EngineLock, CallersSideBySideGetWhatEachGetsAlone) {
  // The pages differ in face, pitch and emphasis, so anything carried over from one to another
  // changes the result.
  const RenderedPage printed[] = {print("PTF55F", "PTF75F"), print(typewriter, typewriter),
                                  print("Lato-Regular", "Lato-Italic")};
  std::vector<std::future<std::unique_ptr<CPage>>> callers;
  // The launch policy forces a thread for each caller; the default could put the work off until
  // get and run the pages one after another.
  for (const RenderedPage& each : printed) callers.push_back(std::async(std::launch::async, read_styled, each));
  std::vector<std::unique_ptr<CPage>> together;
  for (auto& caller : callers) together.push_back(caller.get());

  // The steps of the pages may also take turns in the least favourable order.
  std::vector<std::unique_ptr<CPage>> in_turn;
  for (const RenderedPage& each : printed) in_turn.push_back(load(bilevel_scan(each)));
  // Each step runs for all three pages before the next step starts, so every page finds the engine
  // as another page left it.
  for (auto& page : in_turn) LocateTarvoZones(page.get(), automatic_page.bits(), 0, nullptr, nullptr);
  for (auto& page : in_turn) TarvoRecognize(page.get(), nullptr, nullptr, nullptr, &page->GetLetters(), 0);
  for (auto& page : in_turn) TarvoPostProcess(0, page.get(), false, false, false, 0);
  for (auto& page : in_turn) TarvoPCON1(0, page.get());

  for (std::size_t i = 0; i < together.size(); ++i) {
    // The page is read alone only now, after get has waited for all callers, so nothing runs
    // beside it.
    const auto alone = styled_letters(*read_styled(printed[i]));
    EXPECT_EQ(styled_letters(*together[i]), alone);
    EXPECT_EQ(styled_letters(*in_turn[i]), alone);
  }
}

}  // namespace
}  // namespace zelk::test
