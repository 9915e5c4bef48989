// The file is big-endian: a header of 90 bytes, then records of 36.

#include "engine/model/io/box_file.h"

#include <algorithm>
#include <string_view>

#include "host/base/data_file.h"

namespace zelk {
namespace {

// Bits are counted from the highest of the first byte.
struct BitField {
  int first;
  int width;
};

// Whole bytes as bits: two bytes at offset 18 are bits 144 to 159.
constexpr BitField bytes_at(int offset, int count) { return {8 * offset, 8 * count}; }

// These 19 characters leave byte 19 zero, just before the version in byte 20.
constexpr std::string_view signature = "This is an xy file\n";
constexpr int format_version = 2;
constexpr BitField version_field = bytes_at(20, 1);
constexpr BitField count_field = bytes_at(30, 4);
constexpr BitField second_count_field = bytes_at(54, 4);

using Header = std::array<std::uint8_t, 90>;
using Record = std::array<std::uint8_t, 36>;

// The first bit read becomes the highest of the value. The size field, bits 163 to 167, is the low
// five bits of byte 20: a byte of 0xE9 gives 9.
std::uint32_t get(std::span<const std::uint8_t> bytes, BitField field) {
  std::uint32_t value = 0;
  for (int bit = field.first; bit < field.first + field.width; ++bit) {
    value = value << 1 | (bytes[bit / 8] >> (7 - bit % 8) & 1);
  }
  return value;
}

// Works back from the lowest bit, so value bits beyond the field's width are dropped. Bits outside
// the field keep what they had, which `encoded` relies on.
void put(std::span<std::uint8_t> bytes, BitField field, std::uint32_t value) {
  for (int bit = field.first + field.width - 1; bit >= field.first; --bit, value >>= 1) {
    const int mask = 0x80 >> bit % 8;
    bytes[bit / 8] = static_cast<std::uint8_t>(value & 1 ? bytes[bit / 8] | mask : bytes[bit / 8] & ~mask);
  }
}

// The one map of a record, used for writing and reading alike. Bits that no line here names pass
// through in `stored_tail`.
void for_each_field(auto& box, auto visit) {
  visit(box.left, bytes_at(0, 2));
  visit(box.right, bytes_at(2, 2));
  visit(box.top, bytes_at(4, 2));
  visit(box.bottom, bytes_at(6, 2));
  visit(box.cap_offset, bytes_at(8, 2));
  visit(box.x_offset, bytes_at(10, 2));
  visit(box.baseline_offset, bytes_at(12, 2));
  visit(box.descender_offset, bytes_at(14, 2));
  visit(box.boldness, BitField{8 * 16 + 4, 4});
  visit(box.slant, BitField{8 * 17 + 4, 4});
  visit(box.code, bytes_at(18, 2));
  visit(box.size, BitField{8 * 20 + 3, 5});
  visit(box.fixed_pitch, BitField{8 * 21 + 2, 1});
  visit(box.underlined, BitField{8 * 21 + 5, 1});
  visit(box.break_before, BitField{8 * 22, 2});
  visit(box.advance, bytes_at(24, 2));
}

Record encoded(const boxstruct& box) {
  Record record{};
  // The tail fills bytes 16 to 35 and must go in first: the fields from `boldness` on lie inside
  // it and have to overwrite their old values.
  std::ranges::copy_backward(box.stored_tail, record.end());
  for_each_field(box, [&](auto value, BitField field) { put(record, field, static_cast<std::uint32_t>(value)); });
  return record;
}

boxstruct decoded(const Record& record) {
  boxstruct box;
  std::ranges::copy(std::span(record).last(box.stored_tail.size()), box.stored_tail.begin());
  // Casting to the member's own type brings signs back: an offset stored as 0xFFFB is read as
  // 65531 and becomes -5.
  for_each_field(box,
                 [&]<class Value>(Value& value, BitField field) { value = static_cast<Value>(get(record, field)); });
  return box;
}

}  // namespace

bool write_xybox_file(const std::string& path, std::span<const boxstruct> boxes) {
  Header header{};
  std::ranges::copy(signature, header.begin());
  put(header, version_field, format_version);
  for (const BitField field : {count_field, second_count_field}) {
    put(header, field, static_cast<std::uint32_t>(boxes.size()));
  }

  DataWriter writer;
  writer.write(header);
  for (const boxstruct& box : boxes) writer.write(encoded(box));
  return writer.save(path);
}

std::optional<BoxFile> read_xybox_file(const std::string& path) {
  const std::optional<LoadedFile> mapping = LoadedFile::open(path);
  if (!mapping) return std::nullopt;
  DataReader reader(mapping->bytes());
  const auto header = reader.read<Header>();
  if (!reader.ok()) return std::nullopt;

  BoxFile file;
  std::copy_n(header.begin(), file.head.text.size(), file.head.text.begin());
  file.head.version = static_cast<std::uint8_t>(get(header, version_field));
  file.head.count = get(header, count_field);
  file.head.second_count = get(header, second_count_field);

  // The bytes that are left decide, not the header's counts: 100 bytes give two records, and the
  // last 28 are ignored.
  while (reader.remaining() >= sizeof(Record)) {
    const boxstruct box = decoded(reader.read<Record>());
    // The advance can be worked out only once the next box is known: lefts of 100 and 124 give 24,
    // and a break between them gives 0. The last box keeps the advance from its record.
    if (!file.boxes.empty() && file.boxes.back().fixed_pitch) {
      boxstruct& previous = file.boxes.back();
      previous.advance = box.break_before == BoxBreak::none ? static_cast<std::uint16_t>(box.left - previous.left) : 0;
    }
    file.boxes.push_back(box);
  }
  return file;
}

}  // namespace zelk
