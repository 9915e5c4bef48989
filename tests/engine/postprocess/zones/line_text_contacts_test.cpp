/*
 * Checks how the ends of page lines are classified by the text and lines near them, and the search
 * for a table zone at a point. Results come in the order in which the lines were added.
 */
#include "engine/postprocess/zones/line_text_contacts.h"

#include <gtest/gtest.h>

#include "engine/postprocess/zones/zone_search.h"
#include "tests/support/typed_page.h"

namespace zelk {
namespace {

TEST(LineTextContacts, TellJointsFromUnderlinesAndStrokes) {
  using enum LineContact;
  test::TypedPage typed;
  typed.type(100, 200, u"some words");
  typed.add_page_line({100, 205}, {600, 205});
  typed.add_page_line({100, 172}, {100, 200});  // a stem, to which the line above is not joined
  typed.add_page_line({50, 208}, {290, 208});
  // The line stops 3 short of the vertical one at 700 and still counts as joined.
  typed.add_page_line({100, 400}, {697, 400});
  typed.add_page_line({700, 300}, {700, 500});
  typed.add_page_line({100, 260}, {290, 260});
  const std::vector<LineContacts> expected{text_over_left, inside_text, text_over_right, joined_right, {}, {}};
  EXPECT_EQ(analyse_line_text_contacts(typed.page), expected);
}

TEST(ZoneSearch, FindsAPointInATableButNotInText) {
  test::TypedPage typed;
  typed.page.InsertOCRZone(-1, CZone(ZONETYPE::table, {10, 10, 50, 50}));
  // Left and top edges belong to the zone, right and bottom edges do not.
  EXPECT_TRUE(lies_in_table_zone(typed.page, {10, 49}));
  EXPECT_FALSE(lies_in_table_zone(typed.page, {50, 20}));
}

}  // namespace
}  // namespace zelk
