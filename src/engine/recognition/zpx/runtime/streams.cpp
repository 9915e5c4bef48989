/*
 * Puts C files behind the stream interface and reads numbers out of fixed-width text fields. A
 * file stream that holds no file answers like one at its end: no bytes, and `eof` true.
 */
#include "engine/recognition/zpx/runtime/streams.h"

#include <algorithm>
#include <charconv>

namespace zelk {
namespace {

const char* mode_text(CIoFileObj::Mode mode) {
  using enum CIoFileObj::Mode;
  if (mode == write_text) return "w";
  if (mode == update) return "r+";
  if (mode == append) return "a";
  return mode == write_binary ? "wb" : "rb";
}

}  // namespace

std::vector<std::uint8_t> CIoObj::read_to_end() {
  constexpr std::size_t step = 65536;
  std::vector<std::uint8_t> bytes;
  // A full step means that more may follow, so the loop goes on until a read falls short. A stream
  // of exactly 65536 bytes takes a second, empty read.
  for (std::size_t count = step; count == step;) {
    const std::size_t size = bytes.size();
    bytes.resize(size + step);
    count = read(bytes.data() + size, 1, step);
    bytes.resize(size + count);
  }
  return bytes;
}

int CIoFileObj::Open(const std::string& path, Mode mode) {
  file_.reset();
  file_ = fopenU8(path, mode_text(mode));
  return file_ ? 0 : 1;
}

int CIoFileObj::getc() { return file_ ? std::fgetc(file_.get()) : EOF; }

std::size_t CIoFileObj::read(void* buffer, std::size_t size, std::size_t count) {
  return file_ ? std::fread(buffer, size, count, file_.get()) : 0;
}

std::size_t CIoFileObj::write(const void* buffer, std::size_t size, std::size_t count) {
  return file_ ? std::fwrite(buffer, size, count, file_.get()) : 0;
}

bool CIoFileObj::eof() { return !file_ || std::feof(file_.get()) != 0; }

std::string ZpxReader::text(std::size_t size) {
  const ByteSpan bytes = read_bytes(size);
  return {bytes.begin(), std::ranges::find(bytes, 0)};
}

int ZpxReader::decimal(std::size_t size) { return zpx_leading_number(text(size)); }

int zpx_leading_number(std::string_view text, int base) {
  // from_chars skips neither spaces nor a plus sign, so they go first. When the text holds nothing
  // else, the search answers npos, and the clamp to the size empties the text.
  text.remove_prefix(std::min(text.find_first_not_of(" +"), text.size()));
  if (base == 16 && (text.starts_with("0x") || text.starts_with("0X"))) text.remove_prefix(2);
  int value = 0;
  // On failure from_chars leaves `value` untouched, which is where the 0 comes from.
  std::from_chars(text.data(), text.data() + text.size(), value, base);
  return value;
}

}  // namespace zelk
