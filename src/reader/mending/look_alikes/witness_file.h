// How the witnesses find their files.
#pragma once

#include <optional>
#include <string>

#include "host/services/files.h"

namespace zelk::reader {

// The one in the data folder, read on first use and again when the folder changes; null without a sound file.
template <class Witness>
const Witness* witness_in_data_folder() {
  static std::string read_from;
  static std::optional<Witness> witness;
  const std::string path = data_path(Witness::file_name);
  if (path != read_from) {
    read_from = path;
    const std::optional<LoadedFile> file = open_data_file(Witness::file_name);
    witness = file ? Witness::parse(file->bytes()) : std::nullopt;
    if (file && !witness) warn_damaged_data_file(path);
  }
  return witness ? &*witness : nullptr;
}

}  // namespace zelk::reader
