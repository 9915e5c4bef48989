/*
 * Packs bit fields into a byte vector, and hands them out again through a 64-bit store filled from
 * the reader. Writing and reading keep separate state, though creating, opening and closing reset
 * both. Failed reads show in the reader's state, so many fields can be read before one eof check.
 */
#include "host/base/bit_serial.h"

#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <utility>

namespace zelk {

bool BIT_SERIAL::create(const std::string& path) {
  *this = {};
  // "a/b" gives "a/."; a bare name gives ".", as npos + 1 wraps to 0.
  const std::string folder = path.substr(0, path.rfind('/') + 1) + ".";
  if (path.empty() || access(folder.c_str(), W_OK) != 0) return false;
  path_ = path;
  return true;
}

bool BIT_SERIAL::open(const std::string& path) {
  std::optional<LoadedFile> file = LoadedFile::open(path);
  open_array(file ? file->bytes() : ByteSpan());
  // Set last, because open_array resets the whole object and would drop the file.
  file_ = std::move(file);
  return file_.has_value();
}

void BIT_SERIAL::open_array(ByteSpan data) {
  *this = {};
  reader_ = DataReader(data);
}

bool BIT_SERIAL::close() {
  // Saved before the reset empties the buffer; without a path there is nothing to save.
  const bool saved = path_.empty() || save_file(path_, written_);
  *this = {};
  return saved;
}

void BIT_SERIAL::write_bits(std::uint32_t value, int width) {
  while (width > 0) {
    if (free_bits_ == 0) {
      written_.push_back(0);
      free_bits_ = 8;
    }
    const int taken = std::min(width, free_bits_);
    // Writing 5 in 3 bits, then 3 in 2 bits, gives 5 + (3 << 3) = 29.
    written_.back() |= (value & ((1u << taken) - 1)) << (8 - free_bits_);
    value >>= taken;
    width -= taken;
    free_bits_ -= taken;
  }
}

void BIT_SERIAL::write_bytes(const void* data, int bit_count) {
  for (std::uint8_t byte : ByteSpan(static_cast<const std::uint8_t*>(data), bit_count / 8)) write_bits(byte, 8);
}

int BIT_SERIAL::read_bits(int width) {
  const int bits = std::abs(width);
  if (!require(bits <= 32) || bits == 0) return 0;
  // Fewer than 32 bits are pending here, so another 32 fit.
  if (pending_bits_ < bits && reader_.remaining() >= sizeof(std::uint32_t)) {
    pending_ |= std::uint64_t{reader_.read<std::uint32_t>()} << pending_bits_;
    pending_bits_ += 32;
  }
  for (; pending_bits_ < bits; pending_bits_ += 8)
    pending_ |= std::uint64_t{reader_.read<std::uint8_t>()} << pending_bits_;
  if (eof()) return 0;
  // At the top, the field's highest bit becomes the sign: bits 101 give -3 for width -3, 5 for
  // width 3.
  const auto at_top = static_cast<std::uint32_t>(pending_ << (32 - bits));
  pending_ >>= bits;
  pending_bits_ -= bits;
  return width < 0 ? static_cast<std::int32_t>(at_top) >> (32 - bits) : static_cast<int>(at_top >> (32 - bits));
}

std::vector<std::uint32_t> BIT_SERIAL::read_words(int count) {
  constexpr int word_bits = 32;
  std::vector<std::uint32_t> words(require_room(count, word_bits) ? count : 0);
  const std::span whole = std::span(words).first(std::min(words.size(), reader_.remaining() / sizeof(words[0])));
  reader_.read_into(whole);
  for (std::uint32_t& word : whole) {
    // With 8 bits pending, a word's low 24 complete this result and its top 8 wait for the next.
    pending_ |= std::uint64_t{word} << pending_bits_;  // never more than 31
    word = static_cast<std::uint32_t>(pending_);
    pending_ >>= word_bits;
  }
  for (std::uint32_t& word : std::span(words).subspan(whole.size())) word = read_bits(word_bits);
  return words;
}

bool BIT_SERIAL::read_bytes(void* data, int bit_count) {
  for (std::uint8_t& byte : std::span(static_cast<std::uint8_t*>(data), bit_count / 8)) byte = read_bits(8);
  return !eof();
}

bool BIT_SERIAL::skip_bytes(int bit_count) {
  for (; bit_count > 0 && !eof(); bit_count -= 8) read_bits(8);
  return !eof();
}

float BIT_SERIAL::read_float() { return std::bit_cast<float>(read_bits(32)); }

double BIT_SERIAL::read_double() {
  double value = 0;
  return read_bytes(&value, 64) ? value : 0;
}

bool BIT_SERIAL::require_room(std::int64_t count, int width) {
  // Pending bits have left the reader but still count: 2 bytes and 5 bits hold three 7-bit fields,
  // not four.
  return require(count >= 0 && count * width <= static_cast<std::int64_t>(reader_.remaining()) * 8 + pending_bits_);
}

}  // namespace zelk
