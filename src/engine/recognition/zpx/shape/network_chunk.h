// The networks that a script file brings.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <vector>

#include "engine/recognition/zpx/data/shape_record.h"
#include "engine/recognition/zpx/shape/network.h"

namespace zelk {

// A network that checks the template matches of some characters.
struct ZpxGroup {
  ZPX_NET net;
  int representative = 0;                // the first of those characters
  std::vector<std::uint8_t> features{};  // which it takes, where the file names them
};

struct ZpxNetworks {
  std::vector<ZPX_NET> general;  // no pass uses them
  std::optional<ZPX_NET> accent_check;
  std::optional<ZPX_NET> digit_check;
  std::optional<ZpxGroup> selector;  // for all characters of a few rows
  std::vector<ZpxGroup> groups;
  std::array<int, zpx_code_count> group_of_code{};  // from 1; 0 for none
};
inline ZpxNetworks zpx_networks;

// Reads nothing when the networks are loaded already.
int zpx_read_net_chunk(ZpxReader& reader);
void zpx_free_net_chunk();

// Null when there is none.
ZpxGroup* zpx_net_for_code(int code, bool use_selector);

}  // namespace zelk
