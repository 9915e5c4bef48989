#include "host/page/tables/unruled/nongridded_tables.h"

#include <gmock/gmock.h>

#include <set>

#include "host/language/utf8.h"
#include "host/page/facing_pages.h"
#include "host/page/tables/ruled/table_finder.h"
#include "host/page/tables/table_order.h"
#include "host/page/tables/unruled/text_pieces.h"
#include "host/services/settings.h"
#include "tests/support/typed_page.h"

namespace zelk {
namespace {

using Lines = std::vector<std::u16string_view>;

// Lines are 50 pixels apart, the first on y = 100. Each call of `zone` makes one, as layout would of a column.
class ColumnPage : public test::TypedPage {
 public:
  ColumnPage() { page.FreeOCRZoneBuffer(); }

  ColumnPage& zone(int column, int row, const Lines& lines, ZONETYPE kind = ZONETYPE::text) {
    const int first = page.GetLetters().size();
    for (const std::u16string_view line : lines) type(100 + column * pitch, 100 + 50 * row++, line);
    tagRECT bounds;
    for (LETTER& letter : page.GetText().subspan(first)) {
      letter.zone = page.OCRZoneCount();
      bounds |= letter.rect();
    }
    page.InsertOCRZone(-1, CZone(kind, bounds));
    return *this;
  }

  // A zone of lines with baselines of their own.
  ColumnPage& lines(int left, std::initializer_list<std::pair<int, std::u16string_view>> lines) {
    const int first = page.GetLetters().size();
    for (const auto& [baseline, line] : lines) type(left, baseline, line);
    tagRECT bounds;
    for (LETTER& letter : page.GetText().subspan(first)) {
      letter.zone = page.OCRZoneCount();
      bounds |= letter.rect();
    }
    page.InsertOCRZone(-1, CZone(ZONETYPE::text, bounds));
    return *this;
  }

  void rule_under(int row) { add_page_line({90, 110 + 50 * row}, {1200, 110 + 50 * row}); }

  // Zones in brackets, lines parted by slashes; tables in braces, with bars between cells and slashes between rows.
  std::string layout() const {
    std::string text;
    for (int index = 0; index < page.OCRZoneCount(); ++index) {
      const std::optional<CTable>& table = page.OCRZone(index).table;
      if (!table) text += '[' + words(index, 0, u'/') + ']';
      for (int cell = 0; table && cell < table->GetCellNumber(); ++cell) {
        text += cell == 0 ? '{' : table->GetCellInfo(cell).rect.left == 0 ? '/' : '|';
        text += words(index, cell, u' ');
      }
      if (table) text += '}';
    }
    return text;
  }

  std::string found(PageDescriptor descriptor = automatic_page, std::span<const tagRECT> frames = {}) {
    EXPECT_EQ(FindNonGriddedTables(page, descriptor, frames), RECERR::ok);
    sort_zones_for_reading(page);
    return layout();
  }

