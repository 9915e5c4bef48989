#include "host/page/preparation/image_file.h"

#include <gmock/gmock.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <iterator>

#include "tests/support/mock_text.h"
#include "tests/support/tiff_file.h"

namespace zelk {
namespace {

using namespace std::string_literals;
using testing::HasSubstr;

class ImageFileTest : public testing::Test {
 protected:
  ~ImageFileTest() override { std::filesystem::remove(path_); }

  ImageFile open(const std::string& bytes) const {
    std::ofstream(path_, std::ios::binary) << bytes;
    return ImageFile(path_);
  }

  std::string png_of(const CImage& image) const {
    EXPECT_TRUE(image.Save(path_));
    std::ifstream file(path_, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
  }

  const std::string path_ = testing::TempDir() + "zelk_image_" + std::to_string(getpid());
};

// An uncompressed grey TIFF file with one row of four pixels for each page, whatever width it claims.
std::string tiff_of(const std::vector<std::uint32_t>& widths) {
  std::vector<test::TiffPage> pages;
  for (const std::uint32_t width : widths) pages.push_back({width, 1, std::vector<std::uint8_t>(4, 10 + pages.size())});
  return test::tiff_bytes(pages);
}

TEST_F(ImageFileTest, ReadsEveryDepthWithInkDark) {
  CImage drawn({70, 50}, {200, 200}, 1);
  test::draw_mock_text(drawn, drawn.bounds());
  for (const int depth : {1, 8, 24}) {
    CImage image;
    image.ConvertImageArea(drawn, depth);
    const CImage read = open(png_of(image)).read_page(0);
    EXPECT_EQ(read.resolution(), drawn.resolution());
    for (int x = 0; x < image.width(); ++x) ASSERT_EQ(read.GetPixel(x, 20), image.GetPixel(x, 20));
  }
  EXPECT_EQ(open("P1\n4 1\n1 0 0 1\n").read_page(0).GetPixel(0, 0), 1);
  EXPECT_EQ(open("P5\n1 1\n65535\n\x80\x80").read_page(0).GetPixel(0, 0), 128);
  const std::string clear_black = "P7\nWIDTH 1\nHEIGHT 1\nDEPTH 4\nMAXVAL 255\nTUPLTYPE RGB_ALPHA\nENDHDR\n\0\0\0\0"s;
  EXPECT_EQ(open(clear_black).read_page(0).GetPixel(0, 0), 0xFFFFFF);
}

TEST_F(ImageFileTest, ABadTiffPageSparesTheOthers) {
  const ImageFile file = open(tiff_of({4, 100'000, 4}));
  ASSERT_EQ(file.page_count(), 3);
  EXPECT_EQ(file.read_page(0).GetPixel(3, 0), 10);
  EXPECT_THROW(file.read_page(1), ImageFileError);
  EXPECT_EQ(file.read_page(2).GetPixel(3, 0), 12);

  const ImageFile cut = open(tiff_of({4, 4}).substr(0, 92));
  ASSERT_EQ(cut.page_count(), 2);
  EXPECT_THROW(cut.read_page(1), ImageFileError);
}

TEST_F(ImageFileTest, NamesWhatIsWrongAndPrintsNothing) {
  EXPECT_THROW(ImageFile(path_ + ".absent"), ImageFileError);
  CImage image({300, 200}, {}, 8);
  test::draw_mock_text(image, image.bounds());
  const std::string png = png_of(image);
  const std::pair<std::string, const char*> cases[] = {
      {"", "empty"},
      {"Dear reader", "not a PNG"},
      {png.substr(0, png.size() / 2), "truncated"},
      {png.substr(0, 14), "truncated"},
      {"P5\n4 4\n255\n12345678", "truncated"},
      {"\xFF\xD8\xFF\xE0 not much of a picture", "truncated"},
      {"P5\n30000 30000\n255\n", "too large"},
      {tiff_of({40'000}), "too large"},
  };
  testing::internal::CaptureStderr();
  for (const auto& [bytes, reason] : cases) {
    const std::string& content = bytes;
    EXPECT_THAT([&] { open(content).read_page(0); }, testing::ThrowsMessage<ImageFileError>(HasSubstr(reason)))
        << bytes.substr(0, 12);
  }
  EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
}

}  // namespace
}  // namespace zelk
