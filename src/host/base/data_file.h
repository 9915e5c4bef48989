// Reading and writing data files. Files are little-endian, and nothing in them is trusted: every read is checked
// against the end of the data.

#pragma once

#include <bit>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

namespace zelk {

static_assert(std::endian::native == std::endian::little);

using ByteSpan = std::span<const std::uint8_t>;

template <class T>
concept Storable = std::is_trivially_copyable_v<T> && !std::is_pointer_v<T>;

// A whole file in memory. It is read, not mapped, so that replacing the file on disk cannot harm a running program.
// Copies share the bytes, which stay in place until the last is gone.
class LoadedFile {
 public:
  // Nothing when the path is no readable regular file.
  static std::optional<LoadedFile> open(const std::string& path);

  ByteSpan bytes() const { return {data_.get(), size_}; }

 private:
  std::shared_ptr<const std::uint8_t[]> data_;
  std::size_t size_ = 0;
};

// Failure sticks: after a read past the end or a failed `require`, every read answers zero or nothing. So read on,
// and test `ok` before the values are used.
class DataReader {
 public:
  DataReader() = default;
  explicit DataReader(ByteSpan bytes) : bytes_(bytes) {}

  bool ok() const { return ok_; }
  // Fails the reader unless the data meets a condition; answers `ok`.
  bool require(bool condition) { return ok_ = ok_ && condition; }

  std::size_t position() const { return position_; }
  std::size_t remaining() const { return ok_ ? bytes_.size() - position_ : 0; }
  bool at_end() const { return remaining() == 0; }
  void seek(std::size_t position) {
    if (require(position <= bytes_.size())) position_ = position;
  }
  void skip(std::size_t count) { read_bytes(count); }
  void align(std::size_t alignment) { skip((alignment - position_ % alignment) % alignment); }

  ByteSpan read_bytes(std::size_t count) {
    if (!require(count <= remaining())) return {};
    position_ += count;
    return bytes_.subspan(position_ - count, count);
  }
  // Reads a text that must be there, such as a file's signature.
  bool expect(std::string_view text);

  template <Storable T>
  T read() {
    T value{};
    read_into(std::span<T>(&value, 1));
    return value;
  }
  template <Storable T, std::size_t Extent>
  void read_into(std::span<T, Extent> values) {
    const ByteSpan source = read_bytes(values.size_bytes());
    if (!source.empty()) std::memcpy(values.data(), source.data(), source.size());
  }
  // The count is checked before anything is allocated.
  template <Storable T>
  std::vector<T> read_vector(std::size_t count) {
    std::vector<T> values(has_room_for<T>(count) ? count : 0);
    read_into(std::span(values));
    return values;
  }
  // The values where they lie, without a copy. Fails when they are not aligned for T.
  template <Storable T>
  std::span<const T> view(std::size_t count) {
    const std::uint8_t* start = bytes_.data() + position_;
    if (!has_room_for<T>(count) || !require(reinterpret_cast<std::uintptr_t>(start) % alignof(T) == 0)) return {};
    skip(count * sizeof(T));
    return {reinterpret_cast<const T*>(start), count};
  }

 private:
  template <class T>
  bool has_room_for(std::size_t count) {
    return require(count <= remaining() / sizeof(T));
  }

  ByteSpan bytes_;
  std::size_t position_ = 0;
  bool ok_ = true;
};

// Replaces a file in one step, so that no reader ever sees half of it.
[[nodiscard]] bool save_file(const std::string& path, ByteSpan bytes);

// Builds in memory what a DataReader reads.
class DataWriter {
 public:
  template <Storable T>
  void write(const T& value) {
    write_all(std::span<const T>(&value, 1));
  }
  // The elements of a vector, array, span or string view, without a count.
  template <class Range>
  void write_all(const Range& values) {
    static_assert(Storable<std::remove_cvref_t<decltype(*std::data(values))>>);
    const auto* start = reinterpret_cast<const std::uint8_t*>(std::data(values));
    bytes_.insert(bytes_.end(), start, start + std::size(values) * sizeof(*std::data(values)));
  }
  void write_text(std::string_view text) { write_all(text); }
  void align(std::size_t alignment) { bytes_.resize((bytes_.size() + alignment - 1) / alignment * alignment); }
  // Fills in a value that was not known when its place was written.
  template <Storable T>
  void overwrite(std::size_t position, const T& value) {
    std::memcpy(&bytes_.at(position + sizeof(T) - 1) - (sizeof(T) - 1), &value, sizeof(T));
  }

  std::size_t position() const { return bytes_.size(); }
  const std::vector<std::uint8_t>& bytes() const { return bytes_; }
  [[nodiscard]] bool save(const std::string& path) const { return save_file(path, bytes_); }

 private:
  std::vector<std::uint8_t> bytes_;
};

}  // namespace zelk
