#include <gtest/gtest.h>

#include "engine/recognition/classify/registry.h"
#include "host/services/files.h"
#include "tests/support/clump_line.h"
#include "tests/support/rendered_text.h"

namespace zelk::test {
namespace {

using enum CLASSIFIER_NAME;

constexpr LANGUAGES english[] = {LANGUAGES::english};

// The sublines are those of the line's first three letters, which must be "H", "x" and "p".
void set_sublines(ClumpLine& line) {
  const Sublines lines{line.clump(0).box.bottom, line.clump(1).box.top, line.clump(0).box.top,
                       line.clump(2).box.bottom};
  for (CLUMP& clump : line.clumps()) clump.set_sublines(lines);
}

std::u16string first_choices(ClumpLine& line, CLASSIFIER_NAME classifier) {
  std::u16string text;
  for (const CLUMP* clump : line.ink()) {
    if (const CLASS_CH* choice = clump->single_group()->first_choice_of(classifier)) text += choice->get_str();
  }
  return text;
}

TEST(TrainedClassifiers, CselAndPccReadAPrintedLine) {
  constexpr std::u16string_view text = u"HxpSphinxCowards,vow:47";
  CLASS_MGR registry;
  ASSERT_TRUE(registry.init(kRecGetDataPathU8().c_str(), 300, english));
  for (const char* font : {serif, sans}) {
    ClumpLine line(bilevel_pixels(render_line(text, {.font = font, .tracking = 0.15f})));
    set_sublines(line);
    for (CLUMP* clump : line.ink()) registry.main_classify_group(*clump->single_group(), 0, line.region());
    EXPECT_EQ(first_choices(line, CSEL), text) << font;
    EXPECT_EQ(first_choices(line, PCC), text) << font;
  }
  registry.shutdown();
  EXPECT_EQ(registry.get_classifier(CSEL), nullptr);
}

TEST(TrainedClassifiers, CselReadsAloneWhenPccHasNoData) {
  CLASS_MGR registry;
  ASSERT_TRUE(registry.init("/nonexistent/", 300, english));
  ClumpLine line(bilevel_pixels(render_line(u"Hxp", {.tracking = 0.15f})));
  set_sublines(line);
  for (CLUMP* clump : line.ink()) registry.pre_classify_group(*clump->single_group(), 0, line.region());
  EXPECT_EQ(first_choices(line, CSEL), u"Hxp");
  EXPECT_EQ(first_choices(line, PCC), u"");
  registry.shutdown();
}

}  // namespace
}  // namespace zelk::test
