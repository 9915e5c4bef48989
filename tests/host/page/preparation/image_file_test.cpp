/*
 * Checks how ImageFile recognises and decodes PNG, PNM, JPEG and TIFF bytes. The tests build a
 * file in memory or through libpng and libtiff, change or cut its bytes, and hand them to open(),
 * which writes them to path_ and returns an ImageFile on it. The writing helpers use that same
 * path and return what they wrote as a string, so a test holds its files as bytes and each open()
 * overwrites the one before. Damaged pages show the two ways of reading: read_page() throws,
 * whereas decode_page() returns what could be decoded with a message in damage.
 */
#include "host/page/preparation/image_file.h"

#include <gmock/gmock.h>
#include <png.h>
#include <tiffio.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <iterator>

#include "host/image/image_ops.h"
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
    // The temporary stream is destroyed at the end of this statement, which flushes and closes the
    // file before ImageFile opens it.
    std::ofstream(path_, std::ios::binary) << bytes;
    return ImageFile(path_);
  }

  std::string png_of(const CImage& image) const {
    EXPECT_TRUE(image.Save(path_));
    return file_content();
  }

  // Of a grey picture.
  std::string interlaced_png_of(const CImage& image) const {
    std::FILE* const file = std::fopen(path_.c_str(), "wb");
    png_structp png = png_create_write_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, nullptr);
    png_infop info = png_create_info_struct(png);
    png_init_io(png, file);
    png_set_IHDR(png, info, image.width(), image.height(), 8, PNG_COLOR_TYPE_GRAY, PNG_INTERLACE_ADAM7,
                 PNG_COMPRESSION_TYPE_DEFAULT, PNG_FILTER_TYPE_DEFAULT);
    png_write_info(png, info);
    // Adam7 has seven passes, and libpng wants the full rows again for each, picking the pixels
    // itself. The row index therefore runs from 0 to the last row seven times: with 400 rows, i =
    // 2800 gives row 0, 2799 gives row 1, 2401 gives row 399 and 2400 gives row 0 again.
    for (int i = png_set_interlace_handling(png) * image.height(); i > 0; --i) {
      png_write_row(png, image.row((image.height() - i % image.height()) % image.height()));
    }
    png_write_end(png, info);
    png_destroy_write_struct(&png, &info);
    // Without closing first, buffered bytes could be absent from what file_content() reads.
    std::fclose(file);
    return file_content();
  }

  std::string file_content() const {
    std::ifstream file(path_, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
  }

  // A TIFF file as libtiff writes it, with the same bytes in each of its strips or tiles.
  using TiffTags = std::vector<std::pair<std::uint32_t, int>>;
  // The tags are set after the defaults and so override them. The block holds just the first bytes
  // of a strip or tile; the rest becomes zero.
  std::string written_tiff(ImageSize size, const TiffTags& tags, std::string block, const char* mode = "w") const {
    TIFF* const tiff = TIFFOpen(path_.c_str(), mode);
    TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, size.width);
    TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, size.height);
    TIFFSetField(tiff, TIFFTAG_BITSPERSAMPLE, 8);
    TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_MINISBLACK);
    TIFFSetField(tiff, TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
    for (const auto& [tag, value] : tags) TIFFSetField(tiff, tag, value);
    const bool tiled = TIFFIsTiled(tiff);
    // The size depends on the tags, so it can be asked for only after they are set.
    block.resize(tiled ? TIFFTileSize(tiff) : TIFFStripSize(tiff));
    for (std::uint32_t i = 0; i < (tiled ? TIFFNumberOfTiles(tiff) : TIFFNumberOfStrips(tiff)); ++i) {
      (tiled ? TIFFWriteEncodedTile : TIFFWriteEncodedStrip)(tiff, i, block.data(), std::ssize(block));
    }
    TIFFClose(tiff);
    return file_content();
  }

  // The process number keeps tests that run in parallel processes from overwriting each other's
  // file.
  const std::string path_ = testing::TempDir() + "zelk_image_" + std::to_string(getpid());
};

