#include "host/page/preparation/image_file.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstring>
#include <functional>
#include <memory>
#include <mutex>
#include <numeric>
#include <set>
#include <span>

#include "host/image/leptonica.h"

namespace zelk {
namespace {

using Bytes = std::span<const std::uint8_t>;

constexpr std::int64_t most_pixels = 200'000'000;
constexpr std::size_t most_file_bytes = std::size_t{1} << 31;
constexpr std::size_t signature_length = 12;
constexpr const char* damaged = "truncated or damaged image";

// The PNG and JPEG decoders complain straight to standard error, and Leptonica offers no way to stop them.
class MutedStandardError {
 public:
  MutedStandardError() {
    const int sink = open("/dev/null", O_WRONLY);
    if (sink < 0) return;
    if (saved_ >= 0) dup2(sink, STDERR_FILENO);
    close(sink);
  }
  ~MutedStandardError() {
    if (saved_ < 0) return;
    dup2(saved_, STDERR_FILENO);
    close(saved_);
  }

 private:
  static inline std::mutex mutex_;
  std::lock_guard<std::mutex> lock_{mutex_};
  int saved_ = dup(STDERR_FILENO);
};

bool is_tiff(int format) { return L_FORMAT_IS_TIFF(format); }

int format_of(Bytes bytes) {
  std::uint8_t signature[signature_length] = {};
  std::copy_n(bytes.begin(), std::min(bytes.size(), signature_length), signature);
  l_int32 format = IFF_UNKNOWN;
  findFileFormatBuffer(signature, &format);
  if (format == IFF_PNG || format == IFF_JFIF_JPEG || format == IFF_PNM || is_tiff(format)) return format;
  throw ImageFileError("not a PNG, JPEG, TIFF or PNM image");
}

// Gives up after the first block of anything but an image, which may have no end.
std::vector<std::uint8_t> read_image_bytes(const std::string& path) {
  constexpr std::size_t block = 1 << 16;
  const std::unique_ptr<std::FILE, int (*)(std::FILE*)> file(std::fopen(path.c_str(), "rb"), std::fclose);
  if (!file) throw ImageFileError(std::strerror(errno));
  std::vector<std::uint8_t> bytes;
  while (!std::feof(file.get())) {
    const std::size_t filled = bytes.size();
    if (filled > most_file_bytes) throw ImageFileError("file too large");
    bytes.resize(filled + block);
    bytes.resize(filled + std::fread(bytes.data() + filled, 1, block, file.get()));
    if (std::ferror(file.get())) throw ImageFileError(std::strerror(errno));
    if (bytes.empty()) throw ImageFileError("empty file");
    if (filled == 0) format_of(bytes);
  }
  return bytes;
}

// As much of a TIFF file's structure as finds its pages and their sizes. Leptonica cannot tell a broken chain of pages
// from its end, nor an oversized page from a damaged one.
class TiffStructure {
 public:
  explicit TiffStructure(Bytes bytes) : bytes_(bytes) {}

  // A directory that lies outside the file is listed too, so that its page is reported as damaged.
  std::vector<std::size_t> directories() const {
    std::vector<std::size_t> found;
    std::set<std::size_t> seen;
    for (std::size_t offset = number(4, 4); offset != 0 && seen.insert(offset).second;) {
      found.push_back(offset);
      offset = number(entry(offset, number(offset, 2)), 4);
    }
    return found;
  }

  // 0 when the directory has no such field.
  std::uint32_t field(std::size_t directory, std::uint32_t tag) const {
    constexpr std::uint32_t short_type = 3;
    for (std::uint32_t i = 0; i < number(directory, 2); ++i) {
      const std::size_t at = entry(directory, i);
      if (number(at, 2) == tag) return number(at + 8, number(at + 2, 2) == short_type ? 2 : 4);
    }
    return 0;
  }

  static constexpr std::uint32_t width_tag = 256;
  static constexpr std::uint32_t height_tag = 257;

 private:
  static std::size_t entry(std::size_t directory, std::size_t index) { return directory + 2 + 12 * index; }

