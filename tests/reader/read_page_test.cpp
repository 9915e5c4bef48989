#include <gmock/gmock.h>

#include <algorithm>
#include <future>

#include "tests/support/rendered_text.h"
#include "training/corpus/alphabet.h"
#include "training/langpack/page_truth.h"
#include "zelk/reader.h"

namespace zelk::reader {
namespace {

Image image_of(const training::GreyImage& grey) {
  return Image::from_pixels({.bytes = grey.pixels, .width = grey.width, .height = grey.height});
}

Image image_saying(std::u16string_view text) { return image_of(test::render_line(text, {}).grey); }

TEST(ReadPage, TwoThreadsEachGetTheirOwnText) {
  const Image boats = image_saying(u"The boats came home");
  const Image storm = image_saying(u"before the storm");
  auto other = std::async(std::launch::async, [&] { return read_page(storm).text; });
  EXPECT_EQ(read_page(boats).text, "The boats came home\n");
  EXPECT_EQ(other.get(), "before the storm\n");
}

TEST(ReadPage, TheProgressFunctionCannotUpsetThePage) {
  const Image image = image_saying(u"The boats came home");
  Options options;
  options.progress = [&](Stage, int) {
    EXPECT_THROW(read_page(image), Error);
    EXPECT_THROW(release_data(), Error);
    return !available_languages().empty();
  };
  EXPECT_EQ(read_page(image, options).text, "The boats came home\n");
}

TEST(ReadPage, ACancelledPageLeavesNothingBehind) {
  const Image image = image_saying(u"The boats came home");
  Options options;
  for (const Stage last : {Stage::layout, Stage::reading}) {
    options.progress = [&](Stage stage, int) { return stage != last; };
    EXPECT_THROW(read_page(image, options), Cancelled);
  }
  options.progress = [](Stage, int) -> bool { throw std::logic_error("the caller's own"); };
  EXPECT_THROW(read_page(image, options), std::logic_error);
  release_data();
  std::vector<int> reading;
  options.progress = [&](Stage stage, int percent) {
    if (stage == Stage::reading) reading.push_back(percent);
    return true;
  };
  EXPECT_EQ(read_page(image, options).text, "The boats came home\n");
  EXPECT_TRUE(std::ranges::is_sorted(reading));
  EXPECT_GE(reading.back(), 99);
}

TEST(ReadPage, DropsSpecksButKeepsALoneLetter) {
  const test::RenderedPage page = test::render_page(
      u"I am told that the modern farmer pays 1,234.50 for 1 kg of seed, and that his cows stand behind a board which "
      u"says BEWARE OF COWS in large letters. They came from the northern counties in the summer of 1911.",
      {.width = 1800, .margin = 300, .specks = 150});
  const std::string text = read_page(image_of(page.grey)).text;
  EXPECT_THAT(text, testing::ContainsRegex("[ \n]a[ \n]"));
  // One speck lies on the baseline between two words.
  EXPECT_LE(training::edit_distance(training::to_utf16(text), page.text()), 3) << text;
}

// The first line of a text is the rightmost, but the first of several column headings the leftmost.
TEST(ReadPage, LinesThatReadDownwardsComeInOrder) {
  const std::u16string_view slip =
      u"Please return this slip with your payment\nto the office at 14 Mill Lane\nby the end of September";
  const training::GreyImage text = test::render_page(test::sample_text, {.width = 1700}).grey;
  const auto read_beside_text = [&](const training::GreyImage& lines) {
    training::GreyImage sheet = text;
    sheet.width = text.width + lines.height;
    sheet.height = std::max(text.height, lines.width);
    sheet.pixels.assign(static_cast<std::size_t>(sheet.width) * sheet.height, 255);
    for (int y = 0; y < text.height; ++y)
      std::copy_n(text.pixels.begin() + y * text.width, text.width, sheet.pixels.begin() + y * sheet.width);
    for (int y = 0; y < lines.height; ++y) {
      for (int x = 0; x < lines.width; ++x)
        sheet.pixels[x * sheet.width + sheet.width - 1 - y] = lines.pixels[y * lines.width + x];
    }
    return read_page(image_of(sheet)).text;
  };
  EXPECT_THAT(read_beside_text(test::render_page(slip, {}).grey),
              testing::ContainsRegex("return this slip.*\n+.*Mill Lane\n+.*September"));
  EXPECT_THAT(read_beside_text(test::render_page(u"February\nJanuary", {.leading = 2.5f}).grey),
              testing::ContainsRegex("January\n+February"));
}

// They are strokes like an "l", but lower.
TEST(ReadPage, CapitalIIsKnownByItsHeight) {
  const std::u16string_view text =
      u"The little mill will still fill till Lily, Bill, Phil and Nell tell Tim.\n"
      u"He is ill in April. If it is his, Ian will find it in his inn. The list is in it.\n"
      u"Mr. Hill, Mr. Reid and Dr. Bell live in Leeds. Iris is in Paris. If UID is IoT,";
  for (const char* font : {"LiberationSans-Regular", "LiberationSans-Bold"}) {
    const Image image = image_of(test::render_page(text, {.font = font, .points = 10}).grey);
    EXPECT_THAT(read_page(image).text, testing::HasSubstr("If UID is IoT,")) << font;
  }
}

TEST(ReadPage, ReadsNotesThatRunUpOrDownTheMargin) {
  for (const std::u16string_view text : {u"Printed in Market Street", u"Density"}) {
    const training::GreyImage note = test::render_line(text, {}).grey;
    for (const bool upwards : {true, false}) {
      training::GreyImage page = test::render_page(test::sample_text, {.width = 1800, .margin = 250}).grey;
      for (int y = 0; y < note.height; ++y) {
        for (int x = 0; x < note.width; ++x) {
          const int column = 60 + (upwards ? y : note.height - 1 - y);
          const int row = 300 + (upwards ? note.width - 1 - x : x);
          page.pixels[row * page.width + column] = note.pixels[y * note.width + x];
        }
      }
      const Page read = read_page(image_of(page));
      const auto zone = std::ranges::find(read.zones, upwards ? "left_text" : "right_text", &Zone::type);
      ASSERT_NE(zone, read.zones.end());
      EXPECT_EQ(training::to_utf16(zone->text), text);
      const auto in_note = [&](const Letter& letter) { return letter.zone == zone - read.zones.begin(); };
      const auto first = std::ranges::find_if(read.letters, in_note);
      ASSERT_NE(first, read.letters.end());
      EXPECT_LT(first->box.right, 250);
    }
  }
}

TEST(ReadPage, RefusesWhatCannotBeRead) {
  const std::vector<std::uint8_t> bytes(100, 255);
  EXPECT_THROW(Image::from_bytes(bytes), Error);
  EXPECT_THROW(Image::from_pixels({bytes, Pixels::Format::rgb, 10, 10}), Error);
  EXPECT_THROW(Image::from_pixels({bytes, Pixels::Format::grey, 10, 10, 11}), Error);
  EXPECT_THROW(Image::from_pixels({bytes, Pixels::Format::grey, 10, -1}), Error);

  const Image blank = Image::from_pixels({bytes, Pixels::Format::grey, 10, 10});
  EXPECT_EQ(read_page(blank).text, "");
  EXPECT_THROW(read_page(blank, {}, 1), Error);
  Options options;
  options.languages = {"xyz"};
  EXPECT_THROW(read_page(blank, options), Error);
}

}  // namespace
}  // namespace zelk::reader
