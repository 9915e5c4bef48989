// Spells out the Ravlin codes that stand for several letters, and converts between codes and an 8-bit code page.
#pragma once

#include <array>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/model/characters/ravlin.h"

namespace zelk::style {

// Every digraph and trigraph, fractions included, becomes its two or three codes.
std::vector<Ravlin> expand_ligatures(std::span<const Ravlin> codes);
// Only the ligatures of letters do.
std::vector<Ravlin> codes_split_ligatures(std::span<const Ravlin> codes);

// The code of each byte, `Ravlin::null` for none. The upper half is that of Windows 1252. There is no other table, so
// this one is always selected.
const std::array<Ravlin, 256>& codepage_select_default();

// Nothing when a byte has no code.
std::optional<std::vector<Ravlin>> codepage_bytes_to_codes(std::string_view bytes);
// Ligatures are spelt out, and a code without a byte is dropped.
std::string codepage_codes_to_bytes(std::span<const Ravlin> codes);

}  // namespace zelk::style
