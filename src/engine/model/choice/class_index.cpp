// The classes are kept in the order of their numbers, and found through buckets by their first character.

#include "engine/model/choice/class_index.h"

#include <algorithm>
#include <cstdint>
#include <string>

#include "host/base/bit_serial.h"

namespace zelk {
namespace {

constexpr int min_capacity = 256;

constexpr int count_bits = 20;
// Four bits hold lengths up to 15, which is CLASS_CH::max_length; the two must change together.
constexpr int entry_length_bits = 4;
constexpr int entry_character_bits = 16;

}  // namespace

void CLASSIND::setup(int capacity) {
  // Clearing also resets the capacity to 0, so it has to come before the new one is set.
  clear();
  capacity_ = std::max(capacity, min_capacity);
}

int CLASSIND::find(std::u16string_view text) const {
  for (int index : buckets_[bucket_of(text)]) {
    // A bucket mixes strings whose first characters agree modulo 256, such as U+0061 and U+0161,
    // so the whole string is compared.
    if (entries_[index].get_str() == text) return index;
  }
  return -1;
}

int CLASSIND::ch_to_index(std::u16string_view text) {
  // Entries hold cut strings. Without the same cut here, a longer string would never be found and
  // would be added again each time.
  text = text.substr(0, CLASS_CH::max_length);
  const int known = find(text);
  if (known >= 0 || ch_count() >= capacity_) return known;
  store(ch_count(), text);
  return ch_count() - 1;
}

int CLASSIND::set_index(int index, const CLASS_CH& choice) {
  const std::vector<int>& bucket = buckets_[bucket_of(choice.get_str())];
  // Being in the bucket proves that the index has an entry, so the access after it is in range.
  if (std::ranges::count(bucket, index) > 0 && entries_[index] == choice) return index;
  if (index < 0 || index >= capacity_ || ch_count() >= capacity_) return -1;
  // The text is copied because the choice may itself be an entry of this index.
  store(index, choice.safe_get_str());
  return index;
}

void CLASSIND::store(int index, std::u16string_view text) {
  // An index beyond the end leaves empty entries in between. They are in no bucket, so find() does
  // not return them.
  if (index >= ch_count()) entries_.resize(index + 1);
  CLASS_CH& entry = entries_[index];
  // The old bucket follows from the old string, so this must happen before the string is replaced.
  std::erase(buckets_[bucket_of(entry.get_str())], index);
  entry.set_string(text);
  entry.tag = static_cast<std::uint16_t>(index);
  entry.set_classifier(CLASSIFIER_NAME::SYSTEM);
  buckets_[bucket_of(text)].push_back(index);
}

void CLASSIND::serialize(BIT_SERIAL& stream) const {
  stream.write_bits(capacity_, count_bits);
  stream.write_bits(ch_count(), count_bits);
  for (const CLASS_CH& entry : entries_) {
    stream.write_bits(entry.length(), entry_length_bits);
    for (char16_t ch : entry.get_str()) stream.write_bits(ch, entry_character_bits);
  }
}

bool CLASSIND::deserialize(BIT_SERIAL& stream) {
  setup(stream.read_bits(count_bits));
  const int count = stream.read_bits(count_bits);
  stream.require(count <= capacity_);
  for (int i = 0; i < count && !stream.eof(); ++i) {
    std::u16string text(stream.read_bits(entry_length_bits), u'\0');
    for (char16_t& ch : text) ch = static_cast<char16_t>(stream.read_bits(entry_character_bits));
    // Indices are handed out in reading order, so the entries must be written from index 0
    // upwards.
    ch_to_index(text);
  }
  if (stream.eof()) clear();
  return !stream.eof();
}

}  // namespace zelk
