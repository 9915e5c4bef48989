// Box files, in which the ground-truth and test tools exchange the boxes and codes of a page's characters.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "host/base/box.h"
#include "host/base/list.h"

namespace zelk {

// What separates a character from the one before it.
enum class BoxBreak : std::uint8_t { none = 0, space = 1, spaces = 2, new_line = 3 };

struct boxstruct {
  static constexpr std::uint8_t full_degree = 15;  // of boldness and slant

  // All four are inclusive.
  std::uint16_t left = 0;
  std::uint16_t right = 0;
  std::uint16_t top = 0;
  std::uint16_t bottom = 0;
  std::uint16_t code = 0;  // In code page 21.
  BoxBreak break_before = BoxBreak::none;

  // The rows of the sublines, from `top`.
  std::int16_t cap_offset = 0;
  std::int16_t x_offset = 0;
  std::int16_t baseline_offset = 0;
  std::int16_t descender_offset = 0;

  std::uint8_t boldness = 0;
  std::uint8_t slant = 0;
  std::uint8_t size = 0;  // The low five bits of the cap height.
  bool fixed_pitch = false;
  bool underlined = false;
  std::uint16_t advance = 0;  // Of a fixed-pitch box that was read: to the next box of its word.
  std::uint16_t region = 0;   // Not stored.

  // Bytes 16 to 35 of the record that it was read from, so that other tools' fields survive.
  std::array<std::uint8_t, 20> stored_tail{};

  I2BOX box() const { return {left, top, right + 1, bottom + 1}; }
  bool operator==(const boxstruct&) const = default;
};

using BOX_ILIST = ISLIST<boxstruct>;

struct FILEHEAD {
  std::array<char, 20> text{};
  std::uint8_t version = 0;
  std::uint32_t count = 0;
  std::uint32_t second_count = 0;
};

struct BoxFile {
  FILEHEAD head;
  std::vector<boxstruct> boxes;
};

[[nodiscard]] bool write_xybox_file(const std::string& path, std::span<const boxstruct> boxes);
// All whole records, whatever the header counts. Nothing when the file cannot be opened or its header is cut short.
std::optional<BoxFile> read_xybox_file(const std::string& path);

}  // namespace zelk
