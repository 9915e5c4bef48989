/*
 * Loads a set of networks from a chunk into the shared zpx_networks and looks up the one that
 * belongs to a character code. The networks are gathered in a local object, which replaces the
 * shared one only when the whole chunk was read without error. Once a set is loaded, further
 * chunks are ignored until zpx_free_net_chunk empties it. Lookups return pointers into the shared
 * set, so they must not be kept beyond that call.
 */
#include "engine/recognition/zpx/shape/network_chunk.h"

#include <algorithm>

#include "engine/recognition/zpx/runtime/results.h"
#include "engine/recognition/zpx/runtime/streams.h"
#include "engine/recognition/zpx/shape/template_tables.h"

namespace zelk {
namespace {

constexpr int highest_extended_format = 100;
constexpr int format_with_accent_check = 2;
constexpr int format_with_digit_check = 3;
constexpr int accent_code_limit = 18;

// A network of all features whose codes lie below a limit.
std::optional<ZPX_NET> read_feature_net(ZpxReader& reader, int code_limit) {
  std::optional<ZPX_NET> net = zpx_net_read(reader);
  // A network that does not fit fails the reader, so the whole chunk is rejected in the end and
  // the callers need not test the result.
  reader.require(net && net->in_count() == zpx_feature_count && std::ranges::max(net->codes) < code_limit);
  return net;
}

void assign_prototypes(ZpxReader& reader, int group) {
  const int slot = reader.byte();
  if (!reader.require(slot < zpx_table_count)) return;
  auto& prototypes = zpx_template_tables.tables[slot].prototypes;
  for (int count = reader.be16(); count > 0; --count) {
    const int index = reader.be16();
    // The template tables have to be loaded first: while a table is empty, every index is out of
    // range.
    if (reader.require(index < std::ssize(prototypes))) prototypes[index].group = group;
  }
}

// Groups belong either to codes or, when the first one names its features, to prototypes.
void read_groups(ZpxReader& reader, int count, ZpxNetworks& networks) {
  bool by_code = true;
  int in_count = zpx_feature_count;
  for (int number = 1; number <= count; ++number) {
    ZpxGroup group;
    if (reader.byte() != 0) {
      if (number == 1) by_code = false;
      in_count = reader.byte();
      group.features = reader.read_vector<std::uint8_t>(in_count);
      assign_prototypes(reader, number);
    }
    std::optional<ZPX_NET> net = zpx_net_read(reader, true);
    if (!reader.require(net && net->in_count() == in_count)) return;
    for (int& code : net->codes) {
      const bool is_marked = (code & ZPX_NET::group_mark) != 0;
      code &= ~ZPX_NET::group_mark;
      // The range is checked first, so that it holds for unmarked codes too.
      if (!reader.require(code < zpx_code_count) || !is_marked || !by_code) continue;
      networks.group_of_code[code] = number;
      if (group.representative == 0) group.representative = code;
    }
    group.net = std::move(*net);
    networks.groups.push_back(std::move(group));
  }
}

}  // namespace

int zpx_read_net_chunk(ZpxReader& reader) {
  if (!zpx_networks.general.empty()) return 0;
  const int format = reader.be16();
  // A value above 100 means that only the two general networks follow, without selector or groups.
  const bool is_extended = format <= highest_extended_format;
  if (is_extended) reader.skip(4);
  const bool has_selector = is_extended && reader.be16() != 0;
  const int group_count = is_extended ? reader.be16() : 0;

  ZpxNetworks networks;
  for (int count = 0; count < 2; ++count) networks.general.push_back(zpx_net_read(reader).value_or(ZPX_NET{}));
  if (is_extended && format >= format_with_accent_check) {
    networks.accent_check = read_feature_net(reader, accent_code_limit);
  }
  // Format 3 holds both checks, the accent one first.
  if (format == format_with_digit_check) networks.digit_check = read_feature_net(reader, zpx_first_ligature);
  if (has_selector) {
    reader.skip(1);
    networks.selector = {read_feature_net(reader, zpx_code_count).value_or(ZPX_NET{}), 1};
  }
  read_groups(reader, group_count, networks);
  if (!reader.ok()) return zpx_error::bad_chunk;
  zpx_networks = std::move(networks);
  return 0;
}

void zpx_free_net_chunk() { zpx_networks = {}; }

ZpxGroup* zpx_net_for_code(int code, bool use_selector) {
  if (use_selector) return zpx_networks.selector ? &*zpx_networks.selector : nullptr;
  // Group 0 means none, so group n sits at index n - 1. A code beyond the table has no group, but
  // a negative one must not be passed.
  const int group = code < zpx_code_count ? zpx_networks.group_of_code[code] : 0;
  return group == 0 ? nullptr : &zpx_networks.groups[group - 1];
}

}  // namespace zelk
