// Looking up, writing and reading the sets.

#include "engine/model/choice/ambiguity_sets.h"

#include <algorithm>
#include <iterator>
#include <memory>

#include "host/base/bit_serial.h"

namespace zelk {
namespace {

// These widths are the stream's format, shared by writer and reader; changing one makes streams
// already written unreadable.
constexpr int set_count_bits = 15;
constexpr int choice_count_bits = 9;
constexpr int length_bits = 4;
constexpr int score_bits = 8;
constexpr int character_bits = 16;

// The count comes first, then length, score and text of each choice. A set with the single choice
// "ab" takes 9 + 4 + 8 + 2 * 16 = 53 bits.
void write_set(const CLASS_CH_LIST& set, BIT_SERIAL& stream) {
  stream.write_bits(static_cast<std::uint32_t>(std::ranges::distance(set)), choice_count_bits);
  for (const CLASS_CH& choice : set) {
    stream.write_bits(choice.length(), length_bits);
    stream.write_bits(choice.distance, score_bits);
    for (const char16_t character : choice.get_str()) stream.write_bits(character, character_bits);
  }
}

void read_set(BIT_SERIAL& stream, CLASS_CH_LIST& set) {
  // The test for the end of the stream stops a cut-off set from being filled up to its stated
  // count.
  for (int count = stream.read_bits(choice_count_bits); count > 0 && !stream.eof(); --count) {
    auto choice = std::make_unique<CLASS_CH>();
    const int length = stream.read_bits(length_bits);
    choice->distance = static_cast<std::int16_t>(stream.read_bits(-score_bits));
    const std::vector<char16_t> text = stream.read_fields<char16_t>(length, character_bits);
    choice->set_string({text.data(), text.size()});
    set.push_back(std::move(choice));
  }
}

}  // namespace

// The base is built first, so `ch_count()` already counts the copied classes. Missing lists leave
// empty sets, and surplus lists are ignored. The choices are copied, so the caller keeps its own.
AMBIG_CH::AMBIG_CH(const CLASSIND& classes, std::span<const CLASS_CH_LIST> lists)
    : CLASSIND(classes), sets_(ch_count()) {
  for (std::size_t index = 0; index < std::min(sets_.size(), lists.size()); ++index)
    for (const CLASS_CH& choice : lists[index]) sets_[index].push_back(std::make_unique<CLASS_CH>(choice));
}

// The lookup may add a class but no set, so a new class lies past the end of `sets_` and gives
// null. The pointer is good until the sets are cleared or read anew.
CLASS_CH_LIST* AMBIG_CH::ch_to_ambigs(const CLASS_CH& choice) {
  const int index = ch_to_index(choice);
  return index >= 0 && index < std::ssize(sets_) ? &sets_[index] : nullptr;
}

bool AMBIG_CH::serialize(BIT_SERIAL& stream) const {
  const auto is_too_long = [](const CLASS_CH_LIST& set) {
    return std::ranges::distance(set) >= 1 << choice_count_bits;
  };
  // All limits are tested before the first bit is written, so a refusal leaves the stream as it
  // was.
  if (sets_.size() >= 1 << set_count_bits || std::ranges::any_of(sets_, is_too_long)) return false;
  stream.write_bits(static_cast<std::uint32_t>(sets_.size()), set_count_bits);
  for (const CLASS_CH_LIST& set : sets_) write_set(set, stream);
  CLASSIND::serialize(stream);
  return true;
}

// Reads in the order of `serialize`, sets before classes. If the classes fail, the sets already
// read are dropped too.
bool AMBIG_CH::deserialize(BIT_SERIAL& stream) {
  clear();
  for (int count = stream.read_bits(set_count_bits); count > 0 && !stream.eof(); --count)
    read_set(stream, sets_.emplace_back());
  if (CLASSIND::deserialize(stream)) return true;
  clear();
  return false;
}

}  // namespace zelk
