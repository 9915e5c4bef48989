// The self-describing serial format. A stream opens with a table of its classes and their members, so that a program
// can read the files of a version that had fewer members, or members that have since been retired. Classes and
// members are matched by position.

#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <type_traits>
#include <vector>

#include "host/base/bit_serial.h"

namespace zelk {

enum class MemberKind : std::uint8_t {
  integer = 1,
  real = 2,  // 32 or 64 bits
  flag = 4,
  embedded = 5,        // the nested class's members
  list = 6,            // a 32-bit count, then the elements
  integer_vector = 8,  // a 24-bit count, then the integers
  array = 10,          // a 24-bit count, then the elements
};

inline constexpr int no_nested_class = 0xFFFF;

struct MEMBER_INFO {
  MemberKind kind = MemberKind::integer;
  int width = 0;  // in bits; a retired member keeps its place, with its old width negated
  int class_index = no_nested_class;

  bool is_stored() const { return width > 0; }
  bool operator==(const MEMBER_INFO&) const = default;
};

using CLASS_INFO = std::span<const MEMBER_INFO>;
using ClassTable = std::span<const CLASS_INFO>;

// The class table that a file came with. A default one holds no class, so nothing is read through it.
struct SerialHeader {
  std::vector<std::vector<MEMBER_INFO>> classes;

  // Empty for a class that the file does not have.
  CLASS_INFO members_of(int class_index) const {
    return class_index >= 0 && class_index < std::ssize(classes) ? CLASS_INFO(classes[class_index]) : CLASS_INFO();
  }
};

void write_serial_header(ClassTable table, BIT_SERIAL& stream);
// Nothing when the header is cut short or inconsistent.
std::optional<SerialHeader> read_serial_header(BIT_SERIAL& stream);

// The same, creating or opening the file first. The body follows, and then the stream's `close`.
[[nodiscard]] bool write_serial_header(const std::string& path, ClassTable table, BIT_SERIAL& stream);
std::optional<SerialHeader> read_serial_header(const std::string& path, BIT_SERIAL& stream);

// Reads one object: one call for each member of the program's class, in order. A member that the file does not hold
// is left as it is. The stream's `eof` tells of failure.
class MemberReader {
 public:
  MemberReader(BIT_SERIAL& stream, const SerialHeader& header, ClassTable table, int class_index)
      : stream_(stream), own_(table[class_index]), stored_(header.members_of(class_index)) {}

  // Moves past an embedded or composite member; true when the file holds it, and the caller must read it.
  bool next() { return ++position_ <= stored_.size() && stored_[position_ - 1].is_stored(); }

  // An integer, enumeration, flag or real. Signed types get their sign extended.
  template <class T>
  void read(T& value) {
    if (!next()) return;
    if constexpr (std::is_floating_point_v<T>) {
      value = static_cast<T>(own_width() == 64 ? stream_.read_double() : stream_.read_float());
    } else {
      value = static_cast<T>(stream_.read_bits(std::is_signed_v<T> ? -own_width() : own_width()));
    }
  }
  // Drops a scalar member, retired or not.
  void skip();
  // The elements have the file's width, and no sign.
  void read_vector(std::vector<int>& values);
  // Of a list or array, whose elements the caller then reads; 0 when the file does not hold the member.
  int read_count();

 private:
  int own_width() const;

  BIT_SERIAL& stream_;
  CLASS_INFO own_;
  CLASS_INFO stored_;
  std::size_t position_ = 0;
};

// Writes one object: one call for each member of its class, in order.
class MemberWriter {
 public:
  MemberWriter(BIT_SERIAL& stream, ClassTable table, int class_index) : stream_(stream), own_(table[class_index]) {}

  // Moves past a retired member, or past an embedded or composite one that the caller writes.
  const MEMBER_INFO& next() { return own_[position_++]; }

  template <class T>
  void write(T value) {
    const MEMBER_INFO& member = next();
    if (!member.is_stored()) return;
    if constexpr (std::is_floating_point_v<T>) {
      member.width == 64 ? stream_.write_double(value) : stream_.write_float(static_cast<float>(value));
    } else {
      stream_.write_bits(static_cast<std::uint32_t>(value), member.width);
    }
  }
  void write_vector(std::span<const int> values);
  // Of a list or array, whose elements the caller then writes.
  void write_count(int count);

 private:
  BIT_SERIAL& stream_;
  CLASS_INFO own_;
  std::size_t position_ = 0;
};

}  // namespace zelk
