// Files of prototypes, for tools: a count, then for each a fixed block and the rows of its two templates.

#include <cmath>

#include "engine/recognition/classify/amm/memory.h"
#include "host/base/data_file.h"

namespace zelk {
namespace {

// Sixteen bytes in the file: the two sizes, then twelve bytes that are written as zeros and
// ignored on reading.
struct StoredBitmap {
  std::int16_t width = 0;
  std::int16_t height = 0;
  std::array<std::uint8_t, 12> unused{};
};

StoredBitmap size_of(const MM_DATA& bitmap) {
  return {static_cast<std::int16_t>(bitmap.width()), static_cast<std::int16_t>(bitmap.height())};
}

// The block's fields in their order. `field` takes a zero of the stored type and the member, `gap` a number of bytes.
template <class Prototype, class Field, class Gap>
void visit_block(Prototype& prototype, Field field, Gap gap) {
  // This sequence of types and gaps is the file format. Writing and reading both walk it, so a
  // change here keeps them in step but makes files written earlier unreadable.
  gap(8);
  field(I2BOX(), prototype.first_box);
  gap(8);
  // The distance is stored without its pointer, which stays null in a prototype that load has just
  // made.
  field(std::int32_t{}, prototype.neighbour.distance);
  gap(12);
  field(std::int32_t{}, prototype.sibling.distance);
  field(float{}, prototype.mean_confidence);
  field(MM_SHRINK(), prototype.black_shrink);
  field(MM_SHRINK(), prototype.white_shrink);
  gap(8);
  field(std::int16_t{}, prototype.sample_count);
  field(std::uint16_t{}, prototype.serial);
  field(std::int16_t{}, prototype.uncertain_count);
  field(std::int16_t{}, prototype.black_count);
  field(std::int16_t{}, prototype.ink_area);
  field(std::int16_t{}, prototype.tall_single_count);
  gap(20);
  field(ProtoState{}, prototype.state);
  field(Flags<ProtoFlag>(), prototype.flags);
  field(std::int32_t{}, prototype.font);
  field(GlyphSize(), prototype.size);
  field(float{}, prototype.mean_fraction_x);
  field(float{}, prototype.mean_offset_y);
  field(float{}, prototype.mean_centroid_y);
}

using BlockEnd = std::array<std::uint8_t, 24>;

}  // namespace

void MM_PROTO::write(DataWriter& file) const {
  visit_block(
      *this, [&]<class Stored>(Stored, const auto& member) { file.write(static_cast<Stored>(member)); },
      [&](int bytes) { file.write_all(std::vector<std::uint8_t>(bytes)); });
  file.write(size_of(black));
  file.write(size_of(white));
  file.write(BlockEnd{});
  black.serialise(file);
  white.serialise(file);
}

void MM_PROTO::read(DataReader& file) {
  visit_block(
      *this, [&]<class Stored>(Stored, auto& member) { member = file.read<Stored>(); },
      [&](int bytes) { file.skip(bytes); });
  const auto black_size = file.read<StoredBitmap>();
  const auto white_size = file.read<StoredBitmap>();
  file.read<BlockEnd>();
  // The state arrives as a raw 32-bit number, so a damaged file could otherwise bring in a value
  // outside the enum.
  file.require(sample_count >= 0 && uncertain_count >= 0 && state >= ProtoState::inactive &&
               state <= ProtoState::active);
  // A NaN fails the comparison as well.
  for (const float offset : {mean_fraction_x, mean_offset_y, mean_centroid_y}) {
    file.require(std::abs(offset) <= max_coordinate);
  }
  black = MM_DATA::deserialise(file, black_size.width, black_size.height);
  white = MM_DATA::deserialise(file, white_size.width, white_size.height);
}

// Empties the class as it goes, since a prototype is destroyed once it is written. The links are
// therefore cut first, and the count is taken while the list is whole.
int MM_ACHAR::save(DataWriter& file) {
  const std::int32_t count = prototypes.size();
  file.write(count);
  amm_memory.unlink_prototypes();
  while (!prototypes.empty()) prototypes.pop_front()->write(file);
  return count;
}

// Reads into a separate list, so a failure returns -1 and leaves the class as it was. The loop
// stops at the first failure, whatever count a damaged file claims. The constructor takes a new
// serial number, which read replaces with the stored one.
int MM_ACHAR::load(DataReader& file) {
  const auto count = file.read<std::int32_t>();
  MM_PROTO_LIST loaded;
  for (int i = 0; i < count && file.ok(); ++i) loaded.emplace_back(this)->read(file);
  if (!file.ok() || count < 0) return -1;
  for (const MM_PROTO& prototype : loaded) cover(prototype.size);
  prototypes.splice_back(loaded);
  return count;
}

}  // namespace zelk
