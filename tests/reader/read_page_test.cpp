#include <gmock/gmock.h>

#include <future>

#include "tests/support/rendered_text.h"
#include "zelk/reader.h"

namespace zelk::reader {
namespace {

Image image_saying(std::u16string_view text) {
  const training::GreyImage grey = test::render_line(text, {}).grey;
  return Image::from_pixels({.bytes = grey.pixels, .width = grey.width, .height = grey.height});
}

TEST(ReadPage, TwoThreadsEachGetTheirOwnText) {
  const Image boats = image_saying(u"The boats came home");
  const Image storm = image_saying(u"before the storm");
  auto other = std::async(std::launch::async, [&] { return read_page(storm).text; });
  EXPECT_EQ(read_page(boats).text, "The boats came home\n");
  EXPECT_EQ(other.get(), "before the storm\n");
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
  EXPECT_EQ(read_page(image).text, "The boats came home\n");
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
