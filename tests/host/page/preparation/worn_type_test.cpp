#include "host/page/preparation/worn_type.h"

#include <gtest/gtest.h>

#include "host/image/components.h"
#include "host/image/text_measures.h"
#include "tests/support/rendered_text.h"

namespace zelk {
namespace {

Wear wear_of(std::u16string_view text, const training::Degradation& degradation) {
  const test::RenderedPage line = test::render_line(text, {.font = test::book_face, .degradation = degradation});
  const CImage ink = *test::bilevel_pixels(line).get_cimage();
  return wear_of_small_print(ink, mark_boxes(Components(ink)), {LANGUAGES::english});
}

TEST(WornType, ManyCommasAreNoPiecesOfLetters) {
  std::u16string figures;
  for (int i = 0; i < 30; ++i) figures += u"54,46 2,7 3,8 ";
  EXPECT_EQ(wear_of(figures, {}), Wear::some);
  const training::Degradation worn_through{.blur = 1.2f, .grain = 0.2f, .patchiness = 0.4f, .hairline = 3};
  EXPECT_EQ(wear_of(test::sample_text.substr(0, 150), worn_through), Wear::broken);
}

}  // namespace
}  // namespace zelk