  // 0 beyond the end of the file.
  std::uint32_t number(std::size_t offset, std::size_t length) const {
    if (offset + length > bytes_.size()) return 0;
    const bool big_endian = bytes_[0] == 'M';
    std::uint32_t value = 0;
    for (std::size_t i = 0; i < length; ++i) value = value << 8 | bytes_[offset + (big_endian ? i : length - 1 - i)];
    return value;
  }

  Bytes bytes_;
};

void check_size(std::int64_t width, std::int64_t height) {
  if (width <= 0 || height <= 0) throw ImageFileError(damaged);
  if (std::max(width, height) > max_image_side || width * height > most_pixels) {
    throw ImageFileError("image too large (" + std::to_string(width) + " x " + std::to_string(height) + " pixels)");
  }
}

PixPtr decode_tiff(Bytes bytes, std::size_t directory) {
  const TiffStructure tiff(bytes);
  check_size(tiff.field(directory, TiffStructure::width_tag), tiff.field(directory, TiffStructure::height_tag));
  return PixPtr(pixReadMemFromMultipageTiff(bytes.data(), bytes.size(), &directory));
}

// Leptonica answers a raw PNM file that ends early with the rows it got.
bool is_cut_short_pnm(Bytes bytes, std::int64_t width, std::int64_t height, int bits_per_pixel) {
  return std::ssize(bytes) <= (width * bits_per_pixel + 7) / 8 * height;
}

PixPtr decode(Bytes bytes, int format) {
  const MutedStandardError muted;
  l_int32 width = 0, height = 0, sample_bits = 0, samples = 0;
  if (pixReadHeaderMem(bytes.data(), bytes.size(), nullptr, &width, &height, &sample_bits, &samples, nullptr) != 0) {
    return nullptr;
  }
  check_size(width, height);
  if (format == IFF_PNM && is_cut_short_pnm(bytes, width, height, sample_bits * samples)) return nullptr;
  return PixPtr(pixReadMem(bytes.data(), bytes.size()));
}

bool is_opaque(Pix& pix) {
  constexpr l_uint32 alpha = 0xFF;
  const std::span pixels(pixGetData(&pix), std::size_t{1} * pixGetWpl(&pix) * pixGetHeight(&pix));
  return std::accumulate(pixels.begin(), pixels.end(), alpha, std::bit_and()) == alpha;
}

PixPtr with_plain_pixels(PixPtr pix) {
  if (pixGetColormap(pix.get())) pix = own(pixRemoveColormap(pix.get(), REMOVE_CMAP_BASED_ON_SRC));
  const int depth = pixGetDepth(pix.get());
  if (depth == 32 && pixGetSpp(pix.get()) == 4 && !is_opaque(*pix))
    return own(pixAlphaBlendUniform(pix.get(), 0xFFFFFF00));
  if (depth == 24) return own(pixConvert24To32(pix.get()));
  return depth == 1 || depth == 8 || depth == 32 ? std::move(pix) : own(pixConvertTo8(pix.get(), 0));
}

}  // namespace

ImageFile::ImageFile(const std::string& path) {
  silence_leptonica();
  bytes_ = read_image_bytes(path);
  find_pages();
}

ImageFile::ImageFile(std::span<const std::uint8_t> bytes) : bytes_(bytes.begin(), bytes.end()) {
  silence_leptonica();
  find_pages();
}

void ImageFile::find_pages() {
  format_ = format_of(bytes_);
  if (!is_tiff(format_)) return;
  tiff_directories_ = TiffStructure(bytes_).directories();
  if (tiff_directories_.empty()) throw ImageFileError(damaged);
}

int ImageFile::page_count() const { return std::max(static_cast<int>(tiff_directories_.size()), 1); }

CImage ImageFile::read_page(int index) const {
  if (index < 0 || index >= page_count()) throw ImageFileError("no such page");
  PixPtr pix = is_tiff(format_) ? decode_tiff(bytes_, tiff_directories_[index]) : decode(bytes_, format_);
  if (!pix) throw ImageFileError(damaged);
  const Resolution tagged{pixGetXRes(pix.get()), pixGetYRes(pix.get())};
  return from_pix(*with_plain_pixels(std::move(pix)), tagged);
}

}  // namespace zelk
