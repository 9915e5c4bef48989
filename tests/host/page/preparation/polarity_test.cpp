#include "host/page/preparation/polarity.h"

#include <gtest/gtest.h>

#include "tests/support/mock_text.h"

namespace zelk {
namespace {

// All that is light is the grain of the table beside it.
TEST(Polarity, ASheetInAShadowIsNoNegative) {
  for (const int ink : {10, 110}) {
    CImage photo({1200, 900}, {}, 8);
    photo.FillRect(nullptr, 110);
    test::draw_mock_text(photo, {60, 60, 760, 860}, {.ink = ink});
    test::draw_mock_text(photo, {860, 20, 1180, 880}, {.height = 14, .ink = 230});
    EXPECT_EQ(is_light_on_dark(photo), ink == 110) << ink;
  }
}

}  // namespace
}  // namespace zelk