 private:
  std::string words(int zone, int cell, char16_t line_end) const {
    std::u16string text;
    for (const LETTER& letter : page.GetText()) {
      if (letter.zone == zone && letter.cell == cell) text += letter.ends_line() ? line_end : letter.code;
    }
    return to_utf8(text.substr(0, text.size() - 1));
  }
};

ColumnPage& type_receipt(ColumnPage& receipt) {
  return receipt.zone(0, 0, {u"CORNER SHOP", u"2 TEA", u"1 RYE BREAD", u"TOTAL", u"THANK YOU"})
      .zone(20, 1, {u"3.10", u"2.45", u"5.55"});
}

TEST(NongriddedTables, ColumnsBecomeRowsBetweenWhatStandsAboveAndBelow) {
  ColumnPage receipt;
  EXPECT_EQ(type_receipt(receipt).found(), "[CORNER SHOP]{2 TEA|3.10/1 RYE BREAD|2.45/TOTAL|5.55}[THANK YOU]");
  for (const LETTER& letter : receipt.page.GetText()) {
    EXPECT_TRUE(letter.is_space() || receipt.page.OCRZone(letter.zone).RectInZone(letter.rect()));
  }
}

TEST(NongriddedTables, ASumGoesWithItsLabelWhereverTheReceiptPutsIt) {
  ColumnPage single;
  single.zone(0, 0, {u"CORNER SHOP", u"TOTAL", u"THANK YOU"}).zone(20, 1, {u"5.55"});
  EXPECT_EQ(single.found(), "[CORNER SHOP]{TOTAL|5.55}[THANK YOU]");

  ColumnPage beside_list;
  beside_list.zone(0, 0, {u"TEA", u"RYE BREAD"}).zone(20, 1, {u"5.55", u"OUR HOURS"});
  EXPECT_EQ(beside_list.found(), "[TEA/RYE BREAD][5.55/OUR HOURS]");

  // The texts of one part of the receipt stand in the gutters of the others.
  ColumnPage parts;
  parts.zone(0, 0, Lines(4, u"TILL    SEVEN AT THE DOOR ON THE LEFT"));
  parts.zone(0, 6, Lines(4, u"TWO LOAVES OF BREAD    AS ORDERED BY PHONE"));
  parts.zone(0, 12,
             {u"SUM OF ALL GOODS SOLD HERE     5.55", u"CASH THAT YOU HAVE GIVEN US    6.00",
              u"YOUR CHANGE IN SMALL COINS     0.45"});
  EXPECT_THAT(parts.found(), testing::HasSubstr("{SUM OF ALL GOODS SOLD HERE|5.55/"));
}

TEST(NongriddedTables, FiguresStayInLineWhereTheScanLeans) {
  ColumnPage receipt;
  receipt.lines(100, {{100, u"TEA"}, {150, u"RYE BREAD"}, {200, u"BUTTER"}, {250, u"SALT"}, {300, u"OATS"}})
      .lines(500, {{353, u"TOTAL"}, {403, u"TAX"}, {453, u"CASH"}, {503, u"CHANGE"}, {553, u"POINTS"}})
      .lines(900, {{112, u"3.10"},
                   {162, u"2.45"},
                   {212, u"2.20"},
                   {262, u"0.95"},
                   {312, u"1.30"},
                   {359, u"10.00"},
                   {409, u"0.60"},
                   {459, u"20.00"},
                   {509, u"10.00"},
                   {559, u"12"}});
  EXPECT_THAT(receipt.found(), testing::HasSubstr("TOTAL|10.00"));

  // So little that it was not straightened, but the menu is wide.
  ColumnPage menu;
  menu.page.SetSlope(-7);
  menu.lines(100, {{100, u"Lentil soup"}, {160, u"Fish pie"}, {220, u"Apple tart"}, {280, u"Cheese"}});
  menu.lines(2700, {{81, u"9.50"}, {141, u"11.24"}, {201, u"5.60"}, {261, u"7.25"}});
  EXPECT_EQ(menu.found(), "{Lentil soup|9.50/Fish pie|11.24/Apple tart|5.60/Cheese|7.25}");

  // More at its foot than at its top.
  ColumnPage catalogue;
  catalogue.lines(100, {{100, u"THE MILL"}, {150, u"A SHEEP"}, {200, u"WINTER"}, {250, u"RED BARN"}, {300, u"OLD OAK"}})
      .lines(900, {{104, u"300"}, {152, u"1250"}, {199, u"640"}, {244, u"1200"}, {290, u"320"}});
  EXPECT_THAT(catalogue.found(), testing::AllOf(testing::HasSubstr("THE MILL|300"), testing::HasSubstr("OLD OAK|320")));
}

TEST(NongriddedTables, NotesGoWithTheParagraphsTheyStandBeside) {
  const std::initializer_list<std::pair<int, std::u16string_view>> items{
      {100, u"THE CAR PARK IS CLOSED FOR REPAIRS UNTIL"},
      {140, u"THE END OF MARCH."},
      {200, u"PRICES WILL GO UP IN APRIL. A NOTICE"},
      {240, u"WILL BE PUT UP."}};
  ColumnPage minutes;
  minutes.lines(100, items).lines(1100, {{140, u"HALE"}, {240, u"ORTON"}});
  EXPECT_EQ(minutes.found(),
            "[THE CAR PARK IS CLOSED FOR REPAIRS UNTIL/THE END OF MARCH.][HALE]"
            "[PRICES WILL GO UP IN APRIL. A NOTICE/WILL BE PUT UP.][ORTON]");

  ColumnPage one_address;
  one_address.lines(100, items).lines(1100, {{100, u"TOWN HALL"}, {140, u"YORK"}});
  EXPECT_THAT(one_address.found(), testing::EndsWith("[TOWN HALL/YORK]"));
}

TEST(NongriddedTables, WhatIsLeftOfASidewaysHeadingIsNoRow) {
  ColumnPage prices;
  prices.zone(0, 0, {u"2.", u"TEA", u"RYE BREAD", u"TOTAL"}).zone(20, 0, {u"7.10", u"3.10", u"2.45", u"5.55"});
  EXPECT_EQ(prices.zone(12, 0, {u"H"}, ZONETYPE::left_text).found(),
            "[2.][H][7.10]{TEA|3.10/RYE BREAD|2.45/TOTAL|5.55}");
}

TEST(NongriddedTables, SubheadingsSpanEntriesWrapAndCurrencySignsGoWithTheirAmounts) {
  ColumnPage accounts;
  accounts.zone(0, 0,
                {u"Rent    Office and    $   900", u"        the yard", u"Fuel    Van                75",
                 u"Paid only in the winter", u"Coal    Stove              12", u"Salt    Yard                4"});
  EXPECT_EQ(accounts.found(),
            "{Rent|Office and the yard|$ 900/Fuel|Van|75/Paid only in the winter/Coal|Stove|12/Salt|Yard|4}");
}

TEST(NongriddedTables, RulesBetweenTheRowsKeepTheirLinesTogether) {
  ColumnPage ruled;
  ruled.zone(0, 0, {u"Name", u"Anne", u"Marie", u"Boris"}).zone(20, 0, {u"Home", u"Upper", u"Town", u"Quay"});
  for (const int row : {0, 2}) ruled.rule_under(row);
  EXPECT_EQ(ruled.found(), "{Name|Home/Anne Marie|Upper Town/Boris|Quay}");

  // Unless all their cells are filled.
  ColumnPage chores;
  chores.zone(0, 0,
              {u"Job       Mon     Tue     Wed", u"Dishes    Sam     Ann     Tom", u"Cat       Ann     Tom     Sam",
               u"Lawn      Tom     Sam     Ann", u"Bins      Sam     Tom     Ann"});
  for (const int row : {0, 2}) chores.rule_under(row);
  EXPECT_EQ(chores.found(), "{Job|Mon|Tue|Wed/Dishes|Sam|Ann|Tom/Cat|Ann|Tom|Sam/Lawn|Tom|Sam|Ann/Bins|Sam|Tom|Ann}");
}

// 20 pixels to a character.
TEST(NongriddedTables, HeadingsOverSeveralColumnsSpanThemAndWrap) {
  ColumnPage report;
  report.zone(0, 0,
              {u"              Women           Men", u"Region     Paid  Not       Paid  Not",
               u"                 paid            paid", u"North        12   15         22   25", u"",
               u"South        32   35         42   45", u"no part of the table"});
  for (const int row : {-1, 2, 5}) report.rule_under(row);
  report.add_page_line({310, 110}, {480, 110});
  report.add_page_line({610, 110}, {800, 110});
  EXPECT_EQ(report.found(),
            "{Region|Women|Men|Paid|Not paid|Paid|Not paid/North|12|15|22|25/South|32|35|42|45}[no part of the table]");
}

// They may stand in the white between two columns, or at the left edge of the first.
TEST(NongriddedTables, HeadingsOverSeveralColumnsNeedNoRulesOfTheirOwn) {
  ColumnPage centred;
  centred.zone(0, 0,
               {u"                Men              Women", u"Region     May       June     May       June",
                u"North      12.1      15.0     22.3      25.9", u"South      32.5      35.8     42.0      45.2"});
  for (const int row : {-1, 1, 3}) centred.rule_under(row);
  EXPECT_EQ(centred.found(),
            "{Region|Men|Women|May|June|May|June/North|12.1|15.0|22.3|25.9/South|32.5|35.8|42.0|45.2}");

  ColumnPage flush;
  flush.zone(0, 0,
             {u"           2023               2024", u"Region     Q1        Q2        Q1        Q2",
              u"North      12.1      15.0      22.3      25.9", u"South      32.5      35.8      42.0      45.2"});
  EXPECT_EQ(flush.found(), "{Region|2023|2024|Q1|Q2|Q1|Q2/North|12.1|15.0|22.3|25.9/South|32.5|35.8|42.0|45.2}");
}

// With so many bold lines at the top.
TEST(NongriddedTables, HeadingsAreKnownFromRowsAndDetailsWithoutRules) {
  const std::tuple<Lines, int, std::string> tables[] = {
      // One of them stands right over the middle of its three columns.
      {{u"          Northern area              South", u"Site    Min    Mean    Max     Min    Mean    Max",
        u"Mill     12      15     22      25     32      35", u"Quay     42      45     52      55     62      65"},
       0,
       "{Site|Northern area|South|Min|Mean|Max|Min|Mean|Max/Mill|12|15|22|25|32|35/Quay|42|45|52|55|62|65}"},
      {{u"To: Hill Farm              Ref. A118", u"Date           Service        Charge",
        u"2 May          Room            20.41", u"3 May          Room           114.38"},
       0,
       "{To: Hill Farm||Ref. A118/Date|Service|Charge/2 May|Room|20.41/3 May|Room|114.38}"},
      {{u"          Opening    Closing", u"Account   balance    balance", u"Savings     12.50      17.45",
        u"Loans       80.00      75.90"},
       2,
       "{Account|Opening balance|Closing balance/Savings|12.50|17.45/Loans|80.00|75.90}"},
      {{u"          Plan       Result", u"          2023       2023", u"Rent      1250       1190",
        u"Food       320        345"},
       0,
       "{|Plan 2023|Result 2023/Rent|1250|1190/Food|320|345}"},
      {{u"          Plan       Result", u"          in all     so far", u"Rent      -          -",
        u"Food      32.10      34.50", u"Fuel      12.00      14.25"},
       0,
       "{|Plan in all|Result so far/Rent|-|-/Food|32.10|34.50/Fuel|12.00|14.25}"},
      {{u"Wine          Glass    Bottle", u"2019 Merlot    4.50     18.00", u"2021 Rioja     5.25     21.00"},
       0,
       "{Wine|Glass|Bottle/2019 Merlot|4.50|18.00/2021 Rioja|5.25|21.00}"},
  };
  for (const auto& [lines, bold_lines, expected] : tables) {
    ColumnPage typed;
    typed.zone(0, 0, lines);
    for (LETTER& letter : typed.page.GetText()) letter.style.set(LetterStyle::bold, letter.top < 50 + 50 * bold_lines);
    EXPECT_EQ(typed.found(), expected);
  }
}

TEST(NongriddedTables, TheFirstRowNeedsNoHeadingAndNoRuleAboveIt) {
  ColumnPage bill;
  bill.zone(0, 0, {u"Fibre 80", u"Line rental", u"Calls"});
  bill.zone(20, 0, {u"May to June", u"April to May", u"April"}).zone(44, 0, {u"£2.13", u"£54.16", u"£7.50"});
  for (const int row : {0, 1, 2}) bill.rule_under(row);
  EXPECT_EQ(bill.found(), "{Fibre 80|May to June|£2.13/Line rental|April to May|£54.16/Calls|April|£7.50}");
}

TEST(NongriddedTables, TheLastRowNeedsNoRuleBelowIt) {
  ColumnPage label;
  label.zone(0, 0, {u"Per serving", u"Energy", u"Fat", u"Fibre", u"Salt"});
  label.zone(20, 0, {u"100 g", u"604 kJ", u"32.9 g", u"5.6 g", u"1.5 g"});
  for (const int row : {0, 1, 2, 3}) label.rule_under(row);
  EXPECT_EQ(label.found(), "{Per serving|100 g/Energy|604 kJ/Fat|32.9 g/Fibre|5.6 g/Salt|1.5 g}");
}

// Lines that are written on may have one length as well, but they are the fields of a form.
TEST(NongriddedTables, RulesOfOneLengthHoldATableTogether) {
  for (const int drop : {10, 5}) {
    ColumnPage report;
    report.zone(
        0, 0,
        {u"Group", u"Rent", u"Food", u"Other costs", u"Travel and hotels in", u"all regions", u"Post", u"A note."});
    report.zone(30, 0, {u"Change", u"0.1%", u"0.6%"})
        .zone(30, 4, {u"Between 1.9% and 2.2%", u"with a mean of 1.4%", u"Not known"});
    for (const int y : {50, 100, 400}) report.add_page_line({90, y + drop}, {1200, y + drop});
    const std::string table =
        "{Group|Change/Rent|0.1%/Food|0.6%/Other costs|/Travel and hotels in all regions|Between 1.9% and 2.2% with a "
        "mean of 1.4%/Post|Not known}[A note.]";
    EXPECT_EQ(report.found() == table, drop == 10) << report.layout();
  }
}

TEST(NongriddedTables, ACurrencySignGoesWithTheAmountBeforeItWhereLinesEndInOne) {
  ColumnPage invoice;
  invoice.zone(0, 0,
               {u"Lamp     68.90 €  19 %     826.80 €", u"Track    41.25 €  19 %     247.50 €",
                u"Plug      5.00 €   7 %       5.00 €"});
  EXPECT_EQ(invoice.found(),
            "{Lamp|68.90 €|19 %|826.80 €/Track|41.25 €|19 %|247.50 €/"
            "Plug|5.00 €|7 %|5.00 €}");
}

// The first group and the last have no rule on one side.
TEST(NongriddedTables, RulesBetweenGroupsOfRowsAreNoFrame) {
  ColumnPage words;
  words.zone(0, 0, {u"door", u"fork", u"oven", u"cup", u"chair", u"plate", u"knife", u"table", u"bread", u"milk"});
  words.zone(30, 0, {u"porte", u"four", u"tasse", u"mur", u"chaise", u"plat", u"lame", u"nappe", u"pain", u"lait"});
  for (const int row : {2, 5, 8}) words.rule_under(row);
  EXPECT_THAT(words.found(), testing::AllOf(testing::StartsWith("{door"), testing::EndsWith("milk|lait}")));
}

TEST(NongriddedTables, TheRowsBetweenTwoRulesStayApart) {
  ColumnPage rota;
  rota.zone(0, 0, {u"Tina", u"Jack", u"Grace", u"Sam", u"Harry", u"Kate", u"Frank"});
  rota.zone(12, 0, {u"", u"Late", u"Off", u"Off", u"Night", u"Off", u"Off"});
  rota.zone(24, 0, {u"Early", u"Early", u"Night", u"Off", u"Night", u"Early", u"Night"});
  rota.zone(36, 0, {u"Late", u"", u"Early", u"Early", u"Off", u"Off", u"Night"});
  for (const int row : {3, 6}) rota.rule_under(row);
  EXPECT_EQ(rota.found(),
            "{Tina||Early|Late/Jack|Late|Early|/Grace|Off|Night|Early/Sam|Off|Off|Early/Harry|Night|Night|Off/"
            "Kate|Off|Early|Off/Frank|Off|Night|Night}");

  // In a sheet of facts they lie under the headings.
  ColumnPage lamp;
  lamp.zone(0, 0, {u"Body", u"Material", u"Colour", u"Handle", u"", u"Staff", u"Cook", u"Helper", u"Washing up"})
      .zone(0, 9, {u"Care", u"Washing", u"Drying", u"Ironing"})
      .zone(20, 1, {u"Steel, painted", u"Dark green", u"Oak", u"", u"", u"Anna Hill", u"John Stone", u"Ida Frost"})
      .zone(20, 10, {u"By hand", u"Not in the sun", u"Cool"});
  for (const int row : {0, 5, 9}) lamp.rule_under(row);
  EXPECT_EQ(lamp.found(),
            "[Body]{Material|Steel, painted/Colour|Dark green/Handle|Oak/Staff|/Cook|Anna Hill/Helper|John Stone/"
            "Washing up|Ida Frost/Care|/Washing|By hand/Drying|Not in the sun/Ironing|Cool}");
}

TEST(NongriddedTables, TheLabelOfARuledRowMayEndOnALineOfItsOwn) {
  ColumnPage firms;
  firms
      .lines(100, {{100, u"Firm"},
                   {150, u"Smith & Sons"},
                   {190, u"Leeds"},
                   {250, u"Baker Brothers"},
                   {290, u"York"},
                   {350, u"Miller Group"},
                   {390, u"Hull"}})
      .zone(26, 0, {u"Contact", u"Tom Hill", u"", u"Ann Wood", u"", u"Eve Price"})
      .zone(44, 0, {u"Phone", u"4417", u"", u"4410", u"", u"4418"});
  for (const int row : {0, 2, 4}) firms.rule_under(row);
  EXPECT_THAT(firms.found(), testing::StartsWith("{Firm|Contact|Phone/Smith & Sons Leeds|Tom Hill|4417/"
                                                 "Baker Brothers York|Ann Wood|4410/Miller Group"));
}

TEST(NongriddedTables, DottedRulesAreWholeEvenIfTheyWereFoundInParts) {
  ColumnPage invoice;
  invoice.zone(0, 0, {u"No.  Item", u"7    Tiles", u"12   Paint", u"20   Cement", u"3    Taps"});
  invoice.zone(30, 0,
               {u"Price     Sum", u"81.92     573.44", u"45.78     549.36", u"86.94   1,738.80", u"36.90     110.70"});
  for (int row = 0; row < 5; ++row) {
    const int y = 110 + 50 * row;
    const int gap = row % 2 == 0 ? 500 : 900;
    invoice.add_page_line({90, y}, {gap, y});
    invoice.add_page_line({gap + 10, y}, {1200, y});
  }
  EXPECT_EQ(
      invoice.found(),
      "{No.|Item|Price|Sum/7|Tiles|81.92|573.44/12|Paint|45.78|549.36/20|Cement|86.94|1,738.80/3|Taps|36.90|110.70}");
}

TEST(NongriddedTables, HeadingsAreARowEvenWithoutARuleUnderThem) {
  ColumnPage ruled;
  ruled.zone(0, 0, {u"Name"}).zone(20, 0, {u"Home"});
  ruled.zone(0, 2, {u"Anne", u"Boris", u"Clare"}).zone(20, 2, {u"Town", u"Quay", u"Hill"});
  for (const int row : {2, 3}) ruled.rule_under(row);
  EXPECT_EQ(ruled.found(), "{Name|Home/Anne|Town/Boris|Quay/Clare|Hill}");
}

// White headings on a dark bar, which has no rule under it.
TEST(NongriddedTables, HeadingsThatBeginOnOneLineWrapAboveTheirColumns) {
  ColumnPage typed;
  typed.zone(0, 0, {u"State      Halt      Persons", u"           days      reached", u"                     by June"})
      .zone(0, 4, {u"Delhi      17        3665", u"Gujarat    13        3810", u"Kerala     26        5680"});
  EXPECT_EQ(typed.found(), "{State|Halt days|Persons reached by June/Delhi|17|3665/Gujarat|13|3810/Kerala|26|5680}");
}

TEST(NongriddedTables, ARangeMayEndOnALineOfItsOwn) {
  ColumnPage typed;
  typed.zone(0, 0,
             {u"Delhi      1.12.2009     17    3665", u"Gujarat    2.12.2009 to  13    3810", u"           3.1.2010",
              u"Kerala     4.1.2010      26    5680"});
  EXPECT_EQ(typed.found(), "{Delhi|1.12.2009|17|3665/Gujarat|2.12.2009 to 3.1.2010|13|3810/Kerala|4.1.2010|26|5680}");
  ColumnPage summed;
  summed.zone(0, 0, {u"Flour  12 kg  3.50", u"Salt   30 kg  9.99", u"       42 kg", u"Rice    4 kg  8.20"});
  EXPECT_EQ(summed.found(), "{Flour|12 kg|3.50/Salt|30 kg|9.99/|42 kg|/Rice|4 kg|8.20}");
}

TEST(NongriddedTables, APriceListInTwoColumnsIsTwoTables) {
  ColumnPage list;
  list.zone(0, 0, {u"apple", u"berry", u"cress"}).zone(10, 0, {u"12", u"13", u"14"});
  list.zone(20, 0, {u"dates", u"elder", u"figs"}).zone(30, 0, {u"15", u"16", u"17"});
  EXPECT_EQ(list.found(), "{apple|12/berry|13/cress|14}{dates|15/elder|16/figs|17}");

  // One of its columns may have much longer entries than the other, but their prices stand as far from them.
  ColumnPage uneven;
  uneven.zone(0, 0, {u"tea                 12", u"ale                 13", u"milk                14"});
  uneven.zone(28, 0, {u"oat porridge        15", u"elderberry wine     16", u"figs                17"});
  EXPECT_EQ(uneven.found(), "{tea|12/ale|13/milk|14}{oat porridge|15/elderberry wine|16/figs|17}");
}

TEST(NongriddedTables, CodesAndUnitsBeginNoListsOfOneMake) {
  ColumnPage prices;
  prices.zone(0, 0, {u"B-247", u"X-7201", u"K-9882", u"A-1150", u"K-7427"});
  prices.zone(10, 0, {u"Kettle", u"Rope 8 mm", u"Wood glue", u"Chisel", u"Bolt M8"});
  prices.zone(25, 0, {u"each", u"m", u"per 100", u"pair", u"box"});
  prices.zone(35, 0, {u"19.92", u"2.20", u"44.05", u"64.34", u"21.50"});
  EXPECT_EQ(prices.found(),
            "{B-247|Kettle|each|19.92/X-7201|Rope 8 mm|m|2.20/K-9882|Wood glue|per 100|44.05/A-1150|Chisel|pair|64.34/"
            "K-7427|Bolt M8|box|21.50}");
}

TEST(NongriddedTables, LargeTypeIsNoRowOfTheTableBelowAndNoFurtherColumn) {
  const auto enlarge = [](ColumnPage& page, int first) {
    for (LETTER& letter : page.page.GetText().subspan(first)) letter.size *= 2;
  };
  ColumnPage invoice;
  invoice.zone(0, 0, {u"Harbour              Bill"});
  enlarge(invoice, 0);
  invoice.zone(0, 1, {u"saw                    12", u"axe                    13", u"file                   14"});
  EXPECT_EQ(invoice.found(), "[Harbour Bill]{saw|12/axe|13/file|14}");

  ColumnPage menu;
  menu.zone(0, 0, {u"tea                    12", u"ale                    13", u"milk                   14"});
  menu.zone(30, 0, {u"oats                   15", u"ham                    16", u"figs                   17"});
  const int headings = menu.page.GetLetters().size();
  for (const int column : {10, 40}) menu.zone(column, 3, {u"Later"});
  enlarge(menu, headings);
  menu.zone(0, 4, {u"beef                   18", u"hare                   19"});
  menu.zone(30, 4, {u"rum                    20", u"port                   21"});
  EXPECT_EQ(menu.found(), "{tea|12/ale|13/milk|14/Later/beef|18/hare|19}{oats|15/ham|16/figs|17/Later/rum|20/port|21}");
}

TEST(NongriddedTables, AGlossaryInTwoColumnsIsTwoTablesButHeadingsHoldATableTogether) {
  ColumnPage glossary;
  glossary.zone(0, 0,
                {u"hive      house of bees", u"mew       cage of hawks", u"sty       pen for swine",
                 u"fold      pen for sheep", u"lair      bed of beasts"});
  glossary.zone(30, 0,
                {u"loft      room for doves", u"kraal     yard of cattle", u"warren    burrows of hares",
                 u"coop      cage for hens", u"eyrie     nest of eagles"});
  EXPECT_EQ(
      glossary.found(),
      "{hive|house of bees/mew|cage of hawks/sty|pen for swine/fold|pen for sheep/lair|bed of beasts}"
      "{loft|room for doves/kraal|yard of cattle/warren|burrows of hares/coop|cage for hens/eyrie|nest of eagles}");

  ColumnPage accounts;
  accounts.zone(0, 0, {u"Income", u"rents", u"wine", u"fees"}).zone(15, 0, {u"Last", u"12", u"13", u"14"});
  accounts.zone(30, 0, {u"Outlay", u"taxes", u"oil", u"pay"}).zone(45, 0, {u"This", u"15", u"16", u"17"});
  EXPECT_EQ(accounts.found(), "{Income|Last|Outlay|This/rents|12|taxes|15/wine|13|oil|16/fees|14|pay|17}");
}

TEST(NongriddedTables, ListsOfFactsAreReadOneAfterTheOtherSectionBySection) {
  ColumnPage sheet;
  sheet.zone(0, 0, {u"Make", u"Doors", u"Owner", u"Seats", u"", u"The house", u"Rooms", u"Agent", u"Floor"})
      .zone(10, 0, {u"Corvana", u"5", u"Ann Hale", u"4", u"", u"", u"7", u"Ian Moss", u"2"})
      .zone(30, 0, {u"Fuel", u"Gears", u"Tyres", u"", u"", u"", u"Town", u"Price", u"Year"})
      .zone(40, 0, {u"Diesel", u"6", u"Radial", u"", u"", u"", u"Ely", u"310", u"1998"});
  EXPECT_EQ(sheet.found(),
            "{Make|Corvana/Doors|5/Owner|Ann Hale/Seats|4}{Fuel|Diesel/Gears|6/Tyres|Radial}[The house]"
            "{Rooms|7/Agent|Ian Moss/Floor|2}{Town|Ely/Price|310/Year|1998}");

  // "Speed" and "Trim" stand level, and the list under the first would be no table if it stood alone.
  ColumnPage car;
  car.zone(0, 0, {u"Length", u"Width", u"Height", u"Weight", u"", u"Speed", u"0-60 mph", u"In town"})
      .zone(10, 0, {u"4,320", u"2,041", u"1,460", u"1,205", u"", u"", u"9 seconds", u"30 mph"})
      .zone(30, 0, {u"Power", u"Fuel", u"Gears", u"Tank", u"", u"Trim", u"Radio", u"Sunroof"})
      .zone(40, 0, {u"150 hp", u"Petrol", u"6", u"55 l", u"", u"", u"Standard", u"Optional"});
  EXPECT_EQ(car.found(),
            "{Length|4,320/Width|2,041/Height|1,460/Weight|1,205}{Power|150 hp/Fuel|Petrol/Gears|6/Tank|55 l}"
            "[Speed]{0-60 mph|9 seconds/In town|30 mph}[Trim]{Radio|Standard/Sunroof|Optional}");
}

TEST(NongriddedTables, NoTableReachesFromOneBoxIntoTheNext) {
  const tagRECT boxes[] = {{90, 50, 490, 320}, {510, 50, 1100, 320}};
  for (const std::size_t count : {2, 1}) {
    ColumnPage sheet;
    sheet.zone(0, 0, {u"Tea", u"Rye", u"Oil"}).zone(10, 0, {u"3.10", u"2.45", u"5.55"});
    sheet.zone(22, 0, {u"1998", u"2004", u"2011"}).zone(32, 0, {u"Ely", u"Hull", u"York"});
    EXPECT_EQ(sheet.found(automatic_page, std::span(boxes).first(count)),
              count == 2 ? "{Tea|3.10/Rye|2.45/Oil|5.55}{1998|Ely/2004|Hull/2011|York}"
                         : "{Tea|3.10|1998|Ely/Rye|2.45|2004|Hull/Oil|5.55|2011|York}");
  }
}

TEST(NongriddedTables, TheGuideWordsOfADictionaryAreNoHeadings) {
  ColumnPage words;
  words.zone(0, 0, {u"fen                                                 fir"});
  words.zone(0, 1,
             {u"fen, low and wet land", u"fern, a plant of woods", u"feud, a long quarrel", u"fez, a red felt hat"});
  words.zone(30, 1, {u"fig, a soft fruit", u"file, a tool of steel", u"fin, a limb of a fish", u"fir, an evergreen"});
  words.rule_under(0);
  EXPECT_THAT(words.found(), testing::Not(testing::HasSubstr("{")));
}

// The first headline reaches as far as its column. The words of the second stand as far apart as any, and no space
// could end the line between those of the third. The last line is a row of a receipt, over the labels of its sums.
TEST(ColumnGutters, PartTheHeadlinesThatStandOverTheirColumns) {
  const Lines text{u"He had been", u"in office", u"for a year"};
  const std::tuple<std::u16string_view, bool, Lines, const char*> headlines[] = {
      {u"FIRE AT MILL  MAYOR GOES", true, text, "[FIRE AT MILL][The mill has/burnt down a/second time.][MAYOR GOES]"},
      {u"FIRE AT MILLS MAYOR GOES", true, text, "[FIRE AT MILLS MAYOR GOES]"},
      {u"FIRE AT MILL  MAYOR GOES", false, text, "[FIRE AT MILLMAYOR GOES]"},
      {u"2 ROLLS 2.90  2.90 SR", true, {u"31.03", u"0.00", u"1.65"}, "[2 ROLLS 2.90 2.90 SR]"},
  };
  for (const auto& [headline, has_space, right_column, start] : headlines) {
    ColumnPage paper;
    paper.zone(0, 0, {headline});
    if (!has_space) paper.page.GetLetters().DeleteLetters(headline.find(u"  "), 1);
    paper.zone(0, 2, {u"The mill has", u"burnt down a", u"second time."});
    paper.zone(14, 2, right_column);
    sort_zones_for_reading(paper.page);
    EXPECT_THAT(paper.layout(), testing::StartsWith(start)) << paper.layout();
  }
}

TEST(NongriddedTables, AnswersAreReadAsTheirMarksCount) {
  ColumnPage across;
  across.zone(0, 0, {u"A. Tin", u"C. Zinc"}).zone(20, 0, {u"B. Lead", u"D. Iron"});
  EXPECT_EQ(across.found(), "{A. Tin|B. Lead/C. Zinc|D. Iron}");
  ColumnPage down;
  down.zone(0, 0, {u"A. Tin", u"B. Lead", u"C. Zinc"}).zone(20, 0, {u"D. Iron", u"E. Gold", u"F. Silver"});
  EXPECT_EQ(down.found(), "[A. Tin/B. Lead/C. Zinc][D. Iron/E. Gold/F. Silver]");
  ColumnPage sentence;
  sentence.zone(0, 0, {u"(a) tin;   (b) zinc;   (c) lead", u"(a) iron;   (b) gold;   (c) silver"});
  EXPECT_EQ(sentence.found().front(), '[');
}

TEST(NongriddedTables, RowsAreKnownByTheirLabelsPricesAndShortEntries) {
  const std::pair<std::vector<Lines>, std::string> cases[] = {
      {{{u"Name:", u"Town:", u"Post:"}, {u"Anne", u"Bath", u"Cook"}}, "{Name:|Anne/Town:|Bath/Post:|Cook}"},
      {{{u"fit new front pads", u"top up the coolant", u"change the old oil"}, {u"9.50", u"2.50", u"7.00"}},
       "{fit new front pads|9.50/top up the coolant|2.50/change the old oil|7.00}"},
      {{{u"Arrival", u"Room", u"Guests"}, {u"Friday, 7 June 2024", u"Double with sea view", u"Two"}},
       "{Arrival|Friday, 7 June 2024/Room|Double with sea view/Guests|Two}"},
      {{{u"Length", u"Size (W x H)"}, {u"1.8 m", u"280 x 310 mm"}}, "{Length|1.8 m/Size (W x H)|280 x 310 mm}"},
      {{{u"Items", u"Mug, set of 4", u"Lamp, 9 W"}, {u"Quantity", u"3 of 3", u"1 of 2"}},
       "{Items|Quantity/Mug, set of 4|3 of 3/Lamp, 9 W|1 of 2}"},
      {{{u"Joan Carter", u"Owen Price", u"Nora Blake"},
        {u"9 Old Way", u"4 Bank St", u"2 The Yard"},
        {u"Ely", u"Hull", u"York"}},
       "{Joan Carter|9 Old Way|Ely/Owen Price|4 Bank St|Hull/Nora Blake|2 The Yard|York}"},
      {{{u"North:   Leeds    Ann", u"         York     Bob", u"South:   Bath     Eve"}},
       "{North:|Leeds|Ann/|York|Bob/South:|Bath|Eve}"},
      {{{u"Price", u"Users", u"Backup", u"Phone help"}, {u"15       28", u"1        5", u"•        •", u"         •"}},
       "{Price|15|28/Users|1|5/Backup|•|•/Phone help||•}"},
      {{{u"No.   Item    Qty", u"1     tea     12", u"2     ale     13"}}, "{No.|Item|Qty/1|tea|12/2|ale|13}"},
      {{{u"Design of the page    96", u"and its changes", u"Hosting               45", u"Training              32"}},
       "{Design of the page and its changes|96/Hosting|45/Training|32}"},
      {{{u"Leek soup             4.50", u"With oil and bread", u"Fish pie              7.20", u"Baked in cream",
         u"Sweets", u"Plum cake             3.10", u"With a glass of port"}},
       "{Leek soup|4.50/With oil and bread|/Fish pie|7.20/Baked in cream|/Sweets|/Plum cake|3.10}[With a glass of "
       "port]"},
      {{{u"int a = 1;", u"run(&a);", u"return a;"}, {u"// the first", u"// may change it", u"// and the last"}},
       "{int a = 1;|// the first/run(&a);|// may change it/return a;|// and the last}"},
      {{{u"Is it open on Mondays?", u"May I bring a dog?", u"Who has the keys?"},
        {u"Only until the late spring.", u"Not into the main hall.", u"Ask Ann at the desk."}},
       "{Is it open on Mondays?|Only until the late spring./May I bring a dog?|Not into the main hall./Who has the "
       "keys?|Ask Ann at the desk.}"},
      {{{u"Lamps in room 1: no. 39", u"Lamps in room 2: no. 12", u"Lamps in room 3: no. 40", u"Lamps in room 4: no. 25",
         u"Lamps in room 5: no. 31", u"Lamps in room 6: no. 18"},
        {u"open since 1945", u"shut since 1987", u"open since 2015", u"open since 2012", u"shut since 1950",
         u"open since 1961"}},
       "{Lamps in room 1: no. 39|open since 1945/Lamps in room 2: no. 12|shut since 1987/Lamps in room 3: no. "
       "40|open since 2015/Lamps in room 4: "
       "no. 25|open since 2012/Lamps in room 5: no. 31|shut since 1950/Lamps in room 6: no. 18|open since "
       "1961}"},
      {{{u"1998-2004", u"", u"", u"2004-2010", u"", u"", u"2010-2016"},
        {u"Clerk at the mill, where", u"he kept the books and", u"wrote the letters.", u"Mate of the ferry, and",
         u"for some winters of the", u"river boat.", u"Pilot"}},
       "{1998-2004|Clerk at the mill, where he kept the books and wrote the letters./2004-2010|Mate of the ferry, and "
       "for some winters of the river boat./2010-2016|Pilot}"},
  };
  for (const auto& [columns, expected] : cases) {
    ColumnPage typed;
    for (int column = 0; column < std::ssize(columns); ++column) typed.zone(26 * column, 0, columns[column]);
    EXPECT_EQ(typed.found(), expected);
  }
}

// They are centred beside the label, or stand beside its last line.
TEST(NongriddedTables, ResultsKeepTheirUnits) {
  ColumnPage results;
  results.zone(0, 0, {u"Test", u"Iron", u"Zinc", u"Lead", u"Urea", u"Salt"});
  results.zone(10, 0, {u"Found", u"12", u"0.4", u"31", u"7.5", u"22"});
  results.zone(20, 0, {u"Unit", u"%", u"mg", u"%", u"g", u"%"});
  results.zone(30, 0, {u"Range", u"8-10", u"0.1-0.6", u"20-40", u"5-9", u"15-30"});
  EXPECT_EQ(
      results.found(),
      "{Test|Found|Unit|Range/Iron|12|%|8-10/Zinc|0.4|mg|0.1-0.6/Lead|31|%|20-40/Urea|7.5|g|5-9/Salt|22|%|15-30}");
}

TEST(NongriddedTables, NumbersAndMarksBesideAListLeaveItsRowsWhole) {
  ColumnPage numbered;
  numbered.zone(0, 0, {u"1", u"2", u"3", u"4"}).zone(5, 0, {u"Ann Hale", u"Ian Moss", u"Eve Lind", u"Tom Hill"});
  numbered.zone(25, 0, {u"York", u"Ely", u"Hull", u"Bath"});
  EXPECT_EQ(numbered.found(), "{1|Ann Hale|York/2|Ian Moss|Ely/3|Eve Lind|Hull/4|Tom Hill|Bath}");

  ColumnPage marked;
  marked.zone(0, 2, {u"O"}).zone(5, 0, {u"Cash", u"Bonds", u"Stocks", u"Other"});
  marked.zone(25, 0, {u"5.75", u"12.12", u"78.65", u"3.48"});
  EXPECT_EQ(marked.found(), "{|Cash|5.75/|Bonds|12.12/O|Stocks|78.65/|Other|3.48}");

  ColumnPage summed;
  summed.zone(0, 0, {u"Water", u"Power", u"Lift", u"Rent"}).zone(10, 0, {u"57.90", u"212.40", u"44.60", u"310.28"});
  const int sum = summed.page.GetLetters().size();
  summed.lines(900, {{212, u"953.63"}});
  for (LETTER& letter : summed.page.GetText().subspan(sum)) {
    letter.size = 120;
    letter.set_rect({letter.left, 92, letter.right(), 212});
  }
  EXPECT_EQ(summed.found(), "{Water|57.90|/Power|212.40|953.63/Lift|44.60|/Rent|310.28|}");
}

TEST(NongriddedTables, RuledOffSumsStayWithTheirLabels) {
  ColumnPage accounts;
  accounts.zone(0, 0, {u"", u"Sales", u"Fees", u"Total", u"Basic", u"Diluted"})
      .zone(20, 0, {u"2024", u"18,831", u"739", u"19,570", u"$            0.68", u"$            0.62"})
      .zone(42, 0, {u"2023", u"18,582", u"554", u"19,136", u"$            0.58", u"$            0.53"});
  for (const int row : {0, 2, 3, 5}) {
    for (const int left : {490, 930}) accounts.add_page_line({left, 115 + 50 * row}, {left + 370, 115 + 50 * row});
  }
  EXPECT_EQ(
      accounts.found(),
      "{|2024|2023/Sales|18,831|18,582/Fees|739|554/Total|19,570|19,136/Basic|$ 0.68|$ 0.58/Diluted|$ 0.62|$ 0.53}");
}

TEST(NongriddedTables, ATipBesideTheRulesOfATableIsNoPartOfIt) {
  ColumnPage manual;
  manual.zone(0, 1, {u"Tip: you may", u"type these", u"two as well"});
  manual.zone(20, 0, {u"Sign", u">", u"<", u"="}).zone(30, 0, {u"True if", u"Greater", u"Less", u"Equal"});
  for (const int y : {60, 115, 270}) manual.add_page_line({490, y}, {900, y});
  EXPECT_EQ(manual.found(), "[Tip: you may/type these/two as well]{Sign|True if/>|Greater/<|Less/=|Equal}");
}

TEST(NongriddedTables, ABlankWithinNumbersPartsNoColumns) {
  ColumnPage accounts;
  accounts.zone(0, 0,
                {u"Tea       9 916", u"Rye       1 204", u"Oil       3 118", u"Salt      2 540", u"Oats      7 631"});
  EXPECT_EQ(accounts.found(), "{Tea|9 916/Rye|1 204/Oil|3 118/Salt|2 540/Oats|7 631}");
}

TEST(NongriddedTables, TheRowsOfAGroupAreNoFurtherLinesOfItsFirst) {
  ColumnPage staff;
  staff.zone(0, 0, {u"York", u"", u"", u"Ely"}).zone(8, 0, {u"Ann Hale", u"Ian Moss", u"Eve Lind", u"Tom Hill"});
  staff.zone(25, 0, {u"Clerk for exports", u"Driver", u"Head of the works", u"Cook"});
  EXPECT_EQ(staff.found(),
            "{York|Ann Hale|Clerk for exports/|Ian Moss|Driver/|Eve Lind|Head of the works/Ely|Tom Hill|Cook}");
}

TEST(NongriddedTables, TheLastRowKeepsItsFurtherLines) {
  ColumnPage posts;
  posts.zone(0, 0, {u"2021", u"", u"2016", u"", u"2011"});
  posts.zone(10, 0, {u"Buyer of paints and oils", u"Ely", u"Driver", u"Hull", u"Cook", u"Mill at York"});
  EXPECT_EQ(posts.found(), "{2021|Buyer of paints and oils Ely/2016|Driver/|Hull/2011|Cook/|Mill at York}");
}

TEST(NongriddedTables, TheItemsOfAListStayInTheirCell) {
  ColumnPage signs;
  signs.zone(0, 0, {u"Skin", u"", u"", u"Bone", u"", u"Ear"});
  signs.zone(10, 0,
             {u"At birth:", u"- Red hands", u"- Loose folds of the neck", u"Bent at the wrist,", u"weak hip", u"None"});
  signs.zone(40, 0, {u"Dry spots", u"", u"", u"Curved spine", u"Low weight", u"Loss of hearing"});
  EXPECT_EQ(signs.found(),
            "{Skin|At birth: - Red hands - Loose folds of the neck|Dry spots/"
            "Bone|Bent at the wrist, weak hip|Curved spine Low weight/Ear|None|Loss of hearing}");
}

TEST(NongriddedTables, TheNumberOfAnInvoiceStaysWithItsDateBesideTheAddress) {
  ColumnPage invoice;
  invoice.zone(0, 0, {u"Invoice", u"", u"Mr Tom Hill", u"14 Mill Lane", u"York YO1 7HU"});
  invoice.zone(30, 0, {u"Number", u"Date"}).zone(42, 0, {u"8278", u"13 July 1996"});
  EXPECT_EQ(invoice.found(), "[Invoice/Mr Tom Hill/14 Mill Lane/York YO1 7HU]{Number|8278/Date|13 July 1996}");
}

TEST(NongriddedTables, TheFiguresOfAWrappedLabelAreInItsRow) {
  ColumnPage accounts;
  accounts.lines(100, {{20, u"Income"},
                       {100, u"Sale of shares"},
                       {150, u"to other holders"},
                       {230, u"Bank of"},
                       {280, u"Scotland"},
                       {360, u"Lasting effects of"},
                       {410, u"changes in the tax"},
                       {460, u"rules"},
                       {540, u"Loss from the sale"},
                       {590, u"of land"},
                       {670, u"Rents"}});
  for (const int left : {600, 800})
    accounts.lines(left, {{20, u"2024"}, {125, u"12"}, {255, u"(34)"}, {410, u"56"}, {590, u"78"}, {670, u"90"}});
  EXPECT_EQ(accounts.found(),
            "{Income|2024|2024/Sale of shares to other holders|12|12/Bank of Scotland|(34)|(34)/"
            "Lasting effects of changes in the tax rules|56|56/Loss from the sale of land|78|78/Rents|90|90}");
}

TEST(NongriddedTables, FiguresStandBesideTheMiddleOfLabelsThatWrapAtNames) {
  ColumnPage bank;
  bank.lines(100, {{100, u"Card payment"},
                   {150, u"Railway Station"},
                   {200, u"Rent"},
                   {250, u"Transfer from"},
                   {300, u"Tom Hill"},
                   {350, u"Bookshop"}});
  bank.lines(700, {{125, u"12.40"}, {200, u"850.00"}, {275, u"31.00"}, {350, u"9.95"}});
  EXPECT_EQ(bank.found(),
            "{Card payment Railway Station|12.40/Rent|850.00/Transfer from Tom Hill|31.00/Bookshop|9.95}");

  ColumnPage loans;
  loans.lines(100, {{25, u"Loan"}, {125, u"Fixed"}, {245, u"Free"}, {365, u"Mixed"}});
  for (const int left : {300, 800}) {
    loans.lines(left, {{25, u"Rate"}, {100, u"Two years"}, {150, u"or less"}, {220, u"Six years"}, {270, u"or more"}});
    loans.lines(left + 300, {{25, u"Cost"}, {125, u"5.95%"}, {245, u"6.09%"}, {365, u"7.15%"}});
  }
  EXPECT_EQ(loans.found(),
            "{Loan|Rate|Cost|Rate|Cost/Fixed|Two years or less|5.95%|Two years or less|5.95%/"
            "Free|Six years or more|6.09%|Six years or more|6.09%/Mixed||7.15%||7.15%}");
}

TEST(NongriddedTables, LongLabelsAreNoParagraphAndTheirHeadingsMayWrap) {
  ColumnPage accounts;
  accounts.lines(600, {{40, u"Last"}, {90, u"year"}, {200, u"12"}, {330, u"(34)"}, {430, u"5"}});
  accounts.lines(800, {{90, u"Now"}, {200, u"16"}, {330, u"(38)"}, {430, u"9"}});
  accounts.lines(100, {{175, u"Our share of the gain"},
                       {225, u"of firms held in part"},
                       {305, u"The cost of the goods"},
                       {355, u"and of any work hired"},
                       {430, u"Other costs and fees"}});
  EXPECT_EQ(accounts.found(),
            "{|Last year|Now/Our share of the gain of firms held in part|12|16/"
            "The cost of the goods and of any work hired|(34)|(38)/Other costs and fees|5|9}");
}

// "Architect" reaches almost to the next column.
TEST(NongriddedTables, AWordCloseToTheNextColumnIsNoPartOfIt) {
  ColumnPage facts;
  facts.zone(0, 0, {u"Architect  Amos", u"Owner      Jane", u"Height     31 m", u"Built      1871"});
  for (LETTER& letter : facts.page.GetText()) letter.style.set(LetterStyle::bold, letter.left < 300);
  for (LETTER& letter : facts.page.GetText().first(9)) letter.left += 10;
  EXPECT_EQ(facts.found(), "{Architect|Amos/Owner|Jane/Height|31 m/Built|1871}");
}

TEST(FacingPages, AreReadOneAfterTheOther) {
  const auto type_pages = [](std::u16string_view foot) {
    auto pages = std::make_unique<ColumnPage>();
    pages->lines(100, {{100, u"Income                                      Outlay"},
                       {200, u"rents         12                            taxes         15"},
                       {250, u"wine          13                            oil           16"},
                       {300, u"fees          14                            pay           17"},
                       {1100, foot}});
    return pages;
  };
  const auto pages = type_pages(u"46" + std::u16string(66, u' ') + u"47");
  const std::optional<int> fold = find_fold(pages->page);
  ASSERT_TRUE(fold);
  part_facing_pages(pages->page, *fold);
  EXPECT_EQ(pages->found(), "[Income]{rents|12/wine|13/fees|14}[46][Outlay]{taxes|15/oil|16/pay|17}[47]");
  const auto centred = type_pages(std::u16string(12, u' ') + u"46" + std::u16string(42, u' ') + u"47");
  centred->lines(100, {{350, u"lent to the harbour office                  owed to the town and banks"}});
  EXPECT_TRUE(find_fold(centred->page));

  // They are no page numbers when they do not follow each other, head the two inner columns, are two of many in a row
  // or belong to a list.
  const std::u16string_view feet[] = {
      u"46                                                                  52",
      u"Sum                    46                    47",
      u"46            52                                      53            47",
  };
  for (const std::u16string_view foot : feet) EXPECT_FALSE(find_fold(type_pages(foot)->page));
  const auto list = type_pages(u"46                                                                  47");
  list->lines(100, {{1050, u"45"}});
  EXPECT_FALSE(find_fold(list->page));
}

// Without page numbers, the wide white between two pages of prose shows the fold. The headings stand level by chance.
TEST(FacingPages, OfProseNeedNoNumbers) {
  const Lines prose(4, u"and so they went to the hills");
  const auto type_pages = [&](int right_page) {
    auto pages = std::make_unique<ColumnPage>();
    for (const int column : {0, right_page}) {
      pages->zone(column, 1, prose).zone(column, 6, {u"At last"}).zone(column, 7, prose);
    }
    return pages;
  };
  const auto book = type_pages(39);
  const std::optional<int> fold = find_fold(book->page);
  ASSERT_TRUE(fold);
  part_facing_pages(book->page, *fold);
  const std::string text = book->found();
  EXPECT_EQ(text.substr(0, text.size() / 2), text.substr(text.size() / 2));

  EXPECT_FALSE(find_fold(type_pages(33)->page)) << "two columns of one page";
  const auto under_title = type_pages(39);
  under_title->lines(100, {{100, u"The long way from the old town to the sea and the hills"}});
  EXPECT_FALSE(find_fold(under_title->page));
  const auto ruled = type_pages(39);
  const tagRECT print = ruled->page.OCRZone(0).bounds() | ruled->page.OCRZone(3).bounds();
  const int y = ruled->page.OCRZone(1).bounds().top;
  ruled->page.InsertLine(-1, {.x1 = print.left, .y1 = y, .x2 = print.right, .y2 = y, .flags = LineFlag::horizontal});
  EXPECT_FALSE(find_fold(ruled->page)) << "rows of long entries";
  ColumnPage questions;
  for (const int column : {0, 39}) questions.zone(column, 0, Lines(8, u"Do they go over the hills?"));
  EXPECT_FALSE(find_fold(questions.page));
}

TEST(NongriddedTables, TwoPoemsSideBySideAreNoTable) {
  ColumnPage typed;
  typed.zone(0, 0,
             {u"The boats came home at last", u"Past the light", u"With nets of herring", u"And torn sails",
              u"Before the night"});
  typed.zone(
      35, 0,
      {u"She hung the lamp", u"Above the door", u"And heard the wind go round", u"The empty yard", u"Until the dawn"});
  EXPECT_NE(typed.found().front(), '{') << typed.layout();
}

TEST(NongriddedTables, BoldHeadingsStandOverRowsListsOfPhrasesOrEntriesOfACatalogue) {
  const std::tuple<Lines, Lines, bool> pages[] = {
      {{u"Task", u"Paint the hall", u"Mow the lawn"}, {u"Who", u"Ravi", u"Tom"}, true},
      {{u"What went well", u"Sales up by 12%", u"Two new shops"},
       {u"What did not", u"Late in May", u"The site was slow"},
       false},
      {{u"Plus", u"• Cheap", u"• Light to", u"carry"}, {u"Minus", u"• Bends in", u"the sun", u"• Stains"}, false},
      {{u"Spade", u"It digs. It has an ash grip.", u"12.50"},
       {u"Fork", u"Best for dry and hard soil.", u"9.95 each"},
       false}};
  for (const auto& [first, second, is_table] : pages) {
    ColumnPage typed;
    typed.zone(0, 0, first).zone(30, 0, second);
    for (LETTER& letter : typed.page.GetText()) {
      if (letter.top < 120) letter.style.set(LetterStyle::bold);
    }
    EXPECT_EQ(typed.found().front() == '{', is_table) << typed.layout();
  }

  // The keys of a remote control stand too far apart for one heading of the list below.
  ColumnPage manual;
  manual.lines(160, {{100, u"MUTE"}, {180, u"TEXT"}, {260, u"EXIT"}})
      .lines(400, {{100, u"BACK"}, {180, u"POWER"}, {260, u"OK"}})
      .lines(640, {{100, u"MENU"}, {180, u"HOME"}, {260, u"INFO"}})
      .lines(100, {{360, u"MUTE"}, {410, u"BACK"}, {460, u"MENU"}, {510, u"TEXT"}});
  for (LETTER& letter : manual.page.GetText()) letter.style.set(LetterStyle::bold);
  manual.lines(300, {{360, u"No sound"}, {410, u"The last page"}, {460, u"All settings"}, {510, u"The news"}});
  EXPECT_THAT(manual.found(), testing::EndsWith("{MUTE|No sound/BACK|The last page/MENU|All settings/TEXT|The news}"));
}

// The first and the third answer wrap, and the next phrase at the left leaves them room.
TEST(NongriddedTables, EntriesThatWaitForEachOtherAreRows) {
  ColumnPage typed;
  typed
      .lines(100, {{100, u"Paint for the hall"},
                   {200, u"Oil for the old gate"},
                   {260, u"New wood for a bench"},
                   {360, u"A lamp over the door"},
                   {420, u"Salt for the long path"}})
      .lines(800, {{100, u"Ravi has a large tin in"},
                   {140, u"his shed."},
                   {200, u"Tom will buy it."},
                   {260, u"Ann will ask for some at"},
                   {300, u"the mill."},
                   {360, u"Eve has two."},
                   {420, u"None before May."}});
  EXPECT_EQ(
      typed.found(),
      "{Paint for the hall|Ravi has a large tin in his shed./Oil for the old gate|Tom will buy it./New wood for a "
      "bench|Ann will ask for some at the mill./A lamp over the door|Eve has two./Salt for the long path|None before "
      "May.}");
}

// The heading "Repairs" belongs to the article at its left.
TEST(NongriddedTables, ABoxOfFactsIsKnownByItsBoldLabels) {
  ColumnPage article;
  article.zone(0, 2, {u"Repairs"}).zone(20, 0, {u"Built", u"Owner", u"Stone", u"", u"Toll"});
  for (LETTER& letter : article.page.GetText()) letter.style.set(LetterStyle::bold);
  article.zone(30, 0, {u"In spring", u"The parish", u"Limestone", u"and oak", u"None"});
  EXPECT_EQ(article.found(), "[Repairs]{Built|In spring/Owner|The parish/Stone|Limestone and oak/Toll|None}");
}

TEST(NongriddedTables, ABoxOfFactsGoesOnBesideTheTextUnderAHeading) {
  ColumnPage article;
  article.zone(0, 3, {u"Repairs"}).zone(30, 0, {u"Built", u"Owner", u"Stone", u"Toll", u"Style", u"Boats", u"Trams"});
  for (LETTER& letter : article.page.GetText()) letter.style.set(LetterStyle::bold);
  article.zone(40, 0, {u"In spring", u"The parish", u"Limestone", u"None", u"Gothic", u"Punts", u"Never"});
  article.zone(0, 4,
               {u"The boats came in from", u"the bank at dusk, and", u"no one on the quay saw",
                u"them land, for it was", u"dark and the rain fell"});
  EXPECT_THAT(article.found(), testing::HasSubstr("{Built|In spring/Owner|The parish/Stone|Limestone/Toll|None/"
                                                  "Style|Gothic/Boats|Punts/Trams|Never}"));
}

TEST(NongriddedTables, ProseThatWasJoinedToTheRowsIsPartedFromThem) {
  ColumnPage joined;
  joined.zone(0, 0,
              {u"The boats came in from     Cod     12", u"the bank at dusk, and      Hake    30",
               u"no one on the quay saw     Sole    45", u"them land, for it was", u"dark and the rain fell",
               u"on the roofs all night."});
  EXPECT_EQ(joined.found(),
            "[The boats came in from/the bank at dusk, and/no one on the quay saw/them land, for it was/"
            "dark and the rain fell/on the roofs all night.]{Cod|12/Hake|30/Sole|45}");
}

// The columns have a leading of their own, so that some lines meet by chance and others lie half a line apart.
TEST(NongriddedTables, TextOfAnotherColumnIsNoPartOfARow) {
  const struct {
    Lines left;
    Lines right;
    int leading;
    std::string expected;
  } cases[] = {
      {{u"Cod     12", u"Hake    30", u"Sole    45", u"Tench    7", u"Trout   26"},
       Lines(6, u"[1] Adams, Fish, 1912"),
       42,
       "{Cod|12/Hake|30/Sole|45/Tench|7/Trout|26}["},
      {{u"Ann Adams", u"3 Mill Lane", u"Northam", u"Devon", u"NR2 3JN"},
       {u"Number   5639", u"Date     1912", u"Buyer    7667", u"Due      1913"},
       64,
       "[Ann Adams/3 Mill Lane/Northam/Devon/NR2 3JN]{Number|5639/Date|1912/Buyer|7667/Due|1913}"},
      {{u"Hill Motors", u"Mill Lane", u"Northam"},
       {u"Month    5639", u"Staff    1912", u"Class    7667", u"Since    1913"},
       62,
       "[Hill Motors/Mill Lane/Northam]{Month|5639/Staff|1912/Class|7667/Since|1913}"},
  };
  for (const auto& [left, right, leading, expected] : cases) {
    ColumnPage typed;
    typed.zone(0, 0, left);
    typed.page.InsertOCRZone(-1, CZone(ZONETYPE::text, {700, 60, 1200, 340}));
    const int first = typed.page.GetLetters().size();
    for (int line = 0; line < std::ssize(right); ++line) typed.type(700, 92 + leading * line, right[line]);
    for (LETTER& letter : typed.page.GetText().subspan(first)) letter.zone = 1;
    EXPECT_THAT(typed.found(), ::testing::StartsWith(expected));
  }
}

TEST(NongriddedTables, ProseListsCodeAndLineNumbersStayAsTheyAre) {
  const Lines prose = {u"The boats came in from", u"the bank at dusk, and", u"no one on the quay saw", u"them land."};
  const Lines capitals = {u"THE BOATS CAME IN", u"FROM THE BANK AT", u"DUSK, AND NO ONE", u"ON THE QUAY SAW",
                          u"THEM LAND."};
  const Lines names = {u"Adams", u"Baker", u"Clark", u"Davis", u"Evans", u"Frost"};
  const std::vector<std::vector<Lines>> pages = {
      {prose, prose},
      {prose, {u"1851", u"1852", u"1860", u"1874"}},
      {capitals,
       {u"AT NOON THE OLD MAN WALKED DOWN TO THE SEA AND SAT", u"THERE UNTIL THE TIDE HAD TURNED. NOBODY CAME TO ASK",
        u"WHAT HE WAS WAITING FOR, AND HE WOULD NOT HAVE TOLD", u"THEM. IN THE EVENING HE WENT HOME BY THE LONG ROAD",
        u"OVER THE HILL."}},
      {{u"ash, 12, 40-44", u"elm, 13, 51-58", u"fir, 27, 60-62"},
       {u"oak, 14, 70-73", u"yew, 15, 80-85", u"fig, 16, 90-99"}},
      {{u"they     would     often", u"walk along the quay and", u"watch    the    fishing", u"boats     come     home",
        u"before     the     dark", u"and wind came over them."}},
      {names,
       {u"Buyer, Yates Ltd", u"Any change to this is to be made", u"by both parties, and not later.",
        u"Clerk, Ellis Ltd", u"A good map of it will show you all", u"that you need to know."}},
      {names, names},
      {names, names, names},
      {{u"1.   Adams", u"2.   Baker", u"3.   Clark"}, {u"4.   Davis", u"5.   Evans", u"6.   Frost"}},
      {{u"int a = 1;     // 1st", u"int b = 22;    // 2nd", u"return a + b;  // 23"}},
      {{u"1", u"2", u"3", u"4"}, {u"Q. Were you?", u"A. Yes.", u"Q. When?", u"A. In May."}},
      {{u"1", u"2", u"3", u"4"}, {u"Wages paid", u"Rent", u"Taxes due", u"Fees"}, {u".", u".    .", u".", u"."}},
      {{u"5.1   Arrays ........ 23", u"5.2   Lists ......... 24", u"5.3   Frames ........ 26"}},
      {{u"Phone 0115 496 0238", u"Fax 0115 496 0239", u"post@elm.example"},
       {u"Harbour Bank", u"Sort code 31-58-06", u"Account 61739048"}},
      {{u"", u"", u"Bridge opens"}, {u"April 2021      Free to all", u"bought at       the door or", u"by phone."}},
      {{u"Guide              12", u"The order is as follows:", u"0.5    1.0    1.1    2.0"}},
  };
  for (const std::vector<Lines>& columns : pages) {
    ColumnPage typed;
    for (int column = 0; column < std::ssize(columns); ++column) typed.zone(26 * column, 0, columns[column]);
    const std::string before = typed.layout();
    EXPECT_EQ(typed.found(), before);
  }
}

TEST(NongriddedTables, RowsOfShortPhrasesAreNoRunningText) {
  ColumnPage raffle;  // in each column, most phrases are about as long
  raffle.zone(0, 0,
              {u"Prize", u"Cinema tickets", u"Garden voucher", u"Bottle of wine", u"Garden lantern", u"Picnic basket"});
  raffle.zone(26, 0, {u"Ticket", u"blue 163", u"blue 175", u"green 338", u"green 180", u"pink 359"});
  raffle.zone(44, 0, {u"Given by", u"Ian Foster", u"Paul Young", u"George Shaw", u"Emma Ward", u"Susan Clark"});
  EXPECT_THAT(raffle.found(), testing::HasSubstr("/Cinema tickets|blue 163|Ian Foster/"));
}

// Its words stand as far apart as entries, and the years in the margin are a column.
TEST(NongriddedTables, AStretchedLineOfAParagraphIsNoRow) {
  ColumnPage career;
  career.zone(0, 0, {u"2021", u"", u"", u"", u"2016", u"", u"", u"2011"})
      .zone(8, 0,
            {u"Clerk, Yates Ltd", u"The 57 old boats leak, so Hale is to mend",
             u"Call    09741    913    or    write    to", u"frame@orange.example.", u"Buyer, Ellis Ltd",
             u"He paid for the key and kept it in a box", u"until May.", u"Baker, Moss Ltd"});
  EXPECT_THAT(career.found(), testing::HasSubstr("Call 09741 913 or write to"));
}

// In a narrow column most lines are stretched, and figures stand among their words. The gaps of rows stand under each
// other.
TEST(TextPieces, AStretchedLineIsWholeAndARowIsNot) {
  ColumnPage column;
  column.zone(0, 0, {u"We saw the show. Tickets", u"cost   75.85   in   1983", u"and   91700.53   in   my"});
  EXPECT_EQ(text_pieces(column.page).size(), 3);
  ColumnPage rows;
  rows.zone(0, 0, {u"Rye    75.85   kg   1983", u"Oats   91.70   kg   2018", u"Salt   12.00   kg   1999"});
  EXPECT_EQ(text_pieces(rows.page).size(), 12);
  ColumnPage headings;
  headings.zone(0, 0, {u"Men                 Women", u"Paid   Owed   Paid   Owed"});
  EXPECT_EQ(text_pieces(headings.page).size(), 6);
  // No gap is wider than the others, but each lies between two columns.
  ColumnPage meter;
  meter.zone(0, 0, {u"Last count This count Used", u"     20418      20977  559", u"      8812       9020  208"});
  for (LETTER& letter : meter.page.GetText()) letter.left += letter.left >= 540 ? 20 : letter.left >= 320 ? 10 : 0;
  EXPECT_EQ(text_pieces(meter.page).size(), 9);
}

// In "H₂O, CO₂" they stand closer than letters, and a space behind a comma looks wide beside them.
TEST(TextPieces, SmallFiguresPartNoLine) {
  ColumnPage formulas;
  formulas.zone(0, 0, {u"H2O, CO2, H2, O2, 50 m2"});
  int shift = 0;
  for (LETTER& letter : formulas.page.GetText()) {
    letter.left -= shift;
    letter.size = ColumnPage::pitch;
    if (letter.code == u',') letter.width = 4;
    if (letter.code != u'2') continue;
    letter.height = letter.size / 2;
    letter.width /= 2;
    shift += letter.width;
  }
  EXPECT_EQ(text_pieces(formulas.page).size(), 1);
}

TEST(NongriddedTables, WordsInColumnsAreRowsOfAStaffListButNotOfListsBesideEachOther) {
  ColumnPage staff;
  staff.zone(0, 0, {u"Name", u"Edith Marlow", u"Paul Renner", u"Anna Thorpe", u"Giles Norwood"})
      .zone(22, 0, {u"Office", u"Treasurer", u"Head of the library", u"Driver", u"Clerk of works"})
      .zone(44, 0, {u"Place", u"Upper Wickham", u"Station", u"Mill", u"Harbour"});
  EXPECT_EQ(staff.found(),
            "{Name|Office|Place/Edith Marlow|Treasurer|Upper Wickham/Paul Renner|Head of the library|Station/"
            "Anna Thorpe|Driver|Mill/Giles Norwood|Clerk of works|Harbour}");

  ColumnPage lists;
  lists.zone(0, 0, {u"Kitchen", u"Bread knife", u"Kettle", u"Tea towels", u"Six glasses", u"Oak table", u"Door mat"})
      .zone(22, 0, {u"Workshop", u"Tool box", u"Rope", u"White paint"})
      .zone(44, 0, {u"Hall", u"Coat hooks", u"Wall clock", u"Picture frame", u"Step ladder"});
  EXPECT_EQ(lists.found(),
            "[Kitchen/Bread knife/Kettle/Tea towels/Six glasses/Oak table/Door mat][Workshop/Tool box/Rope/White paint]"
            "[Hall/Coat hooks/Wall clock/Picture frame/Step ladder]");
}

TEST(NongriddedTables, EntriesUnderGuideWordsAreNoRows) {
  ColumnPage members;
  members.zone(0, 0, {u"Archer"}).zone(56, 0, {u"Yates"}).rule_under(0);
  members
      .zone(0, 1,
            {u"Archer, Martha, Mill Lane 4", u"Archer, Noah, Bridge Street 4", u"Barker, Alice, Hill Road 22",
             u"Barker, Carol, Park Row 7", u"Bishop, Helen, Mill Lane 33", u"Bishop, Mary, Hill Road 13"})
      .zone(36, 1,
            {u"Kemp, Alice, Hill Road 77", u"Kemp, David, High Street 94", u"Kemp, Zoe, Park Row 81",
             u"Lawson, Mary, Mill Lane 13", u"Lawson, Tara, High Street 78", u"Yates, Tom, Bridge Street 2"});
  EXPECT_THAT(members.found(), testing::HasSubstr("[Archer, Martha, Mill Lane 4/Archer, Noah, Bridge Street 4/"));

  ColumnPage keys;  // the headings are centred
  keys.zone(6, 0, {u"Name"}).zone(28, 0, {u"Place"}).zone(52, 0, {u"Signed"}).rule_under(0);
  keys.zone(0, 1, {u"Tom Walsh", u"Anna Clarke", u"Maria Ellis", u"Lucy Dunn"})
      .zone(22, 1, {u"Kitchen", u"Office", u"Garage", u"Office"})
      .zone(44, 1, {u"yes", u"due", u"lost", u"due"});
  EXPECT_THAT(keys.found(), testing::StartsWith("{Name|"));
}

TEST(NongriddedTables, ContactDetailsAreNoColumnOfATable) {
  ColumnPage invoice;
  invoice.zone(0, 0, {u"Hill Motors", u"Tel. 0115 496 0238", u"info@example.com"})
      .zone(26, 0, {u"Invoice:", u"Date:", u"Due:"})
      .zone(40, 0, {u"82037", u"9 May 2025", u"4 June 2025"});
  EXPECT_EQ(invoice.found(),
            "[Hill Motors/Tel. 0115 496 0238/info@example.com]"
            "{Invoice:|82037/Date:|9 May 2025/Due:|4 June 2025}");

  ColumnPage foot;  // layout has read it across
  foot.zone(0, 0, {u"Yours sincerely"});
  foot.zone(0, 1,
            {u"Hill Motors     Tel. 0115 496 0238   Hill Bank", u"2 Weavers Yard  info@example.com     BIC HILLGB21",
             u"Nottingham      www.example.com      Branch 12"});
  EXPECT_EQ(
      foot.found(),
      "[Yours sincerely][Hill Motors/2 Weavers Yard/Nottingham][Tel. 0115 496 0238/info@example.com/www.example.com]"
      "[Hill Bank/BIC HILLGB21/Branch 12]");

  ColumnPage sender;
  sender.zone(0, 0, {u"Hill Motors", u"2 Weavers Yard", u"Nottingham"})
      .zone(24, 0, {u"Tel. 0115 496 0238", u"info@example.com", u"www.example.com"});
  EXPECT_EQ(sender.found(), sender.layout());

  ColumnPage booking;  // each has a label, but in a column of its own
  booking.zone(0, 0, {u"Email", u"Arrival", u"Departure", u"VAT number"})
      .zone(16, 0, {u"info@example.com", u"Monday 12/05/2025", u"Friday 16/05/2025", u"GB 431 2912 51"});
  EXPECT_THAT(booking.found(), testing::StartsWith("{Email|info@example.com/Arrival|"));

  ColumnPage bank;  // whose details stand in the foot of a letter
  bank.zone(0, 0, {u"Hill Motors", u"Mill Lane 4", u"Leeds"})
      .zone(18, 0, {u"Tom Hill", u"Court of Ulm", u"HRB 4471"})
      .zone(40, 0, {u"Stadtbank Ulm", u"IBAN DE12 5001 0517 0648 4898 90", u"BIC COBADEFF"});
  EXPECT_EQ(bank.found(), bank.layout());

  ColumnPage staff;  // several of one kind
  staff.zone(0, 0, {u"Hall", u"Kitchen", u"Library", u"Office", u"Garage"})
      .zone(16, 0,
            {u"Tel. 0115 496 0238", u"cook@example.com", u"Tel. 0115 496 0777", u"Tel. 0115 496 0412",
             u"Tel. 0115 496 0519"});
  EXPECT_THAT(staff.found(), testing::StartsWith("{Hall|Tel. 0115 496 0238/Kitchen|cook@example.com/"));

  ColumnPage sums;  // above the foot of an invoice
  sums.zone(0, 0, {u"Net", u"Tax", u"Total", u"Tel. 0115 496 0238", u"www.example.com", u"HRB 4471"})
      .zone(24, 0, {u"589.22", u"160.90", u"750.12", u"Stadtbank Ulm", u"IBAN DE12 5001 0517 0648", u"BIC COBADEFF"});
  EXPECT_THAT(sums.found(), testing::StartsWith("{Net|589.22/Tax|160.90/Total|750.12/"));

  ColumnPage order;
  order.zone(0, 0, {u"Customer", u"Email", u"Payment", u"Delivery"})
      .zone(16, 0, {u"Ian Cole", u"ian@example.com", u"Visa 4929 0000 1234 5678", u"by courier"});
  EXPECT_THAT(order.found(), testing::StartsWith("{Customer|Ian Cole/Email|ian@example.com/Payment|"));

  ColumnPage events;  // each with somebody else to ask
  events.zone(0, 0, {u"11 March", u"20 March", u"22 March", u"26 March"})
      .zone(14, 0, {u"Choir practice", u"Book club", u"Yoga 60+", u"Flower market"})
      .zone(34, 0, {u"Tel. 0115 496 0238", u"info@example.com", u"Hill Lane 4", u"www.example.com"});
  EXPECT_THAT(events.found(), testing::StartsWith("{11 March|Choir practice|Tel. 0115 496 0238/20 March|"));

  ColumnPage headed;
  headed.zone(0, 0, {u"Date", u"11 March", u"20 March", u"22 March"})
      .zone(14, 0, {u"Event", u"Choir practice", u"Book club", u"Yoga 60+"})
      .zone(34, 0, {u"Contact", u"Tel. 0115 496 0238", u"info@example.com", u"Hill Lane 4"});
  EXPECT_THAT(headed.found(), testing::StartsWith("{Date|Event|Contact/11 March|"));

  ColumnPage holidays;  // only some of them have a number
  holidays.zone(0, 0, {u"Whit Sunday", u"20 March", u"Easter Monday"})
      .zone(16, 0, {u"Choir practice", u"Book club", u"Flower market"})
      .zone(36, 0, {u"Tel. 0115 496 0238", u"info@example.com", u"www.example.com"});
  EXPECT_THAT(holidays.found(), testing::StartsWith("{Whit Sunday|Choir practice|Tel. 0115 496 0238/20 March|"));

  ColumnPage offices;
  offices.zone(0, 0, {u"Repairs", u"Workshop 2", u"24-hour line", u"Accounts", u"Spares"})
      .zone(20, 0,
            {u"Phone 0115 496 0238", u"info@example.com", u"Mobile 0770 090 0412", u"www.example.com",
             u"Fax 0115 496 0777"});
  EXPECT_THAT(offices.found(), testing::StartsWith("{Repairs|Phone 0115 496 0238/Workshop 2|info@example.com/"));

  ColumnPage goods;  // whose numbers are none of telephones
  goods.zone(0, 0, {u"Art. 441 3574", u"Art. 455 9416", u"Art. 208 5292", u"Art. 660 4676"})
      .zone(20, 0, {u"Work gloves", u"Brush set", u"Ladder, six steps", u"Table lamp"});
  EXPECT_THAT(goods.found(), testing::StartsWith("{Art. 441 3574|Work gloves/Art. 455 9416|"));

  ColumnPage courses;
  courses.zone(0, 0, {u"Mo. 25-28 May 2025", u"Sa. 16-17 May 2025", u"Mo. 18-20 May 2025", u"Sa. 4-6 June 2025"})
      .zone(24, 0, {u"Salsa", u"Tennis", u"Bonsai", u"Judo"});
  EXPECT_THAT(courses.found(), testing::StartsWith("{Mo. 25-28 May 2025|Salsa/Sa. 16-17 May 2025|"));
}

TEST(NongriddedTables, MeaningsWithoutSentencesStandBesideTheirWords) {
  ColumnPage glossary;  // in German, some begin with a noun
  glossary.zone(0, 0, {u"Anker", u"Insel", u"Kerze", u"Leiter", u"Nadel", u"Wald"});
  glossary.zone(12, 0,
                {u"Haken aus Eisen, der ein Schiff am Grund", u"ein Land, das ganz von Wasser umgeben ist",
                 u"ein kurzer Stab aus Wachs", u"Stangen mit Sprossen", u"ein spitzer Stift", u"viele Baeume"});
  EXPECT_THAT(glossary.found(), testing::HasSubstr("/Kerze|ein kurzer Stab aus Wachs/"));

  ColumnPage cottage;  // each meaning begins small, and most fill their column
  cottage.zone(0, 0, {u"Wi-Fi", u"Heating", u"Keys", u"Bins", u"Doctor"});
  cottage.zone(12, 0,
               {u"oldmill / sunflower83", u"switch on the left of the back door", u"please leave them in the blue pot",
                u"every second Tuesday", u"01245 819970"});
  EXPECT_THAT(cottage.found(), testing::StartsWith("{Wi-Fi|oldmill / sunflower83/Heating|"));
}

TEST(NongriddedTables, FactsAboveRuledRowsKeepRowsOfTheirOwn) {
  ColumnPage agenda;
  agenda.zone(0, 0, {u"Date:", u"Time:", u"Place:", u"1.", u"2.", u"3.", u"4."});
  agenda.zone(12, 0, {u"2 February", u"18:00", u"Mill Lane", u"9:10", u"8:30", u"12:00", u"15:45"});
  agenda.zone(30, 3, {u"Summer fair", u"Website", u"New members", u"Insurance"});
  for (const int row : {3, 4, 5}) agenda.rule_under(row);
  EXPECT_THAT(agenda.found(), testing::StartsWith("{Date:|2 February"));
  EXPECT_THAT(agenda.found(), testing::HasSubstr("/Time:|18:00"));

  ColumnPage form;  // the second lines of these labels do not begin a row
  form.zone(
          0, 0,
          {u"Name and address", u"of applicant:", u"Name of school", u"and class:", u"Who may collect", u"the child:"})
      .zone(24, 0, {u"Grace Novak", u"12 Mill Lane", u"Park School", u"Year 3", u"Hilda Novak", u"Ruth Ellis"});
  for (const int row : {1, 3, 5}) form.rule_under(row);
  EXPECT_THAT(form.found(), testing::HasSubstr("/Name of school and class:|Park School Year 3/"));
}

// The longest of them sets the measure, so the others seem to fill it as those of a paragraph do.
TEST(NongriddedTables, ThreeShortFactsAreNoParagraph) {
  ColumnPage sheet;
  sheet.zone(0, 0, {u"Returns", u"Time", u"Cost"}).zone(20, 0, {u"within 30 days", u"2 to 3 weeks", u"free"});
  EXPECT_EQ(sheet.found(), "{Returns|within 30 days/Time|2 to 3 weeks/Cost|free}");
}

TEST(NongriddedTables, TextThatRunsOnFromEntryToEntryStandsBesideTheList) {
  ColumnPage recipe;
  recipe.zone(0, 0, {u"2 eggs", u"100 ml milk", u"3 tbsp sugar", u"1 pinch of salt", u"200 g flour", u"50 g butter"});
  recipe.zone(22, 0,
              {u"Beat the eggs with half of the", u"sugar.", u"Warm the milk and the rest of the sugar in a",
               u"small pan. Fold in the flour.", u"Melt the butter.", u"Bake it for an hour."});
  EXPECT_EQ(recipe.found(),
            "[2 eggs/100 ml milk/3 tbsp sugar/1 pinch of salt/200 g flour/50 g butter]"
            "[Beat the eggs with half of the/sugar./Warm the milk and the rest of the sugar in a/"
            "small pan. Fold in the flour./Melt the butter./Bake it for an hour.]");

  ColumnPage soup;  // no line runs on, but there are more ingredients than steps
  soup.zone(0, 0,
            {u"Ingredients", u"2 onions", u"100 ml milk", u"1 lemon", u"3 leeks", u"1 pinch of salt", u"50 g butter",
             u"1 bunch of parsley", u"2 cloves of garlic"});
  soup.zone(22, 0,
            {u"Method", u"Peel the onions and cut them into slices.", u"Melt the butter in a large pan.",
             u"Add the milk and all the rest.", u"Let it boil for half an hour.", u"Serve it hot."});
  EXPECT_THAT(soup.found(), testing::HasSubstr("/2 cloves of garlic][Method/Peel the onions"));

  ColumnPage programme;  // with remarks on its first entries alone
  programme.zone(0, 0,
                 {u"16 May Film night", u"28 May Jumble sale", u"4 June Quiz night", u"12 June Plant sale",
                  u"21 June Barn dance", u"1 July Bingo", u"9 July Carols"});
  programme.zone(26, 0,
                 {u"Doors open at seven o'clock.", u"Helpers are needed from noon.", u"Bring a pencil and some paper.",
                  u"Cakes are always welcome."});
  EXPECT_THAT(programme.found(), testing::HasSubstr("16 May Film night|Doors open at seven o'clock./28 May"));

  ColumnPage plan;  // what to bring stands below its days
  plan.zone(0, 0, {u"Monday", u"Tuesday", u"Wednesday", u"Thursday", u"Towel", u"Water bottle", u"Running shoes"});
  plan.zone(16, 0,
            {u"Swim for twenty minutes.", u"Rest, or take a short walk.", u"Run three miles at an easy pace.",
             u"Stretch for half an hour."});
  EXPECT_THAT(plan.found(), testing::StartsWith("{Monday|Swim for twenty minutes./Tuesday|"));

  ColumnPage goods;  // only the first have a remark
  goods.zone(0, 0, {u"2 lamps", u"5 chairs", u"1 ladder", u"3 vases", u"4 mugs", u"6 forks", u"9 spoons", u"1 clock"});
  goods.zone(16, 0, {u"For the hall.", u"Not before May.", u"Ask Tom first.", u"In green, please.", u"See the plan."});
  EXPECT_THAT(goods.found(), testing::StartsWith("{2 lamps|For the hall./5 chairs|"));

  ColumnPage club;  // not all members have an office
  club.zone(0, 0, {u"Ann Hale", u"Bob Moss", u"Cleo Wood", u"Dan Price", u"Eve Hart", u"Finn Dale", u"Gus Hill"});
  club.zone(20, 0, {u"chair", u"treasurer", u"secretary", u"press"});
  EXPECT_THAT(club.found(), testing::HasSubstr("Ann Hale|chair/Bob Moss|treasurer/"));

  ColumnPage bridge;  // as layout joins the lines where both stand close together
  bridge.zone(0, 0,
              {u"The old bridge was closed for repairs, and all     Adults      5.60",
               u"traffic was led around the village until the       Children    2.40",
               u"end of May, when the market moves to the square    Groups     20.00",
               u"in front of the new hall                           Dogs        1.00"});
  EXPECT_THAT(bridge.found(), testing::EndsWith("{Adults|5.60/Children|2.40/Groups|20.00/Dogs|1.00}"));

  ColumnPage ragged;  // the "end" would have had room on the line above
  ragged.zone(0, 0,
              {u"The old bridge was closed for repairs, and all     Adults      5.60",
               u"traffic was led around the village until           Children    2.40",
               u"end of May, when the market moves to the square    Groups     20.00",
               u"in front of the new hall                           Dogs        1.00"});
  EXPECT_THAT(ragged.found(), testing::EndsWith("{Adults|5.60/Children|2.40/Groups|20.00/Dogs|1.00}"));

  ColumnPage glossary;  // whose meanings end where the next term begins
  glossary.zone(0, 0, {u"Acorn", u"Barley", u"Chapel", u"Dairy", u"Eels"});
  glossary.zone(
      12, 0,
      {u"The fruit of the oak, once fed to pigs.", u"see oats", u"A small church without a parish of its own.",
       u"see sheep", u"They were caught in traps of willow."});
  EXPECT_THAT(glossary.found(), testing::HasSubstr("/Barley|see oats/"));

  ColumnPage meanings;  // which are all written small, some as long as the column is wide
  meanings.zone(0, 0, {u"Barn", u"Ferry", u"Glove", u"Kettle", u"Mill"});
  meanings.zone(12, 0,
                {u"a large building where a farmer keeps hay", u"a boat that takes people across a river",
                 u"a piece of clothing that keeps a hand warm", u"a pot with a spout in which you boil water",
                 u"a building in which grain is made into flour"});
  EXPECT_THAT(meanings.found(), testing::HasSubstr("/Glove|a piece of clothing that keeps a hand warm/"));

  ColumnPage visits;  // two names for each, beside remarks of two lines
  visits.zone(0, 0, {u"Bath", u"", u"Wells", u"", u"Perth"});
  visits.zone(12, 0, {u"Eve Price", u"Tom Lee", u"Kate Moss", u"Jack Poole", u"Ann Wood", u"Ian Frost"});
  visits.zone(26, 0, {u"209.34", u"", u"371.64", u"", u"900.72"});
  visits.zone(36, 0,
              {u"They want to help at the gate", u"before nine", u"Traffic was led around the village",
               u"until the end of May", u"The keys are at the office of", u"the mayor"});
  EXPECT_THAT(visits.found(), testing::HasSubstr("|209.34|They want to help at the gate"));

  ColumnPage town;
  town.zone(0, 0, {u"Founded", u"Mayor", u"Area", u"Parking", u"Length"});
  town.zone(12, 0, {u"1284", u"Ida Frost", u"412 km", u"free", u"12 km"});
  town.zone(24, 0,
            {u"The old bridge was closed for repairs and", u"traffic was led around the village.",
             u"The market moved to the square in front of", u"the new hall.", u"It opens at nine."});
  EXPECT_THAT(town.found(), testing::StartsWith(
                                "{Founded|1284/Mayor|Ida Frost/Area|412 km/Parking|free/Length|12 km}[The old bridge"));
}

// The judge takes the days and the drivers for lists of their own.
TEST(NongriddedTables, FiguresKeepTheWordsBesideThemWhateverTheJudgeSays) {
  ColumnPage log;
  log.zone(0, 0, {u"Table 7", u"Day", u"Mon", u"Tue", u"Total"}).zone(20, 1, {u"Driver", u"Tom", u"James"});
  log.zone(45, 1, {u"Car", u"Fiat", u"Fiat"}).zone(70, 0, {u"Server: Emma", u"Miles", u"83", u"162", u"899.12"});
  EXPECT_EQ(log.found(),
            "{Table 7|||Server: Emma/Day|Driver|Car|Miles/Mon|Tom|Fiat|83/Tue|James|Fiat|162/Total|||899.12}");
}

TEST(NongriddedTables, ColumnsStayTogetherWhereTheJudgeTakesSomeForRowsAndSomeForLists) {
  ColumnPage teams;
  teams.zone(0, 0, {u"Red", u"Ann Hale", u"Bob Moss", u"Cleo Ray"});
  teams.zone(14, 0, {u"Blue", u"Eve Hart", u"Finn Dale", u"Gus"})
      .zone(39, 0, {u"Green", u"Ida Wood", u"Jo Penn", u"Kit"});
  EXPECT_EQ(teams.found(), "{Red|Blue|Green/Ann Hale|Eve Hart|Ida Wood/Bob Moss|Finn Dale|Jo Penn/Cleo Ray|Gus|Kit}");
}

TEST(NongriddedTables, DaysNameTheirDishesInAllColumns) {
  ColumnPage menu;
  menu.zone(0, 1, {u"Monday", u"Tuesday", u"Wednesday", u"Thursday", u"Friday"})
      .zone(12, 0, {u"Menu 1", u"Baked potatoes", u"Baked potatoes", u"Roast chicken", u"Pea soup", u"Omelette"})
      .zone(40, 0, {u"Menu 2", u"Roast chicken", u"Roast chicken", u"Rice pudding", u"Fish pie", u"Roast chicken"})
      .zone(68, 0, {u"Dessert", u"Pea soup", u"Baked potatoes", u"Pasta", u"Beef stew", u"Pea soup"});
  EXPECT_THAT(menu.found(), testing::HasSubstr("/Tuesday|Baked potatoes|Roast chicken|Baked potatoes/"));
}

TEST(NongriddedTables, ConditionsBesideTheirValuesAreNoCode) {
  ColumnPage sheet;
  sheet.zone(0, 0, {u"Rise time", u"Current", u"Offset"}).zone(14, 0, {u"VCC = 5 V", u"TA = 25 C", u"VCC = 5 V"});
  sheet.zone(30, 0, {u"4.7", u"18.2", u"0.3"});
  EXPECT_EQ(sheet.found(), "{Rise time|VCC = 5 V|4.7/Current|TA = 25 C|18.2/Offset|VCC = 5 V|0.3}");
}

TEST(NongriddedTables, ARaisedFigureStandsOnTheLineOfItsUnit) {
  ColumnPage rooms;
  rooms.zone(0, 0, {u"Hall", u"Kitchen", u"Study"}).zone(14, 0, {u"12.50", u"9.75", u"14.20"});
  rooms.zone(24, 0, {u"m2", u"m2", u"m2"});
  for (LETTER& letter : rooms.page.GetText()) {
    if (letter.code == u'2' && letter.zone == 2) letter.set_rect(letter.rect().moved(0, -18));
  }
  EXPECT_EQ(rooms.found(), "{Hall|12.50|m2/Kitchen|9.75|m2/Study|14.20|m2}");
}

TEST(NongriddedTables, DaysKeepTheirEntriesThoughMostLinesHaveNoDay) {
  ColumnPage week;
  week.lines(100, {{100, u"Monday"}, {240, u"Tuesday"}, {380, u"Wednesday"}, {520, u"Thursday"}, {660, u"Friday"}});
  week.lines(600, {{100, u"Call the bank"},
                   {140, u"Lunch with Rose"},
                   {180, u"Swimming"},
                   {240, u"Shopping"},
                   {280, u"Dentist at noon"},
                   {320, u"Lunch with Ben"},
                   {380, u"Parents' evening"},
                   {420, u"Swimming"},
                   {460, u"Choir"},
                   {520, u"Dentist"},
                   {560, u"Shopping for Ann"},
                   {660, u"Call Rose"}});
  EXPECT_THAT(week.found(),
              testing::AllOf(testing::StartsWith("{Monday|Call the bank"), testing::HasSubstr("/Tuesday|Shopping"),
                             testing::HasSubstr("/Thursday|Dentist")));
}

// The judge may be sure of one gutter only.
TEST(NongriddedTables, ListsBesideOneThatSurelyStandsAloneDoSoToo) {
  ColumnPage towns;
  towns.zone(0, 0, {u"Bath", u"Brighton", u"Bristol", u"Cambridge", u"Chester", u"Derby", u"Durham", u"Ely"})
      .zone(30, 0, {u"Exeter", u"Hull", u"Ipswich", u"Leeds", u"Lancaster", u"Lincoln"})
      .zone(60, 0, {u"Malton", u"Norwich", u"Oxford", u"Ripon", u"Whitby", u"York"});
  EXPECT_THAT(towns.found(), testing::Not(testing::HasSubstr("{")));
}

TEST(NongriddedTables, NamesAndAgendaOfAMeetingAreTwoTables) {
  ColumnPage minutes;
  minutes.zone(0, 0, {u"Date", u"Present", u"Apologies"})
      .zone(12, 0, {u"4 May 2021", u"Ruth Hale, Ian Moss, Edith Orton", u"Ann Frost"})
      .zone(0, 5, {u"Time", u"8.15", u"9.15", u"10.15"})
      .zone(20, 5, {u"Item", u"Locks for the boats", u"Paint for the quay", u"Oars for the crew"})
      .zone(50, 5, {u"Speaker", u"Ruth Hale", u"Ian Moss", u"Ruth Hale"})
      .zone(0, 10, {u"1. Boats", u"The crew will mend both of the boats before the end", u"of March."})
      .zone(62, 12, {u"Moss"});
  EXPECT_THAT(minutes.found(), testing::HasSubstr("{Time|Item|Speaker/8.15|Locks for the boats|Ruth Hale/"));
}

TEST(NongriddedTables, ValuesOnLinesAndUnderLabelsGoWithTheirLabels) {
  ColumnPage form;
  form.zone(0, 0, {u"Surname", u"First name"}).zone(20, 0, {u"LINDQUIST", u"NILS"});
  const std::string before = form.layout();
  EXPECT_EQ(form.found(), before);
  for (const int row : {0, 1}) form.add_page_line({495, 104 + 50 * row}, {900, 104 + 50 * row});
  EXPECT_EQ(form.found(), "{Surname|LINDQUIST/First name|NILS}");

  ColumnPage references;
  references.zone(0, 0, {u"Policy", u"HH 7730"})
      .zone(14, 0, {u"Contact", u"Ms Yates"})
      .zone(28, 0, {u"Date", u"8.1.24"});
  EXPECT_EQ(references.found(), "{Policy|Contact|Date/HH 7730|Ms Yates|8.1.24}");
}

TEST(NongriddedTables, BelowATableAnotherMayStandWithinOneOfItsColumns) {
  ColumnPage report;
  report.zone(0, 0, {u"Oak table with two drawers", u"Lamp with a long green cord", u"Steps of steel with a rail"});
  report.zone(45, 0, {u"212.40", u"57.90", u"44.60"});
  report.zone(0, 4, {u"Buyer", u"Town", u"Phone"}).zone(10, 4, {u"Ian Moss", u"Ely", u"4471"});
  EXPECT_EQ(report.found(),
            "{Oak table with two drawers|212.40/Lamp with a long green cord|57.90/Steps of steel with a rail|44.60}"
            "{Buyer|Ian Moss/Town|Ely/Phone|4471}");
}

TEST(NongriddedTables, FactsThatRunAcrossTheGuttersOfATableLeaveItsColumnsApart) {
  ColumnPage order;
  order.zone(0, 0, {u"Place:", u"Date:", u"Order:", u"Saw", u"Axe", u"Rope", u"Nails"})
      .zone(10, 0, {u"7 Church Street", u"4 October 2016", u"4471 of this year", u"2", u"10", u"19", u"5"})
      .zone(17, 3, {u"30.00", u"2.95", u"9.90", u"6.75"});
  EXPECT_EQ(order.found(),
            "{Place:|7 Church Street/Date:|4 October 2016/Order:|4471 of this year}"
            "{Saw|2|30.00/Axe|10|2.95/Rope|19|9.90/Nails|5|6.75}");
}

TEST(NongriddedTables, AddressesSideBySideAreNoRowsOfTheItemsBelow) {
  ColumnPage bill;
  bill.zone(0, 0, {u"Nora Blake Ltd", u"2 Weavers Yard", u"Stroud GL5 1AA", u"Logo design", u"Cards", u"Website"})
      .zone(20, 0, {u"Jan Weber", u"36, rue des lilas", u"75010 Paris"})
      .zone(40, 3, {u"450.00", u"85.00", u"1,200.00"});
  EXPECT_EQ(bill.found(),
            "[Nora Blake Ltd/2 Weavers Yard/Stroud GL5 1AA][Jan Weber/36, rue des lilas/75010 Paris]"
            "{Logo design|450.00/Cards|85.00/Website|1,200.00}");
}

// They are surely two texts, but that says nothing of the columns below them.
TEST(NongriddedTables, ItemsKeepTheirRowsBelowTwoAddressesThatAreLonger) {
  ColumnPage invoice;
  invoice.lines(100, {{120, u"Nora Blake"},
                      {172, u"2 Weavers Yard"},
                      {214, u"Stroud GL5 1AA"},
                      {290, u"Order number: 4471"},
                      {332, u"Customer number: 6639"},
                      {374, u"Order date: 4 May 2021"},
                      {510, u"Invoice date: 4 May 2021"}});
  invoice.lines(1300, {{70, u"Harbour Tools Ltd"},
                       {106, u"36 Mill Lane"},
                       {142, u"Hull HU1 2AB"},
                       {178, u"England"},
                       {214, u"www.tools.example"},
                       {250, u"VAT GB 418 2093 11"},
                       {286, u"Sort code 31-58-06"},
                       {322, u"Account 61739048"},
                       {358, u"Phone 0115 496 0238"}});
  invoice.zone(0, 12, {u"Item", u"Saw", u"Axe with a green handle"});
  invoice.zone(44, 12, {u"Number", u"2", u"1"}).zone(64, 12, {u"Price", u"12.50", u"9.00"});
  EXPECT_THAT(invoice.found(), testing::EndsWith("{Item|Number|Price/Saw|2|12.50/Axe with a green handle|1|9.00}"));
}

TEST(NongriddedTables, TwoGroupsOfSumsAreTwoTablesButItemsAndSumsAreOne) {
  ColumnPage sums;
  sums.lines(100, {{100, u"Net"}, {150, u"VAT"}, {230, u"Total"}});
  sums.lines(300, {{100, u"59.30"}, {150, u"12.40"}, {230, u"71.70"}});
  sums.lines(700, {{100, u"Sum"}, {190, u"To pay"}, {270, u"Paid in May"}});
  sums.lines(1000, {{100, u"71.70"}, {190, u"71.70"}, {270, u"70.00"}});
  EXPECT_EQ(sums.found(), "{Net|59.30/VAT|12.40/Total|71.70}{Sum|71.70/To pay|71.70/Paid in May|70.00}");

  ColumnPage bill;  // with long descriptions
  bill.lines(100, {{100, u"Desk"}, {150, u"in dark oak"}, {200, u"with drawers"}});
  bill.lines(500, {{100, u"piece"}, {250, u"Net"}, {300, u"VAT"}, {350, u"Total"}});
  bill.lines(900, {{100, u"59.30"}, {250, u"59.30"}, {300, u"12.40"}, {350, u"71.70"}});
  EXPECT_EQ(bill.found(), "{Desk|piece|59.30/in dark oak with drawers||/|Net|59.30/|VAT|12.40/|Total|71.70}");

  ColumnPage expenses;  // each sum a line below its entries
  expenses.lines(100, {{100, u"Rail"}, {200, u"Room"}, {300, u"Lunch"}, {400, u"Total"}});
  expenses.lines(500, {{100, u"20.40"}, {200, u"57.90"}, {300, u"44.60"}});
  expenses.lines(900, {{150, u"20.40"}, {250, u"57.90"}, {350, u"44.60"}, {400, u"122.90"}});
  EXPECT_EQ(expenses.found(), "{Rail|20.40|/||20.40/Room|57.90|/||57.90/Lunch|44.60|/||44.60/Total||122.90}");
}

TEST(NongriddedTables, TheDetailsOfAnInvoiceLeaveOutTheLastLinesOfTwoAddresses) {
  ColumnPage invoice;
  invoice.lines(100, {{125, u"Ann Hale"}, {200, u"York"}}).lines(400, {{125, u"Ian Moss"}, {200, u"Hull"}});
  invoice.lines(800, {{100, u"Date:"}, {150, u"Terms:"}, {200, u"Due:"}, {250, u"To pay:"}});
  invoice.lines(1000, {{100, u"4 May 2021"}, {150, u"30 days"}, {200, u"3 June 2021"}, {250, u"127.50"}});
  EXPECT_THAT(invoice.found(), testing::EndsWith("{Date:|4 May 2021/Terms:|30 days/Due:|3 June 2021/To pay:|127.50}"));
}

TEST(NongriddedTables, AnAddressWithAMisreadLetterIsNoPartOfTheDetailsBesideIt) {
  ColumnPage invoice;
  invoice.zone(0, 0, {u"Jan Weber", u"Parkstraf3e 70", u"50674 Cologne"});
  invoice.zone(25, 0, {u"Invoice no.", u"Date", u"Contact"}).zone(40, 0, {u"4471", u"3.4.24", u"Nora Blake"});
  EXPECT_EQ(invoice.found(),
            "[Jan Weber/Parkstraf3e 70/50674 Cologne]{Invoice no.|4471/Date|3.4.24/Contact|Nora Blake}");
}

TEST(NongriddedTables, TheHeadTheItemsAndTheFootOfAnInvoiceArePartedFromEachOther) {
  ColumnPage invoice;
  invoice.zone(0, 4, {u"Pos.    Item             Qty       Price"});
  for (LETTER& letter : invoice.page.GetText()) letter.style.set(LetterStyle::bold);
  invoice.zone(0, 5, {u"1       Saw              3         12.50", u"2       Axe              4          9.00"});
  for (const int row : {5, 6}) invoice.rule_under(row);
  invoice.zone(0, 0, {u"Nora Blake Ltd", u"2 Weavers Yard", u"Stroud GL5 1AA"});
  invoice.zone(25, 0, {u"Invoice no.", u"Date", u"Contact"}).zone(40, 0, {u"4471", u"3.4.24", u"Jan Weber"});
  invoice.zone(25, 7, {u"Net", u"VAT"}).zone(36, 7, {u"73.50", u"14.70"});
  invoice.zone(0, 9, {u"County Bank", u"Sort 20-11"}).zone(20, 9, {u"Leeds", u"GB 418"});
  EXPECT_EQ(invoice.found(),
            "[Nora Blake Ltd/2 Weavers Yard/Stroud GL5 1AA]{Invoice no.|4471/Date|3.4.24/Contact|Jan Weber}"
            "{Pos.|Item|Qty|Price/1|Saw|3|12.50/2|Axe|4|9.00/||Net|73.50/||VAT|14.70}"
            "[County Bank/Sort 20-11][Leeds/GB 418]");

  ColumnPage sums;  // they stand at a distance from the items, and to the left of the prices
  sums.zone(0, 0,
            {u"Item             Unit       Price", u"Saw              pcs        12.50",
             u"Axe              pcs         9.00"});
  sums.zone(7, 4, {u"Net       21.50", u"VAT        4.30"}).zone(0, 7, {u"Please pay within ten days of this date."});
  EXPECT_THAT(sums.found(), ::testing::HasSubstr("9.00/|Net|21.50|/|VAT|4.30|}"));
}

TEST(NongriddedTables, TheItemsOfAnInvoiceMayRunAcrossTheColumnsOfItsHead) {
  ColumnPage invoice;
  invoice.zone(0, 2, {u"Description"}).zone(30, 2, {u"Qty"}).zone(40, 2, {u"Amount"});
  for (LETTER& letter : invoice.page.GetText()) letter.style.set(LetterStyle::bold);
  invoice.zone(0, 3, {u"Workbench in beech", u"Vice with a clamp", u"Saw for the left hand"});
  invoice.zone(30, 3, {u"8", u"12", u"3"}).zone(40, 3, {u"2,532.00", u"598.80", u"42.00"});
  invoice.zone(0, 0, {u"Invoice no.", u"Order date"}).zone(14, 0, {u"20422", u"14/02/2020"});
  EXPECT_THAT(invoice.found(),
              ::testing::StartsWith("{Invoice no.|20422/Order date|14/02/2020}{Description|Qty|Amount/"));

  ColumnPage close;  // "Customer" and "K-528" are one piece
  close.zone(0, 0, {u"Date      14/02/2020", u"Customer K-528", u"Contact   Ingrid Thorsen"});
  close.zone(0, 4, {u"Item                          Qty     Amount"});
  close.zone(0, 5,
             {u"Workbench in beech            8       2,532.00", u"Saw for the left hand         12      598.80"});
  EXPECT_THAT(close.found(), ::testing::Not(::testing::HasSubstr("Date|")));

  ColumnPage row;
  row.zone(
      0, 0,
      {u"Number    Date      Contact           E-mail", u"60688     5.3.14    Simon Langley     thea@abbott.example"});
  row.zone(0, 2, {u"Description                   Qty                   Price"});
  for (LETTER& letter : row.page.GetText()) letter.style.set(LetterStyle::bold, letter.top > 160);
  row.zone(0, 3,
           {u"Consulting, by the hour         1                   96.39",
            u"Door handle made of brass       7                   33.33",
            u"Coffee from the highlands       9                   93.01"});
  EXPECT_THAT(row.found(), ::testing::StartsWith("{Number|Date|Contact|E-mail/60688|5.3.14|Simon Langley|thea@"));
}

TEST(NongriddedTables, TheLabelsOfBoldSumsRunAcrossNoColumnsOfTheItems) {
  ColumnPage receipt;
  receipt.zone(
      0, 0,
      {u"Item     Qty     Price     Amount", u"1938     2       6.89      13.78", u"1618     1       40.28     40.28",
       u"Total with all taxes :     54.06", u"          Cash paid  :     60.00", u"             Change  :     5.94",
       u"Code     Rate    Net       Tax", u"SR       6       51.00     3.06"});
  for (LETTER& letter : receipt.page.GetText())
    letter.style.set(LetterStyle::bold, letter.baseline >= 250 && letter.baseline <= 400);
  EXPECT_THAT(receipt.found(), ::testing::HasSubstr("/1618|1|40.28|40.28}"));
}

TEST(NongriddedTables, TheDetailsOfABuyerKeepTheirLabels) {
  ColumnPage buyer;
  buyer.lines(100, {{100, u"Name:"}, {150, u"Address:"}, {250, u"VAT ID:"}});
  buyer.lines(500, {{100, u"Jan Weber"}, {150, u"Parkweg 70"}, {200, u"50674 Cologne"}, {250, u"DE 415 203"}});
  EXPECT_THAT(buyer.found(), testing::StartsWith("{Name:|Jan Weber/Address:|Parkweg 70"));

  ColumnPage two_lines;
  two_lines.zone(0, 0, {u"Currency:", u"Pick-up:"}).zone(30, 0, {u"EUR", u"by hand"});
  EXPECT_EQ(two_lines.found(), "{Currency:|EUR/Pick-up:|by hand}");

  ColumnPage single;
  single.zone(0, 0, {u"Harbour Tools", u"Customer no."}).zone(30, 1, {u"20422"});
  EXPECT_EQ(single.found(), "[Harbour Tools]{Customer no.|20422}");
}

TEST(NongriddedTables, TextBesideLabelsOrNumbersIsNotTorn) {
  ColumnPage blank_form;  // with a paragraph that tells how to fill it in
  blank_form.zone(0, 0, {u"Name:", u"Street:", u"Town:", u"Phone:"});
  blank_form.zone(30, 0,
                  {u"Write in black ink and leave", u"no line empty. We answer all", u"letters within two weeks and",
                   u"return your papers."});
  EXPECT_THAT(blank_form.found(), testing::Not(testing::HasSubstr("{")));

  ColumnPage letter;
  letter.zone(0, 0, {u"Jan de Vries", u"Herengracht 12", u"1012 AB Amsterdam"}).zone(40, 1, {u"12.03.2024"});
  EXPECT_EQ(letter.found(), "[Jan de Vries/Herengracht 12/1012 AB Amsterdam][12.03.2024]");

  ColumnPage interview;  // the answer goes on below
  interview.zone(
      0, 0,
      {u"Editor:     Who built the bridge over the river?", u"Keller:     Nobody knows, but the stones are from the"});
  interview.zone(
      12, 2,
      {u"old mill, which stood further up", u"the valley until a flood took it", u"away with all the meadows there."});
  EXPECT_THAT(interview.found(), testing::Not(testing::HasSubstr("{")));
}

TEST(NongriddedTables, TheDetailsOfABuyerAreRowsThoughTheItemsRunAcrossTheirColumns) {
  ColumnPage invoice;
  invoice.zone(0, 5,
               {u"No.  Description", u"1    Workbench in beech with a vice", u"2    Saw for the left or right hand"});
  invoice.zone(60, 5, {u"Qty", u"8", u"12"}).zone(70, 5, {u"Amount", u"2,532.00", u"598.80"});
  for (LETTER& letter : invoice.page.GetText()) letter.style.set(LetterStyle::bold, letter.top < 350);
  invoice.zone(0, 0, {u"Name:", u"Address:"}).zone(20, 0, {u"Jan Weber", u"Parkweg 70", u"50674 Cologne"});
  invoice.lines(100, {{250, u"Phone:"}}).lines(500, {{250, u"0221 4471"}});
  EXPECT_THAT(invoice.found(), testing::AllOf(testing::StartsWith("{Name:|Jan Weber/Address:|Parkweg 70"),
                                              testing::HasSubstr("1|Workbench in beech with a vice|8|2,532.00")));
}

TEST(NongriddedTables, TheItemsOfAnInvoiceKeepTheirRowsWhateverStandsBelowThem) {
  ColumnPage details;  // each item has its article numbers and its price before tax far below
  for (const int top : {200, 500}) {
    details.lines(100, {{top, top == 200 ? u"1" : u"2"}});
    details.lines(250, {{top + 50, u"Number:"}, {top + 100, u"TB100"}, {top + 150, u"40123"}});
    details.lines(500, {{top, u"Dividers"}, {top + 200, u"Gross price: 9.90"}});
    details.lines(900, {{top, u"20"}}).lines(1100, {{top, u"198.00 EUR"}});
  }
  details.lines(100, {{100, u"No."}}).lines(250, {{100, u"References"}}).lines(500, {{100, u"Description"}});
  details.lines(900, {{100, u"Number"}}).lines(1100, {{100, u"Amount"}});
  EXPECT_THAT(details.found(), testing::AllOf(testing::HasSubstr("1||Dividers|20|198.00 EUR/"),
                                              testing::HasSubstr("2||Dividers|20|198.00 EUR")));

  ColumnPage single;  // two headings stand over one column, and "Colour" has no entry
  single.zone(0, 0, {u"Qty Unit", u"2 pcs"}).zone(14, 0, {u"Colour"});
  single.zone(26, 0, {u"Item", u"Lamp", u"with a shade"})
      .zone(40, 0, {u"Price", u"14.02"})
      .zone(54, 0, {u"Sum", u"28.04"});
  EXPECT_EQ(single.found(), "{Qty Unit|Colour|Item|Price|Sum/2 pcs||Lamp with a shade|14.02|28.04}");

  ColumnPage long_text;  // looks like a paragraph, and has no figure next to it
  long_text.zone(0, 0, {u"Network cable, two metres", u"in grey, with the tools that", u"come with the longer cables"});
  long_text.zone(40, 0, {u"20 pcs"}).zone(54, 0, {u"3.46"}).zone(66, 0, {u"69.20"});
  long_text.zone(0, 3, {u"Lamp"}).zone(40, 3, {u"1 pcs"}).zone(54, 3, {u"8.10"}).zone(66, 3, {u"8.10"});
  EXPECT_THAT(long_text.found(), testing::HasSubstr("|20 pcs|3.46|69.20/"));

  ColumnPage numbers;  // of five digits, as post codes have
  numbers.zone(0, 0, {u"Description", u"Screws 4 x 40", u"Art.-Nr. 78611"});
  numbers.zone(26, 0, {u"Price", u"24.90"}).zone(40, 0, {u"Sum", u"49.80"});
  EXPECT_THAT(numbers.found(), testing::HasSubstr("|24.90|49.80"));

  ColumnPage statement;
  statement.zone(0, 0, {u"21 Mar"}).zone(14, 0, {u"Salary", u"Ref. 66302", u"Mandate 25558"}).zone(60, 0, {u"211.01-"});
  statement.zone(0, 3, {u"28 Mar"}).zone(14, 3, {u"Bookshop", u"Ref. 25789"}).zone(60, 3, {u"330.68-"});
  statement.zone(0, 5, {u"30 Mar"}).zone(14, 5, {u"Rent"}).zone(60, 5, {u"650.00-"});
  EXPECT_THAT(statement.found(), testing::StartsWith("{21 Mar|Salary"));

  ColumnPage letter;  // dates and the number of an invoice are no prices
  letter.zone(0, 0, {u"Ingrid Thorsen", u"Parkweg 70", u"50674 Cologne"});
  letter.zone(40, 0, {u"06.05.2025", u"No. 877", u"17.05.2025"});
  EXPECT_EQ(letter.found(), letter.layout());
}

TEST(NongriddedTables, AnInvoiceKeepsItsFiguresBesideAddressesAndNotes) {
  ColumnPage dates;  // no telephone numbers
  dates.zone(0, 0, {u"Issue date", u"Days", u"Due date"}).zone(20, 0, {u"May 19, 2023", u"21", u"June 12, 2023"});
  dates.zone(44, 0, {u"Nora Blake", u"nora@blake.example", u"Stroud"});
  EXPECT_THAT(dates.found(), testing::HasSubstr("Days|21|"));

  ColumnPage address;
  address.zone(0, 0, {u"Nora Blake", u"2 Weavers Yard", u"Stroud GL5 1AA", u"England", u"nora@blake.example"});
  address.zone(30, 0, {u"Invoice number", u"Invoice date", u"Due date", u"Balance due"});
  address.zone(50, 0, {u"20422", u"3.4.24", u"3.5.24", u"127.50"});
  EXPECT_THAT(address.found(), testing::HasSubstr("/Due date|3.5.24/Balance due|127.50}"));

  ColumnPage name;  // stands over its address
  name.lines(100, {{155, u"OAK"}});
  for (LETTER& letter : name.page.GetText()) letter.size *= 2;
  name.lines(100, {{250, u"2 Weavers Yard"}, {305, u"Stroud GL5 1AA"}});
  name.lines(600, {{160, u"Invoice date"}, {230, u"Due date"}}).lines(1000, {{160, u"3.4.24"}, {230, u"3.5.24"}});
  EXPECT_THAT(name.found(), testing::HasSubstr("[OAK]"));

  ColumnPage note;  // runs across the columns of the few items above it
  note.zone(0, 0, {u"Item", u"Saw", u"Axe"}).zone(10, 0, {u"Description", u"for the left hand", u"in green"});
  note.zone(34, 0, {u"Cost", u"12.50", u"9.00"}).zone(46, 0, {u"Number", u"3", u"4"});
  note.zone(58, 0, {u"Total", u"37.50", u"36.00"});
  note.zone(0, 4, {u"Thank you for buying from us.", u"Do call us with any questions."});
  note.zone(42, 4, {u"Subtotal", u"VAT"}).zone(58, 4, {u"73.50", u"14.70"});
  EXPECT_THAT(note.found(), testing::StartsWith("{Item|Description|Cost|Number|Total/Saw|for the left hand|12.50|3|"));

  ColumnPage prices;  // the long name of an item is no note
  prices.zone(0, 0, {u"Cut", u"Colour", u"Perm", u"Wedding hair with a trial", u"Beard"});
  prices.zone(28, 0, {u"12.50", u"19.00", u"21.00", u"36.00", u"9.50"});
  prices.zone(38, 0, {u"14.50", u"22.00", u"24.00", u"41.00", u"11.50"}).zone(48, 0, {u"16.50", u"25.00", u"27.00"});
  EXPECT_THAT(prices.found(), testing::HasSubstr("/Perm|21.00|24.00|27.00/Wedding hair with a trial|36.00|41.00"));

  ColumnPage items;  // so is that of an item, where most prices are joined to the sums
  items.zone(0, 0, {u"Tea", u"Rye bread", u"Lamp", u"Five pages with corrections"})
      .zone(30, 0, {u"2", u"4", u"1", u"6"});
  items.zone(36, 0, {u"12.50 € 25.00 €", u"10.00 € 40.00 €", u"89.94 €  89.94 €", u"58.33 € 349.98 €"});
  items.zone(30, 5, {u"Total"}).zone(44, 5, {u"504.92 €"});
  EXPECT_THAT(items.found(), testing::HasSubstr("89.94 €/Five pages with corrections|6|"));
}

TEST(NongriddedTables, NeitherDittoMarksNorLargeNumbersTellHowFarRowsMayStandApart) {
  ColumnPage people;
  people.lines(100, {{100, u"Dover"}, {200, u"\""}, {300, u"Leeds"}, {400, u"\""}});
  for (LETTER& letter : people.page.GetText()) letter.size /= letter.code == u'"' ? 3 : 1;
  people.lines(400, {{100, u"52"}, {200, u"47"}, {300, u"38"}, {400, u"61"}});
  EXPECT_EQ(people.found(), "{Dover|52/\"|47/Leeds|38/\"|61}");

  ColumnPage shop;  // a large number stands far below the table
  shop.lines(600, {{500, u"1240"}});
  for (LETTER& letter : shop.page.GetText()) letter.size *= 2;
  shop.lines(100, {{100, u"Saw"}, {150, u"Axe"}, {200, u"Rope"}, {500, u"Sold"}});
  shop.lines(600, {{100, u"12"}, {150, u"47"}, {200, u"38"}});
  EXPECT_THAT(shop.found(), testing::HasSubstr("{Saw|12/Axe|47/Rope|38}"));
}

TEST(NongriddedTables, TheYearsUnderTheBarsOfAChartStayOneRow) {
  ColumnPage chart;
  chart.lines(100, {{100, u"40"}, {290, u"20"}, {480, u"0"}});
  chart.lines(250, {{225, u"25"}, {525, u"2020"}}).lines(500, {{85, u"38"}, {525, u"2021"}});
  chart.lines(750, {{245, u"23"}, {525, u"2022"}});
  EXPECT_THAT(chart.found(), testing::HasSubstr("|2020|2021|2022}"));
}

TEST(NongriddedTables, TheNumberOnAStubJoinsNoTicketToTheNext) {
  ColumnPage tickets;
  for (const int top : {100, 395}) {
    tickets.lines(100, {{top, u"Row"}, {top + 40, u"23"}, {top + 80, u"23"}});
    tickets.lines(300, {{top, u"Seat"}, {top + 40, u"39"}, {top + 80, u"40"}});
    tickets.lines(500, {{top, u"Price"}, {top + 40, u"60.00"}, {top + 80, u"45.00"}});
    tickets.lines(1000, {{top + 95, u"No. 5578"}});
  }
  const std::string ticket = "{Row|Seat|Price|/23|39|60.00|/23|40|45.00|No. 5578}";
  EXPECT_EQ(tickets.found(), ticket + ticket);
}

TEST(NongriddedTables, ItemsOfSeveralLinesKeepThePricesBesideTheirMiddle) {
  ColumnPage spaced;  // by more than rows are that have one line each
  for (const int top : {100, 320, 540}) {
    spaced.lines(100, {{top, u"Workbench made of"}, {top + 50, u"beech with a vice"}});
    spaced.lines(600, {{top + 25, u"2"}}).lines(800, {{top + 25, u"532.00"}});
  }
  EXPECT_THAT(spaced.found(), testing::StartsWith("{Workbench made of beech with a vice|2|532.00/"));

  ColumnPage single;  // the currency has no room beside the prices
  single.zone(6, 0, {u"Item", u"Workbench"}).zone(20, 0, {u"Number"}).zone(25, 1, {u"7"}).zone(0, 1, {u"1"});
  single.zone(30, 0, {u"Price", u"13,330.38", u"EUR"}).zone(42, 0, {u"Discount", u"19%"}).zone(53, 0, {u"Tax", u"0%"});
  single.zone(59, 0, {u"Total", u"93,312.66", u"EUR"});
  EXPECT_THAT(single.found(), testing::HasSubstr("/1|Workbench|7|13,330.38"));
}

TEST(NongriddedTables, CaptionsInTheNextColumnAreNoEntries) {
  ColumnPage newsletter;
  newsletter.zone(
      0, 0,
      {u"Adults     47     3,677", u"Staff      32     6,950", u"Guests     85     9,712", u"Groups     11     1,204"});
  newsletter.zone(40, 0, {u"Our team", u"", u"Money"});
  newsletter.zone(40, 5,
                  {u"The boats came in from", u"the bank at dusk, and", u"no one on the quay saw",
                   u"them land, for it was", u"dark and the rain fell"});
  EXPECT_THAT(
      newsletter.found(),
      ::testing::StartsWith("{Adults|47|3,677/Staff|32|6,950/Guests|85|9,712/Groups|11|1,204}[Our team/Money]"));
}

TEST(NongriddedTables, AListOfCustomersKeepsTheirAddresses) {
  ColumnPage list;
  const Lines customers = {u"Joan Carter",  u"12 Mill Way", u"Ely CB7 4DL",   u"Owen Price",  u"9 Bank Street",
                           u"Hull HU1 2AB", u"Nora Blake",  u"2 Castle Yard", u"York YO8 4NW"};
  list.zone(0, 0, customers).zone(20, 0, {u"120.50"}).zone(20, 3, {u"48.00"}).zone(20, 6, {u"310.25"});
  EXPECT_THAT(list.found(), ::testing::StartsWith("{Joan Carter|120.50/"));
}

TEST(NongriddedTables, TheDescriptorForbidsThemOrAsksForOne) {
  ColumnPage receipt;
  EXPECT_THAT(type_receipt(receipt).found(text_only_page), ::testing::Not(::testing::HasSubstr("{")));

  ColumnPage names;
  names.zone(0, 0, {u"Adams", u"Baker"}).zone(20, 0, {u"Clark", u"Davis"});
  EXPECT_EQ(names.found({.tables = PageDescriptor::Expect::one}), "{Adams|Clark/Baker|Davis}");
}

TEST(NongriddedTables, HeadingsAboveAGridAreOneRow) {
  ColumnPage typed;
  typed.zone(0, 0, {u"Goods"}).zone(11, 0, {u"Tons"}).zone(21, 0, {u"Price"});
  typed.zone(0, 1, {u"tea        310       4.20", u"rye         44       1.75"}, ZONETYPE::table);
  ASSERT_EQ(TableParse(typed.page, false), RECERR::ok);
  EXPECT_EQ(typed.found(), "{Goods|Tons|Price}{tea|310|4.20/rye|44|1.75}");
}

TEST(NongriddedTables, LabelsOutsideAGridOfBoxesJoinItsRows) {
  const std::pair<Lines, std::string> cases[] = {
      {{u"Sales abroad", u"Wages paid", u"Rent"}, "{Sales abroad|11|3702/Wages paid|12|4936/Rent|13|6170}"},
      {{u"Sales abroad"}, "[Sales abroad]{11|3702/12|4936/13|6170}"},
  };
  for (const auto& [labels, expected] : cases) {
    ColumnPage form;
    form.zone(0, 0, labels).zone(20, 0, {u"11   3702", u"12   4936", u"13   6170"}, ZONETYPE::table);
    form.add_page_line({570, 60}, {570, 210});
    for (const int row : {1, 2}) form.add_page_line({500, 60 + 50 * row}, {680, 60 + 50 * row});
    ASSERT_EQ(TableParse(form.page, false), RECERR::ok);
    EXPECT_EQ(form.found(), expected);
  }
}

TEST(TableParsing, AHeadingThatLostItsRuleIsStillARowOfItsOwn) {
  ColumnPage typed;
  typed.zone(0, 0, {u"Goods      Tons", u"tea        310"}, ZONETYPE::table);
  typed.add_page_line({260, 60}, {260, 160});
  ASSERT_EQ(TableParse(typed.page, false), RECERR::ok);
  EXPECT_EQ(typed.layout(), "{Goods|Tons/tea|310}");
}

TEST(TableParsing, TheBoxesOfAFormKeepTheirLabelsWithTheirValues) {
  ColumnPage typed;
  typed.zone(0, 0,
             {u"Name       Month", u"Ann        March", u"Dept       Cost", u"Sales      4410", u"Train      Hotel",
              u"84.60      112.00"},
             ZONETYPE::table);
  typed.add_page_line({260, 60}, {260, 360});
  for (const int row : {1, 3}) typed.rule_under(row);
  ASSERT_EQ(TableParse(typed.page, false), RECERR::ok);
  EXPECT_EQ(typed.layout(), "{Name Ann|Month March/Dept Sales|Cost 4410/Train 84.60|Hotel 112.00}");
}

TEST(TableParsing, RowsBelowARuledHeadingAreCutAtItsColumns) {
  ColumnPage typed;
  typed.zone(
      0, 0,
      {u"Country   Home    Away", u"Austria   86.2    13.8", u"Belgium   0       100.0", u"Cyprus    81.0    3.8"},
      ZONETYPE::table);
  for (const int x : {260, 420}) typed.add_page_line({x, 60}, {x, 110});
  for (const int row : {0, 1, 2}) typed.rule_under(row);
  ASSERT_EQ(TableParse(typed.page, false), RECERR::ok);
  EXPECT_EQ(typed.layout(), "{Country|Home|Away/Austria|86.2|13.8/Belgium|0|100.0/Cyprus|81.0|3.8}");
}

TEST(TableParsing, TheColumnsBesideARuledOneAreCutAtTheirGapsBelowAHeadingThatSpansThem) {
  ColumnPage typed;
  typed.zone(0, 0,
             {u"Age           People in all the land", u"          Share       Adults      Total",
              u"0 to 1    0.0156                  3533", u"1 to 2    0.0287                  6493",
              u"2 to 4    0.0419                  9483", u"20 up     0.1803      0.2650      4083"},
             ZONETYPE::table);
  typed.add_page_line({260, 60}, {260, 360});
  typed.rule_under(1);
  ASSERT_EQ(TableParse(typed.page, false), RECERR::ok);
  EXPECT_EQ(
      typed.layout(),
      "{Age|People in all the land|Share|Adults|Total/0 to 1|0.0156||3533/1 to 2|0.0287||6493/2 to 4|0.0419||9483/"
      "20 up|0.1803|0.2650|4083}");
}

TEST(TableParsing, RowsStayLevelWhereTheRuleUnderTheHeadingEndsWithinTheTable) {
  ColumnPage typed;
  typed.zone(0, 0,
             {u"Day       Time      Paper     Room", u"Mon       9:30      Music     Hall",
              u"Tue       8:45      Maths     Attic", u"Wed       9:15      Greek     Study"},
             ZONETYPE::table);
  for (LETTER& letter : typed.page.GetText()) {
    const tagRECT box = letter.rect();
    if (box.left > 500) letter.set_rect({box.left, box.top, box.right, box.bottom + 8});  // as a "p" hangs down
  }
  for (const int x : {260, 460, 660}) typed.add_page_line({x, 60}, {x, 260});
  typed.add_page_line({90, 110}, {460, 110});
  ASSERT_EQ(TableParse(typed.page, false), RECERR::ok);
  EXPECT_EQ(typed.layout(), "{Day|Time|Paper|Room/Mon|9:30|Music|Hall/Tue|8:45|Maths|Attic/Wed|9:15|Greek|Study}");
  std::set<int> tops;
  for (const CELL_INFO& cell : typed.page.OCRZone(0).table->cells()) tops.insert(cell.rect.top);
  EXPECT_EQ(tops.size(), 4);
}

TEST(TableParsing, RowsStayApartBelowALargeTitleInTheirTable) {
  ColumnPage typed;
  typed.zone(0, 0, {u"Lunch", u"Soup      small     4.50", u"Fish      large     9.80", u"Stew      large     8.75"},
             ZONETYPE::table);
  for (LETTER& letter : typed.page.GetText().first(5)) letter.size = 4 * test::TypedPage::letter_size;
  typed.add_page_line({90, 110}, {660, 110});
  for (const int x : {260, 460}) typed.add_page_line({x, 110}, {x, 260});
  ASSERT_EQ(TableParse(typed.page, false), RECERR::ok);
  EXPECT_THAT(typed.layout(), testing::EndsWith("/Soup|small|4.50/Fish|large|9.80/Stew|large|8.75}"));
}

// Two lines beside two rows may be one label that wraps.
TEST(TableParsing, LabelsBeforeTheOnlyRuleStandBesideTheirRows) {
  ColumnPage typed;
  typed.zone(0, 0,
             {u"Group     Mean     Share    Sum", u"Ann       1.30     1.56     1.84",
              u"Joe       1.18     1.50     1.67", u"Eve       1.08     1.34     1.60"},
             ZONETYPE::table);
  typed.add_page_line({260, 60}, {260, 260});
  typed.rule_under(0);
  ASSERT_EQ(TableParse(typed.page, false), RECERR::ok);
  EXPECT_EQ(typed.layout(), "{Group|Mean|Share|Sum/Ann|1.30|1.56|1.84/Joe|1.18|1.50|1.67/Eve|1.08|1.34|1.60}");
}

TEST(TableParsing, WhatIsLeftWhereRulesCrossIsNoFullStop) {
  ColumnPage typed;
  typed.zone(0, 0, {u"Name    Cost", u"Ann     4410", u"Joe     3.50"}, ZONETYPE::table);
  typed.type(239, 112, u".");
  typed.add_page_line({240, 60}, {240, 210});
  for (const int row : {0, 1}) typed.rule_under(row);
  ASSERT_EQ(TableParse(typed.page, false), RECERR::ok);
  EXPECT_EQ(typed.layout(), "{Name|Cost/Ann|4410/Joe|3.50}");
}

TEST(TableParsing, ANameBesideSeveralRowsIsOneCell) {
  ColumnPage typed;
  typed.zone(0, 0, {u"          Low    5%    8%", u"Fuel      High   15%   9%", u"          Top    20%   11%"},
             ZONETYPE::table);
  for (const int x : {260, 400, 520}) typed.add_page_line({x, 60}, {x, 210});
  ASSERT_EQ(TableParse(typed.page, false), RECERR::ok);
  EXPECT_EQ(typed.layout(), "{Fuel|Low|5%|8%|High|15%|9%|Top|20%|11%}");
}

// Only the columns are ruled.
TEST(TableParsing, TheRowsWithinRuledCellsAreThoseThatAllColumnsAgreeOn) {
  const struct {
    const char* what;
    Lines lines;
    std::string expected;
    std::vector<int> ruled_lines = {};  // those with a rule below
  } cases[] = {
      {"words alone",
       {u"file              binary          What is to be read",
        u"schema            object          Shape of the answer"},
       "{file|binary|What is to be read/schema|object|Shape of the answer}"},
      {"entries that wrap",
       {u"Mend the pump     Ann Hill        The seal leaks, so it has",
        u"in the cellar                     to be replaced on Friday", u"Paint the gate    Joe Reed        Green"},
       "{Mend the pump in the cellar|Ann Hill|The seal leaks, so it has to be replaced on Friday/"
       "Paint the gate|Joe Reed|Green}"},
      {"one row",
       {u"Mend the pump     Ann Hill        The seal leaks, so it has",
        u"                                  to be replaced on Friday"},
       "{Mend the pump|Ann Hill|The seal leaks, so it has to be replaced on Friday}"},
      {"a name beside its rows, of which one lacks a figure",
       {u"                  2021            1,204", u"North             2022",
        u"                  2023            1,318"},
       "{North|2021|1,204|2022||2023|1,318}"},
      {"names at the first rows of their groups",
       {u"North             2021            1,204", u"                  2022            1,207",
        u"South             2021            1,318", u"                  2022            1,320"},
       "{North|2021|1,204/|2022|1,207/South|2021|1,318/|2022|1,320}"},
      {"labels of which the first two lack a figure",
       {u"Hill farm         1,181", u"Station           7,343", u"Lower valley      938             4,075",
        u"East              7,536           2,701", u"West              9,335           3,972"},
       "{Hill farm|1,181|/Station|7,343|/Lower valley|938|4,075/East|7,536|2,701/West|9,335|3,972}"},
      {"a heading above its group",
       {u"Abroad", u"Tea               2021            1,204", u"Rye               2021            1,318"},
       "{Abroad||/Tea|2021|1,204/Rye|2021|1,318}"},
      {"items above the rule of their total",
       {u"Rent              Flat 2          613.29", u"Water             Flat 2          89.24",
        u"Total             May             702.53"},
       "{Rent|Flat 2|613.29/Water|Flat 2|89.24/Total|May|702.53}",
       {1}},
      {"marks in a plan",
       {u"Clear up          X", u"Strip             X", u"Paint             X               X",
        u"Slates                            X", u"Move in                           X"},
       "{Clear up|X|/Strip|X|/Paint|X|X/Slates||X/Move in||X}"},
      {"cells of which many are blank",
       {u"Anna Hill         117 11          calls back", u"John Price                        on leave",
        u"Ida Frost         117 40", u"Tom Lee                           ill"},
       "{Anna Hill|117 11|calls back/John Price||on leave/Ida Frost|117 40|/Tom Lee||ill}"},
      {"one remark on nine dishes",
       {u"Tomato soup       Vegan", u"Roast chicken", u"Fish pie", u"Green salad", u"Lentil stew", u"Apple crumble",
        u"Cheese board", u"Lemon tart", u"Onion tart"},
       "{Tomato soup|Vegan/Roast chicken|/Fish pie|/Green salad|/Lentil stew|/Apple crumble|/Cheese board|/"
       "Lemon tart|/Onion tart|}"},
      {"notes on two days of nine",
       {u"1 May             08:30", u"2 May             08:30", u"3 May             08:30           Worked late",
        u"                                  to do a full count", u"4 May             08:30", u"5 May             08:30",
        u"6 May             08:30", u"7 May             08:30           Worked late",
        u"                                  to lock up", u"8 May             08:30", u"9 May             08:30"},
       "{1 May|08:30|/2 May|08:30|/3 May|08:30|Worked late to do a full count/4 May|08:30|/5 May|08:30|/6 May|08:30|/"
       "7 May|08:30|Worked late to lock up/8 May|08:30|/9 May|08:30|}"},
      {"figures beside the middle of addresses",
       {u"Anna Hill", u"Mill Lane 5       117 11          1999", u"Leeds", u"", u"John Price",
        u"High Street 12    204 17          2003", u"York"},
       "{Anna Hill Mill Lane 5 Leeds|117 11|1999/John Price High Street 12 York|204 17|2003}"},
      {"headings of two lines",
       {u"Total Cost        Indirect        Total Direct", u"All Funds         Costs Costs of  Program",
        u"1,204             318             886"},
       "{Total Cost All Funds|Indirect Costs Costs of|Total Direct Program/1,204|318|886}",
       {1}},
      {"lists that run on beside each other",
       {u"- The bus stops   - Costs more", u"at the door", u"- No tolls        than before",
        u"- Quiet           - No parking"},
       "{- The bus stops at the door - No tolls - Quiet|- Costs more than before - No parking}"},
      {"lessons with their teachers",
       {u"Maths             Music           Art", u"Ms Wood           Mr Hill         Mr Lee",
        u"Art               Maths           Sport", u"Mr Lee            Ms Wood         Ms Frost",
        u"Sport             Latin           Music", u"Ms Frost          Mr Reed         Mr Hill"},
       "{Maths Ms Wood|Music Mr Hill|Art Mr Lee/Art Mr Lee|Maths Ms Wood|Sport Ms Frost/"
       "Sport Ms Frost|Latin Mr Reed|Music Mr Hill}",
       {1, 3}},
      {"the dishes of three days",
       {u"Monday            Tuesday         Wednesday", u"Soup of leeks     Grated carrots  Salad",
        u"Fried fish        Lasagne         Roast beef", u"Chips             Mash            Green beans",
        u"Cheese            Apple           Ice"},
       "{Monday|Tuesday|Wednesday/Soup of leeks|Grated carrots|Salad/Fried fish|Lasagne|Roast beef/"
       "Chips|Mash|Green beans/Cheese|Apple|Ice}",
       {0}},
      {"groups of rows with blanks",
       {u"Place             Date            State", u"Bridge            21.2.2026       open",
        u"                  08/09/2015      yes", u"Station           11/08/1965      no",
        u"                  20/02/1966      open"},
       "{Place|Date|State/Bridge|21.2.2026|open/|08/09/2015|yes/Station|11/08/1965|no/|20/02/1966|open}",
       {0, 2}},
      {"people of whom each keeps the number beside the name",
       {u"Contact           Phone           Sum", u"Tom Hill          4417            613.29",
        u"Eve Price         4418", u"Ann Wood          4410            89.24"},
       "{Contact|Phone|Sum/Tom Hill|4417|613.29/Eve Price|4418|/Ann Wood|4410|89.24}",
       {0, 2}},
      {"people, where some rows are for all",
       {u"Holidays          Dixon           3 May", u"Heating           all",
        u"Summer party      Ann, Joe        5 June", u"Fire drill        all"},
       "{Holidays|Dixon|3 May/Heating|all|/Summer party|Ann, Joe|5 June/Fire drill|all|}"},
      {"numbered items, some for all people",
       {u"1                 Ann, Joe, Eve   3 May", u"2                 all",
        u"3                 Ann, Tom, Eve   5 June", u"4                 all"},
       "{1|Ann, Joe, Eve|3 May/2|all|/3|Ann, Tom, Eve|5 June/4|all|}"},
      {"entries that all break early in wide cells",
       {u"Quiet at          for all           then go", u"night             to sleep          out"},
       "{Quiet at night|for all to sleep|then go out}"},
      {"two drivers and their insurers",
       {u"Driver A          Driver B", u"Jane Dunn         Ian Cole", u"4 Mill Row        7 Park Lane",
        u"Derby             Hull", u"555018            555042", u"Insurer           Insurer",
        u"Dale Mutual       Hill Motor", u"No. 4417          No. 8120"},
       "{Driver A Jane Dunn 4 Mill Row Derby 555018|Driver B Ian Cole 7 Park Lane Hull 555042/"
       "Insurer Dale Mutual No. 4417|Insurer Hill Motor No. 8120}",
       {4}},
      {"sums below the items of a bill",
       {u"Wall lamp         2               704.99", u"Copper cable      35              74.70",
        u"                  Net             779.69", u"                  Tax             148.14"},
       "{Wall lamp|2|704.99/Copper cable|35|74.70/|Net|779.69/|Tax|148.14}"},
      {"an amount to be taken off",
       {u"Pay               Hill Farm       613.29", u"less tax                          70.00",
        u"Rent              Mill Lane       543.20"},
       "{Pay|Hill Farm|613.29/less tax||70.00/Rent|Mill Lane|543.20}"},
      {"dishes with two prices each",
       {u"Soup of the day   Small           4.50", u"with fresh bread  Large           6.50",
        u"Stew of lentils   Small           7.20", u"and white beans   Large           9.80"},
       "{Soup of the day with fresh bread|Small Large|4.50 6.50/Stew of lentils and white beans|Small Large|7.20 9.80}",
       {1}},
  };
  for (const auto& [what, lines, expected, ruled_lines] : cases) {
    ColumnPage typed;
    typed.zone(0, 0, lines, ZONETYPE::table);
    for (const int x : {440, 760}) typed.add_page_line({x, 60}, {x, 60 + 50 * static_cast<int>(lines.size())});
    for (const int line : ruled_lines) typed.rule_under(line);
    ASSERT_EQ(TableParse(typed.page, false), RECERR::ok);
    EXPECT_EQ(typed.layout(), expected) << what;
  }
}

TEST(TableParsing, TheTotalOfABillIsNoFurtherLineOfItsLastItem) {
  ColumnPage bill;
  bill.zone(0, 0,
            {u"1    Lamp      4    22.78     91.12", u"2    Desk      2    35.00     70.00",
             u"3    Vase      6    10.25     61.50", u"                    Total     222.62"},
            ZONETYPE::table);
  for (const int x : {180, 380, 480, 680}) bill.add_page_line({x, 60}, {x, 260});
  ASSERT_EQ(TableParse(bill.page, false), RECERR::ok);
  EXPECT_EQ(bill.layout(), "{1|Lamp|4|22.78|91.12/2|Desk|2|35.00|70.00/3|Vase|6|10.25|61.50/|||Total|222.62}");
}

TEST(TableParsing, TheCentredNamesOfGroupsAreNoLinesOfTheEntriesBelowThem) {
  ColumnPage results;
  results.zone(0, 0,
               {u"                  Relay", u"Anna Hill         Blue House      10.98 s",
                u"Tom Lee           Red House       11.35 s", u"                  Darts",
                u"Eve Price         Red House       12.69 s", u"Joe Wood          Blue House      19.31 s"},
               ZONETYPE::table);
  for (LETTER& letter : results.page.GetText())
    letter.style.set(LetterStyle::bold, letter.baseline == 100 || letter.baseline == 250);
  for (const int x : {440, 760}) results.add_page_line({x, 60}, {x, 360});
  ASSERT_EQ(TableParse(results.page, false), RECERR::ok);
  EXPECT_EQ(results.layout(),
            "{|Relay|/Anna Hill|Blue House|10.98 s/Tom Lee|Red House|11.35 s/|Darts|/Eve Price|Red House|12.69 s/"
            "Joe Wood|Blue House|19.31 s}");
}

TEST(TableParsing, AnEntryOfTwoLinesIsOneRowWhereRowsStandClose) {
  ColumnPage plans;
  plans.lines(100, {{100, u"Users             Yes             Yes"},
                    {170, u"Backup            Yes             No"},
                    {240, u"Help, Monday to   No              Yes"},
                    {290, u"Friday by phone"},
                    {360, u"Storage           No              Yes"},
                    {430, u"Training          Yes             Yes"}});
  plans.page.OCRZone(0).type = ZONETYPE::table;
  for (const int x : {440, 760}) plans.add_page_line({x, 60}, {x, 480});
  ASSERT_EQ(TableParse(plans.page, false), RECERR::ok);
  EXPECT_EQ(plans.layout(),
            "{Users|Yes|Yes/Backup|Yes|No/Help, Monday to Friday by phone|No|Yes/Storage|No|Yes/Training|Yes|Yes}");
}

// Only the boxes at the right are ruled. The number of box 9 stands below a shaded one.
TEST(TableParsing, LabelsBesideTheBoxesOfAFormAreInTheirRowsAndMergedCellsStayWhole) {
  const struct {
    Lines lines;
    std::vector<int> ruled_rows;
    std::string expected;
  } cases[] = {
      {{u"Fish    7   Tons landed here      7     25", u"Add     8   Fees paid earlier     8     40",
        u"slips   9   Sum of both lines     9     65"},
       {1, 2},
       "{Fish Add slips|7 Tons landed here|7|25|8 Fees paid earlier|8|40|9 Sum of both lines|9|65}"},
      {{u"        7   Tons landed here", u"        8   Fees paid earlier     8     40",
        u"        9   Sum of both lines     9     65"},
       {2},
       "{7 Tons landed here||/8 Fees paid earlier|8|40/9 Sum of both lines|9|65}"},
      {{u"What we have sold this year       A     25", u"What we have paid to others       B     40",
        u"What is left of all our money     C     65"},
       {1, 2},
       "{What we have sold this year|A|25/What we have paid to others|B|40/What is left of all our money|C|65}"},
      {{u"The gates are locked at dusk,     Mon   25", u"but those who have a key can      Tue   40",
        u"still come in by the old door     Wed   65"},
       {1, 2},
       "{The gates are locked at dusk, but those who have a key can still come in by the old door|Mon|25|Tue|40|"
       "Wed|65}"},
      {{u"Joan Carter and Sons Ltd          Date  25", u"12 Mill Way, High Bridge          Terms 40",
        u"Ely, CB7 4AB, Great Britain       Agent 65"},
       {1, 2},
       "{Joan Carter and Sons Ltd 12 Mill Way, High Bridge Ely, CB7 4AB, Great Britain|Date|25|Terms|40|Agent|65}"},
      {{u"Joan Carter                       Mon   25", u"12 Mill Way                       Tue   40",
        u"Ely                               Wed   65"},
       {1, 2},
       "{Joan Carter 12 Mill Way Ely|Mon|25|Tue|40|Wed|65}"},
  };
  for (const auto& [lines, ruled_rows, expected] : cases) {
    ColumnPage typed;
    typed.zone(0, 0, lines, ZONETYPE::table);
    for (const int x : {760, 880}) typed.add_page_line({x, 60}, {x, 210});
    for (const int row : ruled_rows) typed.add_page_line({760, 60 + 50 * row}, {960, 60 + 50 * row});
    ASSERT_EQ(TableParse(typed.page, false), RECERR::ok);
    EXPECT_EQ(typed.layout(), expected);
  }
}

TEST(TableParsing, LabelsKeepTheirFiguresWhereTheRulesCoverTheFiguresAlone) {
  ColumnPage estimate;
  estimate.zone(0, 0,
                {u"              Cost", u"Parts         2100", u"Labour         300", u"Paint          225",
                 u"Total         2625"},
                ZONETYPE::table);
  estimate.add_page_line({360, 60}, {360, 310});
  for (const int y : {110, 260}) estimate.add_page_line({360, y}, {460, y});
  ASSERT_EQ(TableParse(estimate.page, false), RECERR::ok);
  EXPECT_EQ(estimate.layout(), "{|Cost/Parts|2100/Labour|300/Paint|225/Total|2625}");
}

TEST(TableParsing, WhiteGapsMakeCellsUnlessOnlyGridsAreWanted) {
  const struct {
    bool column_rule;
    bool grids_only;
    int splitters;
    std::string expected;
  } cases[] = {
      {false, false, 1, "{tea|3.10/bread|2.45}"}, {true, false, 1, "{tea|3.10/bread|2.45}"},
      {false, true, 1, "{tea 3.10 bread 2.45}"},  {true, true, 1, "{tea bread|3.10 2.45}"},
      {true, false, 0, "{tea bread|3.10 2.45}"},
  };
  for (const auto& [column_rule, grids_only, splitters, expected] : cases) {
    const SettingsScope scope{{sts_DecompTableNGSplitters, splitters}};
    ColumnPage typed;
    typed.zone(0, 0, {u"tea        3.10", u"bread      2.45"}, ZONETYPE::table);
    if (column_rule) typed.add_page_line({260, 60}, {260, 160});
    ASSERT_EQ(TableParse(typed.page, grids_only), RECERR::ok);
    EXPECT_EQ(typed.layout(), expected);
  }
}

}  // namespace
}  // namespace zelk
