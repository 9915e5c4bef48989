/*
 * Turns the bytes of a model file into a network that can run, in two steps. The first reads
 * classes, layers and checksum in file order through one reader, and gives nothing unless all its
 * checks hold. The second rearranges the layers for running and keeps the classes.
 */
#include "host/pcc/model.h"

#include <utility>

#include "host/base/checksum.h"
#include "host/base/data_file.h"

namespace zelk::pcc {

namespace {

std::vector<CharacterClass> read_classes(DataReader& reader) {
  auto classes = reader.read_vector<CharacterClass>(reader.read<std::uint16_t>());
  reader.require(!classes.empty());
  for (std::size_t index = 0; index < classes.size(); ++index) {
    const std::size_t shape = classes[index].shape;
    // The first test makes `shape` a valid index for the second. If o, O and 0 are classes 0 to 2,
    // all three have shape 0, and class 0 names itself.
    reader.require(shape <= index && classes[shape].shape == shape);
  }
  return classes;
}

Layer read_layer(DataReader& reader, int inputs) {
  Layer layer;
  layer.inputs = reader.read<std::uint16_t>();
  layer.outputs = reader.read<std::uint16_t>();
  if (!reader.require(layer.inputs == inputs && layer.outputs <= widest_layer && layer.outputs % rows_at_once == 0)) {
    return {};
  }
  layer.scales = reader.read_vector<std::int32_t>(layer.outputs);
  layer.biases = reader.read_vector<std::int32_t>(layer.outputs);
  layer.weights = reader.read_vector<std::int8_t>(layer.inputs * layer.outputs);
  return layer;
}

}  // namespace

std::optional<StoredModel> parse_stored_model(std::span<const std::uint8_t> bytes) {
  DataReader reader(bytes);
  reader.expect(model_signature);
  std::vector<CharacterClass> classes = read_classes(reader);
  std::vector<Layer> layers;
  int width = feature_count;
  for (int count = reader.read<std::uint16_t>(); count > 0 && reader.ok(); --count) {
    // Each layer must take as many inputs as the one before gives, starting from the 832 features.
    width = layers.emplace_back(read_layer(reader, width)).outputs;
  }
  // Outputs come in fours, so 101 classes need at least 104 of them; the surplus is allowed.
  reader.require(!layers.empty() && width >= std::ssize(classes));
  // Taken before the stored checksum is read, while the position still marks the end of what it
  // covers.
  const std::uint32_t checksum = checksum_of(bytes.first(reader.position()));
  if (!reader.require(reader.read<std::uint32_t>() == checksum && reader.at_end())) return std::nullopt;
  return StoredModel{std::move(classes), std::move(layers)};
}

std::optional<Model> parse_model(std::span<const std::uint8_t> bytes) {
  std::optional<StoredModel> stored = parse_stored_model(bytes);
  if (!stored) return std::nullopt;
  return Model{std::move(stored->classes), Network(stored->layers)};
}

}  // namespace zelk::pcc
