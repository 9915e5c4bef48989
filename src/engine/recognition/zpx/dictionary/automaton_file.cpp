// Loads a compiled word list: a header, a body of tables, and the arcs.

#include <algorithm>

#include "engine/recognition/zpx/dictionary/automaton.h"
#include "engine/recognition/zpx/runtime/streams.h"

namespace zelk {
namespace {

// Offsets in the header. Tables are named by their offsets from its start.
namespace field {
// Numbers of more than one byte are big-endian. arc_size takes bytes 68 to 71 and so ends the
// basic header of 72; class_table_count lies beyond that and is read only when the header is
// longer.
enum {
  symbol_count = 4,
  reference_mode = 5,
  first_short = 6,
  first_medium = 7,
  first_far = 8,
  first_label = 9,
  character_table = 10,
  short_table = 12,
  medium_table = 14,
  body_end = 18,
  class_tables = 20,
  prefix_symbol = 23,
  header_size = 32,
  options = 34,
  dense_symbol = 35,
  subdictionary_table = 42,
  subdictionary_count = 47,
  skip_symbol = 52,
  arc_size = 68,
  class_table_count = 82,
};
}  // namespace field

// Offsets in the record of a class table.
namespace class_field {
enum { record_size = 0, last_character = 1, number = 3, first_character = 5, character_count = 6, entries = 8 };
}  // namespace class_field

constexpr int basic_header_size = 72;
constexpr int one_page_mode = 2;
constexpr int annotations_option = 1;
constexpr int wide_entries_option = 2;
constexpr int descriptor_size = 36;
constexpr int root_in_descriptor = 9;
constexpr int not_in_alphabet = 255;

// Offsets count from the reader's start. Each call moves the position, so a run of bytes needs its
// own seek just before it.
int number_at(ZpxReader& reader, int offset, int size) {
  reader.seek(offset);
  return static_cast<int>(reader.big_endian(size));
}

}  // namespace

// Class table 0 spells the characters.
void ZPX_DICT::read_alphabet(ZpxReader& tables, int offset, int record_count, bool has_wide_entries) {
  const int record_size = number_at(tables, offset + class_field::record_size, 1);
  for (int index = 0; index < record_count; ++index) {
    const int record = offset + index * record_size;
    if (number_at(tables, record + class_field::number, 1) != 0) continue;
    const int first = number_at(tables, record + class_field::first_character, 1);
    // A last character of 0 means that the count decides: first 65 with a count of 26 ends at 65 +
    // 26 - 1 = 90.
    const int stated_last = number_at(tables, record + class_field::last_character, 1);
    const int last =
        stated_last != 0 ? stated_last : first + number_at(tables, record + class_field::character_count, 2) - 1;
    tables.seek(number_at(tables, record + class_field::entries, 2));
    // Stopping at 255 keeps the index inside alphabet_, whatever the record states.
    for (int character = first; character <= std::min<int>(last, alphabet_.size() - 1); ++character) {
      const int entry = tables.byte();
      // A narrow entry packs both numbers into one byte: 22 is symbol 20 after 22 % 4 = 2
      // prefixes. A wide entry has a second byte, which is read even for a character outside the
      // alphabet, so that the next entry starts in the right place.
      const int prefix_count = has_wide_entries ? tables.byte() : entry % symbol_step;
      if (entry != not_in_alphabet) {
        alphabet_[character] = {has_wide_entries ? entry : entry - prefix_count, prefix_count};
      }
    }
  }
}

std::optional<ZPX_DICT> ZPX_DICT::load(ZpxReader& reader) {
  // The size is peeked at through a copy, because the body is counted from the header's first byte
  // and reader must still stand there to read it whole.
  ZpxReader ahead = reader;
  const int body_end = number_at(ahead, static_cast<int>(reader.position()) + field::body_end, 2);
  const ByteSpan table_bytes = reader.read_bytes(body_end);
  ZpxReader tables(table_bytes);
  const auto byte = [&](int offset) { return number_at(tables, offset, 1); };
  const auto word = [&](int offset) { return number_at(tables, offset, 2); };
  // A failed check does not return here: tables remembers it, and it is passed on to reader once
  // the arcs are read.
  tables.require(byte(field::header_size) >= basic_header_size && byte(field::header_size) <= body_end);
  tables.require(word(field::class_tables) != 0);

  ZPX_DICT dictionary;
  dictionary.first_short_ = byte(field::first_short);
  dictionary.first_medium_ = byte(field::first_medium);
  dictionary.first_far_ = byte(field::first_far);
  dictionary.first_label_ = byte(field::first_label);
  dictionary.symbol_count_ = byte(field::symbol_count);
  dictionary.prefix_symbol_ = byte(field::prefix_symbol);
  dictionary.dense_symbol_ = byte(field::dense_symbol);
  dictionary.skip_symbol_ = byte(field::skip_symbol);
  dictionary.character_table_ = word(field::character_table);
  dictionary.short_table_ = word(field::short_table);
  dictionary.medium_table_ = word(field::medium_table);
  dictionary.has_one_page_ = byte(field::reference_mode) == one_page_mode;
  dictionary.has_annotations_ = (byte(field::options) & annotations_option) != 0;
  if (byte(field::header_size) > basic_header_size) {
    dictionary.read_alphabet(tables, word(field::class_tables), byte(field::class_table_count),
                             (byte(field::options) & wide_entries_option) != 0);
  }
  // Two steps lead to a root: a two-byte table entry gives the descriptor's offset, and bytes 9 to
  // 11 of the descriptor hold the root.
  for (int index = 0; index < byte(field::subdictionary_count); ++index) {
    const int descriptor = word(word(field::subdictionary_table) + 2 * index);
    tables.require(descriptor + descriptor_size <= body_end);
    dictionary.roots_.push_back(number_at(tables, descriptor + root_in_descriptor, 3));
  }

  const int arc_size = number_at(tables, field::arc_size, 4);
  // The pages must be fewer than the byte values from first_far_ up to first_label_. With three
  // such values 196607 bytes pass, as 196607 / 65536 is 2, and 196608 are refused. A size with its
  // top bit set turns negative and is refused too.
  tables.require(arc_size >= 0 && arc_size / page_size < dictionary.first_label_ - dictionary.first_far_);
  const ByteSpan arcs = reader.read_bytes(arc_size);
  if (!reader.require(tables.ok())) return std::nullopt;
  dictionary.tables_.assign(table_bytes.begin(), table_bytes.end());
  dictionary.arcs_.assign(arcs.begin(), arcs.end());
  dictionary.loaded_size_ = arc_size;
  if (!dictionary.roots_.empty()) dictionary.loaded_root_ = dictionary.roots_.front();
  return dictionary;
}

}  // namespace zelk
