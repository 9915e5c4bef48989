// Where the ZPX engine's data comes from. Unlike our other files, all of its files are big-endian.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "host/base/data_file.h"
#include "host/services/files.h"

namespace zelk {

// A stream of bytes; this base is an empty one. Counts are in whole items of `size` bytes.
class CIoObj {
 public:
  virtual ~CIoObj() = default;

  virtual int getc() { return 0; }
  virtual std::size_t read(void* /*buffer*/, std::size_t /*size*/, std::size_t /*count*/) { return 0; }
  virtual std::size_t write(const void* /*buffer*/, std::size_t /*size*/, std::size_t /*count*/) { return 0; }
  virtual bool eof() { return false; }

  std::vector<std::uint8_t> read_to_end();
};

class CIoFileObj : public CIoObj {
 public:
  enum class Mode { read = 1, write_text = 2, update = 4, append = 8, write_binary = 16 };

  // Closes the file it held. 0 on success, 1 when the new one cannot be opened.
  int Open(const std::string& path, Mode mode);

  int getc() override;
  std::size_t read(void* buffer, std::size_t size, std::size_t count) override;
  std::size_t write(const void* buffer, std::size_t size, std::size_t count) override;
  bool eof() override;

 private:
  File file_;
};

class ZpxReader : public DataReader {
 public:
  using DataReader::DataReader;

  int byte() { return read<std::uint8_t>(); }
  int be16() { return static_cast<int>(big_endian(2)); }
  std::int32_t be32() { return static_cast<std::int32_t>(big_endian(4)); }
  // Header fields and chunk tags take four bytes, of which the last two count.
  int field() { return be32() & 0xFFFF; }
  // The text in the next `size` bytes, up to its first zero.
  std::string text(std::size_t size);
  // A number written out in `size` bytes; whatever follows its digits is ignored.
  int decimal(std::size_t size);
  std::uint32_t big_endian(int size) {
    std::uint32_t value = 0;
    for (const std::uint8_t part : read_bytes(size)) value = value << 8 | part;
    return value;
  }
};

class ZpxWriter : public DataWriter {
 public:
  void byte(int value) { write(static_cast<std::uint8_t>(value)); }
  void be16(int value) {
    byte(value >> 8);
    byte(value);
  }
  void be32(std::int32_t value) {
    be16(value >> 16);
    be16(value);
  }
  void zeros(std::size_t count) { write_all(std::vector<std::uint8_t>(count)); }
  // Padded with zeros, or cut, to `size` bytes.
  void text(std::string value, std::size_t size) {
    value.resize(size);
    write_text(value);
  }
};

// The number that `text` starts with; 0 when there is none or it is too large.
int zpx_leading_number(std::string_view text, int base = 10);

}  // namespace zelk
