// Text that no dictionary can mend, and where one character changes the meaning.
#include <gmock/gmock.h>

#include <cmath>

#include "host/image/resample.h"
#include "host/language/is_one_of.h"
#include "host/language/utf8.h"
#include "host/services/settings.h"
#include "reader/mending/mending.h"
#include "tests/pages/read_page.h"

namespace zelk::test {
namespace {

std::string read_amid_prose(std::u16string_view text, const PageDesign& design) {
  const std::u16string page_text = u"The papers that you asked for came by the morning post.\n" + std::u16string(text);
  const std::unique_ptr<CPage> page = load(grey_scan(render_page(page_text, design)));
  EXPECT_EQ(run_steps(*page), RECERR::ok);
  reader::mend(*page, {});
  return to_utf8(text_of(*page));
}

ImageSize size_at(int dpi, const CImage& print) {
  const auto scaled = [&](int length) {
    return static_cast<int>(std::lround(1.0 * length * dpi / print.resolution().x));
  };
  return {scaled(print.width()), scaled(print.height())};
}

TEST(ExactText, SignsFiguresAndDashesComeOutAsPrinted) {
  const struct {
    const char* what;
    std::u16string_view text;
    PageDesign design;
  } cases[] = {
      {"underscores", u"Send my_report_2024.txt to j_doe@example.org today.", {.font = sans}},
      {"pairs of underscores", u"def __init__(self): x.__next__() or __name__", {.font = "LiberationMono-Regular"}},
      {"touching underscores",
       u"__name__ is given; then __init__(self) and __all__.\n__version__ = 12",
       {.font = "LiberationSans-Regular"}},
      {"short underscores that touch", u"__name__ is given; then __init__(self) and __all__.", {.font = "PTS55F"}},
      {"underscores that end a page", u"def __init__(self):\n__name__ is __main__", {.font = "Lato-Regular"}},
      {"thin underscores", u"Write to daniel_wilson@fernhill.de today.", {.font = "NimbusSans-Regular"}},
      {"low underscores", u"Set MAX_SIZE and user_id first.", {.font = "DejaVuSansMono", .points = 14}},
      {"paths", u"Look in C:\\Users\\mary or in ~/notes/draft.txt first.", {.font = serif}},
      {"trade marks", u"Calvo™ and the Lycos™ filter are old.", {.font = "LiberationSerif-Regular", .points = 10}},
      {"shifts", u"int mask = 1 << 12; mask = mask >> 4;", {.font = "LiberationMono-Regular"}},
      {"the line of a passport", u"P<ITAROSSI<<MARCO<<<<<<<<<<<<<<", {.font = "DejaVuSansMono"}},
      {"bars", u"if (item == 0 || value <= 1) break;", {.font = "LiberationMono-Regular", .points = 12}},
      // Their upper dots stand in a row, at one pitch.
      {"italic codes with colons",
       u"The cards e7:7d:e9:73:20:3e and 00:70:77:3b:a6:b0 are new.",
       {.font = "LiberationSans-Italic", .points = 10}},
      {"zeros before units", u"From 0V to 5V, 0V to 9V, 0V to 7V and 0V, or 0Hz.", {.font = "LiberationSerif-Regular"}},
      {"a bar in a heading", u"Hall Research | Annual Report", {.font = "LiberationSans-Regular", .points = 12}},
      {"short abbreviations", u"See Pl. 4, Pl. II and Pl. 12.", {.font = "LiberationSans-Regular", .points = 8}},
      {"italic numerals with a stop",
       u"Peter I., Karl II., Jan VI., Otto III.",
       {.font = "C059-Italic", .points = 8, .degradation = ordinary_scan}},
      {"options of commands",
       u"Type ./sort.sh -x -I /opt, or ln -s a.so b.",
       {.font = "NimbusMonoPS-Regular", .points = 11, .degradation = ordinary_scan}},
      {"comparisons", u"Those aged ≥ 45 with a score ≤ 12, p ≤ 0.05 and n ≤ 24,999.", {.font = serif}},
      // The English list has "Gonzalez", "Garcia" and "Angel".
      {"marks in names from abroad",
       u"Björn González of Malmö met Ángel García and Jiří Wiśniewski at a café in Łódź.",
       {.font = "LiberationSerif-Regular", .degradation = ordinary_scan}},
      {"marks on capitals",
       u"INÉS AGUSTÍN, TOMÁS JULIÁN, VERÓNICA RAMOS, ADELA MÁRQUEZ",
       {.font = "LiberationSans-Regular", .points = 9}},
      {"letters that could be cut into ii",
       u"Für Mustafa Gülen und für Jürgen, für das Gerät und für die Tür.",
       {.font = serif, .points = 9}},
      {"fractions", u"Bake it for 2½ hours with ¼ of the sugar and ¾ of a cup.", {.font = serif_bold, .points = 9}},
      {"lines of fractions", u"½, ¼, ¾, 9½, 5¼, 1¾, 1/6, 8/13", {.font = "LiberationSans-Regular", .points = 9}},
      {"thirds", u"Add ⅓ cup of milk, 2⅓ cups of flour, ⅔ cup of oil and ½ cup of sugar.", {.font = "DejaVuSans"}},
      {"drawn signs",
       u"He held ♠ A 7, ♥ 10 4 and ♣ J 9. As √3 and √25 show, x → 5 ★★★☆ is ↓ 7%.",
       {.font = "DejaVuSans"}},
      {"lone figures", u"4 5 12 23 31 44 + 7, 9 5 and 3 7 and 10 8", {.font = sans}},
      {"diameters", u"Ø 45 mm, Ø 18 mm, Ø 33 mm", {.font = "LiberationSans-Regular", .points = 8}},
      {"lines of formulas",
       u"x ≤ 64, y ≥ 34, 5 ± 4, 39 × 28 × 97 cm, a < 6, b > 7",
       {.font = "LiberationSerif-Bold", .points = 9, .degradation = ordinary_scan}},
      {"signs that stand alone",
       u"It was 44 ± 8 mg and 17 ± 9 mg. Brown & Hall, White & Lee.",
       {.font = "LiberationSans-Regular", .points = 9, .degradation = ordinary_scan}},
      {"tolerances",
       u"We found 24.1±1.5, 6.1±2.8, 27.7±1.4, 9.1±2.3, 18.6±0.3 and 4.0±3.2 in all.",
       {.font = "DejaVuSans", .points = 8, .degradation = ordinary_scan}},
      {"per mille signs",
       u"It cost 12‰ and 11‰ and 12% and 3 ‰ and 12 m of all, as many people told in those days.",
       {.font = "DejaVuSans"}},
      {"per mille signs of a scan",
       u"It cost 2‰ and 3‰ and 8‰ and 7‰ and 5‰ of all.",
       {.font = "LiberationSans-Bold", .points = 7.5f, .degradation = ordinary_scan}},
      {"currency signs",
       u"It cost ₺391.22 or 74.54 ₽, then 9.56₺, 50.75₺ and ₴82.36, or ₹1,250.00.",
       {.font = "DejaVuSans"}},
      {"colons behind percent signs", u"GST 6%: 12.40, Tax 10%: none.", {.font = "C059-Bold"}},
      {"daggers", u"The brand† and the price† are new. The seed† is old.", {.font = "LiberationSans-Regular"}},
      {"a t that is a cross",
       u"Next to the tent he met the last of them, not that one. The next chapter is not the last.",
       {.font = "URWGothic-Book", .points = 8}},
      {"powers, and names with a slash",
       u"It is 10^37 or 10^12. It runs (OS/2, for short).",
       {.font = "DejaVuSans", .points = 9.6f}},
      {"lone slashes, and keys",
       u"Turn it by gauss / mu0 or by J / g. Press ^C or ^X.",
       {.font = "LiberationSans-Regular", .points = 8}},
      {"slashes that lean like an italic I",
       u"Tick Yes / No, Male / Female and City / Ville.",
       {.font = "LiberationSans-Bold", .points = 10}},
      {"slashes among bare strokes",
       u"Milk is 0.99 €/l, and 1.25 €/l // with a lid.",
       {.font = "LiberationSans-Regular", .points = 10.5f}},
      // "J/" looks like an M.
      {"units behind a J",
       u"It takes 0.23 J/g K or 25 J/kg, at 12 J/s, 2 J/K, 9 J/m, 5 J/A.",
       {.font = "LiberationSerif-Regular", .points = 8}},
      {"capitals before a slash", u"Open T/s, C/f, H/t, P/L now.", {.font = "LiberationSerif-Regular", .points = 11}},
      {"a small letter beside a capital", u"High P and 6.7 pH, 3.9 OM, Low SCN.", {.font = "LiberationSans-Regular"}},
      {"hyphens in codes", u"We need DG-5640, BR-1321 and 514-TBS-17 by Friday.", {.font = serif}},
      {"a d that could be cut into cl",
       u"They write dass and dient, and dvi is a kind of file.",
       {.font = "C059-Roman"}},
      // Higher than wide.
      {"points of light type", u"See pp. 91 and 862, Fig. 11, and Table 2.7 on 18.8 kg.", {.font = "URWGothic-Book"}},
      {"a tailed l that touches the stop",
       u"He has the mail. Pay 9.50 (incl. tax) for the tool.",
       {.font = "PTS55F", .points = 9, .tracking = -0.02f}},
      {"narrow spaces before quotation marks",
       u"It is all there, “if you like.” He said, “Is it?”",
       {.font = "PTS55F"}},
      // The thin "yp" is one piece, and passed for a drawing.
      {"touching letters beside a gap",
       u"Size XL, M, S. Rev. B. Appendix C. Type Ib. Class A.",
       {.font = "LiberationSerif-Regular", .tracking = -0.01f}},
      // The capitals are new to the page, and wide beside the narrow figure.
      {"capitals in codes",
       u"Units W1A, N1C and E1W 3SS; A1B, H1Z 2T4.",
       {.font = "LiberationSans-Regular", .points = 13}},
      {"dates in one piece",
       u"Due 04Jan2009, 10Jan1997, 18Jun2000 and 25Jan2014.",
       {.font = "NimbusRoman-Regular", .points = 10}},
      {"true dashes", u"See pages 12–15 and 230–241—the rest is lost.", {.font = serif}},
      {"dashes that end a line", u"It was said by many experts—\nincluding the best of them.", {.font = serif}},
      {"crowded points",
       u"Tea was $6.57 and cake $4.38, or 187.2 cents more than $3.22 each.",
       {.font = serif_bold, .tracking = -0.045f, .degradation = ordinary_scan}},
      {"touching figures",
       u"It cost 28,974.97 and 39,128.80 or 62,865.45 in all.",
       {.font = serif_bold, .points = 9, .tracking = -0.04f, .degradation = ordinary_scan}},
      {"hexadecimal prefixes", u"Put 0x1F or 0X7B before it. An ox has none.", {.font = sans}},
      {"zeros and Os of codes and formulas", u"Order QKT0RW to OX2 7DN: more CO2 and H2O, less CaCO3.", {.font = sans}},
      {"short formulas", u"Take H2O, O2, NaCl and Al2O3 on 02/04, or 02 of 20.", {.font = "LiberationSerif-Bold"}},
      {"letters after figures", u"See item 10c, then 44b, and the rest of 82c.", {.font = sans}},
      // Their serifs touch.
      {"masked digits",
       u"It was paid into account xxxxxx6789 on Friday.",
       {.font = "LiberationSerif-Regular", .tracking = -0.02f}},
      // "‘I’" looks like a T.
      {"contractions", u"We went home. ‘I’ll come,’ he said, ‘and I’d like to.’", {.font = "LiberationSerif-Regular"}},
      // Not cut into ">l<".
      {"asterisks", u"* * *\nThe rest is lost.", {.font = book_face, .points = 12.5f}},
      // No „and.
      {"two dots before a word", u"She left at noon ..and then he slept.", {.font = "LiberationSerif-Regular"}},
      {"units",
       u"It holds 5.5 µg/L of zinc, 81 mg/dL of urea\nand 7.1 µg/mL of iron.",
       {.font = "LiberationSans-Regular"}},
      {"old-style figures",
       u"It was built in 1851 and sold in 1901, with 100 acres.",
       {.font = "Lato-Regular", .features = {.old_style_figures = true}}},
  };
  for (const auto& [what, text, design] : cases)
    EXPECT_THAT(read_amid_prose(text, design), testing::HasSubstr(to_utf8(text))) << what;
}

// Worn scans of faces with hairlines keep only the heads of apostrophes and quotation marks. "I’ll" would be
// read as "Fll", and the end of the quotation as a colon.
TEST(ExactText, MarksWithoutTheirTails) {
  const std::u16string_view text = u"He said I’ll go if you don’t, and she said „So do they.”\n";
  for (const double left : {0.4, 0.5}) {
    const RenderedPage printed = render_page(text, {.font = "C059-Roman", .points = 9});
    CImage scan = bilevel_scan(printed);
    for (const training::TrueGlyph& glyph : printed.glyphs) {
      if (!is_one_of(glyph.text[0], u"’”„")) continue;
      tagRECT tail{glyph.box.left, glyph.box.top, glyph.box.right, glyph.box.bottom};
      tail.top += static_cast<int>(left * tail.height());
      scan.FillRect(&tail, 0);
    }
    const std::unique_ptr<CPage> page = load(scan);
    EXPECT_EQ(run_steps(*page), RECERR::ok);
    EXPECT_EQ(to_utf8(text_of(*page)), to_utf8(text)) << left;
  }
}

// The 1 of a typewriter has a wide foot, which is no point: "1.28".
TEST(ExactText, FiguresInTypewriterTypeGetNoPoints) {
  const std::string text = read_amid_prose(
      u"By 1911, some 11 of 121 towns had \uE001libpoppler102 and \uE0011055 and \uE00110 or \uE001128 in 1812.",
      {.font = "LiberationSerif-Regular", .points = 10, .typewriter_font = "LiberationMono-Regular"});
  EXPECT_THAT(text, testing::HasSubstr("libpoppler102 and 1055 and 10 or 128 in 1812."));
}

TEST(ExactText, OldStyleZerosAreAsLowAsAnO) {
  const std::u16string_view text =
      u"It cost 20 in 1860 or 80, so good old Tom took no ox to room 304 or AGD0Z in 1780 for 60 days.";
  EXPECT_THAT(read_amid_prose(text, {.font = "Lato-Regular", .features = {.old_style_figures = true}}),
              testing::HasSubstr(to_utf8(text)));
}

TEST(ExactText, TheSignsOfAHeadlineAreNoRules) {
  for (const std::u16string title : {u"Rain — snow – ice", u"Plan A = Plan B", u"9 — 4", u"Up_to now"}) {
    const std::string read = read_amid_prose(u"The roads were closed until noon, and the post was late.",
                                             {.title = title, .title_points = 36});
    EXPECT_THAT(read, testing::HasSubstr(to_utf8(title)));
  }
}

// An "H" that the page has not shown before is not cut into "FI".
TEST(ExactText, CapitalsOfCodesStayWhole) {
  for (const std::u16string_view text : {u"HH 7730 118", u"Ref. NHS 4471, PH 12, HR/209, HB 22"}) {
    for (const std::string_view font : {sans, "DejaVuSans", "Lato-Regular"}) {
      const std::unique_ptr<CPage> page = load(grey_scan(render_page(text, {.font = std::string(font)})));
      ASSERT_EQ(run_steps(*page), RECERR::ok);
      EXPECT_EQ(to_utf8(text_of(*page)), to_utf8(text) + "\n") << font;
    }
  }
}

// Without any paper around it.
CImage cut_out(const RenderedPage& printed) {
  tagRECT box = printed.glyphs.front().box;
  for (const training::TrueGlyph& glyph : printed.glyphs) box = box | glyph.box;
  training::Bitmap ink(box.width(), box.height());
  for (int y = 0; y < ink.height; ++y)
    for (int x = 0; x < ink.width; ++x) ink.at(x, y) = printed.ink.at(box.left + x, box.top + y);
  return *to_pixels(ink).get_cimage();
}

// Nothing else shows how high the capitals of such a word are.
TEST(ExactText, LoneWordsKeepTheirCase) {
  const std::pair<std::u16string_view, std::string_view> cases[] = {{u"common", "Lato-Regular"},
                                                                    {u"ones", "LiberationSans-Regular"}};
  for (const auto& [word, font] : cases) {
    const std::unique_ptr<CPage> page = load(cut_out(render_line(word, {.font = std::string(font), .points = 10.5f})));
    ASSERT_EQ(run_steps(*page), RECERR::ok);
    EXPECT_EQ(to_utf8(text_of(*page)), to_utf8(word) + "\n");
  }
}

// A "p" or "u" in place of the µ would change the dose a millionfold, or make no sense, and "5Ω" would be 50.
TEST(ExactText, MeasuresKeepTheSignsOfTheirUnits) {
  for (const std::u16string_view text :
       {u"It holds 18 µg/L of iron, or 7 µmol/L.", u"Use 100µF, 0.5Ω, 330Ω and 4.7 kΩ, but 0.50 and 10.0 here.",
        u"It takes 12 kJ and 4 J/(kg·K), or 100pF at 5pm."}) {
    for (const std::string_view font : {sans, "NimbusSans-Regular", "DejaVuSans"}) {
      EXPECT_THAT(read_amid_prose(text, {.font = std::string(font)}), testing::HasSubstr(to_utf8(text))) << font;
    }
  }
}

TEST(ExactText, RomanNumeralsAreNoSmallLetters) {
  const std::u16string_view text = u"World War II ended. Chapter III is long.";
  for (const std::string_view font : {sans, "Lato-Regular"}) {
    EXPECT_THAT(read_amid_prose(text, {.font = std::string(font)}), testing::HasSubstr(to_utf8(text))) << font;
  }
}

TEST(ExactText, AWordThatRunsOnKeepsItsCapital) {
  const std::u16string_view text = u"The OrangeIndex rose.";
  for (const std::string_view font : {sans, "Lato-Regular"})
    EXPECT_THAT(read_amid_prose(text, {.font = std::string(font)}), testing::HasSubstr(to_utf8(text))) << font;
}

TEST(ExactText, NamesHoldNoNumeralAndNoOtherName) {
  const std::u16string_view text = u"Bridwell and Carlhurst met Mr Marwell, or Milner & Carlford.";
  for (const std::string_view font :
       {sans, "Lato-Regular", "LiberationSans-Bold", "URWGothic-Book", "PTS55F", "DejaVuSans"}) {
    EXPECT_THAT(read_amid_prose(text, {.font = std::string(font)}), testing::HasSubstr(to_utf8(text))) << font;
  }
  EXPECT_THAT(read_amid_prose(u"Hollowell and Carlhurst met.", {.font = "PTS55F"}),
              testing::HasSubstr("Hollowell and"));
}

// The numbers are in small print, whose digits are hardly taller than the small letters of the listing.
TEST(ExactText, ANumberedListingKeepsItsSmallLetters) {
  const std::u16string text =
      u"\\DeclareRobustCommand\\namefamily{%\n\\not@math@alphabet\\namefamily\\relax\n"
      u"\\fontencoding{U}\\selectfont}\n\\DeclareMathSymbol{\\sqsupset}\n\\global\\let\\less\\more\n"
      u"\\ProcessNames\\ShellEscape\n";
  const RenderedPage listing = render_page(text, {.font = "DejaVuSansMono", .points = 9, .margin = 200});
  PIXELS page = bilevel_pixels(listing);
  std::string expected;
  for (int i = 0; i < std::ssize(listing.lines); ++i) {
    const std::u16string number = std::u16string(u"3") + static_cast<char16_t>(u'1' + i);
    const RenderedPage label = render_line(number, {.points = 7});
    const auto& ink = label.lines.front().box;
    page.paste_in(140, static_cast<int>(listing.lines[i].origin.y) - ink.height(), bilevel_pixels(label), ink.left,
                  ink.top, ink.width(), ink.height());
    expected += to_utf8(number + u" " + listing.lines[i].text) + "\n";
  }

  const std::unique_ptr<CPage> read = load(*page.get_cimage());
  ASSERT_EQ(run_steps(*read), RECERR::ok);
  EXPECT_EQ(to_utf8(text_of(*read)), expected);
}

// Its widest gap is no space, though the type shows none to compare it with.
TEST(ExactText, AHeadingOfOneWordStaysWhole) {
  const std::string read = read_amid_prose(u"The roads were closed until noon, and the post was late.",
                                           {.font = "LiberationSerif-Regular",
                                            .points = 10,
                                            .title = u"Contents",
                                            .title_font = "LiberationSerif-Bold",
                                            .title_points = 16});
  EXPECT_THAT(read, testing::StartsWith("Contents\n"));
}

TEST(ExactText, ShortBlanksToFillInAreNotLost) {
  const std::u16string text =
      u"She, __, sold it for __ pounds to a friend\nof mine on ___ June. I live at No. __, High\nStreet. My age: __";
  for (const float points : {9.0f, 12.0f}) {
    const std::unique_ptr<CPage> page = load(grey_scan(render_page(text, {.points = points})));
    ASSERT_EQ(run_steps(*page), RECERR::ok);
    EXPECT_EQ(std::ranges::count(page->GetText(), LeaderKind::solid, &LETTER::leader), 5) << to_utf8(text_of(*page));
  }
}

TEST(ExactText, CheckBoxesShowWhetherTheyAreTicked) {
  const SettingsScope scope{{sts_DecompFindCheckboxes, true}};
  const std::u16string text =
      u"Do you own a car? ☒ Yes ☐ No\n☑ I pay by cheque.\n☐ I pay by card.\nThe society keeps your name and address.\n";
  const std::unique_ptr<CPage> page = load(grey_scan(render_page(text, {.font = "DejaVuSans"})));
  ASSERT_EQ(run_steps(*page), RECERR::ok);
  EXPECT_EQ(to_utf8(text_of(*page)), to_utf8(text));
}

TEST(ExactText, TheHalvesOfAPostCodeStayApart) {
  for (const std::string_view font : {sans, "DejaVuSans"}) {
    const std::unique_ptr<CPage> page =
        load(grey_scan(render_page(u"14 High Street\nBristol BS1 4DJ", {.font = std::string(font)})));
    ASSERT_EQ(run_steps(*page), RECERR::ok);
    EXPECT_THAT(to_utf8(text_of(*page)), testing::HasSubstr("BS1 4DJ")) << font;
  }
}

TEST(ExactText, ANarrowOneTakesNoSpaceFromItsNeighbours) {
  const std::u16string text =
      u"The tender of 21 JULY covers 31 Oaks, 4471 0093 and 5521 GREENS.\nTickets for 21 JUL, 01 Oct and 31 Oct.\n";
  const std::unique_ptr<CPage> page = load(grey_scan(render_page(
      text,
      {.font = "Lato-Regular", .word_space = 0.75f, .features = {.ligatures = false, .proportional_figures = true}})));
  ASSERT_EQ(run_steps(*page), RECERR::ok);
  EXPECT_EQ(to_utf8(text_of(*page)), to_utf8(text));
}

TEST(ExactText, AnAsteriskAloneAtTheHeadOfAPageIsNoDirt) {
  const std::u16string prose = u"The papers that you asked for came\nby the morning post, and I have read\nthem all. ";
  for (const std::string_view font : {"LiberationSerif-Regular", "LiberationSans-Regular"}) {
    const PageDesign design{.font = std::string(font), .title = u"*", .title_points = 12};
    const std::unique_ptr<CPage> page = load(grey_scan(render_page(prose + prose, design)));
    ASSERT_EQ(run_steps(*page), RECERR::ok);
    EXPECT_THAT(to_utf8(text_of(*page)), testing::HasSubstr("*")) << font;
  }
}

// Most of their gaps are spaces.
TEST(ExactText, LinesOfFiguresAndSignsKeepTheirSpaces) {
  const std::u16string text = u"Add x + y to find z.\nLet a + c = d.\n2 x + 3 y = 7\nx = 4, y = 9\nA B C D E F";
  for (const std::string_view font : {sans_bold, serif}) {
    const std::unique_ptr<CPage> page = load(grey_scan(render_page(text, {.font = std::string(font), .points = 12})));
    ASSERT_EQ(run_steps(*page), RECERR::ok);
    EXPECT_EQ(to_utf8(text_of(*page)), to_utf8(text) + "\n");
  }
}

// Nothing on such a page shows how wide the gaps within a word are.
TEST(ExactText, PagesOfLoneCharactersKeepTheirSpaces) {
  const std::u16string_view texts[] = {u"A K 7\nQ J 10", u"a + b = c\nx + 1 = 2", u"♠ A K 7\n♥ Q J 10"};
  for (const std::u16string_view text : texts) {
    const std::unique_ptr<CPage> page =
        load(grey_scan(render_page(text, {.font = "LiberationSerif-Regular", .points = 14})));
    ASSERT_EQ(run_steps(*page), RECERR::ok);
    EXPECT_EQ(to_utf8(text_of(*page)), to_utf8(text) + "\n");
  }
}

TEST(ExactText, TheFiguresOfAScaleAreNoNumber) {
  const std::u16string text =
      u"The room was clean. 1 2 3 4 5 6 7 8 9 10\nThe staff was kind. 1 2 3 4 5 6 7 8 9 10\nIt was warm. 1 2 3 4 5 6 7 "
      u"8 9 10";
  const std::unique_ptr<CPage> page = load(grey_scan(render_page(text, {.font = "NimbusSans-Regular", .points = 13})));
  ASSERT_EQ(run_steps(*page), RECERR::ok);
  EXPECT_EQ(to_utf8(text_of(*page)), to_utf8(text) + "\n");
}

TEST(ExactText, SemicolonsSetOffByASpaceSurvive) {
  const std::string read =
      read_amid_prose(u"They came to the feast; the hall was full; the fire burned; and all was well.",
                      {.font = book_face, .mark_space = 0.3f, .degradation = ordinary_scan});
  EXPECT_EQ(std::ranges::count(read, ';'), 3) << read;
}

// Many straight marks taper like curly ones, and an opening one is as close to its letter as a piece of it would be.
TEST(ExactText, QuotationMarksStayWhatTheyAre) {
  for (const std::u16string_view text :
       {u"‘I’ll come,’ he said, ‘if you can’t.’ ‘we know.’ And so they wrote “no” twice.",
        u"'I'll come,' he said, 'if you can't.' 'we know.' And so they wrote \"no\" twice."}) {
    EXPECT_THAT(read_amid_prose(text, {.font = "LiberationSerif-Regular"}), testing::HasSubstr(to_utf8(text)));
  }
}

// The letter's foot or shoulder is under the mark.
TEST(ExactText, QuotationMarksCloseToTheirWordAreNotLost) {
  const std::u16string_view text = u"Press 'Account' or \"Apply\", then 'len', 'Num', 'license' and 'Action'.";
  for (const char* font :
       {"NimbusRoman-Regular", "NimbusSans-Regular", "LiberationSerif-Regular", "PTF55F", "C059-Bold"})
    EXPECT_THAT(read_amid_prose(text, {.font = font, .points = 10}), testing::HasSubstr(to_utf8(text))) << font;
}

// Set close, the marks overlap.
TEST(ExactText, QuotationMarksOverStopsAreNotLost) {
  const std::u16string_view text =
      u"He wrote \"stop\", \"wait\" and \"go\". Press 'S', then wait. 'Feed them,' she said.";
  for (const char* font : {"Lato-Italic", "PTS55F", "NimbusSans-Regular"}) {
    EXPECT_THAT(read_amid_prose(text, {.font = font, .points = 11, .tracking = -0.05f}),
                testing::HasSubstr(to_utf8(text)))
        << font;
  }
}

// Without them, the words are in the dictionary.
TEST(ExactText, HyphensThatTouchALetterAreNotLost) {
  const std::u16string_view text = u"By co-operation and co-ordination, the co-author won.";
  for (const char* font : {"LiberationSerif-Bold", "C059-Bold", "Lato-Regular"}) {
    EXPECT_THAT(read_amid_prose(text, {.font = font, .points = 9, .tracking = -0.05f, .degradation = ordinary_scan}),
                testing::HasSubstr(to_utf8(text)))
        << font;
  }
}

TEST(ExactText, ApostrophesBeforeAnAAreNotLost) {
  const std::u16string_view text = u"D'Angelo and M'Adam met O'Arcy in L'Aquila and d'Arc in town.";
  for (const char* font : {"NimbusRoman-Regular", "LiberationSerif-Regular"})
    EXPECT_THAT(read_amid_prose(text, {.font = font, .points = 10}), testing::HasSubstr(to_utf8(text))) << font;
}

// Its closing marks are the opening ones of English, which have no space after them.
TEST(ExactText, GermanQuotationsKeepTheSpaceThatFollows) {
  const std::u16string_view text =
      u"Das Programm heißt „Wetter“ und läuft. Mit „k“ wird es beendet, „C“ gibt es, und auch „t“ geht. Se on. ”For” "
      u"on se, ”tai” on.";
  const RenderedPage printed = render_page(text, {.font = "LiberationSerif-Regular"});
  const std::unique_ptr<CPage> page = load(grey_scan(printed), {LANGUAGES::german});
  ASSERT_EQ(run_steps(*page), RECERR::ok);
  EXPECT_EQ(to_utf8(text_of(*page)), to_utf8(printed.text()));
}

TEST(ExactText, ShortTextsKeepTheCaseOfTheirLetters) {
  struct Sample {
    LANGUAGES language;
    PageDesign design;
    std::u16string_view text;
  };
  for (const auto& [language, design, text] : {
           // In this face "к" has the shape of "К".
           Sample{LANGUAGES::russian, {.font = serif}, u"Здесь каталог и ключ, команды из кластера, вывод и время."},
           // Most of the tall letters are capitals with an accent, whose top is no cap line.
           Sample{LANGUAGES::czech, {.font = sans}, u"Čas se mění. Ústa jsou němá. Šaty jsou nové."},
           Sample{
               LANGUAGES::czech, {.font = sans, .points = 12}, u"Žatec, Úštěk, Žebrák, Úvaly, Žamberk, Úsov a Žacléř"},
           // Typewriter faces have lower capitals under a mark.
           Sample{LANGUAGES::slovak,
                  {.font = "LiberationMono-Regular", .points = 12},
                  u"Česká republika, Škótsko, Žilina, Čadca, čaj, šach a žaba"},
           Sample{LANGUAGES::russian, {.font = sans}, u"Поставщик: ООО «АвтоДор», Калуга."},
           // The tail hangs free under the Q.
           Sample{LANGUAGES::english, {.font = "PTS55F", .points = 8}, u"QUANTITY Q1 Q2 Q3 2027"},
           // The "×" does not stand on the baseline.
           Sample{LANGUAGES::english,
                  {.font = "LiberationSans-Regular", .points = 11},
                  u"5 × Mantua, 12 × 81 mm\n7 × Urna, 3 × Control"},
       }) {
    const RenderedPage printed = render_page(text, design);
    const std::unique_ptr<CPage> page = load(grey_scan(printed), {language});
    ASSERT_EQ(run_steps(*page), RECERR::ok);
    EXPECT_EQ(to_utf8(text_of(*page)), to_utf8(printed.text()));
  }
}

// Where "r" and "ı" touch, all classifiers see an "n".
TEST(ExactText, TouchingTurkishLettersStayTwo) {
  const std::u16string_view text = u"Sıra yukarıdan başarılı biçimde kaldırılması ve satırlarının sırası.";
  const RenderedPage printed = render_page(text, {.font = serif, .tracking = -0.03f});
  const std::unique_ptr<CPage> page = load(grey_scan(printed), {LANGUAGES::turkish});
  ASSERT_EQ(run_steps(*page), RECERR::ok);
  EXPECT_EQ(to_utf8(text_of(*page)), to_utf8(printed.text()));
}

// Only the У and the Р, which would hang if they were small, show that all are capitals. In "руј", all letters hang.
TEST(ExactText, CapitalsOnALineOfTheirOwnAreNoSmallLetters) {
  for (const std::u16string_view text : {u"МОСТ, КУРС", u"мост, курс", u"руј"}) {
    const RenderedPage printed = render_page(text, {.font = serif});
    const std::unique_ptr<CPage> page = load(grey_scan(printed), {LANGUAGES::serbian});
    ASSERT_EQ(run_steps(*page), RECERR::ok);
    EXPECT_EQ(to_utf8(text_of(*page)), to_utf8(printed.text()));
  }
}

// At first, each of these letters passes for a figure. The I of a diagnosis is Latin.
TEST(ExactText, WordsOfNothingButAnOAreWrittenAsTheirLine) {
  const std::pair<LANGUAGES, std::u16string_view> cases[] = {
      {LANGUAGES::russian, u"Поставщик: ООО «Ромашка», О. Н. Котов."},
      {LANGUAGES::russian, u"Пациент 84 л., АД 165/91, ИБС (I25.1), ФП"},
      {LANGUAGES::greek, u"Ο δήμος και οι πολίτες. Ο Γιώργος και ο Νίκος ήρθαν."},
  };
  for (const auto& [language, text] : cases) {
    const RenderedPage printed = render_page(text, {.font = "LiberationMono-Regular"});
    const std::unique_ptr<CPage> page = load(grey_scan(printed), {language});
    ASSERT_EQ(run_steps(*page), RECERR::ok);
    reader::mend(*page, {});
    EXPECT_EQ(to_utf8(text_of(*page)), to_utf8(printed.text()));
  }
}

TEST(ExactText, OrdinalSignsAreNoFiguresOrDegrees) {
  const std::pair<const char*, std::u16string_view> cases[] = {
      {"NimbusSans-Regular",
       u"Vive en la calle Mayor, nº 12, 1º A. Es la 3ª vez. El 10º piso tiene 12 camas."},  // on a bar
      {"LiberationSans-Regular", u"Vive en el 1º, 12º B. El 10º piso, la 21ª planta y el 15º aniversario."},
      {"LiberationSans-Regular", u"Un ángulo de 45° es agudo, de 120° no. Hoy hace 21 °C, o 70 °F."},
  };
  for (const auto& [font, text] : cases) {
    const RenderedPage printed = render_page(text, {.font = font});
    const std::unique_ptr<CPage> page = load(grey_scan(printed), {LANGUAGES::spanish});
    ASSERT_EQ(run_steps(*page), RECERR::ok);
    EXPECT_EQ(to_utf8(text_of(*page)), to_utf8(printed.text()));
  }
}

// Beside a single figure, the foot of the ring may pass for the baseline.
TEST(ExactText, TemperaturesAreNoTens) {
  const RenderedPage printed = render_page(u"Low\n5°\n3°\n9°", {.font = sans, .points = 9, .leading = 2});
  const std::unique_ptr<CPage> page = load(grey_scan(printed));
  ASSERT_EQ(run_steps(*page), RECERR::ok);
  EXPECT_EQ(to_utf8(text_of(*page)), to_utf8(printed.text()));
}

// The points would hang below the letters, and be lost.
TEST(ExactText, SmallPrintBesideAFigureKeepsItsPoints) {
  const CImage figure = grey_scan(render_page(u"7", {.font = sans, .points = 14}));
  const CImage small = grey_scan(render_page(u"a.m.", {.font = sans, .points = 6, .margin = 0}));
  CImage sheet({figure.width() + 200, figure.height()}, figure.resolution(), 8);
  sheet.InvertRect();
  sheet.paste(0, 0, figure, figure.bounds());
  sheet.paste(figure.width() - 103, 106, small, small.bounds());
  const std::unique_ptr<CPage> page = load(sheet);
  ASSERT_EQ(run_steps(*page), RECERR::ok);
  EXPECT_EQ(to_utf8(text_of(*page)), "7a.m.\n");
}

// Without a bar, and where a degree sign may be printed for an "º".
TEST(ExactText, ItalianOrdinalsEndInARaisedA) {
  const std::u16string_view text = u"La 1ª puntata e la 5ª fila, con 5° e 20 posti.";
  const RenderedPage printed = render_page(text, {.font = "NimbusSans-Regular"});
  const std::unique_ptr<CPage> page = load(grey_scan(printed), {LANGUAGES::italian});
  ASSERT_EQ(run_steps(*page), RECERR::ok);
  EXPECT_EQ(to_utf8(text_of(*page)), to_utf8(printed.text()));
}

// "2ο" is the Greek for "2nd", and so is "2o" in Portuguese.
TEST(ExactText, OrdinalsAreNoTens) {
  const std::pair<LANGUAGES, std::u16string_view> cases[] = {
      {LANGUAGES::greek, u"Πήρε το 2ο βραβείο και το 5ο μετάλλιο με 20 άτομα στην οδό 50."},
      {LANGUAGES::portuguese, u"No dia 1o de maio foram para o 5o andar (art. 12o) da rua 10, com 50 livros."},
  };
  for (const auto& [language, text] : cases) {
    const RenderedPage printed = render_page(text, {.font = sans});
    const std::unique_ptr<CPage> page = load(grey_scan(printed), {language});
    ASSERT_EQ(run_steps(*page), RECERR::ok);
    reader::mend(*page, {});
    EXPECT_EQ(to_utf8(text_of(*page)), to_utf8(printed.text()));
  }
}

// The o behind a figure has no other letter beside it that would tell its alphabet.
TEST(ExactText, GreekOrdinalsEndInAGreekLetter) {
  const std::u16string_view text = u"Άρθρο 42ο, παράγραφος 1η.\nΆρθρο 55ο, παράγραφος 3η.\nΆρθρο 61ο, παράγραφος 9η.";
  const RenderedPage printed = render_page(text, {.font = "DejaVuSans", .points = 8});
  const std::unique_ptr<CPage> page = load(grey_scan(printed), {LANGUAGES::greek});
  ASSERT_EQ(run_steps(*page), RECERR::ok);
  reader::mend(*page, {});
  EXPECT_EQ(to_utf8(text_of(*page)), to_utf8(printed.text()));
}

// "10³" is not 103.
TEST(ExactText, PowersAreRaised) {
  const std::u16string_view text = u"It holds 10³ books, and 10¹¹ is more than 103.";
  for (const char* font : {sans, serif})
    EXPECT_THAT(read_amid_prose(text, {.font = font}), testing::HasSubstr(to_utf8(text)));
  EXPECT_THAT(read_amid_prose(u"He met the pianist.¹² Then he left 45 m² of land, as 2³ + x² = 17.", {.font = serif}),
              testing::HasSubstr("pianist.12 Then he left 45 m2 of land, as 2³ + x² = 17."));
  EXPECT_THAT(read_amid_prose(u"f(x) = x³ + 2x² + 7", {.font = sans}), testing::HasSubstr("x³ + 2x² + 7"));
}

// Alone, a raised ring is a degree sign, a raised stroke a tick and a raised comma an apostrophe. Small ones together
// look like a "™".
TEST(ExactText, NumbersOfFootnotesAreNoMarks) {
  const struct {
    std::string font;
    float points;
    std::vector<std::u16string_view> numbers;
  } cases[] = {{"LiberationSerif-Regular", 7, {u"30", u"11", u"20%", u"45,51", u"6,12"}},
               {"DejaVuSans", 6.2f, {u"60", u"2,4"}}};
  for (const auto& [font, points, numbers] : cases) {
    const CImage line = grey_scan(render_page(u"It was seen by many writers", {.font = font}));
    for (const std::u16string_view number : numbers) {
      const CImage note = grey_scan(render_page(number, {.font = font, .points = points, .margin = 0}));
      CImage sheet({line.width() + 100, line.height()}, line.resolution(), 8);
      sheet.InvertRect();
      sheet.paste(0, 0, line, line.bounds());
      sheet.paste(line.width() - 102, 92, note, note.bounds());
      const std::unique_ptr<CPage> page = load(sheet);
      ASSERT_EQ(run_steps(*page), RECERR::ok);
      EXPECT_EQ(to_utf8(text_of(*page)), "It was seen by many writers" + to_utf8(number) + "\n");
    }
  }
}

// In narrow type, the "96" looks like a percent sign.
TEST(ExactText, YearsHoldNoPercentSign) {
  const std::u16string_view text =
      u"1963  1956  1969  1962  1966  19.7.1962  23%\n1956  1964  1946  1956  1961  2960  8%";
  const CImage print = grey_scan(render_page(text, {.font = serif, .points = 10}));
  const std::unique_ptr<CPage> page = load(scale_smoothly(print, {print.width() * 3 / 5, print.height()}));
  ASSERT_EQ(run_steps(*page), RECERR::ok);
  EXPECT_THAT(to_utf8(text_of(*page)), testing::AllOf(testing::HasSubstr("1962"), testing::HasSubstr("1966"),
                                                      testing::HasSubstr("1964"), testing::HasSubstr("23%")));
}

// Its halves are strokes as well, and "1 255" would become "11 255".
TEST(ExactText, ALoneOneInSmallPrintStaysOne) {
  const std::u16string_view text =
      u"Wages    1 255    1 013    1 748\nPower    1 374    1 385    1 592\nSales    1 463    1 047    1 724\n"
      u"Tax    1 049    1 082    1 615\nTax    1 316    1 495    1 165";
  const CImage print = grey_scan(render_page(text, {.font = serif, .points = 6.5f, .leading = 1.7f}));
  const std::unique_ptr<CPage> page = load(scale_smoothly(print, size_at(135, print)));
  ASSERT_EQ(run_steps(*page), RECERR::ok);
  EXPECT_THAT(to_utf8(text_of(*page)), testing::Not(testing::ContainsRegex("[1Il][1Il] ")));
}

// A wide foot makes no point.
TEST(ExactText, WholeNumbersAmongFractionsStayWhole) {
  const std::u16string_view text =
      u"Fry 1 onion and 1 carrot in 1 tbsp oil. Add 1 lb beef, ½ tsp salt, 1 bay leaf and ¼ cup wine, then 1\n"
      u"tin tomatoes. Simmer for 1 hour with 1 tsp sugar and ¾ cup stock. Stir 1 lb pasta into 1 pot of\nwater.";
  const RenderedPage printed = render_page(text, {.font = sans, .points = 10.5f});
  const std::unique_ptr<CPage> page = load(grey_scan(printed));
  ASSERT_EQ(run_steps(*page), RECERR::ok);
  EXPECT_EQ(to_utf8(text_of(*page)), to_utf8(printed.text()));
}

// Cut or joined otherwise, these letters would make other words, or a unit that does not exist.
TEST(ExactText, LettersThatTouchKeepTheirNumber) {
  const std::u16string_view text =
      u"He arrived and converted a terrible barrel. In Homs Thom took 18 mg/L of salt, or 5 mmol/L.";
  const std::pair<std::u16string_view, PageDesign> cases[] = {
      {text, {.font = serif, .points = 9, .tracking = -0.03f}},
      {text, {.font = sans, .points = 9}},
      {text, {.font = sans, .points = 9, .tracking = -0.03f}},
      {u"The club is clear. Wood burns in a modern barn. A clue is closed. It turns in the corner.",
       {.font = "NimbusSans-Regular", .points = 9}},
      {u"We met Thom and then Blom in Homs.", {.font = "Lato-Italic", .points = 12}},
      {u"Model LM-X420xxx has part 1011-xx-xxx and an MX 1.0 of Perixx.",
       {.font = "CharisSIL-Regular", .points = 9, .tracking = -0.02f}},
      {u"See http://www.osta.org/dvdqa or (www.ior.com) and the list [www.wwf.org] here.",
       {.font = "NimbusSans-Regular", .points = 9, .tracking = -0.05f}},
  };
  for (const auto& [line, design] : cases)
    EXPECT_THAT(read_amid_prose(line, design), testing::HasSubstr(to_utf8(line)));
}

// Clears the ink of each column that is less than `min_height` high.
void erase_hairlines(PIXELS& page, int min_height) {
  const int ink = page.black_pixel_value();
  for (int x = 0; x < page.x_size(); ++x) {
    for (int y = 0, start = 0; y <= page.y_size(); ++y) {
      if (y < page.y_size() && page.pixel(x, y) == ink) continue;
      if (y - start < min_height) {
        for (int i = start; i < y; ++i) page.set_pixel(x, i, page.white_pixel_value());
      }
      start = y + 1;
    }
  }
}

// All upright strokes stand alone then, and nothing but the word tells which belong together: "column" may be "cohmm".
TEST(ExactText, WordsSurviveTheLossOfTheirHairlines) {
  const std::u16string text =
      u"We found an unused number in the column for running accounts. On\nSunday the amount in the document around the "
      u"mountain was undone.\n";
  PIXELS picture = bilevel_pixels(render_page(text, {.font = "C059-Roman", .points = 12}));
  erase_hairlines(picture, 5);
  const std::unique_ptr<CPage> page = load(*picture.get_cimage());
  ASSERT_EQ(run_steps(*page), RECERR::ok);
  EXPECT_EQ(to_utf8(text_of(*page)), to_utf8(text));
}

TEST(ExactText, AWordWhoseLettersAllTouchIsNoDash) {
  const std::string text = read_amid_prose(u"The unmistakable smell of burning rubber came from downstairs.",
                                           {.font = "LiberationSerif-Bold", .tracking = -0.09f});
  EXPECT_THAT(text, testing::Not(testing::HasSubstr("—"))) << text;
}

// To the classifiers they are an "n".
TEST(ExactText, TouchingDoubleRStaysTwo) {
  const std::u16string_view text = u"Harry and Carrie carry a barrel. Terry came.";
  for (const char* font : {"LiberationSerif-Regular", "NimbusRoman-Regular"}) {
    for (const PageDesign& design : {PageDesign{.font = font, .points = 9, .degradation = ordinary_scan},
                                     PageDesign{.font = font, .points = 10, .tracking = -0.03f}}) {
      EXPECT_THAT(read_amid_prose(text, design), testing::HasSubstr(to_utf8(text))) << font;
    }
  }
}

// No dictionary knows the names, and "modem" is a word, too. Only its width tells that a letter is two.
TEST(ExactText, LettersTooWideForOneAreTwo) {
  const std::u16string_view text =
      u"Many men and women have made a name in modern times, and then many more\n"
      u"among them and near them came to mind in the morning and in the evening.\n"
      u"garryhill@example.com jerry.clark@example.com laurafarrell@example.org\n"
      u"donald-fernandez@example.org and Burns and Modern corner of the subpattern.";
  const PageDesign designs[] = {
      {.font = "LiberationSerif-Regular", .points = 9, .degradation = ordinary_scan},
      {.font = "NimbusSans-Regular", .points = 8, .degradation = ordinary_scan},
      {.font = "PTF56F", .points = 10, .tracking = -0.03f},
  };
  for (const PageDesign& design : designs)
    EXPECT_THAT(read_amid_prose(text, design), testing::HasSubstr(to_utf8(text))) << design.font;
}

// Type that a word processor has thickened joins the stop to the last letter.
TEST(ExactText, HeavyTypeKeepsItsFullStops) {
  const std::u16string_view text =
      u"They did the housework. He took a seat. She has left the park. It was a split. We had lunch.\n"
      u"The coordinates of the variables are in the doctrines. Sometimes he wrote notes. He ate the carpet.";
  struct Heavy {
    const char* font;
    float growth;
    float tracking;
    float points;
  };
  for (const auto& [font, growth, tracking, points] : {Heavy{"NimbusRoman-Regular", 0.025f, 0.02f, 9},
                                                       {"C059-Roman", 0.015f, -0.02f, 10},
                                                       {"PTF55F", 0.025f, -0.02f, 10}}) {
    PageDesign design{.font = font, .points = points, .tracking = tracking, .degradation = ordinary_scan};
    design.variation.weight = {growth, growth};
    EXPECT_THAT(read_amid_prose(text, design), testing::HasSubstr(to_utf8(text))) << font;
  }
}

TEST(ExactText, PercentSignsThatTouchTheirFigureStayWhole) {
  const std::u16string_view text =
      u"It fell to 50% and rose by 59%, then 27.9%; and 80% of 30% is less than 48% or 69%.";
  const PageDesign design{.font = "LiberationSans-Bold", .points = 9, .tracking = -0.05f, .degradation = ordinary_scan};
  EXPECT_THAT(read_amid_prose(text, design), testing::HasSubstr(to_utf8(text)));
}

// To the main classifier a blurred one is a solid blot, and the dictionaries would rather have a number.
TEST(ExactText, BlurredAtSignsBeforePricesAreNoFigures) {
  const std::u16string_view text = u"4 @ 99.55\n5 @13.22\n9 @ 6.80\n3 @3.40\n7 @ 3.90\n2 @9.00";
  const PageDesign design{.font = sans, .points = 8, .degradation = {.blur = 1.8f, .grain = 0.05f}};
  EXPECT_THAT(read_amid_prose(text, design), testing::HasSubstr(to_utf8(text)));
}

// Its hairline wears through in a scan.
TEST(ExactText, QuestionMarksKeepTheirBall) {
  const std::u16string_view text =
      u"Why? Who? Did the cats eat it all? Can the staff? Is it here? No? What is his name?";
  for (const float points : {8.0f, 11.0f}) {
    const PageDesign design{
        .points = points, .tracking = 0.02f, .degradation = {.ink_spread = -0.15f, .blur = 0.8f, .grain = 0.05f}};
    EXPECT_THAT(read_amid_prose(text, design), testing::HasSubstr(to_utf8(text))) << points;
  }
}

// In small bold print a slash is nearly as steep as a 1. In italic Schoolbook it stands apart, as a word of its own.
TEST(ExactText, DatesWithSlashesAreNoNumbers) {
  const std::u16string_view text =
      u"On 26/07/1978 it was KE-9783/47, and 2112 or 3141 on 18/11/2012.\n"
      u"05/07/1959 LC-5774/57 LK-9752/92 DR-9808/30 NS-761/51 24/07/2027 15/06/2014";
  const PageDesign design{.font = "LiberationSans-Bold", .points = 9, .degradation = ordinary_scan};
  EXPECT_THAT(read_amid_prose(text, design), testing::HasSubstr(to_utf8(text)));

  const auto without_spaces = [](std::string line) {
    std::erase(line, ' ');
    return line;
  };
  const std::string spaced = read_amid_prose(text, {.font = "C059-Italic", .points = 12});
  EXPECT_THAT(without_spaces(spaced), testing::HasSubstr(without_spaces(to_utf8(text))));
}

TEST(ExactText, AnItalicNumeralIsNoSlash) {
  const RenderedPage printed = render_page(
      u"The sons were Henry _I._, Charles _II._, John _I._, and Louis _III._, and all four lived in the tower.",
      {.font = "NimbusRoman-Regular", .emphasis_font = serif_italic});
  const std::unique_ptr<CPage> page = load(bilevel_scan(printed));
  ASSERT_EQ(run_steps(*page), RECERR::ok);
  EXPECT_THAT(to_utf8(text_of(*page)), testing::Not(testing::HasSubstr("/")));
}

// The first of the two may stand over the shoulder of the letter, where an opening quote would.
TEST(ExactText, HungarianDoubleAcutesAreNoQuotes) {
  const RenderedPage printed = render_page(u"A megfelelő idő a következő előtt volt, az erdőn és a mezőn túl.",
                                           {.font = "C059-Bold", .points = 10});
  const std::unique_ptr<CPage> page = load(grey_scan(printed), {LANGUAGES::hungarian});
  ASSERT_EQ(run_steps(*page), RECERR::ok);
  EXPECT_EQ(to_utf8(text_of(*page)), to_utf8(printed.text()));
}

// With it, the letter looks like an "E".
TEST(ExactText, TheStopUnderAnFStays) {
  const std::u16string_view text = u"Save it as XCF. Print the PDF. It was a GIF. She sent an AVIF. He likes QIF.";
  for (const char* font : {"C059-Italic", "NimbusRoman-Italic", "LiberationSans-Regular"})
    EXPECT_THAT(read_amid_prose(text, {.font = font, .points = 9}), testing::HasSubstr(to_utf8(text))) << font;
}

// They stand over the foot of an "L", under which an "A" may touch it, and an "l'" looks like a "P".
TEST(ExactText, ApostrophesBehindAnLStay) {
  const std::u16string_view italian = u"L'hunk non riesce. L'operazione va ripetuta. L'Aquila, L'Avana e L'Africa.";
  const std::u16string_view french = u"L'Autriche et l'Allemagne, l'Asie.";
  const struct {
    std::u16string_view text;
    LANGUAGES language;
    PageDesign design;
  } cases[] = {
      {italian, LANGUAGES::italian, {.font = sans}},
      {italian, LANGUAGES::italian, {.font = "C059-Roman"}},
      {italian, LANGUAGES::italian, {.font = "NimbusSans-Regular"}},
      {french, LANGUAGES::french, {.font = "PTS55F", .points = 10}},
      {french, LANGUAGES::french, {.font = "C059-Roman", .points = 14}},
      {french, LANGUAGES::french, {.font = "DejaVuSans", .points = 8}},
  };
  for (const auto& [text, language, design] : cases) {
    const RenderedPage printed = render_page(text, design);
    const std::unique_ptr<CPage> page = load(grey_scan(printed), {language});
    ASSERT_EQ(run_steps(*page), RECERR::ok);
    EXPECT_EQ(to_utf8(text_of(*page)), to_utf8(printed.text())) << design.font;
  }
}

TEST(ExactText, TheAccentsOfGreekCapitalsAreNoApostrophes) {
  const RenderedPage printed = render_page(u"Ο «Ίων» και το «Ίσως» του Άγγελου.", {.font = serif});
  const std::unique_ptr<CPage> page = load(grey_scan(printed), {LANGUAGES::greek});
  ASSERT_EQ(run_steps(*page), RECERR::ok);
  EXPECT_EQ(to_utf8(text_of(*page)), to_utf8(printed.text()));
}

// The hook of the "f" runs into the first dot.
TEST(ExactText, LettersKeepTheDotsThatTouchAnF) {
  const RenderedPage printed =
      render_page(u"Det var för mycket för mig.", {.font = "C059-Roman", .points = 10, .tracking = -0.025f});
  const std::unique_ptr<CPage> page = load(grey_scan(printed), {LANGUAGES::swedish});
  ASSERT_EQ(run_steps(*page), RECERR::ok);
  EXPECT_EQ(to_utf8(text_of(*page)), to_utf8(printed.text()));
}

// The "f" reaches over the "o", and the "V" over the "e". No letter touches another.
TEST(ExactText, KernedItalicsStayApart) {
  const RenderedPage printed =
      render_page(u"Vocal music for Vera.", {.font = "NimbusRoman-Italic", .points = 12, .tracking = -0.07f});
  const std::unique_ptr<CPage> page = load(grey_scan(printed));
  ASSERT_EQ(run_steps(*page), RECERR::ok);
  EXPECT_EQ(to_utf8(text_of(*page)), to_utf8(printed.text()));
}

// The lists lack "impostare", "solare" and "kontolisten", but have "impastare", "salare" and "kontoristen". They have
// "Sierra", "Harry", "Jorres" and "Français" for the names.
TEST(ExactText, UnlistedWordsDoNotTurnIntoTheirNeighbours) {
  const std::pair<std::u16string_view, LANGUAGES> cases[] = {
      {u"Si deve impostare la porta del pannello solare.", LANGUAGES::italian},
      {u"Automatisk bring frem kontolisten eller handlinger.", LANGUAGES::norwegian},
      {u"We met Hany in Siena, and came home by train.", LANGUAGES::english},
      {u"La casa de Jones es grande y blanca.", LANGUAGES::spanish},
      {u"Le nom de François est celui de son père.", LANGUAGES::french}};
  for (const auto& [text, language] : cases) {
    const RenderedPage printed = render_page(text, {.font = serif});
    const std::unique_ptr<CPage> page = load(grey_scan(printed), {language});
    ASSERT_EQ(run_steps(*page), RECERR::ok);
    EXPECT_EQ(to_utf8(text_of(*page)), to_utf8(printed.text()));
  }
}

// They were cut into "oll.", "Diía.", "pld", "soeur" and "Слнэдянка", and the fractions into "1/4" and "3‰". "A.Ş."
// lost a point, and an "i" its dot to the "j" beside it.
TEST(ExactText, ClearLettersSignsAndMarksStayWhole) {
  const struct {
    std::u16string_view text;
    LANGUAGES language;
    PageDesign design;
  } cases[] = {
      {u"Zie dl. 3, dl. 4 en dl. 17 van de reeks, of dl. III en dl. 9 daarvan.",
       LANGUAGES::dutch,
       {.font = "LiberationSerif-Regular", .points = 9}},
      {u"Llegaron la Dña. Carmen y la Dña. Pilar.", LANGUAGES::spanish, {.font = "NimbusRoman-Bold", .points = 12}},
      {u"Το νερό της λίμνης έχει pH 7, και το άλλο έχει pH 5.",
       LANGUAGES::greek,
       {.font = "LiberationSans-Regular", .points = 11}},
      {u"½, ¼, ¾, 5½, 4¼, 3¾, 1/8, 4/11", LANGUAGES::english, {.font = "LiberationSans-Bold", .points = 11}},
      {u"Koç A.Ş., Ltd. Şti., ve Çağla ile Şule geldi.",
       LANGUAGES::turkish,
       {.font = "LiberationSans-Regular", .points = 9, .degradation = ordinary_scan}},
      {u"Sa sœur chante au chœur de l’œuvre, a bon cœur et un coefficient de deux.",
       LANGUAGES::french,
       {.font = "DejaVuSans", .points = 10}},
      {u"Любань, июл., июн., Слюдянка, Ющик и Юдин",
       LANGUAGES::russian,
       {.font = "LiberationSans-Regular", .points = 10}},
      {u"Anna, Hanna, Irena, Nina, Iwona, Ilona, Jan III i Kazimierz I",
       LANGUAGES::polish,
       {.font = "LiberationMono-Regular", .points = 10}},
      {u"De trein naar Rijmond wacht op Tijs Dijkmans en Gijs Snijders. Zij gaan.",
       LANGUAGES::dutch,
       {.font = "LiberationSerif-Italic", .points = 8, .degradation = ordinary_scan}},
      {u"Nemecký, Ruský, Čínsky, Estónsky, Afrikánsky, Turecký, Srbský, Poľský.",
       LANGUAGES::slovak,
       {.font = "LiberationSans-Regular", .points = 10, .tracking = -0.02f}},
      {u"Sizes XXL and XXXL, LXX, MXXIV, Maxx and Exxon.", LANGUAGES::english, {.font = "C059-Roman", .points = 9}},
      {u"İzmir, İstanbul, İnegöl, Iringa, İskele, WIR, Inc., İmroz, IBM ve IBAN.",
       LANGUAGES::turkish,
       {.font = "DejaVuSans", .points = 12}},
      // "jany." is as good a word to the search.
      {u"12 janv., 3 févr., 30 janv., 18 avr., 7 janv.",
       LANGUAGES::french,
       {.font = "LiberationSans-Italic", .points = 8, .tracking = -0.02f}},
      {u"The wells lie at 24°50'49\" N, 85°13'03\" S and 20°25'28\" W.",
       LANGUAGES::english,
       {.font = "LiberationSerif-Regular", .points = 10}},
  };
  for (const auto& [text, language, design] : cases) {
    const RenderedPage printed = render_page(text, design);
    const std::unique_ptr<CPage> page = load(grey_scan(printed), {language});
    ASSERT_EQ(run_steps(*page), RECERR::ok);
    EXPECT_EQ(to_utf8(text_of(*page)), to_utf8(printed.text()));
  }
}

// The commas of small scans are hardly larger than the points. All amounts together show which is which.
TEST(ExactText, CommasAndPointsOfAmountsKeepTheirPlaces) {
  for (const std::u16string_view text : {u"Of 6,750.97 and 43,840.92 he paid 2,936.23 and 5,591.95 or 3,270.45",
                                         u"Of 6.750,97 and 43.840,92 he paid 2.936,23 and 5.591,95 or 3.270,45"}) {
    for (const float threshold : {0.65f, 0.7f, 0.75f}) {
      const PageDesign design{.points = 7, .degradation = {.blur = 1.3f, .threshold = threshold, .grain = 0.05f}};
      EXPECT_THAT(read_amid_prose(text, design), testing::HasSubstr(to_utf8(text))) << threshold;
    }
  }
}

struct Print {
  std::u16string text;
  int x;
  int y;
  float points;
  int level = 0;  // 0 is black
  std::string font = sans;
};

std::string read_prints(ImageSize size, const std::vector<Print>& prints, const tagRECT& disc = {},
                        const std::vector<tagRECT>& strokes = {}) {
  CImage picture(size, {}, 8);
  picture.FillRect(nullptr, 255);
  for (const auto& [text, x, y, points, level, font] : prints) {
    CImage line = grey_scan(render_line(text, {.font = font, .points = points, .margin = 0}));
    for (int row = 0; row < line.height(); ++row) {
      for (std::uint8_t& pixel : std::span(line.row(row), line.width()))
        pixel = static_cast<std::uint8_t>(level + (255 - level) * pixel / 255);
    }
    picture.paste(x, y, line, line.bounds());
  }
  for (int y = disc.top; y < disc.bottom; ++y) {
    const int reach = static_cast<int>(std::sqrt((y - disc.top) * (disc.bottom - y)));
    const tagRECT row{disc.centre_x() - reach, y, disc.centre_x() + reach, y + 1};
    picture.FillRect(&row, 110);
  }
  for (const tagRECT& stroke : strokes) picture.FillRect(&stroke, 0);
  const std::unique_ptr<CPage> page = load(picture);
  EXPECT_EQ(run_steps(*page), RECERR::ok);
  return to_utf8(text_of(*page));
}

// Small print is enlarged. Then the edge between two tiles rises in steps as low as the grain of one ground.
TEST(ExactText, SmallWhiteLabelsOnAdjoiningTilesAreRead) {
  constexpr tagRECT first_tile{40, 40, 220, 147};
  constexpr int levels[][4] = {{33, 114, 91, 45}, {73, 122, 155, 51}, {41, 80, 75, 77}};
  CImage picture({800, 400}, {}, 8);
  picture.FillRect(nullptr, 255);
  for (int i = 0; i < 12; ++i) {
    const int level = levels[i / 4][i % 4];
    const tagRECT tile = first_tile.moved(i % 4 * first_tile.width(), i / 4 * first_tile.height());
    picture.FillRect(&tile, level);
    int y = tile.top + 15;
    for (const std::u16string_view label : {u"Garden room", u"Open until March"}) {
      CImage line = grey_scan(render_line(label, {.font = sans, .points = 2.5, .margin = 0}));
      for (int row = 0; row < line.height(); ++row) {
        for (std::uint8_t& pixel : std::span(line.row(row), line.width()))
          pixel = static_cast<std::uint8_t>(255 - (255 - level) * pixel / 255);
      }
      picture.paste(tile.left + 15, y, line, line.bounds());
      y += 30;
    }
  }
  const std::unique_ptr<CPage> page = load(picture);
  EXPECT_EQ(run_steps(*page), RECERR::ok);
  const std::string text = to_utf8(text_of(*page));
  int found = 0;
  for (std::size_t at = text.find("March"); at != std::string::npos; at = text.find("March", at + 1)) ++found;
  EXPECT_EQ(found, 12) << text;
}

// The commas are as high as the small letters, and the rings of the percent sign are higher.
TEST(ExactText, LargeFiguresKeepTheirMarksOverSmallPrint) {
  const std::u16string figures[] = {u"1,316", u"32.37%", u"92,807", u"€9,958"};
  std::vector<Print> prints;
  for (int i = 0; i < 4; ++i) {
    const int x = 100 + 700 * (i % 2);
    const int y = 100 + 300 * (i / 2);
    prints.push_back({figures[i], x, y, 20});
    prints.push_back({i % 2 ? u"Items in stock" : u"New visitors", x, y + 98, 9});
  }
  const std::string text = read_prints({1500, 700}, prints);
  for (const std::u16string_view figure : figures) EXPECT_THAT(text, testing::HasSubstr(to_utf8(figure)));
}

// Three bars and a table stand before two of the labels, and an arrowhead behind the third. Other lone signs are text.
TEST(ExactText, IconsBesideLabelsAreNoText) {
  std::vector<tagRECT> strokes{{80, 84, 124, 88}, {80, 98, 124, 102}, {80, 112, 124, 116}};
  for (const int row : {180, 194, 218}) strokes.push_back({80, row, 128, row + 4});
  for (const int column : {80, 102, 124}) strokes.push_back({column, column == 102 ? 194 : 180, column + 4, 222});
  for (int step = 0; step < 10; ++step) {
    strokes.push_back({500 + step, 294 + step, 504 + step, 296 + step});
    strokes.push_back({519 - step, 294 + step, 523 - step, 296 + step});
  }
  const std::string text = read_prints({900, 540},
                                       {{u"Options A and B", 180, 80, 10},
                                        {u"Reports of March", 180, 180, 10},
                                        {u"Prices in £", 180, 280, 10},
                                        {u"X", 90, 380, 10},
                                        {u"Close all", 180, 380, 10},
                                        {u"4", 500, 380, 10},
                                        {u"Unit of the scale", 180, 480, 10},
                                        {u"Ω", 600, 480, 10}},
                                       {}, strokes);
  EXPECT_EQ(text, "Options A and B\nReports of March\nPrices in £\nX Close all 4\nUnit of the scale Ω\n");
}

// The strokes are broader than the small letters are high.
TEST(ExactText, ALargeColouredFigureThatStandsAloneIsReadAndADiscIsNot) {
  const std::vector<Print> prints{{u"Monday", 80, 60, 14},           {u"8", 100, 200, 90, 110, sans_bold},
                                  {u"Lunch with Ada", 600, 60, 8},   {u"Meet Ines Lorenz", 600, 130, 8},
                                  {u"Call Otto Poole", 600, 200, 8}, {u"Call Noel Colonna", 600, 270, 8}};
  EXPECT_EQ(read_prints({1200, 700}, prints, {900, 400, 1050, 550}),
            "Monday\nLunch with Ada\nMeet Ines Lorenz\nCall Otto Poole\nCall Noel Colonna\n8\n");
}

// The tail of the dollar sign reaches down to the small line, and both become one region.
TEST(ExactText, ASmallLineCloseUnderAHugePriceIsNotLost) {
  const std::vector<Print> prints{
      {u"Green Tea", 40, 40, 12}, {u"$33.81", 40, 200, 70, 0, sans_bold}, {u"88.85 per kg", 45, 484, 7}};
  EXPECT_EQ(read_prints({1300, 700}, prints), "Green Tea\n$33.81\n88.85 per kg\n");
}

// The letters are some ten pixels high, and "summary.txt" would be read as "summary.ba" or "summarytxt".
TEST(ExactText, SmallPrintOfAScreenIsReadInFull) {
  constexpr int screen_dpi = 90;
  const std::u16string_view text =
      u"The command makes a link to a common file, which summary.txt then names. Each time a window is closed, its "
      u"place\n"
      u"is kept, and the current tab comes first again. Summer time comes from the time zone of your home country.";
  for (const std::string_view font : {sans, "DejaVuSans"}) {
    const CImage print = grey_scan(render_page(text, {.font = std::string(font), .points = 10}));
    const std::unique_ptr<CPage> page = load(scale_smoothly(print, size_at(screen_dpi, print)));
    ASSERT_EQ(run_steps(*page), RECERR::ok);
    EXPECT_EQ(to_utf8(text_of(*page)), to_utf8(text) + "\n") << font;
  }
}

// The points are far paler than the figures, and their sums would read "5.960 42" and ".878.67".
TEST(ExactText, BlurredSmallPrintKeepsThePointsOfItsSums) {
  const CImage print =
      grey_scan(render_page(u"The rent of 5,960.42 was paid on 28.2.2023, and 252.60 came back.\n"
                            u"Of the other sums, 8,918.22 and 39.84 are new, 226.93 and 78.36 are old.\n"
                            u"We owe 85,606.76 for the garden, 7.92 for paper, and -878.67 for postage.",
                            {.font = sans, .points = 10}));
  const std::unique_ptr<CPage> page =
      load(scale_smoothly(scale_smoothly(print, size_at(60, print)), size_at(90, print)));
  ASSERT_EQ(run_steps(*page), RECERR::ok);
  const std::string text = to_utf8(text_of(*page));
  for (const std::string_view sum :
       {"5,960.42", "28.2.2023", "252.60", "8,918.22", "39.84", "226.93", "78.36", "85,606.76", "7.92", "-878.67"})
    EXPECT_THAT(text, testing::HasSubstr(sum));
}

// The tails of the commas and the rings of the percent signs are paler than the letters.
TEST(ExactText, SmallPrintKeepsItsCommasAndPercentSigns) {
  constexpr int screen_dpi = 66;
  const std::u16string_view text =
      u"Lena Merrow, 13 Lower Road, York, paid 1,25 and 46,80.\n"
      u"Of the tea, 25.8% was green, 7,9% white, and 66.1% black.\n"
      u"Otto Poole, 62 Station Street, Hull, owes 541,217 for wire, cotton, and soap.";
  const auto read = [&](std::string_view font) {
    const CImage print = grey_scan(render_page(text, {.font = std::string(font), .points = 10}));
    const std::unique_ptr<CPage> page = load(scale_smoothly(print, size_at(screen_dpi, print)));
    EXPECT_EQ(run_steps(*page), RECERR::ok);
    return to_utf8(text_of(*page));
  };
  EXPECT_EQ(read("DejaVuSans"), to_utf8(text) + "\n");
  EXPECT_THAT(read(sans), testing::HasSubstr("25.8% was green, 7,9% white, and 66.1% black"));
}

TEST(ExactText, PointsBesideAnFAreNotLost) {
  const std::u16string_view text = u"Write to ian.ford@example.org, a.farrell@example.org, or p.ferry@example.org.";
  const PageDesign design{.font = "NimbusRoman-Italic", .points = 10};
  EXPECT_THAT(read_amid_prose(text, design), testing::HasSubstr(to_utf8(text)));
}

}  // namespace
}  // namespace zelk::test
