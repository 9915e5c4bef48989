// The trained PCC and its file.
//
// The file is little-endian: the signature; the number of classes (16 bits), and for each its code and shape (16 bits
// each); the number of layers (16 bits), and for each its inputs and outputs (16 bits each), scales and biases (32 bits
// each) and weights (8 bits each); then a checksum of all that (32 bits).
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "host/pcc/network.h"

namespace zelk::pcc {

inline constexpr std::string_view model_file_name = "pcc.bin";
inline constexpr std::string_view receipt_model_file_name = "pcc-receipts.bin";
inline constexpr std::string_view model_signature = "ZELKPCC1";

struct CharacterClass {
  char16_t code = 0;        // see codes.h
  std::uint16_t shape = 0;  // the first class that looks like this one; o, O and 0 share a shape
};

// What the file holds.
struct StoredModel {
  std::vector<CharacterClass> classes;
  std::vector<Layer> layers;
};

struct Model {
  std::vector<CharacterClass> classes;
  Network network;
};

// Both give nothing when the bytes are not a whole and consistent model.
std::optional<StoredModel> parse_stored_model(std::span<const std::uint8_t> bytes);
std::optional<Model> parse_model(std::span<const std::uint8_t> bytes);

}  // namespace zelk::pcc
