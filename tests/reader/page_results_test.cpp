#include "reader/page_results.h"

#include <gtest/gtest.h>

#include <nlohmann/json.hpp>

namespace zelk::reader {
namespace {

std::string page_text(const CPage& page) { return results_of(page, standard_dpi).text; }

void write(CPage& page, int zone, int cell, std::u16string_view text) {
  CLetterCont& letters = page.GetLetters();
  for (const char16_t code : text) {
    LETTER letter;
    letter.set_rect({10 * letters.size(), 20, 10 * letters.size() + 8, 40});
    letter.code = code;
    letter.zone = zone;
    letter.cell = cell;
    if (code == u'\n') {
      letters.AddLineEnd();
    } else if (code == u' ') {
      letters.AddSpace(letter.right(), 3, false);
    } else {
      letters.AddLetter(letter);
    }
  }
}

// Three columns; the heading spans the first two.
CZone table_zone() {
  std::vector<CELL_INFO> cells;
  for (const tagRECT& rect :
       {tagRECT{0, 0, 200, 50}, {200, 0, 300, 50}, {0, 50, 100, 100}, {100, 50, 200, 100}, {200, 50, 300, 100}}) {
    cells.emplace_back().rect = rect;
  }
  CZone zone(ZONETYPE::table, {100, 200, 400, 300});
  zone.table = CTable(cells);
  return zone;
}

TEST(PageText, SeparatesZonesAndPrintsTablesRowByRow) {
  CPage page;
  page.InsertOCRZone(-1, CZone(ZONETYPE::text, {0, 0, 400, 100}));
  page.InsertOCRZone(-1, CZone(ZONETYPE::graphic, {0, 100, 400, 200}));
  page.InsertOCRZone(-1, table_zone());
  write(page, 0, 0, u"Café au \nlait\n");
  write(page, 2, 0, u"Drink\n");
  write(page, 2, 1, u"Net\nprice\n");
  write(page, 2, 3, u"Tea\n");
  write(page, 2, 4, u"2\n");
  EXPECT_EQ(page_text(page), "Café au\nlait\n\nDrink\t\tNet price\n\tTea\t2\n");
  EXPECT_EQ(page_text(CPage()), "");

  CPage receipt;
  receipt.InsertOCRZone(-1, table_zone());
  write(receipt, 0, 0, u"Tea\n");
  write(receipt, 0, 2, u"Total 2.00\n");
  EXPECT_EQ(page_text(receipt), "Tea\t\t\nTotal 2.00\n");
}

TEST(PageJson, IsOneLineInThePixelsOfTheInput) {
  CPage page;
  page.SetOriginalFrame({190, 400}, {0.5, 0, 0, 0, 0.5, 0, 0, 0, 1});
  page.InsertOCRZone(-1, table_zone());
  page.InsertLine(-1, {20, 100, 300, 100, 4, LineStyle::dashed, black_colour, LineKind::plain, LineFlag::horizontal});
  write(page, 0, 0, u"\"");
  LETTER& letter = page.GetLetters().back();
  letter.error = 12 | LETTER::suspect_word_bit;
  letter.style = {LetterStyle::bold, LetterStyle::underlined, LetterStyle::upright};
  page.GetLetters().insertAltern(letter, u"''");

  const std::string line = to_json(results_of(page, 150));
  EXPECT_EQ(line.find('\n'), line.size() - 1);
  const auto json = nlohmann::json::parse(line);
  EXPECT_EQ(json["width"], 190);
  EXPECT_EQ(json["dpi"], 150);
  EXPECT_EQ(json["zones"][0]["type"], "table");
  EXPECT_EQ(json["zones"][0]["box"].dump(), "[50,100,190,150]");
  EXPECT_EQ(json["zones"][0]["cells"][3]["box"].dump(), "[100,125,150,150]");
  EXPECT_EQ(json["zones"][0]["cells"][0]["column_span"], 2);
  EXPECT_EQ(json["zones"][0]["cells"][4]["row"], 1);
  EXPECT_EQ(json["zones"][0]["cells"][4]["column"], 2);
  EXPECT_EQ(json["rules"].dump(), R"([{"box":[10,49,150,51],"style":"dashed"}])");
  EXPECT_EQ(json["letters"][0], nlohmann::json::parse(R"({"text": "\"", "box": [0, 10, 4, 20], "zone": 0, "cell": 0,
      "confidence": 88, "alternatives": ["''"], "style": ["bold", "underline"]})"));
}

}  // namespace
}  // namespace zelk::reader
