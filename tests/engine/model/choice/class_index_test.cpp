/*
 * Checks that CLASSIND numbers strings in order of arrival, and that it survives copying and
 * serializing.
 */
#include "engine/model/choice/class_index.h"

#include <gtest/gtest.h>

#include "host/base/bit_serial.h"

namespace zelk {
namespace {

TEST(ClassIndex, AddsUnknownStringsUntilItIsFull) {
  CLASSIND index;
  index.setup(10);
  int expected = 0;
  for (std::u16string_view text : {u"f", u"ff", u"\u0166"}) EXPECT_EQ(index.ch_to_index(text), expected++);
  EXPECT_EQ(index.ch_to_index(u'f'), 0);
  EXPECT_EQ(index.index_to_ch(3), nullptr);

  const CLASS_CH x(CLASSIFIER_NAME::SYSTEM, 0, u'x');
  EXPECT_EQ(index.set_index(256, x), -1);
  // A setup for 10 still accepts index 255 but not 256. With 255 taken, y finds no place although
  // 3 to 254 are unused, so new strings go after the highest index.
  EXPECT_EQ(index.set_index(255, x), 255);
  EXPECT_EQ(index.set_index(255, x), 255);
  EXPECT_EQ(index.ch_to_index(u'y'), -1);
  EXPECT_EQ(CLASSIND(index).ch_to_index(x), 255);
}

TEST(ClassIndex, ReadsBackWholeOrNotAtAll) {
  CLASSIND index, copy;
  index.setup(300);
  for (std::u16string_view text : {u"a", u"ffi", u"\u20AC"}) index.ch_to_index(text);
  BIT_SERIAL out;
  index.serialize(out);

  BIT_SERIAL whole(out.bytes()), cut(ByteSpan(out.bytes()).first(out.bytes().size() - 1));
  ASSERT_TRUE(copy.deserialize(whole));
  EXPECT_EQ(copy.capacity(), 300);
  EXPECT_EQ(copy.find(u"\u20AC"), 2);
  EXPECT_EQ(copy.index_to_ch(1)->get_str(), u"ffi");
  // The copy already held three strings, so a failed read must also clear what was there before.
  EXPECT_FALSE(copy.deserialize(cut));
  EXPECT_EQ(copy.ch_count(), 0);
}

}  // namespace
}  // namespace zelk
