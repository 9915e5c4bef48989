#include "engine/model/io/serial_header.h"

#include <gtest/gtest.h>

namespace zelk {
namespace {

using enum MemberKind;

constexpr MEMBER_INFO old_members[] = {{integer, 12}, {real, 64}, {integer_vector, 5}};
constexpr MEMBER_INFO new_members[] = {{integer, 12}, {real, -64}, {integer_vector, 9}, {list, 32, 1}, {flag, 1}};
constexpr CLASS_INFO old_table[] = {old_members};
constexpr CLASS_INFO new_table[] = {new_members, {}};

TEST(SerialFormat, ANewerProgramReadsAnOlderFile) {
  BIT_SERIAL out;
  write_serial_header(old_table, out);
  MemberWriter writer(out, old_table, 0);
  writer.write(-7);
  writer.write(2.5);
  writer.write_vector(std::vector{31, 4});
  out.write_bits(0xAB, 8);

  BIT_SERIAL in(out.bytes());
  const auto header = read_serial_header(in);
  ASSERT_TRUE(header);
  int offset = 0;
  std::vector<int> values;
  bool added_flag = true;
  MemberReader reader(in, *header, new_table, 0);
  reader.read(offset);
  reader.skip();
  reader.read_vector(values);
  EXPECT_EQ(reader.read_count(), 0);
  reader.read(added_flag);
  EXPECT_EQ(offset, -7);
  EXPECT_EQ(values, (std::vector{31, 4}));
  EXPECT_TRUE(added_flag);
  EXPECT_TRUE(header->members_of(1).empty());
  EXPECT_EQ(in.read_bits(8), 0xAB);
}

TEST(SerialFormat, OnlyAWholeHeaderIsAccepted) {
  BIT_SERIAL out;
  write_serial_header(new_table, out);
  std::vector<std::uint8_t> bytes = out.bytes();
  const auto read = [&](std::size_t size) {
    BIT_SERIAL in(ByteSpan(bytes).first(size));
    return read_serial_header(in);
  };
  EXPECT_EQ(read(bytes.size()).value().classes[0], std::vector(std::begin(new_members), std::end(new_members)));
  for (std::size_t size = 0; size < bytes.size(); ++size) EXPECT_FALSE(read(size)) << size;
  std::uint8_t& record_count = bytes[2];
  ASSERT_EQ(record_count--, 8);
  EXPECT_FALSE(read(bytes.size()));
}

}  // namespace
}  // namespace zelk
