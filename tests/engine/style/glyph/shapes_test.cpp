/*
 * Renders text in known fonts, cuts out single letters and checks what the shape handlers say
 * about serifs, slant and cursive forms. A specimen owns the rendered page and its packed bits and
 * offers letters by their index in the text. Letters reach the handlers either through the full
 * classifier or by cutting a glyph, setting up its context and calling a handler directly. The
 * second path allows a letter to be passed to the wrong handler, and damaged glyphs to all of
 * them.
 */
#include <gmock/gmock.h>

#include <random>
#include <string>
#include <vector>

#include "engine/style/shapes/dispatch.h"
#include "engine/style/shapes/handlers.h"
#include "engine/style/shapes/letter_classifier.h"
#include "tests/support/rendered_text.h"

namespace zelk::style {
namespace {

constexpr char sans_italic[] = "LiberationSans-Italic";
constexpr char geometric_sans[] = "URWGothic-Book";
constexpr std::string_view judged_characters = "2$4ABDEFHKLMN5RTbCcdefhijk1Ilmn0OoPpqrSstUuWwYy";

// Characters set well apart on a page of their own.
class Specimen {
 public:
  // The bits are packed from page_.ink, so page_ has to be declared, and thereby built, before
  // packed_. The text is kept as a view and must outlive the specimen. The wide tracking keeps
  // neighbours out of a letter's box.
  Specimen(std::string_view text, const char* font, float points = 11)
      : text_(text),
        page_(test::render_line(std::u16string(text.begin(), text.end()),
                                {.font = font, .points = points, .tracking = 0.4f})),
        packed_(training::pack(page_.ink)) {}

  // The result points into packed_ and is valid as long as the specimen lives.
  PageBits bits() const { return {packed_.bytes.data(), packed_.bytes_per_line, page_.ink.width, page_.ink.height}; }
  // One character is taken to make one glyph, so the same index serves the text and the page.
  LetterCut letter(int index) const {
    const tagRECT box = page_.glyphs.at(index).box;
    return {ravlin(text_[index]), box.left, box.top, box.width(), box.height()};
  }

  // Letters are collected in text order: the result equals the text if all pass and is empty if
  // none do, and a failed comparison shows which letters differ.
  template <class Test>
  std::string letters_that(Test test) const {
    std::string found;
    for (int index = 0; index < std::ssize(text_); ++index)
      if (test(classify_letter_shape(letter(index), bits()))) found += text_[index];
    return found;
  }

