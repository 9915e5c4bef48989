/*
 * Opens a data file and hands out bounded readers on its blocks. The index is read through a
 * reader held to the first 512 bytes, while a second reader over the whole file fetches the blocks
 * that the index points to. Errors in the index gather in these two readers and are judged once,
 * after the loop.
 */
#include "engine/recognition/csel/library/block_file.h"

#include <algorithm>
#include <array>

#include "host/base/checksum.h"

namespace zelk::csel {
namespace {

constexpr std::array<const char*, ravlin_language_count> language_names = {"eng", "frn", "grm", "brt", "spn", "itl",
                                                                           "dut", "ocr", "swd", "nrw", "dan", "rus",
                                                                           "prt", "fin", "cat", "brz", "ser", "bul"};

void skip_line(DataReader& reader) {
  while (reader.ok() && reader.read<char>() != '\r') continue;
  reader.skip(1);
}

}  // namespace

std::string data_file_path(const std::string& folder, FileKind kind, RavlinLanguage language) {
  const char* separator = folder.empty() || folder.ends_with('/') ? "" : "/";
  return folder + separator + "qv" + language_names.at(number_of(language)) + static_cast<char>(kind) + ".bin";
}

std::optional<BlockFile> BlockFile::bin_open(const std::string& path) {
  const auto mapped = LoadedFile::open(path);
  if (!mapped || mapped->bytes().size() < header_size) return std::nullopt;
  BlockFile file;
  file.file_ = *mapped;

  DataReader header(mapped->bytes().first(header_size));
  for (int line = 0; line < text_lines; ++line) skip_line(header);
  // The six bytes of the mark and the four of the checksum are read even when the mark is absent,
  // so that the block count is found at the same place.
  const bool has_checksum = std::ranges::equal(header.read_bytes(checksum_mark.size()), checksum_mark);
  const auto checksum = header.read<std::uint32_t>();
  if (has_checksum && checksum != checksum_of(mapped->bytes().subspan(header.position()))) return std::nullopt;
  const auto count = header.read<std::uint32_t>();
  if (!header.require(count >= 1 && count <= max_blocks)) return std::nullopt;

  DataReader contents(mapped->bytes());
  for (std::uint32_t block = 0; block < count; ++block) {
    contents.seek(header.read<std::uint32_t>());
    const auto length = header.read<std::uint16_t>();
    header.require(length <= max_block);
    // These spans point into the bytes of `mapped`, so `file_` has to keep that same storage
    // alive.
    file.blocks_.push_back(contents.read_bytes(length));
  }
  if (!header.ok() || !contents.ok()) return std::nullopt;
  return file;
}

DataReader BlockFile::bin_block(int block, int offset) const {
  // The references on disk are signed, so negative numbers are refused before they index anything.
  const bool exists = block >= 0 && block < std::ssize(blocks_) && offset >= 0;
  DataReader reader(exists ? blocks_[block] : ByteSpan{});
  if (reader.require(exists)) reader.seek(offset);
  return reader;
}

}  // namespace zelk::csel
