// Writing and reading the class table, and the members that are more than one field.

#include "engine/model/io/serial_header.h"

#include <algorithm>
#include <cstdlib>

namespace zelk {
namespace {

// Encodes the class table that opens a stream, and the members that need more than a single field.
// The header holds two counts, then the members of each class as 40-bit records of kind, width and
// nested class, each class closed by a zero kind. After that, MemberReader and MemberWriter move
// through an object's members one call at a time. The reader asks the file's table whether a
// member is there, and the program's table how wide a scalar is.
constexpr int class_count_bits = 16;
constexpr int record_count_bits = 24;
constexpr int kind_bits = 8;
constexpr int width_bits = 16;
constexpr int class_index_bits = 16;
constexpr int end_of_class = 0;
constexpr int max_field_bits = 32;

int count_bits(MemberKind kind) { return kind == MemberKind::list ? 32 : 24; }

// Each member uses up one of the records that the header announced, and so does the end of the class.
std::vector<MEMBER_INFO> read_class(BIT_SERIAL& stream, int class_count, int& records_left) {
  std::vector<MEMBER_INFO> members;
  // The budget is checked before each record, so a class whose end is missing stops at the
  // announced total instead of running on.
  while (stream.require(records_left-- > 0)) {
    const int kind = stream.read_bits(kind_bits);
    if (kind == end_of_class) break;
    // The negative argument asks for sign extension, without which the width of a retired member
    // would come back as a large positive number.
    const int width = stream.read_bits(-width_bits);
    const int nested = stream.read_bits(class_index_bits);
    // An index beyond the file's classes is replaced, so that it cannot be used to look one up.
    members.push_back({static_cast<MemberKind>(kind), width, nested < class_count ? nested : no_nested_class});
  }
  return members;
}

}  // namespace

void write_serial_header(ClassTable table, BIT_SERIAL& stream) {
  // The table ends with an empty class, which both counts include.
  std::size_t records = table.size() + 1;
  // Classes with 2 and 3 members give 3 end marks and 5 members, 8 records in all.
  for (CLASS_INFO members : table) records += members.size();
  stream.write_bits(table.size() + 1, class_count_bits);
  stream.write_bits(records, record_count_bits);
  for (CLASS_INFO members : table) {
    for (const MEMBER_INFO& member : members) {
      stream.write_bits(static_cast<int>(member.kind), kind_bits);
      stream.write_bits(member.width, width_bits);
      stream.write_bits(member.class_index, class_index_bits);
    }
    stream.write_bits(end_of_class, kind_bits);
  }
  stream.write_bits(end_of_class, kind_bits);
}

std::optional<SerialHeader> read_serial_header(BIT_SERIAL& stream) {
  const int class_count = stream.read_bits(class_count_bits) - 1;
  int records_left = stream.read_bits(record_count_bits);
  // Even an empty class takes the 8 bits of its end mark, which bounds the class count by what is
  // left of the stream.
  if (!stream.require_room(class_count, kind_bits)) return std::nullopt;
  SerialHeader header;
  // The `<=` takes in the empty class at the end of the table, which is then removed again.
  for (int i = 0; i <= class_count; ++i) header.classes.push_back(read_class(stream, class_count, records_left));
  header.classes.pop_back();
  if (stream.eof()) return std::nullopt;
  return header;
}

bool write_serial_header(const std::string& path, ClassTable table, BIT_SERIAL& stream) {
  if (!stream.create(path)) return false;
  write_serial_header(table, stream);
  return true;
}

std::optional<SerialHeader> read_serial_header(const std::string& path, BIT_SERIAL& stream) {
  return stream.open(path) ? read_serial_header(stream) : std::nullopt;
}

// next() has already moved on, hence the -1. As scalars are read at the program's width, a member
// may change the sign of its width but not the size.
int MemberReader::own_width() const { return std::abs(own_[position_ - 1].width); }

void MemberReader::skip() {
  if (!next()) return;
  // Fields are read in pieces of up to 32 bits, so a 64-bit real goes in two.
  for (int bits = own_width(); bits > 0; bits -= max_field_bits) stream_.read_bits(std::min(bits, max_field_bits));
}

void MemberReader::read_vector(std::vector<int>& values) {
  if (!next()) return;
  const int width = stored_[position_ - 1].width;
  const int count = stream_.read_bits(count_bits(MemberKind::integer_vector));
  values = stream_.read_fields<int>(count, width);
}

int MemberReader::read_count() {
  if (!next()) return 0;
  const int count = stream_.read_bits(count_bits(own_[position_ - 1].kind));
  // A count that cannot fit, even at one bit for each element, marks the stream as failed and
  // gives the caller nothing to read.
  return stream_.require_room(count, 1) ? count : 0;
}

void MemberWriter::write_vector(std::span<const int> values) {
  const MEMBER_INFO& member = next();
  stream_.write_bits(values.size(), count_bits(member.kind));
  for (int value : values) stream_.write_bits(value, member.width);
}

void MemberWriter::write_count(int count) { stream_.write_bits(count, count_bits(next().kind)); }

}  // namespace zelk
