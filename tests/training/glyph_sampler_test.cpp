/*
 * Checks that drawn glyph samples are repeatable and tightly cropped, that their sublines match
 * the ink, and that the choice of fonts keeps its rules. The sampler is asked by index, and the
 * same index must give the same sample whatever was drawn before.
 */
#include "training/corpus/glyph_sampler.h"

#include <gmock/gmock.h>

#include <set>
#include <stdexcept>

#include "training/corpus/font_files.h"
#include "training/corpus/parallel.h"

namespace zelk::training {
namespace {

const std::vector<FontEntry> test_fonts{{"NimbusRoman-Regular", "Times"}, {"LiberationSans-Regular", "Sans"}};

TEST(GlyphSampler, SamplesAreTightAndDoNotDependOnThreads) {
  const GlyphSampler sampler({.fonts = test_fonts});
  // The kind follows from the index too, so the 500 samples hold 100 of each of the first five
  // kinds.
  const auto draw = [&](std::size_t index) { return sampler.sample(index, static_cast<SampleKind>(index % 5)).ink; };
  std::vector<Bitmap> drawn(500);
  // Each call writes only the element of its own index, so the threads need no lock. The same
  // samples are then drawn again on one thread for comparison.
  parallel_for(drawn.size(), 3, [&](std::size_t index) { drawn[index] = draw(index); });
  for (std::size_t index = 0; index < drawn.size(); ++index) {
    EXPECT_EQ(drawn[index], draw(index));
    EXPECT_EQ(ink_bounds(drawn[index]), (Rect{0, 0, drawn[index].width, drawn[index].height}));
  }
}

TEST(GlyphSampler, SublinesFollowTheRedrawnLetter) {
  // With no severity and no chopped letters, the ink keeps its full shape, so its edges can stand
  // for the sublines.
  const GlyphSampler sampler({.fonts = test_fonts, .severity = 0, .chopped_share = 0, .max_em = 50});
  for (int index = 0; index < 50; ++index) {
    const GlyphSample x = sampler.sample_of(u"x", index);
    // Sublines are measured from the top of the cropped ink: an x begins at its x-line and ends on
    // the baseline, while a p ends at the descender line.
    EXPECT_NEAR(x.sublines.x_line, 0, 2);
    EXPECT_NEAR(x.sublines.baseline, x.ink.height, 2);
    const GlyphSample p = sampler.sample_of(u"p", index);
    EXPECT_NEAR(p.sublines.descender_line, p.ink.height, 2);
  }
  EXPECT_THROW(sampler.sample_of(u"字", 0), std::runtime_error);
}

TEST(FontFiles, NoTestGetsAFontThatSomeDevelopersLack) {
  for (const char* name : {"XCharter-Roman", "DejaVuSans-Oblique"}) {
    EXPECT_THAT([&] { find_font_file(name); },
                testing::ThrowsMessage<std::runtime_error>(testing::HasSubstr("not every developer has")));
  }
}

TEST(FontCatalogue, NoHeldOutFamilyIsTrainedOn) {
  std::set<std::string> trained;
  for (const FontEntry& font : font_catalogue(FontSet::training)) trained.insert(font.family);
  // Families are compared rather than faces, so even another style of a trained family may not be
  // held out.
  for (const FontEntry& font : font_catalogue(FontSet::held_out)) EXPECT_FALSE(trained.contains(font.family));
}

}  // namespace
}  // namespace zelk::training
