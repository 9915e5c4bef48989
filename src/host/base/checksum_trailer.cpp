/*
 * Appends a 12-byte trailer to a copy of the contents and, on the way back, recomputes the sum
 * over everything before it to decide what to return.
 */
#include "host/base/checksum_trailer.h"

#include <string_view>

#include "host/base/checksum.h"

namespace zelk {
namespace {

constexpr std::string_view mark = "ZELKSUM1";
constexpr std::size_t trailer_size = mark.size() + sizeof(std::uint32_t);

}  // namespace

std::vector<std::uint8_t> with_checksum_trailer(ByteSpan contents) {
  DataWriter file;
  file.write_all(contents);
  file.write_text(mark);
  file.write(checksum_of(contents));
  return file.bytes();
}

ByteSpan checked_contents(ByteSpan file) {
  if (file.size() < trailer_size) return file;
  DataReader trailer(file.last(trailer_size));
  if (!trailer.expect(mark)) return file;
  // A view into `file`, so the caller's bytes must outlive the result.
  const ByteSpan contents = file.first(file.size() - trailer_size);
  return trailer.read<std::uint32_t>() == checksum_of(contents) ? contents : ByteSpan();
}

}  // namespace zelk