// An uncompressed grey TIFF file with one row of four pixels for each page, whatever width it claims.
std::string tiff_of(const std::vector<std::uint32_t>& widths) {
  std::vector<test::TiffPage> pages;
  // The grey level tells the pages apart: the size is taken before the page is added, so the first
  // page is filled with 10, the second with 11 and the third with 12.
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
  // A set bit in this format is black, and it stays 1 in a bilevel image.
  EXPECT_EQ(open("P1\n4 1\n1 0 0 1\n").read_page(0).GetPixel(0, 0), 1);
  // A maximum above 255 means two bytes for a sample: 0x8080 is 32896, and 32896 * 255 / 65535 =
  // 128.
  EXPECT_EQ(open("P5\n1 1\n65535\n\x80\x80").read_page(0).GetPixel(0, 0), 128);
  // 10 of 100 is 25.5 of 255, which is rounded up. The comment inside the header has to be
  // skipped.
  EXPECT_EQ(open("P5\n1 1 # a tenth\n100\n\x0A").read_page(0).GetPixel(0, 0), 26);
  // The s suffix keeps the zero bytes, at the first of which a plain literal would end. The pixel
  // is black but fully transparent, so the white ground is expected.
  const std::string clear_black = "P7\nWIDTH 1\nHEIGHT 1\nDEPTH 4\nMAXVAL 255\nTUPLTYPE RGB_ALPHA\nENDHDR\n\0\0\0\0"s;
  EXPECT_EQ(open(clear_black).read_page(0).GetPixel(0, 0), 0xFFFFFF);
}

// Most are unpacked in one go, but the largest row by row.
TEST_F(ImageFileTest, ReadsPngFilesOfAnySizeUnlessTheirPixelsAreDamaged) {
  for (const ImageSize size : {ImageSize{400, 300}, ImageSize{6000, 5700}}) {
    CImage image(size, {}, 8);
    test::draw_mock_text(image, {0, 0, 400, 300});
    std::string png = png_of(image);
    CImage read = open(png).read_page(0);
    ASSERT_TRUE(XorImgs(read, image));
    // XorImgs leaves its result in read, where equal pixels become 0, so the count of zeros must
    // be the whole area.
    EXPECT_EQ(ImageHistogram(read)[0], static_cast<std::uint32_t>(size.width * size.height));

    png[png.size() / 2] ^= 1;
    EXPECT_THROW(open(png).read_page(0), ImageFileError);
  }
}

