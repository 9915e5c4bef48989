// A stream of bit fields, packed from the lowest bit of each byte upwards, with no prologue.

#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "host/base/data_file.h"

namespace zelk {

// A new stream writes into memory (see `bytes`); `create` names a file for `close` to save it in. So only `close`
// can fail for a writer. A reader that runs out of data answers zeros from then on, and `eof` tells.
class BIT_SERIAL {
 public:
  BIT_SERIAL() = default;
  explicit BIT_SERIAL(ByteSpan data) { open_array(data); }

  // False when the file's folder cannot be written to.
  [[nodiscard]] bool create(const std::string& path);
  [[nodiscard]] bool open(const std::string& path);
  // `data` must outlive the reading.
  void open_array(ByteSpan data);
  // False when a created file could not be saved. A stream destroyed without `close` leaves no file.
  bool close();

  // The low `width` bits of the value; 1 to 32.
  void write_bits(std::uint32_t value, int width);
  // Memory as it lies; `bit_count` is a multiple of 8.
  void write_bytes(const void* data, int bit_count);
  void write_float(float value) { write_bytes(&value, 32); }
  void write_double(double value) { write_bytes(&value, 64); }
  const std::vector<std::uint8_t>& bytes() const { return written_; }

  // A field of `width` bits without sign; a negative width reads -width bits and extends their sign.
  int read_bits(int width);
  bool read_bytes(void* data, int bit_count);
  bool skip_bytes(int bit_count);
  float read_float();
  double read_double();
  // `count` fields of one width; none when the stream cannot hold them.
  template <class T>
  std::vector<T> read_fields(int count, int width) {
    std::vector<T> fields(require_room(count, width) ? count : 0);
    for (T& field : fields) field = static_cast<T>(read_bits(width));
    return fields;
  }

  // The same for fields of 32 bits, and many times faster.
  std::vector<std::uint32_t> read_words(int count);

  // A read went past the end, or `require` failed.
  bool eof() const { return !reader_.ok(); }
  // Ends the stream unless the data meets a condition; answers whether it is still good.
  bool require(bool condition) { return reader_.require(condition); }
  // Ends the stream unless `count` fields of `width` bits can follow. Ask before allocating for them.
  bool require_room(std::int64_t count, int width);

 private:
  std::string path_;
  std::vector<std::uint8_t> written_;
  int free_bits_ = 0;  // in the last byte written

  std::optional<LoadedFile> file_;
  DataReader reader_;
  std::uint64_t pending_ = 0;  // taken from the reader, not yet handed out
  int pending_bits_ = 0;
};

}  // namespace zelk
