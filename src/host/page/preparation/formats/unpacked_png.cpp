/*
 * Rewrites a PNG file in memory so that its pixels are stored rather than compressed. The
 * constructor walks the chunks, inflates all pixel data at once and lists in `pieces_` what `read`
 * then hands out in order: the untouched start of the file, followed by new framing and pixels in
 * turn. Until the inflating has succeeded, `pieces_` holds just the original file, so every early
 * return leaves a file that reads as before.
 */
#include "host/page/preparation/formats/unpacked_png.h"

#include <libdeflate.h>

#include <algorithm>
#include <array>
#include <optional>
#include <string_view>

namespace zelk {
namespace {

// A colour page of 300 dpi has 26 million. What is larger is read row by row, to spare memory.
constexpr std::size_t max_bytes = 32 << 20;

constexpr std::size_t signature_size = 8;

std::uint32_t number_at(FileBytes bytes, std::size_t place) {
  std::uint32_t number = 0;
  // Numbers in PNG files have their high byte first. At least 4 bytes must follow `place`; the
  // callers see to that.
  for (const std::uint8_t byte : bytes.subspan(place, 4)) number = number << 8 | byte;
  return number;
}

struct Chunk {
  std::string_view type;
  FileBytes data;
};

// Takes the next chunk off the file. Nothing if it is damaged.
std::optional<Chunk> take_chunk(FileBytes& file) {
  constexpr std::size_t frame = 12;  // length, type and checksum
  // The first test keeps the subtraction from wrapping and gives `number_at` its 4 bytes. Adding
  // the frame to an untested length could overflow where std::size_t has 32 bits.
  if (file.size() < frame || file.size() - frame < number_at(file, 0)) return std::nullopt;
  const std::size_t length = number_at(file, 0);
  // The checksum covers the type and the data but not the length in front. `file` moves on only
  // once it has matched.
  const FileBytes checked = file.subspan(4, 4 + length);
  if (libdeflate_crc32(0, checked.data(), checked.size()) != number_at(file, 8 + length)) return std::nullopt;
  file = file.subspan(frame + length);
  return Chunk{{reinterpret_cast<const char*>(checked.data()), 4}, checked.subspan(4)};
}

// Of all rows, each with a byte in front that names its filter. 0 for an interlaced or impossible picture.
std::size_t unpacked_size(FileBytes header) {
  constexpr std::size_t header_size = 13;
  constexpr std::array samples_by_colour_type{1, 0, 3, 1, 2, 0, 4};
  if (header.size() != header_size || header[9] >= samples_by_colour_type.size() || header[12] != 0) return 0;
  const std::size_t width = number_at(header, 0);
  const std::size_t height = number_at(header, 4);
  if (std::max(width, height) > max_image_side) return 0;
  // Each row is rounded up to whole bytes: 1000 pixels of 8-bit RGB take 1 + 3000 bytes, and 10
  // pixels of one bit take 1 + 2.
  return height * (1 + (width * samples_by_colour_type[header[9]] * header[8] + 7) / 8);
}

bool inflate(FileBytes packed, std::uint8_t* out, std::size_t size) {
  const std::unique_ptr<libdeflate_decompressor, void (*)(libdeflate_decompressor*)> decompressor(
      libdeflate_alloc_decompressor(), libdeflate_free_decompressor);
  // With a null pointer for the actual size, libdeflate succeeds only if the output fills `size`
  // exactly. A stream that is too short or too long is thus refused.
  return decompressor && libdeflate_zlib_decompress(decompressor.get(), packed.data(), packed.size(), out, size,
                                                    nullptr) == LIBDEFLATE_SUCCESS;
}

}  // namespace

UnpackedPng::UnpackedPng(FileBytes file) : pieces_{file} {
  if (file.size() < signature_size) return;
  FileBytes unread = file.subspan(signature_size);
  std::optional<Chunk> chunk = take_chunk(unread);
  const std::size_t size = chunk && chunk->type == "IHDR" ? unpacked_size(chunk->data) : 0;
  if (size == 0 || size > max_bytes) return;

  FileBytes before_pixels;
  while (chunk && chunk->type != "IDAT") {
    // `unread` already starts behind the current chunk, so this takes in everything up to that
    // chunk's end. If the pixels follow directly on the header, it is 8 + 25 = 33 bytes.
    before_pixels = file.first(file.size() - unread.size());
    chunk = take_chunk(unread);
  }
  std::vector<std::uint8_t> packed;
  // The chunks are slices of a single stream, cut at any place, and must be joined before
  // inflating. A damaged chunk ends the loop, and an incomplete stream then fails in `inflate`.
  for (; chunk && chunk->type == "IDAT"; chunk = take_chunk(unread)) {
    packed.insert(packed.end(), chunk->data.begin(), chunk->data.end());
  }
  auto pixels = std::make_unique_for_overwrite<std::uint8_t[]>(size);
  if (!inflate(packed, pixels.get(), size)) return;

  // The pieces point at the pixels, so the object must own them before it lists them. Chunks
  // behind the pixels are not listed, and `read` answers false once the pixels are used up.
  pixels_ = std::move(pixels);
  pieces_ = {before_pixels};
  add_pixels({pixels_.get(), size});
}

// As one chunk of blocks that are stored without compression.
void UnpackedPng::add_pixels(FileBytes pixels) {
  constexpr std::size_t max_block = 0xFFFF;
  constexpr std::size_t block_header_size = 5;
  constexpr std::array<std::uint8_t, 2> stream_header{0x78, 0x01};
  constexpr std::size_t missing_checksums = 8;  // of the stream and of the chunk

  // A stored block holds at most 65535 bytes, so 100000 bytes need 2 blocks. The chunk length is
  // then 2 + 10 + 100000 + 4 = 100016, as it includes the checksum of the stream but not that of
  // the chunk.
  const std::size_t blocks = (pixels.size() + max_block - 1) / max_block;
  const std::size_t length = stream_header.size() + blocks * block_header_size + pixels.size() + missing_checksums / 2;
  framing_.reserve(8 + stream_header.size() + blocks * block_header_size +
                   missing_checksums);  // the pieces point into it
  const auto add_framing = [&](std::initializer_list<std::size_t> bytes) {
    for (const std::size_t byte : bytes) framing_.push_back(static_cast<std::uint8_t>(byte));
    pieces_.emplace_back(framing_.end() - std::ssize(bytes), framing_.end());
  };
  add_framing({length >> 24, length >> 16, length >> 8, length, 'I', 'D', 'A', 'T', 0x78, 0x01});
  for (std::size_t start = 0; start < pixels.size(); start += max_block) {
    const FileBytes block = pixels.subspan(start, std::min(max_block, pixels.size() - start));
    const std::size_t is_last = start + block.size() == pixels.size();
    // The header of a stored block is the mark of the last block, the length with its low byte
    // first, and the length inverted. A last block of 34465 bytes, 0x86A1, gives 01 A1 86 5E 79.
    add_framing({is_last, block.size(), block.size() >> 8, ~block.size(), ~block.size() >> 8});
    pieces_.push_back(block);
  }
  add_framing({0, 0, 0, 0, 0, 0, 0, 0});
}

bool UnpackedPng::read(std::uint8_t* out, std::size_t count) {
  while (count > 0) {
    if (next_piece_ == pieces_.size()) return false;
    FileBytes& piece = pieces_[next_piece_];
    // A request may span several pieces, and each is shortened as it is used, so the file can be
    // read only once. When false is returned, the bytes that were left have already been written
    // to `out`.
    const std::size_t part = std::min(count, piece.size());
    out = std::copy_n(piece.begin(), part, out);
    piece = piece.subspan(part);
    count -= part;
    if (piece.empty()) ++next_piece_;
  }
  return true;
}

}  // namespace zelk
