// What the caller expects to find on a page.
#pragma once

#include <cstdint>

namespace zelk {

// Holds what a caller expects of a page and packs it into 32 bits for the exported interface.
// Three low bytes carry the expectations for columns, tables and graphics, and single bits above
// them carry the switches. from_bits and bits must keep the same layout, or a descriptor changes
// on its way across.
struct PageDescriptor {
  enum class Expect : std::uint8_t { unset = 0, none = 1, one = 2, automatic = 4 };

  Expect columns = Expect::automatic;  // of text
  Expect tables = Expect::automatic;
  Expect graphics = Expect::automatic;
  bool form = false;
  bool table_text_apart = false;  // text in tables gets zones of its own
  bool no_colour_parse = false;

  // The form in which a descriptor crosses the exported interface.
  static constexpr PageDescriptor from_bits(std::uint32_t bits) {
    // For example, 0x1040402 gives one column, automatic tables and graphics, and a form. The
    // bytes are not checked against the named values, and unknown high bits are dropped.
    return {Expect(bits & 0xFF),    Expect(bits >> 8 & 0xFF),           Expect(bits >> 16 & 0xFF),
            (bits & form_bit) != 0, (bits & table_text_apart_bit) != 0, (bits & no_colour_parse_bit) != 0};
  }
  constexpr std::uint32_t bits() const {
    return std::uint32_t(columns) | std::uint32_t(tables) << 8 | std::uint32_t(graphics) << 16 | (form ? form_bit : 0) |
           (table_text_apart ? table_text_apart_bit : 0) | (no_colour_parse ? no_colour_parse_bit : 0);
  }

  // The switches play no part here. A descriptor made from 0 is unset throughout, so it is neither
  // automatic nor limited to user zones.
  constexpr bool expects_all(Expect what) const { return columns == what && tables == what && graphics == what; }
  constexpr bool automatic() const { return expects_all(Expect::automatic); }
  constexpr bool user_zones_only() const { return expects_all(Expect::none); }
  bool operator==(const PageDescriptor&) const = default;

 private:
  static constexpr std::uint32_t form_bit = 0x1000000;
  static constexpr std::uint32_t table_text_apart_bit = 0x2000000;
  static constexpr std::uint32_t no_colour_parse_bit = 0x20000000;
};

constexpr PageDescriptor automatic_page{};
constexpr PageDescriptor user_zones_only_page{PageDescriptor::Expect::none, PageDescriptor::Expect::none,
                                              PageDescriptor::Expect::none};
constexpr PageDescriptor text_only_page{PageDescriptor::Expect::automatic, PageDescriptor::Expect::none,
                                        PageDescriptor::Expect::none};

}  // namespace zelk
