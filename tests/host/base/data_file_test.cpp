/*
 * Checks that binary data survives a round trip, both as whole bytes in a file and as fields of
 * single bits. The readers are also driven past their end or given impossible counts, and must
 * then return empty or zero values and remember the failure.
 */
#include "host/base/data_file.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <limits>

#include "host/base/bit_serial.h"

namespace zelk {
namespace {

TEST(DataFile, ReadsBackWhatWasSaved) {
  DataWriter writer;
  writer.write_text("ZLK");
  writer.align(4);
  // Holds the place of the count. The text and its padding fill bytes 0 to 3, so this lies at
  // offset 4, where the real count of 2 is written later.
  writer.write<std::uint32_t>(0);
  writer.write_all(std::vector{1.5f, -2.0f});
  writer.overwrite<std::uint32_t>(4, 2);
  const std::string path = testing::TempDir() + "zelk_data_file_test";
  ASSERT_TRUE(writer.save(path));
  // The file is emptied and removed before anything is read, so the loaded bytes must not depend
  // on it.
  const auto file = LoadedFile::open(path);
  std::fclose(std::fopen(path.c_str(), "w"));  // as copying another file over it begins
  std::remove(path.c_str());
  ASSERT_TRUE(file);

  DataReader reader(file->bytes());
  EXPECT_TRUE(reader.expect("ZLK"));
  reader.align(4);
  const auto values = reader.view<float>(reader.read<std::uint32_t>());
  EXPECT_EQ(std::vector(values.begin(), values.end()), (std::vector{1.5f, -2.0f}));
  EXPECT_TRUE(reader.ok() && reader.at_end());
  EXPECT_FALSE(LoadedFile::open(path));
  EXPECT_FALSE(LoadedFile::open(testing::TempDir()));
}

TEST(DataFile, AnAbsurdCountFailsForGood) {
  const std::uint8_t bytes[] = {1, 2, 3, 4};
  DataReader reader(bytes);
  // Times four bytes, this count wraps round to exactly 4, the length of the data, so a check on
  // the product alone would let it pass.
  EXPECT_TRUE(reader.read_vector<std::uint32_t>(std::numeric_limits<std::size_t>::max() / 4 + 2).empty());
  // The first byte is 1, but after the failure reads give 0.
  EXPECT_EQ(reader.read<std::uint8_t>(), 0);
  EXPECT_FALSE(reader.ok());
}

TEST(BitSerial, FieldsCrossBytesAndTheEndIsNoticed) {
  BIT_SERIAL out;
  // Only the low three bits of 0xFD are kept, binary 101, which reads back as 5.
  out.write_bits(0xFD, 3);
  out.write_bits(0x80000001, 32);
  out.write_bits(-300, 13);
  out.write_double(0.1);

  BIT_SERIAL in(out.bytes());
  EXPECT_EQ(in.read_bits(3), 5);
  EXPECT_EQ(static_cast<std::uint32_t>(in.read_bits(32)), 0x80000001);
  // A negative width asks for a signed field, so the 13 bits come back as -300.
  EXPECT_EQ(in.read_bits(-13), -300);
  EXPECT_EQ(in.read_double(), 0.1);
  EXPECT_FALSE(in.eof());
  // The fields fill whole bytes, so this first bit beyond them is what sets eof.
  EXPECT_EQ(in.read_bits(1), 0);
  EXPECT_TRUE(in.eof());
  EXPECT_FALSE(out.create("/no/such/folder/file"));
}

TEST(BitSerial, WordsNeedNotStartOnAByte) {
  const std::vector<std::uint32_t> words{0x80000001, 7, 0xFFFFFFFF};
  BIT_SERIAL out;
  out.write_bits(5, 3);
  for (const std::uint32_t word : words) out.write_bits(word, 32);
  out.write_bits(2, 2);

  BIT_SERIAL in(out.bytes());
  EXPECT_EQ(in.read_bits(3), 5);
  EXPECT_EQ(in.read_words(3), words);
  EXPECT_EQ(in.read_bits(2), 2);
  // After 3 + 96 + 2 bits only the padding of the last byte is left, too little for a word.
  EXPECT_TRUE(in.read_words(1).empty());
  EXPECT_TRUE(in.eof());
}

}  // namespace
}  // namespace zelk
