#include "host/page/preparation/worn_type.h"

#include <gtest/gtest.h>

#include "host/image/components.h"
#include "host/image/text_measures.h"
#include "tests/support/rendered_text.h"

namespace zelk {
namespace {

bool is_clear(std::u16string_view text, const training::Degradation& degradation) {
  const test::RenderedPage line = test::render_line(text, {.font = test::book_face, .degradation = degradation});
  const CImage ink = *test::bilevel_pixels(line).get_cimage();
  return is_clear_print(ink, mark_boxes(Components(ink)), {LANGUAGES::english});
}

// Else a small label would be read as a receipt.
TEST(WornType, IsNotSeenInAFewLetters) {
  const training::Degradation worn_through{.blur = 1.2f, .grain = 0.2f, .patchiness = 0.4f, .hairline = 3};
  EXPECT_TRUE(is_clear(test::sample_text.substr(0, 150), {}));
  EXPECT_FALSE(is_clear(test::sample_text.substr(0, 150), worn_through));
  EXPECT_TRUE(is_clear(test::sample_text.substr(0, 20), worn_through));
}

}  // namespace
}  // namespace zelk