 private:
  std::string_view text_;
  test::RenderedPage page_;
  training::PackedBitmap packed_;
};

bool shows_serifs(const LetterShape& shape) { return shape.serif; }
bool shows_no_serifs(const LetterShape& shape) { return shape.sans_serif; }
bool is_cursive(const LetterShape& shape) { return shape.cursive_form; }
// Class 0 satisfies neither this test nor leans(), so a letter without a slant result counts for
// neither.
bool stands_upright(const LetterShape& shape) { return shape.slant_class == 1 || shape.slant_class == 2; }
bool leans(const LetterShape& shape) { return shape.slant_class >= 3; }
bool has_measure(const LetterShape& shape) { return shape.measure != 0; }

TEST(ShapeHandlers, EachShowsWhatItsLetterCanShow) {
  // A case claims something for its listed letters alone. The 't' is absent from the bold sans
  // list and is checked in another face.
  const struct {
    const char* font;
    std::string_view letters;
    bool (*test)(const LetterShape&);
  } cases[] = {
      {test::book_face, "24ADEFHKLRTCdfhik1IlmnPprUuWwYy", shows_serifs},
      {test::sans_bold, "BDEFHKLMNRfhkIlnPpUu", shows_no_serifs},
      {geometric_sans, "t", shows_no_serifs},
      {test::serif, "$BDEFHKLMNRTbCdhijk1Iln0OoPpq", stands_upright},
      {test::sans_bold, "$BDEFHKLMNRTbCcdfhijk1Iln0OoPpq", stands_upright},
      {test::serif_italic, "$BDEFHKLMNRTbCcdefhijk1Iln0OoPpqS", leans},
      {sans_italic, "$BDEFHKLMNRTbCcdefhijk1Iln0OoPpqSs", leans},
      {test::serif_italic, "efhl", is_cursive},
      {test::serif, "5CceSs1Il", has_measure},
  };
  for (const auto& [font, letters, test] : cases)
    EXPECT_EQ(Specimen(letters, font).letters_that(test), letters) << font;
}

TEST(ShapeHandlers, NoneShowsWhatIsNotThere) {
  // Both faces are upright, so besides the wrong serif verdict, any lean or cursive form would be
  // a false finding.
  const Specimen serif(judged_characters, test::book_face), sans(judged_characters, "NimbusSans-Regular");
  EXPECT_EQ(serif.letters_that(shows_no_serifs), "");
  EXPECT_EQ(sans.letters_that(shows_serifs), "");
  for (const Specimen* upright : {&serif, &sans}) {
    EXPECT_EQ(upright->letters_that(leans), "");
    EXPECT_EQ(upright->letters_that(is_cursive), "");
  }
}

TEST(ShapeHandlers, RejectALetterThatWasMisread) {
  const Specimen specimen("oZhxNSoX", test::sans);
  // The two strings pair up by index: the drawn 'o' is read as 'A', 'Z' as 'B', and so on. A
  // handler rejects by returning an empty verdict.
  const std::string_view read_as = "ABdehlPU";
  for (int index = 0; index < std::ssize(read_as); ++index) {
    const auto glyph = cut_letter_glyph(specimen.letter(index), specimen.bits());
    EXPECT_FALSE(shape_handler_for(ravlin(read_as[index]))(glyph_pair_setup(*glyph, {5000, 5000}))) << read_as[index];
  }
}

// Under the sanitizers this also checks every index that a handler uses.
TEST(ShapeHandlers, SurviveDamagedAndDegenerateGlyphs) {
  std::vector<ShapeHandler> handlers{shape_extra_a, shape_extra_b};
  for (const char character : judged_characters) handlers.push_back(shape_handler_for(ravlin(character)));
  // The fixed seed repeats the same sequence, so a failing round can be reproduced.
  std::mt19937 random(1);
  const auto below = [&](int limit) { return static_cast<int>(random() % limit); };
  const auto part_of = [&](const GlyphBitmap& glyph) {
    const int top = below(glyph.rows), left = below(glyph.width);
    // Bounds are inclusive. With 10 rows and top 7, bottom is 7 to 9, so a part has at least one
    // pixel and stays inside the glyph.
    return GlyphRect{top, left, top + below(glyph.rows - top), left + below(glyph.width - left)};
  };

  const Specimen specimen(judged_characters, test::serif_italic);
  for (int round = 0; round < 1500; ++round) {
    GlyphBitmap glyph = *cut_letter_glyph(specimen.letter(below(judged_characters.size())), specimen.bits());
    // Up to three rectangles are inked or erased, which can split strokes, fill counters or blank
    // a region.
    for (int blots = below(4); blots > 0; --blots) {
      const GlyphRect blot = part_of(glyph);
      const auto paint = below(2) ? bits_set : bits_clear;
      for (int y = blot.top; y <= blot.bottom; ++y) paint(glyph.row(y), blot.left, blot.right - blot.left + 1);
    }
    // In rounds 0, 3, 6 and so on just a random part of the glyph is used, possibly a single
    // pixel.
    const LetterShapeContext shape =
        glyph_pair_setup(round % 3 ? glyph : glyph_crop(glyph, part_of(glyph)), {5000, 5000});
    for (const ShapeHandler handler : handlers) {
      const Verdict verdict = handler(shape);
      // Giving no verdict is fine for such input; a slant, if given, must lie within 180 degrees
      // either way.
      ASSERT_TRUE(!verdict || std::abs(verdict->slant.value_or(0)) <= 180);
    }
  }
}

TEST(LetterClassifier, HalvesLargeLettersAndStillReadsThem) {
  for (const auto& [points, halvings] : {std::pair(30.f, 1), {90.f, 2}}) {
    const Specimen specimen("EHn", test::serif, points);
    // Large letters are halved before they are judged, once at 30 points and twice at 90, and the
    // serifs must survive that.
    EXPECT_EQ(cut_letter_glyph(specimen.letter(0), specimen.bits())->scale_shift, halvings);
    EXPECT_EQ(specimen.letters_that(shows_serifs), "EHn");
  }
}

TEST(LetterClassifier, TheRecognisersFaceStandsOnlyWhereTheShapeSaysNothing) {
  const Specimen specimen("Ea", test::sans);
  const auto style_byte = [&](int index, int extra_height = 0) {
    LetterCut letter = specimen.letter(index);
    // Both claims are set so that it shows whether they are kept or replaced. For 'E' the shape
    // has its own finding; 'a' is not among the judged characters, so the claim decides the byte.
    letter.serif = letter.sans_serif = true;
    letter.height += extra_height;
    return classify_letter_shape(letter, specimen.bits()).style_byte();
  };
  EXPECT_EQ(style_byte(0), 0x21);
  EXPECT_EQ(style_byte(1), 0x10);
  EXPECT_EQ(style_byte(1, 5000), 0) << "a box that leaves the page cannot be cut";
}

}  // namespace
}  // namespace zelk::style