TEST_F(ImageFileTest, GreyComesAsItWouldFromTheColourPicture) {
  CImage colours({67, 5}, {}, 24);
  // The largest value is 334 * 49'999 = 16'699'666, still below 2^24, so no two pixels have the
  // same colour.
  for (int i = 0; i < 67 * 5; ++i) colours.SetPixel(i % 67, i / 67, i * 49'999);
  CImage grey = open(png_of(colours)).decode_page(0, /*keep_colour=*/false).image;
  colours.ConvertImageArea(colours, 8);
  ASSERT_TRUE(XorImgs(grey, colours));
  EXPECT_EQ(ImageHistogram(grey)[0], 67u * 5);
}

TEST_F(ImageFileTest, TransparencyGetsTheGroundOnWhichTheLetteringShows) {
  // The bytes are pairs of grey and alpha, both 0 or 1. Black lettering alone needs a white ground
  // and white lettering alone a black one; where both occur, the ground is white.
  const auto levels = [&](const std::string& greys_and_alphas) {
    const CImage image = open("P7\nWIDTH 4\nHEIGHT 1\nDEPTH 2\nMAXVAL 1\nENDHDR\n" + greys_and_alphas).read_page(0);
    return std::vector<int>(image.row(0), image.row(0) + 4);
  };
  EXPECT_THAT(levels("\0\0\0\1\0\0\0\0"s), testing::ElementsAre(255, 0, 255, 255));
  EXPECT_THAT(levels("\1\0\1\1\1\0\1\0"s), testing::ElementsAre(0, 255, 0, 0));
  EXPECT_THAT(levels("\0\0\1\1\0\1\1\1"s), testing::ElementsAre(255, 255, 0, 255)) << "a white label";
}

TEST_F(ImageFileTest, ReadsTiffInItsManyForms) {
  // 0.25 * 255 = 63.75, which is rounded to 64.
  const float floats[] = {0.25, 1};
  // These have to come out as 64 and 255, although scaling from the full range of 32 bits would
  // make both 0.
  const std::uint32_t bytes_in_words[] = {64, 255};
  // In each form the pixel at x must be 64 and the next one 255. For CMYK, black ink of 0xBF
  // leaves 255 - 191 = 64, and the zero padding means no ink, hence white. Twelve-bit samples are
  // packed as 0x400 and 0xFFF. The tiled case looks at x = 16, the first pixel of the second tile.
  const struct {
    const char* name;
    TiffTags tags;
    std::string block;  // dark grey, then white
    int x = 0;
    const char* mode = "w";
  } cases[] = {
      {"big", {}, "\x40\xFF", 0, "w8"},
      {"tiled", {{TIFFTAG_TILEWIDTH, 16}, {TIFFTAG_TILELENGTH, 16}}, "\x40\xFF", 16},
      {"planar",
       {{TIFFTAG_SAMPLESPERPIXEL, 3},
        {TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_RGB},
        {TIFFTAG_PLANARCONFIG, PLANARCONFIG_SEPARATE}},
       "\x40\xFF"},
      {"CMYK", {{TIFFTAG_SAMPLESPERPIXEL, 4}, {TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_SEPARATED}}, "\0\0\0\xBF"s},
      {"12 bits", {{TIFFTAG_BITSPERSAMPLE, 12}}, "\x40\x0F\xFF"},
      {"32 bits", {{TIFFTAG_BITSPERSAMPLE, 32}}, {reinterpret_cast<const char*>(bytes_in_words), 8}},
      {"float",
       {{TIFFTAG_BITSPERSAMPLE, 32}, {TIFFTAG_SAMPLEFORMAT, SAMPLEFORMAT_IEEEFP}},
       {reinterpret_cast<const char*>(floats), 8}},
  };
  for (const auto& [name, tags, block, x, mode] : cases) {
    const CImage grey = open(written_tiff({20, 3}, tags, block, mode)).decode_page(0, /*keep_colour=*/false).image;
    EXPECT_EQ(grey.GetPixel(x, 0), 64) << name;
    EXPECT_EQ(grey.GetPixel(x + 1, 0), 255) << name;
  }
}

TEST_F(ImageFileTest, FollowsTheOrientationTag) {
  // Where the first stored pixel of a picture of 3 x 2 is shown.
  const tagPOINT corner[] = {{0, 0}, {2, 0}, {2, 1}, {0, 1}, {0, 0}, {1, 0}, {1, 2}, {0, 2}};
  for (int i = 0; i < 8; ++i) {
    const CImage image = open(written_tiff({3, 2}, {{TIFFTAG_ORIENTATION, i + 1}}, "\1\2")).read_page(0);
    EXPECT_EQ(image.GetPixel(corner[i].x, corner[i].y), 1) << i + 1;
    EXPECT_EQ(image.width(), i < 4 ? 3 : 2) << i + 1;
  }

  // The one strip of such a TIFF file is a whole JPEG file.
  const std::string tiff =
      written_tiff({16, 8}, {{TIFFTAG_COMPRESSION, COMPRESSION_JPEG}, {TIFFTAG_JPEGTABLESMODE, 0}}, "");
  // The search is for the JPEG start marker. With the tables mode at 0, the quantisation and
  // Huffman tables are in the strip itself and not in a TIFF tag, so the strip can be read alone.
  std::string jpeg = tiff.substr(tiff.find("\xFF\xD8"));
  EXPECT_EQ(open(jpeg).read_page(0).size(), (ImageSize{16, 8}));
  // The Exif segment goes right behind the two-byte start marker. Its length 0x1E = 30 covers
  // itself (2), the Exif name (6), the TIFF header (8), the entry count (2) and one entry (12),
  // which sets tag 0x0112, the orientation, to 6. The literal is split after \x1E because a hex
  // escape would swallow the E that follows.
  jpeg.insert(2,
              "\xFF\xE1\0\x1E"
              "Exif\0\0"
              "MM\0*\0\0\0\x08\0\1"
              "\1\x12\0\3\0\0\0\1\0\6\0\0"s);
  EXPECT_EQ(open(jpeg).read_page(0).size(), (ImageSize{8, 16}));
}

TEST_F(ImageFileTest, ADamagedFaxPageIsKeptAsFarAsItGoesAndSaysSo) {
  CImage drawn({320, 400}, {}, 1);
  test::draw_mock_text(drawn, drawn.bounds());
  // The block spans all rows from the first to one past the last, so they must lie in memory one
  // after the other, here with 320 / 8 = 40 bytes each.
  std::string tiff = written_tiff(drawn.size(),
                                  {{TIFFTAG_BITSPERSAMPLE, 1},
                                   {TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_MINISWHITE},
                                   {TIFFTAG_COMPRESSION, COMPRESSION_CCITTFAX4}},
                                  std::string(drawn.row(0), drawn.row(drawn.height())));
  EXPECT_EQ(ImageHistogram(open(tiff).read_page(0)), ImageHistogram(drawn));

  // Overwriting keeps the length, so the offsets stored in the TIFF file still hold.
  tiff.replace(tiff.size() / 2, 20, 20, '\0');
  const DecodedPage page = open(tiff).decode_page(0, false);
  EXPECT_THAT(page.damage, HasSubstr("damaged"));
  const tagRECT head{0, 0, 320, 150};
  EXPECT_EQ(ImageHistogram(page.image, &head), ImageHistogram(drawn, &head));
  EXPECT_THROW(open(tiff).read_page(0), ImageFileError);
}

TEST_F(ImageFileTest, AFileThatBreaksOffIsKeptAsFarAsItGoes) {
  CImage drawn({320, 400}, {}, 8);
  drawn.FillRect(nullptr, 255);
  test::draw_mock_text(drawn, drawn.bounds());
  CImage bits;
  bits.ConvertImageArea(drawn, 1);
  // The one strip of such a TIFF file is a whole JPEG file.
  const std::string tiff = written_tiff(
      drawn.size(),
      {{TIFFTAG_COMPRESSION, COMPRESSION_JPEG}, {TIFFTAG_JPEGTABLESMODE, 0}, {TIFFTAG_ROWSPERSTRIP, drawn.height()}},
      std::string(drawn.row(0), drawn.row(drawn.height())));
  const std::size_t jpeg_start = tiff.find("\xFF\xD8");
  // The cut includes the two bytes of the end marker, so that the last check below can take off
  // exactly those.
  const std::string jpeg = tiff.substr(jpeg_start, tiff.find("\xFF\xD9", jpeg_start) + 2 - jpeg_start);
  for (const std::string& whole : {jpeg, png_of(drawn), png_of(bits)}) {
    // JPEG loses detail, so the cut file is compared with the decoded whole one and not with the
    // drawing.
    const CImage sound = open(whole).read_page(0);
    const DecodedPage page = open(whole.substr(0, whole.size() * 2 / 3)).decode_page(0, false);
    EXPECT_THAT(page.damage, HasSubstr("damaged"));
    const tagRECT head{0, 0, 320, 100};
    const tagRECT end{0, 390, 320, 400};
    EXPECT_EQ(ImageHistogram(page.image, &head), ImageHistogram(sound, &head));
    // The last ten rows are lost and must be paper: 10 * 320 = 3200 pixels, which are 0 in a
    // bilevel image and 255 in a grey one.
    EXPECT_EQ(ImageHistogram(page.image, &end)[sound.bits_per_pixel() == 1 ? 0 : 255], 3200u) << "white";
  }
  // The second half of an interlaced file fills in every second row.
  const std::string interlaced = interlaced_png_of(drawn);
  EXPECT_EQ(ImageHistogram(open(interlaced).read_page(0)), ImageHistogram(drawn));
  const DecodedPage coarse = open(interlaced.substr(0, interlaced.size() * 9 / 10)).decode_page(0, false);
  EXPECT_THAT(coarse.damage, HasSubstr("damaged"));
  // The last pass carries the odd rows. Where it is cut off, such a row repeats the one above it,
  // so row 361 must equal row 360.
  for (int y = 360; y < 400; ++y)
    EXPECT_TRUE(std::equal(drawn.row(y & ~1), drawn.row(y & ~1) + 320, coarse.image.row(y)));
  EXPECT_THROW(open(interlaced.substr(0, interlaced.size() / 4)).decode_page(0, false), ImageFileError);
  // Eight of sixteen pixels are there: rows 0 and 1 are full, and row 2 is the first one missing.
  const DecodedPage pnm = open("P5\n4 4\n255\n12345678").decode_page(0, false);
  EXPECT_EQ(pnm.image.GetPixel(3, 1), '8');
  EXPECT_EQ(pnm.image.GetPixel(0, 2), 255) << "white";
  EXPECT_THAT(pnm.damage, HasSubstr("row 2"));
  // Lacking just the end marker, the picture is still complete.
  const DecodedPage unfinished = open(jpeg.substr(0, jpeg.size() - 2)).decode_page(0, false);
  EXPECT_EQ(ImageHistogram(unfinished.image), ImageHistogram(open(jpeg).read_page(0)));
}

TEST_F(ImageFileTest, ABadTiffPageSparesTheOthers) {
  // The middle page claims a width of 100'000 but has four bytes of pixels.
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
  // The same cut files that decode_page() would partly keep are refused by read_page(). The
  // picture of 30000 x 30000 has no pixels at all, yet its size must be reported before their
  // absence.
  const std::pair<std::string, const char*> cases[] = {
      {"", "empty"},
      {"Dear reader", "not a PNG"},
      {png.substr(0, png.size() / 2), "truncated"},
      {png.substr(0, 14), "truncated"},
      {"P5\n4 4\n255\n12345678", "truncated"},
      {"\xFF\xD8\xFF\xE0 not much of a picture", "truncated"},
      {"P5\n30000 30000\n255\n", "too large"},
      {tiff_of({40'000}), "too large"},
      {written_tiff({2, 2}, {{TIFFTAG_BITSPERSAMPLE, 48}}, ""), "unsupported"},
  };
  // Capturing begins after the cases are built, so what libtiff may print while writing them does
  // not count.
  testing::internal::CaptureStderr();
  for (const auto& [bytes, reason] : cases) {
    // Not every compiler lets a lambda capture a structured binding, hence the plain reference.
    const std::string& content = bytes;
    EXPECT_THAT([&] { open(content).read_page(0); }, testing::ThrowsMessage<ImageFileError>(HasSubstr(reason)))
        << bytes.substr(0, 12);
  }
  EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
}

}  // namespace
}  // namespace zelk
