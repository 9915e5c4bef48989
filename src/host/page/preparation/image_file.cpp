/*
 * Holds a whole image file in memory and picks the decoder by its first bytes, whatever its name
 * ends in. Both constructors first store the bytes, then count the pages, which throws on an
 * unknown format, so a finished object has at least one page. Decoding works on the stored bytes,
 * tells the format anew at each call and leaves the object unchanged.
 */
#include "host/page/preparation/image_file.h"

#include <cerrno>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <memory>
#include <string_view>
#include <system_error>

#include "host/page/preparation/formats/decoders.h"

namespace zelk {
namespace {

constexpr std::size_t max_file_bytes = std::size_t{1} << 31;

enum class FileFormat { png, jpeg, tiff, pnm };

FileFormat format_of(FileBytes bytes) {
  if (bytes.empty()) throw ImageFileError("empty file");
  using namespace std::string_view_literals;
  const std::string_view start(reinterpret_cast<const char*>(bytes.data()), bytes.size());
  if (start.starts_with("\x89PNG")) return FileFormat::png;
  if (start.starts_with("\xFF\xD8")) return FileFormat::jpeg;
  // The suffix `sv` keeps the zero bytes; as plain C strings, "MM\0*" would shrink to "MM" and
  // match far more.
  for (const std::string_view signature : {"II*\0"sv, "MM\0*"sv, "II+\0"sv, "MM\0+"sv}) {
    if (start.starts_with(signature)) return FileFormat::tiff;
  }
  if (start.size() >= 2 && start[0] == 'P' && start[1] >= '1' && start[1] <= '7') return FileFormat::pnm;
  throw ImageFileError("not a PNG, JPEG, TIFF, PNM or PDF file");
}

// Gives up after the first block of anything but an image, which may have no end.
std::vector<std::uint8_t> read_image_bytes(const std::string& path) {
  constexpr std::size_t block = 1 << 16;
  const std::unique_ptr<std::FILE, int (*)(std::FILE*)> file(std::fopen(path.c_str(), "rb"), std::fclose);
  if (!file) throw ImageFileError(std::strerror(errno));
  std::vector<std::uint8_t> bytes;
  while (!std::feof(file.get())) {
    const std::size_t filled = bytes.size();
    if (filled > max_file_bytes) throw ImageFileError("file too large");
    bytes.resize(filled + block);
    // Cuts the block back to what was read. An empty file thus reaches format_of() with no bytes
    // and is refused there.
    bytes.resize(filled + std::fread(bytes.data() + filled, 1, block, file.get()));
    if (std::ferror(file.get())) throw ImageFileError(std::strerror(errno));
    if (filled == 0) {
      format_of(bytes);
      std::error_code unknown;  // as for a pipe
      const std::uintmax_t size = std::filesystem::file_size(path, unknown);
      // Each round grows by a full block before it reads. A file of 131072 bytes needs a third,
      // empty round to meet its end, which takes 196608 bytes, just the room reserved.
      if (!unknown && size < max_file_bytes) bytes.reserve(size + block);
    }
  }
  return bytes;
}

int count_pages(FileBytes bytes) {
  const int count = format_of(bytes) == FileFormat::tiff ? count_tiff_pages(bytes) : 1;
  if (count < 1) throw ImageFileError(damaged_image);
  return count;
}

}  // namespace

// `bytes_` must stay declared before `page_count_`, which is counted from it.
ImageFile::ImageFile(const std::string& path) : bytes_(read_image_bytes(path)), page_count_(count_pages(bytes_)) {}

ImageFile::ImageFile(std::span<const std::uint8_t> bytes)
    : bytes_(bytes.begin(), bytes.end()), page_count_(count_pages(bytes_)) {}

DecodedPage ImageFile::decode_page(int index, bool keep_colour) const {
  if (index < 0 || index >= page_count()) throw ImageFileError("no such page");
  const FileFormat format = format_of(bytes_);
  if (format == FileFormat::tiff) return decode_tiff(bytes_, index, keep_colour);
  // Only index 0 gets here, as these formats count as one page.
  const auto decode = format == FileFormat::png ? decode_png : format == FileFormat::jpeg ? decode_jpeg : decode_pnm;
  return decode(bytes_, keep_colour);
}

CImage ImageFile::read_page(int index) const {
  DecodedPage page = decode_page(index, /*keep_colour=*/true);
  if (!page.damage.empty()) throw ImageFileError(damaged_image);
  return std::move(page.image);
}

}  // namespace zelk
